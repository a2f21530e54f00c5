/*
 * Keeps a clip together with its name and its master clip, and can move the clip to another master
 * clip. SetMasterClip keeps the registration of the clip in step with mMasterClip; creation,
 * destruction, loading and switching go through it. A switch first works out which content
 * replaces which, returning its errors while the model is untouched, and then makes the change in
 * one go. After reading, CompleteLoad supplies a master clip if none was stored and brings the
 * contents of older data up to date.
 */
#include "CopySharingContent.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/Content/IContent.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/StoredPart.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Sequence/ISequence.h>
#include <Clip/AudioClip.h>
#include <Clip/ChildClip.h>
#include <Clip/IMasterClipPrivate.h>
#include <Clip/MasterClip.h>
#include <Content/IContentPrivate.h>
#include <Content/SequenceContent.h>
#include <Core/Action.h>
#include <Core/ChangeModel.h>
#include <Core/CreatableClass.h>
#include <Core/OneOwner.h>
#include <Core/Transaction.h>
#include <Sequence/Nesting.h>
#include <Utils/WholeStep.h>
#include <algorithm>

namespace CV {

CV_CREATABLE_CLASS(ChildClip)

ChildClipRef ChildClip::Create(const IClipRef& inClip, const UTF16String& inName, const IMasterClipRef& inMasterClip)
{
    QELCORE_REQUIRE(inClip != NULL);
    const auto childClip = MakeObject<ChildClip>();
    childClip->mClip = inClip;
    childClip->mName = inName;
    // Has to follow the assignment of mClip, since SetMasterClip registers nothing while there is
    // no clip.
    childClip->SetMasterClip(inMasterClip);
    return childClip;
}

ChildClip::ChildClip() : Node("SubClip") {}
// Unregisters the clip, so that the master clip doesn't go on counting it.
ChildClip::~ChildClip() { SetMasterClip({}); }

IMasterClipRef ChildClip::GetMasterClip() const { return mMasterClip; }

void ChildClip::SetName(const UTF16String& inName)
{
    mName = inName;
    Notify(ChildClipChangedMessage(this, kTime_Min, kTime_Max));
}

// Setting the same master clip again takes its count for this clip from 1 to 2 and back to 1, so
// it never passes through zero.
void ChildClip::SetMasterClip(const IMasterClipRef& inMasterClip)
{
    if (const IMasterClipPrivateRef masterClip(inMasterClip); masterClip && mClip)
        // Registering comes first, since it may fail. If the master clip stays the same, it counts the clip twice
        // meanwhile.
        masterClip->RegisterChildClip(mClip);
    // Reached only once the new registration has succeeded. If that throws, the former
    // registration and mMasterClip are both unchanged.
    if (const IMasterClipPrivateRef former(mMasterClip); former && mClip) former->UnregisterChildClip(mClip);
    mMasterClip = inMasterClip;
}

static bool IsSequenceContent(const IContentRef& inContent)
{
    return inContent->GetContentType() == kContentType_Sequence;
}

// Each use of a sequence has a content of its own, so that one looks at the sequence.
static bool PlaysTheSame(const IContentRef& inContent, const IContentRef& inOther)
{
    // Nothing equals a null content, not even another null.
    if (!inContent || !inOther) return false;
    if (!IsSequenceContent(inContent) || !IsSequenceContent(inOther)) return inContent == inOther;
    return ISequenceContentRef(inContent)->GetSequence() == ISequenceContentRef(inOther)->GetSequence();
}

// Gives the first match, and nothing when there is no master clip.
static std::optional<UInt32> FindAudioIndex(const IMasterClipRef& inMasterClip, const IContentRef& inContent)
{
    const UInt32 count = inMasterClip ? inMasterClip->GetClipCount(kMediaType_Audio) : 0;
    for (UInt32 index = 0; index < count; ++index)
        if (PlaysTheSame(inMasterClip->GetClip(kMediaType_Audio, index)->GetContent(), inContent)) return index;
    return std::nullopt;
}

// A placed clip of a multicam scene goes on showing its camera, whichever copy of the scene it plays.
static void KeepCamera(const IContentRef& inFormer, const IContentRef& ioContent)
{
    const InterfaceRef<SequenceContent> former(inFormer), content(ioContent);
    // Only a pair of sequence contents has a camera to carry over; for media this does nothing.
    if (!former || !content) return;
    content->SetIsMulticam(former->IsMulticam());
    content->ChooseTrackIndex(former->GetChosenTrackIndex());
}

Result ChildClip::SwitchMasterClip(const IMasterClipRef& inMasterClip,
                                   const AudioContentIndexMap& inAudioContentIndexMap)
{
    return SwitchMasterClip(inMasterClip, inAudioContentIndexMap, kTime_Zero, std::nullopt);
}

Result ChildClip::SwitchMasterClip(const IMasterClipRef& inMasterClip,
                                   const AudioContentIndexMap& inAudioContentIndexMap, const TickTime& inShift,
                                   const std::optional<TickTime>& inOriginalDuration)
{
    // Collecting the contents allocates, and callers get that failure as a result code. Other
    // exceptions pass through.
    try {
        return TrySwitchMasterClip(inMasterClip, inAudioContentIndexMap, inShift, inOriginalDuration);
    } catch (const std::bad_alloc&) {
        return kResult_OutOfMemory;
    }
}

Result ChildClip::TrySwitchMasterClip(const IMasterClipRef& inMasterClip,
                                      const AudioContentIndexMap& inAudioContentIndexMap, const TickTime& inShift,
                                      const std::optional<TickTime>& inOriginalDuration)
{
    const IMasterClipPrivateRef newMasterClip(inMasterClip);
    if (!newMasterClip || WouldHoldItself(*this, inMasterClip)) return kResult_Unspecified;

    // The clip's own content comes first, then those assigned to single channels. One content may
    // occur repeatedly; the loop below handles it once.
    std::vector<IContentRef> playedContents{mClip->GetContent()};
    if (const AudioClipRef audioClip(mClip.Get()); audioClip)
        for (const auto& secondary : audioClip->GetSecondaryContents())
            if (secondary->GetAssignedContent()) playedContents.push_back(secondary->GetAssignedContent());

    const MasterClipRef formerMasterClip(mMasterClip);
    // A waiting content may not be among the audio clips of the former master clip, so its index
    // and shift are asked for separately.
    const bool isAwaited = formerMasterClip && formerMasterClip->Awaits(mClip->GetContent()) &&
                           IContentPrivateRef(mClip->GetContent())->IsWaiting();
    const MasterClip::StreamPlace own =
        isAwaited ? formerMasterClip->FindPlaceOfWaiting(mClip->GetContent()) : MasterClip::StreamPlace();
    const TickTime shift = inShift + own.mShift;
    const Guid mediaType = mClip->GetMediaType();
    ContentMap newContents;
    for (const IContentRef& content : playedContents) {
        if (newContents.contains(content)) continue;
        const std::optional<UInt32> formerIndex = FindAudioIndex(mMasterClip, content);
        // Such a content is neither the clip's own nor an audio clip of the former master clip; it
        // was assigned to a channel from elsewhere.
        const bool isOfOtherFilm = mMasterClip && content != mClip->GetContent() && !formerIndex;
        if (isOfOtherFilm && !inAudioContentIndexMap.contains(content)) {
            const MasterClipRef film(inMasterClip);
            const IContentRef waiting =
                film && formerMasterClip ? film->FindSameWaiting(*formerMasterClip.Get(), content) : IContentRef();
            if (waiting) {
                newContents[content] = waiting;
                continue;
            }
            if (shift != kTime_Zero) return kResult_Unspecified; // that film doesn't move along
            // Without an entry in newContents it is not replaced, which is right only while
            // nothing is shifted.
            continue;
        }
        UInt32 index = 0;
        if (mediaType != kMediaType_Video && inAudioContentIndexMap.empty()) {
            // Without a map the place is kept: a content from the third audio clip, index 2, is
            // replaced by the one at index 2 of the new master clip. Video uses index 0.
            index = formerIndex.value_or(own.mIndex);
        } else if (mediaType != kMediaType_Video) {
            const auto found = inAudioContentIndexMap.find(content);
            QELCORE_ASSERT(found != inAudioContentIndexMap.end(),
                           "The audio clips content object was not found in the AudioContentIndexMap!");
            if (found == inAudioContentIndexMap.end()) return kResult_Unspecified;
            index = found->second;
        }
        const IContentRef newContent = newMasterClip->GetContent(mediaType, index);
        // One stream that the new master clip lacks refuses the whole switch, before anything has
        // changed.
        if (!newContent) return kResult_Unspecified;
        // A sequence content is cloned for this clip, because KeepCamera writes to it and a shared
        // one would change the camera of other clips.
        newContents[content] =
            IsSequenceContent(newContent) ? newContent->Clone(/*inNoPendingPropagation=*/false) : newContent;
        KeepCamera(content, newContents[content]);
    }
    ChangeModel(GetDataLock(), [&] {
        const TransactionRef steps = Transaction::Create();
        // Declared before the first step is committed, so that a failure in any later one takes
        // back those already made.
        const OnFailure takeBack([&] { steps->TakeBack(); });
        // Goes through SetMasterClip, so that taking the step back moves the registration back as
        // well.
        SetValueAction<&ChildClip::GetMasterClip, &ChildClip::SetMasterClip>(this, inMasterClip).Commit(steps);
        // The entry exists: the clip's own content never counts as one of another film, so the
        // loop above has either replaced it or returned.
        if (inOriginalDuration)
            IContentPrivateRef(newContents.at(mClip->GetContent()))->SetOriginalDuration(*inOriginalDuration);
        IClipPrivateRef(mClip.Get())->PlayInstead(newContents, shift);
    });
    return kResult_Success;
}

IChildClipRef ChildClip::CreateCopySharingContent() const
{
    return Create(CopySharingContent(mClip), mName, mMasterClip);
}
// This copy and the next get no master clip and are registered nowhere until SetMasterClip is
// called.
IChildClipRef ChildClip::CreateCopyQuietly() const { return Create(mClip->CreateCopyQuietly(), mName, {}); }
IChildClipRef ChildClip::CreateCopyKeepingID() const
{
    return Create(ClipRef(mClip.Get())->CreateCopyKeepingID(), mName, {});
}

void ChildClip::OnChildMessage(const Message& inMessage)
{
    // Changes of the clip are passed on as changes of this object, over all time.
    if (MessageCast<ClipChangedMessage>(inMessage)) Notify(ChildClipChangedMessage(this, kTime_Min, kTime_Max));
    else if (MessageCast<ClipInfoChangedMessage>(inMessage)) Notify(ChildClipInfoChangedMessage(this));
}

void ChildClip::Serialize(StoredPart& ioPart)
{
    Node::Serialize(ioPart);
    ioPart.Value("Name", mName);
    SerializeOwned(ioPart, "Clip", mClip, CopySharingContent);
    // Read into a local variable, since writing to the member directly would bypass the
    // registration. SetMasterClip follows once the clip is known to be there.
    IMasterClipRef masterClip = mMasterClip;
    ioPart.Object("MasterClip", masterClip);
    if (ioPart.IsWriting()) return;
    if (!mClip) throw exIllegalData(u"SubClip did not find its clip");
    SetMasterClip(masterClip);
    // Only noted here; CompleteLoad makes the replacement, when a master clip has been looked up.
    mHasOwnContent = ioPart.GetVersion() < 3;
}

void ChildClip::VisitParts(const PartVisitor& inVisit)
{
    inVisit(mMasterClip);
    inVisit(mClip);
}

// Older versions silenced the channels and streams that a file lacked, and told nobody that clips wait for them.
static void AwaitLostSound(const AudioClipRef& inClip, const MasterClipRef& inMasterClip)
{
    if (!inClip || !inMasterClip) return;
    // A known content is still one of the master clip's streams or already awaited, so only single
    // channels can be lost.
    const bool isKnown =
        inMasterClip->Awaits(inClip->GetContent()) || FindAudioIndex(inMasterClip, inClip->GetContent());
    if (isKnown) return inClip->AwaitLostChannels(); // the user has silenced the others
    const auto isAssigned = [](const auto& inChannel) { return bool(inChannel->GetAssignedContent()); };
    const std::vector<NodeRef> players = NodeRef(inClip->GetContent())->GetParents();
    for (const NodeRef& player : players) {
        const AudioClipRef clip(player);
        // One player with an assigned channel, or one that is no audio clip, is enough to leave
        // all as they are. Hence this loop ends before anything is changed.
        if (!clip || std::ranges::any_of(clip->GetSecondaryContents(), isAssigned)) return; // it is still there
    }
    inMasterClip->Await(inClip->GetContent());
    IContentPrivateRef(inClip->GetContent())->SetWaiting(true);
    for (const NodeRef& player : players) AudioClipRef(player)->ResetSecondaryContent();
}

void ChildClip::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    ioContext.RegisterClipID(mClip);
    // The order matters: PlayContentOfMasterClip needs the master clip, and AwaitLostSound must
    // see the content that the clip ends up with.
    if (!mMasterClip) SetMasterClip(inLoadSupport->FindMasterClip(mClip));
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
    if (mHasOwnContent) PlayContentOfMasterClip();
    AwaitLostSound(AudioClipRef(mClip.Get()), MasterClipRef(mMasterClip));
    IClipPrivateRef(mClip.Get())->SetInUse(true);
}

void ChildClip::PlayContentOfMasterClip()
{
    mHasOwnContent = false;
    QELCORE_ASSERT(mMasterClip != NULL);
    const IContentRef content = mClip->GetContent();
    // A sequence keeps its content, since each use has its own.
    if (!mMasterClip || IsSequenceContent(content)) return;
    const IContentRef newContent = IMasterClipPrivateRef(mMasterClip)->GetContent(mClip->GetMediaType(), 0);
    // If the master clip has no such content, the clip goes on playing its own.
    if (newContent) IClipPrivateRef(mClip.Get())->PlayInstead({{content, newContent}}, kTime_Zero);
}
}
