#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <Sequence/TrackItemGroup/GroupMemberships.h>

namespace CV {

void GroupMemberships::AttachmentChanged() noexcept
{
    for (ClipItemGroup* const holder : mHolders) holder->Touch();
}

}
