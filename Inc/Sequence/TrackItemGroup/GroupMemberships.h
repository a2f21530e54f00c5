#pragma once
#include <CV/Core/Types.h>
#include <vector>

namespace CV {
class ClipItemGroup;

class GroupMemberships { // the links and persistent groups that hold one track item
public:
    bool IsLinked() const; // by any link, also by a selection's copy of one
    bool IsGrouped() const;
    UInt32 GetLinkRefCount() const; // as documents store them: of links and groups that are in the document
    UInt32 GetGroupRefCount() const;
    void PlaceChanged(); // the item has another start or track index, came onto a track or left it
private:
    friend class ClipItemGroup;
    friend class ClipItemGroupList;
    std::vector<ClipItemGroup*> mHolders;
};
}
