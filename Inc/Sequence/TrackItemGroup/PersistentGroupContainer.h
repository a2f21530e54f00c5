#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <Sequence/TrackItemGroup/LinkContainer.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {
class PersistentGroup;
using PersistentGroupRef = InterfaceRef<PersistentGroup>;
class Link;
using LinkRef = InterfaceRef<Link>;
}
namespace CV {
class PersistentGroupContainer : public LinkContainer { // and the persistent groups of a sequence or a selection
public:
    static constexpr Guid kInterfaceID{"94C33949-DC24-4698-ABBA-6E1A874157D0"};
    using Interfaces = Ulvo::InterfaceList<PersistentGroupContainer, LinkContainer, PersistentGroupContainer>;
    virtual void AddGroup(const PersistentGroupRef& inGroup);
    virtual void RemoveGroup(const PersistentGroupRef& inGroup);
    PersistentGroupRef FindGroup(const ITrackItemRef& inTrackItem) const;
    LinkRef FindLink(const ITrackItemRef& inTrackItem,
                     bool inSearchGroups) const; // inSearchGroups: else the link that the item's group keeps
    void MergeGroup(const PersistentGroupRef& inGroup);
    UInt32 GetGroupCount() const;
    void GetGroups(std::vector<PersistentGroupRef>& outGroups) const;
    void ClearGroups();
    void CopyLinksAndGroups(const PersistentGroupContainer& inSource);
    void RemapLinksAndGroups(const TrackItemGroup& inItems);
    void RemoveUnattachedGroups();
    void RemoveUnattachedGroupsAndLinks();
    std::vector<PersistentGroupRef> TakeTouchedGroups();
    void Sort() override;

    IActionRef CreateAddGroupAction(const PersistentGroupRef& inGroup);
    IActionRef CreateRemoveGroupAction(const PersistentGroupRef& inGroup); // contract: one item is enough
    IActionRef CreateRemoveUnattachedGroupsAction();
    virtual IActionRef CreateRemoveUnattachedGroupsAndLinksAction();
    virtual IActionRef CreateSortGroupsAction(bool inExecuteForward, bool inExecuteBackward);
    void Serialize(StoredPart& ioPart); // the section "PersistentGroupContainer", with the links in it
    void RepairAfterLoad();             // its part of PostProcessLoad: an item or a link that was stored twice
    using LinkContainer::FindLink;

protected:
    PersistentGroupContainer() : mGroups(*this) {}

private:
    ClipItemGroupList mGroups;
};
using PersistentGroupContainerRef = InterfaceRef<PersistentGroupContainer>;
}
