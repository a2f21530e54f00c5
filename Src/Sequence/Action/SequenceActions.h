#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/Edit.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TrackItemInfo.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/Exception.h>
#include <qelcore/Debug.h>
#include <set>

/// The edits of a sequence that several sources need; any other stands beside the function that creates it. Each is a
/// record of its parameters, which check themselves as they come, and a Commit that is a short list of smaller edits.
/// An edit passes locked tracks over. It does not limit its offset: one that leaves no room is refused by CommitEdit. A
/// trim, roll, slip, slide or ripple by zero adds no step.
namespace CV {
/// The sequence has no track group of this media type.
struct exUnrecognizedMediaType : Ulvo::Exception {
    exUnrecognizedMediaType() : Exception("CV: An invalid media type was passed to the Corvel.") {}
};

/// Where a move is to land, and where that place is once the gaps before it have closed. Empty for all but moves.
struct RippleDeleteInfo {
    TickTime inTarget;
    TickTime outAdjustedTarget;
};
using RippleDeleteInfoPtr = ObjectPtr<RippleDeleteInfo>;

/// Puts items into the sequence, with the links and groups of their selection. Clips go onto the sequence's frames first;
/// a video clip that has no length then leaves the selection. Missing tracks are made.
struct SequenceAddItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    TickTime mHorizontalOffset;
    SInt32 mVideoVerticalOffset;
    SInt32 mAudioVerticalOffset;
    /// Whose frames the offset was aligned to. Only audio without video can stay between the video frames.
    Guid mMediaType;
    /// In an insert these tracks ripple along; otherwise they are emptied in the range of the clips.
    TrackFlagList mTracks;
    /// Where the audio items go. When it is empty, mAudioVerticalOffset decides.
    TrackIndexMap mAudioTrackIndexMap;
    bool mInsert;
    /// An insert opens room only from the first clip that the items would cover.
    bool mInsertFromFirstOverlap;
    /// Tracks that get no item stay as they are.
    bool mLockUnselectedTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Closes the gaps that removed clips have left, the last one first, each as far as the other tracks can follow.
struct SequenceRippleDeleteAction {
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    RippleDeleteInfoPtr mRippleDeleteInfo;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Empties the range on these tracks; nothing moves. Of video, every frame that the range touches goes.
struct SequenceLiftAction {
    RequiredSequence mSequence;
    RequiredRange mRange;
    TrackFlagList mTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Opens an empty range: these tracks are cut at its start, and move on with all that are sync-locked.
struct SequenceInsertAction {
    RequiredSequence mSequence;
    RequiredRange mRange;
    TrackFlagList mTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Moves what follows the position on every sync-locked track; for an offset backward the caller has made room.
/// With video in the sequence an offset forward grows to whole frames, and one backward is cut to them.
struct SequenceRippleAction {
    RequiredSequence mSequence;
    RequiredPosition mPosition;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Moves one edge of each clip; a transition to the clip beside that edge goes. With mRateStretch the clip keeps its
/// points and changes its speed.
struct SequenceTrimItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    RequiredSide mSideToTrim;
    TickTime mTrimOffset;
    bool mRateStretch;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Trims one clip on each track, and what follows moves along. A clip trimmed at its head keeps its start.
/// Transitions stay where their clips still meet.
struct SequenceRippleTrimItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    RequiredSide mSideToTrim;
    /// A clip that grows first uses up the gap beside its edge.
    bool mFillGaps;
    /// The clip at a trimmed tail goes along with it, even where the ripple is blocked.
    bool mCarryNextItem;
    /// All behind a trimmed tail stays where it is, so a clip grows no further than its gap.
    bool mNoTailRipple;
    /// A clip trimmed at its tail keeps its points and changes its speed.
    bool mRateStretch;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
    /// By how much the clips can get longer until something reaches the end of time.
    TickTime FindLongestGrowth() const;
};

/// Moves the cut at one side of each clip: what one side of it gains, the other loses.
struct SequenceRollItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    RequiredSide mSideToTrim;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Each run of butted clips keeps its place, and inside it the media move, cuts and all.
struct SequenceSlipItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Each run of butted clips moves, and the clips beside it are trimmed to follow.
struct SequenceSlideItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    TickTime mSlideOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Puts a new transition on a cut or at the free end of a clip, in place of those that were there. Two clips have to
/// meet on one track of the sequence. One that finds no room changes nothing.
struct SequenceAddTransitionAction {
    /// The clips around the cut. One of them may be missing.
    struct Clips {
        ClipTrackItemRef mOutgoingItem, mIncomingItem;
        Clips(const ClipTrackItemRef& inOutgoingItem, const ClipTrackItemRef& inIncomingItem)
            : mOutgoingItem(inOutgoingItem), mIncomingItem(inIncomingItem)
        {
            QELCORE_REQUIRE(inOutgoingItem != NULL || inIncomingItem != NULL);
        }
    };
    RequiredSequence mSequence;
    RequiredTransition mTransition;
    Clips mClips;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Moves one edge of a transition. Its clips and their cut stay.
struct SequenceTrimTransitionAction {
    RequiredSequence mSequence;
    RequiredTransition mTransition;
    RequiredSide mSideToTrim;
    TickTime mTrimOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Moves a transition between two clips along their cut, which stays.
struct SequenceSlideTransitionAction {
    RequiredSequence mSequence;
    RequiredTransition mTransition;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Makes a new link of the clips that are on tracks of the sequence by now. One that was linked already leaves its
/// former link.
struct SequenceLinkItemsAction {
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Makes one group of the clips that are on tracks of the sequence by now, and of all that are linked or grouped with
/// them. The first group among these takes in the others, and keeps the links among them.
struct SequenceGroupItemsAction {
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Locks every track that no item of the selection names. It keeps edits out and changes nothing else: a track that
/// records goes on.
struct SequenceLockUnselectedTracksAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Changes nothing. The track groups announce the range whenever the edit is done, undone or redone.
struct SequenceChangedAction {
    RequiredSequence mSequence;
    RequiredRange mRange;
    bool mVideoChanged;
    bool mAudioChanged;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Removes the items that play one of the master clips, on locked tracks too.
struct DeleteChildClipsAction {
    RequiredSequence mSequence;
    std::set<IMasterClipRef> mMasterClips;
    Guid mMediaType;
    bool mRipple;
    void Commit(const ITransactionRef& inTransaction) const;
};
}
