#pragma once
#include "TestLoadSupport.h"
#include "TestProject.h"
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>
#include <Zephyrbase/TimeTransform.h>
#include <stdexcept>

inline CV::IMediaRef MakeMedia(const CV::UTF16String& inFilePath, const TestMediaInfo::Ref& inFile)
{
    inFile->mFilePath = inFilePath;
    inFile->mTitle = u"Take";
    return CV::Media::CreateFromMediaInfo(inFile, {}, {}, {});
}

inline CV::IProjectItemRef MakeClipItem(const CV::IMediaRef& inMedia)
{
    return CV::ProjectItemFactory::CreateClipProjectItem(
        CV::MasterClipFactory::CreateMasterClip({inMedia}, qelmediatypes::kTimeDisplay_25Timecode));
}

/// A project with one of each kind of item.
inline CV::IProjectRef MakeSampleProject()
{
    const CV::IProjectRef project = MakeProject();
    const CV::IProjectItemRef bin = MakeBin("Bin");
    Add(project, project->GetRootProjectItem(), {bin, MakeFile("notes.txt")});
    Add(project, bin, {MakeClipItem(MakeMedia(u"/films/beach.mov", TestMediaInfo::CreateFilm(250)))});
    return project;
}

inline void LookAtMasterClip(const CV::IMasterClipRef& inMasterClip)
{
    inMasterClip->GetDuration(CV::kMediaType_Any);
    inMasterClip->HasDefaultChannelGroups();
    inMasterClip->CreateVideoChildClip(0);
    inMasterClip->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000);
    for (CV::UInt32 index = 0; const CV::IClipRef clip = inMasterClip->GetClip(CV::kMediaType_Any, index); ++index) {
        clip->GetTimeTransform();
        clip->GetContent()->GetName();
    }
}

inline void CollectItems(const CV::IProjectItemRef& inBin, CV::ProjectItemList& ioItems)
{
    for (const CV::IProjectItemRef& item : GetItems(inBin)) {
        ioItems.push_back(item);
        if (CV::IProjectItemContainerRef(item)) CollectItems(item, ioItems);
    }
}

/// Goes on with a project that has just been read, as a host does: the pass after the load, a walk, edits and their
/// undo, a copy and a save. Whatever opens must stand all of that. Throws at what doesn't work.
inline void UseAsAHost(const CV::IProjectRef& inProject)
{
    const auto require = [](bool inCondition, const char* inWhat) {
        if (!inCondition) throw std::runtime_error(inWhat);
    };
    inProject->PostProcessLoad(CV::MakeObject<TestLoadSupport>(CV::kProjectLoadType_Open, inProject), {});
    qelcore::threads::PumpMainThread();

    const CV::IExecutorRef executor(inProject);
    const CV::IProjectItemRef root = inProject->GetRootProjectItem();
    CV::ProjectItemList items;
    CollectItems(root, items);
    for (const CV::IProjectItemRef& item : items) {
        item->GetItemPath();
        const CV::IClipProjectItemRef clipItem(item);
        if (clipItem && clipItem->GetMasterClip()) LookAtMasterClip(clipItem->GetMasterClip());
        executor->Execute(CV::IProjectItemActionsRef(item)->CreateRenameItemAction(u"Renamed"));
        require(item->GetName() == u"Renamed", "An item can't be renamed.");
    }
    const CV::ProjectItemList originals = GetItems(root);
    for (const CV::IProjectItemRef& item : originals) Add(inProject, root, {item->Clone()});
    Delete(inProject, originals);
    executor->Undo();

    require(bool(CV::GetCorvel()->CloneProject(inProject, {})), "The project can't be copied.");
    std::string text;
    require(Ulvo::ResultSucceeded(inProject->Save({}, text)), "The project can't be saved.");
}
