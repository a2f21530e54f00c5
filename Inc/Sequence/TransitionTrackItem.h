#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Project/IPluginDependencyRegistry.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/ITransition.h>
#include <Core/PostProcessContext.h>
#include <Sequence/TrackItem.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class TransitionTrackItem : public ITransitionTrackItem, public TrackItem {
public:
    static constexpr Guid kInterfaceID{"57C31A1D-4881-4581-ADD7-73ED5D1A843C"};
    using Interfaces = Ulvo::InterfaceList<TransitionTrackItem, ITransitionTrackItem, TransitionTrackItem, TrackItem>;

    bool HasOutgoingClip() const { return mHasOutgoingClip; }    // a clip ends at its cut; it is the tail of that clip
    bool HasIncomingClip() const { return mHasIncomingClip; }    // a clip starts there
    TickTime GetAlignmentInternal() const { return mAlignment; } // from its start to its cut

    // Plain setters
    void SetHasOutgoingClip(bool inHasOutgoingClip) { mHasOutgoingClip = inHasOutgoingClip; }
    void SetHasIncomingClip(bool inHasIncomingClip) { mHasIncomingClip = inHasIncomingClip; }
    void SetAlignmentInternal(const TickTime& inAlignment); // contract: at least zero
    void SetMatchName(const ImmutableString& inMatchName);  // contract: not empty

    IActionRef CreateSetHasOutgoingClipAction(bool inHasOutgoingClip);
    IActionRef CreateSetHasIncomingClipAction(bool inHasIncomingClip);
    IActionRef CreateSetAlignmentAction(const TickTime& inAlignment);
    ITransitionRef GetTransition() const override;
    void SetTransition(const ITransitionRef& inTransition) override;
    UTF16String GetDisplayName() const override;
    ImmutableString GetMatchName() const override;
    float GetAlignment() const override;

protected:
    explicit TransitionTrackItem(const Guid& inMediaType) : TrackItem(kTrackItemType_Transition, inMediaType) {}
    void CopyInit(const TransitionTrackItem& inSource);
    void Serialize(StoredPart& ioPart); // the section "TransitionTrackItem"
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport,
                      PostProcessContext& ioContext) override; // finds the effect by its match name
private:
    ITransitionRef mTransition;
    TickTime mAlignment;
    UTF16String mDisplayName;
    ImmutableString mMatchName;
    bool mHasOutgoingClip = false, mHasIncomingClip = false;
    PluginDependencyMap mDependencies; // of an effect that is not there
};
using TransitionTrackItemRef = InterfaceRef<TransitionTrackItem>;
}
