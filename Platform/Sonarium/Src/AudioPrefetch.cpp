/*
 * Queues reads of audio on the prefetch thread. A request first has its source prefetch the frames
 * and then tells the notify object; an AudioWaveformRequest answers that by queueing itself for
 * the waveform thread.
 */
#include "WorkerThread.h"
#include <Sonarium/AudioWaveform.h>
#include <utility>

namespace SN {
namespace {
class QueuedPrefetch : public Ulvo::IThreadedQueueRequest {
    ULVO_OBJECT(QueuedPrefetch, Ulvo::IThreadedQueueRequest)
public:
    QueuedPrefetch(IAsyncAudioSourceRef inSource, const TickTime& inTime, Ulvo::UInt32 inNumFrames,
                   IAudioPrefetchNotifyRef inNotify)
        : mSource(std::move(inSource)), mTime(inTime), mNumFrames(inNumFrames), mNotify(std::move(inNotify))
    {
    }
    ~QueuedPrefetch() override
    {
        // A waveform whose prefetch was dropped is never generated, so its gate is opened here; a
        // thread in WaitForGate would otherwise stay blocked.
        if (mHasRun) return;
        if (auto* const waveform = dynamic_cast<AudioWaveformRequest*>(mNotify.Get())) waveform->Cancel();
    }
    void Run() override
    {
        if (mSource) mSource->PrefetchAudio(mTime, mNumFrames);
        if (mNotify) mNotify->PrefetchFinished();
        // Set last, so that a request left by an exception still counts as not run.
        mHasRun = true;
    }

private:
    const IAsyncAudioSourceRef mSource;
    const TickTime mTime;
    const Ulvo::UInt32 mNumFrames;
    const IAudioPrefetchNotifyRef mNotify;
    bool mHasRun = false;
};
}

void AudioPrefetch::PrefetchAudio(IAsyncAudioSourceRef inSource, const TickTime& inTime, Ulvo::UInt32 inNumFrames,
                                  bool inFlag, IAudioPrefetchNotifyRef inNotify)
{
    GetPrefetchThread().QueueRequest(
        Ulvo::MakeObject<QueuedPrefetch>(std::move(inSource), inTime, inNumFrames, std::move(inNotify)));
}
}
