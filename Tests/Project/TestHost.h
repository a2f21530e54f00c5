#pragma once
#include "TestLoadSupport.h"
#include "TestProject.h"
#include <CV/Clip/IClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <Core/Node.h>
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

using NodeSet = std::set<CV::INodePrivateRef>;

/// Every object of the model that belongs to the project.
inline NodeSet CollectNodes(const CV::IProjectRef& inProject)
{
    NodeSet nodes;
    CV::INodePrivateRef(inProject->GetRootProjectItem())->GetRootNode()->CollectNodes(/*inDocumentOnly=*/false, nodes);
    return nodes;
}

/// Pumps until the media of an opened project are found or offline, which they announce. False: one waits for ever.
inline bool WaitForMedia(const CV::IProjectRef& inProject)
{
    constexpr std::uint32_t kMostMilliseconds = 5000;
    const NodeSet nodes = CollectNodes(inProject);
    const auto isWaiting = [](const CV::INodePrivateRef& inNode) {
        const CV::IMediaRef media(inNode);
        return media && media->GetMediaInfoStatus(/*inRequestRelink=*/true) == CV::kMediaInfo_Pending;
    };
    const auto isDone = [&] { return std::ranges::none_of(nodes, isWaiting); };
    return qelcore::threads::PumpMainThreadUntil(isDone, kMostMilliseconds);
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
