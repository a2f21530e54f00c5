/*
 * Checks small conversions on media properties: rectangles between pixel shapes, nominal against
 * exact pixel ratios, and audio channel layouts and counts. The rectangle cases centre on rounding
 * and on the limits of 32-bit coordinates, because converted rectangles have to convert back
 * unchanged.
 */
#include <Zephyrbase/AudioChannels.h>
#include <Zephyrbase/MediaType.h>
#include <Zephyrbase/PixelAspect.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using qelmediatypes::PixelAspectRatio;
using Ulvo::ParamRect;

TEST(PixelAspect, RectanglesToSquarePixelsAndBack)
{
    const PixelAspectRatio ratio(10, 11);
    // Only the width is scaled, and the left edge stays. 720 * 10 / 11 is about 654.5, rounded to
    // 655, so the right edge is 660. Back again, 655 * 11 / 10 = 720.5 goes to the even 720, which
    // restores 725.
    const ParamRect rect{5, 6, 725, 486}, square = ZB::AdjustPixelAspectRectToSquarePixelRect(rect, ratio);
    EXPECT_EQ(square, (ParamRect{5, 6, 660, 486}));
    EXPECT_EQ(ZB::AdjustSquarePixelRectToPixelAspectRect(square, ratio), rect);
    for (const auto& [width, half] :
         {std::pair(3, 2), {5, 2}, {7, 4}, {-3, -2}, {-5, -2}}) // a half goes to the even neighbour
        EXPECT_EQ(ZB::AdjustPixelAspectRectToSquarePixelRect({0, 0, width, 1}, {1, 2}).right, half) << width;
    // A ratio with a zero part leaves the rectangle alone in both directions, so nothing is
    // divided by zero.
    EXPECT_EQ(ZB::AdjustPixelAspectRectToSquarePixelRect(rect, {0, 1}), rect);
    EXPECT_EQ(ZB::AdjustSquarePixelRectToPixelAspectRect(rect, {0, 1}), rect);
    // The scaled width far exceeds 32 bits; the edge stops at the largest or smallest value
    // instead of wrapping round.
    EXPECT_EQ(ZB::AdjustPixelAspectRectToSquarePixelRect({10, 0, 2000000000, 1}, {4294967295u, 1}).right, 2147483647);
    EXPECT_EQ(ZB::AdjustPixelAspectRectToSquarePixelRect({2000000000, 0, -10, 1}, {4294967295u, 1}).right,
              -2147483647 - 1);
}

TEST(PixelAspect, CorrectsNominalRatiosOnce)
{
    const std::pair<PixelAspectRatio, PixelAspectRatio> cases[] = {
        {{9, 10}, {10, 11}}, {{6, 5}, {40, 33}}, {{16, 15}, {12, 11}}, {{64, 45}, {16, 11}}, {{1, 1}, {1, 1}}};
    for (const auto& [old, corrected] : cases) {
        EXPECT_EQ(ZB::CorrectedPixelAspectRatio(old), corrected);
        // A corrected ratio must not match another entry, or repeated calls would drift.
        EXPECT_EQ(ZB::CorrectedPixelAspectRatio(corrected), corrected);
    }
}

TEST(AudioChannels, Layouts)
{
    const auto getLabels = [](ZB::AudioChannelType inType) {
        std::vector<int> labels;
        for (const auto& channel : ZB::CreateAudioChannelLayout(inType)) labels.push_back(channel.mChannelLabel);
        return labels;
    };
    using Labels = std::vector<int>;
    TestReports reports;
    EXPECT_EQ(getLabels(ZB::kAudioChannelType_None), Labels());
    EXPECT_EQ(getLabels(ZB::kAudioChannelType_Mono), Labels{0});
    EXPECT_EQ(getLabels(ZB::kAudioChannelType_Stereo), (Labels{100, 101}));
    EXPECT_EQ(getLabels(ZB::kAudioChannelType_51), (Labels{100, 101, 104, 105, 102, 103}));
    // The parentheses matter: this is sixteen labels of 0, while braces would make one label of
    // 16.
    EXPECT_EQ(getLabels(ZB::kAudioChannelType_16Channel), Labels(16));
    EXPECT_EQ(reports.Take().size(), 0u);
    // Each of the four types gives an empty layout and one report.
    for (const int type : {-2, 4, 5, 6}) EXPECT_EQ(getLabels(ZB::AudioChannelType(type)), Labels()) << type;
    EXPECT_EQ(reports.Take(), std::vector<std::string>(4, "assertion false: Unrecognised audio channel type"));

    std::vector<Ulvo::UInt32> counts;
    for (int type = -2; type <= 6; ++type) counts.push_back(ZB::GetAudioChannelCount(ZB::AudioChannelType(type)));
    // Types 4 and 5 do have counts, 4 and 8, although no layout is made for them.
    EXPECT_EQ(counts, (std::vector<Ulvo::UInt32>{0, 0, 1, 2, 6, 16, 4, 8, 0}));
}

TEST(MediaType, VideoComesFirst) { EXPECT_LT(ZB::kMediaType_Video, ZB::kMediaType_Audio); }
