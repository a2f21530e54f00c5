/*
 * Generates waveforms on a thread of their own and holds the points they produce. A request
 * bundles a generator, a range, a buffer and a gate. It is queued directly, or by PrefetchFinished
 * once its audio has been read, and its Run then hands the buffer and gate to the generator.
 * Meanwhile other threads can ask the buffer for its counts and flags, or wait at the gate.
 */
#include "WorkerThread.h"
#include <Sonarium/AudioWaveform.h>
#include <UlvoMessaging/Station.h>
#include <atomic>
#include <utility>

namespace SN {
using Ulvo::UInt32;
namespace {
// A gate that opens once and is not closed again, so many threads can wait for the same waveform.
class GateHolder : public IAudioWaveformWaitableGateHolder {
    ULVO_OBJECT(GateHolder, IAudioWaveformWaitableGateHolder)
public:
    void OpenGate() override
    {
        // Set before the notification: a woken thread checks the value again and would go back to
        // sleep on false.
        mIsOpen = true;
        mIsOpen.notify_all();
    }
    // Returns at once if the gate is already open, so it does not matter whether the opening or
    // the waiting comes first.
    void WaitForGate() override { mIsOpen.wait(false); }

private:
    std::atomic<bool> mIsOpen{false};
};

class WaveformBuffer : public IAudioWaveformBuffer {
    ULVO_OBJECT(WaveformBuffer, IAudioWaveformBuffer)
public:
    explicit WaveformBuffer(UInt32 inPointCount) : mPointCount(inPointCount) {}
    Ulvo::ImmutableString GetUpdateStation() const override
    {
        // Registered on first use and shared by all buffers, so a listener needs the update ID to
        // tell one buffer from another.
        static const Ulvo::ImmutableString sStation = Ulvo::StationRegistry::RegisterUniqueStation();
        return sStation;
    }
    UInt32 GetUpdateID() const override { return mUpdateID; }
    UInt32 GetRequestedPointCount() const override { return mPointCount; }
    UInt32 GetFilledPointCount() const override { return mFilledPointCount; }
    std::vector<std::vector<AudioWaveformPoint>>& GetChannelPoints() override { return mPoints; }
    bool HasSecondFlag() const override { return mSecondFlag; }
    bool IsFinished() const override { return mIsFinished; }
    void SetFinished(Ulvo::UInt8 inFinished) override { mIsFinished = inFinished != 0; }
    void RaiseSecondFlag() override { mSecondFlag = true; }
    void SetFilledPointCount(UInt32 inCount) override { mFilledPointCount = inCount; }
    void SetBufferOption(bool inOption) override { mOption = inOption; }
    bool IsGainApplicable() const override { return mOption; }

private:
    static inline std::atomic<UInt32> sLastUpdateID{0};
    // The counter is atomic, so buffers made on several threads at once still get different IDs.
    // The first is 1.
    const UInt32 mUpdateID = ++sLastUpdateID, mPointCount;
    std::vector<std::vector<AudioWaveformPoint>> mPoints;
    std::atomic<UInt32> mFilledPointCount{0}; // these may be asked for while the points are made
    std::atomic<bool> mSecondFlag{false}, mIsFinished{false}, mOption{false};
};

class QueuedWaveform : public Ulvo::IThreadedQueueRequest {
    ULVO_OBJECT(QueuedWaveform, Ulvo::IThreadedQueueRequest)
public:
    explicit QueuedWaveform(Ulvo::InterfaceRef<AudioWaveformRequest> inRequest) : mRequest(std::move(inRequest)) {}
    ~QueuedWaveform() override
    {
        // Reached when the queue drops the request, and also when Run is left by an exception, as
        // the flag is set after the work.
        if (!mHasRun) mRequest->Cancel();
    }
    void Run() override
    {
        mRequest->Run();
        mHasRun = true;
    }

private:
    const Ulvo::InterfaceRef<AudioWaveformRequest> mRequest;
    bool mHasRun = false;
};
}

IAudioWaveformWaitableGateHolderRef CreateAudioWaveformGateHolder() { return Ulvo::MakeObject<GateHolder>(); }

Ulvo::InterfaceRef<AudioWaveformRequest> AudioWaveformRequest::CreateAudioWaveformRequest(
    IAudioWaveformGeneratorRef inGenerator, const TickTime& inStart, const TickTime& inEnd, UInt32 inPointCount,
    IAudioWaveformBufferRef inBuffer, IAudioWaveformWaitableGateHolderRef inGate)
{
    const auto request = Ulvo::MakeObject<AudioWaveformRequest>();
    request->mGenerator = std::move(inGenerator);
    request->mStart = inStart;
    request->mEnd = inEnd;
    request->mPointCount = inPointCount;
    request->mBuffer = std::move(inBuffer);
    request->mGate = std::move(inGate);
    return request;
}

// Called from the prefetch thread. Queueing here moves the generation to the waveform thread, so
// that it does not hold up further reads.
void AudioWaveformRequest::PrefetchFinished() { AudioWaveformQueue::GetQueue().QueueRequest(this); }

// Passes the gate on without opening it, which is left to the generator.
void AudioWaveformRequest::Run()
{
    TickTime end = mEnd;
    mGenerator->GenerateWaveform(mStart, mEnd, mPointCount, mBuffer, false, mGate, end, false);
}

void AudioWaveformRequest::Cancel()
{
    // Releases the waiting threads only. The buffer is not marked as finished, so they can tell
    // from IsFinished that the points may be missing.
    if (mGate) mGate->OpenGate();
}

AudioWaveformQueue& AudioWaveformQueue::GetQueue()
{
    static AudioWaveformQueue sQueue;
    return sQueue;
}

IAudioWaveformBufferRef AudioWaveformQueue::CreateAudioWaveformBuffer(UInt32 inPointCount)
{
    return Ulvo::MakeObject<WaveformBuffer>(inPointCount);
}

void AudioWaveformQueue::QueueRequest(Ulvo::InterfaceRef<AudioWaveformRequest> inRequest)
{
    GetWaveformThread().QueueRequest(Ulvo::MakeObject<QueuedWaveform>(std::move(inRequest)));
}
}
