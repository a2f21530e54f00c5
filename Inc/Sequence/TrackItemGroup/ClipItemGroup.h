#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {
class TrackItem;
using TrackItemRef = InterfaceRef<TrackItem>;
}
namespace CV {
class LinkContainer;
class ClipItemGroupList;

class ClipItemGroup
    : public TrackItemGroup { // links and persistent groups: clip items alone, each of which knows that it is in here
    ULVO_DERIVED_OBJECT(ClipItemGroup, TrackItemGroup, ITrackItemGroup, ClipItemGroup)
public:
    static constexpr Guid kInterfaceID{"E83EC1A3-0269-4319-9EC3-6FD887378A84"};
    void AddItem(const ITrackItemRef& inItem) override; // contract: a clip item, in both
    void RemoveItem(const ITrackItemRef& inItem) override;
    void RemoveAllItems() override;
    void AddItems(const TrackItemList& inItems) override;
    virtual bool IsLink() const = 0;
    void
    Serialize(StoredPart& ioPart); // what is read is in here like what was added; anything but clip items is left out
    bool IsInDocument()
        const; // it stands in a sequence, or in a group that does; not in a selection, nor in the undo history
protected:
    ~ClipItemGroup() override; // no item is in here any longer
private:
    friend class ClipItemGroupList;
    friend class GroupMemberships;
    void Touch();
    ClipItemGroupList* mList = nullptr; // where it stands; null: nowhere
    bool mIsUnsorted = false, mIsTouched = false;
};
using ClipItemGroupRef = InterfaceRef<ClipItemGroup>;

class ClipItemGroupList { // the links, or the persistent groups, of one container, in the order of their head items
public:
    explicit ClipItemGroupList(const LinkContainer& inOwner) : mOwner(inOwner) {}
    ~ClipItemGroupList() { Clear(); }
    const std::vector<ClipItemGroupRef>& GetAll() const { return mGroups; }
    ClipItemGroup* Find(const TrackItemRef& inItem) const; // the one that holds it; null: none
    void Add(const ClipItemGroupRef& inGroup);    // at its place. One that stands elsewhere already is an error
    void Append(const ClipItemGroupRef& inGroup); // at the end, as stored or copied; the next Sort puts it in order
    bool Remove(const ClipItemGroup& inGroup);    // it, or the first with the same head item. False: there is none
    void Clear();
    void Sort();                                 // those that were touched since
    std::vector<ClipItemGroupRef> TakeTouched(); // those since the last call: all that a clean-up has to look at
private:
    friend class ClipItemGroup;
    void Touch(ClipItemGroup& inGroup);
    const LinkContainer& mOwner;
    std::vector<ClipItemGroupRef> mGroups;
    std::vector<ClipItemGroup*> mUnsorted, mTouched;
};
}
