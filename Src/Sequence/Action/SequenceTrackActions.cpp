#include "SequenceSteps.h"
#include <Sequence/Nesting.h>
#include <Sequence/Track/ItemFormat.h>
#include <set>

namespace CV {

void SequenceAppendClipTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(mClipTrack->GetMediaType());
    QELCORE_ASSERT(trackGroup != NULL, "The sequence has no track group for the new track.");
    CommitEdit(mSequence, inTransaction,
               [&] { trackGroup->CreateAppendClipTrackAction(mClipTrack)->Commit(inTransaction); });
}

void SequenceInsertClipTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(mClipTrack->GetMediaType());
    QELCORE_ASSERT(trackGroup != NULL, "The sequence has no track group for the new track.");
    CommitEdit(mSequence, inTransaction,
               [&] { trackGroup->CreateInsertClipTrackAction(mClipTrack, mIndex)->Commit(inTransaction); });
}

void SequenceRemoveClipTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(mMediaType);
    QELCORE_ASSERT(trackGroup != NULL, "The sequence has no track group to remove a track from.");
    CommitEdit(mSequence, inTransaction,
               [&] { trackGroup->CreateRemoveClipTrackAction(mIndex)->Commit(inTransaction); });
}

namespace {

struct AddTrackGroup {
    SequenceRef mSequence;
    TrackGroupRef mTrackGroup;
    void Do() { mSequence->AddTrackGroup(mTrackGroup); }
    void Undo() { mSequence->RemoveTrackGroup(mTrackGroup->GetMediaType()); }
};

}

void SequenceAddTrackGroupAction::Commit(const ITransactionRef& inTransaction) const
{
    // The sequence would refuse it, and undo would then remove the group that it has.
    if (mSequence->GetTrackGroup(mTrackGroup->GetMediaType())) {
        QELCORE_ASSERT(false, "The sequence has a track group of this media type already.");
        return;
    }
    RequireNoCircle(*mSequence.Get(), mTrackGroup);
    AddStep(inTransaction, AddTrackGroup{mSequence, mTrackGroup});
    for (const ClipTrackRef& track : mTrackGroup->GetClipTrackList()) CommitSequenceOf(track, inTransaction);
    mTrackGroup->CreateSetInUseAction(mSequence->IsInUse())->Commit(inTransaction);
}

void SequenceLockUnselectedTracksAction::Commit(const ITransactionRef& inTransaction) const
{
    std::set<std::pair<Guid, SInt32>> selected;
    for (const TrackItemRef& item : mSelection->GetTrackItems())
        selected.emplace(item->GetMediaType(), item->GetTrackIndex());
    for (const auto& [mediaType, group] : mSequence->GetTrackGroups())
        for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get()))
            if (!selected.contains({mediaType, track->GetIndex()}))
                track->CreateSetLockedAction(true)->Commit(inTransaction);
}

void SequenceSyncLockSelectedTracksAction::Commit(const ITransactionRef& inTransaction) const
{
    const auto set = [&](const Guid& inMediaType, const std::vector<UInt32>& inIndexes) {
        for (const UInt32 index : inIndexes)
            TrackSetSyncLockedAction{mSequence->GetClipTrack(inMediaType, index), mSyncLocked}.Commit(inTransaction);
    };
    set(kMediaType_Video, mTracks.mVideo);
    set(kMediaType_Audio, mTracks.mAudio);
}

}
