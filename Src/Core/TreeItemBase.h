#pragma once
#include <CV/Core/ISerializeable.h>
#include <CV/Core/ITree.h>
#include <CV/Core/StoredPart.h>
#include <Core/Node.h>
#include <boost/intrusive/list_hook.hpp>
#include <boost/intrusive/set_hook.hpp>

namespace CV {
class BinTreeItem;

/// What plain items and bins of a host's tree share. An item carries the links by which its bin lists it, so that
/// putting it in or taking it out allocates nothing.
class TreeItemBase : public ITreeItem, public NodeWithNoChildren {
public:
    static constexpr Guid kInterfaceID{"6C0B7A53-9E41-4D2B-8F37-52A1D0C4E9B6"};
    using Interfaces = Ulvo::InterfaceList<TreeItemBase, ITreeItem, NodeWithNoChildren, TreeItemBase>;

    void Init(const ISerializeableRef& inData, const UTF16String& inName, bool inPersistent, bool inLocked);

    TreeItemType GetType() const override { return kTreeItemType_Item; }
    ISerializeableRef GetData() const override { return mData; }
    UTF16String GetName() const override { return mName; }
    UTF16String GetTreePath() const override;
    ITreeItemRef GetParent() const override;
    bool ContainsItem(const ITreeItemRef& inItem) const override { return inItem.Get() == this; }
    bool IsSelected() const override { return mSelectionRefCount > 0; }
    bool IsLocked() const override { return mLocked; }
    bool IsPersistent() const override { return mPersistent; }
    IActionRef CreateSetNameAction(const UTF16String& inName) override;

    /// The setters work at once, without undo or message. A renamed item keeps its place, in a sorted bin too.
    void SetName(const UTF16String& inName);
    void SetData(const ISerializeableRef& inData) { mData = inData; }
    void SetLocked(bool inLocked) { mLocked = inLocked; }
    void SetPersistent(bool inPersistent) { mPersistent = inPersistent; }
    void AddSelectionRef() { ++mSelectionRefCount; }
    void ReleaseSelectionRef();

protected:
    TreeItemBase() : NodeWithNoChildren("TreeItem") {}
    void CopyInit(const TreeItemBase& inSource);

    /// Writes or reads the section "TreeItemBase".
    void Serialize(StoredPart& ioPart);

private:
    friend class BinTreeItem;
    void SwapName(UTF16String& ioName, UTF16String& ioFoldedName);

    ISerializeableRef mData;
    UTF16String mName;
    UTF16String mFoldedName;
    bool mLocked = false;
    bool mPersistent = true;
    SInt32 mSelectionRefCount = 0;

    BinTreeItem* mParent = nullptr;
    /// The bin's count of this item, for as long as it is in one.
    ITreeItemRef mHeldByParent;
    boost::intrusive::list_member_hook<> mPlaceInBin;
    boost::intrusive::set_member_hook<> mPlaceByName;
};
using TreeItemBaseRef = InterfaceRef<TreeItemBase>;

/// The item as this library has made it. Another kind is reported, and gives an empty reference.
TreeItemBaseRef GetTreeItemBase(const ITreeItemRef& inItem);

}
