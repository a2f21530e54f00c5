#pragma once
#include "AudioInputBufferSingleton.h"
#include <array>
#include <optional>

namespace CV {

/// Which captured frames have which place in a recording:
/// - What the renderer asks for gets the frames that have its times, by the times of their blocks.
/// - It goes on where it was as long as these about agree: the times of hosts are inexact, and drift.
/// - If several frames have a time, as in a loop, it is the one that is as late behind its request as the others were.
/// - A block in which the player stood is left out, since renderers ask ahead.
/// - What was asked for ahead is forgotten when the input goes on behind a jump of the player.
/// - What is asked for again is passed: each edit makes a new graph, which asks for the same again.
/// - What the input has missed is silent, since a device may be away for a while.
/// - What lies between two requests is recorded, since a slow renderer leaves some out.
/// - Where no block has the time, the next frame is taken: there are hosts that tell no times.
/// - A request waits for as long as the ring keeps its frames, since input comes in bursts, and a later block may tell more.
class RecordedRange {
public:
    /// What follows the captured input: its next block, another ring, or nothing.
    enum class Next { kBlock, kRing, kNothing };

    /// What is to be written next: captured frames that were asked for, silence for as many that the input has missed, or
    /// the rest of the input.
    enum class Kind { kAsked, kMissing, kRest };
    struct Piece {
        Kind mKind;
        std::size_t mTake;
        SInt64 mFirst, mEnd;
        TickTime mTime;  // of the first frame, by its block
        TickTime mStart; // for a take that begins with it
    };

    /// Notes a request. It allocates nothing.
    void Ask(const CapturedInput& inInput, const TickTime& inStart, const TickTime& inEnd, std::size_t inTake);

    /// No frame is in two recordings.
    void BeginBehind(const RecordedRange& inFormer) { mNextFrame = inFormer.mNextFrame; }

    /// Forgets what was asked for in a pre-roll whose length wasn't known then.
    void ForgetPreroll(const TickTime& inStart, const TickTime& inEnd);

    /// What is certain. The rest waits while the ring keeps it.
    std::optional<Piece> FindNext(const CapturedInput& inInput, Next inNext);

    /// What the renderer may still ask for, or has asked for in vain, before the ring goes.
    std::optional<Piece> FindRest(const CapturedInput& inInput, Next inNext) const;

    /// As many frames of the piece have been written. The input or its ring may not have had them.
    void Pass(const Piece& inPiece, SInt64 inNumFrames, const CapturedInput& inInput);

    /// Each captured frame that was asked for is written or still to be written. Otherwise the user must hear of it.
    bool IsWhole() const { return mIsWhole; }

    /// Has the next take go on with what one has refused. False: there is none.
    bool GoOnInNextTake();

private:
    class Search;
    struct Request {
        TickTime mStart, mEnd;
        SInt64 mCaptured; // how many frames had come when it was made
        std::size_t mTake;
        bool mIsBehindPause; // and not behind a jump: the renderer had waited
    };

    void Pop();

    /// Has the first request begin there. The input may have been away until then.
    void PassTime(const TickTime& inTime, const FrameRate& inRate, bool inHasCome = true);

    std::array<Request, 256> mRequests;
    std::size_t mNumRequests = 0;
    SInt64 mLastCaptured = 0;             // at the last request
    SInt64 mLastLength = 0;               // of that, in frames of the input
    SInt64 mMostEarly = 0, mMostLate = 0; // the input

    bool mHasBegun = false;
    bool mHasMissed = false; // some right before the next frame, which only the block's time can place
    std::size_t mTake = 0;   // that was written to
    SInt64 mNextFrame = 0;   // behind what was written, also by the former recording
    TickTime mNextTime;
    bool mIsWhole = true;
};

}
