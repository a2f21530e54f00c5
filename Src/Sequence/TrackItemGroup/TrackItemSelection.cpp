/*
 * Keeps a set of track items together with the links and groups that tie them. Adding a link or
 * group first brings in the items that are lacking and then merges the tie; removing one takes its
 * items out one by one, and RemoveItem loosens a clip's ties as it goes. CloneWithItemCopies also
 * clones the items and points transitions, links and groups at the clones. Join and
 * RemoveUnattachedItems share mAttachedSince, which lets the scan for items off their tracks be
 * skipped when nothing has changed.
 */
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>
#include <qelcore/Debug.h>
#include <unordered_map>
#include <utility>

namespace CV {

/// A link that would be left with one item goes.
static void RemoveFromLink(LinkContainer& ioLinks, const TrackItemRef& inItem)
{
    const LinkRef link = ioLinks.FindLink(inItem);
    if (!link) return;
    // The count is read while the item is still in the link. A link of 3 stays with 2; a link of 2
    // leaves the container first, and the local reference keeps it usable for the call below.
    if (link->GetItemCount() <= 2) ioLinks.RemoveLink(link);
    link->RemoveItem(inItem);
}

TrackItemSelectionRef TrackItemSelection::Create() { return MakeObject<TrackItemSelection>(); }

TrackItemSelectionRef TrackItemSelection::Require(const ITrackItemSelectionRef& inSelection)
{
    QELCORE_REQUIRE(inSelection != NULL);
    TrackItemSelectionRef srcGroupImpl(inSelection);
    QELCORE_REQUIRE(srcGroupImpl != NULL);
    return srcGroupImpl;
}

void TrackItemSelection::AddItem(const ITrackItemRef& inItem)
{
    const TrackItemRef trackItemImpl(inItem);
    QELCORE_REQUIRE(trackItemImpl != NULL);
    TrackItemGroup::AddItem(inItem);
}

void TrackItemSelection::RemoveItem(const ITrackItemRef& inItem)
{
    const TrackItemRef trackItemImpl(inItem);
    QELCORE_REQUIRE(trackItemImpl != NULL);
    const auto place = Locate(*trackItemImpl.Get());
    QELCORE_CONTRACT(place != GetTrackItems().end(), "FindItem(inItem) != NULL",
                     qelcore::config::kInputContractViolation);
    // Erase takes the place away, so the reference is copied out first; the ties below still need
    // the item.
    const TrackItemRef item = *place;
    Erase(place);
    if (item->GetType() != kTrackItemType_Clip) return;

    RemoveFromLink(*this, item);
    // A group has links of its own, so the item leaves those before the group itself. As with
    // links, a group of 3 stays with 2 and a group of 2 goes.
    if (const PersistentGroupRef group = PersistentGroupContainer::FindGroup(item)) {
        RemoveFromLink(*group.Get(), item);
        if (group->GetItemCount() <= 2) PersistentGroupContainer::RemoveGroup(group);
        group->RemoveItem(item);
    }
}

void TrackItemSelection::AddMissingItems(const TrackItemGroup& inItems)
{
    for (const TrackItemRef& item : inItems.GetTrackItems()) {
        if (!Find(*item.Get())) AddItem(item);
    }
}

void TrackItemSelection::RemoveSelectedItems(const TrackItemGroup& inItems)
{
    // A copy, since inItems may be one of the selection's own links or groups.
    for (const TrackItemRef& item : Items(inItems.GetTrackItems())) {
        if (Find(*item.Get())) RemoveItem(item);
    }
}

void TrackItemSelection::AddLink(const ITrackItemGroupRef& inLink)
{
    const LinkRef srcLinkImpl(inLink);
    QELCORE_REQUIRE(srcLinkImpl != NULL);
    QELCORE_REQUIRE(srcLinkImpl->GetItemCount() >= 2);
    // The items come first, so that the merged link names nothing the selection lacks.
    AddMissingItems(*srcLinkImpl.Get());
    MergeLink(srcLinkImpl);
}

void TrackItemSelection::RemoveLink(const ITrackItemGroupRef& inLink)
{
    const LinkRef linkImpl(inLink);
    QELCORE_REQUIRE(linkImpl != NULL);
    // Takes the linked items out of the selection, not just their tie. With a link of three clips,
    // the first RemoveItem leaves 2 in it, the second drops the link, and the third finds none.
    RemoveSelectedItems(*linkImpl.Get());
}

ITrackItemGroupRef TrackItemSelection::FindLink(const ITrackItemRef& inItem, bool inSearchGroups) const
{
    return PersistentGroupContainer::FindLink(inItem, inSearchGroups);
}

void TrackItemSelection::AddGroup(const ITrackItemGroupRef& inGroup)
{
    const PersistentGroupRef srcGroupImpl(inGroup);
    QELCORE_REQUIRE(srcGroupImpl != NULL);
    QELCORE_REQUIRE(srcGroupImpl->GetItemCount() >= 2);
    AddMissingItems(*srcGroupImpl.Get());
    MergeGroup(srcGroupImpl);
}

void TrackItemSelection::RemoveGroup(const ITrackItemGroupRef& inGroup)
{
    const PersistentGroupRef groupImpl(inGroup);
    QELCORE_REQUIRE(groupImpl != NULL);
    RemoveSelectedItems(*groupImpl.Get());
}

ITrackItemGroupRef TrackItemSelection::FindGroup(const ITrackItemRef& inItem) const
{
    return PersistentGroupContainer::FindGroup(inItem);
}

void TrackItemSelection::Clear()
{
    ClearGroups();
    ClearLinks();
    RemoveAllItems();
}

ITrackItemSelectionRef TrackItemSelection::Clone() const
{
    const TrackItemSelectionRef copy = Create();
    copy->CopyLinksAndGroups(*this);
    copy->CopyInit(*this);
    return copy;
}

ITrackItemSelectionRef TrackItemSelection::CloneWithItemCopies() const
{
    // Maps each original to its clone. Transitions, links and groups are all redirected by looking
    // up the original's address here.
    std::unordered_map<const TrackItem*, TrackItemRef> copies;
    for (const TrackItemRef& item : GetTrackItems()) copies.emplace(item.Get(), item->Clone());
    const auto findCopy = [&](const TrackItem* inOriginal) {
        const auto copy = copies.find(inOriginal);
        return copy == copies.end() ? TrackItemRef() : copy->second;
    };

    // A new copy of a clip still names the transitions of the original.
    TrackItemList items;
    items.reserve(copies.size());
    for (const auto& [original, copy] : copies) {
        items.emplace_back(copy);
        const ClipTrackItemRef clip(copy);
        if (!clip) continue;
        // A transition outside the selection has no clone, so findCopy gives an empty reference
        // and the copied clip is left without it.
        clip->SetHeadTransition(ITransitionTrackItemRef(findCopy(TrackItemRef(clip->GetHeadTransition()).Get())));
        clip->SetTailTransition(ITransitionTrackItemRef(findCopy(TrackItemRef(clip->GetTailTransition()).Get())));
    }

    const TrackItemSelectionRef clipboard = Create();
    clipboard->PropertiesImpl::CopyInit(*this);
    clipboard->AddItems(items);
    // Outdated ties are dropped from a scratch selection, since this const method must leave its
    // own lists alone. What remains is copied on with each item swapped for its clone.
    const TrackItemSelectionRef tied = Create();
    tied->CopyLinksAndGroups(*this);
    tied->DropOutdatedLinksAndGroups();
    clipboard->CopyLinksAndGroups(*tied.Get(), [&](const TrackItem& inItem) { return findCopy(&inItem); });
    return clipboard;
}

void TrackItemSelection::Join(TrackItem& inItem)
{
    inItem.GetMemberships().NoteSelected();
    // Zero makes the next RemoveUnattachedItems look through the items, even if nothing was
    // detached in the meantime.
    if (!inItem.IsAttached()) mAttachedSince = 0;
}

// Every edit calls this for the current selection, which may be the whole film.
void TrackItemSelection::RemoveUnattachedItems()
{
    RemoveUnattachedGroupsAndLinks();
    const UInt64 detachments = GroupMemberships::GetDetachmentCount();
    // If the last scan stored 7 and the count is still 7, no item can have left its track and the
    // scan is skipped. At 8, or after Join has reset the field to 0, the items are scanned and the
    // new count is kept.
    if (std::exchange(mAttachedSince, detachments) != detachments) RemoveUnattachedGroupItems();
}

}
