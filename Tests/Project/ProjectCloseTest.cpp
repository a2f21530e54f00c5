/*
 * Checks what happens when the last reference to a project goes: the project object dies, and the
 * files registered as deletable under its path leave the disk. AddDeletableFile gives the tests a
 * real file to watch, so its presence shows whether the close has taken place. The tests vary what
 * could delay or upset a close: waiting messages, a release on another thread, a second project
 * with the same path, and a shutdown before or after the release. PumpMainThread delivers what
 * waits for the main thread, so its place between the checks matters.
 */
#include "TestHost.h"
#include <CV/FileCache/IFileCache.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/TestFolder.h>
#include <qelcore/FailingAllocation.h>
#include <thread>

using namespace CV;
using Ulvo::PathUtils::ExistsOnDisk;

namespace {
struct Listener : Ulvo::Listener {
    void OnMessage(const Message&) override {}
};
}

// The file has no owner afterwards: the cache deletes it by itself.
static UTF16String AddDeletableFile(const IProjectRef& inProject, const TestFolder& inFolder)
{
    // The file must really be on disk, though empty, or the later checks for its absence would
    // pass without a deletion.
    const UTF16String path = inFolder.Write("preview.mov", "");
    const IFileOwnerRef owner(MakeMedia(path, TestMediaInfo::CreateVideo(1)));
    GetCorvel()->GetFileCache()->RegisterDeletableFile(inProject->GetFullPath(), path, owner);
    return path;
}

TEST(ProjectClose, WaitingMessagesKeepNoReleasedProjectOpen)
{
    const StartedLibrary library;
    const TestFolder folder;
    const UTF16String path = folder.GetPath("Film.vqproj");
    // With 0 the messages of the save are still waiting when the project is released, with 1 a
    // pump has come first.
    for (const int pumpsBeforeTheRelease : {0, 1}) {
        IProjectRef project = MakeProject(path);
        Listener listener;
        Ulvo::StationUtils::AddListener(INotificationRef(project)->GetStationID(), listener);
        ASSERT_TRUE(ResultSucceeded(project->Save(path, true, {})));
        const Ulvo::WeakReference released(project);
        if (pumpsBeforeTheRelease != 0) qelcore::threads::PumpMainThread();
        project.Clear();
        EXPECT_FALSE(released.Get());

        ASSERT_TRUE(ResultSucceeded(GetCorvel()->LoadProject(path, {}, project)));
        // The path is that of the project just released, so anything left over from it could hit
        // this file. Both pumps run while the new project is held, and the file has to survive
        // them.
        const UTF16String file = AddDeletableFile(project, folder);
        qelcore::threads::PumpMainThread();
        qelcore::threads::PumpMainThread();
        EXPECT_TRUE(ExistsOnDisk(file));
        project.Clear();
        EXPECT_FALSE(ExistsOnDisk(file));
    }
}

// A player that looks at a project while the user closes it may be the last to hold it.
TEST(ProjectClose, WhatAnotherThreadLetsGoOfClosesOnTheMainThreadThoughThereIsNoMemory)
{
    const StartedLibrary library;
    const TestFolder folder;
    IProjectRef project = MakeProject();
    const UTF16String file = AddDeletableFile(project, folder);
    Ulvo::WeakReference deleted;
    {
        const IProjectItemRef item = MakeClipItem(MakeMedia(u"/films/beach.mov", TestMediaInfo::CreateFilm(25)));
        deleted = Ulvo::WeakReference(IClipProjectItemRef(item)->GetMasterClip());
        Add(project, project->GetRootProjectItem(), {item});
        Delete(project, {item});
    }
    // The undo history still holds the deleted item, and with it the master clip.
    ASSERT_TRUE(deleted.Get());
    std::thread([&] {
        const FailingAllocation none(0, Shortage::kLasting);
        project.Clear();
    }).join();
    EXPECT_TRUE(deleted.Get()) << "the history is the main thread's";
    EXPECT_TRUE(ExistsOnDisk(file));
    qelcore::threads::PumpMainThread();
    EXPECT_FALSE(deleted.Get());
    EXPECT_FALSE(ExistsOnDisk(file));
}

TEST(ProjectClose, AHostsFilesGoWithTheLastProjectThatHasThePath)
{
    const StartedLibrary library;
    const TestFolder folder;
    IProjectRef first = MakeProject(), second = MakeProject();
    const UTF16String file = AddDeletableFile(first, folder);
    ASSERT_TRUE(ResultSucceeded(first->Save(folder.GetPath("Other.vqproj"), true, {})));
    first.Clear();
    EXPECT_TRUE(ExistsOnDisk(file));
    second.Clear();
    EXPECT_FALSE(ExistsOnDisk(file));
}

TEST(ProjectClose, DeletableFilesGoWithoutAPumpBeforeOrAfterShutdown)
{
    const TestFolder folder;
    enum Release { kBefore, kBeforeOnAnotherThread, kAfter };
    for (const Release release : {kBefore, kBeforeOnAnotherThread, kAfter}) {
        // There is no StartedLibrary here, because each round starts the library and shuts it down
        // itself.
        Initialize();
        IProjectRef project = MakeProject();
        project->MarkProjectAsDirty();
        const UTF16String file = AddDeletableFile(project, folder);
        if (release == kBefore) project.Clear();
        if (release == kBeforeOnAnotherThread) std::thread([&] { project.Clear(); }).join();
        Shutdown();
        // Only kAfter still holds the project here; for the other two the reference is already
        // empty.
        project.Clear();
        EXPECT_FALSE(ExistsOnDisk(file)) << release;
    }
}
