/*
 * Times deleting, undoing, renaming and selecting clips in large projects. Each benchmark builds a
 * ProjectOfClips before its loop, so that the building is not timed, and then works on that one
 * project. All but the selection go through TimeInTurns, which follows each timed step with an
 * untimed one that readies the project's executor for the next turn.
 */
#include "Sizes.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/MediaFactory.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Project/TestProject.h>
#include <benchmark/benchmark.h>

using namespace CV;

// How the cost of an edit grows with the project. The argument is the number of clips, which lie in bins of ten.
namespace {
struct ProjectOfClips {
    explicit ProjectOfClips(const benchmark::State& inState)
    {
        constexpr int kClipsInABin = 10;
        MediaFactory::OfflineMediaInfo film;
        film.mTitle = film.mFilePath = u"Film";
        film.mVideoStreams.emplace_back().mFrameRate = qelmediatypes::kFrameRate_VideoPAL;
        film.mVideoStreams[0].mDuration = TickTime(60.0);
        ProjectItemList bins;
        // Clips come in whole bins, so a count that is no multiple of ten is rounded up: 1,000
        // gives 100 bins, 1,001 would give 101.
        while (std::ssize(mClips) < inState.range(0)) {
            // The ten clips of a bin share one media.
            IMediaRef media;
            MediaFactory::CreateOfflineMedia(film, kMediaOffline_UserRequest, media);
            for (int clip = 0; clip < kClipsInABin; ++clip) {
                mClips.push_back(ProjectItemFactory::CreateClipProjectItem(
                    MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_25Timecode)));
            }
            // The range is the ten clips just made. The bins themselves are gathered and go under
            // the root together after the loop.
            Add(mProject, bins.emplace_back(MakeBin("Bin")), {mClips.end() - kClipsInABin, mClips.end()});
        }
        Add(mProject, mProject->GetRootProjectItem(), bins);
        // An Undo in a benchmark is meant to meet that benchmark's own edit, not the building.
        mExecutor->Clear();
    }
    // Members are made in this order and destroyed in reverse, so the library outlives all that
    // follows, and the executor can be made from the project.
    StartedLibrary mLibrary;
    const IProjectRef mProject = MakeProject();
    const IExecutorRef mExecutor{mProject};
    ProjectItemList mClips;
};
}

static void ProjectSizes(benchmark::internal::Benchmark* ioBenchmark)
{
    // With a fixed count the library calls the function once for each size, and the costly project
    // is not built again while it looks for a good count.
    ioBenchmark->Apply(Sizes<10000, 30000, 100000>)->Iterations(3)->Unit(benchmark::kMillisecond);
}

template <class Timed, class Untimed>
static void TimeInTurns(benchmark::State& ioState, const Timed& inTimed, const Untimed& inTakeBack)
{
    for (auto _ : ioState) {
        inTimed();
        ioState.PauseTiming();
        inTakeBack();
        ioState.ResumeTiming();
    }
}

static void DeleteAllClips(benchmark::State& ioState)
{
    const ProjectOfClips project(ioState);
    TimeInTurns(
        ioState, [&] { Delete(project.mProject, project.mClips); }, [&] { project.mExecutor->Undo(); });
}
BENCHMARK(DeleteAllClips)->Apply(ProjectSizes);

static void UndoDeletingAllClips(benchmark::State& ioState)
{
    const ProjectOfClips project(ioState);
    // The first timed Undo needs a deletion to take back; after that, each untimed Redo provides
    // one.
    Delete(project.mProject, project.mClips);
    TimeInTurns(
        ioState, [&] { project.mExecutor->Undo(); }, [&] { project.mExecutor->Redo(); });
}
BENCHMARK(UndoDeletingAllClips)->Apply(ProjectSizes);

// One clip at every size, so a time that rises with the argument comes from the project and not
// from the number deleted.
static void DeleteOneClip(benchmark::State& ioState)
{
    const ProjectOfClips project(ioState);
    TimeInTurns(
        ioState, [&] { Delete(project.mProject, {project.mClips[0]}); }, [&] { project.mExecutor->Undo(); });
}
BENCHMARK(DeleteOneClip)->Apply(ProjectSizes);

static void RenameAllClips(benchmark::State& ioState)
{
    const ProjectOfClips project(ioState);
    // Built once and untimed: 10,000 clips give 10,000 rename actions that run in a single
    // Execute.
    const auto action = CompoundAction::Create();
    for (const IProjectItemRef& clip : project.mClips)
        action->AddAction(IProjectItemActionsRef(clip)->CreateRenameItemAction(u"Take"));
    TimeInTurns(
        ioState, [&] { project.mExecutor->Execute(action); }, [&] { project.mExecutor->Clear(); });
}
BENCHMARK(RenameAllClips)->Apply(ProjectSizes);

static void SelectClipsOneByOne(benchmark::State& ioState)
{
    const ProjectOfClips project(ioState);
    for (auto _ : ioState) {
        // A new selection in each turn, or the clips would already be in it from the second turn
        // on.
        const IProjectItemSelectionRef selection = Select({});
        for (const IProjectItemRef& clip : project.mClips) selection->AddItem(clip);
    }
}
BENCHMARK(SelectClipsOneByOne)->Apply(ProjectSizes);
