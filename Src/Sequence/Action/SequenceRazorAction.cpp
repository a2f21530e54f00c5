/*
 * Cuts the flagged, unlocked tracks of a sequence at one aligned position. The regrouping is
 * worked out before any cut and committed after the last one, once the new pieces exist.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceRazorAction::Commit(const ITransactionRef& inTransaction) const
{
    const TickTime position = AlignRazorPosition(*mSequence.Get(), mPosition);
    const Regrouping pieces = Regrouping::ForLift(*mSequence.Get(), position, position, mTracks);
    CommitEdit(mSequence, inTransaction, [&] {
        for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
            for (const TrackFlags& tracks : mTracks) {
                if (tracks.mMediaType != mediaType) continue;
                for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get())) {
                    const auto index = static_cast<std::size_t>(track->GetIndex());
                    // A track beyond the end of the flag list counts as unflagged.
                    if (index < tracks.mFlags.size() && tracks.mFlags[index])
                        ClipTrackRazorAction{track, position}.Commit(inTransaction);
                }
            }
        }
    });
    pieces.Commit(mSequence, inTransaction);
}

}
