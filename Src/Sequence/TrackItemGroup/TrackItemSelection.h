#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/Object.h>

namespace CV {

/// A group of items with links and persistent groups of its own. Each of these holds two or more of its items.
///
/// AddLink, RemoveLink, AddGroup and RemoveGroup keep the items in step. To change the lists alone, name the
/// container: selection->LinkContainer::AddLink(link). What cleans up one of the three does so for all.
class TrackItemSelection : public ITrackItemSelection, public PersistentGroupContainer, public TrackItemGroup {
    ULVO_DERIVED_OBJECT(TrackItemSelection, TrackItemGroup, ITrackItemSelection, PersistentGroupContainer,
                        TrackItemSelection)
public:
    static constexpr Guid kInterfaceID{"07A49F96-A9B6-419A-91D6-783035813FE6"};

    static InterfaceRef<TrackItemSelection> Create();
    /// The class behind a selection that a host has passed. An empty or foreign one breaks the contract.
    static InterfaceRef<TrackItemSelection> Require(const ITrackItemSelectionRef& inSelection);

    void AddItem(const ITrackItemRef& inItem) override;
    void AddItems(const TrackItemList& inItems) override { TrackItemGroup::AddItems(inItems); }
    void RemoveItem(const ITrackItemRef& inItem) override;
    void AddLink(const ITrackItemGroupRef& inLink) override;
    void RemoveLink(const ITrackItemGroupRef& inLink) override;
    ITrackItemGroupRef FindLink(const ITrackItemRef& inItem, bool inSearchGroups) const override;
    void AddGroup(const ITrackItemGroupRef& inGroup) override;
    void RemoveGroup(const ITrackItemGroupRef& inGroup) override;
    ITrackItemGroupRef FindGroup(const ITrackItemRef& inItem) const override;
    void Clear() override;
    ITrackItemSelectionRef Clone() const override;
    ITrackItemSelectionRef CloneWithItemCopies() const override;

    /// Drops the items that are on no track.
    void RemoveUnattachedItems();
    /// Calls RemoveUnattachedItems when the action is done or redone (forward), when it is undone (backward), or at
    /// both times. Undo puts nothing back.
    IActionRef CreateRemoveUnattachedItemsAction(bool inExecuteForward, bool inExecuteBackward);
    /// Drops the same items, but undo puts them back.
    IActionRef CreateRemoveUnattachedItemsAction() override;
    IActionRef CreateRemoveUnattachedGroupsAndLinksAction() override { return CreateRemoveUnattachedItemsAction(); }

private:
    void Join(TrackItem& inItem) override;
    void AddMissingItems(const TrackItemGroup& inItems);
    void RemoveSelectedItems(const TrackItemGroup& inItems);

    /// The detachments since which all its items are known to be on tracks; 0 if they may not be.
    UInt64 mAttachedSince = 0;
};
using TrackItemSelectionRef = InterfaceRef<TrackItemSelection>;

}
