/*
 * Prepares selections of track items for the edits that work on them. Items on locked tracks are
 * taken out of a copy, and for a move the transitions, links and groups are then brought into line
 * with the clips that are left. Transitions have to be settled before the groups, since the groups
 * are rebuilt from the items selected at that moment. Trims and rolls instead start a new
 * selection with one clip per track.
 */
#include <Sequence/Query/EditingItems.h>
#include <Sequence/Sequence.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <Sequence/TrackItemGroup/TrackItemSelection.h>
#include <functional>
#include <map>
#include <unordered_set>

namespace CV {

namespace {

using ItemTest = std::function<bool(const TrackItem&)>;

/// Leaves the items that pass the test.
void Keep(TrackItemGroup& ioGroup, const ItemTest& inTest)
{
    // Items are collected first and removed afterwards, so that the group does not change while it
    // is being walked.
    TrackItemGroup::Items others;
    for (const TrackItemRef& item : ioGroup.GetTrackItems())
        if (!inTest(*item.Get())) others.push_back(item);
    ioGroup.RemoveItems(others);
}

// A link needs at least two items. If a video clip is linked to two audio clips and one of these
// fails the test, the link goes on with two items; if both fail, it is removed. The loop runs over
// its own list, so links can be removed on the way.
void KeepInLinks(LinkContainer& ioLinks, const ItemTest& inTest)
{
    std::vector<LinkRef> links;
    ioLinks.GetLinks(links);
    for (const LinkRef& link : links) {
        Keep(*link.Get(), inTest);
        if (link->GetItemCount() < 2) ioLinks.RemoveLink(link);
    }
}

}

void Sequence::RemoveLockedItemsFromSelection(const ITrackItemSelectionRef& ioSelection) const
{
    const TrackItemSelectionRef dstGroup(ioSelection);
    QELCORE_ASSERT(dstGroup != NULL, "The selection was not made by this library.");
    TrackItemSelection& selection = *dstGroup.operator->();
    // Items that do not belong to this sequence stay, and the order of the test keeps it from
    // asking for their track.
    const auto stays = [this](const TrackItem& inItem) {
        return !IsOwnItem(inItem) || !inItem.GetClipTrack()->IsLocked();
    };
    Keep(selection, stays);
    KeepInLinks(selection, stays);
    std::vector<PersistentGroupRef> groups;
    selection.GetGroups(groups);
    for (const PersistentGroupRef& group : groups) {
        // The links inside a group are cut down as well as the group's own items, or they would go
        // on naming items that have left.
        KeepInLinks(*group.Get(), stays);
        Keep(*group.Get(), stays);
        if (group->GetItemCount() < 2) selection.PersistentGroupContainer::RemoveGroup(group);
    }
}

// A transition belongs in the selection exactly when each clip it joins is selected. With A and B
// joined by one, selecting A and B adds the transition, while selecting A and the transition takes
// the transition out again.
void Sequence::FixSelectionTransitions(const ITrackItemSelectionRef& ioSelection) const
{
    // The selected clips tell which sides of each transition they cover, so no clip has to be searched for.
    struct Sides {
        bool mOutgoing = false, mIncoming = false, mIsSelected = false;
    };
    const TrackItemSelectionRef dstGroupImpl(ioSelection);
    QELCORE_ASSERT(dstGroupImpl != NULL, "The selection was not made by this library.");
    TrackItemSelection* const selection = dstGroupImpl.operator->();
    std::map<TransitionTrackItemRef, Sides> transitions;
    for (const TrackItemRef& item : selection->GetTrackItems()) {
        if (item->GetType() == kTrackItemType_Transition) {
            transitions[TransitionTrackItemRef(item)].mIsSelected = true;
        } else if (const ClipTrackItemRef clip(item); clip) {
            // A clip is the incoming side of the transition at its head and the outgoing side of
            // the one at its tail.
            if (const TransitionTrackItemRef head(clip->GetHeadTransition()); head) transitions[head].mIncoming = true;
            if (const TransitionTrackItemRef tail(clip->GetTailTransition()); tail) transitions[tail].mOutgoing = true;
        }
    }

    TrackItemList missing;
    for (auto& [transition, sides] : transitions) {
        if (sides.mIsSelected && !transition->IsAttached()) { // copies on a clipboard are tied by their places alone
            sides.mOutgoing = bool(selection->FindTransitionOutgoingClipItem(*transition.Get()));
            sides.mIncoming = bool(selection->FindTransitionIncomingClipItem(*transition.Get()));
        }
        // A transition may have a clip on one side only. The side without a clip is then not
        // counted as lacking.
        const bool lacksOutgoing = transition->HasOutgoingClip() && !sides.mOutgoing;
        const bool lacksIncoming = transition->HasIncomingClip() && !sides.mIncoming;
        if (lacksOutgoing || lacksIncoming) {
            if (sides.mIsSelected) selection->RemoveItem(transition);
        } else if (!selection->Find(*transition.Get())) {
            missing.emplace_back(transition);
        }
    }
    if (!missing.empty()) selection->AddItems(missing);
}

// A new link or persistent group of those of its items that are selected; empty if they are fewer than two.
template <class Group>
static InterfaceRef<Group> CopySelected(const InterfaceRef<Group>& inGroup, const TrackItemSelection& inSelection)
{
    // The copy is filled with the items that Find returns from the selection, not with those of
    // the source group.
    TrackItemList items;
    for (const TrackItemRef& item : inGroup->GetTrackItems())
        if (const TrackItemRef selected = inSelection.Find(*item.Get())) items.emplace_back(selected);
    if (items.size() < 2) return {};
    const InterfaceRef<Group> copy = Group::Create();
    copy->AddItems(items);
    return copy;
}

// A stored sequence may have a link twice: in a group, and among its own.
static void AddLinkOnce(const LinkRef& inCopy, LinkContainer& ioSelection)
{
    // The head item stands for the whole link: if the selection already links it, the copy is
    // dropped.
    if (!ioSelection.FindLink(inCopy->GetHeadItem())) ioSelection.LinkContainer::AddLink(inCopy);
}

// Rebuilds the selected part of a group along with its links. If two items of a group of four are
// selected and linked to each other, link and group copy both count two, so only the link is
// added.
static void AddSelectedPartOfGroup(const PersistentGroupRef& inGroup, TrackItemSelection& ioSelection)
{
    const PersistentGroupRef copy = CopySelected(inGroup, ioSelection);
    if (!copy) return;
    std::vector<LinkRef> links;
    inGroup->GetLinks(links);
    for (const LinkRef& link : links) {
        const LinkRef linkCopy = CopySelected(link, ioSelection);
        if (!linkCopy) continue;
        if (linkCopy->GetItemCount() == copy->GetItemCount()) { // one link covers them all, and stands for the group
            AddLinkOnce(linkCopy, ioSelection);
            return;
        }
        copy->AddLink(linkCopy);
    }
    // Added only now that its links are complete.
    ioSelection.PersistentGroupContainer::AddGroup(copy);
}

// Drops the links and groups the selection has and derives them again from those of this sequence.
void Sequence::FixSelectionGroups(const ITrackItemSelectionRef& ioSelection) const
{
    const TrackItemSelectionRef selection = TrackItemSelection::Require(ioSelection);
    selection->ClearGroups();
    selection->ClearLinks();
    // Clips of one group or link each lead to it, but it must be copied once. The first clip to
    // get there does the work.
    std::unordered_set<const ClipItemGroup*> done;
    for (const TrackItemRef& item : selection->GetTrackItems()) {
        if (item->GetType() != kTrackItemType_Clip) continue;
        if (const PersistentGroupRef group = FindGroup(item); group && done.insert(group.Get()).second)
            AddSelectedPartOfGroup(group, *selection.Get());
        if (const LinkRef link = LinkContainer::FindLink(item); link && done.insert(link.Get()).second)
            if (const LinkRef copy = CopySelected(link, *selection.Get())) AddLinkOnce(copy, *selection.Get());
    }
}

// Works on a clone, so the caller's selection keeps its locked items.
ITrackItemSelectionRef Sequence::CopySelectionForEditing(const ITrackItemSelectionRef& inSelection,
                                                         bool inKeepLockedItems) const
{
    const ITrackItemSelectionRef copy = TrackItemSelection::Require(inSelection)->Clone();
    if (!inKeepLockedItems) RemoveLockedItemsFromSelection(copy);
    return copy;
}

ITrackItemSelectionRef SequenceEditor::BuildEditingSelection(const ITrackItemSelectionRef& inSelection)
{
    return mSequence.CopySelectionForEditing(inSelection, /*inKeepLockedItems=*/false);
}

ITrackItemSelectionRef SequenceEditor::BuildMoveEditingSelection(const ITrackItemSelectionRef& inSelection)
{
    const TrackItemSelectionRef copy = CopyUnlockedItems(mSequence, inSelection);
    mSequence.FixSelectionTransitions(copy);
    mSequence.FixSelectionGroups(copy);
    return copy;
}

// Takes one clip per track, the first one met for a head trim and otherwise the last. This is the
// outermost clip as long as a track's clips are listed in time order: of clips at 0, 10 and 20, a
// head trim takes the one at 0.
ITrackItemSelectionRef SequenceEditor::BuildTrimEditingSelection(const ITrackItemSelectionRef& inSelection,
                                                                 SequenceTrimType inSideToTrim)
{
    const TrackItemSelectionRef selection = TrackItemSelection::Require(inSelection);
    std::map<TrackKey, TrackItem*> outermost;
    for (const TrackItemRef& item : selection->GetTrackItems()) {
        if (item->GetType() != kTrackItemType_Clip || !CanEdit(mSequence, *item.Get())) continue;
        // A reference into the map: a new track starts with null, so its first clip is accepted
        // for either side.
        TrackItem*& clip = outermost[TrackKey(*item.Get())];
        if (!clip || inSideToTrim != kSequenceTrimType_Head) clip = item.Get();
    }
    TrackItemList clips;
    for (const auto& [track, clip] : outermost) clips.emplace_back(clip);
    return MakeSelection(clips);
}

ITrackItemSelectionRef SequenceEditor::BuildRollEditingSelection(const ITrackItemSelectionRef& inSelection,
                                                                 SequenceTrimType inSideToRoll)
{
    return BuildTrimEditingSelection(inSelection, inSideToRoll);
}

// Applies to the current selection. The flags tell whether the action works when done or redone,
// when undone, or both.
IActionRef Sequence::CreateRemoveUnattachedItemsAction(bool inExecuteForward, bool inExecuteBackward)
{
    return mCurrentSelection->CreateRemoveUnattachedItemsAction(inExecuteForward, inExecuteBackward);
}

}
