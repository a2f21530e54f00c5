/*
 * Runs a small tree of passing and failing tests through the test runner and checks its totals,
 * report text and exit codes. The inner tests have known outcomes: two pass, and three fail by a
 * check, a standard exception and a thrown number. They share counters with the outer tests, which
 * have to be reset before a run. The fixture registers the tree anew each time, because the
 * registry keeps its entries between tests.
 */
#include <UlvoUnitTesting/TestRegistry.h>
#include <UlvoUnitTesting/TestRunner.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <qelcore/Threads.h>
#include <sstream>
#include <stdexcept>

namespace {

using testing::HasSubstr;
using Ulvo::TestContext;
using Ulvo::TestPtr;

int sLateCalls = 0, sCheckLine = 0;

struct RazorTests { // each run must get an object of its own
    int state = 0;
    void Test_Good(TestContext&)
    {
        // Holds only for a fresh object; one kept from an earlier run would count to 2.
        ULVO_CHECK(++state == 1);
        // The call queues another one, so the runner has to pump until nothing is left before it
        // starts the next test. AfterGood fails if it pumps too little.
        qelcore::threads::AsyncCallFromMainThread(
            [] { qelcore::threads::AsyncCallFromMainThread([] { ++sLateCalls; }); });
    }
    void Test_AfterGood(TestContext&) { ULVO_CHECK(sLateCalls == 1); }
    void Test_Check(TestContext& inContext)
    {
        inContext.TraceOut() << u"peak " << 7;
        // The check must stay on the very next line, as the report is compared with this number.
        sCheckLine = __LINE__ + 1;
        ULVO_CHECK(state == 5);
    }
    void Test_Exception(TestContext&) { throw std::out_of_range("clip 9"); }
    // Not derived from std::exception, so the runner has no text to show and must still go on.
    void Test_Number(TestContext&) { throw 4; }
};

TestPtr CreateTree()
{
    auto root = std::make_unique<Ulvo::TestSuite>("cv");
    auto razor = std::make_unique<Ulvo::TestSuite>("razor");
    razor->AddTest("Good", &RazorTests::Test_Good);
    razor->AddTest("AfterGood", &RazorTests::Test_AfterGood);
    root->AddTest(std::move(razor));
    // The name begins with that of the other suite, to show that a path isn't matched as a mere
    // prefix.
    auto bad = std::make_unique<Ulvo::TestSuite>("razorbad");
    bad->AddTest("Check", &RazorTests::Test_Check);
    bad->AddTest("Exception", &RazorTests::Test_Exception);
    bad->AddTest("Number", &RazorTests::Test_Number);
    root->AddTest(std::move(bad));
    return root;
}

TestPtr CreateNothing() { return std::make_unique<Ulvo::TestSuite>("empty"); }

class TestRunner : public testing::Test {
protected:
    TestRunner()
    {
        sLateCalls = 0;
        Ulvo::TestRegistry::RegisterTest(u"cv", CreateNothing);
        Ulvo::TestRegistry::RegisterTest(u"cv", CreateTree); // takes the place of the first
    }
};

TEST_F(TestRunner, GoesOnAfterFailuresAndReportsEach)
{
    std::ostringstream report;
    const Ulvo::TestTotals totals = Ulvo::RunTests(report);
    EXPECT_EQ(totals.passed, 2);
    EXPECT_EQ(totals.failed, 3);
    const std::string text = report.str();
    EXPECT_THAT(text, HasSubstr("FAILED cv/razorbad/Check: state == 5 ("));
    EXPECT_THAT(text, HasSubstr("TestRunnerTest.cpp:" + std::to_string(sCheckLine) + ", void "));
    // What a test traced follows its failure in the report.
    EXPECT_THAT(text, HasSubstr("::Test_Check(Ulvo::TestContext&))\npeak 7\n"));
    EXPECT_THAT(text, HasSubstr("FAILED cv/razorbad/Exception: std::out_of_range: clip 9\n"));
    EXPECT_THAT(text, HasSubstr("FAILED cv/razorbad/Number: unknown exception\n"));
    EXPECT_TRUE(text.ends_with("\n2 passed, 3 failed\n")) << text;
}

TEST_F(TestRunner, PathsMatchWholeNames)
{
    std::ostringstream report;
    // Two, not five: razorbad begins with the same letters but is another name.
    EXPECT_EQ(Ulvo::RunTests(report, "cv/razor").passed, 2);
    EXPECT_EQ(Ulvo::RunTests(report, "cv/razorbad/Number").failed, 1);
    const Ulvo::TestTotals none = Ulvo::RunTests(report, "cv/raz");
    EXPECT_EQ(none.passed + none.failed, 0);
}

TEST_F(TestRunner, ProgramAnswersWithItsExitCode)
{
    const struct {
        std::vector<const char*> arguments;
        int result;
        const char* output;
    } cases[] = {
        {{"cv/razor"}, 0, "2 passed, 0 failed\n"},
        {{"cv/razor/Good", "cv/razor"}, 0, "2 passed, 0 failed\n"},
        {{"--verbose", "cv/razor"}, 0, "cv/razor/Good\ncv/razor/Good: "},
        {{}, 1, "2 passed, 3 failed\n"},
        {{"--list", "cv/razor"}, 0, "cv/razor/Good\ncv/razor/AfterGood\n"},
        {{"cv/razor", "cv/nothing"}, 2, ""},
        {{"--quiet"}, 2, ""},
    };
    for (const auto& [arguments, result, output] : cases) {
        // AfterGood expects exactly one late call, so each run has to start from zero.
        sLateCalls = 0;
        // The first argument is the program's own name, as in main.
        std::vector<const char*> all{"SelfTests"};
        all.insert(all.end(), arguments.begin(), arguments.end());
        testing::internal::CaptureStdout();
        EXPECT_EQ(Ulvo::RunTestProgram(static_cast<int>(all.size()), all.data()), result) << output;
        EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr(output));
    }
    // Replaces the tree by a suite without tests; the fixture registers the tree again for the
    // next test.
    Ulvo::TestRegistry::RegisterTest(u"cv", CreateNothing);
    const char* const program = "SelfTests";
    EXPECT_EQ(Ulvo::RunTestProgram(1, &program), 2); // a run without tests has shown nothing
}

}
