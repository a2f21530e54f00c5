/*
 * Makes, edits, copies and stores a single DVD marker. Its record holds the native time, and its
 * MarkerTimes turns that into the display time and back. Setters change the record first and then
 * send the changed message, while Init() and reading send none. Only the record and the node's own
 * data are stored, so speed and offset have to be given to a marker after it has been read.
 */
#include <Core/CreatableClass.h>
#include <DVD/StoredNumber.h>
#include <Marker/DVDMarker.h>
#include <Utils/MakeCopy.h>

namespace CV {

constexpr UInt32 kOldestVersion = 1;

CV_CREATABLE_CLASS(DVDMarker)

IDVDMarkerRef DVDMarkerFactory::CreateDVDMarker(const UTF16String& inName, const TickTime& inTime,
                                                const double& inSpeed, const TickTime& inTimeOffset,
                                                const TickTime& inThumbnailOffset, const UInt32& inMarkerType,
                                                bool inMotionInButton)
{
    QELCORE_REQUIRE(inTime >= qelmediatypes::kTime_Zero);
    DVDMarkerRecord record;
    record.SetName(inName);
    // Stored unconverted, so inTime counts as native here, unlike in SetTime().
    record.SetTime(inTime);
    record.SetMarkerType(inMarkerType);
    record.SetThumbnailOffset(inThumbnailOffset);
    record.SetMotionInButton(inMotionInButton);
    const DVDMarkerRef marker = MakeObject<DVDMarker>();
    marker->Init(record, {inSpeed, inTimeOffset});
    return marker;
}

IDVDMarkerRef DVDMarkerFactory::CreateDVDMarker(const UTF16String& inName, const TickTime& inTime,
                                                const double& inSpeed, const TickTime& inTimeOffset)
{
    return CreateDVDMarker(inName, inTime, inSpeed, inTimeOffset, kTime_Zero, DVDMarkerTypes::kDVDMarkerType_Scene,
                           /*inMotionInButton=*/false);
}

void DVDMarker::Init(const DVDMarkerRecord& inRecord, const MarkerTimes& inTimes)
{
    mRecord = inRecord;
    mTimes = inTimes;
}

void DVDMarker::CopyInit(const DVDMarker& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    Init(inSource.mRecord, inSource.mTimes);
}

IDVDMarkerRef DVDMarker::Clone() const { return MakeCopy(*this); }

void DVDMarker::SetMarkerType(UInt32 inMarkerType)
{
    // The Any value that the list takes as a filter is not a type that a marker may have.
    QELCORE_ASSERT((inMarkerType == DVDMarkerTypes::kDVDMarkerType_Scene) ||
                   (inMarkerType == DVDMarkerTypes::kDVDMarkerType_MainMenu) ||
                   (inMarkerType == DVDMarkerTypes::kDVDMarkerType_StopPoint));
    mRecord.SetMarkerType(inMarkerType);
    NotifyChanged();
}

void DVDMarker::SetTime(const TickTime& inTime)
{
    QELCORE_REQUIRE(inTime >= qelmediatypes::kTime_Zero);
    SetNativeTime(ToNativeTime(inTime));
}

// The time is taken as given: only SetTime() checks for a negative one, before the conversion.
void DVDMarker::SetNativeTime(const TickTime& inNativeTime)
{
    mRecord.SetTime(inNativeTime);
    NotifyChanged();
}

void DVDMarker::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(kOldestVersion, "DVDMarker");
    Node::Serialize(ioPart);
    mRecord.Serialize(ioPart);
}

void DVDMarkerRecord::Serialize(StoredPart& ioPart)
{
    ioPart.Value("Name", mName);
    ioPart.Value("Time", mTime);
    SerializeAsUInt64(ioPart, "DVDMarkerType", mMarkerType);
    ioPart.Value("ThumbnailOffset", mThumbnailOffset);
    // Data of version 1, which RequireVersion() still accepts, has no such value.
    ioPart.Value("IsMotionButton", mMotionInButton, Since{2});
}

}
