/*
 * Keeps a list of persistent groups beside the links inherited from LinkContainer, and carries
 * copying, cleaning up, storing and repair through to both. A link stands either in the container
 * itself or inside a group, so a full search asks the container first and then the item's group.
 * When a group is dropped as outdated, clones of its links move up into the container.
 */
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <qelcore/Debug.h>

namespace CV {

namespace {

// Makes a filter of any callable, so that RepairAfterLoad can pass lambdas. Test is deduced from
// the constructor's argument.
template <class Test> class ItemsThat : public TrackItemFilter {
public:
    explicit ItemsThat(Test inTest) : mTest(inTest) {}
    bool IncludeTrackItem(const TrackItem& inTrackItem) const override { return mTest(inTrackItem); }

private:
    Test mTest;
};

}

void PersistentGroupContainer::GetGroups(std::vector<PersistentGroupRef>& outGroups) const
{
    outGroups = mGroups.GetAllAs<PersistentGroup>();
}

PersistentGroupRef PersistentGroupContainer::FindGroup(const ITrackItemRef& inTrackItem) const
{
    return static_cast<PersistentGroup*>(mGroups.Find(inTrackItem));
}

LinkRef PersistentGroupContainer::FindLink(const ITrackItemRef& inTrackItem, bool inSearchGroups) const
{
    if (LinkRef link = FindLink(inTrackItem); link || !inSearchGroups) return link;
    const PersistentGroupRef group = FindGroup(inTrackItem);
    return group ? group->FindLink(inTrackItem) : LinkRef();
}

void PersistentGroupContainer::AddGroup(const PersistentGroupRef& inGroup)
{
    QELCORE_REQUIRE(inGroup != NULL);
    QELCORE_REQUIRE(inGroup->GetTrackItems().size() >= 2);
    QELCORE_ASSERT(FindGroup(inGroup->GetHeadItem()) == NULL, "The group's first item is in another group already.");
    mGroups.Add(inGroup);
}

void PersistentGroupContainer::RemoveGroup(const PersistentGroupRef& inGroup)
{
    QELCORE_REQUIRE(inGroup != NULL);
    if (mGroups.Remove(*inGroup.Get())) return;
    // clang-format off
    QELCORE_REQUIRE(
        !"Trying to remove a non-existing persistent group from a persistent group container (Sequence or Selection)");
    // clang-format on
}

void PersistentGroupContainer::MergeGroup(const PersistentGroupRef& inGroup)
{
    QELCORE_REQUIRE(inGroup != NULL);
    const PersistentGroupRef stored = FindGroup(inGroup->GetHeadItem());
    const PersistentGroupRef target = stored ? stored : PersistentGroup::Create();
    target->MergeItems(*inGroup.Get());
    std::vector<LinkRef> links;
    inGroup->GetLinks(links);
    // Goes through the target's own links: each link joins the one that holds its head item there,
    // or becomes a new one.
    for (const LinkRef& link : links) target->MergeLink(link);
    if (!stored) AddGroup(target);
}

void PersistentGroupContainer::CopyLinksAndGroups(const PersistentGroupContainer& inSource,
                                                  const TrackItemExchange& inExchange)
{
    CopyLinks(inSource, inExchange);
    mGroups.AddClones<PersistentGroup>(inSource.mGroups, inExchange);
}

void PersistentGroupContainer::DropOutdatedLinksAndGroups()
{
    DropOutdatedLinks();
    for (const PersistentGroupRef& group : mGroups.GetAllAs<PersistentGroup>()) {
        // Comes before the group is judged, so that only links that still hold are copied to the
        // container below.
        group->DropOutdatedLinks();
        if (group->AgreesWithDocument()) continue;
        RemoveGroup(group);
        CopyLinks(*group.Get());
    }
}

void PersistentGroupContainer::RemoveUnattachedGroups()
{
    // A group may have all its items, and a link inside it may not.
    for (const ClipItemGroupRef& group : mGroups.GetAll())
        static_cast<PersistentGroup*>(group.Get())->RemoveUnattachedLinks();
    while (const PersistentGroupRef group = TakeTouchedGroup()) {
        group->RemoveUnattachedItems();
        // A group that still has enough items on tracks stays, without the unattached ones.
        if (!group->IsUnattached()) continue;
        RemoveGroup(group);
        group->RemoveAllItems();
    }
}

void PersistentGroupContainer::RemoveUnattachedGroupsAndLinks()
{
    RemoveUnattachedGroups();
    RemoveUnattachedLinks();
}

void PersistentGroupContainer::Sort()
{
    // Must be qualified: a plain Sort() would call this method again without end.
    LinkContainer::Sort();
    mGroups.GetAll();
}

void PersistentGroupContainer::Serialize(StoredPart& ioPart)
{
    StoredPart section = ioPart.Section("PersistentGroupContainer");
    if (!section) return;
    LinkContainer::Serialize(section);
    mGroups.Serialize<PersistentGroup>(section, "Groups", "Group");
}

void PersistentGroupContainer::RepairAfterLoad()
{
    const ItemsThat areOwn([this](const TrackItem& item) { return IsOwnItem(item); });
    // The order matters. The container's own links come first, because the filter below turns away
    // items that these already hold; the groups come before their links, because it accepts only
    // items that are still in the group.
    RepairLinks(areOwn);
    mGroups.Repair(areOwn);
    for (const PersistentGroupRef& group : mGroups.GetAllAs<PersistentGroup>()) {
        group->RepairLinks(ItemsThat([&](const TrackItem& item) {
            // Find may return nothing or another object; only the very item that the group holds
            // passes the comparison of addresses.
            const TrackItemRef member = group->Find(item);
            return member.Get() == &item && !FindLink(member); // a link outside of the group has it already
        }));
    }
}

}
