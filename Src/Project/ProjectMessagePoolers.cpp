#include <Project/ProjectMessagePoolers.h>
#include <algorithm>
#include <cstdint>
#include <iterator>
#include <unordered_map>

namespace CV {

using Places = std::vector<ProjectItemPlace>;

namespace {
// One action may send thousands of messages that grow into one list of thousands. So the new, short list is indexed and the old one only walked,
// and most of its items are passed by after a look at one bit.
class ItemIndex {
public:
    ItemIndex() = default;
    explicit ItemIndex(const Places& inPlaces)
    {
        for (const ProjectItemPlace& place : inPlaces) Add(place.mItem, &place);
    }
    void Add(const IProjectItemRef& inItem, const ProjectItemPlace* inPlace = nullptr)
    {
        mBits |= GetBit(inItem);
        mPlaces.emplace(inItem.Get(), inPlace);
    }
    bool Contains(const IProjectItemRef& inItem) const
    {
        return (mBits & GetBit(inItem)) != 0 && mPlaces.contains(inItem.Get());
    }
    bool Contains(const ProjectItemPlace& inPlace) const
    {
        return Contains(inPlace.mItem) && *mPlaces.at(inPlace.mItem.Get()) == inPlace;
    }
    bool ContainsOneAbove(const IProjectItemRef& inItem) const // or the item itself
    {
        IProjectItemRef item = inItem;
        while (item && !Contains(item)) item = item->GetParent();
        return bool(item);
    }

private:
    static UInt64 GetBit(const IProjectItemRef& inItem)
    {
        return UInt64(1) << (reinterpret_cast<std::uintptr_t>(inItem.Get()) * 0x9E3779B97F4A7C15u >> 58);
    }
    UInt64 mBits = 0;
    std::unordered_map<const IProjectItem*, const ProjectItemPlace*> mPlaces;
};
}

// Takes out of both lists what the later one undoes.
static void Cancel(Places& ioEarlier, Places& ioLater)
{
    if (ioEarlier.empty() || ioLater.empty()) return;
    const ItemIndex later(ioLater);
    ItemIndex undone;
    std::erase_if(ioEarlier, [&](const ProjectItemPlace& inPlace) {
        if (!later.Contains(inPlace)) return false;
        undone.Add(inPlace.mItem);
        return true;
    });
    std::erase_if(ioLater, [&](const ProjectItemPlace& inPlace) { return undone.Contains(inPlace.mItem); });
}

// An item that both lists name stays in its later place. What lies in a bin that is listed too is left out.
static void Unite(Places& ioEarlier, const Places& inLater)
{
    if (inLater.empty()) return;
    const ItemIndex later(inLater);
    ItemIndex aboveLater;
    bool hasBins = false;
    for (const ProjectItemPlace& place : inLater) {
        hasBins |= place.mItem->GetType() == kProjectItemType_Bin;
        for (IProjectItemRef bin = place.mItem->GetParent(); bin && !aboveLater.Contains(bin); bin = bin->GetParent())
            aboveLater.Add(bin);
    }
    ItemIndex binsAboveLater; // that the earlier list names
    std::erase_if(ioEarlier, [&](const ProjectItemPlace& inPlace) {
        if (hasBins ? later.ContainsOneAbove(inPlace.mItem) : later.Contains(inPlace.mItem)) return true;
        if (aboveLater.Contains(inPlace.mItem)) binsAboveLater.Add(inPlace.mItem);
        return false;
    });
    std::copy_if(inLater.begin(), inLater.end(), std::back_inserter(ioEarlier),
                 [&](const ProjectItemPlace& inPlace) { return !binsAboveLater.ContainsOneAbove(inPlace.mItem); });
}

void ProjectStructureChangedMessagePooler::Merge(ProjectStructureChangedMessage& ioOneMessage,
                                                 const ProjectStructureChangedMessage& inAnotherMessage) const
{
    Places added = inAnotherMessage.mAdded, removed = inAnotherMessage.mRemoved;
    Cancel(ioOneMessage.mAdded, removed);
    Cancel(ioOneMessage.mRemoved, added);
    Unite(ioOneMessage.mAdded, added);
    Unite(ioOneMessage.mRemoved, removed);
}

void ProjectItemRenamedMessagePooler::Merge(ProjectItemRenamedMessage& ioOneMessage,
                                            const ProjectItemRenamedMessage& inAnotherMessage) const
{
    ProjectItemList& items = ioOneMessage.mItems;
    for (const IProjectItemRef& item : inAnotherMessage.mItems)
        if (std::none_of(items.begin(), items.end(),
                         [&](const IProjectItemRef& inOther) { return inOther.Get() == item.Get(); }))
            items.push_back(item);
}

}
