/*
 * Makes gap items, either new ones from a span, a media type and a track index through Init, or
 * copies of an existing gap through MakeCopy.
 */
#include <Core/CreatableClass.h>
#include <Sequence/Track/EmptyTrackItem.h>
#include <Utils/MakeCopy.h>

namespace CV {

CV_CREATABLE_CLASS(EmptyTrackItem)

ITrackItemRef EmptyTrackItem::Create(const TickTime& inStart, const TickTime& inEnd, const Guid& inMediaType,
                                     UInt32 inTrackIndex)
{
    const auto item = MakeObject<EmptyTrackItem>();
    item->Init(inStart, inEnd, inMediaType, inTrackIndex);
    return item;
}

ITrackItemRef EmptyTrackItem::CreateCopy(TrackItemCopyMode inMode) const { return MakeCopy(*this); }

}
