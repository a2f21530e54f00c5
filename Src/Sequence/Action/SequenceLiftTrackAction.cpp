/*
 * Empties the range on one track, and keeps both pieces of a split clip in its group.
 */
#include "SequenceSteps.h"
#include <Sequence/TrackItemGroup/PersistentGroup.h>

namespace CV {

void SequenceLiftTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackRef track = mSequence->GetClipTrack(mMediaType, mTrackIndex);
    if (track->IsLocked()) return;
    const RequiredRange range = GetFrames(*mSequence.Get(), mMediaType, mRange);
    Regrouping pieces;
    const ClipTrackItemRef split = FindClipAround(*track.Get(), range.mStart, range.mEnd);
    // Recorded before the lift, while the clip is whole. The list names the clip as it was and the
    // piece behind the range.
    if (split && mSequence->FindGroup(split))
        pieces.mGroups.push_back({TrackItemInfo(split), GetPieceInfo(*split.Get(), range.mEnd)});
    CommitEdit(mSequence, inTransaction, [&] { ClipTrackLiftAction{track, range}.Commit(inTransaction); });
    pieces.Commit(mSequence, inTransaction);
}

}
