/*
 * Holds the sound of a media: its format, its speed, the channel in use and the source that
 * renderers read from. The format comes from a description, from an attached source or from a
 * document. A frame rate override is kept as a speed relative to the native rate, and the waveform
 * is told of the speed and channel whenever it is set. File requests go on to the source, after
 * which the stream takes the source's waveform again on the main thread. The Corvel lock guards
 * the conformed path between saves and look-ups.
 */
#include <Audio/StackAudioRenderContextDescender.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/StoredPart.h>
#include <CV/Corvel/Corvel.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Sonarium/SonariumFactory.h>
#include <Zephyrbase/Source.h>
#include <algorithm>
#include <cmath>
#include <qelcore/Threads.h>

namespace CV {
namespace {

using SetSpeedAction = SetValueAction<&AudioStream::GetSpeed, &AudioStream::SetSpeed, &MediaStreamOld::NotifyChanged>;
using SetAudioChannelTypeAction =
    SetValueAction<&AudioStream::GetChannels, &AudioStream::SetChannels, &MediaStreamOld::NotifyChanged>;

// Keeps the speed itself, since a rate would only come close to it.
struct OverrideAudioFrameRateAction {
    InterfaceRef<AudioStream> mStream;
    Override<FrameRate> mFrameRate;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The speed is worked out at commit, from the native rate that the stream has then.
        SetSpeedAction(mStream, mStream->GetSpeedFor(mFrameRate)).Commit(inTransaction);
    }
};

ZB::AudioChannelLayout CreateChannelLayout(ZB::AudioChannelType inChannelType)
{
    // These two types say only how many channels there are, so their layout is made from the count
    // alone. The others get the layout that belongs to their type.
    const bool isDiscrete =
        inChannelType == ZB::kAudioChannelType_4Channel || inChannelType == ZB::kAudioChannelType_8Channel;
    return isDiscrete ? ZB::AudioChannelLayout(ZB::GetAudioChannelCount(inChannelType))
                      : ZB::CreateAudioChannelLayout(inChannelType);
}

}

CV_CREATABLE_CLASS(AudioStream)

InterfaceRef<AudioStream> AudioStream::Create() { return MakeObject<AudioStream>(); }

void AudioStream::SetStreamInfo(const AudioStreamInfo& inInfo, SInt32 inSingleChannel)
{
    // The description replaces the source, so the format members have to answer for it until a
    // source is attached.
    mAudioSource.Clear();
    mSingleChannel = inSingleChannel;
    mFrameRate = inInfo.mFrameRate;
    mDuration = inInfo.mDuration;
    mChannels = {inInfo.mChannelType, CreateChannelLayout(inInfo.mChannelType)};
    mSampleType = inInfo.mSampleType;
}

void AudioStream::SetAudioSource(const SN::IAudioSourceRef& inSource, SInt32 inSingleChannel)
{
    const TickTime duration = ZB::ISourceRef(inSource)->GetDuration(); // a source that throws has changed nothing
    const FrameRate frameRate = inSource->GetFrameRate();
    const Channels channels{inSource->GetChannelType(), inSource->GetChannels()};
    const SInt32 sampleType = inSource->GetSampleType();
    const SN::IAudioWaveformRef waveform = inSource->GetWaveform();
    // Only a source with a file of its own brings a path. With another kind, the former path
    // stays.
    if (const SN::IAudioSourceFileRef file(inSource); file) AssignConformedAudioPath(file->GetFilePath());
    mAudioSource = inSource;
    mSingleChannel = inSingleChannel;
    mFrameRate = frameRate;
    mDuration = duration;
    mChannels = channels;
    mSampleType = sampleType;
    // Comes last, since it hands the waveform the single channel that was set just above.
    SetWaveform(waveform);
}

void AudioStream::DetachAudioSource()
{
    // Has to come before the reference is dropped, as the file is reached through it.
    if (const SN::IAudioSourceFileRef file(mAudioSource); file) file->StopConforming();
    mAudioSource.Clear();
    mConformedAudioPath.clear();
    mWaveform.Clear();
}

void AudioStream::SetWaveform(const SN::IAudioWaveformRef& inWaveform)
{
    mWaveform = inWaveform;
    if (!mWaveform) return;
    // A waveform does not know the stream's settings by itself, so a new one gets both here. Later
    // speeds reach it through SetSpeed.
    mWaveform->SetSpeed(mSpeed);
    mWaveform->SetSingleChannel(mSingleChannel);
}

void AudioStream::SetSpeed(double inSpeed)
{
    // A speed of zero would turn the overridden frame rate into zero.
    QELCORE_REQUIRE(inSpeed != 0);
    mSpeed = inSpeed;
    if (mWaveform) mWaveform->SetSpeed(inSpeed);
}

void AudioStream::SetChannelType(ZB::AudioChannelType inChannelType)
{
    mChannels = {inChannelType, CreateChannelLayout(inChannelType)};
    NotifyChanged();
}

void AudioStream::CopyState(const AudioStream& inSource)
{
    // Source and waveform are shared with the other stream, not duplicated. Speed and single
    // channel must be copied before the waveform is set again at the end, because SetWaveform
    // passes them on.
    mDuration = inSource.mDuration;
    mAudioSource = inSource.mAudioSource;
    mWaveform = inSource.mWaveform;
    mConformedAudioPath = inSource.mConformedAudioPath;
    mIsPathFromDocument = inSource.mIsPathFromDocument;
    mFrameRate = inSource.mFrameRate;
    mChannels = inSource.mChannels;
    mSampleType = inSource.mSampleType;
    mCodecType = inSource.mCodecType;
    mSingleChannel = inSource.mSingleChannel;
    mSpeed = inSource.mSpeed;
    mRemovedFromProject = inSource.IsRemovedFromProject();
    if (mWaveform) SetWaveform(mWaveform); // it has gone on with what came later
}

ZB::ISourceRef AudioStream::GetSource() const { return ZB::ISourceRef(mAudioSource); }

IMediaStreamRef AudioStream::Clone() const
{
    const InterfaceRef<AudioStream> copy = Create();
    copy->CopyInit(*this);
    copy->CopyState(*this);
    // The copy goes on with the same source, but starts without path and waveform, and counts as
    // part of the project even if this stream was removed from it.
    copy->mConformedAudioPath.clear();
    copy->mWaveform.Clear();
    copy->mRemovedFromProject = false;
    return copy;
}

Override<FrameRate> AudioStream::GetFrameRateOverride() const
{
    // At a native rate of 24 and a speed of 1.25 the override is on, with a rate of 30. A speed of
    // exactly 1.0 means that there is none.
    return {mSpeed != 1.0, FrameRate(mFrameRate.GetValue() * mSpeed)};
}

double AudioStream::GetSpeedFor(const Override<FrameRate>& inOverride) const
{
    // The inverse of GetFrameRateOverride: 30 over a native 24 gives 1.25. Without an override, or
    // with an unknown native rate of zero that could not be divided by, the speed is 1.0.
    return inOverride.mIsOn && mFrameRate != qelmediatypes::kFrameRate_Zero
               ? inOverride.mValue.GetValue() / mFrameRate.GetValue()
               : 1.0;
}

void AudioStream::SetFrameRateOverride(const Override<FrameRate>& inOverride) { SetSpeed(GetSpeedFor(inOverride)); }

IActionRef AudioStream::CreateOverrideFrameRateAction(bool inOverride, const FrameRate& inFrameRate)
{
    return CreateAction(OverrideAudioFrameRateAction{this, {inOverride, inFrameRate}});
}

void AudioStream::AssignConformedAudioPath(const UTF16String& inPath)
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock()); // a save does it beside look-ups
    mConformedAudioPath = inPath;
    // Tells a path set while running from one that Serialize has read.
    mIsPathFromDocument = false;
}

void AudioStream::SetConformedAudioPath(const UTF16String& inPath)
{
    AssignConformedAudioPath(inPath);
    // The former source belongs to the former path, so the stream has none until another is
    // attached.
    mAudioSource.Clear();
}

IActionRef AudioStream::CreateSetAudioChannelTypeAction(ZB::AudioChannelType inChannelType)
{
    // Type and layout travel as one value, so that they cannot come apart when the action sets
    // them.
    return CreateAction(SetAudioChannelTypeAction(this, {inChannelType, CreateChannelLayout(inChannelType)}));
}

FrameRate AudioStream::GetAudioFrameRate() const { return mAudioSource ? mAudioSource->GetFrameRate() : mFrameRate; }

Result AudioStream::CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer)
{
    const IMediaRef media = GetMedia();
    if (!media) {
        QELCORE_ASSERT(false, "The stream has no media.");
        return Ulvo::kResult_Failure;
    }
    // TakeRefreshedSource starts no conforming for a removed stream, so it is asked for here, once
    // somebody wants to hear it.
    if (mRemovedFromProject) MediaRef(media)->StartAudioConformSoon();
    const StackAudioRenderContextDescender descender(inContext);
    // Media that is not online plays as silence in the stream's own channel layout, so the caller
    // still gets a renderer.
    const Result result =
        media->GetMediaInfoStatus(/*inRequestRelink=*/true) == kMediaInfo_Online
            ? SN::SonariumFactory::CreateAudioStreamRenderer(inContext, GetAudioFrameRate(), mAudioSource,
                                                             mSingleChannel, mSpeed, UlvoUnknownRef(this), outRenderer)
            : SN::SonariumFactory::CreateSilentRenderer(mChannels.mLayout, outRenderer);
    // The renderer is finished at this point. What follows only builds the conformed file, and is
    // left out for modes up to 3 and for offline media.
    if (!ResultSucceeded(result) || inContext->GetMode() <= 3 || media->IsOffline()) return result;
    const SN::IAudioSourceFileRef file(mAudioSource);
    // A file whose status is already a failure is not built again, or each new renderer would
    // repeat the attempt.
    if (file && !file->IsValid(/*inCheckDisk=*/true) && ResultSucceeded(file->GetStatus()))
        file->Build({}, inContext->GetName());
    return result;
}

void AudioStream::AccumulateHash(AudioHashAccumulator& ioHash, bool inForce)
{
    const IMediaRef media = GetMedia();
    QELCORE_ASSERT(media != NULL, "How did we get into this situation with no media here?");
    if (!media) return;
    const bool isOnline = media->GetMediaInfoStatus(/*inRequestRelink=*/false) == kMediaInfo_Online;
    // The parts are gathered apart, so that the caller's hash takes in one value for this stream,
    // however many parts there are.
    AudioHashAccumulator own;
    // Media that is not online adds nothing but this flag, so such streams hash alike, as they all
    // render silence.
    own.AddValue(static_cast<UInt8>(isOnline ? 0 : 1));
    if (isOnline) {
        const UTF16String fileKey = media->GetFileKey();
        own.AddData(fileKey.data(), fileKey.size() * sizeof(char16_t));
        const BinaryData modificationState = media->GetModificationState();
        own.AddData(modificationState.GetData(), modificationState.GetSize());
        const IMediaStreamRef videoStream = media->GetStream(kMediaType_Video);
        // The picture's rate counts only where it differs from the native one.
        if (const IVideoStreamRef video(videoStream);
            video && video->GetFrameRate() != videoStream->GetNativeFrameRate())
            own.AddValue(video->GetFrameRate().GetTicksPerFrame());
        // Stream 0 with channel -1 and speed 1.0 is the plain case and adds nothing. If one of
        // them differs, as with channel 2, all three go in, so the values keep their places.
        if (media->GetStreamNumber() != 0 || mSingleChannel != -1 || mSpeed != 1.0) { // another sound of the same file
            own.AddValue(media->GetStreamNumber());
            own.AddValue(mSingleChannel);
            own.AddValue(mSpeed);
        }
    }
    ioHash.AddValue(own.GetHash());
}

UTF16String AudioStream::GetFilePath() const
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    return mConformedAudioPath;
}

Guid AudioStream::GetDocumentID() const
{
    QELCORE_ASSERT(false, "Conformed sound has no metadata.");
    return {};
}

Guid AudioStream::GetContentState() const
{
    QELCORE_ASSERT(false, "Conformed sound has no metadata.");
    return {};
}

IFileOwnerRef AudioStream::GetSourceOwner() const
{
    // The lock covers only taking the reference. That reference keeps the source alive while the
    // caller uses it without the lock.
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    return IFileOwnerRef(mAudioSource);
}

void AudioStream::QuietFile(const UTF16String& inFilePath, SInt32 inValue, const BinaryData& inOpaqueData)
{
    if (const IFileOwnerRef owner = GetSourceOwner()) owner->QuietFile(inFilePath);
}

Result AudioStream::RefreshFile(const UTF16String& inFilePath, std::set<SInt32>& ioShared,
                                const BinaryData& inOpaqueData, const PluginDependencyMap& inDependencies)
{
    if (const IFileOwnerRef owner = GetSourceOwner()) owner->RefreshFile(inFilePath, ioShared);
    if (qelcore::threads::IsMainThread()) TakeRefreshedSource();
    else
        qelcore::threads::AsyncCallFromMainThread(
            [stream = InterfaceRef<AudioStream>(this)] { stream->TakeRefreshedSource(); });
    return kResult_Success;
}

void AudioStream::TakeRefreshedSource()
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    // Without a source the waveform is cleared too.
    SetWaveform(mAudioSource ? mAudioSource->GetWaveform() : SN::IAudioWaveformRef());
    const SN::IAudioSourceFileRef file(mAudioSource);
    if (file && !file->IsValid(/*inCheckDisk=*/true) && !mRemovedFromProject) file->StartConforming();
}

Result AudioStream::DeleteFile(const UTF16String& inFilePath)
{
    const IFileOwnerRef owner = GetSourceOwner();
    // Without a source there is nothing to delete, which counts as success.
    return owner ? owner->DeleteFile(inFilePath) : kResult_Success;
}

void AudioStream::PrepareSave(PreProcessContext& ioContext)
{
    const SN::IAudioSourceFileRef file(mAudioSource);
    // An unfinished file must not replace the path that the stream already has. The disk is not
    // checked here.
    if (!file || !file->IsValid(/*inCheckDisk=*/false)) return;
    AssignConformedAudioPath(file->GetFilePath());
    if (ioContext.mDeletionTag != 0) file->NotifyProjectSave(ioContext.mKey, ioContext.mDeletionTag);
}

const StoredClass& AudioStream::GetStoredClass() const
{
    // The last number is the version that Serialize writes. It has to rise when a value is added,
    // as it did to 5 for SingleChannel.
    static constexpr StoredClass kStored{"AudioStream", kAudioStreamClassID, 5};
    return kStored;
}

void AudioStream::Serialize(StoredPart& ioPart)
{
    // The same calls read and write, so names and order serve both ways. The lines after the check
    // for writing run on reading only, and repair what a document may hold.
    ioPart.RequireVersion(2, "AudioStream");
    ioPart.Value("SampleType", mSampleType);
    ioPart.Value("FrameRate", mFrameRate);
    ioPart.Value("ChannelType", mChannels.mType);
    ioPart.Value("SingleChannel", mSingleChannel, Since{5});
    ioPart.Value("CodecType", mCodecType);
    ioPart.Value("Duration", mDuration);
    ioPart.Value("ConformedAudioPath", mConformedAudioPath);
    ioPart.Value("Speed", mSpeed, 1.0);
    if (ioPart.IsWriting()) return;
    // A speed that is zero, negative, infinite or not a number would spoil the rates computed from
    // it.
    if (!std::isfinite(mSpeed) || mSpeed <= 0) mSpeed = 1.0;
    mIsPathFromDocument = true;
    mDuration = std::min(mDuration, kStillMediaDuration);
    // Only the type is stored. If it says 8 channels while the layout still has 2, the layout is
    // made anew from the type.
    if (mChannels.mLayout.size() != ZB::GetAudioChannelCount(mChannels.mType))
        mChannels.mLayout = CreateChannelLayout(mChannels.mType);
}

}
