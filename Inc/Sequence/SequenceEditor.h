/*
 * Answers whether and how far an edit of a sequence can go, and makes the actions for such edits.
 * Queries report back at once, as a SequenceResult or a TickTime, while creators return an
 * IActionRef; a few builders turn one selection into another that suits a kind of edit. A query
 * and its creator often differ in their parameters, so carry arguments across by meaning and not
 * by position. The only state is a reference to the sequence, bound at construction, so an editor
 * is tied to one sequence for life.
 */
#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <UlvoFoundation/Object.h>

namespace CV {
// The declaration is enough here because the class holds only a reference. A source file that
// calls into mSequence has to include the full definition itself.
class Sequence;

/// The queries and edits of a sequence: Src/Sequence/Query answers, Src/Sequence/Action makes the actions.
class SequenceEditor : public ISequenceEditor {
public:
    using Interfaces = Ulvo::InterfaceList<SequenceEditor, ISequenceEditor>;

    IActionRef CreateAddTrackGroupAction(const ITrackGroupRef& inTrackGroup) override;
    IActionRef CreateAppendClipTrackAction(const ITrackRef& inTrack) override;
    // No media type is passed, since a Track reports its own through GetMediaType. The index is
    // unsigned, while Track::GetIndex is signed and starts at -1; a -1 handed on here would arrive
    // as 4294967295, so check it first.
    IActionRef CreateInsertClipTrackAction(const ITrackRef& inTrack, UInt32 inTrackIndex) override;
    // With no track object to ask, the track is named by media type and index together. An index
    // alone is ambiguous, because video track 0 and audio track 0 can both exist.
    IActionRef CreateRemoveClipTrackAction(const Guid& inMediaType, UInt32 inTrackIndex) override;
    // Cuts one track, where the next overload family member cuts by media type and the
    // CreateRazorAction pair by flags or by position alone. inMediaType picks the track and
    // inAlignToMediaType is a separate Guid, so the two must not be exchanged.
    IActionRef CreateRazorTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inPosition,
                                      bool inIncludeLinkedItems, const Guid& inAlignToMediaType) override;
    IActionRef CreateRazorTrackGroupAction(const Guid& inMediaType, const TickTime& inPosition,
                                           const Guid& inAlignToMediaType) override;
    // The two CreateRazorAction overloads differ in their argument count, three against two, so
    // leaving out the track flags silently selects the other one.
    IActionRef CreateRazorAction(const TickTime& inPosition, const TrackFlagList& inTracks,
                                 const Guid& inAlignToMediaType) override;
    IActionRef CreateRazorAction(const TickTime& inPosition, const Guid& inAlignToMediaType) override;
    // Four arguments give the version with track flags, three the version without. In the short
    // form the third argument is the Guid to align to, whereas the third argument of
    // CreateExtractAction is the list of track flags.
    IActionRef CreateInsertAction(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks,
                                  const Guid& inAlignToMediaType) override;
    IActionRef CreateInsertAction(const TickTime& inStart, const TickTime& inEnd,
                                  const Guid& inAlignToMediaType) override;
    // The positions fix the media types: video index first, audio index second. Both are UInt32,
    // so the compiler cannot notice an exchange.
    IActionRef CreateExtractAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex, const TickTime& inStart,
                                           const TickTime& inEnd) override;
    IActionRef CreateExtractTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                        const TickTime& inEnd) override;
    // Unlike the insert and razor creators, extracting and lifting take no media type to align to,
    // so a caller that wants aligned times must pass them in aligned.
    IActionRef CreateExtractAction(const TickTime& inStart, const TickTime& inEnd,
                                   const TrackFlagList& inTracks) override;
    IActionRef CreateExtractAction(const TickTime& inStart, const TickTime& inEnd) override;
    // The single-track extract has a query with the same four arguments as its creator, so one
    // argument list serves both calls.
    SequenceResult QueryExtractTrack(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                     const TickTime& inEnd) override;
    IActionRef CreateLiftAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex, const TickTime& inStart,
                                        const TickTime& inEnd) override;
    IActionRef CreateLiftTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                     const TickTime& inEnd) override;
    IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks) override;
    IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) override;
    // The query is not told about inInsertFromFirstOverlap or inLockUnselectedTracks, which the
    // creators take, so its answer cannot depend on them. The unnamed SInt32 and bool* must still
    // be passed, as the override has to match the interface's signature.
    SequenceResult QueryAddItems(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                 SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset, bool inInsert, SInt32,
                                 const Guid& inAlignToMediaType, bool inCheckCircularDependencies, bool*,
                                 ITrackItemGroupRef* outFeedbackGroup) override;
    // Takes no inRippleDelete, so the answer is the same whether or not the move that follows
    // closes the gap behind it.
    SequenceResult QueryMoveItems(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                  SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset, bool inInsert, SInt32,
                                  const Guid& inAlignToMediaType, bool inCheckCircularDependencies, bool*,
                                  ITrackItemGroupRef* outFeedbackGroup) override;
    // Vertical offsets are signed and separate for video and audio, so one call can shift the two
    // kinds of track by different amounts or in opposite directions. The overload below leaves out
    // the track flags.
    IActionRef CreateAddItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                    SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset,
                                    const TrackFlagList& inTracks, bool inInsert, bool inInsertFromFirstOverlap,
                                    bool inLockUnselectedTracks, const Guid& inAlignToMediaType) override;
    IActionRef CreateAddItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                    SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset, bool inInsert,
                                    bool inInsertFromFirstOverlap, bool inLockUnselectedTracks,
                                    const Guid& inAlignToMediaType) override;
    SequenceResult QueryRemoveItems(const ITrackItemSelectionRef& inSelection, bool inRipple) override;
    IActionRef CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple, const Guid&) override;
    // Four flags stand in a row, and the third is inRippleDelete; in CreateAddItemsAction the
    // third flag is inLockUnselectedTracks. Arguments copied from one to the other therefore need
    // one flag added or removed.
    IActionRef CreateMoveItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                     SInt32 inVideoVerticalOffset, SInt32 inAudioVerticalOffset, bool inInsert,
                                     bool inInsertFromFirstOverlap, bool inRippleDelete, bool inLockUnselectedTracks,
                                     const Guid& inAlignToMediaType) override;
    // Gives back a time for the proposed inOffset, not a SequenceResult, so test it as an offset
    // and not as a success code.
    TickTime QueryTrimItems(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToTrim,
                            const TickTime& inOffset, bool inRipple, bool inFillGaps, bool inCarryNextItem,
                            bool inLimitByTransitions, bool inRateStretch, bool inIgnoreHandles,
                            const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) override;
    // The fourth flag here is inNoTailRipple, but in QueryTrimItems it is inLimitByTransitions.
    // The query's inIgnoreHandles has no counterpart either, so only the first three flags and
    // inRateStretch carry over.
    IActionRef CreateTrimItemsAction(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToTrim,
                                     const TickTime& inOffset, bool inRipple, bool inFillGaps, bool inCarryNextItem,
                                     bool inNoTailRipple, bool inRateStretch, const Guid& inAlignToMediaType) override;
    TickTime QuerySlipItems(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                            const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) override;
    // Takes the query's arguments without the feedback group, as the slide pair below does too;
    // feedback belongs to the queries alone.
    IActionRef CreateSlipItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                     const Guid& inAlignToMediaType) override;
    TickTime QuerySlideItems(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                             const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateSlideItemsAction(const ITrackItemSelectionRef& inSelection, const TickTime& inOffset,
                                      const Guid& inAlignToMediaType) override;
    TickTime QueryRollItems(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToRoll,
                            const TickTime& inOffset, bool inLimitByTransitions, const Guid& inAlignToMediaType,
                            ITrackItemGroupRef* outFeedbackGroup) override;
    // inVerifyOffset exists only here and inLimitByTransitions only in QueryRollItems, so a limit
    // wanted for transitions has to be settled through the query beforehand.
    IActionRef CreateRollItemsAction(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToRoll,
                                     const TickTime& inOffset, const Guid& inAlignToMediaType,
                                     bool inVerifyOffset) override;
    IActionRef CreateClipTrackShiftAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                          const TickTime& inEnd, const TickTime& inOffset) override;
    IActionRef CreateMoveKeyframeSegmentAction(const ITrackItemRef&, const IComponentParamRef& inParam,
                                               const TickTime& inTime, double inValue) override;
    // Three TickTime values follow each other: the offset of the keyframes, then the slip, then
    // the tail. Nothing but their order tells them apart, and CreateSlipAndTrimTailAction keeps
    // the same order for the last two.
    IActionRef CreateMoveKeyframesAction(const IClipTrackItemRef& inTrackItem,
                                         const IKeyframeSelectionRef& inKeyframeSelection, const TickTime& inOffset,
                                         const TickTime& inSlipOffset, const TickTime& inTailOffset,
                                         const std::vector<KeyframeSelectionItem>&, bool inKeyframesOnly) override;
    IActionRef CreateSlipAndTrimTailAction(const IClipTrackItemRef& inTrackItem, const TickTime& inSlipOffset,
                                           const TickTime& inTailOffset) override;
    IActionRef CreateLinkItemsAction(const ITrackItemSelectionRef& inSelection) override;
    IActionRef CreateUnlinkItemsAction(const ITrackItemGroupRef& inLink) override;
    IActionRef CreateGroupItemsAction(const ITrackItemSelectionRef& inSelection) override;
    IActionRef CreateUngroupItemsAction(const ITrackItemGroupRef& inGroup) override;
    SequenceResult QueryAddTransition(const ITransitionTrackItemRef& inTransition, const Guid& inMediaType,
                                      UInt32 inTrackIndex, const TickTime& inTime, bool inSingleSided,
                                      const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup) override;
    // Names the place by the clips on either side, the outgoing one first. Both have the same
    // type, so exchanging them compiles.
    IActionRef CreateAddTransitionAction(const ITransitionTrackItemRef& inTransition,
                                         const IClipTrackItemRef& inOutgoingItem,
                                         const IClipTrackItemRef& inIncomingItem) override;
    // Names the place by track index and time, and unlike QueryAddTransition receives no media
    // type.
    IActionRef CreateAddTransitionAction(const ITransitionTrackItemRef& inTransition, UInt32 inTrackIndex,
                                         const TickTime& inTime, bool inSingleSided,
                                         const Guid& inAlignToMediaType) override;
    // inLimitToMedia is known to the query alone; the creator takes the offset without it, so pass
    // on the time that the query returned if the limit is to count.
    TickTime QueryTrimTransition(const ITransitionTrackItemRef& inTransition, SequenceTrimType inSideToTrim,
                                 const TickTime& inOffset, bool inLimitToMedia, const Guid& inAlignToMediaType,
                                 ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateTrimTransitionAction(const ITransitionTrackItemRef& inTransition, SequenceTrimType inSideToTrim,
                                          const TickTime& inOffset, const Guid& inAlignToMediaType) override;
    TickTime QuerySlideTransition(const ITransitionTrackItemRef& inTransition, const TickTime& inOffset,
                                  bool inLimitToMedia, const Guid& inAlignToMediaType,
                                  ITrackItemGroupRef* outFeedbackGroup) override;
    IActionRef CreateSlideTransitionAction(const ITransitionTrackItemRef& inTransition, const TickTime& inOffset,
                                           const Guid& inAlignToMediaType) override;
    IActionRef CreateFixTransitionsAction(const IClipTrackItemRef& inClipTrackItem, SequenceTrimType inSide) override;
    ITrackItemSelectionRef BuildMoveEditingSelection(const ITrackItemSelectionRef& inSelection) override;
    ITrackItemSelectionRef BuildTrimEditingSelection(const ITrackItemSelectionRef& inSelection,
                                                     SequenceTrimType inSideToTrim) override;
    ITrackItemSelectionRef BuildEditingSelection(const ITrackItemSelectionRef& inSelection) override;
    ITrackItemSelectionRef BuildRollEditingSelection(const ITrackItemSelectionRef& inSelection,
                                                     SequenceTrimType inSideToRoll) override;
    IActionRef CreateAddDVDLayoutTreeAction(const IDVDLayoutTreeRef& inDVDLayoutTree) override;
    // Returns nothing, so the vector of time pairs is the only answer a caller gets.
    void QueryBlockingRippleDeleteOffset(const ITrackItemSelectionRef& inSelection,
                                         std::vector<std::pair<TickTime, TickTime>>& outOffsets) override;
    // Answers twice: a signed number as the return value and a flag through a reference, which
    // must be bound to a real bool, unlike the pointer outputs above.
    SInt32 QueryCompify(const ITrackItemSelectionRef& inSelection, bool& outAudioInPlace) override;

protected:
    // Protected, so only a derived class can construct an editor.
    explicit SequenceEditor(Sequence& inSequence) : mSequence(inSequence) {}

private:
    // Not owned: the sequence must outlive the editor. Being a reference, it cannot be rebound,
    // and it also rules out a default copy assignment.
    Sequence& mSequence;
};

}
