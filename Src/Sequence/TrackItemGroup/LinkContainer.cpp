/*
 * Keeps links in a list of item groups that is searched by clip item. Adding and merging both look
 * up the head item first, and both clean-ups take links out through RemoveLink, which insists that
 * the link is there.
 */
#include <Sequence/TrackItemGroup/LinkContainer.h>
#include <qelcore/Debug.h>

namespace CV {

void LinkContainer::GetLinks(std::vector<LinkRef>& outLinks) const { outLinks = mLinks.GetAllAs<Link>(); }

LinkRef LinkContainer::FindLink(const ITrackItemRef& inTrackItem) const
{
    return static_cast<Link*>(mLinks.Find(inTrackItem));
}

void LinkContainer::AddLink(const LinkRef& inLink)
{
    QELCORE_REQUIRE(inLink != NULL);
    QELCORE_REQUIRE(inLink->GetTrackItems().size() >= 2);
    QELCORE_ASSERT(FindLink(inLink->GetHeadItem()) == NULL, "The link's first item is in another link already.");
    mLinks.Add(inLink);
}

void LinkContainer::RemoveLink(const LinkRef& inLink)
{
    QELCORE_REQUIRE(inLink != NULL);
    if (mLinks.Remove(*inLink.Get())) return;
    QELCORE_REQUIRE(!"Trying to remove a non-existing link from a persistent group");
}

void LinkContainer::MergeLink(const LinkRef& inLink)
{
    QELCORE_REQUIRE(inLink != NULL);
    QELCORE_REQUIRE(inLink->GetItemCount() >= 2);
    const LinkRef stored = FindLink(inLink->GetHeadItem());
    // If the head item is in a stored link, that one grows. Otherwise a new link is filled first
    // and added last, because AddLink demands two items.
    const LinkRef target = stored ? stored : Link::Create();
    target->MergeItems(*inLink.Get());
    if (!stored) AddLink(target);
}

void LinkContainer::DropOutdatedLinks()
{
    for (const LinkRef& link : mLinks.GetAllAs<Link>())
        if (!link->AgreesWithDocument()) RemoveLink(link);
}

void LinkContainer::RemoveUnattachedLinks()
{
    while (const LinkRef link = TakeTouchedLink()) {
        if (link->IsUnattached()) {
            RemoveLink(link);
            // Emptied only after the removal, since RemoveLink may have to find the link by its
            // head item.
            link->RemoveAllItems();
        } else {
            link->RemoveUnattachedGroupItems();
        }
    }
}

void LinkContainer::Serialize(StoredPart& ioPart)
{
    if (StoredPart section = ioPart.Section("LinkContainer")) mLinks.Serialize<Link>(section, "Links", "Link");
}

}
