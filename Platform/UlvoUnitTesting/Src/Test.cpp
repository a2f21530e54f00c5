/*
 * Walks a tree of tests with a visitor and reports a failed condition by throwing a TestFailure.
 * The first false from the visitor ends the whole walk, so LeaveSuite is reached only when each
 * test of the suite has accepted.
 */
#include <UlvoUnitTesting/Test.h>
#include <qelcore/Debug.h>

namespace Ulvo {

bool TestCaseBase::Accept(TestVisitor& inVisitor) { return inVisitor.VisitTest(*this); }

void TestSuite::AddTest(TestPtr inTest)
{
    QELCORE_REQUIRE(inTest != NULL);
    mTests.push_back(std::move(inTest));
}

bool TestSuite::Accept(TestVisitor& inVisitor)
{
    if (!inVisitor.EnterSuite(*this)) return false;
    for (const TestPtr& test : mTests)
        if (!test->Accept(inVisitor)) return false;
    return inVisitor.LeaveSuite(*this);
}

void ThrowTestFailure(const char* inCondition, const char* inFile, int inLine, const char* inFunction)
{
    TestFailure failure;
    failure.condition = inCondition;
    failure.file = inFile;
    failure.function = inFunction;
    failure.line = inLine;
    throw failure;
}

}
