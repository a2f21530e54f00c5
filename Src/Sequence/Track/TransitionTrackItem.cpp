/*
 * Holds what a transition item knows of its effect, its place around the cut and the clips it
 * joins. The effect arrives either through SetTransition, once, or after a load, when CompleteLoad
 * looks it up by the match name that Serialize has read. The names and dependencies are kept
 * beside the effect, so an item whose effect can't be found still has something to show and to
 * save.
 */
#include <CV/Core/Results.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Core/ChangeModel.h>
#include <Core/UnannouncedSound.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Utils/HostEffect.h>

namespace CV {

TransitionTrackItem::TransitionTrackItem(const Guid& inMediaType) : TrackItem(kTrackItemType_Transition, inMediaType) {}

void TransitionTrackItem::CopyInit(const TransitionTrackItem& inSource)
{
    TrackItem::CopyInit(inSource);
    // The copy gets a clone, so the two items don't share one effect. A source without an effect
    // leaves the copy without one, but its names and dependencies still come along.
    if (inSource.mTransition) mTransition = inSource.mTransition->Clone();
    mAlignment = inSource.mAlignment;
    mDisplayName = inSource.mDisplayName;
    mMatchName = inSource.mMatchName;
    mHasOutgoingClip = inSource.mHasOutgoingClip;
    mHasIncomingClip = inSource.mHasIncomingClip;
    mDependencies = inSource.mDependencies;
}

void TransitionTrackItem::SetTransition(const ITransitionRef& inTransition)
{
    QELCORE_REQUIRE(inTransition != NULL);
    // An item takes an effect once. A different effect needs a new item.
    QELCORE_REQUIRE(mTransition == NULL);
    ChangeModel(GetDataLock(), [&] {
        mDisplayName = inTransition->GetDisplayName();
        mMatchName = inTransition->GetMatchName();
        mTransition = inTransition;
        if (HasParent()) NoteUnannouncedSound(); // a new item is on no track yet
    });
}

void TransitionTrackItem::SetMatchName(const ImmutableString& inMatchName)
{
    QELCORE_REQUIRE(!inMatchName.empty());
    mMatchName = inMatchName;
}

void TransitionTrackItem::SetAlignmentInternal(const TickTime& inAlignment)
{
    QELCORE_REQUIRE(inAlignment >= qelmediatypes::kTime_Zero);
    mAlignment = inAlignment;
}

float TransitionTrackItem::GetAlignment() const
{
    const TickTime duration = GetDuration();
    // The cut as a share of the duration: an alignment of 10 in a duration of 40 gives 0.25. An
    // item without length gives 0 and avoids the division by zero.
    return duration == kTime_Zero ? 0.0f : static_cast<float>(mAlignment / duration);
}

void TransitionTrackItem::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kVersion = 3;
    constexpr UInt32 kOldestVersion = 2;
    constexpr UInt32 kVersionWithDependencies = 3;
    StoredPart part = ioPart.Section("TransitionTrackItem", kVersion);
    if (!part) return;
    part.RequireVersion(kOldestVersion, "TransitionTrackItem");
    TrackItem::Serialize(part);
    part.Value("Alignment", mAlignment);
    part.Value("DisplayName", mDisplayName);
    part.Value("MatchName", mMatchName);
    part.Value("HasOutgoingClip", mHasOutgoingClip);
    part.Value("HasIncomingClip", mHasIncomingClip);
    // A section of version 2 has no dependencies, so reading one leaves the map as it was.
    if (part.GetVersion() >= kVersionWithDependencies)
        SerializeEffectDependencies(part, UlvoUnknownRef(mTransition), mDependencies);
}

void TransitionTrackItem::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    mTransition = inLoadSupport->FindTransition(mMatchName);
    if (!mTransition) {
        // The early return leaves the stored display name and dependencies untouched. With an
        // effect at hand, its current display name replaces the stored one.
        LogMissingEffect(inLoadSupport, ioContext, kMissingTransition, mMatchName);
        return;
    }
    mDisplayName = mTransition->GetDisplayName();
    RestoreEffectDependencies(UlvoUnknownRef(mTransition), mDependencies, inLoadSupport, mDisplayName);
}

}
