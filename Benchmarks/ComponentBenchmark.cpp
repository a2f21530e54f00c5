/*
 * Measures opening, saving and announcing a document that holds nothing but component chains. Each
 * benchmark builds a ChainProject, which writes the file before any timing and, when it is
 * destroyed, reports how many components the test factories have made since then. The benchmark's
 * argument decides whether the chains in that file were given those factories. Opening means
 * loading plus the pass after it, as Open does both.
 */
#include "ForgetfulRoot.h"
#include "Sizes.h"
#include "UsedMemory.h"
#include <CV/Clip/IClip.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/StoredPart.h>
#include <Component/TestFilters.h>
#include <Core/Action.h>
#include <Core/Serializer.h>
#include <Project/ProjectLoader.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/TestFolder.h>
#include <benchmark/benchmark.h>

// The chains of 100,000 clips, half video and half audio. With "untouched:1" they hold their intrinsic components, with
// "untouched:0" nothing at all: the two must cost the same, and "made" must stay 0.
namespace {
using namespace CV;

const int kClipCount = GetSize(100000);

class Chains : public ISerializeable, public Node, public ProjectPasses {
    ULVO_OBJECT(Chains, ISerializeable, Node, ProjectPasses, Chains)
public:
    static constexpr Guid kInterfaceID{"3B0C5E71-64D2-4A8F-B1E9-7C25D08A4F63"};
    static constexpr StoredClass kStored{"Chains", Guid("3B0C5E71-64D2-4A8F-B1E9-7C25D08A4F64"), 1};
    Chains() : Node("Chains") {}
    const StoredClass& GetStoredClass() const override { return kStored; }
    // Passes itself as the owner, which each ChildRef in the list is built with.
    void Serialize(StoredPart& ioPart) override { ioPart.Objects("Items", "Item", mChains, this); }
    void VisitParts(const PartVisitor& inVisit) override
    {
        for (const auto& chain : mChains) inVisit(chain);
    }
    std::vector<ChildRef<IComponentChain>> mChains;
};

class ChainProject {
public:
    // Saves two chains, loads them and fills up the rest with clones of the loaded ones, so the
    // clones start from the state that a load leaves. Needs a benchmark argument, since range(0)
    // is read here.
    explicit ChainProject(benchmark::State& ioState) : mState(ioState)
    {
        Ulvo::ClassFactory::RegisterUlvoClass<Chains>(Chains::kStored.mClassID, "Chains");
        const auto chains = MakeObject<Chains>();
        const IComponentChainRef kinds[] = {
            IComponentChainRef(CreateVideoComponentChain()),
            IComponentChainRef(CreateAudioComponentChain(ZB::kAudioChannelType_Stereo, kTestSampleRate))};
        for (const IComponentChainRef& chain : kinds) {
            if (ioState.range(0) != 0) mFactories.AppendTo(chain);
            chains->mChains.emplace_back(chains.Get()) = chain;
        }
        Save(chains);
        const InterfaceRef<Chains> loaded = Open();
        // Even places get a copy of the video chain, odd ones of the audio chain: 2 copies 0, 3
        // copies 1. The right side of an assignment is evaluated first, so the clone is made
        // before emplace_back can move the vector's elements.
        for (int clip = 2; clip < kClipCount; ++clip)
            loaded->mChains.emplace_back(loaded.Get()) = loaded->mChains[clip % 2]->Clone();
        Save(loaded);
        // What the preparation itself made must not count.
        mFactories->mMadeCount = 0;
    }
    ~ChainProject() { mState.counters["made"] = mFactories->mMadeCount.load(); }

    void Save(const InterfaceRef<Chains>& inChains) const
    {
        Serializer::SaveObject(inChains, ImmutableString::CreateStatic("Project"), mFolder.GetPath("A.vqproj"), {}, 1);
    }
    InterfaceRef<Chains> Open() const
    {
        UlvoUnknownRef object;
        ProjectLoader::LoadProject(mFolder.GetPath("A.vqproj"), {}, object);
        ProjectLoadPostProcessContext context({}, {});
        IProjectPassesRef(object)->PostProcessLoad(MakeObject<TestLoadSupport>(), context);
        return InterfaceRef<Chains>(object);
    }

    const InterfaceRef<ForgetfulRoot> mRoot = MakeObject<ForgetfulRoot>();

private:
    benchmark::State& mState;
    const TestIntrinsicFactories mFactories;
    const TestFolder mFolder;
};

void OpenChains(benchmark::State& ioState, bool inLooksAtAll)
{
    const ChainProject project(ioState);
    for (auto _ : ioState) {
        const std::size_t before = GetUsedMemory();
        InterfaceRef<Chains> chains = project.Open();
        // Asks inside the timed part, so whatever a chain puts off until then is included.
        if (inLooksAtAll)
            for (const auto& chain : chains->mChains) chain->GetComponentCount();
        ioState.PauseTiming();
        // Read while the chains are still held. Each pass overwrites the counter, so the last one
        // stands.
        ioState.counters["bytes"] = static_cast<double>(GetUsedMemory() - before) / kClipCount;
        chains.Clear();
        ioState.ResumeTiming();
    }
}

void SaveChains(benchmark::State& ioState)
{
    const ChainProject project(ioState);
    const InterfaceRef<Chains> chains = project.Open();
    for (auto _ : ioState) project.Save(chains);
}

void AnnounceEveryChain(benchmark::State& ioState)
{
    // The body of an action: it sends one message for each chain within a single Execute, and its
    // own reference keeps the chains alive meanwhile.
    struct Announce {
        InterfaceRef<Chains> mChains;
        void Commit(const ITransactionRef&) const
        {
            for (const IComponentChainRef& chain : mChains->mChains)
                NotificationImplRef(chain)->Notify(ComponentChainChangedMessage(chain));
        }
    };
    const ChainProject project(ioState);
    const InterfaceRef<Chains> chains = project.Open();
    project.mRoot->AddChild(chains);
    for (auto _ : ioState) project.mRoot->Execute(CreateAction(Announce{chains}));
}

void WithAndWithout(benchmark::internal::Benchmark* ioBenchmark)
{
    ioBenchmark->ArgName("untouched")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
}
}

BENCHMARK_CAPTURE(OpenChains, AsAHostDoes, false)->Apply(WithAndWithout);
// Only with 1, since the chains of the other file hold nothing to look at.
BENCHMARK_CAPTURE(OpenChains, AndLookAtAll, true)->ArgName("untouched")->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveChains)->Apply(WithAndWithout);
BENCHMARK(AnnounceEveryChain)->Apply(WithAndWithout);
