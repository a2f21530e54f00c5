#include "SelfTests.h"
#include <UlvoUnitTesting/TestRegistry.h>

namespace CV {

void RegisterSelfTests()
{
    static bool sRegistered = false; // guarded by start-up
    if (sRegistered) return;
    Ulvo::TestRegistry::RegisterTest(u"cv", CreateRootTestSuite);
    sRegistered = true;
}

Ulvo::TestPtr CreateRootTestSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("cv");
    suite->AddTest(CreateAudioResamplerTests());
    suite->AddTest(CreateClipTests());
    suite->AddTest(CreateCoreTests());
    suite->AddTest(CreateProjectTests());
    suite->AddTest(CreateTimecodeTests());
    suite->AddTest(CreateUndoTests());
    suite->AddTest(CreateUtilitiesTests());
    suite->AddTest(CreateXMLTests());
    return suite;
}

}
