#include <Marker/DVDMarkerOwner.h>
#include <Marker/DVDMarkers.h>

namespace CV {

void DVDMarkerOwner::Init() { mDVDMarkers = IDVDMarkersRef(MakeObject<DVDMarkers>()); }

void DVDMarkerOwner::CopyInit(const DVDMarkerOwner& inSource) { mDVDMarkers = inSource.GetDVDMarkers()->Clone(); }

void DVDMarkerOwner::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kVersion = 1;
    StoredPart section = ioPart.Section("DVDMarkerOwner", kVersion);
    QELCORE_ASSERT(section.GetVersion() == kVersion, "The DVD markers are stored in an unknown version.");
    section.Object("DVDMarkers", mDVDMarkers);
    if (ioPart.IsReading() && !GetDVDMarkers()) Init();
}

}
