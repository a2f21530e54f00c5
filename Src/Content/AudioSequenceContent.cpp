/*
 * Ties a nested sequence's sound to its rendered files through edits, saves and loads. After an
 * edit, the new hash is compared with the last one; if it differs, a matching file is looked up
 * and its waveform, or none, goes to the sequence. The shim remembers whether there ever was a
 * rendered file, which spares other sequences that work. A stored preview item is taken over in
 * CompleteLoad and written again by Serialize. News of a finished file goes through one station to
 * the main thread.
 */
#include "AudioSequenceContent.h"
#include <CV/Project/IProjectLoadSupport.h>
#include <Core/CreatableClass.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Sequence.h>
#include <Sonarium/AudioWaveform.h>
#include <UlvoFoundation/ClassFactory.h>

namespace CV {

CV_CREATABLE_CLASS(AudioSequenceContent)

namespace {
// Hears for all contents: if each listened itself, a sequence that is nested n times would cost n * n calls.
class ContentStation : public Ulvo::Listener {
public:
    // mID is declared further down, but it is initialized before this body runs.
    ContentStation() { Ulvo::StationUtils::AddListener(mID, *this); }
    void OnMessage(const Message& inMessage) override
    {
        if (const auto* const complete = MessageCast<SequenceSourceCompleteMessage>(inMessage))
            NodeRef(complete->mParam1)->NotifyDirectWithoutLock(ContentInfoChangedMessage(complete->mParam1));
    }
    const ImmutableString mID = Ulvo::StationRegistry::RegisterUniqueStation();
};
}

static const ImmutableString& GetAudioSequenceContentStation()
{
    // The first call may come from a thread that renders; the language sees to it that a local
    // static is initialized once.
    static const ContentStation& sStation = *new ContentStation; // never destroyed: messages may be on their way
    return sStation.mID;
}

AudioSequenceContent::AudioSequenceContent(const ISourceFactoryRef& inSourceFactory)
    : SequenceContent(kMediaType_Audio), mSourceFactory(inSourceFactory)
{
    // The cache is not kept: its files may hold the sequence that this content is in.
    const IPreviewCacheRef previewCache(Ulvo::CreateClassInstanceRef(kPreviewCacheClassID));
    Ulvo::StationUtils::AddListener(previewCache->GetStationID(), *this);
}

// Listening ends before the members are destroyed, so that OnMessage can't meet a half-destroyed
// content.
AudioSequenceContent::~AudioSequenceContent() { StopListening(); }

void AudioSequenceContent::OnMessage(const Message& inMessage)
{
    if (MessageCast<AllPreviewFilesDeletedMessage>(inMessage)) NotifyDirect(ContentInfoChangedMessage(this));
}

void AudioSequenceContent::PostSourceComplete()
{
    // The content itself does not listen here: ContentStation hears the message and has the
    // content named in it send its ContentInfoChangedMessage.
    Ulvo::StationUtils::PostMessageToUIThread(GetAudioSequenceContentStation(), SequenceSourceCompleteMessage(this));
}

double AudioSequenceContent::GetRateRatio(const FrameRate& inFrameRate) const
{
    if (!GetTrackGroup()) return 1.0;
    const FrameRate frameRate = GetAudioFrameRate();
    // A sequence has no speed of its own, so the rates alone count: values of 48000 here and 24000
    // in inFrameRate give 2.
    return frameRate == inFrameRate ? 1.0 : frameRate.GetValue() / inFrameRate.GetValue();
}

void AudioSequenceContent::SetTarget(const UlvoUnknownRef& inNewTarget)
{
    const ISequenceRef sequence(inNewTarget);
    // The shim is fetched before the target changes: if that throws, the content still has its old
    // target with the matching shim. A target that is no sequence leaves the shim empty.
    const AudioSequenceShimRef shim = sequence ? GetOrCreateAudioSequenceShim(sequence) : AudioSequenceShimRef();
    SequenceContent::SetTarget(inNewTarget);
    mShim = shim;
}

void AudioSequenceContent::ReleaseReferences()
{
    SequenceContent::ReleaseReferences();
    mShim.Clear();
    mAudioPreview.Clear();
}

void AudioSequenceContent::CopyTarget(const Content& inSource, bool inNoPendingPropagation)
{
    SequenceContent::CopyTarget(inSource, inNoPendingPropagation);
    // The source must be an AudioSequenceContent too, for the cast is not checked.
    const auto& source = static_cast<const AudioSequenceContent&>(inSource);
    mShim = source.mShim;
    mSourceFactory = source.mSourceFactory;
}

UInt32 AudioSequenceContent::GetCameraCount() const { return ITrackGroupRef(GetPart())->GetClipTrackCount(); }

RenderedSound AudioSequenceContent::GetMixSound() const
{
    const IAudioRenderableRef mix = GetAudioPart();
    // The whole mix is meant, whatever the content's own boundaries are: if the group ends at 10
    // s, the source duration and mEnd are both 10 s. So contents that are trimmed differently
    // share one file.
    const TickTime end = ITrackGroupRef(mix)->GetEnd();
    return {.mRenderable = mix,
            .mPreviewID = mix->GetPreviewID(),
            .mFrameRate = mix->GetAudioFrameRate(),
            .mSourceStart = kTime_Zero,
            .mSourceDuration = end,
            .mStart = kTime_Zero,
            .mEnd = end};
}

RenderedSounds AudioSequenceContent::GetMixSoundIfRendered() const
{
    const AudioTrackGroupRef group(GetPart());
    if (!group || !AudioSourceFiles::HasFilesOf(group->GetGUID())) return {};
    return {GetMixSound()};
}

void AudioSequenceContent::RegisterSource(const SN::IAudioSourceFileRef& inFile, UInt32 inTrackIndex) const
{
    const SN::IAudioSourceRef source(inFile);
    const SN::IAudioWaveformRef waveform = source ? source->GetWaveform() : SN::IAudioWaveformRef();
    // Only a real file is noted, which lets OnSequenceChanged do its work from then on. The
    // sequence is told in either case, since an empty waveform has to replace the one it had.
    if (source && mShim) mShim->NoteRenderedFile();
    SequenceRef(GetSequence())->SetAudioPreviewFile(waveform, inTrackIndex);
}

void AudioSequenceContent::RegisterCameraSources() const
{
    if (!IsMulticam()) return;
    for (UInt32 camera = 0; camera < GetCameraCount(); ++camera)
        RegisterSource(GetTrackGroup()->GetMulticamSource(camera), camera);
}

bool AudioSequenceContent::UpdateSourceHash()
{
    AudioHashAccumulator hash;
    AccumulateHash(hash, /*inForce=*/false);
    const UTF16String text = AudioHashToString(hash.GetHash());
    // The hash is made before the lock is taken, so the lock covers the exchange alone. It is
    // needed because BuildMixFile may come here on another thread than an edit does.
    const std::lock_guard lock(mSourceHashLock);
    return std::exchange(mSourceHash, text) != text;
}

void AudioSequenceContent::OnSequenceChanged()
{
    SequenceContent::OnSequenceChanged();
    // The hash looks at every clip. An edit of a sequence that was never rendered has no file to find, and is spared
    // it.
    if (!mShim || !mShim->HasHadRenderedFile() || !GetTrackGroup()) return;
    RegisterCameraSources(); // a track without sound moves them too, and the hash doesn't tell of it
    // With the same hash the mix sounds as before, so the file that the sequence was given still
    // fits.
    if (!UpdateSourceHash()) return;
    const SN::IAudioSourceFileRef file = GetSourceFiles().FindSource(GetMixSound());
    // With neither a file nor a group source there is no waveform to show or to take away, and no
    // message is sent.
    const bool waveformChanges = file || GetTrackGroup()->GetGroupSource();
    RegisterSource(file, Sequence::kMasterMixIndex);
    if (waveformChanges) PostSourceComplete();
}

void AudioSequenceContent::PrepareSave(PreProcessContext& ioContext)
{
    SequenceContent::PrepareSave(ioContext); // the track group keeps the files of the cameras
    GetSourceFiles().KeepFiles(GetSoundsToSave(), ioContext);
}

void AudioSequenceContent::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    SequenceContent::CompleteLoad(inLoadSupport, ioContext);
    mSourceFactory = inLoadSupport->GetSourceFactory();
    // The member is emptied so that a later save collects the files of that moment instead of
    // writing this item again. Only a load that validates puts an item back.
    const AudioSourceItemRef stored = std::exchange(mAudioPreview, {});
    if (!GetTrackGroup()) return;
    mShim = GetOrCreateAudioSequenceShim(GetSequence());

    const bool validates = inLoadSupport->GetLoadType() == kProjectLoadType_Validate;
    if (stored) AudioSourceFiles::KeepFilesOfDocument({stored}, ioContext);
    if (stored && (mSourceFactory || !validates)) {
        const RenderedSound mix = GetMixSound();
        const AudioSourceItems kept = GetSourceFiles().Reopen({stored}, {mix}, validates);
        if (validates) {
            mAudioPreview = kept.empty() ? stored : kept.front();
        } else {
            // Kept for GetSoundsToSave, so that a save can still name items whose files have not
            // been found yet.
            mWaitingItems = kept;
            mShim->NoteRenderedFile(); // it may be found only once the media are online
            RegisterSource(GetSourceFiles().FindSource(mix), Sequence::kMasterMixIndex);
        }
    }
    if (!validates) RegisterCameraSources();
}

void AudioSequenceContent::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kVersionWithZeroForNoDuration = 2;
    ioPart.RequireVersion(1, "AudioSequenceContent");
    SequenceContent::Serialize(ioPart);
    // An item left by a validating load is written as it is, in the other branch, which also does
    // the reading.
    if (ioPart.IsWriting() && !mAudioPreview) {
        for (AudioSourceItemRef& item : GetSourceFiles().Collect(GetSoundsToSave()))
            ioPart.Object("AudioPreview", item);
    } else {
        ioPart.Object("AudioPreview", mAudioPreview);
    }
    SerializeOriginalDuration(ioPart);
    // In version 2 a zero stood for no duration, so it becomes kTime_Invalid. In other versions a
    // zero is kept as a real value.
    if (ioPart.GetVersion() == kVersionWithZeroForNoDuration && mOriginalDuration == kTime_Zero)
        mOriginalDuration = kTime_Invalid;
}

}
