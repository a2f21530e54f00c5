/*
 * Checks that a compound action runs, undoes and redoes its children as one action, refuses to
 * contain itself and can be made by class ID. Append steps edit a shared string, so the text shows
 * which steps ran and in what order, while the progress object records its calls as strings to
 * compare. The first test keeps executing the same compound as children are added, so each stage
 * depends on the text left by the one before.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IProgress.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/CreatableClass.h>
#include <Core/Executor.h>
#include <UlvoFoundation/ClassFactory.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;
using testing::ElementsAre;

namespace {
struct Append {
    std::string* mText;
    char mLetter;
    void Commit(const ITransactionRef& inTransaction) { AddStep(inTransaction, *this); }
    void Do()
    {
        // Throws before appending, so a failed step leaves no letter of its own to undo.
        if (mLetter == '!') throw std::runtime_error("!");
        *mText += mLetter;
    }
    // Removes whichever letter is last, so steps must be undone in reverse order.
    void Undo() { mText->pop_back(); }
};

class Progress : public IProgress {
    ULVO_OBJECT(Progress, IProgress)
public:
    void StartRange(SInt64 inParentSteps, SInt64 inSteps) override
    {
        mCalls.push_back("start " + std::to_string(inParentSteps) + " " + std::to_string(inSteps));
    }
    bool Advance(SInt64 inSteps) override
    {
        mCalls.push_back("advance " + std::to_string(inSteps));
        return true;
    }
    void EndRange() override { mCalls.push_back("end"); }
    std::vector<std::string> Take() { return std::exchange(mCalls, {}); }

private:
    std::vector<std::string> mCalls;
};
}

TEST(CompoundActionTest, RunsAsOne)
{
    std::string text;
    const IExecutorRef executor(Executor::Create());
    const auto append = [&](char inLetter, bool inNeedsNoDataLock = true) {
        return CreateAction(Append{&text, inLetter}, inNeedsNoDataLock);
    };
    const auto compound = CompoundAction::Create();
    const auto progress = MakeObject<Progress>();
    compound->SetProgress(progress);
    EXPECT_TRUE(compound->IsEmpty());
    EXPECT_TRUE(compound->NeedsNoDataLock());
    executor->Execute(compound);
    // Even an empty compound opens and closes its range, with 0 steps.
    EXPECT_THAT(progress->Take(), ElementsAre("start 1 0", "end"));

    compound->AddAction(append('a'));
    compound->AddAction(CompoundAction::Create({append('b'), append('c')}));
    EXPECT_TRUE(compound->NeedsNoDataLock());
    compound->AddAction(append('d', false));
    EXPECT_FALSE(compound->NeedsNoDataLock());
    executor->Execute(compound);
    EXPECT_EQ(text, "abcd");
    // Four letters but three steps: the nested compound with b and c counts as one child.
    EXPECT_THAT(progress->Take(), ElementsAre("start 1 3", "advance 1", "advance 1", "advance 1", "end"));
    executor->Undo();
    EXPECT_EQ(text, "");
    executor->Redo();
    EXPECT_EQ(text, "abcd");

    compound->AddAction(append('!'));
    EXPECT_THROW(executor->Execute(compound), std::runtime_error);
    // The second run takes the text to "abcdabcd" before '!' throws, so the four new letters must
    // have been rolled back.
    EXPECT_EQ(text, "abcd");
}

TEST(CompoundActionTest, RefusesToHoldItself)
{
    const auto outer = CompoundAction::Create(), inner = CompoundAction::Create();
    outer->AddAction(CompoundAction::Create({inner}));
    // The outer action holds the inner one two levels down, so the check has to look through
    // nested compounds.
    EXPECT_THROW(inner->AddAction(outer), exCantCreateCircularAction);
    EXPECT_THROW(inner->AddAction(inner), exCantCreateCircularAction);
    EXPECT_TRUE(inner->IsEmpty());
    TestReports reports;
    EXPECT_THROW(inner->AddAction({}), Ulvo::NullInterfaceException);
    EXPECT_EQ(reports.Take().size(), 1u);
    outer->AddAction(inner); // twice is fine
}

TEST(CompoundActionTest, HostsCreateIt)
{
    RegisterClasses();
    const ICompoundActionRef compound(Ulvo::CreateClassInstanceRef(kCompoundActionClassID));
    ASSERT_TRUE(compound);
    EXPECT_TRUE(IActionRef(compound));
}
