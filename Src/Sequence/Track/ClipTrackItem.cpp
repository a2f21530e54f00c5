/*
 * Holds what video and audio clip items have in common: a child clip to play, a component chain, a
 * mute state and references to the transitions at both ends. An item gets its parts from
 * Initialize, from CopyInit or from Serialize followed by CompleteLoad, and each of these ways
 * ends by making the item known to its components. Later changes come in through the setters or as
 * messages of the child nodes, and both lead to the same change hooks. The handle functions at
 * file level tell how far the content goes beyond what the clip shows.
 */
#include <CV/Clip/IMasterClip.h>
#include <CV/Component/IComponent.h>
#include <CV/Content/IContent.h>
#include <CV/Core/Results.h>
#include <Clip/ChildClip.h>
#include <Clip/Clip.h>
#include <Core/Action.h>
#include <Core/ChangeModel.h>
#include <Core/OneOwner.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <algorithm>
#include <optional>

namespace CV {

ClipTrackItem::ClipTrackItem(const Guid& inMediaType)
    : TrackItem(kTrackItemType_Clip, inMediaType), ComponentOwner(this)
{
}

void ClipTrackItem::Initialize(const IChildClipRef& inChildClip, const TickTime& inStart, const TickTime& inEnd,
                               UInt32 inTrackIndex, const IComponentChainRef& inComponents)
{
    QELCORE_REQUIRE(inChildClip != NULL);
    QELCORE_REQUIRE(inComponents != NULL);
    TrackItem::Init(inStart, inEnd, GetMediaType(), inTrackIndex);
    ComponentOwner::Init(inComponents);
    mChildClip = inChildClip;
    SetClipTrackItemOnComponents(this);
}

// The last return serves every mode but the first two, so a mode added later is copied quietly
// unless it gets a line of its own.
static IChildClipRef CopyChildClip(const IChildClipRef& inChildClip, TrackItemCopyMode inMode)
{
    if (inMode == kTrackItemCopy_Plain) return inChildClip->CreateCopySharingContent();
    if (inMode == kTrackItemCopy_KeepingIDs) return inChildClip->CreateCopyKeepingID();
    return inChildClip->CreateCopyQuietly();
}

void ClipTrackItem::CopyInit(const ClipTrackItem& inSource, TrackItemCopyMode inMode,
                             const IComponentChainRef& inComponents)
{
    TrackItem::CopyInit(inSource);
    mIsMuted = inSource.mIsMuted;
    mChildClip = CopyChildClip(inSource.mChildClip, inMode);
    mHeadTransition = inSource.mHeadTransition.Get();
    mTailTransition = inSource.mTailTransition.Get();
    if (inComponents) ComponentOwner::Init(inComponents);
    else ComponentOwner::CopyInit(inSource);
    // Has to come last, since the chain exists only after one of the two calls above, and its
    // components have to refer to this item and not to the source.
    SetClipTrackItemOnComponents(this);
}

IClipTrackItemRef ClipTrackItem::CloneWithoutComponents() const
{
    return IClipTrackItemRef(CreateCopy(kTrackItemCopy_WithoutComponents));
}

// Takes the same hook as a message from the child clip, so a derived class reacts alike to a clip
// that is replaced and to one that changes.
void ClipTrackItem::SetChildClip(const IChildClipRef& inChildClip)
{
    QELCORE_REQUIRE(inChildClip != NULL);
    mChildClip = inChildClip;
    OnChildClipChanged();
}

void ClipTrackItem::SetMuted(bool inMuted)
{
    mIsMuted = inMuted;
    NotifyChanged();
}

void ClipTrackItem::SetHeadTransition(const ITransitionTrackItemRef& inTransition)
{
    mHeadTransition = inTransition;
    NotifyChanged();
}

void ClipTrackItem::SetTailTransition(const ITransitionTrackItemRef& inTransition)
{
    mTailTransition = inTransition;
    NotifyChanged();
}

// Passes the work on to the child clip and sends no message itself. inOriginalDuration counts only
// with inSetOriginalDuration; otherwise the child clip gets an empty optional.
Result ClipTrackItem::SwitchMasterClip(const IMasterClipRef& inMasterClip, const TickTime& inTimeOffset,
                                       const TickTime& inOriginalDuration, bool inSetOriginalDuration,
                                       const AudioContentIndexMap& inAudioContentIndexMap)
{
    QELCORE_REQUIRE(inMasterClip != NULL);
    QELCORE_REQUIRE(mChildClip.Get() != NULL);
    const auto originalDuration = inSetOriginalDuration ? std::optional(inOriginalDuration) : std::nullopt;
    return ChildClipRef(mChildClip.Get())
        ->SwitchMasterClip(inMasterClip, inAudioContentIndexMap, inTimeOffset, originalDuration);
}

TickTime ClipTrackItem::GetMaxEnd() const
{
    const IClipRef clip = GetClip();
    const TickTime contentEnd = clip->GetPlayBackwards() ? clip->GetScaledDuration() : clip->GetScaledCurrentDuration();
    // The in point lies at the item's start, so the content before it takes no room on the track:
    // with a start of 100, an in point of 20 and content up to 50, the item can reach 130.
    return GetStart() + contentEnd - clip->GetInPoint();
}

bool ClipTrackItem::HasFlaggedComponent() const
{
    const IComponentChainRef components = GetComponentChain();
    return components && std::ranges::any_of(components->GetComponents(), [](const IComponentRef& inComponent) {
               return inComponent->GetFilterFlag();
           });
}

// Clip time counts from the start of the content, so the in point is itself the length of what
// lies before it.
TickTime GetHeadHandle(const IClipRef& inClip) { return inClip->GetInPoint(); }

TickTime GetTailHandle(const ClipTrackItemRef& inClipTrackItem)
{
    if (inClipTrackItem->HasUnlimitedMedia()) return kTime_Max;
    const IClipRef clip = inClipTrackItem->GetClip();
    return clip->GetScaledCurrentDuration() - clip->GetOutPoint();
}

void ClipTrackItem::OnChildMessage(const Message& inMessage)
{
    if (MessageCast<ChildClipChangedMessage>(inMessage)) {
        OnChildClipChanged();
    } else if (MessageCast<ChildClipInfoChangedMessage>(inMessage)) {
        // Only the information about the clip is different, so this goes around OnChildClipChanged
        // and does not count as a change of the item.
        Notify(TrackItemInfoChangedMessage(this));
    } else if (MessageCast<ComponentChainChangedMessage>(inMessage) ||
               MessageCast<ComponentChainStructureChangedMessage>(inMessage)) {
        OnComponentChainChanged();
    }
}

void ClipTrackItem::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kVersion = 4;
    constexpr UInt32 kOldestVersion = 1;
    StoredPart part = ioPart.Section("ClipTrackItem", kVersion);
    // Without the section nothing is read, and an item that has no child clip by then fails
    // IsWhole.
    if (!part) return;
    part.RequireVersion(kOldestVersion, "ClipTrackItem");
    SerializeOwned(part, "SubClip", mChildClip,
                   [](const IChildClipRef& inClip) { return inClip->CreateCopySharingContent(); });
    part.Value("IsMuted", mIsMuted);
    if (part.IsWriting()) { // the links and groups that are read count themselves
        UInt32 groupRefCount = GetMemberships().GetGroupRefCount();
        UInt32 linkRefCount = GetMemberships().GetLinkRefCount();
        part.Value("GroupRefCount", groupRefCount);
        part.Value("LinkRefCount", linkRefCount);
    }
    part.Object("HeadTransition", mHeadTransition);
    // Read into a local first, because one transition cannot be both head and tail of the same
    // item. If both names are equal, the head keeps it and the tail stays as it was.
    ITransitionTrackItemRef tailTransition = mTailTransition;
    part.Object("TailTransition", tailTransition);
    if (part.IsReading() && tailTransition != mHeadTransition.Get()) mTailTransition = tailTransition;
    ComponentOwner::Serialize(part);
    TrackItem::Serialize(part);
}

bool ClipTrackItem::IsWhole() const
{
    // The child clip has to be tested before GetClip, which dereferences it.
    if (!TrackItem::IsWhole() || !mChildClip || !GetComponentChain()) return false;
    const IClipRef clip = GetClip();
    return clip && clip->GetMediaType() == GetMediaType();
}

// The two transitions are child nodes too, but are not visited here: the track keeps them in a
// list of its own.
void ClipTrackItem::VisitParts(const PartVisitor& inVisit)
{
    inVisit(mChildClip);
    inVisit(GetComponentChain());
}

void ClipTrackItem::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
    // An item that was loaded has gone through neither Initialize nor CopyInit, so its components
    // learn of it here.
    SetClipTrackItemOnComponents(this);
}

}
