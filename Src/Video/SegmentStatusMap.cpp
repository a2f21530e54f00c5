/*
 * Stores statuses over time as a sorted map in which a key opens a run that lasts until the next
 * key; before the first key the time is unreported.
 */
#include <Video/SegmentStatusMap.h>
#include <iterator>
#include <limits>

namespace CV {

SegmentStatusMap::Run SegmentStatusMap::GetRun(const TickTime& inTime) const
{
    constexpr TickTime kNever = TickTime::TicksToTime(std::numeric_limits<SInt64>::max());
    const auto next = mRuns.upper_bound(inTime);
    const SInt32 status = next == mRuns.begin() ? kSegmentStatus_Unreported : std::prev(next)->second;
    return {status, next == mRuns.end() ? kNever : next->first};
}

void SegmentStatusMap::SetStatus(const TickTime& inStart, const TickTime& inEnd, SInt32 inStatus)
{
    if (inStart >= inEnd) return;
    // Saves the status at inEnd before the start is overwritten: A from 0, then B for 10 to 20,
    // gives 0:A, 10:B, 20:A.
    const auto after = mRuns.try_emplace(inEnd, GetRun(inEnd).mStatus).first;
    const auto run = mRuns.insert_or_assign(inStart, inStatus).first;
    mRuns.erase(std::next(run), after);

    const SInt32 statusBefore = run == mRuns.begin() ? kSegmentStatus_Unreported : std::prev(run)->second;
    if (after->second == inStatus) mRuns.erase(after);
    if (statusBefore == inStatus) mRuns.erase(run);
}

}
