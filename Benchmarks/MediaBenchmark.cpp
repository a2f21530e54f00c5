/*
 * Times the loading of a project's media from text, their relinking afterwards, and the setting
 * and deleting of proxies. MakeDocument saves offline media through the holder Films, and
 * LoadMedia and RelinkMedia read that text back. RelinkMedia also installs Host, which supplies
 * the info that brings the media online. The two proxy benchmarks share FilmsWithProxies, a
 * project with files in a temporary folder, and each reverses with the clock paused what it has
 * timed.
 */
#include "Sizes.h"
#include <CV/Clip/IClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <CV/Media/MediaFactory.h>
#include <CV/Media/MediaRelinking.h>
#include <Core/PostProcessContext.h>
#include <Core/Serializer.h>
#include <Core/TestRoot.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>
#include <Project/TestLoadSupport.h>
#include <Project/TestProject.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/TestFolder.h>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <filesystem>
#include <qelcore/Threads.h>
#include <vector>

// 20,000 films of a project: read from its document, then found again by a host that answers at once.
using namespace CV;

namespace {

const int kMediaCount = GetSize(20000);

// Holds the media in a document, as a project would.
class Films : public ISerializeable {
    ULVO_OBJECT(Films, ISerializeable, Films)
public:
    static constexpr Guid kInterfaceID{"3C5B1E4A-63C9-4D0F-9E5B-7A2C64F0D301"};
    // MakeDocument registers the class with the class factory under this ID and name, before
    // anything is saved or loaded.
    static constexpr StoredClass kStored{"Films", Guid("3C5B1E4A-63C9-4D0F-9E5B-7A2C64F0D302"), 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    // Serves both directions: saving writes the media from the vector, loading fills it.
    void Serialize(StoredPart& ioPart) override { ioPart.Objects("Media", "Medium", mMedia); }
    std::vector<IMediaRef> mMedia;
};

class Host : public IMediaInfoProvider {
    ULVO_OBJECT(Host, IMediaInfoProvider)
public:
    Result FindMediaInfo(MediaDescription& ioDescription, IMediaInfoRef& outMediaInfo) override
    {
        // The info takes over the path that was asked for, so each medium gets an answer for its
        // own file, though no such file exists.
        const auto info = TestMediaInfo::CreateFilm(250);
        info->mFilePath = ioDescription.mFilePath;
        outMediaInfo = info;
        return 0;
    }
};

const ImmutableString kFilms = ImmutableString::CreateStatic("Films");

// Needs a started library, so callers create that first. The media are made offline as not found,
// which is the state that relinking has to resolve.
std::string MakeDocument()
{
    Ulvo::ClassFactory::RegisterUlvoClass<Films>(Films::kStored.mClassID, Films::kStored.mName);
    const auto films = MakeObject<Films>();
    for (int i = 0; i < kMediaCount; ++i) {
        MediaFactory::OfflineMediaInfo info;
        // The number makes each path differ, from "/Films/Interview 0.mov" on, so no two media
        // stand for the same file.
        info.mFilePath = u"/Films/Interview " + Ulvo::MakeString(std::to_string(i)) + u".mov";
        info.mTitle = info.mFilePath;
        info.mVideoStreams.resize(1);
        info.mAudioStreams.resize(1);
        // The new empty reference at the end of the vector is filled in place.
        MediaFactory::CreateOfflineMedia(info, kMediaOffline_FileNotFound, films->mMedia.emplace_back());
    }
    std::string text;
    Serializer::SaveObject(UlvoUnknownRef(films), kFilms, {}, 1, text);
    return text;
}

void LoadMedia(benchmark::State& ioState)
{
    const StartedLibrary library;
    const std::string text = MakeDocument();
    for (auto _ : ioState) {
        InterfaceRef<Films> films;
        // The count is compared as well, so that a load which succeeds but brings too few media
        // isn't taken for a good time.
        if (!ResultSucceeded(Serializer::LoadObject(text, kFilms, {}, films)) ||
            std::ssize(films->mMedia) != kMediaCount)
            ioState.SkipWithError("not loaded");
        ioState.PauseTiming();
        films.Clear();
        ioState.ResumeTiming();
    }
}
BENCHMARK(LoadMedia)->Unit(benchmark::kMillisecond);

// The counter "Pass" is the part for which a user waits.
void RelinkMedia(benchmark::State& ioState)
{
    const StartedLibrary library;
    const std::string text = MakeDocument();
    // The provider is set for the whole process and stays until the end of this function, where it
    // is taken out so that later benchmarks don't meet it.
    SetMediaInfoProvider(MakeObject<Host>());
    double pass = 0;
    for (auto _ : ioState) {
        // Loading and attaching to a root only prepare the media. Each iteration needs freshly
        // loaded ones, because those of the last are already online.
        ioState.PauseTiming();
        InterfaceRef<Films> films;
        Serializer::LoadObject(text, kFilms, {}, films);
        const auto root = MakeObject<TestRoot>();
        for (const IMediaRef& media : films->mMedia) root->AddChild(media);
        ioState.ResumeTiming();

        const auto start = std::chrono::steady_clock::now();
        ResetMediaInfoRelinkingCount();
        ProjectLoadPostProcessContext context({}, {});
        const auto loadSupport = MakeObject<TestLoadSupport>();
        for (const IMediaRef& media : films->mMedia) IProjectPassesRef(media)->PostProcessLoad(loadSupport, context);
        // Only the calls of PostProcessLoad and their preparation are added here. The wait for the
        // media below counts in the benchmark's own time but not in this sum.
        pass += std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
        // Kept between the calls of areOnline, so each poll goes on at the first medium that
        // wasn't online yet. If 5,000 were found online, the next poll starts at index 5,000, and
        // the whole wait goes through the list only once.
        std::size_t online = 0;
        const auto areOnline = [&] {
            while (online < films->mMedia.size() &&
                   films->mMedia[online]->GetMediaInfoStatus(false) == kMediaInfo_Online)
                ++online;
            return online == films->mMedia.size();
        };
        // The answers need the main thread to be pumped. The limit keeps a medium that never comes
        // online from hanging the run.
        if (!qelcore::threads::PumpMainThreadUntil(areOnline, 60000)) ioState.SkipWithError("not relinked");
        ioState.PauseTiming();
        films.Clear();
        ioState.ResumeTiming();
    }
    // The library divides the sum by the iterations: 300 ms over three of them are shown as 100.
    ioState.counters["Pass"] = benchmark::Counter(pass, benchmark::Counter::kAvgIterations);
    SetMediaInfoProvider({});
}
BENCHMARK(RelinkMedia)->Unit(benchmark::kMillisecond);

// All films of a project get a proxy, or lose it. The argument is their number.
struct FilmsWithProxies {
    explicit FilmsWithProxies(std::int64_t inCount)
    {
        ProjectItemList items;
        for (std::int64_t i = 0; i < inCount; ++i) {
            const IMasterClipRef clip =
                MasterClipFactory::CreateMasterClip({MakeFilm("Card ", i)}, qelmediatypes::kTimeDisplay_25Timecode);
            items.push_back(ProjectItemFactory::CreateClipProjectItem(clip));
            // The contents and proxies are kept at equal indexes, so that content i later gets
            // proxy i.
            mContents.push_back(clip->GetClip(kMediaType_Video, 0)->GetContent());
            mProxies.push_back(MakeFilm("Proxies ", i));
        }
        Add(mProject, mProject->GetRootProjectItem(), items);
    }
    /// A camera begins each card with the same name.
    IMediaRef MakeFilm(const std::string& inFolder, std::int64_t inNumber) const
    {
        constexpr std::int64_t kClipsOnACard = 32;
        // Number 70 gives folder 70 / 32 = 2 and clip 70 % 32 = 6, so the film is "Card 2/Clip 6"
        // and its proxy "Proxies 2/Clip 6".
        const std::string folder = inFolder + std::to_string(inNumber / kClipsOnACard);
        // Called for every film, though only the first of a folder creates it. An existing
        // directory is no error.
        std::filesystem::create_directory(mFolder.GetNative() / folder);
        const auto info = TestMediaInfo::CreateFilm(250);
        // The file is empty but exists. What the media knows of its streams comes from the info.
        info->mFilePath = mFolder.Write(folder + "/Clip " + std::to_string(inNumber % kClipsOnACard), "");
        return Media::CreateFromMediaInfo(info, {}, {}, {});
    }
    void SetProxies() const
    {
        for (std::size_t i = 0; i < mContents.size(); ++i) mContents[i]->SetProxyMedia(mProxies[i]);
    }
    void DeleteProxies() const
    {
        for (const IContentRef& content : mContents) content->DeleteProxy();
    }
    // Members are initialized in this order, before the constructor's body uses them, and
    // destroyed in reverse: the media and the project go first, then the library, and the folder
    // last.
    const TestFolder mFolder;
    const StartedLibrary mLibrary;
    const IProjectRef mProject = MakeProject();
    std::vector<IContentRef> mContents;
    std::vector<IMediaRef> mProxies;
};

void SetProxies(benchmark::State& ioState)
{
    const FilmsWithProxies films(ioState.range(0));
    for (auto _ : ioState) {
        films.SetProxies();
        ioState.PauseTiming();
        // Without this, the next iteration would set proxies that are already there.
        films.DeleteProxies();
        ioState.ResumeTiming();
    }
}
BENCHMARK(SetProxies)->Apply(Sizes<800, 3200>)->Unit(benchmark::kMillisecond);

void DeleteProxies(benchmark::State& ioState)
{
    const FilmsWithProxies films(ioState.range(0));
    for (auto _ : ioState) {
        ioState.PauseTiming();
        // Puts back the proxies that the last iteration deleted, so there is always something to
        // delete.
        films.SetProxies();
        ioState.ResumeTiming();
        films.DeleteProxies();
    }
}
BENCHMARK(DeleteProxies)->Apply(Sizes<800, 3200>)->Unit(benchmark::kMillisecond);
}
