/*
 * Puts the work of an edit between the steps that have to surround it. CommitEdit adds clean-up
 * steps around the outermost edit of a sequence and checks how its items lie; calls inside it for
 * the same sequence just run their work. The running edits form a list, linked from the innermost
 * outward, in which AcceptPlacesOn finds the limit that it raises. Sync locks are steps of the
 * caller's transaction, while the locks of CommitWithOthersLocked live in a transaction of their
 * own that is rolled back at the end of the scope.
 */
#include <Core/MessagePool.h>
#include <Core/Transaction.h>
#include <Sequence/Action/SequenceActions.h>
#include <Sequence/Action/TrackActions.h>
#include <Sequence/Edit.h>
#include <Utils/ScopedValue.h>
#include <algorithm>
#include <ranges>

namespace CV {

namespace {

/// The outermost call of CommitEdit for a sequence, until it returns.
struct RunningEdit {
    const Sequence* mSequence;
    RunningEdit* mOuterEdit;
    int mMisplacedCount; // as many of its items may be misplaced in the end
};
RunningEdit* sInnermostEdit = nullptr; // edits run on the main thread alone

// Edits of several sequences can be nested in each other, so the search goes outward past those of
// other sequences. The result is null if no edit of this one is running.
RunningEdit* FindRunningEdit(const Sequence* inSequence)
{
    RunningEdit* edit = sInnermostEdit;
    while (edit && edit->mSequence != inSequence) edit = edit->mOuterEdit;
    return edit;
}

int CountMisplaced(const Sequence& inSequence)
{
    int count = 0;
    for (const auto& [mediaType, group] : inSequence.GetTrackGroups())
        for (const ClipTrackRef& track : group->GetClipTrackList()) count += track->GetMisplacedCount();
    return count;
}

/// Changes that last until the end of the scope. They enter no history and nobody hears of them. An executor of their
/// own would not do: when memory runs out it can neither make them nor take them back.
class TemporaryChanges {
public:
    ~TemporaryChanges()
    {
        const InertMessagePipe silence;
        // Later steps build on earlier ones, so the last is undone first. Each has its own try
        // block: an exception must not leave a destructor, and one step that fails must not keep
        // the others from being undone.
        for (const IUndoableRef& step : std::views::reverse(mTransaction->GetSteps())) {
            try {
                step->Undo();
            } catch (const std::exception& exception) {
                QELCORE_ASSERT(!"a step can't be rolled back", exception.what());
            }
        }
    }

    template <class Record> void Commit(const Record& inRecord) const
    {
        const InertMessagePipe silence;
        inRecord.Commit(mTransaction);
    }

private:
    TransactionRef mTransaction = Transaction::Create();
};

}

void CommitEdit(const SequenceRef& inSequence, const ITransactionRef& inTransaction, const EditWork& inWork)
{
    // Halfway through an outer edit, items may lie over each other or be off their tracks. The
    // check and the clean-up therefore wait for the outermost call.
    if (FindRunningEdit(inSequence.Get())) return inWork();
    // Counted before any work, so that a sequence with old faults can still be edited: one that
    // starts with 2 misplaced items may end with 2, but not with 3.
    RunningEdit edit{inSequence.Get(), sInnermostEdit, CountMisplaced(*inSequence.Get())};
    // The record lives on the stack of this call, so the pointer to it must not outlast the scope.
    const ScopedValue innermost(sInnermostEdit, &edit);
    // The first step does its work last, when all the others have been undone.
    inSequence->CreateRemoveUnattachedItemsAction(/*inExecuteForward=*/false, /*inExecuteBackward=*/true)
        ->Commit(inTransaction);
    inWork();
    // By now the work is in the transaction, and nothing here takes it back: that is up to the
    // owner of the transaction.
    QELCORE_REQUIRE(CountMisplaced(*inSequence.Get()) <= edit.mMisplacedCount,
                    "The edit would leave items over each other, or without length.");
    inSequence->CreateRemoveUnattachedGroupsAndLinksAction()->Commit(inTransaction);
    // The counterpart of the first step: this one works when the edit is done or redone, that one
    // when it is undone.
    inSequence->CreateRemoveUnattachedItemsAction(/*inExecuteForward=*/true, /*inExecuteBackward=*/false)
        ->Commit(inTransaction);
}

void AcceptPlacesOn(const ClipTrack& inTrack, const Sequence& inSequence)
{
    // This needs a running edit of the sequence, as the result is used without a check. If 1
    // misplaced item was allowed and the new track brings 2, the limit becomes 3.
    FindRunningEdit(&inSequence)->mMisplacedCount += inTrack.GetMisplacedCount();
}

static void SetSyncLocked(const SequenceRef& inSequence, const TrackIndexes& inTracks, bool inSyncLocked,
                          const ITransactionRef& inTransaction)
{
    const auto set = [&](const Guid& inMediaType, const std::vector<UInt32>& inIndexes) {
        for (const UInt32 index : inIndexes)
            TrackSetSyncLockedAction{inSequence->GetClipTrack(inMediaType, index), inSyncLocked}.Commit(inTransaction);
    };
    set(kMediaType_Video, inTracks.mVideo);
    set(kMediaType_Audio, inTracks.mAudio);
}

// None of inTracks may be sync-locked beforehand, because all of them are unlocked at the end;
// FindTracksToSyncLock leaves such tracks out. Both changes are steps, so undo locks the tracks
// again before it takes back the work, and unlocks them after it.
void CommitSyncLocked(const SequenceRef& inSequence, const ITransactionRef& inTransaction, const TrackIndexes& inTracks,
                      const EditWork& inWork)
{
    if (inTracks.IsEmpty()) return inWork();
    SetSyncLocked(inSequence, inTracks, /*inSyncLocked=*/true, inTransaction);
    inWork();
    SetSyncLocked(inSequence, inTracks, /*inSyncLocked=*/false, inTransaction);
}

TrackIndexes FindTracksToSyncLock(const Sequence& inSequence, const TrackFlagList& inTracks)
{
    TrackIndexes found;
    for (const auto& [mediaType, flags] : inTracks) {
        const auto group = inSequence.GetTrackGroups().find(mediaType);
        // The flags may name a media type for which the sequence has no group.
        if (group == inSequence.GetTrackGroups().end()) continue;
        const std::vector<ClipTrackRef>& tracks = group->second->GetClipTrackList();
        // The two lists may differ in length. With 3 flags and 2 tracks, only indexes 0 and 1 are
        // looked at.
        for (UInt32 index = 0; index < std::min(flags.size(), tracks.size()); ++index) {
            if (!flags[index] || tracks[index]->IsLocked() || tracks[index]->IsSyncLocked()) continue;
            (mediaType == kMediaType_Video ? found.mVideo : found.mAudio).push_back(index);
        }
    }
    return found;
}

TrackIndexes FindTracksToSyncLock(const Sequence& inSequence, const ITrackItemGroupRef& inItems)
{
    TrackIndexes found;
    inSequence.BuildTemporarySyncLockTrackInfoFromSelection(inItems, /*inVideoIndexMap=*/{}, /*inAudioIndexMap=*/{},
                                                            found.mVideo, found.mAudio);
    return found;
}

void CommitWithOthersLocked(const SequenceRef& inSequence, const TrackItemSelectionRef& inItems, const EditWork& inWork)
{
    const TemporaryChanges locks;
    // The locks go into the transaction of this object, so inWork has to commit to another one:
    // whatever landed here would be undone with them.
    locks.Commit(SequenceLockUnselectedTracksAction{inSequence, inItems});
    inWork();
}

TickTime CloseGap(const SequenceRef& inSequence, const ITransactionRef& inTransaction, const RequiredRange& inRange,
                  const TrackIndexes& inTracks)
{
    const TickTime actualOffset = inSequence->GetLegalRippleDeleteOffset(inRange.mStart, inRange.mEnd);
    QELCORE_ASSERT(actualOffset <= qelmediatypes::kTime_Zero, "Closing a gap would make it wider.");
    // Some track leaves no room to move, so no step is added, not even for the sync locks.
    if (actualOffset == kTime_Zero) return actualOffset;
    CommitSyncLocked(inSequence, inTransaction, inTracks, [&] {
        SequenceRippleAction{inSequence, inRange.mStart, actualOffset}.Commit(inTransaction);
    });
    return actualOffset;
}

// Counted in frames, a video range from 2.3 to 4.1 becomes 2 to 5, so the frames that it only
// partly covers are included.
TimeRange GetFrames(const Sequence& inSequence, const Guid& inMediaType, const TimeRange& inRange)
{
    if (inMediaType != kMediaType_Video) return inRange;
    return {inSequence.AlignTimeToMediaType(inRange.mStart, inMediaType),
            inSequence.SnapTimeOutwardToMediaType(inRange.mEnd, inMediaType)};
}

// The times are plain ones because RequiredRange would refuse the empty range of a razor.
Regrouping Regrouping::ForLift(const Sequence& inSequence, const TickTime& inStart, const TickTime& inEnd,
                               const TrackFlagList& inTracks)
{
    Regrouping pieces;
    inSequence.BuildRelinkingTableForLift(inStart, inEnd, inTracks, pieces.mLinks);
    inSequence.BuildRegroupingTableForLift(inStart, inEnd, inTracks, pieces.mGroups);
    return pieces;
}

}
