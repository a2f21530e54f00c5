#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/Object.h>
#include <string_view>
#include <vector>

namespace CV {

class ClipItemGroupList;

/// What links and persistent groups share. They hold clip items alone, each of which knows that it is in there (see
/// GroupMemberships), and they stand in at most one container.
class ClipItemGroup : public TrackItemGroup {
    ULVO_DERIVED_OBJECT(ClipItemGroup, TrackItemGroup, ITrackItemGroup, ClipItemGroup)
public:
    static constexpr Guid kInterfaceID{"E83EC1A3-0269-4319-9EC3-6FD887378A84"};

    /// The items of these operations must be clip items.
    void AddItem(const ITrackItemRef& inItem) override;
    void AddItems(const TrackItemList& inItems) override;
    void RemoveItem(const ITrackItemRef& inItem) override;
    /// Adds those items of inSource that it lacks.
    void MergeItems(const ClipItemGroup& inSource);

    /// Whether it holds this very item, whatever the order.
    bool Holds(TrackItem& inItem) const;
    /// Whether fewer than two of its items are on a track, so that it ties nothing together any more.
    bool IsUnattached() const { return GetAttachedItemCount() < 2; }
    /// Whether it stands in a sequence, or in a group that does; not in a selection, nor in the undo history.
    bool IsInDocument() const { return mIsInDocument; }
    /// Whether the document links, or groups, its items too, as far as they are on tracks.
    bool AgreesWithDocument() const;

protected:
    enum class Kind { kLink, kGroup };
    explicit ClipItemGroup(Kind inKind) : mKind(inKind) {}
    ~ClipItemGroup() override;

    /// Its container has come into the document or left it, or it has itself.
    virtual void SetInDocument(bool inIsInDocument) noexcept;

private:
    friend class ClipItemGroupList;
    friend class GroupMemberships;
    static constexpr UInt32 kNowhere = 0xFFFFFFFF;

    bool AcceptsStoredItem(TrackItem& inItem) const override;
    void Join(TrackItem& ioItem) override;
    void Leave(TrackItem& ioItem) noexcept override;
    /// Tells its list that its items are others now, or that one has come onto a track or left it.
    void Touch() noexcept;
    std::atomic<UInt32>& GetCount(TrackItem& inItem) const;
    /// The document's link, or group, that holds the item, or null.
    const ClipItemGroup* FindInDocument(const TrackItem& inItem) const;

    const Kind mKind;
    bool mIsInDocument = false;
    ClipItemGroupList* mList = nullptr;
    UInt32 mIndex = kNowhere; // in the list's mGroups
    UInt32 mTouchedIndex = kNowhere;
};
using ClipItemGroupRef = InterfaceRef<ClipItemGroup>;

/// The links, or the persistent groups, of one container.
///
/// An edit must cost what it touches, however many links a sequence has (Benchmarks/GroupBenchmark.cpp). So a group
/// is found through its items, joins and leaves in constant time, and the list is put in order only for those who ask
/// for all of it. Only Add allocates.
class ClipItemGroupList {
public:
    explicit ClipItemGroupList(bool inIsInDocument) : mIsInDocument(inIsInDocument) {}
    ClipItemGroupList(const ClipItemGroupList&) = delete;
    ~ClipItemGroupList() { Clear(); }

    UInt32 GetCount() const { return static_cast<UInt32>(mGroups.size()); }
    /// All of them, in the order of their head items.
    const std::vector<ClipItemGroupRef>& GetAll() const;
    /// The same as the class that they have.
    template <class Group> std::vector<InterfaceRef<Group>> GetAllAs() const
    {
        std::vector<InterfaceRef<Group>> groups;
        groups.reserve(mGroups.size());
        for (const ClipItemGroupRef& group : GetAll()) groups.emplace_back(static_cast<Group*>(group.Get()));
        return groups;
    }
    /// The one that holds this very item, or null.
    ClipItemGroup* Find(TrackItem& inItem) const;
    /// The same for an item that a caller names, which must be a clip item unless the list is empty.
    ClipItemGroup* Find(const ITrackItemRef& inItem) const;

    /// The group must stand in no list.
    void Add(const ClipItemGroupRef& inGroup);
    template <class Group> void AddClones(const ClipItemGroupList& inSource, const TrackItemExchange& inExchange)
    {
        for (const ClipItemGroupRef& group : inSource.mGroups)
            Add(static_cast<const Group&>(*group.Get()).Clone(inExchange));
    }
    /// Removes the group, or else the one with the same head item. False when there is none.
    bool Remove(ClipItemGroup& inGroup);
    /// The forms for undo and redo, which leave alone what stands in a list already, or no longer in this one.
    void Restore(const ClipItemGroupRef& inGroup);
    void Withdraw(ClipItemGroup& inGroup);
    void Clear();
    void SetInDocument(bool inIsInDocument) noexcept;

    /// The next one that was touched and now holds an item that is on no track, or fewer than two items; or null.
    /// Each is told once, until it is touched again.
    ClipItemGroup* TakeTouched();

    /// Writes or reads the list. What is no Group, or stands in a list already, is reported and left out.
    template <class Group> void Serialize(StoredPart& ioPart, std::string_view inListKey, std::string_view inItemKey)
    {
        std::vector<InterfaceRef<Group>> groups;
        if (ioPart.IsWriting()) groups = GetAllAs<Group>();
        ioPart.Objects(inListKey, inItemKey, groups);
        if (ioPart.IsWriting()) return;
        for (const InterfaceRef<Group>& group : groups) AddStored(group);
    }
    /// After a load: each item stays in one group, and only if inOwnItems takes it; groups of fewer than two go.
    void Repair(const TrackItemFilter& inOwnItems);

private:
    friend class ClipItemGroup;

    /// Some of the groups, in no order. Each knows its index here.
    class Subset {
    public:
        explicit Subset(UInt32 ClipItemGroup::*inIndex) : mIndex(inIndex) {}
        const std::vector<ClipItemGroup*>& GetAll() const { return mGroups; }
        void Reserve(std::size_t inCount) { mGroups.reserve(inCount); }
        /// Room must have been reserved.
        void Insert(ClipItemGroup& ioGroup) noexcept;
        void Erase(ClipItemGroup& ioGroup) noexcept;
        void Clear() noexcept;

    private:
        UInt32 ClipItemGroup::*mIndex;
        std::vector<ClipItemGroup*> mGroups;
    };

    void Touch(ClipItemGroup& ioGroup) noexcept;
    void AddStored(const ClipItemGroupRef& inGroup);

    mutable std::vector<ClipItemGroupRef> mGroups;
    mutable UInt64 mOrderedAt = 0; // the place changes that the order takes in; 0 if it has to be made anew
    bool mIsInDocument;
    Subset mTouched{&ClipItemGroup::mTouchedIndex};
};

}
