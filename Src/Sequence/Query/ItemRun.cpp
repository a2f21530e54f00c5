/*
 * Looks up what borders a cut, and groups selected clips into unbroken runs, so that an edit can
 * treat each run as one piece with a side before it, a side after it and room for its transitions.
 */
#include <Sequence/Query/ItemRun.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <algorithm>
#include <iterator>
#include <map>

namespace CV {

CutSide CutSide::At(const ClipTrack& inTrack, const TickTime& inTime)
{
    const TrackSpan span = inTrack.FindSpan(kTrackItemType_Clip, inTime);
    return {static_cast<ClipTrackItem*>(span.mItem), span.mStart, span.mEnd};
}

CutSide CutSide::Before(const ClipTrack& inTrack, const TickTime& inTime)
{
    // A clip covers its start but not its end. For a cut at 100, At finds what begins there, while
    // tick 99 still belongs to what ends there.
    return inTime > kTime_Zero ? At(inTrack, inTime - TickTime::TicksToTime(1)) : CutSide();
}

CutSide ItemRun::GetSideBefore() const { return CutSide::Before(*mTrack.Get(), GetFirst()->GetStart()); }

CutSide ItemRun::GetSideAfter() const { return CutSide::At(*mTrack.Get(), GetLast()->GetEnd()); }

TransitionRoom ItemRun::GetTransitionRoom(const ITransitionTrackItemRef& inTransition) const
{
    const TransitionTrackItemRef transition(inTransition);
    if (!transition || !transition->HasOutgoingClip() || !transition->HasIncomingClip()) return {};
    // Without this exit the differences below could be negative and would no longer be a room.
    if (mTrack->TransitionExceedsMedia(inTransition)) return {};
    return {transition->GetStart() - mTrack->GetTransitionMinStart(inTransition),
            mTrack->GetTransitionMaxEnd(inTransition) - transition->GetEnd()};
}

std::vector<ItemRun> SplitIntoRuns(const Sequence& inSequence, const TrackItemGroup& inItems)
{
    std::map<std::pair<Guid, UInt32>, std::vector<ItemRun>> runsByTrack;
    for (const TrackItemRef& item : inItems.GetTrackItems()) {
        if (item->GetType() != kTrackItemType_Clip) continue;
        std::vector<ItemRun>& runs = runsByTrack[{item->GetMediaType(), item->GetTrackIndex()}];
        // Clips at 0..10, 10..20 and 30..40 give two runs. This compares with the last clip only,
        // so the items of a track must come in order of time.
        if (runs.empty() || runs.back().GetLast()->GetEnd() != item->GetStart())
            runs.push_back({inSequence.GetClipTrack(*item.Get()), {}});
        runs.back().mItems.emplace_back(static_cast<ClipTrackItem*>(item.Get()));
    }
    std::vector<ItemRun> allRuns;
    for (auto& [track, runs] : runsByTrack) std::ranges::move(runs, std::back_inserter(allRuns));
    return allRuns;
}

}
