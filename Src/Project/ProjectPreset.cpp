/*
 * Loads and saves a preset, which is a set of project settings with a description and two device
 * control values. Load and Save leave the file to the Serializer, which works through Serialize in
 * both directions. Settings are required: neither a preset to be written nor one that is read may
 * lack them.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Core/Serializer.h>
#include <Project/ProjectPreset.h>

namespace CV {

CV_CREATABLE_CLASS(ProjectPreset)

static const ImmutableString kProjectPresetKey = ImmutableString::CreateStatic("ProjectPreset");

// Looks for the object under the same key that Save writes it with. If the two differed, saved
// presets could not be found again.
Result ProjectPreset::Load(const UTF16String& inFilePath, InterfaceRef<ProjectPreset>& outPreset)
{
    return Serializer::LoadObject(inFilePath, kProjectPresetKey, {}, outPreset);
}

Result ProjectPreset::Save(const UTF16String& inFilePath)
{
    return Serializer::SaveObject(UlvoUnknownRef(this), kProjectPresetKey, inFilePath, {}, /*inStepCount=*/0);
}

void ProjectPreset::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, "ProjectPreset");
    // Checked before the first field goes out. When reading, the settings are still to come, so
    // the check for them has to wait for the result of Object below.
    if (ioPart.IsWriting())
        QELCORE_CONTRACT(mProjectSettings, "inObject != NULL", qelcore::config::kInputContractViolation);

    if (!ioPart.Object("ProjectSettings", mProjectSettings)) throw exIllegalData(u"A preset without its settings");
    ioPart.Value("Description", mDescription);
    ioPart.Value("DeviceControlMatchName", mDeviceControlMatchName);
    ioPart.Value("DeviceControlPrivateData", mDeviceControlPrivateData);
}

void IProjectPreset::SetProjectSettings(const IProjectSettingsRef& inProjectSettings)
{
    QELCORE_REQUIRE(inProjectSettings != NULL);
    mProjectSettings = inProjectSettings;
}

void IProjectPreset::SetDeviceControlMatchName(const UTF16String& inMatchName)
{
    QELCORE_REQUIRE(!inMatchName.empty());
    mDeviceControlMatchName = inMatchName;
}

}
