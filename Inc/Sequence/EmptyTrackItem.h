/*
 * Fills a stretch of a track where no clip lies, so that a gap can be handled as an item. It adds
 * no data of its own: storing and copying rest on what TrackItem does.
 */
#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <Sequence/TrackItem.h>
#include <UlvoFoundation/Object.h>
#include <Utils/MakeCopy.h>

namespace CV {
class EmptyTrackItem : public TrackItem, public ISerializeable { // a gap
    ULVO_OBJECT(EmptyTrackItem, TrackItem, ISerializeable)
public:
    EmptyTrackItem() : TrackItem(kTrackItemType_Empty, kMediaType_Any) {}
    using TrackItem::CopyInit;
    static ITrackItemRef Create(const TickTime& inStart, const TickTime& inEnd, const Guid& inMediaType,
                                UInt32 inTrackIndex);
    static constexpr StoredClass kStored{"EmptyTrackItem", kEmptyTrackItemClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override { TrackItem::Serialize(ioPart); }
    // The copy mode has no name because it makes no difference here: each mode gives the same
    // copy.
    ITrackItemRef CreateCopy(TrackItemCopyMode) const override { return MakeCopy(*this); }
};
}
