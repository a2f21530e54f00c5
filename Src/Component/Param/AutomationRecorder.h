#pragma once
#include <CV/Core/Types.h>
#include <cstddef>
#include <mutex>
#include <vector>

namespace CV {

/// A stretch during which a control was recorded without a break: one value for each block. A switch is 0 or 1.
struct AutomationPass {
    TickTime mStart;
    std::vector<float> mValues;

    /// Whether it goes on where the pass before it was taken away, and the value that the control had there.
    bool mIsContinued = false;
    float mValueBefore = 0;
};

/// Decides, block by block of one render pass, whether the control of an audio parameter follows the automation or the
/// user, and records it. It knows no parameter: values go in and come out. Any thread may call it. Its lock is held for
/// the arithmetic of one block or for a swap, and the renderer's thread allocates nothing in it.
class AutomationRecorder {
public:
    enum Mode : SInt32 {
        kMode_Off,   // the control is the value
        kMode_Read,  // it follows the automation while the user lets it, and records nothing
        kMode_Latch, // it is recorded from the first move on
        kMode_Touch, // it is recorded while the user holds it, and on its way back to the automation
        kMode_Write, // it is recorded
    };

    struct Settings {
        Mode mMode = kMode_Off;
        bool mIsSwitch = false;
        UInt32 mBlockFrames = 0;
        FrameRate mFrameRate;
        TickTime mAutomatchTime; // in which a released control glides back to the automation
    };

    AutomationRecorder(const Settings& inSettings, float inControlValue);

    /// Takes one block, with the values that the control and the automation have at its time. Answers the value that
    /// the control gets.
    float Process(const TickTime& inTime, float inControlValue, float inAutomation);

    /// Tells what the control has been given, so that this does not count as the user's move.
    void SetLastControlValue(float inControlValue);
    float GetLastControlValue() const;

    /// The user has let go of the control.
    void Release();

    /// Hands over what has been recorded in a span. The rest stays, and so does everything when memory runs out. One
    /// thread at a time may call it.
    std::vector<AutomationPass> Take(const TickTime& inStart, const TickTime& inEnd);

    /// Takes back what the last Take has handed over. It needs no memory.
    void GiveBack(std::vector<AutomationPass>& ioPasses);

    /// Has latch wait for the next move of the control, and touch too unless the user holds it.
    void Rearm(float inControlValue);

    bool Records() const { return mMode > kMode_Read; }
    bool HasRecording() const;

    /// Whether the control may change with the next block, whatever the automation does.
    bool IsMoving(float inControlValue) const;

    TickTime GetBlockDuration() const { return mBlockDuration; }

private:
    enum State {
        kState_Following,
        kState_Held,
        kState_Gliding,
        kState_Waiting, // a switch cannot glide: it waits until the automation agrees with it
    };

    /// The values of all passes lie in one list, which is made before the render pass.
    struct Recording {
        struct Pass {
            TickTime mStart;
            std::size_t mFirstValue;
            bool mIsContinued;
            float mValueBefore;
        };
        std::vector<float> mValues;
        std::vector<Pass> mPasses;
    };

    // Recorded without an allocation: 12 minutes in blocks of 512 frames at 48 kHz. A flush makes room again.
    static constexpr std::size_t kReservedBlocks = 1 << 16;
    static constexpr std::size_t kReservedPasses = 1 << 10;

    Recording MakeRecording() const;
    float Advance(float inControlValue, float inAutomation);
    float Follow(float inAutomation);
    void Record(const TickTime& inTime, float inValue);
    void ReadRecording(); // moves mUnread to the end of mLeft

    const Mode mMode;
    const bool mIsSwitch;
    const TickTime mBlockDuration;
    const float mGlideStep; // by which mGlideWeight falls with each block

    mutable std::mutex mMutex;
    State mState;
    float mLastControlValue;
    float mGlideFromValue = 0;
    float mGlideWeight = 0;
    bool mReleased = false;
    Recording mRecording;
    TickTime mRecordedUntil = kTime_Min;
    float mLastRecordedValue = 0;
    Recording mUnread;                 // what Take has got from the renderer
    std::vector<AutomationPass> mLeft; // what has lain outside the spans that were taken
};

}
