#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Project/Presets.h>
#include <UlvoFoundation/Object.h>

namespace CV {

/// How a file keeps an IProjectPreset, whose interface holds the values.
class ProjectPreset : public IProjectPreset, public ISerializeable {
    ULVO_OBJECT(ProjectPreset, IProjectPreset, ISerializeable, ProjectPreset)
public:
    static constexpr Guid kInterfaceID{"6f223ea3-9f7d-40cd-958c-d36355ad796d"};

    /// A failure leaves outPreset alone.
    static Result Load(const UTF16String& inFilePath, InterfaceRef<ProjectPreset>& outPreset);
    Result Save(const UTF16String& inFilePath) override;

    static constexpr StoredClass kStored{"ProjectPreset", kProjectPresetClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
};

}
