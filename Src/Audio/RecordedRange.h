#pragma once
#include "AudioInputBufferSingleton.h"
#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

namespace CV {

/// Which captured frames a recording has. They are numbered on and on, and it has one range of them: it begins where
/// the renderer has asked first, and every request moves its end on. Jumps of the player, new graphs and new rings make
/// no hole in it. What is written leaves it at its front, so that each frame is written once, and in order.
class RecordedRange {
public:
    bool IsAsked() const { return mStart || mNextFrame; }

    /// The renderer asks for a stretch of the time line, maybe before its input comes.
    void Ask(const CapturedInput& inInput, const TickTime& inStart, const TickTime& inEnd)
    {
        if (!IsAsked()) {
            mStart = mAskedEnd = inStart;
            mFirstAskedFrame = mEndFrame = inInput.GetEndFrame();
        }
        if (!inInput.mBuffer) return;
        // As in the numbers of the input, a short step forward leaves something out, and sound goes on behind a jump.
        if (inStart < mAskedEnd || inStart - mAskedEnd > kLongestInputGap) mAskedEnd = inStart;
        mEndFrame += inEnd.ToFrame64(inInput.mRate) - mAskedEnd.ToFrame64(inInput.mRate);
        mAskedEnd = inEnd;
        if (!mNextFrame) return;

        // The clocks of player and input drift, and the player may have been without this track.
        const SInt64 endByTime = inInput.GetFrameAt(inEnd);
        if (std::abs(endByTime - mEndFrame) < inInput.mBlockSize) mEndFrame = endByTime;
        mEndFrame = std::max(mEndFrame, inInput.mFirstFrame);
    }

    /// Nobody will ask for the rest of what has come. Without inWholeBlock, a request may have ended in the last block.
    void AskForRest(const CapturedInput& inInput, bool inWholeBlock)
    {
        FindStart(inInput, /*inMayWait=*/false);
        const bool endsInBlock = mEndFrame > inInput.mFirstFrame && !inWholeBlock;
        // If the ring has gone round since the last request, the player was without this track.
        if (!endsInBlock && mEndFrame >= inInput.GetOldestFrame())
            mEndFrame = std::max(mEndFrame, inInput.GetEndFrame());
    }

    /// Finds the first frame once it has come. The input may still have the times from before a jump, so this can wait
    /// while the ring keeps all that has come since the first request.
    void FindStart(const CapturedInput& inInput, bool inMayWait)
    {
        if (!mStart || mNextFrame) return;
        const SInt64 oldestFrame = inInput.GetOldestFrame();
        const SInt64 firstAskedFrame = std::max(mFirstAskedFrame, oldestFrame);
        const bool waits = inMayWait && 2 * (inInput.GetEndFrame() - firstAskedFrame) < inInput.GetRingSize();
        const SInt64 mostSilence = waits ? 0 : kLongestInputGap.ToFrame64(inInput.mRate);
        const SInt64 frame = inInput.GetFrameAt(*mStart);
        const bool hasCome = frame < inInput.GetEndFrame() && frame + mostSilence >= oldestFrame;
        if (waits && !hasCome) return;
        mNextFrame = hasCome ? frame : firstAskedFrame;
        mEndFrame += *mNextFrame - mFirstAskedFrame;
    }

    /// Answers the time of the next frame, with which a file begins. Only the first file has silence for what is lost.
    TickTime BeginFile(const CapturedInput& inInput)
    {
        if (mStart) return *std::exchange(mStart, std::nullopt);
        mNextFrame = std::max(*mNextFrame, inInput.GetOldestFrame());
        return std::max(inInput.GetTimeOf(*mNextFrame), qelmediatypes::kTime_Zero);
    }

    /// Whether something has come that is to be written: from the next frame to the end frame.
    bool HasFrames(const CapturedInput& inInput) const { return mNextFrame && *mNextFrame < GetEndFrame(inInput); }
    SInt64 GetNextFrame() const { return *mNextFrame; }
    SInt64 GetEndFrame(const CapturedInput& inInput) const { return std::min(mEndFrame, inInput.GetEndFrame()); }
    void SetNextFrame(SInt64 inFrame) { mNextFrame = inFrame; }

private:
    std::optional<TickTime> mStart;   // where the renderer has asked first, until a file begins there
    SInt64 mFirstAskedFrame = 0;      // the first one that came afterwards
    std::optional<SInt64> mNextFrame; // once the start is found
    SInt64 mEndFrame = 0;             // until then, as if the first asked frame were the start
    TickTime mAskedEnd;
};

}
