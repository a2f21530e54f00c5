#include "AutomationWriter.h"
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Component/Action/ComponentParamActions.h>
#include <cmath>
#include <span>

namespace CV {
namespace {

using FloatKeyframe = ZB::Keyframe<float>;
using Pass = AutomationRecording::Pass;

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

/// The number of blocks that it takes to cover a time; none for a negative one.
std::size_t CountBlocks(const TickTime& inTime, const TickTime& inBlock)
{
    return inTime > kTime_Zero ? (inTime.GetTicks() - 1) / inBlock.GetTicks() + 1 : 0;
}

/// Cuts whole blocks off a pass until it lies in a span. False: nothing is left.
bool Trim(Pass& ioPass, const TickTime& inStart, const TickTime& inEnd, const TickTime& inBlock)
{
    if (inBlock <= kTime_Zero) return false;
    const std::size_t early = CountBlocks(inStart - ioPass.mStart, inBlock);
    const std::size_t late = CountBlocks(ioPass.mEnd - inEnd, inBlock);
    ioPass.mStart += inBlock * early;
    ioPass.mEnd -= inBlock * late;
    if (ioPass.mStart >= ioPass.mEnd) return false;
    ioPass.mFirstValue += early;
    ioPass.mValueCount -= early + late;
    return true;
}

}

template <class T> void WriteAutomationAction<T>::Apply() const
{
    mParam->RemoveKeyframeRange(mStart, mEnd);
    mParam->AddKeyframeVector(mKeyframes);
    mParam->RefreshKeyframes(kTime_Zero, IComponentParamPrivate::kAllKeyframes, IComponentParamPrivate::kAllKeyframes);
}

template <class T> void WriteAutomationAction<T>::Commit(const ITransactionRef& inTransaction) const
{
    CommitParamEdit(inTransaction, mParam, [this] { Apply(); });
}

template <class T>
std::vector<WriteAutomationAction<T>> AutomationWriter<T>::Write(const AutomationRecording& inRecording)
{
    std::vector<WriteAutomationAction<T>> actions;
    for (const Pass& recorded : inRecording.mPasses) {
        Pass pass = recorded;
        if (!Trim(pass, mSpanStart, mSpanEnd, inRecording.mBlockDuration)) continue;
        const bool endsRecording = mEndsFlushedRecording && &recorded == &inRecording.mPasses.back();
        actions.push_back(
            WritePass(inRecording, pass, endsRecording ? recorded.mEnd : pass.mEnd + inRecording.mBlockDuration));
    }
    return actions;
}

template <class T>
WriteAutomationAction<T> AutomationWriter<T>::WritePass(const AutomationRecording& inRecording, const Pass& inPass,
                                                        const TickTime& inLeadOutValueTime)
{
    const auto values = std::span(inRecording.mValues).subspan(inPass.mFirstValue, inPass.mValueCount);
    const TickTime block = inRecording.mBlockDuration;
    const TickTime leadOut = inPass.mEnd + block;
    TickTime leadIn = inPass.mStart - block;
    const bool isAtZero = leadIn >= mEarliestTime && leadIn < kTime_Zero && inPass.mStart >= kTime_Zero;
    leadIn = isAtZero ? kTime_Zero : std::max(leadIn, std::min(mEarliestTime, inPass.mStart));

    K before(leadIn, mGetPlayedValue(leadIn));
    if (std::exchange(mRemovesFromSpanStart, false)) before.mPosition = mSpanStart;

    WriteAutomationAction<T> action{mParam, std::max(before.mPosition, mEarliestTime), leadOut, {}};
    std::vector<K>& keyframes = action.mKeyframes.mKeyframes;
    keyframes = FindChanges(before, values, inPass.mStart, block);

    // The lead keyframes come last, so that a recorded one at the same time is the one that stays.
    if constexpr (std::is_same_v<T, float>) {
        ThinAsPreferred(keyframes);
        const bool jumpsAtZero = isAtZero && before.mValue != values.front();
        if (mWritesLeadIn && !jumpsAtZero) keyframes.push_back(before);
    }
    const K after(leadOut, mGetPlayedValue(inLeadOutValueTime));
    if (mWritesLeadOut && after.mValue != static_cast<T>(values.back())) keyframes.push_back(after);
    return action;
}

template struct WriteAutomationAction<float>;
template struct WriteAutomationAction<bool>;
template struct AutomationWriter<float>;
template struct AutomationWriter<bool>;

}
