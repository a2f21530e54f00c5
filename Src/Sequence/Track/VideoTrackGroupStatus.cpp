// The render status of a video track group: what renderers push, and what listeners are told of it.
#include <CV/Content/IContent.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Sequence/ISequence.h>
#include <Content/Played.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <Zephyrbase/TimeTransform.h>
#include <memory>
#include <utility>

namespace CV {

namespace {
// Finds out whether the picture at a time needs a media that is still to be looked up, also in nested sequences.
class WaitingMediaSearch {
public:
    bool IsWaiting(const TrackGroup& inGroup, const TickTime& inTime, int inDepth = 0)
    {
        // A group already searched at this time gave false, as a true ends the whole search. So a
        // sequence used on two tracks at once is walked once. Nesting that returns to the same
        // time ends here too, and nesting that shifts the time ends at the depth limit.
        if (inDepth > kDeepestNesting || !mVisited.emplace(&inGroup, inTime).second) return false;
        for (const ClipTrackRef& track : inGroup.GetClipTrackList())
            for (const ClipTrackItemRef& item : GetClipsSeenAt(track, inTime))
                if (item && IsWaiting(item, inTime, inDepth)) return true;
        return false;
    }

private:
    static constexpr int kDeepestNesting = 64; // ends the search where a damaged document nests a sequence in itself

    static ClipTrackItemList GetClipsSeenAt(const ClipTrackRef& inTrack, const TickTime& inTime)
    {
        ClipTrackItemList items = inTrack->GetClipItems(inTime, inTime);
        // During a transition both of its clips are seen, even where one of them doesn't reach
        // inTime by itself. An item can then be listed twice or be empty, which the caller's test
        // and mVisited allow for.
        for (const TransitionTrackItemRef& transition : inTrack->GetTransitionItems(inTime, inTime)) {
            items.emplace_back(inTrack->GetTransitionIncomingClipItem(transition));
            items.emplace_back(inTrack->GetTransitionOutgoingClipItem(transition));
        }
        return items;
    }

    bool IsWaiting(const ClipTrackItemRef& inItem, const TickTime& inTime, int inDepth)
    {
        const IClipRef clip = inItem->GetClip();
        if (const IMediaContentRef content(clip->GetContent()); content) {
            const IMediaRef media = content->GetMedia();
            // Only pending media count. Offline ones have been looked up, so there is nothing left
            // to wait for.
            return media && media->GetMediaInfoStatus(/*inRequestRelink=*/false) == kMediaInfo_Pending;
        }
        const ISequenceRef sequence = GetPlayedSequence(clip->GetContent());
        const TrackGroupRef group(sequence ? sequence->GetTrackGroup(kMediaType_Video) : ITrackGroupRef());
        if (!group) return false;
        // An item that starts at 100 and is asked about 130 gives 30, which the clip's transform
        // turns into a time of the nested sequence.
        const TickTime sinceInPoint = inTime - inItem->GetStart();
        const TickTime nestedTime = clip->GetTimeTransform()->TransformTime(sinceInPoint, /*inFirstOnly=*/false);
        return IsWaiting(*group.Get(), nestedTime, inDepth + 1);
    }

    std::set<std::pair<const TrackGroup*, TickTime>> mVisited;
};
}

void VideoTrackGroup::PushSegmentStatus(const std::vector<VideoSegmentStatus>& inStatus)
{
    ChangedTimes pushed;
    {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock());
        for (const VideoSegmentStatus& record : inStatus) {
            // The renderer has judged a placeholder there, not the media.
            const bool isPremature =
                record.mStatus == kSegmentStatus_Playable && WaitingMediaSearch().IsWaiting(*this, record.mStart);
            // Stored as unreported, the range doesn't pass for playable while the media is being
            // looked up. Each record gets a new search, since the visited set is only good for one
            // question.
            mSegmentStatus.SetStatus(record.mStart, record.mEnd,
                                     isPremature ? kSegmentStatus_Unreported : record.mStatus);
            pushed.Add(record.mStart, record.mEnd);
        }
    }
    // One message covers the whole batch, and an empty batch posts none.
    if (!pushed.IsEmpty()) PostPreviewStatusChanged(pushed.mStart, pushed.mEnd, /*inIsPushed=*/true);
}

void VideoTrackGroup::GetSegmentStatus(const TickTime& inStart, const TickTime& inEnd,
                                       WrappedPreviewInfoVector& ioStatus)
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    ZB::IRenderableCutlistRef cutlist;
    GetRenderableCutlistWithPreviewFiles(cutlist, /*inCreate=*/true);
    if (!cutlist) return;

    // Everything from inStart up to this time has been reported, in order and without gaps.
    TickTime reached = inStart;
    ZB::CutlistSegment segment;
    for (UInt32 index = 0; reached < inEnd && cutlist->GetSegment(index, segment); ++index) {
        if (segment.mEnd <= reached) continue;
        // Example: asked for 0 to 20 with one segment from 10 to 30 whose status changes at 15,
        // the entries are 0 to 10 unreported, 10 to 15, 15 to 20, and 20 to kTime_Max unreported.
        if (reached < segment.mStart) {
            ioStatus.push_back({reached, segment.mStart, kSegmentStatus_Unreported, /*mHasPreview=*/false});
            reached = segment.mStart;
        }
        const IMediaRef previewMedia = FindPreviewMedia(cutlist, segment.mID);
        const bool hasPreview = previewMedia && !previewMedia->IsOffline();
        // Cuts the segment where the stored status changes. Each pass goes on from the end of the
        // entry just added, so GetRun must return an end after the time it was given, or the loop
        // would not finish.
        for (const TickTime end = std::min(segment.mEnd, inEnd); reached < end; reached = ioStatus.back().mEnd) {
            const auto [status, runEnd] = mSegmentStatus.GetRun(reached);
            // Renderers report on the clips, not on preview files. An online preview therefore
            // lifts only the status that asks for one, and the others pass unchanged.
            const bool isRendered = hasPreview && status == kSegmentStatus_NeedsPreview;
            ioStatus.push_back(
                {reached, std::min(runEnd, end), isRendered ? kSegmentStatus_Playable : status, hasPreview});
        }
    }
    // The last entry runs on to kTime_Max rather than inEnd, so later times are covered as well.
    if (reached < kTime_Max) ioStatus.push_back({reached, kTime_Max, kSegmentStatus_Unreported, /*mHasPreview=*/false});
}

PreviewStatus VideoTrackGroup::GetPreviewStatus(const TickTime& inStart, const TickTime& inEnd, bool inIsPushed)
{
    const auto records = std::make_shared<WrappedPreviewInfoVector>();
    GetSegmentStatus(inStart, inEnd, *records);
    return {records, inStart, inEnd, inIsPushed};
}

// Posted under the model lock, so that listeners never get an older status after a newer one.
void VideoTrackGroup::PostPreviewStatusChanged(const TickTime& inStart, const TickTime& inEnd, bool inIsPushed)
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    PostMessageToUIThread(PreviewStatusChangedMessage(this, GetPreviewStatus(inStart, inEnd, inIsPushed)));
}

void VideoTrackGroup::RefreshRTStatus(const TickTime& inStart, const TickTime& inEnd)
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    // Holds the lock while the status is both read and posted, to keep the order among these
    // messages too.
    PostMessageToUIThread(RefreshRTStatusMessage(this, GetPreviewStatus(inStart, inEnd, /*inIsPushed=*/false)));
}

}
