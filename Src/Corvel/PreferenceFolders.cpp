/*
 * Finds, and where needed creates, the folders for scratch files and the media cache. Scratch
 * folders come from a table of kinds: a preference or the current project gives the place, and
 * some kinds add a folder of their own with one folder for each project in it. The places of the
 * media cache lie in the registry instead. Both ways go through ValidateScratchPath, so a
 * successful answer names a place whose folder existed and was writeable at that moment.
 * IsFolderOfMadeFiles recognizes the project folders by the same table.
 */
#include "Preferences.h"
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Corvel/PreferenceKeys.h>
#include <Plinth/ApplicationInfo.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/RegistryKey.h>
#include <algorithm>
#include <qelcore/Error.h>

namespace CV {

using qelcore::config::Localizer;
using Ulvo::Directory;
using Ulvo::DirectoryRegistry;
using Ulvo::RegistryKey;
namespace PathUtils = Ulvo::PathUtils;

// Creates missing folders from the top down: it calls itself for the parent until it meets one
// that exists, then makes one level on each way back. It ends with kResult_FolderNotCreated when
// no parent is left to try, as with a drive that isn't there.
static Result EnsureDirectoryExists(const UTF16String& inPath)
{
    QELCORE_REQUIRE(!inPath.empty());
    if (!PathUtils::ExistsOnDisk(inPath)) {
        const std::size_t separator =
            inPath.size() < 2 ? UTF16String::npos : inPath.rfind(PathUtils::kPathSeparator, inPath.size() - 2);
        if (separator == UTF16String::npos) return kResult_FolderNotCreated;
        if (const Result result = EnsureDirectoryExists(inPath.substr(0, separator + 1)); !ResultSucceeded(result))
            return result;
        const Result result = Directory::CreateOnDisk(PathUtils::ToNormalizedPath(inPath), /*inWithParents=*/false);
        // Another process may have made the folder since the check above, so that it already
        // exists is no failure.
        if (!ResultSucceeded(result) && result != Ulvo::kResult_AlreadyExists) return kResult_FolderNotCreated;
    }
    // The path may exist and still be a file, hence this check for both the found and the newly
    // made.
    return Directory::IsDirectory(inPath) ? kResult_DocumentDone : kResult_NotAFolder;
}

static Result ValidateScratchPath(const UTF16String& inPath) // makes the folder where there is none
{
    if (inPath.empty()) return kResult_NotAFolder;
    const Result result = EnsureDirectoryExists(inPath);
    if (!ResultSucceeded(result)) return result;
    try {
        const bool isWriteable = Directory::ConstructDirectory(inPath).IsDirectoryWriteable();
        QELCORE_ASSERT(isWriteable, "Scratch directory path not writeable: " + Ulvo::MakeStdString(inPath));
        return isWriteable ? result : kResult_FolderNotWriteable;
    } catch (const Ulvo::eNotADirectoryPath&) { // somebody has removed it meanwhile
        QELCORE_ASSERT(false, "(throw/catch) Scratch path is not a directory: " + Ulvo::MakeStdString(inPath));
        return kResult_NotAFolder;
    }
}

namespace {
struct ScratchFolderKind {
    UInt32 mType;
    // Refers to the key and doesn't copy it, so the key has to live as long as the table.
    const ImmutableString& mPreferenceKey;
    const char* mFolderName; // null: the files lie in the scratch folder itself
    const char* mExtension;  // of the project's own folder; null: that of a document
};
}

static const ScratchFolderKind& FindScratchFolderKind(UInt32 inScratchDiskFolderType)
{
    // GetFolderName replaces @0 with the name of the application. Video and audio previews share
    // this name and the extension, so with the same scratch folder they end up in the same project
    // folder.
    static constexpr const char* kPreviewFiles = "Halvorn @0 Preview Files";
    static const ScratchFolderKind sKinds[] = {
        {kScratchDiskFolder_CaptureVideo, kPrefsScratchDisksFirstVideoCaptureFolder, nullptr, nullptr},
        {kScratchDiskFolder_CaptureAudio, kPrefsScratchDisksFirstAudioCaptureFolder, nullptr, nullptr},
        {kScratchDiskFolder_PreviewVideo, kPrefsScratchDisksFirstVideoPreviewFolder, kPreviewFiles, ".VQV"},
        {kScratchDiskFolder_PreviewAudio, kPrefsScratchDisksFirstAudioPreviewFolder, kPreviewFiles, ".VQV"},
        {kScratchDiskFolder_Proxy, kPrefsScratchDisksFirstProxyFolder, "Proxy Files", ".VQX"},
        {kScratchDiskFolder_DVDEncoding, kPrefsScratchDisksFirstDVDEncodingFolder, "Encoded Files", nullptr},
        {kScratchDiskFolder_TransferMedia, kPrefsScratchDisksTransferMediaFolder,
         "$$$/Velquor/Corvel/Preferences/Transfer=Transfer", nullptr},
    };
    const auto kind = std::ranges::find(sKinds, inScratchDiskFolderType, &ScratchFolderKind::mType);
    // A new folder type needs a row in the table; a type without one is a mistake of the caller
    // and not a result.
    QELCORE_REQUIRE(kind != std::end(sKinds), "inScratchDiskFolderType");
    return *kind;
}

// Empty when the preference is not set.
static UTF16String GetScratchDiskPreferenceFolder(const UTF16String& inBasePath, const ScratchFolderKind& inKind)
{
    // The preference holds either a path or one of two special values, which stand for the user's
    // documents and the folder of the project. They are resolved on each call, so the second
    // follows the current project.
    UTF16String folder = GetPreference(inKind.mPreferenceKey, UTF16String());
    if (folder == kPrefsScratchDisksFolderMyDocuments) folder = DirectoryRegistry::FindDirectory("userdocuments");
    else if (folder == kPrefsScratchDisksFolderSameAsProject) folder = PathUtils::GetFullDirectoryPart(inBasePath);
    return PathUtils::AddTrailingSlash(folder);
}

static UTF16String GetFolderName(const ScratchFolderKind& inKind)
{
    const UTF16String name = Localizer::GetString(inKind.mFolderName);
    return qelcore::utility::ReplaceInString(name, {Ulvo::MakeString(Plinth::GetApplicationName())});
}

static const char* GetExtension(const ScratchFolderKind& inKind)
{
    if (inKind.mExtension) return inKind.mExtension;
    // Kinds without an extension of their own take that of the application's documents, which
    // depends on the type of application.
    return Plinth::GetApplicationType() == Plinth::kApplicationType_CutsOffHeads ? ".vqel" : ".vqproj";
}

// Captured and transferred media are the user's originals: their folders don't count.
bool IsFolderOfMadeFiles(const std::filesystem::path& inFolder)
{
    // Each kind listed here must have a folder name in the table, because GetFolderName is called
    // for it without a check for null.
    static constexpr UInt32 kTypes[] = {kScratchDiskFolder_PreviewVideo, kScratchDiskFolder_PreviewAudio,
                                        kScratchDiskFolder_Proxy, kScratchDiskFolder_DVDEncoding};
    return std::ranges::any_of(kTypes, [&inFolder](UInt32 inType) {
        const ScratchFolderKind& kind = FindScratchFolderKind(inType);
        // Tests just the last two levels that GetScratchDiskFolder builds, so the scratch folder
        // itself may be anywhere: Proxy Files\Film.VQX matches, a folder inside it doesn't. The
        // path must come without a trailing separator, since its last part would be empty then.
        return inFolder.extension() == GetExtension(kind) &&
               inFolder.parent_path().filename() == Ulvo::MakeStdString(GetFolderName(kind));
    });
}

void Preferences::SetCurrentProjectPath(const UTF16String& inPath)
{
    QELCORE_REQUIRE(!inPath.empty());
    const UTF16String directory = PathUtils::GetFullDirectoryPart(inPath);
    QELCORE_REQUIRE(!directory.empty());
    // A normalized path is taken without a look at the disk; any other has to lead to an existing
    // folder.
    QELCORE_REQUIRE(PathUtils::IsNormalizedPath(directory) || PathUtils::ExistsOnDisk(directory));
    QELCORE_REQUIRE(PathUtils::IsNormalizedPath(directory) || Directory::IsDirectory(directory));
    mCurrentProjectPath = inPath;
}

// From here on scratch folders lie under the intermediate directory, and their project folder gets
// the name for temporary files.
void Preferences::ClearCurrentProjectPath() { mCurrentProjectPath.clear(); }

// Splits the answer in two: outFolder is the scratch folder, outSubFolder the part below it, empty
// for kinds whose files lie in the scratch folder itself. Both are set only at the end, so a
// failure leaves them as they were.
Result Preferences::GetScratchDiskFolder(UInt32 inScratchDiskFolderType, UTF16String& outFolder,
                                         UTF16String& outSubFolder)
{
    const ScratchFolderKind& kind = FindScratchFolderKind(inScratchDiskFolderType);
    UTF16String basePath = mCurrentProjectPath;
    // Without a project the intermediate directory serves as base. With one, the base is its path
    // if that is a folder, else the folder that holds it.
    if (basePath.empty()) basePath = DirectoryRegistry::FindDirectory("velquor.base.intermediate.path");
    else if (!Directory::IsDirectory(basePath)) basePath = PathUtils::GetFullDirectoryPart(basePath);
    QELCORE_ASSERT(
        !basePath.empty(),
        "GetScratchDiskFolder(): mCurrentProjectPath is empty, and no base intermediates directory was found.");
    if (basePath.empty()) return kResult_FolderNotCreated;
    // A project may be named by its folder alone: names are appended below.
    basePath = PathUtils::AddTrailingSlash(basePath);

    UTF16String folder = GetScratchDiskPreferenceFolder(basePath, kind);
    // Where the preference isn't set, the files go next to the project.
    folder = PathUtils::ToNormalizedPath(folder.empty() ? basePath : folder);
    if (const Result result = ValidateScratchPath(folder); !ResultSucceeded(result)) return result;

    UTF16String subFolder;
    if (kind.mFolderName) {
        subFolder = PathUtils::AddTrailingSlash(GetFolderName(kind));
        // The folder of the kind is checked before that of the project, so a failure shows up at
        // the first level that has it.
        if (const Result result = ValidateScratchPath(folder + subFolder); !ResultSucceeded(result)) return result;

        const UTF16String projectName = PathUtils::GetFilePart(mCurrentProjectPath);
        subFolder +=
            projectName.empty() ? Localizer::GetString("$$$/Velquor/Corvel/Preferences=Temporary") : projectName;
        subFolder += Ulvo::MakeString(GetExtension(kind)) + PathUtils::kPathSeparator;
        if (const Result result = ValidateScratchPath(folder + subFolder); !ResultSucceeded(result)) return result;
    }
    outFolder = folder;
    outSubFolder = subFolder;
    return kResult_DocumentDone;
}

Result Preferences::GetScratchDiskFolderPath(UInt32 inScratchDiskFolderType, UTF16String& outPath)
{
    UTF16String folder, subFolder;
    const Result result = GetScratchDiskFolder(inScratchDiskFolderType, folder, subFolder);
    if (ResultSucceeded(result)) outPath = folder + subFolder;
    return result;
}

// The places of the media cache are settings of the user that several applications share.

static const UTF16String& GetMediaCacheRegistryKey()
{
    // Built once, on first use. The version name is part of the key, so applications with
    // different version names keep separate places.
    static const UTF16String sKey =
        u"Software\\Halvorn\\Common " + Ulvo::MakeString(Plinth::GetVelquorVersionName()) + u"\\Media Cache\\";
    return sKey;
}

namespace {
// The registry holds the place that was chosen, without the folder name; that is added whenever
// the folder itself is needed.
struct MediaCachePlace {
    const char16_t* mValueName;
    const char16_t* mFolderName; // of the folder that is made at that place
};
}
static constexpr MediaCachePlace kMediaCacheFiles{u"FolderPath", u"Media Cache Files"};
static constexpr MediaCachePlace kMediaCacheDatabase{u"DatabasePath", u"Media Cache"};

// Returns the stored place but checks the folder below it, and creates that again if it has been
// deleted. outPath may already hold the stored text when the check fails, so callers have to go by
// the result.
static Result GetPlace(const MediaCachePlace& inPlace, UTF16String& outPath)
{
    RegistryKey key;
    Result result = key.Open(GetMediaCacheRegistryKey());
    if (ResultSucceeded(result)) result = key.GetStringValue(inPlace.mValueName, outPath);
    if (!ResultSucceeded(result)) return result;
    return outPath.empty() ? kResult_NotAFolder
                           : ValidateScratchPath(PathUtils::AddTrailingSlash(outPath) + inPlace.mFolderName);
}

static Result SetPlace(const MediaCachePlace& inPlace, const UTF16String& inPath)
{
    // Checked before anything is stored, so a place that can't be used never replaces the old one.
    // For D:\Cache the folder D:\Cache\Media Cache Files is made, but D:\Cache is what goes into
    // the registry.
    Result result = ValidateScratchPath(PathUtils::AddTrailingSlash(inPath) + inPlace.mFolderName);
    QELCORE_ASSERT(ResultSucceeded(result));
    if (!ResultSucceeded(result)) return result;
    RegistryKey key;
    result = key.Create(GetMediaCacheRegistryKey());
    if (ResultSucceeded(result)) result = key.SetStringValue(inPlace.mValueName, inPath);
    return result;
}

static Result GetFolder(const MediaCachePlace& inPlace, UTF16String& outPath)
{
    // GetPlace may fill its output even when it fails; the local string keeps that away from
    // outPath.
    UTF16String path;
    const Result result = GetPlace(inPlace, path);
    if (ResultSucceeded(result)) outPath = PathUtils::AddTrailingSlash(path) + inPlace.mFolderName;
    return result;
}

// The path functions deal in the place as stored, the folder functions in the full path with the
// folder name: D:\Cache against D:\Cache\Media Cache Files.
Result Preferences::GetMediaAcceleratorPath(UTF16String& outPath) { return GetPlace(kMediaCacheFiles, outPath); }
Result Preferences::SetMediaAcceleratorPath(const UTF16String& inPath) { return SetPlace(kMediaCacheFiles, inPath); }
Result Preferences::GetMediaCacheFilesFolder(UTF16String& outPath) { return GetFolder(kMediaCacheFiles, outPath); }
Result Preferences::GetMediaAcceleratorDatabasePath(UTF16String& outPath)
{
    return GetPlace(kMediaCacheDatabase, outPath);
}
Result Preferences::SetMediaAcceleratorDatabasePath(const UTF16String& inPath)
{
    return SetPlace(kMediaCacheDatabase, inPath);
}
Result Preferences::GetMediaCacheDatabaseFolder(UTF16String& outPath)
{
    return GetFolder(kMediaCacheDatabase, outPath);
}

bool Preferences::GetInsertDocIDsOnImport()
{
    // The debug setting can only switch the feature off; when it is true, the registry decides.
    if (!qelcore::debug::DebugDatabase::GetBool("VQ.CV.AddDocIDOnImport", /*inDefault=*/true)) return false;
    RegistryKey key;
    // Starts at 1, so the answer is yes while the key doesn't exist. Reading opens the key and
    // doesn't create it.
    UInt32 insert = 1;
    if (ResultSucceeded(key.Open(GetMediaCacheRegistryKey()))) key.GetUInt32Value(u"InsertDocIDsOnImport", insert);
    return insert != 0;
}

Result Preferences::SetInsertDocIDsOnImport(bool inInsert)
{
    RegistryKey key;
    const Result result = key.Create(GetMediaCacheRegistryKey());
    // The flag is stored as 0 or 1, and the getter takes any number but 0 for yes.
    return ResultSucceeded(result) ? key.SetUInt32Value(u"InsertDocIDsOnImport", inInsert) : result;
}

}
