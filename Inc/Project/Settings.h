/*
 * Generates the settings classes from one macro, so that they differ in name, interface, class ID
 * and version alone. The macro only declares Serialize, and each class needs a definition of its
 * own. The Impl names at the end are aliases for some of the same classes, not further types.
 */
#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Project/Settings.h>
#include <UlvoFoundation/Object.h>

// The settings objects. Their interfaces hold the values; each class adds how documents keep them, and in which
// version.
#define CV_SETTINGS_CLASS(Name, Version)                                                                               \
    class Name : public I##Name, public ISerializeable {                                                               \
        ULVO_OBJECT(Name, I##Name, ISerializeable)                                                                     \
    public:                                                                                                            \
        static constexpr StoredClass kStored{#Name, k##Name##ClassID, Version};                                        \
        const StoredClass& GetStoredClass() const override { return kStored; }                                         \
        void Serialize(StoredPart& ioPart) override;                                                                   \
    };
namespace CV {
// Becomes class VideoSettings with the base IVideoSettings and the kStored values "VideoSettings",
// kVideoSettingsClassID and 9. The name thus also ends up in what describes the stored class, and
// renaming one here changes that text as well.
CV_SETTINGS_CLASS(VideoSettings, 9)
CV_SETTINGS_CLASS(AudioSettings, 7)
CV_SETTINGS_CLASS(VideoCompileSettings, 9)
CV_SETTINGS_CLASS(AudioCompileSettings, 6)
CV_SETTINGS_CLASS(CompileSettings, 4)
CV_SETTINGS_CLASS(CaptureSettings, 10)
CV_SETTINGS_CLASS(DefaultSequenceSettings, 2)
CV_SETTINGS_CLASS(ProjectSettings, 17)
CV_SETTINGS_CLASS(ScratchDiskSettings, 2)
CV_SETTINGS_CLASS(WorkspaceSettings, 1)

using VideoSettingsImpl = VideoSettings;
using AudioSettingsImpl = AudioSettings;
using VideoCompileSettingsImpl = VideoCompileSettings;
using AudioCompileSettingsImpl = AudioCompileSettings;
using CaptureSettingsImpl = CaptureSettings;
using ProjectSettingsImpl = ProjectSettings;
}
#undef CV_SETTINGS_CLASS
