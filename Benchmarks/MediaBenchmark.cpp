#include "Sizes.h"
#include <CV/Clip/IClip.h>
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
#include <algorithm>
#include <benchmark/benchmark.h>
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
    static constexpr StoredClass kStored{"Films", Guid("3C5B1E4A-63C9-4D0F-9E5B-7A2C64F0D302"), 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override { ioPart.Objects("Media", "Medium", mMedia); }
    std::vector<IMediaRef> mMedia;
};

class Host : public IMediaInfoProvider {
    ULVO_OBJECT(Host, IMediaInfoProvider)
public:
    Result FindMediaInfo(MediaDescription& ioDescription, IMediaInfoRef& outMediaInfo) override
    {
        const auto info = TestMediaInfo::CreateFilm(250);
        info->mFilePath = ioDescription.mFilePath;
        outMediaInfo = info;
        return 0;
    }
};

const ImmutableString kFilms = ImmutableString::CreateStatic("Films");

std::string MakeDocument()
{
    Ulvo::ClassFactory::RegisterUlvoClass<Films>(Films::kStored.mClassID, Films::kStored.mName);
    const auto films = MakeObject<Films>();
    for (int i = 0; i < kMediaCount; ++i) {
        MediaFactory::OfflineMediaInfo info;
        info.mFilePath = u"/Films/Interview " + Ulvo::MakeString(std::to_string(i)) + u".mov";
        info.mTitle = info.mFilePath;
        info.mVideoStreams.resize(1);
        info.mAudioStreams.resize(1);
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
    SetMediaInfoProvider(MakeObject<Host>());
    double pass = 0;
    for (auto _ : ioState) {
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
        pass += std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
        std::size_t online = 0;
        const auto areOnline = [&] {
            while (online < films->mMedia.size() &&
                   films->mMedia[online]->GetMediaInfoStatus(false) == kMediaInfo_Online)
                ++online;
            return online == films->mMedia.size();
        };
        if (!qelcore::threads::PumpMainThreadUntil(areOnline, 60000)) ioState.SkipWithError("not relinked");
        ioState.PauseTiming();
        films.Clear();
        ioState.ResumeTiming();
    }
    ioState.counters["Pass"] = benchmark::Counter(pass, benchmark::Counter::kAvgIterations);
    SetMediaInfoProvider({});
}
BENCHMARK(RelinkMedia)->Unit(benchmark::kMillisecond);
}
