/*
 * Fits a video item, an audio item and the audio's companions to a destination duration, and
 * returns them as a linked selection. Fitting decides once, from the span of both main items,
 * whether to change the speed or to trim one side, and Apply then does this to each main item. The
 * companions follow the audio item. All items and their clips are changed in place, which is why
 * none may be on a track.
 */
#include "SelectionBuilder.h"
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Clip/Clip.h>
#include <algorithm>
#include <qelcore/Debug.h>

namespace CV::TrackItemSelectionFactory {

namespace {

struct Span {
    TickTime mStart, mEnd;
};

/// Empty for an item that is no clip.
ClipRef GetClip(const TrackItemRef& inItem)
{
    const ClipTrackItemRef clipTrackItem(inItem);
    QELCORE_ASSERT(clipTrackItem != NULL, "Only clips can be fitted into a range.");
    return clipTrackItem ? ClipRef(clipTrackItem->GetClip()) : ClipRef();
}

/// The clip plays the same part of its content in the new span.
void Stretch(const TrackItemRef& inItem, const Span& inSpan)
{
    inItem->SetSpan(inSpan.mStart, inSpan.mEnd);
    const ClipRef clip = GetClip(inItem);
    if (!clip) return;
    const TickTime contentLength = clip->GetNativeOutPoint() - clip->GetNativeInPoint();
    // Ten seconds of content in a span of five give a speed of 2. The span must not be empty,
    // which Apply has ruled out.
    clip->SetPlaybackSpeedInternal(static_cast<float>(contentLength / (inSpan.mEnd - inSpan.mStart)));
}

/// The edges and the points that go from inOld to inNew, where these differ.
void Trim(const TrackItemRef& inItem, const Span& inOld, const Span& inNew)
{
    // The old span is passed in because SetStart and SetEnd change the item. The clip's points
    // move by as much as the edges: when the start goes from 0 to 3, an in point of 2 becomes 5.
    // An item without a clip still gets its new edges.
    const ClipRef clip = GetClip(inItem);
    if (inNew.mStart != inOld.mStart) {
        inItem->SetStart(inNew.mStart);
        if (clip) clip->SetInPointInternal(clip->GetInPoint() + (inNew.mStart - inOld.mStart));
    }
    if (inNew.mEnd != inOld.mEnd) {
        inItem->SetEnd(inNew.mEnd);
        if (clip) clip->SetOutPointInternal(clip->GetOutPoint() + (inNew.mEnd - inOld.mEnd));
    }
}

/// How the items of a source are made to last as long as their destination.
class Fitting {
public:
    Fitting(const Span& inSource, const TickTime& inSourceDuration, const TickTime& inDestinationDuration,
            bool inChangeSpeed, SequenceTrimType inSideToTrim, const FrameRate& inFrameRate)
        : mKept(inSource), mFrameRate(inFrameRate)
    {
        if (inChangeSpeed) {
            // A source duration of zero would give no ratio, so such items keep their length.
            mStretches = inSourceDuration != inDestinationDuration && inSourceDuration > kTime_Zero;
            if (mStretches) mRatio = inDestinationDuration / inSourceDuration;
        } else if (inSourceDuration > inDestinationDuration) {
            // With a source from 0 to 10 and durations of 10 and 6, trimming the head keeps 4 to
            // 10, trimming the tail 0 to 6. A source that is shorter than its destination stays as
            // it is.
            const TickTime excess = inSourceDuration - inDestinationDuration.AlignToFrame(inFrameRate);
            if (inSideToTrim == kSequenceTrimType_Head) mKept.mStart += excess;
            else mKept.mEnd -= excess;
        }
    }

    /// Fits inLeader, and has inFollowers do the same. False when nothing is left of it.
    bool Apply(const TrackItemRef& inLeader, const TrackItemGroup::Items& inFollowers) const
    {
        // Both spans are worked out before any item changes, so the followers get the same edit as
        // the leader whatever their own times are.
        const Span before{inLeader->GetStart(), inLeader->GetEnd()};
        const Span after = mStretches ? Span{Scale(before.mStart), Scale(before.mEnd)}
                                      : Span{std::max(before.mStart, mKept.mStart), std::min(before.mEnd, mKept.mEnd)};
        // An item that lies wholly in the part trimmed off, or shrinks to no frames, is rejected
        // before it or its followers have been touched.
        if (after.mEnd <= after.mStart) return false;
        const auto fit = [&](const TrackItemRef& inItem) {
            if (mStretches) Stretch(inItem, after);
            else Trim(inItem, before, after);
        };
        fit(inLeader);
        std::ranges::for_each(inFollowers, fit);
        return true;
    }

private:
    TickTime Scale(const TickTime& inTime) const
    {
        // Times are scaled about the start of the source: with a start of 10 and a ratio of 0.5,
        // 14 becomes 12. Edges are rounded rather than lengths, so items that met before still
        // meet.
        return (mKept.mStart + (inTime - mKept.mStart) * mRatio).AlignToFrame(mFrameRate);
    }

    Span mKept;
    FrameRate mFrameRate;
    bool mStretches = false;
    double mRatio = 1.0;
};

}

ITrackItemSelectionRef Create4PointSelection(const ITrackItemRef& inVideoTrackItem,
                                             const ITrackItemRef& inAudioTrackItem,
                                             const ITrackItemSelectionRef& inCompanionSelection,
                                             const TickTime& inSourceDuration, const TickTime& inDestinationDuration,
                                             bool inChangeSpeed, SequenceTrimType inSideToTrim,
                                             const FrameRate& inFrameRate)
{
    QELCORE_REQUIRE(inVideoTrackItem != NULL || inAudioTrackItem != NULL);
    QELCORE_REQUIRE(inSideToTrim == kSequenceTrimType_Head || inSideToTrim == kSequenceTrimType_Tail);
    const TrackItemRef video(inVideoTrackItem);
    const TrackItemRef audio(inAudioTrackItem);
    const TrackItemGroupRef companionGroup(inCompanionSelection);
    TrackItemGroup::Items companions;
    if (companionGroup) companions = companionGroup->GetTrackItems();
    // The companion selection may contain the main items too. Left in, they would be fitted twice,
    // and a trim would move their clips' points twice.
    std::erase_if(companions, [&](const TrackItemRef& item) { return item == video || item == audio; });

    for (const TrackItemRef& item : {video, audio}) QELCORE_REQUIRE(!item || !item->IsOnTrack());
    for (const TrackItemRef& item : companions) QELCORE_REQUIRE(!item->IsOnTrack());

    // With only one item given, both names refer to it, and the source span is its own.
    const TrackItemRef& one = video ? video : audio;
    const TrackItemRef& other = audio ? audio : video;
    const Span source{std::min(one->GetStart(), other->GetStart()), std::max(one->GetEnd(), other->GetEnd())};
    const Fitting fitting(source, inSourceDuration, inDestinationDuration, inChangeSpeed, inSideToTrim, inFrameRate);

    SelectionBuilder builder(inFrameRate, {});
    if (video && fitting.Apply(video, {})) builder.AddItem(video);
    // Without an audio item, or when nothing is left of it, the companions are left out as well.
    if (audio && fitting.Apply(audio, companions)) {
        builder.AddItem(audio);
        for (const TrackItemRef& companion : companions) builder.AddItem(companion);
    }
    builder.LinkItems();
    // The companions' times were changed behind the group's back, so its order has to be made
    // again.
    if (companionGroup) companionGroup->SortItems();
    return builder.GetSelection();
}

}
