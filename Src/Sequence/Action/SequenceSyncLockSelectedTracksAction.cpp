/*
 * Gives the listed video tracks, then the listed audio tracks, the same sync lock state, with one
 * TrackSetSyncLockedAction for each index.
 */
#include "SequenceSteps.h"

namespace CV {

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
