#pragma once
#include <CV/Component/IComponentParam.h>
#include <CV/Core/Types.h>
#include <UlvoFoundation/Geometry.h>
#include <UlvoFoundation/Types.h>
#include <Zephyrbase/BinaryData.h>
#include <algorithm>
#include <atomic>
#include <compare>
#include <cstddef>
#include <string>
#include <vector>

namespace CV {
// Keyframes in their order, one at each position; read like a std::set. They lie in blocks, and a copy shares the blocks that neither side changes.
template <class K> class KeyframeList {
public:
    class const_iterator; // bidirectional
    const_iterator begin() const;
    const_iterator end() const;
    bool empty() const { return mBlocks.empty(); }
    std::size_t size() const;
    const_iterator find(const TickTime& inTime) const;
    const_iterator lower_bound(const TickTime& inTime) const;
    const_iterator upper_bound(const TickTime& inTime) const;

    bool insert(const K& inKeyframe);  // false: there is one at its position, which stays
    bool erase(TickTime inPosition);   // by value: it may be that of the keyframe that goes. False: there was none
    void Replace(const K& inKeyframe); // or inserts it
    void Assign(std::vector<K> inKeyframes); // all anew, in any order; of several at one position the first stays
    void MeasurePaths(const TickTime& inStart, const TickTime& inEnd); // points: the paths that begin in this range
    bool operator==(const KeyframeList&) const = default;              // the same blocks
private:
    static constexpr std::size_t kBlockSize = std::max<std::size_t>(16, 8192 / sizeof(K)); // split at twice this
    using Block = std::vector<K>;
    Block&
    Own(std::size_t inBlock); // for changing: copies the block, unless it is new here; only then has it one holder
    void PathChanged(const TickTime& inPosition); // points: the keyframe before has to be measured again
    std::vector<ObjectPtr<Block>> mBlocks;        // none is empty
};

template <class T> struct KeyframeBounds {
    T mLowerBound = Ulvo::Limits<T>::Min(), mUpperBound = Ulvo::Limits<T>::Max();
    T Clamp(const T& inValue) const // the upper bound wins; what is no number passes
    {
        const T& value = inValue < mLowerBound ? mLowerBound : inValue;
        return mUpperBound < value ? mUpperBound : value;
    }
};
template <> struct KeyframeBounds<UTF16String> { // none until they are set
    UTF16String mLowerBound, mUpperBound;
    UTF16String Clamp(const UTF16String& inValue) const
    {
        return mUpperBound.empty() ? inValue : std::min(mUpperBound, std::max(mLowerBound, inValue));
    }
};
template <> struct KeyframeBounds<Ulvo::ParamPoint<double>> { // what is infinite becomes the largest number
    static double Clamp(double inValue)
    {
        return std::clamp(inValue, Ulvo::Limits<double>::Min(), Ulvo::Limits<double>::Max());
    }
    Ulvo::ParamPoint<double> Clamp(const Ulvo::ParamPoint<double>& inValue) const
    {
        return {Clamp(inValue.x), Clamp(inValue.y)};
    }
};
template <> struct KeyframeBounds<ZB::BinaryData> {
    const ZB::BinaryData& Clamp(const ZB::BinaryData& inValue) const { return inValue; }
};
using PointBounds = KeyframeBounds<Ulvo::ParamPoint<double>>;
using ArbBounds = KeyframeBounds<ZB::BinaryData>;

class CachedText { // made by the first who asks, on any thread. A copy has none
public:
    CachedText() = default;
    CachedText(const CachedText&) {}
    CachedText& operator=(const CachedText&)
    {
        delete mText.exchange(nullptr);
        return *this;
    }
    ~CachedText() { delete mText.load(); }
    template <class F> const std::string& Get(F inMake) const;

private:
    mutable std::atomic<const std::string*> mText{nullptr};
};

template <class T> struct KeyframeStorage { // all that reading a parameter may need
    using K = ParamKeyframe<T>;
    KeyframeList<K> mKeyframes;
    K mStartKeyframe{kTime_Min};
    bool mIsTimeVarying = true, mIsLocked = false, mDiscontinuousInterpolate = false;
    ImmutableString mName;
    SInt32 mParameterControlType = 17, mParameterGroupControlType = 0;
    KeyframeBounds<T> mBounds;
    SInt64 mTimestamp = 0; // audio: when keyframes last changed
    CachedText mText;

    const K* FindNearest(const TickTime& inTime, const TickTime& inMaxDistance) const; // null: none, here and below
    const K* FindNear(const TickTime& inTime) const { return FindNearest(inTime, kMinKeyframeDistance); }
    void AddKeyframe(const K& inKeyframe); // these as the operations of IComponentParamPrivate
    void UpdateKeyframe(K inKeyframe);
    void MoveKeyframe(K inKeyframe, const TickTime& inNewTime);
    void OffsetKeyframes(const TickTime& inOffset);
    bool RemoveKeyframeRange(const TickTime& inStart, const TickTime& inEnd); // false: nothing changed, both
    bool RefreshKeyframes(const TickTime& inTime, SInt32 inBefore, SInt32 inAfter);
    void Change(const KeyframeStorage& inFrom, const KeyframeStorage& inTo);
};
}
