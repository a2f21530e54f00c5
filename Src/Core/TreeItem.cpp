#include "TreeItemBase.h"
#include <CV/Core/ClassIDs.h>
#include <Core/CreatableClass.h>
#include <Utils/MakeCopy.h>

namespace CV {

/// An item of a host's tree that holds no others.
class TreeItem : public ISerializeable, public TreeItemBase {
    ULVO_OBJECT(TreeItem, TreeItemBase, ISerializeable)
public:
    using TreeItemBase::CopyInit;
    ITreeItemRef Clone() const override { return MakeCopy(*this); }

    static constexpr StoredClass kStored{"TreeItem", kTreeItemClassID, 3};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        ioPart.RequireVersion(3, "TreeItem");
        TreeItemBase::Serialize(ioPart);
    }
};
CV_CREATABLE_CLASS(TreeItem)

ITreeItemRef TreeItemFactory::CreateDataTreeItem(const UTF16String& inName, const ISerializeableRef& inData,
                                                 bool inPersistent, bool inLocked)
{
    const auto item = MakeObject<TreeItem>();
    item->Init(inData, inName, inPersistent, inLocked);
    return item;
}

}
