#pragma once
#include <CV/Component/IKeyframeSelection.h>
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItemGroup.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <utility>
#include <vector>

namespace CV {

/// What a query answers about an edit. Only kSequenceResult_Ok lets it go ahead.
enum SequenceResult : SInt32 {
    kSequenceResult_Ok = 0,
    kSequenceResult_NoRoom = 1,             // a transition would have no length
    kSequenceResult_TracksMissing = 2,      // there is no such track or track group
    kSequenceResult_InvalidTime = 3,        // before zero
    kSequenceResult_CircularDependency = 4, // the sequence would play itself
    kSequenceResult_MediaTypeMismatch = 5,  // video on an audio track, or the reverse
    kSequenceResult_ClipMissing = 7,        // there is no clip on either side
    kSequenceResult_EdgeMissing = 8,        // no clip starts or ends there
    kSequenceResult_LockedObject = 9,       // the track is locked
    kSequenceResult_InvalidSelection = 10,  // nothing is selected
    kSequenceResult_RippleBlocked = 11,     // the gap cannot close at all
    kSequenceResult_TooLong = 12,           // the sequence would last more than 24 hours
};

/// The start or the end of a clip or a transition.
enum SequenceTrimType : SInt32 { kSequenceTrimType_Head = 0, kSequenceTrimType_Tail = 1 };

/// The clip tracks of one media type that an edit is about.
struct TrackFlags {
    Guid mMediaType;
    std::vector<bool> mFlags; // by track index; a track beyond the end is not meant
};
using TrackFlagList = std::vector<TrackFlags>;

/// All edits of a sequence; every sequence answers it. EditOptions.h has those that take many flags, with names for
/// these. An edit takes three steps:
///
/// 1. Ask its query, for instance while the user drags. A query changes nothing, not even the selection that it is
///    given. It answers a result, or as much of the offset as is possible. If outFeedbackGroup is not null it gets one
///    IFeedbackTrackItem for each clip or transition that the edit would move or change.
/// 2. Build the action with the offset that came back. Trims, rolls, slips and slides do as they are told. Adding,
///    moving and cutting align their times themselves. Where that shifts an edge of a clip, its in or out point goes
///    along, so that the clip shows and plays at each time what it did before. Sound that has nothing before its in
///    point stays between two frames for that.
/// 3. Hand the action to the executor. Until then nothing has changed. An edit that would leave items over each other
///    or without length breaks a contract, and everything stays as it was.
///
/// The drawings show a track before an edit, and below that after it. A clip has a letter, or the numbers of the frames
/// that it plays; a gap is empty, and a transition has an x for each frame.
///
/// Positive offsets go to later times. Times are rounded to the frames of inAlignToMediaType, or of the video once any
/// is involved; kMediaType_Any leaves the times of audio alone, but for additions and moves. Items on locked tracks are
/// passed over. An empty reference, a time before zero or a range without length breaks the contract, unless it is said
/// otherwise.
class ISequenceEditor : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"967E1075-BF47-4FD6-9C48-2156520D226F"};

    /// A sequence has one group of each media type at most.
    virtual IActionRef CreateAddTrackGroupAction(const ITrackGroupRef& inTrackGroup) = 0;
    virtual IActionRef CreateAppendClipTrackAction(const ITrackRef& inTrack) = 0;
    virtual IActionRef CreateInsertClipTrackAction(const ITrackRef& inTrack, UInt32 inTrackIndex) = 0;
    /// The track goes with all its items, also when it is locked.
    virtual IActionRef CreateRemoveClipTrackAction(const Guid& inMediaType, UInt32 inTrackIndex) = 0;

    /// Cuts the clip at the position in two, and on request the clips that are linked to it.
    ///
    ///     |   A   |   B   |
    ///     | A | A |   B   |
    virtual IActionRef CreateRazorTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inPosition,
                                              bool inIncludeLinkedItems = false,
                                              const Guid& inAlignToMediaType = kMediaType_Video) = 0;
    /// Cuts every track of one media type.
    virtual IActionRef CreateRazorTrackGroupAction(const Guid& inMediaType, const TickTime& inPosition,
                                                   const Guid& inAlignToMediaType = kMediaType_Video) = 0;
    virtual IActionRef CreateRazorAction(const TickTime& inPosition, const TrackFlagList& inTracks,
                                         const Guid& inAlignToMediaType) = 0;
    /// Cuts every unlocked track.
    virtual IActionRef CreateRazorAction(const TickTime& inPosition,
                                         const Guid& inAlignToMediaType = kMediaType_Video) = 0;

    /// Opens an empty range: what lies behind its start moves on, in these tracks and in the sync-locked ones.
    /// If both ends round to the same frame the action does nothing.
    ///
    ///     |   A   |   B   |
    ///     | A |   | A |   B   |
    virtual IActionRef CreateInsertAction(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks,
                                          const Guid& inAlignToMediaType) = 0;
    /// Opens the range in every unlocked track.
    virtual IActionRef CreateInsertAction(const TickTime& inStart, const TickTime& inEnd,
                                          const Guid& inAlignToMediaType = kMediaType_Video) = 0;

    /// An extract removes what lies in a range, and closes the gap as far as the other tracks let it.
    ///
    ///     |   A   |   B   |   C   |
    ///     | A | B |   C   |
    virtual IActionRef CreateExtractAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex,
                                                   const TickTime& inStart, const TickTime& inEnd) = 0;
    virtual IActionRef CreateExtractTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                                const TickTime& inEnd) = 0;
    virtual IActionRef CreateExtractAction(const TickTime& inStart, const TickTime& inEnd,
                                           const TrackFlagList& inTracks) = 0;
    /// Extracts the range from every unlocked track.
    virtual IActionRef CreateExtractAction(const TickTime& inStart, const TickTime& inEnd) = 0;
    /// Whether the track is unlocked, and what follows inStart could move back at all as the tracks are now.
    virtual SequenceResult QueryExtractTrack(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                             const TickTime& inEnd) = 0;

    /// A lift removes what lies in a range, and leaves it empty.
    ///
    ///     |   A   |   B   |   C   |
    ///     | A |       | B |   C   |
    virtual IActionRef CreateLiftAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex,
                                                const TickTime& inStart, const TickTime& inEnd) = 0;
    virtual IActionRef CreateLiftTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                             const TickTime& inEnd) = 0;
    virtual IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd,
                                        const TrackFlagList& inTracks) = 0;
    /// Lifts the range from every unlocked track.
    virtual IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) = 0;

    /// Where new items, from TrackItemSelectionFactory, would land: to within a frame, if they come from another frame
    /// rate. The vertical offsets count tracks; locked ones are passed over, and so are audio tracks of other channels
    /// than the clip's: stereo sound doesn't go onto a mono track, but onto a new one if there is no other. What would
    /// start before zero starts at zero. inCheckCircularDependencies refuses clips that play this sequence. The feedback
    /// is set only on success. The unnamed arguments are not used.
    virtual SequenceResult QueryAddItems(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                         SInt32 inVideoVerticalOffset = 0, SInt32 inAudioVerticalOffset = 0,
                                         bool inInsert = false, SInt32 = 0,
                                         const Guid& inAlignToMediaType = kMediaType_Video,
                                         bool inCheckCircularDependencies = true, bool* = nullptr,
                                         ITrackItemGroupRef* outFeedbackGroup = nullptr) = 0;
    /// Like QueryAddItems, for what CreateMoveItemsAction would move of the selection.
    virtual SequenceResult QueryMoveItems(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                          SInt32 inVideoVerticalOffset = 0, SInt32 inAudioVerticalOffset = 0,
                                          bool inInsert = false, SInt32 = 0,
                                          const Guid& inAlignToMediaType = kMediaType_Video,
                                          bool inCheckCircularDependencies = true, bool* = nullptr,
                                          ITrackItemGroupRef* outFeedbackGroup = nullptr) = 0;
    /// Puts the selection's items themselves onto the tracks, and adds tracks where its clips need more: right above the
    /// top track, however large the vertical offset. They overwrite what lies there, or with inInsert push it on: from
    /// their start, or with inInsertFromFirstOverlap from the first clip that they would cover. inTracks ripple along in
    /// an insert, and are emptied under the clips in an overwrite. inLockUnselectedTracks keeps every track still on
    /// which no item lands. The selection must not be empty. Items that are on a track when the edit runs break a
    /// contract, so a clipboard is cloned for each paste; so do items that play this sequence, at any depth.
    /// inHorizontalOffset is added to the times that the items have, and an item that was made of a child clip starts at
    /// its in point. Sound goes onto the frames of the video too, unless it comes alone with kMediaType_Audio.
    ///
    ///     |   A   |   B   |
    ///     | A |   C   | B |           overwritten
    ///     | A |   C   | A |   B   |   with inInsert
    virtual IActionRef CreateAddItemsAction(const ITrackItemSelectionRef& inSelection,
                                            const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset,
                                            SInt32 inAudioVerticalOffset, const TrackFlagList& inTracks, bool inInsert,
                                            bool inInsertFromFirstOverlap, bool inLockUnselectedTracks,
                                            const Guid& inAlignToMediaType) = 0;
    /// Adds the items with an empty list of tracks.
    virtual IActionRef CreateAddItemsAction(const ITrackItemSelectionRef& inSelection,
                                            const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset = 0,
                                            SInt32 inAudioVerticalOffset = 0, bool inInsert = false,
                                            bool inInsertFromFirstOverlap = false, bool inLockUnselectedTracks = false,
                                            const Guid& inAlignToMediaType = kMediaType_Video) = 0;

    /// Whether any of the items can be removed and, with inRipple, whether any gap that they leave can close.
    virtual SequenceResult QueryRemoveItems(const ITrackItemSelectionRef& inSelection, bool inRipple = false) = 0;
    /// The selection must not be empty. The last argument is not used.
    ///
    ///     |   A   |   B   |   C   |
    ///     |   A   |       |   C   |
    ///     |   A   |   C   |           with inRipple
    virtual IActionRef CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple = false,
                                               const Guid& = kMediaType_Video) = 0;
    /// Removes the items and adds them again, as CreateAddItemsAction does; inRippleDelete closes the gaps that they
    /// leave. The selection must not be empty, and may be the current one as it is: when the edit runs, it passes over
    /// items on locked tracks and takes along the transitions whose clips all go. A transition that is moved without a
    /// clip has to find one where it lands.
    ///
    ///     |   A   |   B   |   C   |
    ///     |   A   |   |   B   | C |   to a later time
    ///     |   B   |   A   |   C   |   to zero, with inInsert and inRippleDelete
    virtual IActionRef CreateMoveItemsAction(const ITrackItemSelectionRef& inSelection,
                                             const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset = 0,
                                             SInt32 inAudioVerticalOffset = 0, bool inInsert = false,
                                             bool inInsertFromFirstOverlap = false, bool inRippleDelete = false,
                                             bool inLockUnselectedTracks = false,
                                             const Guid& inAlignToMediaType = kMediaType_Video) = 0;

    /// How far one edge of the selected clips can move: on each track the head of the first, or the tail of the last.
    /// A clip keeps one frame, and grows as far as its media lasts, unless inIgnoreHandles. Without inRipple it also
    /// stops at the next clip; with it and inLimitByTransitions, where the transition at the edge runs out of media.
    /// inFillGaps and inCarryNextItem only count for what a ripple pushes to the end of time; inRateStretch is not read.
    /// With no clip to trim the answer is zero, and the feedback is left alone. For a ripple trim of a head it shows
    /// where the edge is dragged to, while the edit keeps the start and shortens the clip from behind.
    virtual TickTime QueryTrimItems(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToTrim,
                                    const TickTime& inOffset, bool inRipple = false, bool inFillGaps = false,
                                    bool inCarryNextItem = false, bool inLimitByTransitions = true,
                                    bool inRateStretch = false, bool inIgnoreHandles = false,
                                    const Guid& inAlignToMediaType = kMediaType_Video,
                                    ITrackItemGroupRef* outFeedbackGroup = nullptr) = 0;
    /// With inRateStretch the clip keeps its in and out points and plays faster or slower. With inRipple what follows
    /// moves along: inFillGaps then uses up the gap beside the edge first, inCarryNextItem takes the clip at the tail
    /// along, and inNoTailRipple leaves all behind the tail where it is. Where another track holds the ripple up, the
    /// rest of the gap stays.
    ///
    ///     |0 1 2 3|4 5 6 7|
    ///     |0 1|   |4 5 6 7|   the tail of the first clip
    ///     |0 1|4 5 6 7|       the same with inRipple
    ///     |0 1 2 3|6 7|       the head of the second clip, with inRipple
    virtual IActionRef CreateTrimItemsAction(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToTrim,
                                             const TickTime& inOffset, bool inRipple = false, bool inFillGaps = false,
                                             bool inCarryNextItem = false, bool inNoTailRipple = false,
                                             bool inRateStretch = false,
                                             const Guid& inAlignToMediaType = kMediaType_Video) = 0;

    /// A slip moves the media under the selected clips; a positive offset shows earlier media. Clips that touch slip as
    /// one, with the cuts between them. With no clip to slip the offset is only aligned, but zero if feedback is
    /// wanted.
    ///
    ///     |0 1 2 3|4 5 6 7|0 1 2 3|
    ///     |0 1 2 3|2 3 4 5|0 1 2 3|
    virtual TickTime QuerySlipItems(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                    const Guid& inAlignToMediaType = kMediaType_Video,
                                    ITrackItemGroupRef* outFeedbackGroup = nullptr) = 0;
    virtual IActionRef CreateSlipItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                             const Guid& inAlignToMediaType = kMediaType_Video) = 0;

    /// A slide moves the selected clips, while the clips beside them grow and shrink. With no clip to slide the offset
    /// is only aligned, but zero if feedback is wanted.
    ///
    ///     |0 1 2 3|4 5 6 7|4 5 6 7|
    ///     |0 1 2 3 4 5|4 5 6 7|6 7|
    virtual TickTime QuerySlideItems(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                     const Guid& inAlignToMediaType = kMediaType_Video,
                                     ITrackItemGroupRef* outFeedbackGroup = nullptr) = 0;
    virtual IActionRef CreateSlideItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                              const Guid& inAlignToMediaType = kMediaType_Video) = 0;

    /// A roll moves a cut: on each track that before the first selected clip, or that after the last. With
    /// inLimitByTransitions it stops where the transition over the cut runs out of media. With no clip to roll the
    /// answer is zero, and the feedback is left alone.
    ///
    ///     |0 1 2 3|4 5 6 7|
    ///     |0 1|2 3 4 5 6 7|
    virtual TickTime QueryRollItems(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToRoll,
                                    const TickTime& inOffset, bool inLimitByTransitions = true,
                                    const Guid& inAlignToMediaType = kMediaType_Video,
                                    ITrackItemGroupRef* outFeedbackGroup = nullptr) = 0;
    /// inVerifyOffset reports an offset that the query would not have answered; the action is built all the same.
    virtual IActionRef CreateRollItemsAction(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToRoll,
                                             const TickTime& inOffset,
                                             const Guid& inAlignToMediaType = kMediaType_Video,
                                             bool inVerifyOffset = true) = 0;

    /// Moves the clips of one unlocked track that start in the range. Without room for them the edit is refused.
    ///
    ///     |   A   |   B   |   C   |
    ///     |   A   |   B   |   |   C   |
    virtual IActionRef CreateClipTrackShiftAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                                  const TickTime& inEnd, const TickTime& inOffset) = 0;

    /// Adds inValue to the keyframes on both sides of the time. The item is not used, and may be empty.
    virtual IActionRef CreateMoveKeyframeSegmentAction(const ITrackItemRef&, const IComponentParamRef& inParam,
                                                       const TickTime& inTime, double inValue) = 0;
    /// Moves the selected keyframes by inOffset, and their selection with them. Unless inKeyframesOnly, the edit of
    /// CreateSlipAndTrimTailAction follows. The list is not used.
    virtual IActionRef
    CreateMoveKeyframesAction(const IClipTrackItemRef& inTrackItem, const IKeyframeSelectionRef& inKeyframeSelection,
                              const TickTime& inOffset, const TickTime& inSlipOffset, const TickTime& inTailOffset,
                              const std::vector<KeyframeSelectionItem>& = {}, bool inKeyframesOnly = false) = 0;
    /// Adds inSlipOffset to the clip's in and out points, but goes back no further than the start of its media, and
    /// moves its tail by as much of inTailOffset as there is room for, also beyond its media.
    ///
    ///     |0 1 2 3|4 5 6 7|0 1 2 3|
    ///     |0 1 2 3|5 6|   |0 1 2 3|
    virtual IActionRef CreateSlipAndTrimTailAction(const IClipTrackItemRef& inTrackItem, const TickTime& inSlipOffset,
                                                   const TickTime& inTailOffset) = 0;

    /// The selection must hold at least two items.
    virtual IActionRef CreateLinkItemsAction(const ITrackItemSelectionRef& inSelection) = 0;
    /// inLink is what ISequence::GetLink answered.
    virtual IActionRef CreateUnlinkItemsAction(const ITrackItemGroupRef& inLink) = 0;
    /// The selection must hold at least two items.
    virtual IActionRef CreateGroupItemsAction(const ITrackItemSelectionRef& inSelection) = 0;
    /// inGroup is what ISequence::GetGroup answered.
    virtual IActionRef CreateUngroupItemsAction(const ITrackItemGroupRef& inGroup) = 0;
    /// Puts links, groups and the current selection back in order. The edits here do so themselves; put one with
    /// inSortOnUndo before, and one with inSortOnDo behind, actions of your own that move single items.
    virtual IActionRef CreateSortGroupsAction(bool inSortOnDo, bool inSortOnUndo) = 0;

    /// Where a new transition would lie at the edge of a clip that is at inTime, or up to 0.01 seconds before it. One
    /// that is there already gives it its place. inSingleSided keeps it on one clip of a cut: the incoming one if its
    /// alignment is 0. On success the feedback holds the transition and its clips.
    virtual SequenceResult QueryAddTransition(const ITransitionTrackItemRef& inTransition, const Guid& inMediaType,
                                              UInt32 inTrackIndex, const TickTime& inTime, bool inSingleSided = false,
                                              const Guid& inAlignToMediaType = kMediaType_Video,
                                              ITrackItemGroupRef* outFeedbackGroup = nullptr) = 0;
    /// Adds a new transition between two clips that touch on one track, or to the free end of one clip: then the other
    /// is empty. Other clips break a contract when the edit runs.
    ///
    ///     |   A   |   B   |
    ///     |   A  x|x  B   |
    virtual IActionRef CreateAddTransitionAction(const ITransitionTrackItemRef& inTransition,
                                                 const IClipTrackItemRef& inOutgoingItem,
                                                 const IClipTrackItemRef& inIncomingItem) = 0;
    /// Adds it where QueryAddTransition says when the action runs. If there is no place then, that is reported, and the
    /// action completes without a change.
    virtual IActionRef CreateAddTransitionAction(const ITransitionTrackItemRef& inTransition, UInt32 inTrackIndex,
                                                 const TickTime& inTime, bool inSingleSided = false,
                                                 const Guid& inAlignToMediaType = kMediaType_Video) = 0;
    /// How far one edge of a transition can move: within its clip, up to the cut or the next transition, and with
    /// inLimitToMedia as far as the other clip has media. It keeps one frame. An edge at the free end of a clip stays.
    virtual TickTime QueryTrimTransition(const ITransitionTrackItemRef& inTransition, SequenceTrimType inSideToTrim,
                                         const TickTime& inOffset, bool inLimitToMedia = false,
                                         const Guid& inAlignToMediaType = kMediaType_Video,
                                         ITrackItemGroupRef* outFeedbackGroup = nullptr) = 0;
    ///     |     A    x|x    B     |
    ///     |     A  x x|x    B     |
    virtual IActionRef CreateTrimTransitionAction(const ITransitionTrackItemRef& inTransition,
                                                  SequenceTrimType inSideToTrim, const TickTime& inOffset,
                                                  const Guid& inAlignToMediaType = kMediaType_Video) = 0;
    /// How far both edges can move together. A transition on one clip alone cannot slide.
    virtual TickTime QuerySlideTransition(const ITransitionTrackItemRef& inTransition, const TickTime& inOffset,
                                          bool inLimitToMedia = false,
                                          const Guid& inAlignToMediaType = kMediaType_Video,
                                          ITrackItemGroupRef* outFeedbackGroup = nullptr) = 0;
    ///     |     A    x|x    B     |
    ///     |     A     |x x  B     |
    virtual IActionRef CreateSlideTransitionAction(const ITransitionTrackItemRef& inTransition,
                                                   const TickTime& inOffset,
                                                   const Guid& inAlignToMediaType = kMediaType_Video) = 0;
    /// Fits the transitions of a clip to its edges again. Where the two meet, that on inSide keeps its length.
    virtual IActionRef CreateFixTransitionsAction(const IClipTrackItemRef& inClipTrackItem,
                                                  SequenceTrimType inSide) = 0;

    /// A copy to be moved: without items on locked tracks, and with the transitions, links and groups of its clips.
    virtual ITrackItemSelectionRef BuildMoveEditingSelection(const ITrackItemSelectionRef& inSelection) = 0;
    /// The clips that a trim changes: of each unlocked track the first selected one for the head, else the last.
    virtual ITrackItemSelectionRef BuildTrimEditingSelection(const ITrackItemSelectionRef& inSelection,
                                                             SequenceTrimType inSideToTrim) = 0;
    /// A copy without the items on locked tracks, as slips and slides take it.
    virtual ITrackItemSelectionRef BuildEditingSelection(const ITrackItemSelectionRef& inSelection) = 0;
    /// The clips at whose edges a roll moves a cut: the same as for a trim.
    virtual ITrackItemSelectionRef BuildRollEditingSelection(const ITrackItemSelectionRef& inSelection,
                                                             SequenceTrimType inSideToRoll) = 0;

    /// Removes every item of that media type, or with kMediaType_Any of either, that plays the master clip; from locked
    /// tracks too.
    virtual IActionRef CreateDeleteChildClipsAction(const IMasterClipRef& inMasterClip, const Guid& inMediaType,
                                                    bool inRipple = false) = 0;
    /// The tree replaces the one that the sequence has.
    virtual IActionRef CreateAddDVDLayoutTreeAction(const IDVDLayoutTreeRef& inDVDLayoutTree) = 0;

    /// Cuts the time that the selected clips cover at each of their edges. For each stretch it adds to outOffsets its
    /// start, and how far a ripple delete could close it: zero or less. Here locked tracks stand in the way too, and
    /// another clip over the whole stretch does, even if the delete would close the gap by the room behind that clip.
    virtual void QueryBlockingRippleDeleteOffset(const ITrackItemSelectionRef& inSelection,
                                                 std::vector<std::pair<TickTime, TickTime>>& outOffsets) = 0;
    /// The unlocked video track on which one item could take the place of all that is selected, without covering other
    /// clips. The number of tracks asks for a new one; kNoCompifyTrack says that no video is selected. outAudioInPlace
    /// tells whether the audio lies on one unlocked track with nothing else in between; an empty selection leaves it.
    virtual SInt32 QueryCompify(const ITrackItemSelectionRef& inSelection, bool& outAudioInPlace) = 0;
    static constexpr SInt32 kNoCompifyTrack = -1;
};

}
