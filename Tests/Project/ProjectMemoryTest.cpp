#include "TestProject.h"
#include <Core/TestMemory.h>
#include <algorithm>

namespace {

// Without the order in the bins: an item that is put back goes to the end.
std::string Describe(const CV::IProjectRef& inProject, const CV::IProjectItemRef& inItem)
{
    const CV::INodeRef node(inItem);
    std::string text = Ulvo::MakeStdString(inItem->GetItemPath());
    if (inProject->FindNode(node->GetID()) != node) text += " (not found by its number)";
    if (!CV::IProjectItemContainerRef(inItem)) return text;
    std::vector<std::string> items;
    for (const CV::IProjectItemRef& item : GetItems(inItem)) items.push_back(Describe(inProject, item));
    std::ranges::sort(items);
    for (const std::string& item : items) text += '\n' + item;
    return text;
}

struct ProjectMemoryTest : testing::TestWithParam<Shortage> {
    ProjectMemoryTest()
    {
        constexpr int kMoreThanAreSearched = 40;
        Add(mProject, mRoot, {mFrom, mTo, mFile});
        Add(mProject, mFrom, {mInner});
        for (int file = 0; file < kMoreThanAreSearched; ++file) Add(mProject, mInner, {MakeFile(std::to_string(file))});
    }
    void Expect(const std::function<CV::IActionRef()>& inMakeAction)
    {
        ExpectWholeOrNotAtAll(
            CV::IExecutorRef(mProject), inMakeAction, [&] { return Describe(mProject, mRoot); }, GetParam());
    }
    StartedLibrary mLibrary;
    const CV::IProjectRef mProject = MakeProject();
    const CV::IProjectItemRef mRoot = mProject->GetRootProjectItem();
    const CV::IProjectItemRef mFrom = MakeBin("From"), mTo = MakeBin("To"), mInner = MakeBin("Inner"),
                              mFile = MakeFile("a");
};

}

TEST_P(ProjectMemoryTest, AMoveLosesNothing)
{
    Expect([&] { return mProject->CreateMoveItemsAction(Select({mInner, mFile}), CV::IProjectItemContainerRef(mTo)); });
}

TEST_P(ProjectMemoryTest, ADeletionTakesAllOrNothing)
{
    Expect([&] { return mProject->CreateDeleteItemsAction(Select({mInner, mFile}), true); });
}

TEST_P(ProjectMemoryTest, AnAdditionBringsAllOrNothing)
{
    const CV::ProjectItemList items{mFrom->Clone(), MakeFile("b")};
    Expect([&] { return mProject->CreateAddItemsAction(Select(items), CV::IProjectItemContainerRef(mTo)); });
}

INSTANTIATE_TEST_SUITE_P(, ProjectMemoryTest, testing::Values(Shortage::kOnce, Shortage::kLasting));
