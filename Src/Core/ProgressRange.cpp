/*
 * Opens a nested range of progress for its own lifetime; without a progress object it does nothing
 * and Advance returns false.
 */
#include <CV/Core/IProgress.h>

namespace CV {

ProgressRange::ProgressRange(const IProgressRef& inProgress, SInt64 inSteps, SInt64 inParentSteps)
    : mProgress(inProgress)
{
    if (mProgress) mProgress->StartRange(inParentSteps, inSteps);
}

ProgressRange::~ProgressRange()
{
    if (mProgress) mProgress->EndRange();
}

bool ProgressRange::Advance(SInt64 inSteps) { return mProgress && mProgress->Advance(inSteps); }

}
