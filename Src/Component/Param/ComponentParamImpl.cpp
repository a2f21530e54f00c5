/*
 * Answers the queries of a parameter from one storage, which an operation takes at its start and
 * holds until it is done, so that an edit in between cannot mix two states in one answer. GetValue
 * checks its arguments, gets a storage with measured paths and passes it to Evaluate, which builds
 * a window of the left neighbour, the wanted time and the right neighbour and has the virtual
 * InterpolateValue fill in the middle. GetVelocity takes a similar path through
 * InterpolateVelocity. Derived kinds change single steps through the virtual methods, and edits
 * replace the storage as a whole.
 */
#include <Component/Param/ComponentParamImpl.h>
#include <Component/Param/KeyframeInterpolator.h>
#include <Component/Param/KeyframeSerializer.h>
#include <array>

namespace CV {
namespace {

// The host's controls of values that can change gradually.
constexpr std::array<SInt32, 6> kInterpolatedControlTypes{1, 2, 3, 5, 6, 8};

// Left neighbour, wanted time, right neighbour, in this order. A cache given to Evaluate must have
// room for as many.
constexpr UInt32 kWindowSize = 3;

// Only writers take these locks. Parameters share them so as to stay small.
Ulvo::CriticalSection& GetWriteLock()
{
    static Ulvo::CriticalSectionPool* const sPool = new Ulvo::CriticalSectionPool; // static parameters may outlive it
    return sPool->GetNext();
}

}

template <class T>
ComponentParamImpl<T>::ComponentParamImpl(StoragePtr inStorage) : mKeyframeStorage(GetWriteLock(), std::move(inStorage))
{
}

// Measures on demand: the first reader to find unmeasured paths does the work and offers the
// result to later ones.
template <class T>
auto ComponentParamImpl<T>::ReadMeasured(const TickTime& inStart, const TickTime& inEnd) const -> StoragePtr
{
    StoragePtr storage = Read();
    if (!storage->mKeyframes.HasUnmeasuredPaths()) return storage;
    // Other readers may be using the shared storage, so the measuring is done on a copy.
    const auto measured = std::make_shared<Storage>(*storage);
    measured->mKeyframes.MeasurePaths(inStart, inEnd);
    // If an edit has replaced the storage meanwhile, the edit wins.
    Replace(storage, measured);
    // Even if the replacement failed, the caller gets the measured copy, which then shows the
    // state before that edit.
    return measured;
}

template <class T> void ComponentParamImpl<T>::ShareStorage(const ComponentParamImpl& inSource)
{
    // Both parameters hold the same storage afterwards, until an edit of either puts a changed
    // copy in its own place. If this one is edited between the read and the replacement, that edit
    // stays and nothing is shared.
    Replace(Read(), inSource.Read());
}

template <class T> UTF16String ComponentParamImpl<T>::GetName() const { return Ulvo::MakeString(Read()->mName); }

template <class T> void ComponentParamImpl<T>::SetName(const ImmutableString& inName)
{
    Write([&](Storage& ioStorage) { ioStorage.mName = inName; });
}

template <class T> bool ComponentParamImpl<T>::IsTimeVarying() const { return Read()->mIsTimeVarying; }

template <class T> bool ComponentParamImpl<T>::IsLocked() const { return Read()->mIsLocked; }

template <class T> bool ComponentParamImpl<T>::IsEmpty() const { return Read()->mKeyframes.empty(); }

template <class T> bool ComponentParamImpl<T>::KeyframeExists(const TickTime& inTime) const
{
    return Read()->FindNear(inTime) != nullptr;
}

template <class T>
bool ComponentParamImpl<T>::FindNearestKeyframe(const TickTime& inTime, const TickTime& inMaxDistance,
                                                TickTime& outTime) const
{
    const StoragePtr storage = Read();
    const K* const nearest = storage->FindNearest(inTime, inMaxDistance);
    // Written only after the search, since inTime and outTime may be the same variable, as in
    // CreateUpdateKeyframeAction. Without a match outTime keeps its value.
    if (nearest) outTime = nearest->mPosition;
    return nearest != nullptr;
}

template <class T> void ComponentParamImpl<T>::FindPreviousKeyframe(TickTime& ioTime) const
{
    const StoragePtr storage = Read();
    // A keyframe at the time itself does not count. With keyframes at 1, 2 and 3 and a time of 2,
    // lower_bound gives 2 and the one before it is 1.
    const K* const previous = storage->mKeyframes.GetBefore(storage->mKeyframes.lower_bound(storage->Snap(ioTime)));
    ioTime = previous ? previous->mPosition : kTime_Invalid;
}

template <class T> void ComponentParamImpl<T>::FindNextKeyframe(TickTime& ioTime) const
{
    const StoragePtr storage = Read();
    // Here upper_bound passes over a keyframe at the time itself, so 2 leads to 3.
    const auto next = storage->mKeyframes.upper_bound(storage->Snap(ioTime));
    ioTime = next != storage->mKeyframes.end() ? next->mPosition : kTime_Invalid;
}

template <class T>
void ComponentParamImpl<T>::GetKeyframeList(const TickTime& inStart, const TickTime& inEnd,
                                            std::vector<TickTime>& outTimes) const
{
    const StoragePtr storage = Read();
    const KeyframeList<K>& keyframes = storage->mKeyframes;
    outTimes.clear();
    // Both ends belong to the span.
    for (auto place = keyframes.lower_bound(inStart); place != keyframes.end() && place->mPosition <= inEnd; ++place)
        outTimes.push_back(place->mPosition);
}

template <class T>
void ComponentParamImpl<T>::GetKeyframeList(const TickTime& inStart, const TickTime& inEnd,
                                            ZB::KeyframeRangeBase& outList) const
{
    // The static_cast below relies on this check.
    QELCORE_REQUIRE(outList.GetParamType() == GetType());
    const StoragePtr storage = ReadMeasured();
    const K& start = storage->mStartKeyframe;
    // Works on the storage that the keyframes are copied from, so the values at the ends fit them.
    const auto getValue = [&](const TickTime& inTime) {
        K keyframe;
        Evaluate(*storage, inTime, nullptr, keyframe);
        return keyframe.mValue;
    };

    auto& range = static_cast<ZB::KeyframeRange<T, K>&>(outList);
    range.mKeyframes = storage->mKeyframes.Copy(inStart, inEnd);
    range.mStartValue = inStart == start.mPosition ? start.mValue : getValue(inStart);
    // A span that is open at its end gets the start value there, and nothing is evaluated.
    range.mEndValue = inEnd == kTime_Max ? start.mValue : getValue(inEnd);
    range.mStartTime = inStart;
    range.mEndTime = inEnd;
}

template <class T> ZB::KeyframePtr ComponentParamImpl<T>::GetKeyframe(const TickTime& inTime) const
{
    auto keyframe = std::make_shared<K>();
    GetKeyframe(inTime, *keyframe);
    return keyframe;
}

template <class T> void ComponentParamImpl<T>::GetKeyframe(const TickTime& inTime, ZB::KeyframeBase& outKeyframe) const
{
    QELCORE_REQUIRE(outKeyframe.GetType() == GetType());
    const StoragePtr storage = Read();
    const K* const found = storage->FindNear(inTime);
    if (!found) QELCORE_ASSERT(false, "There is no keyframe at this time.");
    // Should the assertion return, the caller gets a default keyframe instead of a read through
    // null.
    static_cast<K&>(outKeyframe) = found ? *found : K();
}

template <class T> ZB::KeyframePtr ComponentParamImpl<T>::GetStartValue() const
{
    // A copy, which the caller may change without touching the storage.
    return std::make_shared<K>(Read()->mStartKeyframe);
}

template <class T> void ComponentParamImpl<T>::RequireKeyframe(const ZB::KeyframeBase* outKeyframe) const
{
    QELCORE_REQUIRE(outKeyframe);
    QELCORE_REQUIRE(outKeyframe->GetType() == GetType());
}

template <class T> auto ComponentParamImpl<T>::GetTypedCache(ZB::KeyframeCacheBase* inCache) -> ZB::KeyframeCache<K>*
{
    auto* const typedCache = dynamic_cast<ZB::KeyframeCache<K>*>(inCache);
    // The cast gives null for a missing cache as well as for one of another type. Only the latter
    // breaks the contract.
    QELCORE_REQUIRE(typedCache || !inCache, "The cache is one for keyframes of another type.");
    return typedCache;
}

template <class T>
void ComponentParamImpl<T>::GetValue(const TickTime& inTime, ZB::KeyframeCacheBase* ioCache,
                                     ZB::KeyframeBase* outKeyframe) const
{
    RequireKeyframe(outKeyframe);
    // The temporary pointer lives until the end of the statement and so keeps the storage alive
    // while Evaluate uses it.
    Evaluate(*ReadMeasured(), inTime, GetTypedCache(ioCache), static_cast<K&>(*outKeyframe));
}

template <class T>
void ComponentParamImpl<T>::Evaluate(const Storage& inStorage, const TickTime& inTime, ZB::KeyframeCache<K>* ioCache,
                                     K& outKeyframe) const
{
    const TickTime time = inTime; // it may be the position of outKeyframe
    const T& startValue = inStorage.mStartKeyframe.mValue;
    // The code below needs at least one keyframe, or previous and next would both be null. This
    // early way out leaves the cache untouched.
    if (!inStorage.IsKeyframed()) return MakeConstantKeyframe(outKeyframe, time, startValue);

    const KeyframeList<K>& keyframes = inStorage.mKeyframes;
    // A keyframe exactly at the time becomes the left neighbour. With keyframes at 1, 2 and 3, a
    // time of 2 lies between 2 and 3. At 0.5 there is no previous one, so a copy of the first
    // stands in on the left, and at 4 a copy of the last stands in on the right.
    const auto after = keyframes.upper_bound(time);
    const K* const previous = keyframes.GetBefore(after);
    const K* const next = after == keyframes.end() ? nullptr : &*after;

    // These are copies, so clamping and moving them leaves the shared storage as it is.
    std::array<K, kWindowSize> window{previous ? *previous : *next, K(time), next ? *next : *previous};
    auto& [left, target, right] = window;
    if (previous) left.mValue = inStorage.mBounds.Clamp(left.mValue);
    else MakeLeadingKeyframe(left, startValue);
    if (next) right.mValue = inStorage.mBounds.Clamp(right.mValue);
    else MakeTrailingKeyframe(right);

    if (inStorage.mDiscontinuousInterpolate) target = left;
    else InterpolateValue(inStorage, window.data());

    // Keyframes of huge values or speeds can make a curve overflow.
    target.mValue = inStorage.mBounds.Clamp(IsNotANumber(target.mValue) ? left.mValue : target.mValue);
    // In the discontinuous case the target has also taken over the position of its left neighbour.
    target.mPosition = time;
    // The cache must be filled before the target is moved out of the window.
    if (ioCache) std::copy(window.begin(), window.end(), ioCache->GetWindow());
    outKeyframe = std::move(target);
}

// Sets these four fields only. Whatever else outKeyframe holds stays as the caller had it.
template <class T>
void ComponentParamImpl<T>::MakeConstantKeyframe(K& outKeyframe, const TickTime& inTime, const T& inStartValue) const
{
    outKeyframe.mPosition = inTime;
    outKeyframe.mValue = inStartValue;
    outKeyframe.mTemporalMode = ZB::kfInterpolation_Hold;
    outKeyframe.mTemporalFlags = 0;
}

template <class T> void ComponentParamImpl<T>::InterpolateValue(const Storage&, K* ioKeyframes) const
{
    KeyframeInterpolator<T>::InterpolateValue(ioKeyframes, kWindowSize);
}

template <class T> double ComponentParamImpl<T>::GetVelocity(const TickTime& inTime) const
{
    const StoragePtr storage = ReadMeasured();
    const double velocity = storage->mDiscontinuousInterpolate ? 0 : InterpolateVelocity(*storage, inTime);
    // Infinite and undefined speeds count as standing still.
    return std::isfinite(velocity) ? velocity : 0;
}

template <class T>
double ComponentParamImpl<T>::InterpolateVelocity(const Storage& inStorage, const TickTime& inTime) const
{
    const KeyframeList<K>& keyframes = inStorage.mKeyframes;
    const auto right = keyframes.upper_bound(inTime);
    // There is no speed before the first keyframe, nor from the last one on. This also covers an
    // empty list, for which std::prev would be invalid.
    if (right == keyframes.begin() || right == keyframes.end()) return 0;
    const auto left = std::prev(right);
    // Only a time right on a keyframe needs the one before it. With keyframes at 1, 2 and 3, a
    // time of 2 passes on 2, 3 and 1, while 2.5 passes on 2, 3 and again 2.
    const K* const previous = left->mPosition == inTime ? keyframes.GetBefore(left) : nullptr;
    return KeyframeInterpolator<T>::InterpolateVelocity(inTime, *left, *right, previous ? *previous : *left);
}

template <class T> SInt32 ComponentParamImpl<T>::GetParameterControlType() const
{
    return Read()->mParameterControlType;
}

template <class T> SInt32 ComponentParamImpl<T>::GetParameterGroupControlType() const
{
    return Read()->mParameterGroupControlType;
}

// The control type decides first: one that is not in the list, such as 4, supports no mode at all.
// After that, types that follow modes accept any, and colors, held as UInt64, accept linear and
// hold.
template <class T> bool ComponentParamImpl<T>::SupportsInterpolationMode(UInt32 inMode) const
{
    const bool isColor = std::is_same_v<T, UInt64>;
    const bool isColorMode = inMode == ZB::kfInterpolation_Linear || inMode == ZB::kfInterpolation_Hold;
    const bool isGradual = std::ranges::count(kInterpolatedControlTypes, GetParameterControlType()) != 0;
    return isGradual && (kFollowsModes<T> || (isColor && isColorMode));
}

template <class T> void ComponentParamImpl<T>::SetVolatile(bool)
{
    QELCORE_ASSERT(false, "SetVolatile: this kind of parameter cannot be volatile.");
}

template <class T> std::string ComponentParamImpl<T>::AsUTF8String() const
{
    return GetText('\t', /*inIsTrimmed=*/!kIsPoint<T>);
}

template <class T> std::string ComponentParamImpl<T>::GetText(char inSeparator, bool inIsTrimmed) const
{
    const StoragePtr storage = Read();
    return storage->mText.Get([&] {
        // The order is the time-varying flag, the start keyframe, then the list of keyframes, as
        // in "true", tab, start, tab, keyframes, tab.
        std::string text = storage->mIsTimeVarying ? "true" : "false";
        text += inSeparator + KeyframeSerializer<T>::KeyframeToString(storage->mStartKeyframe, inIsTrimmed);
        text += inSeparator + KeyframeSerializer<T>::KeyframesToString(storage->mKeyframes, inIsTrimmed);
        return text += inSeparator;
    });
}

template <class T> void ComponentParamImpl<T>::SetOfflineBinaryKeyframeInfo(const BinaryKeyframeInfo&)
{
    QELCORE_ASSERT(false, "SetOfflineBinaryKeyframeInfo: this kind of parameter holds no bytes.");
}

// The header declares these instances extern and the bodies are only here, so a type that is
// missing from the list would fail to link.
#define CV_INSTANTIATE(T) template class ComponentParamImpl<T>;
CV_FOR_EACH_PARAM_TYPE(CV_INSTANTIATE)
#undef CV_INSTANTIATE

}
