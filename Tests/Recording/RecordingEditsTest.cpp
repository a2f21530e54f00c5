/*
 * Runs random edits, jumps and input delays against a track that is being recorded, and checks
 * that the captured signal ends up in the files whole and in order. Each test sample carries its
 * own frame number, so Finish can read from a file which frames it holds and compare their time
 * with the one noted when they were requested. Play advances the time line by one request and lets
 * input blocks arrive late, Interfere performs one random deed and rebuilds the graph, and Finish
 * drains the input and collects the files. A second, smaller test repeats two edits under lasting
 * memory shortage and checks that the track stays armed.
 */
#include "TestRecording.h"
#include <Audio/InputAudioGenerator.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Media/IMedia.h>
#include <Content/Played.h>
#include <Core/Serializer.h>
#include <Core/TestMemory.h>
#include <Editing/TestEditing.h>
#include <Media/TestMediaInfo.h>
#include <Sequence/Audio/AudioClipTrack.h>
#include <Sonarium/SonariumFactory.h>
#include <cstdlib>
#include <random>

using namespace CV;

namespace {

constexpr FrameRate kRate = qelmediatypes::kFrameRate_Audio48000;

/// A host that records a track while its user edits. The player builds its graph anew after each edit, and the blocks
/// of the input reach it up to kMostLateBlocks after it has asked for their time.
class RecordingHost : public TestCapture {
public:
    explicit RecordingHost(UInt32 inSeed) : mRandom(inSeed)
    {
        StartCapture(kRate, kRingBlocks);
        mInputs->SetPrerollSamples(mPreroll);
        mTrack->SetRecordEnabled(true);
        // Undo in Interfere may go back over everything the executor holds, and the loop there
        // undoes until the track is armed. With the history emptied here, the armed state is the
        // furthest point that either can reach.
        mTimeline.GetRoot().GetExecutor()->Clear();
        BuildGraph();
    }

    void Play()
    {
        const SInt64 time = mTime;
        mTime += mRequestSize;
        // An exact comparison is enough: loop ends, jump targets and the pre-roll are whole
        // blocks, and a request is a whole, half or quarter block. If JumpTo refuses, playback
        // simply runs on past the loop end.
        if (mTime == mLoopEnd) JumpTo(mLoopStart);
        // The exchange comes last so that the flag is used up only by a request that really
        // records. A graph that is replaced before that, or is still in its pre-roll, adds no file
        // start.
        if (mIsRecording && time >= mPreroll && std::exchange(mIsNewGraph, false)) {
            // The start of the first file counts as a jump, which keeps JumpTo from moving the
            // time line for the next two blocks.
            if (mFileStarts.empty()) mLastJump = GetNumPlayed();
            mFileStarts.push_back(GetNumPlayed());
        }
        // Times are kept less the pre-roll, because Finish compares them with the starts of the
        // files. During the pre-roll at the beginning they are negative.
        mTimes.push_back(time - mPreroll);
        // Grows until the first file start is noted and then stands still, so it ends up equal to
        // mFileStarts[0].
        if (mFileStarts.empty()) mNumSkipped = GetNumPlayed();
        // Between none and four whole blocks stay outstanding. Input goes on arriving while the
        // track is not recording, so that frame numbers and requests stay in step.
        Deliver(/*inMostAwaited=*/Choose(kMostLateBlocks + 1));
        if (!mIsRecording) return;
        SN::AudioBuffer buffer;
        buffer.Init(2, mRequestSize);
        mTake->GetAudioData(TickTime(time, kRate), buffer, 0);
    }

    /// Does something that users do, and answers what.
    const char* Interfere()
    {
        const ISequenceEditorRef editor(mTimeline.GetSequence());
        const IAudioTrackGroupRef mixer(mTimeline.GetSequence()->GetTrackGroup(kMediaType_Audio));
        const IExecutorRef executor = mTimeline.GetRoot().GetExecutor();
        const auto toggle = [&](const ITrackRef& inTrack) {
            mTimeline.Prepare(inTrack->CreateSetMutedAction(!inTrack->IsMuted()));
        };
        const auto place = [&](bool inInsert) {
            mTimeline.Prepare(mTimeline.AddWith(TestEditing::Timeline::NewVideo(1), Choose(9),
                                                {.mInsert = inInsert, .mLockUnselectedTracks = true}));
        };
        const std::pair<const char*, std::function<void()>> deeds[] = {
            {"jump", [&] { JumpTo(kBlockSize * Choose(2000)); }},
            {"far jump", [&] { JumpTo(kBlockSize * Choose(2'000'000)); }},
            {"loop",
             [&] {
                 // A refused jump leaves the former loop as it was. An accepted one gives a loop
                 // of 5 to 12 blocks, long enough that the jump back is never a short one to
                 // JumpTo.
                 if (!JumpTo(kBlockSize * Choose(100))) return;
                 mLoopStart = mTime;
                 mLoopEnd = mLoopStart + kBlockSize * (kMostLateBlocks + 1 + Choose(8));
             }},
            {"other ring",
             [&] {
                 // The ring is replaced only after two blocks have been captured beyond the start
                 // of the first file.
                 if (mFileStarts.empty() || mNumCaptured < mFileStarts[0] + 2 * kBlockSize) return;
                 if (Choose(2) == 0) mInputs->SetBuffer({}, {}, 0);
                 StartCapture(kRate, kRingBlocks + Choose(kRingBlocks));
             }},
            {"mute", [&] { toggle(ITrackRef(mTrack)); }},
            {"mute another", [&] { toggle(ITrackRef(mixer->GetMasterTrack())); }},
            {"solo", [&] { mixer->SetTrackSolo(IAudioTrackRef(mTimeline.GetTrack("A0")), Choose(2) == 0); }},
            {"add", [&] { place(/*inInsert=*/false); }},
            {"insert", [&] { place(/*inInsert=*/true); }},
            {"move",
             [&] {
                 const ITrackItemSelectionRef clips = TrackItemSelectionFactory::CreateSelection();
                 for (const ClipTrackItemRef& clip : ClipTrackRef(mTimeline.GetTrack("V1"))->GetClipItems())
                     if (Choose(2) == 0) clips->AddItems({clip});
                 if (ITrackItemGroupRef(clips)->GetItemCount() == 0) return;
                 mTimeline.Prepare(mTimeline.MoveWith(clips, Choose(3), {.mLockUnselectedTracks = true}));
             }},
            {"lock", [&] { mTimeline.Prepare(ITrackRef(mTrack)->CreateSetLockedAction(true)); }},
            {"remove track",
             [&] {
                 const auto index = static_cast<UInt32>(ITrackRef(mTrack)->GetIndex());
                 mTimeline.Prepare(editor->CreateRemoveClipTrackAction(kMediaType_Audio, index));
             }},
            {"add track",
             [&] {
                 // The new track goes in at index 0 and shifts the recording one, whose records
                 // must then carry the new index; Finish checks that.
                 const ITrackRef track(AudioClipTrack::Create(ZB::kAudioChannelType_Stereo, kRate, {}));
                 mTimeline.Prepare(editor->CreateInsertClipTrackAction(track, 0));
             }},
            {"other input", [&] { mTimeline.Prepare(mTrack->CreateSetRecordChannelIndexAction(Choose(3))); }},
            {"relink",
             [&] { mTimeline.Prepare(mMedia->CreateSetMediaInfoAction(TestMediaInfo::CreateAudio(48000), {})); }},
            {"save",
             [&] {
                 std::string text;
                 Serializer::SaveObject(UlvoUnknownRef(mTimeline.GetSequence()),
                                        ImmutableString::CreateStatic("Project"), {}, 1, text);
             }},
            {"undo", [&] { executor->Undo(Choose(executor->GetUndoableActionCount() + 1)); }},
            {"redo", [&] { executor->Redo(Choose(executor->GetRedoableActionCount() + 1)); }},
        };
        const auto& [name, act] = deeds[Choose(std::size(deeds))];
        act();
        // The deed may have changed the track or its armed state, so mTake and mIsRecording have
        // to be found anew before the next Play.
        BuildGraph();
        if (mTrack->IsRecordEnabled()) return name;
        // Whoever sees that the track records no longer takes that back.
        for (UInt32 count = Choose(4); count > 0; --count) Play();
        while (!mTrack->IsRecordEnabled()) executor->Undo();
        // The undo has armed the track again, but the current graph was built without its
        // recorder.
        BuildGraph();
        return name;
    }

    /// The signal that the offered files hold, in their order, without the silence between.
    std::vector<UInt32> Finish()
    {
        // Six more blocks are played, more than the four that may be late, before Deliver(0) hands
        // over every whole block still outstanding.
        for (UInt32 count = 0; count < (kMostLateBlocks + 2) * kBlockSize; count += mRequestSize) Play();
        Deliver(0);
        std::vector<SN::IAudioRecordRef> records;
        mTake->RecordingFinished(records);
        std::vector<UInt32> frames;
        std::vector<UInt32> starts;
        for (const SN::IAudioRecordRef& record : records) {
            EXPECT_EQ(record->GetTrackIndex(), ITrackRef(mTrack)->GetIndex());
            const std::vector<float> sound = ReadSound(record->GetFilePath()).at(0);
            const auto first = std::ranges::find_if(sound, [](float inSample) { return inSample != 0; });
            if (first == sound.end()) continue;
            starts.push_back(static_cast<UInt32>(*first)); // see GetTestSample
            // Looks up the request that the frame belongs to and adds the rest. With requests of
            // 256, frame 1000 lies at mTimes[3] + 232. If 24 silent samples precede it in the
            // file, the file must start 24 before that time.
            const SInt64 time = mTimes[starts.back() / mRequestSize] + starts.back() % mRequestSize;
            const SInt64 start = SN::IAudioTrackRenderableItemRef(record)->GetStart().ToFrame64(kRate);
            // No block may begin in a shorter one, and tell its time.
            EXPECT_TRUE(sound.size() < kBlockSize || start == time - (first - sound.begin()))
                << "file " << starts.size() - 1 << " of frame " << starts.back() << " begins at " << start;
            // Zero stands for silence and is dropped. A float holds whole numbers exactly only up
            // to 16,777,216, which limits the frame numbers that can be told apart.
            for (const float sample : sound)
                if (sample != 0) frames.push_back(static_cast<UInt32>(sample));
        }
        // A ring that is replaced has its last block written at once, also if a new graph asks for the end of that.
        for (const UInt32 start : mFileStarts)
            EXPECT_TRUE(start + kBlockSize > mNumCaptured ||
                        std::ranges::any_of(
                            starts, [&](UInt32 inStart) { return inStart >= start && inStart < start + kBlockSize; }))
                << "No file begins at frame " << start;
        return frames;
    }

    UInt32 GetNumCaptured() const { return mNumCaptured; }

    /// What was played before the recording began behind its pre-roll.
    UInt32 GetNumSkipped() const { return mNumSkipped; }
    UInt32 Choose(UInt32 inCount) { return mRandom() % inCount; }

private:
    // Loop lengths, the limit for short jumps and the play-out in Finish all derive from
    // kMostLateBlocks and change with it.
    static constexpr UInt32 kMostLateBlocks = 4, kRingBlocks = 16;

    UInt32 GetNumPlayed() const { return static_cast<UInt32>(mTimes.size()) * mRequestSize; }

    /// The times of blocks tell nothing of a stretch in which none begins, nor of a jump that is as short as they are
    /// inexact. If several come at once, a short jump ahead looks like requests that the renderer has left out.
    bool JumpTo(SInt64 inTime)
    {
        // With mTime at block 20, targets from block 20 to 28 are refused, while 19 and 29 are far
        // enough away.
        const bool isShort = inTime >= mTime - kBlockSize / 4 && inTime <= mTime + 2 * kMostLateBlocks * kBlockSize;
        if (GetNumPlayed() < mLastJump + 2 * kBlockSize || isShort) return false;
        mLastJump = GetNumPlayed();
        mTime = inTime;
        return true;
    }

    void Deliver(UInt32 inMostAwaited)
    {
        // With blocks of 1000, 3500 frames played, 1000 captured and one block allowed to wait,
        // 2500 / 1000 = 2 leads to one capture; then 1500 / 1000 = 1 ends the loop.
        while ((GetNumPlayed() - mNumCaptured) / kBlockSize > inMostAwaited) {
            // Passes the distance from frame number to time at the first frame of the block: frame
            // 2000 requested for time 5000 gives 3000. A jump inside the block doesn't show in it.
            Capture(mNumCaptured, static_cast<SInt32>(mTimes[mNumCaptured / mRequestSize] - mNumCaptured));
            mNumCaptured += kBlockSize;
        }
    }

    void BuildGraph()
    {
        SN::AudioRenderContextSettings settings;
        settings.mIsRecording = true;
        const IAudioRenderableRef mixer(mTimeline.GetSequence()->GetTrackGroup(kMediaType_Audio));
        SN::IAudioGeneratorRef graph;
        EXPECT_EQ(mixer->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext(settings), graph),
                  kResult_Success);
        // Reset before the search, so that a graph without an input generator counts as not
        // recording. mTake then keeps the previous generator.
        mIsRecording = false;
        for (const SN::IAudioGeneratorRef& track : SN::GetNode<SN::AudioTrackGroupNode>(graph)->mGenerators)
            if (const auto* const node = SN::GetNode<SN::AudioClipTrackNode>(track))
                for (const SN::IAudioTrackRenderableItemRef& item : node->mItems)
                    if (InputAudioGeneratorRef(item)) {
                        mTake = InputAudioGeneratorRef(item);
                        mIsRecording = true;
                    }
        EXPECT_EQ(mIsRecording, mTrack->IsRecordEnabled());
        mIsNewGraph = true;
    }

    // Must stay the first member, as the initializers of mPreroll and mRequestSize already draw
    // from it. Every choice comes from here, so one more call to Choose changes all that follows
    // for a given seed.
    std::mt19937 mRandom;
    const SInt64 mPreroll = kBlockSize * Choose(4);
    const TestEditing::Timeline mTimeline{"V1 A0: 0-2 3-5 | A1: 1-4"};
    const AudioClipTrackRef mTrack{mTimeline.GetTrack("A1")};
    const IMediaRef mMedia =
        GetPlayedMedia(IClipTrackItemRef(mTimeline.GetClip("A0", 0))->GetChildClip()->GetClip()->GetContent());
    InputAudioGeneratorRef mTake;
    bool mIsRecording = false, mIsNewGraph = false;
    // The time never becomes negative, so a loop end of -1 is not reached until the loop deed sets
    // one.
    SInt64 mTime = 0, mLoopStart = 0, mLoopEnd = -1;
    const UInt32 mRequestSize = kBlockSize >> Choose(3);
    std::vector<SInt64> mTimes;      // where on the time line each request lies
    std::vector<UInt32> mFileStarts; // the first frame that each graph has asked for
    UInt32 mNumCaptured = 0, mNumSkipped = 0, mLastJump = 0;
};

TEST(RecordingEdits, ATrackThatAnEditLeavesOutStaysArmedAlsoWithoutMemory)
{
    const TestReports reports;
    const TestCapture capture;
    const TestEditing::Timeline timeline("V0: 0-1 | A0:");
    IAudioTrackRef(timeline.GetTrack("A0"))->SetRecordEnabled(true);
    const std::function<IActionRef()> kEdits[] = {
        [&] { return timeline.MoveWith(timeline.Take({0}, "V0"), 2, {.mLockUnselectedTracks = true}); },
        [&] { return timeline.AddWith(timeline.NewVideo(1), 0, {.mLockUnselectedTracks = true}); }};
    for (const auto& makeEdit : kEdits) {
        // The description joins the layout with the registered inputs, so an edit that restores
        // the clips but loses an input still shows as a difference.
        ExpectWholeOrNotAtAll(
            timeline.GetRoot().GetExecutor(), makeEdit,
            [&] {
                return TimelineLayout::Describe(timeline.GetSequence()) +
                       testing::PrintToString(capture.mInputs->GetRegisteredInputs());
            },
            Shortage::kLasting);
        EXPECT_EQ(capture.mInputs->GetRegisteredInputs().size(), 2u);
    }
}

/// CORVEL_RECORDINGS makes more of them, and CORVEL_SEED is the seed of the first.
TEST(RecordingEdits, EveryBlockThatHasComeIsOfferedOnceWhateverTheUserDoes)
{
    const char* const count = std::getenv("CORVEL_RECORDINGS");
    const char* const first = std::getenv("CORVEL_SEED");
    const UInt32 firstSeed = first ? std::stoul(first) : 1;
    const TestReports reports;
    // Ten seeds run by default. CORVEL_SEED=42 with CORVEL_RECORDINGS=1 repeats just the recording
    // of seed 42.
    for (UInt32 seed = firstSeed; seed < firstSeed + (count ? std::stoul(count) : 10); ++seed) {
        RecordingHost host(seed);
        std::string deeds;
        for (int step = 0; step < 100; ++step) {
            host.Play();
            if (host.Choose(3) == 0) deeds += std::string(host.Interfere()) + " at " + std::to_string(step) + ", ";
        }
        const std::vector<UInt32> frames = host.Finish();
        // Late input may bring some of what was played before. A jump within the first block can't be told from its time.
        const UInt32 latestStart = host.GetNumSkipped() + TestCapture::kBlockSize;
        // The cap makes a lost beginning show. With 2000 frames skipped and blocks of 1000, files
        // from frame 2500 are expected to start there, but files from 3200 are still compared with
        // 3000. With no frames at all, everything captured is expected.
        const UInt32 start = frames.empty() ? 0 : std::min(frames[0], latestStart);
        std::vector<UInt32> expected(host.GetNumCaptured() - start);
        std::iota(expected.begin(), expected.end(), start);
        // Equality with consecutive numbers rules out gaps, repeats and wrong order alike.
        // HasFailure also ends the run on a failed check in Finish or BuildGraph, so that its seed
        // and deeds are printed.
        ASSERT_TRUE(frames == expected && !HasFailure())
            << "CORVEL_SEED=" << seed << ": " << deeds << "frame "
            << start + (std::ranges::mismatch(frames, expected).in2 - expected.begin()) << " of "
            << host.GetNumCaptured();
    }
}

}
