/*
 * Checks the writer of WAV files at its borders: header, ring buffer, size limit, full disk and
 * slow disk. A test opens a writer and passes it a continuing signal in pieces, which the writer
 * takes into a ring while a thread of its own brings chunks to the disk. After closing, the file
 * is read back and compared with the same signal. Reports are collected, and a test has to take
 * those it expects, since the fixture accepts none that are left.
 */
#include "TestRecording.h"
#include <Audio/AudioFileWriter.h>
#include <Core/TestMemory.h>
#include <FileCache/OwnFiles.h>
#include <UlvoFoundation/TestLimits.h>
#include <future>
#include <qelcore/TestReports.h>
#include <sys/stat.h>
#include <thread>

using namespace CV;
using namespace std::string_literals;

namespace {

constexpr FrameRate kRate = qelmediatypes::kFrameRate_Audio48000;
// 12 bytes for RIFF and WAVE, 8 + 18 for the format and 8 before the samples.
constexpr UInt32 kHeaderSize = 46;

class AudioFileWriterTest : public testing::Test, public TestCapture {
protected:
    // A report that the test hasn't taken makes it fail here.
    ~AudioFileWriterTest() override { EXPECT_EQ(mReports.Take(), std::vector<std::string>()); }

    void Open(UInt32 inNumChannels, FrameRate inRate = kRate)
    {
        mWriter = AudioFileFactory::CreateAudioFileWriter(mPath, inNumChannels, inRate);
        mNumChannels = inNumChannels;
        mNextFrame = 0;
    }

    /// Goes on with the signal. Writing must allocate nothing.
    bool Write(UInt32 inNumFrames)
    {
        SN::AudioBuffer buffer;
        buffer.Init(mNumChannels, inNumFrames);
        // The frame number moves on by the whole buffer, even if the writer takes just a part or
        // nothing of it.
        FillWithSignal(buffer, std::exchange(mNextFrame, mNextFrame + inNumFrames));
        // Comes after the buffer is set up, since that needs memory itself.
        const FailingAllocation noMemory(0);
        return mWriter->WriteAudioData(buffer);
    }

    void WaitForFileSize(UInt64 inSize) const
    {
        while (Ulvo::File::SizeOnDisk(mPath) < inSize) std::this_thread::yield();
    }

    TestReports mReports;
    const UTF16String mPath = mTakes.GetPath("Take.wav");
    IAudioFileWriterRef mWriter;
    UInt32 mNumChannels = 0;
    UInt32 mNextFrame = 0;
};

TEST_F(AudioFileWriterTest, TheHeaderTellsTheFormatAndForSixChannelsTheSpeakers)
{
    Open(2, FrameRate(44100.9));
    EXPECT_TRUE(Write(10));
    // Ten frames of two floats are 80 bytes, and with 46 of header the file has 126. The size that
    // is answered and written behind RIFF doesn't count the first 8, which leaves 118, or 0x76.
    EXPECT_EQ(mWriter->CloseFile(), 118u);
    EXPECT_EQ(mTakes.Read("Take.wav").size(), 126u);
    // The rate of 44100.9 is cut to 44100, or 0xAC44, and the bytes per second are 44100 * 8 =
    // 352800, or 0x56220.
    EXPECT_EQ(mTakes.Read("Take.wav").substr(0, kHeaderSize),
              "RIFF\x76\0\0\0WAVEfmt \x12\0\0\0\3\0\2\0\x44\xAC\0\0\x20\x62\5\0\x08\0\x20\0\0\0data\x50\0\0\0"s);

    Open(6);
    EXPECT_TRUE(Write(1));
    // The longer format part makes the header 68 bytes. With 24 bytes of samples that is 92, less
    // 8.
    EXPECT_EQ(mWriter->CloseFile(), 84u);
    EXPECT_EQ(mTakes.Read("Take.wav").substr(16, 52),
              "\x28\0\0\0\xFE\xFF\6\0\x80\xBB\0\0\0\x94\x11\0\x18\0\x20\0\x16\0\0\0\x3F\0\0\0"
              "\3\0\0\0\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71"
              "data\x18\0\0\0"s);
    EXPECT_EQ(ReadSound(mPath), MakeSound({0, 1, 2, 3, 4, 5}, 0, 1));
}

TEST_F(AudioFileWriterTest, ALongTakeIsWrittenWhileItRunsAndReadBackSampleBySample)
{
    constexpr UInt32 kBufferSize = 50'001; // so that one straddles the end of the ring
    Open(2);
    while (mNextFrame < AudioFileWriter::kRingFrames + 2 * kBufferSize) {
        ASSERT_TRUE(Write(kBufferSize));
        // Keeps the test from outrunning the writing thread and filling the ring: at most about
        // one chunk may still be on its way before the next buffer follows.
        if (mNextFrame > AudioFileWriter::kChunkFrames)
            WaitForFileSize((mNextFrame - AudioFileWriter::kChunkFrames) * 2 * sizeof(float));
    }
    mWriter.Clear(); // closes it
    EXPECT_TRUE(ReadSound(mPath) == MakeSound({0, 1}, 0, mNextFrame));
}

TEST_F(AudioFileWriterTest, WithoutAPathTheFileLiesAmongTheCapturedAudioUntilItProvesEmpty)
{
    mWriter = AudioFileFactory::CreateAudioFileWriter({}, 1, kRate);
    const UTF16String path = mWriter->GetFilePath();
    EXPECT_EQ(Ulvo::PathUtils::GetFullDirectoryPart(path), mTakes.GetPath());
    EXPECT_EQ(Ulvo::PathUtils::GetExtensionPart(path), u".wav");
    EXPECT_EQ(CountTakes(), 1);
    EXPECT_EQ(mWriter->CloseFile(), 0u);
    // A file without a single sample is removed on closing, and its path no longer counts as one
    // of the program's own files.
    EXPECT_EQ(CountTakes(), 0);
    EXPECT_FALSE(OwnFiles::MayChange(path));
}

TEST_F(AudioFileWriterTest, TakesNothingWhenTheFolderForCapturedAudioIsOutOfReach)
{
    const IPropertiesRef preferences(GetCorvel());
    // A plain file can't have a folder in it, so the folder in the preference can't be made.
    mTakes.Write("File", "");
    preferences->SetValue(kPrefsScratchDisksFirstAudioCaptureFolder, mTakes.GetPath("File/Folder"), false);
    // Open isn't used here, so the number of channels is set by hand for the buffer that Write
    // makes.
    mWriter = AudioFileFactory::CreateAudioFileWriter({}, mNumChannels = 1, kRate);
    preferences->SetValue(kPrefsScratchDisksFirstAudioCaptureFolder, UTF16String(), false);
    EXPECT_EQ(mWriter->GetFilePath(), u"");
    EXPECT_FALSE(Write(1));
    EXPECT_FALSE(mReports.Take().empty());
}

TEST_F(AudioFileWriterTest, TakesNothingWithoutAnOpenFile)
{
    EXPECT_ANY_THROW(Open(0));
    EXPECT_ANY_THROW(Open(1, qelmediatypes::kFrameRate_Zero));
    // A folder of that name keeps the file from being opened, but the writer still exists and has
    // to refuse politely.
    std::filesystem::create_directory(mTakes.GetNative() / "Take.wav");
    Open(1);
    EXPECT_FALSE(Write(1));
    EXPECT_EQ(mWriter->CloseFile(), 0u);
    EXPECT_EQ(mReports.Take().size(), 3u);

    ASSERT_TRUE(std::filesystem::remove(mTakes.GetNative() / "Take.wav"));
    Open(1);
    EXPECT_TRUE(Write(5));
    const UInt32 size = mWriter->CloseFile();
    EXPECT_FALSE(Write(5));
    // Closing twice is allowed, and answers the same size again.
    EXPECT_EQ(mWriter->CloseFile(), size);
    EXPECT_EQ(ReadSound(mPath), MakeSound({0}, 0, 5));
}

TEST_F(AudioFileWriterTest, AFileEndsCompleteAtItsLimit)
{
    // The limit counts like the size in the header, without the first 8 bytes: 38 + 10 * 8 = 118
    // fits, and an eleventh frame would make 126. So the second buffer of 8 is taken by two
    // frames, and refused.
    const auto writer = MakeObject<AudioFileWriter>(mPath, /*inMaxSize=*/125);
    writer->InitFile(mNumChannels = 2, kRate);
    mWriter = writer;
    EXPECT_TRUE(Write(8));
    EXPECT_FALSE(Write(8));
    EXPECT_EQ(mWriter->CloseFile(), 118u);
    EXPECT_EQ(ReadSound(mPath), MakeSound({0, 1}, 0, 10));
}

TEST_F(AudioFileWriterTest, AFullDiskIsReportedAndLeavesAValidFile)
{
    constexpr UInt32 kFramesThatFit = 1000;
    constexpr UInt32 kFileSize = kHeaderSize + kFramesThatFit * 2 * sizeof(float);
    {
        // The 5 bytes are less than a frame of 8. They must be cut off again, or the file would
        // end within a frame.
        const FullDisk disk(kFileSize + 5);
        Open(2);
        // Succeeds, since the frames merely go into the ring; the thread that writes meets the
        // full disk later. Writing zero frames then asks whether that has happened, without adding
        // sound.
        EXPECT_TRUE(Write(AudioFileWriter::kChunkFrames + 1));
        while (Write(0)) std::this_thread::yield();
        EXPECT_EQ(mWriter->CloseFile(), kFileSize - 8);
    }
    EXPECT_FALSE(mReports.Take().empty());
    EXPECT_EQ(Ulvo::File::SizeOnDisk(mPath), kFileSize);
    EXPECT_EQ(ReadSound(mPath), MakeSound({0, 1}, 0, kFramesThatFit));
}

TEST_F(AudioFileWriterTest, ASlowDiskIsReportedAndLosesNothingThatWasTaken)
{
    // A pipe that nobody reads yet is a disk that stands still.
    const std::filesystem::path pipe = mTakes.GetNative() / "Take.wav";
    ASSERT_EQ(mkfifo(pipe.c_str(), S_IRWXU), 0);
    // Opening one end of a pipe waits for the other, so reader and writer must open it in
    // different threads.
    auto opening = std::async(std::launch::async, [&] { return std::ifstream(pipe, std::ios::binary); });
    Open(1);
    std::ifstream disk = opening.get();
    EXPECT_TRUE(Write(AudioFileWriter::kRingFrames - 1));
    // One frame still fits, and is taken although the answer is false. The file therefore has
    // exactly kRingFrames in the end.
    EXPECT_FALSE(Write(1000));

    // Closing waits until the pipe has taken everything, so it can't run in the thread that reads.
    auto closing = std::async(std::launch::async, [&] { mWriter->CloseFile(); });
    Sound written{std::vector<float>(AudioFileWriter::kRingFrames)};
    disk.ignore(kHeaderSize).read(reinterpret_cast<char*>(written[0].data()), written[0].size() * sizeof(float));
    EXPECT_EQ(disk.get(), EOF);
    closing.get();
    EXPECT_TRUE(written == MakeSound({0}, 0, AudioFileWriter::kRingFrames));
    EXPECT_EQ(mReports.Take().size(), 1u); // a pipe can't go back to its header
}

}
