/*
 * Builds keyframed parameters for tests and reads them back as plain values. Tests state keyframes
 * as pairs of seconds and value; these become keyframes at tick times on the way in and turn back
 * into seconds on the way out, so that expectations need no tick arithmetic. Adding goes through
 * the private interface, which takes a whole keyframe together with its interpolation mode.
 */
#pragma once
#include <CV/Component/IComponentParam.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <utility>
#include <vector>

/// Seconds and values.
template <class T> using TestKeyframes = std::vector<std::pair<double, T>>;

template <class T>
CV::ParamKeyframe<T> MakeKeyframe(double inSeconds, const T& inValue, CV::UInt32 inMode = ZB::kfInterpolation_Linear)
{
    CV::ParamKeyframe<T> keyframe(CV::TickTime(inSeconds), inValue);
    keyframe.mTemporalMode = inMode;
    return keyframe;
}

/// Adds keyframes directly, and answers the parameter.
template <class T>
CV::IComponentParamRef AddTestKeyframes(const CV::IComponentParamRef& ioParam, const TestKeyframes<T>& inKeyframes,
                                        CV::UInt32 inMode = ZB::kfInterpolation_Linear)
{
    // Keyframes are added one at a time and with notification turned off. An empty list leaves the
    // parameter as it came.
    for (const auto& [seconds, value] : inKeyframes)
        CV::IComponentParamPrivateRef(ioParam)->AddKeyframe(MakeKeyframe<T>(seconds, value, inMode),
                                                            /*inNotify=*/false);
    return ioParam;
}

/// A video parameter with these keyframes.
template <class T>
CV::IComponentParamRef CreateTestParam(const TestKeyframes<T>& inKeyframes = {},
                                       CV::UInt32 inMode = ZB::kfInterpolation_Linear)
{
    return AddTestKeyframes<T>(CV::CreateVideoComponentParam(ZB::ParamTypeOf<T>::value), inKeyframes, inMode);
}

inline std::vector<double> GetKeyframeSeconds(const CV::IComponentParamRef& inParam)
{
    std::vector<CV::TickTime> times;
    inParam->GetKeyframeList(CV::kTime_Min, CV::kTime_Max, times);
    std::vector<double> seconds;
    for (const CV::TickTime& time : times) seconds.push_back(time.ToSeconds());
    return seconds;
}

template <class T> TestKeyframes<T> GetTestKeyframes(const CV::IComponentParamRef& inParam)
{
    const ZB::KeyframeVectorPtr all =
        CV::IComponentParamPrivateRef(inParam)->GetKeyframeVector(CV::kTime_Min, CV::kTime_Max);
    TestKeyframes<T> keyframes;
    // The cast is unchecked: T has to be the value type that the parameter's keyframes were made
    // with, or the behaviour is undefined instead of a test failing.
    for (const auto& keyframe : static_cast<const ZB::KeyframeVector<CV::ParamKeyframe<T>>&>(*all).mKeyframes)
        keyframes.emplace_back(keyframe.mPosition.ToSeconds(), keyframe.mValue);
    return keyframes;
}
