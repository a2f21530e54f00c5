/*
 * Builds the sound of an audio clip track and looks after the rendered files that it plays.
 * CreateRenderer makes a node for each clip, lays the transitions over them and a recording over
 * both, and sends the row through the channel matrix, the effects and the panner. A clip whose
 * time is altered plays from a file: GetClipSound describes it, and GetSourceFiles finds, builds
 * or copies it. Rendering, counting and building choose these clips through ItemNeedsSourceFile,
 * so they have to go on sharing it. Builds hold the Corvel lock; a graph made without it may be
 * given up for an edit.
 */
#include <Audio/SourceAudioGenerator.h>
#include <Audio/StackAudioRenderContextDescender.h>
#include <CV/Core/Results.h>
#include <CV/Corvel/Corvel.h>
#include <Core/DataLock.h>
#include <Core/MessagePool.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sequence/Audio/AudioClipTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sonarium/Sonarium.h>
#include <unordered_map>

// How an audio clip track sounds: its node in the audio graph, its hash and the rendered files of its clips.
namespace CV {
namespace {

using RenderableItemRef = SN::IAudioTrackRenderableItemRef;

bool ItemNeedsSourceFile(const ClipTrackItemRef& inItem, UInt32 inMode)
{
    return !inItem->IsMuted() && AudioClipTrackItemRef(inItem)->IsTimeAltered(inMode);
}

/// Lays inTop over inBottom. Each is in time order and may have gaps. The answer is one row without holes, from
/// kTime_Min to kTime_Max. An item of inBottom that is partly covered is cut; it keeps its first piece only.
SN::AudioItems PlaceOver(const SN::AudioItems& inBottom, const SN::AudioItems& inTop, const FrameRate& inFrameRate)
{
    SN::AudioItems row;
    const auto getRowEnd = [&] { return row.empty() ? kTime_Min : row.back()->GetEnd(); };
    const auto fillUpTo = [&](const TickTime& inTime) {
        if (getRowEnd() < inTime)
            row.push_back(SN::CreateSilentAudioTrackRenderableItem(getRowEnd(), inTime, inFrameRate));
    };
    // Adds the part of the item that lies after the end of the row and before inLatestEnd, or
    // nothing if none is left. SetTimes changes the item that was passed in, not a copy. The
    // origin stays, so a cut item keeps its place in the sound: one from 10 to 50 with origin 10
    // that is cut to begin at 20 starts 10 into its sound.
    const auto append = [&](const RenderableItemRef& ioItem, const TickTime& inLatestEnd) {
        const TickTime start = std::max(ioItem->GetStart(), getRowEnd());
        const TickTime end = std::min(ioItem->GetEnd(), inLatestEnd);
        if (end <= start) return;
        ioItem->SetTimes(start, end, ioItem->GetOrigin(), inFrameRate);
        fillUpTo(start);
        row.push_back(ioItem);
    };

    // Take clips from 0 to 50 and from 50 to 100 under a transition from 40 to 60. The first is
    // cut at 40, the transition follows, and the second, which starts after the transition does,
    // waits for the last loop and is cut to begin at 60.
    auto bottom = inBottom.begin();
    for (const RenderableItemRef& top : inTop) {
        const TickTime start = top->GetStart();
        for (; bottom != inBottom.end() && (*bottom)->GetStart() < start; ++bottom) {
            // Guards an item that reaches past two tops in a row. With tops from 40 to 60 and 60
            // to 70 over an item from 50 to 100, the second top finds the row already at 60.
            // Appending would leave nothing and pass the item by; the break keeps it, and it
            // follows from 70 to 100.
            const bool isCovered = getRowEnd() >= start; // then what is left of the item lies behind top
            if (isCovered && (*bottom)->GetEnd() > start) break;
            append(*bottom, start);
        }
        append(top, kTime_Max);
    }
    for (; bottom != inBottom.end(); ++bottom) append(*bottom, kTime_Max);
    fillUpTo(kTime_Max);
    return row;
}

/// The nodes of the clips that a transition lies on. A side is empty when it has no clip, or a muted one.
struct TransitionSides {
    RenderableItemRef mOutgoing;
    RenderableItemRef mIncoming;
};

// An empty side, such as the outgoing one of a fade-in, is silence in the track's channels.
// Otherwise the clip's own node is the generator, so the transition and the row share it.
Result GetSideGenerator(const RenderableItemRef& inSide, const ZB::AudioChannelLayout& inChannels,
                        SN::IAudioGeneratorRef& outGenerator)
{
    if (!inSide) return SN::SonariumFactory::CreateSilentRenderer(inChannels, outGenerator);
    outGenerator = SN::IAudioGeneratorRef(inSide);
    return kResult_Success;
}

Result CreateTransitionRenderer(const SN::IAudioRenderContextRef& inContext, const IAudioTrack& inTrack,
                                const TransitionTrackItemRef& inTransition, const TransitionSides& inSides,
                                RenderableItemRef& outItem)
{
    const FrameRate rate = inTrack.GetFrameRate();
    const TickTime start = inTransition->GetStart().AlignToFrame(rate);
    const TickTime end = inTransition->GetEnd().AlignToFrame(rate);
    const TickTime outgoingOrigin = inSides.mOutgoing ? inSides.mOutgoing->GetOrigin() : kTime_Zero;
    const TickTime incomingOrigin = inSides.mIncoming ? inSides.mIncoming->GetOrigin() : kTime_Zero;

    SN::IAudioGeneratorRef outgoing, incoming, generator;
    Result result = GetSideGenerator(inSides.mOutgoing, inTrack.GetChannels(), outgoing);
    if (ResultSucceeded(result)) result = GetSideGenerator(inSides.mIncoming, inTrack.GetChannels(), incoming);
    if (!ResultSucceeded(result)) return result;
    result = SN::SonariumFactory::CreateAudioTransitionRenderer(inContext, rate, inTransition->GetTransition(),
                                                                outgoing, incoming, outgoingOrigin, incomingOrigin,
                                                                start, end - start, generator);
    if (!ResultSucceeded(result)) return result;

    // The file of the incoming clip begins with the transition, which has just been put onto a sample.
    if (const SN::IOffsetablePreviewRef preview(incoming); preview) preview->SetOffset(start - incomingOrigin);
    outItem = RenderableItemRef(generator);
    outItem->SetTimes(start, end, start, rate);
    return result;
}

}

Result AudioClipTrack::CreateClipRenderer(const SN::IAudioRenderContextRef& inContext, const ClipTrackItemRef& inItem,
                                          RenderableItemRef& outItem)
{
    // The item itself is the fallback: if no file can be had, it renders the altered time
    // directly.
    IAudioRenderableRef sound(inItem);
    if (ItemNeedsSourceFile(inItem, inContext->IsRealtime() ? kSourceFiles_Playback : kSourceFiles_Render)) {
        const RenderedSound rendered = GetClipSound(inItem);
        if (const SN::IAudioSourceFileRef file = GetSourceFiles().GetOrCreateSource(rendered))
            sound = CreateSourceAudioGenerator(file, rendered.mSourceStart);
    }
    SN::IAudioGeneratorRef generator;
    const Result result = sound->CreateRenderer(inContext, generator);
    if (!ResultSucceeded(result)) return result;
    outItem = RenderableItemRef(generator);
    // The origin is the clip's start even when a file begins earlier, because mSourceStart has
    // told the generator how much earlier.
    outItem->SetTimes(inItem->GetStart(), inItem->GetEnd(), inItem->GetStart(), GetFrameRate());
    return result;
}

Result AudioClipTrack::CreateItemRenderers(const SN::IAudioRenderContextRef& inContext, SN::AudioItems& outItems)
{
    SN::AudioItems clips{SN::CreateSilentAudioTrackRenderableItem(kTime_Min, kTime_Zero, GetFrameRate())};
    // Collects the two clips of a transition, which is the tail of one and the head of the other.
    // Muted clips are skipped before they get here, so their side stays empty.
    std::unordered_map<const ITransitionTrackItem*, TransitionSides> sides;
    const DataLockRef dataLock(GetDataLock());
    // An edit waits for the model lock in any case, as while a rendered file is built.
    const bool mustFinish = !dataLock || GetCorvelLock().IsHeldByThisThread();
    for (const ClipTrackItemRef& item : GetClipItems()) {
        if (!mustFinish && dataLock->IsWanted()) return SN::kResult_Aborted;
        if (item->IsMuted()) {
            clips.push_back(SN::CreateSilentAudioTrackRenderableItem(item->GetStart(), item->GetEnd(), GetFrameRate()));
            continue;
        }
        const StackAudioRenderContextDescender descender(inContext);
        const Result result = CreateClipRenderer(inContext, item, clips.emplace_back());
        if (!ResultSucceeded(result)) return result;
        if (const ITransitionTrackItemRef head = item->GetHeadTransition()) sides[head.Get()].mIncoming = clips.back();
        if (const ITransitionTrackItemRef tail = item->GetTailTransition()) sides[tail.Get()].mOutgoing = clips.back();
    }

    SN::AudioItems transitions;
    // The nodes of the clips on both sides have to exist by now. A transition that no audible clip
    // named gets an empty entry from the map, and so is silent on both sides.
    for (const TransitionTrackItemRef& item : GetTransitionItems()) {
        const Result result =
            CreateTransitionRenderer(inContext, *this, item, sides[item.Get()], transitions.emplace_back());
        if (!ResultSucceeded(result)) return result;
    }
    outItems = PlaceOver(clips, transitions, GetFrameRate());
    return AddRecording(inContext, outItems);
}

Result AudioClipTrack::AddRecording(const SN::IAudioRenderContextRef& inContext, SN::AudioItems& ioItems)
{
    if (!IsRecordedIn(inContext)) return kResult_Success;
    SN::IAudioGeneratorRef generator;
    const Result result = mRecordGenerator->CreateRenderer(inContext, generator);
    if (!ResultSucceeded(result)) return result;
    const RenderableItemRef recording(generator);
    const FrameRate rate = GetFrameRate();
    recording->SetTimes(inContext->GetRecordStart().AlignToFrame(rate), inContext->GetRecordEnd().AlignToFrame(rate),
                        kTime_Zero, rate);
    ioItems = PlaceOver(ioItems, {recording}, rate);
    return result;
}

// A matrix of its own is used as it stands. Otherwise a 16-channel track with unused channels gets
// one that leaves them out: with 6 in use, channels 0 to 5 lead to themselves and the others lead
// nowhere. An empty result means that no matrix is needed, and CreateRenderer then adds no
// processor for it.
ChannelMatrix AudioClipTrack::GetEffectiveMatrix() const
{
    const SInt32 numInUse = GetNumAdaptiveChannels();
    const bool hasUnusedChannels =
        GetChannelType() == ZB::kAudioChannelType_16Channel && numInUse < kMaxAdaptiveChannels;
    if (!mMatrix.empty() || !hasUnusedChannels) return mMatrix;
    ChannelMatrix matrix;
    for (UInt32 channel = 0; channel < static_cast<UInt32>(numInUse); ++channel) matrix[channel] = {channel};
    return matrix;
}

Result AudioClipTrack::CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer)
{
    const StackAudioRenderContextDescender trackLevel(inContext);
    SN::AudioItems items;
    SN::AudioProcessors processors;
    SN::IAudioPanProcessorRef panner;
    {
        const StackAudioRenderContextDescender partLevel(inContext);
        Result result = CreateItemRenderers(inContext, items);
        // The matrix comes before the effects, which therefore work on channels that have been
        // routed. Each step runs if those before it succeeded, and the first failure is what the
        // call returns.
        if (const ChannelMatrix matrix = GetEffectiveMatrix(); ResultSucceeded(result) && !matrix.empty()) {
            result = SN::SonariumFactory::CreateAudioChannelMatrixRenderer(inContext, GetFrameRate(), matrix,
                                                                           processors.emplace_back());
        }
        if (ResultSucceeded(result)) result = CreateComponentRenderers(inContext, processors);
        if (ResultSucceeded(result)) {
            // A track that has never been routed has no panner.
            result = GetPanProcessor()
                         ? GetPanProcessor()->CreateRenderer(inContext, panner)
                         : SN::SonariumFactory::CreateNoneAudioPanProcessorRenderer(inContext, GetChannels(), panner);
        }
        if (!ResultSucceeded(result)) return result;
    }
    // A muted track that records is in the graph, and silenced there as solo does it.
    const SN::SharedValue isSilenced = IsMuted() ? std::make_shared<Ulvo::AtomicValue>(1) : GetSharedMutedBySolo();
    // A muted track hands over a value of its own that stays at 1. Any other shares the one that
    // solo changes, so this node can follow it without a new graph.
    return SN::SonariumFactory::CreateAudioClipTrackRenderer(inContext, GetFrameRate(), items, UlvoUnknownRef(this),
                                                             isSilenced, processors, panner, GetChannelType(),
                                                             GetChannels(), outRenderer);
}

UInt32 AudioClipTrack::GetPreroll() const { return static_cast<UInt32>(GetComponentDelay()); }

bool AudioClipTrack::HasSound() const { return !IsMuted() && GetTrackItemCount(kTrackItemType_Clip) != 0; }

void AudioClipTrack::AccumulateHash(AudioHashAccumulator& ioHash, bool inForce)
{
    // A track without sound adds nothing at all, so a mix hashes the same with it or without it.
    if (!HasSound()) return;
    mItemsHash.Add(ioHash, inForce, [&](AudioHashAccumulator& ioItems) {
        for (const ClipTrackItemRef& item : GetClipItems()) {
            IAudioRenderableRef(item)->AccumulateHash(ioItems, inForce);
            // An item leaves its start out of its own hash, so that its file outlives a move. The
            // track sounds different after the move and has to add it.
            ioItems.AddValue(item->GetStart().GetTicks());
        }
        for (const TransitionTrackItemRef& item : GetTransitionItems())
            IAudioRenderableRef(item)->AccumulateHash(ioItems, inForce);
        for (const auto& [channel, outputs] : mMatrix) {
            ioItems.AddValue(channel);
            // The size keeps lists from running together. Without it, channel 0 to outputs 1, 2
            // and 3 would give the same values, 0 1 2 3, as channel 0 to output 1 and channel 2 to
            // output 3.
            ioItems.AddValue(static_cast<UInt32>(outputs.size()));
            for (const UInt32 output : outputs) ioItems.AddValue(output);
        }
    });
    AppendComponentHash(ioHash, inForce);
}

// The file of a clip also holds what its transitions play of it, before its start and after its end.
RenderedSound AudioClipTrack::GetClipSound(const ClipTrackItemRef& inItem) const
{
    const ITrackItemRef head(inItem->GetHeadTransition());
    const ITrackItemRef tail(inItem->GetTailTransition());
    // Take a clip from 100 to 200 with a head transition that begins at 90 and a tail transition
    // that ends at 210. Its file then starts at -10, counted from the clip's start, and lasts 120,
    // while mStart and mEnd remain 100 and 200.
    const TickTime start = head ? head->GetStart() : inItem->GetStart();
    const TickTime end = tail ? tail->GetEnd() : inItem->GetEnd();
    const IAudioRenderableRef renderable(inItem);
    return {.mRenderable = renderable,
            .mPreviewID = renderable->GetPreviewID(),
            .mFrameRate = GetFrameRate(),
            .mSourceStart = start - inItem->GetStart(),
            .mSourceDuration = end - start,
            .mStart = inItem->GetStart(),
            .mEnd = inItem->GetEnd()};
}

RenderedSounds AudioClipTrack::GetClipSounds(UInt32 inMode) const
{
    RenderedSounds sounds;
    for (const ClipTrackItemRef& item : GetClipItems())
        if (ItemNeedsSourceFile(item, inMode)) sounds.push_back(GetClipSound(item));
    return sounds;
}

RenderedSounds AudioClipTrack::GetSoundsToSave()
{
    return GetSourceFiles().NameForSave(GetClipSounds(kSourceFiles_All), mWaitingItems);
}

AudioSourceFiles AudioClipTrack::GetSourceFiles() { return {GetProjectKey(), mSourceFactory}; }

void AudioClipTrack::SetAudioSourceItems(const AudioSourceItems& inItems)
{
    mWaitingItems = GetSourceFiles().Reopen(inItems, GetClipSounds(kSourceFiles_All), /*inValidate=*/false);
}

void AudioClipTrack::ValidateAudioSourceItems(AudioSourceItems& ioItems)
{
    ioItems = GetSourceFiles().Reopen(ioItems, GetClipSounds(kSourceFiles_All), /*inValidate=*/true);
}

bool AudioClipTrack::NeedToBuildSourceFiles(const ITrackItemRef& inItem)
{
    const AudioClipTrackItemRef clipTrackItem(inItem);
    QELCORE_ASSERT(clipTrackItem != NULL, "Only an audio clip item can have a rendered file.");
    if (!clipTrackItem || !ItemNeedsSourceFile(clipTrackItem, kSourceFiles_Playback)) return false;
    // This hash is thrown away. What counts is that the forced run renews the parts kept in the
    // item, from which GetClipSound then makes the preview ID.
    AudioHashAccumulator hash;
    clipTrackItem->AccumulateHash(hash, /*inForce=*/true); // as the next graph does: an effect may have turned its knob
    const SN::IAudioSourceFileRef file = GetSourceFiles().GetOrCreateSource(GetClipSound(clipTrackItem));
    return file && !IsComplete(file);
}

void AudioClipTrack::CollectSequenceSources(SequenceSourceMap& ioSources)
{
    for (const ClipTrackItemRef& item : GetClipItems()) IAudioRenderableRef(item)->CollectSequenceSources(ioSources);
}

UInt32 AudioClipTrack::GetNumberOfSourceFilesToBuild(UInt32 inMode, const SequenceSourceMap& inSources,
                                                     CountedSourceFileMap& ioCounted)
{
    UInt32 count = 0;
    for (const ClipTrackItemRef& item : GetClipItems())
        count += IAudioRenderableRef(item)->GetNumberOfSourceFilesToBuild(inMode, inSources, ioCounted);

    // The host may answer a request for a file with one that it has complete already.
    const AudioSourceFiles files = GetSourceFiles();
    const RenderedSounds sounds = GetClipSounds(inMode);
    // The answers are not needed, but the requests have to come before CountToBuild, which would
    // otherwise count files that the host has complete.
    for (const RenderedSound& sound : sounds) files.GetOrCreateSource(sound);
    return count + files.CountToBuild(sounds);
}

void AudioClipTrack::BuildSourceFiles(UInt32 inMode, const SequenceSourceMap& inSources, const ZB::IAbortRef& inAbort)
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock()); // no graph is given up for an edit
    // The files that the clips themselves depend on come first, since the track's own files are
    // rendered from those clips.
    for (const ClipTrackItemRef& item : GetClipItems()) {
        IAudioRenderableRef(item)->BuildSourceFiles(inMode, inSources, inAbort);
        if (IsAborted(inAbort)) return;
    }
    for (const ClipTrackItemRef& item : GetClipItems())
        if (ItemNeedsSourceFile(item, inMode) && !GetSourceFiles().Build(GetClipSound(item), inAbort)) return;

    // Without a message pipe this thread cannot notify listeners itself, so the UI thread gets a
    // message that refers to the track.
    if (MessagePipe::GetForCurrentThread()) {
        Notify(TrackInfoChangedMessage(this, kTime_Zero, kTime_Max));
    } else {
        const AudioClipTrackSourceCompleteMessage complete{UlvoUnknownRef(this)};
        Ulvo::StationUtils::PostMessageToUIThread(GetSharedStationID(), complete);
    }
}

UInt64 AudioClipTrack::GetSourceFileSize(SequenceSourceMap& ioSources)
{
    UInt64 size = GetSourceFiles().GetSize(GetClipSounds(kSourceFiles_All));
    for (const ClipTrackItemRef& item : GetClipItems()) size += IAudioRenderableRef(item)->GetSourceFileSize(ioSources);
    return size;
}

Result AudioClipTrack::CopySourceFiles(SequenceSourceMap& ioSources, const UTF16String& inFolder)
{
    // Files are copied after the host has moved the media, whose paths are part of every kept hash.
    InvalidateHash(/*inForce=*/true);
    // This has to come before GetClipSounds: each item asks for a forced hash as it copies, so the
    // preview IDs below are made without kept parts.
    for (const ClipTrackItemRef& item : GetClipItems()) {
        const Result result = IAudioRenderableRef(item)->CopySourceFiles(ioSources, inFolder);
        if (!ResultSucceeded(result)) return result;
    }
    return AudioSourceFiles::Copy(mAudioSourceItems, GetClipSounds(kSourceFiles_All), inFolder);
}

}
