#pragma once
#include "AudioInputBufferSingleton.h"
#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <utility>

namespace CV {

/// Which captured frames the renderer of a recording has asked for. Each request is looked up by itself: it wants the
/// frame that has its time, by the times of the blocks. If several have, it is the first one behind the former request.
/// Before that, and when the input has gone on alone since, it is the one that the capture was nearest to when the renderer
/// asked: the input is late or early by about the same all the time. Where that frame lies about where the former request
/// ended, the recording goes on there: the times of a host are inexact, and drift.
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
    void Ask(const CapturedInput& inInput, const TickTime& inStart, const TickTime& inEnd, std::size_t inTake)
    {
        const SInt64 size = inInput.mBlockSize, numWaited = inInput.GetEndFrame() - mLastCaptured - mLastLength;
        mLastCaptured = inInput.GetEndFrame();
        mLastLength = (inEnd - inStart).ToFrame64(inInput.mRate);
        bool isBehindPause = false;
        if (mNumRequests != 0) {
            Request& last = mRequests[mNumRequests - 1];
            if (last.mEnd == inStart && last.mTake == inTake) {
                last.mEnd = inEnd;
                return;
            }
            // Input that comes in bursts looks like a wait, too. Then the player may have jumped back by a block.
            const SInt64 numAskedAgain = (last.mEnd - inStart).ToFrame64(inInput.mRate);
            isBehindPause = numWaited >= size && std::abs(numAskedAgain - size) > size / 4;
        }
        if (mNumRequests == mRequests.size()) {
            mIsWhole = false;
            Pop();
        }
        mRequests[mNumRequests++] = {inStart, inEnd, mLastCaptured, inTake, isBehindPause};
    }

    /// No frame is in two recordings.
    void BeginBehind(const RecordedRange& inFormer) { mNextFrame = inFormer.mNextFrame; }

    /// Forgets what was asked for in a pre-roll whose length wasn't known then.
    void ForgetPreroll(const TickTime& inStart, const TickTime& inEnd)
    {
        while (mNumRequests != 0 && mRequests[0].mStart >= inStart && mRequests[0].mStart < inEnd)
            if (mRequests[0].mEnd <= inEnd) Pop();
            else mRequests[0].mStart = inEnd;
    }

    /// What is certain. The rest waits while the ring keeps it.
    std::optional<Piece> FindNext(const CapturedInput& inInput, Next inNext)
    {
        bool isBehindStop = false;
        while (mNumRequests != 0 && inInput.mNumCaptured != 0) {
            // What is left may be less than a frame, also because the input has a lower rate than the renderer.
            if (CountAsked(inInput) <= 0) {
                Pop();
                continue;
            }
            if (PassRest(inInput)) continue;
            const std::optional<Place> place = FindPlace(inInput);
            if (const SInt64 numRecorded = place ? 0 : CountRecorded(inInput); numRecorded > 0) {
                PassTime(mRequests[0].mStart.AddFrames(numRecorded, inInput.mRate), inInput.mRate);
                continue;
            }
            // What has no place yet is behind the stop if the request before it is.
            if (place) isBehindStop = inNext != Next::kBlock && IsBehindStop(*place, inInput);
            if (isBehindStop && inNext == Next::kRing) {
                GoOnInNextRing(inInput);
                return {};
            }
            if ((isBehindStop && mHasBegun) || IsInVain(place, inInput)) {
                Pop();
                continue;
            }
            if (inNext == Next::kBlock && MayWait(place, inInput)) return {};
            const std::optional<Piece> piece = place ? GoOnAt(*place, inInput) : Guess(inInput, inNext);
            if (!piece || piece->mFirst != piece->mEnd) return piece;
            Pass(*piece, 0, inInput);
        }
        return {};
    }

    /// What the renderer may still ask for, or has asked for in vain, before the ring goes.
    std::optional<Piece> FindRest(const CapturedInput& inInput, Next inNext) const
    {
        const SInt64 end = inInput.GetEndFrame();
        const bool goesOn = mNumRequests != 0
                                ? GoesOn(inInput)
                                : inNext == Next::kRing && end - mLastCaptured <= kMoment * SInt64{inInput.mBlockSize};
        if (!mHasBegun || !goesOn || mNextFrame >= end || mNextFrame < inInput.GetOldestFrame()) return {};
        return Piece{Kind::kRest, mTake, mNextFrame, end, mNextTime, mNextTime};
    }

    /// As many frames of the piece have been written. The input or its ring may not have had them.
    void Pass(const Piece& inPiece, SInt64 inNumFrames, const CapturedInput& inInput)
    {
        const FrameRate& rate = inInput.mRate;
        const SInt64 oldest = inInput.GetOldestFrame();
        const bool isSilent = inPiece.mKind == Kind::kMissing || inPiece.mFirst < oldest;
        if (isSilent && (mHasBegun || inInput.mRingStart < oldest)) mIsWhole = false;
        mHasBegun = true;
        mHasMissed = inPiece.mKind == Kind::kMissing;
        if (!mHasMissed) mNextFrame = inPiece.mFirst + inNumFrames;
        mNextTime = inPiece.mTime.AddFrames(inNumFrames, rate);
        if (inPiece.mKind == Kind::kRest) return;
        mRestStart = mNextTime;
        if (mNextTime > mRequests[0].mStart) PassTime(mNextTime, rate, /*inHasCome=*/!mHasMissed);
    }

    /// Each captured frame that was asked for is written or still to be written. Otherwise the user must hear of it.
    bool IsWhole() const { return mIsWhole; }

    /// Has the next take go on with what one has refused. False: there is none.
    bool GoOnInNextTake()
    {
        const std::size_t take = mRequests[0].mTake;
        if (mRequests[mNumRequests - 1].mTake == take) return false;
        for (Request* request = &mRequests[0]; request->mTake == take; ++request) ++request->mTake;
        return true;
    }

private:
    static constexpr SInt64 kMoment = 3; // blocks

    struct Request {
        TickTime mStart, mEnd;
        SInt64 mCaptured; // how many frames had come when it was made
        std::size_t mTake;
        bool mIsBehindPause; // and not behind a jump: the renderer had waited
    };
    struct Place {
        SInt64 mFrame;
        SInt64 mBlockEnd; // the time that tells it holds up to there
    };

    void Pop() { std::move(mRequests.begin() + 1, mRequests.begin() + mNumRequests--, mRequests.begin()); }

    void PassTime(const TickTime& inTime, const FrameRate& inRate, bool inHasCome = true)
    {
        Request& request = mRequests[0];
        // No more can have come than when the renderer asked next: the input may have been away.
        const SInt64 mostCaptured = mNumRequests > 1 ? mRequests[1].mCaptured : mLastCaptured;
        const SInt64 numPassed = inHasCome ? (inTime - request.mStart).ToFrame64(inRate) : 0;
        request.mCaptured = std::min(request.mCaptured + numPassed, std::max(request.mCaptured, mostCaptured));
        request.mStart = inTime;
    }

    /// Passes what the renderer asks for only now, but was written when its ring went. If the input has gone on alone
    /// since, the player stood there.
    bool PassRest(const CapturedInput& inInput)
    {
        const Request& request = mRequests[0];
        const SInt64 numLeft = (mNextTime - mRestStart).ToFrame64(inInput.mRate);
        const bool goesOn = (request.mStart - mRestStart).ToFrame64(inInput.mRate) == 0;
        if (numLeft <= 0 || !goesOn || GetDistance(mNextFrame - numLeft) > inInput.mBlockSize) return false;
        mRestStart = std::min(request.mEnd, mNextTime);
        PassTime(mRestStart, inInput.mRate);
        return true;
    }

    SInt64 CountAsked(const CapturedInput& inInput) const
    {
        return (mRequests[0].mEnd - mRequests[0].mStart).ToFrame64(inInput.mRate);
    }

    /// By how much the player has jumped, or the renderer has left out.
    SInt64 CountLeftOut(const CapturedInput& inInput) const
    {
        return (mRequests[0].mStart - mNextTime).ToFrame64(inInput.mRate);
    }

    /// By how much a frame is later or earlier than any was so far.
    SInt64 GetDistance(SInt64 inFrame) const
    {
        const SInt64 late = inFrame - mRequests[0].mCaptured;
        return std::max({late - mMostLate, mMostEarly - late, SInt64{0}});
    }

    /// Whether the input has not gone on alone since the former request.
    bool GoesOn(const CapturedInput& inInput) const
    {
        return mHasBegun && mNextFrame - mRequests[0].mCaptured >= mMostEarly - kMoment * inInput.mBlockSize;
    }

    /// Where the first request begins if no block tells.
    SInt64 GuessFirstFrame(const CapturedInput& inInput) const
    {
        return GoesOn(inInput) ? mNextFrame : mRequests[0].mCaptured;
    }

    /// Whether the input has gone on with what the renderer has asked for behind a leap.
    bool HasPassedOver(const CapturedInput& inInput) const
    {
        if (mNextFrame < inInput.GetOldestFrame()) return false;
        const auto first = mRequests.begin(), end = first + mNumRequests;
        const auto leap = std::adjacent_find(
            first, end, [](const Request& inFormer, const Request& inNext) { return inFormer.mEnd != inNext.mStart; });
        if (leap == end) return false;

        const UInt32 age = inInput.GetAge(mNextFrame);
        const TickTime time = inInput.GetTime(age).AddFrames(mNextFrame - inInput.GetFirstFrame(age), inInput.mRate);
        const SInt64 inexact = inInput.mBlockSize / 4;
        const auto countRecorded = [&](const Request& inRequest) {
            return (time - inRequest.mStart).ToFrame64(inInput.mRate);
        };
        // Where it goes on before the leap, it has missed some.
        if (countRecorded(*first) > -inexact && time <= leap->mEnd) return false;
        // What was played of the block in which the player has jumped is recorded with that.
        return std::any_of(leap + 1, end, [&](const Request& inRequest) {
            const SInt64 numRecorded = countRecorded(inRequest);
            return numRecorded > -inexact && numRecorded < inInput.mBlockSize + inexact;
        });
    }

    /// Whether the input has made a jump before it came to all that the renderer had asked for.
    bool IsInVain(const std::optional<Place>& inPlace, const CapturedInput& inInput) const
    {
        if (mNumRequests < 2 || !GoesOn(inInput) || mNextFrame >= inInput.GetEndFrame() || CountLeftOut(inInput) != 0)
            return false;
        if (inPlace && inPlace->mFrame < mNextFrame + inInput.mBlockSize / 2) return false;
        if (HasPassedOver(inInput)) return true;
        const Request &first = mRequests[0], &next = mRequests[1];
        if (inPlace || next.mStart == first.mEnd) return false;
        // What is asked for again may still come, but not the rest that inexact times leave.
        const bool isAskedAgain = next.mStart < first.mEnd && next.mEnd > first.mStart;
        return !isAskedAgain || CountAsked(inInput) < inInput.mBlockSize / 4;
    }

    /// How much of the first request is recorded already: a new graph asks again for what the former one had asked ahead.
    /// In a loop, the next frame of that time comes a whole round later.
    SInt64 CountRecorded(const CapturedInput& inInput) const
    {
        const SInt64 size = inInput.mBlockSize, numAsked = CountAsked(inInput), numBefore = -CountLeftOut(inInput);
        if (!mHasBegun || GetDistance(inInput.GetEndFrame()) == 0) return 0;
        for (UInt32 age = 0; age < inInput.mNumCaptured; ++age) {
            const SInt64 frame = GetFrameBy(inInput, age), numRecorded = mNextFrame - frame;
            const bool isInBlock = std::abs(frame - inInput.GetFirstFrame(age)) < size;
            if (!isInBlock || numRecorded <= 0 || GetDistance(frame) >= size / 2) continue;
            if (numAsked < numRecorded + size / 4) return numAsked;
            if (numBefore > 0 && std::abs(numRecorded - numBefore) < size / 4) return numBefore;
        }
        return 0;
    }

    /// Whether the player still stood when the last block came: the renderer hasn't asked since the one before, or would
    /// have got what it asked for last sooner than it ever does. Where a recording begins, the block came before its time
    /// was asked for.
    bool IsBehindStop(const Place& inPlace, const CapturedInput& inInput) const
    {
        if (inPlace.mBlockEnd <= inInput.mFirstFrame || !IsStand(inInput, 1)) return false;
        if (!mHasBegun) return inPlace.mFrame < mRequests[0].mCaptured;
        // What is recorded of the block before was played.
        if (mNextFrame > inInput.GetFirstFrame(1) + inInput.mBlockSize / 4) return false;
        const SInt64 soonest = mLastCaptured + mMostLate + 1 - inPlace.mFrame;
        return mLastCaptured < inInput.mFirstFrame ||
               !IsAskedUpTo(mRequests[0].mStart.AddFrames(soonest, inInput.mRate));
    }

    /// Leaves out the block in which the player stood. Of what the next ring doesn't have, the user must hear.
    void GoOnInNextRing(const CapturedInput& inInput)
    {
        mNextFrame = inInput.GetEndFrame();
        if (std::exchange(mHasBegun, true)) return;
        mTake = mRequests[0].mTake;
        mNextTime = mRequests[0].mStart;
    }

    /// By how many frames the time goes on from a block to the next.
    static SInt64 CountPlayed(const CapturedInput& inInput, UInt32 inAge)
    {
        return CapturedInput::CountFrames(inInput.GetTime(inAge - 1) - inInput.GetTime(inAge), inInput.mRate);
    }

    /// Whether the player has jumped far while a block came, and not the input missed some.
    static bool HasJumped(const CapturedInput& inInput, UInt32 inAge)
    {
        if (inAge == inInput.mNumCaptured) return false;
        const SInt64 numPlayed = CountPlayed(inInput, inAge);
        return numPlayed < 0 || numPlayed > kMoment * inInput.mBlockSize;
    }

    /// Whether the player stood while a block came. Where only two have the same time, it may have jumped back by about a
    /// block instead. Then the requests do so, too.
    bool IsStand(const CapturedInput& inInput, UInt32 inAge) const
    {
        const auto hasTimeOfNext = [&](UInt32 inOther) {
            return inOther != 0 && inOther < inInput.mNumCaptured &&
                   std::abs(CountPlayed(inInput, inOther)) < inInput.mBlockSize / 4;
        };
        if (!hasTimeOfNext(inAge)) return false;
        const bool isLong = hasTimeOfNext(inAge + 1) || hasTimeOfNext(inAge - 1);
        return !mHasBegun || isLong || !HasLeaptWithin(inInput, inAge);
    }

    /// Whether a request leaps to a time that a block has come to: the player has jumped there meanwhile.
    bool HasLeaptWithin(const CapturedInput& inInput, UInt32 inAge) const
    {
        TickTime formerEnd = mNextTime;
        for (std::size_t index = 0; index < mNumRequests; formerEnd = mRequests[index++].mEnd) {
            const TickTime& start = mRequests[index].mStart;
            const SInt64 numBehind = (inInput.GetTime(inAge - 1) - start).ToFrame64(inInput.mRate);
            const SInt64 inexact = inInput.mBlockSize / 8;
            const bool isWithin = numBehind > -inexact && numBehind < inInput.mBlockSize + inexact;
            if (start != formerEnd && isWithin && !mRequests[index].mIsBehindPause) return true;
        }
        return false;
    }

    /// Whether the player has played a part of a block at most, and so may stand behind that.
    static bool MayHaveStopped(const CapturedInput& inInput, UInt32 inAge)
    {
        return inAge != 0 && inAge < inInput.mNumCaptured &&
               std::abs(CountPlayed(inInput, inAge)) <= inInput.mBlockSize * 3 / 4;
    }

    /// Whether the player stood for the rest of a block at least. If it has played all of the next one, it has jumped.
    bool HasStopped(const CapturedInput& inInput, UInt32 inAge) const
    {
        return MayHaveStopped(inInput, inAge) && (MayHaveStopped(inInput, inAge - 1) || IsStand(inInput, inAge));
    }

    /// Up to where the time of a block holds for what was asked for from a frame on. What is left of a request when the
    /// player has stopped is due to inexact times.
    SInt64 GetBlockEnd(SInt64 inFrame, const CapturedInput& inInput, UInt32 inAge) const
    {
        const SInt64 first = inInput.GetFirstFrame(inAge), end = first + inInput.mBlockSize;
        if (!HasStopped(inInput, inAge)) return end;
        const SInt64 playedEnd = first + CountPlayed(inInput, inAge);
        const bool isAskedAhead = inFrame + CountAsked(inInput) > playedEnd + inInput.mBlockSize / 5;
        return isAskedAhead ? std::max(inFrame + 1, playedEnd) : end;
    }

    /// Whether the time of a block holds for a frame in it, or in the one before. While the player stands, it doesn't.
    bool HoldsFor(SInt64 inFrame, const CapturedInput& inInput, UInt32 inAge) const
    {
        const SInt64 first = inInput.GetFirstFrame(inAge);
        const bool isStand = IsStand(inInput, inAge);
        if (inAge == 0 || inFrame < first) {
            // The player may have stopped just behind the one before.
            const bool isBehindPlayed =
                mHasBegun && inAge + 1 < inInput.mNumCaptured && !MayHaveStopped(inInput, inAge + 1);
            return !isStand || isBehindPlayed;
        }
        const SInt64 numPlayed = CountPlayed(inInput, inAge);
        if (HasStopped(inInput, inAge + 1)) return !MayHaveStopped(inInput, inAge);
        // It may have played a part of this one, but a recording doesn't begin with that.
        return (mHasBegun && inFrame < first + numPlayed) || !HasStopped(inInput, inAge);
    }

    /// The frame that has the time of the first request, by the time of this block.
    SInt64 GetFrameBy(const CapturedInput& inInput, UInt32 inAge) const
    {
        const TickTime time = mRequests[0].mStart - inInput.GetTime(inAge);
        return inInput.GetFirstFrame(inAge) + CapturedInput::CountFrames(time, inInput.mRate);
    }

    /// Up to where the input goes on from a place without a leap. To look for each block anew would take milliseconds
    /// when a long ring is written at once.
    SInt64 FindEnd(const Place& inPlace, const CapturedInput& inInput) const
    {
        const auto tellsTheSame = [&](UInt32 inAge) {
            return std::abs(GetFrameBy(inInput, inAge) - inPlace.mFrame) <= 1;
        };
        const SInt64 numAsked = CountAsked(inInput), askedEnd = inPlace.mFrame + numAsked;
        SInt64 end = inPlace.mBlockEnd;
        for (UInt32 age = inInput.GetAge(end - 1);
             end < askedEnd && age > 1 && tellsTheSame(age - 1) && tellsTheSame(age - 2); --age)
            end += inInput.mBlockSize;
        // With another rate, parts of frames are asked for. A small ring has lost the end of a block when the rest is.
        const bool isPartAsked = mRequests[0].mStart.AddFrames(numAsked, inInput.mRate) != mRequests[0].mEnd;
        return isPartAsked && end - askedEnd <= 4 ? end : std::min(askedEnd, end);
    }

    /// The frame that has the time of the first request. If the input has missed it, that lies before the next one.
    std::optional<Place> FindPlace(const CapturedInput& inInput) const
    {
        const bool goesOn = GoesOn(inInput);
        std::optional<Place> best;
        std::optional<SInt64> later;
        const SInt64 size = inInput.mBlockSize;
        for (UInt32 age = 0; age < inInput.mNumCaptured; ++age) {
            const SInt64 first = inInput.GetFirstFrame(age), end = first + size;
            if (end <= mNextFrame) break;
            const SInt64 frame = GetFrameBy(inInput, age);
            const bool isOldest = age + 1 == inInput.mNumCaptured || (mHasBegun && first <= mNextFrame);
            const bool hasMissed = isOldest && inInput.GetTime(age) < mRequests[0].mEnd;
            // The player may have jumped within the block before, and an inexact time tell a frame ahead of that.
            const SInt64 numBefore = HasJumped(inInput, age + 1) ? size * 5 / 4 : size;
            if ((frame <= first - numBefore && !hasMissed) || frame >= end || !HoldsFor(frame, inInput, age)) continue;
            if (later && *later - frame <= size && (!mHasBegun || std::abs(frame - mNextFrame) >= size / 4)) continue;
            later = frame;
            const bool isAhead = !mHasBegun || frame > mNextFrame - size / 2;
            if (!best || (isAhead && (goesOn || GetDistance(frame) <= GetDistance(best->mFrame))))
                best = Place{frame, GetBlockEnd(frame, inInput, age)};
        }
        return best;
    }

    /// Whether a later block may be nearer, or tell that the player stands.
    bool MayWait(const std::optional<Place>& inPlace, const CapturedInput& inInput) const
    {
        const SInt64 firstKept = inInput.GetFirstKeptFrame();
        if (!inPlace) return GuessFirstFrame(inInput) >= firstKept;
        // None came before the ring, and what the input has missed lies where the recording goes on.
        const SInt64 earliest = mHasBegun && CountLeftOut(inInput) == 0 ? mNextFrame : inInput.mRingStart;
        const SInt64 distance = GetDistance(std::max({inPlace->mFrame, earliest, inInput.mRingStart}));
        const SInt64 longest = std::max<SInt64>(inInput.mNumBlocks * 3 / 4, 3) * inInput.mBlockSize;
        const UInt32 age = inInput.GetAge(inPlace->mBlockEnd - 1);
        const bool mayStand = age == 0 || (mHasBegun && age < 3 && MayHaveStopped(inInput, age));
        return (inPlace->mFrame >= firstKept || distance > longest) &&
               (mayStand || distance > GetDistance(inInput.GetEndFrame()));
    }

    /// Whether the next frame has another time than what is recorded next. Else the player stood there.
    bool IsElsewhere(const CapturedInput& inInput) const
    {
        if (mNextFrame < inInput.GetOldestFrame()) return false;
        const UInt32 age = inInput.GetAge(mNextFrame);
        const SInt64 numFrames = (mNextTime - inInput.GetTime(age)).ToFrame64(inInput.mRate);
        return std::abs(numFrames - (mNextFrame - inInput.GetFirstFrame(age))) > inInput.mBlockSize;
    }

    Piece GoOnAt(const Place& inPlace, const CapturedInput& inInput)
    {
        const Request& request = mRequests[0];
        if (!mHasBegun) {
            mNextFrame = inPlace.mFrame;
            mNextTime = request.mStart;
        }
        const SInt64 numLeftOut = CountLeftOut(inInput);
        // The times of two blocks may be inexact, one early and one late.
        const SInt64 expected = mNextFrame + numLeftOut;
        const bool isExpected = !mHasMissed && std::abs(inPlace.mFrame - expected) < inInput.mBlockSize / 2;
        const SInt64 frame = isExpected ? expected : inPlace.mFrame;
        const SInt64 numBetween = frame - mNextFrame;
        if (numBetween < 0 && numLeftOut == 0) return MakeMissing(-numBetween, inInput);
        // What the renderer has left out, or the track for a moment, is recorded.
        if (numLeftOut != 0 && numBetween > 0 &&
            (numBetween <= kMoment * inInput.mBlockSize || (request.mTake == mTake && numBetween == numLeftOut))) {
            const TickTime time = request.mStart.AddFrames(-numBetween, inInput.mRate);
            return {Kind::kAsked, mTake, mNextFrame, std::min(frame, inInput.GetEndFrame()), time, time};
        }
        if (numBetween > 0 && numLeftOut == 0 && GoesOn(inInput) && IsElsewhere(inInput)) mIsWhole = false;
        mNextFrame = std::max(mNextFrame, frame);
        mMostEarly = std::min(mMostEarly, frame - request.mCaptured);
        mMostLate = std::max(mMostLate, frame - request.mCaptured);
        mTake = request.mTake;
        const SInt64 end = FindEnd(inPlace, inInput);
        return {Kind::kAsked,
                mTake,
                mNextFrame,
                std::max(mNextFrame, end),
                request.mStart.AddFrames(mNextFrame - inPlace.mFrame, inInput.mRate),
                request.mStart.AddFrames(mNextFrame - frame, inInput.mRate)};
    }

    /// Whether the renderer has asked on without a leap from the first request to a time: the input was away until then.
    bool IsAskedUpTo(const TickTime& inTime) const
    {
        TickTime end = mRequests[0].mStart;
        for (std::size_t index = 0; index < mNumRequests && mRequests[index].mStart <= end; ++index)
            end = std::max(end, mRequests[index].mEnd);
        return mHasBegun && inTime <= end;
    }

    Piece MakeMissing(SInt64 inNumFrames, const CapturedInput& inInput)
    {
        const Request& request = mRequests[0];
        mTake = request.mTake;
        const SInt64 numFrames = std::min(inNumFrames, CountAsked(inInput));
        return {Kind::kMissing, mTake, 0, numFrames, request.mStart, request.mStart};
    }

    /// No block has the time that was asked for: the input began behind it, is about to come there, or tells no times.
    std::optional<Piece> Guess(const CapturedInput& inInput, Next inNext)
    {
        const Request& request = mRequests[0];
        const bool goesOn = GoesOn(inInput);
        const SInt64 first = std::max(GuessFirstFrame(inInput), inInput.GetOldestFrame());
        const SInt64 numLeft = inInput.GetEndFrame() - first;
        if (numLeft <= 0) return {};
        const UInt32 age = inInput.GetAge(first);
        if (!IsStand(inInput, std::max(age, 1u))) {
            const SInt64 longest = kLongestInputGap.ToFrame64(inInput.mRate);
            const SInt64 numAhead = first - inInput.GetFirstFrame(age) +
                                    CapturedInput::CountFrames(inInput.GetTime(age) - request.mStart, inInput.mRate);
            const SInt64 numBehind = inInput.GetFrameAt(request.mStart) - inInput.GetEndFrame();
            const bool hasMissed = numAhead < longest || IsAskedUpTo(request.mStart.AddFrames(numAhead, inInput.mRate));
            if ((!goesOn || CountLeftOut(inInput) == 0) && numAhead > 0 && hasMissed)
                return MakeMissing(numAhead, inInput);
            if (inNext != Next::kBlock && (mHasBegun || inNext == Next::kRing)) return {};
            if (numBehind >= 0 && numBehind < longest) return {};
        }
        mNextFrame = first;
        mTake = request.mTake;
        const SInt64 end = first + std::min(CountAsked(inInput), numLeft);
        return Piece{Kind::kAsked, mTake, first, end, request.mStart, request.mStart};
    }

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
    TickTime mRestStart; // up to there, the renderer had asked for what was written
    bool mIsWhole = true;
};

}
