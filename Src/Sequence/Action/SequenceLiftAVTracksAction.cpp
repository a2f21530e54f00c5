/*
 * Empties a range on one video and one audio track and repairs the ties of clips that it splits.
 * The pieces are described before the lift, while the clips are whole, and regrouped after it.
 */
#include "SequenceSteps.h"
#include <Sequence/TrackItemGroup/PersistentGroup.h>

namespace CV {

void SequenceLiftAVTracksAction::Commit(const ITransactionRef& inTransaction) const
{
    struct Lift {
        ClipTrackRef mTrack;
        RequiredRange mRange;
    };
    std::vector<Lift> lifts{{mSequence->GetClipTrack(kMediaType_Video, mVideoTrackIndex),
                             GetFrames(*mSequence.Get(), kMediaType_Video, mRange)},
                            {mSequence->GetClipTrack(kMediaType_Audio, mAudioTrackIndex), mRange}};
    // Locked tracks drop out here, so one or two lifts may remain.
    std::erase_if(lifts, [](const Lift& inLift) { return inLift.mTrack->IsLocked(); });
    if (lifts.empty()) return;

    Regrouping pieces;
    TrackItemInfoList tails;
    std::vector<LinkRef> links;
    for (const auto& [track, range] : lifts) {
        const ClipTrackItemRef split = FindClipAround(*track.Get(), range.mStart, range.mEnd);
        if (!split) continue;
        // For a clip from 0 to 100 and a range from 40 to 60, this describes the piece from 60 on.
        tails.push_back(GetPieceInfo(*split.Get(), range.mEnd));
        links.push_back(mSequence->FindLink(split, /*inSearchGroups=*/true));
        if (mSequence->FindGroup(split)) pieces.mGroups.push_back({TrackItemInfo(split), tails.back()});
    }
    // The tails are linked only if both clips are split and share one link.
    if (links.size() == 2 && links[0] && links[0] == links[1]) pieces.mLinks.push_back(tails);

    CommitEdit(mSequence, inTransaction, [&] {
        for (const auto& [track, range] : lifts) ClipTrackLiftAction{track, range}.Commit(inTransaction);
    });
    pieces.Commit(mSequence, inTransaction);
}

}
