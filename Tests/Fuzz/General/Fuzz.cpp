#include <CV/Core/IProgress.h>
#include <Core/Serializer.h>
#include <Fuzz/Fuzz.h>
#include <Serialization/TestDocument.h>

using namespace TestDocument;

// A document gives no object, a project that can be used, or another object that
// can be saved and comes back the same.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* inData, std::size_t inSize)
{
    const ImmutableString key = ImmutableString::CreateStatic("Project");
    const std::string_view input(reinterpret_cast<const char*>(inData), inSize);
    std::string text = MakeDocument(input), next;
    for (int time = 0; time < 2; ++time) {
        UlvoUnknownRef object = LoadByTheGeneralRoad(text);
        Require(time == 0 || object);
        if (!object || UseIfProject(object, input, LoadByTheGeneralRoad)) break;
        Require(ResultSucceeded(Serializer::SaveObject(object, key, {}, 1, next)));
        Require(time == 0 || next == text);
        text.swap(next);
        BreakCircles();
    }
    BreakCircles();
    return 0;
}
