/*
 * Works out how the clips and transitions of a group lie in time: which clip meets the cut of a
 * transition, how many clips cover a stretch, and what is left of a clip under others. The scans
 * take the items from GetTrackItems, and the searches along one track use their order by start to
 * begin or stop early. RemoveDanglingTransitions is the only operation here that changes the
 * group.
 */
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <algorithm>
#include <qelcore/Debug.h>

// What edits ask of a group of items: the clips of a transition, the time that is covered, the pieces that are left.
namespace CV {

namespace {

class AllTrackItems : public TrackItemFilter {
    bool IncludeTrackItem(const TrackItem&) const override { return true; }
};

bool IsClipOnTrackOf(const TrackItem& inItem, const TrackItem& inOther)
{
    return inItem.GetType() == kTrackItemType_Clip && inItem.GetTrackIndex() == inOther.GetTrackIndex() &&
           inItem.GetMediaType() == inOther.GetMediaType();
}

/// The clip whose edge lies on the cut of the transition. Aligning items to frames may move an edge off a cut that is
/// inside its transition; then it is the clip whose edge is nearest.
ClipTrackItemRef FindClipAtCut(const TrackItemGroup::Items& inItems, const TrackItem* inTransition,
                               TickTime (TrackItem::*inGetEdge)() const)
{
    QELCORE_REQUIRE(inTransition->GetType() == kTrackItemType_Transition);
    const TickTime start = inTransition->GetStart();
    const TickTime end = inTransition->GetEnd();
    const TickTime cut = start + static_cast<const TransitionTrackItem*>(inTransition)->GetAlignmentInternal();

    // Clips of one track do not overlap, so the search backwards ends with the first that lies before the transition.
    const auto last = std::ranges::partition_point(inItems, [&](const auto& item) { return item->GetStart() <= end; });
    TrackItem* nearest = nullptr;
    // A cut on either end of the transition accepts only an edge that lies exactly on it. A cut
    // inside accepts the nearest edge within the transition: from 100 to 140 with the cut at 120,
    // edges at 118 and 135 are 2 and 15 away, so the first wins.
    TickTime smallestDistance = cut == start || cut == end ? kTime_Zero : kTime_Max;
    for (auto place = std::make_reverse_iterator(last); place != inItems.rend(); ++place) {
        TrackItem& item = *place->Get();
        if (!IsClipOnTrackOf(item, *inTransition)) continue;
        const TickTime edge = (item.*inGetEdge)();
        if (edge < start) break;
        const TickTime distance = std::max(edge - cut, cut - edge);
        if (edge > end || distance > smallestDistance) continue;
        nearest = &item;
        smallestDistance = distance;
    }
    return ClipTrackItemRef(nearest);
}

}

ClipTrackItemRef TrackItemGroup::FindTransitionOutgoingClipItem(const TrackItem& inTransition) const
{
    return FindClipAtCut(GetTrackItems(), &inTransition, &TrackItem::GetEnd);
}

ClipTrackItemRef TrackItemGroup::FindTransitionIncomingClipItem(const TrackItem& inTransition) const
{
    return FindClipAtCut(GetTrackItems(), &inTransition, &TrackItem::GetStart);
}

void TrackItemGroup::RemoveDanglingTransitions(const TickTime& inStart, const TickTime& inEnd)
{
    // Loops over a copy, because RemoveItem changes the group's own vector on the way.
    for (const TrackItemRef& item : Items(GetTrackItems())) {
        const ClipTrackItemRef clip(item);
        if (!clip) continue;
        const ITrackItemRef head(clip->GetHeadTransition());
        // Both the clip and its transition must start before inStart. With inStart at 100, a clip
        // from 90 whose head starts at 80 loses it, while a clip from 100 whose head starts at 90
        // keeps it.
        if (head && clip->GetStart() < inStart && head->GetStart() < inStart) {
            clip->SetHeadTransition({});
            // The group need not hold the transition, and RemoveItem demands that it does.
            if (FindItem(head)) RemoveItem(head);
        }
        const ITrackItemRef tail(clip->GetTailTransition());
        if (tail && clip->GetEnd() > inEnd && tail->GetEnd() > inEnd) {
            clip->SetTailTransition({});
            if (FindItem(tail)) RemoveItem(tail);
        }
    }
}

void TrackItemGroup::GetSegments(std::vector<Segment>& outSegments) const { GetSegments(AllTrackItems(), outSegments); }

void TrackItemGroup::GetSegments(const TrackItemFilter& inFilter, std::vector<Segment>& outSegments) const
{
    struct Edge {
        TickTime mTime;
        SInt32 mCountChange;
    };
    std::vector<Edge> edges;
    for (const TrackItemRef& item : GetTrackItems()) {
        if (item->GetType() != kTrackItemType_Clip || !inFilter.IncludeTrackItem(*item.Get())) continue;
        edges.push_back({item->GetStart(), +1});
        edges.push_back({item->GetEnd(), -1});
    }
    std::ranges::sort(edges, {}, &Edge::mTime);

    outSegments.clear();
    TickTime start;
    SInt32 count = 0;
    for (const Edge& edge : edges) {
        // Edges at the same time may come in either order, because nothing is put out until the
        // time moves on. Clips from 0 to 100 and from 60 to 150 give 0 to 60 with a count of 1, 60
        // to 100 with 2, and 100 to 150 with 1. A gap has a count of zero and gives no segment.
        if (count > 0 && edge.mTime > start) outSegments.push_back({start, edge.mTime, count});
        start = edge.mTime;
        count += edge.mCountChange;
    }
}

TrackItemGroup::Segment TrackItemGroup::GetSegmentedRange(const TickTime& inTime, const TrackItemFilter& inFilter) const
{
    // Starts with the widest range and narrows it with each clip. A clip that ends at inTime
    // counts as lying before it. With clips from 0 to 50 and from 80 to 120, a time of 60 gives 50
    // to 80 and a count of 0.
    Segment segment{kTime_Zero, kTime_Max, 0};
    for (const TrackItemRef& item : GetTrackItems()) {
        if (item->GetType() != kTrackItemType_Clip || !inFilter.IncludeTrackItem(*item.Get())) continue;
        if (item->GetStart() > inTime) {
            segment.mEnd = std::min(segment.mEnd, item->GetStart());
        } else if (item->GetEnd() <= inTime) {
            segment.mStart = std::max(segment.mStart, item->GetEnd());
        } else {
            segment.mStart = std::max(segment.mStart, item->GetStart());
            segment.mEnd = std::min(segment.mEnd, item->GetEnd());
            ++segment.mCount;
        }
    }
    return segment;
}

void TrackItemGroup::CutItem(const ITrackItemRef& inItemToCut, bool inIncludeFirstPiece,
                             TrackItemInfoList& ioPieces) const
{
    QELCORE_REQUIRE(inItemToCut != NULL);
    QELCORE_REQUIRE(inItemToCut->GetType() == kTrackItemType_Clip);
    const TrackItemRef cutItem(inItemToCut);
    TickTime pieceStart = cutItem->GetStart();
    bool isWanted = inIncludeFirstPiece;
    const auto endPiece = [&](const TickTime& inPieceEnd) {
        // An empty piece returns before isWanted changes, so the first piece is the first one that
        // has a length, even when a clip covers the start of the cut one.
        if (pieceStart >= inPieceEnd) return;
        if (isWanted) {
            ioPieces.emplace_back(pieceStart, cutItem->GetTrackIndex(), kTrackItemType_Clip, cutItem->GetMediaType());
        }
        isWanted = true;
    };
    // Clips of one track do not overlap, so of those that start earlier only the last may reach into the cut one.
    const Items& items = GetTrackItems();
    auto item =
        std::ranges::partition_point(items, [&](const auto& inItem) { return inItem->GetStart() < pieceStart; });
    // Steps back to the last clip on this track that starts earlier. If there is none it stops at
    // the first item, so the loop below has to test the track again.
    while (item != items.begin() && !IsClipOnTrackOf(*(--item)->Get(), *cutItem.Get())) {
    }
    for (; item != items.end() && (*item)->GetStart() < cutItem->GetEnd(); ++item) {
        if (!IsClipOnTrackOf(*item->Get(), *cutItem.Get())) continue;
        endPiece((*item)->GetStart());
        // Never moves back, even if the earlier clip ends before the cut one starts. Clips from 20
        // to 40 and from 60 to 70 over one from 0 to 100 leave pieces that start at 0, 40 and 70.
        pieceStart = std::max(pieceStart, (*item)->GetEnd());
    }
    endPiece(cutItem->GetEnd());
}

void TrackItemGroup::GetRegroupingInfo(TrackItemInfoList& outRegroupingInfo) const
{
    QELCORE_REQUIRE(outRegroupingInfo.empty());
    outRegroupingInfo.reserve(GetTrackItems().size());
    for (const TrackItemRef& item : GetTrackItems()) outRegroupingInfo.emplace_back(item);
}

}
