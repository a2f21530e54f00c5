/*
 * Adds, inserts and removes tracks and track groups of a sequence, and edits single tracks for it.
 * The SequenceEditor methods only build actions; the sequence changes when Commit gets a
 * transaction. The actions for whole tracks look up the track group of the media type and hand the
 * work to that group's own action, inside CommitEdit. A new track group instead goes in by a step
 * of its own, AddTrackGroup.
 */
#include "SequenceSteps.h"
#include <Sequence/Nesting.h>
#include <Sequence/Query/EditingItems.h>
#include <Sequence/Track/ItemFormat.h>
#include <set>

namespace CV {

namespace {

/// The track goes on top of the track group of its media type.
struct SequenceAppendClipTrackAction {
    RequiredSequence mSequence;
    RequiredNewClipTrack mClipTrack;

    void Commit(const ITransactionRef& inTransaction) const
    {
        const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(mClipTrack->GetMediaType());
        QELCORE_ASSERT(trackGroup != NULL, "The sequence has no track group for the new track.");
        CommitEdit(mSequence, inTransaction,
                   [&] { trackGroup->CreateAppendClipTrackAction(mClipTrack)->Commit(inTransaction); });
    }
};

/// An index beyond the number of tracks throws exInvalidTrackIndex.
struct SequenceInsertClipTrackAction {
    RequiredSequence mSequence;
    RequiredNewClipTrack mClipTrack;
    UInt32 mIndex;

    void Commit(const ITransactionRef& inTransaction) const
    {
        const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(mClipTrack->GetMediaType());
        QELCORE_ASSERT(trackGroup != NULL, "The sequence has no track group for the new track.");
        CommitEdit(mSequence, inTransaction,
                   [&] { trackGroup->CreateInsertClipTrackAction(mClipTrack, mIndex)->Commit(inTransaction); });
    }
};

/// Removes a track with its items, locked or not.
struct SequenceRemoveClipTrackAction {
    RequiredSequence mSequence;
    Guid mMediaType;
    UInt32 mIndex;

    void Commit(const ITransactionRef& inTransaction) const
    {
        const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(mMediaType);
        QELCORE_ASSERT(trackGroup != NULL, "The sequence has no track group to remove a track from.");
        CommitEdit(mSequence, inTransaction,
                   [&] { trackGroup->CreateRemoveClipTrackAction(mIndex)->Commit(inTransaction); });
    }
};

// Do puts the held group into the sequence. Undo takes the group of that media type out and keeps
// it here, so that a redo has something to add.
struct AddTrackGroup {
    SequenceRef mSequence;
    Guid mMediaType;
    Sequence::TrackGroups mTrackGroup; // while it is not in the sequence
    void Do() { mSequence->AddTrackGroup(mTrackGroup); }
    void Undo() { mTrackGroup = mSequence->RemoveTrackGroup(mMediaType); }
};

/// A second track group of one media type is reported and left out.
struct SequenceAddTrackGroupAction {
    RequiredSequence mSequence;
    RequiredTrackGroup mTrackGroup;

    void Commit(const ITransactionRef& inTransaction) const
    {
        // The sequence would refuse it, and undo would then remove the group that it has.
        const Guid mediaType = mTrackGroup->GetMediaType();
        if (mSequence->GetTrackGroup(mediaType)) {
            QELCORE_ASSERT(false, "The sequence has a track group of this media type already.");
            return;
        }
        // This check comes before the first step, so that a refused group leaves nothing of this
        // action in the transaction.
        RequireNoCircle(*mSequence.Get(), mTrackGroup);
        AddStep(inTransaction, AddTrackGroup{mSequence, mediaType, {{mediaType, mTrackGroup}}});
        // The tracks are handled after the step above, when their group is in the sequence.
        for (const ClipTrackRef& track : mTrackGroup->GetClipTrackList()) CommitSequenceOf(track, inTransaction);
        // The group takes over the state of the sequence: in use if the sequence is, and otherwise
        // not.
        mTrackGroup->CreateSetInUseAction(mSequence->IsInUse())->Commit(inTransaction);
    }
};

/// An edit of one track that may take transitions off it, and so out of the current selection.
struct TrackEditAction {
    SequenceRef mSequence;
    IActionRef mEdit;
    void Commit(const ITransactionRef& inTransaction) const
    {
        CommitEdit(mSequence, inTransaction, [&] { mEdit->Commit(inTransaction); });
    }
};

}

IActionRef SequenceEditor::CreateAddTrackGroupAction(const ITrackGroupRef& inTrackGroup)
{
    return CreateAction(SequenceAddTrackGroupAction{&mSequence, inTrackGroup});
}

IActionRef SequenceEditor::CreateAppendClipTrackAction(const ITrackRef& inTrack)
{
    QELCORE_REQUIRE(inTrack != NULL);
    return CreateAction(SequenceAppendClipTrackAction{&mSequence, inTrack});
}

IActionRef SequenceEditor::CreateInsertClipTrackAction(const ITrackRef& inTrack, UInt32 inTrackIndex)
{
    QELCORE_REQUIRE(inTrack != NULL);
    return CreateAction(SequenceInsertClipTrackAction{&mSequence, inTrack, inTrackIndex});
}

IActionRef SequenceEditor::CreateRemoveClipTrackAction(const Guid& inMediaType, UInt32 inTrackIndex)
{
    // The index is looked up at commit. If a track is inserted at index 0 after this call, index 1
    // then means the track that was at 0 before.
    return CreateAction(SequenceRemoveClipTrackAction{&mSequence, inMediaType, inTrackIndex});
}

IActionRef SequenceEditor::CreateClipTrackShiftAction(const Guid& inMediaType, UInt32 inTrackIndex,
                                                      const TickTime& inStart, const TickTime& inEnd,
                                                      const TickTime& inOffset)
{
    // Here the track is looked up at once, unlike in the removal above, so the action keeps to
    // this track even if its index changes before the commit.
    const ClipTrackRef track = RequireClipTrack(mSequence, inMediaType, inTrackIndex);
    return CreateAction(TrackEditAction{&mSequence, track->CreateShiftAction(inStart, inEnd, inOffset)});
}

IActionRef SequenceEditor::CreateFixTransitionsAction(const IClipTrackItemRef& inClipTrackItem, SequenceTrimType inSide)
{
    QELCORE_REQUIRE(inClipTrackItem != NULL);
    // The inner action repairs the transitions, and the outer one adds the CommitEdit around it.
    return CreateAction(
        TrackEditAction{&mSequence, CreateAction(TrackItemFixTransitionsAction{&mSequence, inClipTrackItem, inSide})});
}

// Locks each unlocked clip track on which no selected item lies; with an empty selection these are
// all the unlocked ones. It sets the flag directly and not through TrackSetLockedAction, so it
// adds no DisarmTrack step for audio tracks.
void SequenceLockUnselectedTracksAction::Commit(const ITransactionRef& inTransaction) const
{
    using SetLockedAction = SetValueAction<&Track::IsLocked, &Track::SetLocked>;
    // The media type is part of the key because tracks are counted separately for each type: an
    // item on video track 1 doesn't keep audio track 1 unlocked.
    std::set<std::pair<Guid, SInt32>> selected;
    for (const TrackItemRef& item : mSelection->GetTrackItems())
        selected.emplace(item->GetMediaType(), item->GetTrackIndex());
    for (const auto& [mediaType, group] : mSequence->GetTrackGroups())
        for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get()))
            if (!selected.contains({mediaType, track->GetIndex()})) SetLockedAction(track, true).Commit(inTransaction);
}

}
