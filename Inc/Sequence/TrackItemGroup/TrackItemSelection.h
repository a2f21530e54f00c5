#pragma once
#include <CV/Core/IAction.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/Object.h>

namespace CV {
// Its own AddLink, RemoveLink, AddGroup and RemoveGroup keep the items in step. The containers' are reached by name: selection->LinkContainer::AddLink(link)
class TrackItemSelection : public ITrackItemSelection, public PersistentGroupContainer, public TrackItemGroup {
    ULVO_DERIVED_OBJECT(TrackItemSelection, TrackItemGroup, ITrackItemSelection, PersistentGroupContainer,
                        TrackItemSelection)
public:
    static constexpr Guid kInterfaceID{"07A49F96-A9B6-419A-91D6-783035813FE6"};
    // For the head of every operation that takes a selection: contracts "inSelection != NULL", "srcGroupImpl != NULL"
    static InterfaceRef<TrackItemSelection> Require(const ITrackItemSelectionRef& inSelection);

    void RemoveUnattachedItems(); // what is on no track, from items, links and groups
    IActionRef CreateRemoveUnattachedItemsAction(bool inExecuteForward,
                                                 bool inExecuteBackward); // does so when done, when undone
    void Sort() override;                                                 // items, links and groups, in both
    void SortItems() override { Sort(); }
    IActionRef CreateRemoveUnattachedItemsAction() override; // links and groups, then items: this and the next three
    IActionRef CreateRemoveUnattachedGroupsAndLinksAction() override { return CreateRemoveUnattachedItemsAction(); }
    IActionRef CreateSortItemsAction(bool inExecuteForward, bool inExecuteBackward) override;
    IActionRef CreateSortGroupsAction(bool inForward, bool inBackward) override
    {
        return CreateSortItemsAction(inForward, inBackward);
    }
    void AddItem(const ITrackItemRef& inItem) override;
    void AddItems(const TrackItemList& inItems) override;
    void RemoveItem(const ITrackItemRef& inItem) override;
    void AddLink(const ITrackItemGroupRef& inLink) override;
    void RemoveLink(const ITrackItemGroupRef& inLink) override;
    ITrackItemGroupRef FindLink(const ITrackItemRef& inItem, bool inSearchGroups) const override;
    void AddGroup(const ITrackItemGroupRef& inGroup) override;
    void RemoveGroup(const ITrackItemGroupRef& inGroup) override;
    ITrackItemGroupRef FindGroup(const ITrackItemRef& inItem) const override;
    void Clear() override;
    InterfaceRef<ITrackItemSelection> Clone() const override;
    InterfaceRef<ITrackItemSelection> CloneWithItemCopies() const override;
};
using TrackItemSelectionRef = InterfaceRef<TrackItemSelection>;
}
