#include "LinkSteps.h"
#include <unordered_set>

namespace CV {

void SequenceLinkItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    QELCORE_ASSERT(mSequence->FindLink(mGroup->GetHeadItem(), /*inSearchGroups=*/true) == NULL,
                   "A linked item is linked again.");
    const LinkRef link = Link::Create();
    for (const TrackItemRef& item : TrackItems(mGroup->GetTrackItems())) {
        if (!mSequence->IsOwnItem(*item.Get())) continue;
        LeaveLink(mSequence, item, inTransaction);
        GroupAddItemAction(link, item).Commit(inTransaction);
        AnnounceLinkChange(*mSequence.Get(), item, inTransaction);
    }
    GroupAddLinkAction(mSequence, link).Commit(inTransaction);
}

void SequenceUnlinkItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    const LinkRef link = mSequence->FindLink(mLink->GetHeadItem(), /*inSearchGroups=*/false);
    QELCORE_ASSERT(link != NULL, "The sequence has no such link, or a group keeps it.");
    DissolveLink(*mSequence.Get(), mSequence, link, inTransaction);
}

/// The clips of the sequence among these, and all that their links and groups lead to.
static TrackItems FindConnectedClips(const Sequence& inSequence, const TrackItemGroup& inItems)
{
    TrackItems clips;
    std::unordered_set<const TrackItem*> seenClips;
    std::unordered_set<const TrackItemGroup*> seenGroups;
    const auto addClipsOf = [&](const TrackItemGroup* inGroup) {
        if (!inGroup || !seenGroups.insert(inGroup).second) return;
        for (const TrackItemRef& item : inGroup->GetTrackItems())
            if (item->GetType() == kTrackItemType_Clip && inSequence.IsOwnItem(*item.Get()) &&
                seenClips.insert(item.Get()).second)
                clips.push_back(item);
    };
    addClipsOf(&inItems);
    for (std::size_t index = 0; index < clips.size(); ++index) {
        addClipsOf(inSequence.FindGroup(clips[index]).Get());
        addClipsOf(inSequence.FindLink(clips[index], /*inSearchGroups=*/true).Get());
    }
    return clips;
}

void SequenceGroupItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    TrackItems clips = FindConnectedClips(*mSequence.Get(), *mGroup.Get());
    PersistentGroupRef group;
    for (auto clip = clips.begin(); clip != clips.end() && !group; ++clip) group = mSequence->FindGroup(*clip);
    const bool isNew = !group;
    if (isNew) group = PersistentGroup::Create();
    else std::erase_if(clips, [&](const TrackItemRef& inClip) { return group->Holds(*inClip.Get()); });
    std::ranges::sort(clips, TrackItemLess());

    for (const TrackItemRef& clip : clips)
        if (const PersistentGroupRef former = mSequence->FindGroup(clip))
            DissolveGroup(mSequence, former, inTransaction);
    for (const TrackItemRef& clip : clips) {
        GroupAddItemAction(group, clip).Commit(inTransaction);
        TrackItemGroupStatusChangedAction{clip}.Commit(inTransaction);
    }
    for (const TrackItemRef& clip : clips)
        if (const LinkRef link = mSequence->FindLink(clip, /*inSearchGroups=*/false))
            MoveLink(*mSequence.Get(), link, mSequence, group, inTransaction);
    if (isNew) mSequence->CreateAddGroupAction(group)->Commit(inTransaction);
}

static void LeaveGroup(const SequenceRef& inSequence, const PersistentGroupRef& inGroup, const TrackItemRef& inClip,
                       const ITransactionRef& inTransaction)
{
    const LinkRef link = inGroup->FindLink(inClip);
    const TrackItems leaving = link ? link->GetTrackItems() : TrackItems{inClip};
    if (inGroup->GetItemCount() < leaving.size() + 2) return DissolveGroup(inSequence, inGroup, inTransaction);
    if (link) MoveLink(*inSequence.Get(), link, inGroup, inSequence, inTransaction);
    for (const TrackItemRef& item : leaving) {
        GroupRemoveItemAction(inGroup, item).Commit(inTransaction);
        TrackItemGroupStatusChangedAction{item}.Commit(inTransaction);
    }
}

void SequenceUngroupItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    CommitEdit(mSequence, inTransaction, [&] {
        for (const ClipTrackItemRef& clip : GetClipsOf(*mGroup.Get()))
            if (const PersistentGroupRef group = mSequence->FindGroup(clip))
                LeaveGroup(mSequence, group, clip, inTransaction);
    });
}

void SequenceLinkItemInfosAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const TrackItemInfoList& list : mItemInfoLists)
        SequenceLinkItemsAction{mSequence, FindListedClips(*mSequence.Get(), list)}.Commit(inTransaction);
}

void SequenceGroupItemInfosAction::Commit(const ITransactionRef& inTransaction) const
{
    for (const TrackItemInfoList& list : mItemInfoLists)
        SequenceGroupItemsAction{mSequence, FindListedClips(*mSequence.Get(), list)}.Commit(inTransaction);
}

}
