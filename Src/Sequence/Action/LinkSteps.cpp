#include "LinkSteps.h"

namespace CV {

static TrackItemGroupRef GatherAttached(const TrackItems& inItems)
{
    const TrackItemGroupRef attached = TrackItemGroup::Create();
    for (const TrackItemRef& item : inItems)
        if (item->IsAttached()) attached->AddItem(item);
    return attached;
}

TrackItemGroupRef FindListedClips(const Sequence& inSequence, const TrackItemInfoList& inList)
{
    const TrackItemGroupRef clips = TrackItemGroup::Create();
    for (const TrackItemInfo& itemInfo : inList) {
        const ITrackItemRef item = inSequence.FindTrackItemFromInfo(itemInfo);
        QELCORE_ASSERT(item->GetType() == kTrackItemType_Clip, "No clip lies where an edit expected a piece.");
        QELCORE_ASSERT(item->GetStart() == itemInfo.mStart, "A piece starts elsewhere than its edit expected.");
        clips->AddItem(item);
    }
    return clips;
}

void AnnounceItemInfo(const Sequence& inSequence, const TrackItem& inItem, const ITransactionRef& inTransaction)
{
    TrackInfoChangedAction{inSequence.GetClipTrack(inItem), {inItem.GetStart(), inItem.GetEnd()}}.Commit(inTransaction);
}

void AnnounceLinkChange(const Sequence& inSequence, const TrackItemRef& inItem, const ITransactionRef& inTransaction)
{
    TrackItemLinkStatusChangedAction{inItem}.Commit(inTransaction);
    AnnounceItemInfo(inSequence, *inItem.Get(), inTransaction);
}

static void RemoveFromLink(const Sequence& inSequence, const LinkRef& inLink, const TrackItemRef& inItem,
                           const ITransactionRef& inTransaction)
{
    GroupRemoveItemAction(inLink, inItem).Commit(inTransaction);
    AnnounceLinkChange(inSequence, inItem, inTransaction);
}

void DissolveLink(const Sequence& inSequence, const LinkContainerRef& inContainer, const LinkRef& inLink,
                  const ITransactionRef& inTransaction)
{
    GroupRemoveLinkAction(inContainer, inLink).Commit(inTransaction);
    for (const TrackItemRef& item : TrackItems(inLink->GetTrackItems()))
        RemoveFromLink(inSequence, inLink, item, inTransaction);
}

void LeaveLink(const SequenceRef& inSequence, const TrackItemRef& inItem, const ITransactionRef& inTransaction)
{
    const LinkRef link = inSequence->FindLink(inItem, /*inSearchGroups=*/true);
    if (!link) return;
    const bool isInGroup = !inSequence->FindLink(inItem, /*inSearchGroups=*/false);
    const LinkContainerRef container = isInGroup ? LinkContainerRef(inSequence->FindGroup(inItem)) : inSequence;
    CommitEdit(inSequence, inTransaction, [&] {
        if (link->GetItemCount() > 2) RemoveFromLink(*inSequence.Get(), link, inItem, inTransaction);
        else DissolveLink(*inSequence.Get(), container, link, inTransaction);
    });
}

void MoveLink(const Sequence& inSequence, const LinkRef& inLink, const LinkContainerRef& inFrom,
              const LinkContainerRef& inTo, const ITransactionRef& inTransaction)
{
    GroupRemoveLinkAction(inFrom, inLink).Commit(inTransaction);
    GroupAddLinkAction(inTo, inLink).Commit(inTransaction);
    for (const TrackItemRef& item : inLink->GetTrackItems()) AnnounceLinkChange(inSequence, item, inTransaction);
}

void DissolveGroup(const SequenceRef& inSequence, const PersistentGroupRef& inGroup,
                   const ITransactionRef& inTransaction)
{
    GroupRemoveGroupAction(inSequence, inGroup).Commit(inTransaction);
    std::vector<LinkRef> links;
    inGroup->GetLinks(links);
    for (const LinkRef& link : links) MoveLink(*inSequence.Get(), link, inGroup, inSequence, inTransaction);
    for (const TrackItemRef& item : TrackItems(inGroup->GetTrackItems())) {
        GroupRemoveItemAction(inGroup, item).Commit(inTransaction);
        TrackItemGroupStatusChangedAction{item}.Commit(inTransaction);
    }
}

void RestoreLink(const SequenceRef& inSequence, const TrackItems& inItems, const ITransactionRef& inTransaction)
{
    const TrackItemGroupRef attached = GatherAttached(inItems);
    if (attached->GetItemCount() >= 2) SequenceLinkItemsAction{inSequence, attached}.Commit(inTransaction);
}

void RestoreGroup(const SequenceRef& inSequence, const TrackItems& inItems, const ITransactionRef& inTransaction)
{
    const TrackItemGroupRef attached = GatherAttached(inItems);
    if (attached->GetItemCount() >= 2) SequenceGroupItemsAction{inSequence, attached}.Commit(inTransaction);
}

}
