/*
 * Makes the fields of IClipLoggingInfo storable: the class adds no data, just the stored class
 * record and Serialize, which works on the inherited members.
 */
#pragma once
#include <CV/Clip/IClipLoggingInfo.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class ClipLoggingInfo : public IClipLoggingInfo, public ISerializeable {
    ULVO_OBJECT(ClipLoggingInfo, IClipLoggingInfo, ISerializeable)
public:
    static constexpr StoredClass kStored{"ClipLoggingInfo", kClipLoggingInfoClassID, 4};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
};
}
