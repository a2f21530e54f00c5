#pragma once
#include <Sonarium/AudioWaveform.h>
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

namespace SN {
// The extremes of every 256 frames of a file. Made once, by the first waveform over a long range; constant from then
// on.
class AudioFileSummary {
public:
    bool IsMade() const { return mIsMade; }
    void Make(AudioFile& inFile);
    // Widens each channel's point to these frames.
    void Add(Ulvo::SInt64 inStart, Ulvo::SInt64 inEnd, std::vector<AudioWaveformPoint>& ioChannels) const;

private:
    std::mutex mLock; // held while it is made
    std::atomic<bool> mIsMade{false};
    std::vector<std::vector<AudioWaveformPoint>> mChannels;
};

IAudioWaveformRef CreateAudioFileWaveform(const Ulvo::InterfaceRef<AudioFile>& inFile,
                                          const std::shared_ptr<AudioFileSummary>& inSummary);
}
