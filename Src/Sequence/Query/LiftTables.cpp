/*
 * Works out which new pieces of cut clips belong together, so that links and groups can be made
 * again after the cut. The two Sequence functions differ only in the lookup they hand to Lift,
 * which finds the cut clip on each track, collects these clips by their link or group, and writes
 * one list of pieces for each that has at least two.
 */
#include <Plinth/ApplicationInfo.h>
#include <Sequence/Edit.h>
#include <Sequence/Query/ItemRun.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <algorithm>
#include <functional>
#include <optional>
#include <set>

// A lift or a razor cuts clips in two. The new pieces do not exist yet, so these tables name them by their places.
namespace CV {

namespace {
// Keeps references to the sequence and the track flags, so it must not outlive the call that it is
// made for.
class Lift {
public:
    Lift(const Sequence& inSequence, const TimeRange& inRange, const TrackFlagList& inTracks)
        : mSequence(inSequence), mRange(inRange), mTracks(inTracks)
    {
    }

    // inFindHolder answers the link, or the group, of a clip; it may answer none. Only the clips at the cut are looked
    // at: a group may have thousands more.
    void BuildTable(const std::function<TrackItemGroupRef(const ITrackItemRef&)>& inFindHolder,
                    TrackItemInfoTable& outTable) const
    {
        using Clips = std::set<TrackItemRef, TrackItemLess>;
        // A list rather than a map, so the table follows the order in which the links or groups
        // are first met.
        std::vector<std::pair<TrackItemGroupRef, Clips>> cuts;
        for (const auto& [mediaType, trackGroup] : mSequence.GetTrackGroups()) {
            for (const ClipTrackRef& track : trackGroup->GetClipTrackList()) {
                const TickTime start = GetFrames(mSequence, mediaType, mRange).mStart;
                // One lookup per track is enough: a clip that begins before the range and ends
                // after it must cover the start of the range.
                const ClipTrackItemRef clip = CutSide::At(*track.Get(), start).mClip;
                if (!clip || !FindNewPiece(*clip.Get())) continue;
                const TrackItemGroupRef holder = inFindHolder(clip);
                if (!holder) continue;
                auto cut = std::ranges::find(cuts, holder, &std::pair<TrackItemGroupRef, Clips>::first);
                // The insertion can move the elements, so the iterator has to be taken anew before
                // it is used below.
                if (cut == cuts.end()) cut = cuts.insert(cut, {holder, {}});
                cut->second.insert(clip);
            }
        }

        outTable.clear();
        for (const auto& [holder, clips] : cuts) {
            // A single piece has no partner to be joined with.
            if (clips.size() < 2) continue;
            TrackItemInfoList& pieces = outTable.emplace_back();
            // There is a value to read here, since each of these clips passed the same test before
            // it was collected.
            for (const TrackItemRef& clip : clips) pieces.push_back(*FindNewPiece(*clip.Get()));
        }
    }

private:
    bool IsOnChosenTrack(const TrackItem& inClip) const
    {
        const UInt32 index = inClip.GetTrackIndex();
        const auto flagsIt = [&](const TrackFlags& inFlags) {
            const bool isItsList = inFlags.mMediaType == inClip.GetMediaType();
            // A track beyond the end of the flag list counts as not chosen.
            return isItsList && index < inFlags.mFlags.size() && inFlags.mFlags[index];
        };
        return inClip.IsAttached() && std::ranges::any_of(mTracks, flagsIt) &&
               !mSequence.GetClipTrack(inClip)->IsLocked();
    }

    // Nothing, unless the clip is cut in two.
    std::optional<TrackItemInfo> FindNewPiece(const TrackItem& inClip) const
    {
        const Guid mediaType = inClip.GetMediaType();
        const auto [start, end] = GetFrames(mSequence, mediaType, mRange);
        // Both comparisons are strict. A range that touches an edge of the clip only shortens or
        // removes it, and no second piece arises.
        const bool reachesOver = inClip.GetStart() < start && inClip.GetEnd() > end;
        if (!reachesOver || !IsOnChosenTrack(inClip)) return std::nullopt;
        // A range without length is a razor. This looks at the range as it was passed, not at the
        // one in frames.
        const bool isRazor = mRange.mStart == mRange.mEnd;
        const bool isHeadNew = isRazor && Plinth::GetApplicationType() == Plinth::kApplicationType_CutsOffHeads;
        // For a clip at 0..100, a lift of 40..60 names the piece that starts at 60. A razor at 40
        // names the one at 40, or the one at 0 where heads are cut off.
        return TrackItemInfo(isHeadNew ? inClip.GetStart() : end, inClip.GetTrackIndex(), kTrackItemType_Clip,
                             mediaType);
    }

    const Sequence& mSequence;
    const TimeRange mRange;
    const TrackFlagList& mTracks;
};
}

void Sequence::BuildRelinkingTableForLift(const TickTime& inStart, const TickTime& inEnd, const TrackFlagList& inTracks,
                                          TrackItemInfoTable& outTable) const
{
    const auto findLink = [this](const ITrackItemRef& inClip) { return FindLink(inClip, /*inSearchGroups=*/true); };
    Lift(*this, {inStart, inEnd}, inTracks).BuildTable(findLink, outTable);
}

void Sequence::BuildRegroupingTableForLift(const TickTime& inStart, const TickTime& inEnd,
                                           const TrackFlagList& inTracks, TrackItemInfoTable& outTable) const
{
    const auto findGroup = [this](const ITrackItemRef& inClip) { return FindGroup(inClip); };
    Lift(*this, {inStart, inEnd}, inTracks).BuildTable(findGroup, outTable);
}

}
