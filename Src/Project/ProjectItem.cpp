/*
 * Derives an item's parent, path and containment from its container pointer by climbing one parent
 * at a time, and stores, copies and renames the item.
 */
#include <CV/Project/IProjectLoadSupport.h>
#include <Project/ProjectItem.h>
#include <Project/ProjectItemParent.h>

namespace CV {

// An item held by an orphan item has a container but no parent, as GetItem is empty there.
IProjectItemRef ProjectItem::GetParent() const { return mContainer ? mContainer->GetItem() : IProjectItemRef(); }

UTF16String ProjectItem::GetItemPath() const
{
    const IProjectItemRef parent = GetParent();
    return parent ? parent->GetItemPath() + u'\\' + GetName() : GetName();
}

bool ProjectItem::Contains(const IProjectItemRef& inItem) const
{
    // The climb starts at the item itself, so an item contains itself, and an empty one is in
    // nothing.
    for (IProjectItemRef item = inItem; item; item = item->GetParent())
        if (item.Get() == this) return true;
    return false;
}

void ProjectItem::SetName(const UTF16String& inName)
{
    mName = inName;
    NotifyWith([this] { return ProjectItemRenamedMessage(this); });
}

void ProjectItem::CopyInit(const ProjectItem& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    mName = inSource.mName;
}

void ProjectItem::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("ProjectItem");
    part.Value("Name", mName);
    Node::Serialize(part);
}

void ProjectItem::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    if (inLoadSupport->GetLoadType() != kProjectLoadType_Open) MakeIDUnique();
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
}

}
