/*
 * Gathers the registered tests, narrows them to the wanted paths, runs them one after another and
 * reports to a stream. RunTests does this for a caller inside a program, while RunTestProgram
 * reads a command line and answers with an exit code; both build on CollectTests, KeepTests and
 * RunEach. The collected tests are raw pointers into the tree that TestRegistry::CreateTests
 * returned, so that tree has to stay alive until RunEach is done.
 */
#include <UlvoUnitTesting/TestRegistry.h>
#include <UlvoUnitTesting/TestRunner.h>
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cxxabi.h>
#include <iostream>
#include <qelcore/String.h>
#include <qelcore/Threads.h>
#include <span>

namespace Ulvo {

namespace {

struct FoundTest {
    std::string path;
    TestCaseBase* test;
};

// Relies on Accept calling EnterSuite before, and LeaveSuite after, the contents of a suite. mPath
// then holds the names of the suites open at the moment, each followed by a slash, and is empty
// again between two roots.
class TestCollector : public TestVisitor {
public:
    explicit TestCollector(std::vector<FoundTest>& outTests) : mTests(outTests) {}
    bool EnterSuite(TestSuite& inSuite) override
    {
        mPath += inSuite.GetName() + '/';
        return true;
    }
    bool VisitTest(TestCaseBase& inTest) override
    {
        mTests.push_back({mPath + inTest.GetName(), &inTest});
        return true;
    }
    bool LeaveSuite(TestSuite& inSuite) override
    {
        // Takes off exactly what EnterSuite added: leaving Vector with "Math/Vector/" cuts the
        // length to 12 - 6 - 1 = 5, which is "Math/".
        mPath.resize(mPath.size() - inSuite.GetName().size() - 1);
        return true;
    }

private:
    std::vector<FoundTest>& mTests;
    std::string mPath;
};

std::vector<FoundTest> CollectTests(const std::vector<TestPtr>& inRoots)
{
    std::vector<FoundTest> found;
    TestCollector collector(found);
    for (const TestPtr& root : inRoots) root->Accept(collector);
    return found;
}

// Matches whole names: "Math/Vec" doesn't take in "Math/Vector/Add", because a 't' follows it and
// not a slash, but "Math/Vector" does. An empty path takes in every test.
bool IsAtOrBelow(std::string_view inTest, std::string_view inPath)
{
    return inPath.empty() ||
           (inTest.starts_with(inPath) && (inTest.size() == inPath.size() || inTest[inPath.size()] == '/'));
}

void KeepTests(std::vector<FoundTest>& ioTests, const std::vector<std::string_view>& inPaths)
{
    // An empty list of paths would erase every test, since none_of holds for it. RunTestProgram
    // therefore skips the call when no path was given.
    std::erase_if(ioTests, [&](const FoundTest& inTest) {
        return std::none_of(inPaths.begin(), inPaths.end(),
                            [&](std::string_view inPath) { return IsAtOrBelow(inTest.path, inPath); });
    });
}

std::string GetTypeName(const std::exception& inException)
{
    // The readable name is allocated with malloc, hence std::free, and is null if the conversion
    // fails; the raw name serves then. The string takes its copy before the buffer is freed.
    char* readable = abi::__cxa_demangle(typeid(inException).name(), nullptr, nullptr, nullptr);
    const std::string name = readable ? readable : typeid(inException).name();
    std::free(readable);
    return name;
}

// Answers what went wrong; nothing when the test has passed.
std::string RunTest(TestCaseBase& inTest, TestContext& inContext)
{
    try {
        inTest.Run(inContext);
        return {};
    } catch (const TestFailure& failure) {
        return failure.condition + " (" + failure.file + ':' + std::to_string(failure.line) + ", " + failure.function +
               ')';
    } catch (const std::exception& exception) {
        // The colon is there even if what() is empty, so a failure never yields the empty string
        // that stands for a pass.
        return GetTypeName(exception) + ": " + exception.what();
    } catch (...) {
        return "unknown exception";
    }
}

TestTotals RunEach(std::ostream& ioReport, std::span<const FoundTest> inTests, bool inVerbose)
{
    TestTotals totals;
    for (const auto& [path, test] : inTests) {
        if (inVerbose) ioReport << path << std::endl; // written out before the test can crash
        // A fresh stream for each test keeps its trace out of the report on the next one.
        qelcore::oUTF16StringStream trace;
        TestContext context(trace);
        const auto start = std::chrono::steady_clock::now();
        const std::string failure = RunTest(*test, context);
        const std::chrono::duration<double, std::milli> duration = std::chrono::steady_clock::now() - start;

        ++(failure.empty() ? totals.passed : totals.failed);
        if (!failure.empty()) ioReport << "FAILED " << path << ": " << failure << '\n';
        if (inVerbose)
            ioReport << path << ": "
                     << qelcore::utility::UTF16to8(qelcore::utility::NumberToString(duration.count(), 1)) << " ms\n";
        if ((inVerbose || !failure.empty()) && !trace.str().empty()) {
            ioReport << qelcore::utility::UTF16to8(trace.str());
            if (trace.str().back() != u'\n') ioReport << '\n';
        }
        while (qelcore::threads::PumpMainThread() != 0) continue; // no test hears messages of the one before
    }
    ioReport << totals.passed << " passed, " << totals.failed << " failed" << std::endl;
    return totals;
}

}

TestTotals RunTests(std::ostream& ioReport, std::string_view inPath, bool inVerbose)
{
    const std::vector<TestPtr> roots = TestRegistry::CreateTests();
    std::vector<FoundTest> tests = CollectTests(roots);
    KeepTests(tests, {inPath});
    return RunEach(ioReport, tests, inVerbose);
}

int RunTestProgram(int inArgumentCount, const char* const* inArguments)
{
    // kNothingRun also covers an unknown argument and a path that matches no test, so a mistyped
    // call can't look like a success.
    constexpr int kPassed = 0, kFailed = 1, kNothingRun = 2;
    bool list = false, verbose = false;
    std::vector<std::string_view> paths;
    for (int i = 1; i < inArgumentCount; ++i) {
        const std::string_view argument = inArguments[i];
        if (argument == "--list") list = true;
        else if (argument == "--verbose") verbose = true;
        else if (!argument.empty() && argument[0] != '-') paths.push_back(argument);
        else {
            std::cerr << "Unknown argument '" << argument << "'. Known are --list, --verbose and paths of tests.\n";
            return kNothingRun;
        }
    }

    const std::vector<TestPtr> roots = TestRegistry::CreateTests();
    std::vector<FoundTest> tests = CollectTests(roots);
    // Each path has to match by itself before the filtering; a wrong one would otherwise go
    // unnoticed beside a right one.
    for (const std::string_view path : paths) {
        if (std::any_of(tests.begin(), tests.end(),
                        [&](const FoundTest& inTest) { return IsAtOrBelow(inTest.path, path); }))
            continue;
        std::cerr << "No test is named " << path << ".\n";
        return kNothingRun;
    }
    if (!paths.empty()) KeepTests(tests, paths);

    if (list) {
        for (const FoundTest& test : tests) std::cout << test.path << '\n';
        return tests.empty() ? kNothingRun : kPassed;
    }
    const TestTotals totals = RunEach(std::cout, tests, verbose);
    return totals.failed > 0 ? kFailed : totals.passed > 0 ? kPassed : kNothingRun;
}

}
