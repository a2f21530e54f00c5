#pragma once
#include <CV/Sequence/ITrack.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/Track/Track.h>
#include <Sequence/Track/TrackItemTrack.h>
#include <UlvoFoundation/CriticalSection.h>
#include <vector>

namespace CV {

class ClipTrackItem;
class TransitionTrackItem;
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;
using TransitionTrackItemRef = InterfaceRef<TransitionTrackItem>;
using ClipTrackItemList = std::vector<ClipTrackItemRef>;
using TransitionTrackItemList = std::vector<TransitionTrackItemRef>;

/// The base of the video and the audio clip track: a list of clips and a list of transitions. It announces whatever
/// happens to an item, over the place that the item has and the one that it has left.
///
/// Hosts see gaps as empty items. The library asks GetClipItems, GetTransitionItems and FindSpan, which make none.
class ClipTrack : public Track, public IClipTrack {
public:
    static constexpr Guid kInterfaceID{"B2DEE311-9465-4B77-A5AD-C4D5F4215C25"};
    using Interfaces = Ulvo::InterfaceList<ClipTrack, IClipTrack, ClipTrack, Track>;

    // The steps of edits. They refuse nothing and pass over what does not apply: undo and roll-back depend on them,
    // and a change that the history does not know may have come between.

    /// The item has to be a clip or a transition of the track's media type. One that is on a track changes nothing.
    /// It gets the track's index.
    virtual void AddItem(const ITrackItemRef& inItem);
    /// An item that is not on this track changes nothing.
    virtual void RemoveItem(const ITrackItemRef& inItem);
    /// Moves those of the items that are on this track, given in any order and each once, but none beyond its ends.
    /// The track announces them all as one range, and only items that somebody listens to send a message of their own.
    void MoveItems(const std::vector<TrackItemRef>& inItems, const TickTime& inOffset);
    /// Moves the edges of the clips onto frames, without undo or message. Transitions stay.
    void AlignItemsToFrameRate(const FrameRate& inFrameRate);

    /// The items that have no length, or that reach into the next one. Only in the middle of an edit may it grow.
    int GetMisplacedCount() const { return mClipItems.GetMisplacedCount() + mTransitionItems.GetMisplacedCount(); }

    /// Whether it is in a track group, which sets it. The track's items are attached only then.
    bool IsInGroup() const { return mIsInGroup; }
    void SetInGroup(bool inIsInGroup) noexcept;
    /// Whether its sequence belongs to a project.
    bool GetInUse() const { return mInUse; }
    /// Marks the track and the clips on it.
    virtual void SetInUse(bool inInUse);

    /// The clips that reach into the range, in time order. A range without length finds what covers its start.
    ClipTrackItemList GetClipItems(const TickTime& inStart = kTime_Zero, const TickTime& inEnd = kTime_Max) const;
    TransitionTrackItemList GetTransitionItems(const TickTime& inStart = kTime_Zero,
                                               const TickTime& inEnd = kTime_Max) const;
    /// The item or gap that covers the time. Use its item on the main thread only, or under the model lock.
    TrackSpan FindSpan(TrackItemType inItemType, const TickTime& inTime) const;
    bool IsEmptyRange(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd) const;
    void AddTrackItemsToGroup(const TrackItemGroupRef& ioGroup) const;

    IActionRef CreateAddItemAction(const ITrackItemRef& inItem);
    IActionRef CreateRemoveItemAction(const ITrackItemRef& inItem);
    IActionRef CreateOverwriteItemAction(const ITrackItemRef& inItem);
    /// Moves the clips that start in the range.
    IActionRef CreateShiftAction(const TickTime& inStart, const TickTime& inEnd, const TickTime& inOffset);
    /// Sets the state of the track and of all its clips.
    IActionRef CreateSetInUseAction(bool inInUse);

    /// Where a transition with the length and alignment of inOrigTransition fits between two clips, of which one may
    /// be empty. outAlignment is the time from its start to the cut.
    static void GetTransitionDestination(const TransitionTrackItemRef& inOrigTransition,
                                         const ClipTrackItemRef& inOutgoingItem, const ClipTrackItemRef& inIncomingItem,
                                         bool inLimitToMedia, const FrameRate& inFrameRate, TickTime& outStart,
                                         TickTime& outEnd, TickTime& outAlignment);
    /// Whether it lies between two clips and needs more content than one of them has.
    bool TransitionExceedsMedia(const ITransitionTrackItemRef& inTransition) const;

    IActionRef CreateRazorAction(const TickTime& inPosition) override;
    IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset, bool inStrict) override;
    IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) override;
    void SetIndex(SInt32 inIndex) override;
    TickTime GetEnd() const override;
    void GetTrackItems(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd,
                       TrackItemList& outItems) const override;
    void GetTrackItems(TrackItemType inItemType, TrackItemList& outItems) const override;
    UInt32 GetTrackItemCount(TrackItemType inItemType) const override;
    void GetTrackItemsStartingInRange(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd,
                                      TrackItemList& outItems) const override;
    ITrackItemRef GetTrackItem(TrackItemType inItemType, const TickTime& inTime) const override;
    ITrackItemRef GetPreviousTrackItem(TrackItemType inItemType, const ITrackItemRef& inTrackItem) const override;
    ITrackItemRef GetNextTrackItem(TrackItemType inItemType, const ITrackItemRef& inTrackItem) const override;
    IClipTrackItemRef GetTransitionOutgoingClipItem(const ITransitionTrackItemRef& inTransition) const override;
    IClipTrackItemRef GetTransitionIncomingClipItem(const ITransitionTrackItemRef& inTransition) const override;
    TickTime GetTransitionMaxEnd(const ITransitionTrackItemRef& inTransition) const override;
    TickTime GetTransitionMinStart(const ITransitionTrackItemRef& inTransition) const override;

protected:
    ClipTrack(const Guid& inMediaType, const char* inBaseStationName);
    /// Copies the items without calling AddItem. The copy is not in use.
    void CopyInit(const ClipTrack& inSource, bool inKeepIDs);
    /// The section "ClipTrack". What is read is a sound track, whatever the document holds.
    void Serialize(StoredPart& ioPart);

    /// All clips without a copy of the list, for steps that must not run out of memory. Main thread only.
    const TrackItemEntries& GetClipEntries() const { return mClipItems.GetEntries(); }

    /// An item has sent TrackItemChangedMessage. The base announces its range.
    virtual void OnItemChanged(const ITrackItemRef& inItem);
    /// An item has come or gone, or several have moved without a message of their own.
    virtual void OnItemsChanged() {}
    /// Widens the range of a changed item to all that the change affects.
    virtual void ExpandChangedRange(TickTime& ioStart, TickTime& ioEnd) const {}
    /// What the track plays in the range has changed, and it is about to say so.
    virtual void OnRangeChanged(const TickTime& inStart, const TickTime& inEnd) {}

    void OnChildMessage(const Message& inMessage) override;
    void VisitParts(const PartVisitor& inVisit) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

private:
    friend class TrackGroup;
    friend class TrackItemTrack;

    const TrackItemTrack& GetList(TrackItemType inItemType) const;
    TrackItemTrack& GetListFor(const ITrackItemRef& inItem);
    void AnnounceChange(const ChangedTimes& inRange);
    void RepairTransitions();

    /// Guards both lists and the times of their items. It is never held while messages are sent.
    mutable Ulvo::CriticalSection mLock;
    TrackItemTrack mClipItems{kTrackItemType_Clip, *this};
    TrackItemTrack mTransitionItems{kTrackItemType_Transition, *this};
    bool mInUse = false;
    bool mIsInGroup = false;
};

/// The contract of all that put an item onto a track, or take it off.
void RequireClipOrTransition(const ITrackItemRef& inItem);

}
