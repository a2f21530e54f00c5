/*
 * Implements the bin, a project item that holds other items. The behaviour of an item and that of
 * a container come from two base classes, and the bin ties them together: it hands itself to the
 * container part, presents the held items as its parts and forwards their messages. New bins and
 * clones both start in CreateBin.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <Core/CreatableClass.h>
#include <Project/ProjectItemActions.h>
#include <Project/ProjectItemContainerActions.h>
#include <Project/ProjectItemParent.h>
#include <Utils/ExpectVersion.h>

namespace CV {

class BinProjectItem : public ProjectItemActions, public ProjectItemContainerActions, public ISerializeable {
    ULVO_WEAK_OBJECT(BinProjectItem, ProjectItemActions, ProjectItemContainerActions, ISerializeable)
public:
    BinProjectItem() : ProjectItemContainerActions(this) {}
    ProjectItemType GetType() const override { return kProjectItemType_Bin; }
    IProjectItemRef Clone() const override;
    static constexpr StoredClass kStored{"BinProjectItem", kBinProjectItemClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void VisitParts(const PartVisitor& inVisit) override
    {
        for (const IProjectItemRef& item : mItems) inVisit(item);
    }
    void OnChildMessage(const Message& inMessage) override { ForwardChildMessage(inMessage); }
};
CV_CREATABLE_CLASS(BinProjectItem)

static InterfaceRef<BinProjectItem> CreateBin(const UTF16String& inName)
{
    const auto bin = MakeObject<BinProjectItem>();
    bin->SetName(inName);
    return bin;
}

IProjectItemRef ProjectItemFactory::CreateBinProjectItem(const UTF16String& inName) { return CreateBin(inName); }

IProjectItemRef BinProjectItem::Clone() const
{
    // A clone starts as a fresh bin of the same name and is then filled by CloneItemsInto, which
    // receives the concrete object rather than an interface.
    const auto bin = CreateBin(GetName());
    CloneItemsInto(*bin.Get());
    return bin;
}

void BinProjectItem::Serialize(StoredPart& ioPart)
{
    // The version is checked before any field is touched. Then the item part and the list of
    // children are each handled by the base class that owns them.
    ExpectVersion(ioPart.GetVersion(), GetVersion());
    ProjectItem::Serialize(ioPart);
    ProjectItemParent::Serialize(ioPart);
}

}
