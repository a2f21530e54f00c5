/*
 * Times the saving, opening and moving of items in one large project. LargeProject builds it and
 * saves it to a temporary folder, and GetProject hands the same one to the benchmarks, so each has
 * to leave it as it was. The two opening benchmarks read the same file, once through ProjectLoader
 * and once through Serializer, so their times can be compared directly. MoveItems measures either
 * a move or its undo and does the other with the clock paused.
 */
#include "Sizes.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/MediaFactory.h>
#include <Core/Serializer.h>
#include <Project/ProjectLoader.h>
#include <Project/TestProject.h>
#include <UlvoFoundation/TestFolder.h>
#include <benchmark/benchmark.h>

using namespace CV;

// A project of 100,000 clips in 1,000 bins, of 10,000 films.
namespace {
// The media is created offline, so no film has to exist on disk. The number gives each its own
// title and path.
IMediaRef MakeFilm(int inNumber)
{
    VideoStreamInfo picture;
    picture.mFrameRate = qelmediatypes::kFrameRate_VideoPAL;
    picture.mDuration = TickTime(60.0);
    MediaFactory::OfflineMediaInfo film;
    film.mTitle = u"Film " + Ulvo::MakeString(std::to_string(inNumber));
    film.mFilePath = u"/films/" + film.mTitle;
    film.mVideoStreams = {picture};
    IMediaRef media;
    MediaFactory::CreateOfflineMedia(film, kMediaOffline_UserRequest, media);
    return media;
}

struct LargeProject {
    // The order of the members matters: the library must run before the project is made, the path
    // needs the folder, and the root item needs the project.
    StartedLibrary mLibrary;
    TestFolder mFolder;
    UTF16String mPath = mFolder.GetPath("Film.vqproj");
    IProjectRef mProject = MakeProject();
    IProjectItemRef mRoot = mProject->GetRootProjectItem();
    ProjectItemList mBins;
    LargeProject()
    {
        constexpr int kClipsInABin = 100;
        // 100,000 clips make 1,000 bins, each with ten films of ten clips.
        const int binCount = GetSize(100000) / kClipsInABin;
        for (int bin = 0; bin < binCount; ++bin) {
            mBins.push_back(MakeBin("Bin " + std::to_string(bin)));
            ProjectItemList items;
            for (int film = 0; film < 10; ++film) {
                // Bin 3 and film 4 give number 34, so no two bins share a film.
                const IMediaRef media = MakeFilm(10 * bin + film);
                for (int clip = 0; clip < 10; ++clip)
                    items.push_back(ProjectItemFactory::CreateClipProjectItem(
                        MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_25Timecode)));
            }
            Add(mProject, mBins.back(), items);
        }
        // The bins are filled first and then join the root in one step.
        Add(mProject, mRoot, mBins);
        // The opening benchmarks read this file, so it has to be there whichever benchmark runs
        // first.
        mProject->Save(mPath, true, {});
    }
};
}

static LargeProject& GetProject()
{
    // Built at the first call and kept until the program ends, since building it for each
    // benchmark would take long.
    static LargeProject sProject;
    return sProject;
}

static void SaveProject(benchmark::State& ioState)
{
    LargeProject& project = GetProject();
    for (auto _ : ioState) project.mProject->Save(project.mPath, false, {});
}
BENCHMARK(SaveProject)->Unit(benchmark::kMillisecond);

static void OpenProjectByTheFastRoad(benchmark::State& ioState)
{
    for (auto _ : ioState) {
        UlvoUnknownRef loaded;
        ProjectLoader::LoadProject(GetProject().mPath, {}, loaded);
        // Checking and releasing the loaded project are kept out of the time.
        ioState.PauseTiming();
        if (!loaded) ioState.SkipWithError("not opened");
        loaded.Clear();
        ioState.ResumeTiming();
    }
}
BENCHMARK(OpenProjectByTheFastRoad)->Unit(benchmark::kMillisecond);

static void OpenProjectByTheGeneralRoad(benchmark::State& ioState)
{
    for (auto _ : ioState) {
        UlvoUnknownRef loaded;
        Serializer::LoadObject(GetProject().mPath, ImmutableString::CreateStatic("Project"), {}, loaded);
        ioState.PauseTiming();
        if (!loaded) ioState.SkipWithError("not opened");
        loaded.Clear();
        ioState.ResumeTiming();
    }
}
BENCHMARK(OpenProjectByTheGeneralRoad)->Unit(benchmark::kMillisecond);

// Moves 10,000 items from all bins into one, or undoes that.
static void MoveItems(benchmark::State& ioState)
{
    LargeProject& project = GetProject();
    const IExecutorRef executor(project.mProject);
    ProjectItemList items;
    // Starts at 1 because bin 0 is the target. With 11 items of each bin, 909 bins give 9,999, so
    // one more is taken and 10,010 move. With 100 of each, 100 bins are enough.
    for (std::size_t bin = 1; bin < project.mBins.size() && items.size() < 10000; ++bin) {
        const ProjectItemList binItems = GetItems(project.mBins[bin]);
        // The second argument must not exceed the 100 items of a bin, or the range would run past
        // its end.
        items.insert(items.end(), binItems.begin(), binItems.begin() + ioState.range(1));
    }
    for (auto _ : ioState) {
        // Either way the iteration ends with the items back in their own bins, so the next can
        // move the same ones.
        if (ioState.range(0)) {
            ioState.PauseTiming();
            Move(project.mProject, project.mBins[0], items);
            ioState.ResumeTiming();
            executor->Undo();
        } else {
            Move(project.mProject, project.mBins[0], items);
            ioState.PauseTiming();
            executor->Undo();
            ioState.ResumeTiming();
        }
    }
}
// 11 takes a few items out of many bins, and 100 empties fewer bins altogether, with about the
// same number moved.
BENCHMARK(MoveItems)
    ->ArgNames({"undo", "of each bin"})
    ->Args({0, 11})
    ->Args({1, 11})
    ->Args({0, 100})
    ->Args({1, 100})
    ->Unit(benchmark::kMillisecond);
