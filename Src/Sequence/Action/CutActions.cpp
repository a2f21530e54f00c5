/*
 * Turns a razor, lift, extract or insert on a sequence into edits of its single tracks. The
 * factories of SequenceEditor wrap an action, some after checking the track or aligning the times,
 * and its Commit does the work. Actions that keep links and groups describe the coming pieces
 * before the edit, while the clips are whole, then edit the tracks, and commit the Regrouping
 * last, when the pieces exist. An extract is a lift and an insert is a razor, each followed by a
 * move of later clips. The razors and the lifts of single tracks pass over locked tracks, which
 * the track actions would refuse.
 */
#include "SequenceSteps.h"
#include <Core/CompoundAction.h>
#include <Plinth/ApplicationInfo.h>
#include <Sequence/Query/EditingItems.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>

namespace CV {

namespace {

/// Cuts the clips of these tracks in two, at the nearest frame once the sequence has video. The new pieces of one
/// link or group become a link or group of their own.
struct SequenceRazorAction {
    RequiredSequence mSequence;
    RequiredPosition mPosition;
    TrackFlagList mTracks;

    void Commit(const ITransactionRef& inTransaction) const
    {
        // Aligned on commit too, because SequenceInsertAction hands over a start that may not lie
        // on a frame.
        const TickTime position = AlignCut(*mSequence.Get(), mPosition, mSequence->HasMediaContent(kMediaType_Video));
        // A cut is described as a lift of no length, which starts and ends at the position. This
        // has to come before the cuts, while links and groups still refer to whole clips.
        const Regrouping pieces = Regrouping::ForLift(*mSequence.Get(), position, position, mTracks);
        CommitEdit(mSequence, inTransaction, [&] {
            for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
                for (const TrackFlags& tracks : mTracks) {
                    // Two entries may name the same track. The second cut then finds a clip that
                    // starts at the position, and does nothing.
                    if (tracks.mMediaType != mediaType) continue;
                    // Locked tracks are left out because ClipTrackRazorAction refuses them, which
                    // would fail the whole edit.
                    for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get())) {
                        const auto index = static_cast<std::size_t>(track->GetIndex());
                        // Flags go by track index, and a track beyond the end of the list counts
                        // as not chosen. With flags for two tracks, the track with index 2 is left
                        // alone.
                        if (index < tracks.mFlags.size() && tracks.mFlags[index])
                            ClipTrackRazorAction{track, position}.Commit(inTransaction);
                    }
                }
            }
            // Has to wait for the last cut, because the pieces of one link or group can lie on
            // several tracks.
            pieces.Commit(mSequence, inTransaction);
        });
    }
};

/// Cuts every track of one group exactly at the position. The new pieces are in no link and no group.
struct SequenceRazorTrackGroupAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    RequiredPosition mPosition;

    void Commit(const ITransactionRef& inTransaction) const
    {
        const TrackGroupRef group(mSequence->GetTrackGroup(mMediaType));
        // Thrown before the edit begins, so that nothing has changed.
        if (!group) throw exUnrecognizedMediaType();
        CommitEdit(mSequence, inTransaction, [&] {
            // The position is not aligned here, as CreateRazorTrackGroupAction has done that. A
            // track with a gap or a cut at the position stays as it is.
            for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get()))
                ClipTrackRazorAction{track, mPosition}.Commit(inTransaction);
        });
    }
};

/// Cuts one clip, and on request those linked to it, whose new pieces are then linked. Each joins the group of its
/// clip.
struct SequenceRazorTrackAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    UInt32 mTrackIndex;
    bool mRazorLinkedItems;
    RequiredPosition mPosition;

    void Commit(const ITransactionRef& inTransaction) const
    {
        // The clip under the position on this one track decides. Without it nothing is cut, on
        // other tracks either.
        const ClipTrackItemRef clip = FindClip(*mSequence->GetClipTrack(mMediaType, mTrackIndex).Get(), mPosition);
        if (!clip) return;
        const LinkRef link = mRazorLinkedItems ? mSequence->FindLink(clip, /*inSearchGroups=*/true) : LinkRef();
        const ClipTrackItemList candidates = link ? GetClipsOf(*link.Get()) : ClipTrackItemList{clip};
        // Has to be the same choice as in ClipTrackRazorAction, or the new link would be made of
        // the old pieces.
        const bool isHeadNew = Plinth::GetApplicationType() == Plinth::kApplicationType_CutsOffHeads;

        CommitEdit(mSequence, inTransaction, [&] {
            Regrouping pieces;
            TrackItemInfoList newPieces;
            for (const ClipTrackItemRef& item : candidates) {
                const ClipTrackRef track = mSequence->GetClipTrack(*item.Get());
                // Alignment is asked for only with a video clip of a link, so the cuts within one
                // link can differ a little. A clip that is cut alone takes the position as
                // CreateRazorTrackAction has aligned it.
                const TickTime cut =
                    AlignCut(*mSequence.Get(), mPosition, link && item->GetMediaType() == kMediaType_Video);
                // Both pieces are described before the cut: the head by the clip as it stands, the
                // tail by the cut where it will start.
                const TrackItemInfo head(item), tail = GetPieceInfo(*item.Get(), cut);
                // The cut has to lie strictly inside the clip. A linked clip at 100 to 200 is not
                // split by a cut at 100 or at 200, and a piece noted for it would not exist.
                if (track->IsLocked() || cut <= item->GetStart() || cut >= item->GetEnd()) continue;
                newPieces.push_back(isHeadNew ? head : tail);
                // Head and tail are both listed, so that the new piece joins the old one whichever
                // of them is new.
                if (mSequence->FindGroup(item)) pieces.mGroups.push_back({head, tail});
                ClipTrackRazorAction{track, cut}.Commit(inTransaction);
            }
            // A link takes at least two pieces. If the other clips were locked or missed by the
            // cut, the single new piece stays unlinked.
            if (newPieces.size() >= 2) pieces.mLinks.push_back(newPieces);
            pieces.Commit(mSequence, inTransaction);
        });
    }
};

/// A lift on one track. The new piece of a clip that it splits joins that clip's group, but not its link.
struct SequenceLiftTrackAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    UInt32 mTrackIndex;
    RequiredRange mRange;

    void Commit(const ITransactionRef& inTransaction) const
    {
        const ClipTrackRef track = mSequence->GetClipTrack(mMediaType, mTrackIndex);
        // Returns quietly, where ClipTrackLiftAction would refuse the locked track.
        if (track->IsLocked()) return;
        // Worked out once, because the search for the split clip and the lift itself must use the
        // same edges.
        const RequiredRange range = GetFrames(*mSequence.Get(), mMediaType, mRange);
        Regrouping pieces;
        // Only a clip that reaches beyond both ends of the range leaves a new piece. A clip that
        // loses one end, or goes whole, needs no regrouping.
        const ClipTrackItemRef split = FindClipAround(*track.Get(), range.mStart, range.mEnd);
        // The new piece of a lift is its tail. For a clip at 50 to 250 and a range of 100 to 200,
        // it is the piece that starts at 200.
        if (split && mSequence->FindGroup(split))
            pieces.mGroups.push_back({TrackItemInfo(split), GetPieceInfo(*split.Get(), range.mEnd)});
        CommitEdit(mSequence, inTransaction, [&] {
            ClipTrackLiftAction{track, range}.Commit(inTransaction);
            pieces.Commit(mSequence, inTransaction);
        });
    }
};

/// A lift on a video and an audio track. Where it splits a linked pair, the two new pieces are linked.
struct SequenceLiftAVTracksAction {
    RequiredSequence mSequence;
    UInt32 mVideoTrackIndex;
    UInt32 mAudioTrackIndex;
    RequiredRange mRange;

    void Commit(const ITransactionRef& inTransaction) const
    {
        struct Lift {
            ClipTrackRef mTrack;
            RequiredRange mRange;
        };
        // Only the video range is fitted to frames, while the audio range stays as given. The two
        // new pieces may therefore start at slightly different times and still be linked.
        std::vector<Lift> lifts{{mSequence->GetClipTrack(kMediaType_Video, mVideoTrackIndex),
                                 GetFrames(*mSequence.Get(), kMediaType_Video, mRange)},
                                {mSequence->GetClipTrack(kMediaType_Audio, mAudioTrackIndex), mRange}};
        // A locked track drops out alone, and the other is still lifted.
        std::erase_if(lifts, [](const Lift& inLift) { return inLift.mTrack->IsLocked(); });
        if (lifts.empty()) return;

        Regrouping pieces;
        TrackItemInfoList tails;
        std::vector<LinkRef> links;
        for (const auto& [track, range] : lifts) {
            const ClipTrackItemRef split = FindClipAround(*track.Get(), range.mStart, range.mEnd);
            if (!split) continue;
            tails.push_back(GetPieceInfo(*split.Get(), range.mEnd));
            // Added even when it is empty, so that there is one entry for each split clip.
            links.push_back(mSequence->FindLink(split, /*inSearchGroups=*/true));
            if (mSequence->FindGroup(split)) pieces.mGroups.push_back({TrackItemInfo(split), tails.back()});
        }
        // Two entries mean that both tracks have a split clip. The test for an empty link is
        // needed because two unlinked clips would compare equal as well. If the audio clip ends
        // within the range there is only one entry, and the new video piece stays unlinked.
        if (links.size() == 2 && links[0] && links[0] == links[1]) pieces.mLinks.push_back(tails);

        CommitEdit(mSequence, inTransaction, [&] {
            for (const auto& [track, range] : lifts) ClipTrackLiftAction{track, range}.Commit(inTransaction);
            pieces.Commit(mSequence, inTransaction);
        });
    }
};

/// A lift, after which the range closes as far as the other tracks can follow.
struct SequenceExtractAction {
    RequiredSequence mSequence;
    RequiredRange mRange;
    TrackFlagList mTracks;

    void Commit(const ITransactionRef& inTransaction) const
    {
        // The lift has to come first, as it makes the gap that is then closed.
        SequenceLiftAction{mSequence, mRange, mTracks}.Commit(inTransaction);
        CloseGap(mSequence, inTransaction, mRange, FindTracksToSyncLock(*mSequence.Get(), mTracks));
    }
};

/// An extract on one track, which moves up whether it is sync-locked or not.
struct SequenceExtractTrackAction {
    RequiredSequence mSequence;
    RequiredMediaType mMediaType;
    UInt32 mTrackIndex;
    RequiredRange mRange;

    void Commit(const ITransactionRef& inTransaction) const
    {
        const ClipTrackRef track = mSequence->GetClipTrack(mMediaType, mTrackIndex);
        // Nothing is lifted from a locked track, so the others must not move up either.
        if (track->IsLocked()) return;
        // Sync-locked tracks move up without being named. This track is named only if it is not
        // one of them, so that it follows all the same.
        TrackIndexes following;
        if (!track->IsSyncLocked())
            (mMediaType == kMediaType_Video ? following.mVideo : following.mAudio).push_back(mTrackIndex);
        SequenceLiftTrackAction{mSequence, mMediaType, mTrackIndex, mRange}.Commit(inTransaction);
        // Fitted to frames in the same way as in the lift, so that the gap that closes is the one
        // that was made.
        CloseGap(mSequence, inTransaction, GetFrames(*mSequence.Get(), mMediaType, mRange), following);
    }
};

/// An extract on a video and an audio track. Only tracks that are sync-locked move up.
struct SequenceExtractAVTracksAction {
    RequiredSequence mSequence;
    UInt32 mVideoTrackIndex;
    UInt32 mAudioTrackIndex;
    RequiredRange mRange;

    void Commit(const ITransactionRef& inTransaction) const
    {
        const ClipTrackRef videoTrack = mSequence->GetClipTrack(kMediaType_Video, mVideoTrackIndex);
        const ClipTrackRef audioTrack = mSequence->GetClipTrack(kMediaType_Audio, mAudioTrackIndex);
        // One locked track is no reason to stop, because the lift passes over it and works on the
        // other.
        if (videoTrack->IsLocked() && audioTrack->IsLocked()) return;
        SequenceLiftAVTracksAction{mSequence, mVideoTrackIndex, mAudioTrackIndex, mRange}.Commit(inTransaction);
        // The empty list names no further tracks, so a track does not move up merely because it
        // was lifted.
        CloseGap(mSequence, inTransaction, mRange, {});
    }
};

}

void SequenceLiftAction::Commit(const ITransactionRef& inTransaction) const
{
    // Described before the edit, while the clips that the range splits are still whole.
    const Regrouping pieces = Regrouping::ForLift(*mSequence.Get(), mRange.mStart, mRange.mEnd, mTracks);
    CommitEdit(mSequence, inTransaction, [&] {
        for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
            // The edges can differ between media types, so each group gets its own range.
            const RequiredRange range = GetFrames(*mSequence.Get(), mediaType, mRange);
            for (const TrackFlags& tracks : mTracks)
                if (tracks.mMediaType == mediaType)
                    TrackGroupLiftAction{group, range, tracks.mFlags}.Commit(inTransaction);
        }
        pieces.Commit(mSequence, inTransaction);
    });
}

void SequenceInsertAction::Commit(const ITransactionRef& inTransaction) const
{
    // The razor may go back to a frame, and the pieces that it makes there must move too.
    const bool hasVideo = mSequence->HasMediaContent(kMediaType_Video);
    // With frames 40 apart, a start at 90 is cut at 80, and the ripple has to begin at 80 to take
    // the new pieces along. A start at 110 is cut at 120, and the ripple still begins at 110, so
    // that clips that start in between move too.
    const TickTime position = std::min(mRange.mStart, AlignCut(*mSequence.Get(), mRange.mStart, hasVideo));
    // Gets the plain start, as it aligns that itself. It has to precede the ripple, which moves
    // whole clips: without a cut, the part of a clip after the start would not move.
    SequenceRazorAction{mSequence, mRange.mStart, mTracks}.Commit(inTransaction);
    CommitSyncLocked(mSequence, inTransaction, FindTracksToSyncLock(*mSequence.Get(), mTracks), [&] {
        // Later clips move by the length of the range, which for 100 to 150 is 50.
        SequenceRippleAction{mSequence, position, mRange.mEnd - mRange.mStart}.Commit(inTransaction);
    });
}

IActionRef SequenceEditor::CreateRazorTrackAction(const Guid& inMediaType, UInt32 inTrackIndex,
                                                  const TickTime& inPosition, bool inIncludeLinkedItems,
                                                  const Guid& inAlignToMediaType)
{
    RequireClipTrack(mSequence, inMediaType, inTrackIndex);
    // Aligned here because Commit cuts a single clip exactly where it is told.
    const TickTime position = AlignCut(mSequence, inPosition, inMediaType == kMediaType_Video, inAlignToMediaType);
    return CreateAction(
        SequenceRazorTrackAction{&mSequence, inMediaType, inTrackIndex, inIncludeLinkedItems, position});
}

IActionRef SequenceEditor::CreateRazorTrackGroupAction(const Guid& inMediaType, const TickTime& inPosition,
                                                       const Guid& inAlignToMediaType)
{
    const RequiredMediaType mediaType(inMediaType);
    const TickTime position = AlignCut(mSequence, inPosition, inMediaType == kMediaType_Video, inAlignToMediaType);
    return CreateAction(SequenceRazorTrackGroupAction{&mSequence, mediaType, position});
}

IActionRef SequenceEditor::CreateRazorAction(const TickTime& inPosition, const TrackFlagList& inTracks,
                                             const Guid& inAlignToMediaType)
{
    const TickTime position =
        AlignCut(mSequence, inPosition, mSequence.HasMediaContent(kMediaType_Video), inAlignToMediaType);
    return CreateAction(SequenceRazorAction{&mSequence, position, inTracks});
}

IActionRef SequenceEditor::CreateRazorAction(const TickTime& inPosition, const Guid& inAlignToMediaType)
{
    // The flags are those of the tracks unlocked at this moment. A track that is locked before the
    // commit is still passed over, as SequenceRazorAction asks again.
    return CreateRazorAction(inPosition, mSequence.FlagUnlockedTracks(), inAlignToMediaType);
}

IActionRef SequenceEditor::CreateInsertAction(const TickTime& inStart, const TickTime& inEnd,
                                              const TrackFlagList& inTracks, const Guid& inAlignToMediaType)
{
    // Checks the range as it was given, before the alignment can shift or close it.
    const RequiredRange range(inStart, inEnd);
    const bool hasVideo = mSequence.HasMediaContent(kMediaType_Video);
    const TickTime start = AlignCut(mSequence, range.mStart, hasVideo, inAlignToMediaType);
    const TickTime end = AlignCut(mSequence, range.mEnd, hasVideo, inAlignToMediaType);
    // A short range can shrink to nothing. With frames 40 apart, 85 to 95 becomes 80 to 80. The
    // caller still gets an action, but an empty one.
    return start == end ? IActionRef(CompoundAction::Create())
                        : mSequence.CreateInsertRangeAction(start, end, inTracks);
}

IActionRef SequenceEditor::CreateInsertAction(const TickTime& inStart, const TickTime& inEnd,
                                              const Guid& inAlignToMediaType)
{
    return CreateInsertAction(inStart, inEnd, mSequence.FlagUnlockedTracks(), inAlignToMediaType);
}

IActionRef Sequence::CreateInsertRangeAction(const TickTime& inStart, const TickTime& inEnd,
                                             const TrackFlagList& inTracks)
{
    // The range is taken as it is. On commit only the cut is aligned, while the length of the move
    // stays as given.
    return CreateAction(SequenceInsertAction{this, {inStart, inEnd}, inTracks});
}

IActionRef SequenceEditor::CreateExtractAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex,
                                                       const TickTime& inStart, const TickTime& inEnd)
{
    return CreateAction(
        SequenceExtractAVTracksAction{&mSequence, inVideoTrackIndex, inAudioTrackIndex, {inStart, inEnd}});
}

IActionRef SequenceEditor::CreateExtractTrackAction(const Guid& inMediaType, UInt32 inTrackIndex,
                                                    const TickTime& inStart, const TickTime& inEnd)
{
    RequireClipTrack(mSequence, inMediaType, inTrackIndex);
    return CreateAction(SequenceExtractTrackAction{&mSequence, inMediaType, inTrackIndex, {inStart, inEnd}});
}

IActionRef SequenceEditor::CreateExtractAction(const TickTime& inStart, const TickTime& inEnd,
                                               const TrackFlagList& inTracks)
{
    // The range is not aligned here, unlike for a razor or an insert. The lift fits it to each
    // media type on commit.
    return CreateAction(SequenceExtractAction{&mSequence, {inStart, inEnd}, inTracks});
}

IActionRef SequenceEditor::CreateExtractAction(const TickTime& inStart, const TickTime& inEnd)
{
    return CreateExtractAction(inStart, inEnd, mSequence.FlagUnlockedTracks());
}

IActionRef SequenceEditor::CreateLiftAVTracksAction(UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex,
                                                    const TickTime& inStart, const TickTime& inEnd)
{
    return CreateAction(SequenceLiftAVTracksAction{&mSequence, inVideoTrackIndex, inAudioTrackIndex, {inStart, inEnd}});
}

IActionRef SequenceEditor::CreateLiftTrackAction(const Guid& inMediaType, UInt32 inTrackIndex, const TickTime& inStart,
                                                 const TickTime& inEnd)
{
    RequireClipTrack(mSequence, inMediaType, inTrackIndex);
    // The action keeps the index and not the track, so it works on the track that has this index
    // on commit.
    return CreateAction(SequenceLiftTrackAction{&mSequence, inMediaType, inTrackIndex, {inStart, inEnd}});
}

IActionRef SequenceEditor::CreateLiftAction(const TickTime& inStart, const TickTime& inEnd,
                                            const TrackFlagList& inTracks)
{
    return CreateAction(SequenceLiftAction{&mSequence, {inStart, inEnd}, inTracks});
}

IActionRef SequenceEditor::CreateLiftAction(const TickTime& inStart, const TickTime& inEnd)
{
    // As with the razor, the choice of tracks is fixed when the action is made and not when it is
    // committed.
    return CreateLiftAction(inStart, inEnd, mSequence.FlagUnlockedTracks());
}

}
