/*
 * Puts a clip on a track: TrackItem gives the place in time, the child clip what is played,
 * ComponentOwner the component chain, and a transition may sit at either end. The setters change
 * the item at once and notify, while the Create...Action methods hand back an action that carries
 * the change. Changes of the child clip and of the chain have hooks of their own, which by default
 * notify in the same way. A child clip has to be in place before GetClip is called, because that
 * reads through it.
 */
#pragma once
#include <CV/Clip/IClip.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Component/ComponentOwner.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <Sequence/TrackItem.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class ClipTrackItem : public IClipTrackItem, public TrackItem, public ComponentOwner {
public:
    static constexpr Guid kInterfaceID{"F7737892-8E37-4DC9-9215-53A2663C1FEC"};
    using Interfaces = Ulvo::InterfaceList<ClipTrackItem, IClipTrackItem, ClipTrackItem, TrackItem, ComponentOwner>;

    using TrackItem::Init;                                     // not the chain's
    IClipRef GetClip() const { return mChildClip->GetClip(); } // what it plays
    // Virtual underneath: a derived class that overrides HasFlaggedComponent changes this answer
    // too.
    bool HasUnlimitedMedia() const { return HasFlaggedComponent(); }

    // These store and notify
    void SetChildClip(const IChildClipRef& inChildClip); // contract: "inChildClip != NULL"
    void SetMuted(bool inMuted)
    {
        // Stored before the notice goes out, so that whoever reacts to it reads the new value.
        // Setting the same value again notifies as well.
        mIsMuted = inMuted;
        NotifyChanged();
    }
    void SetHeadTransition(const ITransitionTrackItemRef& inTransition)
    {
        mHeadTransition = inTransition;
        NotifyChanged();
    } // may be empty, both
    void SetTailTransition(const ITransitionTrackItemRef& inTransition)
    {
        mTailTransition = inTransition;
        NotifyChanged();
    }

    // At normal speed, an item from 10 to 20 whose clip starts at 3 gets the in point 5 when its
    // start is trimmed to 12: that is what was seen at 12 before.
    IActionRef CreateTrimStartAction(
        const TickTime& inStart); // these two also move the clip's point: what is still seen stays where it was
    IActionRef CreateTrimEndAction(const TickTime& inEnd);
    IActionRef CreateSetHeadTransitionAction(const ITransitionTrackItemRef& inTransition);
    IActionRef CreateSetTailTransitionAction(const ITransitionTrackItemRef& inTransition);
    IChildClipRef GetChildClip() const override;
    IActionRef CreateSetChildClipAction(const IChildClipRef& inChildClip) override;
    Result SwitchMasterClip(const IMasterClipRef& inMasterClip, const TickTime& inTimeOffset,
                            const TickTime& inOriginalDuration, bool inSetOriginalDuration,
                            const AudioContentIndexMap& inAudioContentIndexMap) override;
    TickTime GetMaxEnd() const override;
    bool HasFlaggedComponent() const override;
    bool IsMuted() const override;
    IActionRef CreateSetMutedAction(bool inMuted) override;
    IActionRef CreateSetPlaybackSpeedAction(double inSpeed) override;
    bool IsGrouped() const override;
    bool IsLinked() const override;
    ITransitionTrackItemRef GetHeadTransition() const override;
    ITransitionTrackItemRef GetTailTransition() const override;
    IClipTrackItemRef CloneWithoutComponents() const override;

protected:
    // ComponentOwner gets this pointer before the members below are built, so its constructor may
    // keep it but must not reach them through it.
    explicit ClipTrackItem(const Guid& inMediaType) : TrackItem(kTrackItemType_Clip, inMediaType), ComponentOwner(this)
    {
    }
    void Initialize(const IChildClipRef& inChildClip, const TickTime& inStart, const TickTime& inEnd,
                    UInt32 inTrackIndex, const IComponentChainRef& inComponents);
    void CopyInit(const ClipTrackItem& inSource, TrackItemCopyMode inMode,
                  const IComponentChainRef& inComponents = {}); // none: a copy of the source's
    void Serialize(StoredPart& ioPart);                         // the section "ClipTrackItem"
    void OnChildMessage(const Message& inMessage) override;
    // An override that does not call this version has to call NotifyChanged itself, or the change
    // goes unannounced.
    virtual void OnChildClipChanged() { NotifyChanged(); } // without the argument, both
    virtual void OnComponentChainChanged() { NotifyChanged(); }
    void VisitParts(const PartVisitor& inVisit) override;

private:
    ChildRef<IChildClip> mChildClip{this};
    ChildRef<ITransitionTrackItem> mHeadTransition{this}, mTailTransition{this};
    bool mIsMuted = false;
};
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;

TickTime GetHeadHandle(const IClipRef& inClip); // clip time: the content before its in point
TickTime GetTailHandle(
    const ClipTrackItemRef& inClipTrackItem); // the content after its out point; kTime_Max when it is unlimited
}
