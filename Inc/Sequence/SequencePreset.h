/*
 * Reads a sequence preset from a file path, writes it back and copies it, with its stored form
 * described by one class record and Serialize.
 */
#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Project/Presets.h>
#include <UlvoFoundation/Object.h>

namespace CV {
/// How a file keeps an ISequencePreset, whose interface holds the values.
class SequencePreset : public ISequencePreset, public ISerializeable {
    ULVO_OBJECT(SequencePreset, ISequencePreset, ISerializeable, SequencePreset)
public:
    static constexpr Guid kInterfaceID = kSequencePresetClassID;
    static Result Load(const UTF16String& inFilePath, InterfaceRef<SequencePreset>& outPreset);
    InterfaceRef<SequencePreset> Clone() const;
    Result Save(const UTF16String& inFilePath) override;
    // The 5 is the version of the stored form, the field that VideoTrackGroup reads as mVersion.
    static constexpr StoredClass kStored{"SequencePreset", kSequencePresetClassID, 5};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
};
using SequencePresetRef = InterfaceRef<SequencePreset>;
}
