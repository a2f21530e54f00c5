#pragma once
#include "TreeItemBase.h"
#include <CV/Core/ClassIDs.h>
#include <boost/intrusive/list.hpp>
#include <boost/intrusive/set.hpp>
#include <string_view>
#include <utility>

namespace CV {

/// A folder of a host's tree. It owns its items and keeps the tree sound by itself: an item is in one bin at most, and
/// no bin lies below itself. Beside their order it keeps an index of their names, so that neither a search nor a sorted
/// insertion goes through all of them.
class BinTreeItem : public IBinTreeItem, public ISerializeable, public TreeItemBase {
    ULVO_OBJECT(BinTreeItem, TreeItemBase, IBinTreeItem, ISerializeable, BinTreeItem)
public:
    static constexpr Guid kInterfaceID{"B1F4C2D8-37A6-4E05-9C7B-8D2E61F0A473"};
    static constexpr char16_t kPathSeparator = u'\\';

    ~BinTreeItem() override;
    void CopyInit(const BinTreeItem& inSource);

    /// Puts an item at the end, or at its sorted place. Throws exCantAddItemAlreadyInContainer for one that is in any
    /// bin, and exCantAddItemToItemItContains for this bin and those above it.
    void InsertItem(const ITreeItemRef& inItem);

    /// InsertItem as the edit does it: an item that is below this bin already gives exCantAddItemToItemItContains.
    void AddItem(const ITreeItemRef& inItem);

    /// Throws exCantDeleteItemNotInContainer for an item that is not directly in this bin.
    void RemoveItem(const ITreeItemRef& inItem);

    /// The place of an item that is directly in this bin, or -1.
    SInt32 FindItemIndex(const ITreeItemRef& inItem) const;

    /// The first item, depth first, whose tree path is this bin's followed by inPath. Empty when there is none.
    ITreeItemRef FindItem(std::u16string_view inPath);

    void SetLockedRecursively(bool inLocked) { SetRecursively(&TreeItemBase::SetLocked, inLocked); }
    void SetPersistentRecursively(bool inPersistent) { SetRecursively(&TreeItemBase::SetPersistent, inPersistent); }

    TreeItemType GetType() const override { return kTreeItemType_Bin; }
    UTF16String GetTreePath() const override { return TreeItemBase::GetTreePath() + kPathSeparator; }
    bool ContainsItem(const ITreeItemRef& inItem) const override;
    ITreeItemRef Clone() const override;

    void GetItems(TreeItemList& outItems) const override;
    void SetSorted(bool inSorted) override;
    SInt32 GetItemCount() const override { return static_cast<SInt32>(mItems.size()); }
    bool IsExpanded() const override { return mExpanded; }
    void SetExpanded(bool inExpanded) override { mExpanded = inExpanded; }

    static constexpr StoredClass kStored{"BinTreeItem", kBinTreeItemClassID, 4};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    friend class TreeItemBase;

    /// Plain items come before bins, and each kind is in the order of its folded names.
    struct SortKey {
        using type = std::pair<TreeItemType, std::u16string_view>;
        type operator()(const TreeItemBase& inItem) const { return {inItem.GetType(), inItem.mFoldedName}; }
    };
    template <auto Hook>
    using By = boost::intrusive::member_hook<TreeItemBase,
                                             std::remove_cvref_t<decltype(std::declval<TreeItemBase>().*Hook)>, Hook>;
    using Items = boost::intrusive::list<TreeItemBase, By<&TreeItemBase::mPlaceInBin>>;
    using Index = boost::intrusive::multiset<TreeItemBase, By<&TreeItemBase::mPlaceByName>,
                                             boost::intrusive::key_of_value<SortKey>>;

    static bool Precedes(const TreeItemBase& inItem, const TreeItemBase& inOther);
    Items::iterator FindSortedPlace(const TreeItemBase& inItem);
    std::vector<TreeItemBase*> FindItemsOnPath(std::u16string_view inPath);
    std::size_t CountDescentsAround(const TreeItemBase& inItem) const;
    bool IsDescent(Items::const_iterator inPlace) const;
    void AddToIndex(TreeItemBase& ioItem);
    void RemoveFromIndex(TreeItemBase& ioItem);
    void Link(TreeItemBase& ioItem, Items::iterator inPlace);
    void Unlink(TreeItemBase& ioItem);
    void SetRecursively(void (TreeItemBase::*inSet)(bool), bool inValue);

    Items mItems;
    Index mIndex;
    /// How many items precede the one before them. Renames and documents can leave a sorted bin out of order, and only
    /// without any descent does the index tell the sorted place.
    std::size_t mDescentCount = 0;
    bool mExpanded = false;
    bool mSorted = false;
};
using BinTreeItemRef = InterfaceRef<BinTreeItem>;

}
