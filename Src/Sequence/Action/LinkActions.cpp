#include "LinkSteps.h"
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

static void LeaveGroup(const SequenceRef& inSequence, const PersistentGroupRef& inGroup, const TrackItemRef& inClip,
                       const ITransactionRef& inTransaction)
{
    const LinkRef link = inGroup->FindLink(inClip);
    const TrackItems leaving = link ? link->GetTrackItems() : TrackItems{inClip};
    if (inGroup->GetItemCount() < leaving.size() + 2) return DissolveGroup(inSequence, inGroup, inTransaction);
    if (link) MoveLink(link, inGroup, inSequence, inTransaction);
    for (const TrackItemRef& item : leaving) {
        GroupRemoveItemAction(inGroup, item).Commit(inTransaction);
        AnnounceGroupChange(item, inTransaction);
    }
}

void SequenceUngroupItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const ClipTrackItemRef& clip : GetClipsOf(*mGroup.Get()))
        if (const PersistentGroupRef group = mSequence->FindGroup(clip))
            LeaveGroup(mSequence, group, clip, inTransaction);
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
