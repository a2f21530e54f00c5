/*
 * Takes clip project items through a real project: renaming, replacing, deleting, undoing, saving
 * and cloning. Results are read from the printed bin tree, from the messages heard at the root
 * item and from the flags of the test media files. An item and its master clip point at each
 * other, and the tests check that both directions stay in step.
 */
#include "TestMasterClips.h"
#include <Project/TestProject.h>

using namespace CV;

namespace {

// Real master clips in the bins of a real project.
class ClipProjectItemTest : public MasterClipTest {
protected:
    static MasterClipRef MakeMasterClip()
    {
        return MasterClipRef(MasterClipFactory::CreateMasterClip(Open(MakeFile(100, {ZB::kAudioChannelType_Stereo})),
                                                                 qelmediatypes::kTimeDisplay_25Timecode));
    }

    // The root item is asked from mFilm, so mFilm has to be declared before mRoot.
    const IProjectRef mFilm = MakeProject();
    const IProjectItemRef mRoot = mFilm->GetRootProjectItem();
};

TEST_F(ClipProjectItemTest, StandsForItsMasterClip)
{
    const MasterClipRef masterClip = MakeMasterClip(), other = MakeMasterClip();
    const IProjectItemRef bin = MakeBin("Rushes"), item = ProjectItemFactory::CreateClipProjectItem(masterClip);
    Add(mFilm, mRoot, {bin});
    Add(mFilm, bin, {item});
    EXPECT_EQ(masterClip->GetProjectItem(), item);
    // The listeners start after the items are added, so their counts cover just the edits that
    // follow.
    Hears<ProjectItemRenamedMessage> renamed(mRoot);
    Hears<ProjectItemsClipChangedMessage> changed(mRoot);
    IExecutorRef(mFilm)->Execute(IProjectItemActionsRef(item)->CreateRenameItemAction(u"Waves"));
    EXPECT_EQ(GetTree(mRoot), "Rushes(Waves)");
    EXPECT_EQ(renamed.Take().size(), 1u);
    IExecutorRef(mFilm)->Execute(masterClip->CreateSetInPointAction(kMediaType_Any, Seconds(1)));
    EXPECT_EQ(changed.Take().size(), 1u);

    // The tree now shows the name of the new master clip, and the old one no longer has an item.
    // Undo has to restore that link back to the item as well.
    IExecutorRef(mFilm)->Execute(IClipProjectItemRef(item)->CreateReplaceMasterClipAction(other));
    EXPECT_EQ(GetTree(mRoot), "Rushes(Beach)");
    EXPECT_FALSE(masterClip->GetProjectItem());
    IExecutorRef(mFilm)->Undo();
    EXPECT_EQ(masterClip->GetProjectItem(), item);

    // A cloned item gets a master clip of its own, with the same name but separate media.
    const IMasterClipRef copy = IClipProjectItemRef(item->Clone())->GetMasterClip();
    EXPECT_TRUE(copy->GetName() == u"Waves" && !(copy == masterClip));
    EXPECT_NE(MasterClipUtils::GetMedia(copy), MasterClipUtils::GetMedia(masterClip));
}

TEST_F(ClipProjectItemTest, AddedAndDeletedClipsTellTheirMedia)
{
    const auto file = MakeFile(100, {ZB::kAudioChannelType_Stereo});
    // Marks the sound as still to be conformed, so that adding, deleting and undoing the delete
    // can be seen to start, stop and restart the work.
    file->mAudio[0]->mIsConformed = false;
    const IProjectItemRef item = ProjectItemFactory::CreateClipProjectItem(
        MasterClipFactory::CreateMasterClip(Open(file), qelmediatypes::kTimeDisplay_25Timecode));
    Add(mFilm, mRoot, {item});
    EXPECT_TRUE(file->mAudio[0]->mIsConforming);
    Delete(mFilm, {item});
    EXPECT_EQ(GetTree(mRoot), "");
    EXPECT_FALSE(file->mAudio[0]->mIsConforming);
    IExecutorRef(mFilm)->Undo();
    EXPECT_EQ(GetTree(mRoot), "Beach");
    EXPECT_TRUE(file->mAudio[0]->mIsConforming);
}

TEST_F(ClipProjectItemTest, SoundIsConformedInAProjectThatHasNoFileYet)
{
    const auto file = MakeFile(100, {ZB::kAudioChannelType_Stereo});
    file->mAudio[0]->mIsConformed = false;
    // This project is given no path, and conforming has to start all the same.
    const IProjectRef untitled = MakeProject({});
    Add(untitled, untitled->GetRootProjectItem(),
        {ProjectItemFactory::CreateClipProjectItem(
            MasterClipFactory::CreateMasterClip(Open(file), qelmediatypes::kTimeDisplay_25Timecode))});
    EXPECT_TRUE(file->mAudio[0]->mIsConforming);
}

TEST_F(ClipProjectItemTest, IsSavedAndOpenedWithItsMasterClip)
{
    const MasterClipRef masterClip = MakeMasterClip();
    Add(mFilm, mRoot, {ProjectItemFactory::CreateClipProjectItem(masterClip)});
    const UTF16String path = mFolder.GetPath("Film.vqproj");
    mFilm->Save(path, true, {});
    IProjectRef opened;
    ASSERT_EQ(GetCorvel()->LoadProject(path, {}, opened), 0);
    // This pass completes the loaded project before its items are looked at. With the open load
    // type, the video clip keeps the ID it was saved with.
    opened->PostProcessLoad(MakeObject<TestLoadSupport>(kProjectLoadType_Open, opened), {});
    const IProjectItemRef item = GetItems(opened->GetRootProjectItem()).at(0);
    const MasterClipRef loaded(IClipProjectItemRef(item)->GetMasterClip());
    EXPECT_EQ(loaded->GetProjectItem(), item);
    EXPECT_EQ(loaded->GetClip(kMediaType_Video, 0)->GetID(), masterClip->GetClip(kMediaType_Video, 0)->GetID());
    // The clone is taken from the project in memory, not from the one read from disk.
    const MasterClipRef copied(
        IClipProjectItemRef(GetItems(GetCorvel()->CloneProject(mFilm, {})->GetRootProjectItem()).at(0))
            ->GetMasterClip());
    EXPECT_EQ(copied->GetName(), u"Beach");
}

}
