/*
 * Changes the tracks of a track group: puts them in, takes them out, adds those that a selection
 * needs, and lifts or ripples several at once. Append and insert both go through JoinGroup, which
 * surrounds one InsertClipTrack step with the track's ID, sequence and in-use state. Removal does
 * the opposite with RemoveClipTrack, and the auto-add actions append one new track at a time. A
 * group may stand outside a sequence; its edits then run without CommitEdit.
 */
#include <CV/Clip/IAudioClip.h>
#include <CV/Sequence/TrackFactory.h>
#include <Plinth/ApplicationInfo.h>
#include <Sequence/Action/ClipTrackActions.h>
#include <Sequence/Action/TrackActions.h>
#include <Sequence/Nesting.h>
#include <Sequence/Track/ItemFormat.h>
#include <algorithm>

namespace CV {

namespace {

// The ID that a track gets when it leaves its group.
constexpr UInt32 kNoTrackID = 0;

/// The group refuses a track that it can't take the first time. Later a change without a record may have brought or
/// taken this track, or others.
struct InsertClipTrack {
    TrackGroupRef mTrackGroup;
    ClipTrackRef mClipTrack;
    UInt32 mIndex;
    // Until the first Do has succeeded, the index goes to the group as it is, so that a wrong one
    // is refused. Later it is limited to the end: a redo at index 3 in a group that now has two
    // tracks inserts at 2.
    bool mWasDone = false;

    void Do()
    {
        if (mWasDone && mClipTrack->IsInGroup()) return;
        const UInt32 end = mTrackGroup->GetClipTrackCount();
        mTrackGroup->InsertClipTrack(mClipTrack, mWasDone ? std::min(mIndex, end) : mIndex);
        mWasDone = true;
    }
    void Undo()
    {
        const std::vector<ClipTrackRef>& tracks = mTrackGroup->GetClipTrackList();
        // The track is looked up by identity and not by mIndex, because other tracks may have come
        // or gone and shifted it. If it has left already, there is nothing to do.
        const auto track = std::ranges::find(tracks, mClipTrack);
        if (track != tracks.end()) mTrackGroup->RemoveClipTrack(static_cast<UInt32>(track - tracks.begin()));
    }
};

// The same two moves with the roles exchanged. It must start with mWasDone set, since its track
// has been in the group; its undo then limits the index too.
struct RemoveClipTrack : InsertClipTrack {
    void Do() { InsertClipTrack::Undo(); }
    void Undo() { InsertClipTrack::Do(); }
};

/// A track that comes or goes takes its clips along.
void CommitTrackEdit(const TrackGroup& inGroup, const ITransactionRef& inTransaction, const EditWork& inWork)
{
    if (Sequence* const sequence = inGroup.GetSequence()) CommitEdit(sequence, inTransaction, inWork);
    else inWork();
}

/// Surrounds the step that puts a track into its group with what the track gets there.
void JoinGroup(const InsertClipTrack& inStep, const ITransactionRef& inTransaction)
{
    // Checked before any step is added, as for a whole track group.
    RequireNoCircle(*inStep.mTrackGroup.Get(), inStep.mClipTrack);
    CommitTrackEdit(*inStep.mTrackGroup.Get(), inTransaction, [&] {
        // The track has its ID before it enters the group. What follows the step needs the track
        // to be in the group already.
        inStep.mClipTrack->CreateSetIDAction(inStep.mTrackGroup->GetNextTrackID())->Commit(inTransaction);
        AddStep(inTransaction, inStep);
        CommitSequenceOf(inStep.mClipTrack, inTransaction);
        inStep.mClipTrack->CreateSetInUseAction(inStep.mTrackGroup->IsInUse())->Commit(inTransaction);
        if (const Sequence* const sequence = inStep.mTrackGroup->GetSequence())
            AcceptPlacesOn(*inStep.mClipTrack.Get(), *sequence);
    });
}

/// The channels of a new track for the selected clips with that index. Without any, it is a stereo track.
ZB::AudioChannelType ChooseChannelType(const TrackItemGroup& inItems, UInt32 inTrackIndex, SInt32 inPreferredType)
{
    TrackItemList items;
    inItems.GetItems(kTrackItemType_Clip, kMediaType_Audio, inTrackIndex, items);
    QELCORE_ASSERT(items.size() >= 1, "An audio track is added that none of the items needs.");
    if (items.empty()) return ZB::kAudioChannelType_Stereo;

    // Only the first clip found on that index decides; other clips there may have other channels.
    const ZB::AudioChannelType type = IAudioClipRef(ClipTrackItemRef(items.front())->GetClip())->GetAudioChannelType();
    const bool isMonoOrStereo = type == ZB::kAudioChannelType_Mono || type == ZB::kAudioChannelType_Stereo;
    // The preferred type counts only for a mono or stereo clip in this application type. There a
    // mono clip gets a 16-channel track if that is preferred, and a stereo track if the preference
    // is kAudioChannelType_None. In all other cases the track gets the type of the clip.
    if (Plinth::GetApplicationType() != Plinth::kApplicationType_MixesChannelTypes || !isMonoOrStereo) return type;
    if (inPreferredType == ZB::kAudioChannelType_Mono) return ZB::kAudioChannelType_Mono;
    if (inPreferredType == ZB::kAudioChannelType_16Channel) return ZB::kAudioChannelType_16Channel;
    return ZB::kAudioChannelType_Stereo;
}

}

void TrackGroupAppendClipTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    // The number of tracks as an index means the place after the last one.
    JoinGroup(InsertClipTrack{mTrackGroup, mClipTrack, mTrackGroup->GetClipTrackCount()}, inTransaction);
}

void TrackGroupInsertClipTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    JoinGroup(InsertClipTrack{mTrackGroup, mClipTrack, mIndex}, inTransaction);
}

void TrackGroupRemoveClipTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackRef track(mTrackGroup->GetClipTrack(mIndex));
    // While the track still has its clips, so that they go out of use with it.
    CommitTrackEdit(*mTrackGroup.Get(), inTransaction, [&] {
        track->CreateSetInUseAction(false)->Commit(inTransaction);
        // The items go while the track is still in its group, and the ID goes last. An undo runs
        // backwards, so the track is in its group again before its items return.
        ClipTrackRemoveAllItemsAction{track}.Commit(inTransaction);
        // mWasDone is set because the track is in the group now, so an undo after other changes
        // finds a valid place instead of being refused.
        AddStep(inTransaction, RemoveClipTrack{{mTrackGroup, track, mIndex, /*mWasDone=*/true}});
        track->CreateSetIDAction(kNoTrackID)->Commit(inTransaction);
    });
}

void VideoTrackGroupAutoAddTracksAction::Commit(const ITransactionRef& inTransaction) const
{
    const UInt32 highestIndex = mSelection->GetMaxTrackIndex(kMediaType_Video);
    // The count is read again each time, since every append raises it. With two tracks and highest
    // index 3, tracks are added at 2 and 3.
    while (mTrackGroup->GetClipTrackCount() <= highestIndex) {
        const IClipTrackRef track = TrackFactory::CreateVideoClipTrack(mTrackGroup->GetFrameRate());
        mTrackGroup->CreateAppendClipTrackAction(track)->Commit(inTransaction);
    }
}

void AudioTrackGroupAutoAddTracksAction::Commit(const ITransactionRef& inTransaction) const
{
    const UInt32 highestIndex = mSelection->GetMaxTrackIndex(kMediaType_Audio);
    // The loop index is also the place that the appended track will get, so the channels are
    // chosen from the clips meant for it.
    for (UInt32 index = mTrackGroup->GetClipTrackCount(); index <= highestIndex; ++index) {
        const ZB::AudioChannelType channelType = ChooseChannelType(*mSelection.Get(), index, mChannelType);
        const IClipTrackRef track = TrackFactory::CreateAudioClipTrack(channelType, mTrackGroup->GetFrameRate(),
                                                                       mTrackGroup->GetSourceFactory());
        mTrackGroup->CreateAppendClipTrackAction(track)->Commit(inTransaction);
    }
}

void TrackGroupLiftAction::Commit(const ITransactionRef& inTransaction) const
{
    const std::vector<ClipTrackRef>& tracks = mTrackGroup->GetClipTrackList();
    // The flags go by track index. Tracks beyond the end of mTracks are left alone, and surplus
    // flags are ignored.
    for (std::size_t index = 0; index < tracks.size() && index < mTracks.size(); ++index) {
        if (!mTracks[index] || tracks[index]->IsLocked()) continue;
        ClipTrackLiftAction{tracks[index], mRange}.Commit(inTransaction);
    }
}

void TrackGroupRippleAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mOffset == kTime_Zero) return;
    for (const ClipTrackRef& track : mTrackGroup->GetClipTrackList()) {
        if (!track->IsLocked() && track->IsSyncLocked()) {
            const TrackItemInfo* const head =
                mHeads.Find(static_cast<UInt32>(track->GetIndex()), track->GetMediaType());
            // Without a head the ripple is strict: at position 100, a clip that starts at 100
            // stays. With a head at 100 that clip moves, because the head itself must go along.
            if (!head) {
                track->CreateRippleAction(mPosition, mOffset, /*inStrict=*/true)->Commit(inTransaction);
            } else if (head->mStart != kTime_Max) {
                track->CreateRippleAction(head->mStart, mOffset, /*inStrict=*/false)->Commit(inTransaction);
            }
        }
        // A track that stays may be out of sync with the others now.
        TrackInfoChangedAction{track, {kTime_Zero, kTime_Max}}.Commit(inTransaction);
    }
}

void AudioTrackGroupRippleAction::Commit(const ITransactionRef& inTransaction) const
{
    TrackGroupRippleAction{mTrackGroup, mHeads, mPosition, mOffset}.Commit(inTransaction);
}

IActionRef TrackGroup::CreateAppendClipTrackAction(const IClipTrackRef& inClipTrack)
{
    return CreateAction(TrackGroupAppendClipTrackAction{this, inClipTrack});
}

IActionRef TrackGroup::CreateInsertClipTrackAction(const IClipTrackRef& inClipTrack, UInt32 inIndex)
{
    // The index isn't checked here. One beyond the end is refused when the action is committed.
    return CreateAction(TrackGroupInsertClipTrackAction{this, inClipTrack, inIndex});
}

IActionRef TrackGroup::CreateRemoveClipTrackAction(UInt32 inIndex)
{
    return CreateAction(TrackGroupRemoveClipTrackAction{this, inIndex});
}

IActionRef TrackGroup::CreateLiftAction(const TickTime& inStart, const TickTime& inEnd,
                                        const std::vector<bool>& inTracks)
{
    return CreateAction(TrackGroupLiftAction{this, {inStart, inEnd}, inTracks});
}

IActionRef TrackGroup::CreateRippleAction(const TrackItemInfoSet& inRippleHeads, const TickTime& inPosition,
                                          const TickTime& inOffset)
{
    return CreateAction(TrackGroupRippleAction{this, inRippleHeads, inPosition, inOffset});
}

IActionRef VideoTrackGroup::CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection)
{
    // The highest track index is read from the selection at commit, so it reflects what the
    // selection holds then.
    return CreateAction(VideoTrackGroupAutoAddTracksAction{this, inSelection});
}

}
