#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <Sequence/TrackItemGroup/GroupMemberships.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class IProjectPasses;
using IProjectPassesRef = InterfaceRef<IProjectPasses>;
}
namespace CV {
class ClipTrack;
class TrackItemTrack;
using ClipTrackRef = InterfaceRef<ClipTrack>;
using ITrackItemPrivate = IProjectPasses;
enum TrackItemCopyMode : SInt32 {
    kTrackItemCopy_Plain = 0,             // Clone
    kTrackItemCopy_Alternate = 1,         // CloneAlternate
    kTrackItemCopy_KeepingIDs = 2,        // CloneForTrackCopy: of a whole track that is copied with its identities
    kTrackItemCopy_WithoutComponents = 3, // of clip items
};

class TrackItem : public ITrackItem, public Node, public ProjectPasses { // what every kind of item is
public:
    static constexpr Guid kInterfaceID{"3615D140-5B9C-4CF6-8DA1-16AB9C29A62E"};
    using Interfaces = Ulvo::InterfaceList<TrackItem, ITrackItem, TrackItem, Node, ProjectPasses>;

    // Plain setters: at once, without undo or message. An item on a track goes to its new place in the track's list, whatever lies there
    void SetStart(const TickTime& inStart); // contract: at least zero, both
    void SetEnd(const TickTime& inEnd);
    void SetSpan(const TickTime& inStart, const TickTime& inEnd); // both at once
    void SetTrackIndex(UInt32 inTrackIndex);
    void SetMediaType(const Guid& inMediaType) { mMediaType = inMediaType; }
    void Init(const TickTime& inStart, const TickTime& inEnd, const Guid& inMediaType,
              UInt32 inTrackIndex); // of a new item
    virtual void NotifyChanged();   // TrackItemChangedMessage. For a step that has changed the item

    bool IsAttached() const { return mTrackItems != nullptr; } // is it on a track?
    ClipTrackRef GetClipTrack() const;                         // that one, or empty
    GroupMemberships& GetMemberships() { return mMemberships; }
    IActionRef CreateSetTrackIndexAction(UInt32 inTrackIndex);
    virtual ITrackItemRef CreateCopy(TrackItemCopyMode inMode) const = 0;
    ITrackItemRef Clone() const override { return CreateCopy(kTrackItemCopy_Plain); }
    ITrackItemRef CloneAlternate() const override { return CreateCopy(kTrackItemCopy_Alternate); }
    ITrackItemRef CloneForTrackCopy() const { return CreateCopy(kTrackItemCopy_KeepingIDs); }
    TrackItemType GetType() const override { return mType; }
    Guid GetMediaType() const override { return mMediaType; }
    UInt32 GetTrackIndex() const override { return mTrackIndex; }
    TickTime GetStart() const override { return mStart; }
    TickTime GetEnd() const override { return mEnd; }
    TickTime GetDuration() const override { return mEnd - mStart; }
    IActionRef CreateSetStartAction(const TickTime& inStart) override;
    IActionRef CreateSetStartRelativeAction(const TickTime& inOffset) override;
    IActionRef CreateSetEndAction(const TickTime& inEnd) override;
    IActionRef CreateSetEndRelativeAction(const TickTime& inOffset) override;

protected:
    TrackItem(TrackItemType inType, const Guid& inMediaType) : Node("TrackItem"), mType(inType), mMediaType(inMediaType)
    {
    }
    void CopyInit(const TrackItem& inSource); // a derived class has the same two and calls these first
    void Serialize(StoredPart& ioPart);       // the section "TrackItem"
private:
    friend class ClipTrack;
    friend class TrackItemTrack;
    TickTime mStart, mEnd;
    TrackItemTrack* mTrackItems = nullptr; // the list that holds it
    TrackItemType mType;
    UInt32 mTrackIndex = 0;
    Guid mMediaType;
    GroupMemberships mMemberships;
};
using TrackItemRef = InterfaceRef<TrackItem>;
}
