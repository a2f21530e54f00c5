#pragma once
#include "AudioInputBufferSingleton.h"
#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <optional>

namespace CV {

/// Which captured frames the renderer of a recording has asked for. It asks on and on, and the input captures on and on,
/// so that one frame whose time was asked for tells all others, however late or early the input comes. The times of the
/// blocks tell that frame, and whatever moves one against the other later.
class RecordedRange {
public:
    /// A captured frame, and for how long the renderer had asked before it.
    struct Place {
        SInt64 mFrame;
        TickTime mAsked;
        TickTime mStretchAsked; // the same for the begin of what was asked for around it without a break in time
    };

    TickTime GetAsked() const { return mAsked; }
    bool IsAsked() const { return mAsked != qelmediatypes::kTime_Zero; }

    /// For how long the player has gone on without the track since the last request: then the input has, too. Behind a
    /// jump, it has not.
    TickTime GetSkipped(const CapturedInput& inInput, const TickTime& inStart) const
    {
        if (!IsAsked() || inStart <= mAskedEnd) return qelmediatypes::kTime_Zero;
        const SInt64 longestStep = GetLongestStep(inInput);
        const SInt64 numSkipped = (inStart - mAskedEnd).ToFrame64(inInput.mRate);
        const SInt64 numCaptured = inInput.GetEndFrame() - mCapturedEnd;
        const SInt64 numMore = numCaptured - mLastRequest.ToFrame64(inInput.mRate) - numSkipped;
        const bool hasSkipped = numCaptured == 0 ? numSkipped <= 2 * longestStep
                                                 : numMore >= -std::max<SInt64>(inInput.mBlockSize, numSkipped / 2) &&
                                                       numMore <= std::max<SInt64>(2 * longestStep, numSkipped / 2);
        return hasSkipped ? inStart - mAskedEnd : qelmediatypes::kTime_Zero;
    }

    /// Takes that for a part of what was asked for. Answers whether it was more than a moment.
    bool Skip(const CapturedInput& inInput, const TickTime& inSkipped)
    {
        mAsked += inSkipped;
        mAskedEnd += inSkipped;
        mCapturedEnd = inInput.GetEndFrame();
        return inSkipped.ToFrame64(inInput.mRate) > 2 * GetLongestStep(inInput);
    }

    /// Whether far more has come since the last request than a renderer and an input that go on can be apart.
    bool IsBehind(const CapturedInput& inInput) const
    {
        return IsAsked() && inInput.GetEndFrame() - mCapturedEnd > 2 * GetLongestStep(inInput);
    }

    /// Whether the input has gone on alone since the last request, after all that was asked for had come.
    bool HasPaused(const CapturedInput& inInput) const
    {
        return IsBehind(inInput) && !mIsSearching && inInput.GetEndFrame() >= GetFrame(mAsked, inInput);
    }

    /// The renderer asks for a stretch of the time line, maybe before its input comes, maybe after. Without inGoesOn the
    /// frames are to be found anew. It allocates nothing.
    void Ask(const CapturedInput& inInput, const TickTime& inStart, const TickTime& inEnd, bool inGoesOn)
    {
        mLastRequest = inEnd - inStart;
        mCapturedEnd = inInput.GetEndFrame();
        if (!inGoesOn) {
            const SInt64 frame = inInput.GetFrameAt(inStart);
            mIsSearching = true;
            mHasCome = inInput.mNumCaptured != 0 && frame >= inInput.GetOldestFrame() && frame < mCapturedEnd;
            mSearched = {mHasCome ? frame : mCapturedEnd, mAsked, mAsked};
            mSearchEnd = mCapturedEnd;
        }
        if (!inGoesOn || inStart != mAskedEnd) {
            mNumStretches = std::min(mNumStretches + 1, mStretches.size());
            mStretches[mNumStretches - 1] = {inStart, mAsked};
        }
        mAsked += mLastRequest;
        mAskedEnd = inEnd;
    }

    bool IsSearching() const { return mIsSearching; }
    const Place& GetSearched() const { return mSearched; }

    /// Where the input has come to what is looked for. It may have been there before, or stand there until the player
    /// starts. So the newest blocks tell, as far back as their times lead on to each other, and that can wait while the
    /// ring keeps them.
    std::optional<Place> FindBegin(const CapturedInput& inInput, bool inMayWait) const
    {
        std::optional<Place> begin;
        TickTime blockAsked; // where the block of that begins
        bool isNewest = false, isSure = false;
        for (UInt32 age = 0; age < inInput.mNumCaptured; ++age) {
            const SInt64 frame = inInput.GetFirstFrame(age);
            const bool isPassed = frame + inInput.mBlockSize <= mFirstFrame;
            if (isPassed || (begin && blockAsked <= mSearched.mAsked)) break;
            std::optional<Place> found;
            for (std::size_t index = 0; index < mNumStretches; ++index) {
                const std::optional<Place> place = FindIn(index, frame, inInput.GetTime(age), inInput);
                if (!place || place->mAsked < mSearched.mAsked) continue;
                const TickTime leastEnd =
                    place->mAsked.AddFrames(frame - place->mFrame + inInput.mBlockSize * 3 / 4, inInput.mRate);
                if (begin && leastEnd > blockAsked) continue;
                if (!found || GetDistance(*place, inInput) < GetDistance(*found, inInput)) found = place;
            }
            if (!found) continue;
            // Two blocks that lead on to each other are no stand, and what comes now is no earlier pass.
            if (age == 0) isNewest = true;
            isSure = isNewest && begin && found->mFrame + GetLongestStep(inInput) >= mSearchEnd;
            begin = found;
            blockAsked = found->mAsked.AddFrames(frame - found->mFrame, inInput.mRate);
        }
        const bool tellsTimes = inInput.mNumCaptured > 1 && inInput.GetTime(0) != inInput.GetTime(1);
        if (!begin || (!tellsTimes && mSearched.mFrame < begin->mFrame))
            return inMayWait || mHasCome || begin ? GuessBegin(inInput, inMayWait, tellsTimes) : std::nullopt;
        const bool waits = inMayWait && !isSure && begin->mFrame >= inInput.GetFirstKeptFrame();
        return waits ? std::nullopt : begin;
    }

    /// The next frame that is certain: a block whose time was asked for begins there, or a stretch that was asked for
    /// begins in a block.
    std::optional<Place> FindNext(const CapturedInput& inInput) const
    {
        std::optional<Place> found;
        for (UInt32 age = mIsSearching ? 0 : inInput.mNumCaptured; age-- > 0 && !found;)
            if (inInput.GetFirstFrame(age) + inInput.mBlockSize > mFirstFrame)
                found = FindNextIn(inInput.GetFirstFrame(age), inInput.GetTime(age), inInput);
        return found;
    }

    void Know(const Place& inPlace)
    {
        mKnown = inPlace;
        mHasPlace = true;
        mIsSearching = false;
        mFirstFrame = inPlace.mFrame + 1;
        mFirstAsked = inPlace.mAsked + TickTime::TicksToTime(1);
    }

    /// Forgets what was asked for before the stretch that is known. Until then, GetTime knows it.
    void ForgetPassed()
    {
        const auto isPassed = [&](const Stretch& inStretch) { return inStretch.mAsked < mKnown.mStretchAsked; };
        const auto end = mStretches.begin() + mNumStretches;
        mNumStretches = std::remove_if(mStretches.begin(), end, isPassed) - mStretches.begin();
    }

    /// What follows in the next ring may have another rate.
    void EndRing(const CapturedInput& inInput)
    {
        if (!mHasPlace || mIsSearching) return;
        mKnown.mAsked = GetAskedAt(inInput.GetEndFrame(), inInput);
        mKnown.mFrame = inInput.GetEndFrame();
    }

    bool HasPlace() const { return mHasPlace; }
    const Place& GetKnown() const { return mKnown; }
    SInt64 GetFrame(const TickTime& inAsked, const CapturedInput& inInput) const
    {
        return mKnown.mFrame + CapturedInput::CountFrames(inAsked - mKnown.mAsked, inInput.mRate);
    }
    TickTime GetAskedAt(SInt64 inFrame, const CapturedInput& inInput) const
    {
        return mKnown.mAsked.AddFrames(inFrame - mKnown.mFrame, inInput.mRate);
    }

    /// Where on the time line something lies that was asked for.
    TickTime GetTime(const TickTime& inAsked) const
    {
        std::size_t index = mNumStretches - 1;
        while (index != 0 && inAsked < mStretches[index].mAsked) --index;
        return mStretches[index].mTime + (inAsked - mStretches[index].mAsked);
    }

    /// Whether the player has jumped there, and not only stood.
    bool IsBreak(const TickTime& inAsked) const
    {
        const TickTime step = TickTime::TicksToTime(1);
        return GetTime(inAsked) != GetTime(inAsked - step) + step;
    }

    /// The end of the stretch that is known.
    TickTime GetKnownEnd() const { return mNumStretches > 1 ? mStretches[1].mAsked : mAsked; }

private:
    /// What was asked for without a break in time.
    struct Stretch {
        TickTime mTime; // on the time line
        TickTime mAsked;
    };

    /// By how much a renderer that goes on and an input that goes on may be apart.
    SInt64 GetLongestStep(const CapturedInput& inInput) const
    {
        return inInput.mBlockSize + mLastRequest.ToFrame64(inInput.mRate);
    }

    /// By how much the search would have begun in another place than expected.
    SInt64 GetDistance(const Place& inPlace, const CapturedInput& inInput) const
    {
        const SInt64 numAsked = CapturedInput::CountFrames(inPlace.mAsked - mSearched.mAsked, inInput.mRate);
        return std::abs(inPlace.mFrame - numAsked - mSearched.mFrame);
    }

    /// For a host that tells no times, and for an input that has begun behind the first request.
    std::optional<Place> GuessBegin(const CapturedInput& inInput, bool inMayWait, bool inTellsTimes) const
    {
        if (inMayWait && mSearched.mFrame >= inInput.GetFirstKeptFrame()) return {};
        Place place = mSearched;
        const TickTime time = GetTime(mSearched.mAsked);
        const TickTime distance = inInput.mTime - time;
        if (!mHasPlace && inTellsTimes && std::max(distance, -distance) <= kLongestInputGap) {
            if (inInput.mTime < time) return {}; // it is about to come there
            place.mFrame = inInput.GetFrameAt(time);
        }
        return place;
    }

    /// In a block, if its time belongs to the stretch.
    std::optional<Place> FindIn(std::size_t inIndex, SInt64 inFrame, const TickTime& inTime,
                                const CapturedInput& inInput) const
    {
        const Stretch& stretch = mStretches[inIndex];
        const TickTime end = inIndex + 1 < mNumStretches ? mStretches[inIndex + 1].mAsked : mAsked;
        Place place{inFrame, stretch.mAsked + (inTime - stretch.mTime), stretch.mAsked};
        if (place.mAsked < stretch.mAsked) {
            const SInt64 numBefore = -CapturedInput::CountFrames(place.mAsked - stretch.mAsked, inInput.mRate);
            place.mFrame += numBefore;
            place.mAsked = place.mAsked.AddFrames(numBefore, inInput.mRate);
        }
        if (place.mFrame >= inFrame + inInput.mBlockSize || place.mAsked >= end) return {};
        return place;
    }

    /// In a block, behind what is known.
    std::optional<Place> FindNextIn(SInt64 inFrame, const TickTime& inTime, const CapturedInput& inInput) const
    {
        std::optional<Place> found;
        TickTime leastDistance;
        // The player may come there again without the track.
        const SInt64 lastFrame = GetFrame(mAsked, inInput) + inInput.mBlockSize;
        for (std::size_t index = 0; index < mNumStretches; ++index) {
            const std::optional<Place> place = FindIn(index, inFrame, inTime, inInput);
            if (!place || place->mFrame < mFirstFrame || place->mAsked < mFirstAsked || place->mFrame > lastFrame)
                continue;
            // Where the player has jumped to, it may have been before without the track. Nothing that is asked for comes
            // earlier than expected, unless the input has missed something.
            const bool isEarly = place->mFrame + inInput.mBlockSize / 4 < GetFrame(place->mAsked, inInput);
            if (index != 0 && isEarly && inFrame >= inInput.GetFirstKeptFrame()) continue;
            const TickTime expected = GetAskedAt(place->mFrame, inInput);
            const TickTime distance = std::max(place->mAsked - expected, expected - place->mAsked);
            if (found && leastDistance <= distance) continue;
            found = place;
            leastDistance = distance;
        }
        return found;
    }

    TickTime mAsked, mAskedEnd, mLastRequest; // mAskedEnd is on the time line
    SInt64 mCapturedEnd = 0;                  // when the renderer asked last

    bool mHasPlace = false;
    Place mKnown{};
    SInt64 mFirstFrame = std::numeric_limits<SInt64>::min(); // what lies before them tells nothing more
    TickTime mFirstAsked;

    /// Since this request, a frame that was asked for is looked for. Until one is found, GetFrame goes by what was known
    /// before.
    bool mIsSearching = false;
    Place mSearched{};     // expected there
    SInt64 mSearchEnd = 0; // what had come by then
    bool mHasCome = false; // by the newest block of that time

    /// The known one is the first.
    std::array<Stretch, 64> mStretches;
    std::size_t mNumStretches = 0;
};

}
