/*
 * Lifts the range from the flagged tracks of each media type, with the range fitted to that type.
 * Links and groups of split clips are worked out first, while the clips are whole, and applied
 * last.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceLiftAction::Commit(const ITransactionRef& inTransaction) const
{
    const Regrouping pieces = Regrouping::ForLift(*mSequence.Get(), mRange.mStart, mRange.mEnd, mTracks);
    CommitEdit(mSequence, inTransaction, [&] {
        for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
            const RequiredRange range = GetFrames(*mSequence.Get(), mediaType, mRange);
            for (const TrackFlags& tracks : mTracks)
                if (tracks.mMediaType == mediaType)
                    TrackGroupLiftAction{group, range, tracks.mFlags}.Commit(inTransaction);
        }
    });
    pieces.Commit(mSequence, inTransaction);
}

}
