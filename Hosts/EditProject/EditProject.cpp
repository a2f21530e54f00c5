// A host program in small. It makes a project, files items into bins, edits them with undo and redo, saves the project and opens it again,
// and shows the bins after every step.
#include "LoadSupport.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <CV/Core/IProgress.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/MediaFactory.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectItem.h>
#include <CV/Project/Settings.h>
#include <Plinth/ApplicationInfo.h>
#include <UlvoFoundation/ClassFactory.h>
#include <cmath>
#include <filesystem>
#include <iostream>
#include <string>

using namespace CV;

static std::string GetLength(const IProjectItemRef& inItem) // of a clip, as far as its in and out points let it play
{
    const IClipProjectItemRef clip(inItem);
    return clip ? "  " + std::to_string(std::lround(clip->GetMasterClip()->GetDuration(kMediaType_Any).ToSeconds())) +
                      " s"
                : "";
}

static void PrintItems(const IProjectItemContainerRef& inBin, const std::string& inIndent)
{
    ProjectItemList items;
    inBin->GetItems(items);
    for (const IProjectItemRef& item : items) {
        const IProjectItemContainerRef bin(item); // empty when the item is no bin
        std::cout << inIndent << Ulvo::MakeStdString(item->GetName()) << GetLength(item) << (bin ? "/\n" : "\n");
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

// A film that is not on this machine. A host that can read films makes the media from the file.
static IProjectItemRef MakeClip(const UTF16String& inTitle)
{
    VideoStreamInfo picture;
    picture.mFrameRate = qelmediatypes::kFrameRate_VideoPAL;
    picture.mDuration = TickTime(60.0);
    MediaFactory::OfflineMediaInfo film;
    film.mFilePath = u"/films/" + inTitle + u".mov";
    film.mTitle = inTitle;
    film.mVideoStreams = {picture};
    IMediaRef media;
    MediaFactory::CreateOfflineMedia(film, kMediaOffline_UserRequest, media);
    return ProjectItemFactory::CreateClipProjectItem(
        MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_25Timecode));
}

static void EditNewProject(const UTF16String& inPath)
{
    const IProjectSettingsRef settings(Ulvo::CreateClassInstanceRef(kProjectSettingsClassID));
    const IProjectRef project = GetCorvel()->CreateProject(inPath, settings);

    // Every edit is an action. The project's executor runs it, and can undo it.
    const IExecutorRef executor(project);
    const IProjectItemContainerRef root(project->GetRootProjectItem());
    const IProjectItemRef day = ProjectItemFactory::CreateBinProjectItem(u"Day 1"),
                          night = ProjectItemFactory::CreateBinProjectItem(u"Night");
    const IProjectItemRef waves = MakeClip(u"Waves"), sunset = MakeClip(u"Sunset");
    const IProjectItemRef notes = ProjectItemFactory::CreateFileProjectItem(u"/films/notes.txt");
    executor->Execute(project->CreateAddItemsAction(Select({day, night, waves, sunset, notes}), root));
    Show("A new project with two bins, two clips and a file", project);

    executor->Execute(project->CreateMoveItemsAction(Select({waves, sunset}), IProjectItemContainerRef(day)));
    Show("The clips go into a bin", project);

    executor->Execute(IProjectItemActionsRef(sunset)->CreateRenameItemAction(u"Sunset at the beach"));
    Show("One gets another name", project);

    const IMasterClipRef masterClip = IClipProjectItemRef(sunset)->GetMasterClip();
    executor->Execute(masterClip->CreateSetInPointAction(kMediaType_Any, TickTime(20.0)));
    executor->Execute(masterClip->CreateSetOutPointAction(kMediaType_Any, TickTime(35.0)));
    Show("And in and out points", project);

    // Ask first whether an edit can be done: an action that can't be done throws.
    const IProjectItemSelectionRef unused = Select({night, waves});
    SInt32 whyNot = 0;
    if (project->QueryDeleteItems(unused, whyNot)) executor->Execute(project->CreateDeleteItemsAction(unused, false));
    Show("What is not needed is deleted", project);

    executor->Undo();
    Show("Undone", project);
    executor->Redo();
    Show("And redone", project);

    const bool isSaved = ResultSucceeded(project->Save(inPath, true, {}));
    Show(isSaved ? "Saved" : "The project can't be saved", project);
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
