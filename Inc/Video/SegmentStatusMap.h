#pragma once
#include <CV/Core/Types.h>
#include <CV/Video/IVideoSegments.h>
#include <map>

namespace CV {

/// The render status of every time, kept as runs of equal status.
class SegmentStatusMap {
public:
    /// From a time on to mEnd, everything has mStatus.
    struct Run {
        SInt32 mStatus;
        TickTime mEnd;
    };

    Run GetRun(const TickTime& inTime) const;
    /// A range without length changes nothing.
    void SetStatus(const TickTime& inStart, const TickTime& inEnd, SInt32 inStatus);

private:
    /// The status that holds from each time on. Before the first one it is kSegmentStatus_Unreported.
    std::map<TickTime, SInt32> mRuns;
};

}
