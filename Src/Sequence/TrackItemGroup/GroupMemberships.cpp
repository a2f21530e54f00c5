#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <Sequence/TrackItemGroup/GroupMemberships.h>
#include <algorithm>
#include <span>

namespace CV {

static UInt32 CountInDocument(std::span<ClipItemGroup* const> inHolders, bool inLinks)
{
    return static_cast<UInt32>(std::ranges::count_if(
        inHolders, [&](const ClipItemGroup* holder) { return holder->IsLink() == inLinks && holder->IsInDocument(); }));
}

UInt32 GroupMemberships::GetLinkRefCount() const { return CountInDocument(mHolders, /*inLinks=*/true); }

UInt32 GroupMemberships::GetGroupRefCount() const { return CountInDocument(mHolders, /*inLinks=*/false); }

void GroupMemberships::AttachmentChanged() noexcept
{
    for (ClipItemGroup* const holder : mHolders) holder->Touch();
}

}
