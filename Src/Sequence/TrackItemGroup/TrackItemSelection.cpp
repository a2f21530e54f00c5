#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>
#include <map>
#include <qelcore/Debug.h>

namespace CV {

/// A link that would be left with one item goes.
static void RemoveFromLink(LinkContainer& ioLinks, const TrackItemRef& inItem)
{
    const LinkRef link = ioLinks.FindLink(inItem);
    if (!link) return;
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
    const TrackItemRef item = *place;
    Erase(place);
    if (item->GetType() != kTrackItemType_Clip) return;

    RemoveFromLink(*this, item);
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
    AddMissingItems(*srcLinkImpl.Get());
    MergeLink(srcLinkImpl);
}

void TrackItemSelection::RemoveLink(const ITrackItemGroupRef& inLink)
{
    const LinkRef linkImpl(inLink);
    QELCORE_REQUIRE(linkImpl != NULL);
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
    TrackItemList itemCopies;
    itemCopies.reserve(mTrackItems.size());
    std::map<const ITransitionTrackItem*, ITransitionTrackItemRef> transitions;
    for (const TrackItemRef& item : GetTrackItems()) {
        itemCopies.push_back(item->Clone());
        if (const ITransitionTrackItemRef transition(item); transition)
            transitions[transition.Get()] = ITransitionTrackItemRef(itemCopies.back());
    }
    for (const ITrackItemRef& item : itemCopies) {
        const ClipTrackItemRef clip(item);
        if (!clip) continue;
        const auto find = [&](const ITransitionTrackItemRef& inOriginal) {
            const auto found = transitions.find(inOriginal.Get());
            return found == transitions.end() ? ITransitionTrackItemRef() : found->second;
        };
        clip->SetHeadTransition(find(clip->GetHeadTransition()));
        clip->SetTailTransition(find(clip->GetTailTransition()));
    }

    const TrackItemSelectionRef copy = Create();
    copy->PropertiesImpl::CopyInit(*this);
    copy->AddItems(itemCopies);
    copy->CopyTrueLinksAndGroups(*this);
    copy->RemapLinksAndGroups(*copy.Get());
    return copy;
}

void TrackItemSelection::RemoveUnattachedItems()
{
    RemoveUnattachedGroupsAndLinks();
    RemoveUnattachedGroupItems();
}

void TrackItemSelection::Sort() { PersistentGroupContainer::Sort(); }

}
