/*
 * Checks the defaults a new keyframe gets from its neighbours (speeds, modes, flags and tangents),
 * the packing of colours, the selection of keyframes and the splitting and reading of text. Most
 * checks build a small parameter, run one helper on a keyframe that is not part of it, and compare
 * with numbers worked out by hand. The selection tests go through actions, so that undo and a
 * shortage of memory are covered too.
 */
#include "ParamFixture.h"
#include <CV/Component/IKeyframeSelection.h>
#include <CV/Component/KeyframeUtils.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/TestMemory.h>
#include <Utils/StringTokenizer.h>

namespace CV {
namespace {

using KeyframeUtilsTest = ParamTest;
using KeyframeSelectionTest = ParamTest;

// Returns the one speed that both sides of the keyframe must share. The keyframe is not added to
// the parameter, so inOthers may hold another one at the same time.
template <class T> double GetAutomaticSpeed(const TestKeyframes<T>& inOthers, double inSeconds, const T& inValue)
{
    ParamKeyframe<T> keyframe = MakeKeyframe(inSeconds, inValue);
    KeyframeUtils::InitializeKeyframeTemporalEaseData(CreateTestParam(inOthers), keyframe);
    EXPECT_EQ(keyframe.mIncomingEase.mSpeed, keyframe.mOutgoingEase.mSpeed);
    return keyframe.mIncomingEase.mSpeed;
}

TEST_F(KeyframeUtilsTest, AnAutomaticEaseFollowsTheNeighbours)
{
    // With a neighbour on both sides the speed is the slope between them, (10 - 0) / (2 - 0) = 5;
    // neither the old keyframe at 1 nor the new value 99 counts. With one neighbour it is half the
    // slope to it: (4 - 0) / 2 = 2 and (4 - 10) / 2 = -3. SInt64 gets no slope at all.
    EXPECT_EQ(GetAutomaticSpeed<float>({{0, 0}, {1, 3}, {2, 10}}, 1, 99), 5);
    EXPECT_EQ(GetAutomaticSpeed<SInt32>({{1, 4}}, 0, 0), 2);
    EXPECT_EQ(GetAutomaticSpeed<UInt32>({{1, 4}}, 0, 10), -3);
    EXPECT_EQ(GetAutomaticSpeed<SInt64>({{1, 4}}, 0, 10), 0);
    // Points are measured by distance. Here 2 per second before and 6 after give 3, not the mean
    // 4. At an end, the expected speed is that of the near segment plus half its lead over the
    // next one: 3 + (3 - 1) / 2 = 4. The same sum for the last case, 1 + (1 - 8) / 2, is negative
    // and is held at 0.
    EXPECT_NEAR(GetAutomaticSpeed<Point>({{0, {0, 0}}, {4, {20, 0}}}, 1, {2, 0}), 3, 1e-9);
    EXPECT_NEAR(GetAutomaticSpeed<Point>({{0, {0, 0}}, {2, {2, 0}}}, 3, {5, 0}), 4, 1e-9);
    EXPECT_EQ(GetAutomaticSpeed<Point>({{1, {1, 0}}, {2, {9, 0}}}, 0, {0, 0}), 0) << "never backwards";

    ZB::Keyframe<double> last = MakeKeyframe(2, 6.0);
    // Each side follows its own neighbour: 6 / 2 = 3 coming in, and 0 going out, where there is
    // none.
    KeyframeUtils::InitializeKeyframeSlopeMatchingEaseData(CreateTestParam<double>({{0, 0}}), last);
    EXPECT_EQ(std::pair(last.mIncomingEase.mSpeed, last.mOutgoingEase.mSpeed), std::pair(3.0, 0.0));
}

TEST_F(KeyframeUtilsTest, ANewKeyframeTakesTheMoreAutomaticModeOfItsNeighbours)
{
    using Mode = std::pair<UInt32, UInt32>;
    // Each row gives mode and flags of the previous keyframe, of the next one, and of the result
    // when both are there.
    const std::array<Mode, 3> cases[] = {{{{5, 2}, {5, 12}, {5, 20}}}, {{{0, 0}, {5, 2}, {5, 18}}},
                                         {{{0, 0}, {6, 0}, {0, 16}}},  {{{8, 0}, {4, 0}, {6, 16}}},
                                         {{{7, 0}, {4, 0}, {4, 16}}},  {{{1, 0}, {3, 0}, {0, 16}}}};
    for (const auto& [previous, next, expected] : cases) {
        const IComponentParamRef param = CreateTestParam<double>();
        ZB::Keyframe<double> keyframe = MakeKeyframe(1, 1.0);
        const auto addAndChoose = [&](double inSeconds, const Mode& inMode) {
            ZB::Keyframe<double> neighbour = MakeKeyframe(inSeconds, inSeconds, inMode.first);
            neighbour.mTemporalFlags = inMode.second;
            Direct(param)->AddKeyframe(neighbour, false);
            // The flags start from a value that no result has, which shows that they are replaced.
            keyframe.mTemporalFlags = 17;
            KeyframeUtils::InitializeKeyframeTemporalInterpolationMode(param, keyframe);
            return Mode(keyframe.mTemporalMode, keyframe.mTemporalFlags);
        };
        // The next neighbour is added first and stands alone, so its mode and flags are taken over
        // unchanged; the rule for two applies once the previous one is there as well.
        EXPECT_EQ(addAndChoose(2, next), next);
        EXPECT_EQ(addAndChoose(0, previous), expected);
        EXPECT_EQ(keyframe.mOutgoingEase.mSpeed, expected.first == 5 ? 1 : 0);
    }
}

TEST_F(KeyframeUtilsTest, TangentsLieAlongTheChordBetweenTheNeighbours)
{
    // A tangent is a sixth of the chord: from (-6, 3) to (6, 3) that is 12 / 6 = 2 to each side. A
    // side is zero when its neighbour is missing or lies at the keyframe's own point.
    const std::tuple<TestKeyframes<Point>, Point, Point> cases[] = {{{}, {0, 0}, {0, 0}},
                                                                    {{{0, {-6, 3}}, {2, {6, 3}}}, {-2, 0}, {2, 0}},
                                                                    {{{0, {0, 0}}, {2, {6, 0}}}, {0, 0}, {1, 0}},
                                                                    {{{2, {0, 6}}}, {0, 0}, {0, 1}}};
    for (const auto& [others, incoming, outgoing] : cases) {
        ZB::PointKeyframe keyframe(At(1));
        keyframe.mSpatialMode = ZB::kfInterpolation_Linear;
        PointKeyframeUtils::InitializeKeyframeSpatialInterpolationMode(CreateTestParam(others), keyframe);
        EXPECT_EQ(keyframe.mSpatialMode, ZB::kfInterpolation_Bezier);
        EXPECT_EQ(keyframe.mIncomingTangent, incoming);
        EXPECT_EQ(keyframe.mOutgoingTangent, outgoing);
    }

    // The other tangent is turned to point the opposite way but keeps its length: 10 against the
    // direction (3, 4) / 5 gives (-6, -8). A zero tangent has no direction, and (0, 1) stands in
    // for it.
    for (const auto& [kept, turned] : {std::pair<Point, Point>{{3, 4}, {-6, -8}}, {{0, 0}, {0, -10}}}) {
        ZB::PointKeyframe keyframe;
        keyframe.mIncomingTangent = kept;
        keyframe.mOutgoingTangent = {10, 0};
        PointKeyframeUtils::ForceContinuousBezierTangent(ZB::kfDirection_Incoming, keyframe);
        EXPECT_EQ(keyframe.mOutgoingTangent, turned);
    }
}

TEST_F(KeyframeUtilsTest, ColorChannelsAreCutOffAndWrapRound)
{
    UInt64 color = 0;
    // Each channel takes 16 bits, in 256ths, and is cut off, not rounded: 0.999 * 256 = 255.7
    // becomes 0x00FF. What does not fit wraps, so -1 / 256 becomes 0xFFFF and 256 becomes 0.
    // Reading back is unsigned, hence 255.996 for the negative one.
    ConvertValueToColorParameter(1, 0.999f, -0.00390625f, 256, color);
    EXPECT_EQ(color, 0x0100'00FF'FFFF'0000u);
    std::array<float, 4> channels;
    ConvertColorParameterToValue(color, channels[0], channels[1], channels[2], channels[3]);
    EXPECT_EQ(channels, (std::array{1.0f, 0.99609375f, 255.99609375f, 0.0f}));
}

Seconds GetSelected(const IKeyframeSelectionRef& inSelection)
{
    // One item is there beforehand, to show that GetItems replaces what it is given.
    std::vector<KeyframeSelectionItem> items(1);
    inSelection->GetItems(items);
    Seconds seconds;
    for (const KeyframeSelectionItem& item : items) seconds.push_back(item.mTime.ToSeconds());
    return seconds;
}

TEST_F(KeyframeSelectionTest, PicksKeyframesFromFurtherAwayThanItRecognisesThem)
{
    const IKeyframeSelectionRef selection =
        KeyframeSelectionFactory::CreateSelection(CreateTestParam<float>({{1, 1}, {2, 2}}));
    // AddItem looks for a keyframe near the time and selects the one at 1, whereas ContainsItem at
    // that same time finds nothing. At 1.5 even AddItem finds none and reports it.
    selection->AddItem(At(1.00005));
    EXPECT_FALSE(selection->ContainsItem(At(1.00005)));
    EXPECT_TRUE(selection->ContainsItem(At(1) + kMinKeyframeDistance));
    selection->AddItem(At(1.5));
    ExpectReport("kfExists");

    const IKeyframeSelectionRef clone = selection->Clone();
    clone->AddAllItems();
    // One tick beside the keyframe is too far for RemoveItem, so both stay selected.
    clone->RemoveItem(At(1) + Ticks(1));
    EXPECT_EQ(GetSelected(clone), (Seconds{1, 2}));
    EXPECT_EQ(GetSelected(selection), Seconds{1});
}

TEST_F(KeyframeSelectionTest, UndoBringsBackTheSelectionAsItWas)
{
    const IComponentParamRef param = Adopt(CreateTestParam<float>({{1, 1}, {2, 2}}));
    const IKeyframeSelectionRef selection = KeyframeSelectionFactory::CreateSelection(param);
    selection->AddAllItems();
    // The actions are all made while both keyframes are selected, and each is undone before the
    // next runs. Moving 1 onto 2 leaves one keyframe and one selected item; there is nothing at 5
    // to move, so that action changes nothing.
    const std::pair<IActionRef, Seconds> cases[] = {
        {CompoundAction::Create({Editor(param)->CreateSetTimeVaryingAction(false), selection->CreateDeleteAllAction()}),
         {}},
        {selection->CreateSetItemTimeAction(At(1), At(3)), {2, 3}},
        {selection->CreateSetItemTimeAction(At(1), At(2)), {2}},
        {selection->CreateSetItemTimeAction(At(5), At(2)), {1, 2}}};
    for (const auto& [action, expected] : cases) {
        Execute(action);
        EXPECT_EQ(GetSelected(selection), expected);
        mRoot->Undo();
        EXPECT_EQ(GetSelected(selection), (Seconds{1, 2}));
        // Without a change, done and undone cannot be told apart in the check that follows.
        if (expected == Seconds{1, 2}) continue;
        ExpectWholeOrNotAtAll(
            mRoot->GetExecutor(), [&] { return action; },
            [&] { return testing::PrintToString(GetSelected(selection)); }, Shortage::kLasting);
        mRoot->Undo();
    }
}

TEST(StringTokenizerTest, RunsOfASingleDelimiterCountAsOne)
{
    // With one delimiter a run counts once, though a leading one still gives an empty token. With
    // two delimiters in the set, each ends a token. Past the end NextToken returns empty text.
    const std::array<UTF16String, 3> cases[] = {{u"a,,b", u",", u"a|b||"},
                                                {u",a", u",", u"|a||"},
                                                {u"a,", u",", u"a|||"},
                                                {u"", u",", u"|||"},
                                                {u"a;;b", u";,", u"a||b|"}};
    for (const auto& [text, delimiters, expected] : cases) {
        StringTokenizer tokenizer(text, delimiters);
        UTF16String tokens;
        for (int count = 0; count < 3; ++count) tokens += tokenizer.NextToken() + u"|";
        EXPECT_EQ(tokens, expected);
    }
}

TEST(StringTokenizerTest, WhatIsNoNumberIsZero)
{
    EXPECT_EQ(StringToDouble(u"+1.5xyz"), 1.5);
    EXPECT_EQ(StringToInt64(u"  -42"), -42);
    // A negative number wraps to 2^32 - 1, and 2^32 itself comes out as 0.
    EXPECT_EQ(StringToUnsignedInt(u"-1"), 4294967295u);
    EXPECT_EQ(StringToUnsignedInt(u"4294967296"), 0u);
    for (const UTF16String text : {u"", u"xyz", u"nan", u"inf", u"1e999", u"+-1"}) EXPECT_EQ(StringToDouble(text), 0);
}

}
}
