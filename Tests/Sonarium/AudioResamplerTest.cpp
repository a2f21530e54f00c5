/*
 * Checks that a resampler asks for the right number of input frames and gives the right sound
 * however the work is split. It keeps its position between calls: GetNumInputFrames tells what the
 * next batch needs, and Resample then has to get exactly that number. Convert repeats these two
 * steps for a list of batches, and the tests compare its output with another run or with a
 * computed sine.
 */
#include <Sonarium/AudioResampler.h>
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <qelcore/TestReports.h>
#include <random>
#include <vector>

using namespace SN;

namespace {
// Gives the converter what it asks for, in batches of these sizes, and collects what it makes.
template <class Resampler>
std::vector<float> Convert(Resampler& ioResampler, const std::vector<float>& inSamples,
                           const std::vector<Ulvo::UInt32>& inBatches)
{
    std::vector<float> result;
    std::size_t consumed = 0;
    for (const Ulvo::UInt32 batch : inBatches) {
        // Has to be asked anew for each batch, since equal batches can need different numbers of
        // frames.
        const Ulvo::UInt32 needed = ioResampler.GetNumInputFrames(batch);
        AudioBuffer in, out;
        in.Init(1, needed);
        out.Init(1, batch);
        // The caller must pass enough samples for the batches together, as copy_n does not look
        // for the end.
        std::copy_n(inSamples.begin() + consumed, needed, in.GetChannel(0));
        ioResampler.Resample(in, out, needed, batch);
        result.insert(result.end(), out.GetChannel(0), out.GetChannel(0) + batch);
        consumed += needed;
    }
    return result;
}
}

TEST(AudioResampler, CountsInputFramesExactly)
{
    const IAudioResamplerSpecializedRef slow =
        AudioResamplerFactory::CreateSpecializedResampler(FrameRate(2.0), FrameRate(3.0), 1);
    const std::vector<float> samples(20000);
    Ulvo::UInt32 consumed = 0;
    for (int i = 0; i < 16; ++i) {
        consumed += slow->GetNumInputFrames(512);
        Convert(*slow.Get(), samples, {512});
    }
    // 16 batches of 512 are 8192 frames, which need 8192 * 2 / 3 = 5461.3 input frames, so 5462.
    // Rounding up each batch on its own would give 16 * 342 = 5472.
    EXPECT_EQ(consumed, 5462u);
    // The fraction taken too early now counts: 16384 frames need 10923 in total, and 10923 - 5462
    // = 5461.
    EXPECT_EQ(slow->GetNumInputFrames(8192), 5461u);
    EXPECT_EQ(
        AudioResamplerFactory::CreateSpecializedResampler(FrameRate(1.0), FrameRate(2.0), 1)->GetNumInputFrames(8192),
        4096u);
}

TEST(AudioResampler, BatchesAndKindsMakeNoDifference)
{
    std::vector<float> noise(20000);
    std::mt19937 random;
    for (float& sample : noise) sample = std::uniform_real_distribution<float>(-1, 1)(random);
    const FrameRate in = qelmediatypes::kFrameRate_Audio44100, out = qelmediatypes::kFrameRate_Audio48000;
    const auto special = AudioResamplerFactory::CreateSpecializedResampler(in, out, 1);
    const auto general = AudioResamplerFactory::CreateAudioResampler(qelmediatypes::kRenderQuality_Maximum);
    // Works at the reversed rates first, so that anything left over from them would spoil the
    // comparison.
    general->SetRates(out, in, 1, 0);
    Convert(*general.Get(), noise, {100});
    general->SetRates(in, out, 1, 0); // starts again
    // Both lists add up to 16384 frames, the second with an empty batch and odd sizes. The samples
    // have to be exactly equal.
    EXPECT_EQ(Convert(*special.Get(), noise, {8192, 8192}),
              Convert(*general.Get(), noise, {1, 0, 511, 7680, 4097, 4095}));
}

TEST(AudioResampler, KeepsSinesAndDropsWhatTheNewRateCannotHold)
{
    using std::numbers::pi;
    for (const auto& rates :
         {std::pair(44100.0, 48000.0), {48000.0, 44100.0}, {96000.0, 48000.0}, {11025.0, 192000.0}}) {
        const double from = rates.first, to = rates.second;
        // The output lags by 32 input frames, or by more when the rate falls: 64 from 96000 to
        // 48000. The sine there has 0.35 * 48000 = 16800 Hz, which both rates can hold.
        const double delay = std::ceil(32 * std::max(from / to, 1.0)), frequency = 0.35 * std::min(from, to);
        std::vector<float> sine(40000), high(40000);
        for (std::size_t i = 0; i < sine.size(); ++i) {
            sine[i] = static_cast<float>(std::sin(2 * pi * frequency * double(i) / from));
            // Lies just below half the input rate. From 48000 to 44100 it is 23520 Hz, above the
            // 22050 Hz that the output can hold, so it has to vanish.
            high[i] = static_cast<float>(std::sin(2 * pi * 0.49 * double(i)));
        }
        const auto convert = [&](const std::vector<float>& inSamples) {
            return Convert(*AudioResamplerFactory::CreateSpecializedResampler(FrameRate(from), FrameRate(to), 1).Get(),
                           inSamples, {8192});
        };
        const std::vector<float> kept = convert(sine), dropped = convert(high);
        // Skips the beginning, where the silence before the sound still has its effect. From 11025
        // to 192000 the delay alone is about 557 output frames.
        for (std::size_t i = 2000; i < kept.size(); ++i) {
            ASSERT_NEAR(kept[i], std::sin(2 * pi * frequency * (double(i) / to - delay / from)), 2e-5)
                << from << ' ' << to << ' ' << i;
            if (to < from) {
                ASSERT_NEAR(dropped[i], 0, 1e-3) << from << ' ' << to << ' ' << i;
            }
        }
    }
}

TEST(AudioResampler, RefusesWhatDoesNotFit)
{
    TestReports reports;
    EXPECT_THROW(AudioResamplerFactory::CreateSpecializedResampler({}, FrameRate(1.0), 1), qelcore::config::Error);
    const auto resampler = AudioResamplerFactory::CreateSpecializedResampler(FrameRate(1.0), FrameRate(2.0), 1);
    AudioBuffer in, out;
    in.Init(1, 3);
    out.Init(1, 8);
    // 8 frames need 4, so 3 is the wrong count. The calls with 4 and 5 have the right count but
    // ask for more than the 3 frames in the buffer.
    EXPECT_THROW(resampler->Resample(in, out, 3, 8), qelcore::config::Error);
    EXPECT_THROW(resampler->Resample(in, out, 4, 8), qelcore::config::Error);
    EXPECT_THROW(resampler->Resample(in, out, 5, 10), qelcore::config::Error);
    const std::string input = "contract inNumInputFrames <= inBuffer.GetBufferSize(): ";
    EXPECT_EQ(reports.Take(),
              (std::vector<std::string>{"contract inInputRate != qelmediatypes::kFrameRate_Zero: ",
                                        "contract inNumInputFrames == GetNumInputFrames(inNumOutputFrames): ", input,
                                        input}));
}
