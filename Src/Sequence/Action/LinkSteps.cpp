/*
 * Supplies the shared steps that tie clips together and take ties apart. Changes of membership are
 * announced clip by clip after the step that makes them. A link has one holder at a time, the
 * sequence or a group, so MoveLink takes it from one before giving it to the other. TieNewClips
 * builds on these steps to repeat the ties of another container on the clips of a sequence.
 */
#include "LinkSteps.h"
#include <algorithm>

namespace CV {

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

template <class StatusChangedAction>
static void AnnounceChange(const TrackItemRef& inItem, const ITransactionRef& inTransaction)
{
    // An item on no track has no track to notify, and the second message needs one.
    if (!inItem->IsAttached()) return;
    StatusChangedAction{inItem}.Commit(inTransaction);
    TrackInfoChangedAction{inItem->GetClipTrack(), {inItem->GetStart(), inItem->GetEnd()}}.Commit(inTransaction);
}

void AnnounceLinkChange(const TrackItemRef& inItem, const ITransactionRef& inTransaction)
{
    AnnounceChange<TrackItemLinkStatusChangedAction>(inItem, inTransaction);
}

void AnnounceGroupChange(const TrackItemRef& inItem, const ITransactionRef& inTransaction)
{
    AnnounceChange<TrackItemGroupStatusChangedAction>(inItem, inTransaction);
}

static void RemoveFromLink(const LinkRef& inLink, const TrackItems& inItems, const ITransactionRef& inTransaction)
{
    GroupRemoveItemsAction{inLink, inItems}.Commit(inTransaction);
    for (const TrackItemRef& item : inItems) AnnounceLinkChange(item, inTransaction);
}

void RemoveFromGroup(const PersistentGroupRef& inGroup, const TrackItems& inItems, const ITransactionRef& inTransaction)
{
    GroupRemoveItemsAction{inGroup, inItems}.Commit(inTransaction);
    for (const TrackItemRef& item : inItems) AnnounceGroupChange(item, inTransaction);
}

void DissolveLink(const LinkContainerRef& inContainer, const LinkRef& inLink, const ITransactionRef& inTransaction)
{
    GroupRemoveLinkAction(inContainer, inLink).Commit(inTransaction);
    // The copy is needed: the removal empties the link's own list, and the announcements still
    // have to run over the items.
    RemoveFromLink(inLink, TrackItems(inLink->GetTrackItems()), inTransaction);
}

void LeaveLink(const SequenceRef& inSequence, const TrackItemRef& inItem, const ITransactionRef& inTransaction)
{
    const LinkRef link = inSequence->FindLink(inItem, /*inSearchGroups=*/true);
    if (!link) return;
    // A link found only when groups are searched is kept by the item's group, which is then the
    // container to remove it from. A link of three loses the item and stays; a link of two is
    // dissolved.
    const bool isInGroup = !inSequence->FindLink(inItem, /*inSearchGroups=*/false);
    const LinkContainerRef container = isInGroup ? LinkContainerRef(inSequence->FindGroup(inItem)) : inSequence;
    if (link->GetItemCount() > 2) RemoveFromLink(link, {inItem}, inTransaction);
    else DissolveLink(container, link, inTransaction);
}

void MoveLink(const LinkRef& inLink, const LinkContainerRef& inFrom, const LinkContainerRef& inTo,
              const ITransactionRef& inTransaction)
{
    GroupRemoveLinkAction(inFrom, inLink).Commit(inTransaction);
    GroupAddLinkAction(inTo, inLink).Commit(inTransaction);
    for (const TrackItemRef& item : inLink->GetTrackItems()) AnnounceLinkChange(item, inTransaction);
}

void DissolveGroup(const SequenceRef& inSequence, const PersistentGroupRef& inGroup,
                   const ITransactionRef& inTransaction)
{
    GroupRemoveGroupAction(inSequence, inGroup).Commit(inTransaction);
    // The links are collected first because MoveLink changes what the group holds. They go back to
    // the sequence before the group loses its items.
    std::vector<LinkRef> links;
    inGroup->GetLinks(links);
    for (const LinkRef& link : links) MoveLink(link, inGroup, inSequence, inTransaction);
    RemoveFromGroup(inGroup, TrackItems(inGroup->GetTrackItems()), inTransaction);
}

void GroupClips(const SequenceRef& inSequence, TrackItems inClips, const ITransactionRef& inTransaction)
{
    PersistentGroupRef group;
    // Clips already in a group drop out of the list, and the first group found takes in the rest.
    // A clip in a second group stays there, so a caller that wants a single group dissolves the
    // others first, as SequenceGroupItemsAction does.
    std::erase_if(inClips, [&](const TrackItemRef& inClip) {
        const PersistentGroupRef present = inSequence->FindGroup(inClip);
        if (!group) group = present;
        return present != NULL;
    });
    const bool isNew = !group;
    if (isNew) group = PersistentGroup::Create();
    for (const TrackItemRef& clip : inClips) {
        GroupAddItemAction(group, clip).Commit(inTransaction);
        AnnounceGroupChange(clip, inTransaction);
    }

    const auto isInGroup = [&](const TrackItemRef& inItem) { return group->Holds(*inItem.Get()); };
    for (const TrackItemRef& clip : inClips) {
        const LinkRef link = inSequence->FindLink(clip, /*inSearchGroups=*/false);
        // A link with a clip outside the group stays with the sequence. For the second clip of a
        // moved link the lookup above finds nothing, so the link moves once.
        if (link && std::ranges::all_of(link->GetTrackItems(), isInGroup))
            MoveLink(link, inSequence, group, inTransaction);
    }
    // The action is created this late because its check requires the group to have two items by
    // now.
    if (isNew) inSequence->CreateAddGroupAction(group)->Commit(inTransaction);
}

static void LinkNewClips(const SequenceRef& inSequence, const LinkContainer& inTies,
                         const ITransactionRef& inTransaction)
{
    std::vector<LinkRef> links;
    inTies.GetLinks(links);
    for (const LinkRef& link : links)
        if (!link->IsUnattached()) SequenceLinkItemsAction{inSequence, link}.Commit(inTransaction);
}

void TieNewClips(const SequenceRef& inSequence, const PersistentGroupContainer& inTies,
                 const ITransactionRef& inTransaction)
{
    // Links come before groups: SequenceGroupItemsAction follows them to connected clips, and
    // GroupClips moves them into the group. Ties with fewer than two clips on a track are passed
    // over.
    LinkNewClips(inSequence, inTies, inTransaction);
    std::vector<PersistentGroupRef> groups;
    inTies.GetGroups(groups);
    for (const PersistentGroupRef& group : groups) {
        LinkNewClips(inSequence, *group.Get(), inTransaction);
        if (!group->IsUnattached()) SequenceGroupItemsAction{inSequence, group}.Commit(inTransaction);
    }
}

}
