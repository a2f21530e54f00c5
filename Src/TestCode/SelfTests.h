#pragma once
#include <UlvoUnitTesting/Test.h>
#include <functional>
#include <initializer_list>

/// The self-tests that the library carries: hosts find them in the test registry, as one tree. Each suite is made by a
/// function below.
namespace CV {
using TestRun = std::function<void(Ulvo::TestContext&)>;
void AddTest(Ulvo::TestSuite& ioSuite, const char* inName, TestRun inRun);

/// One test for each case, in their order. A case has its test's name in mName.
template <class Case>
std::unique_ptr<Ulvo::TestSuite> MakeSuite(const char* inName, std::initializer_list<Case> inCases,
                                           void (*inRunCase)(const Case&))
{
    auto suite = std::make_unique<Ulvo::TestSuite>(inName);
    for (const Case& each : inCases)
        AddTest(*suite, each.mName, [inRunCase, each](Ulvo::TestContext&) { inRunCase(each); });
    return suite;
}

/// Only the first call in a process registers.
void RegisterSelfTests();
/// A new tree for each call.
Ulvo::TestPtr CreateRootTestSuite();

// The suites of the root
Ulvo::TestPtr CreateAudioResamplerTests();
Ulvo::TestPtr CreateClipTests();
Ulvo::TestPtr CreateCoreTests();
Ulvo::TestPtr CreateKeyframeTests();
Ulvo::TestPtr CreateProjectTests();
Ulvo::TestPtr CreateSequenceTestSuite();
Ulvo::TestPtr CreateTimecodeTests();
Ulvo::TestPtr CreateUndoTests();
Ulvo::TestPtr CreateUtilitiesTests();
Ulvo::TestPtr CreateXMLTests();

// The suites of "sequence"
Ulvo::TestPtr CreateSequenceCoreTestSuite();
Ulvo::TestPtr CreateSequenceTrackGroupTestSuite();
Ulvo::TestPtr CreateSequenceTrackTestSuite();
Ulvo::TestPtr CreateSequenceAudioTrackTestSuite();
Ulvo::TestPtr CreateSequenceTrackItemTestSuite();
Ulvo::TestPtr CreateSequenceRazorTestSuite();
Ulvo::TestPtr CreateSequenceLiftTestSuite();
Ulvo::TestPtr CreateSequenceExtractTestSuite();
Ulvo::TestPtr CreateSequenceQueryAddTestSuite();
Ulvo::TestPtr CreateSequenceOverwriteTestSuite();
Ulvo::TestPtr CreateSequenceInsertTestSuite();
Ulvo::TestPtr CreateSequenceRemoveTestSuite();
Ulvo::TestPtr CreateSequenceMoveTestSuite();
Ulvo::TestPtr CreateSequenceSelectionTestSuite();
Ulvo::TestPtr CreateSequenceQueryTrimTestSuite();
Ulvo::TestPtr CreateSequenceTrimTestSuite();
Ulvo::TestPtr CreateSequenceQuerySlipTestSuite();
Ulvo::TestPtr CreateSequenceSlipTestSuite();
Ulvo::TestPtr CreateSequenceQuerySlideTestSuite();
Ulvo::TestPtr CreateSequenceSlideTestSuite();
Ulvo::TestPtr CreateSequenceQueryRollTestSuite();
Ulvo::TestPtr CreateSequenceRollTestSuite();
Ulvo::TestPtr CreateSequenceLinkTestSuite();
Ulvo::TestPtr CreateSequenceGroupTestSuite();
Ulvo::TestPtr CreateTransitionTestSuite();
Ulvo::TestPtr CreateSequenceRippleDeleteTestSuite();
Ulvo::TestPtr CreateSequenceLockTrackTestSuite();

// The suites of "transition"
Ulvo::TestPtr CreateSequenceTransitionCoreTestSuite();
Ulvo::TestPtr CreateSequenceTransitionQueryAddTestSuite();
Ulvo::TestPtr CreateSequenceTransitionAddTestSuite();
Ulvo::TestPtr CreateSequenceTransitionRemoveTestSuite();
Ulvo::TestPtr CreateSequenceTransitionQueryMoveTestSuite();
Ulvo::TestPtr CreateSequenceTransitionMoveTestSuite();
Ulvo::TestPtr CreateSequenceTransitionRazorTestSuite();
}
