/*
 * Finds the place of a new transition and the limits for trimming or sliding one that is already
 * on a track. AddTransition looks for the cut at a time, chooses the clips and fits the range
 * between them; the query shows that place, and the action looks for it again when it is
 * committed. For existing transitions, TransitionEdges holds the shared rules: a query aligns the
 * wished offset to frames and then limits it, while a create call just checks that its offset is
 * within the limits.
 */
#include "EditingItems.h"
#include <CV/Sequence/IVideoTransitionTrackItem.h>
#include <Sequence/Action/SequenceActions.h>
#include <Sequence/Query/ItemRun.h>
#include <Sequence/Query/LegalOffset.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/TrackItemGroup/FeedbackGroup.h>
#include <algorithm>

// Where a new transition goes, and how far the edges of one can move.
namespace CV {

// So far behind an edge a time still means that edge.
constexpr TickTime kEdgeTolerance(0.01);

namespace {
struct TransitionPlace {
    // An empty clip means a gap on that side, or a clip that ChooseClips or FitBetweenClips has
    // dropped.
    ClipTrackItemRef mOutgoing, mIncoming; // one may be empty
    // These count only when mStart lies before mEnd; FindPlace answers kSequenceResult_NoRoom
    // otherwise.
    TickTime mStart, mEnd, mAlignment;
};

// A transition that a host wants at a time on a track.
struct AddTransition {
    SequenceRef mSequence;
    TransitionTrackItemRef mTransitionTrackItem;
    UInt32 mTrackIndex;
    TickTime mTime;
    // Asks for one clip alone, even where the transition could lie across the cut.
    bool mSingleSided;
    Guid mAlignToMediaType;

    // Changes nothing in the sequence. On failure outPlace may be filled in part and is not to be
    // used.
    SequenceResult FindPlace(const Guid& inMediaType, TransitionPlace& outPlace) const;
    // Makes this struct usable as the record of an action. The place is looked for at this point
    // and not when the action is created, so it fits the sequence as it is by then.
    void Commit(const ITransactionRef& inTransaction) const;

private:
    // An alignment of zero puts the cut at the start of the transition, so that it lies on the
    // incoming clip.
    bool StartsAtCut() const { return mTransitionTrackItem->GetAlignmentInternal() == kTime_Zero; }
    TransitionTrackItemRef ChooseClips(TransitionPlace& ioPlace) const;
    void FitBetweenClips(TransitionPlace& ioPlace) const;
};
}

// Renderers of sound, for whom the data lock is there, never look at video transitions.
template <class Record> static IActionRef CreateTransitionAction(Record inRecord, const ITransitionTrackItemRef& inItem)
{
    // The conversion to the video interface gives null for other transitions, and these then keep
    // the data lock.
    return CreateAction(std::move(inRecord), /*inNeedsNoDataLock=*/bool(IVideoTransitionTrackItemRef(inItem)));
}

// A video transition keeps to video frames whatever the caller asks; the caller's choice counts
// for sound.
static Guid GetAlignmentMediaType(const TransitionTrackItemRef& inTransition, const Guid& inAlignToMediaType)
{
    return inTransition->GetMediaType() == kMediaType_Video ? kMediaType_Video : inAlignToMediaType;
}

// Drops the clip that the new transition will not lie on. Answers the transition whose place it takes, if any.
TransitionTrackItemRef AddTransition::ChooseClips(TransitionPlace& ioPlace) const
{
    const TransitionTrackItemRef tail(ioPlace.mOutgoing ? ioPlace.mOutgoing->GetTailTransition() : nullptr);
    const TransitionTrackItemRef head(ioPlace.mIncoming ? ioPlace.mIncoming->GetHeadTransition() : nullptr);
    // With a clip on one side only, there is nothing to drop.
    if (!ioPlace.mOutgoing) return head;
    // The same transition at both clips already lies across the cut; the new one takes its place,
    // and both clips are kept.
    if (!ioPlace.mIncoming || (tail && tail.Get() == head.Get())) return tail;

    const bool bothSidesAreTaken = tail && head;
    // If at most one side is taken, a transition across the cut can still be fitted, so both clips
    // stay and no place is taken over.
    if (!bothSidesAreTaken && !mSingleSided) return {};
    (StartsAtCut() ? ioPlace.mOutgoing : ioPlace.mIncoming).Clear();
    // Null if the kept clip has no transition at the cut. That can happen with mSingleSided, and
    // FindPlace then fits a new range on this clip alone.
    return StartsAtCut() ? head : tail;
}

// Within the media of the clips if there is any to spare; else a picture is held, and sound fades on one clip alone.
void AddTransition::FitBetweenClips(TransitionPlace& ioPlace) const
{
    const FrameRate frameRate =
        mSequence->GetFrameRateForMediaType(GetAlignmentMediaType(mTransitionTrackItem, mAlignToMediaType));
    // Writes the start, end and alignment into ioPlace and reads the clips from it afresh on each
    // call, so a clip cleared between two calls no longer counts.
    const auto fit = [&](bool inLimitToMedia) {
        ClipTrack::GetTransitionDestination(mTransitionTrackItem, ioPlace.mOutgoing, ioPlace.mIncoming, inLimitToMedia,
                                            frameRate, ioPlace.mStart, ioPlace.mEnd, ioPlace.mAlignment);
    };
    fit(/*inLimitToMedia=*/true);
    // A start that is not before the end means that the media left no room.
    if (ioPlace.mStart < ioPlace.mEnd) return;
    if (ioPlace.mOutgoing && ioPlace.mIncoming && mTransitionTrackItem->GetMediaType() == kMediaType_Audio)
        (StartsAtCut() ? ioPlace.mIncoming : ioPlace.mOutgoing).Clear();
    fit(/*inLimitToMedia=*/false);
}

SequenceResult AddTransition::FindPlace(const Guid& inMediaType, TransitionPlace& outPlace) const
{
    if (mTime < kTime_Zero) return kSequenceResult_InvalidTime;
    if (mTransitionTrackItem->GetMediaType() != inMediaType) return kSequenceResult_MediaTypeMismatch;
    const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(inMediaType);
    // Has to come before GetClipTrack, which is given this index.
    if (!trackGroup || mTrackIndex >= trackGroup->GetClipTrackCount()) return kSequenceResult_TracksMissing;
    const ClipTrackRef track = mSequence->GetClipTrack(inMediaType, mTrackIndex);
    const CutSide after = CutSide::At(*track.Get(), mTime);
    // Measured from the start of the side that holds the time. With a cut at 5, a time of 5.005
    // still means the cut and 5.02 does not. A time just short of the cut belongs to the side
    // before and is measured from where that one starts.
    if (mTime - after.mStart > kEdgeTolerance) return kSequenceResult_EdgeMissing;
    if (track->IsLocked()) return kSequenceResult_LockedObject;

    // Taken from the start of the side and not from mTime, which may lie a little behind the cut.
    outPlace.mOutgoing = CutSide::Before(*track.Get(), after.mStart).mClip;
    outPlace.mIncoming = after.mClip;
    if (!outPlace.mOutgoing && !outPlace.mIncoming) return kSequenceResult_ClipMissing;
    // A transition that is replaced passes on its range and alignment unchanged; a new range is
    // worked out only where there is none.
    if (const TransitionTrackItemRef existing = ChooseClips(outPlace)) {
        outPlace.mStart = existing->GetStart();
        outPlace.mEnd = existing->GetEnd();
        outPlace.mAlignment = existing->GetAlignmentInternal();
    } else {
        FitBetweenClips(outPlace);
    }
    return outPlace.mStart < outPlace.mEnd ? kSequenceResult_Ok : kSequenceResult_NoRoom;
}

void AddTransition::Commit(const ITransactionRef& inTransaction) const
{
    const TransitionTrackItemRef& transition = mTransitionTrackItem;
    const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(transition->GetMediaType());
    QELCORE_REQUIRE(mTrackIndex < trackGroup->GetClipTrackCount());
    TransitionPlace place;
    // The sequence may have changed since the query, so the place can be gone. In that case
    // nothing is committed.
    if (FindPlace(transition->GetMediaType(), place) != kSequenceResult_Ok) {
        QELCORE_ASSERT(false, "Sequence::CreateAddTransitionAction(): QueryTransition failed.\r\n");
        return;
    }
    // The transition gets its range and alignment before it is added, and all of it goes into the
    // one transaction. Values that already fit need no action.
    if (transition->GetStart() != place.mStart) transition->CreateSetStartAction(place.mStart)->Commit(inTransaction);
    if (transition->GetEnd() != place.mEnd) transition->CreateSetEndAction(place.mEnd)->Commit(inTransaction);
    if (transition->GetAlignmentInternal() != place.mAlignment)
        transition->CreateSetAlignmentAction(place.mAlignment)->Commit(inTransaction);
    SequenceAddTransitionAction{mSequence, transition, {place.mOutgoing, place.mIncoming}}.Commit(inTransaction);
}

SequenceResult SequenceEditor::QueryAddTransition(const ITransitionTrackItemRef& inTransition, const Guid& inMediaType,
                                                  UInt32 inTrackIndex, const TickTime& inTime, bool inSingleSided,
                                                  const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup)
{
    const RequiredMediaType mediaType(inMediaType);
    const TransitionTrackItemRef transitionImpl(inTransition);
    QELCORE_REQUIRE(transitionImpl != NULL);
    // The same request that CreateAddTransitionAction builds, so the query and the commit follow
    // the same rules.
    const AddTransition request{&mSequence, transitionImpl, inTrackIndex, inTime, inSingleSided, inAlignToMediaType};
    TransitionPlace place;
    const SequenceResult result = request.FindPlace(mediaType, place);
    if (result != kSequenceResult_Ok || !outFeedbackGroup) return result;

    const FeedbackGroupRef feedback = FeedbackGroup::Create();
    const FeedbackTrackItemRef shown = feedback->Show(transitionImpl, place.mStart, place.mEnd);
    // The shown item takes its track from the request and not from the transition, which is still
    // to be added.
    shown->SetTrackIndex(inTrackIndex);
    shown->SetTransitionAlignment(place.mAlignment);
    // The clips do not move; they are shown with the transition at their present times.
    for (const ClipTrackItemRef& clip : {place.mOutgoing, place.mIncoming})
        if (clip) feedback->Show(clip, clip->GetStart(), clip->GetEnd());
    feedback->Answer(kTime_Zero, *outFeedbackGroup);
    return kSequenceResult_Ok;
}

// The caller names the clips, so no place is looked for, and the transition is added with the
// range that it has.
IActionRef SequenceEditor::CreateAddTransitionAction(const ITransitionTrackItemRef& inTransition,
                                                     const IClipTrackItemRef& inOutgoingItem,
                                                     const IClipTrackItemRef& inIncomingItem)
{
    return CreateTransitionAction(
        SequenceAddTransitionAction{
            &mSequence, inTransition, {ClipTrackItemRef(inOutgoingItem), ClipTrackItemRef(inIncomingItem)}},
        inTransition);
}

// Only the request is kept here; which clips and which range it gets is settled in
// AddTransition::Commit.
IActionRef SequenceEditor::CreateAddTransitionAction(const ITransitionTrackItemRef& inTransition, UInt32 inTrackIndex,
                                                     const TickTime& inTime, bool inSingleSided,
                                                     const Guid& inAlignToMediaType)
{
    const TransitionTrackItemRef inTransitionTrackItem(inTransition);
    QELCORE_REQUIRE(inTransitionTrackItem != NULL);
    return CreateTransitionAction(
        AddTransition{&mSequence, inTransitionTrackItem, inTrackIndex, inTime, inSingleSided, inAlignToMediaType},
        inTransition);
}

// Throws Ulvo::NullInterfaceException for a transition on no track or in another sequence: the clips in its place here
// are not its own.
static ClipTrackRef GetOwnTrack(const Sequence& inSequence, const TrackItem& inTransition)
{
    const ITrackGroupRef trackGroup = inSequence.GetTrackGroup(inTransition.GetMediaType());
    // The index belongs to the transition and may be too high for this sequence, so it is tested
    // before the track is fetched.
    const bool hasSuchTrack = trackGroup && inTransition.GetTrackIndex() < trackGroup->GetClipTrackCount();
    ClipTrackRef clipTrack = hasSuchTrack ? inSequence.GetClipTrack(inTransition) : ClipTrackRef();
    // Another sequence can have a track with the same index. Only if it is the very track that the
    // transition names does it count.
    if (clipTrack.Get() != inTransition.GetClipTrack().Get()) clipTrack.Clear();
    QELCORE_ASSERT(clipTrack != NULL, "The transition lies on no track of this sequence.");
    return clipTrack.operator->();
}

namespace {
// The rules for the edges of a transition that lies on a track. The cut itself never moves.
class TransitionEdges {
public:
    TransitionEdges(const Sequence& inSequence, const ITransitionTrackItemRef& inTransition, bool inLimitToMedia,
                    const Guid& inAlignToMediaType)
        : mSequence(inSequence),
          mTransition(inTransition),
          mTrack(GetOwnTrack(inSequence, *mTransition.Get())),
          mMediaType(GetAlignmentMediaType(mTransition, inAlignToMediaType)),
          mStaysInMedia(inLimitToMedia && mTransition->HasOutgoingClip() && mTransition->HasIncomingClip() &&
                        !mTrack->TransitionExceedsMedia(inTransition))
    {
    }

    // The edge goes onto the nearest frame, unless that lies in the other direction.
    TickTime AlignTransitionEdgeOffset(SequenceTrimType inSide, const TickTime& inOffset) const
    {
        // The nearest frame can lie on the other side of the edge. With an edge at 10.4 frames and
        // an offset of 0.05, the target of 10.45 goes to 10, which would be -0.4; the answer is
        // then zero.
        const TickTime aligned = AlignEdgeOffset(mSequence, GetEdge(*mTransition.Get(), inSide), inOffset, mMediaType);
        return inOffset < kTime_Zero   ? std::min(aligned, kTime_Zero)
               : inOffset > kTime_Zero ? std::max(aligned, kTime_Zero)
                                       : kTime_Zero;
    }

    // Takes an offset that has been aligned already. The side that is trimmed is bound by its own
    // clip, and one frame of the transition has to remain: at ten frames the head can go forward
    // by nine at most, and the tail back by nine.
    TickTime GetLegalTrimTransitionOffset(SequenceTrimType inSide, const TickTime& inOffset) const
    {
        LegalOffset offset = Begin(inOffset);
        const TickTime spare = mTransition->GetDuration() - offset.GetOneFrame();
        if (inSide == kSequenceTrimType_Head) {
            LimitHead(offset);
            offset.AtMost(spare);
        } else {
            LimitTail(offset);
            offset.AtLeast(-spare);
        }
        return offset.Get();
    }

    // Both edges move by the same offset, so both limits apply. A transition with a clip on one
    // side only cannot slide at all, as the missing clip stops it.
    TickTime GetLegalSlideTransitionOffset(const TickTime& inOffset) const
    {
        LegalOffset offset = Begin(inOffset);
        LimitTail(offset);
        LimitHead(offset);
        return offset.Get();
    }

    const RequiredTransition& GetTransition() const { return mTransition; }

private:
    LegalOffset Begin(const TickTime& inOffset) const
    {
        // On a locked track the wished offset is replaced by zero, so each query answers zero
        // there.
        return LegalOffset(mSequence, /*inHasVideo=*/false, mTrack->IsLocked() ? kTime_Zero : inOffset, mMediaType);
    }

    // The two limits together leave only zero, whichever way the offset pointed.
    static void Stop(LegalOffset& ioOffset)
    {
        ioOffset.AtLeast(kTime_Zero);
        ioOffset.AtMost(kTime_Zero);
    }

    // Keeps the start on the outgoing clip. Forward it goes no further than the cut; back it stops
    // at the transition at the clip's head or, without one, at the clip's start.
    void LimitHead(LegalOffset& ioOffset) const
    {
        const ClipTrackItemRef outgoing(mTrack->GetTransitionOutgoingClipItem(mTransition));
        if (!outgoing) return Stop(ioOffset);
        const TickTime start = mTransition->GetStart();
        if (!ioOffset.IsBackward()) return ioOffset.AtMost(outgoing->GetEnd() - start);
        const ITrackItemRef previous(outgoing->GetHeadTransition());
        ioOffset.AtLeast((previous ? previous->GetEnd() : outgoing->GetStart()) - start);
        if (mStaysInMedia)
            ioOffset.AtLeast(mTrack->GetTransitionMinStart(mTransition).AlignToFrame(ioOffset.GetFrameRate()) - start);
    }

    // The mirror image of LimitHead: back the end goes no further than the cut, and forward it
    // stops at the next transition or the end of the incoming clip.
    void LimitTail(LegalOffset& ioOffset) const
    {
        const ClipTrackItemRef incoming(mTrack->GetTransitionIncomingClipItem(mTransition));
        if (!incoming) return Stop(ioOffset);
        const TickTime end = mTransition->GetEnd();
        if (ioOffset.IsBackward()) return ioOffset.AtLeast(incoming->GetStart() - end);
        const ITrackItemRef next(incoming->GetTailTransition());
        ioOffset.AtMost((next ? next->GetStart() : incoming->GetEnd()) - end);
        if (!mStaysInMedia) return;
        ioOffset.AtMost(mTrack->GetTransitionMaxEnd(mTransition) - end);
        // The media can end between two frames, so the end that this offset leads to is aligned
        // again and turned back into an offset.
        ioOffset.AtMost(mSequence.AlignTimeToMediaType(end + ioOffset.Get(), mMediaType) - end);
    }

    const Sequence& mSequence;
    // The order of these members matters: the track and the media type are taken from the
    // transition, and mStaysInMedia needs the track as well.
    const RequiredTransition mTransition;
    const ClipTrackRef mTrack;
    const Guid mMediaType;
    const bool mStaysInMedia;
};
}

// Shows the transition without its clips, since trimming and sliding leave those where they are.
static void ShowAlone(const TransitionTrackItemRef& inTransition, const TickTime& inStartOffset,
                      const TickTime& inEndOffset, ITrackItemGroupRef* outFeedbackGroup)
{
    if (!outFeedbackGroup) return;
    const FeedbackGroupRef feedback = FeedbackGroup::Create();
    feedback->Show(inTransition, inTransition->GetStart() + inStartOffset, inTransition->GetEnd() + inEndOffset);
    feedback->Answer(kTime_Zero, *outFeedbackGroup);
}

TickTime SequenceEditor::QueryTrimTransition(const ITransitionTrackItemRef& inTransition, SequenceTrimType inSideToTrim,
                                             const TickTime& inOffset, bool inLimitToMedia,
                                             const Guid& inAlignToMediaType, ITrackItemGroupRef* outFeedbackGroup)
{
    const TransitionEdges edges(mSequence, inTransition, inLimitToMedia, inAlignToMediaType);
    RequireSideToTrim(inSideToTrim);
    // Aligned first and limited afterwards, so that alignment cannot push the edge past a limit.
    const TickTime offset =
        edges.GetLegalTrimTransitionOffset(inSideToTrim, edges.AlignTransitionEdgeOffset(inSideToTrim, inOffset));
    if (inSideToTrim == kSequenceTrimType_Head) ShowAlone(edges.GetTransition(), offset, kTime_Zero, outFeedbackGroup);
    else ShowAlone(edges.GetTransition(), kTime_Zero, offset, outFeedbackGroup);
    return offset;
}

IActionRef SequenceEditor::CreateTrimTransitionAction(const ITransitionTrackItemRef& inTransition,
                                                      SequenceTrimType inSideToTrim, const TickTime& inOffset,
                                                      const Guid& inAlignToMediaType)
{
    const SequenceTrimTransitionAction trim{&mSequence, inTransition, inSideToTrim, inOffset};
    const TransitionEdges edges(mSequence, inTransition, /*inLimitToMedia=*/false, inAlignToMediaType);
    // Media is left out of the check, as the action is not told whether the query was limited to
    // it. The offset is not aligned here either.
    CV_ASSERT_LEGAL_OFFSET(inOffset == edges.GetLegalTrimTransitionOffset(inSideToTrim, inOffset),
                           "inOffset == GetLegalTrimTransitionOffset(inTransition, inSideToTrim, inOffset, false, "
                           "inAlignToMediaType, true)");
    return CreateTransitionAction(trim, inTransition);
}

TickTime SequenceEditor::QuerySlideTransition(const ITransitionTrackItemRef& inTransition, const TickTime& inOffset,
                                              bool inLimitToMedia, const Guid& inAlignToMediaType,
                                              ITrackItemGroupRef* outFeedbackGroup)
{
    const TransitionEdges edges(mSequence, inTransition, inLimitToMedia, inAlignToMediaType);
    // The head is the edge that goes onto a frame; the tail follows by the same offset, so the
    // length stays the same.
    const TickTime offset =
        edges.GetLegalSlideTransitionOffset(edges.AlignTransitionEdgeOffset(kSequenceTrimType_Head, inOffset));
    ShowAlone(edges.GetTransition(), offset, offset, outFeedbackGroup);
    return offset;
}

IActionRef SequenceEditor::CreateSlideTransitionAction(const ITransitionTrackItemRef& inTransition,
                                                       const TickTime& inOffset, const Guid& inAlignToMediaType)
{
    const TransitionEdges edges(mSequence, inTransition, /*inLimitToMedia=*/false, inAlignToMediaType);
    // The same wider check as for a trim: the clips and the neighbouring transitions bind the
    // offset, the media does not.
    CV_ASSERT_LEGAL_OFFSET(
        inOffset == edges.GetLegalSlideTransitionOffset(inOffset),
        "inOffset == GetLegalSlideTransitionOffset(inTransition, inOffset, false, inAlignToMediaType)");
    return CreateTransitionAction(SequenceSlideTransitionAction{&mSequence, inTransition, inOffset}, inTransition);
}

}
