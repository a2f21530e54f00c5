/*
 * Checks curves that map clip time to content time, first as bare parameters and then inside a
 * clip. The slope of such a curve is the playback speed, a flat part is a freeze and a falling
 * part plays backwards. Expected values come from small curves that can be followed by hand, or
 * from summing up a ramp's speed step by step. The clip tests change the curve through actions of
 * the root, and empty its messages first where just the next change is to be counted.
 */
#include "ParamFixture.h"
#include <CV/Sequence/MultiTimeTransform.h>
#include <Clip/TestContent.h>
#include <Clip/VideoClip.h>
#include <cmath>

namespace CV {
namespace {

using Curve = TestKeyframes<double>;
// Content times read from a curve that runs forward lie this many seconds above the exact line.
// Tests with a tight tolerance have to add it.
constexpr double kNudge = 0.0001;

IComponentParamRef CreateCurve(const Curve& inKeyframes)
{
    return AddTestKeyframes(CreateTimeComponentParam(), inKeyframes, ZB::kfInterpolation_Time);
}

/// A second at one speed from content time 20, a ramp of two seconds, and a second at the other speed.
void AddRamp(const IComponentParamRef& ioParam, double inFrom, double inTo, double inSteepness)
{
    // Over the two seconds of the ramp the mean speed is half the sum of both, so the content
    // moves by inFrom + inTo: from 1 to 2 it runs from 21 to 24. When the direction changes, the
    // ramp ends at the content time where it began. A speed of 0 does not count as a change of
    // direction.
    const double start = 20 + inFrom, end = inFrom * inTo < 0 ? start : start + inFrom + inTo;
    ZB::Keyframe<double> rampStart = MakeKeyframe(1, start, ZB::kfInterpolation_RampStart);
    rampStart.mOutgoingEase.mSpeed = 90 * inSteepness;
    Direct(ioParam)->AddKeyframe(rampStart, false);
    AddTestKeyframes<double>(ioParam, {{3, end}}, ZB::kfInterpolation_RampEnd);
    AddTestKeyframes<double>(ioParam, {{0, 20}, {4, end + inTo}}, ZB::kfInterpolation_Time);
}

double GetRampSpeed(double inT, double inFrom, double inTo, double inSteepness)
{
    // Steepness 0 gives power 1, an even change. Steepness 1 divides by zero and gives infinity,
    // which pow turns into 0 for a base below 1: the speed then stays as it was and jumps in one
    // instant.
    const double power = 1 / (1 - inSteepness);
    if (inFrom * inTo >= 0) {
        const double part = inT < 0.5 ? std::pow(2 * inT, power) / 2 : 1 - std::pow(2 - 2 * inT, power) / 2;
        return inFrom + part * (inTo - inFrom);
    }
    // The turn lies where both directions cover the same distance, which brings the content back
    // to its start. From 1 to -3 that is at 0.75, since 1 * 0.75 equals 3 * 0.25; a straight line
    // between the speeds would cross zero at 0.25.
    const double turn = inTo / (inTo - inFrom);
    if (inT < turn) return inFrom * (1 - std::pow(inT / turn, power));
    return inTo * (1 - std::pow((1 - inT) / (1 - turn), power));
}

class SpeedCurveTest : public ParamTest {
protected:
    SpeedCurveTest()
    {
        TestContent::RegisterClass();
        mRoot->AddChild(mClip);
    }
    IComponentParamRef GetSpeedParam() const { return mClip->GetTimeRemapping()->GetSpeedParam(); }

    /// Has the ten seconds of the content play in five.
    void DoubleTheSpeed()
    {
        // Needs the clip's first curve, with a keyframe of value 10 at 10. Moving it to 5 keeps
        // its value, so the slope becomes 10 / 5 = 2.
        Execute(Editor(GetSpeedParam())->CreateMoveKeyframeAction(*GetSpeedParam()->GetKeyframe(At(10)), At(5), 0));
    }

    // The content has to be declared before the clip, which is made from it. Both exist before the
    // constructor's body runs.
    const TestContent::Ref mContent = TestContent::Create(At(10));
    const VideoClipRef mClip = VideoClip::Create(mContent, qelmediatypes::kFrameRate_VideoPAL);
};

TEST_F(SpeedCurveTest, TimeRunsByItselfWhereThereAreNoKeyframes)
{
    EXPECT_EQ(ValueAt<double>(CreateCurve({}), 3), 3);
    EXPECT_EQ(CreateCurve({})->GetVelocity(At(3)), 1);

    const IComponentParamRef param = CreateCurve({{2, 4}, {3, 6}, {4, 5}, {5, 6}, {6, 9}});
    // A backward part gets no kNudge, as at 3, and at 4, where the curve turns forward again, the
    // excess is just 0.00001. After the last keyframe the curve heads for content time 86400 at
    // second 86400, the end of a day: from (6, 9) it gains 86391 / 86394 each second.
    const std::pair<double, double> cases[] = {{1, 2 + kNudge},
                                               {2, 4 + kNudge},
                                               {2.5, 5 + kNudge},
                                               {3, 6},
                                               {4, 5.00001},
                                               {5, 6 + kNudge},
                                               {7, 9 + 86391.0 / 86394 + kNudge}};
    for (const auto& [seconds, value] : cases) EXPECT_NEAR(ValueAt<double>(param, seconds), value, 1e-9) << seconds;
    EXPECT_EQ(param->GetVelocity(At(3.5)), -1);
    EXPECT_EQ(param->GetVelocity(At(7)), 0);
    // With the last keyframe beyond a day there is nothing left to head for, and the last value
    // stays.
    EXPECT_EQ(ValueAt<double>(CreateCurve({{0, 0}, {90000, 95000}}), 90001), 95000) << "longer than a day";
}

TEST_F(SpeedCurveTest, ARampPlaysTheIntegralOfItsSpeed)
{
    constexpr int kSteps = 4000;
    for (const auto& [from, to] : {std::pair{1.0, 2.0}, {-3, -1}, {2, 0}, {0, 0}, {1, -3}, {-2, 2}}) {
        for (const double steepness : {0.0, 0.3, 0.8, 0.9999, 1.0}) {
            SCOPED_TRACE(testing::Message() << from << " to " << to << " at " << steepness);
            const IComponentParamRef param = CreateCurve({});
            AddRamp(param, from, to, steepness);
            // A ramp that turns plays 95 % of the distance its speed would give, so the sum is
            // scaled before it is compared.
            const double scale = from * to < 0 ? 0.95 : 1;
            double played = 0;
            for (int step = 1; step < kSteps; ++step) {
                const double t = static_cast<double>(step) / kSteps;
                // Each step lasts 2 / kSteps seconds and counts with the speed in its middle.
                played += 2.0 / kSteps * GetRampSpeed(t - 0.5 / kSteps, from, to, steepness);
                // The multiples of 333 miss the steps 2000 and 3000, where the ramps have their
                // middle or their turn. With steepness 1 the speed jumps there, and a comparison
                // at that instant would mean little.
                if (step % 333 != 0) continue;
                EXPECT_NEAR(ValueAt<double>(param, 1 + 2 * t), 20 + from + scale * played, 5e-4);
                EXPECT_NEAR(param->GetVelocity(At(1 + 2 * t)), GetRampSpeed(t, from, to, steepness), 0.01);
            }
        }
    }
}

TEST_F(SpeedCurveTest, ADurationCountsFreezesAndGoesOnAfterTheLastKeyframe)
{
    // Each entry has a curve, a distance in the content and the clip time needed for it. A freeze
    // counts once it has been passed: with two frozen seconds at the start, distance 1 takes 3
    // seconds but distance 0 takes none. A backward part costs time too, so distance 3 takes 5.
    // Counting starts at clip time 0, even if the curve begins earlier.
    const std::tuple<Curve, double, double> cases[] = {{{}, 3, 3},
                                                       {{{0, 0}, {1, 2}}, 1, 0.5},
                                                       {{{0, 0}, {1, 2}}, 3, 2},
                                                       {{{0, 0}, {2, 0}, {3, 1}}, 1, 3},
                                                       {{{0, 0}, {2, 0}, {3, 1}}, 0, 0},
                                                       {{{0, 0}, {1, 1}, {3, 1}, {4, 2}}, 1, 1},
                                                       {{{0, 0}, {2, 2}, {3, 1}, {5, 3}}, 3, 5},
                                                       {{{-2, -2}, {2, 0}}, 1, 2}};
    for (const auto& [curve, distance, duration] : cases)
        EXPECT_EQ(ITimeComponentParamRef(CreateCurve(curve))->CalculateCurrentDuration(At(distance)), At(duration));
}

TEST_F(SpeedCurveTest, ANewClipRangeShowsTheSameContent)
{
    const Curve doubled{{0, 0}, {2, 4}};
    const struct {
        Curve mOld, mNew;
        // Third case: from 1, two seconds of the old curve show the content from 2 to 5. The new
        // curve reaches 2 at 4 and, going on at normal speed after its last keyframe, 5 at 9, so
        // the range starts at 4 and lasts 5. The difference of 2 compares this with the 3 seconds
        // of content, not with the old duration; hence the first case has -1 although nothing
        // changes.
        double mInPoint, mDuration, mNewInPoint, mNewDuration, mDifference;
    } cases[] = {{doubled, doubled, 0.5, 1, 0.5, 1, -1},
                 {{}, doubled, 1, 2, 0.5, 1, -1},
                 {doubled, {{0, 0}, {8, 4}}, 1, 2, 4, 5, 2},
                 {{}, doubled, 6, 2, 4, 2, 0},
                 {{{-2, -2}, {2, 6}}, {{-2, -2}, {6, 6}}, 0.5, 1, 3, 2, 0}, // in a trimmed copy
                 {{{0, 0}, {2, 2}, {3, 1}}, {}, 1, 2, 1, 2, 0},
                 {{{-2, -2}, {2, 2}}, {{-2, -2}, {6, 2}}, 1, 1, 4, 2, 1}}; // the clip's content once began earlier
    for (const auto& entry : cases) {
        SCOPED_TRACE(&entry - cases);
        // End and in point are read and then overwritten by the call, so each case starts with
        // fresh ones.
        TickTime end = At(100 + entry.mDuration), inPoint = At(entry.mInPoint), difference;
        const ZB::KeyframeVectorPtr keyframes =
            Direct(CreateCurve(entry.mNew))->GetKeyframeVector(kTime_Min, kTime_Max);
        ITimeComponentParamRef(CreateCurve(entry.mOld))
            ->CalculateNewClipRange(*keyframes, At(100), end, inPoint, difference);
        EXPECT_NEAR(inPoint.ToSeconds(), entry.mNewInPoint, 1e-9);
        EXPECT_NEAR(end.ToSeconds(), 100 + entry.mNewDuration, 1e-9);
        EXPECT_NEAR(difference.ToSeconds(), entry.mDifference, 1e-9);
    }
}

TEST_F(SpeedCurveTest, AClipPlaysAlongItsCurveAndAnnouncesEachChange)
{
    const std::string plain = Save(mClip);
    EXPECT_EQ(GetTestKeyframes<double>(GetSpeedParam()), (Curve{{0, 0}, {10, 10}}));
    EXPECT_EQ(GetSpeedParam()->GetName(), u"Speed");
    // Asking for the curve must not alter how the clip is stored.
    EXPECT_EQ(Save(mClip), plain);

    DoubleTheSpeed();
    EXPECT_EQ(mRoot->TakeMessages<ClipChangedMessage>().size(), 1u);
    EXPECT_EQ(mClip->GetDuration(), At(5));
    mClip->SetPlaybackSpeedInternal(2);
    const ZB::ITimeTransformRef transform = mClip->GetTimeTransform();
    // Both speeds apply: clip time 1 becomes 2 through the playback speed, and the curve of slope
    // 2 makes it 4. With true as second argument the curve is left out and 2 remains.
    EXPECT_NEAR(transform->TransformTime(At(1), false).ToSeconds(), 4 + kNudge, 1e-9);
    EXPECT_EQ(transform->TransformTime(At(1), true), At(2));
    EXPECT_EQ(transform->InverseTransformTime(At(4), false), At(2));
    EXPECT_EQ(transform->GetSpeed(At(1)), 4);
    EXPECT_EQ(transform->TransformTime(At(9), false), At(10)) << "the content ends there";
    EXPECT_EQ(ZB::ITimeTransformDataRef(transform)->GetSpeed(), 2);

    // The playback speed is put back by hand because the undo takes back the moved keyframe alone.
    // The messages are emptied so that the one counted below comes from the undo.
    mClip->SetPlaybackSpeedInternal(1);
    mRoot->TakeMessages<ClipChangedMessage>();
    mRoot->Undo();
    EXPECT_EQ(mRoot->TakeMessages<ClipChangedMessage>().size(), 1u);
    EXPECT_EQ(Save(mClip), plain);
}

TEST_F(SpeedCurveTest, ACurveIsCopiedAndStoredWithItsClip)
{
    DoubleTheSpeed();
    // The copy and the text are both made before the undo, so a duration of 5 afterwards shows
    // that the copy has a curve of its own.
    const IClipRef copy = mClip->CreateCopy();
    const std::string text = Save(mClip);
    mRoot->Undo();
    EXPECT_EQ(copy->GetDuration(), At(5));

    const std::size_t reference = text.find("<Keyframes ObjectRef");
    // Cuts from the reference to the end of its line and leaves the line break. If the reference
    // were not in the text, erase would throw, so the test cannot pass by accident.
    const std::string withoutParam = std::string(text).erase(reference, text.find('\n', reference) - reference);
    for (const auto load : kLoaders) {
        UlvoUnknownRef object;
        ASSERT_TRUE(ResultSucceeded(load(text, object)));
        EXPECT_EQ(Save(object), text);
        const IClipRef clip(object);
        EXPECT_EQ(clip->GetDuration(), At(5));
        mRoot->AddChild(clip);
        mRoot->TakeMessages<ClipChangedMessage>();
        // A loaded clip must still listen to its curve. Messages from adding it to the root are
        // taken out first, so the one counted belongs to the removal.
        Execute(Editor(clip->GetTimeRemapping()->GetSpeedParam())->CreateRemoveKeyframeAction(At(5)));
        EXPECT_EQ(mRoot->TakeMessages<ClipChangedMessage>().size(), 1u);

        // Without the stored curve the clip still loads, and it plays its content unchanged.
        ASSERT_TRUE(ResultSucceeded(load(withoutParam, object)));
        EXPECT_TRUE(IClipRef(object)->GetTimeRemapping()->IsIdentity());
    }
}

TEST_F(SpeedCurveTest, ACurveFollowsItsContentAsItGrows)
{
    DoubleTheSpeed();
    // One tick more than the curve covers is too little to add a keyframe. The three seconds the
    // content gains later do add one, at normal speed: from 10 at 5 to 13 at 8.
    mClip->GetTimeRemapping()->ExtendToMediaDuration(At(10) + Ticks(1));
    EXPECT_EQ(GetKeyframeSeconds(GetSpeedParam()), (Seconds{0, 5}));
    // The new duration has to be in place before the message goes out, as the message is what
    // makes the clip look at its content again.
    mContent->mDuration = At(13);
    mContent->Notify(ContentChangedMessage(mContent, kTime_Min, kTime_Max));
    EXPECT_EQ(GetTestKeyframes<double>(GetSpeedParam()), (Curve{{0, 0}, {5, 10}, {8, 13}}));
    EXPECT_NEAR(ValueAt<double>(GetSpeedParam(), 7), 12 + kNudge, 1e-9);
}

TEST_F(SpeedCurveTest, RoundingDoesNotMakeALongContentRemapped)
{
    // At 254016000000 ticks a second, a thousand hours are far more ticks than a double can count
    // one by one. The odd 57 ticks can get lost in the curve, which must still count as identity
    // and give back the exact duration.
    for (const TickTime& duration : {At(3600 * 1000) + Ticks(57), kTime_Max}) {
        const VideoClipRef clip = VideoClip::Create(TestContent::Create(duration), qelmediatypes::kFrameRate_VideoPAL);
        clip->GetTimeRemapping()->ExtendToMediaDuration(duration);
        EXPECT_TRUE(clip->GetTimeRemapping()->IsIdentity());
        EXPECT_EQ(clip->GetTimeRemapping()->GetDuration(), duration);
    }
}

TEST_F(SpeedCurveTest, FreezesAndTurnsBoundTheContentThatCanBeReached)
{
    const ZB::ITimeTransformRef transform(mClip->GetTimeRemapping());
    EXPECT_EQ(transform->GetLowerTimeBound(At(6)), kTime_Zero);
    AddTestKeyframes<double>(GetSpeedParam(), {{5, 5}, {8, 5}}, ZB::kfInterpolation_Time);
    // From within the freeze the content cannot go below 5, and a time before it cannot go above
    // 5. Past the freeze, at 9, the lower bound is 0 again. The speed during the freeze reads as
    // 0.0001, not 0.
    EXPECT_EQ(transform->GetLowerTimeBound(At(6)), At(5));
    EXPECT_EQ(transform->GetLowerTimeBound(At(9)), kTime_Zero);
    EXPECT_EQ(transform->GetUpperTimeBound(At(6)), kTime_Max);
    EXPECT_EQ(transform->GetUpperTimeBound(At(2)), At(5));
    EXPECT_EQ(transform->GetSpeed(At(6)), 0.0001);

    // Slowing evenly from speed 2 to a stop within a second plays one second, of which a turn takes 95 %.
    SetBounds<double>(GetSpeedParam(), 0, 100);
    AddRamp(GetSpeedParam(), 2, -2, 0);
    // The ramp starts at 20 + 2 = 22 and turns 0.95 later. The second ramp mirrors it: it starts
    // at 18 and turns at 17.05, which is the lowest content time seen from after the turn.
    EXPECT_NEAR(transform->GetUpperTimeBound(At(0.5)).ToSeconds(), 22.95, 1e-6);
    AddRamp(GetSpeedParam(), -2, 2, 0);
    EXPECT_NEAR(transform->GetLowerTimeBound(At(3.5)).ToSeconds(), 17.05, 1e-6);
}

TEST_F(SpeedCurveTest, AChainOfTransformsIsUndoneBackwardsAndKeepsTheNarrowestBounds)
{
    const auto chain = MakeObject<MultiTimeTransform>();
    EXPECT_EQ(chain->InverseTransformTime(At(3), true), At(3));
    EXPECT_EQ(chain->GetLowerLimit(), kTime_Min);
    // The first transform is applied first: 3 becomes 10 + 2 * 3 = 16, then 1 + 0.5 * 16 = 9. The
    // way back has to take the second one off first. With true as second argument 16 leads to 3,
    // so the second one is left out.
    chain->AddTimeTransform(ZB::CreateTimeTransform(At(10), 2, At(-5), At(50)));
    chain->AddTimeTransform(ZB::CreateTimeTransform(At(1), 0.5, At(-1), At(60)));
    EXPECT_EQ(chain->TransformTime(At(3), false), At(9));
    EXPECT_EQ(chain->InverseTransformTime(At(9), false), At(3));
    EXPECT_EQ(chain->InverseTransformTime(At(16), true), At(3));
    EXPECT_EQ(chain->GetOrigin(), At(10));
    EXPECT_EQ(chain->GetLowerTimeBound(At(3)), kTime_Zero);
    // Of the upper limits 50 and 60 the smaller one holds for the whole chain.
    EXPECT_EQ(chain->GetUpperTimeBound(At(3)), At(50));
}

}
}
