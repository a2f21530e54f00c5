/*
 * Gives the root bin its name, path, copies and stored form. The name is asked of the project each
 * time, so a renamed project needs no update here, and the item's own name serves when there is no
 * project.
 */
#include "RootProjectItem.h"
#include <CV/Project/IProject.h>
#include <Core/CreatableClass.h>
#include <Project/ProjectItemParent.h>
#include <Utils/ExpectVersion.h>

namespace CV {

CV_CREATABLE_CLASS(RootProjectItem)

RootProjectItemRef RootProjectItem::Create(const UTF16String& inName)
{
    const auto root = MakeObject<RootProjectItem>();
    root->InitName(inName);
    return root;
}

void RootProjectItem::SetProject(const IProjectRef& inProject)
{
    QELCORE_REQUIRE(inProject != NULL);
    QELCORE_REQUIRE(Ulvo::IWeakReferenceCapableRef(inProject) != NULL);
    mProject = Ulvo::WeakReference(inProject);
}

UTF16String RootProjectItem::GetName() const
{
    // The reference taken here keeps the project alive until its name has been fetched.
    const IProjectRef project(mProject.Get());
    return project ? project->GetName() : ProjectItem::GetName();
}

// With a project named Film this gives \Film.
UTF16String RootProjectItem::GetItemPath() const { return u'\\' + GetName(); }

IProjectItemRef RootProjectItem::Clone() const
{
    // The copy gets the present name as its own, because it is not tied to a project until
    // SetProject is called on it.
    const RootProjectItemRef root = Create(GetName());
    CloneItemsInto(*root.Get());
    return root;
}

void RootProjectItem::Serialize(StoredPart& ioPart)
{
    ExpectVersion(ioPart.GetVersion(), GetVersion());
    ProjectItem::Serialize(ioPart);
    ProjectItemParent::Serialize(ioPart);
}

void RootProjectItem::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext); // it keeps its GUID: nothing refers to a root bin by it
}

}
