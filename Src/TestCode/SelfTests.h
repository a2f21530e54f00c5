#pragma once
#include <UlvoUnitTesting/Test.h>

// The self-tests that the library carries: hosts find them in the test registry, as one tree. A suite is a class in a source of its own,
// made anew for each test; the source ends with the suite's function below.
namespace CV {
void RegisterSelfTests();            // once, when the library starts
Ulvo::TestPtr CreateRootTestSuite(); // a new tree

Ulvo::TestPtr CreateAudioResamplerTests();
Ulvo::TestPtr CreateClipTests();
Ulvo::TestPtr CreateCoreTests();
Ulvo::TestPtr CreateProjectTests();
Ulvo::TestPtr CreateTimecodeTests();
Ulvo::TestPtr CreateUndoTests();
Ulvo::TestPtr CreateUtilitiesTests();
Ulvo::TestPtr CreateXMLTests();
}
