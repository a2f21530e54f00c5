#pragma once
#include <CV/Core/Types.h>
#include <Sequence/Sequence.h>

namespace CV {
class LegalOffset { // the offset that a host asks for, on its way through the rules of an edit
public:
    // With video among the items its frames count, whatever inAlignToMediaType says
    LegalOffset(const Sequence& inSequence, bool inHasVideo, const TickTime& inOffset, const Guid& inAlignToMediaType);
    const TickTime& Get() const { return mOffset; }
    bool IsZero() const { return mOffset == kTime_Zero; } // no rule can change it any more
    bool IsBackward() const { return mOffset < kTime_Zero; }
    void AtLeast(
        const TickTime&
            inBound); // for offsets backward. Neither turns an offset round: the most that a rule does is to stop the edit
    void AtMost(const TickTime& inBound); // for offsets forward
    void Align(
        const TickTime&
            inAligned); // to the frame; where that lies beyond a bound so far, to the last frame within it. Never the other way
    const Guid& GetMediaType() const { return mMediaType; }   // whose frames count
    const TickTime& GetOneFrame() const { return mOneFrame; } // an edit leaves that much of a clip
private:
    TickTime mOffset, mLower = -kTime_Max, mUpper = kTime_Max;
    Guid mMediaType;
    FrameRate mFrameRate;
    TickTime mOneFrame;
};
}
