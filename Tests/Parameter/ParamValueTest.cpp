/*
 * Checks what a parameter yields at a time: blended values, velocities, neighbouring keyframes,
 * bounds, and the text it is stored as. Many tests put keyframes in directly, then compare the
 * result with a number worked out by hand or with a curve computed here independently. Where a
 * call is meant to be refused, the expected report has to be taken in the same test, or the
 * fixture fails it at the end. Points get tests of their own, because their pace depends on the
 * length of a path as well as on the eases.
 */
#include "ParamFixture.h"
#include <CV/Component/IVideoFilterArbData.h>
#include <cmath>

namespace CV {
namespace {

using ParamValueTest = ParamTest;

// The Bernstein form of a cubic Bézier curve: inT 0 gives inP0, inT 1 gives inP3, and the two
// points between pull the curve without lying on it. Calling it once for time and once for value
// with the same inT gives a point of an eased segment.
double Cubic(double inT, double inP0, double inP1, double inP2, double inP3)
{
    const double u = 1 - inT;
    return u * u * u * inP0 + 3 * u * u * inT * inP1 + 3 * u * inT * inT * inP2 + inT * inT * inT * inP3;
}

// Takes the keyframe by value, so the caller's own stays unchanged, and gives both sides the same
// ease. A test can therefore use the result at either end of a segment.
template <class K> K WithEase(K inKeyframe, double inSpeed, double inInfluence)
{
    inKeyframe.mTemporalMode = ZB::kfInterpolation_Bezier;
    inKeyframe.mIncomingEase.mSpeed = inSpeed;
    inKeyframe.mIncomingEase.SetInfluence(inInfluence);
    inKeyframe.mOutgoingEase = inKeyframe.mIncomingEase;
    return inKeyframe;
}

TEST_F(ParamValueTest, EveryTypeCodeMakesItsParameterAndOthersThrow)
{
    // The list leaves out 13, which is expected to throw an int and to leave a report. Types 14
    // and 15 offer no control interface, and 14 alone counts as arbitrary data.
    for (const SInt32 type : {5, 6, 7, 8, 9, 10, 11, 12, 14, 15}) {
        const IComponentParamRef param = CreateVideoComponentParam(type);
        EXPECT_EQ(param->GetType(), type);
        EXPECT_EQ(param->IsArbitraryDataType(), type == 14);
        EXPECT_EQ(bool(ZB::IControlRef(param)), type < 14);
        EXPECT_TRUE(param->IsTimeVarying());
        EXPECT_EQ(param->GetStartValue()->mPosition, kTime_Min);
    }
    EXPECT_THROW(CreateVideoComponentParam(13), int);
    ExpectReport("unrecognized type");
    // The audio factory refuses in another way: it throws nothing, but returns an empty reference
    // and reports the types it takes.
    EXPECT_FALSE(CreateAudioComponentParam(ZB::kParamType_Int32));
    ExpectReport("float or bool");
}

// Each fixed ease is the integral of a speed that rises evenly over the first 30 %, or falls over the last.
TEST_F(ParamValueTest, FixedEasesAreTheIntegralsOfTheirSpeeds)
{
    constexpr int kSteps = 1000;
    for (const UInt32 mode : {0, 1, 2, 3}) {
        std::vector<double> distances{0};
        for (int step = 0; step < kSteps; ++step) {
            // The speed is sampled in the middle of each step. Its bends at 0.3 and 0.7 fall on
            // the step borders 300 and 700, so the speed is straight within each step and the sum
            // is exact but for rounding. That allows a tolerance as small as 1e-9.
            const double x = (step + 0.5) / kSteps;
            // Bit 2 of the mode makes the speed rise at the start and bit 1 makes it fall at the
            // end, so 0 is an even pace and 3 eases both ends. Dividing by the last sum later
            // turns distances into parts of the way, which scale the change from 10 to -30.
            distances.push_back(distances.back() +
                                std::min({1.0, mode & 2 ? x / 0.3 : 1, mode & 1 ? (1 - x) / 0.3 : 1}));
        }
        const IComponentParamRef param = CreateTestParam<double>({{1, 10}, {3, -30}}, mode);
        for (int step = 0; step <= kSteps; step += 50)
            EXPECT_NEAR(ValueAt<double>(param, 1 + 2.0 * step / kSteps), 10 - 40 * distances[step] / distances.back(),
                        1e-9);
        EXPECT_EQ(ValueAt<double>(param, -5), 10);
        EXPECT_EQ(ValueAt<double>(param, 50), -30);
    }
}

TEST_F(ParamValueTest, ABezierSegmentRunsThroughItsHandlesAndItsVelocityIsItsSlope)
{
    const IComponentParamRef param = CreateTestParam<double>();
    // The handles follow from speed and influence over the 4 seconds. The left one lies 0.25 * 4 =
    // 1 second in, at 1 + 8 * 1 = 9; the right one 0.5 * 4 = 2 seconds before the end, at 3 - (-1)
    // * 2 = 5. These are the middle arguments of the two Cubic calls.
    Direct(param)->AddKeyframe(WithEase(MakeKeyframe(0, 1.0), 8, 0.25), false);
    Direct(param)->AddKeyframe(WithEase(MakeKeyframe(4, 3.0), -1, 0.5), false);
    for (double t = 0.1; t < 0.95; t += 0.1) {
        const double seconds = Cubic(t, 0, 1, 2, 4);
        EXPECT_NEAR(ValueAt<double>(param, seconds), Cubic(t, 1, 9, 5, 3), 1e-9);
        // The slope is measured from two values 2e-5 seconds apart, so the velocity is checked
        // against the values themselves and not against a second formula.
        const double slope = (ValueAt<double>(param, seconds + 1e-5) - ValueAt<double>(param, seconds - 1e-5)) / 2e-5;
        EXPECT_NEAR(param->GetVelocity(At(seconds)), slope, 1e-5);
    }
}

TEST_F(ParamValueTest, ALinearCornerHasTheMeanOfItsSlopes)
{
    const IComponentParamRef param = CreateTestParam<float>({{0, 0}, {2, 10}, {3, 7}});
    // The slopes are 5 and -3, so the corner at 2 has (5 - 3) / 2 = 1. The first keyframe counts
    // the flat stretch before it as 0 and has 2.5, but the last one has 0 and not -1.5.
    for (const auto& [seconds, velocity] : {std::pair{-1.0, 0.0}, {0, 2.5}, {1, 5}, {2, 1}, {2.5, -3}, {3, 0}})
        EXPECT_EQ(param->GetVelocity(At(seconds)), velocity) << seconds;
    // From here on values jump: 1.9 still has the value of the keyframe at 0, the velocity is 0,
    // and the new value starts exactly at 2.
    Direct(param)->SetDiscontinuousInterpolate(true);
    EXPECT_EQ(param->GetVelocity(At(1)), 0);
    EXPECT_EQ(ValueAt<float>(param, 1.9), 0);
    EXPECT_EQ(ValueAt<float>(param, 2), 10);
}

TEST_F(ParamValueTest, EachTypeBlendsInItsOwnWay)
{
    const IComponentParamRef whole = CreateTestParam<SInt32>({{0, 0}, {4, 10}, {8, 0}});
    // The change is cut towards zero before it is added to the left value. At 3 that is 0 + 7 from
    // 7.5; at 5 it is 10 - 2 from -2.5, hence 8. Cutting the finished sum of 7.5 would give 7 both
    // times.
    EXPECT_EQ(ValueAt<SInt32>(whole, 3), 7);
    EXPECT_EQ(ValueAt<SInt32>(whole, 5), 8);
    // The difference between these two ends does not fit into 32 bits. Half of it, cut to
    // 2147483647, added to INT32_MIN gives -1.
    EXPECT_EQ(ValueAt<SInt32>(CreateTestParam<SInt32>({{0, INT32_MIN}, {2, INT32_MAX}}), 1), -1);
    EXPECT_EQ(ValueAt<UInt32>(CreateTestParam<UInt32>({{0, 4000000000}, {2, 0}}), 1), 2000000000u);
    // Types that do not blend keep the left value until the next keyframe, here still at 0.9 of
    // the way. A 64-bit signed number belongs to them, like switches and text.
    EXPECT_EQ(ValueAt<SInt64>(CreateTestParam<SInt64>({{0, 5}, {1, 9}}), 0.9), 5);
    EXPECT_EQ(ValueAt<bool>(CreateTestParam<bool>({{0, true}, {1, false}}), 0.9), true);
    EXPECT_EQ(ValueAt<UTF16String>(CreateTestParam<UTF16String>({{0, u"one"}, {1, u"two"}}), 0.9), u"one");
    EXPECT_EQ(ValueAt<float>(CreateTestParam<float>({{0, 3}, {1, 9}}, ZB::kfInterpolation_Hold), 0.9), 3);

    // Each group of 16 bits blends for itself, with no carry into its neighbour: 0 and 0x6400 give
    // 0x3200, 0xFFFF and 1 give 0x8000. The result is the plain middle although the keyframes ask
    // for an ease.
    const TestKeyframes<UInt64> colors{{0, 0x0000'6400'1000'FFFF}, {10, 0x6400'0000'1000'0001}};
    EXPECT_EQ(ValueAt<UInt64>(CreateTestParam(colors, ZB::kfInterpolation_EaseIn), 5), 0x3200'3200'1000'8000u);
    EXPECT_EQ(ValueAt<UInt64>(CreateTestParam(colors, ZB::kfInterpolation_Hold), 5), colors[0].second);
}

TEST_F(ParamValueTest, AnUnsignedCurveThatDipsBelowZeroStaysThere)
{
    const IComponentParamRef param = CreateTestParam<UInt32>({{2, 1}});
    // The outgoing handle lies at second 1 with the value 1 - 100 * 1 = -99, which pulls the curve
    // far below zero. The result has to stop at 0, since a negative number turned into an unsigned
    // one would wrap to a huge value.
    Direct(param)->AddKeyframe(WithEase(MakeKeyframe<UInt32>(0, 1), -100, 0.5), false);
    EXPECT_EQ(ValueAt<UInt32>(param, 1), 0u);
}

TEST_F(ParamValueTest, BoundsLimitKeyframesBeforeTheyAreBlendedButNotWhatIsStored)
{
    const IComponentParamRef param = CreateTestParam<SInt32>({{1, 10}, {3, 30}});
    SetBounds<SInt32>(param, 0, 15);
    // The right keyframe counts as 15, so the middle is 10 + 2 = 12, with 2.5 cut to 2. Blending
    // first would give 20 and then 15.
    EXPECT_EQ(ValueAt<SInt32>(param, 2), 12);
    EXPECT_EQ(ValueAt<SInt32>(param, 5), 15);
    EXPECT_EQ(KeyframeAt<SInt32>(param, 3).mValue, 30);

    const ZB::IControlRef control(param);
    ZB::ParamValue<SInt32> value;
    control->SetValue(ZB::ParamValue<SInt32>(99));
    EXPECT_EQ(control->GetValueString(), u"15");
    // A lower bound above the upper one is brought down to it, for the real bounds (20 to 15) as
    // well as for those of the user interface (9 to 4).
    Direct(param)->SetLowerBound(ZB::ParamValue<SInt32>(20));
    control->GetLowerBound(value);
    EXPECT_EQ(value.GetValue(), 15);
    Editor(param)->SetUpperUIBound(ZB::ParamValue<SInt32>(4));
    Editor(param)->SetLowerUIBound(ZB::ParamValue<SInt32>(9));
    control->GetLowerUIBound(value);
    EXPECT_EQ(value.GetValue(), 4);
}

TEST_F(ParamValueTest, ATimeNearAKeyframeMeansThatKeyframe)
{
    const IComponentParamRef param = CreateTestParam<float>({{0, 0}, {1, 1}, {2, 2}});
    // The distance itself still counts as near, and one tick more does not. The two times
    // therefore test both sides of the limit.
    const TickTime near = At(1) - kMinKeyframeDistance, far = near - Ticks(1);
    EXPECT_TRUE(param->KeyframeExists(near));
    EXPECT_FALSE(param->KeyframeExists(far));
    EXPECT_EQ(param->GetKeyframe(near)->mPosition, At(1));

    // The searches write their answer into the time they are given, so the loop works on copies. A
    // time near a keyframe skips that keyframe: near finds 0 and 2, while far finds 0 and 1. With
    // no neighbour on a side the answer is kTime_Invalid.
    for (auto [time, previous, next] : {std::tuple{near, At(0), At(2)},
                                        {far, At(0), At(1)},
                                        {At(0), kTime_Invalid, At(1)},
                                        {At(2), At(1), kTime_Invalid}}) {
        TickTime found = time;
        param->FindPreviousKeyframe(found);
        EXPECT_EQ(found, previous);
        param->FindNextKeyframe(time);
        EXPECT_EQ(time, next);
    }

    TickTime found = At(9);
    // A failed search leaves the given time untouched. With a reach of 0.5, the keyframes at 0 and
    // 1 are equally far from 0.5, and the later one is taken.
    EXPECT_FALSE(param->FindNearestKeyframe(At(0.5), At(0.4), found));
    EXPECT_EQ(found, At(9));
    EXPECT_TRUE(param->FindNearestKeyframe(At(0.5), At(0.5), found));
    EXPECT_EQ(found, At(1));
    // Asking for a keyframe where there is none reports it and yields the one at 0, although the
    // one at 1 is closer.
    EXPECT_EQ(param->GetKeyframe(far)->mPosition, kTime_Zero);
    ExpectReport("no keyframe");
}

TEST_F(ParamValueTest, ARangeHasTheValuesAtItsEndsAndTheStartValueAtOpenOnes)
{
    const IComponentParamRef param = CreateTestParam<float>({{0, 0}, {2, 2}, {4, 8}});
    Editor(param)->SetStartValue(ZB::ParamValue<float>(-1));
    ZB::KeyframeRange<float, ZB::Keyframe<float>> range;
    param->GetKeyframeList(At(2), At(3), range);
    EXPECT_EQ(range.mKeyframes.size(), 1u);
    // The end value is blended, as no keyframe lies at 3: halfway between 2 and 8 is 5. A range
    // open on both sides has the start value -1 at both ends, whatever the outer keyframes hold.
    EXPECT_EQ(std::pair(range.mStartValue, range.mEndValue), std::pair(2.0f, 5.0f));
    param->GetKeyframeList(kTime_Min, kTime_Max, range);
    EXPECT_EQ(range.mKeyframes.size(), 3u);
    EXPECT_EQ(std::pair(range.mStartValue, range.mEndValue), std::pair(-1.0f, -1.0f));
}

TEST_F(ParamValueTest, ValuesOfAnotherTypeAreRefused)
{
    const IComponentParamRef param = CreateTestParam<float>({{0, 1}});
    ZB::Keyframe<double> keyframe;
    ZB::Keyframe<float> fitting;
    ZB::KeyframeCache<ZB::Keyframe<double>> cache;
    const ZB::KeyframeVector<ZB::Keyframe<double>> vector;
    // Each call is paired with a part of the report it must cause, so a call refused for another
    // reason fails the test. The second one passes a fitting keyframe, which leaves the cache as
    // the only thing of the wrong type.
    const std::pair<std::string, std::function<void()>> calls[] = {
        {"outKeyframe->GetType() == GetType()", [&] { param->GetValue(At(0), nullptr, &keyframe); }},
        {"cache", [&] { param->GetValue(At(0), &cache, &fitting); }},
        {"inKeyframe->GetType() == BaseClass::GetType()", [&] { Editor(param)->CreateAddKeyframeAction(keyframe); }},
        {"inKeyframe.GetType() == BaseClass::GetType()", [&] { Direct(param)->UpdateKeyframe(keyframe); }},
        {"inKeyframe.GetType() == GetType()", [&] { Direct(CreateTestFader(0))->UpdateKeyframe(keyframe); }},
        {"inKeyframeVector.GetParamType() == GetType()", [&] { Direct(param)->RemoveKeyframeVector(vector); }},
        {"inKeyframeVector.GetParamType() == GetType()", [&] { Direct(param)->ReplaceKeyframes(vector); }},
        {"inEndTime > inStartTime", [&] { Direct(param)->RemoveKeyframeRange(At(0), At(0)); }},
        {"inPosition >= qelmediatypes::kTime_Zero", [&] { Editor(param)->CreateRippleAction(Ticks(-1), At(1)); }}};
    for (const auto& [report, call] : calls) {
        EXPECT_THROW(call(), ContractViolation) << report;
        ExpectReport(report);
    }
    // A refused call must not have changed anything before it threw, so the single keyframe is
    // still in place.
    EXPECT_EQ(GetKeyframeSeconds(param), Seconds{0});
}

TEST_F(ParamValueTest, ClonesAndSnapshotsKeepWhatTheyWereTakenWith)
{
    const IComponentParamRef param = CreateTestParam<float>({{1, 0.5f}});
    Direct(param)->SetParameterID(7);
    const std::string text = param->AsUTF8String();
    // The first part holds the start value, the second the keyframe with its time in ticks: one
    // second is 254016000000. A change to this text means that stored parameters read differently.
    EXPECT_EQ(text, "true\t-4576860288000000000,0.,0,0,0.,0.,0.,0.\t254016000000,0.5,0,0,0.,0.,0.,0.;\t");

    const IComponentParamRef clone = param->Clone(), snapshot = param->GetSnapshot();
    EXPECT_EQ(Save(clone), Save(param));
    // A snapshot does not offer the interface for direct changes, unlike the parameter it came
    // from. Once the parameter is volatile, its snapshot is the parameter itself and no longer a
    // frozen state.
    EXPECT_FALSE(IComponentParamPrivateRef(snapshot));
    AddTestKeyframes<float>(param, {{2, 1}});
    EXPECT_NE(param->AsUTF8String(), text) << "also without a message";
    EXPECT_EQ(clone->AsUTF8String(), text);
    EXPECT_EQ(snapshot->AsUTF8String(), text);

    param->SetVolatile(true);
    EXPECT_EQ(param->GetSnapshot(), param);
}

TEST_F(ParamValueTest, ModesAreOfferedByTypeAndControl)
{
    // The control type is set before the question because the answer depends on it: mode 2 suits a
    // float parameter with control type 1, but not with 4.
    const auto supports = [](const IComponentParamRef& inParam, SInt32 inControlType, UInt32 inMode) {
        Direct(inParam)->SetParameterControlType(inControlType);
        return inParam->SupportsInterpolationMode(inMode);
    };
    EXPECT_TRUE(supports(CreateTestParam<float>(), 1, 2));
    EXPECT_FALSE(supports(CreateTestParam<float>(), 4, 2));
    EXPECT_TRUE(supports(CreateTestParam<UInt64>(), 1, 4));
    EXPECT_FALSE(supports(CreateTestParam<UInt64>(), 1, 2));
    EXPECT_FALSE(supports(CreateTestParam<bool>(), 1, 0));
    EXPECT_TRUE(supports(CreateTestParam<Point>(), 17, 5));
    EXPECT_TRUE(supports(CreateTimeComponentParam(), 21, 6));
    EXPECT_FALSE(supports(CreateTimeComponentParam(), 21, 0));
}

TEST_F(ParamValueTest, ATrackPickerNamesTheTrackBeforeItsValue)
{
    std::set<SInt32> indices;
    // A value of 5 yields index 4, one less than the value. The values 0 and 0xFFFFFFFF add
    // nothing but -1 between them, and the last entry adds nothing because its control type is not
    // 13.
    for (const auto& [controlType, value] : {std::pair{13, 5u}, {13, 0u}, {13, 0xFFFFFFFFu}, {2, 9u}}) {
        const IComponentParamRef param = CreateTestParam<UInt32>({{0, value}});
        Direct(param)->SetParameterControlType(controlType);
        Direct(param)->CollectIndexReferences(indices);
    }
    EXPECT_EQ(indices, (std::set{-1, 4}));
}

TEST_F(ParamValueTest, APointRunsAlongItsCurveAtAnEvenSpeed)
{
    const IComponentParamRef param = CreateTestParam<Point>();
    ZB::PointKeyframe left(At(0), {0, 0}), right(At(2), {100, 0});
    // Tangents are relative to their keyframe, so the inner points of the curve are (0, 80) and
    // (100 - 10, 0 + 30) = (90, 30). They appear again, split into x and y, in the Cubic calls
    // below.
    left.mOutgoingTangent = {0, 80};
    right.mIncomingTangent = {-10, 30};
    Direct(param)->AddKeyframe(left, false);
    Direct(param)->AddKeyframe(right, false);

    // The curve as a fine polygon, with the length up to each corner.
    std::vector<Point> corners{{0, 0}};
    std::vector<double> lengths{0};
    for (int step = 1; step <= 20000; ++step) {
        const Point corner{Cubic(step / 20000.0, 0, 0, 90, 100), Cubic(step / 20000.0, 0, 80, 30, 0)};
        lengths.push_back(lengths.back() + std::hypot(corner.x - corners.back().x, corner.y - corners.back().y));
        corners.push_back(corner);
    }
    for (double fraction = 0.1; fraction < 0.95; fraction += 0.1) {
        // Even speed means that a part of the time is the same part of the length. The lengths
        // only grow, so a binary search finds the first corner at or beyond that length.
        const Point expected = corners[std::ranges::lower_bound(lengths, fraction * lengths.back()) - lengths.begin()];
        const Point point = ValueAt<Point>(param, 2 * fraction);
        EXPECT_LT(std::hypot(point.x - expected.x, point.y - expected.y), 0.02) << fraction;
    }
    EXPECT_NEAR(param->GetVelocity(At(1)), lengths.back() / 2, 1e-4);
    EXPECT_EQ(ValueAt<Point>(param, -1), left.mValue);
    EXPECT_EQ(ValueAt<Point>(param, 3), right.mValue);
}

// With speed 0 and influence 1/3 at both ends, the part of the way is 3x² - 2x³.
TEST_F(ParamValueTest, EasesShapeThePaceOfAPointOnBothKindsOfPath)
{
    for (const UInt32 spatialMode : {ZB::kfInterpolation_Linear, ZB::kfInterpolation_Bezier}) {
        const IComponentParamRef param = CreateTestParam<Point>();
        // The way from (0, 0) to (30, 40) is 50 long and no tangents are set, so both kinds of
        // path must give the same straight run. The velocity is 50 times the derivative of the
        // part of the way, 6x(1 - x).
        for (ZB::PointKeyframe keyframe : {ZB::PointKeyframe(At(0), {0, 0}), ZB::PointKeyframe(At(1), {30, 40})}) {
            keyframe.mSpatialMode = spatialMode;
            Direct(param)->AddKeyframe(WithEase(keyframe, 0, 1.0 / 3), false);
        }
        for (const double x : {0.25, 0.5, 0.8}) {
            EXPECT_NEAR(ValueAt<Point>(param, x).y, 40 * x * x * (3 - 2 * x), 0.01);
            EXPECT_NEAR(param->GetVelocity(At(x)), 50 * 6 * x * (1 - x), 1e-6);
        }
    }
}

TEST_F(ParamValueTest, AMovedPointHasItsPathsMeasuredAgainButNotThoseOfASnapshot)
{
    const IComponentParamRef param = CreateTestParam<Point>({{0, {0, 0}}, {1, {3, 4}}, {2, {3, 5}}});
    // A segment's measure is kept in the keyframe at its left end, so the time 1.5 fills the one
    // at 1 and leaves the one at 0 empty.
    IPointComponentParamPrivateRef(param)->InitializeVelocityCache(At(1.5));
    EXPECT_FALSE(KeyframeAt<Point>(param, 0).mVelocityCache.IsInitialized());
    EXPECT_TRUE(KeyframeAt<Point>(param, 1).mVelocityCache.IsInitialized());

    const IComponentParamRef snapshot = param->GetSnapshot();
    ZB::PointKeyframe moved = KeyframeAt<Point>(param, 1);
    // Moving the middle point changes the segments on both sides: the left one shrinks from 5 to
    // 1, the right one grows from 1 to 5. A kept measure on either side would show the old
    // velocity.
    moved.mValue = {0, 1};
    Direct(param)->UpdateKeyframe(moved);
    EXPECT_NEAR(param->GetVelocity(At(0.5)), 1, 1e-9);
    EXPECT_NEAR(param->GetVelocity(At(1.5)), 5, 1e-9);
    EXPECT_NEAR(snapshot->GetVelocity(At(0.5)), 5, 1e-9);
    Direct(param)->RemoveKeyframe(At(1));
    EXPECT_NEAR(param->GetVelocity(At(0.5)), std::hypot(3, 5) / 2, 1e-9);
}

// Puts the first byte of each side and the fraction into its result, so a test can read from the
// value what it was asked to blend. Both inputs need at least one byte.
class Blender : public IVideoFilterArbData {
    ULVO_OBJECT(Blender, IVideoFilterArbData)
public:
    Result Compare(const BinaryData&, const BinaryData&, SInt32&) override { return Ulvo::kResult_Failure; }
    Result Interpolate(const BinaryData& inLeft, const BinaryData& inRight, double inFraction,
                       BinaryData& outData) override
    {
        outData = Bytes(std::string{char(*inLeft.GetData()), char(*inRight.GetData())} + std::to_string(inFraction));
        return 0;
    }
};

TEST_F(ParamValueTest, DataIsBlendedByTheHost)
{
    const IComponentParamRef param = CreateTestParam<BinaryData>();
    param->SetOfflineBinaryKeyframeInfo({At(0), Bytes("s"), {{At(0), Bytes("a")}, {At(10), Bytes("b")}}});
    // The bytes are stored in Base64, so "s" becomes cw==, while the times are plain ticks.
    EXPECT_EQ(param->AsUTF8String(), "true\t-4576860288000000000,cw==\t0,YQ==;2540160000000,Yg==;\t");
    EXPECT_EQ(ValueAt<BinaryData>(param, 2.5), Bytes("a")) << "without its effect, a value holds";

    Direct(param)->SetArbitraryData(MakeObject<Blender>());
    // The snapshot is taken after the effect was set, and it can blend too. At 2.5 of 10 seconds
    // the fraction is 0.25, which to_string writes with six digits.
    EXPECT_EQ(ValueAt<BinaryData>(param->GetSnapshot(), 2.5), Bytes("ab0.250000"));
    Direct(param)->SetDiscontinuousInterpolate(true);
    EXPECT_EQ(ValueAt<BinaryData>(param, 2.5), Bytes("a"));
}

TEST_F(ParamValueTest, AnAudioSwitchHasItsStartValueBeforeItsFirstKeyframe)
{
    const IComponentParamRef param = AddTestKeyframes<bool>(CreateTestSwitch(false), {{1, true}});
    EXPECT_FALSE(ValueAt<bool>(param, 0.5));
    EXPECT_TRUE(ValueAt<bool>(param, 1));
    // A parameter from CreateTestParam differs here: before its first keyframe it already has that
    // keyframe's value.
    EXPECT_TRUE(ValueAt<bool>(CreateTestParam<bool>({{1, true}}), 0.5));
}

}
}
