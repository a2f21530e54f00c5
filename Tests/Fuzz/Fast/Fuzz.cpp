#include <CV/Core/IProgress.h>
#include <Core/Serializer.h>
#include <Fuzz/Fuzz.h>
#include <Project/ProjectLoader.h>
#include <Serialization/TestDocument.h>
#include <sys/mman.h>
#include <unistd.h>

using namespace TestDocument;

static UlvoUnknownRef Load(const std::string& inText)
{
    const int file = ::memfd_create("Film", 0);
    Require(file >= 0 && ::write(file, inText.data(), inText.size()) == static_cast<ssize_t>(inText.size()));
    UlvoUnknownRef object;
    const Result result =
        ProjectLoader::LoadProject(Ulvo::MakeString("/proc/self/fd/" + std::to_string(file)), {}, object);
    ::close(file);
    Require(ResultSucceeded(result) == bool(object));
    return object;
}

// Saves the object and lets it go. Empty: it can't be saved.
static std::string Save(UlvoUnknownRef inObject)
{
    std::string text;
    if (inObject) Serializer::SaveObject(inObject, ImmutableString::CreateStatic("Project"), {}, 1, text);
    inObject.Clear();
    BreakCircles();
    return text;
}

// A document gives no object, a project that can be used, or another object that
// can be saved and comes back the same, on both roads.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* inData, std::size_t inSize)
{
    const std::string_view input(reinterpret_cast<const char*>(inData), inSize);
    UlvoUnknownRef object = Load(MakeDocument(input));
    if (UseIfProject(object, input, Load)) return 0;
    const std::string first = Save(std::move(object));
    if (first.empty()) return 0;
    const std::string text = Save(Load(first)); // bytes that are no text are gone now, and no longer order a map
    Require(!text.empty() && Save(Load(text)) == text && Save(LoadByTheGeneralRoad(text)) == text);
    return 0;
}
