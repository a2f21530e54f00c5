// A project is read and written through millions of small texts.
#include <qelcore/Debug.h>
#include <qelcore/Guid.h>
#include <qelcore/JSON.h>
#include <qelcore/Stream.h>
#include <qelcore/String.h>

#include <benchmark/benchmark.h>

using namespace qelcore;

namespace {

void WriteInteger(benchmark::State& ioState)
{
    // Has ten digits and keeps them for the next 1.5 billion turns, so the length of the text
    // doesn't change during a run.
    std::int64_t ticks = 8475667200;
    // A new number in each turn, and DoNotOptimize, keep the compiler from dropping the work or
    // doing it once.
    for (auto _ : ioState) benchmark::DoNotOptimize(utility::NumberToString(++ticks));
}
BENCHMARK(WriteInteger);

void WriteFloat(benchmark::State& ioState)
{
    double value = 0.1;
    // Adding 0.1 gathers rounding errors, so most values are not short decimals: the second turn
    // already has 0.30000000000000004.
    for (auto _ : ioState) benchmark::DoNotOptimize(utility::NumberToString(value += 0.1, 17));
}
BENCHMARK(WriteFloat);

void ReadInteger(benchmark::State& ioState)
{
    // Eighteen digits, far more than 32 bits can hold.
    for (auto _ : ioState) benchmark::DoNotOptimize(utility::StringToNumber<std::int64_t>("914457600000000000"));
}
BENCHMARK(ReadInteger);

void ReadFloat(benchmark::State& ioState)
{
    // The 17 digits of the double nearest to 0.3.
    for (auto _ : ioState) benchmark::DoNotOptimize(utility::StringToNumber<double>("0.29999999999999999"));
}
BENCHMARK(ReadFloat);

void ExtractTokens(benchmark::State& ioState) // one keyframe
{
    for (auto _ : ioState) {
        for (const std::u16string_view token : {u"914457600000000000", u"0.3", u"0", u"0", u"0", u"0", u"0", u"0"}) {
            double value;
            // Each token gets a stream of its own, so a turn includes the cost of making eight
            // streams.
            iUTF16StringStream(token) >> value;
            benchmark::DoNotOptimize(value);
        }
    }
}
BENCHMARK(ExtractTokens);

void WriteGuid(benchmark::State& ioState)
{
    // Made before the loop, so that only the formatting is timed.
    const utility::Guid guid = utility::Guid::CreateUnique();
    for (auto _ : ioState) benchmark::DoNotOptimize(guid.AsString());
}
BENCHMARK(WriteGuid);

void ReadGuid(benchmark::State& ioState)
{
    const UTF16String text = utility::Guid::CreateUnique().AsString();
    for (auto _ : ioState) benchmark::DoNotOptimize(utility::Guid(text));
}
BENCHMARK(ReadGuid);

void ConvertText(benchmark::State& ioState)
{
    // Both texts are 41 UTF-16 units long, so a difference in time comes from the "ü", which takes
    // two bytes in UTF-8, and not from the length.
    const UTF16String text =
        ioState.range(0) ? u"Interview mit Frau Müller, Einstellung 12" : u"Interview with Mrs Miller, the 12th take.";
    for (auto _ : ioState) benchmark::DoNotOptimize(utility::UTF8to16(utility::UTF16to8(text)));
}
BENCHMARK(ConvertText)->ArgName("foreign")->Arg(0)->Arg(1);

void AskForTrace(benchmark::State& ioState)
{
    // Only the question is timed; nothing is traced.
    for (auto _ : ioState) benchmark::DoNotOptimize(debug::TraceEnabled("CV.MessagePool", 9));
}
BENCHMARK(AskForTrace);

void ReadChannelLayout(benchmark::State& ioState)
{
    for (auto _ : ioState) {
        benchmark::DoNotOptimize(
            serialization::JSONParse(u"{\"SerializerWrappedObject\":[{\"channellabel\":100},{\"channellabel\":101}]}"));
    }
}
BENCHMARK(ReadChannelLayout);

}
