/*
 * Maps the time of a clip to the time of its content by a curve, whose keyframes have clip times
 * as positions and content seconds as values. Keyframes and bounds live in one speed parameter,
 * which Create or Serialize must have made before anything else is asked. Queries about the shape
 * of the curve walk neighbouring keyframes in the storage that Read returns, and ramps, which may
 * turn round between two of them, are sampled by ExtremeSearch. The upkeep changes keyframes
 * through Maintain, then fits the bounds to content and keyframes.
 */
#include "TimeRemapping.h"
#include <CV/Core/StoredPart.h>
#include <Component/Param/TimeComponentParam.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Core/OneOwner.h>
#include <cmath>
#include <functional>
#include <limits>

namespace CV {
namespace {

using TimeKeyframe = ZB::Keyframe<double>;

/// How far a time can be off after it has been a number of seconds: one tick, and more for times of several hours.
TickTime GetRoundingTolerance(const TickTime& inTime)
{
    // Twice the epsilon of a double, relative to the time, covers the way to seconds and back.
    // Near zero that would be less than a tick, so one tick is the least.
    const TickTime lost = std::max(inTime, -inTime) * (2 * std::numeric_limits<double>::epsilon());
    return std::max(lost, TickTime::TicksToTime(1));
}

/// Finds the first peak of a curve by scanning it in ever finer steps. With std::less as the order, the first trough.
template <class Order> class ExtremeSearch {
public:
    explicit ExtremeSearch(const IComponentParamRef& inParam) : mParam(inParam) {}

    double FindBetween(const TickTime& inStart, const TickTime& inEnd) const
    {
        // Ten steps for the whole range, so a range of 10 s is first sampled every second.
        return FindFirst(GetSample(inStart), GetSample(inEnd), (inEnd - inStart) / kStepsPerScan);
    }

private:
    static constexpr int kStepsPerScan = 10;
    static constexpr TickTime kFinestStep{0.00001};

    struct Sample {
        TickTime mTime;
        double mValue;
    };

    Sample GetSample(const TickTime& inTime) const { return {inTime, GetParamValue<double>(mParam, inTime)}; }
    // The second value wins only if it comes strictly before the first in the order, so equal
    // values keep the first.
    static double Choose(double inOne, double inOther) { return Order()(inOther, inOne) ? inOther : inOne; }

    // Walks on while the samples get better. The first one that doesn't shows that an extreme lies
    // between the sample before the best and this one, and that stretch is searched again in steps
    // a tenth as long. With a peak at 3.4 s and steps of 1 s, 3 s is the best and 4 s is lower, so
    // the next scan goes from 2 s to 4 s in steps of 0.1 s.
    double FindFirst(const Sample& inStart, const Sample& inEnd, const TickTime& inStep) const
    {
        Sample beforeBest = inStart, best = inStart;
        // The limit on the step ends the recursion. Below it no more samples are taken, and the
        // better end of the stretch is the answer.
        for (TickTime time = inStart.mTime + inStep; inStep >= kFinestStep && time < inEnd.mTime; time += inStep) {
            const Sample sample = GetSample(time);
            // An equal value counts as no better, so a flat stretch is searched at once. The best
            // sample is compared again, as the finer scan may end with a worse one.
            if (!Order()(sample.mValue, best.mValue))
                return Choose(FindFirst(beforeBest, sample, inStep / kStepsPerScan), best.mValue);
            // The former best has to be kept, because the extreme can lie on either side of the
            // best sample.
            beforeBest = std::exchange(best, sample);
        }
        return Choose(inStart.mValue, inEnd.mValue);
    }

    const IComponentParamRef mParam;
};

}

TimeRemapping::TimeRemapping() : Node("TimeRemapping"), mSpeedParam(this) {}

TimeRemapping::~TimeRemapping() = default;

static TimeKeyframe MakeKeyframe(const TickTime& inTime, const TickTime& inContentTime)
{
    // The position stays in ticks, but the value is a double of seconds. That is why comparisons
    // of the two elsewhere allow for rounding.
    TimeKeyframe keyframe(inTime, inContentTime.ToSeconds());
    keyframe.mTemporalMode = ZB::kfInterpolation_Time;
    return keyframe;
}

ITimeRemappingRef TimeRemapping::Create()
{
    const auto timeRemapping = MakeObject<TimeRemapping>();
    timeRemapping->InitSpeedParam();
    return timeRemapping;
}

ITimeRemappingRef TimeRemapping::Create(const TickTime& inStart, const TickTime& inEnd)
{
    const auto timeRemapping = MakeObject<TimeRemapping>();
    timeRemapping->InitSpeedParam();
    // The lower bound is set here because SetEndOfContent leaves it alone and InitSpeedParam has
    // put it at 0.
    timeRemapping->mSpeedParam->SetLowerBound(ZB::ParamValue<double>(inStart.ToSeconds()));
    timeRemapping->SetEndOfContent(inEnd.ToSeconds());
    for (const TickTime& time : {inStart, inEnd})
        timeRemapping->mSpeedParam->AddKeyframe(MakeKeyframe(time, time), /*inNotify=*/false);
    return timeRemapping;
}

void TimeRemapping::InitSpeedParam()
{
    const UTF16String name = qelcore::config::Localizer::GetString("$$$/Velquor/Corvel/TimeRemapping/Speed=Speed");
    mSpeedParam = MakeObject<TimeComponentParam>();
    mSpeedParam->SetName(ImmutableString::CreateDynamic(name), /*inNotify=*/false);
    mSpeedParam->SetParameterControlType(kParamControlType_SpeedCurve);
    mSpeedParam->SetLowerBound(ZB::ParamValue<double>(0));
    // No content is known yet, so the end is as late as a time can be.
    SetEndOfContent(kTime_Max.ToSeconds());
}

// Moves the upper bound together with the range for the user interface, which begins at 0 even
// where the lower bound of the values is another.
void TimeRemapping::SetEndOfContent(double inSeconds)
{
    mSpeedParam->SetUpperBound(ZB::ParamValue<double>(inSeconds));
    mSpeedParam->SetLowerUIBound(ZB::ParamValue<double>(0));
    mSpeedParam->SetUpperUIBound(ZB::ParamValue<double>(inSeconds));
}

bool TimeRemapping::IsIdentity() const
{
    // A curve without keyframes counts as identity too. Otherwise each keyframe must have its own
    // position as its value, within the tolerance.
    const auto storage = mSpeedParam->Read();
    for (const TimeKeyframe& keyframe : storage->mKeyframes) {
        const TickTime difference = TickTime(keyframe.mValue) - keyframe.mPosition;
        if (std::max(difference, -difference) > GetRoundingTolerance(keyframe.mPosition)) return false;
    }
    return true;
}

TickTime TimeRemapping::GetDuration() const
{
    const auto storage = mSpeedParam->Read();
    // This is clip time, not content time: a curve that plays 10 s at double speed lasts 5 s.
    return storage->mKeyframes.empty() ? kTime_Zero : storage->mKeyframes.back().mPosition;
}

IComponentParamRef TimeRemapping::GetSpeedParam() const { return mSpeedParam.Get(); }

void TimeRemapping::InitializeKeyframes(const TickTime& inDuration)
{
    // A curve that has keyframes already is left as it is.
    if (!mSpeedParam->IsEmpty()) return;
    for (const TickTime& time : {kTime_Zero, inDuration})
        mSpeedParam->AddKeyframe(MakeKeyframe(time, time), /*inNotify=*/false);
}

void TimeRemapping::ExtendToMediaDuration(const TickTime& inMediaDuration)
{
    const auto storage = mSpeedParam->Read();
    if (storage->mKeyframes.empty()) return;
    const TimeKeyframe& last = storage->mKeyframes.back();
    // Measured in content time. If the last keyframe is at 4 s and plays 8 s of a media of 10 s, 2
    // s are missing, and the new keyframe goes to 6 s with the value 10. The added part so plays
    // at normal speed.
    const TickTime missing = inMediaDuration - TickTime(last.mValue);
    if (missing <= GetRoundingTolerance(inMediaDuration)) return;
    // The bound goes up first, so that the new keyframe lies within it.
    SetEndOfContent(inMediaDuration.ToSeconds());
    const TimeKeyframe added = MakeKeyframe(last.mPosition + missing, inMediaDuration);
    mSpeedParam->Maintain([&](auto& ioStorage) { ioStorage.AddKeyframe(added); });
}

void TimeRemapping::FollowPictures(const TickTime& inShift, const ITransactionRef& inSteps)
{
    struct MoveKeyframes {
        InterfaceRef<TimeComponentParam> mParam;
        TickTime mShift;
        // Read when the step is made, before anything moves. Undo puts this storage back whole
        // instead of shifting by the opposite amount.
        TimeComponentParam::StoragePtr mFormer = mParam->Read();
        void Do()
        {
            mParam->Maintain([&](auto& ioStorage) { ioStorage.FollowPictures(mShift); });
        }
        void Undo() { mParam->PutBack(mFormer); }
    };
    AddStep(inSteps, MoveKeyframes{mSpeedParam.Get(), inShift});
}

void TimeRemapping::FollowEndOfContent(const TickTime& inContentDuration)
try {
    if (inContentDuration <= kTime_Zero || mSpeedParam->IsEmpty()) return;
    // A curve that the user has ended before the content stays so until there is more of that.
    const bool hasMoved = mSpeedParam->Read()->mBounds.mUpperBound != inContentDuration.ToSeconds();
    // An edited curve is only made longer, and only when the end of the content is not the known
    // one. An identity is rebuilt to end with the content, whether that is now longer or shorter.
    if (!IsIdentity()) {
        if (hasMoved) ExtendToMediaDuration(inContentDuration);
    } else if (const TickTime formerEnd = GetDuration(); formerEnd != inContentDuration)
        mSpeedParam->Maintain([&](auto& ioStorage) {
            const TickTime start = ioStorage.mKeyframes.begin()->mPosition; // also the end if there was no content yet
            // If the curve ended at 8 s and the content now has 10 s, the keyframe at 8 s goes and
            // one at 10 s comes. With 5 s of content, all from 5 s on go. A curve without length
            // loses its start as well, so that is inserted again.
            ioStorage.mKeyframes.erase(std::min(formerEnd, inContentDuration), kLastTick);
            for (const TickTime& time : {start, inContentDuration})
                ioStorage.mKeyframes.insert(MakeKeyframe(time, time));
        });

    // A subclip that was linked to more of its tape plays what lies behind its end, and the curve of a clip that has gone
    // to a trimmed copy begins before that.
    const auto storage = mSpeedParam->Read();
    // Begins with the bounds of the content and widens them by the keyframes: values from -2 to 12
    // in a content of 10 s give the bounds -2 and 12.
    double start = 0, end = inContentDuration.ToSeconds();
    for (const TimeKeyframe& keyframe : storage->mKeyframes) {
        start = std::min(start, keyframe.mValue);
        end = std::max(end, keyframe.mValue);
    }
    if (storage->mBounds.mLowerBound != start) mSpeedParam->SetLowerBound(ZB::ParamValue<double>(start));
    if (storage->mBounds.mUpperBound != end) SetEndOfContent(end);
} catch (const std::bad_alloc&) {
    // No edit fails for this, nor its way back: the next change or load makes up for it.
}

std::pair<TickTime, TickTime> TimeRemapping::GetPlayedContent(const TickTime& inStart, const TickTime& inEnd) const
{
    double first = std::numeric_limits<double>::max(), last = std::numeric_limits<double>::lowest();
    // Takes both ends in either order, so a part that plays backwards needs no case of its own.
    const auto include = [&](double inOne, double inOther) {
        first = std::min({first, inOne, inOther});
        last = std::max({last, inOne, inOther});
    };
    const auto storage = mSpeedParam->Read();
    // Stands in for a keyframe at zero, so a curve whose first keyframe comes later has a segment
    // before it.
    TimeKeyframe left = MakeKeyframe(kTime_Zero, kTime_Zero);
    for (const TimeKeyframe& right : storage->mKeyframes) {
        const TickTime start = std::max(inStart, left.mPosition), end = std::min(inEnd, right.mPosition);
        if (left.mTemporalMode == ZB::kfInterpolation_RampStart && start < end) { // it may turn round
            include(ExtremeSearch<std::less<>>(GetSpeedParam()).FindBetween(start, end),
                    ExtremeSearch<std::greater<>>(GetSpeedParam()).FindBetween(start, end));
        } else if (start < end) {
            const double speed = SegmentSpeed(left, right);
            // With a left keyframe at 2 s of value 2 and a speed of 2, the times 3 s to 5 s play 4
            // s to 8 s.
            include(left.mValue + (start - left.mPosition).ToSeconds() * speed,
                    left.mValue + (end - left.mPosition).ToSeconds() * speed);
        }
        left = right;
    }
    // Behind the last keyframe play goes on at normal speed. After one at 10 s of value 20, a
    // range from 8 s to 13 s adds 20 s to 23 s.
    const double end = left.mValue + (inEnd - left.mPosition).ToSeconds();
    if (inEnd > left.mPosition) include(left.mValue + std::max(inStart - left.mPosition, kTime_Zero).ToSeconds(), end);
    return {TickTime(first), TickTime(last)};
}

ITimeRemappingRef TimeRemapping::Clone() const
{
    const auto copy = MakeObject<TimeRemapping>();
    copy->mSpeedParam = InterfaceRef<TimeComponentParam>(mSpeedParam->Clone());
    return copy;
}

TickTime TimeRemapping::TransformTime(const TickTime& inTime, bool) const
{
    TimeKeyframe keyframe;
    // The content time is taken from the keyframe that the parameter fills in for this time.
    mSpeedParam->GetValue(inTime, nullptr, &keyframe);
    return TickTime(keyframe.mValue);
}

double TimeRemapping::GetSpeed(const TickTime& inTime) const
{
    constexpr double kSlowest = 0.0001;
    const double speed = mSpeedParam->GetVelocity(inTime);
    // The sign is kept, so backward play stays backward: -0.00002 becomes -0.0001, while 0 becomes
    // 0.0001.
    return speed >= 0 ? std::max(speed, kSlowest) : std::min(speed, -kSlowest);
}

// Two keyframes of one value are the ends of a freeze, or of a ramp that turns round between them.
// The bounds come from the nearest such pair, so the search goes outwards from the time.
TickTime TimeRemapping::GetLowerTimeBound(const TickTime& inTime) const
{
    const auto storage = mSpeedParam->Read();
    const KeyframeList<TimeKeyframe>& keyframes = storage->mKeyframes;
    if (keyframes.empty()) return kTime_Zero;

    // Starts with the segment that holds the time, or with the last one for a time at or behind
    // the last keyframe.
    auto right = keyframes.upper_bound(inTime);
    if (right == keyframes.end()) --right;
    for (; const TimeKeyframe* const left = keyframes.GetBefore(right); --right) {
        if (left->mValue != right->mValue) continue;
        if (right->mTemporalMode == ZB::kfInterpolation_RampEnd) {
            // Only a ramp that dips below its two equal ends gives a lower bound. One that rises
            // above them is passed over here and counts for the upper bound.
            const double lowest =
                ExtremeSearch<std::less<>>(GetSpeedParam()).FindBetween(left->mPosition, right->mPosition);
            if (lowest < left->mValue) return TickTime(lowest);
        } else if (right->mPosition >= inTime) {
            return TickTime(right->mValue);
        }
    }
    return kTime_Zero;
}

TickTime TimeRemapping::GetUpperTimeBound(const TickTime& inTime) const
{
    const auto storage = mSpeedParam->Read();
    const KeyframeList<TimeKeyframe>& keyframes = storage->mKeyframes;

    // Steps back to the last keyframe before the time, so that a ramp around the time is looked at
    // too.
    auto left = keyframes.lower_bound(inTime);
    if (left != keyframes.begin()) --left;
    for (; const TimeKeyframe* const right = keyframes.GetAfter(left); ++left) {
        if (left->mValue != right->mValue) continue;
        if (right->mTemporalMode == ZB::kfInterpolation_RampEnd) {
            const double highest =
                ExtremeSearch<std::greater<>>(GetSpeedParam()).FindBetween(left->mPosition, right->mPosition);
            if (highest > left->mValue) return TickTime(highest);
        } else if (left->mPosition >= inTime) {
            // A freeze must begin at or after the time. With content 5 s held from 5 s to 7 s, the
            // time 3 s gets the bound 5 s, while 6 s lies within the freeze and the search goes
            // on.
            return TickTime(left->mValue);
        }
    }
    return kTime_Max;
}

void TimeRemapping::OnChildMessage(const Message& inMessage)
{
    // Passes changes of the parameter on to those who listen to this node, and no other messages
    // of its child.
    if (const auto* const message = MessageCast<ParamChangedMessage>(inMessage)) Notify(*message);
}

void TimeRemapping::Serialize(StoredPart& ioPart)
{
    // The keyframes of the first version meant something else, and are dropped.
    if (ioPart.GetVersion() >= 2) {
        Node::Serialize(ioPart);
        SerializeOwned(ioPart, "Keyframes", mSpeedParam);
    }
    if (ioPart.IsWriting()) return;
    // A document of the first version has left no parameter, so it gets a new one without
    // keyframes.
    if (mSpeedParam) SetEndOfContent(mSpeedParam->Read()->mBounds.mUpperBound); // the UI bounds are not stored
    else InitSpeedParam();
}

CV_CREATABLE_CLASS(TimeRemapping)

}
