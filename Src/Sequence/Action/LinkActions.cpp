/*
 * Links, unlinks, groups and ungroups clips of a sequence, using the shared steps of LinkSteps. A
 * link lies either in the sequence or in the group that holds its clips, and grouping or
 * ungrouping moves it between the two. The commits look links and groups up again between steps,
 * so a step has to take effect before the next lookup.
 */
#include "LinkSteps.h"
#include <Core/CompoundAction.h>
#include <map>
#include <unordered_set>

namespace CV {

void SequenceLinkItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    QELCORE_ASSERT(mSequence->FindLink(mGroup->GetHeadItem(), /*inSearchGroups=*/true) == NULL,
                   "A linked item is linked again.");
    const LinkRef link = Link::Create();
    // A copy is walked because LeaveLink can change the list of a link. The assertion above looks
    // at the head item alone; any other item quits its old link here before it joins the new one.
    for (const TrackItemRef& item : TrackItems(mGroup->GetTrackItems())) {
        if (!mSequence->IsOwnItem(*item.Get())) continue;
        LeaveLink(mSequence, item, inTransaction);
        GroupAddItemAction(link, item).Commit(inTransaction);
        AnnounceLinkChange(item, inTransaction);
    }
    GroupAddLinkAction(mSequence, link).Commit(inTransaction);
}

/// The clips of the sequence among these, and all that their links and groups lead to.
static TrackItems FindConnectedClips(const Sequence& inSequence, const TrackItemGroup& inItems)
{
    TrackItems clips;
    std::unordered_set<const TrackItem*> seenClips;
    std::unordered_set<const TrackItemGroup*> seenGroups;
    // Takes links and groups alike. An item counts once, and only if it is a clip of this
    // sequence; a lookup that found nothing passes null and is ignored.
    const auto addClipsOf = [&](const TrackItemGroup* inGroup) {
        if (!inGroup || !seenGroups.insert(inGroup).second) return;
        for (const TrackItemRef& item : inGroup->GetTrackItems())
            if (item->GetType() == kTrackItemType_Clip && inSequence.IsOwnItem(*item.Get()) &&
                seenClips.insert(item.Get()).second)
                clips.push_back(item);
    };
    addClipsOf(&inItems);
    // The list grows while it is walked, hence the index instead of iterators. With A selected, A
    // linked to B and B grouped with C, A brings in B and B then brings in C.
    for (std::size_t index = 0; index < clips.size(); ++index) {
        addClipsOf(inSequence.FindGroup(clips[index]).Get());
        addClipsOf(inSequence.FindLink(clips[index], /*inSearchGroups=*/true).Get());
    }
    return clips;
}

void SequenceGroupItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    TrackItems clips = FindConnectedClips(*mSequence.Get(), *mGroup.Get());
    PersistentGroupRef first;
    for (const TrackItemRef& clip : clips) {
        // Looked up afresh for each clip, as a clip of a group just dissolved has none any more.
        // With clips in G1, in G2 and in no group, G2 is dissolved, and GroupClips then adds its
        // clips and the free ones to G1.
        const PersistentGroupRef group = mSequence->FindGroup(clip);
        if (!first) first = group;
        else if (group && group != first) DissolveGroup(mSequence, group, inTransaction);
    }
    std::ranges::sort(clips, TrackItemLess());
    GroupClips(mSequence, std::move(clips), inTransaction);
}

void Regrouping::Commit(const SequenceRef& inSequence, const ITransactionRef& inTransaction) const
{
    // Links come first, since GroupClips moves a link into the group once all its clips are there.
    // A link made afterwards would stay in the sequence.
    for (const TrackItemInfoList& list : mLinks)
        SequenceLinkItemsAction{inSequence, FindListedClips(*inSequence.Get(), list)}.Commit(inTransaction);
    for (const TrackItemInfoList& list : mGroups)
        GroupClips(inSequence, FindListedClips(*inSequence.Get(), list)->GetTrackItems(), inTransaction);
}

namespace {

/// Dissolves the sequence's link that holds the first item of mLink, which may be a selection's copy. A link that a
/// group keeps is refused.
struct SequenceUnlinkItemsAction {
    RequiredSequence mSequence;
    LinkRef mLink;

    void Commit(const ITransactionRef& inTransaction) const
    {
        const LinkRef link = mSequence->FindLink(mLink->GetHeadItem(), /*inSearchGroups=*/false);
        QELCORE_ASSERT(link != NULL, "The sequence has no such link, or a group keeps it.");
        DissolveLink(mSequence, link, inTransaction);
    }
};

void LeaveGroup(const SequenceRef& inSequence, const PersistentGroupRef& inGroup, const TrackItemList& inItems,
                const ITransactionRef& inTransaction)
{
    const TrackItemGroupRef leaving = TrackItemGroup::Create(); // each once
    leaving->AddItems(inItems);
    // True if fewer than two would stay: a group of 4 that loses 3 is dissolved, one of 5 keeps 2.
    if (inGroup->GetItemCount() < leaving->GetItemCount() + 2) return DissolveGroup(inSequence, inGroup, inTransaction);
    // Once a link has moved, the group no longer finds it for its other items, so it moves once.
    for (const TrackItemRef& item : leaving->GetTrackItems())
        if (const LinkRef link = inGroup->FindLink(item)) MoveLink(link, inGroup, inSequence, inTransaction);
    RemoveFromGroup(inGroup, leaving->GetTrackItems(), inTransaction);
}

/// The clips leave their groups, together with those linked to them; the links go back to the sequence. A group that
/// would keep a single clip is dissolved.
struct SequenceUngroupItemsAction {
    RequiredSequence mSequence;
    TrackItemGroupRef mGroup;

    void Commit(const ITransactionRef& inTransaction) const
    {
        // The first pass collects what leaves each group before anything changes. Two linked clips
        // that are both selected add their link's items twice, which LeaveGroup evens out. In the
        // second pass a clip whose group was dealt with has no group any more, so each group is
        // handled once.
        const ClipTrackItemList clips = GetClipsOf(*mGroup.Get());
        std::map<PersistentGroupRef, TrackItemList> leaving;
        for (const ClipTrackItemRef& clip : clips) {
            const PersistentGroupRef group = mSequence->FindGroup(clip);
            if (!group) continue;
            TrackItemList& items = leaving[group];
            if (const LinkRef link = group->FindLink(clip))
                items.insert(items.end(), link->GetTrackItems().begin(), link->GetTrackItems().end());
            else items.push_back(clip);
        }
        for (const ClipTrackItemRef& clip : clips)
            if (const PersistentGroupRef group = mSequence->FindGroup(clip))
                LeaveGroup(mSequence, group, leaving[group], inTransaction);
    }
};

}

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
    return mSequence.CreateLinkItemsAction(ITrackItemGroupRef(inSelection));
}

IActionRef SequenceEditor::CreateUnlinkItemsAction(const ITrackItemGroupRef& inLink)
{
    QELCORE_REQUIRE(inLink != NULL);
    // An interface that is not a link converts to null and is refused below.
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
    // One clip will do, since its group and its linked clips are looked up at commit.
    QELCORE_REQUIRE(groupImpl->GetItemCount() >= 1);
    return CreateAction(SequenceUngroupItemsAction{&mSequence, groupImpl});
}

IActionRef Sequence::CreateSortGroupsAction(bool inSortOnDo, bool inSortOnUndo)
{
    // The current selection has groups of its own, which are sorted under the same flags.
    return CompoundAction::Create({PersistentGroupContainer::CreateSortGroupsAction(inSortOnDo, inSortOnUndo),
                                   mCurrentSelection->CreateSortGroupsAction(inSortOnDo, inSortOnUndo)});
}

}
