/*
 * Keeps the user's audio channel presets, each as a file in a folder per application version and
 * as an entry in a registry sorted by name. The first start reads the folder, and the shutdown
 * that matches the last open start empties the registry but leaves the files. The public functions
 * take the model lock, and the helpers that use the registry rely on it being held. A preset is
 * saved first and then listed or changed, so a failed save leaves the registry as it was.
 */
#include <CV/Audio/AudioChannelsPreset.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/Results.h>
#include <CV/Corvel/Corvel.h>
#include <Clip/ClipChannels.h>
#include <Core/CreatableClass.h>
#include <Core/Serializer.h>
#include <FileCache/OwnFiles.h>
#include <Plinth/ApplicationInfo.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>

namespace CV {

class AudioChannelsPreset : public IAudioChannelsPreset, public ISerializeable {
    ULVO_OBJECT(AudioChannelsPreset, IAudioChannelsPreset, ISerializeable, AudioChannelsPreset)
public:
    static constexpr Guid kInterfaceID{"5E0B7C52-91D4-4A36-8F0D-6C2A47E9B1D3"};

    static Result LoadFromFile(const UTF16String& inFilePath, InterfaceRef<AudioChannelsPreset>& outPreset)
    {
        QELCORE_REQUIRE(!inFilePath.empty());
        const Result result = Serializer::LoadObject(inFilePath, GetDocumentKey(), {}, outPreset);
        // The path is not part of the stored data, so it is set here, and only for a preset that
        // has loaded.
        if (ResultSucceeded(result)) outPreset->mFilePath = inFilePath;
        return result;
    }

    Result SaveToFile(const UTF16String& inFilePath)
    {
        QELCORE_REQUIRE(!inFilePath.empty());
        // Set before the write, so it stays even if saving fails; callers list or change a preset
        // only on success.
        mFilePath = inFilePath;
        return Serializer::SaveObject(UlvoUnknownRef(this), GetDocumentKey(), inFilePath, {}, /*inStepCount=*/0);
    }

    UTF16String GetName() const override { return mName; }
    const ClipChannelGroups& GetChannelGroups() const override { return mChannelGroups; }
    Guid GetID() const override { return mID; }
    const UTF16String& GetFilePath() const { return mFilePath; }
    void SetName(const UTF16String& inName) { mName = inName; }

    /// With other groups it is another preset for the master clips that know its ID.
    void SetChannelGroups(const ClipChannelGroups& inChannelGroups)
    {
        mChannelGroups = inChannelGroups;
        mID = Guid::CreateUnique();
    }

    // Name and file path stay with each object. As it cannot throw, the listed preset is sure to
    // follow once its file is written.
    void SwapGroupsAndID(AudioChannelsPreset& ioOther) noexcept
    {
        mChannelGroups.swap(ioOther.mChannelGroups);
        std::swap(mID, ioOther.mID);
    }

    static constexpr StoredClass kStored{"AudioChannelsPreset", kAudioChannelsPresetClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        ioPart.Value("Name", mName);
        // Storing the ID lets a master clip that remembers it find the preset again in a later
        // run.
        ioPart.Value("ID", mID);
        SerializeChannelGroups(ioPart, mChannelGroups, u"AudioChannelsPreset");
    }

private:
    static ImmutableString GetDocumentKey() { return ImmutableString::CreateStatic("AudioChannelsPreset"); }

    UTF16String mName;
    ClipChannelGroups mChannelGroups;
    Guid mID = Guid::CreateUnique();
    UTF16String mFilePath;
};
using AudioChannelsPresetRef = InterfaceRef<AudioChannelsPreset>;

CV_CREATABLE_CLASS(AudioChannelsPreset)

namespace {

constexpr char16_t kPresetExtension[] = u".acpreset";

/// The model lock guards it.
struct PresetRegistry {
    // The key equals the preset's name in memory, which after a clash differs from the name in its
    // file.
    std::map<UTF16String, AudioChannelsPresetRef> mPresets;
    SInt32 mStartCount = 0;
};

// It is never destroyed, since static objects of a host may hold master clips.
PresetRegistry& GetRegistry()
{
    static auto& sRegistry = *new PresetRegistry;
    return sRegistry;
}

/// Empty for a user without a folder for documents.
UTF16String GetAudioChannelsPresetsFolder()
{
    const UTF16String documents = Ulvo::DirectoryRegistry::FindDirectory("qelshared.documents");
    if (documents.empty()) return {};
    const UTF16String version = Ulvo::MakeString(Plinth::GetVelquorVersionName());
    return Ulvo::PathUtils::AddTrailingSlash(Ulvo::PathUtils::AddTrailingSlash(documents) + version) +
           u"Audio Channels Presets";
}

bool IsFileOfAnotherPreset(const UTF16String& inFilePath, const UTF16String& inName)
{
    // A listed preset owns its path whatever its name, since the preset that looks for a path is
    // not listed yet.
    for (const auto& [name, preset] : GetRegistry().mPresets)
        if (preset->GetFilePath() == inFilePath) return true;

    // Another process may have saved one since the folder was read.
    AudioChannelsPresetRef stored;
    // A file that yields no preset counts as usable, as does one with the same name; AddPreset
    // then overwrites it only with inReplaceFile.
    if (Ulvo::PathUtils::ExistsOnDisk(inFilePath)) AudioChannelsPreset::LoadFromFile(inFilePath, stored);
    return stored && stored->GetName() != inName;
}

/// For a preset that is not listed. "A/B" and "A:B" get "AB.acpreset" and "AB_1.acpreset".
UTF16String ChooseFilePath(const UTF16String& inFolder, const UTF16String& inName)
{
    const UTF16String fileName = Ulvo::PathUtils::RemoveIllegalFileNameCharacters(inName);
    // A name made of illegal characters alone leaves nothing, so the stem falls back to a fixed
    // word.
    const UTF16String stem = Ulvo::PathUtils::AddTrailingSlash(inFolder) + (fileName.empty() ? u"Preset" : fileName);
    UTF16String path = stem + kPresetExtension;
    for (UInt32 number = 1; IsFileOfAnotherPreset(path, inName); ++number)
        path = stem + u'_' + qelcore::utility::NumberToString(number) + kPresetExtension;
    return path;
}

Result AddPreset(const AudioChannelsPresetRef& inPreset, bool inReplaceFile)
{
    const UTF16String folder = GetAudioChannelsPresetsFolder();
    const bool hasFolder = Ulvo::Directory::IsDirectory(folder) ||
                           ResultSucceeded(Ulvo::Directory::CreateOnDisk(folder, /*inWithParents=*/true));
    if (!hasFolder) {
        QELCORE_ASSERT(false, "The folder for audio channel presets could not be made.");
        return kResult_AccessDenied;
    }
    const UTF16String path = ChooseFilePath(folder, inPreset->GetName());
    // The path may hold an unlisted preset of the same name, such as one that another process has
    // saved.
    if (!inReplaceFile && Ulvo::PathUtils::ExistsOnDisk(path)) return kResult_AlreadyExists;
    if (const Result result = inPreset->SaveToFile(path); !ResultSucceeded(result)) return result;
    GetRegistry().mPresets.emplace(inPreset->GetName(), inPreset);
    return kResult_Success;
}

}

void InitializeAudioChannelsPresets()
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    PresetRegistry& registry = GetRegistry();
    // The folder is read only when the count was zero; further starts are just counted.
    if (registry.mStartCount++ != 0) return;

    const UTF16String folder = GetAudioChannelsPresetsFolder();
    for (const UTF16String& path : Ulvo::Directory::GetContainedFilePaths(folder, kPresetExtension)) {
        const auto isListed = [&](const auto& inEntry) { return inEntry.second->GetFilePath() == path; };
        AudioChannelsPresetRef preset;
        // Presets can be created before the first start and are then listed with their paths.
        // Loading those files again would list them twice.
        if (std::ranges::any_of(registry.mPresets, isListed)) continue;
        if (!ResultSucceeded(AudioChannelsPreset::LoadFromFile(path, preset))) continue;
        const UTF16String storedName = preset->GetName();
        // Three files that all store the name Stereo become Stereo, Stereo (1) and Stereo (2), in
        // the order the folder gives them. Only the name in memory changes.
        for (UInt32 number = 1; registry.mPresets.contains(preset->GetName()); ++number)
            preset->SetName(storedName + u" (" + qelcore::utility::NumberToString(number) + u')');
        registry.mPresets.emplace(preset->GetName(), preset);
    }
}

void ShutdownAudioChannelsPresets()
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    PresetRegistry& registry = GetRegistry();
    // A shutdown without a start is ignored. Presets that are still held elsewhere outlive the
    // cleared registry.
    if (registry.mStartCount > 0 && --registry.mStartCount == 0) registry.mPresets.clear();
}

AudioChannelsPresets GetAudioChannelsPresets()
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    // The list is copied under the lock, so the caller can walk it without; the presets themselves
    // are shared.
    return {GetRegistry().mPresets.begin(), GetRegistry().mPresets.end()};
}

IAudioChannelsPresetRef FindPresetByID(const Guid& inID)
{
    // In a master clip's grouping the empty Guid stands for no preset, so it must not match one.
    if (inID == Guid()) return {};
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    for (const auto& [name, preset] : GetRegistry().mPresets)
        if (preset->GetID() == inID) return preset;
    return {};
}

void DeletePreset(const IAudioChannelsPresetRef& inPreset)
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    const AudioChannelsPresetRef preset(inPreset);
    // Compares the object and not its name. A preset that is no longer listed erases nothing, and
    // its file is left alone.
    const auto isThePreset = [&](const auto& inEntry) { return inEntry.second == preset; };
    if (std::erase_if(GetRegistry().mPresets, isThePreset) != 0) OwnFiles::Discard(preset->GetFilePath());
}

Result CreateNewAudioChannelsPreset(const UTF16String& inName, const ClipChannelGroups& inChannelGroups, bool inReplace)
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    const auto preset = MakeObject<AudioChannelsPreset>();
    preset->SetName(inName);
    preset->SetChannelGroups(inChannelGroups);

    // inReplace covers two cases: a name not listed may overwrite a file already on disk, and a
    // listed preset may take new groups.
    const auto listed = GetRegistry().mPresets.find(inName);
    if (listed == GetRegistry().mPresets.end()) return AddPreset(preset, inReplace);
    if (!inReplace) {
        QELCORE_ASSERT(false, "You tried to create an Audio Channels Preset which already exists.");
        return kResult_AlreadyExists;
    }

    // Hosts hold the listed preset: it stays, and changes once its file has.
    if (const Result result = preset->SaveToFile(listed->second->GetFilePath()); !ResultSucceeded(result))
        return result;
    // The new ID comes along, so a master clip that knows the former ID no longer finds this
    // preset. The temporary object takes the old groups with it.
    listed->second->SwapGroupsAndID(*preset.Get());
    return kResult_Success;
}

}
