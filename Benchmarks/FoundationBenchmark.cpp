/*
 * Times the basic operations of the foundation library: making objects, copying and comparing
 * references, asking for interfaces, interning strings and taking locks. IPart makes any number of
 * distinct interfaces from one template. Clip implements sixteen of them and can be referred to
 * weakly, while Keyframe has just one, so the same operation can be measured on a large and on a
 * small object. Each benchmark prepares its objects before the loop and passes results to
 * DoNotOptimize where the compiler could otherwise drop the work.
 */
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/SharedObject.h>
#include <UlvoFoundation/String.h>
#include <benchmark/benchmark.h>
#include <string>
#include <vector>

using namespace Ulvo;

namespace {

template <int N> class IPart : public UlvoUnknown {
public:
    // Only the first field depends on N, which is enough to keep the interfaces apart: N = 0 gives
    // 0x00001000 and N = 1 gives 0x01011101.
    static constexpr Guid kInterfaceID{0x1000 + N * 0x01010101u, 0x4F33, 0xB5A5, {1, 2, 3, 4, 5, 6, 7, 8}};
    virtual int GetNumber() const { return N; }
};

// As many parts as a clip has.
class Clip : public IPart<0>,
             public IPart<1>,
             public IPart<2>,
             public IPart<3>,
             public IPart<4>,
             public IPart<5>,
             public IPart<6>,
             public IPart<7>,
             public IPart<8>,
             public IPart<9>,
             public IPart<10>,
             public IPart<11>,
             public IPart<12>,
             public IPart<13>,
             public IPart<14>,
             public IPart<15>,
             public IWeakReferenceCapable {
    ULVO_WEAK_OBJECT(Clip, IPart<0>, IPart<1>, IPart<2>, IPart<3>, IPart<4>, IPart<5>, IPart<6>, IPart<7>, IPart<8>,
                     IPart<9>, IPart<10>, IPart<11>, IPart<12>, IPart<13>, IPart<14>, IPart<15>, IWeakReferenceCapable)
};
class Keyframe : public IPart<0> {
    ULVO_OBJECT(Keyframe, IPart<0>)
};

template <class T> void Create(benchmark::State& ioState)
{
    // The reference is a temporary that dies at the end of the statement, so the time includes
    // letting go of the object.
    for (auto _ : ioState) benchmark::DoNotOptimize(MakeObject<T>());
}
BENCHMARK(Create<Keyframe>);
BENCHMARK(Create<Clip>);

void CreateByClassID(benchmark::State& ioState)
{
    constexpr Guid kClassID{"1B0C2A64-8C7D-4B44-9E2C-5E2D7F4C8A10"};
    // Each thread runs this whole function and so registers the class itself. The threads wait for
    // one another at the start of the loop, so registration is over before any timed creation.
    ClassFactory::RegisterUlvoClass<Keyframe>(kClassID, "Keyframe");
    for (auto _ : ioState) benchmark::DoNotOptimize(CreateClassInstanceRef(kClassID));
}
BENCHMARK(CreateByClassID)->ThreadRange(1, 4);

template <class T> void CopyReference(benchmark::State& ioState)
{
    // Both classes have IPart<0>, so the two runs copy references of the same type.
    const InterfaceRef<IPart<0>> object = MakeObject<T>();
    for (auto _ : ioState) {
        InterfaceRef<IPart<0>> copy(object);
        benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(CopyReference<Keyframe>);
BENCHMARK(CopyReference<Clip>);

// Starts from IPart<3>, which is none of the interfaces asked for, so the answer is never the
// pointer already held. Clip ends at IPart<15>, so IPart<16> measures a refusal.
template <class I> void Query(benchmark::State& ioState)
{
    const InterfaceRef<IPart<3>> object = MakeObject<Clip>();
    for (auto _ : ioState) {
        InterfaceRef<I> answer(object.Get());
        benchmark::DoNotOptimize(answer);
    }
}
BENCHMARK(Query<IPart<0>>);
BENCHMARK(Query<IPart<15>>);
BENCHMARK(Query<IPart<16>>); // not answered

// The two references point to different base parts of one Clip, whose addresses differ, so
// comparing the bare pointers would not show that the object is the same.
void Compare(benchmark::State& ioState)
{
    const InterfaceRef<Clip> object = MakeObject<Clip>();
    const InterfaceRef<IPart<5>> a(object);
    const InterfaceRef<IPart<9>> b(object);
    for (auto _ : ioState) benchmark::DoNotOptimize(a == b);
}
BENCHMARK(Compare);

void ReachWeakly(benchmark::State& ioState)
{
    // Holds the object through the loop, so that the weak reference has something to reach.
    const InterfaceRef<Clip> object = MakeObject<Clip>();
    const WeakReference weak(object);
    for (auto _ : ioState) benchmark::DoNotOptimize(weak.Get());
}
BENCHMARK(ReachWeakly);

void InternKnownText(benchmark::State& ioState)
{
    // Holds every string for the whole run, so that the texts asked for in the loop are already
    // known.
    std::vector<ImmutableString> keys;
    std::vector<std::string> texts;
    for (int i = 0; i < 1000; ++i)
        keys.push_back(
            ImmutableString::CreateDynamic(texts.emplace_back("BE.Prefs.Property." + std::to_string(i * 7919))));
    // Four threads start at 0, 250, 500 and 750 of the 1000 texts.
    std::size_t i = ioState.thread_index() * 250; // threads seldom want the same text at the same time
    for (auto _ : ioState) benchmark::DoNotOptimize(ImmutableString::CreateDynamic(texts[i++ % texts.size()]));
}
BENCHMARK(InternKnownText)->ThreadRange(1, 4);

void InternNewText(benchmark::State& ioState)
{
    std::string text = "station 00000000";
    for (auto _ : ioState) {
        // Counts up in the text itself, from the last digit: a digit that passes 9 becomes 0 and
        // carries to its left, so 00000009 turns into 00000010. This makes a new text without
        // allocating one.
        for (std::size_t i = text.size() - 1; ++text[i] > '9'; --i) text[i] = '0';
        benchmark::DoNotOptimize(ImmutableString::CreateDynamic(text));
    }
}
BENCHMARK(InternNewText);

void CopyKey(benchmark::State& ioState)
{
    const ImmutableString key = ImmutableString::CreateStatic("BE.Prefs.Property");
    for (auto _ : ioState) {
        ImmutableString copy(key);
        benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(CopyKey);

void TakeLock(benchmark::State& ioState)
{
    CriticalSection section;
    // The lock is destroyed at the end of each round, so this times taking and releasing together,
    // with no other thread waiting.
    for (auto _ : ioState) const CriticalSectionLock lock(section, "TakeLock");
}
BENCHMARK(TakeLock);

void ReadSharedObject(benchmark::State& ioState)
{
    CriticalSection section;
    SharedObject<int> shared;
    shared.Initialize(section);
    for (auto _ : ioState) {
        // Copies the number out within the statement, since what Read returns is a temporary that
        // ends with it.
        int value = *shared.Read();
        benchmark::DoNotOptimize(value);
    }
}
BENCHMARK(ReadSharedObject);

}
