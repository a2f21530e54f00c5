/*
 * Gathers everything that the given clips are tied to, picks the group that survives or makes a
 * new one, and moves clips and links into it. Former groups are dissolved before their clips are
 * added, and a new group joins the sequence only when it is filled.
 */
#include "LinkSteps.h"
#include <unordered_set>

namespace CV {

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
    // The list grows while it is walked, hence the index: if A is linked to B and B is grouped
    // with C, A brings in B, and B brings in C. The sets of seen clips and groups make it end.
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
    // Looks only at links outside groups, as those inside this group are in place already.
    for (const TrackItemRef& clip : clips)
        if (const LinkRef link = mSequence->FindLink(clip, /*inSearchGroups=*/false))
            MoveLink(*mSequence.Get(), link, mSequence, group, inTransaction);
    if (isNew) mSequence->CreateAddGroupAction(group)->Commit(inTransaction);
}

}
