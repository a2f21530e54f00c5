/*
 * Moves items by removing them and adding them again at the target. Commit narrows the selection
 * to unlocked items and wraps the whole move in one CommitEdit; RemoveAndAdd picks the audio
 * tracks, removes, corrects the offset for closed gaps and adds.
 */
#include "LinkSteps.h"
#include <Sequence/Query/EditingItems.h>

namespace CV {
namespace {

/// The audio tracks are chosen while the items are still on the ones they come from.
TrackIndexMap ChooseAudioTracks(const SequenceMoveItemsAction& inMove)
{
    TrackIndexMap tracks;
    const TrackGroupRef group(inMove.mSequence->GetTrackGroup(kMediaType_Audio));
    if (!group || !inMove.mSelection->ContainsMediaType(kMediaType_Audio)) return tracks;
    const auto lowest = static_cast<SInt32>(inMove.mSelection->GetMinTrackIndex(kMediaType_Audio));
    // The offset is limited so that the lowest item does not go below track 0: from track 1, an
    // offset of -3 becomes -1.
    group->BuildTrackIndexMap(inMove.mSelection, inMove.mSequence, std::max(inMove.mAudioVerticalOffset, -lowest),
                              tracks);
    return tracks;
}

void RemoveAndAdd(const SequenceMoveItemsAction& inMove, bool inLockOthers, const ITransactionRef& inTransaction)
{
    const SequenceRef& sequence = inMove.mSequence;
    const TrackItemSelectionRef& selection = inMove.mSelection;
    const TickTime start = selection->GetStart();
    const TickTime target =
        start + sequence->AlignOffsetForMove(selection, inMove.mHorizontalOffset, inMove.mMediaType);
    // Both times start out equal, so without an adjustment by the removal the target stays.
    const auto info = std::make_shared<RippleDeleteInfo>(RippleDeleteInfo{target, target});
    const TrackIndexMap audioTracks = ChooseAudioTracks(inMove);

    SequenceRemoveItemsAction{sequence, selection, inMove.mRippleDelete, info}.Commit(inTransaction);
    // A gap that has closed may have started between two frames.
    const TickTime offset = sequence->AlignOffsetForMove(selection, info->outAdjustedTarget - start, inMove.mMediaType);
    SequenceAddItemsAction{.mSequence = sequence,
                           .mSelection = selection,
                           .mHorizontalOffset = offset,
                           .mVideoVerticalOffset = inMove.mVideoVerticalOffset,
                           .mAudioVerticalOffset = inMove.mAudioVerticalOffset,
                           .mMediaType = inMove.mMediaType,
                           .mTracks = {},
                           .mAudioTrackIndexMap = audioTracks,
                           .mInsert = inMove.mInsert,
                           .mInsertFromFirstOverlap = inMove.mInsertFromFirstOverlap,
                           .mLockUnselectedTracks = inLockOthers}
        .Commit(inTransaction);
}

}

void SequenceMoveItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    // The action is const, so the narrowed selection goes into a copy.
    SequenceMoveItemsAction move = *this;
    move.mSelection = RequiredSelection(CopyUnlockedItems(*mSequence.Get(), mSelection)); // the sequence has their ties
    if (move.mSelection->GetItemCount() == 0) return;
    // Items that change tracks may land on one that no selected item names, and a lock would keep
    // them out. So the other tracks are locked only when both vertical offsets are zero.
    const bool locksOthers = mLockUnselectedTracks && mVideoVerticalOffset == 0 && mAudioVerticalOffset == 0;
    CommitEdit(mSequence, inTransaction, [&] {
        CommitLockingOthers(locksOthers, mSequence, move.mSelection,
                            [&] { RemoveAndAdd(move, locksOthers, inTransaction); });
    });
}

}
