#include <Project/ProjectMessagePoolers.h>
#include <algorithm>
#include <span>

namespace CV {

using Places = std::vector<ProjectItemPlace>;

// Takes out of both lists what the later one undoes.
static void Cancel(Places& ioEarlier, Places& ioLater)
{
    std::erase_if(ioLater, [&](const ProjectItemPlace& inPlace) {
        const auto undone = std::find(ioEarlier.begin(), ioEarlier.end(), inPlace);
        if (undone == ioEarlier.end()) return false;
        ioEarlier.erase(undone);
        return true;
    });
}

static bool IsCovered(std::span<const ProjectItemPlace> inPlaces, const IProjectItemRef& inItem)
{
    return std::any_of(inPlaces.begin(), inPlaces.end(), [&](const ProjectItemPlace& inOther) {
        const IProjectItemRef& other = inOther.mItem;
        return other.Get() == inItem.Get() ||
               ((other->GetType() == kProjectItemType_Bin || other->GetType() == kProjectItemType_Root) && other->Contains(inItem));
    });
}

// An item that both lists name stays in its later place.
static void Unite(Places& ioEarlier, const Places& inLater)
{
    std::erase_if(ioEarlier, [&](const ProjectItemPlace& inPlace) { return IsCovered(inLater, inPlace.mItem); });
    const std::size_t count = ioEarlier.size();
    for (const ProjectItemPlace& place : inLater)
        if (!IsCovered({ioEarlier.data(), count}, place.mItem)) ioEarlier.push_back(place);
}

void ProjectStructureChangedMessagePooler::Merge(ProjectStructureChangedMessage& ioOneMessage, const ProjectStructureChangedMessage& inAnotherMessage) const
{
    Places added = inAnotherMessage.mAdded, removed = inAnotherMessage.mRemoved;
    Cancel(ioOneMessage.mAdded, removed);
    Cancel(ioOneMessage.mRemoved, added);
    Unite(ioOneMessage.mAdded, added);
    Unite(ioOneMessage.mRemoved, removed);
}

void ProjectItemRenamedMessagePooler::Merge(ProjectItemRenamedMessage& ioOneMessage, const ProjectItemRenamedMessage& inAnotherMessage) const
{
    ProjectItemList& items = ioOneMessage.mItems;
    for (const IProjectItemRef& item : inAnotherMessage.mItems)
        if (std::none_of(items.begin(), items.end(), [&](const IProjectItemRef& inOther) { return inOther.Get() == item.Get(); })) items.push_back(item);
}

}
