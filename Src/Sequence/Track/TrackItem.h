#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <Sequence/TrackItemGroup/GroupMemberships.h>
#include <UlvoFoundation/Allocator.h>
#include <UlvoFoundation/Object.h>
#include <atomic>
#include <set>

namespace CV {

class ClipTrack;
class TrackItem;
class TrackItemTrack;
using ClipTrackRef = InterfaceRef<ClipTrack>;
using TrackItemRef = InterfaceRef<TrackItem>;
using ITrackItemPrivate = IProjectPasses;

/// What the copy of a clip item takes over. The other items have one kind of copy only.
enum TrackItemCopyMode : SInt32 {
    /// A child clip on the same master clip, and copies of the components.
    kTrackItemCopy_Plain = 0,
    /// A child clip without a master clip, and copies of the components.
    kTrackItemCopy_Alternate = 1,
    /// Like kTrackItemCopy_Alternate, with the IDs of the original: for a whole track that is copied.
    kTrackItemCopy_KeepingIDs = 2,
    /// A child clip without a master clip, and an empty component chain.
    kTrackItemCopy_WithoutComponents = 3,
};

/// An item in the list of its track. The start is kept here as well, so that a search reads the list alone and
/// need not wait for the memory of each item. Measure a change with Benchmarks/TrackBenchmark.cpp.
struct TrackItemEntry {
    mutable TickTime mStart;
    TrackItemRef mItem;
};

/// Orders the items of a list by their start alone.
struct TrackItemCompare {
    using is_transparent = void;
    bool operator()(const TrackItemEntry& a, const TrackItemEntry& b) const { return a.mStart < b.mStart; }
    bool operator()(const TrackItemEntry& a, const TickTime& b) const { return a.mStart < b; }
    bool operator()(const TickTime& a, const TrackItemEntry& b) const { return a < b.mStart; }
};
using TrackItemEntries = std::multiset<TrackItemEntry, TrackItemCompare, Ulvo::StdAllocator<TrackItemEntry>>;

/// What every kind of item has: its place, the list of the track that holds it, and its links and groups.
/// The setters are for the steps of edits. They act at once, and without a message until NotifyChanged is called.
class TrackItem : public ITrackItem, public Node, public ProjectPasses, public Ulvo::Allocated {
public:
    static constexpr Guid kInterfaceID{"3615D140-5B9C-4CF6-8DA1-16AB9C29A62E"};
    using Interfaces = Ulvo::InterfaceList<TrackItem, ITrackItem, TrackItem, Node, ProjectPasses>;

    /// Places a new item, unchecked.
    void Init(const TickTime& inStart, const TickTime& inEnd, const Guid& inMediaType, UInt32 inTrackIndex);
    /// Neither time may be before zero. An item on a track goes to its new place there, whatever else lies in it.
    void SetSpan(const TickTime& inStart, const TickTime& inEnd);
    void SetStart(const TickTime& inStart) { SetSpan(inStart, mEnd); }
    void SetEnd(const TickTime& inEnd) { SetSpan(mStart, inEnd); }
    void SetTrackIndex(UInt32 inTrackIndex);
    void SetMediaType(const Guid& inMediaType) { mMediaType = inMediaType; }
    /// Sends TrackItemChangedMessage.
    virtual void NotifyChanged();

    /// Whether it is on a track of a track group.
    bool IsAttached() const;
    /// Whether it is on any track.
    bool IsOnTrack() const { return mTrackItems != nullptr; }
    /// The track that it is on, if any.
    ClipTrackRef GetClipTrack() const;
    /// Grows whenever an item gets another start or track index. One that holds items in order compares it.
    static UInt64 GetPlaceChangeCount() { return sPlaceChangeCount.load(std::memory_order_relaxed); }
    static void NotePlaceChange() { sPlaceChangeCount.fetch_add(1, std::memory_order_relaxed); }
    GroupMemberships& GetMemberships() { return mMemberships; }
    const GroupMemberships& GetMemberships() const { return mMemberships; }
    IActionRef CreateSetTrackIndexAction(UInt32 inTrackIndex);

    /// A copy that is on no track, in no link and in no group.
    virtual ITrackItemRef CreateCopy(TrackItemCopyMode inMode) const = 0;
    ITrackItemRef CloneForTrackCopy() const { return CreateCopy(kTrackItemCopy_KeepingIDs); }

    TrackItemType GetType() const final { return mType; }
    Guid GetMediaType() const override { return mMediaType; }
    UInt32 GetTrackIndex() const final { return mTrackIndex; }
    TickTime GetStart() const final { return mStart; }
    TickTime GetEnd() const final { return mEnd; }
    TickTime GetDuration() const override { return mEnd - mStart; }
    IActionRef CreateSetStartAction(const TickTime& inStart) override;
    IActionRef CreateSetStartRelativeAction(const TickTime& inOffset) override;
    IActionRef CreateSetEndAction(const TickTime& inEnd) override;
    IActionRef CreateSetEndRelativeAction(const TickTime& inOffset) override;
    ITrackItemRef Clone() const override { return CreateCopy(kTrackItemCopy_Plain); }
    ITrackItemRef CloneAlternate() const override { return CreateCopy(kTrackItemCopy_Alternate); }

protected:
    TrackItem(TrackItemType inType, const Guid& inMediaType);
    /// Takes over the properties and the place.
    void CopyInit(const TrackItem& inSource);
    /// The section "TrackItem".
    void Serialize(StoredPart& ioPart);
    /// Whether a document has brought all that the item needs to lie on a track.
    virtual bool IsWhole() const;

private:
    friend class TrackItemTrack;

    static inline std::atomic<UInt64> sPlaceChangeCount{1}; // atomic, since projects may be read on any thread
    TickTime mStart, mEnd;
    TrackItemTrack* mTrackItems = nullptr; // null: on no track
    TrackItemEntries::iterator mEntry;     // in that list
    /// The entry that it had on its last track, so that undoing its removal needs no memory.
    TrackItemEntries::node_type mSpareEntry;
    const TrackItemType mType;
    UInt32 mTrackIndex = 0;
    Guid mMediaType;
    GroupMemberships mMemberships;
};

}
