/*
 * Builds, reads, moves and damages audio files in a test folder. A file made with a sample
 * callback has nothing on disk until Build or conforming in the background writes it, and the same
 * object then reads it back. GetRamp is both the sound that is written and the value expected from
 * a read, so a test can compare at whichever frame it likes.
 */
#include <Sonarium/Sonarium.h>
#include <Sonarium/TestAudioFile.h>
#include <atomic>
#include <fstream>
#include <sstream>
#include <sys/resource.h>
#include <sys/stat.h>
#include <thread>

using namespace SN;
using namespace qelmediatypes;

namespace {
// Rises from 0 to just under 1 over 4096 frames and starts again, positive in channel 0 and
// negative in others. Frame 6000 gives 1904 / 4096. A float holds these fractions exactly, so they
// can be compared without a tolerance.
float GetRamp(Ulvo::UInt32 inChannel, Ulvo::SInt64 inFrame)
{
    return (inChannel == 0 ? 1.0f : -1.0f) * float(inFrame % 4096) / 4096;
}

// Stops a build after a number of questions and not after a time, which makes the abort
// repeatable. With 3, the first three calls answer no and the fourth yes.
class TestAbort : public ZB::IAbort {
    ULVO_OBJECT(TestAbort, ZB::IAbort)
public:
    explicit TestAbort(int inAfter) : mLeft(inAfter) {}
    bool IsAborted() const override { return mLeft-- <= 0; }

private:
    mutable std::atomic<int> mLeft;
};
}

TEST(AudioFile, IsThereOnceItIsBuilt)
{
    const TestFolder folder;
    const Ulvo::UTF16String path = folder.GetPath("ramp.wav");
    const auto file = MakeTestAudioFile(path, 2, 10000, GetRamp);
    EXPECT_FALSE(file->IsValid(false));
    // A status of 0 does not mean that the file exists: before the build there is no error, but no
    // size or duration either.
    EXPECT_EQ(file->GetStatus(), 0);
    EXPECT_EQ(file->GetTotal(), 0u);
    EXPECT_EQ(file->GetConformedDuration(), kTime_Zero);
    EXPECT_EQ(file->Build(Ulvo::MakeObject<TestAbort>(3), {}), kResult_Aborted);
    EXPECT_EQ(folder.CountFiles(), 0);

    ASSERT_EQ(file->Build({}, {}), 0);
    EXPECT_TRUE(file->IsValid(true));
    // 10000 frames of 2 channels with 4 bytes a sample are 80000 bytes, and the header comes on
    // top.
    EXPECT_GT(file->GetTotal(), 80000u);
    EXPECT_EQ(folder.CountFiles(), 1);

    const IAudioSourceRef source(OpenAudioFile(path));
    ASSERT_TRUE(source);
    EXPECT_EQ(source->GetFrameRate(), kFrameRate_Audio48000);
    EXPECT_EQ(source->GetChannelType(), ZB::kAudioChannelType_Stereo);
    EXPECT_EQ(source->GetChannels(), ZB::MakeStereoChannelLabels());
    // The duration is scaled by the argument: 10000 frames times 2 are 20000.
    EXPECT_EQ(ZB::ISourceRef(source)->GetDuration(2), TickTime(20000, kFrameRate_Audio48000));
    AudioBuffer buffer;
    // One channel more than the file has, to see that the third is filled with zeros.
    buffer.Init(3, 3000);
    // The starts jump back and forth and cross both ends. From -1000 the first 1000 frames are
    // silent; from 8000 there are 2000 frames of sound and then 1000 of silence.
    for (const Ulvo::SInt64 start : {-1000, 5000, 8000, 4000}) {
        source->ReadAudioData(start, buffer);
        for (Ulvo::SInt64 i = 0; i < 3000; ++i) {
            const bool exists = start + i >= 0 && start + i < 10000;
            ASSERT_EQ(buffer.GetChannel(1)[i], exists ? GetRamp(1, start + i) : 0) << start << ' ' << i;
        }
        EXPECT_EQ(buffer.GetChannel(2)[1500], 0);
    }
    // None of these reads touches the sound. With the limits of the type, a careless start plus
    // length would overflow.
    for (const Ulvo::SInt64 start :
         {std::numeric_limits<Ulvo::SInt64>::min(), Ulvo::SInt64(10000), std::numeric_limits<Ulvo::SInt64>::max()}) {
        source->ReadAudioData(start, buffer);
        EXPECT_TRUE(buffer.IsSilent());
    }
    std::filesystem::remove(path);
    // With true the disk is looked at again; with false the answer is what was known before, so
    // the removal goes unnoticed.
    EXPECT_FALSE(file->IsValid(true));
    EXPECT_TRUE(file->IsValid(false));
}

TEST(AudioFile, FailuresLeaveNothingBehind)
{
    const TestFolder folder;
    EXPECT_FALSE(OpenAudioFile(folder.GetPath("none.wav")));
    EXPECT_EQ(Ulvo::MakeObject<AudioFile>(folder.GetPath("none.wav"))->GetStatus(), Ulvo::kResult_FileNotFound);
    std::ofstream(std::filesystem::path(folder.GetPath("text.wav"))) << "RIFF, it says";
    const auto text = Ulvo::MakeObject<AudioFile>(folder.GetPath("text.wav"));
    EXPECT_LT(text->GetStatus(), 0);
    EXPECT_EQ(text->Build({}, {}), text->GetStatus());
    EXPECT_LT(text->MoveTo({}, folder.GetPath("moved.wav")), 0);

    const auto lost = MakeTestAudioFile(folder.GetPath("no folder/ramp.wav"), 1, 100, GetRamp);
    EXPECT_EQ(lost->Build({}, {}), Ulvo::kResult_PathNotFound);
    EXPECT_EQ(lost->GetStatus(), Ulvo::kResult_PathNotFound);
    EXPECT_EQ(MakeTestAudioFile(folder.GetPath("ramp.wav"), 0, 100, GetRamp)->Build({}, {}), kResult_InvalidArgument);

    // The callback accepts time zero and fails later, so the build breaks off with -5 and keeps
    // that as its status. Once fails is cleared, the same object can be built and the error is
    // gone.
    bool fails = true;
    const auto moody =
        CreateAudioFile({folder.GetPath("moody.wav"), kFrameRate_Audio48000, ZB::AudioChannelLayout(1), TickTime(1.0)},
                        [&](const TickTime& inTime, AudioBuffer&) { return fails && inTime > kTime_Zero ? -5 : 0; });
    EXPECT_EQ(moody->Build({}, {}), -5);
    EXPECT_EQ(moody->GetStatus(), -5);
    // Only text.wav is there, so none of the failed builds left a file.
    EXPECT_EQ(folder.CountFiles(), 1);
    fails = false;
    EXPECT_EQ(moody->Build({}, {}), 0);
    EXPECT_EQ(moody->GetStatus(), 0);
}

TEST(AudioFile, DoesNotWaitForAPipe)
{
    const TestFolder folder;
    // Opening a pipe to read normally blocks until somebody writes to it. Nobody does here, so
    // waiting would hang the test.
    ASSERT_EQ(mkfifo(std::filesystem::path(folder.GetPath("pipe.wav")).c_str(), S_IRUSR | S_IWUSR), 0);
    EXPECT_FALSE(OpenAudioFile(folder.GetPath("pipe.wav")));
}

TEST(AudioFile, MovesByCopying)
{
    const TestFolder folder;
    const auto file = MakeTestAudioFile(folder.GetPath("old.wav"), 1, 5000, GetRamp);
    ASSERT_EQ(file->Build({}, {}), 0);
    // A failed move must keep the old path, where the sound still is.
    EXPECT_EQ(file->MoveTo({}, folder.GetPath("no folder/new.wav")), Ulvo::kResult_PathNotFound);
    EXPECT_EQ(file->GetFilePath(), folder.GetPath("old.wav"));
    std::ofstream(std::filesystem::path(folder.GetPath("new.wav"))) << "replaced";
    EXPECT_EQ(file->MoveTo({}, folder.GetPath("new.wav")), 0);
    EXPECT_EQ(file->GetFilePath(), folder.GetPath("new.wav"));
    // Moving leaves the old file in place. It is removed next, so the read can only succeed from
    // the new one, which replaced the text there.
    EXPECT_EQ(folder.CountFiles(), 2);
    std::filesystem::remove(folder.GetPath("old.wav"));
    AudioBuffer buffer;
    buffer.Init(1, 10);
    file->ReadAudioData(100, buffer);
    EXPECT_EQ(buffer.GetChannel(0)[5], GetRamp(0, 105));
}

TEST(AudioFile, IsSilentWhereItWasCutShort)
{
    const TestFolder folder;
    const auto file = MakeTestAudioFile(folder.GetPath("ramp.wav"), 1, 10000, GetRamp);
    ASSERT_EQ(file->Build({}, {}), 0);
    // Leaves 20000 bytes, which is 5000 samples less the space of the header. Frame 4000 is still
    // there, and frame 6000 reads as zero.
    std::filesystem::resize_file(folder.GetPath("ramp.wav"), 4 * 5000);
    AudioBuffer buffer;
    buffer.Init(1, 10000);
    file->ReadAudioData(0, buffer);
    EXPECT_EQ(buffer.GetChannel(0)[4000], GetRamp(0, 4000));
    EXPECT_EQ(buffer.GetChannel(0)[6000], 0);
    std::filesystem::remove(folder.GetPath("ramp.wav"));
}

TEST(AudioFile, IsHeardAgainOnceItIsBackOrBuiltAnew)
{
    const TestFolder folder;
    const Ulvo::UTF16String path = folder.GetPath("ramp.wav"), copy = folder.GetPath("copy.wav");
    const auto file = MakeTestAudioFile(path, 1, 10000, GetRamp);
    ASSERT_EQ(file->Build({}, {}), 0);
    std::filesystem::copy_file(path, copy);
    AudioBuffer buffer;
    buffer.Init(1, 10);
    const auto read = [&] {
        file->ReadAudioData(6000, buffer);
        return buffer.GetChannel(0)[5];
    };
    for (const bool isBack : {true, false}) {
        EXPECT_EQ(read(), GetRamp(0, 6005));
        std::filesystem::resize_file(path, 0); // while it is open
        EXPECT_EQ(read(), 0);
        // A rename puts another file at the path, so an object that kept its open file would go on
        // reading the emptied one.
        if (isBack) std::filesystem::rename(copy, path);
        else EXPECT_EQ(file->Build({}, {}), 0);
        EXPECT_TRUE(file->IsValid(true));
    }
    // The read at the top of the second round checks the file that was put back; this one checks
    // the file built anew.
    EXPECT_EQ(read(), GetRamp(0, 6005));
}

TEST(AudioFile, IsValidForAsLongAsTheDiskHasItsSoundWhateverElseIsWrittenIntoIt)
{
    const TestFolder folder;
    const Ulvo::UTF16String path = folder.GetPath("ramp.wav");
    const auto file = MakeTestAudioFile(path, 1, 10000, GetRamp);
    ASSERT_EQ(file->Build({}, {}), 0);
    const Ulvo::UInt64 size = file->GetTotal();
    // A chunk of 16 bytes: four for the name, four for the length 8 with the low byte first, and
    // eight of content. The count is passed because the string would otherwise end at its first
    // zero.
    std::ofstream(std::filesystem::path(path), std::ios::app) << std::string("_PMX\x08\0\0\0metadata", 16);
    EXPECT_TRUE(file->IsValid(true));
    // Opened while the metadata is there. Cutting that off must not matter, but 4 bytes less than
    // the original size takes the last sample.
    const IAudioSourceFileRef withMetadata = OpenAudioFile(path);
    std::filesystem::resize_file(path, size);
    EXPECT_TRUE(withMetadata->IsValid(true));
    std::filesystem::resize_file(path, size - 4);
    EXPECT_FALSE(withMetadata->IsValid(true));
}

TEST(AudioFile, IsMeasuredRightOnceItHasGotMetadataBeforeItsSound)
{
    const TestFolder folder;
    const std::filesystem::path path(folder.GetPath("ramp.wav"));
    const auto file = MakeTestAudioFile(path.u16string(), 1, 10000, GetRamp);
    ASSERT_EQ(file->Build({}, {}), 0);
    AudioBuffer buffer;
    buffer.Init(1, 10);
    file->ReadAudioData(0, buffer); // it stays open
    std::stringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    std::string bytes = text.str();
    // Moves the sound back by 16 bytes, or 4 samples. With the offset from the first read, frame
    // 6005 would give the sample of frame 6001.
    bytes.insert(bytes.find("data"), std::string("_PMX\x08\0\0\0metadata", 16));
    std::ofstream(path, std::ios::binary) << bytes;
    EXPECT_TRUE(file->IsValid(true));
    file->ReadAudioData(6000, buffer);
    EXPECT_EQ(buffer.GetChannel(0)[5], GetRamp(0, 6005));
}

TEST(AudioFile, ManyAreReadWithFewOpenFiles)
{
    const TestFolder folder;
    ASSERT_EQ(MakeTestAudioFile(folder.GetPath("ramp.wav"), 1, 100, GetRamp)->Build({}, {}), 0);
    rlimit before{};
    getrlimit(RLIMIT_NOFILE, &before);
    // 500 sources stay alive with at most 400 descriptors, so they cannot each keep one. The hard
    // limit is left alone, which lets the old soft limit be set again.
    const rlimit few{400, before.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
    std::vector<IAudioSourceRef> files;
    AudioBuffer buffer;
    buffer.Init(1, 100);
    for (int i = 0; i < 500; ++i) {
        files.emplace_back(OpenAudioFile(folder.GetPath("ramp.wav")));
        ASSERT_TRUE(files.back()) << i;
        files.back()->ReadAudioData(0, buffer);
        ASSERT_EQ(buffer.GetChannel(0)[99], GetRamp(0, 99)) << i;
    }
    setrlimit(RLIMIT_NOFILE, &before);
}

TEST(AudioFile, ConformsInTheBackground)
{
    const TestFolder folder;
    Initialize();
    // At 48000 frames a second this is about 265 days of sound, so it cannot be complete before it
    // is stopped.
    const auto stopped = MakeTestAudioFile(folder.GetPath("long.wav"), 1, Ulvo::SInt64(1) << 40, GetRamp);
    stopped->StartConforming();
    stopped->StartConforming(); // as a media and its stream do
    // One stop has to be enough for both starts, or the next file would not get its turn.
    stopped->StopConforming();
    const auto file = MakeTestAudioFile(folder.GetPath("ramp.wav"), 1, 10000, GetRamp);
    file->StartConforming(); // waits for the one before
    // Gives up after about ten seconds, so a failure does not hang the test.
    for (int i = 0; i < 10000 && !file->IsValid(false); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_TRUE(file->IsValid(false));
    EXPECT_FALSE(stopped->IsValid(false));

    stopped->StartConforming();
    Shutdown(); // does not wait for it to be complete
    EXPECT_FALSE(stopped->IsValid(false));
    EXPECT_EQ(folder.CountFiles(), 1);
}
