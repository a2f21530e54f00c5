/*
 * Keeps the items of a bin in an intrusive list for their order and in an intrusive multiset for
 * look-up by kind and folded name. Both only link the items; the bin owns them through a reference
 * that each item holds to itself while it has a parent. Link and Unlink change list, index, parent
 * and ownership together, along with a count of neighbours that are out of order. That count
 * decides whether a sorted insertion can use the index or has to walk the list.
 */
#include "BinTreeItem.h"
#include <CV/Core/SerializationErrors.h>
#include <Core/CreatableClass.h>
#include <Utils/MakeCopy.h>
#include <algorithm>
#include <qelcore/String.h>

namespace CV {

CV_CREATABLE_CLASS(BinTreeItem)

ITreeItemRef TreeItemFactory::CreateBinTreeItem(const UTF16String& inName, const ISerializeableRef& inData,
                                                bool inPersistent, bool inLocked)
{
    const auto bin = MakeObject<BinTreeItem>();
    bin->Init(inData, inName, inPersistent, inLocked);
    return bin;
}

BinTreeItem::~BinTreeItem()
{
    while (!mItems.empty()) Unlink(mItems.back());
}

void BinTreeItem::CopyInit(const BinTreeItem& inSource)
{
    TreeItemBase::CopyInit(inSource);
    mExpanded = inSource.mExpanded;
    mSorted = inSource.mSorted;
    // mSorted is copied before this, so in a sorted bin the clones go to their sorted places, even
    // if the source had got out of order.
    for (const TreeItemBase& item : inSource.mItems) InsertItem(item.Clone());
}

ITreeItemRef BinTreeItem::Clone() const { return MakeCopy(*this); }

void BinTreeItem::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(4, "BinTreeItem");
    TreeItemBase::Serialize(ioPart);

    TreeItemList items;
    for (TreeItemBase& item : mItems)
        if (item.IsPersistent()) items.emplace_back(&item);
    const bool isComplete = ioPart.Objects("Items", "Item", items);
    if (ioPart.IsReading()) {
        if (!isComplete) throw exIllegalData(u"A bin holds something that is no tree item");
        // Before the flag is read, so that the stored order stays. A circle or an item in two places fails the load.
        for (const ITreeItemRef& item : items) InsertItem(item);
    }
    ioPart.Value("Expanded", mExpanded);
    ioPart.Value("Sorted", mSorted);
}

void BinTreeItem::GetItems(TreeItemList& outItems) const
{
    outItems.clear();
    outItems.reserve(mItems.size());
    for (const TreeItemBase& item : mItems) outItems.push_back(item.mHeldByParent);
}

bool BinTreeItem::ContainsItem(const ITreeItemRef& inItem) const
{
    const TreeItemBaseRef item(inItem);
    for (const BinTreeItem* bin = item ? item->mParent : nullptr; bin; bin = bin->mParent)
        if (bin == this) return true;
    return false;
}

SInt32 BinTreeItem::FindItemIndex(const ITreeItemRef& inItem) const
{
    QELCORE_REQUIRE(inItem != NULL);
    const TreeItemBaseRef item(inItem);
    if (!item || item->mParent != this) return -1;
    return static_cast<SInt32>(std::distance(mItems.begin(), mItems.iterator_to(*item.Get())));
}

void BinTreeItem::InsertItem(const ITreeItemRef& inItem)
{
    QELCORE_REQUIRE(inItem != NULL);
    const ITreeItemRef self(this);
    // The new item may be a bin above this one: if A holds B, inserting A into B would close a
    // circle.
    if (inItem == self || inItem->ContainsItem(self)) throw exCantAddItemToItemItContains();
    const TreeItemBaseRef item = GetTreeItemBase(inItem);
    if (item->mParent) throw exCantAddItemAlreadyInContainer();
    Link(*item.Get(), mSorted ? FindSortedPlace(*item.Get()) : mItems.end());
}

void BinTreeItem::AddItem(const ITreeItemRef& inItem)
{
    if (ContainsItem(inItem)) throw exCantAddItemToItemItContains();
    InsertItem(inItem);
}

void BinTreeItem::RemoveItem(const ITreeItemRef& inItem)
{
    QELCORE_REQUIRE(inItem != NULL);
    const TreeItemBaseRef item(inItem);
    if (!item || item->mParent != this) throw exCantDeleteItemNotInContainer();
    Unlink(*item.Get());
}

void BinTreeItem::SetSorted(bool inSorted)
{
    mSorted = inSorted;
    if (!inSorted) return;
    // Sorting only relinks the items, so the index stays valid, and afterwards no item precedes
    // the one before it.
    mItems.sort(Precedes);
    mDescentCount = 0;
}

void BinTreeItem::SetRecursively(void (TreeItemBase::*inSet)(bool), bool inValue)
{
    (this->*inSet)(inValue);
    for (TreeItemBase& item : mItems) {
        if (const BinTreeItemRef bin(&item); bin) bin->SetRecursively(inSet, inValue);
        else (item.*inSet)(inValue);
    }
}

ITreeItemRef BinTreeItem::FindItem(std::u16string_view inPath)
{
    if (inPath.empty()) return ITreeItemRef(this);
    for (TreeItemBase* const item : FindItemsOnPath(inPath)) {
        const BinTreeItemRef bin(item);
        // The name and its separator are cut off: for the path A\B\C, a bin named A is asked for
        // B\C and a bin named A\B for C. If one finds nothing, the next candidate gets its turn.
        const ITreeItemRef found = bin ? bin->FindItem(inPath.substr(item->mName.size() + 1)) : ITreeItemRef(item);
        if (found) return found;
    }
    return {};
}

/// The plain items named inPath and the bins with whose name it begins, in their order. Names may hold separators and
/// may repeat, so there can be several.
std::vector<TreeItemBase*> BinTreeItem::FindItemsOnPath(std::u16string_view inPath)
{
    std::vector<TreeItemBase*> found;
    const auto addItemsNamed = [&](TreeItemType inType, std::u16string_view inName) {
        // The index holds folded names, so it may offer items that differ in case; the comparison
        // with mName keeps the exact ones.
        const UTF16String foldedName = qelcore::utility::FoldCase(inName);
        for (auto [item, end] = mIndex.equal_range({inType, foldedName}); item != end; ++item)
            if (item->mName == inName) found.push_back(&*item);
    };
    addItemsNamed(kTreeItemType_Item, inPath);
    for (std::size_t end = 0; end < inPath.size(); ++end)
        if (inPath[end] == kPathSeparator) addItemsNamed(kTreeItemType_Bin, inPath.substr(0, end));
    if (found.size() < 2) return found;

    std::ranges::sort(found);
    std::vector<TreeItemBase*> ordered;
    for (TreeItemBase& item : mItems)
        if (std::ranges::binary_search(found, &item)) ordered.push_back(&item);
    return ordered;
}

bool BinTreeItem::Precedes(const TreeItemBase& inItem, const TreeItemBase& inOther)
{
    return SortKey()(inItem) < SortKey()(inOther);
}

/// The first item that inItem precedes.
BinTreeItem::Items::iterator BinTreeItem::FindSortedPlace(const TreeItemBase& inItem)
{
    const auto isLater = [&](const TreeItemBase& inOther) { return Precedes(inItem, inOther); };
    if (mDescentCount > 0) return std::find_if(mItems.begin(), mItems.end(), isLater);

    // upper_bound puts a new item behind those with the same key. If the list holds a, b1, b2,
    // where both b have one name, and the index has b2 before b1, another a first lands at b2 and
    // then steps back to b1.
    const auto next = mIndex.upper_bound(SortKey()(inItem));
    auto place = next == mIndex.end() ? mItems.end() : mItems.iterator_to(*next);
    // Items of one name may stand in another order in the index.
    while (place != mItems.begin() && isLater(*std::prev(place))) --place;
    return place;
}

bool BinTreeItem::IsDescent(Items::const_iterator inPlace) const
{
    return inPlace != mItems.begin() && inPlace != mItems.end() && Precedes(*inPlace, *std::prev(inPlace));
}

std::size_t BinTreeItem::CountDescentsAround(const TreeItemBase& inItem) const
{
    const auto place = mItems.iterator_to(inItem);
    return IsDescent(place) + IsDescent(std::next(place));
}

void BinTreeItem::AddToIndex(TreeItemBase& ioItem)
{
    mIndex.insert(ioItem);
    mDescentCount += CountDescentsAround(ioItem);
}

void BinTreeItem::RemoveFromIndex(TreeItemBase& ioItem)
{
    // Counted while the item still has its old neighbours, before anything is unlinked.
    mDescentCount -= CountDescentsAround(ioItem);
    mIndex.erase(mIndex.iterator_to(ioItem));
}

void BinTreeItem::Link(TreeItemBase& ioItem, Items::iterator inPlace)
{
    // The pair that inPlace forms with its predecessor is split. For b, a the count is 1; putting
    // c between them takes that away, and AddToIndex adds 1 again for c, a.
    mDescentCount -= IsDescent(inPlace);
    mItems.insert(inPlace, ioItem);
    AddToIndex(ioItem);
    ioItem.mParent = this;
    ioItem.mHeldByParent = &ioItem;
}

void BinTreeItem::Unlink(TreeItemBase& ioItem)
{
    // The bin's reference may be the last one. Held here, it keeps the item alive until it is out
    // of the index and the list.
    const ITreeItemRef held = std::move(ioItem.mHeldByParent);
    ioItem.mParent = nullptr;
    RemoveFromIndex(ioItem);
    // The former neighbours now form a pair, which may be a descent.
    mDescentCount += IsDescent(mItems.erase(mItems.iterator_to(ioItem)));
}

}
