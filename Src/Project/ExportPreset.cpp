/*
 * Stores an export preset in a file of its own and guards the settings it holds. Load and Save
 * name the same key, so one finds what the other wrote, and the content goes through Serialize in
 * either direction. The kind of export and the settings object belong together: they are set in
 * one call and stored side by side.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Core/Serializer.h>
#include <Project/ExportPreset.h>

namespace CV {

CV_CREATABLE_CLASS(ExportPreset)

static const ImmutableString kExportPresetKey = ImmutableString::CreateStatic("ExportPreset");

Result ExportPreset::Load(const UTF16String& inFilePath, InterfaceRef<ExportPreset>& outPreset)
{
    return Serializer::LoadObject(inFilePath, kExportPresetKey, {}, outPreset);
}

Result ExportPreset::Save(const UTF16String& inFilePath)
{
    return Serializer::SaveObject(UlvoUnknownRef(this), kExportPresetKey, inFilePath, {}, /*inStepCount=*/0);
}

void ExportPreset::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "ExportPreset");
    if (ioPart.IsWriting())
        QELCORE_CONTRACT(mCompileSettings, "inObject != NULL", qelcore::config::kInputContractViolation);

    // The kind passes through a UInt64 because Value fills it in when reading; the cast then takes
    // it back. When writing, the cast changes nothing.
    UInt64 type = mCompileSettingsType;
    ioPart.Value("CompileSettingsType", type);
    mCompileSettingsType = static_cast<CompileSettingsType>(type);
    if (!ioPart.Object("CompileSettings", mCompileSettings)) throw exIllegalData(u"A preset without its settings");
    ioPart.Value("Description", mDescription);
}

CompileSettingsType IExportPreset::GetCompileSettingsType() const
{
    QELCORE_ASSERT((mCompileSettingsType == kCompileSettingsType_Movie) ||
                       (mCompileSettingsType == kCompileSettingsType_Still) ||
                       (mCompileSettingsType == kCompileSettingsType_AudioOnly),
                   "The preset's file names no kind of export.");
    return mCompileSettingsType;
}

void IExportPreset::SetCompileSettings(CompileSettingsType inType, const ICompileSettingsRef& inCompileSettings)
{
    QELCORE_REQUIRE(inCompileSettings != NULL);
    // The range check relies on Movie being the lowest of the three kinds and AudioOnly the
    // highest.
    QELCORE_REQUIRE(inType >= kCompileSettingsType_Movie && inType <= kCompileSettingsType_AudioOnly);
    mCompileSettingsType = inType;
    mCompileSettings = inCompileSettings;
}

}
