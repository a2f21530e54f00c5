#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IDVDMarkers.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class DVDMarkerOwner : public IDVDMarkerOwner { // base of sequences
public:
    static constexpr Guid kInterfaceID{"3DEB01BF-4DF1-492D-BFAD-B48C2EB8ACCC"};
    using Interfaces = Ulvo::InterfaceList<DVDMarkerOwner, IDVDMarkerOwner, DVDMarkerOwner>;
    IDVDMarkersRef GetDVDMarkers() const override { return mDVDMarkers; }
    void Init();                                   // a new list
    void CopyInit(const DVDMarkerOwner& inSource); // a clone of its list
    void Serialize(StoredPart& ioPart);            // the section "DVDMarkerOwner"
protected:
    explicit DVDMarkerOwner(Node* inOwner) : mDVDMarkers(inOwner) {} // Node stands before it among the bases
private:
    ChildRef<IDVDMarkers> mDVDMarkers;
};
}
