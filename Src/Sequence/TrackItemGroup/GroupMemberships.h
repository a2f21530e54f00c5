#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/Allocator.h>
#include <atomic>

namespace CV {

class ClipItemGroup;

/// The links and persistent groups that hold one track item. Through it a container finds the link of an item without
/// a search, and learns which of its links an edit has touched.
class GroupMemberships {
public:
    GroupMemberships() = default;
    GroupMemberships(const GroupMemberships&) = delete;
    GroupMemberships& operator=(const GroupMemberships&) = delete;

    /// How many links of the document hold the item. Those of selections and of the undo history do not count.
    UInt32 GetLinkRefCount() const;
    /// How many persistent groups of the document hold the item.
    UInt32 GetGroupRefCount() const;

    /// The item calls this when it comes onto a track or leaves it.
    void AttachmentChanged() noexcept;

private:
    friend class ClipItemGroup;
    friend class ClipItemGroupList;

    /// A ripple reads this of every item that it moves. The allocator keeps these small lists close together, where the
    /// heap would scatter them; Edit/Insert of Benchmarks/EditBenchmark.cpp shows the gain.
    Ulvo::AllocatedVector<ClipItemGroup*> mHolders;    // the latest last
    std::atomic<UInt32> mLinkCount{0}, mGroupCount{0}; // of the holders, for other threads
};

}
