#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Marker/IDVDMarkers.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>

namespace CV {
/// The base of a sequence that holds its list of DVD markers, as a child of the sequence.
class DVDMarkerOwner : public IDVDMarkerOwner {
public:
    static constexpr Guid kInterfaceID{"3DEB01BF-4DF1-492D-BFAD-B48C2EB8ACCC"};
    using Interfaces = Ulvo::InterfaceList<DVDMarkerOwner, IDVDMarkerOwner, DVDMarkerOwner>;
    IDVDMarkersRef GetDVDMarkers() const override { return mDVDMarkers; }

    /// Gives it a new, empty list.
    void Init();
    /// Gives it a copy of the source's list.
    void CopyInit(const DVDMarkerOwner& inSource);
    /// Writes or reads the section "DVDMarkerOwner". Where a document has no list, it gets an empty one.
    void Serialize(StoredPart& ioPart);

protected:
    /// Node must stand before this class among the owner's bases.
    explicit DVDMarkerOwner(Node* inOwner) : mDVDMarkers(inOwner) {}

private:
    ChildRef<IDVDMarkers> mDVDMarkers;
};
}
