/*
 * Joins a set of clip items and a container of links in one object, so that sorting, remapping and
 * saving treat both together.
 */
#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <Sequence/TrackItemGroup/LinkContainer.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class PersistentGroup : public ClipItemGroup,
                        public LinkContainer,
                        public ISerializeable { // clips that the user grouped, with copies of the links among them
    ULVO_DERIVED_OBJECT(PersistentGroup, ClipItemGroup, LinkContainer, ISerializeable, PersistentGroup)
public:
    static constexpr Guid kInterfaceID{"ABECFA44-A6B9-4512-BABC-7268A0054E0F"};
    static InterfaceRef<PersistentGroup> Create();
    InterfaceRef<PersistentGroup> Clone() const;
    // An item's GroupMemberships keeps links and groups in one list of ClipItemGroup pointers;
    // this answer tells the two apart.
    bool IsLink() const override { return false; }
    void SortItems() override; // these also do their part for the links
    // Sorting it as a LinkContainer thus orders the items too, not the links alone.
    void Sort() override { SortItems(); }
    void RemapItems(const TrackItemGroup& inItems) override;
    void RemoveUnattachedItems();
    IActionRef CreateRemoveUnattachedItemsAction() override;
    // Answers for the links kept in here: they count as in the document when this group does,
    // where LinkContainer's default would say false.
    bool IsInDocument() const override { return ClipItemGroup::IsInDocument(); }
    static constexpr StoredClass kStored{"PersistentGroup", kPersistentGroupClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override; // the items, then the links
};
using PersistentGroupRef = InterfaceRef<PersistentGroup>;
}
