#include <Sequence/Action/TrackActions.h>
#include <Sequence/Audio/AudioTrackGroupActions.h>
#include <set>

namespace CV {

namespace {

/// Sets one flag of a track and then sends its message, in this order also when it is undone.
template <bool (Track::*Get)() const, void (Track::*Set)(bool), class ChangedMessage> struct SetFlag {
    TrackRef mTrack;
    bool mNewValue;
    bool mOldValue = (mTrack.Get()->*Get)();

    void Do() { Store(mNewValue); }
    void Undo() { Store(mOldValue); }
    void Store(bool inValue)
    {
        (mTrack.Get()->*Set)(inValue);
        mTrack->Notify(ChangedMessage(mTrack));
    }
};

using SetTrackLocked = SetFlag<&Track::IsLocked, &Track::SetLocked, TrackLockChangedMessage>;
using SetTrackSyncLocked = SetFlag<&Track::IsSyncLocked, &Track::SetSyncLocked, TrackSyncLockChangedMessage>;
using SetTrackMuted = SetFlag<&Track::IsMuted, &Track::SetMuted, TrackMuteChangedMessage>;

/// One step for both messages, so that undo sends them in the same order.
struct TrackChanged {
    TrackRef mTrack;
    TickTime mStart, mEnd;

    void Do() { mTrack->NotifyChanged(mStart, mEnd); }
    void Undo() { Do(); }
};

}

void TrackSetLockedAction::Commit(const ITransactionRef& inTransaction) const
{
    const AudioClipTrackRef audioTrack(mTrack);
    if (mLocked && audioTrack) AddStep(inTransaction, DisarmTrack{audioTrack});
    AddStep(inTransaction, SetTrackLocked{mTrack, mLocked});
}

void TrackSetSyncLockedAction::Commit(const ITransactionRef& inTransaction) const
{
    AddStep(inTransaction, SetTrackSyncLocked{mTrack, mSyncLocked});
}

void TrackSetMutedAction::Commit(const ITransactionRef& inTransaction) const
{
    AddStep(inTransaction, SetTrackMuted{mTrack, mMuted});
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
    std::set<const Link*> announced;
    for (const TrackItemRef& selected : mSelection->GetTrackItems()) {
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
    if (mTrack->GetEnd() <= kTime_Zero) return;
    const TickTime length = mRange.mEnd - mRange.mStart;
    inTransaction->CommitAction(mTrack->CreateRazorAction(mRange.mStart));
    inTransaction->CommitAction(mTrack->CreateRippleAction(mRange.mStart, length, /*inStrict=*/false));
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
