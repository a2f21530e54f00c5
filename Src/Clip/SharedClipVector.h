#pragma once
#include <CV/Clip/IClip.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {
// The clips of the child clips of a master clip, in its documents of version 1.
class SharedClipVector : public ISerializeable {
    ULVO_OBJECT(SharedClipVector, ISerializeable, SharedClipVector)
public:
    static constexpr Guid kInterfaceID{"6F67893D-1EC7-434A-9271-D77D63CCA737"};
    static constexpr StoredClass kStored{"SharedClipVector", kSharedClipVectorClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
    std::vector<IClipRef> mClips;
};
}
