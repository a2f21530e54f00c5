#pragma once
#include <CV/Project/IPluginDependencyRegistry.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/ITransition.h>
#include <Sequence/Track/TrackItem.h>

namespace CV {

/// The base of the video and the audio transition item. It lies around a cut, where its outgoing clip ends and its
/// incoming clip starts; it needs one of the two. The setters are for the steps of edits and send nothing.
class TransitionTrackItem : public ITransitionTrackItem, public TrackItem {
public:
    static constexpr Guid kInterfaceID{"57C31A1D-4881-4581-ADD7-73ED5D1A843C"};
    using Interfaces = Ulvo::InterfaceList<TransitionTrackItem, ITransitionTrackItem, TransitionTrackItem, TrackItem>;

    /// Whether it is the tail transition of a clip.
    bool HasOutgoingClip() const { return mHasOutgoingClip; }
    void SetHasOutgoingClip(bool inHasOutgoingClip) { mHasOutgoingClip = inHasOutgoingClip; }
    /// Whether it is the head transition of a clip.
    bool HasIncomingClip() const { return mHasIncomingClip; }
    void SetHasIncomingClip(bool inHasIncomingClip) { mHasIncomingClip = inHasIncomingClip; }
    /// The time from its start to its cut, which is never below zero.
    TickTime GetAlignmentInternal() const { return mAlignment; }
    void SetAlignmentInternal(const TickTime& inAlignment);
    /// Names the effect of an item that has none. The name must not be empty.
    void SetMatchName(const ImmutableString& inMatchName);

    IActionRef CreateSetHasOutgoingClipAction(bool inHasOutgoingClip);
    IActionRef CreateSetHasIncomingClipAction(bool inHasIncomingClip);
    IActionRef CreateSetAlignmentAction(const TickTime& inAlignment);

    ITransitionRef GetTransition() const override { return mTransition; }
    void SetTransition(const ITransitionRef& inTransition) override;
    UTF16String GetDisplayName() const override { return mDisplayName; }
    ImmutableString GetMatchName() const override { return mMatchName; }
    float GetAlignment() const override;

protected:
    explicit TransitionTrackItem(const Guid& inMediaType);
    void CopyInit(const TransitionTrackItem& inSource);
    /// The section "TransitionTrackItem".
    void Serialize(StoredPart& ioPart);
    /// Asks the host for the effect with its match name.
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

private:
    ITransitionRef mTransition;
    TickTime mAlignment;
    UTF16String mDisplayName;
    ImmutableString mMatchName;
    bool mHasOutgoingClip = false;
    bool mHasIncomingClip = false;
    /// As they were read. They are saved again while the effect is missing.
    PluginDependencyMap mDependencies;
};
using TransitionTrackItemRef = InterfaceRef<TransitionTrackItem>;

}
