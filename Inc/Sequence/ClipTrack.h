#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrack.h>
#include <CV/Sequence/ITrackItem.h>
#include <Core/PostProcessContext.h>
#include <Core/ProjectPasses.h>
#include <Sequence/Track.h>
#include <Sequence/TrackItemTrack.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {
class ClipTrackItem;
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;
class TransitionTrackItem;
using TransitionTrackItemRef = InterfaceRef<TransitionTrackItem>;
class TrackItem;
using TrackItemRef = InterfaceRef<TrackItem>;
class TrackItemGroup;
using TrackItemGroupRef = InterfaceRef<TrackItemGroup>;
}
namespace CV {
using ClipTrackItemList = std::vector<ClipTrackItemRef>;
using TransitionTrackItemList = std::vector<TransitionTrackItemRef>;

class ClipTrack : public Track, public IClipTrack {
public:
    static constexpr Guid kInterfaceID{"B2DEE311-9465-4B77-A5AD-C4D5F4215C25"};
    using Interfaces = Ulvo::InterfaceList<ClipTrack, IClipTrack, ClipTrack, Track>;

    // These change the track at once and notify: for the steps of edits
    virtual void AddItem(const ITrackItemRef& inItem);    // the item gets the track's index
    virtual void RemoveItem(const ITrackItemRef& inItem); // one that is not here changes nothing
    void MoveItems(const std::vector<TrackItemRef>& inItems,
                   const TickTime& inOffset);                 // items of this track, in any order. Each notifies
    virtual void SetInUse(bool inInUse) { mInUse = inInUse; } // quiet
    bool GetInUse() const { return mInUse; }

    // Without empty items, and as the classes that edits work with. The whole track, or what touches a range
    ClipTrackItemList GetClipItems(const TickTime& inStart = kTime_Zero, const TickTime& inEnd = kTime_Max) const;
    TransitionTrackItemList GetTransitionItems(const TickTime& inStart = kTime_Zero,
                                               const TickTime& inEnd = kTime_Max) const;
    TrackSpan FindSpan(TrackItemType inItemType,
                       const TickTime& inTime) const; // the place where GetTrackItem would find or make an item
    bool IsEmptyRange(TrackItemType inItemType, const TickTime& inStart, const TickTime& inEnd) const;
    void AddTrackItemsToGroup(const TrackItemGroupRef& ioGroup) const;

    IActionRef CreateAddItemAction(const ITrackItemRef& inItem);
    IActionRef CreateRemoveItemAction(const ITrackItemRef& inItem);
    IActionRef CreateOverwriteItemAction(const ITrackItemRef& inItem);
    IActionRef CreateShiftAction(const TickTime& inStart, const TickTime& inEnd, const TickTime& inOffset);
    IActionRef CreateSetInUseAction(bool inInUse);
    IActionRef CreateRazorAction(const TickTime& inPosition) override;
    IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset, bool inStrict) override;
    IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) override;

    // Where a transition like inOrigTransition lies between two clips; one of them may be empty. outAlignment: from its start to the cut
    static void GetTransitionDestination(const TransitionTrackItemRef& inOrigTransition,
                                         const ClipTrackItemRef& inOutgoingItem, const ClipTrackItemRef& inIncomingItem,
                                         bool inLimitToMedia, const FrameRate& inFrameRate, TickTime& outStart,
                                         TickTime& outEnd, TickTime& outAlignment);
    bool TransitionExceedsMedia(const ITransitionTrackItemRef& inTransition) const;
    void AlignItemsToFrameRate(const FrameRate& inFrameRate); // clip items alone; without undo
    void RemapItems(const TrackItemGroupRef& inItems,
                    const ISequenceRef& inSequence) override; // after a copy: its own transitions, its own sequence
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
    void CopyInit(const ClipTrack& inSource, bool inKeepIDs);
    void Serialize(StoredPart& ioPart); // the section "ClipTrack"
    void OnChildMessage(const Message& inMessage) override;
    virtual void OnItemChanged(const ITrackItemRef& inItem); // sends both track messages
    virtual void OnItemsChanged() {}                         // one came or went
    virtual void ExpandChangedRange(TickTime& /*ioStart*/, TickTime& /*ioEnd*/) const {}
    void VisitParts(const PartVisitor& inVisit) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport,
                      PostProcessContext& ioContext) override; // in use from now on
private:
    friend class TrackItemTrack;
    template <class Look>
    auto InList(TrackItemType inItemType, const Look& inLook) const;    // one look-up: the contract, the lock, the list
    void NotifyChanged(const TickTime& inStart, const TickTime& inEnd); // both track messages
    mutable Ulvo::CriticalSection mLock; // of both lists; never held while others are called
    TrackItemTrack mClipItems{kTrackItemType_Clip, *this}, mTransitionItems{kTrackItemType_Transition, *this};
    bool mInUse = false;
};
using ClipTrackRef = InterfaceRef<ClipTrack>;
}
