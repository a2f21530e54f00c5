/*
 * Converts a stream of samples from one frame rate to another with a ResamplerKernel. SetRates
 * comes first; then, for each block, the caller asks GetNumInputFrames how many frames to supply
 * and passes exactly that many to Resample. The phase and the last frames of each channel carry
 * over from call to call, so blocks join without a seam if they are given in order.
 */
#include "ResamplerKernel.h"
#include <Sonarium/AudioResampler.h>
#include <UlvoFoundation/Object.h>
#include <algorithm>
#include <numeric>
#include <optional>
#include <vector>

namespace SN {
using Ulvo::UInt32;
using Ulvo::UInt64;
namespace {
// Each output frame lies mInputStep / mOutputStep input frames after the one before. Whole numbers keep the count of
// frames exact.
class AudioResampler : public IAudioResampler, public IAudioResamplerSpecialized {
    ULVO_OBJECT(AudioResampler, IAudioResampler, IAudioResamplerSpecialized)
public:
    void SetRates(FrameRate inInputRate, FrameRate inOutputRate, UInt32 inNumChannels, UInt32 inUnused) override
    {
        QELCORE_REQUIRE(inInputRate != qelmediatypes::kFrameRate_Zero);
        QELCORE_REQUIRE(inOutputRate != qelmediatypes::kFrameRate_Zero);
        const UInt64 input = std::abs(inInputRate.GetTicksPerFrame()),
                     output = std::abs(inOutputRate.GetTicksPerFrame()), common = std::gcd(input, output);
        // Ticks per frame in the ratio 147 to 160, as from 48000 to 44100 Hz, give an mOutputStep
        // of 147 and an mInputStep of 160.
        mOutputStep = input / common;
        mInputStep = output / common;
        mPhase = 0;
        mKernel.emplace(double(mInputStep) / double(mOutputStep), mOutputStep);
        // The history starts as silence, one kernel window long, which makes the output lag the
        // input by half a window. Calling SetRates again starts the stream over.
        mFrames.assign(inNumChannels, std::vector<float>(2 * mKernel->GetHalfLength()));
    }
    UInt32 GetNumInputFrames(UInt32 inNumOutputFrames) const override
    {
        const auto end = mPhase + static_cast<unsigned __int128>(mInputStep) * inNumOutputFrames;
        // Rounds up, less one if the frame that the phase lies in was already taken. With steps of
        // 160 and 147, a first call for one output needs 2 frames and leaves a phase of 13; the
        // next needs 173 / 147 rounded up, less one, which is 1.
        return static_cast<UInt32>((end + mOutputStep - 1) / mOutputStep - (mPhase != 0));
    }
    void Resample(const AudioBuffer& inBuffer, AudioBuffer& outBuffer, UInt32 inNumInputFrames,
                  UInt32 inNumOutputFrames) override
    {
        QELCORE_REQUIRE(inNumInputFrames == GetNumInputFrames(inNumOutputFrames));
        QELCORE_REQUIRE(inNumInputFrames <= inBuffer.GetBufferSize());
        QELCORE_REQUIRE(inNumOutputFrames <= outBuffer.GetCapacity());
        const auto numChannels = static_cast<UInt32>(mFrames.size()),
                   numInputs = std::min(numChannels, inBuffer.GetNumChannels());
        for (UInt32 i = 0; i < numChannels; ++i) {
            // Channels that the input lacks get zeros, so that all histories stay equally long.
            if (i < numInputs)
                mFrames[i].insert(mFrames[i].end(), inBuffer.GetChannel(i), inBuffer.GetChannel(i) + inNumInputFrames);
            else mFrames[i].resize(mFrames[i].size() + inNumInputFrames);
        }

        std::size_t frame = mPhase == 0 ? 1 : 0; // the first of those that the next output is made from
        for (UInt32 i = 0; i < inNumOutputFrames; ++i) {
            const double place = double(mPhase) / double(mOutputStep);
            for (UInt32 k = 0; k < std::min(numChannels, outBuffer.GetNumChannels()); ++k)
                outBuffer.GetChannel(k)[i] = mKernel->GetSample(mFrames[k].data() + frame, place);
            frame += (mPhase + mInputStep) / mOutputStep;
            mPhase = (mPhase + mInputStep) % mOutputStep;
        }
        // As many frames go as came in, which leaves exactly one window for the next call.
        for (std::vector<float>& frames : mFrames) frames.erase(frames.begin(), frames.begin() + inNumInputFrames);
        outBuffer.SetNotSilent();
    }

private:
    UInt64 mInputStep = 1, mOutputStep = 1;
    UInt64 mPhase = 0; // how far the next output lies behind a whole input frame, in parts of mOutputStep
    std::optional<ResamplerKernel> mKernel;  // none before the rates are known
    std::vector<std::vector<float>> mFrames; // of each channel, those consumed last
};
}

IAudioResamplerSpecializedRef
AudioResamplerFactory::CreateSpecializedResampler(FrameRate inInputRate, FrameRate inOutputRate, UInt32 inNumChannels)
{
    const auto resampler = Ulvo::MakeObject<AudioResampler>();
    resampler->SetRates(inInputRate, inOutputRate, inNumChannels, 0);
    return resampler;
}

// The result has no kernel and no channels yet, so SetRates must be called before Resample.
IAudioResamplerRef AudioResamplerFactory::CreateAudioResampler(qelmediatypes::RenderQuality inQuality)
{
    return Ulvo::MakeObject<AudioResampler>();
}
}
