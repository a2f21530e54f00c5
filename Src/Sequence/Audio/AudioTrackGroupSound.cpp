/*
 * Turns a track group into sound, either live or from rendered files. A file is found by the
 * preview ID of its sound, which comes from a hash, so hashes must be up to date before a file is
 * looked up, counted, built or saved. BuildSourcePattern picks the tracks that a file may stand
 * for, FindTracksWithFile those that have a complete one, and the rest go live into a MixGraph.
 * Cameras take the same path with the other clip tracks silent. Passes over nested groups keep a
 * list per thread of the groups visited, so that each does its work once.
 */
#include "MixGraph.h"
#include <Audio/SourceAudioGenerator.h>
#include <Audio/StackAudioRenderContextDescender.h>
#include <CV/Core/Results.h>
#include <Component/Mixer/AudioSend.h>
#include <Core/ChangeModel.h>
#include <Core/UnannouncedSound.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sequence/Audio/AudioMixTrack.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <algorithm>
#include <optional>
#include <set>

// How an audio track group sounds: its graph, its hash and the rendered files of its tracks and cameras.
namespace CV {
namespace {

/// The mix with one clip track alone, as the file of a camera has it.
class CameraSound final : public IAudioRenderable {
    ULVO_OBJECT(CameraSound, IAudioRenderable)
public:
    CameraSound(const AudioTrackGroupRef& inGroup, UInt32 inTrackIndex) : mGroup(inGroup), mTrackIndex(inTrackIndex) {}

    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer) override
    {
        return mGroup->CreateSoloTrackRenderer(inContext, mTrackIndex, outRenderer);
    }

    UInt32 GetPreroll() const override { return mGroup->GetSoloTrackPreroll(mTrackIndex); }

    void AccumulateHash(AudioHashAccumulator& ioHash, bool inForce) override
    {
        // The hash of the whole mix comes first, so any change in the mix renames the files of all
        // cameras. What AppendCameraHash adds then tells one camera from another.
        mGroup->AccumulateHash(ioHash, inForce);
        mGroup->AppendCameraHash(mTrackIndex, ioHash);
    }

private:
    IAudioRenderableRef GetAudioPart() const override { return mGroup; }

    // Keeps the group alive. A group that stored an item with this object as its renderable would
    // hold itself, which is why ReopenPreviews clears the renderable.
    const AudioTrackGroupRef mGroup;
    const UInt32 mTrackIndex;
};

/// While it exists, the renderer neither hands out nor remembers a copy of a group's mix.
class ScopedNoCloning {
public:
    explicit ScopedNoCloning(const SN::IAudioRenderContextRef& inContext)
        : mContext(inContext), mWasDisabled(inContext->IsCloningDisabled())
    {
        mContext->SetCloningDisabled(true);
    }
    // Puts back the former setting instead of switching cloning on, so that one scope may lie
    // within another.
    ~ScopedNoCloning() { mContext->SetCloningDisabled(mWasDisabled); }
    ScopedNoCloning(const ScopedNoCloning&) = delete;

private:
    const SN::IAudioRenderContextRef mContext;
    const bool mWasDisabled;
};

/// The visit of one pass to a group. A pass comes to a nested group once for each way that leads there, which is
/// 2^n times through n sequences that each hold the next one twice. The pass ends with its outermost visit.
class PassVisit {
public:
    /// What a pass on this thread has visited so far, and in which mode.
    using Visited = std::set<std::pair<const AudioTrackGroup*, UInt32>>;

    PassVisit(Visited& ioVisited, const AudioTrackGroup* inGroup, UInt32 inMode = 0)
        : mVisited(ioVisited), mIsOutermost(ioVisited.empty()), mIsFirst(ioVisited.emplace(inGroup, inMode).second)
    {
    }
    ~PassVisit()
    {
        // Clearing in the destructor ends the pass also when an exception leaves it. Groups left
        // in the list would be skipped by the next pass on this thread.
        if (mIsOutermost) mVisited.clear();
    }
    PassVisit(const PassVisit&) = delete;
    bool IsFirst() const { return mIsFirst; }
    bool IsOutermost() const { return mIsOutermost; }

private:
    Visited& mVisited;
    // Must be declared before mIsFirst. Members are initialised in this order, and this one has to
    // see the list before the group is put into it; otherwise no visit would be the outermost.
    const bool mIsOutermost;
    const bool mIsFirst;
};

/// Appends what a track adds to the mix, and where it goes. A track that adds no sound adds no bytes.
void AppendTrackHash(const AudioTrackImplRef& inTrack, AudioHashAccumulator& ioHash, bool inForce)
{
    // Comparing sizes shows whether the track added anything. If not, its ID and route are left
    // out too, so moving a silent track to another mix track doesn't rename the mix.
    const std::size_t size = ioHash.size();
    inTrack->AccumulateHash(ioHash, inForce);

    // A muted mix track has no hash of its own, but it is heard in the mix all the same.
    if (inTrack->HasInputs() && inTrack->GetTrack().IsMuted()) inTrack->AppendComponentHash(ioHash, inForce);
    if (ioHash.size() == size) return;
    ioHash.AddValue(inTrack->GetTrackID());
    ioHash.AddValue(inTrack->GetAssign());
}

/// Whether a file could stand for the track, leaving aside what feeds it. A file can't feed sends.
bool CanBeFrozen(const AudioTrackImplRef& inTrack)
{
    // A send rules the track out even if it has no target, since only the list is looked at.
    return inTrack->GetTrack().IsLocked() && !inTrack->GetTrack().IsMuted() && inTrack->GetSends().empty();
}

}

UInt32 AudioTrackGroup::GetPreroll() const
{
    // To name its sound, the group brings hashes up to date.
    const AudioTrackSet tracksWithFile = const_cast<AudioTrackGroup*>(this)->FindTracksWithFile();
    // Counts the tracks that CreateMixRenderer would play live when none is silenced, so that the
    // preroll fits that graph.
    return MixDelays(GetLiveTracks(tracksWithFile), GetFrameRate()).GetLongest();
}

AudioTracks AudioTrackGroup::GetLiveTracks(const AudioTrackSet& inTracksWithFile) const
{
    // The file of the master holds the whole mix, so nothing is left to play live, not even tracks
    // without a file of their own. CreateMixRenderer takes the empty list as the sign to play that
    // file.
    if (inTracksWithFile.contains(AudioTrackImplRef(mMasterTrack.Get()))) return {};
    AudioTracks tracks = GetAudioTracks();
    std::erase_if(tracks, [&](const AudioTrackImplRef& inTrack) { return inTracksWithFile.contains(inTrack); });
    return tracks;
}

Result AudioTrackGroup::CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer)
{
    if (!inContext->IsCloningDisabled()) {
        // A copy that can't be had is no error: the result is dropped and the mix is built from
        // its tracks.
        const Result cloned = SN::SonariumFactory::CreateAudioTrackGroupRendererViaCloning(
            inContext, GetFrameRate(), UlvoUnknownRef(this), outRenderer);
        if (ResultSucceeded(cloned)) return kResult_Success;
    }
    return CreateMixRenderer(inContext, /*inSilentTracks=*/{}, outRenderer);
}

Result AudioTrackGroup::CreateMixRenderer(const SN::IAudioRenderContextRef& inContext,
                                          const AudioTrackSet& inSilentTracks, SN::IAudioGeneratorRef& outRenderer)
{
    const StackAudioRenderContextDescender descender(inContext);
    const auto isRecorded = [&](const AudioTrackImplRef& inTrack) {
        const AudioClipTrackRef clipTrack(inTrack);
        return clipTrack && clipTrack->IsRecordedIn(inContext);
    };
    const AudioTrackSet tracksWithFile = FindTracksWithFile(inSilentTracks);
    const AudioTracks liveTracks = GetLiveTracks(tracksWithFile);
    if (liveTracks.empty()) {
        const SN::IAudioSourceFileRef file =
            GetSourceFiles().FindSource(GetTrackSound(AudioTrackImplRef(mMasterTrack.Get())));
        return CreateSourceFileRenderer(inContext, GetFrameRate(), file, outRenderer);
    }

    MixGraph graph(inContext, GetFrameRate(), tracksWithFile);
    for (const AudioTrackImplRef& track : liveTracks) {
        // The mute is looked at for clip tracks only. A muted mix track goes into the graph as not
        // silent, in keeping with AppendTrackHash, which counts its components.
        const bool isMutedClipTrack = AudioClipTrackRef(track) && track->GetTrack().IsMuted();
        // Being recorded lifts the mute of a clip track, but not the silence asked for by the
        // caller. Silent tracks are still added, marked as such.
        const bool isSilent = (isMutedClipTrack && !isRecorded(track)) || inSilentTracks.contains(track);
        graph.Add(track, isSilent);
    }
    return graph.CreateRenderer(GetChannels(), UlvoUnknownRef(this), outRenderer);
}

Result AudioTrackGroup::CreateSoloTrackRenderer(const SN::IAudioRenderContextRef& inContext, UInt32 inTrackIndex,
                                                SN::IAudioGeneratorRef& outRenderer)
{
    // The graph is made for the same group as the whole mix, and a copy is asked for by group and
    // frame rate alone. With cloning on, the solo and the whole mix could be taken for each other.
    const ScopedNoCloning noCloning(inContext);
    return CreateMixRenderer(inContext, GetOtherClipTracks(inTrackIndex), outRenderer);
}

UInt32 AudioTrackGroup::GetSoloTrackPreroll(UInt32 inTrackIndex)
{
    // Silences the same tracks as CreateSoloTrackRenderer does. Files that hold a silenced track
    // are passed over, so more tracks may be live here than in GetPreroll, and the longest delay
    // may be another.
    const AudioTrackSet tracksWithFile = FindTracksWithFile(GetOtherClipTracks(inTrackIndex));
    return MixDelays(GetLiveTracks(tracksWithFile), GetFrameRate()).GetLongest();
}

AudioTrackSet AudioTrackGroup::GetOtherClipTracks(UInt32 inTrackIndex) const
{
    AudioTrackSet others;
    // An index that no clip track has silences all of them.
    for (const AudioTrackImplRef& track : GetAudioClipTracks())
        if (static_cast<UInt32>(track->GetTrack().GetIndex()) != inTrackIndex) others.insert(track);
    return others;
}

UInt32 AudioTrackGroup::EstimateRenderLoad() const
{
    constexpr UInt32 kClipsPerUnit = 5;
    constexpr UInt32 kUnitsPerEffect = 8;
    constexpr UInt32 kFreeComponents = 1; // the volume, which every clip has
    UInt32 clipCount = 0;
    UInt32 effectCount = 0;
    for (const ClipTrackRef& track : GetClipTrackList()) {
        for (const ClipTrackItemRef& item : track->GetClipItems()) {
            ++clipCount;
            // Taking the larger value first keeps an empty chain from wrapping below zero: it
            // gives 1 - 1 = 0 effects, as does a chain with the volume alone.
            effectCount += std::max(item->GetComponentChain()->GetComponentCount(), kFreeComponents) - kFreeComponents;
        }
    }
    // With 12 clips, two of which have 3 components and the others 1, there are 4 effects, and the
    // load is 12 / 5 + 4 * 8 + 1 = 2 + 32 + 1 = 35. An empty group gives 1.
    return clipCount / kClipsPerUnit + effectCount * kUnitsPerEffect + 1;
}

void AudioTrackGroup::AccumulateHash(AudioHashAccumulator& ioHash, bool inForce)
{
    static thread_local PassVisit::Visited sMadeAnew;
    std::optional<PassVisit> visit;
    // The visit is made only when forced, and lives until the method returns, so that groups
    // nested in the tracks find it. A group that is reached again in the same pass goes on with
    // force off and uses the hash that the first visit made.
    const bool force = inForce && visit.emplace(sMadeAnew, this).IsFirst();
    mTracksHash.Add(ioHash, force, [&](AudioHashAccumulator& ioTracks) {
        for (const AudioTrackImplRef& track : GetAudioTracks()) AppendTrackHash(track, ioTracks, force);
    });
    // Stands outside mTracksHash and is read on each call, so a change of the flags counts without
    // that hash being marked stale.
    ioHash.AddValue(GetAutomationSafeFlags());
}

void AudioTrackGroup::AppendFeederHashes(const AudioTrackImplRef& inTrack, AudioHashAccumulator& ioHash) const
{
    const AudioTrackSet feeders = GetFeeders(inTrack);
    // Walks the group's list and uses the set just for the lookup, so the bytes follow the order
    // of the tracks. The track itself is among its feeders and is added too.
    for (const AudioTrackImplRef& track : GetAudioTracks())
        if (feeders.contains(track)) AppendTrackHash(track, ioHash, /*inForce=*/false);
}

// A track without sound adds nothing to the hash of the mix, so it must not count here either.
void AudioTrackGroup::AppendCameraHash(UInt32 inTrackIndex, AudioHashAccumulator& ioHash) const
{
    // Say track 1 of 0, 1 and 2 has no sound. Camera 0 gives 0, and camera 2 gives 2 - 1 = 1, the
    // same as if track 1 were not there. Camera 1 gives ~1, a value far above any real place, so
    // it can't be mistaken for a camera that is heard.
    UInt32 place = inTrackIndex;
    for (UInt32 index = 0; index < GetClipTrackCount() && index <= inTrackIndex; ++index)
        if (!AudioClipTrackRef(GetClipTrack(index))->HasSound()) place = index == inTrackIndex ? ~index : place - 1;
    ioHash.AddValue(place);
}

UTF16String AudioTrackGroup::GetPreviewID()
{
    return mPreviewID.Get([this](AudioHashAccumulator& ioHash, bool inForce) { AccumulateHash(ioHash, inForce); });
}

AudioTracks AudioTrackGroup::BuildSourcePattern() const
{
    AudioTracks candidates = GetAudioTracks();
    std::erase_if(candidates, std::not_fn(CanBeFrozen));

    // A mix track follows once all that feeds it is in the pattern. A send never is.
    AudioTracks pattern;
    std::set<UlvoUnknownRef> members;
    const auto isMember = [&](const UlvoUnknownRef& inGenerator) { return members.contains(inGenerator); };
    // Goes round until nothing is added. With the list master, S, C, where C feeds S and S feeds
    // the master, the rounds add C, then S, then the master, and the fourth ends the loop. Feeders
    // thus stand before what they feed. A mix track that nothing feeds joins at once, while a
    // muted or unlocked clip track keeps out every mix track it feeds.
    for (bool hasGrown = true; std::exchange(hasGrown, false);) {
        for (const AudioTrackImplRef& track : candidates) {
            const AudioMixTrackRef mixTrack(track);
            if (mixTrack && !std::ranges::all_of(mixTrack->GetInlet()->GetGenerators(), isMember)) continue;
            if (!members.insert(track).second) continue;
            pattern.push_back(track);
            hasGrown = true;
        }
    }
    return pattern;
}

AudioTracks AudioTrackGroup::GetRenderedTracks() const
{
    AudioTracks tracks = BuildSourcePattern();
    // Leaves the tracks for which some file exists. Whether it is complete and matches the present
    // sound is found out in FindTracksWithFile.
    std::erase_if(tracks,
                  [](const AudioTrackImplRef& inTrack) { return !AudioSourceFiles::HasFilesOf(inTrack->GetGUID()); });
    return tracks;
}

AudioTrackSet AudioTrackGroup::FindTracksWithFile(const AudioTrackSet& inSilentTracks)
{
    const auto hasSilentFeeder = [&](const AudioTrackImplRef& inTrack) {
        // With no silent tracks, the search through the routes is saved. Since a track is its own
        // feeder, the file of a silent track is passed over as well.
        return !inSilentTracks.empty() &&
               std::ranges::any_of(GetFeeders(inTrack), [&](const AudioTrackImplRef& inFeeder) {
                   return inSilentTracks.contains(inFeeder);
               });
    };
    const AudioSourceFiles files = GetSourceFiles();
    AudioTrackSet tracksWithFile;
    for (const AudioTrackImplRef& track : GetRenderedTracks()) {
        track->InvalidateHash(/*inForce=*/true); // an effect may have turned its knob without a word
        if (!hasSilentFeeder(track) && files.FindCompleteSource(GetTrackSound(track))) tracksWithFile.insert(track);
    }

    // The file of the whole mix leaves no place for a track that records without being heard in it. Whether the graph is
    // for a recording doesn't count: who asks for a preroll can't tell.
    const auto isArmed = [](const ClipTrackRef& inTrack) { return AudioClipTrackRef(inTrack)->IsArmed(); };
    // Only the master loses its file. Sub mix tracks and clip tracks keep theirs, and the master
    // is then mixed live from them.
    if (std::ranges::any_of(GetClipTrackList(), isArmed)) tracksWithFile.erase(AudioTrackImplRef(mMasterTrack.Get()));
    return tracksWithFile;
}

AudioSourceFiles AudioTrackGroup::GetSourceFiles() { return {GetProjectKey(), GetSourceFactory()}; }

// Looking up, counting, building, copying and saving all describe the file of a track through this
// method, so they agree on its name. The preview ID is read here, so a hash that may be out of
// date must be marked stale beforehand.
RenderedSound AudioTrackGroup::GetTrackSound(const AudioTrackImplRef& inTrack)
{
    const bool isMixTrack = bool(AudioMixTrackRef(inTrack));
    return {.mRenderable =
                isMixTrack ? CreateMixTrackSourceAudioGenerator(this, inTrack) : IAudioRenderableRef(inTrack),
            .mPreviewID = inTrack->GetPreviewID(),
            .mFrameRate = inTrack->GetFrameRate(),
            .mSourceStart = kTime_Zero,
            .mSourceDuration = GetEnd(),
            .mStart = kTime_Zero,
            .mEnd = inTrack->GetTrack().GetEnd(),
            .mTrackID = inTrack->GetTrackID()};
}

RenderedSounds AudioTrackGroup::GetTrackSounds(const AudioTracks& inTracks)
{
    RenderedSounds sounds;
    for (const AudioTrackImplRef& track : inTracks) sounds.push_back(GetTrackSound(track));
    return sounds;
}

// The index is not checked here, so callers must keep it below the clip track count. The hash is
// not forced either: where an effect may have changed unnoticed, NoteUnannouncedSound has to come
// first, as in BuildMulticamSource.
RenderedSound AudioTrackGroup::GetMulticamSound(UInt32 inTrackIndex)
{
    const auto camera = MakeObject<CameraSound>(this, inTrackIndex);
    AudioHashAccumulator hash;
    camera->AccumulateHash(hash, /*inForce=*/false);
    return {.mRenderable = camera,
            .mNode = UlvoUnknownRef(this),
            .mPreviewID = MakePreviewID(mPreviewID.mID, hash),
            .mFrameRate = GetFrameRate(),
            .mSourceStart = kTime_Zero,
            .mSourceDuration = GetEnd(),
            .mStart = kTime_Zero,
            .mEnd = GetEnd(),
            .mTrackID = inTrackIndex};
}

RenderedSounds AudioTrackGroup::GetMulticamSounds()
{
    RenderedSounds sounds;
    // Until a camera file has been found, built or reopened, no camera is named, which saves a
    // hash for each. Afterwards all cameras are listed, whether or not each has a file.
    if (!mHasMulticamFiles) return sounds;
    for (UInt32 index = 0; index < GetClipTrackCount(); ++index) sounds.push_back(GetMulticamSound(index));
    return sounds;
}

SN::IAudioSourceFileRef AudioTrackGroup::GetMulticamSource(UInt32 inTrackIndex)
{
    if (inTrackIndex >= GetClipTrackCount()) return {};
    const SN::IAudioSourceFileRef file = GetSourceFiles().FindSource(GetMulticamSound(inTrackIndex));
    if (file) mHasMulticamFiles = true;
    return file;
}

void AudioTrackGroup::BuildMulticamSource(UInt32 inTrackIndex, const ZB::IAbortRef& inAbort)
{
    if (inTrackIndex >= GetClipTrackCount()) return;
    // Set before the build starts, so it holds even if the build is aborted or runs out of memory.
    mHasMulticamFiles = true;
    const Ulvo::CriticalSectionLock lock(GetCorvelLock()); // no graph is given up for an edit
    // Has to precede GetMulticamSound, which names the file by hashes that it doesn't force.
    NoteUnannouncedSound();
    try {
        GetSourceFiles().Build(GetMulticamSound(inTrackIndex), inAbort);
    } catch (const std::bad_alloc&) {
        // The camera has no complete file then, and is played live.
    }
}

void AudioTrackGroup::CollectSequenceSources(SequenceSourceMap& ioSources)
{
    for (const AudioTrackImplRef& track : GetAudioTracks()) track->CollectSequenceSources(ioSources);
}

UInt32 AudioTrackGroup::GetNumberOfSourceFilesToBuild(UInt32 inMode, const SequenceSourceMap& inSources,
                                                      CountedSourceFileMap& ioCounted)
{
    static thread_local PassVisit::Visited sCounted;
    const PassVisit visit(sCounted, this, inMode);
    // A nested group that two clips hold is counted on the first visit and adds 0 on the second.
    // The mode is part of the visit, so passes in different modes don't hide each other's groups.
    if (!visit.IsFirst()) return 0;
    if (visit.IsOutermost()) NoteUnannouncedSound(); // an effect may have turned its knob without a word
    UInt32 count = 0;
    for (const AudioTrackImplRef& track : GetAudioTracks())
        count += track->GetNumberOfSourceFilesToBuild(inMode, inSources, ioCounted);
    // The files of the group's own tracks count in this mode alone; in the others only what the
    // tracks themselves report is added up.
    if (inMode == kSourceFiles_All) count += GetSourceFiles().CountToBuild(GetTrackSounds(BuildSourcePattern()));
    return count;
}

void AudioTrackGroup::BuildSourceFiles(UInt32 inMode, const SequenceSourceMap& inSources, const ZB::IAbortRef& inAbort)
{
    static thread_local PassVisit::Visited sBuilt;
    const PassVisit visit(sBuilt, this, inMode);
    if (!visit.IsFirst()) return;
    ChangeModel({}, [&] {
        if (visit.IsOutermost()) NoteUnannouncedSound(); // as when they are counted
        // What the tracks need for themselves is built before the files of the tracks, which are
        // rendered from it. The returns leave the lambda only, so ChangeModel still comes to its
        // regular end.
        for (const AudioTrackImplRef& track : GetAudioTracks()) {
            track->BuildSourceFiles(inMode, inSources, inAbort);
            if (IsAborted(inAbort)) return;
        }
        if (inMode != kSourceFiles_All) return;
        // The pattern names feeders before the mix track they feed, so their files are there when
        // its own is rendered. The first build that doesn't succeed ends the loop.
        for (const AudioTrackImplRef& track : BuildSourcePattern())
            if (!GetSourceFiles().Build(GetTrackSound(track), inAbort)) return;
    });
}

UInt64 AudioTrackGroup::GetSourceFileSize(SequenceSourceMap& ioSources)
{
    const AudioTracks tracks = GetAudioTracks();
    // Asks about all tracks, not only those of the source pattern.
    UInt64 size = GetSourceFiles().GetSize(GetTrackSounds(tracks));
    for (const AudioTrackImplRef& track : tracks) size += track->GetSourceFileSize(ioSources);
    return size;
}

Result AudioTrackGroup::CopySourceFiles(SequenceSourceMap& ioSources, const UTF16String& inFolder)
{
    const AudioTracks tracks = GetAudioTracks();
    // The first failure ends the copying, and nothing here takes back the files that were copied
    // before it.
    for (const AudioTrackImplRef& track : tracks)
        if (const Result result = track->CopySourceFiles(ioSources, inFolder); !ResultSucceeded(result)) return result;

    // Files are copied after the host has moved the media, whose paths are part of every kept hash.
    mPreviewID.MarkStale(/*inForce=*/true);
    // Called for its effect, not its answer: it makes the hashes anew by force. The sounds named
    // below don't force theirs and would otherwise carry names made from the old paths.
    GetPreviewID();

    const Result result = AudioSourceFiles::Copy(mTrackPreviews, GetTrackSounds(tracks), inFolder);
    if (!ResultSucceeded(result)) return result;
    return AudioSourceFiles::Copy(mMulticamPreviews, GetMulticamSounds(), inFolder);
}

void AudioTrackGroup::PrepareSave(PreProcessContext& ioContext)
{
    TrackGroup::PrepareSave(ioContext);
    // SerializePreviews collects from the same two lists, so the files kept here are those that
    // the document names.
    GetSourceFiles().KeepFiles(GetTrackSoundsToSave(), ioContext);
    GetSourceFiles().KeepFiles(GetMulticamSoundsToSave(), ioContext);
}

RenderedSounds AudioTrackGroup::GetTrackSoundsToSave()
{
    // The waiting previews are those that ReopenPreviews took in without validating them.
    return GetSourceFiles().NameForSave(GetTrackSounds(GetRenderedTracks()), mWaitingTrackPreviews);
}

RenderedSounds AudioTrackGroup::GetMulticamSoundsToSave()
{
    return GetSourceFiles().NameForSave(GetMulticamSounds(), mWaitingMulticamPreviews);
}

void AudioTrackGroup::SerializePreviews(StoredPart& ioPart)
{
    constexpr UInt32 kVersionWithMulticam = 5;
    if (ioPart.IsReading()) {
        ioPart.Objects("TrackPreviews", "TrackPreview", mTrackPreviews);
        // A document of version 4 or lower holds no list of cameras, so none is asked for and the
        // member stays as it was.
        if (ioPart.GetVersion() >= kVersionWithMulticam)
            ioPart.Objects("MulticamPreviews", "MulticamPreview", mMulticamPreviews);
        return;
    }
    // Works on copies, so that writing a document doesn't fill the members. Items already in a
    // member are written as they are; only an empty list is collected anew.
    AudioSourceItems ofTracks = mTrackPreviews;
    if (ofTracks.empty()) ofTracks = GetSourceFiles().Collect(GetTrackSoundsToSave());
    ioPart.Objects("TrackPreviews", "TrackPreview", ofTracks);
    AudioSourceItems ofCameras = mMulticamPreviews;
    if (ofCameras.empty()) ofCameras = GetSourceFiles().Collect(GetMulticamSoundsToSave());
    ioPart.Objects("MulticamPreviews", "MulticamPreview", ofCameras);
}

void AudioTrackGroup::ReopenPreviews(bool inValidate)
{
    const AudioSourceFiles files = GetSourceFiles();
    AudioSourceItems& ofTracks = inValidate ? mTrackPreviews : mWaitingTrackPreviews;
    AudioSourceItems& ofCameras = inValidate ? mMulticamPreviews : mWaitingMulticamPreviews;
    // When validating, the list that is read is also the one that is filled. The exchange empties
    // it first, and the reopened items then take its place.
    if (!mTrackPreviews.empty())
        ofTracks = files.Reopen(std::exchange(mTrackPreviews, {}), GetTrackSounds(GetAudioTracks()), inValidate);

    // Taken out of the member before the loop, which may append to that same member and would
    // otherwise walk a list that grows under it.
    const AudioSourceItems stored = std::exchange(mMulticamPreviews, {});
    for (UInt32 index = 0; index < stored.size(); ++index) {
        // An item counts only if its stored index equals its place and that clip track exists.
        // With three items and two clip tracks, the one at place 2 is dropped.
        if (stored[index]->GetTrackID() != index || index >= GetClipTrackCount()) continue;

        for (const AudioSourceItemRef& item : files.Reopen({stored[index]}, {GetMulticamSound(index)}, inValidate)) {
            item->SetRenderable({}); // it holds this group, which would then never be freed
            ofCameras.push_back(item);
        }
        mHasMulticamFiles = true;
    }
}

}
