/*
 * Writes a new version of a file under a unique temporary name and swaps it in for the target at
 * the end, so a broken-off write leaves the target alone. Create holds a flock on the temporary
 * file while it is being written, and RemoveLeftovers takes a file it can lock at once for one
 * whose writer is gone. ReplaceTarget comes after Create; unless it succeeds, the destructor
 * removes the temporary file.
 */
#include "SystemCalls.h"
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/ReplacementFile.h>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace Ulvo {

// For a bare name the temporary path would be elsewhere, maybe on another disk.
static UTF16String WithFolder(const UTF16String& inPath)
{
    return PathUtils::GetFullDirectoryPart(inPath).empty() ? u"./" + inPath : inPath;
}

ReplacementFile::ReplacementFile(const UTF16String& inTargetPath)
    : mTargetPath(inTargetPath),
      mPath(File::MakeUniqueTempPath(WithFolder(inTargetPath))),
      mNativePath(PathUtils::ToNativePath(mPath).native())
{
}

ReplacementFile::~ReplacementFile()
{
    if (mIsThere) unlink(mNativePath.c_str());
    if (mLock >= 0) close(mLock);
}

Result ReplacementFile::Create()
{
    const std::filesystem::path path = PathUtils::ToNativePath(mPath);
    const mode_t mode = PathUtils::ExistsOnDisk(mTargetPath) ? S_IRUSR | S_IWUSR : DEFFILEMODE;
    while (mLock < 0) {
        mLock = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        if (mLock < 0) return ResultFromError(errno, path);
        flock(mLock, LOCK_EX); // where there are no locks, nobody gets one to remove the file either
        struct stat status;
        // Between open and flock another process may have locked and unlinked the file in
        // RemoveLeftovers. It then has no name left, so the loop creates it anew.
        const bool wasTakenForALeftover = fstat(mLock, &status) == 0 && status.st_nlink == 0;
        if (wasTakenForALeftover) close(std::exchange(mLock, -1));
    }
    // Set only now: after a failed open the destructor must not unlink a file that belongs to
    // someone else.
    mIsThere = true;
    return mFile.Create(mPath, File::kAccess_Write);
}

// The names of all files for one target differ only in the GUID before their extension.
static bool IsNamedLike(const std::filesystem::path& inName, const std::filesystem::path& inOther)
{
    // For name.GUID.ext the stem is name.GUID, and the extension of that is .GUID, with a dot that
    // substr skips.
    const std::string guid = inName.stem().extension().native();
    const bool hasSameEnds = inName.extension() == inOther.extension() && inName.stem().stem() == inOther.stem().stem();
    return hasSameEnds && inName.native().size() == inOther.native().size() && !guid.empty() &&
           Guid(std::string_view(guid).substr(1)) != Guid();
}

void ReplacementFile::RemoveLeftovers() const
{
    const std::filesystem::path own = mNativePath, folder = own.parent_path();
    for (const std::filesystem::path& name : ListFolder(folder)) {
        if (name == own.filename() || !IsNamedLike(name, own.filename())) continue;
        const std::filesystem::path path = folder / name;
        // O_NONBLOCK keeps a pipe with a matching name from halting the search, and O_NOFOLLOW
        // refuses a symbolic link.
        const int file = open(path.c_str(), O_WRONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        if (file < 0) continue;
        if (flock(file, LOCK_EX | LOCK_NB) == 0) unlink(path.c_str());
        close(file);
    }
}

Result ReplacementFile::ReplaceTarget()
{
    Result result = mFile.Close();
    if (ResultSucceeded(result)) result = File::SwapTempFile(mPath, mTargetPath);
    if (!ResultSucceeded(result)) return result;
    mIsThere = false;
    // The lock lasts until the swap is done, or another process could remove the finished file as
    // a leftover.
    close(std::exchange(mLock, -1));
    return result;
}

}
