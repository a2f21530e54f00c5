#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Marker/IMarkers.h>
#include <UlvoFoundation/Object.h>

namespace CV {

/// The values of a cue point. A marker keeps them in their stored form, as a property.
class GlintCueMarkerData : public IGlintCueMarkerData, public ISerializeable {
    ULVO_OBJECT(GlintCueMarkerData, IGlintCueMarkerData, ISerializeable, GlintCueMarkerData)
public:
    static constexpr Guid kInterfaceID{"DB60044F-D9D9-4CC1-A0D1-194C2B326C9E"};
    static constexpr StoredClass kStored{"GlintCueMarkerData", kGlintCueMarkerDataClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
};
}
