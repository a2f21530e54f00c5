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

    /// How many links of the document hold the item. Those of selections and of the undo history do not count. Any
    /// thread may ask this, and the same about groups.
    UInt32 GetLinkRefCount() const { return mLinkCount.load(std::memory_order_relaxed); }
    /// How many persistent groups of the document hold the item.
    UInt32 GetGroupRefCount() const { return mGroupCount.load(std::memory_order_relaxed); }

    /// The item calls this when it comes onto a track or leaves it, and when its track does so with a track group.
    void AttachmentChanged(bool inIsAttached) noexcept;
    /// A selection calls this for each item that it takes in.
    void NoteSelected() { mWasSelected = true; }
    /// How often items that were ever selected have left their tracks, or a track group with them.
    static UInt64 GetDetachmentCount() { return sDetachmentCount.load(std::memory_order_relaxed); }

private:
    friend class ClipItemGroup;
    friend class ClipItemGroupList;
    static inline std::atomic<UInt64> sDetachmentCount{1}; // atomic, since projects may be closed on any thread

    /// A ripple reads this of every item that it moves. The allocator keeps these small lists close together, where the
    /// heap would scatter them; Edit/Insert of Benchmarks/EditBenchmark.cpp shows the gain.
    Ulvo::AllocatedVector<ClipItemGroup*> mHolders; // the latest last
    /// How many of them belong to the document.
    std::atomic<UInt32> mLinkCount{0}, mGroupCount{0};
    bool mWasSelected = false;
};

}
