/*
 * Undoes and redoes marker edits made through clips, projects and files that share markers, and
 * compares texts such as "a@10 b@20", a name and a second for each marker. Edits go through the
 * executor of a project, whose history Undo() and Redo() walk along, while Pump() and mWorker
 * carry the background forward. Several tests leave out Settle(), or run a counted number of
 * background steps instead, so that an edit or undo meets a list that is behind. Adding a Settle()
 * there would take away the state that is being tested.
 */
#include "MarkerFileFixture.h"
#include <Core/CompoundAction.h>
#include <Project/TestHost.h>
#include <Sequence/Track/VideoClipTrackItem.h>
#include <functional>

namespace CV {
namespace {

// Undo and redo of markers that come and go through the file. The picture and the sound are two clips of it.
class MarkerHistoryTest : public MarkerFileTest {
protected:
    // The base class is complete when this runs, so the background can be run here. A test's first
    // edit then meets lists that have been settled once.
    MarkerHistoryTest() { Settle(); }

    static std::string DescribeAll(const IMarkersRef& inMarkers, const TestMarkerFile::Ref& inFile)
    {
        return Describe(inMarkers) + ", file: " + Describe(inFile->GetRecords());
    }
};

// Each edit is made in another clip than the one before it, whose list may not have heard of it yet.
TEST_F(MarkerHistoryTest, EachStepFindsItsMarkerHoweverFarTheBackgroundIs)
{
    // The texts after the four edits are "v@1 a@10 b@20", "v@2 a@10 b@20", "w@2 a@10 b@20" and
    // "a@10 b@20". Each edit looks its marker up by name when it runs, so it relies on the
    // Settle() after the edit before it.
    const std::function<void()> edits[] = {
        [&] { Add(mVideo, "v", 1); },
        [&] { mProject.Execute(mAudio->CreateMoveMarkerAction(mAudio->GetMarker(u"v"), Seconds(2))); },
        [&] { mProject.Execute(mVideo->GetMarker(u"v")->CreateSetMarkerNameAction(u"w")); },
        [&] { Remove(mAudio, u"w"); }};
    const IExecutorRef executor = mProject.GetExecutor();
    std::vector<std::string> states{"a@10 b@20"};
    for (const auto& edit : edits) {
        edit();
        Settle();
        states.push_back(Describe(mVideo));
    }
    for (int steps = 0; steps < 8; ++steps) {
        SCOPED_TRACE("steps of the background: " + std::to_string(steps));
        const auto run = [&] {
            // Even steps pump and odd ones run one job of the worker, so 3 steps are Pump(),
            // RunOne(), Pump(). With 0 steps, the undos follow one another with nothing in
            // between.
            for (int step = 0; step < steps; ++step) step % 2 ? void(mWorker->RunOne()) : Pump();
        };
        for (; executor->CanUndo(); run()) executor->Undo();
        ExpectEverywhere(states.front());
        // The text at index 0 is the one before any edit, so the index is raised before it is
        // used: the first redo must give states[1], the fourth states[4].
        for (std::size_t edit = 0; executor->CanRedo(); ExpectEverywhere(states[++edit])) executor->Redo();
        for (; executor->CanUndo(); run()) executor->Undo();
        // Unlike the redos above, these have no comparison in between, just the counted steps, so
        // a redo may meet a list that has not heard of the one before it.
        for (; executor->CanRedo(); run()) executor->Redo();
        ExpectEverywhere(states.back());
    }
}

TEST_F(MarkerHistoryTest, AMarkerThatAnotherClipGivesBackHasAllThatNoFileHolds)
{
    const IMarkerRef cue = MarkerFactory::CreateGlintCueMarker(Seconds(5), u"cue");
    mProject.Execute(mVideo->CreateAddMarkerAction(cue));
    Settle();
    Remove(mAudio, u"cue");
    Settle();
    EXPECT_FALSE(mVideo->GetMarker(u"cue"));
    mProject.Undo();
    Settle();
    // Compares the object and not its values. A marker made anew with the same name and time would
    // fail here.
    EXPECT_TRUE(mVideo->GetMarker(u"cue") == cue);
    EXPECT_TRUE(IGlintCueMarkerRef(mVideo->GetMarker(u"cue"))->HasGlintCueMarkerData());
}

TEST_F(MarkerHistoryTest, AMarkerThatComesBackHasMovedWithTheOthers)
{
    Remove(u"a");
    Settle();
    for (const IMarkersRef& markers : {mVideo, mAudio})
        mProject.Execute(markers->CreateOffsetMarkersWithNativeTimeAction(Seconds(2)));
    // The history holds the removal and then one offset for each list. Two undos take back the
    // offsets, which leaves b at 20, and the third gives a back at 10, where it was before the
    // lists were moved.
    mProject.GetExecutor()->Undo(2);
    ExpectEverywhere("b@20");
    mProject.Undo();
    ExpectEverywhere("a@10 b@20");
}

TEST_F(MarkerHistoryTest, UndoOfARemovalAddsNothingToWhatAnotherProgramHasGivenBack)
{
    Remove(u"a");
    Settle();
    // The file gets a back without the history knowing. The undo of the removal must then not list
    // it twice, and the redo still has to find it and remove it.
    mFile->SetRecords({MakeRecord("a", 10), MakeRecord("b", 20)});
    ExpectEverywhere("a@10 b@20");
    mProject.Undo();
    ExpectEverywhere("a@10 b@20");
    mProject.Redo();
    ExpectEverywhere("b@20");
}

TEST_F(MarkerHistoryTest, AProgramThatGivesAllMarkersNewIDsLeavesThemToTheHistory)
{
    const IMarkerRef cue = MarkerFactory::CreateGlintCueMarker(Seconds(5), u"cue");
    mProject.Execute(mVideo->CreateAddMarkerAction(cue));
    mProject.Execute(mAudio->GetMarker(u"a")->CreateSetMarkerNameAction(u"renamed"));
    Remove(u"b");
    Settle();
    // Counts entries and not markers, because an entry can also stand for a marker that was
    // removed, as b was here. Three renewals of the IDs must not leave further entries behind.
    const std::size_t count = MarkersRef(mVideo)->GetEntries().size();
    for (int save = 0; save < 3; ++save) {
        mFile->RenewMarkerIDs();
        if (save == 1) mProject.Execute(mVideo->CreateMoveMarkerAction(cue, Seconds(6))); // before the list has read it
        ExpectEverywhere(save == 0 ? "cue@5 renamed@10" : "cue@6 renamed@10");
    }
    EXPECT_TRUE(mVideo->GetMarker(u"cue") == cue);
    EXPECT_EQ(MarkersRef(mVideo)->GetEntries().size(), count);
    // The four steps are adding cue, renaming a, removing b and moving cue. The renewals are no
    // steps of the history, yet each undo must find its marker under the latest ID.
    mProject.GetExecutor()->Undo(4);
    ExpectEverywhere("a@10 b@20");
    mProject.GetExecutor()->Redo(4);
    ExpectEverywhere("cue@6 renamed@10");
}

TEST_F(MarkerHistoryTest, AMarkerThatComesBackInACopyUnderAnotherIDIsThereOnce)
{
    mFile->RenewMarkerIDs();
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
    copy->RenewMarkerIDs();
    const MasterClipRef film = Import(copy);
    Settle();
    Remove(GetMarkers(film->GetClip(kMediaType_Video, 0)), u"a");
    Settle();
    Relink(copy);
    EXPECT_EQ(Describe(mVideo), "b@20");
    mProject.Undo();
    Settle();
    // The removal and its undo were made while a clip played the copy. Back on the first file, the
    // marker given back and the a of that file have to be one.
    for (const MasterClipRef& each : {film, mFilm}) Relink(each, mFile);
    Add(mVideo, "v", 1);
    ExpectEverywhere("v@1 a@10 b@20");
}

TEST_F(MarkerHistoryTest, TwoClipsThatChangeOneMarkerKeepBothEdits)
{
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerNameAction(u"renamed"));
    // Finding the marker by its old name relies on there being no Settle() after the renaming. The
    // result takes the name from one edit and the time from the other, hence "renamed@15".
    mProject.Execute(mAudio->CreateMoveMarkerAction(mAudio->GetMarker(u"a"), Seconds(15)));
    ExpectEverywhere("renamed@15 b@20");
    mProject.GetExecutor()->Undo(2);
    ExpectEverywhere("a@10 b@20");
}

TEST_F(MarkerHistoryTest, ClipsAndFileAgreeWhenOneClipRemovesWhatTheOtherEdits)
{
    for (const bool removesFirst : {false, true}) {
        for (int steps = 0; steps < 4; ++steps) {
            SCOPED_TRACE(std::to_string(steps) + (removesFirst ? ", removed first" : ""));
            // Both actions are made before either is executed, since a lookup of a could find
            // nothing after the first.
            const IActionRef renaming = mVideo->GetMarker(u"a")->CreateSetMarkerNameAction(u"renamed");
            const IActionRef removal = mAudio->CreateRemoveMarkerAction(mAudio->GetMarker(u"a"));
            mProject.Execute(removesFirst ? removal : renaming);
            for (int step = 0; step < steps; ++step) step % 2 ? void(mWorker->RunOne()) : Pump();
            mProject.Execute(removesFirst ? renaming : removal);
            Settle();
            ExpectEverywhere(Describe(mVideo));
            mProject.Undo();
            // If the renaming came first, undoing the removal must give back the renamed marker.
            // If the removal came first, this undoes the renaming, and the test asks just that all
            // agree.
            ExpectEverywhere(removesFirst ? Describe(mVideo) : "renamed@10 b@20");
            mProject.Undo();
            ExpectEverywhere("a@10 b@20");
        }
    }
}

// The film has lost the marker by the removal that is undone, or has it back by that undo, when it hears of the later one.
TEST_F(MarkerHistoryTest, ARemovalHoldsOverAnOlderUndoInAnotherClip)
{
    Settle();
    for (int steps = 0; steps < 6; ++steps) {
        SCOPED_TRACE(steps);
        Remove(u"a");
        Pump();
        mWorker->Run();
        mProject.Undo();
        for (int step = 0; step < steps; ++step) step % 2 ? void(mWorker->RunOne()) : Pump();
        // If the audio clip lacks the marker at this point, there is nothing for it to remove, so
        // the loop ends and higher step counts are not tried.
        if (!mAudio->GetMarker(u"a")) break;
        Remove(mAudio, u"a");
        ExpectEverywhere("b@20");
        mProject.Undo();
        ExpectEverywhere("a@10 b@20");
    }
}

TEST_F(MarkerHistoryTest, ACloneFromAFilmWhoseMarkerSaysTheSameIsAnotherMarker)
{
    // Name and time are those of the a in the first film, so neither can tell the two markers
    // apart.
    const auto said = std::make_shared<qeltemporalxmp::Marker>("a of another film");
    said->SetName(u"a");
    said->SetStartTime(Seconds(10));
    Settle();
    const MasterClipRef film = Import(MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{said}));
    Settle();
    const IMarkerRef clone = GetMarkers(film->GetClip(kMediaType_Video, 0))->GetMarker(u"a")->Clone();
    mProject.Execute(mVideo->CreateAddMarkerAction(clone));
    Settle();
    Remove(mAudio, u"a");
    Settle();
    mFile->RenewMarkerIDs();
    mProject.GetExecutor()->Undo(2);
    ExpectEverywhere("a@10 b@20");
}

// Whether the clip has heard of the first one, or of its removal, or not.
TEST_F(MarkerHistoryTest, ACopyInAnotherClipIsAnotherMarker)
{
    const IMarkerRef copy = Add(mVideo, "v", 1)->Clone();
    mProject.Execute(mAudio->CreateAddMarkerAction(copy));
    mProject.Execute(mAudio->CreateMoveMarkerAction(copy, Seconds(5)));
    ExpectEverywhere("v@1 v@5 a@10 b@20");

    // Cutting is a clone and a removal, pasting adds the clone. The two undos below take back the
    // paste and the removal, so the text stays the same, though a is first the clone and then the
    // former marker.
    const IMarkerRef cut = mVideo->GetMarker(u"a")->Clone();
    Remove(u"a");
    Settle();
    mProject.Execute(mAudio->CreateAddMarkerAction(cut));
    ExpectEverywhere("v@1 v@5 a@10 b@20");
    mProject.GetExecutor()->Undo(2);
    ExpectEverywhere("v@1 v@5 a@10 b@20");
}

TEST_F(MarkerHistoryTest, AMarkerThatWasCutAndPastedGoesAlongToTheNextFilm)
{
    const IMarkerRef cut = mAudio->GetMarker(u"a")->Clone();
    Remove(mAudio, u"a");
    mProject.Execute(mVideo->CreateAddMarkerAction(cut));
    Pump();
    mWorker->Run(); // the film has lost the one, and not got the other yet
    Relink(MakeObject<TestMarkerFile>(u"/films/copy.mov"));
    Relink(mFile);
    ExpectEverywhere("a@10 b@20");
}

// Each project has removed it.
TEST_F(MarkerHistoryTest, AnUndoHoldsOverAnOlderRemovalInAnotherProjectThoughTheMarkerIsBackAlready)
{
    const auto root = MakeObject<TestRoot>();
    const IMasterClipRef film =
        MasterClipFactory::CreateMasterClip(Open(mFile), qelmediatypes::kTimeDisplay_25Timecode);
    root->AddChild(film);
    Settle();
    const IMarkersRef markers = GetMarkers(film->GetClip(kMediaType_Video, 0));
    const IActionRef removal = markers->CreateRemoveMarkerAction(markers->GetMarker(u"a"));
    Remove(u"a");
    root->GetExecutor()->Execute(removal);
    ExpectEverywhere("b@20");
    root->GetExecutor()->Undo();
    ExpectEverywhere("a@10 b@20");
    // This removes a again in the second project, and then the first project undoes its own, older
    // removal. The undo is the last step of all, so a has to be there.
    root->GetExecutor()->Redo();
    mProject.Undo();
    ExpectEverywhere("a@10 b@20");
}

TEST_F(MarkerHistoryTest, AMarkerComesBackWhileItsCloneIsInTheList)
{
    Settle();
    const IMarkerRef marker = mVideo->GetMarker(u"a"), clone = marker->Clone();
    // The three actions are made while marker is still in the list. They lead to "b@20", "a@10
    // b@20" and "a@10 a@10 b@20", and the undos below go back the same way.
    for (const IActionRef& edit : {mVideo->CreateRemoveMarkerAction(marker), mVideo->CreateAddMarkerAction(clone),
                                   mVideo->CreateAddMarkerAction(marker)}) {
        mProject.Execute(edit);
        Settle();
    }
    ExpectEverywhere("a@10 a@10 b@20");
    for (const char* const former : {"a@10 b@20", "b@20", "a@10 b@20"}) {
        mProject.Undo();
        ExpectEverywhere(former);
    }
}

TEST_F(MarkerHistoryTest, UndoOfOneEditThatMovesAndRemovesAMarkerInSeveralClipsGivesItsFormerPlace)
{
    Settle();
    const IMarkersRef lists[] = {mVideo, mAudio, GetMarkers(Place<IClip>(mFilm->CreateVideoChildClip(0)))};
    for (const IMarkersRef& mover : lists) {
        Settle();
        const auto edit = CompoundAction::Create();
        for (const IMarkersRef& list : lists) {
            const IMarkerRef marker = list->GetMarker(u"a");
            // Each list is the mover once, so the move comes before, between and after the
            // removals. The compound is one step of the history, and a single undo must give 10
            // and not 12.
            edit->AddAction(list == mover ? list->CreateMoveMarkerAction(marker, Seconds(12))
                                          : list->CreateRemoveMarkerAction(marker));
        }
        mProject.Execute(IActionRef(edit));
        Settle();
        mProject.Undo();
        ExpectEverywhere("a@10 b@20");
    }
}

TEST_F(MarkerHistoryTest, EditsOfOneMarkerInSeveralClipsAreUndoneAtOnceInACopyThatLacksIt)
{
    Settle();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    Settle();
    Remove(mAudio, u"a");
    Settle();
    mProject.Execute(mVideo->GetMarker(u"b")->CreateSetMarkerCommentsAction(u"more"));
    Settle();
    Relink(MakeObject<TestMarkerFile>(u"/films/bare.mov"));
    // The undos take back the comment on b, the removal of a and the comment on a, in this order,
    // while the clips are linked to the bare file.
    for (int edit = 0; edit < 3; ++edit) mProject.Undo();
    Settle();
    for (const IMarkersRef& list : {mVideo, mAudio}) EXPECT_EQ(list->GetMarker(u"a")->GetComment(), u"");
    Relink(mFile);
    ExpectEverywhere("a@10 b@20");
    for (const auto& record : mFile->GetRecords()) EXPECT_EQ(record->GetComment(), u"");
}

TEST_F(MarkerHistoryTest, AMarkerWhoseRemovalIsUndoneHasWhatAnotherProgramHadMadeOfIt)
{
    Settle();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    Settle();
    const auto record = std::make_shared<qeltemporalxmp::Marker>(*mFile->GetRecords()[0]);
    record->SetComment(u"other");
    // The new records leave out b, so just a is expected below. The comment changes from "said" to
    // "other" outside the history, and the undo must not bring "said" back.
    mFile->SetRecords({record});
    Settle();
    Remove(u"a");
    Settle();
    mProject.Undo();
    ExpectEverywhere("a@10");
    EXPECT_EQ(mFile->GetRecords()[0]->GetComment(), u"other");
}

// Each way to give a clip of another film the markers of this one, or this film's clip the content of the other.
TEST_F(MarkerHistoryTest, AnotherFileGetsOnlyWhatIsAddedInItsOwnClips)
{
    const auto other = MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{MakeRecord("o", 5)});
    const MasterClipRef otherFilm = Import(other);
    Settle();
    const auto item = VideoClipTrackItem::Create(mFilm->CreateVideoChildClip(0), Seconds(0), Seconds(5), 0);
    mProject.mRoot->AddChild(item);
    const std::string filesBefore = mFile->GetPacket() + other->GetPacket();
    const std::function<void()> edits[] = {
        [&] { mProject.Execute(item->CreateSetChildClipAction(otherFilm->CreateVideoChildClip(0))); },
        [&] {
            const IContentRef content = otherFilm->GetClip(kMediaType_Video, 0)->GetContent();
            mProject.Execute(item->GetClip()->CreateSetContentAction(content));
        },
        [&] { item->SwitchMasterClip(otherFilm, {}, {}, /*inSetOriginalDuration=*/false, {}); }};
    for (const auto& edit : edits) {
        for (const bool settles : {true, false}) {
            SCOPED_TRACE(std::to_string(&edit - edits) + (settles ? ", settled" : ""));
            // Empties the history, so that the undo loop below takes back steps of this round
            // alone.
            mProject.GetExecutor()->Clear();
            edit();
            if (settles) Settle();
            Add(GetMarkers(item->GetClip()), "v", 1);
            Settle();
            // The clip shows a and b, brought along from its former film, beside the o of the new
            // one. The other file has just its own o and the v that was added in the clip.
            EXPECT_EQ(DescribeAll(GetMarkers(item->GetClip()), other), "v@1 o@5 a@10 b@20, file: v@1 o@5");
            EXPECT_EQ(Describe(GetMarkers(otherFilm->GetClip(kMediaType_Video, 0))), "v@1 o@5");
            while (mProject.GetExecutor()->CanUndo()) mProject.Undo();
            Settle();
            EXPECT_EQ(Describe(other->GetRecords()), "o@5");
            EXPECT_EQ(mFile->GetPacket() + other->GetPacket(), filesBefore);
        }
    }
}

TEST_F(MarkerHistoryTest, AnEditThatWaitsGoesToTheFileThatTheClipPlayedThen)
{
    const auto other = MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{MakeRecord("o", 5)});
    const MasterClipRef otherFilm = Import(other);
    const IClipRef clip = Place<IClip>(mFilm->CreateVideoChildClip(0));
    const IContentRef content = otherFilm->GetClip(kMediaType_Video, 0)->GetContent();
    Settle();
    Add(GetMarkers(clip), "v", 1);
    mProject.Execute(clip->CreateSetContentAction(content));
    mProject.Undo();
    ExpectEverywhere("v@1 a@10 b@20");
    Add(GetMarkers(clip), "w", 2);
    Pump();
    mFile->AddRecord(MakeRecord("f", 3), TestMarkerFile::Notice::kKeepBack); // the write that has begun must give way
    IClipPrivateRef(clip)->ReplaceContent(content);
    ExpectEverywhere("v@1 w@2 f@3 a@10 b@20");
    EXPECT_EQ(Describe(other->GetRecords()), "o@5");
}

TEST_F(MarkerHistoryTest, AnItemThatComesBackToItsBinShowsWhatTheFileHasNow)
{
    // Declared first and therefore destroyed last, after the project and its item.
    const StartedLibrary library;
    const IProjectRef project = MakeProject();
    const IProjectItemRef item = MakeClipItem(MakeMedia(mFile->mFilePath, TestMediaInfo::Ref(mFile)));
    // The clip is held from here on, so the one asked at the end is the one that was there before
    // its item was deleted.
    const IClipRef clip = IClipProjectItemRef(item)->GetMasterClip()->GetClip(kMediaType_Video, 0);
    ::Add(project, project->GetRootProjectItem(), {item});
    Settle();
    ::Delete(project, {item});
    mFile->SetRecords({MakeRecord("new", 1)});
    Settle();
    IExecutorRef(project)->Undo();
    Settle();
    EXPECT_EQ(Describe(GetMarkers(clip)), "new@1");
}

}
}
