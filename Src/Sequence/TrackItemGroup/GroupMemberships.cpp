/*
 * Tells an item's groups when it comes onto or leaves a track, and counts departures of once
 * selected items.
 */
#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <Sequence/TrackItemGroup/GroupMemberships.h>

namespace CV {

void GroupMemberships::AttachmentChanged(bool inIsAttached) noexcept
{
    if (!inIsAttached && mWasSelected) sDetachmentCount.fetch_add(1, std::memory_order_relaxed);
    for (ClipItemGroup* const holder : mHolders) holder->Touch();
}

}
