#include "SequenceSteps.h"

namespace CV {
namespace {

/// A sequence that gets a frame rate moves its clips onto those frames itself. The edit has done that before with
/// steps, so there is nothing left to move going forward; going back the clips must be put where they were.
struct SetSequenceVideoFrameRate {
    struct Place {
        ClipTrackItemRef mClip;
        TickTime mStart, mEnd;
    };
    SequenceRef mSequence;
    FrameRate mNewRate, mOldRate;
    std::vector<Place> mPlaces;

    void Do() { mSequence->SetVideoFrameRate(mNewRate); }
    void Undo()
    {
        mSequence->SetVideoFrameRate(mOldRate);
        for (const Place& place : mPlaces) place.mClip->SetSpan(place.mStart, place.mEnd);
    }
};

/// Cutting every edge to its frame keeps the order of all edges, so nothing comes to overlap.
void AlignTrack(const ClipTrackRef& inTrack, const FrameRate& inFrameRate, const ITransactionRef& inTransaction)
{
    const auto align = [&](const TickTime& inTime) { return inTime.AlignToFrame(inFrameRate); };
    const auto removeVanishing = [&](const auto& inItems) {
        for (const auto& item : inItems)
            if (align(item->GetStart()) == align(item->GetEnd()))
                ClipTrackRemoveItemAction{inTrack, item}.Commit(inTransaction);
    };
    removeVanishing(inTrack->GetTransitionItems());
    removeVanishing(inTrack->GetClipItems());

    for (const ClipTrackItemRef& item : inTrack->GetClipItems()) {
        const TickTime start = align(item->GetStart()), end = align(item->GetEnd());
        const TickTime growth = end - start - item->GetDuration();
        PlaceItem(item, start, end, inTransaction);
        // Otherwise a later cut near its end would make a piece whose out point lies before its in point.
        const IClipRef clip = item->GetClip();
        if (growth != kTime_Zero) clip->CreateSetOutPointAction(clip->GetOutPoint() + growth)->Commit(inTransaction);
    }
    for (const TransitionTrackItemRef& transition : inTrack->GetTransitionItems())
        PlaceTransition(transition, align(transition->GetStart()), align(GetCut(*transition.Get())),
                        align(transition->GetEnd()), inTransaction);
}

}

void SequenceSetVideoFrameRateAction::Commit(const ITransactionRef& inTransaction) const
{
    const bool hasOldRate = mSequence->GetTrackGroup(kMediaType_Video) != NULL;
    SetSequenceVideoFrameRate step{mSequence, mFrameRate, hasOldRate ? mSequence->GetVideoFrameRate() : mFrameRate, {}};
    CommitEdit(mSequence, inTransaction, [&] {
        for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
            for (const ClipTrackRef& track : group->GetClipTrackList()) {
                AlignTrack(track, mFrameRate, inTransaction);
                for (const ClipTrackItemRef& clip : track->GetClipItems())
                    step.mPlaces.push_back({clip, clip->GetStart(), clip->GetEnd()});
            }
        }
        AddStep(inTransaction, std::move(step));
    });
    const RequiredRange allTimes(kTime_Zero, kTime_Max);
    SequenceChangedAction{mSequence, allTimes, /*mVideoChanged=*/true, /*mAudioChanged=*/true}.Commit(inTransaction);
}

}
