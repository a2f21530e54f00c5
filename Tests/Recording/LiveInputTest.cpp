/*
 * Plays the audio input and the renderer by hand, in one thread and in a chosen order, and checks
 * what a recording track hears and what its files contain. StartCapture provides a ring, BeginTake
 * arms the track and builds a graph, Capture adds a block together with the player's time, and
 * Pull asks for sound as a renderer would. FinishTake, or RecordingFinished where several files
 * are expected, ends the take, and its files are compared with the captured signal. In the loops
 * the order of Capture, Pull and BuildGraph is the very case that is tested, so it must not be
 * tidied.
 */
#include "TestRecording.h"
#include <Audio/AudioFileWriter.h>
#include <Audio/InputAudioGenerator.h>
#include <Core/TestMemory.h>
#include <Mixing/TestMixFixture.h>
#include <Mixing/TestSourceFactory.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/TestLimits.h>
#include <optional>
#include <random>
#include <thread>

using namespace CV;

namespace {

using Inputs = std::vector<UInt32>;

class LiveInputTest : public MixTest, public TestCapture {
protected:
    LiveInputTest() : MixTest(MakeObject<TestSourceFactory>()) {}

    /// Builds the mix for a recording, and answers the node of the track.
    const SN::AudioClipTrackNode& BuildGraph(double inStart = 0, double inDuration = 10)
    {
        SN::AudioRenderContextSettings settings;
        settings.mIsRecording = true;
        settings.mStart = TickTime(inStart);
        settings.mDuration = TickTime(inDuration);
        const SN::IAudioRenderContextRef context = SN::SonariumFactory::CreateAudioRenderContext(settings);
        const auto& mix = Render<SN::AudioTrackGroupNode>(mGroup, context);
        const auto& track = As<SN::AudioClipTrackNode>(mix.mGenerators.at(mTrack->GetIndex()));
        // Cleared first, or a graph without a take would leave the generator of the former one
        // here.
        mTake.Clear();
        for (const SN::IAudioTrackRenderableItemRef& item : track.mItems)
            if (InputAudioGeneratorRef(item)) mTake = InputAudioGeneratorRef(item);
        return track;
    }

    // The first input is chosen before the track is armed, because arming registers the inputs. By
    // default these are 2 and 3.
    void BeginTake(ZB::AudioChannelType inType = kStereo, UInt32 inFirstInput = 2)
    {
        mTrack->SetRecordChannelIndex(inFirstInput);
        mTrack->SetRecordEnabled(true, inType);
        BuildGraph();
    }

    /// What the renderer hears. Asking must allocate nothing.
    Sound Pull(UInt32 inFirstFrame, UInt32 inNumFrames, UInt32 inNumChannels = 2)
    {
        SN::AudioBuffer buffer;
        buffer.Init(inNumChannels, inNumFrames);
        // Fills the buffer with sound from far elsewhere, so a generator that leaves samples
        // untouched is noticed instead of passing for silence.
        FillWithSignal(buffer, /*inFirstFrame=*/1'000'000);
        {
            // The limit holds for the one call; setting up the buffer before and copying the sound
            // after it need memory.
            const FailingAllocation noMemory(0);
            mTake->GetAudioData(TickTime(inFirstFrame, kRate), buffer, 0);
        }
        return buffer.IsSilent() ? Sound() : GetSound(buffer);
    }

    /// What is in the take's file. Empty when the renderer is offered none.
    Sound FinishTake(FrameRate inRate = kRate)
    {
        std::vector<SN::IAudioRecordRef> records;
        mTake->RecordingFinished(records);
        if (records.empty()) return {};
        EXPECT_EQ(records[0]->GetTrackIndex(), mTrack->GetIndex());
        return ReadSound(records[0]->GetFilePath(), inRate);
    }

    const AudioClipTrackRef mTrack = AddTrack();
    InputAudioGeneratorRef mTake;
};

TEST_F(LiveInputTest, AnInputIsRegisteredUntilItsLastTrackLetsGo)
{
    // Inputs 2 and 3 are held twice and input 5 once. The first release of 2 and 3 therefore
    // changes nothing in the list, and the second removes them. The release of 4 and 5 frees 5,
    // though 4 was never registered.
    for (const UInt32 first : {5, 2, 2}) mInputs->RegisterForInput(first, first == 2 ? 2 : 1, kRate);
    EXPECT_ANY_THROW(mInputs->RegisterForInput(0, 3, kRate));
    mInputs->UnregisterForInput(2, 2);
    EXPECT_EQ(CreateAudioInputBufferRef()->GetRegisteredInputs(), (Inputs{2, 3, 5}));
    mInputs->UnregisterForInput(2, 2);
    mInputs->UnregisterForInput(4, 2);
    EXPECT_EQ(mInputs->GetRegisteredInputs(), Inputs());
    EXPECT_EQ(mReports.Take().size(), 2u); // three inputs at once, and input 4
}

TEST_F(LiveInputTest, TheRingBeginsWithItsFirstBlockAndHasAnyNumberOfThem)
{
    const auto ring = std::make_shared<SN::AudioBuffer>();
    // Blocks of 4 fit three times into 14 frames, at 0, 4 and 8; the 2 frames that remain are not
    // used.
    ring->Init(1, 14);
    SN::AudioSubBuffer block;
    EXPECT_ANY_THROW(mInputs->SetBuffer(ring, kRate, 0));
    EXPECT_ANY_THROW(mInputs->GetCurrentBlock(block));
    mReports.Take();
    // Without a ring this must do nothing, while asking for a block or giving a block size of zero
    // throws.
    mInputs->Advance(kTime_Zero);

    mInputs->SetBuffer(ring, kRate, 4);
    // Before the first Advance the current block is the last one, so that the first block to
    // arrive lies at the beginning of the ring.
    for (const int start : {8, 0, 4, 8, 0}) {
        EXPECT_TRUE(mInputs->GetCurrentBlock(block));
        EXPECT_EQ(block.GetChannel(0) - ring->GetChannel(0), start);
        EXPECT_EQ(block.GetBufferSize(), 4u);
        mInputs->Advance(kTime_Zero);
    }
}

TEST_F(LiveInputTest, AnArmedTrackHoldsItsInputsThroughEditsAndUndo)
{
    mTrack->SetRecordEnabled(true);
    // Arming again replaces what the track held. Input 1, which belonged to the stereo pair, must
    // be free afterwards.
    mTrack->SetRecordEnabled(true, kMono);
    EXPECT_EQ(mInputs->GetRegisteredInputs(), Inputs{0});
    // Registered inputs and saved project are compared together, so an edit that has changed one
    // without the other is found.
    const auto describe = [&] { return testing::PrintToString(mInputs->GetRegisteredInputs()) + Save(); };
    ExpectWholeOrNotAtAll(
        mRoot->GetExecutor(), [&] { return mTrack->CreateSetRecordChannelIndexAction(3); }, describe,
        Shortage::kLasting);
    EXPECT_EQ(mInputs->GetRegisteredInputs(), Inputs{3});

    // Both edits take the track out of recording, so input 3 must be released, and undoing either
    // must claim it again.
    const IActionRef kEdits[] = {mTrack->CreateSetLockedAction(true), mGroup->CreateRemoveClipTrackAction(0)};
    for (const IActionRef& edit : kEdits) {
        ExpectWholeOrNotAtAll(
            mRoot->GetExecutor(), [&] { return edit; },
            [&] { return testing::PrintToString(mInputs->GetRegisteredInputs()); }, Shortage::kLasting);
        Undo();
        Do(edit);
        EXPECT_EQ(mInputs->GetRegisteredInputs(), Inputs());
        Undo();
        EXPECT_EQ(mInputs->GetRegisteredInputs(), Inputs{3});
    }
    mTrack->SetRecordEnabled(false);

    // Undoing removes the track while it is armed, and its input goes with it. Redoing brings the
    // same track back, still armed.
    AddTrack()->SetRecordEnabled(true, kMono);
    Undo();
    EXPECT_EQ(mInputs->GetRegisteredInputs(), Inputs());
    Redo();
    EXPECT_EQ(mInputs->GetRegisteredInputs(), Inputs{0});
    Undo();

    // No reference to this track outlives the statement, so its inputs must be released when it is
    // destroyed.
    AudioClipTrack::Create(kStereo, kRate, {})->SetRecordEnabled(true); // and goes
    // Six inputs can't be registered at once. The track counts as armed all the same, holds no
    // input, and the failure is reported.
    mTrack->SetRecordEnabled(true, k51);
    EXPECT_TRUE(mTrack->IsRecordEnabled());
    EXPECT_EQ(mInputs->GetRegisteredInputs(), Inputs());
    EXPECT_EQ(mReports.Take().size(), 1u);
}

TEST_F(LiveInputTest, ATakeLiesOverTheClipsOfAnArmedTrackThatIsNotLocked)
{
    // The take from 1 to 4 cuts the first clip at 1, covers the second one wholly, and leaves the
    // last one from 4 to 6. That clip still counts from its origin at 3, so it plays its second
    // second there and not its first.
    AddClip(mTrack, 0, 2);
    AddClip(mTrack, 2, 3);
    AddClip(mTrack, 3, 6);
    BuildGraph();
    EXPECT_FALSE(mTake);
    mTrack->SetRecordEnabled(true);
    // A graph that isn't built for a recording makes no take, and so no file, although the track
    // is armed.
    Render<SN::AudioTrackGroupNode>(mGroup);
    EXPECT_EQ(CountTakes(), 0);

    const SN::AudioItems& items = BuildGraph(/*inStart=*/1, /*inDuration=*/3).mItems;
    std::vector<double> ends;
    for (std::size_t index = 0; index + 1 < items.size(); ++index) ends.push_back(items[index]->GetEnd().ToSeconds());
    ASSERT_EQ(ends, (std::vector<double>{0, 1, 4, 6}));
    EXPECT_TRUE(items[2] == mTake);
    EXPECT_EQ(mTake->GetFrameCount(), 3 * 48000u);
    EXPECT_EQ(items[3]->GetOrigin(), TickTime(3.0));
    BuildGraph();
    EXPECT_EQ(CountTakes(), 1); // the empty take has left no file

    mTrack->SetLocked(true);
    BuildGraph();
    EXPECT_FALSE(mTake);
}

TEST_F(LiveInputTest, TheTrackPlaysWhatItRecords)
{
    StartCapture();
    BeginTake();
    // The inserted track moves the recording one up by one place. FinishTake compares the record
    // with the place the track has at that time, so a generator that had remembered the old one
    // would fail.
    Do(mGroup->CreateInsertClipTrackAction(AudioClipTrack::Create(kMono, kRate, {}), 0));
    for (UInt32 frame = 0; frame < 5 * kBlockSize; frame += kBlockSize) {
        Capture(frame);
        // A block is asked for in two parts, of 30 and 70 frames. Both must come from the same
        // block, at the right offset.
        EXPECT_EQ(Pull(frame, 30), MakeSound({2, 3}, frame, 30));
        EXPECT_EQ(Pull(frame + 30, 70), MakeSound({2, 3}, frame + 30, 70));
    }
    EXPECT_EQ(FinishTake(), MakeSound({2, 3}, 0, 5 * kBlockSize));
    // Once finished, the generator is silent and has nothing more to offer.
    EXPECT_EQ(Pull(400, 10), Sound());
    EXPECT_EQ(FinishTake(), Sound());
}

TEST_F(LiveInputTest, TheFileHasTheChannelsThatAreRecordedAndSilenceForWhatTheRingLacks)
{
    const std::vector<float> silence(10);
    StartCapture(kRate, /*inNumBlocks=*/1);
    Capture(0);
    BeginTake(kMono, /*inFirstInput=*/3);
    // A mono take is heard in the first channel of two. The second is silent, and isn't in the
    // file at all.
    EXPECT_EQ(Pull(0, 10), (Sound{MakeSound({3}, 0, 10)[0], silence}));
    EXPECT_EQ(FinishTake(), MakeSound({3}, 0, 10));

    // Stereo from input 3 also needs input 4, which the ring doesn't have, so the second channel
    // of the file is silent.
    BeginTake(kStereo, /*inFirstInput=*/3);
    const Sound captured{MakeSound({3}, kBlockSize - 4, 4)[0], std::vector<float>(4)};
    Sound heard{captured[0]};
    heard[0].resize(10);
    // Asks for ten frames of which the block has the last four. The renderer hears silence for the
    // other six, but they don't get into the file, since they may still be captured.
    EXPECT_EQ(Pull(kBlockSize - 4, 10, /*inNumChannels=*/1), heard);
    EXPECT_EQ(FinishTake(), captured);
}

TEST_F(LiveInputTest, EachCapturedSampleIsRecordedInItsPlace)
{
    // The seed is fixed, so a case that fails does so again on the next run; the trace names its
    // sizes.
    std::mt19937 random(1);
    for (const int rate : {48000, 44100, 96000, 48000, 44100, 96000}) {
        const UInt32 blockSize = 30 + random() % 300;
        const UInt32 requestSize = 30 + random() % 300;
        // There are two kinds of runs. With pauses, the input leaves out blocks, and these must be
        // silent in the file. Without them, the renderer leaves out requests and the times are off
        // by up to two frames, and nothing may be missing.
        const bool hasPauses =
            random() % 2; // in the input; otherwise the renderer skips a block, and times are inexact
        SCOPED_TRACE(testing::Message() << rate << " Hz, " << blockSize << " and " << requestSize << ", " << hasPauses);
        // The ring has to outlast the longest wait for a request. For requests of 300 frames and
        // blocks of 30 that gives 4 + 20 blocks.
        StartCapture(FrameRate(rate), /*inNumBlocks=*/4 + 2 * requestSize / blockSize, blockSize);
        BeginTake(kMono, /*inFirstInput=*/0);
        UInt32 numPulled = 0;
        std::vector<float> expected;
        for (UInt32 block = 0; block < 50; ++block) {
            const bool skips = block % 3 == 1 && random() % 2;
            const auto firstFrame = static_cast<UInt32>(expected.size());
            expected.resize(firstFrame + blockSize);
            if (skips && hasPauses) continue;
            Capture(firstFrame, /*inError=*/hasPauses || numPulled == 0 ? 0 : static_cast<SInt32>(random() % 5) - 2);
            std::ranges::copy(MakeSound({0}, firstFrame, blockSize)[0], expected.begin() + firstFrame);
            if (skips) continue;
            // The renderer counts in the rate of the track, so the end of the captured sound is
            // converted before it is compared with what was pulled.
            const SInt64 numHeard = TickTime(firstFrame + blockSize, FrameRate(rate)).ToFrame64(kRate);
            for (; numPulled + requestSize <= numHeard; numPulled += requestSize) Pull(numPulled, requestSize, 1);
        }
        const Sound recorded = FinishTake(FrameRate(rate));
        ASSERT_EQ(recorded.size(), 1u);
        // What was captured at the very end may not have been asked for, up to about two blocks
        // and two requests. The expected sound is cut to what the file has before the comparison,
        // so this line guards against a file that is far too short.
        EXPECT_GT(recorded[0].size() + 2 * blockSize + 2 * requestSize, expected.size());
        expected.resize(recorded[0].size());
        EXPECT_EQ(recorded[0], expected);
        // The signal has no zero samples, so a zero in what is expected means that a block was
        // left out, which has to be reported once.
        EXPECT_EQ(mReports.Take().size(), std::ranges::count(expected, 0.0f) == 0 ? 0u : 1u);
    }
}

TEST_F(LiveInputTest, TheFileGoesOnBehindAJumpOfThePlayer)
{
    constexpr UInt32 kHour = 3600 * 48000;
    // A way lists the times at which the player is when one block after the other arrives. The
    // input itself runs on without a gap, so the file must have all blocks in a row, wherever the
    // player went.
    const std::vector<UInt32> kWays[] = {{0, 100, 200, 0, 100, 200, 0}, {500, 600, 0}, {200, 100, 0},
                                         {0, 100, kHour, kHour + 100},  {0, kHour, 0}, {0, 100, 48000, 48100}};
    for (const std::vector<UInt32>& way : kWays) {
        for (const bool isLate : {false, true}) { // each block comes after its time was asked for
            StartCapture(kRate, /*inNumBlocks=*/4);
            BeginTake(kMono, /*inFirstInput=*/0);
            UInt32 numCaptured = 0;
            for (const UInt32 time : way) {
                if (isLate) Pull(time, kBlockSize);
                // The second number is what has to be added to the frame to get the player's time.
                // With 300 frames captured and the player at 0, the unsigned difference wraps, and
                // the cast makes -300 of it.
                Capture(numCaptured, static_cast<SInt32>(time - numCaptured));
                if (!isLate) {
                    // Checked for input in time alone: a late block isn't there yet when its time
                    // is asked for, and so can't be heard.
                    EXPECT_EQ(Pull(time, kBlockSize, 1), MakeSound({0}, numCaptured, kBlockSize));
                }
                numCaptured += kBlockSize;
            }
            EXPECT_EQ(FinishTake(), MakeSound({0}, 0, numCaptured)) << testing::PrintToString(way) << isLate;
        }
    }
}

TEST_F(LiveInputTest, NothingIsMissingWhereThePlayerJumpsThoughTheRendererHasAskedAhead)
{
    constexpr SInt32 kSize = kBlockSize, kStart = 96000, kJump = 10 * kSize, kEnd = 40 * kSize;
    for (const SInt32 ahead : {2 * kSize, 4 * kSize})
        for (const SInt32 offset : {0, 1, 50}) // in a block, of the jump
            for (const SInt32 distance : {-110, -150, -230, -5 * kSize, -48000, 48000}) {
                // Gives the player's time for a frame of the input. The jump lies offset frames
                // into block 10, so with an offset of 50 that block still tells the old time, and
                // the next one is the first to tell the new.
                const auto getTime = [&](SInt32 inFrame) {
                    return kStart + inFrame + (inFrame < kJump + offset ? 0 : distance);
                };
                StartCapture(kRate, /*inNumBlocks=*/16);
                BeginTake(kMono, /*inFirstInput=*/0);
                for (SInt32 frame = 0; frame < kEnd; frame += kSize) {
                    const SInt32 now = frame + offset;
                    // At the start and behind the jump the renderer first fills its lead. At the
                    // jump it has already asked for as much beyond the place where the player
                    // left, and this was never played. The file must neither wait for that nor
                    // leave out what was captured meanwhile.
                    if (frame == 0 || frame == kJump) Pull(getTime(now), ahead, 1);
                    Pull(getTime(now) + ahead, kBlockSize, 1);
                    Capture(frame, getTime(frame) - frame);
                }
                EXPECT_EQ(FinishTake(), MakeSound({0}, offset, kEnd - offset))
                    << distance << ", asked ahead " << ahead << ", " << offset << " in a block";
            }
}

TEST_F(LiveInputTest, WhatFollowsAJumpBackIsWholeThoughInexactTimesLeaveARestOfWhatWasAskedForBefore)
{
    constexpr SInt32 kSize = kBlockSize, kStart = 96000, kJump = 10 * kSize, kEnd = 40 * kSize, kError = 2;
    StartCapture(kRate, /*inNumBlocks=*/16);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (SInt32 frame = 0; frame < kEnd; frame += kSize) {
        // The player goes back by 10000 at frame 1000, and each block tells a time two frames too
        // early. So the request that begins at 96000 finds its first sample at frame 2, and the
        // file has everything from there. At the jump, two frames of the old request seem to be
        // still to come, and these must not hold up the new one.
        const SInt32 time = kStart + frame - (frame < kJump ? 0 : 10'000);
        if (frame != kJump) Pull(time, kBlockSize, 1); // the renderer has to find its new place
        Capture(frame, time - kError - frame);
    }
    EXPECT_EQ(FinishTake(), MakeSound({0}, kError, kEnd - kError));
}

TEST_F(LiveInputTest, CapturedSoundThatHasNoPlaceInTheTakeIsTold)
{
    constexpr SInt32 kSize = kBlockSize, kElsewhere = 10 * kSize, kBack = 12 * kSize, kEnd = 30 * kSize;
    StartCapture(kRate, /*inNumBlocks=*/16);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (SInt32 frame = 0; frame < kEnd; frame += kSize) {
        Pull(frame, kBlockSize, 1);
        // Blocks 10 and 11 claim a time a million frames away, which nobody asks for. From frame
        // 1200 on the time is 200 less than the frame, so that sound follows directly on time
        // 1000. The file has frames 0 to 999 and 1200 to 2999, and the 200 between them are
        // reported.
        Capture(frame, frame < kElsewhere ? 0 : frame < kBack ? 1'000'000 : kElsewhere - kBack);
    }
    Sound expected = MakeSound({0}, 0, kElsewhere);
    std::ranges::copy(MakeSound({0}, kBack, kEnd - kBack)[0], std::back_inserter(expected[0]));
    EXPECT_EQ(FinishTake(), expected);
    EXPECT_EQ(mReports.Take().size(), 1u);
}

TEST_F(LiveInputTest, APauseIsLeftOutThoughTheRendererHasAskedAhead)
{
    constexpr SInt32 kSize = kBlockSize, kAhead = 2 * kSize, kStart = 96000;
    for (const SInt32 length : {kSize, 30 * kSize})
        for (const SInt32 offset : {0, 10, 50}) // in a block, of whatever the player does
            for (const bool asksAgain : {false, true}) {
                const SInt32 begin = 5 * kSize + offset, stop = begin + 10 * kSize;
                const SInt32 goOn = stop + length, end = 60 * kSize;
                // The player stands at kStart until begin, runs for ten blocks, stands again for
                // the given length, and runs on from goOn. While it stands, block after block
                // tells the same time, and none of them may be recorded.
                const auto getTime = [&](SInt32 inFrame) {
                    return kStart + std::clamp(inFrame, begin, stop) - begin + std::max(inFrame - goOn, 0);
                };
                StartCapture(kRate, /*inNumBlocks=*/16);
                BeginTake(kMono, /*inFirstInput=*/0);
                for (SInt32 frame = 0; frame < end; frame += kSize) {
                    const SInt32 now = frame + offset;
                    // At the start the renderer asks for its lead of two blocks. After the pause
                    // it either goes on behind that, or, with asksAgain, asks for the lead once
                    // more. The sound must be in the file once in both cases.
                    if (now == begin || (asksAgain && now == goOn)) Pull(getTime(now), kAhead, 1);
                    if ((now >= begin && now < stop) || now >= goOn) Pull(getTime(now) + kAhead, kBlockSize, 1);
                    Capture(frame, getTime(frame) - frame);
                }
                // Two stretches without anything between them: the frames from begin to stop, and
                // those from goOn to the end.
                Sound expected = MakeSound({0}, begin, stop - begin);
                const Sound rest = MakeSound({0}, goOn, end - goOn);
                expected[0].insert(expected[0].end(), rest[0].begin(), rest[0].end());
                EXPECT_EQ(FinishTake(), expected)
                    << "a pause of " << length << ", " << offset << " in a block, " << asksAgain;
            }
}

TEST_F(LiveInputTest, ALongPauseIsLeftOutThoughItBeginsWithinAFrameOfTheInput)
{
    constexpr FrameRate kInputRate = qelmediatypes::kFrameRate_Audio32000;
    constexpr SInt32 kSize = kBlockSize, kBegin = 5 * kSize, kGoOn = 50 * kSize, kEnd = 60 * kSize;
    // The input has two frames where the renderer has three. 1023 frames of the input are 1534.5
    // of the renderer, cut to 1534, and the pause begins at 1535. That lies within frame 1023 of
    // the sound, so neither side has a whole frame there.
    constexpr SInt32 kNumPlayed = 1023,
                     kPause = kNumPlayed * 3 / 2 + 1; // before the pause, by the input and the renderer
    StartCapture(kInputRate, /*inNumBlocks=*/16);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (SInt32 frame = 0; frame < kEnd; frame += kSize) {
        const SInt32 played = std::clamp((frame - kBegin) * 3 / 2, 0, kPause),
                     more = std::max(frame - kGoOn, 0) * 3 / 2;
        const bool isPlaying = frame >= kBegin && (played < kPause || frame >= kGoOn);
        if (isPlaying) Pull(played + more, kSize * 3 / 2, 1);
        // Advances the ring directly, because the time is given in the rate of the renderer while
        // the block is counted in that of the input.
        mInputs->Advance(TickTime(played + more, kRate));
        SN::AudioSubBuffer block;
        mInputs->GetCurrentBlock(block);
        FillWithSignal(block, frame);
    }
    Sound expected = MakeSound({0}, kBegin, kNumPlayed);
    // What was left of the frame is one, too.
    std::ranges::copy(MakeSound({0}, kGoOn - 1, kEnd - kGoOn + 1)[0], std::back_inserter(expected[0]));
    EXPECT_EQ(FinishTake(kInputRate), expected);
}

TEST_F(LiveInputTest, ATakeEndsWhereThePlayerHasStoppedThoughTheRendererHasAskedAhead)
{
    constexpr SInt32 kSize = kBlockSize, kAhead = 2 * kSize, kStart = 96000;
    for (const SInt32 late : {0, 3 * kSize})
        for (const SInt32 stop : {10 * kSize, 10 * kSize + kSize / 2})
            for (const bool hasEdit : {false, true}) { // its graph goes on with what wasn't asked for yet
                StartCapture(kRate, /*inNumBlocks=*/16);
                BeginTake(kMono, /*inFirstInput=*/0);
                // The renderer stays two blocks ahead. For a stop at 1000 it has asked up to 1200
                // behind the start, yet the file must end at 1000, where the player did.
                Pull(kStart, kAhead, 1);
                for (SInt32 now = 0; now < 20 * kSize; now += kSize) {
                    if (hasEdit && now == 10 * kSize) BuildGraph();
                    if (now < stop) Pull(kStart + now + kAhead, kBlockSize, 1);
                    const SInt32 frame = now - late;
                    // From stop on, the blocks tell the same time again and again, which is the
                    // sign that the player stands. With late input that sign comes three blocks
                    // after the renderer has fallen silent.
                    if (frame >= 0) Capture(frame, kStart + std::min(frame, stop) - frame);
                }
                // Reads the first file alone, so with an edit at block 10 all that was played must
                // be in the file of the former graph, including the half block for a stop at 1050.
                EXPECT_EQ(FinishTake(), MakeSound({0}, 0, stop)) << late << ", " << stop << ", " << hasEdit;
            }
}

TEST_F(LiveInputTest, ATakeBeginsInItsPlaceThoughThePlayerJumpsBackRightBehindThat)
{
    constexpr SInt32 kSize = kBlockSize, kWait = 4 * kSize, kJump = 5 * kSize, kLate = 2 * kSize, kStart = 96000;
    constexpr SInt32 kEnd = 12 * kSize;
    // The player waits at 96000 for four blocks, plays one, and jumps to 0. The blocks of the wait
    // tell the same time as the one that is played first, and the input comes two blocks late. The
    // take has to begin with frame 400, not with an earlier one of that time, and go on with what
    // follows the jump.
    const auto getTime = [](SInt32 inFrame) {
        return inFrame < kJump ? kStart + std::max(inFrame - kWait, 0) : inFrame - kJump;
    };
    StartCapture(kRate, /*inNumBlocks=*/16);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (SInt32 now = 0; now < kEnd + kLate; now += kSize) {
        const SInt32 frame = now - kLate;
        if (frame >= 0) Capture(frame, getTime(frame) - frame);
        if (now >= kWait && now < kEnd) Pull(getTime(now), kBlockSize, 1);
    }
    EXPECT_EQ(FinishTake(), MakeSound({0}, kWait, kEnd - kWait));
}

TEST_F(LiveInputTest, NothingIsMissingInALoopThatIsAskedForAgainBeforeItsInputComes)
{
    constexpr SInt32 kSize = kBlockSize, kLoop = 6 * kSize, kLate = 6 * kSize, kEnd = 4 * kLoop;
    StartCapture(kRate, /*inNumBlocks=*/32);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (SInt32 frame = 0; frame < kEnd + kLate; frame += kSize) {
        // The input is a whole round of six blocks late, so time 0 is asked for a second time
        // before its first sound has come. Each request must get the sound of its own round.
        if (frame < kEnd) Pull(frame % kLoop, kSize, 1);
        const SInt32 first = frame - kLate;
        // The last block of the first round tells 497 instead of 500. Three frames of the request
        // then seem to be missing at the end of the loop, and waiting for them would spoil the
        // next round.
        const SInt32 error = first == kLoop - kSize ? -3 : 0; // leaves a rest of what was asked for
        if (first >= 0) Capture(first, first % kLoop + error - first);
    }
    EXPECT_EQ(FinishTake(), MakeSound({0}, 0, kEnd));
}

TEST_F(LiveInputTest, NothingIsMissingInALoopWhoseEndANewGraphAsksForAgain)
{
    constexpr SInt32 kSize = kBlockSize, kLoop = 40 * kSize, kAhead = 2 * kSize, kEnd = 3 * kLoop;
    for (const SInt32 error : {0, 3}) { // of the time of the loop's last block
        StartCapture(kRate, /*inNumBlocks=*/16);
        BeginTake(kMono, /*inFirstInput=*/0);
        for (SInt32 frame = 0; frame < kEnd; frame += kSize) {
            // The edit comes with the last block of the first round. The new graph asks for 3900,
            // 0 and 100, although the former one has already asked for all three. Both files
            // together must have the sound once, across the end of the loop.
            const bool isEdited = frame == kLoop - kSize;
            if (isEdited) BuildGraph();
            for (SInt32 ahead = frame == 0 || isEdited ? 0 : kAhead; ahead <= kAhead; ahead += kSize)
                Pull((frame + ahead) % kLoop, kBlockSize, 1);
            Capture(frame, frame % kLoop - frame + (frame == kLoop - kSize ? error : 0));
        }
        // The sound is spread over the files of two graphs, so they are joined in the order in
        // which they are offered.
        std::vector<SN::IAudioRecordRef> records;
        mTake->RecordingFinished(records);
        Sound sound(1);
        for (const SN::IAudioRecordRef& record : records)
            std::ranges::copy(ReadSound(record->GetFilePath()).at(0), std::back_inserter(sound[0]));
        EXPECT_EQ(sound, MakeSound({0}, 0, kEnd)) << error;
    }
}

TEST_F(LiveInputTest, WhatIsBehindAJumpIsInItsPlaceAlsoIfAnEditCameJustBeforeThat)
{
    constexpr SInt32 kSize = kBlockSize, kJump = 20 * kSize, kAhead = 4 * kSize, kEnd = 40 * kSize;
    for (const SInt32 error : {0, 3}) // of the times of every other block
        for (SInt32 edit = kJump - kAhead + kSize; edit <= kJump; edit += kSize) {
            StartCapture(kRate, /*inNumBlocks=*/16);
            BeginTake(kMono, /*inFirstInput=*/0);
            for (SInt32 frame = 0; frame < kEnd; frame += kSize) {
                const SInt32 time = frame < kJump ? frame : frame + 48000;
                if (frame == edit) BuildGraph();
                if (frame == 0 || frame == edit || frame == kJump) Pull(time, kAhead, 1);
                Pull(time + kAhead, kBlockSize, 1);
                // With an error, every second block tells a time three frames too late. This must
                // not be taken for a jump, nor shift the beginning of the second file.
                Capture(frame, time - frame + (frame / kSize % 2 == 0 ? 0 : error));
            }
            std::vector<SN::IAudioRecordRef> records;
            mTake->RecordingFinished(records);
            ASSERT_EQ(records.size(), 2u) << edit;
            EXPECT_EQ(ReadSound(records[0]->GetFilePath()), MakeSound({0}, 0, kJump)) << edit;
            EXPECT_EQ(ReadSound(records[1]->GetFilePath()), MakeSound({0}, kJump, kEnd - kJump)) << edit;
            const SN::IAudioTrackRenderableItemRef item(records[1]);
            EXPECT_EQ(item->GetStart(), TickTime(kJump + 48000, kRate)) << edit;
        }
}

TEST_F(LiveInputTest, TheLastBlockIsWholeAlsoIfThePlayerHasJumpedInIt)
{
    StartCapture();
    BeginTake(kMono, /*inFirstInput=*/0);
    Capture(1000);
    // The block has the time 1000 as a whole, but the player went to 0 after 60 of its frames. The
    // 40 frames asked for there are the rest of the same block, so the file has all 100 and no
    // gap.
    Pull(1000, 60);
    Pull(0, 40);
    EXPECT_EQ(FinishTake(), MakeSound({0}, 1000, kBlockSize));
}

TEST_F(LiveInputTest, AFileBeginsWhereTheOneOfTheFormerGraphEndsAlsoWithLateInput)
{
    StartCapture(kRate, /*inNumBlocks=*/4);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (const UInt32 frame : {0, 100, 200}) {
        Pull(frame, kBlockSize);
        // The graph is replaced after its sound was asked for and before this has come. The block
        // still belongs into the file of the graph that asked. The last graph has asked for
        // nothing, and so there are three files for four graphs.
        BuildGraph();
        Capture(frame);
    }
    std::vector<SN::IAudioRecordRef> records;
    mTake->RecordingFinished(records);
    ASSERT_EQ(records.size(), 3u);
    for (UInt32 index = 0; index < 3; ++index) {
        EXPECT_EQ(SN::IAudioTrackRenderableItemRef(records[index])->GetStart(), TickTime(index * kBlockSize, kRate));
        EXPECT_EQ(ReadSound(records[index]->GetFilePath()), MakeSound({0}, index * kBlockSize, kBlockSize));
    }
}

TEST_F(LiveInputTest, ATrackThatIsDisarmedBeforeTheOthersHasAllThatWasAskedForAndNoMore)
{
    StartCapture(kRate, /*inNumBlocks=*/4);
    BeginTake(kMono, /*inFirstInput=*/0);
    Pull(0, kBlockSize);
    Capture(0);
    // This block is asked for while the track is armed, and comes after it was disarmed. It is
    // still due.
    Pull(100, kBlockSize);
    BuildGraph();
    mTrack->SetRecordEnabled(false);
    UInt32 numCaptured = kBlockSize;
    // The first time of 100 completes the take. The loop then passes 100 again, and that sound
    // must not be added, since nobody asked for a second round. So 200 frames are in the file.
    for (const UInt32 time : {100, 200, 300, 400, 500, 600, 0, 100, 200}) { // in a loop
        Capture(numCaptured, static_cast<SInt32>(time - numCaptured));
        numCaptured += kBlockSize;
    }
    std::vector<SN::IAudioRecordRef> records;
    mTake->RecordingFinished(records);
    Sound sound{{}};
    for (const SN::IAudioRecordRef& record : records)
        std::ranges::copy(ReadSound(record->GetFilePath()).at(0), std::back_inserter(sound[0]));
    EXPECT_EQ(sound, MakeSound({0}, 0, 200));
}

TEST_F(LiveInputTest, ATakeIsWholeAndInItsPlaceWhereverTheInputWasBeforeAndHoweverTheRendererAsks)
{
    constexpr SInt32 kStart = 2000;
    // These say which time the input tells before it reaches frame 2000. It may count up to the
    // start, stand at the start all along, pass the start once at frame 1300 and fall back, or be
    // far away. In all four cases the take has to begin with frame 2000.
    const std::pair<const char*, std::function<SInt32(SInt32)>> kErrorsBefore[] = {
        {"on its way", [](SInt32) { return 0; }},
        {"waiting there", [](SInt32 inFrame) { return kStart - inFrame; }},
        {"at its last pass", [](SInt32) { return 700; }},
        {"elsewhere", [](SInt32) { return 1'000'000; }}};
    for (const auto& [where, getError] : kErrorsBefore)
        for (const SInt32 numLate : {-500, 0, 400})
            for (const SInt32 requestSize : {20, 100, 250})
                for (const bool isSlow : {false, true}) { // the renderer, which leaves out some requests
                    StartCapture(kRate, /*inNumBlocks=*/16);
                    BeginTake(kMono, /*inFirstInput=*/0);
                    SInt32 numCaptured = 0;
                    const SInt32 end = kStart + 15 * requestSize;
                    for (SInt32 time = kStart; time < end; time += requestSize) {
                        // Lets the input come up to the end of the request, less its delay. A
                        // delay of -500 means that it is ahead, and the sound waits in the ring.
                        for (; numCaptured + numLate < time + requestSize; numCaptured += kBlockSize)
                            Capture(numCaptured, numCaptured < kStart ? getError(numCaptured) : 0);
                        // A slow renderer leaves out each fifth request, the fourth of every five.
                        // What was captured in that time must be in the file all the same.
                        if (!isSlow || (time - kStart) / requestSize % 5 != 3) Pull(time, requestSize, 1);
                    }
                    std::vector<SN::IAudioRecordRef> records;
                    mTake->RecordingFinished(records);
                    SCOPED_TRACE(testing::Message() << where << ", late by " << numLate << ", requests of "
                                                    << requestSize << (isSlow ? ", slow" : ""));
                    // With requests of 20 and input that is 400 late, the last block ends at 1900,
                    // before the take begins.
                    if (numCaptured <= kStart) continue; // nothing of it has come
                    ASSERT_EQ(records.size(), 1u);
                    EXPECT_EQ(SN::IAudioTrackRenderableItemRef(records[0])->GetStart(), TickTime(kStart, kRate));
                    EXPECT_TRUE(ReadSound(records[0]->GetFilePath()) ==
                                MakeSound({0}, kStart, std::min(end, numCaptured) - kStart));
                }
}

TEST_F(LiveInputTest, ATrackThatIsArmedAgainGoesOnInItsPlaceHoweverLateOrEarlyTheInputComes)
{
    constexpr SInt32 kSize = kBlockSize, kMostApart = 300, kDisarmed = 400, kArmedAgain = 3000, kEnd = 3400;
    for (const SInt32 numAhead : {-kMostApart, 0, kMostApart}) { // the renderer, of the input
        // The ring needs ten blocks when the input is up to 300 frames ahead, because the sound
        // lies there until it is asked for. When the renderer is ahead, three are enough.
        StartCapture(kRate, /*inNumBlocks=*/numAhead > 0 ? 3 : 10);
        BeginTake(kMono, /*inFirstInput=*/0);
        // Begins below zero, so that a renderer that is 300 ahead also starts at time 0. Blocks
        // before frame 0 are not captured.
        for (SInt32 frame = -kMostApart; frame < kEnd + kMostApart; frame += kSize) {
            if (frame >= 0) Capture(frame);
            const SInt32 time = frame + numAhead;
            // The track counts as disarmed while nobody pulls, from 400 to 3000. The graph that is
            // built here gets a file of its own, which starts at 3000 and has nothing of the time
            // between, even if the ring still holds it.
            if (time == kArmedAgain) BuildGraph();
            if ((time >= 0 && time < kDisarmed) || (time >= kArmedAgain && time < kEnd)) Pull(time, kBlockSize, 1);
        }
        std::vector<SN::IAudioRecordRef> records;
        mTake->RecordingFinished(records);
        ASSERT_EQ(records.size(), 2u) << numAhead;
        EXPECT_EQ(ReadSound(records[0]->GetFilePath()), MakeSound({0}, 0, kDisarmed)) << numAhead;
        EXPECT_EQ(SN::IAudioTrackRenderableItemRef(records[1])->GetStart(), TickTime(kArmedAgain, kRate)) << numAhead;
        EXPECT_EQ(ReadSound(records[1]->GetFilePath()), MakeSound({0}, kArmedAgain, kEnd - kArmedAgain)) << numAhead;
    }
}

TEST_F(LiveInputTest, ATrackThatIsArmedAgainInALoopHasWhatIsSpokenThenAndNotARoundBefore)
{
    constexpr SInt32 kSize = kBlockSize, kLoop = 20 * kSize, kLate = 4 * kSize;
    constexpr SInt32 kDisarmed = 26 * kSize, kArmedAgain = 42 * kSize, kEnd = 50 * kSize;
    // The track is armed again at frame 4200, which is time 200 of the loop. Frame 2200 had that
    // time a round before, and a ring of 32 blocks still holds it, while the right sound comes
    // four blocks later. The smaller rings have lost more or less of that round, and the result
    // must not depend on it.
    for (const UInt32 numBlocks : {12, 19, 32}) {
        StartCapture(kRate, numBlocks);
        BeginTake(kMono, /*inFirstInput=*/0);
        for (SInt32 now = 0; now < kEnd + kLate; now += kSize) {
            if (now == kArmedAgain) BuildGraph();
            if (now < kDisarmed || (now >= kArmedAgain && now < kEnd)) Pull(now % kLoop, kBlockSize, 1);
            if (const SInt32 frame = now - kLate; frame >= 0) Capture(frame, frame % kLoop - frame);
        }
        std::vector<SN::IAudioRecordRef> records;
        mTake->RecordingFinished(records);
        ASSERT_EQ(records.size(), 2u) << numBlocks;
        EXPECT_EQ(ReadSound(records[0]->GetFilePath()), MakeSound({0}, 0, kDisarmed)) << numBlocks;
        EXPECT_EQ(ReadSound(records[1]->GetFilePath()), MakeSound({0}, kArmedAgain, kEnd - kArmedAgain)) << numBlocks;
    }
}

TEST_F(LiveInputTest, WhatTheInputHasMissedIsSilentAndToldHoweverLongThatWas)
{
    constexpr UInt32 kMissed = 200'000;
    StartCapture(kRate, /*inNumBlocks=*/4);
    BeginTake(kMono, /*inFirstInput=*/0);
    // Asks for everything at once, before any of it has come. The ring has four blocks, so the gap
    // of 200000 frames is far longer than what it can hold, and its length can be known from the
    // times alone.
    Pull(0, kMissed + 3 * kBlockSize);
    Sound expected{std::vector<float>(kMissed + 3 * kBlockSize)};
    for (const UInt32 frame : {0u, kMissed + kBlockSize, kMissed + 2 * kBlockSize}) {
        Capture(frame);
        std::ranges::copy(MakeSound({0}, frame, kBlockSize)[0], expected[0].begin() + frame);
    }
    EXPECT_TRUE(FinishTake() == expected);
    EXPECT_EQ(mReports.Take().size(), 1u);
}

TEST_F(LiveInputTest, WhatTheInputHasMissedIsToldAlsoIfAnEditEndsTheFileThere)
{
    constexpr SInt32 kSize = kBlockSize, kMissed = 10 * kSize, kEnd = 20 * kSize;
    for (const SInt32 ahead : {0, kSize}) // the new graph asks again for that
        for (const SInt32 numMissed : {1, 3}) {
            // Either one block is missing and the edit lies at its end, or three are missing and
            // the edit lies within them, at 1200 of 1000 to 1300. In the second case the gap is
            // shared by two files, and must still be reported once.
            const SInt32 edit = kMissed + (numMissed + 1) / 2 * kSize, back = kMissed + numMissed * kSize;
            StartCapture(kRate, /*inNumBlocks=*/16);
            BeginTake(kMono, /*inFirstInput=*/0);
            if (ahead != 0) Pull(0, ahead, 1);
            for (SInt32 now = 0; now <= kEnd; now += kSize) {
                if (now == edit) {
                    BuildGraph();
                    if (ahead != 0) Pull(now, ahead, 1);
                }
                if (now < kEnd) Pull(now + ahead, kBlockSize, 1);
                // A block is captured one step after its first frame was asked for, and those from
                // kMissed up to back never come.
                if (now > 0 && (now <= kMissed || now > back)) Capture(now - kSize);
            }
            FinishTake();
            EXPECT_EQ(mReports.Take().size(), 1u) << ahead << ", " << numMissed;
        }
}

TEST_F(LiveInputTest, ATakeIsInItsPlaceThoughAnEditCameWhileADeviceWasAwayForSeconds)
{
    constexpr SInt32 kSize = kBlockSize, kAway = 40 * kSize;
    for (const SInt32 numAway : {3, 30, 1100, 5000})
        for (const SInt32 edit : {1, numAway / 2, numAway - 1, numAway, numAway + 1}) {
            SCOPED_TRACE(std::to_string(numAway) + ", " + std::to_string(edit));
            const SInt32 back = kAway + numAway * kSize, end = back + 100 * kSize;
            Sound expected = MakeSound({0}, 0, static_cast<UInt32>(end)), sound{{}};
            // The place of the sound behind the gap depends on the silence before it, so the
            // silence must have its exact length, however it is divided between the two files.
            std::fill(expected[0].begin() + kAway, expected[0].begin() + back, 0.0f);
            StartCapture(kRate, /*inNumBlocks=*/64);
            BeginTake(kMono, /*inFirstInput=*/0);
            for (SInt32 now = 0; now < end; now += kSize) {
                if (now == kAway + edit * kSize) BuildGraph();
                // A device that returns brings a new ring, which knows nothing of the one before;
                // the times alone tell where its first block belongs.
                if (now == back) StartCapture(kRate, /*inNumBlocks=*/64);
                Pull(now, kBlockSize, 1);
                if (now < kAway || now >= back) Capture(now);
            }
            std::vector<SN::IAudioRecordRef> records;
            mTake->RecordingFinished(records);
            for (const SN::IAudioRecordRef& record : records)
                std::ranges::copy(ReadSound(record->GetFilePath()).at(0), std::back_inserter(sound[0]));
            EXPECT_TRUE(sound == expected);
            EXPECT_EQ(mReports.Take().size(), 1u);
        }
}

TEST_F(LiveInputTest, NothingIsLostOrMovedWhenADeviceReturnsThatWasAwayDuringAnEdit)
{
    constexpr UInt32 kAway = 20 * kBlockSize, kBack = 60 * kBlockSize, kEnd = 120 * kBlockSize;
    for (const auto& [request, edit] : std::vector<std::pair<UInt32, UInt32>>{
             {4 * kBlockSize, 40 * kBlockSize}, {kBlockSize / 4, kBack - kBlockSize / 4}}) {
        SCOPED_TRACE(request);
        StartCapture(kRate, /*inNumBlocks=*/16);
        BeginTake(kMono, /*inFirstInput=*/0);
        for (UInt32 now = 0, frame = 0; now < kEnd; now += request) {
            // No ring at all, as for a device that was unplugged. The renderer goes on asking.
            if (now == kAway) mInputs->SetBuffer({}, {}, 0);
            if (now == edit) BuildGraph();
            if (now == kBack) StartCapture(kRate, /*inNumBlocks=*/16);
            Pull(now, request, 1);
            for (; frame + kBlockSize <= now + request; frame += kBlockSize)
                if (frame < kAway || frame >= kBack) Capture(frame);
        }
        std::vector<SN::IAudioRecordRef> records;
        mTake->RecordingFinished(records);
        ASSERT_EQ(records.size(), 2u);
        Sound expected = MakeSound({0}, edit, kEnd - edit);
        std::fill_n(expected[0].begin(), kBack - edit, 0.0f);
        EXPECT_TRUE(ReadSound(records[1]->GetFilePath()) == expected);
        EXPECT_EQ(mReports.Take().size(), 1u); // what it has missed
    }
}

TEST_F(LiveInputTest, ATakeGoesOnWhenADeviceReturnsThatWasAwayForLongerThanItsRing)
{
    constexpr UInt32 kAway = 10 * kBlockSize, kBack = 50 * kBlockSize, kEnd = 100 * kBlockSize;
    Sound expected = MakeSound({0}, 0, kEnd);
    std::fill(expected[0].begin() + kAway, expected[0].begin() + kBack, 0.0f);
    // The device either loses its ring or just stops to fill it. In the second case the old blocks
    // lie there all the time, and must not be taken for new ones when it goes on 4000 frames later
    // in a ring of 400.
    for (const bool hasNewRing : {false, true}) {
        StartCapture(kRate, /*inNumBlocks=*/4);
        BeginTake(kMono, /*inFirstInput=*/0);
        for (UInt32 frame = 0; frame < kEnd; frame += kBlockSize) {
            if (hasNewRing && frame == kAway) mInputs->SetBuffer({}, {}, 0);
            if (hasNewRing && frame == kBack) StartCapture(kRate, /*inNumBlocks=*/4);
            Pull(frame, kBlockSize);
            if (frame < kAway || frame >= kBack) Capture(frame);
        }
        EXPECT_TRUE(FinishTake() == expected) << hasNewRing;
        EXPECT_EQ(mReports.Take().size(), 1u);
    }
}

TEST_F(LiveInputTest, WhatFollowsIsInItsPlaceThoughADeviceWentWithSoundThatWasNotAskedForYet)
{
    // With requests of 400 frames, the one from 2000 to 2400 contains the moment in which the
    // device goes.
    constexpr UInt32 kAway = 21 * kBlockSize, kEnd = 100 * kBlockSize; // within a long request
    for (const UInt32 back : {22 * kBlockSize, 63 * kBlockSize})
        for (const UInt32 ahead : {0u, kBlockSize, 3 * kBlockSize}) // the input, of the renderer
            for (const UInt32 request : {kBlockSize / 4, kBlockSize, 4 * kBlockSize}) {
                Sound expected = MakeSound({0}, 0, kEnd);
                std::fill(expected[0].begin() + kAway, expected[0].begin() + back, 0.0f);
                StartCapture(kRate, /*inNumBlocks=*/16);
                BeginTake(kMono, /*inFirstInput=*/0);
                for (UInt32 now = 0, frame = 0; now < kEnd; now += request) {
                    // The input may be up to three blocks ahead of the renderer. When the ring is
                    // taken away, it then still holds sound that nobody has asked for, and this
                    // must be recorded in its place, with silence behind it up to the return.
                    for (; frame < std::min(now + request + ahead, kEnd); frame += kBlockSize) {
                        if (frame == kAway) mInputs->SetBuffer({}, {}, 0);
                        if (frame == back) StartCapture(kRate, /*inNumBlocks=*/16);
                        if (frame < kAway || frame >= back) Capture(frame);
                    }
                    Pull(now, request, 1);
                }
                EXPECT_TRUE(FinishTake() == expected) << back << ", " << ahead << ", " << request;
                EXPECT_EQ(mReports.Take().size(), 1u); // what it has missed
            }
}

TEST_F(LiveInputTest, APauseIsLeftOutAlsoIfADeviceIsAwayInIt)
{
    constexpr SInt32 kSize = kBlockSize, kUnit = 10 * kSize;
    // A character stands for ten blocks. In the first case the player runs in units 0 to 5 and 9
    // to 11, and the device is there in 0, 1 and from 7 on. So the take has nine units: two with
    // sound, four silent ones, and three with sound. Units 6 to 8 are left out, whether the device
    // was there or not.
    const std::string_view kDevice = "##     #####"; // where it is there, and the player plays
    for (const std::string_view player : {"######   ###", "### ########", "### # ######"})
        for (const SInt32 ahead : {0, 20, 4 * kSize})
            for (const auto& [hearsFirst, hasEdits] : {std::pair(false, false), {true, false}, {false, true}}) {
                SCOPED_TRACE(testing::Message() << player << ", asked ahead " << ahead
                                                << (hearsFirst ? ", hears first" : "") << (hasEdits ? ", edits" : ""));
                StartCapture(kRate, /*inNumBlocks=*/16);
                BeginTake(kMono, /*inFirstInput=*/0);
                Sound expected{{}}, sound{{}};
                for (SInt32 frame = 0, time = 0; frame < 12 * kUnit; frame += kSize) {
                    const bool isThere = kDevice[frame / kUnit] == '#', isPlaying = player[frame / kUnit] == '#';
                    // Whenever the player starts, the renderer has to fill its lead, and a new
                    // graph is built in the cases with edits.
                    const bool starts = frame == 0 || player[(frame - kSize) / kUnit] != '#';
                    const auto ask = [&] {
                        if (starts) // and once more, since the user has paused again at once
                            for (const SInt32 numFrames : {ahead / 2, ahead}) Pull(time, numFrames, 1);
                        Pull(time + ahead, kBlockSize, 1);
                    };
                    if (frame == 2 * kUnit) mInputs->SetBuffer({}, {}, 0);
                    if (frame == 7 * kUnit) StartCapture(kRate, /*inNumBlocks=*/16);
                    if (hasEdits && isPlaying && starts) BuildGraph();
                    if (isPlaying && !hearsFirst) ask();
                    if (isThere) Capture(frame, time - frame);
                    if (isPlaying && hearsFirst) ask();
                    if (!isPlaying) continue;
                    // The player's time stands still in a pause, and so does the length of the
                    // expected sound. Blocks that arrive meanwhile tell the same time again.
                    time += kSize;
                    expected[0].resize(time);
                    if (isThere) std::ranges::copy(MakeSound({0}, frame, kSize)[0], expected[0].end() - kSize);
                }
                std::vector<SN::IAudioRecordRef> records;
                mTake->RecordingFinished(records);
                for (const SN::IAudioRecordRef& record : records) {
                    // Each file has to begin where the ones before it end, which checks their
                    // places as well as their sound.
                    EXPECT_EQ(SN::IAudioTrackRenderableItemRef(record)->GetStart(), TickTime(sound[0].size(), kRate));
                    std::ranges::copy(ReadSound(record->GetFilePath()).at(0), std::back_inserter(sound[0]));
                }
                EXPECT_TRUE(sound == expected);
                EXPECT_EQ(mReports.Take().size(), 1u); // what it has missed
            }
}

TEST_F(LiveInputTest, InputOfAnotherRateIsWholeHoweverSmallItsRingIs)
{
    constexpr UInt32 kNumFrames = 100 * kBlockSize;
    // With a ring of one block, each new block overwrites the one before, so a block that isn't
    // taken in its turn is lost. The files are read back in the rate of the input, since a take
    // keeps the samples as they were captured.
    for (const int rate : {44100, 88200, 96000, 176400})
        for (const UInt32 numBlocks : {1, 2, 3}) {
            const FrameRate inputRate(rate);
            StartCapture(inputRate, numBlocks);
            BeginTake(kMono, /*inFirstInput=*/0);
            for (UInt32 frame = 0, asked = 0; frame < kNumFrames; frame += kBlockSize) {
                Capture(frame);
                const UInt32 end = TickTime(frame + kBlockSize, inputRate).ToFrame32(kRate);
                Pull(std::exchange(asked, end), end - asked, 1);
            }
            EXPECT_TRUE(FinishTake(inputRate) == MakeSound({0}, 0, kNumFrames)) << rate << ", " << numBlocks;
            EXPECT_TRUE(mReports.Take().empty());
        }
}

TEST_F(LiveInputTest, ATrackIsAlsoRecordedWhenNobodyHearsIt)
{
    BeginTake();
    // The flag tells that the track isn't heard. It turns with the mute, and the take must be
    // there in either state.
    EXPECT_EQ(*BuildGraph().mMutedBySolo, 0);
    Do(mTrack->CreateSetMutedAction(true));
    EXPECT_EQ(*BuildGraph().mMutedBySolo, 1);
    EXPECT_TRUE(mTake);

    // It leads nowhere, and the rest of the mix is a file, which has the delays of its effects in it.
    const IPreviewCacheRef cache(Ulvo::CreateClassInstanceRef(kPreviewCacheClassID));
    Route(mTrack, {});
    AddFilter(GetMaster(), 0, /*inPreFader=*/true, /*inDelay=*/100);
    const AudioClipTrackRef music = AddTrack();
    AddClip(music, 0, 2);
    // Locked tracks can be played from a file that was rendered before, and BuildSourceFiles makes
    // that file. The delay of 100 frames from the filter in the master is contained in it.
    for (const ITrackRef& track : {ITrackRef(music), ITrackRef(GetMaster())}) Do(track->CreateSetLockedAction(true));
    mGroup->BuildSourceFiles(kSourceFiles_All, {}, {});
    BuildGraph();
    EXPECT_TRUE(mTake);
    // While the track is armed the preroll stays at the 100 frames of the filter, and once it
    // isn't armed any more the file plays without one.
    EXPECT_EQ(mGroup->GetPreroll(), 100u);
    mTrack->SetRecordEnabled(false);
    Render<SN::AudioStreamNode>(mGroup);
    EXPECT_EQ(mGroup->GetPreroll(), 0u);

    // Removes the rendered files from the cache and from the factory, so nothing of this project
    // is left for another test.
    cache->RemoveContext(mRoot->GetProjectKey());
    static_cast<TestSourceFactory&>(*mFactory.Get()).ForgetFiles();
}

TEST_F(LiveInputTest, WhatTheRingHasLostIsSilentAndALateInputBeginsInItsPlace)
{
    for (const UInt32 start : {0, 96000}) {
        mInputs->SetBuffer({}, {}, 0);
        BeginTake(kMono, /*inFirstInput=*/0);
        // Fixes the start of the take while there is no input at all.
        EXPECT_EQ(Pull(start, 50), Sound());
        StartCapture();
        for (const UInt32 frame : {100, 200, 300, 400}) Capture(start + frame);
        Pull(start + 50, 450);
        std::vector<SN::IAudioRecordRef> records;
        mTake->RecordingFinished(records);
        ASSERT_EQ(records.size(), 1u);
        EXPECT_EQ(SN::IAudioTrackRenderableItemRef(records[0])->GetStart(), TickTime(start, kRate));
        Sound expected = MakeSound({0}, start, 500);
        // The first 100 frames never came, and the next 100 have been overwritten by the time they
        // are asked for. The 100 after those are in the oldest block, which is given up too, as
        // the existing remark explains. So sound begins at 300.
        std::fill_n(expected[0].begin(), 300, 0.0f); // the host may be writing into the oldest block of the ring
        EXPECT_EQ(ReadSound(records[0]->GetFilePath()), expected);
        EXPECT_EQ(mReports.Take().size(), 1u);
    }
}

TEST_F(LiveInputTest, EveryGraphOfARecordingHasAFileThatKnowsItsPlace)
{
    StartCapture();
    BeginTake(kMono, /*inFirstInput=*/0);
    Capture(0);
    Pull(10, 30);
    BuildGraph();
    // Replaces a graph that nobody has pulled from. Its empty file must vanish, so there are two
    // files in the end and not three.
    BuildGraph(); // nothing is recorded with this one's predecessor
    Pull(40, 60);
    std::vector<SN::IAudioRecordRef> records;
    mTake->RecordingFinished(records);
    ASSERT_EQ(records.size(), 2u);
    // Start and length of the two files. The second begins at 40, where the first ends, in the
    // middle of a block.
    const std::pair<UInt32, UInt32> kStretches[] = {{10, 30}, {40, 60}};
    for (std::size_t index = 0; index < 2; ++index) {
        const auto [start, numFrames] = kStretches[index];
        const SN::IAudioTrackRenderableItemRef item(records[index]);
        EXPECT_EQ(item->GetStart(), TickTime(start, kRate));
        EXPECT_EQ(item->GetFrameCount(), numFrames);
        EXPECT_EQ(records[index]->GetTrackIndex(), mTrack->GetIndex());
        EXPECT_EQ(ReadSound(records[index]->GetFilePath()), MakeSound({0}, start, numFrames));
    }
    EXPECT_EQ(CountTakes(), 2);
}

TEST_F(LiveInputTest, ARecordingIsOfferedWholeAlsoWhenMemoryHasRunOut)
{
    StartCapture();
    BeginTake(kMono, /*inFirstInput=*/0);
    Capture(0);
    Pull(10, 30);
    std::vector<SN::IAudioRecordRef> records;
    const std::function<void()> kCalls[] = {[&] { BuildGraph(); }, [&] { mTake->RecordingFinished(records); }};
    for (const auto& call : kCalls) {
        SInt64 number = 0;
        // Fails the first allocation, then the second, and so on, until the call gets through
        // without a failure. The call is repeated on the same objects, so a failed attempt must
        // neither lose the recording nor offer a file twice.
        for (bool isDone = false; !isDone; ++number) {
            const FailingAllocation failure(number);
            try {
                call();
                isDone = !failure.HasFailed();
            } catch (const std::bad_alloc&) {
            }
        }
        // A single round would mean that no allocation had failed, and nothing would have been
        // tested.
        EXPECT_GT(number, 1);
        // Runs after the graph was built and before the take is finished, so that the second file
        // has something in it.
        if (records.empty()) Pull(40, 60);
    }
    ASSERT_EQ(records.size(), 2u);
    EXPECT_EQ(ReadSound(records[0]->GetFilePath()), MakeSound({0}, 10, 30));
    EXPECT_EQ(ReadSound(records[1]->GetFilePath()), MakeSound({0}, 40, 60));
}

/// Has the worker of the newest take write into a pipe that nobody reads: a disk that stands still.
class StandingDisk {
public:
    explicit StandingDisk(const UTF16String& inFilePath)
    {
        int ends[2];
        if (pipe(ends) != 0) throw std::runtime_error("There is no pipe.");
        // Linux lists the open files of the process here, as links to their paths. The descriptor
        // that belongs to the take's file is made to point to the pipe, and the writer goes on
        // using its number without noticing.
        for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
            std::error_code isClosed; // the iterator's own
            const auto target = std::filesystem::read_symlink(entry.path(), isClosed);
            if (target == Ulvo::PathUtils::ToNativePath(inFilePath)) dup2(ends[1], std::stoi(entry.path().filename()));
        }
        // The writer's copy must be the last one that is open for writing. With this one still
        // open, Read would wait for ever after the file is closed.
        close(ends[1]);
        mDisk = ends[0];
    }
    ~StandingDisk() { close(mDisk); }
    StandingDisk(const StandingDisk&) = delete;

    /// Waits for as many samples, unless the file is closed before.
    void Read(std::size_t inNumSamples, std::vector<float>& ioSamples) const
    {
        const std::size_t oldSize = ioSamples.size();
        ioSamples.resize(oldSize + inNumSamples);
        auto* const bytes = reinterpret_cast<char*>(ioSamples.data() + oldSize);
        std::size_t numBytes = 0;
        // A pipe hands out whatever it has, so this reads until all bytes have come. Zero means
        // that the writing end is closed, and the vector is then cut to the samples that did come.
        for (ssize_t count = 1; count > 0 && numBytes < inNumSamples * sizeof(float); numBytes += count)
            count = read(mDisk, bytes + numBytes, inNumSamples * sizeof(float) - numBytes);
        ioSamples.resize(oldSize + numBytes / sizeof(float));
    }

private:
    int mDisk = -1;
};

TEST_F(LiveInputTest, WhatASlowDiskHasRefusedIsRecordedLaterOrSilent)
{
    constexpr UInt32 kSize = 50'000;
    StartCapture(kRate, /*inNumBlocks=*/4, kSize);
    BeginTake(kMono, /*inFirstInput=*/0);
    // The header has gone to the real file by now, so the pipe gets nothing but samples until the
    // file is closed.
    const StandingDisk disk(mTake->GetFilePath());
    UInt32 numRecorded = 0;
    const auto record = [&](UInt32 inNumBlocks) {
        for (const UInt32 end = numRecorded + inNumBlocks * kSize; numRecorded < end; numRecorded += kSize) {
            Capture(numRecorded);
            Pull(numRecorded, kSize, 1);
        }
    };
    std::vector<float> written;
    // 600000 frames are recorded while nothing is read. After 400000 have been read, the writer
    // has room again and takes up what the captured ring kept. The next 550000 are more than both
    // can hold, so a part is lost for good.
    record(12); // more than the writer holds, but the captured ring still has the rest
    disk.Read(400'000, written);
    record(11); // too much for both
    disk.Read(400'000, written);
    record(2);

    // Finishing waits for the disk, so someone has to read meanwhile. The count is larger than
    // what is left, and the closing of the file ends the reading.
    std::jthread reader([&] { disk.Read(numRecorded, written); });
    std::vector<SN::IAudioRecordRef> records;
    mTake->RecordingFinished(records);
    reader.join();
    EXPECT_EQ(mReports.Take().size(), 2u); // of the lost sound, and a pipe can't go back to its header

    Sound expected = MakeSound({0}, 0, numRecorded);
    constexpr UInt32 kFirstLost =
        AudioFileWriter::kRingFrames + 400'000 / AudioFileWriter::kChunkFrames * AudioFileWriter::kChunkFrames;
    // 23 blocks were recorded when the reading went on. The ring has four, of which the oldest may
    // be overwritten at any moment, so the last three are kept and sound begins again at frame
    // 1000000.
    constexpr UInt32 kFirstKept = (12 + 11 - 3) * kSize;
    std::fill(expected[0].begin() + kFirstLost, expected[0].begin() + kFirstKept, 0.0f);
    EXPECT_TRUE(written == expected[0]);
}

TEST_F(LiveInputTest, WhatAFullDiskHasRefusedIsRecordedAtTheEndOrReported)
{
    constexpr UInt32 kFramesThatFit = 30;
    for (const bool isFullToTheEnd : {false, true}) {
        StartCapture();
        BeginTake(kMono, /*inFirstInput=*/0);
        Capture(0);
        Pull(0, kBlockSize, 1);
        const UInt64 headerSize = Ulvo::File::SizeOnDisk(mTake->GetFilePath());
        // Leaves room for 30 frames of 4 bytes behind the header. It is optional so that the disk
        // can get its space back before the take ends.
        std::optional<FullDisk> disk(std::in_place, headerSize + kFramesThatFit * sizeof(float));
        BuildGraph(); // the user goes on editing
        Capture(kBlockSize);
        Pull(kBlockSize, kFramesThatFit, 1);
        // These blocks push the first one out of the ring. The 70 frames that the disk has refused
        // must therefore have been kept elsewhere, or they could not be written at the end.
        for (const UInt32 frame : {200, 300}) Capture(frame);
        BuildGraph();
        EXPECT_EQ(mReports.Take().size(), 1u);
        if (!isFullToTheEnd) disk.reset();

        std::vector<SN::IAudioRecordRef> records;
        mTake->RecordingFinished(records);
        EXPECT_EQ(mReports.Take().size(), isFullToTheEnd ? 2u : 0u); // of the disk, and of the lost sound
        // With space at the end, the first file has all 100 frames. Without it, it has the 30 that
        // fit, and the loss is reported beside the full disk. The second file needs 30 frames, and
        // has them either way.
        const UInt32 numFrames = isFullToTheEnd ? kFramesThatFit : kBlockSize;
        ASSERT_EQ(records.size(), 2u);
        EXPECT_EQ(SN::IAudioTrackRenderableItemRef(records[0])->GetFrameCount(), numFrames);
        EXPECT_EQ(ReadSound(records[0]->GetFilePath()), MakeSound({0}, 0, numFrames));
        EXPECT_EQ(ReadSound(records[1]->GetFilePath()), MakeSound({0}, kBlockSize, kFramesThatFit));
    }
}

TEST_F(LiveInputTest, SoundBeginsWhereThePrerollEndsAlsoWithinABuffer)
{
    StartCapture();
    mInputs->SetPrerollSamples(130);
    BeginTake(kMono, /*inFirstInput=*/0);
    Capture(0);
    EXPECT_EQ(Pull(0, 100), Sound());
    Sound expected = MakeSound({0}, 0, 70);
    expected[0].insert(expected[0].begin(), 30, 0.0f);
    // The preroll of 130 ends 30 frames into this buffer, so 30 silent frames and frames 0 to 69
    // of the input are heard. The file has no preroll and begins with frame 0.
    EXPECT_EQ(Pull(100, 100, /*inNumChannels=*/1), expected);
    EXPECT_EQ(Pull(200, 30, /*inNumChannels=*/1), MakeSound({0}, 70, 30));
    EXPECT_EQ(FinishTake(), MakeSound({0}, 0, 100));
}

TEST_F(LiveInputTest, ARecordingGoesOnWhenThePlayerComesIntoThePrerollAgain)
{
    constexpr SInt32 kPreroll = 400;
    StartCapture(); // a shorter ring
    mInputs->SetPrerollSamples(kPreroll);
    BeginTake(kMono, /*inFirstInput=*/0);
    UInt32 numCaptured = 0;
    // The player comes from the preroll to 400, where the take begins with the second block, and
    // then jumps to 0 and runs through the preroll again. Nothing is heard there, but the
    // recording has begun, so these blocks belong to it: six of the seven are in the file.
    for (const UInt32 time : {300, 400, 500, 0, 100, 200, 300}) {
        Capture(numCaptured, static_cast<SInt32>(time - numCaptured) - kPreroll);
        EXPECT_EQ(Pull(time, kBlockSize).empty(), time < kPreroll);
        numCaptured += kBlockSize;
    }
    EXPECT_EQ(FinishTake(), MakeSound({0}, kBlockSize, numCaptured - kBlockSize));
}

TEST_F(LiveInputTest, APrerollHasTheRateOfTheInputAlsoIfThatOpensBehindIt)
{
    constexpr FrameRate kInputRate = qelmediatypes::kFrameRate_Audio96000;
    // The renderer has asked for 600 frames of the track when the input opens, which are 1200 of
    // the input. Less the preroll of 480, the first 720 are missing and must be silent.
    constexpr UInt32 kFirst = 720, kEnd = kFirst + 9 * kBlockSize;
    mInputs->SetPrerollSamples(480); // 240 frames of the track
    BeginTake(kMono, /*inFirstInput=*/0);
    for (const UInt32 time : {0, 200, 400}) Pull(time, 200);
    StartCapture(kInputRate, /*inNumBlocks=*/8);
    for (UInt32 frame = kFirst; frame < kEnd; frame += kBlockSize) {
        Capture(frame);
        // Converts a frame of the input to the time of the track: frame 720 plus the preroll is
        // 1200, and half of that is 600, right behind what was asked for before.
        Pull((frame + 480) / 2, kBlockSize / 2);
    }
    std::vector<SN::IAudioRecordRef> records;
    mTake->RecordingFinished(records);
    ASSERT_EQ(records.size(), 1u);
    EXPECT_EQ(SN::IAudioTrackRenderableItemRef(records[0])->GetStart(), kTime_Zero);
    Sound expected = MakeSound({0}, 0, kEnd);
    std::fill_n(expected[0].begin(), kFirst, 0.0f);
    EXPECT_EQ(ReadSound(records[0]->GetFilePath(), kInputRate), expected);
}

TEST_F(LiveInputTest, ARecordingBeginsInItsPlaceAlsoIfTheInputIsStillAtAnotherOne)
{
    constexpr UInt32 kMinute = 60 * 48000;
    for (const UInt32 start : {kMinute, 2 * kMinute, kMinute}) {
        StartCapture(kRate, /*inNumBlocks=*/8);
        // The input still tells a time at three minutes when the take begins elsewhere. That block
        // must be ignored, and the take begins with frame 1000, the first one that is told for the
        // requested time.
        Capture(0, /*inError=*/static_cast<SInt32>(3 * kMinute));
        BeginTake(kMono, /*inFirstInput=*/0);
        for (UInt32 frame = 0; frame < 300; frame += kBlockSize) {
            Pull(start + frame, kBlockSize);
            Capture(1000 + frame, static_cast<SInt32>(start) - 1000);
        }
        std::vector<SN::IAudioRecordRef> records;
        mTake->RecordingFinished(records);
        ASSERT_EQ(records.size(), 1u);
        EXPECT_EQ(SN::IAudioTrackRenderableItemRef(records[0])->GetStart(), TickTime(start, kRate));
        EXPECT_EQ(ReadSound(records[0]->GetFilePath()), MakeSound({0}, 1000, 300));
    }
}

TEST_F(LiveInputTest, NoFrameIsInTwoRecordingsThoughTheyBeginAtOneTime)
{
    constexpr SInt32 kSize = kBlockSize, kLate = 2 * kSize, kStart = 1000, kSecond = 700, kEnd = 1100;
    StartCapture(kRate, /*inNumBlocks=*/8);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (SInt32 now = 0; now < kEnd + kLate; now += kSize) {
        const SInt32 frame = now - kLate;
        // The player passes 1000 twice, at frame 0 and at frame 700. The input is two blocks late,
        // so when the second recording asks for 1000, blocks from before frame 700 are still
        // arriving. It must wait for its own.
        if (frame >= 0) Capture(frame, frame < kSecond ? kStart : kStart - kSecond);
        if (now < 2 * kSize) Pull(kStart + now, kBlockSize, 1);
        // By now the two blocks of the first recording have come, and it ends. The next graph is
        // built long before anybody asks it for sound.
        if (now == 4 * kSize) {
            EXPECT_EQ(FinishTake(), MakeSound({0}, 0, 2 * kSize));
            BuildGraph();
        }
        if (now >= kSecond && now < kEnd) Pull(kStart + now - kSecond, kBlockSize, 1);
    }
    EXPECT_EQ(FinishTake(), MakeSound({0}, kSecond, kEnd - kSecond));
}

TEST_F(LiveInputTest, ATakeHasNothingOfTheMomentInWhichThePlayerWaitedAlsoWithInexactTimes)
{
    constexpr SInt32 kSize = kBlockSize, kWait = 4 * kSize, kLate = 3 * kSize, kStart = 1000, kEnd = 10 * kSize;
    StartCapture(kRate, /*inNumBlocks=*/16);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (SInt32 now = 0; now < kEnd + kLate; now += kSize) {
        // While the player waits, the blocks tell 998 and 1002 in turn, as if time moved a little.
        // None of these is the beginning of the take, though 1000 lies among their frames. It
        // begins with frame 400, the first one that is played.
        const SInt32 frame = now - kLate, inexact = frame >= kWait ? 0 : frame / kSize % 2 == 0 ? -2 : 2;
        if (frame >= 0) Capture(frame, kStart + inexact - std::min(frame, kWait));
        if (now >= kWait && now < kEnd) Pull(kStart + now - kWait, kBlockSize, 1);
    }
    EXPECT_EQ(FinishTake(), MakeSound({0}, kWait, kEnd - kWait));
}

TEST_F(LiveInputTest, ARecordingSoonBehindAnotherHasOnlyWhatWasSpokenInIt)
{
    constexpr UInt32 kPreroll = 150, kLate = 3 * kBlockSize, kStart = 48000;
    mInputs->SetPrerollSamples(kPreroll);
    for (const UInt32 length : {400, 1000}) { // the shorter one ends before its sound has come
        StartCapture(kRate, /*inNumBlocks=*/16);
        Capture(0);
        BeginTake(kMono, /*inFirstInput=*/0);
        // Builds the graph again for a start at one second, which is kStart.
        BuildGraph(/*inStart=*/1);
        for (UInt32 frame = 0; frame < length; frame += kBlockSize) {
            Pull(kStart + frame, kBlockSize);
            if (frame == kLate) StartCapture(kRate, /*inNumBlocks=*/16); // before any of its sound has come
            // The first block of the new ring is counted from 100 and has the time 47850, which is
            // the start less the preroll. The sound for 48000 thus begins at 100 + 150 = 250.
            if (frame >= kLate) Capture(kBlockSize + frame - kLate, kStart - kPreroll - kBlockSize);
        }
        std::vector<SN::IAudioRecordRef> records;
        mTake->RecordingFinished(records);
        // The shorter recording gets a single block, up to 47950. All of that is before the start,
        // so there is nothing to offer.
        ASSERT_EQ(records.size(), length == 1000 ? 1u : 0u);
        if (records.empty()) continue;
        EXPECT_EQ(SN::IAudioTrackRenderableItemRef(records[0])->GetStart(), TickTime(kStart, kRate));
        EXPECT_EQ(ReadSound(records[0]->GetFilePath()),
                  MakeSound({0}, kBlockSize + kPreroll, length - kLate - kPreroll));
    }
}

TEST_F(LiveInputTest, ATakeGoesOnInAnotherFileWhenOneIsFullOrTheInputHasAnotherRate)
{
    constexpr FrameRate kOtherRate = qelmediatypes::kFrameRate_Audio96000;
    constexpr UInt32 kFramesInFile = 40, kCountedHeaderSize = 38;
    // Makes the generator without a graph, to give it a small limit. The size counts 38 bytes of
    // header and 40 frames of 4 bytes, so a block of 100 frames needs files of 40, 40 and 20.
    mTake = MakeObject<InputAudioGenerator>(/*inMaxFileSize=*/kCountedHeaderSize + kFramesInFile * sizeof(float));
    mTake->SetChannelType(kMono);
    mTake->SetFrameRate(kRate);
    SN::IAudioGeneratorRef renderer;
    mTake->CreateRenderer({}, renderer);
    StartCapture();
    Capture(0);
    Pull(0, kBlockSize, 1);
    // A generator in a graph would be told of the end of the ring; this one was made by hand, and
    // the test has to do it.
    mTake->EndRing(kOtherRate); // nobody has registered it
    StartCapture(kOtherRate);
    Capture(2 * kBlockSize);
    // 50 frames at 48000 Hz are 100 at 96000, so the second block is asked for as a whole. It
    // begins at frame 200 of its rate, the same moment as frame 100 of the other.
    Pull(kBlockSize, kBlockSize / 2, 1);

    std::vector<SN::IAudioRecordRef> records;
    mTake->RecordingFinished(records);
    const std::tuple<FrameRate, UInt32, UInt32> kFiles[] = {{kRate, 0, 40},        {kRate, 40, 40},
                                                            {kRate, 80, 20},       {kOtherRate, 200, 40},
                                                            {kOtherRate, 240, 40}, {kOtherRate, 280, 20}};
    ASSERT_EQ(records.size(), std::size(kFiles));
    for (std::size_t index = 0; index < records.size(); ++index) {
        const auto& [rate, start, numFrames] = kFiles[index];
        EXPECT_EQ(SN::IAudioTrackRenderableItemRef(records[index])->GetStart(), TickTime(start, rate));
        EXPECT_EQ(ReadSound(records[index]->GetFilePath(), rate), MakeSound({0}, start, numFrames));
    }
}

TEST_F(LiveInputTest, InputThatReturnsJustBeforeTheEndIsInItsPlaceThoughAnEditCameBetween)
{
    constexpr SInt32 kGone = 300, kEdit = 500, kBack = 700, kEnd = 1000, kStop = 1300;
    StartCapture(kRate, /*inNumBlocks=*/16);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (SInt32 frame = 0; frame < kStop; frame += kBlockSize) {
        // The edit falls into the gap from 300 to 700, so the second file begins with 200 silent
        // frames, at 500. The input tells the true time for just three blocks before the player
        // stops at 1000.
        if (frame == kEdit) BuildGraph();
        if (frame == kBack) StartCapture(kRate, /*inNumBlocks=*/16);
        if (frame < kGone || frame >= kBack) Capture(frame, std::min(frame, kEnd) - frame); // the player stands then
        if (frame < kEnd) Pull(frame, kBlockSize, 1);
    }
    Sound expected = MakeSound({0}, 0, kEnd), recorded{{}};
    std::fill(expected[0].begin() + kGone, expected[0].begin() + kBack, 0.0f);
    std::vector<SN::IAudioRecordRef> records;
    mTake->RecordingFinished(records);
    for (const SN::IAudioRecordRef& record : records)
        std::ranges::copy(ReadSound(record->GetFilePath()).at(0), std::back_inserter(recorded[0]));
    EXPECT_EQ(recorded, expected);
    EXPECT_EQ(SN::IAudioTrackRenderableItemRef(records.back())->GetStart(), TickTime(kEdit, kRate));
    EXPECT_EQ(mReports.Take().size(), 1u);
}

TEST_F(LiveInputTest, WhatANewRingReplacesIsRecorded)
{
    StartCapture(kRate, /*inNumBlocks=*/4);
    BeginTake(kMono, /*inFirstInput=*/0);
    Pull(0, 3 * kBlockSize);
    for (const UInt32 frame : {0, 100}) Capture(frame);
    // Nothing is asked for after this, so the blocks of the old ring must be taken before it goes.
    // The same holds for the removal below, which comes right after the last block.
    StartCapture();
    Capture(200);
    mInputs->SetBuffer({}, {}, 0);
    EXPECT_EQ(FinishTake(), MakeSound({0}, 0, 300));
}

TEST_F(LiveInputTest, ATakeHasNothingOfARingThatNoBlockHasComeTo)
{
    StartCapture(kRate, /*inNumBlocks=*/8);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (const UInt32 frame : {0, 100}) Capture(frame);
    Pull(0, 2 * kBlockSize);
    // These blocks come behind the last request and are never asked for. The new ring then gets a
    // request, for time 600, before it has a single block, and nothing of its memory may be taken
    // for sound.
    for (const UInt32 frame : {200, 300, 400, 500}) Capture(frame);
    StartCapture(kRate, /*inNumBlocks=*/8);
    Pull(6 * kBlockSize, kBlockSize);
    EXPECT_EQ(FinishTake(), MakeSound({0}, 0, 2 * kBlockSize));
}

TEST_F(LiveInputTest, ATakeIsInItsPlaceThoughARingEndsBeforeTheInputTellsThatThePlayerHasStarted)
{
    constexpr SInt32 kSize = kBlockSize, kRequest = kSize / 4, kStart = 96000, kEnd = 40 * kSize;
    for (const SInt32 late : {0, kSize})
        for (const SInt32 begin : {5 * kSize, 20 * kSize}) { // the later one ends a pause
            // In the first case goOn equals the stop, so the player runs through from 500. In the
            // second it stands from 1000 to 2000.
            constexpr SInt32 kStop = 10 * kSize;
            const bool hasPause = begin > kStop;
            const SInt32 first = hasPause ? 5 * kSize : begin, goOn = hasPause ? begin : kStop;
            const auto getTime = [&](SInt32 inFrame) {
                return kStart + std::clamp(inFrame, first, kStop) - first + std::max(inFrame - goOn, 0);
            };
            StartCapture(kRate, /*inNumBlocks=*/16);
            BeginTake(kMono, /*inFirstInput=*/0);
            for (SInt32 now = 0, frame = 0; now < kEnd + late; now += kRequest) {
                // A block arrives when its last frame has been played, so for up to a block the
                // renderer knows more than the input has told.
                for (; frame + kSize + late <= now; frame += kSize) Capture(frame, getTime(frame) - frame);
                // Exchanges the ring half a block after the player has started, before a block
                // could tell of it. The old ring thus ends with blocks that show a standing
                // player, and the first new one has to be joined to the requests made before it.
                if (now == begin + 2 * kRequest) StartCapture(kRate, /*inNumBlocks=*/16);
                if (now < kEnd && ((now >= first && now < kStop) || now >= goOn)) Pull(getTime(now), kRequest, 1);
            }
            // The loop ends one step before the last block would arrive.
            Capture(kEnd - kSize, getTime(kEnd - kSize) - (kEnd - kSize));
            Sound expected = MakeSound({0}, first, kStop - first);
            const Sound rest = MakeSound({0}, goOn, kEnd - goOn);
            expected[0].insert(expected[0].end(), rest[0].begin(), rest[0].end());
            EXPECT_EQ(FinishTake(), expected) << late << ", " << begin;
            EXPECT_TRUE(mReports.Take().empty());
        }
}

TEST_F(LiveInputTest, WhatFollowsAPauseIsWholeThoughItsRingEndsBehindTheFirstBlock)
{
    constexpr SInt32 kSize = kBlockSize, kRequest = kSize / 4, kAhead = kRequest, kStart = 96000;
    constexpr SInt32 kBegin = 5 * kSize, kStop = 10 * kSize, kGoOn = 20 * kSize, kEnd = 40 * kSize;
    const auto getTime = [&](SInt32 inFrame) {
        return kStart + std::clamp(inFrame, kBegin, kStop) - kBegin + std::max(inFrame - kGoOn, 0);
    };
    StartCapture(kRate, /*inNumBlocks=*/16);
    BeginTake(kMono, /*inFirstInput=*/0);
    for (SInt32 now = 0, frame = 0; now <= kEnd; now += kRequest) {
        for (; frame + kSize <= now; frame += kSize) Capture(frame, getTime(frame) - frame);
        // The ring goes half a block after the first block behind the pause has arrived. What that
        // block has shown about the new start must survive the change of the ring.
        if (now == kGoOn + kSize + 2 * kRequest) StartCapture(kRate, /*inNumBlocks=*/16);
        if (now == kBegin || now == kGoOn) Pull(getTime(now), kAhead, 1);
        if (now < kEnd && ((now >= kBegin && now < kStop) || now >= kGoOn)) Pull(getTime(now) + kAhead, kRequest, 1);
    }
    Sound expected = MakeSound({0}, kBegin, kStop - kBegin);
    const Sound rest = MakeSound({0}, kGoOn, kEnd - kGoOn);
    expected[0].insert(expected[0].end(), rest[0].begin(), rest[0].end());
    // Frames 500 to 999 and 2000 to 3999, without the pause and without any report of a loss.
    EXPECT_EQ(FinishTake(), expected);
    EXPECT_TRUE(mReports.Take().empty());
}

TEST_F(LiveInputTest, WithAutoMuteItIsRecordedButNotHeard)
{
    SetAutoMute(true);
    StartCapture();
    BeginTake();
    Capture(0);
    // The buffer has to be silenced, and yet the same call has to pass the sound on to the file.
    EXPECT_EQ(Pull(0, 50), Sound());
    EXPECT_EQ(FinishTake(), MakeSound({2, 3}, 0, 50));
}

TEST_F(LiveInputTest, ATakeWaitsForInputAndRecordsEachBlockOfAnotherRateOnce)
{
    constexpr FrameRate kInputRate = qelmediatypes::kFrameRate_Audio96000;
    BeginTake();
    // Without any input the take remains empty, so it offers no record and its file is removed.
    EXPECT_EQ(Pull(0, 10), Sound());
    EXPECT_EQ(FinishTake(), Sound());
    EXPECT_EQ(CountTakes(), 0);

    BeginTake();
    StartCapture(kInputRate, /*inNumBlocks=*/1);
    for (const UInt32 frame : {0u, kBlockSize}) {
        Capture(frame);
        // Two requests of 25 frames make up one block of 100 at twice the rate. The block must be
        // recorded once, not once for each request. It isn't heard, because the rates differ.
        EXPECT_EQ(Pull(frame / 2, 25), Sound());
        EXPECT_EQ(Pull(frame / 2 + 25, 25), Sound());
    }
    EXPECT_EQ(FinishTake(kInputRate), MakeSound({2, 3}, 0, 2 * kBlockSize));

    // With the track in the rate of the input, the sound can be heard as it is.
    mGroup->SetAudioFrameRate(kInputRate);
    BuildGraph();
    Capture(0);
    EXPECT_EQ(Pull(0, 10), MakeSound({2, 3}, 0, 10));
}

TEST_F(LiveInputTest, ARequestThatIsShorterThanAFrameOfTheInputHoldsNothingUp)
{
    constexpr FrameRate kInputRate = qelmediatypes::kFrameRate_Audio44100;
    StartCapture(kInputRate, /*inNumBlocks=*/8);
    BeginTake(kMono, /*inFirstInput=*/0);
    // One frame at 48000 Hz is 0.92 of a frame at 44100 Hz, so this request has no whole frame of
    // the input in it. It must not be waited for. All 161 frames together make 147.9 of the input,
    // of which 147 are whole.
    Pull(0, 1, 1);
    for (const UInt32 frame : {0, 100}) Capture(frame);
    Pull(1, 160, 1);
    EXPECT_EQ(FinishTake(kInputRate), MakeSound({0}, 0, 147));
}

TEST_F(LiveInputTest, ATakeThatTheDiskHasNotTakenIsReported)
{
    StartCapture();
    {
        // The disk is full just while the file is created. Capturing works afterwards, so the
        // track is heard as usual, but there is no file to offer, and finishing has to report
        // that.
        const FullDisk disk(0);
        BeginTake();
    }
    mReports.Take();
    Capture(0);
    EXPECT_EQ(Pull(0, 10), MakeSound({2, 3}, 0, 10));
    EXPECT_EQ(FinishTake(), Sound());
    EXPECT_EQ(mReports.Take().size(), 1u);
}

TEST_F(LiveInputTest, CaptureAndNewGraphsGoOnBesideTheRenderer)
{
    constexpr int kNumRings = 8;
    BeginTake(kMono, /*inFirstInput=*/0);
    // Keeps the first generator for the renderer, since BuildGraph below exchanges mTake from
    // another thread.
    const InputAudioGeneratorRef generator = mTake;
    StartCapture();
    Capture(0);
    std::jthread capture([&](std::stop_token inStop) {
        // Each ring has another size than the one before, and no silent sample.
        for (UInt32 round = 0; !inStop.stop_requested(); ++round) {
            // The blocks go from 4 to 512 frames and then begin at 4 again. A reader that combined
            // the size of one ring with the memory of another would soon leave the ring.
            const UInt32 blockSize = 4 << round % kNumRings;
            const auto ring = std::make_shared<SN::AudioBuffer>();
            ring->Init(1, 3 * blockSize);
            std::fill_n(ring->GetChannel(0), ring->GetBufferSize(), 1.0f);
            mInputs->SetBuffer(ring, kRate, blockSize);
            mInputs->Advance(kTime_Zero);
            mInputs->Advance(kTime_Zero);
        }
    });
    std::jthread renderer([&] {
        SN::AudioBuffer buffer;
        buffer.Init(1, 4);
        for (int count = 0; count < 2000; ++count) {
            generator->GetAudioData(kTime_Zero, buffer, 0);
            if (buffer.IsSilent()) continue; // a new ring, without a block yet
            // The rings are filled with ones, so a zero in the last of the four frames was not
            // read from a ring.
            ASSERT_NE(buffer.GetChannel(0)[3], 0.0f) << "The block lies outside the ring.";
        }
    });
    // The threads are joined in reverse order when the test ends: first the renderer, which stops
    // after 2000 rounds, and then the capture, which runs until its destructor asks it to stop. So
    // rings are exchanged for as long as the renderer reads.
    for (int count = 0; count < 3; ++count) BuildGraph();
}

}
