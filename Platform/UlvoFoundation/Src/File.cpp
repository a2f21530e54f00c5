#include "SystemCalls.h"
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <linux/limits.h>
#include <string>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <utility>

namespace Ulvo {

namespace {

// A saved file replaces what a link names, not the link.
std::filesystem::path FollowLink(const std::filesystem::path& inPath)
{
    std::error_code error;
    if (!std::filesystem::is_symlink(inPath, error)) return inPath;
    const std::filesystem::path target = std::filesystem::canonical(inPath, error);
    return error ? inPath : target;
}

// As far as the system lets this user: a save doesn't fail for them.
void CopyOwnerAndAttributes(const std::filesystem::path& inTarget, const struct stat& inStatus, int ioFile)
{
    std::string names(XATTR_LIST_MAX, 0), value(XATTR_SIZE_MAX, 0);
    const ssize_t size = listxattr(inTarget.c_str(), names.data(), names.size());
    for (const char* name = names.data(); name - names.data() < size; name += std::strlen(name) + 1) {
        const ssize_t valueSize = getxattr(inTarget.c_str(), name, value.data(), value.size());
        if (valueSize >= 0) fsetxattr(ioFile, name, value.data(), static_cast<std::size_t>(valueSize), 0);
    }
    constexpr auto kSameOwner = static_cast<uid_t>(-1);
    for (const uid_t owner : {inStatus.st_uid, kSameOwner})
        if (fchown(ioFile, owner, inStatus.st_gid) == 0) return;
}

// Forces the file to the disk, with the owner, the attributes and the permissions of the one that it will replace.
Result FinishTempFile(const std::filesystem::path& inTemp, const std::filesystem::path& inTarget)
{
    const int file = open(inTemp.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return ResultFromError(errno, inTemp);
    struct stat temp, target;
    const bool hasTarget = stat(inTarget.c_str(), &target) == 0;
    if (hasTarget) CopyOwnerAndAttributes(inTarget, target, file);
    const bool isDone = fstat(file, &temp) == 0 &&
                        (!hasTarget || temp.st_mode == target.st_mode || fchmod(file, target.st_mode) == 0) &&
                        fsync(file) == 0;
    const Result result = isDone ? 0 : ResultFromError(errno, inTemp);
    close(file);
    return result;
}

}

File::File(File&& inOther) noexcept : mFile(std::exchange(inOther.mFile, -1)) {}

File& File::operator=(File&& inOther) noexcept
{
    const int file = std::exchange(inOther.mFile, -1);
    Close();
    mFile = file;
    return *this;
}

File::~File() { Close(); }

Result File::Create(const UTF16String& inPath, Access inAccess)
{
    Close();
    const std::filesystem::path path = PathUtils::ToNativePath(inPath);
    const bool reads = inAccess != kAccess_Write;
    const int flags = reads ? O_RDONLY | O_NONBLOCK : O_WRONLY | O_CREAT | O_TRUNC;
    const int file = open(path.c_str(), O_CLOEXEC | flags, 0666);
    if (file < 0) return ResultFromError(errno, path);
    struct stat status;
    const bool isKnown = fstat(file, &status) == 0;
    // The system opens folders for reading, and would wait for ever for somebody to write into a pipe.
    if (isKnown && (S_ISDIR(status.st_mode) || (reads && S_ISFIFO(status.st_mode)))) {
        close(file);
        return kResult_AccessDenied;
    }
    mFile = file;
    return kResult_Success;
}

bool File::IsOpen() const noexcept { return mFile >= 0; }

Result File::Read(void* outBuffer, std::size_t inSize, std::size_t& outRead)
{
    outRead = 0;
    if (!IsOpen()) return kResult_Failure;
    while (outRead < inSize) {
        const ssize_t count = read(mFile, static_cast<char*>(outBuffer) + outRead, inSize - outRead);
        if (count == 0) break;
        if (count > 0) outRead += static_cast<std::size_t>(count);
        else if (errno != EINTR) return ResultFromError(errno, {});
    }
    return kResult_Success;
}

Result File::Write(const void* inData, std::size_t inSize)
{
    if (!IsOpen()) return kResult_Failure;
    for (std::size_t written = 0; written < inSize;) {
        const ssize_t count = write(mFile, static_cast<const char*>(inData) + written, inSize - written);
        if (count > 0) written += static_cast<std::size_t>(count);
        else if (count == 0 || errno != EINTR) return count == 0 ? kResult_Failure : ResultFromError(errno, {});
    }
    return kResult_Success;
}

void File::StartWritingBack()
{
    sync_file_range(mFile, 0, 0, SYNC_FILE_RANGE_WRITE);
} // a failure comes again when the file is forced to the disk

SInt64 File::GetPosition() const { return lseek(mFile, 0, SEEK_CUR); }
Result File::SetPosition(SInt64 inPosition)
{
    return lseek(mFile, inPosition, SEEK_SET) >= 0 ? kResult_Success : kResult_Failure;
}

Result File::Close()
{
    if (!IsOpen()) return kResult_Failure;
    // Some file systems tell only here that data was lost. The file is closed in any case.
    return close(std::exchange(mFile, -1)) == 0 || errno == EINTR ? kResult_Success : ResultFromError(errno, {});
}

UInt64 File::SizeOnDisk(const UTF16String& inPath)
{
    struct stat status;
    return stat(PathUtils::ToNativePath(inPath).c_str(), &status) == 0 && S_ISREG(status.st_mode)
               ? static_cast<UInt64>(status.st_size)
               : 0;
}

std::optional<std::pair<UInt64, UInt64>> File::GetNumbersOnDisk(const UTF16String& inPath)
{
    struct stat status;
    if (stat(PathUtils::ToNativePath(inPath).c_str(), &status) != 0) return std::nullopt;
    return std::pair<UInt64, UInt64>(status.st_dev, status.st_ino);
}

Result File::GetLastModificationTime(const UTF16String& inPath, UInt64& outTime)
{
    const std::filesystem::path path = PathUtils::ToNativePath(inPath);
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return ResultFromError(errno, path);
    outTime = static_cast<UInt64>(status.st_mtim.tv_sec) * 1000000000 + static_cast<UInt64>(status.st_mtim.tv_nsec);
    return kResult_Success;
}

Result File::Delete(const UTF16String& inPath)
{
    const std::filesystem::path path = PathUtils::ToNativePath(inPath);
    return unlink(path.c_str()) == 0 ? kResult_Success : ResultFromError(errno, path);
}

UTF16String File::MakeUniqueTempPath(const UTF16String& inPath)
{
    const bool isBareName = PathUtils::GetFullDirectoryPart(inPath).empty() && !PathUtils::ExistsOnDisk(inPath);
    std::error_code error;
    const std::filesystem::path path =
        isBareName ? std::filesystem::temp_directory_path(error) / PathUtils::ToNativePath(inPath)
                   : FollowLink(PathUtils::ToNativePath(inPath));
    const UTF16String text = MakeString(path.native()), end = u'.' + Guid::CreateUnique().AsString() + u".tmp";
    // A long name leaves no room.
    return (PathUtils::IsValidPath(text + end) ? text : PathUtils::GetFullDirectoryPart(text)) + end;
}

Result File::SwapTempFile(const UTF16String& inTempPath, const UTF16String& inTargetPath)
{
    const std::filesystem::path temp = PathUtils::ToNativePath(inTempPath),
                                target = FollowLink(PathUtils::ToNativePath(inTargetPath));
    // Replacing a file needs no right to write it, but whoever took that right away means to keep the file.
    if (eaccess(target.c_str(), W_OK) != 0 && errno != ENOENT) return ResultFromError(errno, target);
    if (const Result result = FinishTempFile(temp, target); !ResultSucceeded(result)) return result;
    if (rename(temp.c_str(), target.c_str()) != 0) return ResultFromError(errno, target);

    // The new name lasts once its folder is on the disk. It has taken the old one's place already, so this can't fail
    // any more.
    const std::filesystem::path folder = target.has_parent_path() ? target.parent_path() : ".";
    if (const int directory = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC); directory >= 0) {
        fsync(directory);
        close(directory);
    }
    return kResult_Success;
}

}
