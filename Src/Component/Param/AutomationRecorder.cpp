/*
 * Runs a state machine, once for each block, that picks between the control and the automation,
 * and collects the picked values for another thread. Process asks Advance for the value and passes
 * it to Record unless the state is following. What is recorded moves through three places: Process
 * fills mRecording, Take swaps that into mUnread, and ReadRecording turns it into separate passes
 * in mLeft, from which Take cuts its span. Take allocates outside mMutex, so that a block waits
 * for little more than swaps. GiveBack relies on the room that the Take before it has reserved.
 */
#include <Component/Param/AutomationRecorder.h>
#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace CV {
namespace {

// A glide is over at this weight: its steps do not add up to exactly 1.
constexpr float kGlideEnd = 1e-5f;

float GetGlideStep(const AutomationRecorder::Settings& inSettings)
{
    // At least one frame, as the time may be zero. With blocks of 480 frames and a time of 4800,
    // the step is 0.1: ten blocks.
    const SInt64 frames = std::max<SInt64>(inSettings.mAutomatchTime.ToFrame64(inSettings.mFrameRate), 1);
    return static_cast<float>(inSettings.mBlockFrames / static_cast<double>(frames));
}

/// The number of blocks that it takes to cover a time; none for a negative one.
std::size_t CountBlocks(const TickTime& inTime, const TickTime& inBlock)
{
    // Rounds up: with blocks of 10 ticks, 20 ticks need 2 blocks and 25 need 3.
    return inTime > kTime_Zero ? (inTime.GetTicks() - 1) / inBlock.GetTicks() + 1 : 0;
}

}

AutomationRecorder::AutomationRecorder(const Settings& inSettings, float inControlValue)
    : mMode(inSettings.mMode),
      mIsSwitch(inSettings.mIsSwitch),
      mBlockDuration(inSettings.mBlockFrames, inSettings.mFrameRate),
      mGlideStep(GetGlideStep(inSettings)),
      mState(mMode == kMode_Write ? kState_Held : kState_Following),
      mLastControlValue(inControlValue),
      mRecording(MakeRecording())
{
}

AutomationRecorder::Recording AutomationRecorder::MakeRecording() const
{
    Recording recording;
    if (Records()) {
        recording.mValues.reserve(kReservedBlocks);
        recording.mPasses.reserve(kReservedPasses);
    }
    return recording;
}

float AutomationRecorder::Process(const TickTime& inTime, float inControlValue, float inAutomation)
{
    const std::lock_guard lock(mMutex);
    if (mMode == kMode_Off) return mLastControlValue = inControlValue;
    const float value = Advance(inControlValue, inAutomation);
    if (Records() && mState != kState_Following) Record(inTime, value);
    return value;
}

float AutomationRecorder::Advance(float inControlValue, float inAutomation)
{
    const bool hasMoved = inControlValue != mLastControlValue;
    // A release left over from such a click would otherwise end the next move after one block.
    if (mState != kState_Held && !hasMoved) mReleased = false; // it was clicked, but not moved
    switch (mState) {
    case kState_Following:
        if (!hasMoved) return Follow(inAutomation);
        mState = kState_Held;
        mReleased |= mIsSwitch; // it is thrown, not held
        break;

    case kState_Held:
        // While the control is held, mLastControlValue stays as it was, so only a release ends
        // this state.
        if (mMode == kMode_Latch || mMode == kMode_Write || !std::exchange(mReleased, false)) break;
        // With a step of 0 the weight would never fall, and the glide would never end.
        if (!mIsSwitch && mGlideStep == 0) return Follow(inAutomation);
        mState = mIsSwitch ? kState_Waiting : kState_Gliding;
        // The next block compares with this value; with the old one it would take the finished
        // move for a new one.
        mGlideFromValue = mLastControlValue = inControlValue;
        mGlideWeight = 1;
        break;

    case kState_Gliding:
        if (hasMoved) {
            mState = kState_Held;
            break;
        }
        if (mGlideWeight <= kGlideEnd || inControlValue == inAutomation) return Follow(inAutomation);
        mGlideWeight = std::max(mGlideWeight - mGlideStep, 0.0f);
        // With a step of 0.25, a glide from 1 to an automation at 0 gives 0.75, 0.5, 0.25 and 0;
        // the block after that follows.
        return mLastControlValue = std::lerp(inAutomation, mGlideFromValue, mGlideWeight);

    case kState_Waiting:
        if (inControlValue == inAutomation) return Follow(inAutomation);
        break;
    }
    return inControlValue;
}

float AutomationRecorder::Follow(float inAutomation)
{
    mState = kState_Following;
    return mLastControlValue = inAutomation;
}

// After a jump or at a loop's start the control is recorded anew.
void AutomationRecorder::Record(const TickTime& inTime, float inValue)
{
    const TickTime gap = inTime - mRecordedUntil;
    // Up to half a block of deviation counts as rounding. With blocks of 10 ticks and 100
    // expected, 104 goes on, but 106 starts a new pass.
    const bool goesOn = std::max(gap, -gap) * 2 <= mBlockDuration;
    if (!goesOn) mRecordedUntil = inTime;
    // The list is also empty after a Take. The pass then starts exactly where the taken one ended,
    // and is marked as its continuation.
    if (!goesOn || mRecording.mPasses.empty())
        mRecording.mPasses.push_back({mRecordedUntil, mRecording.mValues.size(), goesOn, mLastRecordedValue});
    mRecording.mValues.push_back(inValue);
    mRecordedUntil += mBlockDuration;
    mLastRecordedValue = inValue;
}

void AutomationRecorder::SetLastControlValue(float inControlValue)
{
    const std::lock_guard lock(mMutex);
    mLastControlValue = inControlValue;
}

float AutomationRecorder::GetLastControlValue() const
{
    const std::lock_guard lock(mMutex);
    return mLastControlValue;
}

void AutomationRecorder::Release()
{
    const std::lock_guard lock(mMutex);
    mReleased = true;
}

void AutomationRecorder::ReadRecording()
{
    std::vector<AutomationPass> passes = mLeft;
    for (std::size_t index = 0; index < mUnread.mPasses.size(); ++index) {
        const auto& [start, first, isContinued, valueBefore] = mUnread.mPasses[index];
        const bool isLast = index + 1 == mUnread.mPasses.size();
        const std::size_t end = isLast ? mUnread.mValues.size() : mUnread.mPasses[index + 1].mFirstValue;
        const auto values = mUnread.mValues.begin();
        passes.push_back({start, {values + first, values + end}, isContinued, valueBefore});
    }
    // Declared before the lock, this and passes free the old contents after the unlock. Until the
    // swaps nothing has changed, so a failed allocation loses nothing.
    Recording read;
    const std::lock_guard lock(mMutex);
    std::swap(read, mUnread);
    std::swap(passes, mLeft);
}

std::vector<AutomationPass> AutomationRecorder::Take(const TickTime& inStart, const TickTime& inEnd)
{
    if (mBlockDuration <= kTime_Zero) return {};
    // It must be empty before the swap below, which would otherwise throw its contents away with
    // next.
    if (!mUnread.mPasses.empty()) ReadRecording(); // memory ran out last time
    Recording next = MakeRecording();
    {
        const std::lock_guard lock(mMutex);
        std::swap(mUnread, mRecording);
        std::swap(next, mRecording);
    }
    ReadRecording();

    std::vector<AutomationPass> taken, left;
    for (const AutomationPass& pass : mLeft) {
        const std::vector<float>& values = pass.mValues;
        const TickTime end = pass.mStart + mBlockDuration * values.size();
        const std::size_t early = CountBlocks(inStart - pass.mStart, mBlockDuration);
        const std::size_t late = CountBlocks(end - inEnd, mBlockDuration);
        // Only blocks that lie wholly in the span are taken. With blocks of 10 ticks, a pass from
        // 0 to 100 and a span from 25 to 72, early and late are 3, and 30 to 70 is taken.
        if (early + late >= values.size()) {
            left.push_back(pass);
            continue;
        }
        const auto first = values.begin() + early, behind = values.end() - late;
        AutomationPass inside{pass.mStart + mBlockDuration * early, {first, behind}};
        if (early == 0) {
            inside.mIsContinued = pass.mIsContinued;
            inside.mValueBefore = pass.mValueBefore;
        } else {
            left.push_back({pass.mStart, {values.begin(), first}, pass.mIsContinued, pass.mValueBefore});
        }
        // At least one block is taken here, so behind[-1] is the last value taken.
        if (late != 0) left.push_back({end - mBlockDuration * late, {behind, values.end()}, true, behind[-1]});
        taken.push_back(std::move(inside));
    }
    left.reserve(left.size() + taken.size()); // for GiveBack
    const std::lock_guard lock(mMutex);
    std::swap(left, mLeft);
    return taken;
}

void AutomationRecorder::GiveBack(std::vector<AutomationPass>& ioPasses)
{
    const std::lock_guard lock(mMutex);
    mLeft.insert(mLeft.begin(), std::make_move_iterator(ioPasses.begin()), std::make_move_iterator(ioPasses.end()));
}

// A glide or a waiting switch is cut short too. The given value becomes the one to compare with,
// so that only a later change counts as a move.
void AutomationRecorder::Rearm(float inControlValue)
{
    const std::lock_guard lock(mMutex);
    const bool isHeld = mMode == kMode_Write || (mMode == kMode_Touch && mState == kState_Held);
    if (!Records() || isHeld) return;
    mState = kState_Following;
    mLastControlValue = inControlValue;
}

bool AutomationRecorder::HasRecording() const
{
    const std::lock_guard lock(mMutex);
    return !mRecording.mPasses.empty() || !mUnread.mPasses.empty() || !mLeft.empty();
}

bool AutomationRecorder::IsMoving(float inControlValue) const
{
    const std::lock_guard lock(mMutex);
    return !mRecording.mValues.empty() || inControlValue != mLastControlValue || mState == kState_Gliding;
}

}
