/*
 * Turns the channel assignment of an audio clip into a renderer, a hash, a peak level and waveform
 * points. All four start from GetPlayedContents, which groups the clip's channels by what they
 * play, so that one generator or waveform can serve several channels. Playback and peak
 * measurement share BuildRenderer, and the measured peak is kept together with a hash of what was
 * measured. A waveform request first tries to fill the buffer within the call and queues a request
 * only if points are still lacking. GenerateWaveform copies what it needs from the model under the
 * Corvel lock and computes from those copies afterwards.
 */
#include <Audio/StackAudioRenderContextDescender.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Component/IComponentParam.h>
#include <CV/Content/IContent.h>
#include <CV/Core/IProgress.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Clip/AudioClip.h>
#include <Clip/ClipChannels.h>
#include <Content/IContentPrivate.h>
#include <Content/Played.h>
#include <Marker/ShiftInFile.h>
#include <Plinth/ApplicationInfo.h>
#include <Sonarium/AudioSource.h>
#include <Sonarium/AudioWaveform.h>
#include <Sonarium/Sonarium.h>
#include <Sonarium/SonariumFactory.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoMessaging/Station.h>
#include <Zephyrbase/Control.h>
#include <algorithm>
#include <cmath>

// How an audio clip sounds: its node in the audio graph, its peak and its waveforms.
namespace CV {

// Entries are in the order of the first clip channel that uses them, and each pair holds the
// clip's channel and the content's. A stereo file on channels 0 and 1 without offset gives one
// entry with {0, 0} and {1, 1}; if channel 1 had another offset, there would be two entries.
AudioClip::PlayedContents AudioClip::GetPlayedContents() const
{
    PlayedContents played;
    const SecondaryContents contents = GetSecondaryContents();
    const IContentRef own = GetContent();
    // Every channel of a nested sequence plays that sequence, whatever is assigned.
    const bool isSequence = own->GetContentType() == kContentType_Sequence;
    for (UInt32 channel = 0; channel < contents.size(); ++channel) {
        const IContentRef content = isSequence ? own : contents[channel]->GetContent();
        // A channel without content counts as offset zero, so that all such channels fall into one
        // entry with a null content, which the users of the list have to expect.
        const TickTime offset = isSequence || !content ? kTime_Zero : contents[channel]->GetOffset();
        auto found = std::ranges::find_if(played, [&](const PlayedContent& inPlayed) {
            return inPlayed.mContent == content && inPlayed.mOffset == offset;
        });
        // The insertion may invalidate the old iterator, so the returned one takes its place
        // before the channel is added below.
        if (found == played.end()) found = played.insert(found, {content, offset, {}});
        // Stays assigned while the content is without it.
        const SInt32 sourceChannel = contents[channel]->GetChannelIndex();
        // The -1 means silence. BuildRenderer leaves such a channel out, and TakePoints gives it
        // empty points.
        found->mChannels.emplace_back(channel, HasChannel(content, sourceChannel) ? sourceChannel : -1);
    }
    return played;
}

bool AudioClip::PlaysOneChannelTwice() const
{
    const PlayedContents played = GetPlayedContents();
    // Two channels in a single entry share content and offset, so the entry holds exactly two
    // pairs and both indexes below exist.
    if (mSecondaryContent.size() != 2 || played.size() != 1 || !played[0].mContent) return false;
    const std::vector<std::pair<UInt32, SInt32>>& channels = played[0].mChannels;
    // Two silent channels are equal as well, both being -1, hence the test for a real channel
    // first.
    return channels[0].second >= 0 && channels[0].second == channels[1].second;
}

Result AudioClip::CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer)
{
    // A range without a valid start plays from zero. The clip's gain goes in here, whereas the
    // peak is measured with a gain of 1.
    const TickTime start = GetRange().mStart;
    return BuildRenderer(inContext, start == kTime_Invalid ? kTime_Zero : start, mGain, outRenderer);
}

// Makes one generator for each played content, puts an offset renderer around it where channels
// are shifted, and joins them all in one clip renderer that knows which source channel feeds which
// clip channel. The first content that fails ends the whole build, and outRenderer isn't assigned
// then.
Result AudioClip::BuildRenderer(const SN::IAudioRenderContextRef& inContext, const TickTime& inStart, float inGain,
                                SN::IAudioGeneratorRef& outRenderer) const
{
    const StackAudioRenderContextDescender descender(inContext);
    SN::ClipGenerators generators;
    for (const PlayedContent& played : GetPlayedContents()) {
        const IAudioContentRef content(played.mContent);
        if (!content) continue;
        SN::IAudioGeneratorRef generator;
        Result result = content->CreateClipRenderer(inContext, GetFrameRate(), generator);
        if (!ResultSucceeded(result)) return result;
        if (played.mOffset != kTime_Zero) {
            // In the time of the source, as the content has its boundaries.
            const FrameRate frameRate = IAudioRenderableRef(played.mContent)->GetAudioFrameRate();
            const TickTime offset = played.mOffset * played.mContent->GetRateRatio(frameRate);
            // The same variable is input and output here, so the input is passed as a reference of
            // its own, which stays valid while the output is assigned.
            result = SN::SonariumFactory::CreateAudioContentRenderer(
                inContext, frameRate, frameRate, SN::IAudioGeneratorRef(generator), /*inHasBoundaries=*/true, offset,
                kTime_Max, UlvoUnknownRef(played.mContent), generator);
            if (!ResultSucceeded(result)) return result;
        }
        auto& channels = generators[generator];
        for (const auto& [clipChannel, sourceChannel] : played.mChannels)
            if (sourceChannel >= 0) channels[clipChannel] = static_cast<UInt32>(sourceChannel);
    }
    // A channel that is played twice would be 3 dB louder.
    constexpr float kMinus3dB = 0.7071f;
    // 20 * log10(0.7071) is about -3 dB, so a clip with gain 2.0 that plays one channel twice is
    // rendered with about 1.414. One application type keeps the full gain.
    const bool isLouder =
        PlaysOneChannelTwice() && Plinth::GetApplicationType() != Plinth::kApplicationType_KeepsMonoGain;
    return SN::SonariumFactory::CreateAudioClipRenderer(inContext, GetFrameRate(), generators, GetAudioChannelType(),
                                                        inStart, isLouder ? inGain * kMinus3dB : inGain,
                                                        GetContent()->GetRateRatio(GetFrameRate()), outRenderer);
}

// Everything goes into an accumulator of its own first, and ioHash gets just one value for the
// clip. The order of the values and the conditions for adding them are part of the result: a
// change to either gives unchanged clips another hash.
void AudioClip::AccumulateHash(AudioHashAccumulator& ioHash, bool inForce)
{
    // The hash is not kept, since several setters of a clip send no message.
    AudioHashAccumulator own;
    own.AddValue(GetEffectiveSpeed());
    own.AddValue(GetPlayBackwards());
    own.AddValue(GetMaintainPitch());
    own.AddValue(mGain);
    own.AddValue(GetInPoint().GetTicks());
    own.AddValue(GetOutPoint().GetTicks());
    if (IsRemapped()) {
        const std::string curve = GetTimeRemapping()->GetSpeedParam()->AsUTF8String();
        own.AddData(curve.data(), curve.size());
        // A curve that begins before its content once played something else, and there are files of that.
        ZB::ParamValue<double> start;
        ZB::IControlRef(GetTimeRemapping()->GetSpeedParam())->GetLowerBound(start);
        // Only a negative start is added, so curves that begin at zero or later keep the hash that
        // they have without it.
        if (start.GetValue() < 0) own.AddValue(start.GetValue());
    }
    const PlayedContents contents = GetPlayedContents();
    for (const PlayedContent& played : contents)
        if (const IAudioRenderableRef renderable(played.mContent); renderable) renderable->AccumulateHash(own, inForce);
    for (const PlayedContent& played : contents) {
        // A zero offset is left out, so a clip without shifted channels hashes as if there were no
        // offsets.
        if (played.mOffset != kTime_Zero) own.AddValue(played.mOffset);
        for (const auto& [clipChannel, sourceChannel] : played.mChannels) {
            own.AddValue(sourceChannel);
            // With one content the order of the source channels already tells the clip channels.
            // With two it doesn't: A on channels 0 and 2 with B on 1, and A on 0 and 1 with B on
            // 2, can both give the source channels 0, 1, 0. The clip channels 0, 2, 1 and 0, 1, 2
            // tell them apart.
            if (contents.size() > 1) own.AddValue(clipChannel); // which channels play which
        }
    }
    ioHash.AddValue(own.GetHash());
}

// Null for a content without played media; the callers test the stream before they use it.
static IMediaStreamRef GetMediaStream(const IContentRef& inContent)
{
    const IMediaRef media = GetPlayedMedia(inContent);
    return media ? media->GetStream(kMediaType_Audio) : IMediaStreamRef();
}

void AudioClip::NotifyAudioSourceFile()
{
    // Looks only at the clip's own content, not at contents assigned to single channels. Without a
    // stream, or with a source of another kind, nothing happens.
    const IMediaStreamRef stream = GetMediaStream(GetContent());
    if (const SN::IAudioSourceFileRef file(stream ? stream->GetSource() : ZB::ISourceRef()); file)
        file->FinishConforming();
}

// Whether the content can be read now, without waiting for its file.
static bool CanBeRead(const IContentRef& inContent)
{
    const IMediaStreamRef stream = GetMediaStream(inContent);
    // Without an audio stream there is no file to wait for, so such a content doesn't hold up the
    // measurement.
    if (!stream) return true;
    const SN::IAudioSourceFileRef file(stream->GetSource());
    return file && file->IsValid(/*inCheckDisk=*/true);
}

// Renders the played stretch block by block with gain 1 and returns the largest absolute sample.
// When the sound can't be had, the result is 1.0, and the stored peak stays as it is.
float AudioClip::CalculatePeakAmplitude(const IProgressRef& inProgress)
{
    constexpr float kUnknown = 1.0f;
    constexpr UInt32 kBlockFrames = 2048;
    const PlayedContents contents = GetPlayedContents();
    const bool canBeRead =
        std::ranges::all_of(contents, [](const PlayedContent& inPlayed) { return CanBeRead(inPlayed.mContent); });
    if (GetContent()->GetContentType() != kContentType_Media || !canBeRead) return kUnknown;

    // The renderer plays the content as it is: speed and direction come later, on the track. So the stretch is measured
    // in content time.
    const auto [start, end] = GetPlayedContent();
    const TickTime duration = end - start;
    // The hash covers all that the measurement depends on: the stretch, the contents, their
    // offsets and source channels. The clip's gain is missing on purpose of the result, which
    // doesn't contain it either, so a change of volume needs no new measurement.
    AudioHashAccumulator sound;
    sound.AddValue(start);
    sound.AddValue(duration);
    for (const PlayedContent& played : contents) {
        if (const IAudioRenderableRef renderable(played.mContent); renderable)
            renderable->AccumulateHash(sound, /*inForce=*/false);
        sound.AddValue(played.mOffset);
        for (const auto& [clipChannel, sourceChannel] : played.mChannels) sound.AddValue(sourceChannel);
    }
    // A negative peak fails this test whatever the hash is, and so stands for a clip that has not
    // been measured.
    if (mPeakAmplitude >= 0 && mMeasuredSound == sound.GetHash()) return mPeakAmplitude;

    SN::AudioRenderContextSettings settings;
    settings.mBlockFrames = kBlockFrames;
    settings.mDuration = duration;
    // The description is held by a shared pointer, so the change of its range in the loop below
    // reaches whoever holds the same object. The range is TickTime(4.0) long while the renderer is
    // built and started, and empty for each block.
    settings.mPrefetch = std::make_shared<SN::AudioPrefetchDescription>();
    settings.mPrefetch->mRanges = {{kTime_Zero, TickTime(4.0)}};
    const SN::IAudioRenderContextRef context = SN::SonariumFactory::CreateAudioRenderContext(settings);
    SN::IAudioGeneratorRef renderer;
    const Result result = BuildRenderer(context, start, 1.0f, renderer);
    // Comes before the result is tested, so that the context's building is finished after a
    // failure too.
    context->FinishBuilding();
    if (!ResultSucceeded(result)) return kUnknown;
    renderer->StartRendering();

    const SInt64 frameCount = duration.ToFrame64(GetFrameRate());
    SN::AudioBuffer buffer;
    buffer.Init(GetSecondaryContentCount(), kBlockFrames);
    // 5000 frames make 5000 / 2048 + 1 = 3 steps, for the blocks at 0, 2048 and 4096. The + 1
    // covers the partial last block and keeps the number above zero for an empty stretch.
    ProgressRange progress(inProgress, frameCount / kBlockFrames + 1);
    float peak = 0;
    for (SInt64 frame = 0; frame < frameCount; frame += kBlockFrames) {
        settings.mPrefetch->mRanges.front() = {kTime_Zero, kTime_Zero};
        renderer->GetAudioData(TickTime(frame, GetFrameRate()), buffer, 0);
        // The last block is cut at the end of the stretch: of 5000 frames it compares 5000 - 4096
        // = 904 samples and ignores what the buffer holds beyond them.
        const SInt64 count = std::min<SInt64>(frameCount - frame, kBlockFrames);
        for (UInt32 channel = 0; channel < buffer.GetNumChannels() && !buffer.IsSilent(); ++channel)
            for (SInt64 i = 0; i < count; ++i) peak = std::max(peak, std::abs(buffer.GetChannel(channel)[i]));
        // Stopping early must not store the peak of only a part, so the value from before is
        // returned and the hash stays with it.
        if (progress.Advance()) return mPeakAmplitude;
    }
    mPeakAmplitude = peak;
    mMeasuredSound = sound.GetHash();
    return mPeakAmplitude;
}

namespace {
using Points = std::vector<SN::AudioWaveformPoint>;

// What a content has for its waveform, read from the model at one moment.
struct WaveformSource {
    // Null when there is nothing to draw from; mIsMissing then tells whether that is final.
    SN::IAudioWaveformRef mWaveform;
    bool mIsMissing = false; // its media is not there, or not yet
    // Stays 1 for a content that can't be rendered as audio, which gets one silent channel.
    UInt32 mChannelCount = 1;
    FrameRate mFrameRate;
    TickTime mOffset; // of the content in its media or sequence
};

// Counts a call for as long as it runs, also when it throws.
class Running {
public:
    explicit Running(std::atomic<UInt32>& ioCount) : mCount(ioCount) { ++mCount; }
    ~Running() { --mCount; }
    Running(const Running&) = delete;

private:
    std::atomic<UInt32>& mCount;
};
}

// Of its rendered sound, or of the camera that it shows. Empty while there is no such file.
static SN::IAudioWaveformRef GetSequenceWaveform(const ISequenceContentRef& inContent)
{
    const ISequenceRef sequence = inContent->GetSequence();
    const IAudioTrackGroupRef trackGroup(sequence ? sequence->GetTrackGroup(kMediaType_Audio) : ITrackGroupRef());
    if (!trackGroup) return {};
    const auto camera = static_cast<UInt32>(inContent->GetSelectedTrackIndex());
    return SN::IAudioWaveformRef(inContent->IsMulticam() ? trackGroup->GetTrackSource(camera)
                                                         : trackGroup->GetGroupSource());
}

// Reads the model, so GenerateWaveform calls it with the lock held. A content that can't be
// rendered keeps the defaults, no waveform and not missing, and is then drawn as finished silence.
static WaveformSource FindWaveform(const IContentRef& inContent)
{
    WaveformSource source;
    const IAudioRenderableRef renderable(inContent);
    if (!renderable) return source;
    source.mChannelCount = CountChannels(renderable);
    source.mFrameRate = renderable->GetAudioFrameRate();
    source.mOffset = GetStartInFile(inContent);
    if (const ISequenceContentRef sequenceContent(inContent); sequenceContent) {
        source.mWaveform = GetSequenceWaveform(sequenceContent);
        // Returns before mIsMissing is set, so a sequence doesn't count as missing media.
        return source;
    }
    const IMediaRef media = GetPlayedMedia(inContent);
    source.mIsMissing = !media || media->GetMediaInfoStatus(/*inRequestRelink=*/true) != kMediaInfo_Online;
    // Missing media isn't asked for a stream. The waveform stays null, and mIsMissing keeps it
    // from passing for finished silence.
    const IAudioStreamRef stream(source.mIsMissing ? IMediaStreamRef() : GetMediaStream(inContent));
    if (stream) source.mWaveform = stream->GetWaveform();
    return source;
}

// Into the channels of a clip those of a content, each pair being the clip's and the content's; without the second one
// the clip's is silent.
static void TakePoints(const SN::IAudioWaveformBufferRef& inContentBuffer,
                       const std::vector<std::pair<UInt32, SInt32>>& inChannels,
                       const SN::IAudioWaveformBufferRef& ioClipBuffer)
{
    const std::vector<Points>& points = inContentBuffer->GetChannelPoints();
    std::vector<Points>& channels = ioClipBuffer->GetChannelPoints();
    for (const auto& [clipChannel, sourceChannel] : inChannels) {
        // The buffer got its channels when it was created, and the clip may have more by now.
        // Those beyond the buffer are dropped.
        if (clipChannel >= channels.size()) continue;
        // The cast turns -1 into 4294967295, so one comparison catches both a silent channel and a
        // source channel that the content's points lack.
        const bool isSilent = static_cast<UInt32>(sourceChannel) >= points.size();
        channels[clipChannel] =
            isSilent ? Points(ioClipBuffer->GetRequestedPointCount()) : points[static_cast<UInt32>(sourceChannel)];
    }
}

static void ScalePoints(const SN::IAudioWaveformBufferRef& ioBuffer, float inGain)
{
    // A gain that is not finite is ignored, since it could lead to NaN, which passes through the
    // clamp and has no defined conversion to an integer.
    if (inGain == 1.0f || !std::isfinite(inGain)) return;
    const auto scale = [inGain](SInt16 inValue) {
        // Clamped before the cast, because converting a float outside the range of SInt16 is
        // undefined. 20000 with gain 2.0 becomes 32767 instead of 40000.
        return static_cast<SInt16>(std::clamp(static_cast<float>(inValue) * inGain, -32768.0f, 32767.0f));
    };
    for (Points& points : ioBuffer->GetChannelPoints())
        for (SN::AudioWaveformPoint& point : points) point = {scale(point.mMin), scale(point.mMax)};
}

SN::IAudioWaveformBufferRef AudioClip::CreateWaveformBuffer(UInt32 inPointCount, bool inOption)
{
    const SN::IAudioWaveformBufferRef buffer = SN::AudioWaveformQueue::CreateAudioWaveformBuffer(inPointCount);
    buffer->SetBufferOption(inOption);
    // One list of points for each channel of the clip. TakePoints fills only lists that exist, so
    // a buffer without them would stay empty.
    buffer->GetChannelPoints().assign(GetSecondaryContents().size(), Points(inPointCount));
    return buffer;
}

void AudioClip::RequestWaveform(const TickTime& inStart, const TickTime& inEnd, SN::IAudioWaveformBufferRef inBuffer,
                                bool inKeepUnfilled)
{
    RequestWaveform(inStart, inEnd, inBuffer, {}, inKeepUnfilled);
}

void AudioClip::RequestWaveform(const TickTime& inStart, const TickTime& inEnd, SN::IAudioWaveformBufferRef inBuffer,
                                SN::IAudioWaveformWaitableGateHolderRef inGate, bool inKeepUnfilled)
{
    QELCORE_REQUIRE(inEnd > inStart);
    const UInt32 count = inBuffer->GetRequestedPointCount();
    // While a generation is running for this clip, the attempt within this call is skipped and the
    // state of the buffer alone decides about queueing.
    if (mRunningWaveforms == 0) {
        TickTime end;
        // The result is not looked at, as the buffer tells what is lacking. The gate is held back
        // here: it either goes with the queued request or is opened below.
        GenerateWaveform(inStart, inEnd, count, inBuffer, /*inAtOnce=*/true, {}, end, inKeepUnfilled);
    }
    // Of 100 points, 60 filled and unfinished means another request; 100 filled is enough even
    // when unfinished.
    if (!inBuffer->IsFinished() && inBuffer->GetFilledPointCount() != count) {
        SN::AudioWaveformQueue::GetQueue().QueueRequest(SN::AudioWaveformRequest::CreateAudioWaveformRequest(
            SN::IAudioWaveformGeneratorRef(this), inStart, inEnd, count, inBuffer, inGate));
    } else if (inGate) {
        inGate->OpenGate();
    }
}

// Each played content fills a buffer of its own over its shifted range, and its channels are then
// copied into the clip's buffer. That one is finished only when all contents are, and counts as
// filled only as far as the least filled unfinished one.
Result AudioClip::GenerateWaveform(const TickTime& inStart, const TickTime& inEnd, UInt32 inPointCount,
                                   SN::IAudioWaveformBufferRef inBuffer, bool inAtOnce,
                                   SN::IAudioWaveformWaitableGateHolderRef inGate, TickTime& outEnd,
                                   bool inKeepUnfilled)
{
    // Counted before the lock is taken, so RequestWaveform sees this call even while it waits.
    const Running running(mRunningWaveforms);
    PlayedContents contents;
    std::vector<WaveformSource> sources;
    float gain;
    FrameRate frameRate;
    {
        const Ulvo::CriticalSectionLock modelLock(GetCorvelLock());
        contents = GetPlayedContents();
        for (const PlayedContent& played : contents) {
            // sources runs parallel to contents: the loop below pairs them by index.
            sources.push_back(FindWaveform(played.mContent));
            sources.back().mOffset += played.mOffset;
        }
        gain = mGain;
        frameRate = GetFrameRate();
    }

    struct Prefetch {
        SN::IAsyncAudioSourceRef mSource;
        TickTime mStart;
        UInt32 mFrameCount;
    };
    std::vector<Prefetch> prefetches;
    UInt32 filledCount = inPointCount;
    // A clip without contents is never finished, though its points all count as filled.
    bool isFinished = !contents.empty();
    Result result = kResult_Success;
    outEnd = inEnd;
    for (std::size_t i = 0; i < contents.size(); ++i) {
        const WaveformSource& source = sources[i];
        const SN::IAudioWaveformBufferRef buffer = SN::AudioWaveformQueue::CreateAudioWaveformBuffer(inPointCount);
        buffer->GetChannelPoints().assign(source.mChannelCount, Points(inPointCount));
        if (const SN::IAudioWaveformGeneratorRef generator(source.mWaveform); generator) {
            TickTime end = inEnd + source.mOffset;
            result = generator->GenerateWaveform(inStart + source.mOffset, inEnd + source.mOffset, inPointCount, buffer,
                                                 inAtOnce, {}, end, /*inKeepUnfilled=*/false);
            // Back to clip time. With an offset of 12, the clip's 3 to 5 is asked for as 15 to 17,
            // and an end of 16 comes back as 4. The earliest end of all contents wins.
            outEnd = std::min(outEnd, end - source.mOffset);
            if (result == SN::kResult_DataNotAvailable) {
                constexpr SInt64 kLeadFrames = 65536; // read ahead before the range too
                const SN::IAsyncAudioSourceRef asyncSource(source.mWaveform);
                // At 48000 frames per second the lead is about 1.37 seconds, so a range that
                // begins 1 second into the source would start before it and is held at zero.
                const TickTime start =
                    std::max(inStart + source.mOffset - TickTime(kLeadFrames, frameRate), kTime_Zero);
                const SInt32 frameCount = (end - start).ToFrame32(source.mFrameRate);
                if (asyncSource && frameCount > 0) {
                    prefetches.push_back({asyncSource, start, static_cast<UInt32>(frameCount)});
                } else { // it can't be had
                    // Left unfinished, it would keep the clip's buffer unfinished too, and the
                    // same points could be asked for again and again.
                    buffer->SetFinished(true);
                    result = kResult_Success;
                }
            }
        } else if (!source.mIsMissing || !inKeepUnfilled) {
            // Silence is filled in both cases but final only when no media is missing. With
            // inKeepUnfilled, the buffer of missing media skips this and stays as it was created.
            buffer->SetFilledPointCount(inPointCount);
            buffer->SetFinished(!source.mIsMissing);
        }

        TakePoints(buffer, contents[i].mChannels, inBuffer);
        if (buffer->HasSecondFlag()) inBuffer->RaiseSecondFlag();
        // Finished buffers don't lower the count: with one finished and another filled up to 40 of
        // 100 points, the clip has 40.
        if (!buffer->IsFinished()) filledCount = std::min(filledCount, buffer->GetFilledPointCount());
        isFinished = isFinished && buffer->IsFinished();
    }
    // Set before the returns below, since RequestWaveform decides by this state whether to queue.
    inBuffer->SetFinished(isFinished);
    inBuffer->SetFilledPointCount(filledCount);
    if (!prefetches.empty()) {
        // A caller that wanted it at once asks again without inAtOnce.
        if (inAtOnce) return result;
        // The gate goes along with the new request and stays closed here, or whoever waits at it
        // would go on before the audio has been read.
        const auto request = SN::AudioWaveformRequest::CreateAudioWaveformRequest(
            SN::IAudioWaveformGeneratorRef(this), inStart, inEnd, inPointCount, inBuffer, inGate);
        for (const Prefetch& prefetch : prefetches) {
            // Only the last prefetch notifies the request, so several sources lead to one
            // notification. The addresses are compared, which needs the loop variable to be a
            // reference.
            const bool isLast = &prefetch == &prefetches.back();
            SN::AudioPrefetch::PrefetchAudio(prefetch.mSource, prefetch.mStart, prefetch.mFrameCount, /*inFlag=*/false,
                                             isLast ? SN::IAudioPrefetchNotifyRef(request)
                                                    : SN::IAudioPrefetchNotifyRef());
        }
        return result;
    }

    if (!isFinished && inBuffer->IsGainApplicable()) ScalePoints(inBuffer, gain);
    if (inGate) inGate->OpenGate();
    // The points may have been computed on another thread, so the update is posted to the UI
    // thread. The returns for a prefetch above send none.
    Ulvo::StationUtils::PostMessageToUIThread(inBuffer->GetUpdateStation(),
                                              SN::AudioWaveformUpdate(inBuffer->GetUpdateID()));
    return result;
}

}
