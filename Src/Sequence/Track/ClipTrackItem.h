#pragma once
#include <CV/Clip/IClip.h>
#include <CV/Sequence/ITrackItem.h>
#include <Component/ComponentOwner.h>
#include <Sequence/Track/TrackItem.h>

namespace CV {

/// The base of the video and the audio clip item. Its child clip, its component chain and its two transitions are
/// its child nodes. A transition over a cut is one object: the tail of one item and the head of the next.
class ClipTrackItem : public IClipTrackItem, public TrackItem, public ComponentOwner {
public:
    static constexpr Guid kInterfaceID{"F7737892-8E37-4DC9-9215-53A2663C1FEC"};
    using Interfaces = Ulvo::InterfaceList<ClipTrackItem, IClipTrackItem, ClipTrackItem, TrackItem, ComponentOwner>;
    using TrackItem::Init;

    /// What it plays.
    IClipRef GetClip() const { return mChildClip->GetClip(); }
    /// Whether it can be made longer than its content lasts.
    bool HasUnlimitedMedia() const { return HasFlaggedComponent(); }

    /// For the steps of edits. Each setter sends TrackItemChangedMessage, also when the value stays the same.
    void SetChildClip(const IChildClipRef& inChildClip);
    void SetMuted(bool inMuted);
    void SetHeadTransition(const ITransitionTrackItemRef& inTransition); // empty: none
    void SetTailTransition(const ITransitionTrackItemRef& inTransition); // empty: none

    /// Moves the start and the clip's in point together, so that what is still seen stays where it was.
    IActionRef CreateTrimStartAction(const TickTime& inStart);
    /// Moves the end and the clip's out point together.
    IActionRef CreateTrimEndAction(const TickTime& inEnd);
    IActionRef CreateSetHeadTransitionAction(const ITransitionTrackItemRef& inTransition);
    IActionRef CreateSetTailTransitionAction(const ITransitionTrackItemRef& inTransition);

    IChildClipRef GetChildClip() const override { return mChildClip; }
    IActionRef CreateSetChildClipAction(const IChildClipRef& inChildClip) override;
    Result SwitchMasterClip(const IMasterClipRef& inMasterClip, const TickTime& inTimeOffset,
                            const TickTime& inOriginalDuration, bool inSetOriginalDuration,
                            const AudioContentIndexMap& inAudioContentIndexMap) override;
    TickTime GetMaxEnd() const override;
    bool HasFlaggedComponent() const override;
    bool IsMuted() const override { return mIsMuted; }
    IActionRef CreateSetMutedAction(bool inMuted) override;
    IActionRef CreateSetPlaybackSpeedAction(double inSpeed) override;
    bool IsGrouped() const override { return GetMemberships().GetGroupRefCount() > 0; }
    bool IsLinked() const override { return GetMemberships().GetLinkRefCount() > 0; }
    ITransitionTrackItemRef GetHeadTransition() const override { return mHeadTransition; }
    ITransitionTrackItemRef GetTailTransition() const override { return mTailTransition; }
    IClipTrackItemRef CloneWithoutComponents() const override;

protected:
    explicit ClipTrackItem(const Guid& inMediaType);
    /// Sets up a new item. It needs a child clip and a chain.
    void Initialize(const IChildClipRef& inChildClip, const TickTime& inStart, const TickTime& inEnd,
                    UInt32 inTrackIndex, const IComponentChainRef& inComponents);
    /// Without inComponents it gets a copy of the source's chain. It names the very transitions of the source.
    void CopyInit(const ClipTrackItem& inSource, TrackItemCopyMode inMode, const IComponentChainRef& inComponents = {});
    /// The section "ClipTrackItem".
    void Serialize(StoredPart& ioPart);

    virtual void OnChildClipChanged() { NotifyChanged(); }
    virtual void OnComponentChainChanged() { NotifyChanged(); }

    bool IsWhole() const override;
    void OnChildMessage(const Message& inMessage) override;
    void VisitParts(const PartVisitor& inVisit) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

private:
    ChildRef<IChildClip> mChildClip{this};
    ChildRef<ITransitionTrackItem> mHeadTransition{this}, mTailTransition{this};
    bool mIsMuted = false;
};
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;

/// How much content there is before the clip's in point, in clip time.
TickTime GetHeadHandle(const IClipRef& inClip);
/// How much content there is after the out point, in clip time; kTime_Max for an item with unlimited media.
TickTime GetTailHandle(const ClipTrackItemRef& inClipTrackItem);

}
