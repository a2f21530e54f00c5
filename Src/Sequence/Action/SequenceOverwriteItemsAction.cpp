/*
 * Overwrites the tracks with new clips, then attaches the new transitions to the clips around
 * their cuts. Clips that get split are looked up beforehand, and their pieces are linked and
 * grouped again at the end.
 */
#include "SequenceSteps.h"
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <set>

namespace CV {
namespace {

// Subtracts the earlier start from the later one, so the order of the pieces does not matter.
TickTime GetDistance(const TrackItemInfo& inPiece, const TrackItemInfo& inOther)
{
    return std::max(inPiece.mStart, inOther.mStart) - std::min(inPiece.mStart, inOther.mStart);
}

/// The first piece of each clip stays in the link, and the later ones are linked anew: the clip with the fewest
/// pieces leads, and of each other clip the nearest piece joins.
void ListLinkedPieces(const TrackItemGroup& inNewItems, const Link& inLink, TrackItemInfoTable& ioLinks)
{
    std::vector<TrackItemInfoList> pieces;
    for (const TrackItemRef& clip : inLink.GetTrackItems())
        inNewItems.CutItem(clip, /*inIncludeFirstPiece=*/false, pieces.emplace_back());
    // Taking the shortest list as leader means that no other list runs empty below. With one and
    // two later pieces, one new link arises and the surplus piece stays out of it.
    const auto fewest = std::ranges::min_element(pieces, {}, &TrackItemInfoList::size);
    const TrackItemInfoList leaders = std::move(*fewest);
    pieces.erase(fewest);

    for (const TrackItemInfo& leader : leaders) {
        TrackItemInfoList& link = ioLinks.emplace_back(TrackItemInfoList{leader});
        for (TrackItemInfoList& others : pieces) {
            const auto nearest = std::ranges::min_element(
                others, {}, [&](const TrackItemInfo& inPiece) { return GetDistance(inPiece, leader); });
            // For a leader at 100 and pieces at 40 and 110, the distances are 60 and 10, so the
            // second joins. It is then erased, so no piece enters two links.
            link.push_back(*nearest);
            others.erase(nearest);
        }
    }
}

/// What becomes of the links and groups of the clips that the new ones will split.
Regrouping ListPieces(const Sequence& inSequence, const TrackItemGroup& inNewItems, const ClipTrackItemList& inNewClips)
{
    Regrouping pieces;
    std::set<const ClipItemGroup*> listed;
    std::set<const TrackItem*> splitClips;
    for (const ClipTrackItemRef& clip : inNewClips) {
        const ClipTrackRef track = inSequence.GetClipTrack(*clip.Get());
        const ClipTrackItemRef split = FindClipAround(*track.Get(), clip->GetStart(), clip->GetEnd());
        if (!split) continue;
        const LinkRef link = inSequence.FindLink(split, /*inSearchGroups=*/true);
        // A link is handled once, even if several of its clips are split, since ListLinkedPieces
        // covers all of them.
        if (link && listed.insert(link.Get()).second) ListLinkedPieces(inNewItems, *link.Get(), pieces.mLinks);
        // Several new clips may split the same clip. Its pieces are still listed once, as CutItem
        // works with all the new items.
        if (!inSequence.FindGroup(split) || !splitClips.insert(split.Get()).second) continue;
        inNewItems.CutItem(split, /*inIncludeFirstPiece=*/true, pieces.mGroups.emplace_back());
    }
    return pieces;
}

void AttachTransition(const SequenceRef& inSequence, const TransitionTrackItemRef& inTransition,
                      const ITransactionRef& inTransaction)
{
    const ClipTrackRef track = inSequence->GetClipTrack(*inTransition.Get());
    const TickTime cut = GetCut(*inTransition.Get());
    ClipTrackItemRef outgoing, incoming;
    // For a cut at 500 the outgoing clip is sought at 499, one tick before, because at 500 the
    // incoming one begins. At time zero nothing can lie before the cut.
    if (inTransition->HasOutgoingClip() && cut > kTime_Zero)
        outgoing = FindClip(*track.Get(), cut - TickTime::TicksToTime(1));
    if (inTransition->HasIncomingClip()) incoming = FindClip(*track.Get(), cut);
    // A clip that merely runs across the cut, or stops short of it, does not meet the transition
    // there and is dropped.
    if (outgoing && outgoing->GetEnd() != cut) outgoing.Clear();
    if (incoming && incoming->GetStart() != cut) incoming.Clear();

    // One that comes without its clips goes to the clip on which it starts.
    if (!outgoing && !incoming && FindClip(*track.Get(), inTransition->GetStart())) {
        outgoing = ClipTrackItemRef(track->GetTransitionOutgoingClipItem(inTransition));
        incoming = ClipTrackItemRef(track->GetTransitionIncomingClipItem(inTransition));
    }
    // Without a clip on either side the transition is not added.
    if (outgoing || incoming)
        SequenceAddTransitionAction{inSequence, inTransition, {outgoing, incoming}}.Commit(inTransaction);
}

}

void SequenceOverwriteItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackItemList clips = GetClipsOf(*mGroup.Get());
    TrackItemList transitions;
    mGroup->GetItems(kTrackItemType_Transition, transitions);
    // Has to come before the overwrite, while the old clips are still whole.
    const Regrouping pieces = ListPieces(*mSequence.Get(), *mGroup.Get(), clips);
    CommitEdit(mSequence, inTransaction, [&] {
        for (const ClipTrackItemRef& clip : clips)
            ClipTrackOverwriteItemAction{mSequence->GetClipTrack(*clip.Get()), clip}.Commit(inTransaction);
        // Transitions wait until all clips are placed, as their neighbours are searched for on the
        // tracks.
        for (const ITrackItemRef& transition : transitions)
            AttachTransition(mSequence, TransitionTrackItemRef(transition), inTransaction);
    });
    pieces.Commit(mSequence, inTransaction);
}

}
