/*
 * Follows sequences, node numbers and sound conforming as clip items enter and leave projects.
 * Items reach their sequence through a master clip and its contents, and adding or deleting them
 * runs through the project's executor, so undo and redo have to restore numbers and uses as well.
 * The fixture shares one sequence among the items it makes, which lets the tests tell the number
 * of uses from the number of sequences. Further tests move it between projects and take a clip off
 * a timeline.
 */
#include "TestHost.h"
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <CV/Core/INode.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Clip/MasterClip.h>
#include <Clip/TestSequenceContent.h>
#include <Content/IContentPrivate.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>
#include <TestCode/SequenceTestUtils.h>

using namespace CV;

namespace {

// Clip items take the sequences that they play into their project, and out of it.
class ProjectClipsTest : public testing::Test {
protected:
    IProjectItemRef MakeItem() const
    {
        // Every call makes new contents and a new master clip around the same sequence, so two
        // items are two uses of one sequence.
        const std::vector<IContentRef> contents{MakeObject<TestSequenceContent>(mSequence, kMediaType_Video),
                                                MakeObject<TestSequenceContent>(mSequence, kMediaType_Audio)};
        return ProjectItemFactory::CreateClipProjectItem(MasterClip::Create(u"Cut", contents));
    }
    // A number of 0 stands for a sequence that no project plays. The list has an entry for each
    // use, so two items that play the one sequence give 2.
    void ExpectSequence(UInt32 inSequenceID, std::size_t inUses) const
    {
        EXPECT_EQ(mSequence->GetSequenceID(), inSequenceID);
        EXPECT_EQ(mSequence->IsInUse(), inSequenceID != 0);
        EXPECT_EQ(bool(mProject->FindSequence(1)), inSequenceID != 0);
        std::vector<ISequenceRef> sequences;
        mProject->GetSequences(sequences);
        EXPECT_EQ(sequences.size(), inUses);
    }

    // Declared first so that the library starts before the project is made and is still there when
    // the project is released.
    StartedLibrary mLibrary;
    IProjectRef mProject = MakeProject();
    IExecutorRef mExecutor{mProject};
    IProjectItemRef mRoot = mProject->GetRootProjectItem();
    const InterfaceRef<TestNamedSequence> mSequence = MakeObject<TestNamedSequence>();
};

TEST_F(ProjectClipsTest, SequencesComeAndGoWithTheItemsThatPlayThem)
{
    const IProjectItemRef bin = MakeBin("A"), item = MakeItem(), another = MakeItem();
    // The bin is filled before it is in the project, so the item's sequence has to be found when
    // the bin is added. The first undo below takes back adding the bin, not this step.
    mExecutor->Execute(IProjectItemContainerActionsRef(bin)->CreateAddItemAction(item));
    Add(mProject, mRoot, {bin}); // with all that is in it
    ExpectSequence(1, 1);
    mExecutor->Undo();
    ExpectSequence(0, 0);
    mExecutor->Redo();
    ExpectSequence(1, 1);
    Add(mProject, mRoot, {another});
    ExpectSequence(1, 2);
    Delete(mProject, {another, bin});
    ExpectSequence(0, 0);
    mExecutor->Undo();
    ExpectSequence(1, 2);
    Delete(mProject, {another});
    ExpectSequence(1, 1); // the item in the bin plays it still
    Delete(mProject, {bin});
    ExpectSequence(0, 0);
    // Takes back both deletions, of the bin and of the other item, which restores two uses under
    // the old number.
    mExecutor->Undo(2);
    ExpectSequence(1, 2);
}

TEST_F(ProjectClipsTest, ASequenceLeavesWithTheMasterClipThatPlaysIt)
{
    const IProjectItemRef item = MakeItem();
    Add(mProject, mRoot, {item});
    const auto other = MakeObject<TestNamedSequence>();
    const std::vector<IContentRef> contents{MakeObject<TestSequenceContent>(other, kMediaType_Video)};
    mExecutor->Execute(
        IClipProjectItemRef(item)->CreateReplaceMasterClipAction(MasterClip::Create(u"Other cut", contents)));
    // The first sequence is out of use, and the one entry left belongs to the other sequence.
    ExpectSequence(0, 1);
    // The newcomer gets 2 and not the number of the sequence that leaves, so undo can give 1 back
    // without a clash.
    EXPECT_EQ(mProject->FindSequence(2), other);
    EXPECT_TRUE(other->IsInUse());
    mExecutor->Undo();
    ExpectSequence(1, 1);
    EXPECT_FALSE(mProject->FindSequence(2));
}

TEST_F(ProjectClipsTest, ASequenceHasOneNumberForAsLongAsAProjectPlaysIt)
{
    IProjectRef others[] = {MakeProject(), MakeProject()};
    const auto addOtherSequence = [](const IProjectRef& inProject) {
        const std::vector<IContentRef> contents{
            MakeObject<TestSequenceContent>(MakeObject<TestNamedSequence>(), kMediaType_Video)};
        Add(inProject, inProject->GetRootProjectItem(),
            {ProjectItemFactory::CreateClipProjectItem(MasterClip::Create(u"Other", contents))});
    };
    // The sequence must be found in a project under the number it has now, and be the very same
    // object.
    const auto isIn = [&](const IProjectRef& inProject) {
        return mSequence->IsInUse() && inProject->FindSequence(mSequence->GetSequenceID()) == mSequence;
    };
    Add(mProject, mRoot, {MakeItem()});
    // Each other project is filled until it has a sequence under the shared one's number, so
    // adding the shared one meets a clash. The sequence added afterwards must not take its number
    // either.
    for (const IProjectRef& other : others) {
        while (!other->FindSequence(mSequence->GetSequenceID())) addOtherSequence(other); // its number is taken there
        Add(other, other->GetRootProjectItem(), {MakeItem()});
        addOtherSequence(other);
    }
    EXPECT_TRUE(isIn(mProject) && isIn(others[0]) && isIn(others[1]));
    mExecutor->Undo();
    EXPECT_TRUE(!isIn(mProject) && isIn(others[0]) && isIn(others[1]));
    mExecutor->Redo();
    // This project is let go with its item still in it, unlike the next one, whose items are
    // deleted first. In both cases the remaining projects must still find the sequence.
    others[0].Clear();
    EXPECT_TRUE(isIn(mProject) && isIn(others[1]));
    Delete(others[1], GetItems(others[1]->GetRootProjectItem()));
    EXPECT_TRUE(isIn(mProject));
    // The last project that plays it gives it up here, and only now does its number return to 0.
    mExecutor->Undo();
    ExpectSequence(0, 0);
    IExecutorRef(others[1])->Undo();
    EXPECT_TRUE(isIn(others[1]));
}

TEST_F(ProjectClipsTest, AddedItemsAreNumberedAnew)
{
    const IProjectItemRef item = MakeItem();
    Add(mProject, mRoot, {item});
    const SInt64 first = INodeRef(item)->GetID();
    Delete(mProject, {item});
    EXPECT_FALSE(mProject->FindNode(first));
    Add(mProject, mRoot, {item});
    const SInt64 second = INodeRef(item)->GetID();
    EXPECT_GT(second, first);
    // Takes back the second add and the deletion, so the item stands under its first number again.
    // Redoing both must bring back the second number and not hand out a third.
    mExecutor->Undo(2);
    EXPECT_EQ(INodeRef(item)->GetID(), first);
    EXPECT_EQ(mProject->FindNode(first), item);
    mExecutor->Redo(2);
    EXPECT_EQ(INodeRef(item)->GetID(), second);
}

TEST_F(ProjectClipsTest, SoundIsConformedForAsLongAsATimelinePlaysIt)
{
    constexpr FrameRate kRate = qelmediatypes::kFrameRate_VideoPAL;
    const auto film = TestMediaInfo::CreateFilm(100);
    // Sound that is already conformed would leave nothing to do, so the flag is cleared before the
    // film is used.
    film->mAudio[0]->mIsConformed = false;
    // A reference, so that later checks read the live state and not a copy from this moment.
    const std::atomic<bool>& isConforming = film->mAudio[0]->mIsConforming;
    const IProjectItemRef item = MakeClipItem(MakeMedia(u"/films/beach.mov", film));
    Add(mProject, mRoot, {item});
    EXPECT_TRUE(isConforming);

    const ISequenceRef sequence = SequenceTestUtils::CreateEmptySequence(1, kRate, qelmediatypes::kFrameRate_Audio48000,
                                                                         ZB::kAudioChannelType_Stereo);
    Add(mProject, mRoot,
        {ProjectItemFactory::CreateClipProjectItem(MasterClipFactory::CreateMasterClip(sequence, {}))});
    const ITrackItemSelectionRef clips = TrackItemSelectionFactory::CreateSelection(
        IClipProjectItemRef(item)->GetMasterClip(), kRate, {}, /*inDetachFromMasterClip=*/false,
        TrackItemSelectionMode::kTrackItemSelectionMode_Clip);
    // Now the sound has two users: the project item and the clip on the timeline.
    mExecutor->Execute(ISequenceEditorRef(sequence)->CreateAddItemsAction(clips, kTime_Zero, 0, 0));

    const auto deleteItem = [&](bool inDeleteChildClips) {
        mExecutor->Execute(mProject->CreateDeleteItemsAction(Select({item}), inDeleteChildClips));
    };
    // Leaves the clip on the timeline, so conforming goes on without the project item. The undo
    // that follows gives the second deletion the same starting point.
    deleteItem(/*inDeleteChildClips=*/false);
    EXPECT_TRUE(isConforming);
    mExecutor->Undo();
    // The clip on the timeline goes as well, so nothing plays the sound and conforming stops until
    // undo brings both back.
    deleteItem(/*inDeleteChildClips=*/true);
    EXPECT_FALSE(isConforming);
    mExecutor->Undo();
    EXPECT_TRUE(isConforming);
}

TEST_F(ProjectClipsTest, ContentsTakeAProxyBeforeTheyAreInAProject)
{
    // Each call makes a separate media, so the content and its proxy do not share one.
    const auto makeMedia = [] {
        return IMediaRef(Media::CreateFromMediaInfo(TestMediaInfo::CreateFilm(100), {}, {}, {}));
    };
    const IContentRef content = CreateMediaContent(kMediaType_Video, makeMedia());
    content->SetProxyMedia(makeMedia());
    EXPECT_TRUE(content->IsProxyEnabled());
}

}
