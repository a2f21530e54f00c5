/*
 * Tests how a sequence lives in a project: it gets a number and counts as in use when its item is
 * added, loses both when the item goes, and keeps its timeline through saving, loading, copying
 * and import. The fixture builds one linked and grouped timeline and adds an item for its film and
 * one for the sequence. Loaded sequences are compared with that timeline through a text
 * description. Loops over kRoads repeat the same steps for the general and the fast way of reading
 * a document.
 */
#include "TestDocuments.h"
#include <CV/Audio/IAudioInputBuffer.h>
#include <CV/Audio/IAudioTrack.h>

using namespace CV;

namespace {

constexpr Guid kPreviewFormat{"11111111-2222-3333-4444-555555555555"};
constexpr const char* kLayout = "0-2 2-4 4-6 T1.5-2.5 Out5-6";

// A project with a master clip, and a sequence of linked and grouped pieces of it.
class SequenceProjectTest : public SequenceDocumentTestBase {
protected:
    SequenceProjectTest()
    {
        Link(mTimeline, "0-2");
        Link(mTimeline, "2-4");
        Group(mTimeline, "2-4 4-6");
        mSequence->SetName(u"Cut");
        mSequence->SetPreviewFormatIdentifier(kPreviewFormat);
        // The sequence gets number 1 with this call; until then its number is 0.
        Add(mProject, mProject->GetRootProjectItem(), {mFilmItem, mSequenceItem});
    }

    static bool IsFirstClipInUse(const ISequenceRef& inSequence)
    {
        return ClipTrackItemRef(TestTimeline(inSequence).GetClip("V0", 0.0))->GetClip()->IsInUse();
    }
    void ExpectSameTimeline(const ISequenceRef& inSequence) const
    {
        // Compares with mSequence as it is now. The layout is checked as well, so that an edit
        // left behind in mSequence doesn't pass unseen.
        EXPECT_EQ(TimelineLayout::Describe(inSequence), TimelineLayout::Describe(mSequence));
        TimelineLayout::CheckTracks(inSequence, kLayout);
        EXPECT_EQ(inSequence->GetName(), u"Cut");
    }

    TestTimeline mTimeline = Make(kLayout);
    const SequenceRef mSequence = Impl(mTimeline);
    // The clips of kLayout come from this one master clip, so deleting its item empties both
    // tracks.
    const IProjectItemRef mFilmItem = ProjectItemFactory::CreateClipProjectItem(
        IClipTrackItemRef(mTimeline.GetClip("V0", 0.0))->GetChildClip()->GetMasterClip());
    const IProjectItemRef mSequenceItem =
        ProjectItemFactory::CreateClipProjectItem(MasterClipFactory::CreateMasterClip(mSequence, {}));
    const IProjectRef mProject = MakeProject();
    const IExecutorRef mExecutor{mProject};
};

TEST_F(SequenceProjectTest, ComesAndGoesWithItsItemAndIsEditedInTheProjectsHistory)
{
    const auto expectInProject = [&](bool inIsIn) {
        EXPECT_EQ(mSequence->GetSequenceID(), inIsIn ? 1u : 0u);
        EXPECT_EQ(bool(mProject->FindSequence(1)), inIsIn);
        EXPECT_EQ(mSequence->IsInUse(), inIsIn);
        EXPECT_EQ(IsFirstClipInUse(mSequence), inIsIn);
        EXPECT_EQ(CreateAudioInputBufferRef()->GetRegisteredInputs().size(), inIsIn ? 1u : 0u);
    };
    // Recording on this track gives the one registered input counted above. It has to go when the
    // sequence leaves the project and come back with the undo.
    IAudioTrackRef(mSequence->GetTrackGroup(kMediaType_Audio)->GetClipTrack(0))
        ->SetRecordEnabled(true, ZB::kAudioChannelType_Mono);
    expectInProject(true);
    const std::string before = Save(mProject);
    // The edit goes in through the sequence and is undone through the project, which works because
    // both use the same history. Taking out 1-5 leaves 0-1 and moves 5-6 with its Out transition
    // to 1-2.
    IExecutorRef(mSequence)->Execute(mTimeline->CreateExtractAction(Time("1"), Time("5")));
    mTimeline.CheckTracks("0-1 1-2 Out1-2");
    mExecutor->Undo();
    EXPECT_EQ(Save(mProject), before);

    Delete(mProject, {mSequenceItem});
    expectInProject(false);
    mExecutor->Undo();
    expectInProject(true);
}

TEST_F(SequenceProjectTest, LosesTheClipsOfDeletedMasterClipsFromLockedTracksToo)
{
    // Cloned before the clip at 8 is added, so the copy has just the clips of kLayout and loses
    // them with mFilmItem alone, while mTimeline is empty only when both items are deleted.
    const TestTimeline copy(mSequence->Clone());
    mExecutor->Execute(mTimeline.Overwrite(TestTimeline::NewClips(1, 1.0), 8.0));
    const IProjectItemRef insertItem = ProjectItemFactory::CreateClipProjectItem(
        IClipTrackItemRef(mTimeline.GetClip("V0", 8.0))->GetChildClip()->GetMasterClip());
    Add(mProject, mProject->GetRootProjectItem(),
        {insertItem,
         ProjectItemFactory::CreateClipProjectItem(MasterClipFactory::CreateMasterClip(copy.GetSequence(), {}))});
    const std::string before = TimelineLayout::Describe(mSequence);
    mTimeline.Lock("A0");
    Delete(mProject, {mFilmItem, insertItem});
    copy.CheckTracks("V0 A0:");
    mTimeline.CheckTracks("V0 A0:");
    mTimeline.CheckLinks({});
    mTimeline.CheckGroups({});
    mExecutor->Undo();
    // The description in before was taken with A0 unlocked, so the lock comes off ahead of the
    // comparison.
    mTimeline.Lock("A0", false);
    copy.CheckTracks(kLayout);
    EXPECT_EQ(TimelineLayout::Describe(mSequence), before);
}

TEST_F(SequenceProjectTest, IsTheSameOnBothRoadsAndInACopyOfTheProject)
{
    const std::string text = Save(mProject);
    EXPECT_NE(text.find("<PreviewFormatIdentifier>11111111-2222"), std::string::npos);
    for (const Road road : kRoads) {
        const IProjectRef project = Open(text, road);
        const SequenceRef sequence(project->FindSequence(1));
        ASSERT_TRUE(sequence);
        ExpectSameTimeline(sequence);
        EXPECT_EQ(sequence->GetGUID(), mSequence->GetGUID());
        EXPECT_TRUE(sequence->IsInUse());
        EXPECT_TRUE(IsFirstClipInUse(sequence));
        // The fast road notes the object ID of the track group; the general one leaves it empty.
        EXPECT_EQ(sequence->GetLoadedTrackGroupObjectID(kMediaType_Audio).empty(), road == Road::kGeneral);
        // Read and saved untouched, the document must come out the same character for character.
        EXPECT_EQ(Save(Read(text, road)), text);

        Hears<SequenceChangedMessage> changes(sequence);
        // One message for an edit shows that the loaded sequence hears its tracks as a built one
        // does.
        IExecutorRef(project)->Execute(sequence->CreateLiftAction(Time("0"), Time("1")));
        EXPECT_EQ(changes.Take().size(), 1u);
    }
    const IProjectRef copy = mProject->CopyProject({});
    // A copied project goes through the same step after loading as one read from a document,
    // before its sequence is compared.
    copy->PostProcessLoad(MakeObject<TestLoadSupport>(kProjectLoadType_Open, copy), {});
    ExpectSameTimeline(copy->FindSequence(1));
}

TEST_F(SequenceProjectTest, AnImportedSequenceGetsAGUIDAndANumberOfItsOwn)
{
    for (const Road road : kRoads) {
        IProjectRef other = Open(Save(mProject), road, kProjectLoadType_NewTrackIDs);
        const ISequenceRef imported = other->FindSequence(1);
        EXPECT_NE(imported->GetGUID(), mSequence->GetGUID());
        const ProjectItemList items = GetItems(other->GetRootProjectItem());
        // The items leave their first project before they join mProject. As this runs without
        // undo, no action for it stays in the history of the other project.
        IExecutorRef(other)->ExecuteWithoutUndo(other->CreateDeleteItemsAction(Select(items), false), false, false);
        other.Clear();

        Add(mProject, mProject->GetRootProjectItem(), items);
        // Number 1 belongs to mSequence, so the newcomer gets a higher one.
        EXPECT_GT(imported->GetSequenceID(), 1u);
        const IProjectRef reopened = Open(Save(mProject), road);
        ExpectSameTimeline(reopened->FindSequence(1));
        ExpectSameTimeline(reopened->FindSequence(imported->GetSequenceID()));
        EXPECT_TRUE(IsFirstClipInUse(imported));
        // Takes the import out again, so that the next road saves the same project.
        mExecutor->Undo();
    }
}

TEST_F(SequenceProjectTest, GoesWithItsProject)
{
    for (const Road road : kRoads) {
        IProjectRef project = Open(Save(mProject), road);
        const Ulvo::WeakReference sequence(project->FindSequence(1));
        // The razor cut leaves an action in the history, which must not keep the sequence alive
        // once the project is cleared.
        IExecutorRef(project)->Execute(
            ISequenceEditorRef(sequence.Get())->CreateRazorAction(Time("1"), kMediaType_Any));
        project.Clear();
        while (qelcore::threads::PumpMainThread() != 0) {
        }
        EXPECT_FALSE(sequence.Get());
    }
}

TEST_F(SequenceProjectTest, ReadsWhatOlderVersionsHad)
{
    const std::string text = Save(mProject);
    const std::string oldGUID = "99999999-2222-3333-4444-555555555555";
    const auto asVersion = [&](int inVersion) {
        // The group is written $01 because the version follows directly: $1 and then 10 would be
        // read as group 11.
        return Replace(text, R"((<Sequence Object[^>]*Version=")11">)",
                       "$01" + std::to_string(inVersion) + "\"><GUID>" + oldGUID + "</GUID>");
    };
    for (const Road road : kRoads) {
        for (const int version : {7, 9, 10}) {
            const IProjectRef project = Open(asVersion(version), road);
            const ISequenceRef sequence = project->FindSequence(1);
            ExpectSameTimeline(sequence);
            // Versions 7 and 9 take the GUID put in above; version 10 doesn't.
            EXPECT_EQ(sequence->GetGUID() == Guid(oldGUID), version < 10) << version;
            EXPECT_TRUE(IDVDMarkerOwnerRef(sequence)->GetDVDMarkers());
            // The text still has the preview format in it, but it isn't kept from a document of
            // these versions.
            EXPECT_EQ(Save(project).find("<PreviewFormatIdentifier>11111111"), std::string::npos);
        }
        // Version 6 isn't read at all, not even with parts left out.
        EXPECT_FALSE(Read(asVersion(6), road));
    }
    mReports.Take();
}

TEST_F(SequenceProjectTest, FilesEachTrackGroupUnderItsOwnMediaTypeWhateverTheDocumentSays)
{
    const std::string video = "<First>" + Ulvo::MakeStdString(kMediaType_Video.AsString());
    // The key in front of the video track group becomes an unknown GUID, so the group can be filed
    // correctly only by its own media type.
    const std::string unknown = Replace(Save(mProject), video, "<First>99999999-2222-3333-4444-555555555555");
    for (const Road road : kRoads) {
        const IProjectRef project = Open(unknown, road);
        ExpectSameTimeline(project->FindSequence(1));
    }
}

}
