/*
 * Keeps the master and the submix tracks of an audio group beside the clip tracks of its base, and
 * holds their shared state together. A track that joins or leaves passes through OnTrackAdded or
 * OnTrackRemoved, which set its group pointer, mark the hashes stale and work out again who is
 * muted by solo. Copying and loading skip these messages: they adopt the tracks quietly, settle
 * the IDs, and then call ConnectTracks and UpdateMutedBySolo once. Loading has a second stage,
 * CompleteLoad, which deals with channels in use and preview files. Sources of rendered sound are
 * guarded by one lock that all groups share.
 */
#include <CV/Project/IProjectLoadSupport.h>
#include <Core/ChangeModel.h>
#include <Core/CreatableClass.h>
#include <Core/UnannouncedSound.h>
#include <Sequence/Audio/AudioMixTrack.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Utils/MakeCopy.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <mutex>
#include <set>

// The tracks of an audio track group, its copies and its documents. The files beside this one have its routes, its
// sound, its edits and the places where pasted clips land.
namespace CV {

CV_CREATABLE_CLASS(AudioTrackGroup)

// Guards what SetSource is given, since renderers register their sound from their own threads.
static std::mutex sSourceLock;

// Brings any count into the range from 1 to kMaxAdaptiveChannels instead of refusing it. An empty
// layout, for example, has the count 0 and gives 1.
static SInt32 LimitAdaptiveChannels(SInt64 inCount)
{
    return static_cast<SInt32>(std::clamp<SInt64>(inCount, 1, kMaxAdaptiveChannels));
}

// The strict counterpart of LimitAdaptiveChannels, for counts that a caller asks for: 1 and 16
// pass, 0 and 17 are refused.
static void RequireAdaptiveChannels(SInt32 inNumAdaptiveChannels)
{
    QELCORE_REQUIRE(inNumAdaptiveChannels > 0 && inNumAdaptiveChannels <= 16);
}

AudioTrackGroup::AudioTrackGroup() = default;

AudioTrackGroup::~AudioTrackGroup()
{
    // A track may outlive the group, and its pointer to the group would then dangle. One that
    // already belongs to another group keeps that pointer.
    const auto release = [this](const AudioTrackImplRef& inTrack) {
        if (inTrack && inTrack->GetGroup() == this) inTrack->SetGroup(nullptr);
    };
    for (const ClipTrackRef& track : GetClipTrackList()) release(AudioTrackImplRef(track));
    release(AudioTrackImplRef(mMasterTrack.Get()));
    for (const IAudioTrackRef& track : mSubMixTracks) {
        release(AudioTrackImplRef(track));
        // Matches the RegisterChild in AdoptSubMixTrack.
        UnregisterChild(INodePrivateRef(track));
    }
}

AudioTrackGroupRef AudioTrackGroup::Create(const FrameRate& inFrameRate, ZB::AudioChannelType inChannelType,
                                           SInt32 inNumAdaptiveChannels, const ISourceFactoryRef& inSourceFactory)
{
    // The count is checked strictly only for the 16-channel type. For other types an odd value is
    // merely limited below.
    if (inChannelType == ZB::kAudioChannelType_16Channel) RequireAdaptiveChannels(inNumAdaptiveChannels);
    const auto group = MakeObject<AudioTrackGroup>();
    // Must precede CreateMasterTrack, which asks the group for its frame rate and source factory.
    group->Init(inFrameRate, inSourceFactory);
    group->mNumAdaptiveChannels = LimitAdaptiveChannels(inNumAdaptiveChannels);
    group->CreateMasterTrack(ZB::CreateAudioChannelLayout(inChannelType));
    return group;
}

AudioTrackGroupRef AudioTrackGroup::Create(const FrameRate& inFrameRate, const ZB::AudioChannelLayout& inChannels,
                                           const ISourceFactoryRef& inSourceFactory)
{
    const auto group = MakeObject<AudioTrackGroup>();
    group->Init(inFrameRate, inSourceFactory);
    group->mNumAdaptiveChannels = LimitAdaptiveChannels(std::ssize(inChannels));
    group->CreateMasterTrack(inChannels);
    return group;
}

// Also used on loading, when a document has brought no usable master. The track has its channels
// and its ID before the group points to it.
void AudioTrackGroup::CreateMasterTrack(const ZB::AudioChannelLayout& inChannels)
{
    const auto master = AudioMixTrack::Create(kAudioTrackType_Master, inChannels, GetFrameRate(), GetSourceFactory());
    UpdateChannelsInUse(master);
    master->SetID(GetNextTrackID());
    mMasterTrack = master;
    master->SetGroup(this);
}

ITrackGroupRef AudioTrackGroup::CreateCopy(bool inKeepIDs) const { return MakeCopy(*this, inKeepIDs); }

// Copies the tracks first and their relations afterwards. Mix tracks are copied with empty inlets,
// and without inKeepIDs the copies may have other IDs, so assigns and sends have to be translated
// before ConnectTracks can link anything.
void AudioTrackGroup::CopyInit(const AudioTrackGroup& inSource, bool inKeepIDs)
{
    const auto copyTrack = [inKeepIDs](const IAudioTrackRef& inTrack) {
        return AudioMixTrackRef(TrackRef(inTrack)->CreateCopy(inKeepIDs));
    };
    // A copy with new IDs keeps the preview ID it was made with, so it does not go by the same ID
    // as its source.
    if (inKeepIDs) mPreviewID.mID = inSource.mPreviewID.mID;
    mHasMulticamFiles = inKeepIDs && inSource.mHasMulticamFiles;
    mAutomationSafeFlags = inSource.GetAutomationSafeFlags();
    mNumAdaptiveChannels = inSource.mNumAdaptiveChannels;
    mMasterTrack = copyTrack(inSource.mMasterTrack);
    TrackGroup::CopyInit(inSource, inKeepIDs);
    for (const IAudioTrackRef& track : inSource.mSubMixTracks)
        AdoptSubMixTrack(copyTrack(track), GetSubMixTrackCount());

    const AudioTracks originals = inSource.GetAudioTracks();
    const AudioTracks copies = GetAudioTracks();
    // Both lists run in the same order, clip tracks, then submixes, then the master, so equal
    // indexes mean an original and its copy.
    for (std::size_t index = 0; index < copies.size(); ++index) {
        const AudioTrackImplRef& original = originals[index];
        const AudioTrackImplRef& copy = copies[index];
        // The assign is looked up in the source and carried over to the copied mix track. If a
        // submix had ID 5 and its copy has 12, a track that was assigned to 5 gets 12. A target
        // that is not found gives kAudioMixTrack_None.
        const AudioMixTrackRef target = FindCopiedMixTrack(inSource, original->GetAssign());
        copy->SetGroup(this);
        copy->SetAssignQuietly(target ? target->GetTrackID() : kAudioMixTrack_None);
        copy->RemapSends(inSource, *this);
        copy->SetSolo(original->IsSolo(), /*inNotify=*/false);
    }
    // Sources are taken over only when IDs are kept. GetTrackSource has released the lock again
    // before SetSource takes it, which matters because a std::mutex must not be locked twice by
    // one thread.
    for (UInt32 index = 0; inKeepIDs && index < GetClipTrackCount(); ++index)
        SetSource(inSource.GetTrackSource(index), index);
    ConnectTracks();
    UpdateMutedBySolo(/*inNotify=*/false);
}

AudioTracks AudioTrackGroup::GetAudioClipTracks() const
{
    return AudioTracks(GetClipTrackList().begin(), GetClipTrackList().end());
}

// Callers rely on this order: clip tracks, submixes, master last. CopyInit pairs two such lists by
// index.
AudioTracks AudioTrackGroup::GetAudioTracks() const
{
    AudioTracks tracks = GetAudioClipTracks();
    for (const AudioMixTrackRef& track : GetMixTracks()) tracks.push_back(track);
    return tracks;
}

std::vector<AudioMixTrackRef> AudioTrackGroup::GetMixTracks() const
{
    std::vector<AudioMixTrackRef> tracks(mSubMixTracks.begin(), mSubMixTracks.end());
    // There may be no master yet while a document is being read.
    if (mMasterTrack) tracks.emplace_back(mMasterTrack.Get());
    return tracks;
}

IAudioTrackRef AudioTrackGroup::GetSubMixTrack(UInt32 inIndex) const
{
    if (inIndex >= mSubMixTracks.size()) throw exInvalidTrackIndex();
    return mSubMixTracks[inIndex];
}

// Walks from the clip tracks through the submixes to the master. With submixes A and B, a clip
// track gets A, A gets B, B gets the master, and the master gets kAudioMixTrack_None. Without
// submixes a clip track gets the master at once.
UInt32 AudioTrackGroup::GetNextMixTrackID(const IAudioTrackRef& inMixTrack) const
{
    if (inMixTrack == mMasterTrack.Get()) return kAudioMixTrack_None;
    auto next = std::find(mSubMixTracks.begin(), mSubMixTracks.end(), inMixTrack);
    next = next == mSubMixTracks.end() ? mSubMixTracks.begin() : std::next(next);
    return next == mSubMixTracks.end() ? mMasterTrack->GetTrackID() : (*next)->GetTrackID();
}

void AudioTrackGroup::NumberSubMixTracks()
{
    for (std::size_t index = 0; index < mSubMixTracks.size(); ++index)
        TrackRef(mSubMixTracks[index])->SetIndex(static_cast<SInt32>(index));
}

// The quiet part of an insertion: it sends no message and does not renumber the tracks behind
// inIndex. Callers either append at the end or call NumberSubMixTracks themselves. inIndex must
// not exceed the number of submixes.
void AudioTrackGroup::AdoptSubMixTrack(const AudioMixTrackRef& inTrack, UInt32 inIndex)
{
    // Room is made before the track is registered, so that running out of memory here does not
    // leave a registered child that is missing from the list.
    ReserveMore(mSubMixTracks);
    RegisterChild(inTrack);
    mSubMixTracks.insert(mSubMixTracks.begin() + inIndex, inTrack);
    inTrack->SetIndex(static_cast<SInt32>(inIndex));
    inTrack->SetGroup(this);
}

void AudioTrackGroup::InsertSubMixTrack(const AudioMixTrackRef& inSubMixTrack, UInt32 inIndex)
{
    // All checks come before the first change, so a refused track leaves the group as it was. An
    // index equal to the count is allowed and appends.
    QELCORE_REQUIRE(inSubMixTrack != NULL);
    QELCORE_REQUIRE(inSubMixTrack->GetGroup() == nullptr, "The track is in a group already.");
    if (inIndex > mSubMixTracks.size()) throw exInvalidTrackIndex();
    AdoptSubMixTrack(inSubMixTrack, inIndex);
    // The tracks behind the new one have moved up: after an insertion at 1 into A and B, B has
    // index 2 instead of 1.
    NumberSubMixTracks();
    UpdateChannelsInUse(inSubMixTrack);
    OnTrackAdded(inSubMixTrack);
    Notify(AudioTrackGroupStructureChangedMessage(this));
}

void AudioTrackGroup::AppendSubMixTrack(const AudioMixTrackRef& inSubMixTrack)
{
    InsertSubMixTrack(inSubMixTrack, GetSubMixTrackCount());
}

void AudioTrackGroup::RemoveSubMixTrack(UInt32 inIndex)
{
    // The reference keeps the track alive after erase, since OnTrackRemoved still needs it. A bad
    // index throws here, before anything has changed. Routes into the track are not touched; the
    // remove action moves those beforehand.
    const AudioMixTrackRef track(GetSubMixTrack(inIndex));
    UnregisterChild(track);
    mSubMixTracks.erase(mSubMixTracks.begin() + inIndex);
    NumberSubMixTracks();
    OnTrackRemoved(track);
    Notify(AudioTrackGroupStructureChangedMessage(this));
}

void AudioTrackGroup::RemoveLastSubMixTrack()
{
    QELCORE_REQUIRE(mSubMixTracks.size() > 0);
    RemoveSubMixTrack(GetSubMixTrackCount() - 1);
}

void AudioTrackGroup::AppendClipTrack(const IClipTrackRef& inTrack)
{
    TrackGroup::AppendClipTrack(inTrack);
    OnTrackAdded(AudioTrackImplRef(inTrack));
}

void AudioTrackGroup::InsertClipTrack(const IClipTrackRef& inTrack, UInt32 inIndex)
{
    TrackGroup::InsertClipTrack(inTrack, inIndex);
    OnTrackAdded(AudioTrackImplRef(inTrack));
}

void AudioTrackGroup::RemoveClipTrack(UInt32 inIndex)
{
    // Fetched before the base removes it, because afterwards the index names the next track or
    // none.
    const AudioTrackImplRef track(GetClipTrack(inIndex));
    TrackGroup::RemoveClipTrack(inIndex);
    OnTrackRemoved(track);
}

void AudioTrackGroup::RemoveLastClipTrack()
{
    const AudioTrackImplRef track(GetClipTrackList().empty() ? ClipTrackRef() : GetClipTrackList().back());
    TrackGroup::RemoveLastClipTrack();
    OnTrackRemoved(track);
}

void AudioTrackGroup::OnTrackAdded(const AudioTrackImplRef& inTrack)
{
    inTrack->SetGroup(this);
    InvalidateHash();
    // The newcomer may be soloed, which mutes its neighbours, or may itself have to be muted by a
    // solo that is already there.
    UpdateMutedBySolo(/*inNotify=*/true);
}

void AudioTrackGroup::OnTrackRemoved(const AudioTrackImplRef& inTrack)
{
    inTrack->SetGroup(nullptr);
    InvalidateHash();
    // If the only soloed track has left, the remaining ones become audible again.
    UpdateMutedBySolo(/*inNotify=*/true);
}

// With no solo in the list nobody is muted. With tracks A, B and C and a solo on B, A and C are
// muted. Only tracks whose state really changes are told, so calling this again has no effect.
template <class Ref> static void MuteAllButSoloed(const std::vector<Ref>& inTracks, bool inNotify)
{
    const bool hasSolo =
        std::ranges::any_of(inTracks, [](const Ref& inTrack) { return IAudioTrackRef(inTrack)->IsSolo(); });
    for (const Ref& member : inTracks) {
        const AudioTrackImplRef track(member);
        const bool isMuted = hasSolo && !track->IsSolo();
        if (isMuted != track->IsMutedBySolo()) track->SetMutedBySolo(isMuted, inNotify);
    }
}

// Clip tracks and submixes are judged apart: a solo on a clip track mutes other clip tracks but
// leaves the submix that carries it audible. The master is in neither list and is not muted by a
// solo.
void AudioTrackGroup::UpdateMutedBySolo(bool inNotify)
{
    MuteAllButSoloed(GetClipTrackList(), inNotify);
    MuteAllButSoloed(mSubMixTracks, inNotify);
}

void AudioTrackGroup::SetTrackSolo(const IAudioTrackRef& inTrack, bool inSolo)
{
    // Renderers follow it at once, so it must wait for a file that is being rendered.
    ChangeModel({}, [&] {
        AudioTrackImplRef(inTrack)->SetSolo(inSolo, /*inNotify=*/true);
        // Belongs in the same change as SetSolo, so that the solo flag and the muting that follows
        // from it are altered together.
        UpdateMutedBySolo(/*inNotify=*/true);
    });
}

// Without a list of all tracks, for which a roll-back might find no memory.
template <class ClipTracks, class SubMixTracks, class Visit>
static void ForEachTrack(const ClipTracks& inClipTracks, const SubMixTracks& inSubMixTracks,
                         const IAudioTrackRef& inMasterTrack, const Visit& inVisit)
{
    for (const auto& track : inClipTracks) inVisit(AudioTrackImplRef(track));
    for (const auto& track : inSubMixTracks) inVisit(AudioTrackImplRef(track));
    // The master may be missing, unlike the entries of the two lists, so it is tested first.
    if (inMasterTrack) inVisit(AudioTrackImplRef(inMasterTrack));
}

void AudioTrackGroup::SetNumAdaptiveChannels(SInt32 inNumAdaptiveChannels)
{
    // Throws before the stored count or any panner has been changed.
    RequireAdaptiveChannels(inNumAdaptiveChannels);
    mNumAdaptiveChannels = inNumAdaptiveChannels;
    ForEachTrack(GetClipTrackList(), mSubMixTracks, GetMasterTrack(), [&](const AudioTrackImplRef& inTrack) {
        const IAudioPanProcessorRef panner = inTrack->GetPanProcessor();
        // Each panner gets the number that GetNumChannelsInUse answers for it, not the group's
        // count as such. Tracks without a panner are passed over.
        if (panner) inTrack->SetNumAdaptiveChannels(GetNumChannelsInUse(panner));
    });
    Notify(TrackGroupChangedMessage(this, kTime_Zero, kTime_Max));
}

void AudioTrackGroup::SetAudioFrameRate(const FrameRate& inFrameRate)
{
    ForEachTrack(GetClipTrackList(), mSubMixTracks, GetMasterTrack(),
                 [&](const AudioTrackImplRef& inTrack) { inTrack->SetAudioFrameRate(inFrameRate); });
    // The group's own rate is set after those of its tracks.
    SetFrameRate(inFrameRate);
}

void AudioTrackGroup::SetAutomationSafeFlags(SInt32 inFlags)
{
    mAutomationSafeFlags = inFlags;
    NoteUnannouncedSound();
}

// kGroupSourceIndex addresses the sound of the whole group, other indexes a clip track. An index
// past the last clip track is ignored without an error. The group's source is held weakly, so
// GetGroupSource may answer empty once nobody else keeps it.
void AudioTrackGroup::SetSource(const UlvoUnknownRef& inSource, UInt32 inIndex)
{
    const std::lock_guard lock(sSourceLock);
    if (inIndex == kGroupSourceIndex) mGroupSource = Ulvo::WeakReference(inSource);
    else if (inIndex < GetClipTrackCount()) AudioTrackImplRef(GetClipTrack(inIndex))->SetSource(inSource);
}

UlvoUnknownRef AudioTrackGroup::GetGroupSource() const
{
    const std::lock_guard lock(sSourceLock);
    return mGroupSource.Get();
}

UlvoUnknownRef AudioTrackGroup::GetTrackSource(UInt32 inTrackIndex) const
{
    // An index past the end gives an empty source here, whereas GetSubMixTrack throws for one.
    if (inTrackIndex >= GetClipTrackCount()) return {};
    const AudioTrackImplRef track(GetClipTrack(inTrackIndex));
    const std::lock_guard lock(sSourceLock);
    return track->GetSource();
}

void AudioTrackGroup::InvalidateHash()
{
    mTracksHash.MarkStale();
    mPreviewID.MarkStale();
}

void AudioTrackGroup::OnChildMessage(const Message& inMessage)
{
    const auto* const changed = MessageCast<TrackChangedMessage>(inMessage);
    const auto* const infoChanged = MessageCast<TrackInfoChangedMessage>(inMessage);
    // Applies to clip tracks and mix tracks alike. A message that concerns only a track's info
    // leaves the hashes valid.
    if (changed) InvalidateHash();

    // The base knows clip tracks only.
    if (changed && AudioMixTrackRef(changed->mParam1))
        Notify(TrackGroupChangedMessage(this, changed->mParam2, changed->mParam3));
    else if (infoChanged && AudioMixTrackRef(infoChanged->mParam1))
        Notify(TrackGroupInfoChangedMessage(this, infoChanged->mParam2, infoChanged->mParam3));
    else TrackGroup::OnChildMessage(inMessage);
}

void AudioTrackGroup::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kOldestVersion = 2;
    // Reading fills these local copies and not the members, because stored mix tracks must pass
    // the checks in AdoptStoredTracks before the group takes them in.
    std::vector<AudioMixTrackRef> subMixTracks(mSubMixTracks.begin(), mSubMixTracks.end());
    AudioMixTrackRef master(mMasterTrack.Get());
    SInt32 flags = mAutomationSafeFlags;

    ioPart.RequireVersion(kOldestVersion, "AudioTrackGroup");
    TrackGroup::Serialize(ioPart);
    ioPart.Objects("SubMixTracks", "SubMixTrack", subMixTracks);
    ioPart.Object("MasterTrack", master);
    ioPart.Value("AutomationSafeFlags", flags);
    ioPart.Value("ID", mPreviewID.mID);
    ioPart.Value("NumAdaptiveChannels", mNumAdaptiveChannels, Since{6});
    SerializePreviews(ioPart);
    // Everything below repairs and links what was read; writing must not change the group.
    if (ioPart.IsWriting()) return;

    mAutomationSafeFlags = flags;
    // A stored count may be out of range, and it is limited rather than refused so that the
    // document still opens.
    mNumAdaptiveChannels = LimitAdaptiveChannels(mNumAdaptiveChannels);
    // A rate without a positive frame length cannot be used for timing. It is replaced before
    // AdoptStoredTracks, which may create a master at this rate.
    if (GetFrameRate().GetTicksPerFrame() <= 0) SetFrameRate(qelmediatypes::kFrameRate_Audio48000);
    AdoptStoredTracks(master, subMixTracks);
    ConnectTracks();
    UpdateMutedBySolo(/*inNotify=*/false);
}

// A damaged document may name a mix track twice or in two groups, give two tracks one ID, or have no master.
void AudioTrackGroup::AdoptStoredTracks(const AudioMixTrackRef& inMaster,
                                        const std::vector<AudioMixTrackRef>& inSubMixTracks)
{
    for (const AudioTrackImplRef& track : GetAudioClipTracks()) track->SetGroup(this);
    // A track that has a group already is taken, here or elsewhere. As the master goes first, a
    // track that is stored both as master and as submix stays the master.
    if (inMaster && !inMaster->GetGroup()) {
        mMasterTrack = inMaster;
        inMaster->SetGroup(this);
    }
    // Adopting a track sets its group, so a second entry for the same track fails this test and is
    // dropped.
    for (const AudioMixTrackRef& track : inSubMixTracks)
        if (!track->GetGroup()) AdoptSubMixTrack(track, GetSubMixTrackCount());

    // Makes the IDs of the stored mix tracks known first, since CreateMasterTrack and claimID draw
    // new ones from GetNextTrackID.
    for (const AudioMixTrackRef& track : GetMixTracks()) ReserveTrackID(track->GetTrackID());
    if (!mMasterTrack) CreateMasterTrack(ZB::MakeStereoChannelLabels());

    // Routes name mix tracks, so these keep their IDs before clip tracks do, and the master before all.
    std::set<UInt32> takenIDs{kAudioMixTrack_None};
    // The first track to claim an ID keeps it, and a later one draws new IDs until one is free.
    // With master 1, submixes 2 and 2 and a clip track 1, the second submix and the clip track get
    // new IDs. As kAudioMixTrack_None is in the set from the start, no track ends up with it.
    const auto claimID = [&](const TrackRef& inTrack) {
        while (!takenIDs.insert(inTrack->GetID()).second) inTrack->SetID(GetNextTrackID());
    };
    claimID(TrackRef(mMasterTrack.Get()));
    for (const IAudioTrackRef& track : mSubMixTracks) claimID(TrackRef(track));
    for (const ClipTrackRef& track : GetClipTrackList()) claimID(track);
}

void AudioTrackGroup::VisitParts(const PartVisitor& inVisit)
{
    TrackGroup::VisitParts(inVisit);
    for (const AudioMixTrackRef& track : GetMixTracks()) inVisit(track);
}

void AudioTrackGroup::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    TrackGroup::CompleteLoad(inLoadSupport, ioContext);
    // Waits until the base has completed the load before it looks at the tracks' channels.
    for (const AudioTrackImplRef& track : GetAudioTracks()) UpdateChannelsInUse(track);
    // A group that is loaded under new track IDs also needs a preview ID of its own, or it would
    // share one with the group it was stored from.
    if (inLoadSupport->GetLoadType() == kProjectLoadType_NewTrackIDs) mPreviewID.mID = Guid::CreateUnique();
    InvalidateHash();
    // Both lists are registered before ReopenPreviews runs, so the files that the document names
    // are kept.
    for (const AudioSourceItems& stored : {mTrackPreviews, mMulticamPreviews})
        AudioSourceFiles::KeepFilesOfDocument(stored, ioContext);
    ReopenPreviews(/*inValidate=*/inLoadSupport->GetLoadType() == kProjectLoadType_Validate);
}

}
