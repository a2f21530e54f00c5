/*
 * Lifts the range from one video and one audio track, then closes the gap.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceExtractAVTracksAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackRef videoTrack = mSequence->GetClipTrack(kMediaType_Video, mVideoTrackIndex);
    const ClipTrackRef audioTrack = mSequence->GetClipTrack(kMediaType_Audio, mAudioTrackIndex);
    // With one track locked the edit still goes on, and the lift passes that track over.
    if (videoTrack->IsLocked() && audioTrack->IsLocked()) return;
    SequenceLiftAVTracksAction{mSequence, mVideoTrackIndex, mAudioTrackIndex, mRange}.Commit(inTransaction);
    CloseGap(mSequence, inTransaction, mRange, {});
}

}
