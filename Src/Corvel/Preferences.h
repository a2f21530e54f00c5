#pragma once
#include <CV/Core/ISerializeable.h>
#include <CV/Corvel/IPreferences.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>
#include <filesystem>

namespace CV {

// The application preferences for hosts. The values themselves are in the central object's store, where all of these
// operations read and write them; a store of its own has this class only as the content of the preferences file.
class Preferences : public PropertiesImpl, public ISerializeable, public IPreferences {
    ULVO_OBJECT(Preferences, ISerializeable, PropertiesImpl, IPreferences, Preferences)
public:
    static constexpr Guid kInterfaceID{"28E92AD6-EA6A-484D-B842-5D1855979547"};
    const StoredClass& GetStoredClass() const override;
    void Serialize(StoredPart& ioPart) override;

    void SetCurrentProjectPath(const UTF16String& inPath) override;
    void ClearCurrentProjectPath() override;
    Result GetScratchDiskFolder(UInt32 inScratchDiskFolderType, UTF16String& outFolder,
                                UTF16String& outSubFolder) override;
    Result GetScratchDiskFolderPath(UInt32 inScratchDiskFolderType, UTF16String& outPath) override;
    Result GetMediaAcceleratorPath(UTF16String& outPath) override;
    Result SetMediaAcceleratorPath(const UTF16String& inPath) override;
    Result GetMediaCacheFilesFolder(UTF16String& outPath) override;
    Result GetMediaAcceleratorDatabasePath(UTF16String& outPath) override;
    Result SetMediaAcceleratorDatabasePath(const UTF16String& inPath) override;
    bool GetInsertDocIDsOnImport() override;
    Result SetInsertDocIDsOnImport(bool inInsert) override;
    Result GetMediaCacheDatabaseFolder(UTF16String& outPath) override;

    UTF16String GetDefaultTransitionMatchName(bool inVideo) override;
    void SetDefaultTransitionMatchName(bool inVideo, const UTF16String& inMatchName) override;
    UInt32 GetDefaultVideoTransitionDuration() override;
    void SetDefaultVideoTransitionDuration(UInt32 inFrames) override;
    TickTime GetDefaultAudioTransitionDuration() override;
    void SetDefaultAudioTransitionDuration(const TickTime& inTime) override;
    UInt32 GetDefaultSourceChannelMapping() override;
    void SetDefaultSourceChannelMapping(UInt32 inMapping) override;
    Guid GetDefaultChannelMapID(UInt32 inLayout) override;
    void SetDefaultChannelMapID(const Guid& inID, UInt32 inLayout) override;
    UInt32 GetAudioMixdownType() override;
    void SetAudioMixdownType(UInt32 inType) override;
    void PostPreferencesMessage(const Message& inMessage) override;

private:
    UTF16String mCurrentProjectPath; // a project file, or its folder with a separator at its end; empty: none
};
using PreferencesRef = InterfaceRef<Preferences>;

/// Whether the folder is named as those in which a project's proxies, previews and DVD encodings are put.
bool IsFolderOfMadeFiles(const std::filesystem::path& inFolder);

Result LoadPreferencesFile(const UTF16String& inFilePath, PreferencesRef& outPreferences);
Result SavePreferencesFile(const PreferencesRef& inPreferences, const UTF16String& inFilePath);

}
