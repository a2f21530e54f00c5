#include "AutomationWriter.h"
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Component/Action/ComponentParamActions.h>
#include <cmath>
#include <span>

namespace CV {
namespace {

using FloatKeyframe = ZB::Keyframe<float>;

// A control that rested for longer than this gets a keyframe where it began to move, or the curve would ramp to it.
constexpr TickTime kHoldGap(0.03);

constexpr float kLinearityTolerance = 0.01f;
constexpr float kDefaultIntervalMilliseconds = 20;
constexpr double kSecondsPerMillisecond = 0.001;

/// Keeps the first and the last keyframe, and of the others those for which inStays(last kept, keyframe, next) holds.
template <class F> void Thin(std::vector<FloatKeyframe>& ioKeyframes, F inStays)
{
    if (ioKeyframes.size() < 3) return;
    std::vector<FloatKeyframe> kept{ioKeyframes.front()};
    for (std::size_t index = 1; index + 1 < ioKeyframes.size(); ++index)
        if (inStays(kept.back(), ioKeyframes[index], ioKeyframes[index + 1])) kept.push_back(ioKeyframes[index]);
    kept.push_back(ioKeyframes.back());
    ioKeyframes = std::move(kept);
}

bool IsOffTheLine(const FloatKeyframe& inAnchor, const FloatKeyframe& inKeyframe, const FloatKeyframe& inNext)
{
    const double fraction = (inKeyframe.mPosition - inAnchor.mPosition) / (inNext.mPosition - inAnchor.mPosition);
    const float onLine = inAnchor.mValue + static_cast<float>(fraction) * (inNext.mValue - inAnchor.mValue);
    const bool isEndOfFlatRun = (inKeyframe.mValue == inAnchor.mValue) != (inKeyframe.mValue == inNext.mValue);
    return std::abs(onLine - inKeyframe.mValue) > kLinearityTolerance || isEndOfFlatRun;
}

void ThinAsPreferred(std::vector<FloatKeyframe>& ioKeyframes)
{
    if (GetPreference(kPrefsAudioAutomationThinningUseLinear, false)) Thin(ioKeyframes, IsOffTheLine);
    if (!GetPreference(kPrefsAudioAutomationThinningUseInterval, false)) return;

    const float milliseconds = GetPreference(kPrefsAudioAutomationThinningIntervalMSec, kDefaultIntervalMilliseconds);
    const TickTime interval(milliseconds * kSecondsPerMillisecond);
    Thin(ioKeyframes, [&](const FloatKeyframe& inAnchor, const FloatKeyframe& inKeyframe, const FloatKeyframe&) {
        return inKeyframe.mPosition - inAnchor.mPosition > interval;
    });
}

/// A keyframe for each change of the value. inBefore is the keyframe that the pass sets out from.
template <class T>
std::vector<ZB::Keyframe<T>> FindChanges(const ZB::Keyframe<T>& inBefore, std::span<const float> inValues,
                                         const TickTime& inStart, const TickTime& inBlock)
{
    std::vector<ZB::Keyframe<T>> keyframes;
    ZB::Keyframe<T> running = inBefore;
    const auto holdUntil = [&](const TickTime& inTime) {
        const bool hasRested = inTime - running.mPosition > kHoldGap && inTime - inBlock >= running.mPosition;
        if (std::is_same_v<T, float> && hasRested) keyframes.emplace_back(inTime - inBlock, running.mValue);
    };

    TickTime time = inStart;
    for (const float value : inValues) {
        if (static_cast<T>(value) != running.mValue) {
            holdUntil(time);
            running = keyframes.emplace_back(time, static_cast<T>(value));
        }
        time += inBlock;
    }
    holdUntil(time);
    return keyframes;
}

}

template <class T> void WrittenPass<T>::Apply(const IComponentParamPrivateRef& inParam) const
{
    inParam->RemoveKeyframeRange(mStart, mEnd);
    inParam->AddKeyframeVector(mKeyframes);
    inParam->RefreshKeyframes(mStart, mEnd);
}

template <class T> void WriteAutomationAction<T>::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this](const auto& ioParam) {
        for (const WrittenPass<T>& pass : mPasses) pass.Apply(ioParam);
    });
}

template <class T> WrittenPass<T> AutomationWriter<T>::Write(const AutomationPass& inPass)
{
    constexpr bool kIsSwitch = std::is_same_v<T, bool>;
    const std::vector<float>& values = inPass.mValues;
    const TickTime leadOut = inPass.mStart + mBlockDuration * (values.size() + 1);
    using K = ZB::Keyframe<T>;
    const K after(leadOut, GetParamValue<T>(mParam, leadOut));

    TickTime leadIn = kIsSwitch ? inPass.mStart : inPass.mStart - mBlockDuration;
    const bool isAtZero = leadIn >= mEarliestTime && leadIn < kTime_Zero && inPass.mStart >= kTime_Zero;
    leadIn = isAtZero ? kTime_Zero : std::max(leadIn, std::min(mEarliestTime, inPass.mStart));
    // Between the end of the pass before it and the lead-out of that, the curve is not what was heard.
    K before(leadIn, inPass.mIsContinued ? static_cast<T>(inPass.mValueBefore) : GetParamValue<T>(mParam, leadIn));
    if (std::exchange(mOptions.mRemovesFromSpanStart, false)) before.mPosition = mSpanStart;
    // A switch jumps at its first change, so what counts is its state just before.
    if (kIsSwitch) before.mValue = GetParamValue<T>(mParam, before.mPosition - TickTime::TicksToTime(1));

    WrittenPass<T> written{std::max(before.mPosition, mEarliestTime), leadOut, {}};
    std::vector<K>& keyframes = written.mKeyframes.mKeyframes;
    keyframes = FindChanges<T>(before, values, inPass.mStart, mBlockDuration);

    // The lead keyframes come last, so that a recorded one at the same time is the one that stays.
    if constexpr (!kIsSwitch) {
        ThinAsPreferred(keyframes);
        const bool jumpsAtZero = isAtZero && before.mValue != values.front();
        if ((mOptions.mWritesLeadIn || inPass.mIsContinued) && !jumpsAtZero) keyframes.push_back(before);
    }
    if (mOptions.mWritesLeadOut && after.mValue != static_cast<T>(values.back())) keyframes.push_back(after);
    return written;
}

template struct WrittenPass<float>;
template struct WrittenPass<bool>;
template struct WriteAutomationAction<float>;
template struct WriteAutomationAction<bool>;
template struct AutomationWriter<float>;
template struct AutomationWriter<bool>;

}
