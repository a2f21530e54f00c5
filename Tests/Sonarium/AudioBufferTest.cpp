/*
 * Checks sample buffers and the views on them: alignment and limits of channels, the mark for
 * silence, and windows that slide over a larger buffer. A view shares the samples of the buffer it
 * is assigned to, so a write through the view shows in the buffer.
 */
#include <Sonarium/AudioBuffer.h>
#include <algorithm>
#include <gtest/gtest.h>
#include <memory>
#include <qelcore/TestReports.h>

using namespace SN;

TEST(AudioBuffer, KeepsChannelsApartAndAligned)
{
    AudioBuffer buffer(64);
    buffer.Init(3, 1001);
    for (Ulvo::UInt32 i = 0; i < 3; ++i) {
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(buffer.GetChannel(i)) % 64, 0u);
        std::fill_n(buffer.GetChannel(i), 1001, float(i));
    }
    EXPECT_EQ(buffer.GetChannel(0)[1000], 0);
    EXPECT_EQ(buffer.GetChannel(1)[0], 1);
    EXPECT_FALSE(buffer.SetBufferSize(999));
    EXPECT_TRUE(buffer.SetBufferSize(1000));
    // A new size leaves the capacity from Init alone, so 1002 breaks the contract below while 1000
    // did not.
    EXPECT_EQ(buffer.GetCapacity(), 1001u);

    TestReports reports;
    EXPECT_THROW(buffer.SetBufferSize(1002), qelcore::config::Error);
    EXPECT_THROW(buffer.GetChannel(3), qelcore::config::Error);
    EXPECT_EQ(reports.Take(), (std::vector<std::string>{"contract inNumFrames <= GetCapacity(): ",
                                                        "contract inChannel < GetNumChannels(): "}));
}

TEST(AudioBuffer, SilenceLastsUntilSomebodyTakesItBack)
{
    AudioBuffer buffer, sound;
    buffer.Init(2, 16);
    sound.Init(1, 8);
    sound.GetChannel(0)[7] = 0.5f;
    EXPECT_FALSE(buffer.IsSilent());
    buffer.FillWithSilence();
    AudioBufferChannel channel;
    channel.Assign(buffer, 1);
    // Writing a sample does not clear the mark: the buffer still counts as silent with a 1 in it
    // until SetNotSilent is called.
    channel.GetChannel(0)[3] = 1;
    EXPECT_TRUE(buffer.IsSilent());
    buffer.SetNotSilent();
    EXPECT_FALSE(buffer.IsSilent());
    EXPECT_EQ(buffer.GetChannel(1)[3], 1);

    buffer.FillWithSilence();
    // One channel of 8 frames goes into two of 16. The target keeps its size and is no longer
    // silent.
    buffer.CopyFrom(sound);
    EXPECT_FALSE(buffer.IsSilent());
    EXPECT_EQ(buffer.GetChannel(0)[7], 0.5f);
    EXPECT_EQ(buffer.GetBufferSize(), 16u);
}

TEST(AudioBuffer, ViewsMoveOverARing)
{
    auto ring = std::make_unique<AudioBuffer>();
    ring->Init(2, 8192);
    ring->GetChannel(0)[7200] = 0.25f;
    AudioSubBuffer window;
    window.Init(1);
    // An offset right at the end gives an empty view and no error. From 7168, 8192 - 7168 = 1024
    // frames are left.
    window.Assign(*ring, 8192);
    EXPECT_EQ(window.GetBufferSize(), 0u);
    window.Assign(*ring, 7168);
    EXPECT_EQ(window.GetBufferSize(), 1024u);
    // Frame 7168 + 32 = 7200 of the ring is now frame 0 of the window.
    window.ShiftOffset(32);
    EXPECT_EQ(window.GetCapacity(), 992u);
    ring.reset();
    EXPECT_EQ(window.GetChannel(0)[0], 0.25f); // the view keeps the samples
    // Only 992 frames are left, so the shift stops at an empty view.
    window.ShiftOffset(1000);
    EXPECT_EQ(window.GetBufferSize(), 0u);

    AudioBuffer mono;
    mono.Init(1, 4);
    AudioBufferChannel lost;
    // There is no channel 1 in mono, which gives a view without frames, whereas a window of two
    // channels is refused below.
    lost.Assign(mono, 1);
    EXPECT_EQ(lost.GetNumChannels(), 1u);
    EXPECT_EQ(lost.GetBufferSize(), 0u);
    TestReports reports;
    window.Init(2);
    EXPECT_THROW(window.Assign(mono, 0), qelcore::config::Error);
    EXPECT_EQ(reports.Take(), std::vector<std::string>{"contract channels <= inBuffer.GetNumChannels(): "});
}
