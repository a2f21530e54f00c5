#include <Core/OneOwner.h>
#include <Marker/DVDMarkerOwner.h>
#include <Marker/DVDMarkers.h>

namespace CV {

static constexpr UInt32 GetVersion() { return 1; }

static void CheckVersion(UInt32 inVersion)
{
    QELCORE_ASSERT(inVersion == GetVersion(), "The DVD markers are stored in an unknown version.");
}

void DVDMarkerOwner::Init() { mDVDMarkers = IDVDMarkersRef(MakeObject<DVDMarkers>()); }

void DVDMarkerOwner::CopyInit(const DVDMarkerOwner& inSource) { mDVDMarkers = inSource.GetDVDMarkers()->Clone(); }

void DVDMarkerOwner::Serialize(StoredPart& ioPart)
{
    StoredPart section = ioPart.Section("DVDMarkerOwner", GetVersion());
    CheckVersion(section.GetVersion());
    SerializeOwned(section, "DVDMarkers", mDVDMarkers);
    if (ioPart.IsReading() && !GetDVDMarkers()) Init();
}

}
