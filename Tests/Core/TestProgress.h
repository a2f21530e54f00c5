#pragma once
#include <CV/Core/IProgress.h>
#include <limits>
#include <string>

// Notes the ranges that are opened, counts the steps, and cancels once they reach mLastStep.
class TestProgress : public CV::IProgress {
    ULVO_OBJECT(TestProgress, CV::IProgress)
public:
    explicit TestProgress(CV::SInt64 inLastStep = std::numeric_limits<CV::SInt64>::max()) : mLastStep(inLastStep) {}
    void StartRange(CV::SInt64 inParentSteps, CV::SInt64 inSteps) override
    {
        mRanges += std::string(mDepth++, ' ') + std::to_string(inParentSteps) + "/" + std::to_string(inSteps) + "\n";
    }
    bool Advance(CV::SInt64 inSteps) override
    {
        mSteps += inSteps;
        return mSteps >= mLastStep;
    }
    void EndRange() override { --mDepth; }

    std::string mRanges; // a line for each, indented by its depth
    int mDepth = 0;
    CV::SInt64 mSteps = 0;
    const CV::SInt64 mLastStep;
};
