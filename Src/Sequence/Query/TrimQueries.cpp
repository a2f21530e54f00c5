/*
 * Works out how far one edge of the selected clips may be trimmed or rolled, and builds two of the
 * edits that move such edges. A query wraps the requested offset in a LegalOffset, lets the run of
 * each selected clip narrow it, and at the end aligns what is left to frames. The result is one
 * offset shared by the whole selection, so the tightest clip decides. Feedback, if asked for, is
 * drawn from that final offset and leaves the clips themselves alone. The roll action takes its
 * offset as given, so callers are expected to query first, while the slip action limits its tail
 * offset itself during the commit.
 */
#include "CutQueries.h"
#include "EditingItems.h"
#include <CV/Clip/IClip.h>
#include <Core/CompoundAction.h>
#include <Sequence/Action/SequenceSteps.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/TrackItemGroup/FeedbackGroup.h>
#include <algorithm>

// Trims and rolls. Both work on one clip of each track, so each run here is one clip.
namespace CV {

namespace {
// What a trim has to respect besides the clip's own length and, without ripple, its neighbours.
// The defaults describe a plain trim that honours the media handles.
struct TrimRules {
    bool mRipple = false;
    // Has an effect only together with mRipple, and only while mIgnoreHandles is off.
    bool mLimitByTransitions = false;
    bool mIgnoreHandles = false;
    // Lifts the tail handle limit alone, whereas mIgnoreHandles lifts the transition limit with
    // it.
    bool mIgnoreTailHandle = false;
    // A positive length for either side: growth is a negative offset at the head and a positive
    // one at the tail. It stays at kTime_Max unless a ripple query sets it.
    TickTime mLongestGrowth = kTime_Max;
};
}

// Moving a cut backward uses up media before the incoming clip's in point and takes room from the
// outgoing side; moving it forward does the reverse. For a request of -30 frames, a head handle of
// 12 and a room of 20 give the bounds -12 and -20, so -12 remains.
void LimitCut(const CutSide& inOutgoing, const CutSide& inIncoming, LegalOffset& ioOffset)
{
    if (ioOffset.IsBackward()) {
        // A side without a clip has no media that could run out, so it adds no handle limit. The
        // other side is still asked for its room.
        if (inIncoming.mClip) ioOffset.AtLeast(-GetHeadHandle(inIncoming.mClip->GetClip()));
        ioOffset.AtLeast(-inOutgoing.GetRoom(ioOffset.GetOneFrame()));
    } else {
        if (inOutgoing.mClip) ioOffset.AtMost(GetTailHandle(inOutgoing.mClip));
        ioOffset.AtMost(inIncoming.GetRoom(ioOffset.GetOneFrame()));
    }
}

// Both room values are distances, hence the minus sign for the backward one: with an mBefore of 5
// frames, -8 becomes -5.
void LimitByTransition(const TransitionRoom& inRoom, LegalOffset& ioOffset)
{
    if (ioOffset.IsBackward()) ioOffset.AtLeast(-inRoom.mBefore);
    else ioOffset.AtMost(inRoom.mAfter);
}

// The leading item's edge goes onto a frame. Audio that leads video may lie between frames and must stay in step with
// it, so there the offset itself is rounded.
static TickTime AlignOffsetForTrim(const Sequence& inSequence, const TrackItemGroup& inItems, SequenceTrimType inSide,
                                   const LegalOffset& inOffset, bool inRipple)
{
    const Guid& mediaType = inOffset.GetMediaType();
    const bool isHead = inSide == kSequenceTrimType_Head;
    // A ripple at the head rounds the offset itself and pays no heed to where the edge lies. With
    // frames of 10 units, 13 becomes 10.
    if (isHead && inRipple) return inSequence.AlignTimeToNearestFrame(inOffset.Get(), mediaType);

    const auto endOf = [](const TrackItemRef& inItem) { return inItem->GetEnd(); };
    // For a tail the leader is the item that ends last. The result of max_element is dereferenced
    // unchecked, so the selection must not be empty; the callers return early when it is.
    const TrackItemRef& leader =
        isHead ? inItems.GetHeadItem() : *std::ranges::max_element(inItems.GetTrackItems(), {}, endOf);
    const TickTime edge = GetEdge(*leader.Get(), inSide);
    // Audio that leads a selection without any video does not come here: its edge is aligned like
    // that of a video leader.
    if (leader->GetMediaType() != kMediaType_Video && inItems.ContainsMediaType(kMediaType_Video))
        return AlignWholeOffset(inSequence, edge, inOffset.Get(), mediaType);
    return AlignEdgeOffset(inSequence, edge, inOffset.Get(), mediaType);
}

// A reversed clip begins with the end of its media. If that has become shorter, so much is missing before its in point.
static TickTime GetUsableHeadHandle(const IClipRef& inClip)
{
    // With a full length of 100 and a current one of 90, 10 are missing, so a head handle of 25
    // leaves 15 to use.
    const TickTime missing = inClip->GetScaledDuration() - inClip->GetScaledCurrentDuration();
    const bool lacksHead = inClip->GetPlayBackwards() && missing > kTime_Zero;
    return lacksHead ? GetHeadHandle(inClip) - missing : GetHeadHandle(inClip);
}

// Forward shortens the clip and backward lengthens it. Just the second needs media, and without
// ripple also free space before the clip.
static void LimitHeadTrim(const ItemRun& inRun, const TrimRules& inRules, LegalOffset& ioOffset)
{
    const ClipTrackItemRef& item = inRun.GetFirst();
    // One frame of the clip has to remain: 25 frames allow a trim of 24. Handles and neighbours
    // cannot hinder shortening, so nothing else is checked.
    if (!ioOffset.IsBackward()) return ioOffset.AtMost(item->GetDuration() - ioOffset.GetOneFrame());
    if (!inRules.mIgnoreHandles) {
        ioOffset.AtLeast(-GetUsableHeadHandle(item->GetClip()));
        if (inRules.mRipple && inRules.mLimitByTransitions)
            LimitByTransition(inRun.GetTransitionRoom(item->GetHeadTransition()), ioOffset);
    }
    // With ripple, what lies before the clip does not bound its growth.
    if (inRules.mRipple) return;
    const CutSide before = inRun.GetSideBefore();
    // A clip right before leaves no space at all; otherwise the head may grow over the gap. A gap
    // of 8 frames turns -12 into -8.
    ioOffset.AtLeast(before.mClip ? kTime_Zero : -before.GetDuration());
}

// The mirror image of LimitHeadTrim: here backward shortens the clip and forward needs tail media
// and, without ripple, a gap after it.
static void LimitTailTrim(const ItemRun& inRun, const TrimRules& inRules, LegalOffset& ioOffset)
{
    const ClipTrackItemRef& item = inRun.GetLast();
    // The bound is negative: for 25 frames it is 1 - 25 = -24, which leaves one frame.
    if (ioOffset.IsBackward()) return ioOffset.AtLeast(ioOffset.GetOneFrame() - item->GetDuration());
    if (!inRules.mIgnoreHandles) {
        // The transition limit below still applies when the tail handle alone is ignored.
        if (!inRules.mIgnoreTailHandle) ioOffset.AtMost(GetTailHandle(item));
        if (inRules.mRipple && inRules.mLimitByTransitions)
            LimitByTransition(inRun.GetTransitionRoom(item->GetTailTransition()), ioOffset);
    }
    if (inRules.mRipple) return;
    const CutSide after = inRun.GetSideAfter();
    ioOffset.AtMost(after.mClip ? kTime_Zero : after.GetDuration());
}

// Shared by the trim query and by SlipAndTrimTail. If three clips would allow 12, 5 and 9 frames,
// all of them get 5.
static TickTime GetLegalTrimOffset(const Sequence& inSequence, const TrackItemSelectionRef& inClips,
                                   SequenceTrimType inSide, const TickTime& inOffset, const TrimRules& inRules,
                                   const Guid& inAlignToMediaType)
{
    if (inClips->GetItemCount() == 0) return kTime_Zero;
    LegalOffset offset(inSequence, inClips->ContainsMediaType(kMediaType_Video), inOffset, inAlignToMediaType);
    for (const ItemRun& run : SplitIntoRuns(inSequence, *inClips.Get())) {
        // The limits can only bring the offset nearer to zero, so at zero the remaining runs have
        // no say.
        if (offset.IsZero()) break;
        if (inSide == kSequenceTrimType_Head) LimitHeadTrim(run, inRules, offset);
        else LimitTailTrim(run, inRules, offset);
    }
    // Only the growing direction is bounded here, which is why the sign differs between the sides.
    if (inSide == kSequenceTrimType_Head) offset.AtLeast(-inRules.mLongestGrowth);
    else offset.AtMost(inRules.mLongestGrowth);
    // Alignment has to come after the limits, since it works on the offset they have left; a limit
    // applied later could pull the edge off its frame again.
    offset.Align(AlignOffsetForTrim(inSequence, *inClips.Get(), inSide, offset, inRules.mRipple));
    return offset.Get();
}

TickTime SequenceEditor::QueryTrimItems(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToTrim,
                                        const TickTime& inOffset, bool inRipple, bool inFillGaps, bool inCarryNextItem,
                                        bool inLimitByTransitions, bool, bool inIgnoreHandles,
                                        const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup)
{
    const TrackItemSelectionRef clips(BuildTrimEditingSelection(inSelection, inSideToTrim));
    RequireSideToTrim(inSideToTrim);
    TrimRules rules{
        .mRipple = inRipple, .mLimitByTransitions = inLimitByTransitions, .mIgnoreHandles = inIgnoreHandles};
    // The action is built just to be asked for its longest growth and is never committed. It gets
    // the offset as requested, before any limit.
    if (inRipple)
        rules.mLongestGrowth = SequenceRippleTrimItemsAction{.mSequence = &mSequence,
                                                             .mSelection = clips,
                                                             .mSideToTrim = inSideToTrim,
                                                             .mFillGaps = inFillGaps,
                                                             .mCarryNextItem = inCarryNextItem,
                                                             .mNoTailRipple = false,
                                                             .mRateStretch = false,
                                                             .mOffset = inOffset}
                                   .FindLongestGrowth();
    const TickTime offset = GetLegalTrimOffset(mSequence, clips, inSideToTrim, inOffset, rules, inAlignToMediaType);
    // An empty selection leaves outFeedbackGroup untouched, so a caller should not count on it
    // being filled.
    if (!outFeedbackGroup || clips->GetItemCount() == 0) return offset;

    const FeedbackGroupRef feedback = FeedbackGroup::Create();
    // Just the trimmed edge moves: a clip from 100 to 200 with a head offset of -10 is shown from
    // 90 to 200.
    for (const TrackItemRef& item : clips->GetTrackItems()) {
        if (inSideToTrim == kSequenceTrimType_Head) feedback->Show(item, item->GetStart() + offset, item->GetEnd());
        else feedback->Show(item, item->GetStart(), item->GetEnd() + offset);
    }
    return feedback->Answer(offset, *outFeedbackGroup);
}

namespace {
// Shifts the media inside a clip and then trims its tail. The values are worked out in Commit,
// because the legal tail offset depends on the clip as the slip has left it.
struct SlipAndTrimTail {
    SequenceRef mSequence;
    ClipTrackItemRef mItem;
    TickTime mSlipOffset, mTailOffset;

    void Commit(const ITransactionRef& inTransaction) const
    {
        // Without permission to edit, the commit succeeds quietly and neither step is done.
        if (!CanEdit(*mSequence.Get(), *mItem.Get())) return;
        const IClipRef clip = mItem->GetClip();
        const TickTime oldInPoint = clip->GetInPoint();
        // The in point stops at zero, and the out point follows the distance really moved, which
        // keeps the media length. With points 10 and 60 and a slip of -25, they become 0 and 50,
        // not -15 and 35.
        const TickTime inPoint = std::max(oldInPoint + mSlipOffset, kTime_Zero);
        const TickTime outPoint = clip->GetOutPoint() + (inPoint - oldInPoint);
        clip->CreateSetInPointAction(inPoint)->Commit(inTransaction);
        clip->CreateSetOutPointAction(outPoint)->Commit(inTransaction);
        TrackItemKeepPointsApartAction{mItem}.Commit(inTransaction);

        const TrackItemSelectionRef clips = MakeSelection({mItem});
        // The tail handle is left out here, but the trim still keeps one frame and stops at the
        // next clip.
        const TickTime offset = GetLegalTrimOffset(*mSequence.Get(), clips, kSequenceTrimType_Tail, mTailOffset,
                                                   {.mIgnoreTailHandle = true}, kMediaType_Video);
        SequenceTrimItemsAction{mSequence, clips, kSequenceTrimType_Tail, offset, /*mRateStretch=*/false}.Commit(
            inTransaction);
    }
};
}

IActionRef SequenceEditor::CreateSlipAndTrimTailAction(const IClipTrackItemRef& inTrackItem,
                                                       const TickTime& inSlipOffset, const TickTime& inTailOffset)
{
    QELCORE_REQUIRE(inTrackItem != NULL);
    // With nothing to do the caller still gets an action it can commit, an empty one.
    if (inSlipOffset == kTime_Zero && inTailOffset == kTime_Zero) return CompoundAction::Create();
    return CreateAction(SlipAndTrimTail{&mSequence, ClipTrackItemRef(inTrackItem), inSlipOffset, inTailOffset});
}

namespace {
// The cut that a roll moves, at one edge of a selected clip.
struct RolledCut {
    // QueryRollItems unpacks this struct by position, so the order of the members matters.
    CutSide mOutgoing, mIncoming;
    ITransitionTrackItemRef mTransition; // at that edge; may be empty

    // At the head the selected clip is the incoming one and its neighbour the outgoing one; at the
    // tail it is the other way round. The neighbour's side may have no clip.
    RolledCut(const ItemRun& inRun, SequenceTrimType inSide)
    {
        const bool isHead = inSide == kSequenceTrimType_Head;
        mOutgoing = isHead ? inRun.GetSideBefore() : CutSide::Of(inRun.GetLast());
        mIncoming = isHead ? CutSide::Of(inRun.GetFirst()) : inRun.GetSideAfter();
        mTransition = isHead ? inRun.GetFirst()->GetHeadTransition() : inRun.GetLast()->GetTailTransition();
    }
};
}

static void RequireSideToRoll(SequenceTrimType inSideToRoll)
{
    QELCORE_REQUIRE(inSideToRoll == kSequenceTrimType_Head || inSideToRoll == kSequenceTrimType_Tail);
}

// Returns the offset before alignment, because one caller aligns it and the other compares it with
// the request.
static LegalOffset LimitRoll(const Sequence& inSequence, const TrackItemSelectionRef& inClips, SequenceTrimType inSide,
                             const TickTime& inOffset, bool inLimitByTransitions, const Guid& inAlignToMediaType)
{
    LegalOffset offset(inSequence, inClips->ContainsMediaType(kMediaType_Video), inOffset, inAlignToMediaType);
    for (const ItemRun& run : SplitIntoRuns(inSequence, *inClips.Get())) {
        if (offset.IsZero()) break;
        const RolledCut cut(run, inSide);
        LimitCut(cut.mOutgoing, cut.mIncoming, offset);
        if (inLimitByTransitions) LimitByTransition(run.GetTransitionRoom(cut.mTransition), offset);
    }
    return offset;
}

static TickTime GetLegalRollOffset(const Sequence& inSequence, const TrackItemSelectionRef& inClips,
                                   SequenceTrimType inSide, const TickTime& inOffset, bool inLimitByTransitions,
                                   const Guid& inAlignToMediaType)
{
    if (inClips->GetItemCount() == 0) return kTime_Zero;
    LegalOffset offset = LimitRoll(inSequence, inClips, inSide, inOffset, inLimitByTransitions, inAlignToMediaType);
    offset.Align(AlignOffsetForTrim(inSequence, *inClips.Get(), inSide, offset, /*inRipple=*/false));
    return offset.Get();
}

// A query puts the edge onto a frame; where a limit is in the way, it moves it by whole frames from wherever it lies.
static bool CouldRollQueryAnswer(const Sequence& inSequence, const TrackItemSelectionRef& inClips,
                                 SequenceTrimType inSide, const TickTime& inOffset, const Guid& inAlignToMediaType)
{
    // For an empty selection the query answers zero, so no other offset can have come from it.
    if (inClips->GetItemCount() == 0) return inOffset == kTime_Zero;
    // The caller does not know whether the query respected transitions. Leaving them out is
    // enough, as they could only have made the offset smaller.
    const LegalOffset offset =
        LimitRoll(inSequence, inClips, inSide, inOffset, /*inLimitByTransitions=*/false, inAlignToMediaType);
    // With frames of 10 units and a video edge at 103, an offset of -3 passes because it ends on
    // 100, and 20 passes as two whole frames although it ends on 123.
    const bool isWholeFrames = inOffset == inOffset.AlignToFrame(offset.GetFrameRate());
    const bool endsOnFrame =
        inOffset == AlignOffsetForTrim(inSequence, *inClips.Get(), inSide, offset, /*inRipple=*/false);
    return offset.Get() == inOffset && (isWholeFrames || endsOnFrame);
}

TickTime SequenceEditor::QueryRollItems(const ITrackItemSelectionRef& inSelection, SequenceTrimType inSideToRoll,
                                        const TickTime& inOffset, bool inLimitByTransitions,
                                        const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup)
{
    const TrackItemSelectionRef clips(BuildRollEditingSelection(inSelection, inSideToRoll));
    RequireSideToRoll(inSideToRoll);
    const TickTime offset =
        GetLegalRollOffset(mSequence, clips, inSideToRoll, inOffset, inLimitByTransitions, inAlignToMediaType);
    if (!outFeedbackGroup || clips->GetItemCount() == 0) return offset;

    const FeedbackGroupRef feedback = FeedbackGroup::Create();
    for (const ItemRun& run : SplitIntoRuns(mSequence, *clips.Get())) {
        const auto [outgoing, incoming, atEdge] = RolledCut(run, inSideToRoll);
        // Both sides move by the same offset and so still meet: a cut at 100 rolled by 6 is shown
        // at 106 on each side.
        if (outgoing.mClip) feedback->Show(outgoing.mClip, outgoing.mStart, outgoing.mEnd + offset);
        if (incoming.mClip) feedback->Show(incoming.mClip, incoming.mStart + offset, incoming.mEnd);
        const TransitionTrackItemRef transition(atEdge);
        // A transition with a clip on one side alone gets no feedback of its own.
        if (transition && transition->HasOutgoingClip() && transition->HasIncomingClip())
            feedback->ShowTransition(atEdge, offset, outgoing.mStart, incoming.mEnd);
    }
    return feedback->Answer(offset, *outFeedbackGroup);
}

// The offset goes into the action unchanged. inVerifyOffset adds an assertion but no clamping, so
// a legal value has to come from QueryRollItems.
IActionRef SequenceEditor::CreateRollItemsAction(const ITrackItemSelectionRef& inSelection,
                                                 SequenceTrimType inSideToRoll, const TickTime& inOffset,
                                                 const Guid& inAlignToMediaType, bool inVerifyOffset)
{
    const TrackItemSelectionRef clips(BuildRollEditingSelection(inSelection, inSideToRoll));
    RequireSideToRoll(inSideToRoll);
    CV_ASSERT_LEGAL_OFFSET(
        !inVerifyOffset || CouldRollQueryAnswer(mSequence, clips, inSideToRoll, inOffset, inAlignToMediaType),
        "inOffset == GetLegalRollOffset(editingSelection, inSideToRoll, inOffset, false, inAlignToMediaType)");
    return CreateAction(SequenceRollItemsAction{&mSequence, clips, inSideToRoll, inOffset});
}

}
