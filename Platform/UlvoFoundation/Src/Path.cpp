/*
 * Takes paths apart and puts them together as UTF-16 text, with both slashes as separators, and
 * asks the file system about them. ToNativePath stands between the two: it turns text into a path
 * that the system understands, or into an empty one. Directory checks, makes and lists folders
 * through it. DirectoryRegistry finds folders by name, registered ones before the built-in ones,
 * under a mutex.
 */
#include "SystemCalls.h"
#include <UlvoFoundation/Application.h>
#include <UlvoFoundation/Exception.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <cerrno>
#include <map>
#include <mutex>
#include <qelcore/String.h>
#include <unistd.h>

namespace Ulvo {

namespace {

constexpr std::u16string_view kSeparators = u"/\\";

bool IsControl(char16_t inUnit) { return inUnit < 0x20 || (inUnit >= 0x7F && inUnit < 0xA0); }

bool IsWellFormed(std::u16string_view inText)
{
    // A zero would end the path early in a system call. Text that doesn't come back the same from
    // the conversion, such as half a surrogate pair, can't name a file exactly.
    return inText.find(u'\0') == std::u16string_view::npos && MakeString(MakeStdString(inText)) == inText;
}

std::size_t GetNameStart(std::u16string_view inPath)
{
    const std::size_t separator = inPath.find_last_of(kSeparators);
    return separator == std::u16string_view::npos ? 0 : separator + 1;
}

// Answers the end of the path when it has no extension.
std::size_t GetExtensionStart(std::u16string_view inPath)
{
    const std::size_t point = inPath.rfind(u'.');
    // A point in a folder's name doesn't count, nor does one that begins the file's name: "a.b/c"
    // and ".profile" have no extension, "x.tar.gz" has ".gz".
    return point == std::u16string_view::npos || point <= GetNameStart(inPath) ? inPath.size() : point;
}

// What an absolute path begins with: "/", or the drive of another system in lower case, as "c:/". Nothing for a
// relative path.
UTF16String GetRoot(std::u16string_view inNormalizedPath)
{
    // Folded, so that "C:/" and "c:/" compare as the same root.
    if (inNormalizedPath.substr(0, 3).ends_with(u":/"))
        return qelcore::utility::FoldCase(inNormalizedPath.substr(0, 3));
    return inNormalizedPath.starts_with(u'/') ? u"/" : u"";
}

}

namespace PathUtils {

bool ExistsOnDisk(const UTF16String& inPath)
{
    std::error_code error;
    return std::filesystem::exists(ToNativePath(inPath), error);
}

bool IsValidPath(std::u16string_view inPath)
{
    // Both limits count bytes of the converted text, as the system does, so a name of fewer than
    // 255 UTF-16 units can still be too long.
    constexpr std::size_t kLongestPath = 4095, kLongestName = 255;
    if (inPath.empty() || !IsWellFormed(inPath)) return false;
    const std::string text = MakeStdString(inPath);
    if (text.size() > kLongestPath) return false;
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find_first_of("/\\", start), text.size());
        if (end - start > kLongestName) return false;
        start = end + 1;
    }
    return true;
}

bool IsNormalizedPath(std::u16string_view inPath) { return false; }

// Works on the text alone and follows no links: "a\b\..\c\\" becomes "a/c/".
UTF16String ToNormalizedPath(std::u16string_view inPath)
{
    std::string text = MakeStdString(inPath);
    std::replace(text.begin(), text.end(), '\\', '/');
    const bool hasSeparator = text.ends_with('/');
    text.erase(std::unique(text.begin(), text.end(), [](char a, char b) { return a == '/' && b == '/'; }), text.end());
    text = std::filesystem::path(text).lexically_normal().native();
    // A slash at the end stays just as the caller had it, whatever the normalization did: "a/b/.."
    // turns into "a/" there and leaves as "a". The root "/" keeps its only character.
    if (hasSeparator && !text.ends_with('/')) text += '/';
    if (!hasSeparator && text.size() > 1 && text.ends_with('/')) text.pop_back();
    return MakeString(text);
}

UTF16String AddTrailingSlash(UTF16String inPath)
{
    // An empty path stays empty, since a slash alone would name the root.
    if (!inPath.empty() && kSeparators.find(inPath.back()) == std::u16string_view::npos) inPath += kPathSeparator;
    return inPath;
}

UTF16String GetFullDirectoryPart(std::u16string_view inPath)
{
    return UTF16String(inPath.substr(0, GetNameStart(inPath)));
}
UTF16String GetFullFilePart(std::u16string_view inPath) { return UTF16String(inPath.substr(GetNameStart(inPath))); }
UTF16String GetFilePart(std::u16string_view inPath)
{
    return GetFullFilePart(inPath.substr(0, GetExtensionStart(inPath)));
}
UTF16String GetExtensionPart(std::u16string_view inPath)
{
    return UTF16String(inPath.substr(GetExtensionStart(inPath)));
}

// Compares the folders of both paths: from "/a/b/x.txt" to "/a/c/y.txt" the answer is "../c", and
// within one folder it is ".". Without a common root, as with relative paths, it answers false and
// leaves outRelativeFolder alone.
bool ArePathsRelative(std::u16string_view inBasePath, std::u16string_view inPath, UTF16String& outRelativeFolder)
{
    const UTF16String base = ToNormalizedPath(GetFullDirectoryPart(inBasePath)),
                      folder = ToNormalizedPath(GetFullDirectoryPart(inPath));
    const UTF16String root = GetRoot(base);
    if (root.empty() || GetRoot(folder) != root) return false;
    const auto belowRoot = [&](const UTF16String& inFolder) {
        // The slash in front takes the place of the root, so a path with a drive is compared like
        // any other absolute one.
        return std::filesystem::path('/' + MakeStdString(inFolder.substr(root.size())));
    };
    std::string relative = belowRoot(folder).lexically_relative(belowRoot(base)).native();
    if (relative.ends_with('/')) relative.pop_back();
    outRelativeFolder = MakeString(relative);
    return true;
}

UTF16String MakeUniqueFilename(const UTF16String& inPath)
{
    const std::size_t extension = GetExtensionStart(inPath);
    UTF16String path = inPath;
    // Each try starts from inPath again, or the numbers would pile up: "a.txt", "a_1.txt",
    // "a_2.txt".
    for (UInt32 number = 1; ExistsOnDisk(path); ++number)
        path = inPath.substr(0, extension) + u'_' + qelcore::utility::NumberToString(number) + inPath.substr(extension);
    return path;
}

// Drops the characters without a substitute: "a:b?" becomes "ab", and a name made only of them
// comes back empty.
UTF16String RemoveIllegalFileNameCharacters(std::u16string_view inName)
{
    UTF16String name(inName);
    std::erase_if(name, [](char16_t inUnit) {
        return IsControl(inUnit) || std::u16string_view(u"/\\:*?\"<>|").find(inUnit) != std::u16string_view::npos;
    });
    return name;
}

std::filesystem::path ToNativePath(const UTF16String& inPath)
{
    if (!IsWellFormed(inPath)) return {}; // shortened, it would name another file
    std::string text = MakeStdString(inPath);
    std::error_code error;
    // A backslash is an ordinary character in a name here, so a file that really has one wins.
    // Only when there is none does "a\b" mean "a/b".
    if (text.find('\\') != std::string::npos && !std::filesystem::exists(text, error))
        std::replace(text.begin(), text.end(), '\\', '/');
    return text;
}

}

Directory Directory::ConstructDirectory(const UTF16String& inPath)
{
    if (!IsDirectory(inPath)) throw eNotADirectoryPath();
    Directory directory;
    directory.mPath = inPath;
    return directory;
}

bool Directory::IsDirectoryWriteable() const
{
    // Adding or removing an entry takes the right to enter the folder as well as to write it.
    return eaccess(PathUtils::ToNativePath(mPath).c_str(), W_OK | X_OK) == 0;
}

bool Directory::IsDirectory(const UTF16String& inPath)
{
    std::error_code error;
    return std::filesystem::is_directory(PathUtils::ToNativePath(inPath), error);
}

Result Directory::CreateOnDisk(const UTF16String& inPath, bool inWithParents)
{
    if (PathUtils::ExistsOnDisk(inPath)) return kResult_AlreadyExists;
    const std::filesystem::path path = PathUtils::ToNativePath(inPath);
    std::error_code error;
    const bool isNew = inWithParents ? std::filesystem::create_directories(path, error)
                                     : std::filesystem::create_directory(path, error);
    if (error) return ResultFromError(error.value(), path);
    // No error and nothing made means that the folder has appeared since the check above.
    return isNew ? kResult_Success : kResult_AlreadyExists;
}

std::vector<UTF16String> Directory::GetContainedFilePaths(const UTF16String& inDirectory,
                                                          std::u16string_view inExtension)
{
    std::vector<UTF16String> paths;
    // The extension is given with its point, as GetExtensionPart answers it: ".png" also finds
    // "A.PNG", "png" finds nothing, and an empty one takes every file.
    const UTF16String extension = qelcore::utility::FoldCase(inExtension);
    const std::filesystem::path folder = PathUtils::ToNativePath(inDirectory);
    for (const std::filesystem::path& entry : ListFolder(folder)) {
        const std::string& native = entry.native();
        const UTF16String name = MakeString(native);
        if (MakeStdString(name) != native) continue; // no text names it
        if (!extension.empty() && qelcore::utility::FoldCase(PathUtils::GetExtensionPart(name)) != extension) continue;
        std::error_code unknown;
        if (std::filesystem::is_regular_file(folder / entry, unknown))
            paths.push_back(PathUtils::AddTrailingSlash(inDirectory) + name);
    }
    // The system lists a folder in no particular order.
    std::sort(paths.begin(), paths.end());
    return paths;
}

namespace {

struct Folders {
    std::mutex mutex;
    std::map<std::string, UTF16String, std::less<>> paths;
};

Folders& GetFolders()
{
    // Never destroyed, so that destructors of static objects can still look up folders while the
    // program ends.
    static Folders* const sFolders = new Folders;
    return *sFolders;
}

}

UTF16String DirectoryRegistry::FindDirectory(std::string_view inName)
{
    {
        // The lock must end with this block: below, the function calls itself, and the mutex can't
        // be taken twice by one thread. Through that call a registered "userdocuments" also moves
        // the shared documents folder.
        Folders& folders = GetFolders();
        const std::lock_guard lock(folders.mutex);
        if (const auto registered = folders.paths.find(inName); registered != folders.paths.end())
            return registered->second;
    }
    if (inName == "userdocuments") return GetUserFolder("XDG_DOCUMENTS_DIR", "Documents");
    if (inName == "plugins.localized") return Application::Instance()->GetApplicationFolder() + u"Plug-ins/";
    if (inName == "qelshared.documents") {
        const UTF16String documents = FindDirectory("userdocuments");
        // Appending to an empty path would make a relative one, somewhere below the current
        // folder.
        return documents.empty() ? documents : documents + u"Halvorn/";
    }
    return {};
}

void DirectoryRegistry::RegisterDirectory(std::string_view inName, const UTF16String& inPath)
{
    Folders& folders = GetFolders();
    const std::lock_guard lock(folders.mutex);
    // A later registration replaces an earlier one. The slash lets callers append a name directly.
    folders.paths.insert_or_assign(std::string(inName), PathUtils::AddTrailingSlash(inPath));
}

}
