#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <Sequence/TrackItemGroup/LinkContainer.h>
#include <UlvoFoundation/Object.h>

namespace CV {

/// Clips that the user has grouped. While they are, the links among them stand in the group and not in the sequence.
/// Whatever copies or cleans up its items does the same for these links.
class PersistentGroup : public ClipItemGroup, public LinkContainer, public ISerializeable {
    ULVO_DERIVED_OBJECT(PersistentGroup, ClipItemGroup, LinkContainer, ISerializeable, PersistentGroup)
public:
    static constexpr Guid kInterfaceID{"ABECFA44-A6B9-4512-BABC-7268A0054E0F"};
    static constexpr StoredClass kStored{"PersistentGroup", kPersistentGroupClassID, 1};

    PersistentGroup() : ClipItemGroup(Kind::kGroup) {}
    static InterfaceRef<PersistentGroup> Create();
    /// Another group of the same items, or of their copies, with clones of the links, in no container.
    InterfaceRef<PersistentGroup> Clone(const TrackItemExchange& inExchange = {}) const;

    void RemoveItem(const ITrackItemRef& inItem) override;
    /// Removes the items that are on no track.
    void RemoveUnattachedItems();
    IActionRef CreateRemoveUnattachedItemsAction() override;

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void SetInDocument(bool inIsInDocument) noexcept override;
};
using PersistentGroupRef = InterfaceRef<PersistentGroup>;

}
