#pragma once
#include "AudioInputBufferSingleton.h"
#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <utility>

namespace CV {

/// Which captured frames the renderer of a recording has asked for. Each request is looked up by itself: it wants the
/// frame that has its time, by the times of the blocks. If several have, it is the one that the capture was nearest to
/// when the renderer asked, since the input is late or early by about the same all the time.
class RecordedRange {
public:
    /// What is to be written next: captured frames that were asked for, silence for as many that the input has missed, or
    /// captured frames between two requests.
    enum class Kind { kAsked, kMissing, kBetween };
    struct Piece {
        std::size_t mTake;
        SInt64 mFirst, mEnd;
        TickTime mTime, mEndTime;
        Kind mKind;
    };

    /// Notes a request. It allocates nothing. False: too many wait, and the first is lost.
    bool Ask(const CapturedInput& inInput, const TickTime& inStart, const TickTime& inEnd, std::size_t inTake)
    {
        const SInt64 captured = inInput.GetEndFrame();
        const SInt64 numAlone = captured - std::exchange(mLastCaptured, captured);
        const bool isFull = mNumRequests == mRequests.size();
        if (mNumRequests != 0) {
            Request& last = mRequests[mNumRequests - 1];
            const SInt64 mostAlone = 2 * inInput.mBlockSize + (inEnd - inStart).ToFrame64(inInput.mRate);
            if (last.mEnd == inStart && last.mTake == inTake && (isFull || numAlone <= mostAlone)) {
                last.mEnd = inEnd;
                return true;
            }
        }
        if (isFull) Pop();
        mRequests[mNumRequests++] = {inStart, inEnd, captured, inTake};
        return !isFull;
    }

    /// What follows the captured input: its next block, another ring, or nothing.
    enum class Next { kBlock, kRing, kNothing };

    /// What is certain. The rest waits while the ring keeps it.
    std::optional<Piece> FindNext(const CapturedInput& inInput, Next inNext)
    {
        if (mNumRequests == 0 || inInput.mNumCaptured == 0) return {};
        const Request& request = mRequests[0];
        if (request.mStart < mAheadStart || request.mStart >= mAheadEnd) mAheadEnd = mAheadStart;
        else return Piece{request.mTake, mNextFrame, mNextFrame, request.mStart, mAheadEnd, Kind::kAsked};
        const std::optional<Place> place = FindPlace(inInput);
        // The time of a jump is inexact.
        if (!place && mNextFrame < inInput.GetEndFrame() && mNumRequests > 1 && request.mStart == mNextTime &&
            mRequests[1].mStart != request.mEnd &&
            (request.mEnd - request.mStart).ToFrame64(inInput.mRate) < inInput.mBlockSize / 4)
            return Piece{request.mTake, mNextFrame, mNextFrame, request.mStart, request.mEnd, Kind::kAsked};
        if (inNext == Next::kBlock && MayWait(place, inInput)) return {};
        return place ? GoOnAt(*place, inInput) : Guess(inInput, inNext);
    }

    /// As many frames of the piece have been written.
    void Pass(const Piece& inPiece, SInt64 inNumFrames, const FrameRate& inRate)
    {
        const bool isWhole = inNumFrames == inPiece.mEnd - inPiece.mFirst;
        if (inPiece.mKind != Kind::kMissing) mNextFrame = inPiece.mFirst + inNumFrames;
        mNextTime = isWhole ? inPiece.mEndTime : inPiece.mTime.AddFrames(inNumFrames, inRate);
        mHasBegun = true;
        if (inPiece.mKind == Kind::kBetween || mNextTime <= mRequests[0].mStart) return;
        Request& request = mRequests[0];
        request.mCaptured += (mNextTime - request.mStart).ToFrame64(inRate);
        request.mStart = mNextTime;
        if (request.mStart >= request.mEnd) Pop();
    }

    /// Has the next take go on with what one has refused. False: there is none.
    bool GoOnInNextTake()
    {
        const std::size_t take = mRequests[0].mTake;
        const auto end = mRequests.begin() + mNumRequests;
        const auto next = std::find_if(mRequests.begin(), end, [&](const Request& r) { return r.mTake != take; });
        if (next == end) return false;
        for (auto request = mRequests.begin(); request != next; ++request) request->mTake = next->mTake;
        return true;
    }

    /// The ring goes. What the renderer may still ask for is written with what it has asked for.
    std::optional<Piece> FindAhead(const CapturedInput& inInput)
    {
        const SInt64 end = inInput.GetEndFrame();
        if (!mHasBegun || mNextFrame >= end || end - mLastCaptured > kMoment * inInput.mBlockSize ||
            mNextFrame < inInput.GetOldestFrame())
            return {};
        if (mAheadEnd == mAheadStart) mAheadStart = mNextTime;
        mAheadEnd = mNextTime.AddFrames(end - mNextFrame, inInput.mRate);
        return Piece{mTake, mNextFrame, end, mNextTime, mAheadEnd, Kind::kBetween};
    }

private:
    static constexpr SInt64 kMoment = 4; // blocks

    struct Request {
        TickTime mStart, mEnd;
        SInt64 mCaptured; // how many frames had come when it was made
        std::size_t mTake;
    };
    struct Place {
        SInt64 mFrame;
        SInt64 mBlockEnd; // so far, the times are known
    };

    void Pop() { std::move(mRequests.begin() + 1, mRequests.begin() + mNumRequests--, mRequests.begin()); }

    /// By how much a frame is later or earlier than any was so far.
    SInt64 GetDistance(SInt64 inFrame) const
    {
        const SInt64 late = inFrame - mRequests[0].mCaptured;
        return std::max({late - mMostLate, mMostEarly - late, SInt64{0}});
    }

    /// The end of what was asked for without a jump.
    TickTime GetAskedEnd() const
    {
        TickTime end = mRequests[0].mEnd;
        for (std::size_t index = 1; index < mNumRequests && mRequests[index].mStart == end; ++index)
            end = mRequests[index].mEnd;
        return end;
    }

    /// By how many frames the time goes on from a block to the next.
    static SInt64 CountPlayed(const CapturedInput& inInput, UInt32 inAge)
    {
        return CapturedInput::CountFrames(inInput.GetTime(inAge - 1) - inInput.GetTime(inAge), inInput.mRate);
    }

    /// Whether the player stood while a block came.
    static bool IsStand(const CapturedInput& inInput, UInt32 inAge)
    {
        return inAge != 0 && inAge < inInput.mNumCaptured &&
               std::abs(CountPlayed(inInput, inAge)) < inInput.mBlockSize / 4;
    }

    /// Whether the time of a block holds for a frame in it, or in the one before. While the player stands, it doesn't.
    static bool HoldsFor(SInt64 inFrame, const CapturedInput& inInput, UInt32 inAge)
    {
        const SInt64 first = inInput.GetFirstFrame(inAge);
        if (inAge == 0 || inFrame < first) return !IsStand(inInput, inAge);
        const SInt64 numPlayed = CountPlayed(inInput, inAge);
        if (IsStand(inInput, inAge + 1)) return numPlayed > inInput.mBlockSize * 3 / 4;
        return inFrame < first + numPlayed || !(IsStand(inInput, inAge) || IsStand(inInput, inAge - 1));
    }

    /// The frame that has the time of the first request. It may be about to come, or the input has missed it and the
    /// frame would lie before the next one.
    std::optional<Place> FindPlace(const CapturedInput& inInput) const
    {
        std::optional<Place> best;
        std::optional<SInt64> later;
        const Request& request = mRequests[0];
        const SInt64 size = inInput.mBlockSize;
        const TickTime askedEnd = GetAskedEnd();
        for (UInt32 age = 0; age < inInput.mNumCaptured; ++age) {
            const SInt64 first = inInput.GetFirstFrame(age), end = first + size;
            if (mHasBegun && end <= mNextFrame) break;
            const SInt64 frame =
                first + CapturedInput::CountFrames(request.mStart - inInput.GetTime(age), inInput.mRate);
            const bool isOldest = age + 1 == inInput.mNumCaptured || (mHasBegun && first <= mNextFrame);
            const bool hasMissed = isOldest && inInput.GetTime(age) < askedEnd;
            // The player may have jumped within the block before.
            if ((frame <= first - size && !hasMissed) || frame >= end) continue;
            if (!HoldsFor(frame, inInput, age)) continue;
            if (later && *later - frame <= size && (!mHasBegun || std::abs(frame - mNextFrame) >= size / 4)) continue;
            later = frame;
            if (!best || GetDistance(frame) <= GetDistance(best->mFrame)) best = Place{frame, end};
        }
        return best;
    }

    bool GoesOn(const CapturedInput& inInput) const
    {
        return mHasBegun && mNextFrame - mRequests[0].mCaptured >= mMostEarly - 2 * SInt64{inInput.mBlockSize};
    }

    bool MayWait(const std::optional<Place>& inPlace, const CapturedInput& inInput) const
    {
        if (!inPlace)
            return (GoesOn(inInput) ? mNextFrame : mRequests[0].mCaptured + mMostLate) >= inInput.GetFirstKeptFrame();
        const SInt64 distance = GetDistance(inPlace->mFrame);
        const bool isKept = inPlace->mFrame >= inInput.GetFirstKeptFrame() ||
                            distance > std::max<SInt64>(inInput.mNumBlocks * 3 / 4, 3) * inInput.mBlockSize;
        return isKept && (inPlace->mBlockEnd == inInput.GetEndFrame() || distance > GetDistance(inInput.GetEndFrame()));
    }

    std::optional<Piece> GoOnAt(const Place& inPlace, const CapturedInput& inInput)
    {
        const Request& request = mRequests[0];
        const SInt64 captured = inInput.GetEndFrame();
        const SInt64 numLeftOut = CapturedInput::CountFrames(request.mStart - mNextTime, inInput.mRate);
        const SInt64 numInexact = inInput.mBlockSize / 4;
        SInt64 frame = inPlace.mFrame;
        if (mHasBegun) {
            if (std::abs(frame - mNextFrame - numLeftOut) < numInexact) frame = mNextFrame + numLeftOut;
            else if (std::abs(frame - mNextFrame) < numInexact) frame = mNextFrame;
        }
        if (mHasBegun && frame < mNextFrame && numLeftOut == 0) return MakeMissing(mNextFrame - frame, inInput);
        const SInt64 numBetween = frame - mNextFrame;
        const bool hasLeftOut =
            mHasBegun && numLeftOut != 0 &&
            (numBetween <= kMoment * inInput.mBlockSize || (request.mTake == mTake && numBetween == numLeftOut));
        if (!hasLeftOut && frame >= captured) return {};
        if (!hasLeftOut) mNextFrame = frame;
        const TickTime time = request.mStart.AddFrames(mNextFrame - frame, inInput.mRate);
        if (hasLeftOut && mNextFrame < frame) {
            const SInt64 end = std::min(frame, captured);
            if (mNextFrame >= end) return {};
            return Piece{mTake,         mNextFrame, end, time, request.mStart.AddFrames(end - frame, inInput.mRate),
                         Kind::kBetween};
        }
        mMostEarly = std::min(mMostEarly, frame - request.mCaptured);
        mMostLate = std::max(mMostLate, frame - request.mCaptured);
        mTake = request.mTake;
        const SInt64 askedEnd =
            inPlace.mFrame + CapturedInput::CountFrames(request.mEnd - request.mStart, inInput.mRate);
        const bool isWhole = askedEnd <= inPlace.mBlockEnd;
        const SInt64 end = std::max(mNextFrame, isWhole ? askedEnd : inPlace.mBlockEnd);
        return Piece{mTake,
                     mNextFrame,
                     end,
                     time,
                     isWhole ? request.mEnd : request.mStart.AddFrames(end - inPlace.mFrame, inInput.mRate),
                     Kind::kAsked};
    }

    Piece MakeMissing(SInt64 inNumFrames, const CapturedInput& inInput)
    {
        const Request& request = mRequests[0];
        const SInt64 numAsked = CapturedInput::CountFrames(request.mEnd - request.mStart, inInput.mRate);
        const SInt64 numFrames = std::min(inNumFrames, numAsked);
        mTake = request.mTake;
        return {mTake,
                0,
                numFrames,
                request.mStart,
                numFrames == numAsked ? request.mEnd : request.mStart.AddFrames(numFrames, inInput.mRate),
                Kind::kMissing};
    }

    /// No block has the time that was asked for.
    std::optional<Piece> Guess(const CapturedInput& inInput, Next inNext)
    {
        const Request& request = mRequests[0];
        const SInt64 expected = std::max(GoesOn(inInput) ? mNextFrame : request.mCaptured, inInput.GetOldestFrame());
        if (expected >= inInput.GetEndFrame()) return {};
        const auto age = static_cast<UInt32>((inInput.GetEndFrame() - 1 - expected) / inInput.mBlockSize);
        const TickTime time = inInput.GetTime(age).AddFrames(expected - inInput.GetFirstFrame(age), inInput.mRate);
        const bool tellsTimes = inInput.mNumCaptured == 1 || inInput.GetTime(0) != inInput.GetTime(1);
        if (tellsTimes && inNext == Next::kRing) return {};
        const TickTime ahead = time - request.mStart;
        if (tellsTimes && (!GoesOn(inInput) || request.mStart == mNextTime) && ahead > qelmediatypes::kTime_Zero &&
            ahead < kLongestInputGap)
            return MakeMissing(CapturedInput::CountFrames(ahead, inInput.mRate), inInput);
        // It is about to come there. What lies before is left out for a moment.
        const TickTime distance = request.mStart - inInput.mTime;
        if (tellsTimes && distance > qelmediatypes::kTime_Zero && distance < kLongestInputGap) {
            if (!GoesOn(inInput)) return {};
            const SInt64 end = inInput.GetEndFrame();
            return Piece{mTake,         expected, end, mNextTime, mNextTime.AddFrames(end - expected, inInput.mRate),
                         Kind::kBetween};
        }
        mNextFrame = expected;
        mTake = request.mTake;
        const SInt64 numAsked = CapturedInput::CountFrames(request.mEnd - request.mStart, inInput.mRate);
        const SInt64 numFrames = std::min(numAsked, inInput.GetEndFrame() - expected);
        return Piece{mTake,
                     expected,
                     expected + numFrames,
                     request.mStart,
                     numFrames == numAsked ? request.mEnd : request.mStart.AddFrames(numFrames, inInput.mRate),
                     Kind::kAsked};
    }

    std::array<Request, 256> mRequests;
    std::size_t mNumRequests = 0;
    SInt64 mLastCaptured = 0; // at the last request
    SInt64 mMostEarly = 0, mMostLate = 0;

    bool mHasBegun = false;
    SInt64 mNextFrame = 0; // behind what was written
    TickTime mNextTime;
    std::size_t mTake = 0;

    TickTime mAheadStart, mAheadEnd;
};

}
