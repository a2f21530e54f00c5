#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>

namespace CV {
class ITrackItemSelection
    : public UlvoUnknown { // what an edit works on; also answers ITrackItemGroup. Its links and groups are copies of its own
public:
    static constexpr Guid kInterfaceID{"D94E3645-D784-4207-976E-4007D628BC13"};
    virtual void AddItem(const ITrackItemRef& inItem) = 0;    // that item alone. Contract: no empty item
    virtual void AddItems(const TrackItemList& inItems) = 0;  // many at once, unchecked
    virtual void RemoveItem(const ITrackItemRef& inItem) = 0; // from its links and groups too. Contract: it is in here
    virtual void AddLink(const ITrackItemGroupRef& inLink) = 0;    // with its items
    virtual void RemoveLink(const ITrackItemGroupRef& inLink) = 0; // those of its items that are in here
    virtual ITrackItemGroupRef FindLink(const ITrackItemRef& inItem, bool inSearchGroups) const = 0;
    virtual void AddGroup(const ITrackItemGroupRef& inGroup) = 0;
    virtual void RemoveGroup(const ITrackItemGroupRef& inGroup) = 0;
    virtual ITrackItemGroupRef FindGroup(const ITrackItemRef& inItem) const = 0;
    virtual void Clear() = 0;
    virtual InterfaceRef<ITrackItemSelection> Clone() const = 0; // the same items
    virtual InterfaceRef<ITrackItemSelection>
    CloneWithItemCopies() const = 0; // copies of the items, on no track: for clipboards
};
}
