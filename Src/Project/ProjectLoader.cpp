#include <Core/LoadResult.h>
#include <Core/ValueText.h>
#include <Project/Loader/ArdProjDocument.h>
#include <Project/ProjectLoader.h>
#include <UlvoFoundation/File.h>
#include <Utils/UserSwitch.h>
#include <cstring>
#include <string_view>

namespace CV {

bool IsDisableNewSerializationSet() { return IsUserSwitchOn(u"DisableNewSerialization"); }

// One pass over the file. The scanner cuts it into tags and texts, and a structure for each kind of element makes an
// Object of them. An object that stands in the document element is made, reads itself from its Object, and joins the
// registry. Those that refer to others wait there until the whole file has been read.
namespace ProjectLoader {

// A document is in UTF-8 unless its first line declares another encoding.
static bool IsUTF8(std::string_view inText)
{
    const std::string_view declaration = inText.substr(0, inText.find('>'));
    const std::size_t key = declaration.find("encoding");
    if (declaration.find("<?xml") == declaration.npos || key == declaration.npos) return true;
    const std::size_t start = declaration.find_first_of("\"'", key);
    if (start == declaration.npos) return true;
    const std::string_view name =
        declaration.substr(start + 1, declaration.find(declaration[start], start + 1) - start - 1);
    return name.size() == 5 && ::strncasecmp(name.data(), "UTF-8", name.size()) == 0;
}

bool ShouldUseFastReader(const UTF16String& inPath, SInt32& outVersion)
{
    if (IsDisableNewSerializationSet()) return false;
    char block[1024];
    std::size_t size = 0;
    Ulvo::File file;
    if (!ResultSucceeded(file.Create(inPath, Ulvo::File::kAccess_Read)) ||
        !ResultSucceeded(file.Read(block, sizeof block, size)) || size < sizeof block)
        return false;
    const std::string_view text(block, ::strnlen(block, sizeof block));
    if (!IsUTF8(text)) return false;
    const std::size_t project = text.find("Project ObjectID"), version = text.find("Version=", project),
                      end = text.find('>', project);
    const std::size_t quote = text.find('"', version), lastQuote = text.find('"', quote + 1);
    if (project == text.npos || version == text.npos || end == text.npos || quote == text.npos ||
        lastQuote == text.npos || lastQuote > end)
        return false;
    outVersion = ParseNumber<SInt32>(text.substr(quote + 1, lastQuote - quote - 1));
    return outVersion >= 22;
}

Result LoadProject(const UTF16String& inPath, const IProgressRef& inProgress, UlvoUnknownRef& outObject)
{
    return MakeLoadResult([&]() -> Result {
        ProgressAdapter progress(inProgress);
        FileDataSource source(inPath, progress);
        if (!source.IsOpen()) return kResult_Unspecified;
        ArdProjDocument document;
        return document.Parse(source, progress, outObject);
    });
}

}
}
