#include "LinkSteps.h"
#include <unordered_set>

namespace CV {

/// The clips, and all that their links and groups lead to.
static TrackItems FindConnectedClips(const Sequence& inSequence, const TrackItemGroup& inItems)
{
    TrackItems clips;
    std::unordered_set<const TrackItem*> seenClips;
    std::unordered_set<const TrackItemGroup*> seenGroups;
    const auto addClipsOf = [&](const TrackItemGroup* inGroup) {
        if (!inGroup || !seenGroups.insert(inGroup).second) return;
        for (const TrackItemRef& item : inGroup->GetTrackItems())
            if (item->GetType() == kTrackItemType_Clip && seenClips.insert(item.Get()).second) clips.push_back(item);
    };
    addClipsOf(&inItems);
    for (std::size_t index = 0; index < clips.size(); ++index) {
        addClipsOf(inSequence.FindGroup(clips[index]).Get());
        addClipsOf(inSequence.FindLink(clips[index], /*inSearchGroups=*/true).Get());
    }
    std::ranges::sort(clips, TrackItemLess());
    return clips;
}

void SequenceGroupItemsAction::Commit(const ITransactionRef& inTransaction) const
{
    const TrackItems clips = FindConnectedClips(*mSequence.Get(), *mGroup.Get());
    for (const TrackItemRef& clip : clips)
        if (const PersistentGroupRef former = mSequence->FindGroup(clip))
            DissolveGroup(mSequence, former, inTransaction);

    const PersistentGroupRef group = PersistentGroup::Create();
    for (const TrackItemRef& clip : clips) {
        GroupAddItemAction(group, clip).Commit(inTransaction);
        TrackItemGroupStatusChangedAction{clip}.Commit(inTransaction);
    }
    for (const TrackItemRef& clip : clips)
        if (const LinkRef link = mSequence->FindLink(clip, /*inSearchGroups=*/false))
            MoveLink(*mSequence.Get(), link, mSequence, group, inTransaction);
    mSequence->CreateAddGroupAction(group)->Commit(inTransaction);
}

}
