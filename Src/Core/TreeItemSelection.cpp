#include "TreeItemBase.h"
#include <Core/CreatableClass.h>
#include <boost/multi_index/identity.hpp>
#include <boost/multi_index/ordered_index.hpp>
#include <boost/multi_index/sequenced_index.hpp>
#include <boost/multi_index_container.hpp>

namespace CV {

/// The selected items of a host's tree, in the order in which they were added. Each item counts its selections.
class TreeItemSelection : public ITreeItemSelection {
    ULVO_OBJECT(TreeItemSelection, ITreeItemSelection)
public:
    void GetItems(TreeItemList& outItems) const override { outItems.assign(mItems.begin(), mItems.end()); }
    SInt32 GetItemCount() const override { return static_cast<SInt32>(mItems.size()); }
    void AddItem(const ITreeItemRef& inItem) override;
    void RemoveItem(const ITreeItemRef& inItem) override;
    bool Contains(const ITreeItemRef& inItem) const override;
    void Clear() override;

private:
    using InOrder = boost::multi_index::sequenced<>;
    using ByAddress = boost::multi_index::ordered_unique<boost::multi_index::identity<ITreeItemRef>>;
    static constexpr int kByAddress = 1;

    boost::multi_index_container<ITreeItemRef, boost::multi_index::indexed_by<InOrder, ByAddress>> mItems;
};
CV_CREATABLE_CLASS(TreeItemSelection)

bool TreeItemSelection::Contains(const ITreeItemRef& inItem) const
{
    QELCORE_REQUIRE(inItem != NULL);
    return mItems.get<kByAddress>().count(inItem) != 0;
}

void TreeItemSelection::AddItem(const ITreeItemRef& inItem)
{
    if (Contains(inItem)) throw exCantAddItemAlreadyInContainer();
    const TreeItemBaseRef item = GetTreeItemBase(inItem);
    if (!item) throw Ulvo::NullInterfaceException();
    mItems.push_back(inItem);
    item->AddSelectionRef();
}

void TreeItemSelection::RemoveItem(const ITreeItemRef& inItem)
{
    if (!Contains(inItem)) throw exCantDeleteItemNotInContainer();
    GetTreeItemBase(inItem)->ReleaseSelectionRef();
    mItems.get<kByAddress>().erase(inItem);
}

void TreeItemSelection::Clear()
{
    for (const ITreeItemRef& item : mItems) GetTreeItemBase(item)->ReleaseSelectionRef();
    mItems.clear();
}

}
