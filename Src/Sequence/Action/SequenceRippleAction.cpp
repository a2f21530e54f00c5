/*
 * Shifts what follows a position by an aligned offset and reports the change up to the end of
 * time. A zero offset adds no step.
 */
#include "SequenceSteps.h"

namespace CV {

void SequenceRippleAction::Commit(const ITransactionRef& inTransaction) const
{
    const TickTime offset = AlignRippleOffset(*mSequence.Get(), mOffset);
    if (offset == kTime_Zero) return;
    const bool isBackward = offset < kTime_Zero;
    TrackItemInfoSet heads;
    mSequence->GenerateRippleHeadItemInfoList(mPosition, /*inSkipClipAtPosition=*/isBackward, heads);
    RippleSequence(mSequence, heads, mPosition, offset, inTransaction);

    // With the position at 100, an offset of -30 reports from 70, one of 30 from 100.
    const TickTime start = isBackward ? std::max(mPosition + offset, kTime_Zero) : TickTime(mPosition);
    SequenceChangedAction{mSequence, {start, kTime_Max}, /*mVideoChanged=*/true, /*mAudioChanged=*/true}.Commit(
        inTransaction);
}

}
