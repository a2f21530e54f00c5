#pragma once
#include <CV/Core/Types.h>
#include <cstddef>
#include <mutex>
#include <vector>

namespace CV {

/// What the user did with a control: one value for each block of each pass. A switch is 0 or 1.
struct AutomationRecording {
    /// A stretch during which the control was recorded without a break.
    struct Pass {
        TickTime mStart, mEnd;
        std::size_t mFirstValue = 0;
        std::size_t mValueCount = 0;
    };

    std::vector<float> mValues;
    std::vector<Pass> mPasses;
    TickTime mBlockDuration;
};

/// Decides, block by block of one render pass, whether the control of an audio parameter follows the automation or the
/// user, and records it. It knows no parameter: values go in and come out. Any thread may call it. Its lock is held for
/// the arithmetic of one block or for a swap, and the renderer's thread allocates nothing in it.
class AutomationRecorder {
public:
    enum State : SInt32 {
        kState_Off = 1,
        kState_LatchArmed,
        kState_LatchWriting,
        kState_ReadStatic, // there are no keyframes: the control is the value
        kState_TouchArmed,
        kState_TouchWriting,
        kState_TouchFollowing,
        kState_ReadFollowing,
        kState_ReadHeld,
        kState_ReadGliding,
        kState_TouchGliding,
        kState_WriteArmed,
        kState_WriteWriting,
        kState_ReadResync, // a switch cannot glide: it waits until the automation agrees with it
        kState_TouchResync,
    };

    struct Settings {
        State mState = kState_Off;
        bool mIsSwitch = false;
        UInt32 mBlockFrames = 0;
        FrameRate mFrameRate;
        TickTime mAutomatchTime; // in which a released control glides back to the automation
    };

    /// What the parameter has to do after a block.
    struct Outcome {
        float mControlValue;
        bool mIsNewStartValue = false;
    };

    AutomationRecorder(const Settings& inSettings, float inControlValue);

    /// Takes one block, with the values that the control and the automation have at its time.
    Outcome Process(const TickTime& inTime, float inControlValue, float inAutomation);

    /// Tells what the control has made of the value that it was given, so that this does not count as the user's move.
    void SetLastControlValue(float inControlValue);
    float GetLastControlValue() const;

    /// The user has let go of the control.
    void Release();

    /// Hands over what has been recorded. A pass that is under way ends, and goes on as a new one.
    AutomationRecording Take();

    /// Has latch and touch wait for the next move of the control. False: nothing was being recorded.
    bool Rearm(float inControlValue);

    /// inHasPendingPasses tells whether passes have been flushed, and not yet written.
    bool IsWriting(bool inHasPendingPasses) const;

    /// Whether the control may change with the next block, whatever the automation does.
    bool IsMoving(float inControlValue) const;

private:
    // Recorded without an allocation: 12 minutes in blocks of 512 frames at 48 kHz. A flush makes room again.
    static constexpr std::size_t kReservedBlocks = 1 << 16;
    static constexpr std::size_t kReservedPasses = 1 << 10;

    AutomationRecording MakeRecording() const;
    Outcome Advance(const TickTime& inTime, float inControlValue, float inAutomation);
    float Follow(float inControlValue, float inAutomation, State inWhenMoved);
    void BeginGlide(float inControlValue, State inState);
    float Glide(float inAutomation);
    void Record(const TickTime& inTime, float inValue);
    void ClosePass(const TickTime& inTime);

    const bool mIsSwitch;
    const bool mRecords;
    const TickTime mBlockDuration;
    const float mGlideStep; // by which mGlideWeight falls with each block

    mutable std::mutex mMutex;
    State mState;
    float mLastControlValue;
    float mGlideFromValue = 0;
    float mGlideWeight = 0;
    bool mReleased = false;
    bool mIsPassOpen = false;
    AutomationRecording mRecording;
};

}
