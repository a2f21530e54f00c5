/*
 * Sets the lock, sync lock and mute flags of a track, sends its change notices and opens an empty
 * range in it. Each flag action pairs a getter and a setter with the message that announces the
 * change. Notices are steps in the transaction as well, so they follow the order of the edits
 * around them. The Create methods at the end only wrap these actions.
 */
#include <Sequence/Action/TrackActions.h>
#include <Sequence/Audio/AudioTrackGroupActions.h>
#include <set>

namespace CV {

namespace {

using SetTrackLocked = SetValueAction<&Track::IsLocked, &Track::SetLocked, &Track::Announce<TrackLockChangedMessage>>;
using SetTrackSyncLocked =
    SetValueAction<&Track::IsSyncLocked, &Track::SetSyncLocked, &Track::Announce<TrackSyncLockChangedMessage>>;
using SetTrackMuted = SetValueAction<&Track::IsMuted, &Track::SetMuted, &Track::Announce<TrackMuteChangedMessage>>;

/// One step for both messages, so that undo sends them in the same order.
struct TrackChanged {
    TrackRef mTrack;
    TickTime mStart, mEnd;

    void Do() { mTrack->NotifyChanged(mStart, mEnd); }
    // There is no state to take back, so undo sends the same notice.
    void Undo() { Do(); }
};

}

void TrackSetLockedAction::Commit(const ITransactionRef& inTransaction) const
{
    // Empty for a track that isn't an audio track. Unlocking adds no step that would arm the track
    // again.
    const AudioClipTrackRef audioTrack(mTrack);
    if (mLocked && audioTrack) AddStep(inTransaction, DisarmTrack{audioTrack});
    SetTrackLocked(mTrack, mLocked).Commit(inTransaction);
}

void TrackSetSyncLockedAction::Commit(const ITransactionRef& inTransaction) const
{
    SetTrackSyncLocked(mTrack, mSyncLocked).Commit(inTransaction);
}

void TrackSetMutedAction::Commit(const ITransactionRef& inTransaction) const
{
    SetTrackMuted(mTrack, mMuted).Commit(inTransaction);
}

void TrackChangedAction::Commit(const ITransactionRef& inTransaction) const
{
    AddStep(inTransaction, TrackChanged{mTrack, mRange.mStart, mRange.mEnd});
}

void TrackInfoChangedAction::Commit(const ITransactionRef& inTransaction) const
{
    AddMessageStep(inTransaction, mTrack, TrackInfoChangedMessage(mTrack, mRange.mStart, mRange.mEnd));
}

void TrackInfoChangedFromLinksAction::Commit(const ITransactionRef& inTransaction) const
{
    // Selected clips may share a link: with a video clip and its linked audio clip both selected,
    // the link is announced once.
    std::set<const Link*> announced;
    for (const TrackItemRef& selected : mSelection->GetTrackItems()) {
        // An item that an edit has taken off its track has no range there to announce. The same
        // holds for the linked items below.
        if (selected->GetType() != kTrackItemType_Clip || !selected->IsAttached()) continue;
        const LinkRef link = mSequence->FindLink(selected, /*inSearchGroups=*/true);
        if (!link || !announced.insert(link.Get()).second) continue;
        for (const TrackItemRef& item : link->GetTrackItems()) {
            if (!item->IsAttached()) continue;
            TrackInfoChangedAction{item->GetClipTrack(), {item->GetStart(), item->GetEnd()}}.Commit(inTransaction);
        }
    }
}

void TrackInsertAction::Commit(const ITransactionRef& inTransaction) const
{
    // A track that ends at zero has nothing to cut or move.
    if (mTrack->GetEnd() <= kTime_Zero) return;
    const TickTime length = mRange.mEnd - mRange.mStart;
    // The cut comes first, so that a clip across the start leaves a piece that begins exactly
    // there. The ripple isn't strict and takes that piece along: for the range 40 to 60, a clip
    // from 0 to 100 becomes 0 to 40 and 60 to 120.
    mTrack->CreateRazorAction(mRange.mStart)->Commit(inTransaction);
    mTrack->CreateRippleAction(mRange.mStart, length, /*inStrict=*/false)->Commit(inTransaction);
}

IActionRef Track::CreateSetLockedAction(bool inLocked) { return CreateAction(TrackSetLockedAction{this, inLocked}); }

IActionRef Track::CreateSetSyncLockedAction(bool inSyncLocked)
{
    return CreateAction(TrackSetSyncLockedAction{this, inSyncLocked});
}

IActionRef Track::CreateSetMutedAction(bool inMuted) { return CreateAction(TrackSetMutedAction{this, inMuted}); }

IActionRef Track::CreateTrackInfoChangedAction(const TickTime& inStart, const TickTime& inEnd)
{
    return CreateAction(TrackInfoChangedAction{this, {inStart, inEnd}});
}

IActionRef Track::CreateInsertAction(const TickTime& inStart, const TickTime& inEnd)
{
    return CreateAction(TrackInsertAction{this, {inStart, inEnd}});
}

}
