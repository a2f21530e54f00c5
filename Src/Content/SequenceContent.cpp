/*
 * Plays the picture or sound of a sequence and passes its changes on to whoever uses the content.
 * Each content has a chosen camera, which is stored, and a selected one, which differs only while
 * a camera is tried out. The end last announced is remembered, so that a change of length is
 * reported even when the other half of the sequence caused it. SetCameras also keeps a count of
 * trials shared by all contents.
 */
#include <CV/Corvel/Corvel.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Content/SequenceContent.h>
#include <Core/Action.h>
#include <Core/UnannouncedSound.h>
#include <algorithm>

namespace CV {

using SequenceContentSetIsMulticamAction =
    SetValueAction<&SequenceContent::IsMulticam, &SequenceContent::SetIsMulticam>;
using SequenceContentSelectTrackIndexAction =
    SetValueAction<&SequenceContent::GetChosenTrackIndex, &SequenceContent::ChooseTrackIndex>;

// Counts the contents whose selected camera differs from the chosen one. At zero both give the
// same names, so switching between them needs no notice.
static std::atomic<SInt32> sTrialCount{0};
static std::atomic<bool> sNamesChosenCameras{false};

// While such an object exists, GetNamingTrackIndex gives the chosen camera instead of one being
// tried. The flag is not counted, so two of them must not overlap.
NamesOfChosenCameras::NamesOfChosenCameras()
{
    sNamesChosenCameras = true;
    if (sTrialCount != 0) NoteUnannouncedSound();
}

NamesOfChosenCameras::~NamesOfChosenCameras()
{
    sNamesChosenCameras = false;
    if (sTrialCount != 0) NoteUnannouncedSound();
}

UTF16String SequenceContent::GetName() const { return mSequence ? mSequence->GetName() : UTF16String(); }

UlvoUnknownRef SequenceContent::GetPart() const
{
    return mSequence ? UlvoUnknownRef(mSequence->GetTrackGroup(mMediaType)) : UlvoUnknownRef();
}

// Picture and sound both last as long as the longer of the two.
TickTime SequenceContent::GetPartDuration() const
{
    const TickTime end = mSequence ? mSequence->GetEnd() : kTime_Invalid;
    // Whoever asks in the middle of an edit has to hear of the next change, also when that takes this one back.
    if (end != mAnnouncedEnd.load()) mAnnouncedEnd = kTime_Invalid;
    return end;
}

void SequenceContent::SetTarget(const UlvoUnknownRef& inNewTarget)
{
    QELCORE_REQUIRE(inNewTarget != NULL);
    QELCORE_REQUIRE(ISequenceRef(inNewTarget) != NULL);
    const ISequenceRef sequence(inNewTarget);
    // A damaged document may have left its sequence without the track group, and then the sequence's copies too.
    const bool playsNothing = mSequence && !GetPart();
    QELCORE_CONTRACT(playsNothing || sequence->GetTrackGroup(mMediaType) != NULL, "mTrackGroup != NULL",
                     qelcore::config::kOutputContractViolation);
    mSequence = sequence;
    // Comes after the call, which may itself have set the announced end to invalid.
    mAnnouncedEnd = GetPartDuration();
}

void SequenceContent::ReleaseReferences() { mSequence.Set({}); }

void SequenceContent::CopyTarget(const Content& inSource, bool inNoPendingPropagation)
{
    const auto& source = static_cast<const SequenceContent&>(inSource);
    mSequence.Set(source.mSequence, inNoPendingPropagation);
    mAnnouncedEnd = GetPartDuration();
    mIsMulticam = source.mIsMulticam;
    // The chosen index goes in twice, so a copy starts without the trial that its source may be
    // in.
    SetCameras(source.mChosenTrackIndex, source.mChosenTrackIndex);
}

void SequenceContent::SetIsMulticam(bool inIsMulticam)
{
    mIsMulticam = inIsMulticam;
    NotifyContentChanged();
}

void SequenceContent::SetCameras(SInt32 inSelected, SInt32 inChosen)
{
    const auto countTrial = [this] { return *mSelectedTrackIndex == mChosenTrackIndex ? 0 : 1; };
    // Takes out this content's old share before the new one is added. From 1 chosen and selected,
    // trying 2 brings the count from 0 to 1, and choosing 2 brings it back to 0. Writing an index
    // elsewhere would upset the count.
    sTrialCount -= countTrial();
    *mSelectedTrackIndex = inSelected;
    mChosenTrackIndex = inChosen;
    sTrialCount += countTrial();
}

SInt32 SequenceContent::GetNamingTrackIndex() const
{
    return sNamesChosenCameras ? GetChosenTrackIndex() : GetSelectedTrackIndex();
}

void SequenceContent::TryTrackIndex(SInt32 inTrackIndex)
{
    const Ulvo::CriticalSectionLock lock(
        GetCorvelLock()); // not while a file is rendered, whose renderer would follow it
    // The chosen index stays, so a document saved during a trial doesn't store the tried camera.
    SetCameras(inTrackIndex, mChosenTrackIndex);
    NoteUnannouncedSound();
}

void SequenceContent::ChooseTrackIndex(SInt32 inTrackIndex)
{
    // Choosing ends a trial, as both indices become the same.
    SetCameras(inTrackIndex, inTrackIndex);
    NotifyContentChanged();
}

IActionRef SequenceContent::CreateSetIsMulticamAction(bool inIsMulticam)
{
    return CreateAction(SequenceContentSetIsMulticamAction(this, inIsMulticam));
}

IActionRef SequenceContent::CreateSelectTrackIndexAction(SInt32 inTrackIndex)
{
    return CreateAction(SequenceContentSelectTrackIndexAction(this, inTrackIndex));
}

void SequenceContent::OnChildMessage(const Message& inMessage)
{
    if (const auto* const change = MessageCast<SequenceChangedMessage>(inMessage)) {
        UpdateOriginalDuration();
        // An empty range means that this half of the sequence did not change.
        const bool pictureChanged = change->mVideoEnd > change->mVideoStart;
        const bool soundChanged = change->mAudioEnd > change->mAudioStart;
        // The other half may change the length alone. The hash of the sound, speed curves and reversed clips follow it.
        const TickTime end = GetPartDuration();
        // GetPartDuration has already made the announced end invalid if the length differs, so the
        // exchange sees a difference and at the same time records the end as announced.
        const bool lengthChanged = mAnnouncedEnd.exchange(end) != end;
        if (lengthChanged || (mMediaType == kMediaType_Video ? pictureChanged : soundChanged)) OnSequenceChanged();
    } else if (MessageCast<SequenceInfoChangedMessage>(inMessage)) {
        Notify(ContentInfoChangedMessage(this));
    }
}

void SequenceContent::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kVersion = 3;
    constexpr UInt32 kVersionWithContent = 2;
    StoredPart part = ioPart.Section("SequenceSource", kVersion);
    if (part.GetVersion() >= kVersionWithContent) Content::Serialize(part);
    else Node::Serialize(part);
    part.Object("Sequence", mSequence);
    part.Value("IsMulticam", mIsMulticam);
    // Going through 32 bits stores an index of -1 as 4294967295, and the cast on reading makes it
    // -1 again. Widened directly, it would be stored as a 64-bit number.
    UInt64 trackIndex = static_cast<UInt32>(mChosenTrackIndex);
    part.Value("SelectedTrackIndex", trackIndex);
    if (ioPart.IsWriting()) return;
    QELCORE_ASSERT(mSequence.Get() != NULL, "A stored clip plays a sequence that is not in the document.");
    SetCameras(static_cast<SInt32>(trackIndex), static_cast<SInt32>(trackIndex));
}

void SequenceContent::SerializeOriginalDuration(StoredPart& ioPart)
{
    ioPart.Value("OriginalDuration", mOriginalDuration);
    // An invalid length is left as it is, because CompleteLoad tells by it that none was stored. A
    // negative one becomes zero.
    if (ioPart.IsReading() && mOriginalDuration != kTime_Invalid)
        mOriginalDuration = std::clamp(mOriginalDuration, kTime_Zero, kTime_Max);
}

void SequenceContent::VisitParts(const PartVisitor& inVisit)
{
    Content::VisitParts(inVisit);
    inVisit(mSequence);
}

void SequenceContent::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    // Unlike a file, a sequence cannot have grown while its project was closed.
    const TickTime stored = mOriginalDuration;
    Content::CompleteLoad(inLoadSupport, ioContext);
    // The base class raises the length to that of the sequence. With 100 stored and a sequence of
    // 120 it would now be 120, and this brings back 100. Only without a stored length does the
    // computed one stay, at least zero.
    mOriginalDuration = stored != kTime_Invalid ? stored : std::max(mOriginalDuration, kTime_Zero);
    mAnnouncedEnd = GetPartDuration();
}

}
