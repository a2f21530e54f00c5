/*
 * Runs edits while memory allocations fail and checks that each takes effect completely or leaves
 * everything as it was. A test hands ExpectWholeOrNotAtAll a function that makes the action and
 * one that describes the state as text, so a half-done edit shows up as a text that fits neither
 * state. What a description leaves out is not checked, which is why several tests add lookups,
 * usage or names to the tree. Every test runs once for each kind of shortage.
 */
#include "TestHost.h"
#include <CV/Sequence/SequenceFactory.h>
#include <Core/TestMemory.h>
#include <Sequence/ISequencePrivate.h>
#include <algorithm>

namespace {

// Without the order in the bins: an item that is put back goes to the end.
std::string Describe(const CV::IProjectRef& inProject, const CV::IProjectItemRef& inItem)
{
    const CV::INodeRef node(inItem);
    std::string text = Ulvo::MakeStdString(inItem->GetItemPath());
    // The lookup by number is part of the text, so an item that is back in its bin but lost to
    // FindNode counts as a difference.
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

        // Inner is filled, so moving or deleting it has to take x and y along.
        Add(mProject, mRoot, {mFrom, mTo, mFile});
        Add(mProject, mFrom, {mInner});
        Add(mProject, mInner, {MakeFile("x"), MakeFile("y")});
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

TEST_P(ProjectMemoryTest, AProjectIsMadeOrNotAtAll)
{
    bool hasFailed = true;
    // Each round lets a later allocation fail. If making a project takes 10 allocations, numbers 0
    // to 9 fail and number 10 is never reached, which ends the loop. Only bad_alloc is accepted;
    // another exception fails the test.
    for (std::size_t number = 0; hasFailed; ++number) {
        const FailingAllocation failure(number, GetParam());
        try {
            MakeProject();
        } catch (const std::bad_alloc&) {
        }
        // This has to be read before the failure object goes out of scope at the end of the round.
        hasFailed = failure.HasFailed();
    }
}

TEST_P(ProjectMemoryTest, AMoveLosesNothing)
{
    constexpr int kMostChildrenWithoutAnIndex = 32;
    // The loop puts 31 files into the bin. The two moved items make it 32 and then 33, so the
    // limit is crossed in the middle of the move.
    for (int file = 1; file < kMostChildrenWithoutAnIndex; ++file) Add(mProject, mTo, {MakeFile(std::to_string(file))});
    Expect([&] { return mProject->CreateMoveItemsAction(Select({mInner, mFile}), CV::IProjectItemContainerRef(mTo)); });
}

TEST_P(ProjectMemoryTest, ADeletionTakesAllOrNothing)
{
    // The two items lie in different bins, so taking back a half-done deletion has to reach both.
    Expect([&] { return mProject->CreateDeleteItemsAction(Select({mInner, mFile}), true); });
}

TEST_P(ProjectMemoryTest, AnAdditionBringsAllOrNothing)
{
    // The clone of From brings a copy of Inner with its files, so a whole subtree and a single
    // file are added together.
    const CV::ProjectItemList items{mFrom->Clone(), MakeFile("b")};
    Expect([&] { return mProject->CreateAddItemsAction(Select(items), CV::IProjectItemContainerRef(mTo)); });
}

TEST_P(ProjectMemoryTest, ASequenceIsFoundWheneverItsItemIsThere)
{
    const CV::ISequenceRef sequence = CV::SequenceFactory::CreateSequence(
        u"Cut", qelmediatypes::kFrameRate_VideoPAL, {0, 0, 720, 576}, {}, qelmediatypes::kFieldType_Progressive);
    const CV::IProjectItemRef item =
        CV::ProjectItemFactory::CreateClipProjectItem(CV::MasterClipFactory::CreateMasterClip(sequence, {}));
    // The project's list of sequences and the sequence's own mark must change together with the
    // tree, so all three go into one text.
    const auto describe = [&] {
        const bool isFound = mProject->FindSequence(sequence->GetSequenceID()) == sequence;
        return Describe(mProject, mRoot) + (isFound ? ", found" : "") +
               (CV::ISequencePrivateRef(sequence)->IsInUse() ? ", in use" : "");
    };
    const CV::IExecutorRef executor(mProject);
    const CV::IProjectItemContainerRef bin(mTo);
    ExpectWholeOrNotAtAll(
        executor, [&] { return mProject->CreateAddItemsAction(Select({item}), bin); }, describe, GetParam());
    // The item has to be in a bin for this, so it builds on the addition above.
    ExpectWholeOrNotAtAll(
        executor, [&] { return mProject->CreateDeleteItemsAction(Select({item}), false); }, describe, GetParam());
}

TEST_P(ProjectMemoryTest, AMasterClipIsReplacedWhollyOrNotAtAll)
{
    const CV::IClipProjectItemRef item(MakeClipItem(MakeMedia(u"/films/a.mov", TestMediaInfo::CreateFilm(25))));
    Add(mProject, mTo, {CV::IProjectItemRef(item)});
    // The second clip is a copy that takes the place of the first. Describing both catches a
    // replacement where the item already holds the new clip while the old one still knows its
    // item.
    const CV::IMasterClipRef masterClips[] = {item->GetMasterClip(), item->GetMasterClip()->Clone()};
    const auto describe = [&] {
        std::string text;
        for (const CV::IMasterClipRef& masterClip : masterClips) {
            text += item->GetMasterClip() == masterClip ? "held, " : "";
            text += masterClip->GetProjectItem() ? "knows its item, " : "";
            text += CV::INodePrivateRef(masterClip)->GetRootNode() ? "in the project; " : "outside; ";
        }
        return text;
    };
    ExpectWholeOrNotAtAll(
        CV::IExecutorRef(mProject), [&] { return item->CreateReplaceMasterClipAction(masterClips[1]); }, describe,
        GetParam());
}

TEST_P(ProjectMemoryTest, ANameChangesWhollyOrNotAtAll)
{
    const CV::IProjectItemRef item = MakeClipItem(MakeMedia(u"/films/a.mov", TestMediaInfo::CreateFilm(25)));
    Add(mProject, mTo, {item});
    const CV::IMasterClipRef masterClip = CV::IClipProjectItemRef(item)->GetMasterClip();
    // The master clip's name is added to the paths, so a rename that reaches only one of the two
    // is noticed.
    const auto describe = [&] { return Describe(mProject, mRoot) + Ulvo::MakeStdString(masterClip->GetName()); };
    for (const CV::IProjectItemRef& renamed : {mFrom, item}) {
        // The short name comes last, so going from a long name to a short one is covered too.
        for (const char16_t* const name :
             {u"a name that needs memory", u"another name, which needs more of it", u"b"}) {
            const auto rename = [&] { return CV::IProjectItemActionsRef(renamed)->CreateRenameItemAction(name); };
            ExpectWholeOrNotAtAll(CV::IExecutorRef(mProject), rename, describe, GetParam());
        }
    }
}

TEST_P(ProjectMemoryTest, AMediaChangesWhollyOrNotAtAll)
{
    const CV::IMediaRef media = MakeMedia(u"/films/the first take of all.mov", TestMediaInfo::CreateVideo(25));
    Add(mProject, mTo, {MakeClipItem(media)});
    // The new file differs in path, title, length and sound, so one action has several things to
    // change and the description looks at each of them.
    const auto other = TestMediaInfo::CreateFilm(50);
    other->mFilePath = u"/films/another take, with a much longer name.mov";
    other->mTitle = u"Another take, with sound";
    const auto describe = [&] {
        const CV::IMediaStreamRef video = media->GetStream(CV::kMediaType_Video);
        return Ulvo::MakeStdString(media->GetFilePath() + media->GetTitle()) + (media->IsOffline() ? ", offline" : "") +
               (video->GetSource() ? ", plays" : "") +
               (media->HasStream(CV::kMediaType_Audio) ? ", with sound, " : ", ") +
               std::to_string(video->GetDuration().GetTicks());
    };
    const CV::IExecutorRef executor(mProject);
    ExpectWholeOrNotAtAll(
        executor, [&] { return media->CreateSetMediaInfoAction(other, {}); }, describe, GetParam());
    // This starts from the media as the change above left it.
    ExpectWholeOrNotAtAll(
        executor, [&] { return media->CreateSetOfflineAction(CV::kMediaOffline_UserRequest); }, describe, GetParam());
}

// With a lasting shortage the way back has to manage without new memory too, while a single
// failure lets later allocations succeed.
INSTANTIATE_TEST_SUITE_P(, ProjectMemoryTest, testing::Values(Shortage::kOnce, Shortage::kLasting));
