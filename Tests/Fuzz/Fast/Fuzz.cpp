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
    const Result result = ProjectLoader::LoadProject(Ulvo::MakeString("/proc/self/fd/" + std::to_string(file)), {}, object);
    ::close(file);
    Require(ResultSucceeded(result) == bool(object));
    return object;
}

// A document either gives no object, or one that can be saved and comes back the same, on both roads.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* inData, std::size_t inSize)
{
    const ImmutableString key = ImmutableString::CreateStatic("Project");
    UlvoUnknownRef object = Load(std::string(reinterpret_cast<const char*>(inData), inSize));
    std::string text, again;
    if (object && ResultSucceeded(Serializer::SaveObject(object, key, {}, 1, text))) {
        object.Clear();
        BreakCircles();
        object = Load(text);
        Require(bool(object) && ResultSucceeded(Serializer::SaveObject(object, key, {}, 1, again)) && again == text);
        object.Clear();
        BreakCircles();
        Require(ResultSucceeded(Serializer::LoadObject(text, key, {}, object)) && ResultSucceeded(Serializer::SaveObject(object, key, {}, 1, again)) && again == text);
    }
    object.Clear();
    BreakCircles();
    return 0;
}
