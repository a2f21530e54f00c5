#include "SequenceSteps.h"
#include <Plinth/ApplicationInfo.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <Utils/FrameTimes.h>

namespace CV {

void SequenceRazorAction::Commit(const ITransactionRef& inTransaction) const
{
    const TickTime position = AlignRazorPosition(*mSequence.Get(), mPosition);
    const Regrouping pieces = Regrouping::ForLift(*mSequence.Get(), position, position, mTracks);
    CommitEdit(mSequence, inTransaction, [&] {
        for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
            for (const TrackFlags& tracks : mTracks) {
                if (tracks.mMediaType != mediaType) continue;
                for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get())) {
                    const auto index = static_cast<std::size_t>(track->GetIndex());
                    if (index < tracks.mFlags.size() && tracks.mFlags[index])
                        ClipTrackRazorAction{track, position}.Commit(inTransaction);
                }
            }
        }
        pieces.Commit(mSequence, inTransaction);
    });
}

void SequenceRazorTrackGroupAction::Commit(const ITransactionRef& inTransaction) const
{
    const TrackGroupRef group(mSequence->GetTrackGroup(mMediaType));
    if (!group) throw exUnrecognizedMediaType();
    CommitEdit(mSequence, inTransaction, [&] {
        for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get()))
            ClipTrackRazorAction{track, mPosition}.Commit(inTransaction);
    });
}

void SequenceRazorTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackItemRef clip = FindClip(*mSequence->GetClipTrack(mMediaType, mTrackIndex).Get(), mPosition);
    if (!clip) return;
    const LinkRef link = mRazorLinkedItems ? mSequence->FindLink(clip, /*inSearchGroups=*/true) : LinkRef();
    const ClipTrackItemList candidates = link ? GetClipsOf(*link.Get()) : ClipTrackItemList{clip};
    const bool isHeadNew = Plinth::GetApplicationType() == Plinth::kApplicationType_CutsOffHeads;

    CommitEdit(mSequence, inTransaction, [&] {
        Regrouping pieces;
        TrackItemInfoList newPieces;
        for (const ClipTrackItemRef& item : candidates) {
            const ClipTrackRef track = mSequence->GetClipTrack(*item.Get());
            const bool isAligned = link && item->GetMediaType() == kMediaType_Video;
            const TickTime cut =
                isAligned ? AlignToNearestFrame(mPosition, mSequence->GetVideoFrameRate()) : TickTime(mPosition);
            const TrackItemInfo head(item), tail = GetPieceInfo(*item.Get(), cut);
            if (track->IsLocked() || cut <= item->GetStart() || cut >= item->GetEnd()) continue;
            newPieces.push_back(isHeadNew ? head : tail);
            if (mSequence->FindGroup(item)) pieces.mGroups.push_back({head, tail});
            ClipTrackRazorAction{track, cut}.Commit(inTransaction);
        }
        if (newPieces.size() >= 2) pieces.mLinks.push_back(newPieces);
        pieces.Commit(mSequence, inTransaction);
    });
}

void SequenceLiftAction::Commit(const ITransactionRef& inTransaction) const
{
    const Regrouping pieces = Regrouping::ForLift(*mSequence.Get(), mRange.mStart, mRange.mEnd, mTracks);
    CommitEdit(mSequence, inTransaction, [&] {
        for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
            const RequiredRange range = GetFrames(*mSequence.Get(), mediaType, mRange);
            for (const TrackFlags& tracks : mTracks)
                if (tracks.mMediaType == mediaType)
                    TrackGroupLiftAction{group, range, tracks.mFlags}.Commit(inTransaction);
        }
        pieces.Commit(mSequence, inTransaction);
    });
}

void SequenceLiftTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackRef track = mSequence->GetClipTrack(mMediaType, mTrackIndex);
    if (track->IsLocked()) return;
    const RequiredRange range = GetFrames(*mSequence.Get(), mMediaType, mRange);
    Regrouping pieces;
    const ClipTrackItemRef split = FindClipAround(*track.Get(), range.mStart, range.mEnd);
    if (split && mSequence->FindGroup(split))
        pieces.mGroups.push_back({TrackItemInfo(split), GetPieceInfo(*split.Get(), range.mEnd)});
    CommitEdit(mSequence, inTransaction, [&] {
        ClipTrackLiftAction{track, range}.Commit(inTransaction);
        pieces.Commit(mSequence, inTransaction);
    });
}

void SequenceLiftAVTracksAction::Commit(const ITransactionRef& inTransaction) const
{
    struct Lift {
        ClipTrackRef mTrack;
        RequiredRange mRange;
    };
    std::vector<Lift> lifts{{mSequence->GetClipTrack(kMediaType_Video, mVideoTrackIndex),
                             GetFrames(*mSequence.Get(), kMediaType_Video, mRange)},
                            {mSequence->GetClipTrack(kMediaType_Audio, mAudioTrackIndex), mRange}};
    std::erase_if(lifts, [](const Lift& inLift) { return inLift.mTrack->IsLocked(); });
    if (lifts.empty()) return;

    Regrouping pieces;
    TrackItemInfoList tails;
    std::vector<LinkRef> links;
    for (const auto& [track, range] : lifts) {
        const ClipTrackItemRef split = FindClipAround(*track.Get(), range.mStart, range.mEnd);
        if (!split) continue;
        tails.push_back(GetPieceInfo(*split.Get(), range.mEnd));
        links.push_back(mSequence->FindLink(split, /*inSearchGroups=*/true));
        if (mSequence->FindGroup(split)) pieces.mGroups.push_back({TrackItemInfo(split), tails.back()});
    }
    if (links.size() == 2 && links[0] && links[0] == links[1]) pieces.mLinks.push_back(tails);

    CommitEdit(mSequence, inTransaction, [&] {
        for (const auto& [track, range] : lifts) ClipTrackLiftAction{track, range}.Commit(inTransaction);
        pieces.Commit(mSequence, inTransaction);
    });
}

void SequenceExtractAction::Commit(const ITransactionRef& inTransaction) const
{
    SequenceLiftAction{mSequence, mRange, mTracks}.Commit(inTransaction);
    CloseGap(mSequence, inTransaction, mRange, FindTracksToSyncLock(*mSequence.Get(), mTracks));
}

void SequenceExtractTrackAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackRef track = mSequence->GetClipTrack(mMediaType, mTrackIndex);
    if (track->IsLocked()) return;
    TrackIndexes following;
    if (!track->IsSyncLocked())
        (mMediaType == kMediaType_Video ? following.mVideo : following.mAudio).push_back(mTrackIndex);
    SequenceLiftTrackAction{mSequence, mMediaType, mTrackIndex, mRange}.Commit(inTransaction);
    CloseGap(mSequence, inTransaction, GetFrames(*mSequence.Get(), mMediaType, mRange), following);
}

void SequenceExtractAVTracksAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackRef videoTrack = mSequence->GetClipTrack(kMediaType_Video, mVideoTrackIndex);
    const ClipTrackRef audioTrack = mSequence->GetClipTrack(kMediaType_Audio, mAudioTrackIndex);
    if (videoTrack->IsLocked() && audioTrack->IsLocked()) return;
    SequenceLiftAVTracksAction{mSequence, mVideoTrackIndex, mAudioTrackIndex, mRange}.Commit(inTransaction);
    CloseGap(mSequence, inTransaction, mRange, {});
}

void SequenceInsertAction::Commit(const ITransactionRef& inTransaction) const
{
    // The razor may go back to a frame, and the pieces that it makes there must move too.
    const TickTime position = std::min(mRange.mStart, AlignRazorPosition(*mSequence.Get(), mRange.mStart));
    SequenceRazorAction{mSequence, mRange.mStart, mTracks}.Commit(inTransaction);
    CommitSyncLocked(mSequence, inTransaction, FindTracksToSyncLock(*mSequence.Get(), mTracks), [&] {
        SequenceRippleAction{mSequence, position, mRange.mEnd - mRange.mStart}.Commit(inTransaction);
    });
}

}
