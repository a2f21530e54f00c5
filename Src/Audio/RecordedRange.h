#pragma once
#include "AudioInputBufferSingleton.h"
#include <algorithm>
#include <cstdlib>

namespace CV {

/// Which captured frames the renderer of a recording has asked for. It asks on and on, and the input captures on and on,
/// so that one frame that is known tells all others, whatever the player jumps to and however late the input comes. Only
/// a player that goes on without the track, and clocks that drift, change that: then the times of the input tell it anew.
class RecordedRange {
public:
    struct Request {
        TickTime mTime;  // on the time line
        TickTime mAsked; // for how long the renderer had asked before
    };

    bool IsAsked() const { return mAsked != qelmediatypes::kTime_Zero; }

    /// The renderer asks for a stretch of the time line, maybe before its input comes.
    Request Ask(const CapturedInput& inInput, const TickTime& inStart, const TickTime& inEnd)
    {
        const Request request{inStart, mAsked};
        if (!IsAsked()) {
            mKnownFrame = inInput.GetEndFrame(); // unless it has come already
            if (inInput.mNumCaptured != 0) mMostEarly = inEnd - inStart + TickTime(inInput.mBlockSize, inInput.mRate);
        } else if (inStart != mAskedEnd) {
            mHasJumped = true;
        }
        mAsked += inEnd - inStart;
        mAskedEnd = inEnd;
        return request;
    }

    /// Keeps up with the input after a request, when all before it have been found.
    void Follow(const CapturedInput& inInput)
    {
        const SInt64 endFrame = GetEndFrame(inInput);
        if (std::abs(inInput.GetFrameAt(mAskedEnd) - endFrame) <= inInput.mBlockSize / 4)
            Know({mAskedEnd, mAsked}, inInput);
        else if (endFrame < inInput.mFirstFrame) Know({inInput.mTime, mAsked}, inInput);
    }

    /// Whether the input has come to a request, which GetFrame then tells. It may still have the times from before a jump,
    /// so this can wait while the ring keeps what has come since. Without inMayWait nothing more comes: a recording whose
    /// first request has not been reached by then has no sound.
    bool Find(const Request& inRequest, const CapturedInput& inInput, bool inMayWait)
    {
        if (!mIsKnown) mKnownFrame = inInput.PassGap(mKnownFrame);
        const SInt64 frame = inInput.GetFrameAt(inRequest.mTime);
        const SInt64 expectedFrame = GetFrame(inRequest.mAsked, inInput);
        const SInt64 oldestFrame = inInput.GetOldestFrame();
        const SInt64 neededFrame = !mIsKnown && frame >= oldestFrame ? std::min(frame, expectedFrame) : expectedFrame;
        const bool waits = inMayWait && inInput.Keeps(neededFrame);
        bool isPossible = frame >= GetFrame(inRequest.mAsked - mMostEarly, inInput);
        // The first request may also have come long before the input, or after it.
        if (!mIsKnown && !mHasJumped && (!waits || mMostEarly == qelmediatypes::kTime_Zero))
            isPossible = frame >= oldestFrame - kLongestInputGap.ToFrame64(inInput.mRate);
        if (isPossible && frame < inInput.GetEndFrame()) Know(inRequest, inInput);
        else if (waits || expectedFrame >= inInput.GetEndFrame() || (!mIsKnown && !inMayWait)) return false;
        mIsKnown = true;
        return true;
    }

    /// What follows in the next ring may have another rate.
    void EndRing(const CapturedInput& inInput)
    {
        mKnownAsked = mKnownAsked.AddFrames(inInput.GetEndFrame() - mKnownFrame, inInput.mRate);
        mKnownFrame = inInput.GetEndFrame();
    }

    SInt64 GetFrame(const TickTime& inAsked, const CapturedInput& inInput) const
    {
        return mKnownFrame + CapturedInput::CountFrames(inAsked - mKnownAsked, inInput.mRate);
    }
    SInt64 GetEndFrame(const CapturedInput& inInput) const { return GetFrame(mAsked, inInput); }

private:
    void Know(const Request& inRequest, const CapturedInput& inInput)
    {
        mKnownFrame = inInput.mFirstFrame;
        mKnownAsked = inRequest.mAsked + (inInput.mTime - inRequest.mTime);
        mMostEarly = TickTime(inInput.mBlockSize / 4, inInput.mRate); // a host's times may be a few frames off
    }

    TickTime mAsked, mAskedEnd; // for how long, and up to where on the time line
    bool mHasJumped = false;
    bool mIsKnown = false;
    SInt64 mKnownFrame = 0; // the one that is asked for at mKnownAsked
    TickTime mKnownAsked;
    TickTime mMostEarly; // by how much a frame can come before the expected one; zero: nobody has captured yet
};

}
