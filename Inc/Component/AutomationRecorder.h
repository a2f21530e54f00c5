#pragma once
#include <CV/Core/Types.h>
#include <cstddef>
#include <mutex>
#include <vector>

namespace CV {
struct AutomationRecording {          // what the user did with a control
    std::vector<float> mValues;       // one for each block; a bool: 0 or 1
    std::vector<TickTime> mPassTimes; // start, end, start, end …; an odd number: the last pass goes on
};
class AutomationRecorder { // one render pass of an audio parameter; its RenderingMembers
public:
    enum State : SInt32 {
        kState_Off = 1,
        kState_LatchArmed,
        kState_LatchWriting,
        kState_ReadStatic,
        kState_TouchArmed,
        kState_TouchWriting,
        kState_TouchFollowing,
        kState_ReadFollowing,
        kState_ReadHeld,
        kState_ReadGliding,
        kState_TouchGliding,
        kState_WriteArmed,
        kState_WriteWriting,
        kState_ReadResync,
        kState_TouchResync
    };
    AutomationRecorder(State inState, bool inIsBool, float inControlValue, UInt32 inBlockFrames,
                       const FrameRate& inFrameRate, float inAutomatchTime);
    float Process(const TickTime& inTime, float inControlValue,
                  float inAutomation); // one block, on the renderer's thread: the value that the control gets
    void Release();                    // any thread: the user has let go of the control
    AutomationRecording
    Take(bool inFlush, float inControlValue); // so far. A flush ends its passes; the next begins when the control moves
    State GetState() const;
    bool IsWriting(bool inHasPendingPasses) const;

private:
    static constexpr std::size_t kReservedBlocks =
        1 << 16;               // values are recorded without allocation up to here: 12 minutes in blocks of 512
    mutable std::mutex mMutex; // held for the arithmetic of one block, or for a swap
    AutomationRecording mRecording;
};
}
