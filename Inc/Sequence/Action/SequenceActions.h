/*
 * Changes a whole sequence: its items, ranges, edges, transitions, links, tracks and settings. An
 * action struct is an aggregate that the caller fills in member order. Members with a checking
 * type test their value while the struct is built, so a bad argument shows up at the caller and
 * not halfway through an edit. Commit then does the work within the transaction it is given.
 * Commit is const and returns nothing; where a move needs a result from a later step, it travels
 * through a shared RippleDeleteInfo. Plain flags left off the end of a braced list become false.
 */
#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/ClipTrackItem.h>
#include <Sequence/Edit.h>
#include <Sequence/Sequence.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <Sequence/TrackItemInfo.h>
#include <UlvoFoundation/Exception.h>
#include <qelcore/Debug.h>

namespace CV {
class ClipTrackItem;
using ClipTrackItemRef = InterfaceRef<ClipTrackItem>;
}
namespace CV {
// A type of its own lets callers tell a wrong media type from other failures, while a handler for
// Ulvo::Exception still catches it.
struct exUnrecognizedMediaType : Ulvo::Exception {
    exUnrecognizedMediaType() : Exception("CV: An invalid media type was passed to the Corvel.") {}
};

struct RippleDeleteInfo {
    // If a move lands at 100 and a gap of 20 closes before that point, inTarget is 100 and
    // outAdjustedTarget is 80. Whoever goes on working at the landing place needs the second
    // value, since the first then points 20 too far.
    TickTime inTarget, outAdjustedTarget;
}; // where a move lands, and where that is once the gaps before it have closed
using RippleDeleteInfoPtr =
    ObjectPtr<RippleDeleteInfo>; // of a move, its removal and the ripple delete in it; else empty

// Items that come, go and move
struct SequenceAddItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection; // on no track, with their links and groups
    TickTime mHorizontalOffset;
    // Video and audio have separate offsets, so the two parts of a linked clip can change tracks
    // independently. They are signed, as items may go either way.
    SInt32 mVideoVerticalOffset, mAudioVerticalOffset;
    Guid mMediaType; // whose frames the offset was aligned to
    TrackFlagList
        mTracks; // which ripple along in an insert; else which are emptied in the range of the items. Often none
    TrackIndexMap mAudioTrackIndexMap; // empty: found by the offset
    // mInsert also decides how mTracks is read, so the two have to be chosen together. Three flags
    // of one type stand side by side here, and the compiler doesn't notice when a caller mixes
    // them up.
    bool mInsert, mInsertFromFirstOverlap, mLockUnselectedTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};
// Unlike an add, this takes no track flags and no audio map, so the offsets alone tell where the
// items go. Its flags differ as well: mRippleDelete comes before mLockUnselectedTracks, and a list
// copied from an add doesn't fit.
struct SequenceMoveItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    TickTime mHorizontalOffset;
    SInt32 mVideoVerticalOffset, mAudioVerticalOffset;
    Guid mMediaType;
    bool mInsert, mInsertFromFirstOverlap, mRippleDelete, mLockUnselectedTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceRemoveItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    bool mRipple;
    // Empty for a removal that is not part of a move, so it has to be tested before use. Within a
    // move, pass on the same pointer: with a new object the move would never see the adjusted
    // target.
    RippleDeleteInfoPtr mRippleDeleteInfo;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceRippleDeleteAction {
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    RippleDeleteInfoPtr mRippleDeleteInfo;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceOverwriteItemsAction {
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceDetachItemsAction { // of one type, from their tracks; they stay in the group
    // Converts from a plain TrackItemType, so callers need no extra braces, and the check runs
    // during that conversion.
    struct ItemType {
        TrackItemType mType;
        ItemType(TrackItemType inItemType) : mType(inItemType)
        {
            // One step detaches clips or transitions, not both. A group that has both kinds takes
            // two steps, and any other type is refused.
            QELCORE_REQUIRE(inItemType == kTrackItemType_Clip || inItemType == kTrackItemType_Transition);
        }
    };
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    ItemType mItemType;
    void Commit(const ITransactionRef& inTransaction) const;
};

// Ranges and positions
struct SequenceRazorAction {
    RequiredSequence mSequence;
    RequiredPosition mPosition;
    TrackFlagList mTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceRazorTrackGroupAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    RequiredPosition mPosition;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceRazorTrackAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    UInt32 mTrackIndex;
    // A clip on this track may be linked to one on another track, which the index doesn't reach.
    // The flag says whether such partners are cut too.
    bool mRazorLinkedItems;
    RequiredPosition mPosition;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceLiftAction {
    RequiredSequence mSequence;
    RequiredRange mRange;
    TrackFlagList mTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceExtractAction {
    RequiredSequence mSequence;
    RequiredRange mRange;
    TrackFlagList mTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceInsertAction {
    RequiredSequence mSequence;
    RequiredRange mRange;
    TrackFlagList mTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceLiftTrackAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    // Counts within the tracks of mMediaType. Video track 0 and audio track 0 are different
    // tracks, so the index means nothing without the type.
    UInt32 mTrackIndex;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceExtractTrackAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    UInt32 mTrackIndex;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceLiftAVTracksAction {
    RequiredSequence mSequence;
    // Each index belongs to its own kind of track, which is why no media type is needed. Both are
    // always used as given: no flag leaves one out.
    UInt32 mVideoTrackIndex, mAudioTrackIndex;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceExtractAVTracksAction {
    RequiredSequence mSequence;
    UInt32 mVideoTrackIndex, mAudioTrackIndex;
    RequiredRange mRange;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceRippleAction {
    RequiredSequence mSequence;
    RequiredPosition mPosition;
    // A plain TickTime, so zero and negative offsets pass here and reach Commit, while the
    // position has a checked type.
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

// Edges and contents of selected clips; transitions
struct SequenceTrimItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    RequiredSide mSideToTrim;
    TickTime mTrimOffset;
    bool mRateStretch;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceRippleTrimItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    RequiredSide mSideToTrim;
    // The flags stand before the offset here, but mRateStretch stands after it in
    // SequenceTrimItemsAction. Keep that in mind when turning one step into the other.
    bool mFillGaps, mCarryNextItem, mNoTailRipple, mRateStretch;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceRollItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    RequiredSide mSideToTrim;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};
// Takes no side, unlike the trims and the roll, because the one offset applies to the item as a
// whole.
struct SequenceSlipItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceSlideItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    TickTime mSlideOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceAddTransitionAction {
    struct Clips { // around the cut; one of them may be missing
        ClipTrackItemRef mOutgoingItem, mIncomingItem;
        Clips(const ClipTrackItemRef& inOutgoingItem, const ClipTrackItemRef& inIncomingItem)
            : mOutgoingItem(inOutgoingItem), mIncomingItem(inIncomingItem)
        {
            // A transition at the very start or end of a run of clips has a clip on one side only,
            // so a single NULL passes. With two there would be nothing to attach it to.
            QELCORE_REQUIRE(inOutgoingItem != NULL || inIncomingItem != NULL);
        }
    };
    RequiredSequence mSequence;
    RequiredTransition mTransition;
    Clips mClips;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceTrimTransitionAction {
    RequiredSequence mSequence;
    RequiredTransition mTransition;
    RequiredSide mSideToTrim;
    TickTime mTrimOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceSlideTransitionAction {
    RequiredSequence mSequence;
    RequiredTransition mTransition;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

// Links and groups
CV_REQUIRED(RequiredUngroupedItems, TrackItemGroup, mGroup) // these two are reported by the member's name
CV_REQUIRED(RequiredLink, Link, mLink)
struct SequenceLinkItemsAction {
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceGroupItemsAction {
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};
// Takes the Link itself, whereas ungrouping takes a TrackItemGroup. The caller has to find the
// link first.
struct SequenceUnlinkItemsAction {
    RequiredSequence mSequence;
    RequiredLink mLink;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceUngroupItemsAction {
    RequiredSequence mSequence;
    RequiredUngroupedItems mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};
// With the lists {a, b} and {c, d} this makes two links, and a is not linked to c.
struct SequenceLinkItemInfosAction { // one link for each list
    RequiredSequence mSequence;
    TrackItemInfoTable mItemInfoLists;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceGroupItemInfosAction { // one group for each list
    RequiredSequence mSequence;
    TrackItemInfoTable mItemInfoLists;
    void Commit(const ITransactionRef& inTransaction) const;
};

// Tracks and settings
CV_REQUIRED(RequiredOwnSequence, Sequence, mSequence)
struct SequenceAppendClipTrackAction {
    RequiredSequence mSequence;
    RequiredNewClipTrack mClipTrack;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceInsertClipTrackAction {
    RequiredSequence mSequence;
    RequiredNewClipTrack mClipTrack;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};
// Needs the media type because an index alone doesn't identify a track. Appending and inserting do
// without it, as they are given the track.
struct SequenceRemoveClipTrackAction {
    RequiredOwnSequence mSequence;
    Guid mMediaType;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceAddTrackGroupAction {
    RequiredSequence mSequence;
    RequiredTrackGroup mTrackGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceLockUnselectedTracksAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceSyncLockSelectedTracksAction {
    RequiredSequence mSequence;
    TrackIndexes mTracks;
    // With false the same tracks lose their sync lock, so one step serves both ways.
    bool mSyncLocked;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SequenceChangedAction {
    RequiredSequence mSequence;
    RequiredRange mRange;
    // Kept apart so that a change of one kind needn't be reported for the other: {true, false}
    // reports the range for video alone.
    bool mVideoChanged, mAudioChanged;
    void Commit(const ITransactionRef& inTransaction) const;
};
// Has a Commit of its own because setting the rate is not enough. An item that starts at 1/24 s
// lies on a frame at 24 frames per second, but at 25 the nearest frames are at 0.04 s and 0.08 s,
// so it has to move. The audio rate below is a simple exchange of values.
struct SequenceSetVideoFrameRateAction { // items go onto the new frames
    RequiredSequence mSequence;
    FrameRate mFrameRate;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SetSequenceIDAction {
    RequiredSequence mSequence;
    UInt32 mSequenceID;
    void Commit(const ITransactionRef& inTransaction) const;
};
// The getter supplies the old value that an undo sets again. The argument before it is the
// condition on the new value, and true accepts whatever comes.
CV_SET_ACTION(SequenceSetNameAction, inSequence, inName, true, &Sequence::GetName, &Sequence::SetName)
CV_SET_ACTION(SequenceSetAudioFrameRateAction, inSequence, inFrameRate, true, &Sequence::GetAudioFrameRate,
              &Sequence::SetAudioFrameRate)
CV_SET_ACTION(SequenceSetFieldTypeAction, inSequence, inFieldType, true, &Sequence::GetFieldType,
              &Sequence::SetFieldType)
CV_SET_ACTION(SequenceSetVideoFrameRectAction, inSequence, inFrameRect, true, &Sequence::GetVideoFrameRect,
              &Sequence::SetVideoFrameRect)
CV_SET_ACTION(SequenceSetVideoPixelAspectRatioAction, inSequence, inPixelAspectRatio, true,
              &Sequence::GetVideoPixelAspectRatio, &Sequence::SetVideoPixelAspectRatio)

// The clips that its items play
CV_REQUIRED(RequiredMasterClip, IMasterClip, inMasterClip)
struct DeleteChildClipsAction { // on locked tracks too
    RequiredSequence mSequence;
    // Picks the items by the master clip behind them and not by a selection, so callers needn't
    // know where in the sequence they are.
    RequiredMasterClip mMasterClip;
    Guid mMediaType;
    bool mRipple;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SetChildClipsInUseAction {
    RequiredSequence mSequence;
    // Applies to the sequence as a whole, with no selection to narrow it. The same step marks the
    // clips as used and takes the mark away.
    bool mInUse;
    void Commit(const ITransactionRef& inTransaction) const;
};
}
