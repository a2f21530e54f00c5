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
// document's links and groups sends messages, for the clip that is left of one. Where a record has two flags, it works
// when it is done or redone (forward) and when it is undone (backward) as they say, and restores nothing.
namespace CV {

/// An action record that puts a member into its holder, or takes it out. The operation itself refuses what can't be, and
/// is called once. Undo and redo call the other two, which do nothing if a change without a record has done it already.
template <auto DoOnce, auto UndoIt, auto RedoIt> class MembershipAction {
public:
    using Object = typename Operation<decltype(DoOnce)>::Object;
    using Argument = typename Operation<decltype(DoOnce)>::Argument;
    MembershipAction(const InterfaceRef<Object>& inHolder, Argument inMember) : mStep{inHolder, std::move(inMember)} {}
    void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, mStep); }

private:
    struct Step {
        InterfaceRef<Object> mHolder;
        Argument mMember;
        bool mWasDone = false;
        void Do()
        {
            (mHolder.Get()->*(mWasDone ? RedoIt : DoOnce))(mMember);
            mWasDone = true;
        }
        void Undo() { (mHolder.Get()->*UndoIt)(mMember); }
    };
    Step mStep;
};

/// Declares such a record. The remaining arguments are the three operations.
// clang-format off
#define CV_MEMBERSHIP_ACTION(Name, inHolder, inMember, ...)                                                            \
    struct Name : MembershipAction<__VA_ARGS__> {                                                                      \
        Name(const InterfaceRef<Object>& inHolder, const Argument& inMember) : MembershipAction(inHolder, inMember)    \
        {                                                                                                              \
            QELCORE_REQUIRE(inHolder != NULL);                                                                         \
            QELCORE_REQUIRE(inMember != NULL);                                                                         \
        }                                                                                                              \
    };
CV_MEMBERSHIP_ACTION(GroupAddItemAction, inGroup, inItem,
                     &TrackItemGroup::AddItem, &TrackItemGroup::WithdrawItem, &TrackItemGroup::RestoreItem)
CV_MEMBERSHIP_ACTION(GroupRemoveItemAction, inGroup, inItem,
                     &TrackItemGroup::RemoveItem, &TrackItemGroup::RestoreItem, &TrackItemGroup::WithdrawItem)
CV_MEMBERSHIP_ACTION(GroupAddGroupAction, inGroupContainer, inGroup,
                     &PersistentGroupContainer::AddGroup, &PersistentGroupContainer::WithdrawGroup,
                     &PersistentGroupContainer::RestoreGroup)
CV_MEMBERSHIP_ACTION(GroupRemoveGroupAction, inGroupContainer, inGroup,
                     &PersistentGroupContainer::RemoveGroup, &PersistentGroupContainer::RestoreGroup,
                     &PersistentGroupContainer::WithdrawGroup)
CV_MEMBERSHIP_ACTION(GroupAddLinkAction, inContainer, inLink,
                     &LinkContainer::AddLink, &LinkContainer::WithdrawLink, &LinkContainer::RestoreLink)
CV_MEMBERSHIP_ACTION(GroupRemoveLinkAction, inContainer, inLink,
                     &LinkContainer::RemoveLink, &LinkContainer::RestoreLink, &LinkContainer::WithdrawLink)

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

/// Removes items of the group in one step. Each on its own would shift the others of a large group.
struct GroupRemoveItemsAction {
    RequiredGroup mGroup;
    TrackItemGroup::Items mItems;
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
