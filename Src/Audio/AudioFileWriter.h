#pragma once
#include <CV/Audio/IAudioFileWriter.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Object.h>
#include <UlvoFoundation/Threads.h>
#include <atomic>
#include <limits>
#include <vector>

namespace CV {

/// The recording thread copies samples into a ring, and a worker moves them on to the file in large chunks. They share
/// no lock: each advances a count of its own, and reads the other's. The file is the worker's until CloseFile.
class AudioFileWriter : public IAudioFileWriter {
    ULVO_OBJECT(AudioFileWriter, IAudioFileWriter, AudioFileWriter)
public:
    static constexpr Guid kInterfaceID{"D254DCDC-00A8-44BE-9C1E-8A1F4ABD850A"};
    static constexpr UInt32 kRingFrames = 1 << 19;
    static constexpr UInt32 kChunkFrames = 1 << 16;

    /// inMaxSize limits the size that CloseFile answers.
    explicit AudioFileWriter(const UTF16String& inFilePath, UInt32 inMaxSize = std::numeric_limits<UInt32>::max())
        : mFilePath(inFilePath), mMaxSize(inMaxSize)
    {
    }
    ~AudioFileWriter();

    /// Creates the file and starts the worker.
    void InitFile(UInt32 inNumChannels, const FrameRate& inRate);

    /// Has the sound go on in another file of the same folder whenever one is full. Call it before the first sample.
    /// GetFilePath is the worker's from then until CloseFile.
    void GoOnWhenFull() { mGoesOn = true; }

    /// Changes the rate that CloseFile puts into the header. For the thread that calls WriteAudioData.
    void SetFrameRate(const FrameRate& inRate) { mFrameRate = inRate; }

    /// How many frames have been taken; once it is closed, how many the files have.
    UInt64 GetNumFrames() const { return mTakenFrames; }

    struct FinishedFile {
        UTF16String mPath;
        UInt32 mNumFrames = 0;
    };
    /// In their order, after CloseFile.
    const std::vector<FinishedFile>& GetFiles() const { return mFiles; }

    /// Takes nothing more, and writes what is left. False: the disk refuses some of it, which CloseFile tries once more.
    bool WriteRest();

    bool WriteAudioData(SN::AudioBuffer& inBuffer) override;
    UInt32 CloseFile() override;
    UTF16String GetFilePath() const override { return mFilePath; }

private:
    friend class AudioFileWriterWorker;

    UInt32 GetFrameSize() const { return mNumChannels * sizeof(float); }
    void WakeWorker();
    void WriteChunksUntilClosed();

    /// Moves up to one chunk from the ring to the file. After a failure the file ends with the last whole frame.
    bool WriteChunk();

    /// Leaves nothing behind when it fails.
    bool CreateFile();

    /// Puts the sizes into the header, and closes the file. One without a frame is deleted.
    void FinishFile();
    bool WriteHeader();
    bool Write(const void* inByteBuffer, std::size_t inByteLength);

    UTF16String mFilePath;
    const UInt32 mMaxSize;
    Ulvo::File mFile;
    UInt32 mNumChannels = 0;
    FrameRate mFrameRate;
    UInt32 mHeaderSize = 0;
    UInt32 mMaxFrames = 0;
    bool mHasReachedLimit = false;
    UInt32 mClosedSize = 0;
    bool mGoesOn = false;
    UInt64 mFirstFrame = 0; // of the present file
    std::vector<FinishedFile> mFiles;

    std::vector<float> mRing;              // interleaved; frame n lies at n % kRingFrames
    std::atomic<UInt64> mTakenFrames{0};   // copied into the ring
    std::atomic<UInt64> mWrittenFrames{0}; // moved on to the file
    std::atomic<bool> mIsRecording{false}; // from InitFile to CloseFile or the disk's first failure
    std::atomic<UInt32> mWakeCount{0};     // the worker sleeps until it changes
    InterfaceRef<Ulvo::ThreadedWorkQueue> mQueue;
};
using AudioFileWriterRef = InterfaceRef<AudioFileWriter>;
}
