/*
 * Edits groups, links and the contents of selections, as steps that can be done and undone. The
 * plain steps pair a method with its opposite, so adding and removing serve as each other's undo.
 * The others are aggregates that hold their arguments until Commit gets the transaction. Callers
 * fill them in member order, and as neighbouring flags have the same type, swapping two of them
 * changes what callers ask for without a compile error.
 */
#pragma once
#include <CV/Core/Types.h>
#include <Sequence/Edit.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <Sequence/TrackItemGroup/LinkContainer.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>
#include <Sequence/TrackItemGroup/PersistentGroupContainer.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <Sequence/TrackItemInfo.h>
#include <qelcore/Debug.h>

namespace CV {
// The method named first does the step and the second undoes it with the same argument. A new pair
// has to be exact opposites, or an undo leaves something behind.
CV_CALL_ACTION(GroupAddItemAction, inGroup, inItem, &TrackItemGroup::AddItem, &TrackItemGroup::RemoveItem)
CV_CALL_ACTION(GroupRemoveItemAction, inGroup, inItem, &TrackItemGroup::RemoveItem, &TrackItemGroup::AddItem)
CV_CALL_ACTION(GroupAddGroupAction, inGroupContainer, inGroup, &PersistentGroupContainer::AddGroup,
               &PersistentGroupContainer::RemoveGroup)
CV_CALL_ACTION(GroupRemoveGroupAction, inGroupContainer, inGroup, &PersistentGroupContainer::RemoveGroup,
               &PersistentGroupContainer::AddGroup)
CV_CALL_ACTION(GroupAddLinkAction, inContainer, inLink, &LinkContainer::AddLink, &LinkContainer::RemoveLink)
CV_CALL_ACTION(GroupRemoveLinkAction, inContainer, inLink, &LinkContainer::RemoveLink, &LinkContainer::AddLink)

CV_REQUIRED(RequiredGroupContainer, PersistentGroupContainer, inGroupContainer)
CV_REQUIRED(RequiredContainer, LinkContainer, inContainer)

// Order and clean-up. Their two flags: when done, when undone
struct GroupSortItemsAction {
    RequiredGroup mGroup;
    // With {true, false} the items are sorted when the step is done, and an undo leaves their
    // order alone.
    bool mExecuteForward, mExecuteBackward;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct GroupSortGroupsAction {
    RequiredGroupContainer mGroupContainer;
    bool mExecuteForward, mExecuteBackward;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct GroupRemoveUnattachedItemsAction {
    RequiredGroup mGroup;
    void Commit(const ITransactionRef& inTransaction) const;
};
// If one of three items is off its track, the group stays with the other two. If one of two is, a
// single item is left and the whole group goes.
struct GroupRemoveUnattachedGroupsAction { // those with fewer than two items on a track, and such items from the others
    RequiredGroupContainer mGroupContainer;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct GroupRemoveUnattachedLinksAction {
    RequiredContainer mContainer;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct SelectionRemoveUnattachedItemsAction { // for good: undo brings nothing back into a selection
    // The check sits in this inner type because a constructor in the action itself would end its
    // being an aggregate. Callers give the two flags in braces of their own.
    struct Directions {
        bool mExecuteForward, mExecuteBackward;
        Directions(bool inExecuteForward, bool inExecuteBackward)
            : mExecuteForward(inExecuteForward), mExecuteBackward(inExecuteBackward)
        {
            // One flag is enough, and both may be set. With (false, false) the step would have no
            // effect in either direction, so that is refused before any Commit.
            QELCORE_REQUIRE(inExecuteForward || inExecuteBackward);
        }
    };
    RequiredSelection mSelection;
    Directions mDirections;
    void Commit(const ITransactionRef& inTransaction) const;
};

// All items of a group
struct GroupApplyOffsetAction {
    RequiredGroup mGroup;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const;
};
struct GroupApplyTrackIndexMapAction { // an item that the map lacks is reported and stays
    RequiredGroup mGroup;
    Guid mMediaType;
    TrackIndexMap mIndexMap;
    void Commit(const ITransactionRef& inTransaction) const;
};
}
