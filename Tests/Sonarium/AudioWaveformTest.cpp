/*
 * Checks waveforms, which hold the lowest and highest sample of each point, and the queue that
 * generates them in the background. A generator fills a buffer, opens the gate that somebody may
 * be waiting at and tells a station. For the queue, TestGenerator runs a function of the test in
 * place of real work. The queue works between Initialize and Shutdown, and a gate has to open even
 * when its request is dropped or fails, or whoever waits there would hang.
 */
#include <Sonarium/AudioWaveform.h>
#include <Sonarium/Sonarium.h>
#include <Sonarium/TestAudioFile.h>
#include <UlvoMessaging/Station.h>
#include <algorithm>
#include <functional>
#include <qelcore/TestReports.h>
#include <qelcore/Threads.h>
#include <thread>

using namespace SN;
using namespace qelmediatypes;

namespace {
using Points = std::vector<std::pair<int, int>>;
Points GetPoints(const IAudioWaveformBufferRef& inBuffer, std::size_t inChannel)
{
    Points points;
    for (const AudioWaveformPoint& point : inBuffer->GetChannelPoints().at(inChannel))
        points.emplace_back(point.mMin, point.mMax);
    return points;
}

// With inAtOnce the answer may be incomplete: a long range that has no summary yet comes back with
// no point filled.
IAudioWaveformBufferRef Generate(const IAudioWaveformGeneratorRef& inWaveform, double inStart, double inEnd,
                                 Ulvo::UInt32 inPointCount, bool inAtOnce = false)
{
    const IAudioWaveformBufferRef buffer = inWaveform->CreateWaveformBuffer(inPointCount, true);
    TickTime end;
    EXPECT_EQ(inWaveform->GenerateWaveform(TickTime(inStart), TickTime(inEnd), inPointCount, buffer, inAtOnce, {}, end,
                                           false),
              0);
    return buffer;
}

// A generator as a clip is one: it fills the buffer, opens the gate and tells the station.
class TestGenerator : public IAudioWaveformGenerator, public IAsyncAudioSource {
    ULVO_OBJECT(TestGenerator, IAudioWaveformGenerator, IAsyncAudioSource)
public:
    using Generate = std::function<void(const IAudioWaveformBufferRef&, const IAudioWaveformWaitableGateHolderRef&)>;
    explicit TestGenerator(Generate inGenerate) : mGenerate(std::move(inGenerate)) {}
    IAudioWaveformBufferRef CreateWaveformBuffer(Ulvo::UInt32 inPointCount, bool) override
    {
        return AudioWaveformQueue::CreateAudioWaveformBuffer(inPointCount);
    }
    // Requests made here directly do nothing and leave their gate shut. The queue gets its work
    // done through GenerateWaveform.
    void RequestWaveform(const TickTime&, const TickTime&, IAudioWaveformBufferRef, bool) override {}
    void RequestWaveform(const TickTime&, const TickTime&, IAudioWaveformBufferRef, IAudioWaveformWaitableGateHolderRef,
                         bool) override
    {
    }
    Ulvo::Result GenerateWaveform(const TickTime&, const TickTime&, Ulvo::UInt32, IAudioWaveformBufferRef inBuffer,
                                  bool inAtOnce, IAudioWaveformWaitableGateHolderRef inGate, TickTime&,
                                  bool inKeepUnfilled) override
    {
        EXPECT_FALSE(inAtOnce || inKeepUnfilled);
        // Opening the gate is left to the function, so a test decides when that happens, or
        // whether it does.
        mGenerate(inBuffer, inGate);
        return 0;
    }
    void CancelRequests() override {}
    void PrefetchAudio(const TickTime&, Ulvo::UInt32) override {}

private:
    const Generate mGenerate;
};

// The request and its buffer both have to be made for the same 4 points.
Ulvo::InterfaceRef<AudioWaveformRequest> MakeRequest(TestGenerator::Generate inGenerate,
                                                     const IAudioWaveformWaitableGateHolderRef& inGate)
{
    return AudioWaveformRequest::CreateAudioWaveformRequest(Ulvo::MakeObject<TestGenerator>(std::move(inGenerate)),
                                                            TickTime(), TickTime(1.0), 4,
                                                            AudioWaveformQueue::CreateAudioWaveformBuffer(4), inGate);
}
}

TEST(AudioWaveform, ShowsTheExtremesOfEachPoint)
{
    const TestFolder folder;
    const auto file =
        MakeTestAudioFile(folder.GetPath("wave.wav"), 2, 48000, [](Ulvo::UInt32 inChannel, Ulvo::SInt64 inFrame) {
            // Channel 0 jumps between both extremes at each frame. Channel 1 is steady in each
            // half, and its second half is louder than full scale.
            return inChannel == 0 ? (inFrame % 2 == 0 ? 1.0f : -1.0f) : inFrame < 24000 ? 0.5f : 2.0f;
        });
    // Made before there is a file, it gives zeros that count as filled and finished. The same
    // generator has to show the sound after the build, so it must not hold on to that answer.
    const IAudioWaveformGeneratorRef early(file->GetWaveform());
    const auto nothing = Generate(early, 0, 1, 4);
    EXPECT_EQ(GetPoints(nothing, 0), Points(4, {0, 0}));
    EXPECT_EQ(nothing->GetFilledPointCount(), 4u);
    EXPECT_TRUE(nothing->IsFinished());

    ASSERT_EQ(file->Build({}, {}), 0);
    const auto whole = Generate(early, 0, 1, 4, true);
    EXPECT_EQ(GetPoints(whole, 0), Points(4, {-32767, 32767}));
    // 0.5 * 32767 = 16383.5 is rounded to 16384, and 2.0 is limited to 32767.
    EXPECT_EQ(GetPoints(whole, 1), (Points{{16384, 16384}, {16384, 16384}, {32767, 32767}, {32767, 32767}}));
    EXPECT_FALSE(whole->IsFinished());
    EXPECT_EQ(GetPoints(Generate(early, 0, 0, 2), 1), Points(2, {16384, 16384})); // each point has a frame
    // Each point covers one second and the file lasts one. Point 0 lies before it, point 1 has the
    // whole of it, and the other two come after.
    EXPECT_EQ(GetPoints(Generate(early, -1, 3, 4), 1), (Points{{0, 0}, {16384, 32767}, {0, 0}, {0, 0}}));

    const IAudioWaveformRef fast = file->GetWaveform();
    // At double speed the file lasts half a second, so the two points are its halves. The single
    // channel chosen here is then found at index 0.
    fast->SetSpeed(2);
    fast->SetSingleChannel(1);
    const auto single = Generate(IAudioWaveformGeneratorRef(fast), 0, 0.5, 2);
    EXPECT_EQ(single->GetChannelPoints().size(), 1u);
    EXPECT_EQ(GetPoints(single, 0), (Points{{16384, 16384}, {32767, 32767}}));
    TickTime end;
    // Asks for 3 seconds and is told in end that the sound stops at 0.5, its length at this speed.
    IAudioWaveformGeneratorRef(fast)->GenerateWaveform(TickTime(), TickTime(3.0), 2, single, false, {}, end, false);
    EXPECT_EQ(end, TickTime(0.5));
}

TEST(AudioWaveform, LongRangesComeFromASummary)
{
    const TestFolder folder;
    // These are 1089536 frames, 272384 for each of 4 points. Frame 700000 therefore falls into the
    // third, which starts at 544768.
    const Ulvo::SInt64 numFrames = (1 << 20) + 4096 * 10;
    const auto file =
        MakeTestAudioFile(folder.GetPath("wave.wav"), 1, numFrames,
                          [](Ulvo::UInt32, Ulvo::SInt64 inFrame) { return inFrame == 700000 ? -1.0f : 0.25f; });
    ASSERT_EQ(file->Build({}, {}), 0);
    const IAudioWaveformGeneratorRef waveform(file->GetWaveform());
    const double seconds = file->GetDuration(1).ToSeconds();
    EXPECT_EQ(Generate(waveform, 0, seconds, 4, true)->GetFilledPointCount(), 0u);
    std::filesystem::rename(folder.GetPath("wave.wav"), folder.GetPath("away.wav"));
    // The zeros given while the file is away must not be kept as its summary, since the next call
    // has to show the sound.
    EXPECT_EQ(GetPoints(Generate(waveform, 0, seconds, 4), 0), Points(4, {0, 0}));
    std::filesystem::rename(folder.GetPath("away.wav"), folder.GetPath("wave.wav"));
    // 0.25 * 32767 = 8191.75 is rounded to 8192.
    const Points points{{8192, 8192}, {8192, 8192}, {-32767, 8192}, {8192, 8192}};
    EXPECT_EQ(GetPoints(Generate(waveform, 0, seconds, 4), 0), points);
    // Another generator can now answer at once, so the summary is shared by those of one file. The
    // range is three times as long as the file and has 12 points, which puts the sound into points
    // 4 to 7.
    const auto again = Generate(IAudioWaveformGeneratorRef(file->GetWaveform()), -seconds, 2 * seconds, 12, true);
    EXPECT_EQ(again->GetFilledPointCount(), 12u);
    const Points all = GetPoints(again, 0);
    EXPECT_EQ(Points(all.begin() + 4, all.begin() + 8), points);
    EXPECT_EQ(Points(all.begin(), all.begin() + 4), Points(4, {0, 0}));
    EXPECT_EQ(Points(all.begin() + 8, all.end()), Points(4, {0, 0}));
}

TEST(AudioWaveform, LongRangesReachTheLastFrame)
{
    const TestFolder folder;
    // The last 100 frames go beyond a power of two, and the only low sample is the very last. A
    // summary that left out an incomplete block at the end would miss it.
    constexpr Ulvo::SInt64 kNumFrames = (1 << 20) + 100;
    const auto file =
        MakeTestAudioFile(folder.GetPath("end.wav"), 1, kNumFrames,
                          [](Ulvo::UInt32, Ulvo::SInt64 inFrame) { return inFrame == kNumFrames - 1 ? -1.0f : 0.25f; });
    ASSERT_EQ(file->Build({}, {}), 0);
    const Points points{{8192, 8192}, {-32767, 8192}};
    EXPECT_EQ(
        GetPoints(Generate(IAudioWaveformGeneratorRef(file->GetWaveform()), 0, file->GetDuration(1).ToSeconds(), 2), 0),
        points);
}

TEST(AudioWaveform, TellsTheStationOfEveryBuffer)
{
    struct TestListener : Ulvo::Listener {
        // Has to stop before mUpdates is destroyed, as a message would still be written there.
        ~TestListener() override { StopListening(); }
        void OnMessage(const Ulvo::Message& inMessage) override
        {
            if (const auto* const update = Ulvo::MessageCast<AudioWaveformUpdate>(inMessage))
                mUpdates.push_back(update->mParam1);
        }
        std::vector<Ulvo::UInt32> mUpdates;
    } listener;
    const TestFolder folder;
    const auto file =
        MakeTestAudioFile(folder.GetPath("wave.wav"), 1, 100, [](Ulvo::UInt32, Ulvo::SInt64) { return 0.5f; });
    const IAudioWaveformGeneratorRef waveform(file->GetWaveform());
    const auto first = waveform->CreateWaveformBuffer(4, false), second = waveform->CreateWaveformBuffer(4, false);
    EXPECT_EQ(second->GetUpdateID(), first->GetUpdateID() + 1);
    // Listens at the station of the first buffer and requests the second. The message arrives all
    // the same, so the buffers share a station and the ID tells which one is meant.
    Ulvo::StationUtils::AddListener(first->GetUpdateStation(), listener);
    const auto gate = CreateAudioWaveformGateHolder();
    waveform->RequestWaveform(TickTime(), TickTime(1.0), second, gate, false);
    gate->WaitForGate();
    // The gate opens without the main thread, but the message is delivered only when that thread
    // is pumped below.
    EXPECT_TRUE(listener.mUpdates.empty());
    qelcore::threads::PumpMainThreadUntil([&] { return !listener.mUpdates.empty(); });
    EXPECT_EQ(listener.mUpdates, std::vector<Ulvo::UInt32>{second->GetUpdateID()});
}

TEST(AudioWaveformQueue, RunsRequestsInOrderAndAgainAfterAPrefetch)
{
    Initialize();
    std::vector<int> order;
    const auto done = CreateAudioWaveformGateHolder();
    // The number is captured by value, because append has returned by the time the queue runs the
    // function.
    const auto append = [&](int inNumber) {
        return [&order, inNumber](const IAudioWaveformBufferRef& inBuffer,
                                  const IAudioWaveformWaitableGateHolderRef& inGate) {
            order.push_back(inNumber);
            inBuffer->SetFilledPointCount(inBuffer->GetRequestedPointCount());
            if (inGate) inGate->OpenGate();
        };
    };
    AudioWaveformQueue::GetQueue().QueueRequest(MakeRequest(append(1), {}));
    // Passes its own gate on to a third request, which runs after the prefetch. So done opens only
    // once number 3 has had its turn.
    AudioWaveformQueue::GetQueue().QueueRequest(MakeRequest(
        [&](const IAudioWaveformBufferRef& inBuffer, const IAudioWaveformWaitableGateHolderRef& inGate) {
            AudioPrefetch::PrefetchAudio({}, TickTime(), 100, false, MakeRequest(append(3), inGate));
        },
        done));
    AudioWaveformQueue::GetQueue().QueueRequest(MakeRequest(append(2), {}));
    done->WaitForGate();
    Shutdown();
    // Requests 2 and 3 may come in either order, depending on how long the prefetch takes. Sorted,
    // the list still shows that each ran once.
    std::sort(order.begin(), order.end());
    EXPECT_EQ(order, (std::vector<int>{1, 2, 3}));
}

TEST(AudioWaveformQueue, NobodyWaitsForWhatIsDropped)
{
    // Fails the test if it runs and does not open the gate, so a wait that ends shows that
    // dropping the request opened it.
    const auto never = [](const IAudioWaveformBufferRef&, const IAudioWaveformWaitableGateHolderRef&) {
        ADD_FAILURE();
    };
    const auto early = CreateAudioWaveformGateHolder(), late = CreateAudioWaveformGateHolder();
    // Before Initialize the request is dropped, and the wait must end all the same.
    AudioWaveformQueue::GetQueue().QueueRequest(MakeRequest(never, early));
    early->WaitForGate();

    Initialize();
    const auto running = CreateAudioWaveformGateHolder(), stopping = CreateAudioWaveformGateHolder(),
               waiting = CreateAudioWaveformGateHolder();
    // Keeps the queue busy: it tells that it has begun and then waits for stopping, so that the
    // request behind it is still in the queue when Shutdown starts.
    AudioWaveformQueue::GetQueue().QueueRequest(MakeRequest(
        [&](const IAudioWaveformBufferRef&, const IAudioWaveformWaitableGateHolderRef&) {
            running->OpenGate();
            stopping->WaitForGate();
        },
        {}));
    // Who waits may hold the request.
    const auto kept = MakeRequest([](const auto&, const auto& inGate) { inGate->OpenGate(); }, waiting);
    AudioWaveformQueue::GetQueue().QueueRequest(kept);
    running->WaitForGate();
    // Shutdown waits for the running request, and that one waits for stopping, which is opened
    // below. Called on this thread, it would never return.
    std::thread shutdown(Shutdown);
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // most often it drops the second request now
    stopping->OpenGate();
    shutdown.join();
    waiting->WaitForGate();
    // After Shutdown, the request that comes with a prefetch is dropped too, and its gate has to
    // open.
    AudioPrefetch::PrefetchAudio({}, TickTime(), 1, false, MakeRequest(never, late));
    late->WaitForGate();
}

TEST(AudioWaveformQueue, ABrokenGeneratorOpensTheGate)
{
    TestReports reports;
    Initialize();
    const auto gate = CreateAudioWaveformGateHolder();
    // The function throws before anything opens the gate. The queue has to survive this, open the
    // gate in its place and make a single report.
    AudioWaveformQueue::GetQueue().QueueRequest(
        MakeRequest([](const auto&, const auto&) { throw std::runtime_error("broken"); }, gate));
    gate->WaitForGate();
    Shutdown();
    EXPECT_EQ(reports.Take().size(), 1u);
}
