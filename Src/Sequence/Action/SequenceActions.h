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

/// The edits of a sequence. Each is a record of its parameters, which check themselves as they come, and a Commit
/// that is a short list of smaller edits. An edit passes locked tracks over. It does not limit its offset: one that
/// leaves no room is refused by CommitEdit. A trim, roll, slip, slide or ripple by zero adds no step.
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

/// Puts items into the sequence, with the links and groups of their selection. Clips go onto
/// the sequence's frames first; a video clip that has no length then leaves the selection. Missing tracks are made.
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

/// Removes the items and adds them again, no earlier than at zero. It chooses them when it runs, as CopyItemsToMove
/// does, and leaves them alone if they would land where they are. Their links and groups last, also with items that
/// stay. mLockUnselectedTracks counts only while the items keep their tracks.
struct SequenceMoveItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    TickTime mHorizontalOffset;
    SInt32 mVideoVerticalOffset;
    SInt32 mAudioVerticalOffset;
    Guid mMediaType;
    bool mInsert;
    bool mInsertFromFirstOverlap;
    bool mRippleDelete;
    bool mLockUnselectedTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Takes the items off their tracks, locked or not, and with mRipple closes the gaps that they leave.
struct SequenceRemoveItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    bool mRipple;
    RippleDeleteInfoPtr mRippleDeleteInfo;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Closes the gaps that removed clips have left, the last one first, each as far as the other tracks can follow.
struct SequenceRippleDeleteAction {
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    RippleDeleteInfoPtr mRippleDeleteInfo;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Puts each item on the track and at the time that it names, in place of what lies there. A transition that finds
/// no clip is left out.
struct SequenceOverwriteItemsAction {
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Takes the group's items of one type off their tracks. They stay in the group, and in their links and groups.
struct SequenceDetachItemsAction {
    struct ItemType {
        TrackItemType mType;
        ItemType(TrackItemType inItemType) : mType(inItemType)
        {
            QELCORE_REQUIRE(inItemType == kTrackItemType_Clip || inItemType == kTrackItemType_Transition);
        }
    };
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    ItemType mItemType;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Cuts the clips of these tracks in two, at the nearest frame once the sequence has video. The new pieces of one
/// link or group become a link or group of their own.
struct SequenceRazorAction {
    RequiredSequence mSequence;
    RequiredPosition mPosition;
    TrackFlagList mTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Cuts every track of one group exactly at the position. The new pieces are in no link and no group.
struct SequenceRazorTrackGroupAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    RequiredPosition mPosition;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Cuts one clip, and on request those linked to it, whose new pieces are then linked. Each joins the group of its clip.
struct SequenceRazorTrackAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    UInt32 mTrackIndex;
    bool mRazorLinkedItems;
    RequiredPosition mPosition;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Empties the range on these tracks; nothing moves. Of video, every frame that the range touches goes.
struct SequenceLiftAction {
    RequiredSequence mSequence;
    RequiredRange mRange;
    TrackFlagList mTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// A lift, after which the range closes as far as the other tracks can follow.
struct SequenceExtractAction {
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

/// A lift on one track. The new piece of a clip that it splits joins that clip's group, but not its link.
struct SequenceLiftTrackAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    UInt32 mTrackIndex;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// An extract on one track, which moves up whether it is sync-locked or not.
struct SequenceExtractTrackAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    UInt32 mTrackIndex;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// A lift on a video and an audio track. Where it splits a linked pair, the two new pieces are linked.
struct SequenceLiftAVTracksAction {
    RequiredSequence mSequence;
    UInt32 mVideoTrackIndex;
    UInt32 mAudioTrackIndex;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// An extract on a video and an audio track. Only tracks that are sync-locked move up.
struct SequenceExtractAVTracksAction {
    RequiredSequence mSequence;
    UInt32 mVideoTrackIndex;
    UInt32 mAudioTrackIndex;
    RequiredRange mRange;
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

// Reports name these parameters by their members.
CV_REQUIRED(RequiredUngroupedItems, TrackItemGroup, mGroup)
CV_REQUIRED(RequiredLink, Link, mLink)
CV_REQUIRED(RequiredOwnSequence, Sequence, mSequence)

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

/// Dissolves the sequence's link that holds the first item of mLink, which may be a selection's copy. A link that a
/// group keeps is refused.
struct SequenceUnlinkItemsAction {
    RequiredSequence mSequence;
    RequiredLink mLink;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The clips leave their groups, together with those linked to them; the links go back to the sequence. A group that
/// would keep a single clip is dissolved.
struct SequenceUngroupItemsAction {
    RequiredSequence mSequence;
    RequiredUngroupedItems mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Makes one link for each list, of the clips that now lie where the list says.
struct SequenceLinkItemInfosAction {
    RequiredSequence mSequence;
    TrackItemInfoTable mItemInfoLists;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Groups the clips that now lie where each list says. If one has a group, those that have none join it.
struct SequenceGroupItemInfosAction {
    RequiredSequence mSequence;
    TrackItemInfoTable mItemInfoLists;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// The track goes on top of the track group of its media type.
struct SequenceAppendClipTrackAction {
    RequiredSequence mSequence;
    RequiredNewClipTrack mClipTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// An index beyond the number of tracks throws exInvalidTrackIndex.
struct SequenceInsertClipTrackAction {
    RequiredSequence mSequence;
    RequiredNewClipTrack mClipTrack;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Removes a track with its items, locked or not.
struct SequenceRemoveClipTrackAction {
    RequiredOwnSequence mSequence;
    Guid mMediaType;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// A second track group of one media type is reported and left out.
struct SequenceAddTrackGroupAction {
    RequiredSequence mSequence;
    RequiredTrackGroup mTrackGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Locks every track that no item of the selection names.
struct SequenceLockUnselectedTracksAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Sets or clears the sync lock of the listed tracks.
struct SequenceSyncLockSelectedTracksAction {
    RequiredSequence mSequence;
    TrackIndexes mTracks;
    bool mSyncLocked;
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

/// The edges of all items, audio too, go back to the new frames, and an item that has no length left is removed.
/// Undo gives every item its exact times again.
struct SequenceSetVideoFrameRateAction {
    RequiredSequence mSequence;
    FrameRate mFrameRate;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Every video clip takes the new size. Undo gives each its own again.
struct SequenceSetVideoFrameRectAction {
    RequiredSequence mSequence;
    ParamRect mFrameRect;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Every video clip takes the new ratio. Undo gives each its own again.
struct SequenceSetVideoPixelAspectRatioAction {
    RequiredSequence mSequence;
    PixelAspectRatio mPixelAspectRatio;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct SequenceSetFieldTypeAction {
    RequiredSequence mSequence;
    FieldType mFieldType;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct SequenceSetAudioFrameRateAction {
    RequiredSequence mSequence;
    FrameRate mFrameRate;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Also gives the sequence to every video effect and video transition in it.
struct SetSequenceIDAction {
    RequiredSequence mSequence;
    UInt32 mSequenceID;
    void Commit(const ITransactionRef& inTransaction) const;
};

CV_SET_ACTION(SequenceSetNameAction, inSequence, inName, true, &Sequence::GetName, &Sequence::SetName)

CV_REQUIRED(RequiredMasterClip, IMasterClip, inMasterClip)

/// Removes the items that play one of the master clips, on locked tracks too.
struct DeleteChildClipsAction {
    RequiredSequence mSequence;
    std::set<IMasterClipRef> mMasterClips;
    Guid mMediaType;
    bool mRipple;
    void Commit(const ITransactionRef& inTransaction) const;
};
}
