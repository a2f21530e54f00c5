#pragma once
#include <UlvoFoundation/Types.h>
#include <vector>

namespace SN {
// The low-pass filter that gives the sound between two frames, when there are inStep frames from one place asked for to
// the next.
class ResamplerKernel {
public:
    // So many places between two frames are asked for; 0: any.
    explicit ResamplerKernel(double inStep, Ulvo::UInt64 inNumPlaces = 0);
    Ulvo::UInt32 GetHalfLength() const { return mHalfLength; }
    // From twice the half length of frames: the sample between the middle two, 0 being the first and 1 the second of
    // them.
    float GetSample(const float* inFrames, double inPlace) const;

private:
    float Sum(const float* inFrames, std::size_t inRow) const;

    Ulvo::UInt32 mHalfLength, mNumSteps;
    bool mIsExact;
    std::vector<float> mRows; // the weights for each step from one frame to the next
};
}
