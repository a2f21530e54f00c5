/*
 * Keeps the state of an audio clip track consistent while it is edited, armed for recording, saved
 * and loaded. Changes to items or the matrix make the cached hashes stale before listeners are
 * told. For recording, mHoldsInputs, mRecordChannelIndex and mRecordGenerator together describe
 * the inputs held at the moment, so they change in a fixed order. Records of rendered files pass
 * from Serialize to CompleteLoad through mAudioSourceItems, and whether that list is empty decides
 * what the next save writes.
 */
#include <Audio/InputAudioGenerator.h>
#include <CV/Audio/IAudioInputBuffer.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Core/ChangeModel.h>
#include <Core/CreatableClass.h>
#include <Plinth/ApplicationInfo.h>
#include <Sequence/Action/ClipTrackActions.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sequence/Audio/AudioClipTrackItem.h>
#include <Sequence/Audio/AudioTrackGroupActions.h>
#include <Sequence/Audio/AudioTransitionTrackItem.h>
#include <Sequence/ChannelMatrix.h>
#include <UlvoFoundation/ClassFactory.h>

// An audio clip track as a part of the model. AudioClipTrackSound.cpp has its renderer, hash and rendered files.
namespace CV {

CV_CREATABLE_CLASS(AudioClipTrack)

const ImmutableString& AudioClipTrack::GetSharedStationID()
{
    static const ImmutableString sStationID = Ulvo::StationRegistry::RegisterUniqueStation();
    return sStationID;
}

AudioClipTrack::AudioClipTrack() : ClipTrack(kMediaType_Audio, "AudioClipTrack"), AudioTrackImpl(this)
{
    const IPreviewCacheRef previewCache(Ulvo::CreateClassInstanceRef(kPreviewCacheClassID));
    Ulvo::StationUtils::AddListener(GetSharedStationID(), *this);
    Ulvo::StationUtils::AddListener(previewCache->GetStationID(), *this);
}

AudioClipTrack::~AudioClipTrack()
{
    // Listening ends first, so that no message arrives while the track is being taken down. The
    // inputs are given back while the generator, which knows their number, still exists.
    StopListening();
    UnregisterRecordGenerator();
}

AudioClipTrackRef AudioClipTrack::Create(ZB::AudioChannelType inChannelType, const FrameRate& inFrameRate,
                                         const ISourceFactoryRef& inSourceFactory)
{
    const auto track = MakeObject<AudioClipTrack>();
    track->InitByChannelType(kAudioTrackType_Clip, inChannelType, inFrameRate);
    track->mSourceFactory = inSourceFactory;
    return track;
}

AudioClipTrackRef AudioClipTrack::Create(const ZB::AudioChannelLayout& inLayout, const FrameRate& inFrameRate,
                                         const ISourceFactoryRef& inSourceFactory)
{
    const auto track = MakeObject<AudioClipTrack>();
    track->InitByChannelList(kAudioTrackType_Clip, inLayout, inFrameRate);
    track->mSourceFactory = inSourceFactory;
    return track;
}

void AudioClipTrack::CopyInit(const AudioClipTrack& inSource, bool inKeepIDs)
{
    mSourceFactory = inSource.mSourceFactory;
    mMatrix = inSource.mMatrix;
    AudioTrackImpl::CopyInit(inSource, inKeepIDs);
    ClipTrack::CopyInit(inSource, inKeepIDs);
}

void AudioClipTrack::AddItem(const ITrackItemRef& inItem)
{
    if (const AudioTransitionTrackItemRef transition(inItem); transition) {
        transition->SetAudioChannelLayout(GetChannelList());
        transition->SetFrameRate(GetFrameRate());
    }
    // An edit has given the item all that the track decides, by a step. Without an edit it lacks what it can't do without.
    if (const AudioClipTrackItemRef clip(inItem); clip && !clip->FindPanner())
        clip->SetPanner(clip->MakeFormatFor(IAudioTrackRef(this)).mPanner);
    ClipTrack::AddItem(inItem);
}

void AudioClipTrack::SetIndex(SInt32 inIndex)
{
    ClipTrack::SetIndex(inIndex);
    // The generator has its own copy of the index and outlives disarming, so it is updated even
    // when the track holds no inputs.
    if (mRecordGenerator) InputAudioGeneratorRef(mRecordGenerator)->SetTrackIndex(inIndex);
}

IActionRef AudioClipTrack::CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset, bool inStrict)
{
    return CreateAction(AudioClipTrackRippleAction{this, inPosition, inOffset, inStrict});
}

ConstString AudioClipTrack::GetProjectKey()
{
    // This kind of host keeps the rendered clips of all its projects under one key.
    if (Plinth::GetApplicationType() == Plinth::kApplicationType_SharesRenderedSound)
        return ConstString(u"36D7582B-0ACE-45f9-B52B-B7DCCC669DA9");
    return ClipTrack::GetProjectKey();
}

void AudioClipTrack::SetAudioFrameRate(const FrameRate& inFrameRate)
{
    AudioTrackImpl::SetAudioFrameRate(inFrameRate);
    // Without a list of the items: memory must not run out when some tracks have the new rate already.
    for (const TrackItemEntry& entry : GetClipEntries())
        static_cast<AudioClipTrackItem*>(entry.mItem.Get())->SetFrameRates(inFrameRate, inFrameRate);
    // Each step continues at the end of the last span, and spans without an item are gaps. One
    // transition at 100 to 120 gives three steps: the gap before it, the transition and the gap up
    // to the limit.
    for (TrackSpan span; span.mEnd < kTrackTime_Max;) {
        span = FindSpan(kTrackItemType_Transition, span.mEnd);
        if (span.mItem) AudioTransitionTrackItemRef(span.mItem)->SetFrameRate(inFrameRate);
    }
    if (mRecordGenerator) InputAudioGeneratorRef(mRecordGenerator)->SetFrameRate(inFrameRate);
}

bool AudioClipTrack::CanRecord() const
{
    const ZB::AudioChannelType type = GetChannelType();
    // A track of 16 channels qualifies too, but it is armed as mono or stereo, through the
    // SetRecordEnabled that takes a channel type.
    return type == ZB::kAudioChannelType_Mono || type == ZB::kAudioChannelType_Stereo ||
           type == ZB::kAudioChannelType_16Channel;
}

void AudioClipTrack::SetRecordEnabled(bool inEnabled, ZB::AudioChannelType inChannelType)
{
    ChangeModel(GetDataLock(), [&] {
        if (!inEnabled) UnregisterRecordGenerator();
        else if (inChannelType == ZB::kAudioChannelType_Mono || inChannelType == ZB::kAudioChannelType_Stereo)
            RegisterRecordGenerator(inChannelType, mRecordChannelIndex);
        else QELCORE_ASSERT(false, "A recording is mono or stereo.");
        mRecordEnabled = inEnabled;
    });
}

ZB::AudioChannelType AudioClipTrack::GetRecordChannelType() const
{
    return mHoldsInputs ? mRecordGenerator->GetAudioChannelType() : GetChannelType();
}

// Registers the new inputs before it releases the old ones, so an exception from the registration
// leaves the old state intact. The release reads mRecordChannelIndex and the generator's channel
// count, so neither may change earlier: the caller stores a new index afterwards, and SwitchTo
// follows the release. A former generator is kept as an object, with its takes, even when the
// channel type changes.
void AudioClipTrack::RegisterRecordGenerator(ZB::AudioChannelType inChannelType, UInt32 inFirstInput)
{
    const InputAudioGeneratorRef former(mRecordGenerator);
    InputAudioGeneratorRef generator;
    if (former && former->GetAudioChannelType() == inChannelType) former->RegisterFor(inFirstInput);
    else
        generator = InputAudioGeneratorRef(CreateAudioInputBufferRef()->RegisterForInput(
            inFirstInput, ZB::GetAudioChannelCount(inChannelType), GetFrameRate()));
    UnregisterRecordGenerator();
    if (!former) mRecordGenerator = generator;
    else if (generator) former->SwitchTo(*generator.Get());
    InputAudioGeneratorRef(mRecordGenerator)->SetTrackIndex(GetIndex());
    mHoldsInputs = true;
}

void AudioClipTrack::UnregisterRecordGenerator()
{
    // Clearing the flag while testing it makes a second call do nothing, so callers need not know
    // whether inputs are held.
    if (!std::exchange(mHoldsInputs, false)) return;
    CreateAudioInputBufferRef()->UnregisterForInput(mRecordChannelIndex, mRecordGenerator->GetNumAudioChannels());
}

void AudioClipTrack::SetRecordChannelIndex(UInt32 inIndex)
{
    ChangeModel(GetDataLock(), [&] {
        if (mHoldsInputs) RegisterRecordGenerator(GetRecordChannelType(), inIndex);
        // Stored last, because the call above still needs the old index. For a stereo track that
        // goes from input 2 to 4, it registers two inputs from 4 and then releases two from 2.
        mRecordChannelIndex = inIndex;
    });
}

IActionRef AudioClipTrack::CreateSetRecordChannelIndexAction(UInt32 inIndex)
{
    QELCORE_REQUIRE(CanRecord());
    return CreateAction(SetRecordChannelIndexAction(this, inIndex));
}

void AudioClipTrack::SwapMatrix(ChannelMatrix& ioMatrix)
{
    // The caller gets the former matrix back in its argument, so a second swap with it restores
    // the earlier state.
    mMatrix.swap(ioMatrix);
    InvalidateItems();
    NotifyTrackAndInfoChanged();
}

IActionRef AudioClipTrack::CreateSetMatrixAction(const ChannelMatrix& inMatrix)
{
    return CreateAction(SetMatrixAction{this, inMatrix});
}

void AudioClipTrack::InvalidateItems()
{
    mItemsHash.MarkStale();
    InvalidateHash();
    // A track may be without a group, but if it has one, the group's hash must go stale as well.
    if (GetGroup()) GetGroup()->InvalidateHash();
}

void AudioClipTrack::Notify(const Message& inMessage)
{
    // That is how the audio half learns of what the base changes by itself, such as the mute switch.
    if (MessageCast<TrackChangedMessage>(inMessage)) InvalidateHash();
    ClipTrack::Notify(inMessage);
}

void AudioClipTrack::OnChildMessage(const Message& inMessage)
{
    if (!HandleComponentMessage(inMessage)) ClipTrack::OnChildMessage(inMessage);
}

// Hosts draw on a clip whether its rendered file is there.
void AudioClipTrack::OnMessage(const Message& inMessage)
{
    const auto* const complete = MessageCast<AudioClipTrackSourceCompleteMessage>(inMessage);
    // The completion message reaches all audio clip tracks, so each one answers only to its own.
    // Deleted preview files concern every track, whatever the sender.
    if ((complete && complete->mParam1 == this) || MessageCast<AllPreviewFilesDeletedMessage>(inMessage))
        NotifyDirect(TrackInfoChangedMessage(this, kTime_Zero, kTime_Max));
}

// An empty matrix is not written, and reading a document without one leaves ioMatrix as it is. The
// matrix is written inside an object under the wrapper key; text without that key is read as the
// matrix itself.
static void SerializeMatrix(StoredPart& ioPart, ChannelMatrix& ioMatrix)
{
    namespace JSON = qelcore::serialization;
    const UTF16String kWrapper = u"SerializerWrappedObject";
    UTF16String text;
    if (ioPart.IsWriting()) {
        if (ioMatrix.empty()) return;
        text = JSON::GetJSONString(JSON::grammar::object{{kWrapper, ChannelMatrixToJSON(ioMatrix)}});
        ioPart.Value("Matrix", text);
    } else if (ioPart.Value("Matrix", text) && !text.empty()) {
        const JSON::Variant value = JSON::JSONParse(text);
        const JSON::Variant* const wrapped = JSON::GetVariantInObject(value, kWrapper);
        ioMatrix = ChannelMatrixFromJSON(wrapped ? *wrapped : value);
    }
}

void AudioClipTrack::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kOldestVersion = 2;
    ioPart.RequireVersion(kOldestVersion, "AudioClipTrack");
    SerializeLegacyPanner(ioPart);
    ioPart.Value("RecordChannel", mRecordChannelIndex);
    ClipTrack::Serialize(ioPart);
    AudioTrackImpl::Serialize(ioPart);

    // Records that a validating load has left in the member are written back unchanged; otherwise
    // they are collected anew. In the call below, both choices are variables of the same type, so
    // reading fills the member itself and not a copy.
    const bool collects = ioPart.IsWriting() && mAudioSourceItems.empty();
    AudioSourceItems collected = collects ? GetSourceFiles().Collect(GetSoundsToSave()) : AudioSourceItems();
    ioPart.Objects("PreviewItems", "PreviewItem", collects ? collected : mAudioSourceItems);
    SerializeMatrix(ioPart, mMatrix);
}

void AudioClipTrack::VisitParts(const PartVisitor& inVisit)
{
    ClipTrack::VisitParts(inVisit);
    inVisit(GetComponentChain());
}

void AudioClipTrack::PrepareSave(PreProcessContext& ioContext)
{
    ClipTrack::PrepareSave(ioContext);
    GetSourceFiles().KeepFiles(GetSoundsToSave(), ioContext);
}

void AudioClipTrack::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    AudioTrackImpl::CompleteLoad(inLoadSupport);
    ClipTrack::CompleteLoad(inLoadSupport, ioContext);
    InvalidateMix(); // the chain has found its effects
    mSourceFactory = inLoadSupport->GetSourceFactory();
    if (mAudioSourceItems.empty()) return;
    AudioSourceFiles::KeepFilesOfDocument(mAudioSourceItems, ioContext);
    // A validating load keeps the checked records in the member, where the next save finds them.
    // Any other load hands them over and empties the member, so that later saves collect the
    // current files. The source factory has been set by then.
    if (inLoadSupport->GetLoadType() == kProjectLoadType_Validate) ValidateAudioSourceItems(mAudioSourceItems);
    else SetAudioSourceItems(std::exchange(mAudioSourceItems, {}));
}

}
