// How the transitions of a clip track lie on its clips.
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <Utils/FrameTimes.h>
#include <algorithm>
#include <unordered_map>

namespace CV {

// Fails for an empty reference, and also for a transition that is not a TransitionTrackItem, as
// the conversion then yields an empty one.
static TransitionTrackItemRef RequireTransition(const ITransitionTrackItemRef& inTransition)
{
    QELCORE_REQUIRE(inTransition != NULL);
    const TransitionTrackItemRef transitionImpl(inTransition);
    QELCORE_REQUIRE(transitionImpl != NULL);
    return transitionImpl;
}

// A transition starts on its outgoing clip, unless its cut is at its very start: then it starts on the incoming one.
static TrackSpan FindClipUnderStart(const TrackItemTrack& inClips, const TransitionTrackItemRef& inTransition)
{
    const TrackSpan span = inClips.FindSpan(inTransition->GetStart());
    QELCORE_ASSERT(span.mItem != nullptr, "A transition does not start on a clip.");
    return span;
}

// The cast holds only for spans from the list of clips. A gap has no item and gives an empty
// reference.
static IClipTrackItemRef GetClipOf(const TrackSpan& inSpan) { return static_cast<ClipTrackItem*>(inSpan.mItem); }

// With a cut at 100 and an alignment of 10, the transition starts at 90, on the outgoing clip
// itself. With an alignment of 0 it starts at 100, where the incoming clip begins, so the outgoing
// one is looked up one tick before that. The result is empty if a gap lies there.
IClipTrackItemRef ClipTrack::GetTransitionOutgoingClipItem(const ITransitionTrackItemRef& inTransition) const
{
    const TransitionTrackItemRef transition = RequireTransition(inTransition);
    if (!transition->HasOutgoingClip()) return {};
    const TrackSpan first = FindClipUnderStart(mClipItems, transition);
    if (transition->GetAlignmentInternal() != kTime_Zero) return GetClipOf(first);
    return GetClipOf(mClipItems.FindSpan(first.mStart - TickTime::TicksToTime(1)));
}

IClipTrackItemRef ClipTrack::GetTransitionIncomingClipItem(const ITransitionTrackItemRef& inTransition) const
{
    const TransitionTrackItemRef transition = RequireTransition(inTransition);
    if (!transition->HasIncomingClip()) return {};
    const TrackSpan first = FindClipUnderStart(mClipItems, transition);
    // The end of a span is the first time after it, so looking there finds the neighbour. With an
    // alignment of 0 the transition already starts on the incoming clip, and going on would give
    // the clip after it.
    return GetClipOf(transition->GetAlignmentInternal() == kTime_Zero ? first : mClipItems.FindSpan(first.mEnd));
}

// The time on the track up to which the clip could be extended: an end of 100 and a tail handle of
// 15 give 115.
static TickTime GetContentEnd(const ClipTrackItemRef& inItem) { return inItem->GetEnd() + GetTailHandle(inItem); }

// The counterpart for the front: a start of 100 and an in point of 20 give 80. The result is
// negative if the clip has more content before its in point than there is track before it.
static TickTime GetContentStart(const ClipTrackItemRef& inItem)
{
    return inItem->GetStart() - GetHeadHandle(inItem->GetClip());
}

// The outgoing clip has to play until the transition ends, so its content sets the limit. Without
// such a clip the transition's present end is returned.
TickTime ClipTrack::GetTransitionMaxEnd(const ITransitionTrackItemRef& inTransition) const
{
    const ClipTrackItemRef outgoing(GetTransitionOutgoingClipItem(inTransition));
    return outgoing ? GetContentEnd(outgoing) : ITrackItemRef(inTransition)->GetEnd();
}

// The incoming clip plays from the transition's start on, so here the start of its content is the
// limit.
TickTime ClipTrack::GetTransitionMinStart(const ITransitionTrackItemRef& inTransition) const
{
    const ClipTrackItemRef incoming(GetTransitionIncomingClipItem(inTransition));
    return incoming ? GetContentStart(incoming) : ITrackItemRef(inTransition)->GetStart();
}

bool ClipTrack::TransitionExceedsMedia(const ITransitionTrackItemRef& inTransition) const
{
    const ClipTrackItemRef outgoing(GetTransitionOutgoingClipItem(inTransition));
    const ClipTrackItemRef incoming(GetTransitionIncomingClipItem(inTransition));
    if (!outgoing || !incoming) return false;
    const ITrackItemRef transition(inTransition);
    // Content that just reaches the edge is enough. For a transition from 90 to 110, an outgoing
    // clip with content up to 105 is too short, and one up to 110 is not.
    return GetContentEnd(outgoing) < transition->GetEnd() || GetContentStart(incoming) > transition->GetStart();
}

// A centred transition of an odd number of frames has the shorter half before its cut.
static TickTime GetTimeBeforeCut(const TransitionTrackItemRef& inTransition, const FrameRate& inFrameRate)
{
    const TickTime duration = inTransition->GetDuration();
    const TickTime alignment = inTransition->GetAlignmentInternal();
    const SInt64 frames = duration.ToFrame64(inFrameRate);
    // Five frames with the cut in the middle have an alignment of two and a half, which becomes
    // two. Any other alignment is kept.
    return alignment == duration / 2 && frames % 2 != 0 ? TickTime(frames / 2, inFrameRate) : alignment;
}

// Works out a wish first, then narrows it clip by clip. If both clips are given, they have to meet
// at one cut: outAlignment is taken from the end of the outgoing clip, before the incoming one is
// looked at.
void ClipTrack::GetTransitionDestination(const TransitionTrackItemRef& inOrigTransition,
                                         const ClipTrackItemRef& inOutgoingItem, const ClipTrackItemRef& inIncomingItem,
                                         bool inLimitToMedia, const FrameRate& inFrameRate, TickTime& outStart,
                                         TickTime& outEnd, TickTime& outAlignment)
{
    QELCORE_REQUIRE(inOrigTransition != NULL);
    QELCORE_REQUIRE(inOutgoingItem != NULL || inIncomingItem != NULL);
    const TickTime duration = inOrigTransition->GetDuration();
    TickTime start;
    if (!inOutgoingItem) start = inIncomingItem->GetStart();
    else if (!inIncomingItem) start = inOutgoingItem->GetEnd() - duration;
    else start = inIncomingItem->GetStart() - GetTimeBeforeCut(inOrigTransition, inFrameRate);
    TickTime end = start + duration;

    // Only a transition between two clips needs content beyond their edges. With a cut at 100, a
    // wish of 90 to 110 shrinks to 95 to 105 if the incoming content starts at 95 and the outgoing
    // content ends at 105.
    if (inOutgoingItem && inIncomingItem && inLimitToMedia) {
        start = std::max(start, GetContentStart(inIncomingItem));
        end = std::min(end, GetContentEnd(inOutgoingItem));
    }

    outAlignment = kTime_Zero;
    if (inOutgoingItem) {
        const TickTime cut = inOutgoingItem->GetEnd();
        // The new transition may not start before its clip, nor overlap the one at the clip's
        // head.
        start = std::max(start, inOutgoingItem->GetStart());
        if (const ITrackItemRef head(inOutgoingItem->GetHeadTransition()); head)
            start = std::max(start, head->GetEnd());
        if (inFrameRate != qelmediatypes::kFrameRate_Zero) start = SnapTimeOutwardToFrame(start, inFrameRate);
        // Comes after the limits and the snapping, which may have pushed the start past the cut.
        // This keeps the alignment from becoming negative.
        start = std::min(start, cut);
        end = std::max(end, cut);
        outAlignment = cut - start;
    }
    if (inIncomingItem) {
        const TickTime cut = inIncomingItem->GetStart();
        end = std::min(end, inIncomingItem->GetEnd());
        if (const ITrackItemRef tail(inIncomingItem->GetTailTransition()); tail) end = std::min(end, tail->GetStart());
        // With an incoming clip alone the start is the cut itself, and outAlignment stays zero.
        start = std::min(start, cut);
        end = std::max(end.AlignToFrame(inFrameRate), cut);
    }
    outStart = start;
    outEnd = end;
}

namespace {
// What the repair knows of a transition's clips. The pointers own nothing, and null means that no
// clip is known on that side.
struct ClipsOfTransition {
    ClipTrackItem* mOutgoing = nullptr;
    ClipTrackItem* mIncoming = nullptr;
};
}

// Gives a transition the flags and the alignment that follow from its clips, and ends it where they do.
static void FitToClips(TransitionTrackItem& ioTransition, const ClipsOfTransition& inClips)
{
    const auto [outgoing, incoming] = inClips;
    const TickTime cut = outgoing ? outgoing->GetEnd() : incoming->GetStart();
    ioTransition.SetSpan(std::max(ioTransition.GetStart(), outgoing ? outgoing->GetStart() : cut),
                         std::min(ioTransition.GetEnd(), incoming ? incoming->GetEnd() : cut));
    ioTransition.SetAlignmentInternal(cut - ioTransition.GetStart());
    ioTransition.SetHasOutgoingClip(outgoing != nullptr);
    ioTransition.SetHasIncomingClip(incoming != nullptr);
}

// A document may have been saved with its clips on the frames of a new rate and its transitions where they were. One
// that misses the edge of its clip by no more than that is made to reach it, if no other one is in the way.
static bool ReachEdge(const TrackItemTrack& inTransitions, TrackItem& ioTransition, const TickTime& inEdge)
{
    constexpr TickTime kLongestFrame(1.0);
    // A clip may name a transition that is not on this track, and that one must not be changed.
    if (!inTransitions.Contains(ioTransition)) return false;
    const TickTime start = ioTransition.GetStart();
    const TickTime end = ioTransition.GetEnd();
    if (start <= inEdge && inEdge <= end) return true;

    // Whichever side the edge is on, this gives the space between it and the transition. For 103
    // to 120 and an edge at 100 it is 100 to 103, and the transition becomes 100 to 120; its far
    // end stays.
    const TickTime gapStart = std::min(end, inEdge);
    const TickTime gapEnd = std::max(start, inEdge);
    if (gapEnd - gapStart >= kLongestFrame || !inTransitions.IsEmptyRange(gapStart, gapEnd)) return false;
    ioTransition.SetSpan(std::min(start, inEdge), std::max(end, inEdge));
    return true;
}

// A clip of a damaged document may not name its transition. That still tells on which sides of its cut it has a clip.
static void FindMissingClips(const TrackItemTrack& inClips, const TransitionTrackItemRef& inTransition,
                             ClipsOfTransition& ioClips)
{
    auto& [outgoing, incoming] = ioClips;
    const TickTime start = inTransition->GetStart();
    // The edge of a clip that is already known counts more than the stored alignment, which is
    // used only if there is none.
    const TickTime cut = outgoing   ? outgoing->GetEnd()
                         : incoming ? incoming->GetStart()
                                    : start + inTransition->GetAlignmentInternal();
    if (cut < start || cut > inTransition->GetEnd()) return;
    const auto findClip = [&inClips](const TickTime& inTime) {
        return static_cast<ClipTrackItem*>(inClips.FindSpan(inTime).mItem);
    };

    // A clip is taken only if the transition claims one on that side, the clip's edge is exactly
    // at the cut and it names no other transition there. Through ioClips the caller gets it as
    // well.
    ClipTrackItem* const before = findClip(cut - TickTime::TicksToTime(1));
    const bool lacksOutgoing = !outgoing && inTransition->HasOutgoingClip() && before && before->GetEnd() == cut &&
                               !before->GetTailTransition();
    QELCORE_ASSERT(!lacksOutgoing, "A clip of the document does not name its tail transition.");
    if (lacksOutgoing) {
        outgoing = before;
        before->SetTailTransition(inTransition);
    }

    ClipTrackItem* const after = findClip(cut);
    const bool lacksIncoming = !incoming && inTransition->HasIncomingClip() && after && after->GetStart() == cut &&
                               !after->GetHeadTransition();
    QELCORE_ASSERT(!lacksIncoming, "A clip of the document does not name its head transition.");
    if (lacksIncoming) {
        incoming = after;
        after->SetHeadTransition(inTransition);
    }
}

// What the clips of a document say of their transitions comes first, as far as the times bear it out.
void ClipTrack::RepairTransitions()
{
    std::unordered_map<const TrackItem*, ClipsOfTransition> clipsOf;
    for (const ClipTrackItemRef& clip : GetClipItems()) {
        if (const TrackItemRef head(clip->GetHeadTransition()); head) {
            ClipsOfTransition& clips = clipsOf[head.Get()];
            // Clips come in time order, so the outgoing one has been entered by now. If it ends at
            // 100 and this clip starts at 110, they share no cut and this clip loses the name.
            const bool isAtCut = !clips.mOutgoing || clips.mOutgoing->GetEnd() == clip->GetStart();
            const bool isHead =
                isAtCut && !clips.mIncoming && ReachEdge(mTransitionItems, *head.Get(), clip->GetStart());
            QELCORE_ASSERT(isHead, "A clip of the document names a head transition that does not lie at its start.");
            if (isHead) clips.mIncoming = clip.Get();
            else clip->SetHeadTransition({});
        }
        if (const TrackItemRef tail(clip->GetTailTransition()); tail) {
            ClipsOfTransition& clips = clipsOf[tail.Get()];
            // The tail side comes first in time, so a transition that already has a clip on either
            // side cannot begin here.
            const bool isTail =
                !clips.mOutgoing && !clips.mIncoming && ReachEdge(mTransitionItems, *tail.Get(), clip->GetEnd());
            QELCORE_ASSERT(isTail, "A clip of the document names a tail transition that does not lie at its end.");
            if (isTail) clips.mOutgoing = clip.Get();
            else clip->SetTailTransition({});
        }
    }

    // The list is a copy, so removing a transition from the track does not disturb the loop.
    for (const TransitionTrackItemRef& transition : GetTransitionItems()) {
        ClipsOfTransition& clips = clipsOf[transition.Get()];
        FindMissingClips(mClipItems, transition, clips);
        const bool hasClip = clips.mOutgoing || clips.mIncoming;
        // May leave no length: a transition from 90 to 100 whose only clip is an incoming one at
        // 100 shrinks to nothing, and is removed below.
        if (hasClip) FitToClips(*transition.Get(), clips);
        const bool liesOnClip = hasClip && transition->GetDuration() > kTime_Zero;
        QELCORE_ASSERT(liesOnClip, "A transition of the document lies on no clip.");
        if (liesOnClip) continue;
        // The clips have to let go of the transition too, or they would go on naming one that is
        // no longer on the track.
        if (clips.mOutgoing) clips.mOutgoing->SetTailTransition({});
        if (clips.mIncoming) clips.mIncoming->SetHeadTransition({});
        mTransitionItems.RemoveItem(transition);
    }
    mTransitionItems.TakeLeftRange(); // nobody has seen those places
}

}
