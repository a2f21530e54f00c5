/*
 * Stores registry-like keys as sections of one text file in the user's configuration folder. A
 * RegistryKey holds nothing but its section's name, so Open or Create must succeed before values
 * can be read or set. Reads load the file anew each time. Writes go through Change, which loads,
 * edits and replaces the file under a lock. The format has no escapes, so names and values that
 * would break a line's form are refused before that.
 */
#include "SystemCalls.h"
#include <UlvoFoundation/Application.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/RegistryKey.h>
#include <UlvoFoundation/ReplacementFile.h>
#include <algorithm>
#include <cerrno>
#include <charconv>
#include <fcntl.h>
#include <qelcore/String.h>
#include <sys/file.h>
#include <unistd.h>
#include <vector>

namespace Ulvo {

namespace {

// The user's settings file, line by line: what people wrote there themselves stays as it is. A key is a section.
using Lines = std::vector<std::string>;

std::string_view Trim(std::string_view inText)
{
    // The carriage return is in the set for files whose lines end in "\r\n".
    const std::size_t start = inText.find_first_not_of(" \t\r");
    return start == std::string_view::npos ? std::string_view()
                                           : inText.substr(start, inText.find_last_not_of(" \t\r") + 1 - start);
}

struct Section {
    // These point into the Lines, so adding a line makes them invalid.
    Lines::iterator name, end; // the same when there is none
};

bool IsSectionName(const std::string& inLine) { return Trim(inLine).starts_with('['); }

Section FindSection(Lines& inLines, const std::string& inKeyPath)
{
    const auto name = std::find_if(inLines.begin(), inLines.end(),
                                   [&](const std::string& inLine) { return Trim(inLine) == '[' + inKeyPath + ']'; });
    // The section reaches to the next line that begins with a bracket, or to the end of the file.
    return {name, name == inLines.end() ? name : std::find_if(name + 1, inLines.end(), IsSectionName)};
}

// Answers the section's end when it has no such value.
Lines::iterator FindValue(const Section& inSection, std::string_view inName)
{
    // For a missing section the range is empty and the answer is its end too. A line "; size=3"
    // has the name "; size", so a comment isn't taken for the value.
    return std::find_if(inSection.name, inSection.end, [&](std::string_view inLine) {
        const std::size_t sign = inLine.find('=');
        return sign != std::string_view::npos && Trim(inLine.substr(0, sign)) == inName;
    });
}

UTF16String GetSettingsPath()
{
    const UTF16String folder = GetUserFolder("XDG_CONFIG_HOME", ".config");
    return folder.empty() ? folder : folder + u"Halvorn/settings.ini";
}

// A missing file counts as an empty one.
Result Load(const UTF16String& inPath, Lines& outLines)
{
    File file;
    Result result = file.Create(inPath, File::kAccess_Read);
    if (result == kResult_FileNotFound || result == kResult_PathNotFound) return kResult_Success;
    std::string text;
    // The count starts at 1 only to enter the loop; Read sets it to 0 at the end of the file.
    for (std::size_t count = 1; ResultSucceeded(result) && count != 0;) {
        char block[4096];
        result = file.Read(block, sizeof(block), count);
        text.append(block, count);
    }
    if (!ResultSucceeded(result)) return result;
    for (std::size_t start = 0; start < text.size();) {
        // A line break at the very end adds no empty line, so "a\nb\n" gives two lines and Save
        // writes the same text back.
        const std::size_t end = std::min(text.find('\n', start), text.size());
        outLines.push_back(text.substr(start, end - start));
        start = end + 1;
    }
    return kResult_Success;
}

Result Save(const UTF16String& inPath, const Lines& inLines)
{
    std::string text;
    for (const std::string& line : inLines) text += line + '\n';
    ReplacementFile file(inPath);
    Result result = file.Create();
    if (ResultSucceeded(result)) result = file.GetFile().Write(text.data(), text.size());
    // The target is replaced only once all the text is written, so a failed write leaves the old
    // settings.
    return ResultSucceeded(result) ? file.ReplaceTarget() : result;
}

// Makes the section when there is none, and sets the value in it unless its name is empty.
Result Change(const std::string& inKeyPath, std::string_view inName, const std::string& inValue)
{
    const UTF16String path = GetSettingsPath();
    if (path.empty()) return kResult_PathNotFound;
    const Result folder = Directory::CreateOnDisk(PathUtils::GetFullDirectoryPart(path), true);
    if (!ResultSucceeded(folder) && folder != kResult_AlreadyExists) return folder;

    // Other programs and threads wait here, so that nobody's values are lost. Closing the file ends the lock.
    const std::filesystem::path lockPath = PathUtils::ToNativePath(path + u".lock");
    // The lock has a file of its own because Save puts another file in the place of the settings:
    // a lock on the old one wouldn't stop whoever opens the new one.
    const int lock = open(lockPath.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
    if (lock < 0) return ResultFromError(errno, lockPath);
    while (flock(lock, LOCK_EX) != 0 && errno == EINTR) continue;

    Lines lines;
    // Loaded only under the lock, or a change made while waiting would be overwritten. After a
    // failed load nothing is saved, since that would wipe out what couldn't be read.
    Result result = Load(path, lines);
    if (ResultSucceeded(result)) {
        if (FindSection(lines, inKeyPath).name == lines.end()) lines.push_back('[' + inKeyPath + ']');
        if (!inName.empty()) {
            // Searched again, because the line added above may have moved all the others.
            const Section section = FindSection(lines, inKeyPath);
            // A new value goes to the section's end: with "[A]", "x=1", "[B]", a value y for A
            // lands just before "[B]".
            const auto value = FindValue(section, inName);
            const std::string text = std::string(inName) + '=' + inValue;
            if (value == section.end) lines.insert(value, text);
            else *value = text;
        }
        result = Save(path, lines);
    }
    close(lock);
    return result;
}

Result FindText(const std::string& inKeyPath, std::u16string_view inName, std::string& outText)
{
    if (inKeyPath.empty()) return kResult_Failure;
    Lines lines;
    Load(GetSettingsPath(), lines);
    const Section section = FindSection(lines, inKeyPath);
    const auto value = FindValue(section, MakeStdString(inName));
    if (value == section.end) return kResult_FileNotFound;
    // Only the first sign separates, so "x=a=b" has the value "a=b".
    outText = Trim(std::string_view(*value).substr(value->find('=') + 1));
    return kResult_Success;
}

bool HasLineBreak(std::string_view inText) { return inText.find_first_of("\r\n") != std::string_view::npos; }

bool IsUsableName(std::string_view inName)
{
    // FindValue must find the name again: it compares trimmed text up to the first "=". A bracket
    // in front would begin a section, and ";" or "#" a comment. The test for an empty name comes
    // first, as the last one reads inName[0].
    return !inName.empty() && Trim(inName) == inName && !HasLineBreak(inName) &&
           inName.find('=') == std::string_view::npos &&
           std::string_view("[;#").find(inName[0]) == std::string_view::npos;
}

std::string MakeSectionName(const UTF16String& inKeyPath)
{
    std::string name = MakeStdString(inKeyPath);
    // One separator at the end is dropped, so "A\B\" and "A\B" are the same section. Those inside
    // stay, so "A/B" is another one.
    if (name.ends_with('\\') || name.ends_with('/')) name.pop_back();
    return name;
}

}

Result RegistryKey::Open(const UTF16String& inKeyPath)
{
    // Cleared first, so after a failed Open the key is closed and its values can't be read or set.
    mKeyPath.clear();
    const std::string section = MakeSectionName(inKeyPath);
    Lines lines;
    Load(GetSettingsPath(), lines);
    if (section.empty() || FindSection(lines, section).name == lines.end()) return kResult_FileNotFound;
    mKeyPath = section;
    return kResult_Success;
}

Result RegistryKey::Create(const UTF16String& inKeyPath)
{
    if (ResultSucceeded(Open(inKeyPath))) return kResult_Success;
    const std::string section = MakeSectionName(inKeyPath);
    if (section.empty() || HasLineBreak(section)) return kResult_Failure;
    // An empty name adds just the section. Change looks for it again under the lock, so two
    // programs creating the same key don't make it twice.
    const Result result = Change(section, {}, {});
    if (ResultSucceeded(result)) mKeyPath = section;
    return result;
}

Result RegistryKey::GetUInt32Value(std::u16string_view inName, UInt32& outValue) const
{
    std::string text;
    if (const Result result = FindText(mKeyPath, inName, text); !ResultSucceeded(result)) return result;
    UInt32 value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // The whole text has to be a number that fits: "12px", "-1", "4294967296" and an empty value
    // fail and leave outValue alone.
    if (error != std::errc() || end != text.data() + text.size()) return kResult_Failure;
    outValue = value;
    return kResult_Success;
}

Result RegistryKey::SetUInt32Value(std::u16string_view inName, UInt32 inValue)
{
    const std::string name = MakeStdString(inName);
    return mKeyPath.empty() || !IsUsableName(name) ? kResult_Failure : Change(mKeyPath, name, std::to_string(inValue));
}

Result RegistryKey::GetStringValue(std::u16string_view inName, UTF16String& outValue) const
{
    std::string text;
    if (const Result result = FindText(mKeyPath, inName, text); !ResultSucceeded(result)) return result;
    // Values that people typed without quotes are read as well, and a single quote character stays
    // as it is.
    const bool isQuoted = text.size() >= 2 && text.starts_with('"') && text.ends_with('"');
    outValue = MakeString(isQuoted ? text.substr(1, text.size() - 2) : text);
    return kResult_Success;
}

Result RegistryKey::SetStringValue(std::u16string_view inName, const UTF16String& inValue)
{
    const std::string name = MakeStdString(inName), value = MakeStdString(inValue);
    // The quotes keep blanks at both ends, which FindText would trim. Quotes inside need no care,
    // as reading removes just the outer pair: a"b is stored as "a"b" and comes back whole.
    return mKeyPath.empty() || !IsUsableName(name) || HasLineBreak(value) ? kResult_Failure
                                                                          : Change(mKeyPath, name, '"' + value + '"');
}

UTF16String GetRegistryBaseKey()
{
    // Each application's file name, without folder and extension, makes its own key.
    return u"Software\\Halvorn\\" + PathUtils::GetFilePart(Application::Instance()->GetApplicationFilePath());
}
UTF16String GetRegistrySettingsKey() { return GetRegistryBaseKey(); }

}
