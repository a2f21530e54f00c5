/*
 * Treats a group's items and the links among them as one: cloning, cleaning up, marking as part of
 * a document and storing each cover both, the items through the item group bases and the links
 * through LinkContainer.
 */
#include <Core/CreatableClass.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <Utils/ExpectVersion.h>
#include <Utils/MakeCopy.h>
#include <qelcore/Debug.h>

namespace CV {

CV_CREATABLE_CLASS(PersistentGroup)

PersistentGroupRef PersistentGroup::Create() { return MakeObject<PersistentGroup>(); }

PersistentGroupRef PersistentGroup::Clone(const TrackItemExchange& inExchange) const
{
    const PersistentGroupRef copy = MakeCopy(*this, inExchange);
    // The exchange must be the one used for the items, so that the cloned links hold the same
    // copies as the group.
    copy->CopyLinks(*this, inExchange);
    return copy;
}

void PersistentGroup::RemoveItem(const ITrackItemRef& inItem)
{
    // The contract covers clip items only.
    if (ClipTrackItemRef(inItem))
        QELCORE_CONTRACT(Holds(*TrackItemRef(inItem).Get()), "ClipTrackItemRef(inItem)->IsGrouped()",
                         qelcore::config::kInputContractViolation);
    ClipItemGroup::RemoveItem(inItem);
}

void PersistentGroup::RemoveUnattachedItems()
{
    RemoveUnattachedLinks();
    RemoveUnattachedGroupItems();
}

void PersistentGroup::SetInDocument(bool inIsInDocument) noexcept
{
    ClipItemGroup::SetInDocument(inIsInDocument);
    SetLinksInDocument(inIsInDocument);
}

void PersistentGroup::Serialize(StoredPart& ioPart)
{
    ExpectVersion(ioPart.GetVersion(), GetVersion());
    TrackItemGroup::Serialize(ioPart);
    LinkContainer::Serialize(ioPart);
}

}
