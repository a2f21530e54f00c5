/*
 * Drives a project's bin tree through random edits chosen by a seed, and checks two promises. One
 * is that undoing and redoing a long history gives back the same saved text; the other is that
 * structure messages alone are enough to follow the tree. EditAtRandom feeds both tests and works
 * on the tree as it stands, so each edit depends on all earlier ones. The first test compares
 * documents after putting the bins back in their recorded order, the second compares a ShownTree
 * fed by messages with one freshly read from the tree.
 */
#include "TestProject.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Core/IProperties.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>
#include <Project/ProjectItem.h>
#include <Project/ProjectItemContainer.h>
#include <algorithm>
#include <random>

using namespace CV;

namespace {

// Long random series of edits to one bin tree, and what its documents say after undo and redo.
class ProjectHistoryTest : public testing::TestWithParam<int> {
protected:
    std::string GetText() // without the counters that hand out numbers
    {
        std::string text;
        EXPECT_TRUE(ResultSucceeded(mProject->Save({}, text)));
        // Only the digits go and the tags stay: "<NextID>57<" becomes "<NextID><". The counters
        // needn't return to their old values on undo, so they would spoil the comparison.
        for (const std::string counter : {"<NextID>", "<NextSequenceID>"}) {
            const std::size_t start = text.find(counter) + counter.size();
            text.erase(start, text.find('<', start) - start);
        }
        return text;
    }

    static IProjectItemRef MakeClip(const std::string& inName)
    {
        const auto file = TestMediaInfo::CreateFilm(100);
        file->mFilePath = u"/films/" + (file->mTitle = Ulvo::MakeString(inName));
        const IMediaRef media(Media::CreateFromMediaInfo(file, {}, {}, {}));
        return ProjectItemFactory::CreateClipProjectItem(
            MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_25Timecode));
    }

    std::size_t GetRandom(std::size_t inCount)
    {
        // Both ends of the distribution are included, hence the minus one. The count must be at
        // least 1, as 0 would wrap around to the largest number.
        return std::uniform_int_distribution<std::size_t>(0, inCount - 1)(mRandom);
    }

    ProjectItemList CollectItems(const IProjectItemRef& inBin) const // the bin and all in it
    {
        // The bin itself comes first; EditAtRandom relies on this when it drops the root from the
        // items to edit.
        ProjectItemList all{inBin};
        if (IProjectItemContainerRef(inBin))
            for (const IProjectItemRef& item : GetItems(inBin))
                for (const IProjectItemRef& inner : CollectItems(item)) all.push_back(inner);
        return all;
    }

    void EditAtRandom()
    {
        ProjectItemList items = CollectItems(mRoot), bins, some;
        // The bins are gathered before the root is dropped, so there is at least one to pick from
        // even when the tree is empty.
        for (const IProjectItemRef& item : items)
            if (IProjectItemContainerRef(item)) bins.push_back(item);
        items.erase(items.begin());
        std::shuffle(items.begin(), items.end(), mRandom);
        some.assign(items.begin(), items.begin() + std::min(items.size(), 1 + GetRandom(5)));
        const IProjectItemRef bin = bins[GetRandom(bins.size())], item = some.empty() ? nullptr : some.front();
        const std::string name = std::to_string(++mNames);
        SInt32 whyNot = 0;
        // Without an item only case 0 can come up, since the cases from 2 on need one. Otherwise
        // additions of new items and moves each get two chances in eight, and the rest one.
        switch (GetRandom(item ? 8 : 1)) {
        case 0:
        case 1: return Add(mProject, bin, {MakeFile(name), MakeBin(name + " bin"), MakeClip(name + " clip")});
        case 2: return Add(mProject, bin, {item->Clone()});
        case 3:
        case 4:
            // A random pick may ask for a bin to go into itself or into its own contents. Such a
            // move is skipped and leaves no entry in the history.
            if (mProject->QueryMoveItems(Select(some), IProjectItemContainerRef(bin), whyNot))
                Move(mProject, bin, some);
            return;
        case 5: return Delete(mProject, some);
        case 6:
            IExecutorRef(mProject)->Execute(
                IProjectItemActionsRef(item)->CreateRenameItemAction(Ulvo::MakeString(name)));
            return;
        case 7:
            IExecutorRef(mProject)->Execute(
                IPropertyActionsRef(item)->CreateSetValueAction(ImmutableString::CreateStatic("Label"), name.size()));
            return;
        }
    }

    using Order = std::vector<std::pair<IProjectItemRef, ProjectItemList>>;
    Order GetOrder() const
    {
        Order order;
        for (const IProjectItemRef& item : CollectItems(mRoot))
            if (IProjectItemContainerRef(item)) order.emplace_back(item, GetItems(item));
        return order;
    }
    static void Arrange(const Order& inOrder) // what undo puts back into a bin stands at its end
    {
        for (const auto& [bin, items] : inOrder) {
            // These calls bypass the executor, so arranging leaves the undo and redo history
            // alone. Each bin must hold just the items recorded for it, as it does once everything
            // is undone.
            const ProjectItemContainerRef container(bin);
            container->RemoveItems(items);
            container->InsertItems(items);
        }
    }

    // Members are built in this order and destroyed in reverse: the project needs a started
    // library, the root needs the project, and the library goes last.
    StartedLibrary mLibrary;
    IProjectRef mProject = MakeProject();
    IProjectItemRef mRoot = mProject->GetRootProjectItem();
    std::mt19937 mRandom{static_cast<UInt32>(GetParam())};
    int mNames = 0;
};

TEST_P(ProjectHistoryTest, UndoAndRedoOfEverythingGiveBackTheDocuments)
{
    const IExecutorRef executor(mProject);
    for (int edit = 0; edit < 20; ++edit) EditAtRandom();
    // The first 20 edits only make a starting tree. Their history is dropped, so that undoing
    // everything ends at this tree and not at an empty one.
    executor->Clear();
    // The depth must exceed the 300 edits that follow, or the oldest would fall out and the start
    // could not be reached.
    executor->GetUndoStack()->SetMaxUndoDepth(1000);
    const std::string before = GetText();
    const Order order = GetOrder();
    for (int edit = 0; edit < 300; ++edit) EditAtRandom();
    const std::string after = GetText();
    const UInt32 count = executor->GetUndoableActionCount();
    // Skipped moves keep the count below the number of edits; the bound makes sure that enough
    // real ones remain.
    ASSERT_GT(count, 200u);
    // Rounds 0 and 2 go step by step, round 1 in one call, and the last shows that the history
    // still works after the big jump.
    for (int round = 0; round < 3; ++round) {
        if (round == 1) executor->Undo(count);
        else
            while (executor->CanUndo()) executor->Undo();
        // Redo replays the edits from this restored order, so its result needs no arranging.
        Arrange(order);
        EXPECT_TRUE(GetText() == before) << GetTree(mRoot);
        if (round == 1) executor->Redo(count);
        else
            while (executor->CanRedo()) executor->Redo();
        EXPECT_TRUE(GetText() == after) << GetTree(mRoot);
    }
}

/// What a host shows of the bins, by their messages alone.
class ShownTree : public Ulvo::Listener {
public:
    explicit ShownTree(const IProjectItemRef& inRoot)
    {
        Show(inRoot);
        Ulvo::StationUtils::AddListener(INotificationRef(inRoot)->GetStationID(), *this);
    }
    ~ShownTree() override { StopListening(); }
    void OnMessage(const Message& inMessage) override
    {
        const auto* const changed = MessageCast<ProjectStructureChangedMessage>(inMessage);
        if (!changed) return;
        // Removals must come first. A moved item is in both lists, and dropping a bin after
        // showing it again would lose its contents.
        for (const auto& [item, bin] : changed->mRemoved) {
            EXPECT_TRUE(mItems[bin].erase(item)) << Ulvo::MakeStdString(item->GetName());
            Drop(item);
        }
        for (const auto& [item, bin] : changed->mAdded) {
            EXPECT_TRUE(mItems[bin].insert(item).second) << Ulvo::MakeStdString(item->GetName());
            Show(item);
        }
    }

    using Items = std::map<IProjectItemRef, std::set<IProjectItemRef>>; // by bin
    Items mItems;

private:
    void Show(const IProjectItemRef& inItem)
    {
        if (!IProjectItemContainerRef(inItem)) return;
        const ProjectItemList items = GetItems(inItem);
        // An empty bin gets an entry too, so a bin missing from one map makes the maps differ.
        mItems[inItem].insert(items.begin(), items.end());
        for (const IProjectItemRef& item : items) Show(item);
    }
    void Drop(const IProjectItemRef& inItem)
    {
        // Taking the entry out first keeps the set alive during the recursion. Nested bins have
        // entries of their own, which would otherwise stay behind as strays.
        const auto bin = mItems.extract(inItem);
        if (!bin) return;
        for (const IProjectItemRef& item : bin.mapped()) Drop(item);
    }
};

TEST_P(ProjectHistoryTest, AListKeptByTheMessagesIsTheTree)
{
    const IExecutorRef executor(mProject);
    ShownTree shown(mRoot);
    for (int step = 0; step < 500 && !HasFailure(); ++step) {
        // An undo takes back at most 8 steps, so the history can grow over the 500 steps.
        const UInt32 undoable = std::min(executor->GetUndoableActionCount(), 8u);
        const UInt32 redoable = executor->GetRedoableActionCount();
        const std::size_t choice = GetRandom(4);
        if (choice == 0 && undoable != 0) executor->Undo(1 + static_cast<UInt32>(GetRandom(undoable)));
        else if (choice == 1 && redoable != 0) executor->Redo(1 + static_cast<UInt32>(GetRandom(redoable)));
        else EditAtRandom();
        // All messages must arrive before the next edit. Show reads the contents of an added bin
        // from the live tree, so a late message could report an item that is already listed.
        while (qelcore::threads::PumpMainThread() != 0) {
        }
        EXPECT_EQ(shown.mItems, ShownTree(mRoot).mItems) << "step " << step;
    }
}
INSTANTIATE_TEST_SUITE_P(Seeds, ProjectHistoryTest, testing::Range(1, 9));

}
