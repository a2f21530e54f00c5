/*
 * Times a file cache as it looks up keys, drops and registers files, and keeps track of files that
 * may be deleted. Files fills a cache with made-up paths and keys and picks them in a scattered
 * order, while Owner stands in for the party that is interested in them. Only the last benchmark
 * writes real files, in a test folder.
 */
#include "Sizes.h"
#include <CV/FileCache/IFileCache.h>
#include <Core/CreatableClass.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/TestFolder.h>
#include <benchmark/benchmark.h>
#include <string>
#include <vector>

namespace CV {
// The class is only declared: the factory hands it out as an UlvoUnknownRef, and the benchmarks
// reach it through IFileCache.
class FileCache;
template <> UlvoUnknownRef CreateForFactory<FileCache>();
}

using namespace CV;

namespace {

// Answers each call at once and does nothing, so that the work of an owner adds nothing to the
// times.
class Owner : public IFileOwner, public Ulvo::IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Owner, IFileOwner, Ulvo::IWeakReferenceCapable)
public:
    void QuietFile(const UTF16String&, SInt32) override {}
    Result RefreshFile(const UTF16String&, std::set<SInt32>&) override { return 0; }
    Result DeleteFile(const UTF16String&) override { return 0; }
};

// As many files as the benchmark's argument says, each with a key of its own.
struct Files {
    explicit Files(const benchmark::State& inState)
    {
        for (std::int64_t i = 0; i < inState.range(0); ++i) {
            const UTF16String number = Ulvo::MakeString(std::to_string(i));
            mPaths.push_back(u"/volumes/media/A film with a long name/Preview files/Sequence 01/Rendered - " + number +
                             u".mpeg");
            mKeys.push_back(u"key " + number);
            // Register reads the path and the key at the same index, so both have to be in their
            // vectors by now.
            Register(mPaths.size() - 1);
        }
    }
    // Takes an index because DeleteFileByKeyAndRegisterIt calls it again for a file that it has
    // just dropped. The key that comes back is not used.
    void Register(std::size_t inIndex)
    {
        UTF16String key;
        mCache->RegisterFile(mPaths[inIndex], mKeys[inIndex], key);
        mCache->RegisterFileInterest(mPaths[inIndex], mOwner);
    }
    // Steps through the files by a prime, so every file comes up once before any repeats, unless
    // their number is a multiple of 7919. With 1000 files the indices go 919, 838, 757 and so on.
    // There must be at least one file.
    std::size_t GetNext() { return mNext = (mNext + 7919) % mPaths.size(); }

    const IFileCacheRef mCache{CreateForFactory<FileCache>()};
    const IFileOwnerRef mOwner = Ulvo::MakeObject<Owner>();
    std::vector<UTF16String> mPaths, mKeys;
    std::size_t mNext = 0;
};

void FindFileByPath(benchmark::State& ioState)
{
    Files files(ioState);
    for (auto _ : ioState) benchmark::DoNotOptimize(files.mCache->GetFileKey(files.mPaths[files.GetNext()]));
}
BENCHMARK(FindFileByPath)->Apply(Sizes<1000, 10000, 100000>);

void DeleteFileByKeyAndRegisterIt(benchmark::State& ioState)
{
    Files files(ioState);
    for (auto _ : ioState) {
        // Kept for the whole round, since another GetNext would move on and register a different
        // file from the one deleted.
        const std::size_t index = files.GetNext();
        files.mCache->DeleteFileByKey(files.mKeys[index]);
        files.Register(index);
    }
}
BENCHMARK(DeleteFileByKeyAndRegisterIt)->Apply(Sizes<1000, 10000, 100000>);

void SaveWithDeletableFiles(benchmark::State& ioState)
{
    const Files files(ioState);
    const ConstString project = u"/volumes/media/Film.vqproj";
    // Done once and outside the loop, so the rounds time only the tagging and the commit.
    for (const UTF16String& path : files.mPaths) files.mCache->RegisterDeletableFile(project, path, files.mOwner);
    for (auto _ : ioState) {
        const UInt32 tag = files.mCache->GetDeletionTag();
        // Every path gets this round's tag before the commit, so none of them is untagged when
        // CommitTag runs.
        for (const UTF16String& path : files.mPaths) files.mCache->TagForNonDelete(project, path, tag);
        files.mCache->CommitTag(project, tag);
    }
}
BENCHMARK(SaveWithDeletableFiles)->Apply(Sizes<100000>)->Unit(benchmark::kMillisecond);

// As cameras name their films on each card.
void CloseWithFilesOfOneName(benchmark::State& ioState)
{
    const TestFolder folder;
    const IFileCacheRef cache{CreateForFactory<FileCache>()};
    const IFileOwnerRef owner = Ulvo::MakeObject<Owner>();
    for (auto _ : ioState) {
        for (std::int64_t card = 0; card < ioState.range(0); ++card) {
            // Gives 0/C0001.mov, 1/C0001.mov and so on: the paths differ while the file name stays
            // the same.
            const std::string path = std::to_string(card) + "/C0001.mov";
            // The folder has to exist before the file is written. In later rounds it may be there
            // already, which create_directory reports by its return value and not by an exception.
            // The clock runs here too, so the time includes making the files.
            std::filesystem::create_directory(folder.GetNative() / std::to_string(card));
            cache->RegisterDeletableFile(u"Film", folder.Write(path, "frames"), owner);
        }
        cache->PurgeDeletableFiles(u"Film");
    }
}
BENCHMARK(CloseWithFilesOfOneName)->Apply(Sizes<1000, 4000>)->Unit(benchmark::kMillisecond);

}
