#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <Sequence/Track/TrackItem.h>

namespace CV {

/// A gap on a track. Tracks store none: they make one for whoever asks, and the library itself asks for spans.
class EmptyTrackItem : public TrackItem, public ISerializeable {
    ULVO_OBJECT(EmptyTrackItem, TrackItem, ISerializeable)
public:
    static constexpr StoredClass kStored{"EmptyTrackItem", kEmptyTrackItemClassID, 1};

    EmptyTrackItem() : TrackItem(kTrackItemType_Empty, kMediaType_Any) {}
    static ITrackItemRef Create(const TickTime& inStart, const TickTime& inEnd, const Guid& inMediaType,
                                UInt32 inTrackIndex);
    using TrackItem::CopyInit;

    ITrackItemRef CreateCopy(TrackItemCopyMode inMode) const override;
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override { TrackItem::Serialize(ioPart); }
};

}
