/*
 * Checks the specialized audio resampler against the general one at maximum quality. Both are fed
 * the same noise for two rounds of output, and the second rounds are compared sample by sample.
 * The mean difference, in decibels, must stay below a limit, and the output must be loud enough
 * for the comparison to mean something.
 */
#include "SelfTests.h"
#include <Sonarium/AudioResampler.h>
#include <UlvoFoundation/Types.h>
#include <cmath>
#include <cstdlib>

namespace CV {

class AudioResamplerTests {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("audioresampler");
        // Both converters play the same noise and must come out alike, once they have warmed up.
        AddTest(*suite, "2to3Resample", [](Ulvo::TestContext& inContext) {
            const float snRatio = GetNoiseRatio(SN::FrameRate(2.0), SN::FrameRate(3.0), inContext);
            // -85 dB is a mean difference of about 0.000056 per sample. A mean of 0.0001 gives -80
            // and fails; 0.00001 gives -100 and passes.
            ULVO_CHECK(snRatio < -85);
        });
        AddTest(*suite, "1to2Resample", [](Ulvo::TestContext& inContext) {
            const float snRatio = GetNoiseRatio(SN::FrameRate(1.0), SN::FrameRate(2.0), inContext);
            ULVO_CHECK(snRatio < -85);
        });
        return suite;
    }

private:
    // The ratio is in decibels.
    static float GetNoiseRatio(SN::FrameRate inInputRate, SN::FrameRate inOutputRate, Ulvo::TestContext& inContext)
    {
        // Two rounds make 16384 output frames. At 2 to 3 they take about 10923 input frames, at 1
        // to 2 about 8192, so the input does not run out.
        constexpr Ulvo::UInt32 kInputFrames = 32768, kOutputFrames = 8192, kBatchFrames = 512;
        const SN::IAudioResamplerSpecializedRef specialized =
            SN::AudioResamplerFactory::CreateSpecializedResampler(inInputRate, inOutputRate, 1);
        const SN::IAudioResamplerRef general =
            SN::AudioResamplerFactory::CreateAudioResampler(qelmediatypes::kRenderQuality_Maximum);
        general->SetRates(inInputRate, inOutputRate, 1, 0);

        SN::AudioBuffer input(16, true);
        input.Init(1, kInputFrames);
        // The mask gives every system the same range of random numbers.
        for (Ulvo::UInt32 i = 0; i < kInputFrames; ++i) input.GetChannel(0)[i] = (std::rand() & 0x7FFF) / 16383.0 - 1.0;
        // The samples were written straight into the channel, so the buffer has to be told that it
        // holds sound.
        input.SetNotSilent();
        SN::AudioSubBuffer window;
        window.Init(1);

        SN::AudioBuffer output1(16, true);
        output1.Init(1, kOutputFrames);
        window.Assign(input, 0);
        for (Ulvo::UInt32 done = 0; done < kOutputFrames; done += kBatchFrames) {
            // Asked anew for each batch: at 2 to 3, 512 output frames need 341 1/3 input frames,
            // so the number cannot be the same each time. The 16 batches overwrite each other, as
            // they only warm up the converter.
            const Ulvo::UInt32 consumed = specialized->GetNumInputFrames(kBatchFrames);
            specialized->Resample(window, output1, consumed, kBatchFrames);
            window.ShiftOffset(consumed);
        }
        // This round overwrites the warm-up output and is the one compared.
        specialized->Resample(window, output1, specialized->GetNumInputFrames(kOutputFrames), kOutputFrames);

        SN::AudioBuffer output2(16, true);
        output2.Init(1, kOutputFrames);
        const Ulvo::UInt32 consumed = general->GetNumInputFrames(kOutputFrames);
        general->Resample(input, output2, consumed, kOutputFrames);
        // The general converter warms up in one go. Its second round must start where its first
        // stopped, or the two outputs would be shifted against each other.
        window.Assign(input, consumed);
        general->Resample(window, output2, general->GetNumInputFrames(kOutputFrames), kOutputFrames);

        float difference = 0, loudness = 0;
        for (Ulvo::UInt32 i = 0; i < kOutputFrames; ++i) {
            difference += std::abs(output1.GetChannel(0)[i] - output2.GetChannel(0)[i]);
            loudness += std::abs(output1.GetChannel(0)[i]);
        }
        difference /= kOutputFrames;
        loudness /= kOutputFrames;
        ULVO_CHECK(loudness > 0.1); // two silent outputs would be alike, too
        // The logarithm of zero is not finite, so identical outputs get a fixed value far below
        // the limit. The level is relative to 1.0, not to the measured loudness.
        const float ratio = difference == 0 ? -999 : 20 * std::log10(difference);
        inContext.TraceOut() << "The signal to noise ratio is " << ratio << " dB.";
        return ratio;
    }
};

Ulvo::TestPtr CreateAudioResamplerTests() { return AudioResamplerTests::CreateSuite(); }

}
