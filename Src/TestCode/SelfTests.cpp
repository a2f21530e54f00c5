#include "SelfTests.h"
#include <UlvoUnitTesting/TestRegistry.h>
#include <span>

namespace CV {
namespace {

class WrittenTest : public Ulvo::TestCaseBase {
public:
    WrittenTest(const char* inName, TestRun inRun) : TestCaseBase(inName), mRun(std::move(inRun)) {}
    void Run(Ulvo::TestContext& inContext) override { mRun(inContext); }

private:
    TestRun mRun;
};

Ulvo::TestPtr CreateContainer(const char* inName, std::span<const Ulvo::TestFactory> inChildren)
{
    auto suite = std::make_unique<Ulvo::TestSuite>(inName);
    for (const Ulvo::TestFactory createChild : inChildren) suite->AddTest(createChild());
    return suite;
}

}

void AddTest(Ulvo::TestSuite& ioSuite, const char* inName, TestRun inRun)
{
    ioSuite.AddTest(std::make_unique<WrittenTest>(inName, std::move(inRun)));
}

void RegisterSelfTests()
{
    static bool sRegistered = false; // guarded by start-up
    if (sRegistered) return;
    Ulvo::TestRegistry::RegisterTest(u"cv", CreateRootTestSuite);
    sRegistered = true;
}

Ulvo::TestPtr CreateRootTestSuite()
{
    static constexpr Ulvo::TestFactory kChildren[] = {
        CreateAudioResamplerTests, CreateClipTests,     CreateCoreTests, CreateKeyframeTests,  CreateProjectTests,
        CreateSequenceTestSuite,   CreateTimecodeTests, CreateUndoTests, CreateUtilitiesTests, CreateXMLTests,
    };
    return CreateContainer("cv", kChildren);
}

Ulvo::TestPtr CreateSequenceTestSuite()
{
    static constexpr Ulvo::TestFactory kChildren[] = {
        CreateSequenceCoreTestSuite,       CreateSequenceTrackGroupTestSuite,   CreateSequenceTrackTestSuite,
        CreateSequenceAudioTrackTestSuite, CreateSequenceTrackItemTestSuite,    CreateSequenceRazorTestSuite,
        CreateSequenceLiftTestSuite,       CreateSequenceExtractTestSuite,      CreateSequenceQueryAddTestSuite,
        CreateSequenceOverwriteTestSuite,  CreateSequenceInsertTestSuite,       CreateSequenceRemoveTestSuite,
        CreateSequenceMoveTestSuite,       CreateSequenceSelectionTestSuite,    CreateSequenceQueryTrimTestSuite,
        CreateSequenceTrimTestSuite,       CreateSequenceQuerySlipTestSuite,    CreateSequenceSlipTestSuite,
        CreateSequenceQuerySlideTestSuite, CreateSequenceSlideTestSuite,        CreateSequenceQueryRollTestSuite,
        CreateSequenceRollTestSuite,       CreateSequenceLinkTestSuite,         CreateSequenceGroupTestSuite,
        CreateTransitionTestSuite,         CreateSequenceRippleDeleteTestSuite, CreateSequenceLockTrackTestSuite,
    };
    return CreateContainer("sequence", kChildren);
}

Ulvo::TestPtr CreateTransitionTestSuite()
{
    static constexpr Ulvo::TestFactory kChildren[] = {
        CreateSequenceTransitionCoreTestSuite,      CreateSequenceTransitionQueryAddTestSuite,
        CreateSequenceTransitionAddTestSuite,       CreateSequenceTransitionRemoveTestSuite,
        CreateSequenceTransitionQueryMoveTestSuite, CreateSequenceTransitionMoveTestSuite,
        CreateSequenceTransitionRazorTestSuite,
    };
    return CreateContainer("transition", kChildren);
}

}
