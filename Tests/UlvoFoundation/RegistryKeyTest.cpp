/*
 * Checks RegistryKey, whose keys are sections of one ini file below XDG_CONFIG_HOME. The fixture
 * points that variable at a new folder for each test, so each starts without settings. The tests
 * compare the text of the file as well as the values read back, for files written by the class and
 * by hand, for a full disk or a refused file, and for several writers at once.
 */
#include "TestFolder.h"
#include "TestLimits.h"
#include <UlvoFoundation/RegistryKey.h>
#include <cstdlib>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

using namespace Ulvo;

namespace {

// The members are built before the constructor sets the variable, so folder already has its path
// there, and key must not settle on a file before Open or Create.
class RegistryKeyTest : public testing::Test {
protected:
    RegistryKeyTest() { setenv("XDG_CONFIG_HOME", folder.GetNative().c_str(), 1); }
    void WriteSettings(const std::string& inText)
    {
        std::filesystem::create_directories(folder.GetNative() / "Halvorn");
        folder.Write(file, inText);
    }
    UTF16String GetString(std::u16string_view inName)
    {
        // Keeps a missing value apart from an empty one, as the result code is dropped here.
        UTF16String value = u"unset";
        key.GetStringValue(inName, value);
        return value;
    }
    const std::string file = "Halvorn/settings.ini";
    const TestFolder folder;
    RegistryKey key;
};

TEST_F(RegistryKeyTest, KeepsValuesForEverybody)
{
    EXPECT_EQ(key.Open(u"Software\\Halvorn\\Velquor"), kResult_FileNotFound);
    EXPECT_EQ(key.SetUInt32Value(u"UndoStackDepth", 1), kResult_Failure);
    // The backslash at the end is not part of the name: the key opens without it.
    ASSERT_EQ(key.Create(u"Software\\Halvorn\\Velquor\\"), 0);
    EXPECT_EQ(RegistryKey().Open(u"Software\\Halvorn\\Velquor"), 0);
    // Creating a key makes none of its parents, since the whole path is the heading of a single
    // section.
    EXPECT_EQ(RegistryKey().Open(u"Software\\Halvorn"), kResult_FileNotFound);
    RegistryKey other;
    ASSERT_EQ(other.Create(u"Other"), 0);
    // Spaces around a plain value are lost in reading, so this one is stored in quotes. The quotes
    // inside are not escaped; only the outer pair comes off again.
    EXPECT_EQ(other.SetStringValue(u"Path", u" /Musik/Stücke \"neu\" "), 0);
    EXPECT_EQ(key.SetUInt32Value(u"UndoStackDepth", 64), 0);
    EXPECT_EQ(key.SetUInt32Value(u"UndoStackDepth", 4294967295), 0);
    EXPECT_EQ(folder.Read(file),
              "[Software\\Halvorn\\Velquor]\nUndoStackDepth=4294967295\n[Other]\nPath=\" /Musik/Stücke \"neu\" \"\n");

    UInt32 depth = 0;
    EXPECT_EQ(key.GetUInt32Value(u"UndoStackDepth", depth), 0);
    EXPECT_EQ(depth, 4294967295);
    std::swap(key, other);
    EXPECT_EQ(GetString(u"Path"), u" /Musik/Stücke \"neu\" ");
    // Names must match in case.
    EXPECT_EQ(GetString(u"path"), u"unset");
}

TEST_F(RegistryKeyTest, ReadsWhatPeopleWrote)
{
    // By hand: CR LF line ends, spaces around a name and its value, a second = in a value, a line
    // of junk, and no line end after the last line.
    WriteSettings("; mine\r\nUndoStackDepth=1\r\n[A]\r\n Path = /a = b "
                  "\r\nNone=12x\r\nBig=4294967296\r\nLess=-1\r\nEmpty=\r\njunk\r\n\r\n[B]\r\nUndoStackDepth=2");
    ASSERT_EQ(key.Open(u"A"), 0);
    EXPECT_EQ(GetString(u"Path"), u"/a = b");
    EXPECT_EQ(GetString(u"Empty"), u"");
    UInt32 value = 7;
    // Text after the digits, one more than a UInt32 holds, a negative number and no digits at all:
    // each one fails and leaves value at 7.
    for (const char16_t* name : {u"None", u"Big", u"Less", u"Empty"})
        EXPECT_EQ(key.GetUInt32Value(name, value), kResult_Failure);
    // The name stands before the first section and in B, but neither may answer for A.
    EXPECT_EQ(key.GetUInt32Value(u"UndoStackDepth", value), kResult_FileNotFound);
    EXPECT_EQ(value, 7u);

    // Written into the file, these would read back as something else: a comment, a heading, a
    // shorter name or a second line.
    for (const char16_t* name : {u"", u" a", u"a=b", u"a\nb", u"[a]", u";a"})
        EXPECT_EQ(key.SetUInt32Value(name, 1), kResult_Failure);
    EXPECT_EQ(key.SetStringValue(u"Path", u"a\nb"), kResult_Failure);
    EXPECT_EQ(RegistryKey().Create(u"a\n[b"), kResult_Failure);
    EXPECT_EQ(key.SetUInt32Value(u"Less", 5), 0);
    // Only the changed line gets a new text and line end. The comment and the junk stay, and the
    // last line gets the line end it lacked.
    EXPECT_THAT(folder.Read(file),
                testing::AllOf(testing::StartsWith("; mine\r\n"), testing::HasSubstr("\nLess=5\nEmpty=\r\njunk\r\n"),
                               testing::EndsWith("=2\n")));
}

TEST_F(RegistryKeyTest, LeavesTheFileWhenItCantBeReadOrWritten)
{
    const std::string text = "[A]\nPath=a text longer than the disk has room for\n";
    WriteSettings(text);
    ASSERT_EQ(key.Open(u"A"), 0);
    {
        const FullDisk disk(20);
        EXPECT_EQ(key.SetUInt32Value(u"New", 1), kResult_Failure);
    }
    // Writing straight over the old file would have cut it short when the room ran out.
    EXPECT_EQ(folder.Read(file), text);
    EXPECT_EQ(Directory::GetContainedFilePaths(folder.GetPath("Halvorn")).size(), 2u); // it and its lock

    std::filesystem::permissions(folder.GetNative(), std::filesystem::perms(0755));
    std::filesystem::permissions(folder.GetNative() / "Halvorn", std::filesystem::perms(0777));
    // The ordinary user must be able to open the lock, or the refusal could come from there and
    // not from the settings file.
    std::filesystem::permissions(folder.GetNative() / "Halvorn/settings.ini.lock", std::filesystem::perms(0666));
    std::filesystem::permissions(folder.GetNative() / file, std::filesystem::perms(0000));
    {
        const OrdinaryUser user;
        EXPECT_EQ(GetString(u"Path"), u"unset");
        EXPECT_EQ(key.SetUInt32Value(u"New", 1), kResult_AccessDenied);
        // A file that can't be read must not be taken for an empty one, or a new file with only B
        // in it would replace it.
        EXPECT_EQ(RegistryKey().Create(u"B"), kResult_AccessDenied);
    }
    std::filesystem::permissions(folder.GetNative() / file, std::filesystem::perms(0644));
    EXPECT_EQ(folder.Read(file), text);
}

TEST_F(RegistryKeyTest, LosesNothingWhenManyWrite)
{
    std::vector<std::thread> writers;
    for (UInt32 number = 0; number < 4; ++number)
        writers.emplace_back([number] {
            RegistryKey own;
            EXPECT_EQ(own.Create(u"Shared"), 0);
            // Four threads with ten names each, V0 to V39, give 40 values in one section. A writer
            // that stored what it had read before another's change would lose lines, and a race in
            // Create could give a second heading.
            for (UInt32 value = 0; value < 10; ++value)
                EXPECT_EQ(own.SetUInt32Value(u"V" + MakeString(std::to_string(number * 10 + value)), value), 0);
        });
    for (std::thread& writer : writers) writer.join();
    const std::string text = folder.Read(file);
    EXPECT_EQ(std::count(text.begin(), text.end(), '='), 40);
    EXPECT_EQ(std::count(text.begin(), text.end(), '['), 1);
}

}
