/*
 * Collects the tracks that the selected clips name, then locks the other unlocked ones.
 */
#include "SequenceSteps.h"
#include <set>

namespace CV {

void SequenceLockUnselectedTracksAction::Commit(const ITransactionRef& inTransaction) const
{
    // The media type is part of the key because video and audio tracks share index numbers.
    std::set<std::pair<Guid, SInt32>> selected;
    for (const ClipTrackItemRef& clip : GetClipsOf(*mSelection.Get()))
        selected.emplace(clip->GetMediaType(), clip->GetTrackIndex());
    for (const auto& [mediaType, group] : mSequence->GetTrackGroups())
        for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get()))
            if (!selected.contains({mediaType, track->GetIndex()}))
                track->CreateSetLockedAction(true)->Commit(inTransaction);
}

}
