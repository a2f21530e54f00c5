/*
 * Checks the path functions first on text alone, then on real files and folders, and last the
 * lookup of folders by name. Most text tests are tables of input and expected result, with
 * slashes, backslashes and drive letters mixed, because paths of other systems have to work too.
 * The environment variables set at the end stay set for the rest of the process.
 */
#include "TestFolder.h"
#include "TestLimits.h"
#include <UlvoFoundation/Application.h>
#include <UlvoFoundation/Exception.h>
#include <cstdlib>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

TEST(PathUtilsTest, TakesPathsApart)
{
    // Folder parts keep their last separator, so folder and full name joined give the path again.
    // Only the last dot starts an extension: x.tar.gz splits into x.tar and .gz, while the leading
    // dot of .hidden belongs to the name. An empty path gets no slash, as that would turn it into
    // the root.
    const struct {
        const char16_t *path, *folder, *fullName, *name, *extension, *withSlash;
    } cases[] = {
        {u"/a/b/Film.vqproj", u"/a/b/", u"Film.vqproj", u"Film", u".vqproj", u"/a/b/Film.vqproj/"},
        {u"C:\\p\\x.tar.gz", u"C:\\p\\", u"x.tar.gz", u"x.tar", u".gz", u"C:\\p\\x.tar.gz/"},
        {u"/a/b/", u"/a/b/", u"", u"", u"", u"/a/b/"},
        {u"Film", u"", u"Film", u"Film", u"", u"Film/"},
        {u"/a.b/.hidden", u"/a.b/", u".hidden", u".hidden", u"", u"/a.b/.hidden/"},
        {u"", u"", u"", u"", u"", u""},
    };
    for (const auto& [path, folder, fullName, name, extension, withSlash] : cases) {
        EXPECT_EQ(PathUtils::GetFullDirectoryPart(path), folder);
        EXPECT_EQ(PathUtils::GetFullFilePart(path), fullName);
        EXPECT_EQ(PathUtils::GetFilePart(path), name);
        EXPECT_EQ(PathUtils::GetExtensionPart(path), extension);
        EXPECT_EQ(PathUtils::AddTrailingSlash(path), withSlash);
    }
}

TEST(PathUtilsTest, Normalizes)
{
    // In the first case the empty part and the dot drop out and ".." takes c away, which leaves
    // /a/b/d. At the root ".." has nothing to take and vanishes, but at the start of a relative
    // path it must stay. A slash at the end is kept if there was one.
    const std::pair<const char16_t*, const char16_t*> cases[] = {
        {u"/a//b/./c/../d", u"/a/b/d"},
        {u"C:\\p\\..\\q\\x", u"C:/q/x"},
        {u"/a/b/", u"/a/b/"},
        {u"/a/b/..", u"/a"},
        {u"/a/b/../", u"/a/"},
        {u"7", u"7"},
        {u"../a", u"../a"},
        {u"../", u"../"},
        {u"/..", u"/"},
        {u"//", u"/"},
        {u"", u""},
    };
    for (const auto& [path, normal] : cases)
        EXPECT_EQ(PathUtils::ToNormalizedPath(path), normal) << MakeStdString(path);
}

TEST(PathUtilsTest, TellsOneFolderFromAnother)
{
    // The result leads from the folder of the base file to the folder of the other file, without
    // its name: from /p/film to /p/media it goes up once and down into media. Drive letters match
    // in either case. Different drives, a drive against none, and paths without a root have no
    // such way.
    const struct {
        const char16_t *base, *path, *folder; // null: not relative
    } cases[] = {
        {u"/p/film/Film.vqproj", u"/p/media/a.wav", u"../media"},
        {u"/p/film/Film.vqproj", u"/p/film/a.wav", u"."},
        {u"/p/film/Film.vqproj", u"/p/film/x/y/a.wav", u"x/y"},
        {u"/p/film/Film.vqproj", u"/a.wav", u"../.."},
        {u"/Film.vqproj", u"/p/a.wav", u"p"},
        {u"C:\\p\\film\\Film.vqproj", u"c:\\p\\a.wav", u".."},
        {u"C:\\Film.vqproj", u"C:\\a.wav", u"."},
        {u"C:\\p\\Film.vqproj", u"D:\\p\\a.wav", nullptr},
        {u"C:\\p\\Film.vqproj", u"/p/a.wav", nullptr},
        {u"/p/Film.vqproj", u"7", nullptr},
        {u"Film.vqproj", u"a.wav", nullptr},
    };
    for (const auto& [base, path, folder] : cases) {
        // Shows that the output is left alone when there is no relative path.
        UTF16String relative = u"before";
        EXPECT_EQ(PathUtils::ArePathsRelative(base, path, relative), folder != nullptr) << MakeStdString(path);
        EXPECT_EQ(relative, folder ? folder : u"before");
    }
}

TEST(PathUtilsTest, KnowsWhatCanBeAPath)
{
    // A name of 255 characters is the longest allowed. The good path with two of them shows that
    // this limit holds for each name and not for the whole path.
    const UTF16String longName(255, u'n');
    for (const UTF16String& good : {UTF16String(u"/a/Ü😀"), u"/" + longName + u"/" + longName})
        EXPECT_TRUE(PathUtils::IsValidPath(good));
    // In turn: nothing at all, a null that would cut the path short in system calls, half a
    // surrogate pair, a name of 256 characters, and a whole path that is too long.
    for (const UTF16String& bad : {UTF16String(), UTF16String(u"/a\0b", 4), UTF16String(1, char16_t(0xD800)),
                                   longName + u"n", UTF16String(4096, u'/')})
        EXPECT_FALSE(PathUtils::IsValidPath(bad));
    // Illegal characters, the tab among them, are dropped and not replaced; spaces and ü stay.
    EXPECT_EQ(PathUtils::RemoveIllegalFileNameCharacters(u"5.1: \"L/R\"\t<a|b>*?\\ ü"), u"5.1 LRab ü");
}

TEST(PathUtilsTest, FindsFilesUnderPathsOfOtherSystems)
{
    const TestFolder folder;
    const UTF16String path = folder.Write("Film.wav", "");
    UTF16String foreign = path;
    std::replace(foreign.begin(), foreign.end(), u'/', u'\\');
    EXPECT_TRUE(PathUtils::ExistsOnDisk(foreign));
    EXPECT_FALSE(PathUtils::ExistsOnDisk(path + UTF16String(u"\0x", 2))); // must not name the shorter one
    EXPECT_FALSE(PathUtils::ExistsOnDisk(path + char16_t(0xDC00)));
    // A backslash is a legal character in a Linux name, so a file really called a\b must not be
    // taken for b in a folder a.
    const UTF16String odd = folder.Write("a\\b", "");
    EXPECT_EQ(PathUtils::ToNativePath(odd), folder.GetNative() / "a\\b");

    EXPECT_EQ(PathUtils::MakeUniqueFilename(folder.GetPath("New.wav")), folder.GetPath("New.wav"));
    folder.Write("Film_1.wav", "");
    // Film.wav and Film_1.wav are taken, so the number before the extension goes on to 2. A free
    // name, as above, comes back unchanged.
    EXPECT_EQ(PathUtils::MakeUniqueFilename(path), folder.GetPath("Film_2.wav"));
}

TEST(DirectoryTest, MakesAndListsFolders)
{
    const TestFolder folder;
    // Without the flag only the last folder may be missing, and here "a" is missing too. With it
    // both are made.
    EXPECT_EQ(Directory::CreateOnDisk(folder.GetPath("a/b"), false), kResult_PathNotFound);
    EXPECT_EQ(Directory::CreateOnDisk(folder.GetPath("a/b/"), true), 0);
    EXPECT_EQ(Directory::CreateOnDisk(folder.GetPath("a/b"), true), kResult_AlreadyExists);
    const UTF16String upper = folder.Write("a/Z.XML", ""), lower = folder.Write("a/a.xml", ""),
                      text = folder.Write("a/m.txt", "");
    // A file in the place of the folder counts as existing as well, but nothing can be made below
    // it.
    EXPECT_EQ(Directory::CreateOnDisk(text, true), kResult_AlreadyExists);
    EXPECT_EQ(Directory::CreateOnDisk(text + u"/below", true), kResult_PathNotFound);

    // The order goes by character code, so the capital Z comes before the small a. The folder b is
    // left out, and the filter below finds .XML for .xml.
    EXPECT_THAT(Directory::GetContainedFilePaths(folder.GetPath("a")), testing::ElementsAre(upper, lower, text));
    EXPECT_THAT(Directory::GetContainedFilePaths(folder.GetPath("a/"), u".xml"), testing::ElementsAre(upper, lower));
    // A missing folder just has no files, whereas ConstructDirectory throws for what is no folder.
    EXPECT_THAT(Directory::GetContainedFilePaths(folder.GetPath("none")), testing::IsEmpty());
    EXPECT_THROW(Directory::ConstructDirectory(text), eNotADirectoryPath);
    EXPECT_THROW(Directory::ConstructDirectory(u""), eNotADirectoryPath);
}

TEST(DirectoryTest, TellsWhetherItCanBeWritten)
{
    const TestFolder folder;
    std::filesystem::permissions(folder.GetNative(), std::filesystem::perms(0777));
    std::filesystem::create_directory(folder.GetNative() / "closed");
    std::filesystem::permissions(folder.GetNative() / "closed", std::filesystem::perms(0555));
    // Root may write into a folder with 0555, so as root the closed one would count as writeable.
    const OrdinaryUser user;
    EXPECT_TRUE(Directory::ConstructDirectory(folder.GetPath()).IsDirectoryWriteable());
    EXPECT_FALSE(Directory::ConstructDirectory(folder.GetPath("closed")).IsDirectoryWriteable());
    EXPECT_EQ(Directory::CreateOnDisk(folder.GetPath("closed/a"), true), kResult_AccessDenied);
}

TEST(DirectoryTest, FindsFoldersByName)
{
    setenv("XDG_DOCUMENTS_DIR", "/home/user/Papers", 1);
    EXPECT_EQ(DirectoryRegistry::FindDirectory("qelshared.documents"), u"/home/user/Papers/Halvorn/");
    // An empty variable counts as unset, and the folder is then Documents below HOME.
    setenv("XDG_DOCUMENTS_DIR", "", 1);
    setenv("HOME", "/home/user", 1);
    EXPECT_EQ(DirectoryRegistry::FindDirectory("userdocuments"), u"/home/user/Documents/");
    EXPECT_EQ(DirectoryRegistry::FindDirectory("plugins.localized"),
              Application::Instance()->GetApplicationFolder() + u"Plug-ins/");
    // Nothing here takes a registered folder out again, so a fresh GUID as the name keeps a
    // repeated run in the same process from finding the earlier one.
    const std::string name = MakeStdString(Guid::CreateUnique().AsString());
    EXPECT_EQ(DirectoryRegistry::FindDirectory(name), u"");
    DirectoryRegistry::RegisterDirectory(name, u"/scratch");
    // The folder was registered without a slash and comes back with one, ready for a file name to
    // be added.
    EXPECT_EQ(DirectoryRegistry::FindDirectory(name), u"/scratch/");
}

}
