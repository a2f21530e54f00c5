/*
 * Narrows a requested offset by bounds that keep zero between them, then takes over its rounded
 * value without letting the sign change.
 */
#include <Sequence/Query/LegalOffset.h>
#include <Sequence/Sequence.h>
#include <algorithm>

namespace CV {

LegalOffset::LegalOffset(const Sequence& inSequence, bool inHasVideo, const TickTime& inOffset,
                         const Guid& inAlignToMediaType)
    : mOffset(inOffset),
      mMediaType(inHasVideo ? kMediaType_Video : inAlignToMediaType),
      mFrameRate(inSequence.GetFrameRateForMediaType(mMediaType))
{
}

void LegalOffset::AtLeast(const TickTime& inBound)
{
    // Bounds only get tighter: after -30, a bound of -40 leaves mLower at -30, and an offset of
    // -45 becomes -30.
    mLower = std::clamp(inBound, mLower, kTime_Zero);
    mOffset = std::max(mOffset, mLower);
}

void LegalOffset::AtMost(const TickTime& inBound)
{
    mUpper = std::clamp(inBound, kTime_Zero, mUpper);
    mOffset = std::min(mOffset, mUpper);
}

void LegalOffset::Align(const TickTime& inAligned)
{
    if (IsZero() || mMediaType == kMediaType_Any) return;
    if (IsBackward()) mOffset = inAligned < mLower ? mLower.AlignToFrame(mFrameRate) : std::min(inAligned, kTime_Zero);
    else mOffset = inAligned > mUpper ? mUpper.AlignToFrame(mFrameRate) : std::max(inAligned, kTime_Zero);
}

}
