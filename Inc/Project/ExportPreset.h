#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Project/Presets.h>
#include <UlvoFoundation/Object.h>

namespace CV {

/// How a file keeps an IExportPreset, whose interface holds the values.
class ExportPreset : public IExportPreset, public ISerializeable {
    ULVO_OBJECT(ExportPreset, IExportPreset, ISerializeable, ExportPreset)
public:
    static constexpr Guid kInterfaceID{"30e6281a-0082-439b-bef1-2c0c8366c885"};

    /// A failure leaves outPreset alone.
    static Result Load(const UTF16String& inFilePath, InterfaceRef<ExportPreset>& outPreset);
    Result Save(const UTF16String& inFilePath) override;

    static constexpr StoredClass kStored{"ExportPreset", kExportPresetClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
};

}
