/*
 * Simulates hosts that deliver sound late, early, in bursts, with inexact times or with blocks
 * missing, and checks where the recorded files put that sound. A Recording first plans the whole
 * way of the player: the time of each input frame, and requests that point into these frames. Run
 * then replays the plan, delivering blocks and asking the take for audio by turns, and hands the
 * finished files to Check. Each sample carries its own frame number, so the files alone tell which
 * input frame went where. One random generator drives both plan and replay, so the order of its
 * draws matters.
 */
#include "TestRecording.h"
#include <Audio/InputAudioGenerator.h>
#include <Sonarium/AudioRenderContext.h>
#include <algorithm>
#include <cstdlib>
#include <qelcore/TestReports.h>
#include <random>
#include <sstream>

using namespace CV;

namespace {

constexpr FrameRate kRate = qelmediatypes::kFrameRate_Audio48000;
constexpr SInt64 kBlock = TestCapture::kBlockSize;

/// What sets a host apart from one whose input comes on time, and whose player goes on.
struct Habits {
    const char* mName;
    enum { kNothing, kRunsUp, kWaits, kIsElsewhere, kComesAtOnce, kHasPassed } mBefore = kNothing; // the input
    bool mHasBursts = false;
    bool mHasSmallRing = false;
    bool mReplacesRing = false;
    SInt32 mMostError = 0; // of the times of the blocks
    SInt32 mDrift = 0;     // of these times, in as many blocks
    bool mTellsTimes = true;
    bool mMissesInput = false;
    bool mLoops = false;
    bool mJumps = false;
    enum { kGoesOn, kStands, kRunsOn } mPause = kGoesOn; // what the times of the input do while the player stands
    bool mLeavesOut = false;                             // some requests
    bool mArmsAgain = false;
    bool mAsksAhead = false; // and again with each new graph, and behind a jump
    bool mEdits = false;     // which make a new graph
};

// Designated initializers must keep the order in which Habits declares its members. What an entry
// leaves out keeps its default, so "plain" has none of these habits.
constexpr Habits kHabits[] = {
    {.mName = "plain"},
    {.mName = "bursts", .mHasBursts = true},
    {.mName = "small ring", .mHasSmallRing = true},
    {.mName = "other rings", .mReplacesRing = true},
    {.mName = "inexact times", .mMostError = 5},
    {.mName = "very inexact times", .mMostError = 20},
    {.mName = "inexact times, elsewhere before", .mBefore = Habits::kIsElsewhere, .mMostError = 5},
    {.mName = "drift", .mDrift = 60},
    {.mName = "no times", .mTellsTimes = false},
    {.mName = "missed input", .mMissesInput = true},
    {.mName = "run-up", .mBefore = Habits::kRunsUp},
    {.mName = "waits at the start", .mBefore = Habits::kWaits},
    {.mName = "elsewhere before", .mBefore = Habits::kIsElsewhere},
    {.mName = "elsewhere until just before", .mBefore = Habits::kComesAtOnce},
    {.mName = "passed before", .mBefore = Habits::kHasPassed},
    {.mName = "loops", .mLoops = true},
    {.mName = "loops, bursts", .mHasBursts = true, .mLoops = true},
    {.mName = "jumps", .mJumps = true},
    {.mName = "jumps, bursts", .mHasBursts = true, .mJumps = true},
    {.mName = "stands", .mPause = Habits::kStands},
    {.mName = "stands, times run on", .mPause = Habits::kRunsOn},
    {.mName = "left-out requests", .mLeavesOut = true},
    {.mName = "armed again", .mArmsAgain = true},
    {.mName = "armed again, bursts", .mHasBursts = true, .mArmsAgain = true},
    {.mName = "armed again in a loop", .mLoops = true, .mArmsAgain = true},
    {.mName = "asks ahead", .mAsksAhead = true},
    {.mName = "asks ahead, jumps", .mJumps = true, .mAsksAhead = true},
    {.mName = "asks ahead, stands", .mPause = Habits::kStands, .mAsksAhead = true},
    {.mName = "asks ahead, other rings", .mReplacesRing = true, .mAsksAhead = true},
    {.mName = "asks ahead, edits, bursts", .mHasBursts = true, .mAsksAhead = true, .mEdits = true},
    {.mName = "asks ahead, edits, inexact times", .mMostError = 3, .mAsksAhead = true, .mEdits = true},
    {.mName = "asks ahead, edits, loops", .mLoops = true, .mAsksAhead = true, .mEdits = true},
    {.mName = "all but other rings",
     .mBefore = Habits::kWaits,
     .mMostError = 3,
     .mJumps = true,
     .mPause = Habits::kStands,
     .mLeavesOut = true,
     .mArmsAgain = true},
};

/// One recording. The way of the player is known before it begins, so that the input may come late or early.
class Recording {
public:
    // mLate comes to between -450 and 450 frames. GoBefore has to run before Play: both append to
    // mTimes, and the requests that Play makes keep indices into it.
    Recording(TestCapture& inCapture, const Habits& inHabits, UInt32 inSeed)
        : mCapture(inCapture), mHabits(inHabits), mRandom(inSeed), mLate(Choose(-4, 4) * kBlock + Choose(-50, 50))
    {
        GoBefore();
        Play();
    }

    /// Answers what is wrong with the files.
    std::string Run(TestReports& inReports)
    {
        // How far input and requests can lie apart. With an input 450 frames late, bursts of 400
        // and requests of 250 that is 1100 frames, so 11 blocks and 4 to spare. A small ring gets
        // just these 15 blocks, another 8 to 24 more.
        const SInt64 longest = std::abs(mLate) + (mHabits.mHasBursts ? 4 * kBlock : 0) + mRequestSize;
        const SInt64 leastBlocks = longest / kBlock + 4;
        const auto startCapture = [&] {
            mCapture.StartCapture(kRate, leastBlocks + (mHabits.mHasSmallRing ? 0 : Choose(8, 24)));
        };
        startCapture();
        // The take is used through this reference after its registration has ended, up to
        // RecordingFinished.
        const InputAudioGeneratorRef take(mCapture.mInputs->RegisterForInput(0, 1, kRate));
        mCapture.mInputs->UnregisterForInput(0, 1);
        SN::AudioBuffer buffer;
        buffer.Init(1, mRequestSize);
        for (const Request& request : mRequests) {
            // The input must already be past the first frame of the request, which takes an early
            // one: with mLate at zero or above, the former request let it come no further than
            // this frame.
            if (mHabits.mReplacesRing && Choose(1, 40) == 1 && mNumCaptured > request.mFirstFrame) startCapture();
            const SInt64 burst = mHabits.mHasBursts ? Choose(0, 4) * kBlock : 0;
            // For a request of 100 frames at 1000 and an input 250 late the end is 850, and
            // Deliver stops at 800, the last whole block. A burst can put the end before what has
            // already come; then nothing is delivered.
            Deliver(request.mFirstFrame + mRequestSize - mLate - burst);
            if (request.mHasNewGraph) {
                SN::IAudioGeneratorRef renderer;
                take->CreateRenderer({}, renderer);
            }
            if (request.mIsAsked)
                for (const SInt64 time : GetAskedTimes(request)) take->GetAudioData(TickTime(time, kRate), buffer, 0);
        }
        // What was still on its way at the last request comes before the take ends. A remainder
        // shorter than a block never comes.
        Deliver(mTimes.size());
        std::vector<SN::IAudioRecordRef> records;
        take->RecordingFinished(records);
        const bool isTold = !inReports.Take().empty();
        return Check(records, isTold);
    }

private:
    // mTime is where the player is on the time line, mFirstFrame the index into mTimes of the
    // input frame that is due at that moment. The two drift apart at stands, jumps and loops.
    struct Request {
        SInt64 mTime, mFirstFrame;
        bool mIsAsked, mHasNewGraph;
    };

    /// What the renderer asks for when a request is due. It knows the way of a loop.
    std::vector<SInt64> GetAskedTimes(const Request& inRequest) const
    {
        // The former request is found by its address, so inRequest must be an element of mRequests
        // and no copy. A stand leaves the player's time as it was and doesn't count as a jump.
        const Request* const former = &inRequest == mRequests.data() ? nullptr : &inRequest - 1;
        const bool hasJumped = former && former->mTime + mRequestSize != inRequest.mTime && !mHabits.mLoops;
        // Two blocks, and one request more: 3 requests ahead for a size of 100, 11 for 20, 2 for
        // 130.
        const SInt64 numAhead = mHabits.mAsksAhead ? 2 * kBlock / mRequestSize + 1 : 0;
        std::vector<SInt64> times;
        // Usually just the furthest request is new, as those before it were asked for earlier. A
        // new graph or a jump starts again from 0 and catches up.
        for (SInt64 number = inRequest.mHasNewGraph || hasJumped ? 0 : numAhead; number <= numAhead; ++number) {
            const std::size_t frame = inRequest.mFirstFrame + number * mRequestSize;
            const bool isKnown = mHabits.mLoops && frame < mTimes.size();
            times.push_back(isKnown ? mTimes[frame] : inRequest.mTime + number * mRequestSize);
        }
        return times;
    }

    // Both ends are included.
    SInt64 Choose(SInt64 inLeast, SInt64 inMost) { return inLeast + mRandom() % (inMost - inLeast + 1); }

    SInt64 ChooseLength(SInt64 inLeastBlocks, SInt64 inMostBlocks)
    {
        // The odd frames survive only if the player may act anywhere: 57 / 100 * 100 is 0, but 57
        // / 1 * 1 is 57.
        return Choose(inLeastBlocks, inMostBlocks) * kBlock + Choose(0, kBlock - 1) / mUnit * mUnit;
    }

    /// Has the input go on for so long. A step of zero is a stand.
    void Go(SInt64 inTime, SInt64 inNumFrames, int inStep = 1)
    {
        for (SInt64 frame = 0; frame < inNumFrames; ++frame) mTimes.push_back(inTime + frame * inStep);
    }

    // Fills mTimes but leaves mTime alone, so the player begins at the same place whatever the
    // input heard before. Without such a habit the first request begins at frame 0.
    void GoBefore()
    {
        const SInt64 numFrames = ChooseLength(12, 30);
        if (mHabits.mBefore == Habits::kRunsUp) Go(mTime - numFrames, numFrames);
        if (mHabits.mBefore == Habits::kWaits) Go(mTime, numFrames, 0);
        if (mHabits.mBefore == Habits::kIsElsewhere || mHabits.mBefore == Habits::kComesAtOnce)
            Go(mTime + 1'000'000, numFrames);
        // The right time is heard for one block, or up to 199 frames if unaligned, before the
        // player begins.
        if (mHabits.mBefore == Habits::kComesAtOnce) Go(mTime, ChooseLength(1, 1), 0);
        // numFrames is at least 1200, so the choice has a valid range. The input passes mTime and
        // goes 1200 frames or more beyond it, so the first times of the take are heard twice.
        if (mHabits.mBefore == Habits::kHasPassed) Go(mTime - Choose(0, numFrames - 1200), numFrames);
    }

    /// Far enough to be told from a stand.
    void JumpTo(SInt64 inTime)
    {
        if (std::abs(inTime - mTime) > 3 * kBlock) mTime = inTime;
    }

    void Play()
    {
        const SInt64 loopStart = mTime, loopLength = ChooseLength(18, 30);
        SInt64 numAway = 0, lastChange = mTimes.size();
        bool hasNewGraph = true;
        // After 150 requests the way still goes on until the take is armed again and three blocks
        // have followed the last change, so that no change lies at the very end.
        for (int count = 0; count < 150 || numAway > 0 || static_cast<SInt64>(mTimes.size()) < lastChange + 3 * kBlock;
             ++count) {
            const auto now = static_cast<SInt64>(mTimes.size());
            const bool mayChange =
                numAway == 0 && now > lastChange + 3 * kBlock && now % mUnit == 0 && Choose(1, 12) == 1;
            // The way back is taken only between requests. With a loop of 1800 frames and requests
            // of 250 the player gets to 2000 before it returns.
            if (mHabits.mLoops && mTime >= loopStart + loopLength) mTime = loopStart;
            if (mayChange) {
                const SInt64 pause = ChooseLength(10, 30);
                const SInt64 kind = Choose(0, 2);
                if (mHabits.mJumps && kind == 0) JumpTo(Choose(0, 1) ? Choose(0, 20'000) : Choose(0, 20'000'000));
                // The bool is the step: 1 lets the times run on, 0 holds them. mTime stays, so the
                // player resumes where it stood, and times that ran on leap back.
                if (mHabits.mPause != Habits::kGoesOn && kind == 1) Go(mTime, pause, mHabits.mPause == Habits::kRunsOn);
                if (mHabits.mArmsAgain && kind == 2) numAway = pause;
                if (mHabits.mEdits && kind == 2) hasNewGraph = true;
                lastChange = mTimes.size();
            }
            // The first request to a new graph is never left out, as it is the one that has the
            // graph made.
            const bool leavesOut = mHabits.mLeavesOut && !hasNewGraph && Choose(1, 6) == 1;
            const bool isAsked = numAway == 0 && !leavesOut;
            mRequests.push_back({mTime, static_cast<SInt64>(mTimes.size()), isAsked, isAsked && hasNewGraph});
            // Stays true while the take is away, so the first request after that gets a new graph.
            // With 1000 frames away and requests of 250, four go unasked and the fifth has the
            // graph.
            hasNewGraph = numAway > 0;
            numAway = std::max<SInt64>(numAway - mRequestSize, 0);
            if (numAway == 0 && hasNewGraph) lastChange = mTimes.size();
            Go(mTime, mRequestSize);
            mTime += mRequestSize;
        }
    }

    // Grows by one frame in each 60 for a drift of 60, which makes a whole block of 100 at frame
    // 6000.
    SInt64 GetError(SInt64 inFrame) const { return mHabits.mDrift ? inFrame / mHabits.mDrift : 0; }

    void Deliver(SInt64 inEnd)
    {
        for (; mNumCaptured + kBlock <= std::min<SInt64>(inEnd, mTimes.size()); mNumCaptured += kBlock) {
            mHasCome.resize(mNumCaptured + kBlock, true);
            // The first block and those near the end always come, so a gap has sound on both
            // sides.
            const bool isWithin = mNumCaptured > 0 && mNumCaptured + 4 * kBlock < static_cast<SInt64>(mTimes.size());
            if (mHabits.mMissesInput && isWithin && Choose(1, 15) == 1) {
                std::fill_n(mHasCome.end() - kBlock, kBlock, false);
                // The block counts as captured all the same: the loop moves on, and mHasCome
                // remembers the gap for Check.
                continue;
            }
            // A block has one time, that of its first frame, even if a leap lies within it.
            // Capture adds the frame number again, so it is taken off here; a host that tells no
            // times thus says zero for every block.
            const SInt64 time = mTimes[mNumCaptured] + GetError(mNumCaptured) +
                                (mHabits.mMostError ? Choose(-mHabits.mMostError, mHabits.mMostError) : 0);
            mCapture.Capture(mNumCaptured,
                             static_cast<SInt32>(mHabits.mTellsTimes ? time - mNumCaptured : -mNumCaptured));
        }
    }

    std::string Check(const std::vector<SN::IAudioRecordRef>& inRecords, bool inIsTold) const
    {
        // Two blocks may be wrong in opposite directions, so an error of 5 frames allows 10.
        const SInt64 tolerance = 2 * mHabits.mMostError;
        std::vector<bool> isAsked(mTimes.size()), isRecorded(mTimes.size());
        std::vector<SInt64> leaps(mTimes.size()); // counts them up to each frame
        for (std::size_t frame = 1; frame < mTimes.size(); ++frame)
            leaps[frame] = leaps[frame - 1] + (mTimes[frame] != mTimes[frame - 1] + 1);
        for (const Request& request : mRequests)
            if (request.mIsAsked) std::fill_n(isAsked.begin() + request.mFirstFrame, mRequestSize, true);
        std::ostringstream faults;
        for (std::size_t file = 0; file < inRecords.size(); ++file) {
            // ReadSound answers nothing for an invalid file, and at() then throws instead of
            // letting the file pass as silent.
            const std::vector<float> sound = ReadSound(inRecords[file]->GetFilePath()).at(0);
            SInt64 start = SN::IAudioTrackRenderableItemRef(inRecords[file])->GetStart().ToFrame64(kRate);
            SInt64 last = -1, lastIndex = 0;
            for (SInt64 index = 0; index < static_cast<SInt64>(sound.size()); ++index) {
                // The signal is never zero, so a zero is silence and no input frame.
                if (sound[index] == 0) continue;
                // The first channel holds the frame number plus 1/8, and the cast drops the
                // fraction.
                const auto frame = static_cast<SInt64>(sound[index]);
                const SInt64 step = index - lastIndex;
                const bool isFirst = last < 0;
                const SInt64 former = std::exchange(last, frame);
                lastIndex = index;
                if (isRecorded[frame]) {
                    faults << "frame " << frame << " is doubled; ";
                    break;
                }
                isRecorded[frame] = true;
                if (isFirst) {
                    const SInt64 distance = start + index - mTimes[frame] - GetError(frame);
                    // It may begin that much before a leap.
                    const SInt64 behind = std::min<SInt64>(tolerance, mTimes.size() - 1 - frame);
                    const SInt64 distanceBehind = start + index + behind - mTimes[frame + behind];
                    if (mHabits.mTellsTimes && std::min(std::abs(distance), std::abs(distanceBehind)) > tolerance)
                        faults << "file " << file << " begins " << distance << " frames late with " << frame << "; ";
                    continue;
                }
                if (frame == former + step) continue;
                // If the player stood for 1000 frames, frame 2001 may follow frame 1000 directly:
                // their times differ by one, and so do their places in the file.
                const bool isInPlace = std::abs(mTimes[frame] - mTimes[former] - step) <= tolerance; // the player stood
                // A file may also run on across a jump or the end of a loop, if the later frame
                // follows at once.
                const bool isBehindLeap = leaps[frame] != leaps[former] && step == 1 && frame > former;
                if (!isInPlace && !isBehindLeap)
                    faults << "frame " << frame << " is " << step << " behind " << former << "; ";
            }
        }
        // What was left out lies between what was asked for, and a ring that goes is written up to its end.
        const SInt64 mostBetween = mHabits.mReplacesRing ? 10 * kBlock : mHabits.mLeavesOut ? 6 * mRequestSize : 0;
        const auto isNearAsked = [&](SInt64 inFrame) {
            const SInt64 first = std::max<SInt64>(inFrame - mostBetween, 0);
            const SInt64 end = std::min<SInt64>(inFrame + mostBetween, mTimes.size());
            // With mostBetween at zero the range is empty, so a recorded frame that wasn't asked
            // for counts as foreign.
            return std::find(isAsked.begin() + first, isAsked.begin() + end, true) != isAsked.begin() + end;
        };
        SInt64 numMissed = 0, numLost = 0, numForeign = 0, firstLost = 0, firstForeign = 0;
        // How many frames may be lost or foreign at the edges. It is zero for a plain host, where
        // a single frame is a fault, and 100 for times that are wrong by up to 5.
        const SInt64 edge =
            10 * tolerance + GetError(mTimes.size()) + (mHabits.mTellsTimes ? 0 : std::abs(mLate) + 3 * kBlock);
        // mHasCome goes no further than mNumCaptured.
        for (SInt64 frame = 0; frame < mNumCaptured; ++frame) {
            // Input that never came is no fault of the files, but it has to be told, so it is
            // counted apart from what came and was lost.
            if (isAsked[frame] && !mHasCome[frame]) ++numMissed;
            if (isAsked[frame] && mHasCome[frame] && !isRecorded[frame] && numLost++ == 0) firstLost = frame;
            if (!isAsked[frame] && isRecorded[frame] && !isNearAsked(frame) && numForeign++ == 0) firstForeign = frame;
        }
        const bool mayLose = mHabits.mReplacesRing && inIsTold; // what the renderer asks for when the ring has gone
        if (numLost > edge && !mayLose) faults << numLost << " are lost from " << firstLost << " on; ";
        if (numForeign > edge) faults << numForeign << " were not asked for from " << firstForeign << " on; ";
        // Wrong in both directions: a loss that nobody is told of, and a report without a loss.
        if (inIsTold != (numMissed + numLost > edge)) faults << "told: " << inIsTold << "; ";
        // The circumstances are added only to a fault, since the test takes an empty text for
        // success.
        if (!faults.str().empty())
            faults << "(late " << mLate << ", requests of " << mRequestSize << ", ends " << mNumCaptured
                   << (mUnit == 1 ? ", anywhere)" : ", aligned)");
        return faults.str();
    }

    TestCapture& mCapture;
    const Habits& mHabits;
    std::mt19937 mRandom;
    const SInt64 mLate;                             // the input. Negative: early
    // These initializers draw from mRandom in the order of declaration, so mRandom must stay above
    // them, and mUnit above mRequestSize. Another order gives each seed another recording.
    const SInt64 mUnit = Choose(0, 1) ? 1 : kBlock; // whatever the player does begins a block, or anywhere
    // An aligned player gets 20, 50 or 100 frames, which divide a block, so that requests can
    // begin with one. 130 and 250 are for a player that acts anywhere.
    const SInt64 mRequestSize = std::vector<SInt64>{20, 50, 100, 130, 250}[Choose(0, mUnit == 1 ? 4 : 2)];
    SInt64 mTime = Choose(20, 60) * kBlock + Choose(0, 99);
    std::vector<SInt64> mTimes; // of each frame that the input hears
    std::vector<Request> mRequests;
    std::vector<bool> mHasCome;
    SInt64 mNumCaptured = 0;
};

/// CORVEL_RECORDINGS makes more of them, and CORVEL_SEED is the seed of the first. A few in a thousand can't be right:
/// the input was at the same time before, and the ring loses that before the right one comes.
TEST(RecordingHosts, ATakeLiesWhereItWasSpokenAndWhatIsLostIsTold)
{
    const char* const count = std::getenv("CORVEL_RECORDINGS");
    const char* const first = std::getenv("CORVEL_SEED");
    const UInt32 firstSeed = first ? std::stoul(first) : 1;
    TestReports reports;
    TestCapture capture;
    // The capture is shared by all recordings, and each Run gives it a new ring.
    for (const Habits& habits : kHabits) {
        for (UInt32 seed = firstSeed; seed < firstSeed + (count ? std::stoul(count) : 5); ++seed)
            EXPECT_EQ(Recording(capture, habits, seed).Run(reports), "") << habits.mName << ", CORVEL_SEED=" << seed;
    }
}

}
