#pragma once
#include "AudioInputBufferSingleton.h"
#include <algorithm>
#include <array>
#include <limits>
#include <optional>

namespace CV {

/// Which captured frames the renderer of a recording has asked for. It asks on and on, and the input captures on and on,
/// so that one frame whose time was asked for tells all others, however late or early the input comes. Each block tells
/// it anew, since clocks drift, and the player may go on without the track.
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

    /// Whether a request follows the last one on the time line.
    bool GoesOn(const TickTime& inStart) const { return inStart == mAskedEnd; }

    /// Whether the player has gone on without the track since the last request, and all that it had asked for has come.
    bool HasPaused(const CapturedInput& inInput) const
    {
        const bool hasCome = mNumStretches == 1 || mCapturedEnd < inInput.GetFirstKeptFrame();
        return mHasPlace && !mIsSearching && inInput.GetEndFrame() - mCapturedEnd > 2 * GetLongestStep(inInput) &&
               hasCome && inInput.GetEndFrame() >= GetFrame(mAsked, inInput);
    }

    /// The renderer asks for a stretch of the time line, maybe before its input comes, maybe after. Without inGoesOn it
    /// begins to ask, or the player was without the track: the frames are to be found anew. It allocates nothing.
    void Ask(const CapturedInput& inInput, const TickTime& inStart, const TickTime& inEnd, bool inGoesOn)
    {
        mLastRequest = inEnd - inStart;
        mCapturedEnd = inInput.GetEndFrame();
        if (!inGoesOn) {
            mIsSearching = true;
            mSearched = {mCapturedEnd, mAsked, mAsked};
            mFirstFrame = std::max(mFirstFrame, mCapturedEnd - GetLongestStep(inInput));
        }
        if (!GoesOn(inStart) || !IsAsked()) {
            mNumStretches = std::min(mNumStretches + 1, mStretches.size());
            mStretches[mNumStretches - 1] = {inStart, mAsked};
        }
        mAsked += mLastRequest;
        mAskedEnd = inEnd;
    }

    /// The next frame that is certain: a block whose time was asked for begins there, or a stretch that was asked for
    /// begins in a block.
    std::optional<Place> FindNext(const CapturedInput& inInput) const
    {
        std::optional<Place> found;
        for (UInt32 age = inInput.mNumCaptured; age-- > 0 && !found;)
            found = FindIn(inInput.GetFirstFrame(age), inInput.GetTime(age), inInput);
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

    /// Since this request, a frame that was asked for is looked for. Until one is found, GetFrame goes by what was known
    /// before.
    const Place& GetSearched() const { return mSearched; }
    bool IsSearching() const { return mIsSearching; }

    /// Takes the next frame that has come for the one that is looked for. The input may have begun behind the first request;
    /// a host may also tell no times.
    void StopSearch(const CapturedInput& inInput)
    {
        const TickTime time = GetTime(mSearched.mAsked);
        Place place = mSearched;
        if (!mHasPlace && time < inInput.mTime && inInput.mTime - time <= kLongestInputGap)
            place.mFrame = inInput.GetFrameAt(time);
        Know(place);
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

    /// In a block.
    std::optional<Place> FindIn(SInt64 inFrame, const TickTime& inTime, const CapturedInput& inInput) const
    {
        std::optional<Place> found;
        TickTime leastDistance;
        // The player may come there again without the track.
        const SInt64 lastFrame = mHasPlace && !mIsSearching ? GetFrame(mAsked, inInput) + 2 * GetLongestStep(inInput)
                                                            : std::numeric_limits<SInt64>::max();
        for (std::size_t index = 0; index < mNumStretches; ++index) {
            const Stretch& stretch = mStretches[index];
            const TickTime end = index + 1 < mNumStretches ? mStretches[index + 1].mAsked : mAsked;
            Place place{inFrame, stretch.mAsked + (inTime - stretch.mTime), stretch.mAsked};
            if (place.mAsked < stretch.mAsked) {
                if (index != 0 && !mHasPlace) continue; // the player has been there before the recording
                place.mFrame += CapturedInput::CountFrames(stretch.mAsked - place.mAsked, inInput.mRate);
                place.mAsked = stretch.mAsked;
            }
            if (place.mFrame >= inFrame + inInput.mBlockSize || place.mAsked >= end) continue;
            if (place.mFrame < mFirstFrame || place.mAsked < mFirstAsked || place.mFrame > lastFrame) continue;
            // Where the player has jumped to, it may have been before without the track. Nothing that is asked for comes
            // earlier than expected, unless the input has missed something.
            const bool isEarly = place.mFrame + inInput.mBlockSize / 4 < GetFrame(place.mAsked, inInput);
            if (mHasPlace && index != 0 && isEarly && inFrame >= inInput.GetFirstKeptFrame()) continue;
            const TickTime expected = mHasPlace ? GetAskedAt(place.mFrame, inInput) : qelmediatypes::kTime_Zero;
            const TickTime distance = std::max(place.mAsked - expected, expected - place.mAsked);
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

    bool mIsSearching = false;
    Place mSearched{};

    /// The known one is the first.
    std::array<Stretch, 64> mStretches;
    std::size_t mNumStretches = 0;
};

}
