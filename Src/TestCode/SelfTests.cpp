#include "SelfTests.h"
#include <UlvoUnitTesting/TestRegistry.h>
#include <exception>
#include <span>

namespace CV {
namespace {

struct Child {
    const char* mName;
    Ulvo::TestFactory mCreate;
};

/// Takes the place of a suite that could not be built and fails with the reason, so that the others still run.
class BrokenSuite : public Ulvo::TestCaseBase {
public:
    BrokenSuite(const char* inName, std::exception_ptr inReason) : TestCaseBase(inName), mReason(inReason) {}
    void Run(Ulvo::TestContext&) override { std::rethrow_exception(mReason); }

private:
    std::exception_ptr mReason;
};

Ulvo::TestPtr CreateChild(const Child& inChild)
{
    try {
        return inChild.mCreate();
    } catch (...) {
        return std::make_unique<BrokenSuite>(inChild.mName, std::current_exception());
    }
}

Ulvo::TestPtr CreateContainer(const char* inName, std::span<const Child> inChildren)
{
    auto suite = std::make_unique<Ulvo::TestSuite>(inName);
    for (const Child& child : inChildren) suite->AddTest(CreateChild(child));
    return suite;
}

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
    static constexpr Child kChildren[] = {
        {"audioresampler", CreateAudioResamplerTests},
        {"clip", CreateClipTests},
        {"core", CreateCoreTests},
        {"keyframe", CreateKeyframeTests},
        {"project", CreateProjectTests},
        {"sequence", CreateSequenceTestSuite},
        {"timecode", CreateTimecodeTests},
        {"undo", CreateUndoTests},
        {"utils", CreateUtilitiesTests},
        {"xml", CreateXMLTests},
    };
    return CreateContainer("cv", kChildren);
}

Ulvo::TestPtr CreateSequenceTestSuite()
{
    static constexpr Child kChildren[] = {
        {"core", CreateSequenceCoreTestSuite},
        {"trackgroup", CreateSequenceTrackGroupTestSuite},
        {"track", CreateSequenceTrackTestSuite},
        {"audiotrack", CreateSequenceAudioTrackTestSuite},
        {"trackitem", CreateSequenceTrackItemTestSuite},
        {"razor", CreateSequenceRazorTestSuite},
        {"lift", CreateSequenceLiftTestSuite},
        {"extract", CreateSequenceExtractTestSuite},
        {"queryadd", CreateSequenceQueryAddTestSuite},
        {"overwrite", CreateSequenceOverwriteTestSuite},
        {"insert", CreateSequenceInsertTestSuite},
        {"remove", CreateSequenceRemoveTestSuite},
        {"move", CreateSequenceMoveTestSuite},
        {"selection", CreateSequenceSelectionTestSuite},
        {"querytrim", CreateSequenceQueryTrimTestSuite},
        {"trim", CreateSequenceTrimTestSuite},
        {"queryslip", CreateSequenceQuerySlipTestSuite},
        {"slip", CreateSequenceSlipTestSuite},
        {"queryslide", CreateSequenceQuerySlideTestSuite},
        {"slide", CreateSequenceSlideTestSuite},
        {"queryroll", CreateSequenceQueryRollTestSuite},
        {"roll", CreateSequenceRollTestSuite},
        {"link", CreateSequenceLinkTestSuite},
        {"group", CreateSequenceGroupTestSuite},
        {"transition", CreateTransitionTestSuite},
        {"rippledelete", CreateSequenceRippleDeleteTestSuite},
        {"locktrack", CreateSequenceLockTrackTestSuite},
    };
    return CreateContainer("sequence", kChildren);
}

Ulvo::TestPtr CreateTransitionTestSuite()
{
    static constexpr Child kChildren[] = {
        {"core", CreateSequenceTransitionCoreTestSuite},
        {"queryadd", CreateSequenceTransitionQueryAddTestSuite},
        {"add", CreateSequenceTransitionAddTestSuite},
        {"remove", CreateSequenceTransitionRemoveTestSuite},
        {"querymove", CreateSequenceTransitionQueryMoveTestSuite},
        {"move", CreateSequenceTransitionMoveTestSuite},
        {"razor", CreateSequenceTransitionRazorTestSuite},
    };
    return CreateContainer("transition", kChildren);
}

}
