#include "LinkSteps.h"
#include <set>

namespace CV {
namespace {

/// The items of the links and groups that hold moved clips. The removal empties those, so they are noted before it.
struct Ties {
    std::vector<TrackItems> mLinks, mGroups;
};

Ties NoteTies(const Sequence& inSequence, const TrackItemGroup& inItems)
{
    Ties ties;
    std::set<const ClipItemGroup*> noted;
    const auto note = [&](const ClipItemGroup* inGroup, std::vector<TrackItems>& ioLists) {
        if (inGroup && noted.insert(inGroup).second) ioLists.push_back(inGroup->GetTrackItems());
    };
    for (const ClipTrackItemRef& clip : GetClipsOf(inItems)) {
        note(inSequence.FindLink(clip, /*inSearchGroups=*/true).Get(), ties.mLinks);
        note(inSequence.FindGroup(clip).Get(), ties.mGroups);
    }
    return ties;
}

/// The audio tracks are chosen while the items are still on the ones they come from.
TrackIndexMap ChooseAudioTracks(const SequenceMoveItemsAction& inMove)
{
    TrackIndexMap tracks;
    const TrackGroupRef group(inMove.mSequence->GetTrackGroup(kMediaType_Audio));
    if (!group || !inMove.mSelection->ContainsMediaType(kMediaType_Audio)) return tracks;
    const auto lowest = static_cast<SInt32>(inMove.mSelection->GetMinTrackIndex(kMediaType_Audio));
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
    const bool locksOthers = mLockUnselectedTracks && mVideoVerticalOffset == 0 && mAudioVerticalOffset == 0;
    const Ties ties = NoteTies(*mSequence.Get(), *mSelection.Get());
    CommitEdit(mSequence, inTransaction, [&] {
        CommitLockingOthers(locksOthers, mSequence, mSelection,
                            [&] { RemoveAndAdd(*this, locksOthers, inTransaction); });
    });
    for (const TrackItems& link : ties.mLinks) RestoreLink(mSequence, link, inTransaction);
    for (const TrackItems& group : ties.mGroups) RestoreGroup(mSequence, group, inTransaction);
}

}
