/*
 * Makes, counts, copies and plays the rendered files of a nested sequence. CollectSequenceSources
 * first maps each sequence to the contents that use it; the counting and building passes weigh a
 * sequence by that map, while the size and copy passes erase its entries to handle a sequence
 * once. Building goes from the inside out. A renderer plays a complete file where it finds one and
 * otherwise mixes live, so a failed or aborted build costs speed and not sound.
 */
#include "AudioSequenceContent.h"
#include <Audio/AudioSourceFiles.h>
#include <Audio/SourceAudioGenerator.h>
#include <Audio/StackAudioRenderContextDescender.h>
#include <CV/Core/Results.h>
#include <Core/MessagePool.h>
#include <FileCache/OwnFiles.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Sequence.h>
#include <Sonarium/Sonarium.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>

// How a nested sequence sounds: the passes that make its rendered files, its hash and its renderer.
namespace CV {

void AudioSequenceContent::CollectSequenceSources(SequenceSourceMap& ioSources)
{
    if (!GetTrackGroup()) return;
    // Each content is added to the set of its sequence, but only the first goes on into the track
    // group. Two contents of one sequence thus give a set of two, and what is nested inside is
    // walked once.
    const auto [entry, isFirstUse] = ioSources.try_emplace(GetSequence());
    entry->second.insert(this);
    if (isFirstUse) GetAudioPart()->CollectSequenceSources(ioSources);
}

// Whether mixing it live, once for each use, would be too much for the renderer.
bool AudioSequenceContent::WeighsTooMuch(const SequenceSourceMap& inSources) const
{
    const auto iter = inSources.find(GetSequence());
    QELCORE_ASSERT(inSources.empty() || iter != inSources.end(),
                   "The sequence generator that we are querying is not in the Sequence Source Map. Oops!");
    // An empty map counts as a single use. With 3 contents and an estimated load of 40, 120 is
    // compared with the limit, and a load that just reaches the limit already weighs too much.
    const UInt64 useCount = iter == inSources.end() ? 1 : iter->second.size();
    return useCount * GetTrackGroup()->EstimateRenderLoad() >= SN::GetMaxNestableSequenceInstances();
}

UInt32 AudioSequenceContent::GetNumberOfSourceFilesToBuild(UInt32 inMode, const SequenceSourceMap& inSources,
                                                           CountedSourceFileMap& ioCounted)
{
    if (!GetTrackGroup()) return 0;
    const bool needsFile = inMode == kSourceFiles_All || WeighsTooMuch(inSources);
    const UInt32 innerMode = inMode == kSourceFiles_Playback && needsFile ? kSourceFiles_Render : inMode;
    UInt32 count = GetAudioPart()->GetNumberOfSourceFilesToBuild(innerMode, inSources, ioCounted);
    if (!needsFile) return count;

    // The flags are shared by all contents of the sequence, so its mix and its camera files are
    // each counted once. They are separate because one content may need the mix while a multicam
    // one needs the cameras.
    auto& [isMixCounted, areCamerasCounted] = ioCounted[GetSequence()];
    if (!NeedsFileForEachCamera(inMode))
        return std::exchange(isMixCounted, true) ? count : count + GetSourceFiles().CountToBuild({GetMixSound()});
    if (std::exchange(areCamerasCounted, true)) return count;
    for (UInt32 camera = 0; camera < GetCameraCount(); ++camera)
        if (!IsComplete(GetTrackGroup()->GetMulticamSource(camera))) ++count;
    return count;
}

void AudioSequenceContent::BuildSourceFiles(UInt32 inMode, const SequenceSourceMap& inSources,
                                            const ZB::IAbortRef& inAbort)
{
    if (!GetTrackGroup()) return;
    // What is nested inside is built first, so that the file made here can be rendered from those
    // files rather than from live mixes.
    GetAudioPart()->BuildSourceFiles(inMode, inSources, inAbort);
    if (IsAborted(inAbort)) return;
    if (NeedsFileForEachCamera(inMode)) BuildCameraFiles(inAbort);
    else if (inMode == kSourceFiles_All || WeighsTooMuch(inSources)) BuildMixFile(inAbort);
}

void AudioSequenceContent::BuildMixFile(const ZB::IAbortRef& inAbort)
{
    const RenderedSound mix = GetMixSound();
    try {
        if (!GetSourceFiles().Build(mix, inAbort)) return;
    } catch (...) {
        // The host has failed: the sequence is mixed live.
    }
    // The file is looked up again even after a failure; without one, neither the sequence nor the
    // listeners are told.
    const SN::IAudioSourceFileRef file = GetSourceFiles().FindSource(mix);
    if (!file) return;
    RegisterSource(file, Sequence::kMasterMixIndex);
    // The hash is brought up to date with the file just handed over, so that the next change that
    // leaves the sound alone doesn't look for it again.
    UpdateSourceHash();
    // A thread without a message pipe can't notify by itself, so there the news is posted to the
    // main thread.
    if (MessagePipe::GetForCurrentThread()) Notify(ContentInfoChangedMessage(this));
    else PostSourceComplete();
}

void AudioSequenceContent::BuildCameraFiles(const ZB::IAbortRef& inAbort)
{
    const IAudioTrackGroupRef trackGroup = GetTrackGroup();
    for (UInt32 camera = 0; camera < GetCameraCount(); ++camera) {
        trackGroup->BuildMulticamSource(camera, inAbort);
        // The check comes before the registration: if camera 2 is aborted, cameras 0 and 1 have
        // been handed over and camera 2 has not.
        if (IsAborted(inAbort)) return;
        RegisterSource(trackGroup->GetMulticamSource(camera), camera);
    }
    if (MessagePipe::GetForCurrentThread()) Notify(SequenceSourceCompleteMessage(this));
    else PostSourceComplete();
}

UInt64 AudioSequenceContent::GetSourceFileSize(SequenceSourceMap& ioSources)
{
    // Erasing the entry marks the sequence as done, so its file is counted for the first content
    // and further ones add 0. The map is used up by this pass.
    const bool isFirstUse = ioSources.erase(GetSequence()) != 0;
    return isFirstUse && GetTrackGroup() ? GetSourceFiles().GetSize({GetMixSound()}) : 0;
}

Result AudioSequenceContent::CopySourceFiles(SequenceSourceMap& ioSources, const UTF16String& inFolder)
{
    using namespace Ulvo::PathUtils;
    // Only an item that a validating load has kept is handled here. Without one, or with an
    // incomplete file, there is nothing to do and that is a success.
    const SN::IAudioSourceFileRef file = mAudioPreview ? mAudioPreview->GetPreviewFile() : SN::IAudioSourceFileRef();
    if (!IsComplete(file) || !GetTrackGroup()) return kResult_Success;
    // Every content of the sequence arrives at the same name, and so finds the copy that the first one has made.
    const UTF16String previewID = GetAudioPart()->GetPreviewID(), oldPath = file->GetFilePath();
    UTF16String name = previewID;
    // A colon can't stand in a Windows file name, so an ID such as a:b:c gives the name a-b-c. The
    // item further down still gets the ID with its colons.
    std::ranges::replace(name, u':', u'-');
    UTF16String path = AddTrailingSlash(inFolder) + name + GetExtensionPart(oldPath);
    if (!OwnFiles::MayChange(path)) path = AudioSourceFiles::FindPlaceOfCopy(oldPath, inFolder, name);

    // A file already on disk counts as the copy only if the sequence has left the map, which means
    // that an earlier content has dealt with it. While the sequence is still in the map, such a
    // file may be a stale one and is written anew.
    const bool isCopied = path == oldPath || (!ioSources.contains(GetSequence()) && ExistsOnDisk(path));
    if (!isCopied) {
        if (const Result result = file->MoveTo({}, path); !ResultSucceeded(result)) return result;
        OwnFiles::Accept(path);
    }
    // Reached only after success: a failed move returns earlier, leaving the entry and the item as
    // they were.
    ioSources.erase(GetSequence());
    mAudioPreview->SetFilePath(path);
    mAudioPreview->SetPreviewID(previewID);
    return kResult_Success;
}

void AudioSequenceContent::AccumulateHash(AudioHashAccumulator& ioHash, bool inForce)
{
    AudioHashAccumulator own;
    if (const IAudioRenderableRef mix = GetAudioPart()) mix->AccumulateHash(own, inForce);
    TickTime start = kTime_Zero, end = GetCurrentDuration();
    GetBoundaries(start, end);
    own.AddValue(start.GetTicks());
    own.AddValue(end.GetTicks());
    // Or a file rendered with another camera would be played.
    if (const AudioTrackGroupRef group(GetPart()); group && IsMulticam())
        group->AppendCameraHash(static_cast<UInt32>(GetNamingTrackIndex()), own);
    // The caller's hash gets one finished value, in which the mix, the boundaries and, for
    // multicam, the camera are already combined.
    ioHash.AddValue(own.GetHash());
}

namespace {
// Brackets the live rendering of a nested sequence, so that EndNestedSequence is called on an
// early return or an exception too. It can't be copied, since a copy would end the same nesting
// twice.
class ScopedNestedSequence {
public:
    explicit ScopedNestedSequence(const SN::IAudioRenderContextRef& inContext) : mContext(inContext)
    {
        mContext->BeginNestedSequence();
    }
    ~ScopedNestedSequence() { mContext->EndNestedSequence(); }
    ScopedNestedSequence(const ScopedNestedSequence&) = delete;

private:
    const SN::IAudioRenderContextRef mContext;
};
}

Result AudioSequenceContent::CreateRenderer(const SN::IAudioRenderContextRef& inContext,
                                            SN::IAudioGeneratorRef& outRenderer)
{
    // With its own rate as the clip's, both rates given to the factory are equal.
    return CreateClipRenderer(inContext, GetAudioFrameRate(), outRenderer);
}

Result AudioSequenceContent::CreateClipRenderer(const SN::IAudioRenderContextRef& inContext,
                                                const FrameRate& inClipFrameRate, SN::IAudioGeneratorRef& outRenderer)
{
    namespace Factory = SN::SonariumFactory;
    const IAudioTrackGroupRef trackGroup = GetTrackGroup();
    if (!trackGroup) return Factory::CreateSilentRenderer(GetAudioChannelLayout(), outRenderer);
    const StackAudioRenderContextDescender descender(inContext);
    const FrameRate frameRate = GetAudioFrameRate();

    // Finds the source of one camera or, for kMasterMixIndex, of the mix. Each is decided by
    // itself: if only camera 1 of three has a complete file, that one is played and cameras 0 and
    // 2 are rendered live. The nesting is opened for live rendering alone, as a file needs no
    // inner renderers.
    const auto createSource = [&](UInt32 inCamera, SN::IAudioGeneratorRef& outSource) {
        const bool isMix = inCamera == Sequence::kMasterMixIndex;
        const auto file = isMix ? GetSourceFiles().FindSource(GetMixSound()) : trackGroup->GetMulticamSource(inCamera);
        if (IsComplete(file)) return CreateSourceFileRenderer(inContext, frameRate, file, outSource);
        const ScopedNestedSequence nested(inContext);
        return isMix ? GetAudioPart()->CreateRenderer(inContext, outSource)
                     : trackGroup->CreateSoloTrackRenderer(inContext, inCamera, outSource);
    };
    const auto [start, end] = GetStoredBoundaries();
    if (!IsMulticam()) {
        SN::IAudioGeneratorRef mix;
        if (const Result result = createSource(Sequence::kMasterMixIndex, mix); !ResultSucceeded(result)) return result;
        return Factory::CreateAudioContentRenderer(inContext, frameRate, inClipFrameRate, mix, HasBoundaries(), start,
                                                   end, {}, outRenderer);
    }
    // The position in this list is the camera's index, so each camera needs its entry, the ones
    // not selected included. The first failure ends the whole call.
    SN::AudioGenerators cameras(GetCameraCount());
    for (UInt32 camera = 0; camera < cameras.size(); ++camera)
        if (const Result result = createSource(camera, cameras[camera]); !ResultSucceeded(result)) return result;
    return Factory::CreateAudioContentMulticamRenderer(inContext, frameRate, inClipFrameRate, cameras,
                                                       GetSharedSelectedTrackIndex(), HasBoundaries(), start, end,
                                                       outRenderer);
}

}
