/*
 * Keeps one list of DVD markers, cloned rather than shared when its owner is copied.
 */
#include <Core/OneOwner.h>
#include <Marker/DVDMarkerOwner.h>
#include <Marker/DVDMarkers.h>
#include <Utils/ExpectVersion.h>

namespace CV {

void DVDMarkerOwner::Init() { mDVDMarkers = IDVDMarkersRef(MakeObject<DVDMarkers>()); }

void DVDMarkerOwner::CopyInit(const DVDMarkerOwner& inSource) { mDVDMarkers = inSource.GetDVDMarkers()->Clone(); }

void DVDMarkerOwner::Serialize(StoredPart& ioPart)
{
    StoredPart section = ioPart.Section("DVDMarkerOwner");
    ExpectVersion(section.GetVersion(), 1);
    SerializeOwned(section, "DVDMarkers", mDVDMarkers);
    // Reading may yield no list; an empty one then spares later callers a null.
    if (ioPart.IsReading() && !GetDVDMarkers()) Init();
}

}
