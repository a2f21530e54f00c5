/*
 * Rounds clip edges to frames, except where the constructor has marked the rounded frame of that
 * track as avoided, in which case Align returns the edge untouched.
 */
#include "EdgeAligner.h"
#include <CV/Clip/IClip.h>
#include <Sequence/Track/ClipTrackItem.h>

namespace CV {

EdgeAligner::EdgeAligner(const FrameRate& inGrid, Round inRound, const ClipTrackItemList& inClips)
    : mGrid(inGrid), mRound(inRound)
{
    // One entry covers a clip without length, because both its edges round to the same frame.
    for (const ClipTrackItemRef& clip : inClips)
        if (!HasLengthOnFrames(*clip.Get()) || IsHeldByItsMedia(*clip.Get()))
            mAvoided.insert(GetFrameOnTrack(*clip.Get(), clip->GetStart()));
}

bool EdgeAligner::HasLengthOnFrames(const TrackItem& inItem) const
{
    return mRound(inItem.GetEnd(), mGrid) > mRound(inItem.GetStart(), mGrid);
}

TickTime EdgeAligner::Align(const TrackItem& inItem, const TickTime& inEdge) const
{
    return mAvoided.contains(GetFrameOnTrack(inItem, inEdge)) ? inEdge : mRound(inEdge, mGrid);
}

EdgeAligner::FrameOnTrack EdgeAligner::GetFrameOnTrack(const TrackItem& inItem, const TickTime& inEdge) const
{
    return {inItem.GetMediaType(), inItem.GetTrackIndex(), mRound(inEdge, mGrid)};
}

// Sound that has nothing before its in point could not start earlier and keep its sync.
bool EdgeAligner::IsHeldByItsMedia(const ClipTrackItem& inItem) const
{
    if (inItem.GetMediaType() != kMediaType_Audio) return false;
    // Positive when rounding moves the start earlier: a start at frame 10.4 rounded to 10 needs
    // 0.4 of a frame before the in point, so an in point of 0.1 holds the clip and 0.5 does not.
    const TickTime advance = inItem.GetStart() - mRound(inItem.GetStart(), mGrid);
    const TickTime inPoint = inItem.GetClip()->GetInPoint();
    return inPoint >= kTime_Zero && inPoint < advance;
}

}
