#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <Sequence/TrackItemGroup/LinkContainer.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {

/// The links and the persistent groups of a sequence or a selection, which derive from it. Each operation on groups
/// works like its namesake on links in LinkContainer.
class PersistentGroupContainer : public LinkContainer {
public:
    static constexpr Guid kInterfaceID{"94C33949-DC24-4698-ABBA-6E1A874157D0"};
    using Interfaces = Ulvo::InterfaceList<PersistentGroupContainer, LinkContainer, PersistentGroupContainer>;

    UInt32 GetGroupCount() const { return mGroups.GetCount(); }
    void GetGroups(std::vector<PersistentGroupRef>& outGroups) const;
    PersistentGroupRef FindGroup(const ITrackItemRef& inTrackItem) const;
    using LinkContainer::FindLink;
    /// With inSearchGroups, a link inside the item's group counts too.
    LinkRef FindLink(const ITrackItemRef& inTrackItem, bool inSearchGroups) const;

    void AddGroup(const PersistentGroupRef& inGroup);
    void RemoveGroup(const PersistentGroupRef& inGroup);
    void RestoreGroup(const PersistentGroupRef& inGroup) { mGroups.Restore(inGroup); }
    void WithdrawGroup(const PersistentGroupRef& inGroup) { mGroups.Withdraw(*inGroup.Get()); }
    /// The links of inGroup are merged into the group too.
    void MergeGroup(const PersistentGroupRef& inGroup);
    void ClearGroups() { mGroups.Clear(); }
    void CopyLinksAndGroups(const PersistentGroupContainer& inSource, const TrackItemExchange& inExchange = {});
    /// Drops the links and groups of clips that the document no longer ties. What such a group has linked stays linked.
    void DropOutdatedLinksAndGroups();
    void RemoveUnattachedGroups();
    void RemoveUnattachedGroupsAndLinks();
    PersistentGroupRef TakeTouchedGroup() { return static_cast<PersistentGroup*>(mGroups.TakeTouched()); }
    void Sort();

    IActionRef CreateAddGroupAction(const PersistentGroupRef& inGroup);
    /// A group that has one item left may be removed too.
    IActionRef CreateRemoveGroupAction(const PersistentGroupRef& inGroup);
    IActionRef CreateRemoveUnattachedGroupsAction();
    virtual IActionRef CreateRemoveUnattachedGroupsAndLinksAction();
    /// Sorts when the action is done or redone (forward), when it is undone (backward), or at both times.
    IActionRef CreateSortGroupsAction(bool inExecuteForward, bool inExecuteBackward);

    /// The section "PersistentGroupContainer", with the links in it.
    void Serialize(StoredPart& ioPart);
    /// Mends what a damaged document brought, once all tracks are read, and reports it. Afterwards each item is in one
    /// link and one group at most, and each of these holds two or more of the owner's items and nothing else.
    void RepairAfterLoad();

protected:
    explicit PersistentGroupContainer(bool inIsInDocument = false)
        : LinkContainer(inIsInDocument), mGroups(inIsInDocument)
    {
    }
    /// Whether an item that a document has put into a link or a group belongs to the owner.
    virtual bool IsOwnItem(const TrackItem& inItem) const { return inItem.IsAttached(); }

private:
    ClipItemGroupList mGroups;
};
using PersistentGroupContainerRef = InterfaceRef<PersistentGroupContainer>;

}
