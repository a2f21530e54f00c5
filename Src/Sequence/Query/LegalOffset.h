#pragma once
#include <CV/Core/Types.h>

namespace CV {
class Sequence;

/// The offset that a host asks for, on its way through the rules of an edit. Rules and rounding can stop an edit, but
/// never turn it round: nobody has checked what lies on the other side.
class LegalOffset {
public:
    /// With inHasVideo the frames of the video count, whatever inAlignToMediaType says.
    LegalOffset(const Sequence& inSequence, bool inHasVideo, const TickTime& inOffset, const Guid& inAlignToMediaType);

    const TickTime& Get() const { return mOffset; }
    /// If so, no rule can change it any more.
    bool IsZero() const { return mOffset == kTime_Zero; }
    bool IsBackward() const { return mOffset < kTime_Zero; }

    /// Limits an offset backward. A bound above zero counts as zero.
    void AtLeast(const TickTime& inBound);
    /// Limits an offset forward. A bound below zero counts as zero.
    void AtMost(const TickTime& inBound);
    /// Takes the offset as AlignEdgeOffset has rounded it, or AlignWholeOffset for items that move as a whole. If that
    /// lies beyond a bound, it takes as many whole frames as lie within it.
    void Align(const TickTime& inAligned);

    /// Whose frames count. kMediaType_Any: the offset is not rounded.
    const Guid& GetMediaType() const { return mMediaType; }
    const FrameRate& GetFrameRate() const { return mFrameRate; }
    /// An edit leaves this much of a clip.
    TickTime GetOneFrame() const { return TickTime(1, mFrameRate); }

private:
    TickTime mOffset;
    TickTime mLower = -kTime_Max, mUpper = kTime_Max;
    Guid mMediaType;
    FrameRate mFrameRate;
};

}
