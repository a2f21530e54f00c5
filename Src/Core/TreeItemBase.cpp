#include "TreeItemBase.h"
#include "BinTreeItem.h"
#include <Core/Action.h>
#include <qelcore/String.h>

namespace CV {

static constexpr UInt32 kSectionVersion = 4;

TreeItemBaseRef GetTreeItemBase(const ITreeItemRef& inItem)
{
    const TreeItemBaseRef itemImpl(inItem);
    QELCORE_ASSERT(itemImpl != NULL, "Trees hold only items that TreeItemFactory has made.");
    return itemImpl;
}

void TreeItemBase::Init(const ISerializeableRef& inData, const UTF16String& inName, bool inPersistent, bool inLocked)
{
    SetName(inName);
    mData = inData;
    mPersistent = inPersistent;
    mLocked = inLocked;
}

void TreeItemBase::CopyInit(const TreeItemBase& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    Init(inSource.mData, inSource.mName, inSource.mPersistent, inSource.mLocked);
    mSelectionRefCount = inSource.mSelectionRefCount;
}

void TreeItemBase::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("TreeItemBase", kSectionVersion);
    part.RequireVersion(1, "TreeItemBase");
    Node::Serialize(part);
    part.Object("Data", mData);
    part.Value("Locked", mLocked);

    UTF16String name = mName;
    part.Value("Name", name, Since{3});
    if (part.IsReading()) SetName(name);
}

UTF16String TreeItemBase::GetTreePath() const { return mParent ? mParent->GetTreePath() + mName : mName; }

ITreeItemRef TreeItemBase::GetParent() const { return ITreeItemRef(mParent); }

void TreeItemBase::SetName(const UTF16String& inName)
{
    UTF16String name = inName;
    UTF16String foldedName = qelcore::utility::FoldCase(inName);
    SwapName(name, foldedName);
}

void TreeItemBase::SwapName(UTF16String& ioName, UTF16String& ioFoldedName)
{
    if (mParent) mParent->RemoveFromIndex(*this);
    mName.swap(ioName);
    mFoldedName.swap(ioFoldedName);
    if (mParent) mParent->AddToIndex(*this);
}

IActionRef TreeItemBase::CreateSetNameAction(const UTF16String& inName)
{
    struct SetNameAction { // its step swaps the two names, so that it is taken back without memory
        TreeItemBaseRef mItem;
        UTF16String mName, mFoldedName;
        void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, *this); }
        void Do() { mItem->SwapName(mName, mFoldedName); }
        void Undo() { Do(); }
    };
    return CreateAction(SetNameAction{this, inName, qelcore::utility::FoldCase(inName)});
}

void TreeItemBase::ReleaseSelectionRef()
{
    --mSelectionRefCount;
    QELCORE_ASSERT(mSelectionRefCount >= 0, "An item has left more selections than it has joined.");
}

}
