/*
 * Runs File against real files in a test folder: reading and writing, the result code for each
 * kind of failure, and swapping a finished temporary file into the place of its target. Refusals
 * by permission are checked while an OrdinaryUser is in scope, since root may open files whatever
 * their permission bits say.
 */
#include "TestFolder.h"
#include "TestLimits.h"
#include <UlvoFoundation/File.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace Ulvo;

namespace {

TEST(FileTest, WritesAndReads)
{
    const TestFolder folder;
    // The old text has 22 bytes, so the size of 12 checked below shows that opening for writing
    // empties the file.
    const UTF16String path = folder.Write("Tön.wav", "longer than what comes");
    File file;
    ASSERT_EQ(file.Create(path, File::kAccess_Write), 0);
    EXPECT_EQ(file.Write("RIFF????data", 12), 0);
    // Position 4 is just behind RIFF, so the four question marks become "size" and the position
    // ends at 4 + 4 = 8.
    EXPECT_EQ(file.SetPosition(4), 0);
    EXPECT_EQ(file.Write("size", 4), 0);
    EXPECT_EQ(file.GetPosition(), 8);
    // The move hands over the open file. The source is closed afterwards and can be used for
    // another Create, as happens below.
    File moved = std::move(file);
    EXPECT_FALSE(file.IsOpen());
    EXPECT_EQ(moved.Close(), 0);
    EXPECT_EQ(File::SizeOnDisk(path), 12u);

    ASSERT_EQ(file.Create(path, File::kAccess_Read), 0);
    char text[20] = {};
    std::size_t count = 0;
    EXPECT_EQ(file.Read(text, sizeof(text), count), 0);
    EXPECT_EQ(std::string(text, count), "RIFFsizedata");
    // At the end of the file Read succeeds with a count of 0, so a caller finds the end by the
    // count and not by the result.
    EXPECT_EQ(file.Read(text, sizeof(text), count), 0);
    EXPECT_EQ(count, 0u);
    UInt64 time = 0;
    EXPECT_EQ(File::GetLastModificationTime(path, time), 0);
    EXPECT_GT(time, 1'600'000'000'000'000'000u);
}

TEST(FileTest, TellsWhyItFails)
{
    const TestFolder folder;
    const UTF16String path = folder.Write("a", "text");
    std::filesystem::permissions(folder.GetNative() / "a", std::filesystem::perms(0444));
    // Deleting needs write permission for the folder, not for the file, so these bits are what
    // refuses Delete for "a". They also keep "none" from being created.
    std::filesystem::permissions(folder.GetNative(), std::filesystem::perms(0555));
    // A missing folder and a file used as a folder both count as path not found. The missing file
    // "none" is not found for reading and deleting, but denied for writing, as that would have to
    // create it in the closed folder.
    const struct {
        UTF16String path;
        Result read, write, remove;
    } cases[] = {
        {folder.GetPath("none/x"), kResult_PathNotFound, kResult_PathNotFound, kResult_PathNotFound},
        {folder.GetPath("a/x"), kResult_PathNotFound, kResult_PathNotFound, kResult_PathNotFound},
        {folder.GetPath(), kResult_AccessDenied, kResult_AccessDenied, kResult_AccessDenied},
        {folder.GetPath("none"), kResult_FileNotFound, kResult_AccessDenied, kResult_FileNotFound},
        {path, 0, kResult_AccessDenied, kResult_AccessDenied},
        {u"", kResult_FileNotFound, kResult_FileNotFound, kResult_FileNotFound},
    };
    for (const auto& [name, read, write, remove] : cases) {
        const OrdinaryUser user;
        EXPECT_EQ(File().Create(name, File::kAccess_Read), read) << MakeStdString(name);
        EXPECT_EQ(File().Create(name, File::kAccess_Write), write) << MakeStdString(name);
        EXPECT_EQ(File::Delete(name), remove) << MakeStdString(name);
    }
    std::filesystem::permissions(folder.GetNative(), std::filesystem::perms(0755));
    File closed;
    char text[4];
    // The start values show what failing calls do to their outputs: Read sets the count to 0,
    // GetLastModificationTime leaves the time at 5.
    std::size_t count = 1;
    UInt64 time = 5;
    EXPECT_EQ(closed.Read(text, 4, count), kResult_Failure);
    EXPECT_EQ(count, 0u);
    EXPECT_EQ(closed.Write(text, 4), kResult_Failure);
    EXPECT_EQ(closed.SetPosition(0), kResult_Failure);
    EXPECT_EQ(closed.Close(), kResult_Failure);
    EXPECT_EQ(File::SizeOnDisk(folder.GetPath("none")), 0u);
    EXPECT_EQ(File::GetLastModificationTime(folder.GetPath("none"), time), kResult_FileNotFound);
    EXPECT_EQ(time, 5u);
}

TEST(FileTest, ReadsNoPipeWhichWouldWaitForAWriter)
{
    const TestFolder folder;
    ASSERT_EQ(mkfifo((folder.GetNative() / "pipe").c_str(), 0600), 0);
    // A plain open of a pipe for reading blocks until somebody opens it for writing. Without the
    // refusal this test would hang.
    EXPECT_EQ(File().Create(folder.GetPath("pipe"), File::kAccess_Read), kResult_AccessDenied);
}

TEST(FileTest, ReportsAFullDisk)
{
    const TestFolder folder;
    File file;
    ASSERT_EQ(file.Create(folder.GetPath("a"), File::kAccess_Write), 0);
    const FullDisk disk(5);
    // Only a part of the 8 bytes has room, and that must count as a failure instead of a success
    // for the part that fits.
    EXPECT_EQ(file.Write("12345678", 8), kResult_Failure);
}

// Gives each test a target that holds "old" and a way to write the "new" file for it. The member
// folder must stay declared before target, whose initializer already writes into it.
class SwapTest : public testing::Test {
protected:
    UTF16String WriteTemp(const UTF16String& inTarget)
    {
        const UTF16String path = File::MakeUniqueTempPath(inTarget);
        // Only a path is made up, no file: the caller has to write it.
        EXPECT_FALSE(PathUtils::ExistsOnDisk(path));
        std::ofstream(PathUtils::ToNativePath(path)) << "new";
        return path;
    }
    const TestFolder folder;
    const UTF16String target = folder.Write("Film.vqproj", "old");
};

TEST_F(SwapTest, ReplacesAFileWithItsPermissions)
{
    std::filesystem::permissions(folder.GetNative() / "Film.vqproj", std::filesystem::perms(0640));
    const UTF16String temp = WriteTemp(target);
    EXPECT_EQ(File::SwapTempFile(temp, target), 0);
    EXPECT_EQ(folder.Read("Film.vqproj"), "new");
    EXPECT_FALSE(PathUtils::ExistsOnDisk(temp));
    EXPECT_EQ(std::filesystem::status(folder.GetNative() / "Film.vqproj").permissions(), std::filesystem::perms(0640));
}

TEST_F(SwapTest, KeepsALinkAndItsFile)
{
    std::filesystem::create_directory(folder.GetNative() / "links");
    // A relative link counts from the folder it lies in, so ../Film.vqproj leads from "links" to
    // the target.
    std::filesystem::create_symlink("../Film.vqproj", folder.GetNative() / "links/Link");
    const UTF16String link = folder.GetPath("links/Link"), temp = WriteTemp(link);
    // The temporary file belongs beside the linked file, not beside the link: a rename can't cross
    // file systems, and the two folders may lie on different ones.
    EXPECT_EQ(PathUtils::GetFullDirectoryPart(temp), PathUtils::GetFullDirectoryPart(target));
    EXPECT_EQ(File::SwapTempFile(temp, link), 0);
    EXPECT_TRUE(std::filesystem::is_symlink(folder.GetNative() / "links/Link"));
    EXPECT_EQ(folder.Read("Film.vqproj"), "new");
}

TEST_F(SwapTest, LeavesTheTargetAfterAFailure)
{
    EXPECT_EQ(File::SwapTempFile(folder.GetPath("none"), target), kResult_FileNotFound);
    std::filesystem::permissions(folder.GetNative(), std::filesystem::perms(0777));
    // The folder is open to everybody, so a bare rename over the target would be allowed. The
    // refusal has to come from the target's own read-only bits.
    std::filesystem::permissions(folder.GetNative() / "Film.vqproj", std::filesystem::perms(0444));
    std::filesystem::create_directory(folder.GetNative() / "Folder");
    const OrdinaryUser user;
    const UTF16String temp = WriteTemp(target);
    EXPECT_EQ(File::SwapTempFile(temp, target), kResult_AccessDenied);
    EXPECT_LT(File::SwapTempFile(temp, folder.GetPath("Folder")), 0);
    EXPECT_EQ(folder.Read("Film.vqproj"), "old");
    // Neither failed swap took the temporary file away, so its deletion is still up to the caller.
    EXPECT_EQ(File::Delete(temp), 0);
}

TEST(FileTest, TempPathsFitAnyName)
{
    const TestFolder folder;
    // 255 bytes is the usual limit for a name on Linux, so a temporary name can't just be this one
    // with something added.
    const UTF16String longest = folder.Write(std::string(255, 'n'), "");
    EXPECT_TRUE(PathUtils::IsValidPath(File::MakeUniqueTempPath(longest)));
    // A name without a folder gets its temporary file in the system's folder for these. The second
    // call must give another path although no file was made for the first.
    const UTF16String menu = File::MakeUniqueTempPath(u"Menu");
    EXPECT_EQ(PathUtils::ToNativePath(PathUtils::GetFullDirectoryPart(menu)),
              std::filesystem::temp_directory_path() / "");
    EXPECT_NE(File::MakeUniqueTempPath(u"Menu"), menu);
}

}
