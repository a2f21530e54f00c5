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
    const std::size_t encoding = text.substr(0, text.find("?>")).find("encoding=");
    if (encoding != text.npos && strncasecmp(text.data() + encoding + 10, "UTF-8", 5) != 0) return false;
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
