/*
 * Lifts a range from one track and closes the gap there.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceExtractTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackRef track = mSequence->GetClipTrack(mMediaType, mTrackIndex);
    if (track->IsLocked()) return;
    TrackIndexes following;
    // A track without sync lock would not follow by itself, so it is named here.
    if (!track->IsSyncLocked())
        (mMediaType == kMediaType_Video ? following.mVideo : following.mAudio).push_back(mTrackIndex);
    SequenceLiftTrackAction{mSequence, mMediaType, mTrackIndex, mRange}.Commit(inTransaction);
    // The same whole frames that the lift has emptied.
    CloseGap(mSequence, inTransaction, GetFrames(*mSequence.Get(), mMediaType, mRange), following);
}

}
