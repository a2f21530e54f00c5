#pragma once
#include <CV/Core/Types.h>
#include <Sequence/Edit.h>
#include <Sequence/Track/TrackItemInfo.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Sequence/TrackItemGroup/LinkContainer.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>

// The edits of links, groups and selections: their members, their order and their clean-up. Only the clean-up of a
// document's links and groups sends messages, for the clip that is left of one. Where a record has two flags, it works when it is done or redone (forward) and when it is
// undone (backward) as they say, and restores nothing.
namespace CV {

// clang-format off
CV_CALL_ACTION(GroupAddItemAction, inGroup, inItem, &TrackItemGroup::AddItem, &TrackItemGroup::RemoveItem)
CV_CALL_ACTION(GroupRemoveItemAction, inGroup, inItem, &TrackItemGroup::RemoveItem, &TrackItemGroup::AddItem)
CV_CALL_ACTION(GroupAddGroupAction, inGroupContainer, inGroup,
               &PersistentGroupContainer::AddGroup, &PersistentGroupContainer::RemoveGroup)
CV_CALL_ACTION(GroupRemoveGroupAction, inGroupContainer, inGroup,
               &PersistentGroupContainer::RemoveGroup, &PersistentGroupContainer::RestoreGroup)
CV_CALL_ACTION(GroupAddLinkAction, inContainer, inLink, &LinkContainer::AddLink, &LinkContainer::RemoveLink)
CV_CALL_ACTION(GroupRemoveLinkAction, inContainer, inLink, &LinkContainer::RemoveLink, &LinkContainer::RestoreLink)

CV_REQUIRED(RequiredGroupContainer, PersistentGroupContainer, inGroupContainer)
CV_REQUIRED(RequiredContainer, LinkContainer, inContainer)
// clang-format on

struct GroupSortItemsAction {
    RequiredGroup mGroup;
    bool mExecuteForward, mExecuteBackward;
    void Commit(const ITransactionRef& inTransaction) const;
};

struct GroupSortGroupsAction {
    RequiredGroupContainer mGroupContainer;
    bool mExecuteForward, mExecuteBackward;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Removes the items that are on no track.
struct GroupRemoveUnattachedItemsAction {
    RequiredGroup mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Dissolves the groups with fewer than two items on a track; the others lose the items that are on none.
struct GroupRemoveUnattachedGroupsAction {
    RequiredGroupContainer mGroupContainer;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Dissolves the links with fewer than two items on a track; the others lose the items that are on none.
struct GroupRemoveUnattachedLinksAction {
    RequiredContainer mContainer;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Drops what is on no track from a selection, for good: undo brings nothing back into it.
struct SelectionRemoveUnattachedItemsAction {
    struct Directions {
        Directions(bool inExecuteForward, bool inExecuteBackward)
            : mExecuteForward(inExecuteForward), mExecuteBackward(inExecuteBackward)
        {
            QELCORE_REQUIRE(inExecuteForward || inExecuteBackward);
        }
        bool mExecuteForward, mExecuteBackward;
    };
    RequiredSelection mSelection;
    Directions mDirections;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Moves every item of the group in time.
struct GroupApplyOffsetAction {
    RequiredGroup mGroup;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};

/// Gives each item of the media type the track index that the map has for its present place. An item that the map
/// lacks is reported and keeps its index. The group has to be sorted afterwards.
struct GroupApplyTrackIndexMapAction {
    RequiredGroup mGroup;
    Guid mMediaType;
    TrackIndexMap mIndexMap;
    void Commit(const ITransactionRef& inTransaction) const;
};

}
