/*
 * Declares the root bin, which is at once an item, a container that offers actions on its
 * contents, and a storable object. The project is attached after creation through SetProject, and
 * until then the name given to Create is used.
 */
#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <Project/ProjectItemActions.h>
#include <Project/ProjectItemContainerActions.h>

namespace CV {

// The top of a project's bin tree. It bears the project's name while there is one, and does not keep it alive.
class RootProjectItem : public ProjectItem, public ProjectItemContainerActions, public ISerializeable {
    ULVO_WEAK_OBJECT(RootProjectItem, ProjectItem, ProjectItemContainerActions, ISerializeable, RootProjectItem)
public:
    static constexpr Guid kInterfaceID{"650589A4-4229-489F-A238-BE385A226D6D"};
    static InterfaceRef<RootProjectItem> Create(const UTF16String& inName);
    // ProjectItem stands first among the bases and is already built when this pointer is passed
    // on, but the members of this class are not.
    RootProjectItem() : ProjectItemContainerActions(this) {}
    void SetProject(const IProjectRef& inProject);
    ProjectItemType GetType() const override { return kProjectItemType_Root; }
    UTF16String GetName() const override;
    UTF16String GetItemPath() const override;
    IProjectItemRef Clone() const override;
    static constexpr StoredClass kStored{"RootProjectItem", kRootProjectItemClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    void VisitParts(const PartVisitor& inVisit) override
    {
        // Visits the direct children only. What lies deeper is not reached from this loop.
        for (const IProjectItemRef& item : mItems) inVisit(item);
    }
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;
    void OnChildMessage(const Message& inMessage) override { ForwardChildMessage(inMessage); }
    // Gives null once the project is gone, so each use must take a reference and test it, as
    // GetName does.
    Ulvo::WeakReference mProject;
};
using RootProjectItemRef = InterfaceRef<RootProjectItem>;

}
