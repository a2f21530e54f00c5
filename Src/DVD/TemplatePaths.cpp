/*
 * Turns the paths of DVD template files into the form that documents store and back, and finds
 * today's file for a path from an older document. ToStored and FromStored only take off or put on
 * the application's folder. FindMenuFile and FindTemplateFiles rebuild the folder under "DVD
 * Templates" and then choose a file in it by its ending, through FindEnding and FindFileName. A
 * file that FindMenuFile finds gets a full path, while FindTemplateFiles writes relative ones back
 * into the struct. Nothing is remembered between calls, so a search lists its folder on disk
 * again.
 */
#include "TemplatePaths.h"
#include <UlvoFoundation/Application.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <span>

namespace CV::TemplatePaths {
namespace {

using Text = std::u16string_view;
using Ulvo::PathUtils::AddTrailingSlash;
using Ulvo::PathUtils::GetFullFilePart;

constexpr Text kTemplatesFolder = u"DVD Templates";
constexpr Text kSeparators = u"\\/";

// For the standard and the wide screen: two main menus, then two sub menus.
constexpr Text kEndings[] = {u"_s_mm.vlx", u"_w_mm.vlx", u"_s_sm.vlx", u"_w_sm.vlx"};
// Both spans go by position, so the order within kEndings has to stay as it is.
constexpr auto kMainMenuEndings = std::span(kEndings).first<2>();
constexpr auto kSubMenuEndings = std::span(kEndings).last<2>();

// Before these versions, documents had the full paths of the machine that wrote them.
constexpr UInt32 kMenuVersionWithRelativePath = 3;
constexpr UInt32 kTreeVersionWithRelativePaths = 2;

// The slash at the end lets callers append a relative path directly. It also keeps C:\App from
// matching C:\Apple\x in ToStored.
UTF16String GetApplicationFolder() { return AddTrailingSlash(Ulvo::Application::Instance()->GetApplicationFolder()); }

bool IsSeparator(char16_t inCharacter) { return kSeparators.find(inCharacter) != Text::npos; }

// Also with the drive letter of another system.
bool IsAbsolute(Text inPath)
{
    // The size is checked first because the third character is read. C:\a counts as absolute, C:a
    // doesn't.
    const bool hasDrive = inPath.size() > 2 && inPath[1] == u':' && IsSeparator(inPath[2]);
    return hasDrive || (!inPath.empty() && IsSeparator(inPath.front()));
}

bool StepsUp(Text inPath)
{
    for (std::size_t start = 0; start < inPath.size();) {
        // After the last separator the search gives npos, which min turns into the end of the
        // path. So a\..\b is split into three parts and found, while a..b is a single part and
        // isn't.
        const std::size_t end = std::min(inPath.find_first_of(kSeparators, start), inPath.size());
        if (inPath.substr(start, end - start) == u"..") return true;
        start = end + 1;
    }
    return false;
}

// From "DVD Templates" on; empty if the path has no such folder.
Text CutToTemplatesFolder(Text inPath)
{
    const UTF16String folder(kTemplatesFolder);
    // npos is the largest value, so min takes the one that was found, or the earlier of two.
    const std::size_t start = std::min(inPath.find(folder + u'\\'), inPath.find(folder + u'/'));
    return start == Text::npos ? Text() : inPath.substr(start);
}

// The ending is in small letters; the path may have it in capitals.
bool Contains(Text inPath, Text inEnding)
{
    const auto toSmall = [](char16_t inLetter) -> char16_t {
        return inLetter >= u'A' && inLetter <= u'Z' ? inLetter - u'A' + u'a' : inLetter;
    };
    // An empty ending fits any path, so FindFileName then takes the first file listed.
    return inEnding.empty() || !std::ranges::search(inPath, inEnding, {}, toSmall).empty();
}

Text FindEnding(Text inPath, std::span<const Text> inEndings, Text inOtherwise = {})
{
    for (const Text ending : inEndings)
        if (Contains(inPath, ending)) return ending;
    return inOtherwise;
}

// The name of the first file with that ending in a folder below the application's; without one, the name it had.
UTF16String FindFileName(const UTF16String& inFolder, Text inEnding, Text inFormerPath)
{
    for (const UTF16String& path : Ulvo::Directory::GetContainedFilePaths(GetApplicationFolder() + inFolder))
        if (Contains(path, inEnding)) return GetFullFilePart(path);
    return GetFullFilePart(inFormerPath);
}

}

UTF16String ToStored(const UTF16String& inPath)
{
    const UTF16String folder = GetApplicationFolder();
    if (!inPath.starts_with(folder)) return inPath;
    const UTF16String rest = inPath.substr(folder.size());
    // A rest like \x, left by a doubled separator, would look absolute to FromStored and lose its
    // folder. So the whole path is stored then, as it is for the application's folder itself.
    return rest.empty() || IsAbsolute(rest) ? inPath : rest;
}

UTF16String FromStored(const UTF16String& inStoredPath)
{
    return inStoredPath.empty() || IsAbsolute(inStoredPath) ? inStoredPath : GetApplicationFolder() + inStoredPath;
}

UTF16String FindMenuFile(const UTF16String& inStoredPath, UInt32 inMenuVersion)
{
    const bool isFullPath = inMenuVersion < kMenuVersionWithRelativePath || IsAbsolute(inStoredPath);
    // Either way this is a view into inStoredPath. A full path without the templates folder
    // becomes empty here and goes to FromStored below.
    const Text path = isFullPath ? CutToTemplatesFolder(inStoredPath) : Text(inStoredPath);

    // Templates lay one folder deeper then: the one right below "DVD Templates" is dropped.
    const std::size_t first = path.find_first_of(kSeparators);
    const std::size_t second = first == Text::npos ? first : path.find_first_of(kSeparators, first + 1);
    if (second == Text::npos || StepsUp(path)) return FromStored(inStoredPath);
    // In DVD Templates\A\B\x_s_mm.vlx, second is the separator after A, which gives DVD
    // Templates\B\x_s_mm.vlx. The rest brings its own separator along.
    const UTF16String moved = UTF16String(kTemplatesFolder).append(path.substr(second));

    const UTF16String folder = Ulvo::PathUtils::GetFullDirectoryPart(moved);
    return GetApplicationFolder() + folder + FindFileName(folder, FindEnding(moved, kEndings), moved);
}

void FindTemplateFiles(DVDTemplateInfo& ioStored, UInt32 inTreeVersion)
{
    const UTF16String names = AddTrailingSlash(ioStored.mThemeName) + AddTrailingSlash(ioStored.mTemplateName);
    if (names.empty() || StepsUp(names)) return;
    const UTF16String folder = AddTrailingSlash(UTF16String(kTemplatesFolder)) + names;

    const auto liesElsewhere = [&](const UTF16String& inPath) {
        // Such a path is left alone. An empty one doesn't count as elsewhere, so an empty
        // mDirectoryPath is filled in below, while find skips empty file paths.
        return inTreeVersion < kTreeVersionWithRelativePaths && !inPath.empty() && CutToTemplatesFolder(inPath).empty();
    };
    const auto find = [&](UTF16String& ioPath, Text inEnding) {
        if (!ioPath.empty() && !liesElsewhere(ioPath)) ioPath = folder + FindFileName(folder, inEnding, ioPath);
    };
    // Must be read before find overwrites the path. The view points into kEndings, so it outlives
    // that change.
    const Text mainMenuEnding = FindEnding(ioStored.mMainMenuPath, kMainMenuEndings);
    find(ioStored.mMainMenuPath, mainMenuEnding);
    // A sub menu's path without an ending of its own borrows the main menu's: with _w_mm.vlx
    // there, both look for the same file.
    find(ioStored.mSubMenuPath, FindEnding(ioStored.mSubMenuPath, kSubMenuEndings, mainMenuEnding));
    if (!liesElsewhere(ioStored.mDirectoryPath)) ioStored.mDirectoryPath = folder;
    // Backgrounds have no known endings, so they aren't searched for: the folder changes and the
    // name stays.
    for (UTF16String* const path : {&ioStored.mMainMenuBackgroundPath, &ioStored.mSubMenuBackgroundPath})
        if (!path->empty()) *path = folder + GetFullFilePart(*path);
}

}
