/*
 * Cuts the clip at a position on one track, and on request the clips linked to it, then links and
 * groups the pieces. Nothing happens if no clip is there. Link and group are looked up before the
 * first cut, and the collected pieces are committed after the last.
 */
#include "SequenceSteps.h"
#include <Plinth/ApplicationInfo.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <Utils/FrameTimes.h>

namespace CV {

void SequenceRazorTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackItemRef clip = FindClip(*mSequence->GetClipTrack(mMediaType, mTrackIndex).Get(), mPosition);
    if (!clip) return;
    const LinkRef link = mRazorLinkedItems ? mSequence->FindLink(clip, /*inSearchGroups=*/true) : LinkRef();
    const ClipTrackItemList candidates = link ? GetClipsOf(*link.Get()) : ClipTrackItemList{clip};
    const bool isHeadNew = Plinth::GetApplicationType() == Plinth::kApplicationType_CutsOffHeads;
    const bool isGrouped = mSequence->FindGroup(clip) != NULL;

    TrackItemInfoList newPieces, allPieces;
    CommitEdit(mSequence, inTransaction, [&] {
        for (const ClipTrackItemRef& item : candidates) {
            const ClipTrackRef track = mSequence->GetClipTrack(*item.Get());
            const bool isAligned = link && item->GetMediaType() == kMediaType_Video;
            // Only linked video is cut on a frame: at a position of 10.4 frames it is cut at 10,
            // its linked audio at 10.4.
            const TickTime cut =
                isAligned ? AlignToNearestFrame(mPosition, mSequence->GetVideoFrameRate()) : TickTime(mPosition);
            const TrackItemInfo head(item), tail = GetPieceInfo(*item.Get(), cut);
            allPieces.push_back(head);
            // An item that is locked or does not reach across the cut stays whole, but is already
            // listed so that the new group includes it.
            if (track->IsLocked() || cut <= item->GetStart() || cut >= item->GetEnd()) continue;
            allPieces.push_back(tail);
            newPieces.push_back(isHeadNew ? head : tail);
            ClipTrackRazorAction{track, cut}.Commit(inTransaction);
        }
    });

    Regrouping pieces;
    if (newPieces.size() >= 2) pieces.mLinks.push_back(newPieces);
    if (isGrouped && !newPieces.empty()) pieces.mGroups.push_back(allPieces);
    pieces.Commit(mSequence, inTransaction);
}

}
