/*
 * Short helpers make times, typed values and bounds for parameter tests, and a fixture carries out
 * actions on a root and watches what is reported. Adopt puts a parameter under the root, Execute
 * runs an action there and expects the result 0. Messages and reports are taken out when they are
 * looked at, so a later check sees just what came after it.
 */
#pragma once
#include "TestParams.h"
#include <Core/TestRoot.h>
#include <Settings/TestDocuments.h>
#include <Zephyrbase/Control.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

namespace CV {

using Point = Ulvo::ParamPoint<double>;
using Seconds = std::vector<double>;
using ContractViolation = qelcore::config::Error;

inline TickTime At(double inSeconds) { return TickTime(inSeconds); }
inline TickTime Ticks(SInt64 inTicks) { return TickTime::TicksToTime(inTicks); }
inline IComponentParamEditorRef Editor(const IComponentParamRef& inParam) { return IComponentParamEditorRef(inParam); }
inline IComponentParamPrivateRef Direct(const IComponentParamRef& inParam)
{
    return IComponentParamPrivateRef(inParam);
}
inline BinaryData Bytes(std::string_view inText) { return BinaryData(inText.data(), inText.size()); }

template <class T> T ValueAt(const IComponentParamRef& inParam, double inSeconds)
{
    return GetParamValue<T>(inParam, At(inSeconds));
}

template <class T> ParamKeyframe<T> KeyframeAt(const IComponentParamRef& inParam, double inSeconds)
{
    // The cast is unchecked, so T has to be the parameter's own value type. The result is a copy:
    // changing it leaves the parameter as it is until the copy is handed back, for instance to
    // UpdateKeyframe.
    return static_cast<const ParamKeyframe<T>&>(*inParam->GetKeyframe(At(inSeconds)));
}

template <class T> T StartValueOf(const IComponentParamRef& inParam)
{
    return static_cast<const ParamKeyframe<T>&>(*inParam->GetStartValue()).mValue;
}

template <class T> void SetBounds(const IComponentParamRef& ioParam, const T& inLower, const T& inUpper)
{
    // The upper bound goes first because a lower bound is held to it: with an upper bound of 15, a
    // lower bound of 20 reads back as 15.
    Direct(ioParam)->SetUpperBound(ZB::ParamValue<T>(inUpper));
    Direct(ioParam)->SetLowerBound(ZB::ParamValue<T>(inLower));
}

/// An audio parameter from 0 to 1.
inline IComponentParamRef CreateTestFader(float inValue)
{
    return CreateFloatAudioComponentParam(ImmutableString::CreateStatic("Volume"), ImmutableString::CreateStatic("dB"),
                                          std::make_shared<ZB::ParamValue<float>>(inValue), 0, 1, false, false);
}

inline IComponentParamRef CreateTestSwitch(bool inValue)
{
    return CreateBoolAudioComponentParam(ImmutableString::CreateStatic("Mute"),
                                         std::make_shared<ZB::ParamValue<bool>>(inValue));
}

/// A root with a history. A test fails when something is reported that it has not taken from mReports.
class ParamTest : public testing::Test {
protected:
    ~ParamTest() override { EXPECT_THAT(mReports.Take(), testing::IsEmpty()); }

    IComponentParamRef Adopt(const IComponentParamRef& inParam)
    {
        mRoot->AddChild(inParam);
        return inParam;
    }
    void Execute(const IActionRef& inAction) { EXPECT_EQ(mRoot->Execute(inAction), 0); }
    std::size_t CountMessages() { return mRoot->TakeMessages<ParamChangedMessage>().size(); }
    void ExpectReport(const std::string& inText)
    {
        // This takes the reports that have come in so far, the matching one and others alike, so
        // the destructor no longer sees them.
        EXPECT_THAT(mReports.Take(), testing::Contains(testing::HasSubstr(inText)));
    }

    const InterfaceRef<TestRoot> mRoot = MakeObject<TestRoot>();
    TestReports mReports;
};

}
