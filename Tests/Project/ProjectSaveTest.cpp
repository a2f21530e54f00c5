/*
 * Checks that a save which is killed or runs out of room does not leave a broken project file. The
 * fixture saves two projects of a hundred files each and keeps both texts for comparison. The
 * tests then save over the first file in a forked child, and the parent reads what is left there.
 */
#include "TestProject.h"
#include <UlvoFoundation/TestFolder.h>
#include <chrono>
#include <csignal>
#include <random>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace CV;

namespace {

// Saves in a process of its own, to which anything may happen.
class ProjectSaveTest : public testing::Test {
protected:
    ProjectSaveTest()
    {
        for (const IProjectRef& project : {mProject, mOtherProject}) {
            ProjectItemList items;
            for (int item = 0; item < 100; ++item) items.push_back(MakeFile(std::to_string(item)));
            Add(project, project->GetRootProjectItem(), items);
        }
        mProject->Save(mPath, false, {});
        mText = mFolder.Read("Film.vqproj");
        mOtherProject->Save(mFolder.GetPath("Other.vqproj"), false, {});
        mOtherText = mFolder.Read("Other.vqproj");
    }
    template <class Work> static pid_t Start(const Work& inWork)
    {
        const pid_t process = fork();
        // _exit leaves without destructors or exit handlers, so the child does not tidy away what
        // the parent still uses.
        if (process == 0) _exit(inWork());
        return process;
    }
    static int WaitFor(pid_t inProcess) // answers what its work answered, or -1
    {
        int status = 0;
        waitpid(inProcess, &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    StartedLibrary mLibrary;
    const TestFolder mFolder;
    const UTF16String mPath = mFolder.GetPath("Film.vqproj");
    IProjectRef mProject = MakeProject(), mOtherProject = MakeProject();
    std::string mText, mOtherText;
};

TEST_F(ProjectSaveTest, KilledSaveLeavesOneOfTheTwoFilesWhole)
{
    const auto start = std::chrono::steady_clock::now();
    mProject->Save(mPath, true, {});
    const auto duration =
        std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::steady_clock::now() - start);
    std::mt19937 random(1);
    int othersFound = 0;
    for (int round = 0; round < 25; ++round) {
        const pid_t process = Start([&] {
            mOtherProject->Save(mPath, true, {});
            raise(SIGSTOP); // a busy machine may take long until here
            for (;;)
                for (const IProjectRef& project : {mProject, mOtherProject}) project->Save(mPath, true, {});
            // Never reached; it gives the lambda the int that _exit needs.
            return 0;
        });
        // WUNTRACED makes this return when the child stops itself, so the first save of the other
        // project is over before the random wait begins.
        waitpid(process, nullptr, WUNTRACED);
        kill(process, SIGCONT);
        // Up to six times the length of one save, so the kill can fall at different points of
        // several alternating saves.
        usleep(std::uniform_int_distribution<useconds_t>(0, 6 * duration.count())(random));
        kill(process, SIGKILL);
        EXPECT_EQ(WaitFor(process), -1);
        const std::string text = mFolder.Read("Film.vqproj");
        ASSERT_TRUE(text == mText || text == mOtherText) << "after round " << round;
        othersFound += text == mOtherText;
        IProjectRef project;
        EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadProject(mPath, {}, project)));
    }
    EXPECT_GT(othersFound, 0); // else no save came to its end, and the test says little
}

TEST_F(ProjectSaveTest, FullDiskLeavesTheOldFile)
{
    for (const rlim_t size : {rlim_t(0), rlim_t(mText.size() / 2), rlim_t(mText.size() - 1)}) {
        const pid_t process = Start([&] {
            // A write past the limit raises SIGXFSZ, which would end the child. When it is ignored
            // the write fails with an error instead, and Save has to report it.
            signal(SIGXFSZ, SIG_IGN);
            const rlimit limit{size, size};
            setrlimit(RLIMIT_FSIZE, &limit);
            // Without this mark the question after the save would say little: a failed save must
            // leave the project dirty.
            mOtherProject->MarkProjectAsDirty();
            return ResultSucceeded(mOtherProject->Save(mPath, true, {})) || !mOtherProject->IsProjectDirty() ? 1 : 0;
        });
        EXPECT_EQ(WaitFor(process), 0);
        EXPECT_TRUE(mFolder.Read("Film.vqproj") == mText);
        // Only the two files of the fixture may be there, so a failed save has to leave no partial
        // file behind.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(mFolder.GetNative()), {}), 2);
    }
}

}
