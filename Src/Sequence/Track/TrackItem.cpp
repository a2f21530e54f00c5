/*
 * Keeps the place of an item, which is its span and its track index, and guards how it changes.
 * While mTrackItems is set the item is on a track: SetSpan then leaves the move to that
 * collection, and SetTrackIndex prefers the track's own index to the caller's. Otherwise both
 * write the members directly.
 */
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/TrackItem.h>
#include <Sequence/Track/TrackItemTrack.h>
#include <algorithm>

namespace CV {

TrackItem::TrackItem(TrackItemType inType, const Guid& inMediaType)
    : Node("TrackItem"), mType(inType), mMediaType(inMediaType)
{
}

void TrackItem::Init(const TickTime& inStart, const TickTime& inEnd, const Guid& inMediaType, UInt32 inTrackIndex)
{
    mStart = inStart;
    mEnd = inEnd;
    mMediaType = inMediaType;
    mTrackIndex = inTrackIndex;
}

void TrackItem::CopyInit(const TrackItem& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    Init(inSource.mStart, inSource.mEnd, inSource.mMediaType, inSource.mTrackIndex);
}

void TrackItem::SetSpan(const TickTime& inStart, const TickTime& inEnd)
{
    QELCORE_REQUIRE(inStart >= qelmediatypes::kTime_Zero);
    QELCORE_REQUIRE(inEnd >= qelmediatypes::kTime_Zero);
    // This is found out before the move, as mStart may hold the new value afterwards. A change of
    // the end alone, say from 2–5 to 2–7, does not count as a move.
    const bool isMoved = inStart != mStart;
    if (mTrackItems) {
        mTrackItems->Place(*this, inStart, inEnd);
    } else {
        mStart = inStart;
        mEnd = inEnd;
    }
    if (isMoved) NotePlaceChange();
}

void TrackItem::SetTrackIndex(UInt32 inTrackIndex)
{
    // On a track an item has that one's index. After a change without a record, undo would give it another.
    const UInt32 index =
        mTrackItems ? static_cast<UInt32>(std::max(mTrackItems->GetTrack().GetIndex(), 0)) : inTrackIndex;
    // A track without a place has the index -1, which the clamp above turns into 0.
    if (index == mTrackIndex) return;
    mTrackIndex = index;
    NotePlaceChange();
}

bool TrackItem::IsAttached() const { return mTrackItems && mTrackItems->GetTrack().IsInGroup(); }

void TrackItem::NotifyChanged() { Notify(TrackItemChangedMessage(this, kTime_Min, kTime_Max)); }

ClipTrackRef TrackItem::GetClipTrack() const { return mTrackItems ? &mTrackItems->GetTrack() : nullptr; }

// The end may reach the limit but not the start: 0 to 5 is whole, 5 to 5 is not.
bool TrackItem::IsWhole() const { return kTime_Zero <= mStart && mStart < mEnd && mEnd <= kTrackTime_Max; }

void TrackItem::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kVersion = 3;
    StoredPart part = ioPart.Section("TrackItem", kVersion);
    if (!part) return;
    part.RequireVersion(kVersion, "TrackItem");
    Node::Serialize(part);

    // The class decides what an item is and its track whether it is attached, whatever a document says.
    UInt32 type = mType;
    Guid mediaType = mMediaType;
    UInt32 trackRefCount = IsOnTrack();
    part.Value("Type", type);
    // Only a gap takes its media type from the document; for other items the value read goes into
    // the local copy and is dropped.
    part.Value("MediaType", mType == kTrackItemType_Empty ? mMediaType : mediaType);
    part.Value("TrackIndex", mTrackIndex);
    part.Value("Start", mStart);
    part.Value("End", mEnd);
    part.Value("TrackRefCount", trackRefCount);
    // Reading writes the members without SetSpan or SetTrackIndex, so the change has to be noted
    // here.
    if (part.IsReading()) NotePlaceChange();
}

}
