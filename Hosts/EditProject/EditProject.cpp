// A host program in small. It makes a project, files items into bins, edits them with undo and redo, saves the project and opens it again,
// and shows the bins after every step.
#include "LoadSupport.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <CV/Core/IProgress.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectItem.h>
#include <CV/Project/Settings.h>
#include <Plinth/ApplicationInfo.h>
#include <UlvoFoundation/ClassFactory.h>
#include <filesystem>
#include <iostream>
#include <string>

using namespace CV;

static void PrintItems(const IProjectItemContainerRef& inBin, const std::string& inIndent)
{
    ProjectItemList items;
    inBin->GetItems(items);
    for (const IProjectItemRef& item : items) {
        const IProjectItemContainerRef bin(item); // empty when the item is no bin
        std::cout << inIndent << Ulvo::MakeStdString(item->GetName()) << (bin ? "/\n" : "\n");
        if (bin) PrintItems(bin, inIndent + "    ");
    }
}

static void Show(const std::string& inStep, const IProjectRef& inProject)
{
    std::cout << '\n' << inStep << (inProject->IsProjectDirty() ? "  (not saved yet)\n" : "\n");
    PrintItems(IProjectItemContainerRef(inProject->GetRootProjectItem()), "    ");
}

static IProjectItemSelectionRef Select(const ProjectItemList& inItems)
{
    const IProjectItemSelectionRef selection(Ulvo::CreateClassInstanceRef(kProjectItemSelectionClassID));
    selection->AddItems(inItems);
    return selection;
}

static void EditNewProject(const UTF16String& inPath)
{
    const IProjectSettingsRef settings(Ulvo::CreateClassInstanceRef(kProjectSettingsClassID));
    const IProjectRef project = GetCorvel()->CreateProject(inPath, settings);

    // Every edit is an action. The project's executor runs it, and can undo it.
    const IExecutorRef executor(project);
    const IProjectItemContainerRef root(project->GetRootProjectItem());
    const IProjectItemRef ideas = ProjectItemFactory::CreateBinProjectItem(u"Ideas"), scripts = ProjectItemFactory::CreateBinProjectItem(u"Scripts");
    const IProjectItemRef notes = ProjectItemFactory::CreateFileProjectItem(u"/films/notes.txt");
    const IProjectItemRef beach = ProjectItemFactory::CreateFileProjectItem(u"/films/beach.txt");
    executor->Execute(project->CreateAddItemsAction(Select({ideas, scripts, notes, beach}), root));
    Show("A new project with two bins and two files", project);

    executor->Execute(project->CreateMoveItemsAction(Select({notes, beach}), IProjectItemContainerRef(ideas)));
    Show("The files go into a bin", project);

    executor->Execute(IProjectItemActionsRef(beach)->CreateRenameItemAction(u"A day at the beach"));
    Show("One gets another name", project);

    // Ask first whether an edit can be done: an action that can't be done throws.
    const IProjectItemSelectionRef unused = Select({scripts, notes});
    SInt32 whyNot = 0;
    if (project->QueryDeleteItems(unused, whyNot)) executor->Execute(project->CreateDeleteItemsAction(unused, false));
    Show("What is not needed is deleted", project);

    executor->Undo();
    Show("Undone", project);
    executor->Redo();
    Show("And redone", project);

    project->Save(inPath, true, {});
    Show("Saved", project);
}

static void OpenProject(const UTF16String& inPath)
{
    IProjectRef project;
    if (!ResultSucceeded(GetCorvel()->LoadProject(inPath, {}, project))) {
        std::cout << "\nThe project can't be opened\n";
        return;
    }
    project->PostProcessLoad(Ulvo::MakeObject<LoadSupport>(project), {});
    Show("Opened again from " + Ulvo::MakeStdString(inPath), project);
}

int main()
{
    Plinth::SetApplicationInfo({Plinth::kApplicationType_Default, "EditProject", "1.0"});
    Initialize();
    const UTF16String path = Ulvo::MakeString((std::filesystem::temp_directory_path() / "Holiday.vqproj").native());
    EditNewProject(path);
    OpenProject(path);
    Shutdown();
}
