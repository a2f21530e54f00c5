/*
 * Edits the keyframes, start keyframe and settings of one parameter, and merges changes made
 * between two other states of it. Adding and updating go to the keyframe list while the parameter
 * varies with time, and otherwise only to the start keyframe's value. RefreshKeyframes fits
 * keyframes again to their neighbours. Change carries the difference between two states over to
 * this one; mOffset tells it how far the keyframes here have been shifted in the meantime, and
 * speed curves get a merge of their own.
 */
#include "KeyframeFitting.h"
#include <Component/Param/KeyframeStorage.h>
#include <chrono>

namespace CV {

// Each call gives a larger number than the calls before it, on any thread: if the clock still
// shows 100 after 100 was given out, the result is 101. A failed exchange loads the newer value
// into last, and after a success last holds the old one, so the return line computes just what was
// stored.
SInt64 ClockTicks()
{
    static std::atomic<SInt64> sLast{0};
    const SInt64 now = std::chrono::steady_clock::now().time_since_epoch().count();
    SInt64 last = sLast.load();
    while (!sLast.compare_exchange_weak(last, std::max(now, last + 1))) {
    }
    return std::max(now, last + 1);
}

template <class T>
auto KeyframeStorage<T>::FindNearest(const TickTime& inTime, const TickTime& inMaxDistance) const -> const K*
{
    const auto place = mKeyframes.lower_bound(inTime);
    const K* const later = place == mKeyframes.end() ? nullptr : &*place;
    if (later && later->mPosition == inTime) return later;
    if (inTime == kTime_Invalid) return nullptr;

    const K* const earlier = mKeyframes.GetBefore(place);
    // On equal distances the later keyframe wins: between 1 and 3, the time 2 gives 3. Only the
    // nearer one is measured against the limit.
    if (earlier && (!later || inTime - earlier->mPosition < later->mPosition - inTime))
        return inTime - earlier->mPosition <= inMaxDistance ? earlier : nullptr;
    return later && later->mPosition - inTime <= inMaxDistance ? later : nullptr;
}

template <class T> TickTime KeyframeStorage<T>::Snap(const TickTime& inTime) const
{
    const K* const near = FindNear(inTime);
    return near ? near->mPosition : inTime;
}

template <class T> void KeyframeStorage<T>::AddKeyframe(const K& inKeyframe)
{
    if (!mIsTimeVarying) {
        mStartKeyframe.mValue = inKeyframe.mValue;
        return;
    }
    // Without this, a keyframe at the same position would make insert refuse, and a near one would
    // remain beside the new one.
    if (const K* const near = FindNear(inKeyframe.mPosition)) mKeyframes.erase(near->mPosition);
    mKeyframes.insert(inKeyframe);
}

template <class T> void KeyframeStorage<T>::UpdateKeyframe(K inKeyframe)
{
    inKeyframe.mValue = mBounds.Clamp(inKeyframe.mValue);
    if (mIsTimeVarying) mKeyframes.Replace(inKeyframe);
    else mStartKeyframe.mValue = inKeyframe.mValue;
}

template <class T> void KeyframeStorage<T>::MoveKeyframe(K inKeyframe, const TickTime& inNewTime)
{
    const bool wasThere = mKeyframes.erase(inKeyframe.mPosition);
    inKeyframe.mPosition = inNewTime;
    // A keyframe that was in the list takes the place of one at the new time; one that had already
    // gone yields to it.
    if (wasThere) mKeyframes.Replace(inKeyframe);
    else mKeyframes.insert(inKeyframe);
}

template <class T> void KeyframeStorage<T>::ShiftKeyframes(const TickTime& inFromTime, const TickTime& inOffset)
{
    std::vector<K> shifted = mKeyframes.Copy(inFromTime, kLastTick);
    // All are taken out before the first goes back. Moving 1, 2 and 3 by 1, one at a time, would
    // put the first onto the second.
    mKeyframes.erase(inFromTime, kLastTick);
    for (K& keyframe : shifted) {
        keyframe.mPosition += inOffset;
        mKeyframes.Replace(keyframe);
    }
}

template <class T> void KeyframeStorage<T>::OffsetKeyframes(const TickTime& inOffset)
{
    ShiftKeyframes(-kLastTick, inOffset);
    mOffset += inOffset;
}

template <class T> void KeyframeStorage<T>::FollowPictures(const TickTime& inOffset)
{
    OffsetKeyframes(inOffset);
    if constexpr (std::is_same_v<T, double>) {
        if (mParameterControlType != kParamControlType_SpeedCurve) return;
        for (K keyframe : mKeyframes.Copy(-kLastTick, kLastTick)) {
            // The value of a speed curve is a time as well. It moves along with the position, so
            // position minus value stays the same.
            keyframe.mValue = (TickTime(keyframe.mValue) + inOffset).ToSeconds(); // exact, however often it moves
            mKeyframes.Replace(keyframe);
            mBounds.mLowerBound = std::min(mBounds.mLowerBound, keyframe.mValue); // of a content that begins later
        }
    }
}

template <class T> bool KeyframeStorage<T>::RefreshKeyframes(const TickTime& inStart, const TickTime& inEnd)
{
    // The speed at an end of a path depends on the two nearest stretches, and their tangents on one point more.
    constexpr int kReach = kIsPoint<T> ? 3 : 2;
    // With ten keyframes at 0 to 9, a span of 5 to 5 and a reach of 2, the keyframes at 3 to 7 are
    // refreshed.
    auto first = mKeyframes.lower_bound(Snap(inStart));
    auto end = mKeyframes.upper_bound(Snap(inEnd));
    for (int count = 0; count < kReach && first != mKeyframes.begin(); ++count) --first;
    for (int count = 0; count < kReach && end != mKeyframes.end(); ++count) ++end;

    // Replacing a keyframe moves none, so the iterators stay good.
    bool hasChanged = false;
    const auto fit = [&](auto inFit) {
        for (auto place = first; place != end; ++place) {
            // The neighbours are looked up in each round, because Replace may put a copy in place
            // of a shared block, and pointers taken before would show old values.
            Neighbours<K> neighbours{mKeyframes.GetBefore(place), mKeyframes.GetAfter(place)};
            if (neighbours.mPrevious) neighbours.mBeforePrevious = mKeyframes.GetBefore(std::prev(place));
            if (neighbours.mNext) neighbours.mAfterNext = mKeyframes.GetAfter(std::next(place));

            K keyframe = *place;
            if (!inFit(keyframe, neighbours)) continue;
            keyframe.mValue = mBounds.Clamp(keyframe.mValue);
            if (IsSameKeyframe(keyframe, *place)) continue;
            mKeyframes.Replace(keyframe);
            hasChanged = true;
        }
    };
    if constexpr (kIsPoint<T>) fit(FitPath); // speeds are measured along it
    fit(FitPace<K>);
    return hasChanged;
}

using SpeedCurve = KeyframeList<ZB::Keyframe<double>>;

static bool DoesNothing(const SpeedCurve& inCurve)
{
    // This holds for an empty curve, too.
    return std::all_of(inCurve.begin(), inCurve.end(), [](const ZB::Keyframe<double>& inKeyframe) {
        return inKeyframe.mValue == inKeyframe.mPosition.ToSeconds();
    });
}

/// A speed curve grows with its content, at normal speed and outside the history. What it has gained since inFrom
/// follows its former end, or an undo would leave that part at another speed.
static void ChangeSpeedCurve(SpeedCurve& ioCurve, const SpeedCurve& inFrom, const SpeedCurve& inTo)
{
    if (inTo.empty()) return ioCurve.clear();
    if (inFrom.empty()) return ioCurve.Change(inFrom, inTo);
    const auto getDelay = [](const SpeedCurve& inCurve) {
        return inCurve.back().mPosition - TickTime(inCurve.back().mValue);
    };
    const TickTime end = inFrom.back().mPosition;
    const bool wasMoved = !ioCurve.empty() && ioCurve.back().mPosition > end; // the end of a curve that did nothing
    if (wasMoved && ioCurve.Copy(end, end).empty()) ioCurve.insert(inFrom.back());
    if (DoesNothing(inFrom) && DoesNothing(ioCurve)) { // it may have kept a keyframe where another content ended
        ioCurve.erase(-kLastTick, end);
        for (const ZB::Keyframe<double>& keyframe : inFrom) ioCurve.insert(keyframe);
    }
    const TickTime afterEnd = end + TickTime::TicksToTime(1);
    // Say inFrom runs from 0 to 10 at normal speed, this curve has grown to 12, and inTo reaches
    // the value 10 at position 5. The keyframe at 12 is set aside; the delay goes from 0 to -5, so
    // it returns at 7 with its value 12, and the gained part still runs at normal speed.
    const auto gained = ioCurve.Copy(afterEnd, kLastTick);
    ioCurve.erase(afterEnd, kLastTick);
    ioCurve.Change(inFrom, inTo);
    for (ZB::Keyframe<double> keyframe : gained) {
        keyframe.mPosition += getDelay(inTo) - getDelay(inFrom);
        if (keyframe.mPosition > inTo.back().mPosition) ioCurve.insert(keyframe); // else inTo had grown before
    }
}

template <class T> void KeyframeStorage<T>::Change(const KeyframeStorage& inFrom, const KeyframeStorage& inTo)
{
    if (const TickTime offset = mOffset - inFrom.mOffset; offset != kTime_Zero) {
        KeyframeStorage from = inFrom, to = inTo;
        from.FollowPictures(offset);
        to.FollowPictures(offset);
        // After the shift, from has the same offset as this state, so the second call goes on
        // below. With offsets of 3 here, 0 in inFrom and 2 in inTo, the copies have 3 and 5, and 5
        // is the result.
        return Change(from, to);
    }
    mOffset = inTo.mOffset;
    if constexpr (!std::is_same_v<T, double>) mKeyframes.Change(inFrom.mKeyframes, inTo.mKeyframes);
    else if (mParameterControlType != kParamControlType_SpeedCurve)
        mKeyframes.Change(inFrom.mKeyframes, inTo.mKeyframes);
    else ChangeSpeedCurve(mKeyframes, inFrom.mKeyframes, inTo.mKeyframes);
    if (!IsSameKeyframe(inFrom.mStartKeyframe, inTo.mStartKeyframe)) mStartKeyframe = inTo.mStartKeyframe;

    // A field in which the two states agree keeps what it has here.
    const auto change = [&](auto inField) {
        if (inFrom.*inField != inTo.*inField) this->*inField = inTo.*inField;
    };
    change(&KeyframeStorage::mIsTimeVarying);
    change(&KeyframeStorage::mIsLocked);
    change(&KeyframeStorage::mDiscontinuousInterpolate);
    change(&KeyframeStorage::mName);
    change(&KeyframeStorage::mParameterControlType);
    change(&KeyframeStorage::mParameterGroupControlType);
    change(&KeyframeStorage::mCurrentValue);
    change(&KeyframeStorage::mBounds);

    // A stamp stands for its keyframes: mixed with somebody else's changes, they are new ones. A stopwatch that takes
    // them all away leaves the stamp alone.
    if (inFrom.mTimestamp != inTo.mTimestamp || inFrom.mIsTimeVarying != inTo.mIsTimeVarying)
        mTimestamp = mTimestamp == inFrom.mTimestamp ? inTo.mTimestamp : ClockTicks();
}

#define CV_INSTANTIATE(T) template struct KeyframeStorage<T>;
CV_FOR_EACH_PARAM_TYPE(CV_INSTANTIATE)
#undef CV_INSTANTIATE

}
