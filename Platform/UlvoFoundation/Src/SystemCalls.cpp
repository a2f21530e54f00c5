/*
 * Turns errno values into results, lists folders and finds the user's folders from the
 * environment. None of this reports through exceptions of its own: an unreadable folder gives an
 * empty list, and a missing home an empty string.
 */
#include "SystemCalls.h"
#include <UlvoFoundation/Path.h>
#include <cerrno>
#include <cstdlib>
#include <dirent.h>
#include <memory>

namespace Ulvo {

Result ResultFromError(int inError, const std::filesystem::path& inPath)
{
    switch (inError) {
    case ENOENT: {
        std::error_code error;
        // ENOENT does not tell whether the file or its folder is missing, so the parent is looked
        // up. A bare name lies in the current folder, which is taken to exist.
        return !inPath.has_parent_path() || std::filesystem::is_directory(inPath.parent_path(), error)
                   ? kResult_FileNotFound
                   : kResult_PathNotFound;
    }
    case ENOTDIR: return kResult_PathNotFound;
    case EACCES:
    case EPERM:
    case EROFS:
    case EBUSY:
    case ETXTBSY:
    case EISDIR: return kResult_AccessDenied;
    case ENOMEM: return kResult_OutOfMemory;
    case EEXIST: return kResult_AlreadyExists;
    default: return kResult_Failure;
    }
}

std::vector<std::filesystem::path> ListFolder(const std::filesystem::path& inFolder)
{
    std::vector<std::filesystem::path> names;
    // If opendir fails, the pointer is null: the loop does not start and closedir is not called.
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(inFolder.empty() ? "." : inFolder.c_str()), closedir);
    while (const dirent* const entry = folder ? readdir(folder.get()) : nullptr) {
        const std::string_view name = entry->d_name;
        if (name != "." && name != "..") names.emplace_back(name);
    }
    return names;
}

UTF16String GetUserFolder(const char* inVariable, const char* inNameInHome)
{
    const char* const folder = std::getenv(inVariable);
    // A relative folder would move with the program's own.
    if (folder && *folder == '/') return PathUtils::AddTrailingSlash(MakeString(folder));
    const char* const home = std::getenv("HOME");
    return home && *home
               ? PathUtils::AddTrailingSlash(MakeString((std::filesystem::path(home) / inNameInHome).native()))
               : UTF16String();
}

}
