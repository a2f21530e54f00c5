/*
 * Gathers the time that changes have made invalid into one range and has it validated when
 * CheckSegments is called. Callers of InvalidateRange take just the range lock and need not wait
 * for a running validation.
 */
#include <CV/Corvel/Corvel.h>
#include <UlvoFoundation/CriticalSection.h>
#include <Utils/WholeStep.h>
#include <Video/VideoSegmentsImpl.h>
#include <utility>

namespace CV {

// One for the ranges of all objects: every clip item has a range, and the lock is held for a few instructions.
static constinit Ulvo::CriticalSection sRangeLock;

void VideoSegmentsImpl::InvalidateRange(const TickTime& inStart, const TickTime& inEnd)
{
    const Ulvo::CriticalSectionLock lock(sRangeLock);
    mInvalidRange.Add(inStart, inEnd);
}

void VideoSegmentsImpl::CheckSegments(SInt32 inArgument)
{
    const Ulvo::CriticalSectionLock modelLock(GetCorvelLock());
    Ulvo::CriticalSectionLock rangeLock(sRangeLock);
    if (mInvalidRange.IsEmpty()) return;
    // Emptied before the validation, so that what becomes invalid meanwhile stays noted for the
    // next check.
    const ChangedTimes invalid = std::exchange(mInvalidRange, {});
    rangeLock.Unlock();

    // After a failure the original range goes back, joined with what was added since; the
    // validation works on a copy.
    const OnFailure keepRange([&] { VideoSegmentsImpl::InvalidateRange(invalid.mStart, invalid.mEnd); });
    ChangedTimes validated = invalid;
    ValidateSegments(validated.mStart, validated.mEnd, inArgument);
    SegmentsValidated(validated.mStart, validated.mEnd);
}

IVideoSegmentsRef TrackVideoSegments::Create(const IVideoTrackGroupRef& inTrackGroup, SInt32 inTrackIndex)
{
    QELCORE_REQUIRE(inTrackGroup != NULL);
    const auto segments = MakeObject<TrackVideoSegments>();
    segments->mTrackGroup = inTrackGroup;
    segments->mTrackIndex = inTrackIndex;
    return segments;
}

}
