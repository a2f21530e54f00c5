#include <Project/ProjectMessagePoolers.h>
#include <algorithm>
#include <boost/container_hash/hash.hpp>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace CV {

using Places = std::vector<ProjectItemPlace>;

// An item that came to a bin as often as it left it has not moved.
static void CancelOpposites(Places& ioAdded, Places& ioRemoved)
{
    if (ioAdded.empty() || ioRemoved.empty()) return;
    using Key = std::pair<const IProjectItem*, const IProjectItem*>;
    std::unordered_map<Key, SInt64, boost::hash<Key>> arrivals(ioAdded.size() + ioRemoved.size());
    const auto getArrivals = [&arrivals](const ProjectItemPlace& inPlace) -> SInt64& {
        return arrivals[{inPlace.mItem.Get(), inPlace.mContainer.Get()}];
    };
    for (const ProjectItemPlace& place : ioAdded) ++getArrivals(place);
    for (const ProjectItemPlace& place : ioRemoved) --getArrivals(place);
    std::erase_if(ioAdded, [&](const ProjectItemPlace& inPlace) { return getArrivals(inPlace) <= 0; });
    std::erase_if(ioRemoved, [&](const ProjectItemPlace& inPlace) { return getArrivals(inPlace) >= 0; });
}

// Of an item that is listed several times the last place stays.
static void KeepLastPlaces(Places& ioPlaces)
{
    if (ioPlaces.size() < 2) return;
    std::unordered_map<const IProjectItem*, UInt32> timesListed(ioPlaces.size());
    for (const ProjectItemPlace& place : ioPlaces) ++timesListed[place.mItem.Get()];
    std::erase_if(ioPlaces, [&](const ProjectItemPlace& inPlace) { return --timesListed[inPlace.mItem.Get()] != 0; });
}

// What came to a listed bin, or left one, is left out, and so it is with the bins inside: a listener takes or drops such a
// bin with all that is in it.
static void RemoveCovered(Places& ioAdded, Places& ioRemoved)
{
    std::unordered_set<const IProjectItem*> bins;
    for (const Places* const places : {&ioAdded, &ioRemoved})
        for (const ProjectItemPlace& place : *places)
            if (place.mItem->GetType() == kProjectItemType_Bin) bins.insert(place.mItem.Get());
    if (bins.empty()) return;
    const auto isCovered = [&bins](const ProjectItemPlace& inPlace) {
        IProjectItemRef bin = inPlace.mContainer;
        while (bin && !bins.contains(bin.Get())) bin = bin->GetParent();
        return bool(bin);
    };
    std::erase_if(ioAdded, isCovered);
    std::erase_if(ioRemoved, isCovered);
}

void ProjectStructureChangedMessagePooler::Merge(ProjectStructureChangedMessage& ioOneMessage,
                                                 const ProjectStructureChangedMessage& inAnotherMessage) const
{
    Append(ioOneMessage.mAdded, inAnotherMessage.mAdded);
    Append(ioOneMessage.mRemoved, inAnotherMessage.mRemoved);
}

void ProjectStructureChangedMessagePooler::Finish(ProjectStructureChangedMessage& ioMessage) const
{
    CancelOpposites(ioMessage.mAdded, ioMessage.mRemoved);
    KeepLastPlaces(ioMessage.mAdded);
    KeepLastPlaces(ioMessage.mRemoved);
    RemoveCovered(ioMessage.mAdded, ioMessage.mRemoved);
}

void ProjectItemRenamedMessagePooler::Merge(ProjectItemRenamedMessage& ioOneMessage,
                                            const ProjectItemRenamedMessage& inAnotherMessage) const
{
    Append(ioOneMessage.mItems, inAnotherMessage.mItems);
}

void ProjectItemRenamedMessagePooler::Finish(ProjectItemRenamedMessage& ioMessage) const
{
    RemoveRepeats(ioMessage.mItems);
}

}
