#pragma once
#include <CV/Component/IKeyframeSelection.h>
#include <CV/Core/Types.h>
#include <utility>
#include <vector>

namespace CV {
enum SequenceResult : SInt32 {
    kSequenceResult_Ok = 0,
    kSequenceResult_NoRoom = 1, // a transition would have no length
    kSequenceResult_TracksMissing = 2,
    kSequenceResult_InvalidTime = 3,
    kSequenceResult_CircularDependency = 4, // the sequence would play itself
    kSequenceResult_MediaTypeMismatch = 5,
    kSequenceResult_ClipMissing = 7,
    kSequenceResult_EdgeMissing = 8, // no clip starts or ends there
    kSequenceResult_LockedObject = 9,
    kSequenceResult_InvalidSelection = 10, // nothing is selected
    kSequenceResult_RippleBlocked = 11,    // the gap can't close at all
    kSequenceResult_TooLong = 12,          // past 24 hours
};
enum SequenceTrimType : SInt32 { kSequenceTrimType_Head = 0, kSequenceTrimType_Tail = 1 };

struct TrackFlags { // which clip tracks of one media type an edit is about
    Guid mMediaType;
    std::vector<bool> mFlags; // by track index; a track beyond the end is not meant
};
using TrackFlagList = std::vector<TrackFlags>;

// Every sequence answers it. Queries change nothing, and answer the nearest offset that is possible; actions are built with that offset.
// Feedback: what the items would look like after the edit; null: not wanted. inAlignToMediaType: whose frames times are rounded to, video once
// video is involved; kMediaType_Any: none. Contracts everywhere: selections, items and groups are there, times are not negative, ranges not empty
class ISequenceEditor : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"967E1075-BF47-4FD6-9C48-2156520D226F"};

    virtual IActionRef CreateAddTrackGroupAction(const ITrackGroupRef& inTrackGroup) = 0;
    virtual IActionRef CreateAppendClipTrackAction(const ITrackRef& inTrack) = 0;
    virtual IActionRef CreateInsertClipTrackAction(const ITrackRef& inTrack, UInt32 inTrackIndex) = 0;
    virtual IActionRef CreateRemoveClipTrackAction(const Guid& inMediaType, UInt32 inTrackIndex) = 0;

    // Cut in two; remove a range and close it (extract) or leave it empty (lift); open an empty range (insert). Without flags: every unlocked track
    virtual IActionRef CreateRazorTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inPosition,
                                              bool inIncludeLinkedItems, const Guid& inAlignToMediaType) = 0;
    virtual IActionRef CreateRazorTrackGroupAction(const Guid& inMediaType, const TickTime& inPosition,
                                                   const Guid& inAlignToMediaType) = 0;
    virtual IActionRef CreateRazorAction(const TickTime& inPosition, const TrackFlagList& inTracks,
                                         const Guid& inAlignToMediaType) = 0;
    virtual IActionRef CreateRazorAction(const TickTime& inPosition, const Guid& inAlignToMediaType) = 0;
    virtual IActionRef CreateInsertAction(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks,
                                          const Guid& inAlignToMediaType) = 0;
    virtual IActionRef CreateInsertAction(const TickTime& inStart, const TickTime& inEnd,
                                          const Guid& inAlignToMediaType) = 0;
    virtual IActionRef CreateExtractAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex,
                                                   const TickTime& inStart, const TickTime& inEnd) = 0;
    virtual IActionRef CreateExtractTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                                const TickTime& inEnd) = 0;
    virtual IActionRef CreateExtractAction(const TickTime& inStart, const TickTime& inEnd,
                                           const TrackFlagList& inTracks) = 0;
    virtual IActionRef CreateExtractAction(const TickTime& inStart, const TickTime& inEnd) = 0;
    virtual SequenceResult QueryExtractTrack(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                             const TickTime& inEnd) = 0;
    virtual IActionRef CreateLiftAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex,
                                                const TickTime& inStart, const TickTime& inEnd) = 0;
    virtual IActionRef CreateLiftTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                             const TickTime& inEnd) = 0;
    virtual IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd,
                                        const TrackFlagList& inTracks) = 0;
    virtual IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) = 0;

    // New items, or items of the sequence, with offsets in time and in tracks. inInsert: what comes later gives way, from the first clip that would be covered
    // if inInsertFromFirstOverlap says so; else what lies there is overwritten. The SInt32 and the bool* are not read
    virtual SequenceResult QueryAddItems(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                         SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset, bool inInsert,
                                         SInt32, const Guid& inAlignToMediaType, bool inCheckCircularDependencies,
                                         bool*, ITrackItemGroupRef* outFeedbackGroup) = 0;
    virtual SequenceResult QueryMoveItems(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                          SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset, bool inInsert,
                                          SInt32, const Guid& inAlignToMediaType, bool inCheckCircularDependencies,
                                          bool*, ITrackItemGroupRef* outFeedbackGroup) = 0;
    virtual IActionRef CreateAddItemsAction(const ITrackItemSelectionRef& inSelection,
                                            const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset,
                                            SInt32 inAudioVerticalOffset, const TrackFlagList& inTracks, bool inInsert,
                                            bool inInsertFromFirstOverlap, bool inLockUnselectedTracks,
                                            const Guid& inAlignToMediaType) = 0;
    virtual IActionRef CreateAddItemsAction(const ITrackItemSelectionRef& inSelection,
                                            const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset,
                                            SInt32 inAudioVerticalOffset, bool inInsert, bool inInsertFromFirstOverlap,
                                            bool inLockUnselectedTracks, const Guid& inAlignToMediaType) = 0;
    virtual SequenceResult QueryRemoveItems(const ITrackItemSelectionRef& inSelection, bool inRipple) = 0;
    virtual IActionRef CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple,
                                               const Guid& /* not read */) = 0;
    virtual IActionRef CreateMoveItemsAction(const ITrackItemSelectionRef& inSelection,
                                             const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset,
                                             SInt32 inAudioVerticalOffset, bool inInsert, bool inInsertFromFirstOverlap,
                                             bool inRippleDelete, bool inLockUnselectedTracks,
                                             const Guid& inAlignToMediaType) = 0;

    // Edges and contents of selected clips. Trim and roll take one clip of each track: the first for the head, the last for the tail. A ripple trim can use
    // up the gap beside the edge first, carry the clip at the tail along, or leave all behind the tail where it is. inRateStretch: the clip plays faster or
    // slower, from the same points. The query reads inRipple, inLimitByTransitions (of a ripple) and inIgnoreHandles alone
    virtual TickTime QueryTrimItems(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToTrim,
                                    const TickTime& inOffset, bool inRipple, bool inFillGaps, bool inCarryNextItem,
                                    bool inLimitByTransitions, bool inRateStretch, bool inIgnoreHandles,
                                    const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) = 0;
    virtual IActionRef CreateTrimItemsAction(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToTrim,
                                             const TickTime& inOffset, bool inRipple, bool inFillGaps,
                                             bool inCarryNextItem, bool inNoTailRipple, bool inRateStretch,
                                             const Guid& inAlignToMediaType) = 0;
    virtual TickTime QuerySlipItems(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                    const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) = 0;
    virtual IActionRef CreateSlipItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                             const Guid& inAlignToMediaType) = 0;
    virtual TickTime QuerySlideItems(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                     const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) = 0;
    virtual IActionRef CreateSlideItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                              const Guid& inAlignToMediaType) = 0;
    virtual TickTime QueryRollItems(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToRoll,
                                    const TickTime& inOffset, bool inLimitByTransitions, const Guid& inAlignToMediaType,
                                    ITrackItemGroupRef* outFeedbackGroup) = 0;
    virtual IActionRef CreateRollItemsAction(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToRoll,
                                             const TickTime& inOffset, const Guid& inAlignToMediaType,
                                             bool inVerifyOffset) = 0;
    virtual IActionRef CreateClipTrackShiftAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                                  const TickTime& inEnd, const TickTime& inOffset) = 0;

    virtual IActionRef CreateMoveKeyframeSegmentAction(const ITrackItemRef& /* not read */,
                                                       const IComponentParamRef& inParam, const TickTime& inTime,
                                                       double inValue) = 0;
    virtual IActionRef
    CreateMoveKeyframesAction(const IClipTrackItemRef& inTrackItem, const IKeyframeSelectionRef& inKeyframeSelection,
                              const TickTime& inOffset, const TickTime& inSlipOffset, const TickTime& inTailOffset,
                              const std::vector<KeyframeSelectionItem>& /* not read */, bool inKeyframesOnly) = 0;
    virtual IActionRef CreateSlipAndTrimTailAction(const IClipTrackItemRef& inTrackItem, const TickTime& inSlipOffset,
                                                   const TickTime& inTailOffset) = 0;

    virtual IActionRef
    CreateLinkItemsAction(const ITrackItemSelectionRef& inSelection) = 0;             // contract: two items, in both
    virtual IActionRef CreateUnlinkItemsAction(const ITrackItemGroupRef& inLink) = 0; // what GetLink answers
    virtual IActionRef CreateGroupItemsAction(const ITrackItemSelectionRef& inSelection) = 0;
    virtual IActionRef CreateUngroupItemsAction(const ITrackItemGroupRef& inGroup) = 0; // what GetGroup answers
    virtual IActionRef CreateSortGroupsAction(bool inSortOnDo, bool inSortOnUndo) = 0;

    virtual SequenceResult QueryAddTransition(const ITransitionTrackItemRef& inTransition, const Guid& inMediaType,
                                              UInt32 inTrackIndex, const TickTime& inTime, bool inSingleSided,
                                              const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) = 0;
    virtual IActionRef
    CreateAddTransitionAction(const ITransitionTrackItemRef& inTransition, const IClipTrackItemRef& inOutgoingItem,
                              const IClipTrackItemRef& inIncomingItem) = 0; // contract: one of the two
    virtual IActionRef CreateAddTransitionAction(const ITransitionTrackItemRef& inTransition, UInt32 inTrackIndex,
                                                 const TickTime& inTime, bool inSingleSided,
                                                 const Guid& inAlignToMediaType) = 0;
    virtual TickTime QueryTrimTransition(const ITransitionTrackItemRef& inTransition, SequenceTrimType inSideToTrim,
                                         const TickTime& inOffset, bool inLimitToMedia, const Guid& inAlignToMediaType,
                                         ITrackItemGroupRef* outFeedbackGroup) = 0;
    virtual IActionRef CreateTrimTransitionAction(const ITransitionTrackItemRef& inTransition,
                                                  SequenceTrimType inSideToTrim, const TickTime& inOffset,
                                                  const Guid& inAlignToMediaType) = 0;
    virtual TickTime QuerySlideTransition(const ITransitionTrackItemRef& inTransition, const TickTime& inOffset,
                                          bool inLimitToMedia, const Guid& inAlignToMediaType,
                                          ITrackItemGroupRef* outFeedbackGroup) = 0;
    virtual IActionRef CreateSlideTransitionAction(const ITransitionTrackItemRef& inTransition,
                                                   const TickTime& inOffset, const Guid& inAlignToMediaType) = 0;
    virtual IActionRef CreateFixTransitionsAction(const IClipTrackItemRef& inClipTrackItem,
                                                  SequenceTrimType inSide) = 0;

    // Copies of a selection as edits take it, without items on locked tracks
    virtual ITrackItemSelectionRef BuildMoveEditingSelection(
        const ITrackItemSelectionRef& inSelection) = 0; // the transitions, links and groups go along
    virtual ITrackItemSelectionRef BuildTrimEditingSelection(const ITrackItemSelectionRef& inSelection,
                                                             SequenceTrimType inSideToTrim) = 0;
    virtual ITrackItemSelectionRef
    BuildEditingSelection(const ITrackItemSelectionRef& inSelection) = 0; // to slip and slide
    virtual ITrackItemSelectionRef BuildRollEditingSelection(const ITrackItemSelectionRef& inSelection,
                                                             SequenceTrimType inSideToRoll) = 0;

    virtual IActionRef CreateDeleteChildClipsAction(const IMasterClipRef& inMasterClip, const Guid& inMediaType,
                                                    bool inRipple) = 0; // all its items
    virtual IActionRef CreateAddDVDLayoutTreeAction(const IDVDLayoutTreeRef& inDVDLayoutTree) = 0;
    // For each stretch of time that the selection covers: its start, and how far it could close
    virtual void QueryBlockingRippleDeleteOffset(const ITrackItemSelectionRef& inSelection,
                                                 std::vector<std::pair<TickTime, TickTime>>& outOffsets) = 0;
    // The video track for one item in place of all that is selected. The number of tracks: a new one; -1: there is no video
    virtual SInt32 QueryCompify(const ITrackItemSelectionRef& inSelection, bool& outAudioInPlace) = 0;
};
}
