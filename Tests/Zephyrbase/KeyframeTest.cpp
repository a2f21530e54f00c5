/*
 * Covers keyframes, their lookup by time, the small window cache, and the distance cache used for
 * motion along paths. Two kinds of misuse are told apart: a broken contract throws and reports,
 * while a failed assertion in the caches only reports and lets the call return. Take empties the
 * collected reports, so each check must fetch its own before the next one starts.
 */
#include <Zephyrbase/PointKeyframe.h>
#include <cmath>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <set>

using qelmediatypes::TickTime;
using Reported = std::vector<std::string>;

TEST(Keyframe, HandleTimes)
{
    ZB::Keyframe<float> left(TickTime(1.0)), right(TickTime(3.0));
    // Full influence reaches the middle of the span here. Over two seconds, 0.5 moves the handle
    // 0.5 s to 1.5, and 1.0 moves the other one 1 s back to 2.0.
    left.GetTemporalEase(ZB::kfDirection_Outgoing).SetInfluence(0.5);
    right.GetTemporalEase(ZB::kfDirection_Incoming).SetInfluence(1.0);
    EXPECT_EQ(left.GetOutgoingHandleTime(right.mPosition), TickTime(1.5));
    EXPECT_EQ(right.GetIncomingHandleTime(left.mPosition), TickTime(2.0));
}

TEST(Keyframe, RefusesWhatCallersMustNotPass)
{
    TestReports reports;
    ZB::PointKeyframe keyframe(TickTime(1.0), {1, 2});
    // Expects the throw and exactly one report. The text must match the condition as it is written
    // in the contract, so rewording a condition means changing it here.
    const auto expectRefusal = [&](const auto& inCall, const std::string& inCondition) {
        EXPECT_THROW(inCall(), qelcore::config::Error);
        EXPECT_EQ(reports.Take(), Reported{"contract " + inCondition + ": "});
    };
    const char* const direction = "inDirection == kfDirection_Incoming || inDirection == kfDirection_Outgoing";
    const char* const influence = "inInfluence >= 0.0 && inInfluence <= 1.0";
    expectRefusal([&] { keyframe.GetTemporalEase(2); }, direction);
    expectRefusal([&] { keyframe.GetSpatialTangent(2); }, direction);
    expectRefusal([&] { keyframe.SetSpatialTangent(2, {}); }, direction);
    expectRefusal([&] { keyframe.mIncomingEase.SetInfluence(1.0000001); }, influence);
    // Comparisons with NaN are false, so a condition that states the valid range refuses it; one
    // that tested for values outside the range would let it through.
    expectRefusal([&] { keyframe.mIncomingEase.SetInfluence(std::numeric_limits<double>::quiet_NaN()); }, influence);
    // A neighbour at the same time is refused as well, since the span between the two must not be
    // empty.
    expectRefusal([&] { keyframe.GetIncomingHandleTime(TickTime(1.0)); }, "inPreviousKeyframePosition < mPosition");
    expectRefusal([&] { keyframe.GetOutgoingHandleTime(TickTime(1.0)); }, "inNextKeyframePosition > mPosition");
    // The refused influences were not stored.
    EXPECT_EQ(keyframe.mIncomingEase.GetInfluence(), 0.0);
}

TEST(Keyframe, SetsFindByTime)
{
    // The order goes by position alone, so a bare time is enough to search the set. The values are
    // given in reverse to show the sorting.
    const std::set<ZB::Keyframe<int>, ZB::KeyframePositionLess> keyframes{ZB::Keyframe<int>(TickTime(2.0), 2),
                                                                          ZB::Keyframe<int>(TickTime(1.0), 1)};
    EXPECT_EQ(keyframes.begin()->mValue, 1);
    EXPECT_EQ(keyframes.find(TickTime(2.0))->mValue, 2);
    EXPECT_EQ(keyframes.upper_bound(TickTime(2.0)), keyframes.end());
}

TEST(KeyframeCache, Window)
{
    TestReports reports;
    ZB::KeyframeCache<ZB::Keyframe<int>> cache;
    // A cache that was never filled covers no time, not even 0, although its entries are
    // positioned there.
    for (const TickTime time : {qelmediatypes::kTime_Min, TickTime(), qelmediatypes::kTime_Max})
        EXPECT_FALSE(cache.IsTimeInRange(time));
    EXPECT_EQ(cache.GetWindow()[1].mPosition, TickTime());

    cache.Reset(5);
    for (int i = 0; i < 5; ++i) cache.WriteValue(i, ZB::Keyframe<int>(TickTime(double(i)), i));
    // Both ends of the window count as inside.
    EXPECT_TRUE(cache.IsTimeInRange(TickTime()));
    EXPECT_TRUE(cache.IsTimeInRange(TickTime(4.0)));
    EXPECT_FALSE(cache.IsTimeInRange(TickTime(4.1)));
    EXPECT_EQ(reports.Take(), Reported());

    ZB::Keyframe<int> keyframe(TickTime(), 9);
    // An even size is refused, and 7 is odd but outside the size limits. Neither call changes the
    // size or the contents.
    cache.Reset(4);
    cache.Reset(7);
    // Index 5 is one past the end: the read leaves the caller's keyframe at 9, and the write is
    // dropped.
    cache.ReadValue(5, keyframe);
    cache.WriteValue(5, keyframe);
    const std::string size = "assertion inSize >= kMinKeyframeCacheSize && inSize <= kMaxKeyframeCacheSize: ",
                      index = "assertion inValueIndex < mSize: ";
    EXPECT_EQ(reports.Take(), (Reported{"assertion (inSize % 2) == 1: ", size, index, index}));
    EXPECT_EQ(keyframe.mValue, 9);
    cache.ReadValue(4, keyframe);
    EXPECT_EQ(keyframe.mValue, 4);
    EXPECT_EQ(cache.GetSize(), 5u);
}

TEST(KeyframeRange, IsAVectorToo)
{
    const auto range = std::make_shared<ZB::KeyframeRange<int, ZB::Keyframe<int>>>();
    range->mKeyframes.emplace_back(TickTime(1.0), 1);
    // Code that knows just the base class asks for the parameter type first, which tells it which
    // vector type the cast below may use.
    const ZB::KeyframeVectorPtr vector = range;
    ASSERT_EQ(vector->GetParamType(), ZB::kParamType_Int32);
    EXPECT_EQ(static_cast<ZB::KeyframeVector<ZB::Keyframe<int>>&>(*vector).mKeyframes[0].mValue, 1);
}

TEST(PointKeyframeVelocityCache, MeasuresPaths)
{
    TestReports reports;
    // Asking before initialization gives 0 and a report instead of a throw.
    EXPECT_EQ(ZB::PointKeyframeVelocityCache().GetTotalDistance(), 0.0);
    EXPECT_EQ(reports.Take(), Reported{"assertion mInitialized: "});

    ZB::PointKeyframe left, right(TickTime(2.0), {6, 0});
    InitializeVelocityCache(left, right, left.mVelocityCache);
    const ZB::PointKeyframeVelocityCache& cache = left.mVelocityCache;
    EXPECT_DOUBLE_EQ(cache.GetTotalDistance(), 6);
    // The distances run from index 0 to 32, so 16 is the middle of an evenly travelled path: 3 of
    // 6 units.
    EXPECT_DOUBLE_EQ(cache.mDistances[16], 3);
    EXPECT_DOUBLE_EQ(cache.GetAverageVelocity(), 3);
    // Distances outside the path are held at its ends. The greatest index is 30, because callers
    // also read the entry two places further on.
    EXPECT_EQ(cache.FindDistanceIndex(-1), 0u);
    EXPECT_EQ(cache.FindDistanceIndex(6), 30u);
    for (double distance = 0; distance <= 6; distance += 0.01) {
        const Ulvo::UInt32 k = cache.FindDistanceIndex(distance);
        ASSERT_TRUE(cache.mDistances[k] <= distance && distance <= cache.mDistances[k + 2]) << distance;
    }

    // A quarter of a circle, as curves draw it
    const double handle = 0.5522847498;
    // The arc runs from (0, 0) to (1, 1) around (0, 1), so its length is close to half of pi.
    right.mValue = {1, 1};
    left.mOutgoingTangent = {handle, 0};
    right.mIncomingTangent = {0, -handle};
    InitializeVelocityCache(left, right, left.mVelocityCache);
    EXPECT_NEAR(cache.GetTotalDistance(), 1.5708, 3e-4);
    // The tangents stay set but linear mode ignores them, leaving the straight diagonal.
    left.mSpatialMode = right.mSpatialMode = ZB::kfInterpolation_Linear;
    InitializeVelocityCache(left, right, left.mVelocityCache);
    EXPECT_DOUBLE_EQ(cache.GetTotalDistance(), std::sqrt(2));
}
