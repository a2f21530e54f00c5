/*
 * Checks the file that is written beside a target and then takes its place. Its path is known from
 * construction, Create puts it on the disk and ReplaceTarget moves it over the target. One test is
 * about clearing what ended processes left behind, the other about permissions, owner and
 * attributes.
 */
#include "TestFolder.h"
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/ReplacementFile.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

using namespace Ulvo;

static struct stat GetStatus(const UTF16String& inPath)
{
    struct stat status {};
    EXPECT_EQ(stat(PathUtils::ToNativePath(inPath).c_str(), &status), 0);
    return status;
}

TEST(ReplacementFile, RemovesOnlyWhatEndedProcessesHaveLeftOfTheSameTarget)
{
    const TestFolder folder;
    const auto leave = [&](const char* inTargetName) { // as a killed process does: nobody has it locked
        // Only the path is wanted: without Create the object puts no file there.
        const UTF16String path = ReplacementFile(folder.GetPath(inTargetName)).GetPath();
        return folder.Write(MakeStdString(PathUtils::GetFullFilePart(path)), "half");
    };
    // The second name differs in its last letter only, so a match on less than the whole target
    // name would remove it too.
    const UTF16String leftover = leave("Film.vqproj"), ofAnother = leave("Film.vqprok");
    // Begins with the target's name and ends in .tmp, so a match on just these two would delete
    // it.
    const UTF16String ofTheUser = folder.Write("Film.vqproj.the-notes-that-i-made-for-that-movie.tmp", "");
    ReplacementFile running(folder.GetPath("Film.vqproj")), later(folder.GetPath("Film.vqproj"));
    ASSERT_EQ(running.Create(), 0);
    ASSERT_EQ(later.Create(), 0);
    // The file of running is still in use and must survive this, or its ReplaceTarget below would
    // fail.
    later.RemoveLeftovers();
    EXPECT_FALSE(PathUtils::ExistsOnDisk(leftover));
    EXPECT_TRUE(PathUtils::ExistsOnDisk(ofAnother));
    EXPECT_TRUE(PathUtils::ExistsOnDisk(ofTheUser));
    EXPECT_EQ(running.ReplaceTarget(), 0);
    EXPECT_EQ(later.ReplaceTarget(), 0);
}

TEST(ReplacementFile, ShowsNobodyMoreThanItsTargetAndKeepsWhatBelongsToThat)
{
    const TestFolder folder;
    const UTF16String target = folder.Write("Film.vqproj", "secret");
    const std::filesystem::path path = PathUtils::ToNativePath(target);
    const bool hasAttribute = setxattr(path.c_str(), "user.label", "red", 3, 0) == 0; // not every disk has them
    constexpr uid_t kSomebody = 4711;
    // Only root may give a file to somebody else. For other users the owner checked below is their
    // own.
    if (geteuid() == 0) {
        ASSERT_EQ(chown(path.c_str(), kSomebody, kSomebody), 0);
    }
    ASSERT_EQ(chmod(path.c_str(), 0640), 0);
    const struct stat before = GetStatus(target);

    ReplacementFile file(target);
    ASSERT_EQ(file.Create(), 0);
    // Until the swap not even the group may read the new file, though the target's 0640 would let
    // it.
    EXPECT_EQ(GetStatus(file.GetPath()).st_mode & 0777, 0600u);
    ASSERT_EQ(file.ReplaceTarget(), 0);
    const struct stat after = GetStatus(target);
    EXPECT_EQ(after.st_mode, before.st_mode);
    EXPECT_EQ(after.st_uid, before.st_uid);
    EXPECT_EQ(after.st_gid, before.st_gid);
    // Three bytes go into four zeroed ones, so the text stays terminated. Without support for
    // attributes it stays empty, which is then the expected result.
    char label[4] = {};
    getxattr(path.c_str(), "user.label", label, 3);
    EXPECT_STREQ(label, hasAttribute ? "red" : "");
}
