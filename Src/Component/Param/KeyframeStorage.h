#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/Types.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/KeyframeList.h>
#include <Component/Param/ParamTypes.h>
#include <algorithm>
#include <atomic>
#include <limits>
#include <memory>
#include <string>

namespace CV {

/// The last time there is. Offsets can push keyframes beyond kTime_Max, so "all keyframes" reach as far as this.
inline constexpr TickTime kLastTick = TickTime::TicksToTime(std::numeric_limits<SInt64>::max());

/// The range of a parameter's values; at first, all that T can hold.
template <class T> struct KeyframeBounds {
    T mLowerBound = Ulvo::Limits<T>::Min();
    T mUpperBound = Ulvo::Limits<T>::Max();

    /// Of crossed bounds the upper one wins. What is not a number passes.
    T Clamp(const T& inValue) const { return std::min(std::max(inValue, mLowerBound), mUpperBound); }
    bool operator==(const KeyframeBounds&) const = default;
};

/// Strings are not limited until they get an upper bound.
template <> struct KeyframeBounds<UTF16String> {
    UTF16String mLowerBound, mUpperBound;

    UTF16String Clamp(const UTF16String& inValue) const
    {
        return mUpperBound.empty() ? inValue : std::min(std::max(inValue, mLowerBound), mUpperBound);
    }
    bool operator==(const KeyframeBounds&) const = default;
};

/// Points are only kept finite.
template <> struct KeyframeBounds<PointValue> {
    PointValue Clamp(const PointValue& inValue) const
    {
        const KeyframeBounds<double> finite;
        return {finite.Clamp(inValue.x), finite.Clamp(inValue.y)};
    }
    bool operator==(const KeyframeBounds&) const = default;
};

template <> struct KeyframeBounds<BinaryData> {
    BinaryData Clamp(const BinaryData& inValue) const { return inValue; }
    bool operator==(const KeyframeBounds&) const = default;
};

using PointBounds = KeyframeBounds<PointValue>;
using ArbBounds = KeyframeBounds<BinaryData>;

/// A text that the first who asks for it makes, on any thread. A copy begins without it.
class CachedText {
public:
    CachedText() = default;
    CachedText(const CachedText&) {}
    CachedText& operator=(const CachedText&) = delete;
    ~CachedText() { delete mText.load(); }

    template <class F> const std::string& Get(F inMake) const
    {
        const std::string* text = mText.load();
        if (text) return *text;
        auto made = std::make_unique<const std::string>(inMake());
        return mText.compare_exchange_strong(text, made.get()) ? *made.release() : *text;
    }

private:
    mutable std::atomic<const std::string*> mText{nullptr};
};

/// A stamp that differs from every earlier one.
SInt64 ClockTicks();

/// All that reading a parameter may need. A storage that a parameter has published never changes: an edit works on a
/// copy, which then takes its place. Snapshots, clones and undo steps are storages that somebody kept.
/// The operations that change it are those of IComponentParamPrivate, without their checks and messages.
template <class T> struct KeyframeStorage {
    using K = ParamKeyframe<T>;

    KeyframeList<K> mKeyframes;
    K mStartKeyframe{kTime_Min};
    bool mIsTimeVarying = true;
    bool mIsLocked = false;
    bool mDiscontinuousInterpolate = false;
    ImmutableString mName;
    SInt32 mParameterControlType = kParamControlType_Unspecified;
    SInt32 mParameterGroupControlType = 0;
    T mCurrentValue{}; // what ZB::IControl sets; an audio parameter has an object of its own for it
    KeyframeBounds<T> mBounds;
    SInt64 mTimestamp = 0; // of an audio parameter: when its keyframes last changed

    /// How far all keyframes have been offset. The pictures under them can move outside the history; by this, a step
    /// that was made before puts its keyframes back under the same pictures.
    TickTime mOffset;
    CachedText mText;

    /// Whether values come from the keyframes, and not from the start value.
    bool IsKeyframed() const { return mIsTimeVarying && !mKeyframes.empty(); }

    /// Null when no keyframe is so near.
    const K* FindNearest(const TickTime& inTime, const TickTime& inMaxDistance) const;
    const K* FindNear(const TickTime& inTime) const { return FindNearest(inTime, kMinKeyframeDistance); }

    /// The time of the keyframe that a time means; the time itself when it means none.
    TickTime Snap(const TickTime& inTime) const;

    void AddKeyframe(const K& inKeyframe);
    void UpdateKeyframe(K inKeyframe);
    void MoveKeyframe(K inKeyframe, const TickTime& inNewTime);
    void ShiftKeyframes(const TickTime& inFromTime, const TickTime& inOffset);
    void OffsetKeyframes(const TickTime& inOffset);

    /// Offsets the keyframes with the pictures under them. The values of a speed curve are times of these, and go along.
    void FollowPictures(const TickTime& inOffset);

    /// False: no keyframe changed.
    bool RefreshKeyframes(const TickTime& inStart, const TickTime& inEnd);

    /// Makes the changes that lead from one storage to another. What the two agree in stays as it is here.
    void Change(const KeyframeStorage& inFrom, const KeyframeStorage& inTo);
};

}
