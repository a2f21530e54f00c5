/*
 * Saves, loads and closes a project while allocations fail, and checks after each failure that the
 * project or its file is still whole. Each test saves the fixture's project to mPath, then hands
 * ForEachShortage a step to run short of memory and a check to run with all of it. The check also
 * sets up the next round.
 */
#include "TestWholeProject.h"
#include <Core/TestMemory.h>
#include <qelcore/TestReports.h>

namespace CV {
namespace {

class ShortMemoryTest : public testing::TestWithParam<Shortage> {
protected:
    /// Runs a step again and again, and another one of its allocations fails each time: every one of the first, and
    /// fewer of the later ones. inExpect looks at what is left, with all memory there.
    template <class Step, class Expect> static void ForEachShortage(const Step& inStep, const Expect& inExpect)
    {
        // Numbers 0 to 12 all get their turn, then the gaps grow: 14, 16 and so on to 24, then 27,
        // as 24 / 12 adds 2 to the step.
        constexpr std::size_t kFineness = 12;
        bool hasFailed = true;
        for (std::size_t number = 0; hasFailed; number += 1 + number / kFineness) {
            SCOPED_TRACE(number);
            {
                const FailingAllocation failure(number, GetParam());
                try {
                    inStep();
                } catch (const std::exception&) {
                }
                // Asked while the failure is still in place. The loop ends once the step gets by
                // without reaching the allocation that would fail, so the last round runs
                // undisturbed.
                hasFailed = failure.HasFailed();
            }
            inExpect();
            if (HasFailure()) return;
        }
    }
    IProjectRef Open() const
    {
        IProjectRef project;
        GetCorvel()->LoadProject(mPath, {}, project);
        return project;
    }
    void ExpectOpensWhole() const
    {
        IProjectRef project = Open();
        ASSERT_TRUE(project);
        project->PostProcessLoad(mHost.MakeLoadSupport(project), {});
        ASSERT_TRUE(WaitForMedia(project));
        for (const INodePrivateRef& node : CollectNodes(project)) {
            const IMediaRef media(node);
            EXPECT_FALSE(media && media->IsOffline());
        }
    }

    // Members are built in this order and destroyed in reverse: the path and the project need the
    // host, and the project goes before the library does.
    TestReports mReports;
    const StartedLibrary mLibrary;
    const WholeHost mHost;
    const UTF16String mPath = mHost.GetPath("Film.vqproj");
    IProjectRef mProject = WholeProject::Build(mHost, {WholeProject::GetSteps().back()}); // with previews
};

TEST_P(ShortMemoryTest, ASaveAnswersAnErrorAndLeavesOneWholeFile)
{
    ASSERT_TRUE(ResultSucceeded(mProject->Save(mPath, /*inUpdate=*/true, {})));
    const std::string text = mHost.GetFolder().Read("Film.vqproj"), former = "the former file";
    const auto countFiles = [&] {
        return std::distance(std::filesystem::directory_iterator(mHost.GetFolder().GetNative()), {});
    };
    const auto fileCount = countFiles();
    Result result = kResult_Failure;
    const auto prepare = [&] {
        mHost.GetFolder().Write("Film.vqproj", former);
        mProject->MarkProjectAsDirty();
        // A save that throws leaves this value, and so counts as failed.
        result = kResult_Failure;
    };
    prepare();
    ForEachShortage([&] { result = mProject->Save(mPath, /*inUpdate=*/true, {}); },
                    [&] {
                        const std::string found = mHost.GetFolder().Read("Film.vqproj");
                        // An error may come after the new file is in place, but the former text
                        // may stay only with an error.
                        EXPECT_TRUE(found == text || (found == former && !ResultSucceeded(result)));
                        EXPECT_TRUE(!ResultSucceeded(result) || !mProject->IsProjectDirty());
                        EXPECT_EQ(countFiles(), fileCount);
                        prepare();
                    });
    EXPECT_TRUE(ResultSucceeded(mProject->Save(mPath, /*inUpdate=*/true, {})));
}

TEST_P(ShortMemoryTest, AProjectThatCouldNotBeOpenedOpensLater)
{
    ASSERT_TRUE(ResultSucceeded(mProject->Save(mPath, /*inUpdate=*/true, {})));
    IProjectRef project;
    ForEachShortage(
        [&] {
            project = Open();
            if (project) project->PostProcessLoad(mHost.MakeLoadSupport(project), {});
        },
        [&] {
            // What a failed load left behind is released with memory there again.
            project.Clear();
            ExpectOpensWhole();
        });
}

TEST_P(ShortMemoryTest, AProjectWhoseMediaAreStillLookedForCanBeClosed)
{
    ASSERT_TRUE(ResultSucceeded(mProject->Save(mPath, /*inUpdate=*/true, {})));
    const auto open = [&] {
        IProjectRef project = Open();
        project->PostProcessLoad(mHost.MakeLoadSupport(project), {});
        return project;
    };
    IProjectRef project = open();
    // Media may still be sought at this point, as open does not wait for them.
    ForEachShortage([&] { project.Clear(); },
                    [&] {
                        ExpectOpensWhole();
                        project = open();
                    });
}

INSTANTIATE_TEST_SUITE_P(, ShortMemoryTest, testing::Values(Shortage::kOnce, Shortage::kLasting));

}
}
