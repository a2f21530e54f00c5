#pragma once
#include "TestLoadSupport.h"
#include "TestProject.h"
#include <CV/Clip/IClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>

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
