#include "LinkSteps.h"
#include <map>
#include <unordered_set>

namespace CV {

void SequenceLinkItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    QELCORE_ASSERT(mSequence->FindLink(mGroup->GetHeadItem(), /*inSearchGroups=*/true) == NULL,
                   "A linked item is linked again.");
    const LinkRef link = Link::Create();
    for (const TrackItemRef& item : TrackItems(mGroup->GetTrackItems())) {
        if (!mSequence->IsOwnItem(*item.Get())) continue;
        LeaveLink(mSequence, item, inTransaction);
        GroupAddItemAction(link, item).Commit(inTransaction);
        AnnounceLinkChange(item, inTransaction);
    }
    GroupAddLinkAction(mSequence, link).Commit(inTransaction);
}

void SequenceUnlinkItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    const LinkRef link = mSequence->FindLink(mLink->GetHeadItem(), /*inSearchGroups=*/false);
    QELCORE_ASSERT(link != NULL, "The sequence has no such link, or a group keeps it.");
    DissolveLink(mSequence, link, inTransaction);
}

/// The clips of the sequence among these, and all that their links and groups lead to.
static TrackItems FindConnectedClips(const Sequence& inSequence, const TrackItemGroup& inItems)
{
    TrackItems clips;
    std::unordered_set<const TrackItem*> seenClips;
    std::unordered_set<const TrackItemGroup*> seenGroups;
    const auto addClipsOf = [&](const TrackItemGroup* inGroup) {
        if (!inGroup || !seenGroups.insert(inGroup).second) return;
        for (const TrackItemRef& item : inGroup->GetTrackItems())
            if (item->GetType() == kTrackItemType_Clip && inSequence.IsOwnItem(*item.Get()) &&
                seenClips.insert(item.Get()).second)
                clips.push_back(item);
    };
    addClipsOf(&inItems);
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
        const PersistentGroupRef group = mSequence->FindGroup(clip);
        if (!first) first = group;
        else if (group && group != first) DissolveGroup(mSequence, group, inTransaction);
    }
    std::ranges::sort(clips, TrackItemLess());
    GroupClips(mSequence, std::move(clips), inTransaction);
}

static void LeaveGroup(const SequenceRef& inSequence, const PersistentGroupRef& inGroup, const TrackItemList& inItems,
                       const ITransactionRef& inTransaction)
{
    const TrackItemGroupRef leaving = TrackItemGroup::Create(); // each once
    leaving->AddItems(inItems);
    if (inGroup->GetItemCount() < leaving->GetItemCount() + 2) return DissolveGroup(inSequence, inGroup, inTransaction);
    for (const TrackItemRef& item : leaving->GetTrackItems())
        if (const LinkRef link = inGroup->FindLink(item)) MoveLink(link, inGroup, inSequence, inTransaction);
    RemoveFromGroup(inGroup, leaving->GetTrackItems(), inTransaction);
}

void SequenceUngroupItemsAction::Commit(const ITransactionRef& inTransaction) const
{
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

void SequenceLinkItemInfosAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const TrackItemInfoList& list : mItemInfoLists)
        SequenceLinkItemsAction{mSequence, FindListedClips(*mSequence.Get(), list)}.Commit(inTransaction);
}

void SequenceGroupItemInfosAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const TrackItemInfoList& list : mItemInfoLists)
        GroupClips(mSequence, FindListedClips(*mSequence.Get(), list)->GetTrackItems(), inTransaction);
}

}
