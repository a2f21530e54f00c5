/*
 * Measures saving, loading and copying one large graph of objects, all of the class Item.
 * GetProject builds the graph and GetPath writes it to a temporary file, each on its first call
 * and once for the process, so the benchmarks share both. Those that work on the file ask for its
 * path before their loop, which keeps the building out of their time.
 */
#include "Sizes.h"
#include <CV/Core/IProgress.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Corvel/Corvel.h>
#include <Core/Serializer.h>
#include <Project/ProjectLoader.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/File.h>
#include <benchmark/benchmark.h>
#include <vector>

// A project of 100,000 clips as a document: half a million objects, nearly seven million elements, 280 MB.
using namespace CV;

namespace {

// Plays every part in the graph: the project, the media, the clips and their components differ
// only in their values and in what mSource and mParts hold.
class Item : public ISerializeable {
    ULVO_OBJECT(Item, ISerializeable, Item)
public:
    static constexpr Guid kInterfaceID{"B6C0A8E4-6E2C-4C4A-9C35-5E0D6E2F8A01"};
    static constexpr StoredClass kStored{"BenchmarkItem", Guid("B6C0A8E4-6E2C-4C4A-9C35-5E0D6E2F8A02"), 14};
    const StoredClass& GetStoredClass() const override { return kStored; }
    // Serves saving and loading alike, so both change together with it. In the items made here no
    // value equals the default given for it: IDs start at 1 against 0, and InUse is false against
    // true.
    void Serialize(StoredPart& ioPart) override
    {
        StoredPart part = ioPart.Section("Clip", 14);
        StoredPart node = part.Section("Node");
        node.Value("ID", mID, 0);
        part.Value("Name", mName);
        part.Value("ClipID", mClipID);
        part.Value("FrameRate", mFrameRate);
        part.Value("PlaybackSpeed", mSpeed);
        part.Value("InPoint", mInPoint, kTime_Invalid);
        part.Value("OutPoint", mOutPoint, kTime_Invalid);
        part.Value("InUse", mInUse, true);
        part.Object("Source", mSource);
        ioPart.Value("FrameRect", mFrameRect);
        ioPart.Objects("Components", "Component", mParts);
    }
    SInt64 mID = 0;
    UTF16String mName;
    Guid mClipID;
    FrameRate mFrameRate = qelmediatypes::kFrameRate_VideoPAL;
    double mSpeed = 1.5;
    TickTime mInPoint, mOutPoint;
    bool mInUse = false;
    ParamRect mFrameRect{0, 0, 1920, 1080};
    InterfaceRef<Item> mSource;
    std::vector<InterfaceRef<Item>> mParts;
};

const InterfaceRef<Item>& GetProject()
{
    static const InterfaceRef<Item> sProject = [] {
        Initialize();
        Ulvo::ClassFactory::RegisterUlvoClass<Item>(Item::kStored.mClassID, Item::kStored.mName);
        UInt32 count = 0;
        // The project gets number 1, the media 2, the first clip 3 and its four components 4 to 7,
        // the next clip 8. With 100,000 clips that makes 2 + 5 * 100,000 = 500,002 items, each
        // with a name and an ID of its own.
        const auto make = [&count] {
            const auto item = MakeObject<Item>();
            item->mID = ++count;
            item->mName = u"Interview " + qelcore::utility::NumberToString(count);
            item->mClipID = Guid(count, 1, 2, {3, 4, 5, 6, 7, 8, 9, 10});
            item->mInPoint = TickTime(count);
            item->mOutPoint = TickTime(count + 1.5);
            return item;
        };
        const auto project = make();
        const auto media = make();
        const int clipCount = GetSize(100000);
        for (int clip = 0; clip < clipCount; ++clip) {
            const auto item = make();
            // All clips point to the same object, so the graph is not a plain tree.
            item->mSource = media;
            for (int part = 0; part < 4; ++part) item->mParts.push_back(make());
            project->mParts.push_back(item);
        }
        return project;
    }();
    return sProject;
}

const ImmutableString kProject = ImmutableString::CreateStatic("Project");

const UTF16String& GetPath()
{
    // The path has an initializer, so it is set before the constructor's body saves to it. The
    // graph is finished while this object is still being constructed, so at exit the file is
    // deleted first and the graph released after it.
    struct File {
        File() { Serializer::SaveObject(GetProject(), kProject, mPath, {}, 1); }
        ~File() { Ulvo::File::Delete(mPath); }
        const UTF16String mPath = Ulvo::File::MakeUniqueTempPath(u"DocumentBenchmark.vqproj");
    };
    static const File sFile;
    return sFile.mPath;
}

void SaveDocument(benchmark::State& ioState)
{
    const UTF16String& path = GetPath();
    for (auto _ : ioState)
        if (!ResultSucceeded(Serializer::SaveObject(GetProject(), kProject, path, {}, 1)))
            ioState.SkipWithError("not saved");
    ioState.counters["MB"] = static_cast<double>(Ulvo::File::SizeOnDisk(path)) / 1e6;
}
BENCHMARK(SaveDocument)->Unit(benchmark::kMillisecond);

void LoadDocument(benchmark::State& ioState)
{
    const UTF16String& path = GetPath();
    for (auto _ : ioState) {
        InterfaceRef<Item> project;
        if (!ResultSucceeded(Serializer::LoadObject(path, kProject, {}, project))) ioState.SkipWithError("not loaded");
        ioState.PauseTiming();
        project.Clear();
        ioState.ResumeTiming();
    }
}
BENCHMARK(LoadDocument)->Unit(benchmark::kMillisecond);

// Reads the same file as LoadDocument, so the two times can be compared.
void LoadDocumentFast(benchmark::State& ioState)
{
    const UTF16String& path = GetPath();
    for (auto _ : ioState) {
        UlvoUnknownRef project;
        if (!ResultSucceeded(ProjectLoader::LoadProject(path, {}, project))) ioState.SkipWithError("not loaded");
        ioState.PauseTiming();
        project.Clear();
        ioState.ResumeTiming();
    }
}
BENCHMARK(LoadDocumentFast)->Unit(benchmark::kMillisecond);

void CopyDocument(benchmark::State& ioState)
{
    for (auto _ : ioState) {
        InterfaceRef<Item> project;
        if (!ResultSucceeded(Serializer::CloneObject(GetProject(), {}, project))) ioState.SkipWithError("not copied");
        ioState.PauseTiming();
        project.Clear();
        ioState.ResumeTiming();
    }
}
BENCHMARK(CopyDocument)->Unit(benchmark::kMillisecond);
}
