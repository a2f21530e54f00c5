/*
 * Adds, moves and removes clips and transitions, and overwrites what lies where they land, each as
 * an action committed in a transaction. An addition prepares items that are on no track: it rounds
 * them to frames, gives them tracks and times, makes room, and only then has them overwrite the
 * sequence and get their links and groups. A move is a removal and then an addition of the same
 * selection, with the landing place corrected for gaps that closed in between. The selection
 * carries the state from step to step, as items keep their times while off their tracks.
 */
#include "EdgeAligner.h"
#include "LinkSteps.h"
#include "SequenceSteps.h"
#include <CV/Audio/IAudioTrack.h>
#include <CV/Component/IComponent.h>
#include <Clip/Clip.h>
#include <Component/ComponentChain.h>
#include <Plinth/ApplicationInfo.h>
#include <Sequence/Audio/AudioTrackGroup.h>
#include <Sequence/Nesting.h>
#include <Sequence/Query/EditingItems.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <Utils/FrameTimes.h>
#include <map>
#include <ranges>
#include <set>
#include <tuple>

namespace CV {

namespace {

/// Removes the items and adds them again, no earlier than at zero. It chooses them when it runs, as CopyItemsToMove
/// does, and leaves them alone if they would land where they are. Their links and groups last, also with items that
/// stay. mLockUnselectedTracks counts only while the items keep their tracks.
struct SequenceMoveItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    // As the caller gave it. It is aligned at commit, and once more after the removal, because
    // closed gaps can shift the target.
    TickTime mHorizontalOffset;
    SInt32 mVideoVerticalOffset;
    SInt32 mAudioVerticalOffset;
    Guid mMediaType;
    bool mInsert;
    // Counts only together with mInsert, since room is opened only then.
    bool mInsertFromFirstOverlap;
    bool mRippleDelete;
    bool mLockUnselectedTracks;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Takes the items off their tracks, locked or not, and with mRipple closes the gaps that they leave.
struct SequenceRemoveItemsAction {
    RequiredSequence mSequence;
    RequiredSelection mSelection;
    bool mRipple;
    // May be null. Otherwise the ripple reads the target from it and writes back where that target
    // has gone; without mRipple it is not touched.
    RippleDeleteInfoPtr mRippleDeleteInfo;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Puts each item on the track and at the time that it names, in place of what lies there. A transition that finds
/// no clip is left out.
struct SequenceOverwriteItemsAction {
    RequiredSequence mSequence;
    RequiredGroup mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};

// A clip that has no length on the frames keeps its edges. Video of that kind has been dropped
// from the selection before, so this spares short audio.
void AlignClip(const ClipTrackItemRef& inItem, const EdgeAligner& inAligner, const ITransactionRef& inTransaction)
{
    if (!inAligner.HasLengthOnFrames(*inItem.Get())) return;
    ShiftEdges(inItem, inAligner.Align(*inItem.Get(), inItem->GetStart()),
               inAligner.Align(*inItem.Get(), inItem->GetEnd()), inTransaction);
}

// The start may come out at or after the end once both are held within the clips. Whoever uses a
// place has to compare them first.
struct AlignedPlace {
    TickTime mStart, mCut, mEnd;
};

/// The cut goes where the edges of its clips go, and the transition stays on these. Ask before any of them has moved.
AlignedPlace FindAlignedPlace(const TransitionTrackItem& inTransition, const TrackItemGroup& inItems,
                              const EdgeAligner& inAligner)
{
    const TickTime cut = inAligner.Align(inTransition, GetCut(inTransition));
    const TickTime shift = cut - GetCut(inTransition);
    // With a transition at 90 to 110, its cut at 100 and the aligned cut at 104, the shift is 4
    // and the place 94 to 114. If the outgoing clip starts at 96 and the incoming one ends at 112,
    // it shrinks to 96 to 112. On a side without a clip the shifted edge stands.
    AlignedPlace place{std::max(inTransition.GetStart() + shift, kTime_Zero), cut, inTransition.GetEnd() + shift};
    if (const ClipTrackItemRef outgoing = inItems.FindTransitionOutgoingClipItem(inTransition))
        place.mStart = std::max(place.mStart, inAligner.Align(inTransition, outgoing->GetStart()));
    if (const ClipTrackItemRef incoming = inItems.FindTransitionIncomingClipItem(inTransition))
        place.mEnd = std::min(place.mEnd, inAligner.Align(inTransition, incoming->GetEnd()));
    return place;
}

// One clip on either side is enough, but it has to be in the same group of items. Clips that lie
// in the sequence do not count.
bool HasClipOf(const TrackItemGroup& inItems, const TrackItemRef& inTransition)
{
    return inItems.FindTransitionOutgoingClipItem(*inTransition.Get()) ||
           inItems.FindTransitionIncomingClipItem(*inTransition.Get());
}

/// One addition while it is committed.
class Addition {
public:
    // Keeps references alone, so the object must not outlive the action and the transaction. It is
    // used as a temporary within one statement.
    Addition(const SequenceAddItemsAction& inEdit, const ITransactionRef& inTransaction)
        : mEdit(inEdit), mSequence(inEdit.mSequence), mSelection(inEdit.mSelection), mTransaction(inTransaction)
    {
    }

    void Commit()
    {
        // Audio keeps to the video frames, unless it comes alone and the caller counts in samples.
        const bool keepsSamples =
            mEdit.mMediaType == kMediaType_Audio && !mSelection->ContainsMediaType(kMediaType_Video);
        // A sequence without video tracks has no video frames to keep to, so the audio rate serves
        // there whatever the caller asked for.
        const bool hasFrames = mSequence->GetTrackGroup(kMediaType_Video) != NULL;
        const FrameRate grid =
            mSequence->GetFrameRateForMediaType(hasFrames && !keepsSamples ? kMediaType_Video : kMediaType_Audio);
        // Goes before everything else, since the later steps take the start, the end and the media
        // types from what is left in the selection.
        DropVanishingVideo(grid);
        if (mSelection->GetItemCount() == 0) return;

        // The map answers by the places that items have after rounding, so the tracks are chosen
        // from it before the offset below shifts the items again.
        const TrackIndexMap audioTracks = Conform(grid);
        const bool hasVideo = mSelection->ContainsMediaType(kMediaType_Video);
        const bool hasAudio = mSelection->ContainsMediaType(kMediaType_Audio);
        if (hasVideo) GoToVideoTracks();
        if (hasAudio) GoToAudioTracks(audioTracks);
        // The whole selection moves by one offset, so the distances within it stay. A selection
        // that starts at 30 and should move by -50 moves by -30 and starts at zero.
        GroupApplyOffsetAction{mSelection, std::max(mEdit.mHorizontalOffset, -mSelection->GetStart())}.Commit(
            mTransaction);

        // The room is made first, so that the new items are not cut or pushed along themselves.
        // Both steps run under the same locks.
        CommitLockingOthers(mEdit.mLockUnselectedTracks, mSequence, mSelection, [&] {
            MakeRoom();
            SequenceOverwriteItemsAction{mSequence, mSelection}.Commit(mTransaction);
        });
        // Only now do the clips lie at their final places in the sequence, where they can be
        // linked and grouped.
        TieNewClips(mSequence, *mSelection.Get(), mTransaction);
        // An insertion pushes along what comes later, on tracks of either media type, so the
        // change reaches to the end of time and concerns both. Otherwise it ends with the last
        // item.
        const RequiredRange changed(mSelection->GetStart(), mEdit.mInsert ? kTime_Max : mSelection->GetEnd());
        SequenceChangedAction{mSequence, changed, hasVideo || mEdit.mInsert, hasAudio || mEdit.mInsert}.Commit(
            mTransaction);
    }

private:
    /// A transition goes with the last of its clips.
    void DropVanishingVideo(const FrameRate& inGrid) const
    {
        // Notes the transitions that have a clip before any clip goes. One that came without clips
        // is not in this list and stays in the selection, as it may still find a clip in the
        // sequence.
        TrackItems transitions = mSelection->GetTrackItems();
        std::erase_if(transitions, [&](const TrackItemRef& inItem) {
            return inItem->GetType() != kTrackItemType_Transition || !HasClipOf(*mSelection.Get(), inItem);
        });
        const EdgeAligner aligner(inGrid, AlignToNearestFrame);
        // Only video is dropped. An audio clip shorter than a frame is kept and later left
        // unaligned.
        for (const ClipTrackItemRef& clip : GetClipsOf(*mSelection.Get()))
            if (clip->GetMediaType() == kMediaType_Video && !aligner.HasLengthOnFrames(*clip.Get()))
                mSelection->RemoveItem(clip);
        for (const TrackItemRef& transition : transitions)
            if (!HasClipOf(*mSelection.Get(), transition)) mSelection->RemoveItem(transition);
    }

    // Throws where the sequence has no tracks of this type, so that callers can use the result
    // without a check.
    TrackGroupRef GetTrackGroup(const Guid& inMediaType) const
    {
        const TrackGroupRef group(mSequence->GetTrackGroup(inMediaType));
        if (!group) throw exUnrecognizedMediaType();
        return group;
    }

    /// Answers the caller's audio tracks by the places that the items have afterwards.
    TrackIndexMap Conform(const FrameRate& inGrid) const
    {
        const EdgeAligner aligner(inGrid, AlignToNearestFrame, GetClipsOf(*mSelection.Get()));
        const TrackItems items = mSelection->GetTrackItems();
        std::map<TrackItemRef, AlignedPlace> places;
        // Transitions are measured in a pass of their own, because the next loop moves the clips
        // from which their limits are taken.
        for (const TrackItemRef& item : items)
            if (const TransitionTrackItemRef transition{item})
                places.emplace(item, FindAlignedPlace(*transition.Get(), *mSelection.Get(), aligner));

        TrackIndexMap audioTracks;
        for (const TrackItemRef& item : items) {
            // Looked up before the item is aligned, since the key is made from its present place.
            // An audio clip at 10 that the caller sends to track 2 and that is rounded to 12 is
            // found under 10 and entered again under 12.
            const auto track = mEdit.mAudioTrackIndexMap.find(TrackItemInfo(item));
            if (const ClipTrackItemRef clip{item}) {
                AlignClip(clip, aligner, mTransaction);
            } else if (const auto& [start, cut, end] = places.at(item); start < end) {
                // Skipped if nothing is left between the limits. The transition then keeps its old
                // place.
                PlaceTransition(TransitionTrackItemRef(item), start, cut, end, mTransaction);
            }
            // Items that the caller did not list stay out of the answer, too.
            if (track != mEdit.mAudioTrackIndexMap.end()) audioTracks.emplace(TrackItemInfo(item), track->second);
        }
        return audioTracks;
    }

    /// New tracks are made for them. A transition alone would find nothing there to lie on.
    TrackItemSelectionRef GetClips(const Guid& inMediaType) const
    {
        TrackItemList clips;
        mSelection->GetItems(kTrackItemType_Clip, inMediaType, clips);
        return MakeSelection(clips);
    }

    void GoToVideoTracks() const
    {
        const TrackGroupRef group = GetTrackGroup(kMediaType_Video);
        // The track numbers are applied before tracks are added, as the clips have to name the
        // tracks that they need.
        const TrackIndexMap tracks = ChooseTracks(mSequence, mSelection, kMediaType_Video, mEdit.mVideoVerticalOffset);
        GroupApplyTrackIndexMapAction{mSelection, kMediaType_Video, tracks}.Commit(mTransaction);
        if (const TrackItemSelectionRef clips = GetClips(kMediaType_Video); clips->GetItemCount() > 0)
            group->CreateAutoAddTracksAction(clips)->Commit(mTransaction);
    }

    void GoToAudioTracks(const TrackIndexMap& inGiven) const
    {
        // A map from the caller replaces the vertical offset for all audio. The offset decides
        // only if the map is empty, not for single items that are missing from it.
        const TrackGroupRef group = GetTrackGroup(kMediaType_Audio);
        const TrackIndexMap tracks =
            inGiven.empty() ? ChooseTracks(mSequence, mSelection, kMediaType_Audio, mEdit.mAudioVerticalOffset)
                            : inGiven;
        GroupApplyTrackIndexMapAction{mSelection, kMediaType_Audio, tracks}.Commit(mTransaction);

        const TrackItemSelectionRef clips = GetClips(kMediaType_Audio);
        if (clips->GetItemCount() == 0) return;
        AudioTrackGroupAutoAddTracksAction addTracks{group, clips};
        // New tracks take the channel type of the lowest track that the clips go to, if it exists
        // already. With three tracks and clips from track 1 upwards, that is the type of track 1;
        // with clips from track 3 upwards there is none to copy, and the action keeps its own
        // setting.
        const UInt32 lowest = clips->GetMinTrackIndex(kMediaType_Audio);
        if (Plinth::GetApplicationType() == Plinth::kApplicationType_MixesChannelTypes &&
            lowest < group->GetClipTrackCount())
            addTracks.mChannelType = IAudioTrackRef(group->GetClipTrack(lowest))->GetChannelType();
        addTracks.Commit(mTransaction);
    }

    /// The caller's tracks, and with them all that ripple anyway: a clip that is not cut would stay behind.
    TrackFlagList GetTracksToCut() const
    {
        // Works on a copy, as the action itself must stay as it was given.
        TrackFlagList tracks = mEdit.mTracks;
        for (const auto& [mediaType, group] : mSequence->GetTrackGroups()) {
            auto entry = std::ranges::find(tracks, mediaType, &TrackFlags::mMediaType);
            // A media type that the caller left out gets an entry without flags, which the next
            // line fills up.
            if (entry == tracks.end()) entry = tracks.insert(entry, {mediaType, {}});
            // The list only grows, and new flags are false. Two flags for five tracks become five,
            // the last three unset, so that the index below is within range.
            entry->mFlags.resize(std::max<std::size_t>(entry->mFlags.size(), group->GetClipTrackCount()));
            // Adds flags but clears none: what the caller has chosen stays chosen, whatever the
            // locks of the track.
            for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get()))
                if (track->IsSyncLocked()) entry->mFlags[static_cast<std::size_t>(track->GetIndex())] = true;
        }
        return tracks;
    }

    /// Opens or empties the time that the clips cover. Transitions lie on clips, and need no room of their own.
    void MakeRoom() const
    {
        const ClipTrackItemList clips = GetClipsOf(*mSelection.Get());
        if (clips.empty()) return;
        const auto getEnd = [](const ClipTrackItemRef& inClip) { return inClip->GetEnd(); };
        // Takes the first clip for the earliest, so the list has to be in order of start. The end
        // has to be searched for, because with clips at 0 to 50 and 10 to 20 the first one ends
        // last. Gaps between the clips belong to the range.
        const RequiredRange range(clips.front()->GetStart(), std::ranges::max(clips | std::views::transform(getEnd)));
        // Without insertion and without tracks from the caller nothing is done here; the
        // overwriting then replaces only what lies under each clip.
        if (mEdit.mInsert) OpenRoom(range);
        else if (!mEdit.mTracks.empty()) SequenceLiftAction{mSequence, range, mEdit.mTracks}.Commit(mTransaction);
    }

    void OpenRoom(const RequiredRange& inRange) const
    {
        TickTime start = inRange.mStart;
        // Free time in front is used up first. For a range of 100 to 200 with the next clip at
        // 150, only 150 to 200 is inserted, and later clips move by 50 instead of 100.
        if (mEdit.mInsertFromFirstOverlap) start = mSequence->FindNextClipStart(start, inRange.mEnd, mSelection);
        // No clip starts within the range, so nothing has to give way.
        if (start == inRange.mEnd) return;
        // GetTracksToCut is called inside the function that is passed, so it reads the sync locks
        // as they are during the insertion, not as they were before it.
        CommitSyncLocked(mSequence, mTransaction, FindTracksToSyncLock(*mSequence.Get(), mSelection), [&] {
            SequenceInsertAction{mSequence, {start, inRange.mEnd}, GetTracksToCut()}.Commit(mTransaction);
        });
    }

    const SequenceAddItemsAction& mEdit;
    const SequenceRef& mSequence;
    const TrackItemSelectionRef& mSelection;
    const ITransactionRef& mTransaction;
};

}

void SequenceAddItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    // All checks come before the edit begins, so that a refused addition has changed nothing.
    for (const TrackItemRef& item : mSelection->GetTrackItems()) {
        QELCORE_REQUIRE(!item->IsOnTrack(), "Only items that are on no track can be added.");
        // Its end would be rounded to the last frame there is.
        QELCORE_REQUIRE(item->GetEnd() <= kTrackTime_Max, "An item would lie beyond the end of its track.");
    }
    RequireNoCircle(*mSequence.Get(), mSelection);
    CommitEdit(mSequence, inTransaction, [&] { Addition(*this, inTransaction).Commit(); });
}

namespace {

/// Whether every item would land where it lies. Taking it off its track for that would cost the transitions around it.
bool LeadsNowhere(const SequenceMoveItemsAction& inMove)
{
    // Without items of a media type its map is empty, and its tracks count as kept. The offset is
    // judged after alignment, so one that is rounded away counts as none. An insertion or a ripple
    // also moves other clips, and therefore never counts as leading nowhere.
    const TrackItemSelectionRef& items = inMove.mSelection;
    const auto keepTracks = [&](const Guid& inMediaType, SInt32 inVerticalOffset) {
        return std::ranges::all_of(ChooseTracks(inMove.mSequence, items, inMediaType, inVerticalOffset),
                                   [](const auto& entry) { return entry.first.mTrackIndex == entry.second; });
    };
    return !inMove.mInsert && !inMove.mRippleDelete &&
           inMove.mSequence->AlignOffsetForMove(items, inMove.mHorizontalOffset, inMove.mMediaType) == kTime_Zero &&
           keepTracks(kMediaType_Video, inMove.mVideoVerticalOffset) &&
           keepTracks(kMediaType_Audio, inMove.mAudioVerticalOffset);
}

void RemoveAndAdd(const SequenceMoveItemsAction& inMove, bool inLockOthers, const ITransactionRef& inTransaction)
{
    const SequenceRef& sequence = inMove.mSequence;
    const TrackItemSelectionRef& selection = inMove.mSelection;
    // Read before the removal, since both the target and the later offset are counted from it.
    const TickTime start = selection->GetStart();
    const TickTime target =
        start + sequence->AlignOffsetForMove(selection, inMove.mHorizontalOffset, inMove.mMediaType);
    // Both fields begin at the target. If nothing ripples, the second one stays there, and the
    // offset below comes out as planned.
    const auto info = std::make_shared<RippleDeleteInfo>(RippleDeleteInfo{target, target});
    // While the items are still on the tracks that they come from.
    const TrackIndexMap audioTracks = ChooseTracks(sequence, selection, kMediaType_Audio, inMove.mAudioVerticalOffset);

    // Say items at 100 to 120 move by 60 with a ripple. The target is 160, the closed gap pulls it
    // to 140, and the addition gets 140 - 100 = 40 as its offset.
    SequenceRemoveItemsAction{sequence, selection, inMove.mRippleDelete, info}.Commit(inTransaction);
    // A gap that has closed may have started between two frames.
    const TickTime offset = sequence->AlignOffsetForMove(selection, info->outAdjustedTarget - start, inMove.mMediaType);
    // With no tracks listed, a plain move lifts nothing beforehand, and an insertion cuts only the
    // tracks that are sync-locked. The audio map was made before the removal and overrides the
    // audio offset.
    SequenceAddItemsAction{.mSequence = sequence,
                           .mSelection = selection,
                           .mHorizontalOffset = offset,
                           .mVideoVerticalOffset = inMove.mVideoVerticalOffset,
                           .mAudioVerticalOffset = inMove.mAudioVerticalOffset,
                           .mMediaType = inMove.mMediaType,
                           .mTracks = {},
                           .mAudioTrackIndexMap = audioTracks,
                           .mInsert = inMove.mInsert,
                           .mInsertFromFirstOverlap = inMove.mInsertFromFirstOverlap,
                           .mLockUnselectedTracks = inLockOthers}
        .Commit(inTransaction);

    // A transition that moves with one of its clips may be left out quietly. One that moves alone
    // has to be on a track by now, or the move fails.
    for (const TrackItemRef& item : selection->GetTrackItems()) {
        const bool hasLanded =
            item->IsOnTrack() || item->GetType() == kTrackItemType_Clip || HasClipOf(*selection.Get(), item);
        QELCORE_REQUIRE(hasLanded, "There is no clip where a transition would land.");
    }
}

}

void SequenceMoveItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    // The action is const and may choose other items on its next run, so the choice goes into a
    // copy.
    SequenceMoveItemsAction move = *this;
    move.mSelection = RequiredSelection(CopyItemsToMove(*mSequence.Get(), mSelection)); // the sequence has their ties
    if (move.mSelection->GetItemCount() == 0 || LeadsNowhere(move)) return;
    // With a vertical offset the items can land on tracks where none of them was, and those must
    // not be locked against them.
    const bool locksOthers = mLockUnselectedTracks && mVideoVerticalOffset == 0 && mAudioVerticalOffset == 0;
    // One edit encloses removal and addition.
    CommitEdit(mSequence, inTransaction, [&] {
        CommitLockingOthers(locksOthers, mSequence, move.mSelection,
                            [&] { RemoveAndAdd(move, locksOthers, inTransaction); });
    });
}

/// Takes the items of one type off their tracks. They stay in the group, and in their links and groups.
static void Detach(const SequenceRef& inSequence, const TrackItemGroup& inItems, TrackItemType inItemType,
                   const ITransactionRef& inTransaction)
{
    // The items must still be on tracks, as each one's track is looked up by its media type and
    // index.
    TrackItemList items;
    inItems.GetItems(inItemType, items);
    for (const ITrackItemRef& item : items)
        ClipTrackRemoveItemAction{inSequence->GetClipTrack(item->GetMediaType(), item->GetTrackIndex()), item}.Commit(
            inTransaction);
}

void SequenceRemoveItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    if (mSelection->GetItemCount() == 0) return;
    // A ripple moves clips on tracks of either type, whatever the selection holds.
    const bool videoChanges = mRipple || mSelection->ContainsMediaType(kMediaType_Video);
    const bool audioChanges = mRipple || mSelection->ContainsMediaType(kMediaType_Audio);
    // Announced with the items still on their tracks. If gaps are closed, the ripple announces its
    // own, longer range.
    SequenceChangedAction{mSequence, {mSelection->GetStart(), mSelection->GetEnd()}, videoChanges, audioChanges}.Commit(
        inTransaction);
    TrackInfoChangedFromLinksAction{mSequence, mSelection}.Commit(inTransaction);
    CommitEdit(mSequence, inTransaction, [&] {
        // Transitions go first. Taking a clip off its track costs the transitions around it, and
        // these could then not be taken off by themselves.
        Detach(mSequence, *mSelection.Get(), kTrackItemType_Transition, inTransaction);
        Detach(mSequence, *mSelection.Get(), kTrackItemType_Clip, inTransaction);
        // The gaps are found from the times that the removed items still carry.
        if (mRipple) SequenceRippleDeleteAction{mSequence, mSelection, mRippleDeleteInfo}.Commit(inTransaction);
    });
}

namespace {

// Larger minus smaller, so the result is never negative: starts at 30 and 50 are 20 apart in
// either order. The ends do not matter.
TickTime GetDistance(const TrackItemInfo& inPiece, const TrackItemInfo& inOther)
{
    return std::max(inPiece.mStart, inOther.mStart) - std::min(inPiece.mStart, inOther.mStart);
}

/// The first piece of each clip stays in the link, and the later ones are linked anew: the clip with the fewest
/// pieces leads, and of each other clip the nearest piece joins.
void ListLinkedPieces(const TrackItemGroup& inNewItems, const Link& inLink, TrackItemInfoTable& ioLinks)
{
    std::vector<TrackItemInfoList> pieces;
    // Each clip gets a list of its own, which stays empty if the new items leave no later piece of
    // it.
    for (const TrackItemRef& clip : inLink.GetTrackItems())
        if (clip->IsAttached()) inNewItems.CutItem(clip, /*inIncludeFirstPiece=*/false, pieces.emplace_back());
    if (pieces.size() < 2) return;
    // If one clip has no later pieces, there are no leaders, and no new link is made.
    const auto fewest = std::ranges::min_element(pieces, {}, &TrackItemInfoList::size);
    const TrackItemInfoList leaders = std::move(*fewest);
    pieces.erase(fewest);

    // Leaders at 40 and 80 and other pieces at 10, 42 and 85 give the links 40 with 42 and 80 with
    // 85, and 10 stays unlinked. A piece is struck off once it has joined, so it gets into one
    // link only. The lists cannot run out, as none is shorter than that of the leaders.
    for (const TrackItemInfo& leader : leaders) {
        TrackItemInfoList& link = ioLinks.emplace_back(TrackItemInfoList{leader});
        for (TrackItemInfoList& others : pieces) {
            const auto nearest = std::ranges::min_element(
                others, {}, [&](const TrackItemInfo& inPiece) { return GetDistance(inPiece, leader); });
            link.push_back(*nearest);
            others.erase(nearest);
        }
    }
}

/// What becomes of the links and groups of the clips that the new ones will split.
Regrouping ListPieces(const Sequence& inSequence, const TrackItemGroup& inNewItems, const ClipTrackItemList& inNewClips)
{
    Regrouping pieces;
    // Several new clips may split the same clip or clips of the same link. The cutting looks at
    // all new items at once, so each link and each clip is listed a single time.
    std::set<const ClipItemGroup*> listed;
    std::set<const TrackItem*> splitClips;
    for (const ClipTrackItemRef& clip : inNewClips) {
        const ClipTrackRef track = inSequence.GetClipTrack(*clip.Get());
        const ClipTrackItemRef split = FindClipAround(*track.Get(), clip->GetStart(), clip->GetEnd());
        if (!split) continue;
        const LinkRef link = inSequence.FindLink(split, /*inSearchGroups=*/true);
        if (link && listed.insert(link.Get()).second) ListLinkedPieces(inNewItems, *link.Get(), pieces.mLinks);
        if (!inSequence.FindGroup(split) || !splitClips.insert(split.Get()).second) continue;
        TrackItemInfoList rest; // empty if others of the new clips cover what is left of it
        // Unlike for links, the first piece is listed as well, so that the list names everything
        // that is left of the clip.
        inNewItems.CutItem(split, /*inIncludeFirstPiece=*/true, rest);
        if (!rest.empty()) pieces.mGroups.push_back(std::move(rest));
    }
    return pieces;
}

void AttachTransition(const SequenceRef& inSequence, const TransitionTrackItemRef& inTransition,
                      const ITransactionRef& inTransaction)
{
    const ITrackGroupRef group = inSequence->GetTrackGroup(inTransition->GetMediaType());
    if (inTransition->GetTrackIndex() >= group->GetClipTrackCount()) return; // new tracks are made for clips alone
    const ClipTrackRef track = inSequence->GetClipTrack(*inTransition.Get());
    const TickTime cut = GetCut(*inTransition.Get());
    ClipTrackItemRef outgoing, incoming;
    // A clip ends just before its end time, so with a cut at 100 the outgoing clip is sought at 99
    // and the incoming one at 100. A cut at zero has nothing before it.
    if (inTransition->HasOutgoingClip() && cut > kTime_Zero)
        outgoing = FindClip(*track.Get(), cut - TickTime::TicksToTime(1));
    if (inTransition->HasIncomingClip()) incoming = FindClip(*track.Get(), cut);
    // A clip that runs on across the cut has no edge there, and does not count.
    if (outgoing && outgoing->GetEnd() != cut) outgoing.Clear();
    if (incoming && incoming->GetStart() != cut) incoming.Clear();

    // One that comes without its clips goes to the clip on which it starts.
    if (!outgoing && !incoming && FindClip(*track.Get(), inTransition->GetStart())) {
        outgoing = ClipTrackItemRef(track->GetTransitionOutgoingClipItem(inTransition));
        incoming = ClipTrackItemRef(track->GetTransitionIncomingClipItem(inTransition));
    }
    // With neither clip the transition stays off the track, without an error.
    if (outgoing || incoming)
        SequenceAddTransitionAction{inSequence, inTransition, {outgoing, incoming}}.Commit(inTransaction);
}

}

void SequenceOverwriteItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    const ClipTrackItemList clips = GetClipsOf(*mGroup.Get());
    TrackItemList transitions;
    mGroup->GetItems(kTrackItemType_Transition, transitions);
    // Listed before the first clip is placed, while the clips that will be split are still whole
    // and in their links and groups.
    const Regrouping pieces = ListPieces(*mSequence.Get(), *mGroup.Get(), clips);
    CommitEdit(mSequence, inTransaction, [&] {
        // Clips before transitions, which look for their clips on the tracks, and the ties last,
        // when the pieces exist.
        for (const ClipTrackItemRef& clip : clips)
            ClipTrackOverwriteItemAction{mSequence->GetClipTrack(*clip.Get()), clip}.Commit(inTransaction);
        for (const ITrackItemRef& transition : transitions)
            AttachTransition(mSequence, TransitionTrackItemRef(transition), inTransaction);
        pieces.Commit(mSequence, inTransaction);
    });
}

IActionRef SequenceEditor::CreateAddItemsAction(const ITrackItemSelectionRef& inSelection,
                                                const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset,
                                                SInt32 inAudioVerticalOffset, const TrackFlagList& inTracks,
                                                bool inInsert, bool inInsertFromFirstOverlap,
                                                bool inLockUnselectedTracks, const Guid& inAlignToMediaType)
{
    // Aligned when the action is made, whereas a move aligns its offset at commit.
    const TickTime offset = mSequence.AlignOffsetForAddition(inSelection, inHorizontalOffset, inAlignToMediaType);
    return CreateAction(SequenceAddItemsAction{&mSequence, inSelection, offset, inVideoVerticalOffset,
                                               inAudioVerticalOffset, inAlignToMediaType, inTracks, TrackIndexMap(),
                                               inInsert, inInsertFromFirstOverlap, inLockUnselectedTracks});
}

// Without track flags, an addition that does not insert lifts nothing.
IActionRef SequenceEditor::CreateAddItemsAction(const ITrackItemSelectionRef& inSelection,
                                                const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset,
                                                SInt32 inAudioVerticalOffset, bool inInsert,
                                                bool inInsertFromFirstOverlap, bool inLockUnselectedTracks,
                                                const Guid& inAlignToMediaType)
{
    return CreateAddItemsAction(inSelection, inHorizontalOffset, inVideoVerticalOffset, inAudioVerticalOffset,
                                TrackFlagList(), inInsert, inInsertFromFirstOverlap, inLockUnselectedTracks,
                                inAlignToMediaType);
}

IActionRef SequenceEditor::CreateMoveItemsAction(const ITrackItemSelectionRef& inSelection,
                                                 const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset,
                                                 SInt32 inAudioVerticalOffset, bool inInsert,
                                                 bool inInsertFromFirstOverlap, bool inRippleDelete,
                                                 bool inLockUnselectedTracks, const Guid& inAlignToMediaType)
{
    return CreateAction(SequenceMoveItemsAction{
        &mSequence, RequireItems(inSelection), inHorizontalOffset, inVideoVerticalOffset, inAudioVerticalOffset,
        inAlignToMediaType, inInsert, inInsertFromFirstOverlap, inRippleDelete, inLockUnselectedTracks});
}

IActionRef Sequence::CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple, const Guid&,
                                             bool inKeepLockedItems)
{
    const TrackItemSelectionRef selection = RequireItems(inSelection);
    // With inKeepLockedItems, items on locked tracks stay in the list and are removed as well. The
    // list is fixed here, not at commit.
    const TrackItemSelectionRef items =
        inKeepLockedItems ? CopyOwnItems(*this, selection) : CopyUnlockedItems(*this, selection);
    return CreateAction(SequenceRemoveItemsAction{this, items, inRipple, {}});
}

IActionRef SequenceEditor::CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple,
                                                   const Guid& inMediaType)
{
    return mSequence.CreateRemoveItemsAction(inSelection, inRipple, inMediaType, /*inKeepLockedItems=*/false);
}

}
