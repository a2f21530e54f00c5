/*
 * Measures time and memory for large numbers of clips and master clips: copying, making,
 * registering as uses, saving and opening. Where a benchmark reports bytes, it takes the growth of
 * used memory over its last pass, while the results are still held, and divides it by their
 * number. References that a pass fills are cleared with the timer paused. MakeFilm supplies the
 * master clips, and the benchmarks that use it keep a StartedLibrary alive around them.
 */
#include "Sizes.h"
#include "UsedMemory.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Media/MediaFactory.h>
#include <Clip/AudioClip.h>
#include <Clip/ChildClip.h>
#include <Clip/IMasterClipPrivate.h>
#include <Clip/TestContent.h>
#include <Clip/VideoClip.h>
#include <Project/ProjectLoader.h>
#include <Project/TestProject.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/TestFolder.h>
#include <benchmark/benchmark.h>
#include <vector>

// Placing clips: copies that play the content of their source.
static void CopyClips(benchmark::State& ioState, const CV::ClipRef& inClip)
{
    // Sized before the first measurement, so the vector's own storage is not part of the bytes.
    std::vector<CV::IClipRef> copies(GetSize(100000));
    std::size_t bytes = 0;
    for (auto _ : ioState) {
        const std::size_t before = GetUsedMemory();
        for (CV::IClipRef& copy : copies) copy = inClip->CreateCopySharingContent(false);
        bytes = GetUsedMemory() - before;
        ioState.PauseTiming();
        // Without this the next pass would release an old copy with each assignment, which would
        // add to its time and hide the growth in memory.
        for (CV::IClipRef& copy : copies) copy.Clear();
        ioState.ResumeTiming();
    }
    ioState.counters["bytes"] = static_cast<double>(bytes) / static_cast<double>(copies.size());
}

static void CopyVideoClips(benchmark::State& ioState)
{
    CopyClips(ioState,
              CV::VideoClip::Create(TestContent::Create(CV::TickTime(10.0)), qelmediatypes::kFrameRate_VideoPAL));
}
BENCHMARK(CopyVideoClips)->Unit(benchmark::kMillisecond);

static void CopyAudioClips(benchmark::State& ioState)
{
    CopyClips(ioState, CV::AudioClip::Create(CV::IAudioRenderableRef(TestContent::Create(CV::TickTime(10.0))),
                                             qelmediatypes::kFrameRate_Audio48000));
}
BENCHMARK(CopyAudioClips)->Unit(benchmark::kMillisecond);

// A project of 100,000 films, each with a picture and stereo sound, in 1,000 bins.
static const int kFilmCount = GetSize(100000);

// Describes the media in memory and makes it as offline, so no film has to exist on disk. The
// number keeps the films apart: 7 gives Interview 7.mov.
static CV::IMasterClipRef MakeFilm(int inNumber)
{
    using namespace CV;
    MediaFactory::OfflineMediaInfo info;
    info.mFilePath = u"/Films/Interview " + Ulvo::MakeString(std::to_string(inNumber)) + u".mov";
    info.mTitle = u"Interview " + Ulvo::MakeString(std::to_string(inNumber));
    VideoStreamInfo& video = info.mVideoStreams.emplace_back();
    video.mFrameRate = qelmediatypes::kFrameRate_VideoPAL;
    // The sound below has the same length: 60 seconds are 1,500 frames at 25 per second and
    // 2,880,000 samples at 48,000.
    video.mDuration = TickTime(60.0);
    AudioStreamInfo& audio = info.mAudioStreams.emplace_back();
    audio.mFrameRate = qelmediatypes::kFrameRate_Audio48000;
    audio.mDuration = TickTime(60.0);
    audio.mChannelType = ZB::kAudioChannelType_Stereo;
    IMediaRef media;
    MediaFactory::CreateOfflineMedia(info, kMediaOffline_FileNotFound, media);
    return MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_25Timecode);
}

static void MakeMasterClips(benchmark::State& ioState)
{
    // Declared first and so destroyed last, after the vector of films.
    const StartedLibrary library;
    std::vector<CV::IMasterClipRef> films(kFilmCount);
    std::size_t bytes = 0;
    for (auto _ : ioState) {
        const std::size_t before = GetUsedMemory();
        for (int i = 0; i < kFilmCount; ++i) films[i] = MakeFilm(i);
        bytes = GetUsedMemory() - before;
        ioState.PauseTiming();
        for (CV::IMasterClipRef& film : films) film.Clear();
        ioState.ResumeTiming();
    }
    // Of one, with its clips, contents, media and streams.
    ioState.counters["bytes"] = static_cast<double>(bytes) / kFilmCount;
}
BENCHMARK(MakeMasterClips)->Unit(benchmark::kMillisecond);

// Makes 100,000 uses of one film, and releases them.
static void PlaceChildClips(benchmark::State& ioState)
{
    const StartedLibrary library;
    const CV::IMasterClipRef film = MakeFilm(0);
    const CV::IMasterClipPrivateRef privateFilm(film);
    std::vector<CV::IChildClipRef> uses;
    for (int i = 0; i < kFilmCount; ++i) uses.push_back(film->CreateVideoChildClip(0));
    // The loop registers the uses itself, so the film's own list is emptied before it.
    film->ClearChildClips();
    for (auto _ : ioState) {
        for (const CV::IChildClipRef& use : uses) privateFilm->RegisterChildClip(use->GetClip());
        // Both halves are timed. The film ends the pass as it began, so the next one can register
        // the same uses again.
        for (const CV::IChildClipRef& use : uses) privateFilm->UnregisterChildClip(use->GetClip());
    }
}
BENCHMARK(PlaceChildClips)->Unit(benchmark::kMillisecond);

// Fills bins of 100 films and puts them under the root in one call: 100,000 films give 1,000 bins.
// The inner loop does not look at kFilmCount, so another count is rounded up to whole hundreds;
// 250 would give 300 films.
static CV::IProjectRef MakeFilmProject(const CV::UTF16String& inPath)
{
    const CV::IProjectRef project = MakeProject(inPath);
    CV::ProjectItemList bins;
    for (int film = 0; film < kFilmCount;) {
        CV::ProjectItemList films;
        for (int i = 0; i < 100; ++i) films.push_back(CV::ProjectItemFactory::CreateClipProjectItem(MakeFilm(film++)));
        bins.push_back(MakeBin("Day " + std::to_string(bins.size())));
        Add(project, bins.back(), films);
    }
    Add(project, project->GetRootProjectItem(), bins);
    return project;
}

static void SaveMasterClips(benchmark::State& ioState)
{
    const StartedLibrary library;
    const TestFolder folder;
    const CV::UTF16String path = folder.GetPath("Films.vqproj");
    const CV::IProjectRef project = MakeFilmProject(path);
    for (auto _ : ioState) project->Save(path, false, {});
    ioState.counters["MB"] = static_cast<double>(Ulvo::File::SizeOnDisk(path)) / 1e6;
}
BENCHMARK(SaveMasterClips)->Unit(benchmark::kMillisecond);

// Opens them on the fast road.
static void OpenMasterClips(benchmark::State& ioState)
{
    const StartedLibrary library;
    const TestFolder folder;
    const CV::UTF16String path = folder.GetPath("Films.vqproj");
    // The reference to the built project ends with this statement, so the loop holds no project
    // but the one it loads.
    MakeFilmProject(path)->Save(path, true, {});
    for (auto _ : ioState) {
        CV::UlvoUnknownRef loaded;
        CV::ProjectLoader::LoadProject(path, {}, loaded);
        ioState.PauseTiming();
        if (!loaded) ioState.SkipWithError("not opened");
        loaded.Clear();
        ioState.ResumeTiming();
    }
}
BENCHMARK(OpenMasterClips)->Unit(benchmark::kMillisecond);
