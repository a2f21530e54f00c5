#include <Component/Param/AutomationRecorder.h>
#include <algorithm>
#include <utility>

namespace CV {
namespace {

// A glide is over at these weights: its steps do not add up to exactly 1.
constexpr float kReadGlideEnd = 1e-6f;
constexpr float kTouchGlideEnd = 1e-5f;

float GetGlideStep(const AutomationRecorder::Settings& inSettings)
{
    const SInt64 frames = std::max<SInt64>(inSettings.mAutomatchTime.ToFrame64(inSettings.mFrameRate), 1);
    return static_cast<float>(inSettings.mBlockFrames / static_cast<double>(frames));
}

}

AutomationRecorder::AutomationRecorder(const Settings& inSettings, float inControlValue)
    : mIsSwitch(inSettings.mIsSwitch),
      mRecords(inSettings.mState == kState_LatchArmed || inSettings.mState == kState_TouchArmed ||
               inSettings.mState == kState_WriteArmed),
      mBlockDuration(inSettings.mBlockFrames, inSettings.mFrameRate),
      mGlideStep(GetGlideStep(inSettings)),
      mState(inSettings.mState),
      mLastControlValue(inControlValue),
      mRecording(MakeRecording())
{
}

AutomationRecording AutomationRecorder::MakeRecording() const
{
    AutomationRecording recording;
    recording.mBlockDuration = mBlockDuration;
    if (mRecords) {
        recording.mValues.reserve(kReservedBlocks);
        recording.mPasses.reserve(kReservedPasses);
    }
    return recording;
}

AutomationRecorder::Outcome AutomationRecorder::Process(const TickTime& inTime, float inControlValue,
                                                        float inAutomation)
{
    const std::lock_guard lock(mMutex);
    const Outcome outcome = Advance(inTime, inControlValue, inAutomation);
    if (mState == kState_LatchWriting || mState == kState_TouchWriting || mState == kState_WriteWriting)
        Record(inTime, outcome.mControlValue);
    return outcome;
}

AutomationRecorder::Outcome AutomationRecorder::Advance(const TickTime& inTime, float inControlValue,
                                                        float inAutomation)
{
    const bool hasMoved = inControlValue != mLastControlValue;
    const bool canGlide = mGlideStep != 0;
    const auto rejoinAutomation = [&](State inState) {
        ClosePass(inTime);
        mState = inState;
        return Outcome{mLastControlValue = inAutomation};
    };

    switch (mState) {
    case kState_Off: return {mLastControlValue = inControlValue};
    case kState_ReadStatic: return {mLastControlValue = inControlValue, hasMoved};
    case kState_LatchArmed: return {Follow(inControlValue, inAutomation, kState_LatchWriting)};
    case kState_TouchFollowing: return {Follow(inControlValue, inAutomation, kState_TouchWriting)};
    case kState_ReadFollowing: return {Follow(inControlValue, inAutomation, kState_ReadHeld)};
    case kState_TouchArmed:
        mReleased = hasMoved && mIsSwitch; // a switch is thrown, not held
        return {Follow(inControlValue, inAutomation, kState_TouchWriting)};

    case kState_WriteArmed: mState = kState_WriteWriting; break;
    case kState_LatchWriting:
    case kState_WriteWriting: break;

    case kState_ReadHeld:
        if (!std::exchange(mReleased, false)) break;
        if (mIsSwitch) mState = kState_ReadResync;
        else if (canGlide) BeginGlide(inControlValue, kState_ReadGliding);
        else return rejoinAutomation(kState_ReadFollowing);
        break;
    case kState_TouchWriting:
        if (!std::exchange(mReleased, false)) break;
        if (!mIsSwitch && !canGlide) return rejoinAutomation(kState_TouchFollowing);
        BeginGlide(inControlValue, mIsSwitch ? kState_TouchResync : kState_TouchGliding);
        Record(inTime, inControlValue);
        break;

    case kState_ReadGliding:
        if (hasMoved) {
            mState = kState_ReadHeld;
            break;
        }
        Glide(inAutomation);
        if (mGlideWeight <= kReadGlideEnd) mState = kState_ReadFollowing;
        return {mLastControlValue};
    case kState_TouchGliding:
        if (hasMoved) {
            mState = kState_TouchWriting;
            break;
        }
        Record(inTime, Glide(inAutomation));
        if (mGlideWeight < kTouchGlideEnd) {
            ClosePass(inTime);
            mState = kState_TouchFollowing;
        }
        return {mLastControlValue};

    case kState_ReadResync:
        if (inAutomation == inControlValue) return rejoinAutomation(kState_ReadFollowing);
        break;
    case kState_TouchResync:
        if (inAutomation == inControlValue) return rejoinAutomation(kState_TouchFollowing);
        Record(inTime, inControlValue);
        break;
    }
    return {inControlValue};
}

float AutomationRecorder::Follow(float inControlValue, float inAutomation, State inWhenMoved)
{
    if (inControlValue == mLastControlValue) return mLastControlValue = inAutomation;
    mState = inWhenMoved;
    return inControlValue;
}

void AutomationRecorder::BeginGlide(float inControlValue, State inState)
{
    mState = inState;
    mGlideFromValue = mLastControlValue = inControlValue;
    mGlideWeight = 1;
}

float AutomationRecorder::Glide(float inAutomation)
{
    mGlideWeight = std::max(mGlideWeight - mGlideStep, 0.0f);
    return mLastControlValue = (1 - mGlideWeight) * inAutomation + mGlideWeight * mGlideFromValue;
}

void AutomationRecorder::Record(const TickTime& inTime, float inValue)
{
    if (!mIsPassOpen) mRecording.mPasses.push_back({inTime, inTime, mRecording.mValues.size()});
    mIsPassOpen = true;
    mRecording.mValues.push_back(inValue);
    AutomationRecording::Pass& pass = mRecording.mPasses.back();
    ++pass.mValueCount;
    pass.mEnd += mBlockDuration;
}

void AutomationRecorder::ClosePass(const TickTime& inTime)
{
    if (!std::exchange(mIsPassOpen, false)) return;

    // When playback has jumped or looped meanwhile, the pass is as long as its values.
    AutomationRecording::Pass& pass = mRecording.mPasses.back();
    if (inTime >= pass.mEnd - mBlockDuration) pass.mEnd = std::min(pass.mEnd, inTime);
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

AutomationRecording AutomationRecorder::Take()
{
    AutomationRecording recording = MakeRecording();
    const std::lock_guard lock(mMutex);
    std::swap(recording, mRecording);
    mIsPassOpen = false;
    return recording;
}

bool AutomationRecorder::Rearm(float inControlValue)
{
    const std::lock_guard lock(mMutex);
    switch (mState) {
    case kState_TouchWriting: return true; // the user still holds the control
    case kState_WriteWriting: mState = kState_WriteArmed; return true;
    case kState_LatchWriting: mState = kState_LatchArmed; break;
    case kState_TouchFollowing:
    case kState_TouchGliding:
    case kState_TouchResync: mState = kState_TouchArmed; break;
    default: return false;
    }
    mLastControlValue = inControlValue;
    mIsPassOpen = false;
    return true;
}

bool AutomationRecorder::IsWriting(bool inHasPendingPasses) const
{
    const std::lock_guard lock(mMutex);
    if (mState == kState_LatchArmed || mState == kState_TouchArmed)
        return inHasPendingPasses || !mRecording.mPasses.empty();
    return mRecords && mState != kState_WriteArmed;
}

bool AutomationRecorder::IsMoving(float inControlValue) const
{
    const std::lock_guard lock(mMutex);
    return !mRecording.mValues.empty() || inControlValue != mLastControlValue || mState == kState_ReadGliding;
}

}
