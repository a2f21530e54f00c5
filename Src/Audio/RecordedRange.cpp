#include "RecordedRange.h"
#include <algorithm>
#include <cstdlib>

namespace CV {

static constexpr SInt64 kMoment = 3; // blocks

/// What the captured input tells of the first request.
class RecordedRange::Search {
public:
    struct Place {
        SInt64 mFrame;
        SInt64 mBlockEnd; // the time that tells it holds up to there
    };

    Search(const RecordedRange& inRange, const CapturedInput& inInput)
        : mRange(inRange),
          mInput(inInput),
          mRequest(inRange.mRequests[0]),
          mSize(inInput.mBlockSize),
          mNumAsked((mRequest.mEnd - mRequest.mStart).ToFrame64(inInput.mRate)),
          mNumLeftOut(inRange.mHasBegun ? (mRequest.mStart - inRange.mNextTime).ToFrame64(inInput.mRate) : 0)
    {
    }

    /// What is left may be less than a frame, also because the input has a lower rate than the renderer.
    bool IsEmpty() const { return mNumAsked <= 0; }

    /// The frame that has the time of the request. If the input has missed it, that lies before the next one.
    std::optional<Place> FindPlace() const
    {
        std::optional<Place> best;
        std::optional<SInt64> later;
        for (UInt32 age = 0; age < mInput.mNumCaptured; ++age) {
            const SInt64 first = mInput.GetFirstFrame(age), end = first + mSize;
            if (end <= mRange.mNextFrame) break;
            const SInt64 frame = GetFrameBy(age);
            const bool isOldest = age + 1 == mInput.mNumCaptured || (mRange.mHasBegun && first <= mRange.mNextFrame);
            const bool hasMissed = isOldest && mInput.GetTime(age) < mRequest.mEnd;
            // The player may have jumped within the block before, and an inexact time tell a frame ahead of that.
            const SInt64 numBefore = HasJumped(age + 1) ? mSize * 5 / 4 : mSize;
            if ((frame <= first - numBefore && !hasMissed) || frame >= end || !HoldsFor(frame, age)) continue;
            const bool isNext = mRange.mHasBegun && std::abs(frame - mRange.mNextFrame) < mSize / 4;
            if (later && *later - frame <= mSize && !isNext) continue;
            later = frame;
            const bool isAhead = frame > mRange.mNextFrame - mSize / 2;
            if (!best || (isAhead && GetDistance(frame) <= GetDistance(best->mFrame)))
                best = Place{frame, GetBlockEnd(frame, age)};
        }
        return best;
    }

    /// How much of the request is recorded already: a new graph asks again for what the former one had asked ahead, and a
    /// ring that goes is written up to its end. In a loop, the next frame of that time comes a whole round later.
    SInt64 CountRecorded(const std::optional<Place>& inPlace) const
    {
        if (!mRange.mHasBegun || (inPlace && inPlace->mFrame >= mInput.GetOldestFrame())) return 0;
        if (mNumLeftOut < 0 && GetDistance(mRange.mNextFrame + mNumLeftOut) < mSize)
            return std::min(-mNumLeftOut, mNumAsked);
        if (inPlace) return 0; // the input has missed it
        for (UInt32 age = 0; age < mInput.mNumCaptured; ++age) {
            const SInt64 frame = GetFrameBy(age), numRecorded = mRange.mNextFrame - frame;
            const bool isInBlock = std::abs(frame - mInput.GetFirstFrame(age)) < mSize;
            if (isInBlock && numRecorded > 0 && GetDistance(frame) < mSize && mNumAsked <= numRecorded)
                return mNumAsked;
        }
        return 0;
    }

    /// Whether the player still stood when the last block came: the renderer hasn't asked since the one before, or would
    /// have got what it asked for last sooner than it ever does.
    bool IsBehindStop(const Place& inPlace) const
    {
        if (inPlace.mBlockEnd <= mInput.mFirstFrame || !IsStand(1)) return false;
        // What is recorded of the block before was played.
        if (mRange.mNextFrame > mInput.GetFirstFrame(1) + mSize / 4) return false;
        const SInt64 soonest = mRange.mLastCaptured + mRange.mMostLate + 1 - inPlace.mFrame;
        return mRange.mLastCaptured < mInput.mFirstFrame ||
               !IsAskedUpTo(mRequest.mStart.AddFrames(soonest, mInput.mRate));
    }

    /// Whether the player has jumped before it came to the request: the input goes on with what was asked for behind that.
    bool IsInVain() const
    {
        if (!mRange.mHasBegun || mNumLeftOut != 0 || mRange.mNextFrame < mInput.GetOldestFrame()) return false;
        const TickTime time = GetTimeOfNext();
        const auto hasTime = [&](const Request& inRequest) {
            return (time - inRequest.mStart).ToFrame64(mInput.mRate) > -mSize / 4 && time <= inRequest.mEnd;
        };
        const auto first = mRange.mRequests.begin(), end = first + mRange.mNumRequests;
        const auto next = std::find_if(first, end, hasTime);
        return next != end && next != first && (time < mRequest.mStart || !IsAskedUpTo(time));
    }

    /// Whether a later block may be nearer, or tell that the player stands.
    bool MayWait(const std::optional<Place>& inPlace) const
    {
        const SInt64 firstKept = mInput.GetFirstKeptFrame();
        if (!inPlace) return GuessFirstFrame() >= firstKept;
        // None came before the ring, and what the input has missed lies where the recording goes on.
        const SInt64 first = std::max({inPlace->mFrame, mRange.mNextFrame, mInput.mRingStart});
        const SInt64 distance = GetDistance(first);
        const SInt64 longest = std::max<SInt64>(mInput.mNumBlocks * 3 / 4, 3) * mSize;
        const UInt32 age = mInput.GetAge(inPlace->mBlockEnd - 1);
        const bool mayStand = age == 0 || (age == 1 && MayHaveStopped(age));
        return (first >= firstKept || distance > longest) && (mayStand || distance > GetDistance(mInput.GetEndFrame()));
    }

    Piece GoOnAt(const Place& inPlace) const
    {
        // The times of two blocks may be inexact, one early and one late.
        const SInt64 expected = mRange.mNextFrame + mNumLeftOut;
        const bool mayExpect = mRange.mHasBegun && !mRange.mHasMissed;
        const SInt64 frame = mayExpect && std::abs(inPlace.mFrame - expected) < mSize / 2 ? expected : inPlace.mFrame;
        const SInt64 numBetween = mRange.mHasBegun ? frame - mRange.mNextFrame : 0;
        if (mNumLeftOut <= 0 && numBetween < mNumLeftOut) return MakeMissing(-numBetween);
        // What the renderer has left out, or the track for a moment, is recorded.
        const bool isLeftOut = numBetween == mNumLeftOut && mRequest.mTake == mRange.mTake;
        if (mNumLeftOut != 0 && numBetween > 0 && (isLeftOut || numBetween <= kMoment * mSize)) {
            const TickTime time = mRequest.mStart.AddFrames(-numBetween, mInput.mRate);
            return {Kind::kAsked, mRange.mTake, mRange.mNextFrame, std::min(frame, mInput.GetEndFrame()), time, time};
        }
        const SInt64 first = mRange.mHasBegun ? std::max(frame, mRange.mNextFrame) : frame;
        return {Kind::kAsked,
                mRequest.mTake,
                first,
                std::max(first, FindEnd(inPlace)),
                mRequest.mStart.AddFrames(first - inPlace.mFrame, mInput.mRate),
                mRequest.mStart.AddFrames(first - frame, mInput.mRate)};
    }

    /// No block has the time that was asked for: the input began behind it, is about to come there, or tells no times.
    std::optional<Piece> Guess(Next inNext) const
    {
        const SInt64 first = std::max(GuessFirstFrame(), mInput.GetOldestFrame());
        const SInt64 numLeft = mInput.GetEndFrame() - first;
        if (numLeft <= 0) return {};
        const UInt32 age = mInput.GetAge(first);
        const SInt64 longest = kLongestInputGap.ToFrame64(mInput.mRate);
        const SInt64 numAhead = first - GetFrameBy(age), numBehind = GetFrameBy(0) - mInput.GetEndFrame();
        const bool hasMissed = numAhead < longest || IsAskedUpTo(mRequest.mStart.AddFrames(numAhead, mInput.mRate));
        if (mNumLeftOut <= 0 && numAhead > -mNumLeftOut && hasMissed) return MakeMissing(numAhead);
        if (!IsStand(age)) {
            if (inNext != Next::kBlock && (mRange.mHasBegun || inNext == Next::kRing)) return {};
            // It doesn't come to a rest of what was before: the player has jumped.
            const bool mayCome = !mRange.mHasBegun || mNumLeftOut != 0;
            if (mayCome && numBehind >= 0 && numBehind < longest) return {};
        }
        const SInt64 end = first + std::min(mNumAsked, numLeft);
        return Piece{Kind::kAsked, mRequest.mTake, first, end, mRequest.mStart, mRequest.mStart};
    }

    /// Whether the input has not gone on alone since the former request.
    bool GoesOn() const
    {
        return mRange.mHasBegun && mRange.mNextFrame - mRequest.mCaptured >= mRange.mMostEarly - kMoment * mSize;
    }

    /// Whether the next frame has another time than what is recorded next. Else the player stood there.
    bool IsElsewhere() const
    {
        if (!GoesOn() || mRange.mNextFrame < mInput.GetOldestFrame()) return false;
        return std::abs((GetTimeOfNext() - mRange.mNextTime).ToFrame64(mInput.mRate)) > mSize;
    }

private:
    /// By how much a frame is later or earlier than any was so far.
    SInt64 GetDistance(SInt64 inFrame) const
    {
        const SInt64 late = inFrame - mRequest.mCaptured;
        return std::max({late - mRange.mMostLate, mRange.mMostEarly - late, SInt64{0}});
    }

    /// Where the request begins if no block tells.
    SInt64 GuessFirstFrame() const { return GoesOn() ? mRange.mNextFrame : mRequest.mCaptured; }

    /// The frame that has the time of the request, by the time of this block.
    SInt64 GetFrameBy(UInt32 inAge) const
    {
        const TickTime time = mRequest.mStart - mInput.GetTime(inAge);
        return mInput.GetFirstFrame(inAge) + CapturedInput::CountFrames(time, mInput.mRate);
    }

    /// The time of the next frame, by its block.
    TickTime GetTimeOfNext() const
    {
        const UInt32 age = mInput.GetAge(mRange.mNextFrame);
        return mInput.GetTime(age).AddFrames(mRange.mNextFrame - mInput.GetFirstFrame(age), mInput.mRate);
    }

    /// By how many frames the time goes on from a block to the next.
    SInt64 CountPlayed(UInt32 inAge) const
    {
        return CapturedInput::CountFrames(mInput.GetTime(inAge - 1) - mInput.GetTime(inAge), mInput.mRate);
    }

    /// Whether the player has jumped far while a block came, and not the input missed some.
    bool HasJumped(UInt32 inAge) const
    {
        if (inAge == mInput.mNumCaptured) return false;
        const SInt64 numPlayed = CountPlayed(inAge);
        return numPlayed < 0 || numPlayed > kMoment * mSize;
    }

    /// Whether the player has played fewer frames while a block came.
    bool HasPlayedLess(SInt64 inNumFrames, UInt32 inAge) const
    {
        return inAge != 0 && inAge < mInput.mNumCaptured && std::abs(CountPlayed(inAge)) < inNumFrames;
    }

    /// Whether the player stood while a block came. Where only two have the same time, it may have jumped back by about a
    /// block instead. Then the requests do so, too.
    bool IsStand(UInt32 inAge) const
    {
        return HasPlayedLess(mSize / 2, inAge) && (HasPlayedLess(mSize / 2, inAge + 1) || !HasLeapt());
    }

    /// Whether a request leaps because the player has jumped.
    bool HasLeapt() const
    {
        TickTime formerEnd = mRange.mNextTime;
        for (std::size_t index = 0; index < mRange.mNumRequests; formerEnd = mRange.mRequests[index++].mEnd)
            if (mRange.mRequests[index].mStart != formerEnd && !mRange.mRequests[index].mIsBehindPause) return true;
        return false;
    }

    /// Whether the player may stand behind a part of a block that it has played.
    bool MayHaveStopped(UInt32 inAge) const { return HasPlayedLess(mSize, inAge); }

    /// Whether the player stood for the rest of a block at least. If it has played all of the next one, it has jumped.
    bool HasStopped(UInt32 inAge) const
    {
        return MayHaveStopped(inAge) && (MayHaveStopped(inAge - 1) || IsStand(inAge));
    }

    /// Whether the time of a block holds for a frame in it, or in the one before. While the player stands, it doesn't.
    bool HoldsFor(SInt64 inFrame, UInt32 inAge) const
    {
        const SInt64 first = mInput.GetFirstFrame(inAge);
        // The player may have stopped just behind the one before, if the ring has that still.
        if (inFrame < first) return !IsStand(inAge) || (inAge + 1 < mInput.mNumCaptured && !MayHaveStopped(inAge + 1));
        // It may have played a part of this one, but a recording doesn't begin with that.
        return !HasStopped(inAge) || (mRange.mHasBegun && inFrame < first + CountPlayed(inAge));
    }

    /// Up to where the time of a block holds for what was asked for from a frame on.
    SInt64 GetBlockEnd(SInt64 inFrame, UInt32 inAge) const
    {
        const SInt64 first = mInput.GetFirstFrame(inAge);
        return HasStopped(inAge) ? std::max(inFrame + 1, first + CountPlayed(inAge)) : first + mSize;
    }

    /// Up to where the input goes on from a place without a leap. To look for each block anew would take milliseconds
    /// when a long ring is written at once.
    SInt64 FindEnd(const Place& inPlace) const
    {
        const SInt64 askedEnd = inPlace.mFrame + mNumAsked;
        SInt64 end = inPlace.mBlockEnd;
        for (UInt32 age = mInput.GetAge(end - 1);
             end < askedEnd && age > 1 && std::abs(GetFrameBy(age - 2) - inPlace.mFrame) <= 1; --age)
            end += mSize;
        // With another rate, parts of frames are asked for. A small ring has lost the end of a block when the rest is.
        const bool isPartAsked = mRequest.mStart.AddFrames(mNumAsked, mInput.mRate) != mRequest.mEnd;
        return isPartAsked && end - askedEnd <= 4 ? end : std::min(askedEnd, end);
    }

    /// Whether the renderer has asked on without a leap from the request to a time: the input was away until then.
    bool IsAskedUpTo(const TickTime& inTime) const
    {
        TickTime end = mRequest.mStart;
        for (std::size_t index = 0; index < mRange.mNumRequests && mRange.mRequests[index].mStart <= end; ++index)
            end = std::max(end, mRange.mRequests[index].mEnd);
        return mRange.mHasBegun && inTime <= end;
    }

    /// Silence up to as many frames behind the start of the request. What is asked for again is silent already.
    Piece MakeMissing(SInt64 inNumFrames) const
    {
        const TickTime start = mRequest.mStart.AddFrames(-mNumLeftOut, mInput.mRate);
        const SInt64 numLeft = std::min(inNumFrames, mNumAsked) + mNumLeftOut;
        return {Kind::kMissing, mRequest.mTake, 0, std::max<SInt64>(numLeft, 0), start, start};
    }

    const RecordedRange& mRange;
    const CapturedInput& mInput;
    const Request& mRequest;
    const SInt64 mSize; // of a block
    const SInt64 mNumAsked;
    const SInt64 mNumLeftOut; // by how much the player has jumped, or the renderer has left out
};

void RecordedRange::Ask(const CapturedInput& inInput, const TickTime& inStart, const TickTime& inEnd,
                        std::size_t inTake)
{
    const SInt64 numCaptured = inInput.GetEndFrame();
    const bool isBehindPause = numCaptured - mLastCaptured - mLastLength >= inInput.mBlockSize;
    mLastCaptured = numCaptured;
    mLastLength = (inEnd - inStart).ToFrame64(inInput.mRate);
    Request* const last = mNumRequests != 0 ? &mRequests[mNumRequests - 1] : nullptr;
    if (last && last->mEnd == inStart && last->mTake == inTake) {
        last->mEnd = inEnd;
        return;
    }
    if (mNumRequests == mRequests.size()) {
        mIsWhole = false;
        Pop();
    }
    mRequests[mNumRequests++] = {inStart, inEnd, numCaptured, inTake, isBehindPause};
}

void RecordedRange::ForgetPreroll(const TickTime& inStart, const TickTime& inEnd)
{
    while (mNumRequests != 0 && mRequests[0].mStart >= inStart && mRequests[0].mStart < inEnd)
        if (mRequests[0].mEnd <= inEnd) Pop();
        else mRequests[0].mStart = inEnd;
}

std::optional<RecordedRange::Piece> RecordedRange::FindNext(const CapturedInput& inInput, Next inNext)
{
    bool isBehindStop = false;
    while (mNumRequests != 0 && inInput.mNumCaptured != 0) {
        Request& request = mRequests[0];
        const Search search(*this, inInput);
        if (search.IsEmpty()) {
            Pop();
            continue;
        }
        const std::optional<Search::Place> place = search.FindPlace();
        if (const SInt64 numRecorded = search.CountRecorded(place); numRecorded > 0) {
            PassTime(request.mStart.AddFrames(numRecorded, inInput.mRate), inInput.mRate);
            continue;
        }
        // What has no place yet is behind the stop if the request before it is.
        if (place) isBehindStop = inNext != Next::kBlock && search.IsBehindStop(*place);
        if (isBehindStop && inNext == Next::kRing) {
            // The block in which the player stood is left out. Of what the next ring doesn't have, the user must hear.
            const SInt64 end = inInput.GetEndFrame();
            Pass({Kind::kAsked, request.mTake, end, end, request.mStart, request.mStart}, 0, inInput);
            return {};
        }
        if (isBehindStop || search.IsInVain()) {
            Pop();
            continue;
        }
        if (inNext == Next::kBlock && search.MayWait(place)) return {};
        const std::optional<Piece> piece = place ? search.GoOnAt(*place) : search.Guess(inNext);
        if (!piece || piece->mFirst != piece->mEnd) return piece;
        Pass(*piece, 0, inInput);
    }
    return {};
}

std::optional<RecordedRange::Piece> RecordedRange::FindRest(const CapturedInput& inInput, Next inNext) const
{
    const SInt64 end = inInput.GetEndFrame();
    const bool goesOn = mNumRequests != 0
                            ? Search(*this, inInput).GoesOn()
                            : inNext == Next::kRing && end - mLastCaptured <= kMoment * SInt64{inInput.mBlockSize};
    if (!mHasBegun || !goesOn || mNextFrame >= end || mNextFrame < inInput.GetOldestFrame()) return {};
    return Piece{Kind::kRest, mTake, mNextFrame, end, mNextTime, mNextTime};
}

void RecordedRange::Pass(const Piece& inPiece, SInt64 inNumFrames, const CapturedInput& inInput)
{
    if (inPiece.mFirst > mNextFrame && Search(*this, inInput).IsElsewhere()) mIsWhole = false;
    const bool isMissing = inPiece.mKind == Kind::kMissing;
    const SInt64 oldest = inInput.GetOldestFrame();
    if ((isMissing || inPiece.mFirst < oldest) && (mHasBegun || inInput.mRingStart < oldest)) mIsWhole = false;
    mHasBegun = true;
    mHasMissed = isMissing;
    mTake = inPiece.mTake;
    if (!isMissing) mNextFrame = inPiece.mFirst + inNumFrames;
    mNextTime = inPiece.mTime.AddFrames(inNumFrames, inInput.mRate);
    if (inPiece.mKind == Kind::kRest) return;
    if (!isMissing) {
        const SInt64 numBehind = (inPiece.mStart - mRequests[0].mStart).ToFrame64(inInput.mRate);
        const SInt64 late = inPiece.mFirst - numBehind - mRequests[0].mCaptured;
        mMostEarly = std::min(mMostEarly, late);
        mMostLate = std::max(mMostLate, late);
    }
    PassTime(mNextTime, inInput.mRate, /*inHasCome=*/!isMissing);
}

bool RecordedRange::GoOnInNextTake()
{
    const std::size_t take = mRequests[0].mTake;
    if (mRequests[mNumRequests - 1].mTake == take) return false;
    for (Request* request = &mRequests[0]; request->mTake == take; ++request) ++request->mTake;
    return true;
}

void RecordedRange::Pop() { std::move(mRequests.begin() + 1, mRequests.begin() + mNumRequests--, mRequests.begin()); }

void RecordedRange::PassTime(const TickTime& inTime, const FrameRate& inRate, bool inHasCome)
{
    Request& request = mRequests[0];
    if (inHasCome) request.mCaptured += (inTime - request.mStart).ToFrame64(inRate);
    request.mStart = inTime;
}

}
