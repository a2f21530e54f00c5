/*
 * Builds the edits that a host may ask of a sequence and hands each back as an action, so that
 * nothing changes until the caller commits it. A request goes through argument checks and, for
 * razor cuts and inserts, through alignment to a frame; what is left goes into a record that also
 * holds the sequence, and CreateAction wraps that record. The SequenceEditor methods work on
 * mSequence and pass some requests on to Sequence methods, which can also be called without the
 * editor. Overloads that take no track flags fill in those of the unlocked tracks. The keyframe
 * edits at the end differ: they gather smaller actions into one CompoundAction.
 */
#include <CV/Clip/IMasterClip.h>
#include <CV/Component/IComponentParam.h>
#include <Core/CompoundAction.h>
#include <DVD/SequenceAddDVDLayoutTreeAction.h>
#include <Sequence/Action/SequenceActions.h>
#include <Sequence/Action/TrackItemActions.h>
#include <Sequence/Query/EditingItems.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <algorithm>

// The actions that need no query before them. Their records check the arguments as they are made.
namespace CV {

IActionRef Sequence::CreateSetNameAction(const UTF16String& inName)
{
    return CreateAction(SequenceSetNameAction(this, inName));
}

IActionRef Sequence::CreateSetVideoFrameRateAction(const FrameRate& inFrameRate)
{
    return CreateAction(SequenceSetVideoFrameRateAction{this, inFrameRate});
}

IActionRef Sequence::CreateSetVideoFrameRectAction(const ParamRect& inFrameRect)
{
    return CreateAction(SequenceSetVideoFrameRectAction{this, inFrameRect});
}

IActionRef Sequence::CreateSetVideoPixelAspectRatioAction(const PixelAspectRatio& inPixelAspectRatio)
{
    return CreateAction(SequenceSetVideoPixelAspectRatioAction{this, inPixelAspectRatio});
}

IActionRef Sequence::CreateSetFieldTypeAction(FieldType inFieldType)
{
    return CreateAction(SequenceSetFieldTypeAction{this, inFieldType});
}

IActionRef Sequence::CreateSetAudioFrameRateAction(const FrameRate& inFrameRate)
{
    return CreateAction(SequenceSetAudioFrameRateAction{this, inFrameRate});
}

IActionRef Sequence::CreateSetSequenceIDAction(UInt32 inSequenceID)
{
    return CreateAction(SetSequenceIDAction{this, inSequenceID});
}

// The getter and setter are bound as template arguments, so this flag needs no record type of its
// own.
IActionRef Sequence::CreateSetInUseAction(bool inInUse)
{
    return CreateAction(SetValueAction<&Sequence::IsInUse, &Sequence::SetInUse>(this, inInUse));
}

IActionRef SequenceEditor::CreateAddDVDLayoutTreeAction(const IDVDLayoutTreeRef& inDVDLayoutTree)
{
    return CreateAction(SequenceAddDVDLayoutTreeAction(&mSequence, inDVDLayoutTree));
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
    return CreateAction(SequenceRemoveClipTrackAction{&mSequence, inMediaType, inTrackIndex});
}

// A cut that may go through video lies on a video frame, whatever the host asks.
static TickTime AlignCut(const Sequence& inSequence, const RequiredPosition& inPosition, bool inCutsVideo,
                         const Guid& inAlignToMediaType)
{
    // The caller's media type counts only if no video is cut. With inCutsVideo true and audio
    // asked for, the position still goes to a video frame, since an audio position may fall
    // between two pictures.
    return inSequence.AlignTimeToNearestFrame(inPosition, inCutsVideo ? kMediaType_Video : inAlignToMediaType);
}

// Cuts one track, and linked items too if asked. The track lookup comes first and its result is
// dropped: it is there to refuse a media type or index that names no clip track before a record is
// made.
IActionRef SequenceEditor::CreateRazorTrackAction(const Guid& inMediaType, UInt32 inTrackIndex,
                                                  const TickTime& inPosition, bool inIncludeLinkedItems,
                                                  const Guid& inAlignToMediaType)
{
    RequireClipTrack(mSequence, inMediaType, inTrackIndex);
    const TickTime position = AlignCut(mSequence, inPosition, inMediaType == kMediaType_Video, inAlignToMediaType);
    return CreateAction(
        SequenceRazorTrackAction{&mSequence, inMediaType, inTrackIndex, inIncludeLinkedItems, position});
}

IActionRef SequenceEditor::CreateRazorTrackGroupAction(const Guid& inMediaType, const TickTime& inPosition,
                                                       const Guid& inAlignToMediaType)
{
    // The checked media type is what the record gets, so a bad one is stopped here and not at
    // commit.
    const RequiredMediaType mediaType(inMediaType);
    const TickTime position = AlignCut(mSequence, inPosition, inMediaType == kMediaType_Video, inAlignToMediaType);
    return CreateAction(SequenceRazorTrackGroupAction{&mSequence, mediaType, position});
}

IActionRef SequenceEditor::CreateRazorAction(const TickTime& inPosition, const TrackFlagList& inTracks,
                                             const Guid& inAlignToMediaType)
{
    // The question is put to the whole sequence and not to the flagged tracks. A cut through audio
    // tracks alone is therefore still aligned to video as soon as the sequence has video content.
    const TickTime position =
        AlignCut(mSequence, inPosition, mSequence.HasMediaContent(kMediaType_Video), inAlignToMediaType);
    return CreateAction(SequenceRazorAction{&mSequence, position, inTracks});
}

IActionRef SequenceEditor::CreateRazorAction(const TickTime& inPosition, const Guid& inAlignToMediaType)
{
    // The flags are worked out now, when the action is made. Locking or unlocking a track between
    // this call and the commit does not make them be worked out again.
    return CreateRazorAction(inPosition, mSequence.FlagUnlockedTracks(), inAlignToMediaType);
}

IActionRef SequenceEditor::CreateInsertAction(const TickTime& inStart, const TickTime& inEnd,
                                              const TrackFlagList& inTracks, const Guid& inAlignToMediaType)
{
    // The range is checked as the caller gave it, before alignment can move its ends.
    const RequiredRange range(inStart, inEnd);
    const bool hasVideo = mSequence.HasMediaContent(kMediaType_Video);
    // Each end is aligned by itself, so the length may change. At 25 frames per second, 1.03 s to
    // 2.01 s becomes 1.04 s to 2.00 s: 0.96 s are inserted instead of 0.98 s.
    const TickTime start = AlignCut(mSequence, range.mStart, hasVideo, inAlignToMediaType);
    const TickTime end = AlignCut(mSequence, range.mEnd, hasVideo, inAlignToMediaType);
    // A short range may shrink to nothing: 1.00 s to 1.01 s at 25 frames per second has both ends
    // at 1.00 s. The caller then gets an empty compound, which can be committed like any other
    // action but does nothing.
    return start == end ? IActionRef(CompoundAction::Create())
                        : mSequence.CreateInsertRangeAction(start, end, inTracks);
}

IActionRef SequenceEditor::CreateInsertAction(const TickTime& inStart, const TickTime& inEnd,
                                              const Guid& inAlignToMediaType)
{
    return CreateInsertAction(inStart, inEnd, mSequence.FlagUnlockedTracks(), inAlignToMediaType);
}

// Takes the times as they are. CreateInsertAction has aligned them before it calls this; another
// caller has to do so itself if the ends must lie on frames.
IActionRef Sequence::CreateInsertRangeAction(const TickTime& inStart, const TickTime& inEnd,
                                             const TrackFlagList& inTracks)
{
    return CreateAction(SequenceInsertAction{this, {inStart, inEnd}, inTracks});
}

IActionRef SequenceEditor::CreateExtractAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex,
                                                       const TickTime& inStart, const TickTime& inEnd)
{
    // One video and one audio track share a single range here. Extracts and lifts, unlike razor
    // cuts and inserts, pass their times on unaligned.
    return CreateAction(
        SequenceExtractAVTracksAction{&mSequence, inVideoTrackIndex, inAudioTrackIndex, {inStart, inEnd}});
}

IActionRef SequenceEditor::CreateExtractTrackAction(const Guid& inMediaType, UInt32 inTrackIndex,
                                                    const TickTime& inStart, const TickTime& inEnd)
{
    // As with the razor, the lookup serves only as a check that the track is there.
    RequireClipTrack(mSequence, inMediaType, inTrackIndex);
    return CreateAction(SequenceExtractTrackAction{&mSequence, inMediaType, inTrackIndex, {inStart, inEnd}});
}

IActionRef SequenceEditor::CreateExtractAction(const TickTime& inStart, const TickTime& inEnd,
                                               const TrackFlagList& inTracks)
{
    return CreateAction(SequenceExtractAction{&mSequence, {inStart, inEnd}, inTracks});
}

IActionRef SequenceEditor::CreateExtractAction(const TickTime& inStart, const TickTime& inEnd)
{
    // Which tracks are unlocked is settled here, before the commit.
    return CreateExtractAction(inStart, inEnd, mSequence.FlagUnlockedTracks());
}

IActionRef SequenceEditor::CreateLiftAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex,
                                                    const TickTime& inStart, const TickTime& inEnd)
{
    return CreateAction(SequenceLiftAVTracksAction{&mSequence, inVideoTrackIndex, inAudioTrackIndex, {inStart, inEnd}});
}

IActionRef SequenceEditor::CreateLiftTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                                 const TickTime& inEnd)
{
    // Refuses a track that is not there before the record is made, as the extract of one track
    // does.
    RequireClipTrack(mSequence, inMediaType, inTrackIndex);
    return CreateAction(SequenceLiftTrackAction{&mSequence, inMediaType, inTrackIndex, {inStart, inEnd}});
}

IActionRef SequenceEditor::CreateLiftAction(const TickTime& inStart, const TickTime& inEnd,
                                            const TrackFlagList& inTracks)
{
    return CreateAction(SequenceLiftAction{&mSequence, {inStart, inEnd}, inTracks});
}

IActionRef SequenceEditor::CreateLiftAction(const TickTime& inStart, const TickTime& inEnd)
{
    return CreateLiftAction(inStart, inEnd, mSequence.FlagUnlockedTracks());
}

// Works on a copy of the selection, so the list to remove is fixed when the action is made. The
// unnamed media type has no effect.
IActionRef Sequence::CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple, const Guid&,
                                             bool inKeepLockedItems)
{
    // The check has to come first, since both ways of copying read the selection.
    const TrackItemSelectionRef selection = RequireItems(inSelection);
    // The flag is about the list and not about the track: true takes the copy that is not filtered
    // by locks, so locked items stay in the list and are removed with the others. False leaves
    // them out, and so on their tracks.
    const TrackItemSelectionRef items =
        inKeepLockedItems ? CopyOwnItems(*this, selection) : CopyUnlockedItems(*this, selection);
    return CreateAction(SequenceRemoveItemsAction{this, items, inRipple, {}});
}

IActionRef SequenceEditor::CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple,
                                                   const Guid& inMediaType)
{
    // An edit that comes through the editor spares locked items. The media type is passed on but
    // ignored there.
    return mSequence.CreateRemoveItemsAction(inSelection, inRipple, inMediaType, /*inKeepLockedItems=*/false);
}

IActionRef Sequence::CreateDeleteChildClipsAction(const IMasterClipRef& inMasterClip, const Guid& inMediaType,
                                                  bool inRipple)
{
    // The record takes a list of master clips; here it gets a list of one, checked on the way in.
    return CreateAction(DeleteChildClipsAction{this, {RequiredMasterClip(inMasterClip)}, inMediaType, inRipple});
}

namespace {
// An edit of one track that may take transitions off it, and so out of the current selection.
struct TrackEditAction {
    SequenceRef mSequence;
    // A complete action, not a bare record, so any edit can be wrapped whatever made it.
    IActionRef mEdit;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The edit runs as a callback inside CommitEdit and in the caller's transaction.
        // Committing mEdit directly would bypass what CommitEdit does for the sequence around it.
        // The lambda captures by reference, so it must run before this Commit returns.
        CommitEdit(mSequence, inTransaction, [&] { mEdit->Commit(inTransaction); });
    }
};
}

IActionRef SequenceEditor::CreateClipTrackShiftAction(const Guid& inMediaType, UInt32 inTrackIndex,
                                                      const TickTime& inStart, const TickTime& inEnd,
                                                      const TickTime& inOffset)
{
    // The track is needed here and not just checked: it makes the shift itself, and the wrapper
    // adds the sequence's part at commit.
    const ClipTrackRef track = RequireClipTrack(mSequence, inMediaType, inTrackIndex);
    return CreateAction(TrackEditAction{&mSequence, track->CreateShiftAction(inStart, inEnd, inOffset)});
}

IActionRef SequenceEditor::CreateFixTransitionsAction(const IClipTrackItemRef& inClipTrackItem, SequenceTrimType inSide)
{
    QELCORE_REQUIRE(inClipTrackItem != NULL);
    // There are two layers: the inner CreateAction turns the record into an action, and the outer
    // one wraps it in TrackEditAction, because fixing transitions can remove some.
    return CreateAction(
        TrackEditAction{&mSequence, CreateAction(TrackItemFixTransitionsAction{&mSequence, inClipTrackItem, inSide})});
}

// Passes its argument through, so that a call can stand inside the making of a record. A group of
// one is refused and a group of two accepted. The result is the caller's own reference and lives
// no longer than that.
static const ITrackItemGroupRef& RequireSeveralItems(const ITrackItemGroupRef& inGroup)
{
    QELCORE_REQUIRE(inGroup != NULL);
    QELCORE_REQUIRE(inGroup->GetItemCount() >= 2);
    return inGroup;
}

IActionRef Sequence::CreateLinkItemsAction(const ITrackItemGroupRef& inGroup)
{
    return CreateAction(SequenceLinkItemsAction{this, RequireSeveralItems(inGroup)});
}

IActionRef SequenceEditor::CreateLinkItemsAction(const ITrackItemSelectionRef& inSelection)
{
    QELCORE_REQUIRE(inSelection != NULL);
    // The selection is asked for its group interface. If it has none the result is null, which
    // RequireSeveralItems refuses.
    return mSequence.CreateLinkItemsAction(ITrackItemGroupRef(inSelection));
}

IActionRef SequenceEditor::CreateUnlinkItemsAction(const ITrackItemGroupRef& inLink)
{
    QELCORE_REQUIRE(inLink != NULL);
    // The conversion gives null for a group that is not a link, hence the second null check: the
    // first one catches a missing argument, the second a group of the wrong kind.
    const LinkRef linkImpl(inLink);
    QELCORE_REQUIRE(linkImpl != NULL);
    QELCORE_REQUIRE(linkImpl->GetItemCount() >= 2);
    return CreateAction(SequenceUnlinkItemsAction{&mSequence, linkImpl});
}

IActionRef Sequence::CreateGroupItemsAction(const ITrackItemGroupRef& inGroup)
{
    return CreateAction(SequenceGroupItemsAction{this, RequireSeveralItems(inGroup)});
}

IActionRef SequenceEditor::CreateGroupItemsAction(const ITrackItemSelectionRef& inSelection)
{
    QELCORE_REQUIRE(inSelection != NULL);
    return mSequence.CreateGroupItemsAction(ITrackItemGroupRef(inSelection));
}

IActionRef SequenceEditor::CreateUngroupItemsAction(const ITrackItemGroupRef& inGroup)
{
    QELCORE_REQUIRE(inGroup != NULL);
    const TrackItemGroupRef groupImpl(inGroup);
    QELCORE_REQUIRE(groupImpl != NULL);
    // One item is enough here, although making a group takes two, so a group that is down to a
    // single item can still be dissolved.
    QELCORE_REQUIRE(groupImpl->GetItemCount() >= 1);
    return CreateAction(SequenceUngroupItemsAction{&mSequence, groupImpl});
}

IActionRef Sequence::CreateSortGroupsAction(bool inSortOnDo, bool inSortOnUndo)
{
    // Sorts the stored groups and those of the current selection with the same flags, as one
    // action. The base class must be named: without it the call would find this very method and
    // recurse without end.
    return CompoundAction::Create({PersistentGroupContainer::CreateSortGroupsAction(inSortOnDo, inSortOnUndo),
                                   mCurrentSelection->CreateSortGroupsAction(inSortOnDo, inSortOnUndo)});
}

// Editing is a separate interface of the parameter, reached by converting the reference. Callers
// use the result at once, so the parameter has to offer it.
static IComponentParamEditorRef GetEditor(const IComponentParamRef& inParam)
{
    const IComponentParamEditorRef compParamEditor(inParam);
    QELCORE_ASSERT(compParamEditor != NULL, "The parameter cannot be edited.");
    return compParamEditor;
}

IActionRef SequenceEditor::CreateMoveKeyframeSegmentAction(const ITrackItemRef&, const IComponentParamRef& inParam,
                                                           const TickTime& inTime, double inValue)
{
    QELCORE_REQUIRE(inParam != NULL);
    // The parameter finds the segment from the time alone; the track item plays no part.
    return GetEditor(inParam)->CreateMoveSegmentAction(inTime, inValue);
}

static IActionRef MoveKeyframes(const IKeyframeSelectionRef& inKeyframeSelection, const TickTime& inOffset)
{
    // The moves are only collected here, so every lookup below sees the keyframes where they are
    // before the first move.
    std::vector<KeyframeSelectionItem> keyframes;
    // The order below relies on the items coming in ascending time. With keyframes at 10, 20 and
    // 30 and an offset of 10, the reversed list moves 30 to 40, then 20 to 30, then 10 to 20.
    // Unreversed, the first would land on 20 while that one is still there. For a negative offset
    // the ascending order is already right.
    inKeyframeSelection->GetItems(keyframes);
    // The leading keyframe goes first, so that none lands on one that is still to move.
    if (inOffset >= kTime_Zero) std::ranges::reverse(keyframes);

    const IComponentParamRef param = inKeyframeSelection->GetComponentParam();
    const InterfaceRef<CompoundAction> action = CompoundAction::Create();
    for (const KeyframeSelectionItem& selected : keyframes) {
        if (!param->KeyframeExists(selected.mTime)) continue; // an undo has taken it away
        const ZB::KeyframePtr keyframe = param->GetKeyframe(selected.mTime);
        const TickTime newTime = selected.mTime + inOffset;
        // A value delta of zero moves the keyframe in time only.
        action->AddAction(GetEditor(param)->CreateMoveKeyframeAction(*keyframe, newTime, /*inValueDelta=*/0.0));
        // The selection knows its items by their time, so each move has a partner that gives the
        // selected item the new time. Without it the selection would point to where the keyframe
        // used to be.
        action->AddAction(inKeyframeSelection->CreateSetItemTimeAction(selected.mTime, newTime));
    }
    return action;
}

IActionRef SequenceEditor::CreateMoveKeyframesAction(const IClipTrackItemRef& inTrackItem,
                                                     const IKeyframeSelectionRef& inKeyframeSelection,
                                                     const TickTime& inOffset, const TickTime& inSlipOffset,
                                                     const TickTime& inTailOffset,
                                                     const std::vector<KeyframeSelectionItem>&, bool inKeyframesOnly)
{
    // The track item is required even if only keyframes move and it is not used.
    QELCORE_REQUIRE(inTrackItem != NULL);
    QELCORE_REQUIRE(inKeyframeSelection != NULL);
    const IActionRef moves = MoveKeyframes(inKeyframeSelection, inOffset);
    // With this flag the slip and tail offsets are ignored and the clip itself stays as it is.
    // Otherwise the trim is joined to the moves, so that both are committed as one action.
    if (inKeyframesOnly) return CompoundAction::Create({moves});
    return CompoundAction::Create({moves, CreateSlipAndTrimTailAction(inTrackItem, inSlipOffset, inTailOffset)});
}

}
