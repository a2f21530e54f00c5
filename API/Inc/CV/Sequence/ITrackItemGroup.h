#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>

namespace CV {
class ITrackItemGroup : public UlvoUnknown { // track items in their order: start, track index, type, media type
public:
    static constexpr Guid kInterfaceID{"9131BFFC-062F-4885-AFFC-9F1253261CD3"};
    virtual UInt32 GetItemCount() const = 0;
    // These replace what the list held. Type: clip or transition; of a feedback group, what the items stand for. Media type: video or audio
    virtual void GetItems(TrackItemType inTrackItemType, const Guid& inMediaType, UInt32 inTrackIndex,
                          TrackItemList& outItems) const = 0;
    virtual void GetItems(TrackItemType inTrackItemType, const Guid& inMediaType, TrackItemList& outItems) const = 0;
    virtual void GetItems(const Guid& inMediaType, UInt32 inTrackIndex, TrackItemList& outItems) const = 0;
    virtual void GetItems(TrackItemType inTrackItemType, TrackItemList& outItems) const = 0;
    virtual void GetItems(const Guid& inMediaType, TrackItemList& outItems) const = 0;
    virtual void GetItems(TrackItemList& outItems) const = 0;
    virtual ITrackItemRef FindItem(TrackItemType inTrackItemType, const Guid& inMediaType, UInt32 inTrackIndex,
                                   const TickTime& inStart) const = 0;
    virtual ITrackItemRef FindItem(const ITrackItemRef& inTrackItem)
        const = 0;                         // the one in the same place: same start, track, type and media type
    virtual TickTime GetStart() const = 0; // contract: not empty
    virtual TickTime GetEnd() const = 0;   // the latest end
    virtual UInt32 GetMinTrackIndex(const Guid& inMediaType) const = 0; // contract: there are such items, in all three
    virtual UInt32 GetMinTrackIndex() const = 0;
    virtual UInt32 GetMaxTrackIndex(const Guid& inMediaType) const = 0;
    virtual bool ContainsMediaType(const Guid& inMediaType) const = 0;
    virtual bool ContainsTrackItemType(TrackItemType inType) const = 0;
    virtual bool ContainsTrack(UInt32 inTrackIndex, const Guid& inMediaType) const = 0; // kMediaType_Any: of either
    // Transitions that reach out of the range are taken off their clips, at once
    virtual void RemoveDanglingTransitions(const TickTime& inStart, const TickTime& inEnd) = 0;
};
}
