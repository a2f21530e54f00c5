/*
 * Exercises the two-way sync between the marker lists of clips and the marker packet in a media
 * file, with edits, outside changes, relinks, undo, saved projects and failed allocations. A test
 * edits lists or the file and then alternates main-thread pumping with worker runs, either to rest
 * through Settle or step by step where the order matters. It then compares the file's records with
 * the lists of the clips that share it. Saved text is loaded again, often after StartNewSession
 * has dropped the lists' contents and the manager, so that only document and file carry knowledge
 * over. The fixture's destructor expects an empty report list, so a test that provokes reports has
 * to take them itself.
 */
#include "MarkerFileFixture.h"
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Sequence/Track/VideoClipTrackItem.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/TestFolder.h>
#include <qelcore/FailingAllocation.h>
#include <regex>
#include <thread>

namespace CV {
namespace {

using testing::HasSubstr;
using Notice = TestMarkerFile::Notice;

// The list is still empty before the first Settle because reading takes a worker run and a pump.
// Three clips share one read, and what it brings is one change message for the picture's list and
// no entry in the undo history.
TEST_F(MarkerFileTest, IsReadOnceForAllClipsAndOnlyWhenItHasChanged)
{
    const IMarkersRef placed = GetMarkers(Place<IClip>(mFilm->CreateVideoChildClip(0)));
    Hears<MarkersChangedMessage> messages(mVideo);
    EXPECT_EQ(Describe(mVideo), "");
    Settle();
    for (const IMarkersRef& markers : {mVideo, mAudio, placed}) EXPECT_EQ(Describe(markers), "a@10 b@20");
    EXPECT_EQ(messages.Take().size(), 1u);
    EXPECT_FALSE(mProject.GetExecutor()->CanUndo());

    // A message alone is no reason to read: the content state is the same as at the last read, so
    // the count stays at 1.
    mFile->Send(MediaMetaDataChangedMessage({}, 0));
    Settle();
    EXPECT_EQ(mFile->mReadCount, 1);
    // Setting an equal packet still counts as a change of the file and costs a second read. The
    // lists find nothing different in it, so no message goes out and nothing is written back.
    mFile->SetPacket(mFile->GetPacket());
    Settle();
    EXPECT_EQ(mFile->mReadCount, 2);
    EXPECT_EQ(messages.Take().size(), 0u);
    EXPECT_EQ(mFile->mWriteCount, 0);
}

// Three edits before the next Settle must be gathered into one write. The write has to merge with
// the file's own packet, since the foreign record and the other metadata in there must come
// through unharmed.
TEST_F(MarkerFileTest, GetsAllEditsInOneWriteAndKeepsTheRest)
{
    const auto foreign = MakeRecord("c", 30);
    // Speaker and cue points are set so that the later comparison of whole records shows whether a
    // write drops data that the edits had nothing to do with.
    foreign->SetSpeaker(u"speaker");
    foreign->SetCuePointList({{u"key", u"value"}});
    mFile->AddRecord(foreign);
    Settle();
    Remove(u"a");
    mProject.Execute(mVideo->GetMarker(u"b")->CreateSetMarkerNameAction(u"renamed"));
    Add(mVideo, "d", 5);
    ExpectEverywhere("d@5 renamed@20 c@30");
    EXPECT_EQ(mFile->mWriteCount, 1);
    // The file is in time order after the write, d@5, renamed@20, c@30, so index 2 is the foreign
    // record.
    EXPECT_EQ(*mFile->GetRecords()[2], *foreign);
    EXPECT_EQ(mFile->GetRecords()[2]->GetMarkerID(), "c");
    EXPECT_THAT(mFile->GetPacket(), HasSubstr("Beach"));

    // Takes back the adding, the renaming and the removal, and the file must follow each of them
    // while c stays.
    mProject.GetExecutor()->Undo(3);
    ExpectEverywhere("a@10 b@20 c@30");
}

// Without sound the film has a single list, the one that writes. When the host ends the write
// later, the file's new state is that list's own work, so the read count must not rise.
TEST_F(MarkerFileTest, IsNotReadAgainByTheListThatWroteIt)
{
    const auto file = MakeObject<TestMarkerFile>(u"/films/silent.mov");
    file->mAudio.clear();
    file->mWritesLater = true;
    Add(GetMarkers(Import(file)->GetClip(kMediaType_Video, 0)), "a", 1);
    Settle();
    const int readCount = file->mReadCount;
    file->EndWrite();
    Settle();
    EXPECT_EQ(file->mReadCount, readCount);
}

TEST_F(MarkerFileTest, ChangesFromOutsideKeepTheMarkerObjectsAndTheHistory)
{
    Settle();
    const IMarkerRef a = mVideo->GetMarker(u"a"), own = Add(mVideo, "own", 15);
    Settle();
    // After the write of "own" the file holds a@10, own@15 and b@20, so index 1 is the own marker.
    // The new records thus move a, keep own, drop b and add c in one go.
    mFile->SetRecords({MakeRecord("a", 40), mFile->GetRecords()[1], MakeRecord("c", 50)});
    Settle();
    EXPECT_EQ(Describe(mVideo), "own@15 a@40 c@50");
    // The marker at 40 must be the very object that stood at 10. Clients and undo actions hold on
    // to marker objects, so a change from outside has to update them in place and not replace
    // them.
    EXPECT_TRUE(mVideo->GetMarker(Seconds(40)) == a);
    // The undo takes back the user's own edit and leaves what came from outside, so a@40 and c@50
    // remain.
    mProject.Undo();
    ExpectEverywhere("a@40 c@50");
}

// An edit in each of two clips and a change from outside, after any number of steps of the background.
TEST_F(MarkerFileTest, LosesNothingInAnyOrderOfEditsReadsAndWrites)
{
    // The number of a round encodes its order of events in 5 * 5 * 4 = 100 combinations. Round 37,
    // for example, is odd and settles first, runs 37 / 4 % 5 = 4 steps before the outside change,
    // keeps the notice back as 37 / 2 % 2 is 0, and runs 37 / 4 / 5 = 1 step after it.
    constexpr int kSteps = 5;
    for (int order = 0; order < kSteps * kSteps * 4; ++order) {
        SCOPED_TRACE(order);
        const auto file = MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{MakeRecord("a", 1)});
        const MasterClipRef film = Import(file);
        const IMarkersRef video = GetMarkers(film->GetClip(kMediaType_Video, 0));
        const IMarkersRef audio = GetMarkers(film->GetClip(kMediaType_Audio, 0));
        int step = 0;
        // Even steps pump the main thread and odd ones run one task of the worker. The counter
        // lives outside the lambda so that the second call goes on where the first stopped and the
        // two threads keep taking turns.
        const auto run = [&](int inSteps) {
            for (; inSteps > 0; --inSteps) step++ % 2 ? void(mWorker->RunOne()) : Pump();
        };
        if (order % 2) Settle();
        Add(video, "v", 2);
        run(order / 4 % kSteps);
        // With kKeepBack nobody tells the lists of the new record, so a later write has to
        // discover it by itself before it replaces the packet.
        file->AddRecord(MakeRecord("f", 3), order / 2 % 2 ? Notice::kSend : Notice::kKeepBack);
        run(order / 4 / kSteps);
        Add(audio, "s", 4);
        Settle();
        for (const std::string& markers : {Describe(video), Describe(audio), Describe(file->GetRecords())})
            ASSERT_EQ(markers, "a@1 v@2 f@3 s@4");
        // The next round makes a new file object with the same path, so the film of this round
        // leaves the project first.
        mProject.mRoot->RemoveChild(film);
    }
}

// The film is linked again after any number of steps of the background.
TEST_F(MarkerFileTest, AMarkerWhoseRemovalIsUndoneInACopyIsNotLostInAnyOrderOfReadsAndWrites)
{
    // The 36 rounds split into order % 6 steps before the film is linked again and order / 6 after
    // it. Round 20 runs two steps before and three after.
    constexpr int kSteps = 6;
    for (int order = 0; order < kSteps * kSteps; ++order) {
        SCOPED_TRACE(order);
        const TestMarkerFile::Records records{MakeRecord("a", 1)};
        const auto file = MakeObject<TestMarkerFile>(u"/films/other.mov", records);
        const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", records);
        const MasterClipRef film = Import(file);
        const IMarkersRef video = GetMarkers(film->GetClip(kMediaType_Video, 0));
        const IMarkersRef audio = GetMarkers(film->GetClip(kMediaType_Audio, 0));
        // The count starts anew in each call, so both stretches begin with a pump, unlike a
        // counter that runs through.
        const auto run = [&](int inSteps) {
            for (int step = 0; step < inSteps; ++step) step % 2 ? void(mWorker->RunOne()) : Pump();
        };
        Relink(film, copy);
        Remove(video, u"a");
        Settle();
        mProject.Undo();
        run(order % kSteps);
        // Calls the film directly because the fixture's Relink would settle at once and leave no
        // steps to vary afterwards.
        film->UpdateClipsFromMedia(Open(file), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                   qelmediatypes::kFrameRate_Audio48000, /*inAlignByTimecode=*/false);
        run(order / kSteps);
        Settle();
        for (const std::string& markers : {Describe(video), Describe(audio), Describe(file->GetRecords())})
            EXPECT_EQ(markers, "a@1");
        mProject.mRoot->RemoveChild(film);
    }
}

// The placed clip is made while two edits are still unwritten, so its list starts with them. Later
// edits of the same markers in the picture's list must reach it too, which needs the copied
// markers to be known as the same ones.
TEST_F(MarkerFileTest, ACopyThatIsMadeWhileAnEditIsOnItsWayTakesWhatComesOfIt)
{
    Settle();
    const IMarkerRef v = Add(mVideo, "v", 1);
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(11)));
    const IMarkersRef placed = GetMarkers(Place<IClip>(mFilm->CreateVideoChildClip(0)));
    EXPECT_EQ(Describe(placed), "v@1 a@11 b@20");
    mProject.Execute(v->CreateSetMarkerNameAction(u"w"));
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(12)));
    ExpectEverywhere("w@1 a@12 b@20");
    EXPECT_EQ(Describe(placed), "w@1 a@12 b@20");
}

// Here the worker has finished reading but the result still waits for the main thread when the
// user edits. On merging, the removal of a wins over its new place 11, the move of b to 25 wins
// over the file's 21, and c, which nobody touched, is taken at 31.
TEST_F(MarkerFileTest, WhatIsEditedDuringAReadStays)
{
    Settle();
    mFile->SetRecords({MakeRecord("a", 11), MakeRecord("b", 21), MakeRecord("c", 31)});
    Pump();
    // From here on the read result exists and is based on the lists as they were before the edits
    // below.
    mWorker->Run();
    Remove(u"a");
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"b"), Seconds(25)));
    ExpectEverywhere("b@25 c@31");
}

// Both lists have edits, but the host has not ended the first write, so a second one must not
// begin. The count stays at 1 until EndWrite.
TEST_F(MarkerFileTest, AHostThatWritesLaterGetsOneWriteAtATime)
{
    Settle();
    mFile->mWritesLater = true;
    Add(mVideo, "v", 1);
    Add(mAudio, "s", 2);
    Settle();
    EXPECT_EQ(mFile->mWriteCount, 1);
    mFile->EndWrite();
    // The file now differs from what the list has written. A list that took the state it finds
    // after its write for its own would overwrite f with the next one.
    mFile->AddRecord(MakeRecord("f", 3)); // before the list hears that its write has ended
    Settle();
    mFile->EndWrite();
    ExpectEverywhere("v@1 s@2 f@3 a@10 b@20");
}

// The other program's record comes between the end of the own write and the moment the list hears
// of it. The list has to compare the file with what it wrote and not just accept the present state
// as known.
TEST_F(MarkerFileTest, AMarkerThatAnotherProgramAddsAsAnOwnWriteEndsIsSeen)
{
    Settle();
    mFile->mWritesLater = true;
    Add(mVideo, "v", 1);
    Settle();
    mFile->EndWrite();
    mFile->AddRecord(MakeRecord("f", 30));
    ExpectEverywhere("v@1 a@10 b@20 f@30");
}

// The file is also locked during the write here. The sound's edit arrives in that time and must
// wait for the end of the write, neither starting another one nor being dropped as an edit of a
// read-only file.
TEST_F(MarkerFileTest, AHostThatLocksTheFileWhileItWritesGetsOneWriteAtATime)
{
    Settle();
    mFile->mWritesLater = mFile->mLocksWhileWriting = true;
    Add(mVideo, "v", 1);
    Settle();
    Add(mAudio, "s", 2);
    Settle();
    EXPECT_EQ(mFile->mWriteCount, 1);
    // Each ended write may let a waiting one begin, so this goes on until the host has nothing in
    // hand after a Settle.
    for (; mFile->IsWriting(); Settle()) mFile->EndWrite();
    ExpectEverywhere("v@1 s@2 a@10 b@20");
}

// The packet in the file differs from the one that was handed over because the host pads it. The
// list still has to see its write as done, or the second and third edit would be held up; each
// round adds one more marker at 1 and expects it in the file.
TEST_F(MarkerFileTest, AHostThatPadsThePacketAndTellsOfNoEndGetsEachEdit)
{
    mFile->mPadsAtOnce = true;
    for (const char* const markers : {"v@1 a@10 b@20", "v@1 v@1 a@10 b@20", "v@1 v@1 v@1 a@10 b@20"}) {
        Add(mVideo, "v", 1);
        ExpectEverywhere(markers);
    }
}

// Two media objects reach one film on disk, through a link and through its own name. While the
// write through one path is open, no write may begin through the other, so the two have to be
// recognised as the same file by more than their paths.
TEST_F(MarkerFileTest, AFilmThatIsOpenByTwoPathsGetsOneWriteAtATime)
{
    const TestFolder folder;
    const std::filesystem::path path = folder.GetNative() / "film";
    const auto file = MakeObject<TestMarkerFile>(folder.Write("film", ""), TestMarkerFile::Records{MakeRecord("a", 9)});
    std::filesystem::create_symlink("film", folder.GetNative() / "link");
    std::filesystem::create_hard_link(path, folder.GetNative() / "hard link");
    file->mWritesLater = true;
    IMarkersRef markers;
    // The hard link has to come first. The renaming at the end of the round puts a new file under
    // the name "film", which a symbolic link follows and a hard link doesn't.
    for (const char* const name : {"hard link", "link"}) {
        SCOPED_TRACE(name);
        const auto link = MakeObject<TestMarkerFile>(folder.GetPath(name), file);
        link->mWritesLater = true;
        const IMarkersRef others = GetMarkers(Import(link)->GetClip(kMediaType_Video, 0));
        Settle();
        // In the first round the link is read before the film itself. In the second the film is
        // already open, so the other order is covered as well.
        if (!markers) markers = GetMarkers(Import(file)->GetClip(kMediaType_Video, 0));
        Settle();
        Add(markers, "v", 1);
        Settle();
        Add(others, "w", 2);
        Settle();
        // The edit of the second list is waiting here: the file's own object is still writing.
        EXPECT_EQ(link->mWriteCount, 0);
        file->EndWrite();
        Settle();
        link->EndWrite();
        Settle();
        for (const std::string& found : {Describe(file->GetRecords()), Describe(markers), Describe(others)})
            EXPECT_EQ(found, "v@1 w@2 a@9");
        mProject.GetExecutor()->Undo(2);
        // Brings the writes of the two undos to their end through whichever object has one open,
        // so that the next round starts from a@9 with no write under way.
        for (Settle(); file->IsWriting() || link->IsWriting(); Settle())
            for (const auto& each : {file, link})
                if (each->IsWriting()) each->EndWrite();
        folder.Write("new", "");
        std::filesystem::rename(folder.GetNative() / "new", path); // as some hosts do with each write
    }
}

// When the rename gets its turn, the marker has moved from 10 to 30 and the file has given it a
// new ID. The waiting edit must still find it, and the result is one marker with both edits.
TEST_F(MarkerFileTest, AMarkerThatAnotherClipHasMovedIsKnownUnderANewIDWhileAnEditOfItWaits)
{
    Settle();
    mFile->mWritesLater = true;
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(30)));
    Settle();
    mProject.Execute(mAudio->GetMarker(u"a")->CreateSetMarkerNameAction(u"renamed"));
    // Lets the sound's list hear of its edit while the picture's write is still open, so that the
    // rename is really waiting when that write ends.
    Pump();
    mFile->EndWrite();
    mFile->RenewMarkerIDs();
    for (Settle(); mFile->IsWriting(); Settle()) mFile->EndWrite();
    ExpectEverywhere("b@20 renamed@30");
}

// A failed write must neither lose the edits nor be repeated at once, for a host that fails each
// time would then never come to rest. The edits wait until the file changes, and go out merged
// with that change.
TEST_F(MarkerFileTest, EditsOutliveAFailedWriteAndReachTheFileOnceItChanges)
{
    Settle();
    mFile->mWritesLater = true;
    Add(mVideo, "v", 1);
    Remove(u"a");
    Settle();
    mFile->EndWrite(Ulvo::kResult_Failure);
    Settle();
    EXPECT_FALSE(mFile->IsWriting()) << "a host that always fails must come to rest";
    mFile->mWritesLater = false;
    mFile->AddRecord(MakeRecord("f", 3));
    ExpectEverywhere("v@1 f@3 b@20");

    // Half a packet stands for a file that is caught in the middle of another program's write. The
    // new edit has to wait, and the return of the whole packet sets it going.
    const std::string good = mFile->GetPacket();
    mFile->SetPacket(good.substr(0, good.size() / 2)); // another program is about to write it
    Add(mVideo, "w", 2);
    Settle();
    mFile->SetPacket(good);
    ExpectEverywhere("v@1 w@2 f@3 b@20");
}

// If part of a packet can't be understood, writing would destroy that part and taking it would
// look like a deletion. So the packet stays byte for byte as it is, while the user's edits pile up
// in the list.
TEST_F(MarkerFileTest, APacketThatCannotBeReadWholeIsNeitherTakenNorWritten)
{
    Settle();
    const std::string good = mFile->GetPacket();
    // Nobody is told of this record, as it serves only to make a packet: the loop's list is built
    // before its first round and takes the packet with the marker at -1 from here.
    mFile->AddRecord(MakeRecord("negative", -1), Notice::kKeepBack);
    for (const std::string& packet : {mFile->GetPacket(), good.substr(0, good.size() / 2), std::string()}) {
        mFile->SetPacket(packet);
        Add(mVideo, "v", 1);
        Settle();
        EXPECT_EQ(mFile->GetPacket(), packet);
    }
    // The packet is good again but the read itself fails, and no message follows when reading
    // works once more. The list keeps its three new markers, and the next edit, the removal of a,
    // makes it try again and write.
    mFile->mFailsToRead = true;
    mFile->SetPacket(good);
    Settle();
    mFile->mFailsToRead = false;
    EXPECT_EQ(Describe(mVideo), "v@1 v@1 v@1 a@10 b@20");
    Remove(u"a");
    ExpectEverywhere("v@1 v@1 v@1 b@20");
}

// A file that can't be written may add markers to a list but takes none away. b vanishes from the
// records and still stays in the list, a stays removed although the file has it, and c is taken.
TEST_F(MarkerFileTest, ReadOnlyFilesAndStillsAreNotWrittenAndTakeNothingAway)
{
    mFile->mIsWritable = false;
    const auto still = MakeObject<TestMarkerFile>(u"/films/still.png", TestMarkerFile::Records{MakeRecord("a", 1)});
    still->mVideo = MakeStill()->mVideo;
    still->mAudio.clear();
    const MasterClipRef picture = Import(still);
    Settle();
    const IMarkersRef placed = GetMarkers(Place<IClip>(picture->CreateVideoChildClip(0)));
    // The still's clip counts from 3600 seconds: the file's marker at 1 appears at 3601, so 3602
    // lies one second after it.
    Add(placed, "v", 3602);
    Add(mVideo, "v", 1);
    Remove(u"a");
    mFile->SetRecords({MakeRecord("a", 10), MakeRecord("c", 30)});
    Settle();
    EXPECT_EQ(Describe(mVideo), "v@1 b@20 c@30");
    EXPECT_EQ(Describe(placed), "a@3601 v@3602");
    EXPECT_EQ(mFile->mWriteCount + still->mWriteCount, 0);
}

// The part starts at 15 in the file, so a marker added at 1 is written at 16. With speed 2 the
// list describes file time t as (t - 15) / 2, which makes a@10 to -2.5, v@16 to 0.5 and f@35 to
// 10.
TEST_F(MarkerFileTest, APartOfTheFileCountsFromItsOwnStart)
{
    Settle();
    const IMasterClipRef part = mFilm->CreateRangeCopy(Seconds(15), Seconds(50), true, true);
    mProject.mRoot->AddChild(part);
    const IClipRef clip = part->GetClip(kMediaType_Video, 0);
    mProject.Execute(clip->CreateSetPlaybackSpeedAction(2));
    Add(GetMarkers(clip), "v", 1);
    mFile->AddRecord(MakeRecord("f", 35));
    ExpectEverywhere("a@10 v@16 b@20 f@35");
    EXPECT_EQ(Describe(GetMarkers(clip)), "a@-2.5 v@0.5 b@2.5 f@10");

    // The list gets replaced by a clone from the whole film, whose times count from 0. It has to
    // be fitted to its new owner: w, added at 2, must land at 15 + 2 = 17, and the others must not
    // move in the file.
    MarkerOwnerRef(clip)->ReplaceMarkers(mVideo->Clone());
    Add(GetMarkers(clip), "w", 2);
    ExpectEverywhere("a@10 v@16 w@17 b@20 f@35");
}

// The clip's zero point moves from 0 to 5 in the file with the new content, so the list's times
// shift by -5 and the file's stay. The marker added at 1 therefore goes to 6, and a@10 reads as 5
// in the clip.
TEST_F(MarkerFileTest, MarkersStayWithTheirPicturesWhenAClipGetsAnotherPartOfTheFile)
{
    Settle();
    const IMasterClipRef part = mFilm->CreateRangeCopy(Seconds(5), Seconds(50), true, true);
    const IClipRef clip = Place<IClip>(mFilm->CreateVideoChildClip(0));
    mProject.Execute(clip->CreateSetContentAction(part->GetClip(kMediaType_Video, 0)->GetContent()));
    Add(GetMarkers(clip), "v", 1);
    ExpectEverywhere("v@6 a@10 b@20");
    EXPECT_EQ(Describe(GetMarkers(clip)), "v@1 a@5 b@15");

    // Takes back the adding and the change of content, after which the clip counts from the start
    // of the file again.
    mProject.GetExecutor()->Undo(2);
    ExpectEverywhere("a@10 b@20");
    EXPECT_EQ(Describe(GetMarkers(clip)), "a@10 b@20");
}

// The content is replaced here without an undoable action, so the lists can't rely on one to shift
// their times. Each switch is followed by an edit whose place in the file shows which start the
// list counts from at that moment.
TEST_F(MarkerFileTest, MarkersStayWithTheirPicturesWhenAContentOrMasterClipIsSwitchedAtOnce)
{
    Settle();
    const IMasterClipRef part = mFilm->CreateRangeCopy(Seconds(5), Seconds(50), true, true);
    const auto item = VideoClipTrackItem::Create(mFilm->CreateVideoChildClip(0), Seconds(0), Seconds(5), 0);
    mProject.mRoot->AddChild(item);
    const IMarkersRef markers = GetMarkers(item->GetClip());

    IClipPrivateRef(item->GetClip())->ReplaceContent(part->GetClip(kMediaType_Video, 0)->GetContent());
    Add(markers, "v", 1);
    ExpectEverywhere("v@6 a@10 b@20");

    item->GetChildClip()->SwitchMasterClip(mFilm, {});
    Add(markers, "w", 1);
    ExpectEverywhere("w@1 v@6 a@10 b@20");

    // Both master clips belong to the same file, so the list follows the pictures and ignores the
    // offset of -3: x, added at 2, lands at 5 + 2 = 7.
    item->SwitchMasterClip(part, /*inTimeOffset=*/Seconds(-3), {}, /*inSetOriginalDuration=*/false, {});
    Add(markers, "x", 2);
    ExpectEverywhere("w@1 v@6 x@7 a@10 b@20");

    const auto other = MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{});
    // There are no common pictures in another file, so the offset counts. The part showed a at 10
    // - 5 = 5, and with 10 added it is at 15; w goes from -4 to 6 in the same way.
    item->SwitchMasterClip(Import(other), /*inTimeOffset=*/Seconds(10), {}, /*inSetOriginalDuration=*/false, {});
    EXPECT_EQ(Describe(markers), "w@6 v@11 x@12 a@15 b@25") << "in another file they follow the offset";
}

// Moving the start of the master clip to 5 must shift the lists of its own clips and of placed and
// detached ones alike. v at 1 and s at 2 go to 6 and 7 in the file, and a shows up at 5 in all
// four lists.
TEST_F(MarkerFileTest, MarkersStayWithTheirPicturesWhenTheBoundariesChange)
{
    const IMarkersRef placed = GetMarkers(Place<IClip>(mFilm->CreateVideoChildClip(0)));
    const IMarkersRef detached = GetMarkers(Place<IClip>(mFilm->CreateDetachedVideoChildClip(0)));
    Settle();
    mProject.Execute(mFilm->CreateSetContentBoundariesAction(Seconds(5), Seconds(50)));
    Add(placed, "v", 1);
    Add(mAudio, "s", 2);
    Settle();
    EXPECT_EQ(Describe(mFile->GetRecords()), "v@6 s@7 a@10 b@20");
    for (const IMarkersRef& markers : {mVideo, mAudio, placed, detached})
        EXPECT_EQ(Describe(markers), "v@1 s@2 a@5 b@15");

    // Invalid times remove the boundaries, so the clips count from the start of the file again.
    mProject.Execute(mFilm->CreateSetContentBoundariesAction(kTime_Invalid, kTime_Invalid));
    ExpectEverywhere("v@6 s@7 a@10 b@20");
    // Four steps: the removal of the boundaries, the two added markers and the setting of the
    // boundaries.
    mProject.GetExecutor()->Undo(4);
    ExpectEverywhere("a@10 b@20");
    EXPECT_EQ(Describe(placed), "a@10 b@20");
}

// A part that starts at 5 gets the whole file. Its a stands at 5 and the marker offset of 5 puts
// it at 10, its true place, while a marker added at 1 afterwards is written at 1.
TEST_F(MarkerFileTest, MarkersStayWithTheirPicturesWhenAPartBecomesTheWholeFile)
{
    Settle();
    const MasterClipRef part(mFilm->CreateRangeCopy(Seconds(5), Seconds(50), true, false));
    mProject.mRoot->AddChild(part);
    const IMarkersRef placed = GetMarkers(Place<IClip>(part->CreateVideoChildClip(0)));
    const IClipRef clip = part->GetClip(kMediaType_Video, 0);
    const UlvoUnknownRef media(IMediaContentRef(clip->GetContent())->GetMedia());
    part->UpdateClips({{clip, media}}, /*inMarkerOffset=*/Seconds(5), Seconds(100), true, false);
    Add(placed, "v", 1);
    ExpectEverywhere("v@1 a@10 b@20");
}

// By timecode the copy begins 5 seconds into the film, so a and b, at 10 and 20 there, stand at 5
// and 15 in the copy. Going back adds the 5 again: b, moved to 16 in the copy, is written at 21 in
// the film.
TEST_F(MarkerFileTest, MarkersStayWithTheirPicturesInACopyThatBeginsLater)
{
    const ClipRef placed = Place<Clip>(mFilm->CreateVideoChildClip(0));
    placed->SetRange({Seconds(20), Seconds(30)});
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov");
    copy->mStart = Seconds(5);
    Relink(copy, /*inAlignByTimecode=*/true);
    for (const IMarkersRef& markers : {mVideo, mAudio, placed->GetMarkers()}) EXPECT_EQ(Describe(markers), "a@5 b@15");
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"b"), Seconds(16)));
    Settle();
    // Linking alone puts no markers into the copy. Only b has been edited, so a stays in the lists
    // without being written.
    EXPECT_EQ(Describe(copy->GetRecords()), "b@16") << "nobody has edited the other one";
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    Relink(mFile, /*inAlignByTimecode=*/true);
    ExpectEverywhere("a@10 b@21");
    mProject.GetExecutor()->Undo(2);
    ExpectEverywhere("a@10 b@20");
}

// The last file begins after the marker's new place, so the marker lies before its start: 8 - 10 =
// -2 or 12 - 15 = -3. It can't stand in that file, yet the move has to survive there, also through
// saving and loading, until the film is linked again.
TEST_F(MarkerFileTest, AMoveReachesTheFilmByWayOfACopyThatBeginsAfterBothPlaces)
{
    const struct {
        double mPlace, mStart;
        bool mReopens;
    } cases[] = {{8, 10, false}, {8, 10, true}, {12, 15, false}, {12, 15, true}};
    int fileCount = 0;
    for (const auto& [place, start, reopens] : cases) {
        SCOPED_TRACE(testing::Message() << place << " " << start << " " << reopens);
        // A new path for each file keeps what one case has taught the manager away from the next.
        const auto makeFile = [&] {
            const std::string path = "/films/" + std::to_string(++fileCount);
            return MakeObject<TestMarkerFile>(Ulvo::MakeString(path), TestMarkerFile::Records{MakeRecord("a", 10)});
        };
        const TestMarkerFile::Ref film = makeFile(), copy = makeFile(), later = makeFile();
        later->SetRecords({});
        later->mStart = Seconds(start);
        MasterClipRef clip = Import(film);
        const auto placeClip = [&] {
            Place<Clip>(clip->CreateVideoChildClip(0))->SetRange({Seconds(20), Seconds(30)});
        };
        const auto link = [&](const TestMarkerFile::Ref& inFile) { Relink(clip, inFile, /*inAlignByTimecode=*/true); };
        placeClip();
        Settle();
        link(copy);
        const IMarkersRef markers = GetMarkers(clip->GetClip(kMediaType_Video, 0));
        mProject.Execute(markers->CreateMoveMarkerAction(markers->GetMarker(u"a"), Seconds(place)));
        Settle();
        link(later);
        if (reopens) {
            // From here on `clip` is the loaded master clip. The lambdas hold it by reference, so
            // placing and linking below act on that one.
            clip = MasterClipRef(LoadFast<IMasterClip>(Save(IMasterClipRef(clip))));
            Reopen(IMasterClipRef(clip), later);
            placeClip();
        }
        link(film);
        const std::string expected = "a@" + testing::PrintToString(place);
        EXPECT_EQ(Describe(GetMarkers(clip->GetClip(kMediaType_Video, 0))), expected);
        EXPECT_EQ(Describe(film->GetRecords()), expected);
    }
}

// The copy begins at 15, so a@10 lies at -5 in it. Moving it to 0 there means 15 in the film, and
// undoing a move must lead back to 10 and not to the copy's first picture.
TEST_F(MarkerFileTest, AMarkerThatLiesBeforeACopyKeepsItsPlaceInTheFilm)
{
    const struct {
        std::optional<double> mMove; // in the copy, which begins at 15
        bool mIsUndone;
        const char* mExpected;
    } cases[] = {{0, false, "a@15 b@20"}, {0, true, "a@10 b@20"}, {7, true, "a@10 b@20"}, {{}, false, "a@10 b@20"}};
    Place<Clip>(mFilm->CreateVideoChildClip(0))->SetRange({Seconds(20), Seconds(30)});
    Settle();
    for (const auto& [move, isUndone, expected] : cases) {
        SCOPED_TRACE(testing::Message() << move.value_or(-1) << isUndone);
        const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov");
        copy->mStart = Seconds(15);
        const auto bare = MakeObject<TestMarkerFile>(u"/films/bare.mov");
        Relink(copy, /*inAlignByTimecode=*/true);
        if (move) {
            mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(*move)));
            Settle();
            if (isUndone) mProject.Undo();
            Settle();
        } else {
            // Without an edit the marker goes through a second file that begins at 0 and has no
            // packet of markers. Nothing may be written there, and a must find its old place in
            // the film afterwards.
            Relink(bare, /*inAlignByTimecode=*/true);
            EXPECT_EQ(Describe(bare->GetRecords()), "") << "nobody has edited it";
        }
        Relink(mFile, /*inAlignByTimecode=*/true);
        ExpectEverywhere(expected);
        // In the case whose move was kept, the undo comes only now, with the film linked, so the
        // copy's time has to be translated back for it as well. In the other cases the film is at
        // its start already.
        if (move && !isUndone) mProject.Undo();
        ExpectEverywhere("a@10 b@20");
    }
}

// The path changes but the file is the same, so it isn't read a second time. The change from
// outside and the edit after it show that the link to the file still works both ways under the new
// path.
TEST_F(MarkerFileTest, AFileThatHasMovedIsStillKnown)
{
    Settle();
    mFile->mFilePath = u"/archive/beach.mov";
    Relink(mFile);
    EXPECT_EQ(mFile->mReadCount, 1);
    mFile->SetRecords({MakeRecord("a", 11)});
    Settle();
    Add(mVideo, "v", 1);
    ExpectEverywhere("v@1 a@11");
}

// At first the new file shows no packet, which must not be read as a film without markers. The
// next edit reads again and finds o@5, and the former file's markers stay in the list beside it.
TEST_F(MarkerFileTest, ANewFileWhosePacketComesLateTakesNoMarkerAway)
{
    Settle();
    const auto other = MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{MakeRecord("o", 5)});
    other->mHidesPacket = true;
    Relink(other);
    other->mHidesPacket = false;
    Add(mVideo, "v", 1);
    Settle();
    EXPECT_EQ(Describe(mVideo), "v@1 o@5 a@10 b@20");
}

// The empty copy has no record to delete, so the removal can't spread by way of the file. The
// sound's list must hear of it all the same, and the film must lose the marker once it is linked
// again.
TEST_F(MarkerFileTest, AMarkerThatTheLinkedCopyHasNotLeavesAllClipsAtOnceAndComesBackWithTheUndo)
{
    Settle();
    Relink(MakeObject<TestMarkerFile>(u"/films/copy.mov"));
    Remove(u"a");
    Settle();
    for (const IMarkersRef& markers : {mVideo, mAudio}) EXPECT_EQ(Describe(markers), "b@20");
    Relink(mFile);
    ExpectEverywhere("b@20");
    mProject.Undo();
    ExpectEverywhere("a@10 b@20");
}

// The placed clip was made without the marker, so the undo has to give it one that it never had.
// The loop checks this with a file that lacks the marker and then with the film that has lost it.
TEST_F(MarkerFileTest, AClipThatWasPlacedAfterARemovalShowsTheMarkerOnceThatIsUndone)
{
    Settle();
    Remove(u"a");
    const IMarkersRef placed = GetMarkers(Place<IClip>(mFilm->CreateVideoChildClip(0)));
    for (const auto& file : {MakeObject<TestMarkerFile>(u"/films/copy.mov"), mFile}) {
        Relink(file);
        mProject.Undo();
        Settle();
        EXPECT_EQ(Describe(placed), "a@10 b@20");
        // Removes the marker again so that the second file meets the same situation as the first.
        mProject.Redo();
    }
}

// The second film has heard of the removal, then goes to a copy and isn't there when the undo
// reaches the file. When it comes back with its old knowledge, it must not remove the marker
// again.
TEST_F(MarkerFileTest, ARemovalThatIsUndoneWhileACopyIsLinkedDoesNotComeBackWithThat)
{
    const MasterClipRef other = Import(mFile);
    Settle();
    Remove(u"a");
    Settle();
    Relink(other, MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords()));
    mProject.Undo();
    Settle();
    Relink(other, mFile);
    ExpectEverywhere("a@10 b@20");
    EXPECT_EQ(Describe(GetMarkers(other->GetClip(kMediaType_Video, 0))), "a@10 b@20");
}

// The file "wrong" has no markers both times it is linked. At the second time a has been removed
// and brought back, and its absence there must not count as a deletion, since that file never had
// it.
TEST_F(MarkerFileTest, AMarkerThatIsBackStaysWhenAFilmIsLinkedAgainThatHasNeverHadIt)
{
    const auto wrong = MakeObject<TestMarkerFile>(u"/films/wrong.mov");
    Settle();
    Remove(u"a");
    Settle();
    Relink(wrong);
    Relink(MakeObject<TestMarkerFile>(u"/films/bare.mov"));
    mProject.Undo();
    Settle();
    Relink(wrong);
    EXPECT_EQ(Describe(mVideo), "a@10 b@20");
    EXPECT_EQ(Describe(mAudio), "a@10 b@20");
    EXPECT_EQ(Describe(wrong->GetRecords()), "");
}

// The marker n is new to the film and the picture's list brings it there, but the comment was made
// in the sound's list alone. Both have to end up on one marker: the move to 35 from one list and
// the comment from the other.
TEST_F(MarkerFileTest, ACommentThatWasMadeInTheSoundReachesTheFilmThoughThePicturesBringTheMarkerThere)
{
    Settle();
    Relink(MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords()));
    Add(mVideo, "n", 30);
    Settle();
    const auto sound = MakeObject<TestMarkerFile>(u"/films/sound.wav");
    sound->mVideo.clear();
    Relink(sound);
    mProject.Execute(mAudio->GetMarker(u"n")->CreateSetMarkerCommentsAction(u"said"));
    Settle();
    Relink(mFile);
    // The sound file has no picture, so the list is taken from the clip that the film has now and
    // not from mVideo.
    const IMarkersRef pictures = GetMarkers(mFilm->GetClip(kMediaType_Video, 0));
    mProject.Execute(pictures->CreateMoveMarkerAction(pictures->GetMarker(u"n"), Seconds(35)));
    Settle();
    // An edit in the sound's list makes that one write too, after the picture's. It must add its
    // comment without setting n back to 30.
    Add(mAudio, "s", 1);
    Settle();
    EXPECT_EQ(Describe(mFile->GetRecords()), "s@1 a@10 b@20 n@35");
    for (const IMarkersRef& markers : {pictures, mAudio}) {
        EXPECT_EQ(Describe(markers), "s@1 a@10 b@20 n@35");
        EXPECT_EQ(markers->GetMarker(u"n")->GetComment(), u"said");
    }
}

// The copy still has the values from before the edit, so the undo changes nothing in it. That the
// film has the edited values must be remembered all the same, so that the undo is written when the
// film returns, whether the copy can be written or not.
TEST_F(MarkerFileTest, AnUndoHoldsInTheFilmThoughACopyWasLinkedThatHasNotHadTheEdit)
{
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
    Settle();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(30)));
    for (const bool isWritable : {false, true}) {
        SCOPED_TRACE(isWritable);
        ExpectEverywhere("b@20 a@30");
        copy->mIsWritable = isWritable;
        Relink(copy);
        mProject.GetExecutor()->Undo(2);
        Settle();
        Relink(mFile);
        ExpectEverywhere("a@10 b@20");
        for (const IMarkersRef& markers : {mVideo, mAudio}) EXPECT_EQ(markers->GetMarker(u"a")->GetComment(), u"");
        // Restores comment and move for the second round, which begins by expecting a@30
        // everywhere.
        mProject.GetExecutor()->Redo(2);
    }
}

// As above, but the knowledge has to pass through a saved document. The records are taken after
// the edit and before the undo, so the film comes back with a@30 and its comment, and the document
// alone knows that both were taken back.
TEST_F(MarkerFileTest, AnUndoInACopyThatHasNotHadTheEditHoldsInTheFilmAfterTheNextOpening)
{
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
    Settle();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(30)));
    Settle();
    const TestMarkerFile::Records records = mFile->GetRecords();
    Relink(copy);
    mProject.GetExecutor()->Undo(2);
    Settle();
    OpenWithCopy(Save(mFilm), copy, records, [&](const IMarkersRef& inMarkers) {
        EXPECT_EQ(Describe(inMarkers), "a@10 b@20");
        EXPECT_EQ(inMarkers->GetMarker(u"a")->GetComment(), u"");
        EXPECT_EQ(Describe(mFile->GetRecords()), "a@10 b@20");
    });
}

// The roles are exchanged here: the document opens with the film that has the undo, and the
// fixture's file plays a copy that still has a@30. On meeting it, the list must keep 10 and not
// take 30 for a newer change.
TEST_F(MarkerFileTest, AnUndoHoldsAfterTheNextOpeningAlsoInACopyThatWasMadeBeforeIt)
{
    const auto film = MakeObject<TestMarkerFile>(u"/films/film.mov", mFile->GetRecords());
    const MasterClipRef clip = Import(film);
    const IMarkersRef markers = GetMarkers(clip->GetClip(kMediaType_Video, 0));
    Settle();
    mProject.Execute(markers->CreateMoveMarkerAction(markers->GetMarker(u"a"), Seconds(30)));
    Settle();
    const TestMarkerFile::Records records = film->GetRecords();
    mProject.Undo();
    Settle();
    OpenWithCopy(Save(clip), film, records,
                 [](const IMarkersRef& inMarkers) { EXPECT_EQ(Describe(inMarkers), "a@10 b@20"); });
}

// The move to 12 waits for the film while another file is linked, so the document has to store it
// with its times. With a thousands separator in the global locale, a number written or read
// through a locale-dependent stream would come out differently and the text would not be the same.
TEST_F(MarkerFileTest, SavedAgainADocumentSaysTheSameOfAnEditThatWaitsForTheNextFilmInEachLocale)
{
    struct FrenchNumbers : std::numpunct<char> {
        char do_thousands_sep() const override { return ' '; }
        std::string do_grouping() const override { return "\3"; }
    };
    Settle();
    Relink(MakeObject<TestMarkerFile>(u"/films/other.mov"));
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(12)));
    const std::string text = Save(mFilm);
    // The locale takes ownership of the facet, so nothing deletes it here. The loop below uses
    // EXPECT and not ASSERT, which lets a mismatch still reach the line that restores the former
    // locale.
    const std::locale previous = std::locale::global(std::locale(std::locale::classic(), new FrenchNumbers));
    for (const auto& film : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)})
        EXPECT_EQ(Save(film), text);
    std::locale::global(previous);
}

// They take the values of a section that they don't know for those of the list.
TEST_F(MarkerFileTest, OtherReadersFindTheListsOwnValuesBesideWhatItTellsOfFilms)
{
    Settle();
    Relink(MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords()));
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(12)));
    const std::string text = Save(mFilm);
    // `[^]*?` matches across lines but as little as possible, and `\1` makes a section end at its
    // own closing tag. The list ends at the closing tag that is indented by one tab.
    const std::regex list("<Markers ObjectID[^]*?\n\t</Markers>"),
        sections("<(UnwrittenMarkers|EditedMarkers|Films)[^]*?</\\1>"), key("<([A-Za-z]+)");
    // Collects the names of the opening tags. A closing tag has a slash after the bracket and so
    // doesn't match.
    const auto getKeys = [&](const std::string& inText) {
        std::set<std::string> keys;
        for (std::sregex_iterator found(inText.begin(), inText.end(), key), end; found != end; ++found)
            keys.insert((*found)[1]);
        return keys;
    };
    std::smatch found;
    ASSERT_TRUE(std::regex_search(text, found, list));
    const std::string withSections = found.str(), ownPart = std::regex_replace(withSections, sections, "");
    std::string inSections;
    for (std::sregex_iterator section(withSections.begin(), withSections.end(), sections), end; section != end;
         ++section)
        inSections += section->str();
    const std::set<std::string> keys = getKeys(inSections);
    EXPECT_THAT(keys, testing::IsSupersetOf({"MarkerInFile", "EditedValues", "FilePath"}));
    // A reader that skips unknown sections but reads their contents would let these values replace
    // the list's own. So no tag name may occur both inside the sections and in the rest of the
    // list.
    for (const std::string& own : getKeys(ownPart)) EXPECT_FALSE(keys.contains(own)) << own;
}

// The same two markers have one pair of IDs in the file and another in its copy. An edit made in
// the copy must find its counterpart in the file by something other than the ID, or the file would
// get a and b twice.
TEST_F(MarkerFileTest, AFilmHasEachMarkerOnceThoughItWasEditedInACopyWithOtherIDsBeforeTheLastOpening)
{
    for (const char16_t* const path : {u"/films/first.mov", u"/films/second.mov"}) {
        const TestMarkerFile::Records records = mFile->GetRecords();
        const auto file = MakeObject<TestMarkerFile>(path, records);
        const auto copy = MakeObject<TestMarkerFile>(UTF16String(path) + u".copy", records);
        for (const auto& each : {file, copy}) each->RenewMarkerIDs();
        const MasterClipRef film = Import(file), cutWithCopy = Import(copy);
        const IMarkersRef markers = GetMarkers(film->GetClip(kMediaType_Video, 0));
        Settle();
        Relink(film, copy);
        mProject.Execute(markers->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
        mProject.Execute(markers->CreateMoveMarkerAction(markers->GetMarker(u"b"), Seconds(30)));
        Settle();
        // The first round saves the film that has been linked to both files. The second saves one
        // that has only ever been linked to the copy, so its document can tell nothing of the IDs
        // in the other file.
        const std::string text = Save(path == std::u16string(u"/films/first.mov") ? film : cutWithCopy);
        StartNewSession();
        const IMasterClipRef loaded = LoadFast<IMasterClip>(text);
        const IMarkersRef loadedMarkers = Reopen(loaded, copy);
        mProject.Execute(loadedMarkers->GetMarker(u"b")->CreateSetMarkerCommentsAction(u"later"));
        Settle();
        Relink(MasterClipRef(loaded), file);
        EXPECT_EQ(Describe(loadedMarkers), "a@10 b@30");
        EXPECT_EQ(Describe(file->GetRecords()), "a@10 b@30");
        EXPECT_EQ(loadedMarkers->GetMarker(u"a")->GetComment(), u"said");
    }
}

// The film's IDs change while the project is closed, so the document's knowledge of them is out of
// date. The move is made in the copy, where the old IDs are all there is, and must reach the
// marker that now has a new one, without leaving a second a at 10.
TEST_F(MarkerFileTest, AFilmThatGotNewIDsWhileTheProjectWasClosedGetsAnEditThatWasMadeInACopySince)
{
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/bare.mov");
    Relink(copy);
    const std::string text = Save(mFilm);
    StartNewSession();
    mFile->RenewMarkerIDs();
    const IMasterClipRef film = LoadFast<IMasterClip>(text);
    const IMarkersRef markers = Reopen(film, copy);
    mProject.Execute(markers->CreateMoveMarkerAction(markers->GetMarker(u"a"), Seconds(30)));
    Settle();
    Relink(MasterClipRef(film), mFile);
    EXPECT_EQ(Describe(markers), "b@20 a@30");
    EXPECT_EQ(Describe(mFile->GetRecords()), "b@20 a@30");
}

// The copy's a has an ID of its own, is moved to 30 and then removed. The film still has it at 10
// under the first ID, so the document must keep enough about the removed marker to recognise it
// there.
TEST_F(MarkerFileTest, AMarkerThatWasEditedAndRemovedInACopyWithOtherIDsLeavesTheFilmAfterTheNextOpening)
{
    const TestMarkerFile::Records records = mFile->GetRecords();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", records);
    copy->RenewMarkerIDs();
    Settle();
    Relink(copy);
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(30)));
    Settle();
    Remove(u"a");
    Settle();
    OpenWithCopy(Save(mFilm), copy, records, [&](const IMarkersRef& inMarkers) {
        EXPECT_EQ(Describe(inMarkers), "b@20");
        EXPECT_EQ(Describe(mFile->GetRecords()), "b@20");
    });
}

// Removing a and undoing that makes it an added marker in the copy. When the film shows up with a
// under a new ID, the two must be joined, with the comment, instead of standing side by side at
// 10.
TEST_F(MarkerFileTest, AMarkerThatIsAddedAgainInACopyIsKnownInAFilmThatHasGotNewIDsByTheNextOpening)
{
    const auto withNewIDs = MakeObject<TestMarkerFile>(u"/films/new.mov", mFile->GetRecords());
    withNewIDs->RenewMarkerIDs();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/bare.mov");
    Settle();
    Relink(copy);
    Remove(u"a");
    mProject.Undo();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    Settle();
    OpenWithCopy(Save(mFilm), copy, withNewIDs->GetRecords(), [&](const IMarkersRef& inMarkers) {
        EXPECT_EQ(Describe(inMarkers), "a@10 b@20");
        EXPECT_EQ(inMarkers->GetMarker(u"a")->GetComment(), u"said");
    });
}

// The records are taken before c was added, so the film seems to have lost c when it is linked at
// the end. The document was saved twice with the copy in between and must still know that the film
// once had c, since only then does its absence mean a deletion.
TEST_F(MarkerFileTest, AFilmMayLoseAMarkerWhileDocumentsOfACopyThatLacksItAreOpenedAndSaved)
{
    const TestMarkerFile::Records records = mFile->GetRecords();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/bare.mov");
    Settle();
    Add(mVideo, "c", 30);
    Settle();
    Relink(copy);
    const std::string text = Save(mFilm);
    StartNewSession();
    const IMasterClipRef film = LoadFast<IMasterClip>(text);
    Reopen(film, copy);
    OpenWithCopy(Save(film), copy, records,
                 [](const IMarkersRef& inMarkers) { EXPECT_EQ(Describe(inMarkers), "a@10 b@20"); });
}

// Undoing the move and the adding and redoing only the adding leaves n at 8, while film and copy
// were last written with 24. The marker that was added anew has to win over both, also after
// loading.
TEST_F(MarkerFileTest, AMarkerThatIsAddedAgainInACopyStaysAsItIsThereAfterTheNextOpening)
{
    Add(mVideo, "n", 8);
    Settle();
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"n"), Seconds(24)));
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
    Relink(copy);
    mProject.GetExecutor()->Undo(2);
    mProject.Redo();
    Settle();
    const IMasterClipRef film = LoadFast<IMasterClip>(Save(mFilm));
    const IMarkersRef markers = Reopen(film, copy);
    Relink(MasterClipRef(film), mFile);
    EXPECT_EQ(Describe(markers), "n@8 a@10 b@20");
    EXPECT_EQ(Describe(mFile->GetRecords()), "n@8 a@10 b@20");
}

// One list comments on a and the other moves it, in either order, so each has heard of the other's
// edit by way of the film. Undone in a file without the marker, both edits must vanish from both
// lists although no file can carry the news.
TEST_F(MarkerFileTest, EditsOfTwoClipsAreUndoneAtOnceInACopyThatLacksTheMarker)
{
    Settle();
    const auto comment = [&](const IMarkersRef& inMarkers) {
        mProject.Execute(inMarkers->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
        Settle();
    };
    const auto move = [&](const IMarkersRef& inMarkers) {
        mProject.Execute(inMarkers->CreateMoveMarkerAction(inMarkers->GetMarker(u"a"), Seconds(30)));
        Settle();
    };
    for (const bool movesFirst : {false, true}) {
        SCOPED_TRACE(movesFirst);
        if (movesFirst) move(mVideo);
        comment(mAudio);
        if (!movesFirst) move(mVideo);
        Relink(MakeObject<TestMarkerFile>(movesFirst ? u"/films/first.mov" : u"/films/second.mov"));
        mProject.GetExecutor()->Undo(2);
        Settle();
        for (const IMarkersRef& markers : {mVideo, mAudio}) {
            EXPECT_EQ(Describe(markers), "a@10 b@20");
            EXPECT_EQ(markers->GetMarker(u"a")->GetComment(), u"");
        }
        // Lets the undos reach the film, so that the second round starts with a@10 and no comment
        // again.
        Relink(mFile);
    }
}

TEST_F(MarkerFileTest, WhatAnotherProgramHasChangedInACopyStaysThere)
{
    Settle();
    TestMarkerFile::Records records = mFile->GetRecords();
    // The file has not been written yet and still has its first order, b before a, so index 0 is
    // the marker at 20.
    records[0]->SetName(u"copied");
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", records);
    Relink(copy);
    EXPECT_EQ(Describe(mVideo), "a@10 copied@20");
    mProject.Execute(mVideo->GetMarker(u"copied")->CreateSetMarkerCommentsAction(u"said"));
    Settle();
    // The comment has made the list write the copy, which puts it in time order. Index 0 is now
    // a@10 and index 1 the one at 20.
    records = copy->GetRecords();
    records[0]->SetName(u"first");
    records[1]->SetName(u"second");
    copy->SetRecords(records);
    Settle();
    EXPECT_EQ(Describe(mVideo), "first@10 second@20");
    Relink(mFile);
    // This edit makes the list write the film. The names that another program gave in the copy
    // must not go along, but the comment, which is the user's own edit, must.
    Add(mVideo, "n", 30);
    ExpectEverywhere("a@10 b@20 n@30");
    EXPECT_EQ(mAudio->GetMarker(u"b")->GetComment(), u"said");
}

// The film has received "here" before the project was saved, so the rename is no longer waiting.
// If the document told it as such, it would undo the later change to "there" when the film is
// linked.
TEST_F(MarkerFileTest, WhatAnotherProgramMakesOfAnEditedMarkerHoldsWhenTheProjectHasBeenOpenedWithACopy)
{
    Settle();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerNameAction(u"here"));
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
    Relink(copy);
    const std::string text = Save(mFilm);
    // The text is kept small: the values that the film had are spelled out only where they differ
    // from the list's, which isn't so here.
    EXPECT_THAT(text, Not(testing::HasSubstr("<MarkerInFile>"))); // each former film would add one for each marker
    TestMarkerFile::Records records = mFile->GetRecords();
    records[0]->SetName(u"there");
    for (const auto& film : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)}) {
        mFile->SetRecords(records);
        const IMarkersRef markers = Reopen(film, copy);
        Relink(MasterClipRef(film), mFile);
        EXPECT_EQ(Describe(markers), "there@10 b@20");
        EXPECT_EQ(Describe(mFile->GetRecords()), "there@10 b@20");
    }
}

// The two files hold the same marker under two names, b and full. The clip that comes over after
// the edit must take the film's name. It has never renamed anything, so its b is no edit that
// could be written.
TEST_F(MarkerFileTest, AFilmKeepsItsNamesThoughAClipComesFromACopyWithOtherOnesAfterAnEdit)
{
    Settle();
    TestMarkerFile::Records records = mFile->GetRecords();
    records[0]->SetName(u"full");
    const auto film = MakeObject<TestMarkerFile>(u"/films/full.mov", records);
    const MasterClipRef other = Import(mFile);
    const IMarkersRef markers = GetMarkers(other->GetClip(kMediaType_Video, 0));
    Settle();
    Relink(film);
    mProject.Execute(mVideo->GetMarker(u"full")->CreateSetMarkerCommentsAction(u"said"));
    Settle();
    Relink(other, film);
    EXPECT_EQ(Describe(markers), "a@10 full@20");
    EXPECT_EQ(Describe(film->GetRecords()), "a@10 full@20");
}

TEST_F(MarkerFileTest, AFilmKeepsWhatAnotherProgramHasMadeOfAMarkerThoughItsCopyHasAnotherValue)
{
    const IMarkersRef placed = GetMarkers(Place<IClip>(mFilm->CreateVideoChildClip(0)));
    const IMarkersRef lists[] = {placed, mVideo, mAudio};
    // Changes the duration of all markers in the film as another program would, through the
    // records and not through a list.
    const auto changeOutside = [&](double inDuration) {
        const TestMarkerFile::Records records = mFile->GetRecords();
        for (const auto& record : records) record->SetDuration(Seconds(inDuration));
        mFile->SetRecords(records);
        Settle();
    };
    Settle();
    for (const IMarkersRef& editor : lists) {
        const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
        Relink(copy);
        mProject.Execute(editor->GetMarker(u"b")->CreateSetMarkerCommentsAction(u"said"));
        Settle();
        Relink(mFile);
        // The film says 12 now while the copy still says 0. Passing through the copy gives the
        // lists 0 for a while, and this must not be written to the film as an edit when they
        // return.
        changeOutside(12);
        Relink(copy);
        Relink(mFile);
        Add(editor, "v", 1);
        Settle();
        for (const IMarkersRef& list : lists) EXPECT_EQ(list->GetMarker(u"b")->GetDuration(), Seconds(12));
        // Sets the duration back so that the copy which the next round makes has 0 again.
        changeOutside(0);
    }
}

// One film is linked to the copy and the other to the file, and they take turns editing the same
// marker. The comment was last made in the one and the place in the other, so which edit is later
// has to be decided for each value, and not for the marker as a whole.
TEST_F(MarkerFileTest, TheLastEditOfAValueHoldsWhicheverClipReachesTheFilmFirst)
{
    const MasterClipRef other = Import(mFile);
    const IMarkersRef markers = GetMarkers(other->GetClip(kMediaType_Video, 0));
    Settle();
    Relink(MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords()));
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"first"));
    Settle();
    mProject.Execute(markers->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"last"));
    mProject.Execute(markers->CreateMoveMarkerAction(markers->GetMarker(u"a"), Seconds(11)));
    Settle();
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(12)));
    Settle();
    Relink(mFile);
    ExpectEverywhere("a@12 b@20");
    for (const IMarkersRef& each : {mVideo, mAudio, markers}) EXPECT_EQ(each->GetMarker(u"a")->GetComment(), u"last");
}

// A shift of the whole list starts no write of its own, so the count stays at 0. It isn't
// forgotten, though: the next edit takes it along, and a and b are written at 12 and 22.
TEST_F(MarkerFileTest, AShiftOfAllMarkersReachesTheFileWithTheNextEdit)
{
    Settle();
    mProject.Execute(mVideo->CreateOffsetMarkersWithNativeTimeAction(Seconds(2)));
    Settle();
    EXPECT_EQ(mFile->mWriteCount, 0);
    Add(mVideo, "v", 1);
    ExpectEverywhere("v@1 a@12 b@22");
}

// With 50 placed clips, a read or write for each list would show in the counts. They have to share
// one write and fewer than ten reads.
TEST_F(MarkerFileTest, ACopyOfAFilmThatHasManyClipsIsReadAndWrittenAFewTimes)
{
    for (int clip = 0; clip < 50; ++clip) Place<IClip>(mFilm->CreateVideoChildClip(0));
    Add(mVideo, "v", 1);
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", TestMarkerFile::Records{MakeRecord("a", 10)});
    Relink(copy);
    // v goes to the copy because a user has added it. b is only known from the film and isn't
    // written.
    EXPECT_EQ(Describe(copy->GetRecords()), "v@1 a@10");
    EXPECT_EQ(copy->mWriteCount, 1);
    EXPECT_LT(copy->mReadCount, 10);
}

// The write of v belongs to the former file. When it ends, the list is already with the other one
// and must not compare the written records with that, or v, a and b would seem to be deleted
// there.
TEST_F(MarkerFileTest, AWriteThatEndsAfterTheClipHasGoneToAnotherFileTakesNoMarkerAway)
{
    const auto other = MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{MakeRecord("o", 5)});
    const IClipRef placed = Place<IClip>(mFilm->CreateVideoChildClip(0));
    const IContentRef content = Import(other)->GetClip(kMediaType_Video, 0)->GetContent();
    Settle();
    mFile->mWritesLater = true;
    Add(GetMarkers(placed), "v", 1);
    Settle();
    IClipPrivateRef(placed)->ReplaceContent(content);
    mFile->EndWrite();
    Settle();
    EXPECT_EQ(Describe(GetMarkers(placed)), "v@1 o@5 a@10 b@20");
    Add(GetMarkers(placed), "w", 2);
    Settle();
    // v was an edit for the former file, which has it by now, so the other file gets w alone.
    EXPECT_EQ(Describe(other->GetRecords()), "w@2 o@5");

    Add(mVideo, "x", 3);
    Settle();
    // The same once more with the whole master clip relinked while the write of x is open, and not
    // just the content of one clip.
    mFilm->UpdateClipsFromMedia(Open(other), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                qelmediatypes::kFrameRate_Audio48000, /*inAlignByTimecode=*/false);
    mFile->EndWrite();
    Settle();
    EXPECT_EQ(Describe(mVideo), "v@1 w@2 x@3 o@5 a@10 b@20");
}

TEST_F(MarkerFileTest, AListFollowsItsOwnerToAnotherFileAndKeepsItsMarkers)
{
    Settle();
    const auto other = MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{MakeRecord("o", 5)});
    const IClipRef otherClip = Import(other)->GetClip(kMediaType_Video, 0);
    // The clone comes from a list of the first file. Once it belongs to a clip of the other file,
    // its edits must go there, and a and b count as foreign and are not written.
    MarkerOwnerRef(otherClip)->ReplaceMarkers(mVideo->Clone());
    Add(GetMarkers(otherClip), "v", 1);
    Settle();
    EXPECT_EQ(mFile->mWriteCount, 0);
    EXPECT_EQ(Describe(GetMarkers(otherClip)), "v@1 o@5 a@10 b@20");
    EXPECT_EQ(Describe(other->GetRecords()), "v@1 o@5") << "the others belong to the former file";

    mFile->AddRecord(MakeRecord("late", 30));
    Pump();
    // The read that has found "late" is finished but not yet merged. The list then goes to the
    // third file, and a result that belongs to the former one must be dropped, so "late" doesn't
    // appear.
    mWorker->Run();
    const auto third = MakeObject<TestMarkerFile>(u"/films/third.mov", TestMarkerFile::Records{MakeRecord("t", 7)});
    Relink(third);
    EXPECT_EQ(Describe(mVideo), "t@7 a@10 b@20");
}

// A program that renders a file anew may write a packet without a marker section. That differs
// from a section without markers: it takes nothing from the lists, and the next edit writes their
// whole contents into it, since the file can't be expected to have them any more.
TEST_F(MarkerFileTest, APacketThatSaysNothingOfMarkersTakesNoneAwayAndGetsThemWithTheNextEdit)
{
    Settle();
    TXMPMeta meta;
    meta.SetProperty("urn:other", "o", "title", {"Rendered again", {}, {}});
    std::string packet;
    meta.SerializeToBuffer(&packet);
    for (const bool wasWithoutPacket : {false, true}) {
        if (wasWithoutPacket) mFile->SetPacket("");
        Settle();
        mFile->SetPacket(packet);
        Settle();
        EXPECT_EQ(mFile->GetPacket(), packet);
        EXPECT_EQ(Describe(mAudio), "a@10 b@20");
        Add(mVideo, "v", 1);
        ExpectEverywhere("v@1 a@10 b@20");
        // The title shows that the markers were merged into the packet that the other program
        // wrote.
        EXPECT_THAT(mFile->GetPacket(), HasSubstr("Rendered again"));
        mProject.Undo();
        ExpectEverywhere("a@10 b@20");
    }
    mProject.Execute(mVideo->CreateRemoveMarkersAction({}));
    ExpectEverywhere("");
}

// The content state can't serve as proof of a change with such a host, as it differs each time it
// is asked for. One read for each message keeps the lists from reading in an endless circle.
TEST_F(MarkerFileTest, AHostWhoseStateDiffersEachTimeIsReadOnceForEachMessage)
{
    mFile->mHasNewStateEachTime = true;
    Settle();
    EXPECT_EQ(mFile->mReadCount, 1);
    mFile->Send(MediaMetaDataChangedMessage({}, 0));
    Settle();
    EXPECT_EQ(mFile->mReadCount, 2);
}

TEST_F(MarkerFileTest, SoundFromAnotherFileKeepsTheMarkersOfItsOwn)
{
    const auto sound = MakeObject<TestMarkerFile>(u"/films/sound.wav", TestMarkerFile::Records{MakeRecord("s", 5)});
    sound->mVideo.clear();
    std::vector<IMediaRef> media = Open(mFile);
    // The film takes its first sound from the second file, which has a marker of its own. A list
    // must follow the file that its clip's media comes from and not the master clip.
    media.push_back(Open(sound)[0]);
    const IMasterClipRef film = MasterClipFactory::CreateMasterClip(media, qelmediatypes::kTimeDisplay_25Timecode);
    mProject.mRoot->AddChild(film);
    Settle();
    const TrackItemGroupRef items(TrackItemSelectionFactory::CreateSelection(
        film, kRate, {}, /*inDetachFromMasterClip=*/false, TrackItemSelectionMode::kTrackItemSelectionMode_Clip));
    std::vector<std::string> markers;
    for (const TrackItemRef& item : items->GetTrackItems())
        markers.push_back(Describe(GetMarkers(ClipTrackItemRef(item)->GetClip())));
    // Three items come out of the film, two from the first file and the sound from the other.
    // Their order doesn't matter here.
    EXPECT_THAT(markers, testing::UnorderedElementsAre("a@10 b@20", "a@10 b@20", "s@5"));
}

TEST_F(MarkerFileTest, ClonesInOneListAndTextsThatXMLCannotHoldStay)
{
    Settle();
    // The clone starts with the same values as its source in the same list, and must be a marker
    // of its own from the start, or the move to 30 would hit both.
    const IMarkerRef clone = mVideo->GetMarker(u"a")->Clone();
    mProject.Execute(mVideo->CreateAddMarkerAction(clone));
    mProject.Execute(mVideo->CreateMoveMarkerAction(clone, Seconds(30)));
    // XML 1.0 can't hold this control character, so the comment can't come back from the file as
    // it was. The list keeps the user's text when it reads the file again because of f.
    mProject.Execute(clone->CreateSetMarkerCommentsAction(u"\x01"));
    Settle();
    mFile->AddRecord(MakeRecord("f", 40));
    ExpectEverywhere("a@10 b@20 a@30 f@40");
    EXPECT_EQ(clone->GetComment(), u"\x01");
}

// Turns a new document into an old one that tells nothing of what the file had, which of the
// list's markers were edited or which films it knew. The list's own values stay.
static std::string WithoutUnwrittenMarkers(const std::string& inDocument)
{
    const std::regex sections("<(UnwrittenMarkers|EditedMarkers|Films)[^]*?</\\1>");
    return std::regex_replace(inDocument, sections, "");
}

// In earlier versions a clone had the ID of its source.
TEST_F(MarkerFileTest, CopiesWithOneIDStayInTheFilmAndInItsProject)
{
    // Two of the records share the ID "a", as the test's records take their names for IDs. Neither
    // may be dropped as a double of the other.
    const TestMarkerFile::Records records{MakeRecord("a", 10), MakeRecord("b", 20), MakeRecord("a", 30)};
    mFile->SetRecords(records);
    ExpectEverywhere("a@10 b@20 a@30");
    // Gives the markers in the document the ID "a" as well. The pattern doesn't match an ID that
    // contains a b, so the marker b keeps its own.
    const std::string now = std::regex_replace(Save(mFilm), std::regex("(\"mMarkerID\":\")[^\"b]*\""), "$1a\"");
    for (const std::string& text : {now, WithoutUnwrittenMarkers(now)}) {
        StartNewSession();
        mFile->SetRecords(records);
        const IMarkersRef markers = Reopen(LoadFast<IMasterClip>(text));
        Add(markers, "v", 1);
        Settle();
        EXPECT_EQ(Describe(markers), "v@1 a@10 b@20 a@30");
        EXPECT_EQ(Describe(mFile->GetRecords()), "v@1 a@10 b@20 a@30");
    }
}

// The sound's list knows the clone only from the file. Its move must hit the clone and leave the
// source at 10, and the comment that the picture's list makes on the source must not go to the
// clone.
TEST_F(MarkerFileTest, AMarkerAndItsCloneStayApartWhenTwoClipsEditThem)
{
    Settle();
    const IMarkerRef clone = mVideo->GetMarker(u"a")->Clone();
    mProject.Execute(mVideo->CreateAddMarkerAction(clone));
    mProject.Execute(clone->CreateSetMarkerNameAction(u"clone"));
    Settle();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    mProject.Execute(mAudio->CreateMoveMarkerAction(mAudio->GetMarker(u"clone"), Seconds(5)));
    ExpectEverywhere("clone@5 a@10 b@20");
    for (const IMarkersRef& markers : {mVideo, mAudio}) EXPECT_EQ(markers->GetMarker(u"a")->GetComment(), u"said");
}

// The same marker object leaves one list and enters another. Depending on the round, the file
// hears of the cut first or sees cut and paste together, and may give the marker a new ID
// afterwards. In each case it must stand in the file once.
TEST_F(MarkerFileTest, AMarkerThatIsCutFromAClipAndPastedIntoAnotherStandsInTheFilmOnce)
{
    for (const bool isAtOnce : {false, true}) {
        for (const bool getsNewID : {false, true}) {
            SCOPED_TRACE(std::to_string(isAtOnce) + std::to_string(getsNewID));
            mFile->SetRecords({MakeRecord("a", 10), MakeRecord("b", 20)});
            Settle();
            const IMarkerRef marker = mVideo->GetMarker(u"a");
            mProject.Execute(mVideo->CreateRemoveMarkerAction(marker));
            if (!isAtOnce) Settle();
            mProject.Execute(mAudio->CreateAddMarkerAction(marker));
            ExpectEverywhere("a@10 b@20");
            if (getsNewID) mFile->RenewMarkerIDs();
            Settle();
            mProject.Undo();
            ExpectEverywhere("b@20");
            // Going back, forth and back over the cut makes sure that the removal from the first
            // list still matches the marker after it has been through the second.
            mProject.Undo();
            mProject.Redo();
            mProject.Undo();
            ExpectEverywhere("a@10 b@20");
        }
    }
}

// It counts from another start there.
TEST_F(MarkerFileTest, AMarkerThatIsPastedIntoAPartOfItsFilmStaysWhereItIs)
{
    const IMasterClipRef part = mFilm->CreateRangeCopy(Seconds(5), Seconds(50), true, true);
    mProject.mRoot->AddChild(part);
    Settle();
    const IMarkerRef marker = mVideo->GetMarker(u"a");
    mProject.Execute(marker->CreateSetMarkerNameAction(u"c"));
    mProject.Execute(mVideo->CreateRemoveMarkerAction(marker));
    Settle();
    // The marker carries its time of 10 into a part that starts at 5, so it now stands at 15 in
    // the film. The removal at 10 and the adding at 15 concern one marker, and a later write by
    // the sound's list must not put it back.
    mProject.Execute(GetMarkers(part->GetClip(kMediaType_Video, 0))->CreateAddMarkerAction(marker));
    ExpectEverywhere("c@15 b@20");
    Add(mAudio, "s", 1);
    ExpectEverywhere("s@1 c@15 b@20");
    mProject.Undo();
    Settle();
    // The adding of s was taken back just above. These three are the pasting, the removal and the
    // renaming.
    mProject.GetExecutor()->Undo(3);
    ExpectEverywhere("a@10 b@20");
}

TEST_F(MarkerFileTest, ATextThatXMLCannotHoldIsNoEditThatUndoesWhatOthersWrite)
{
    Settle();
    // What comes back from the file differs from this comment because the packet can't hold it.
    // The difference must not be taken for an edit that is still to be written, or the picture's
    // next write would replace the later "said".
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"\x01"));
    Settle();
    mProject.Execute(mAudio->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    Settle();
    Add(mVideo, "v", 1);
    ExpectEverywhere("v@1 a@10 b@20");
    for (const IMarkersRef& markers : {mVideo, mAudio}) EXPECT_EQ(markers->GetMarker(u"a")->GetComment(), u"said");
}

TEST_F(MarkerFileTest, WhatAnotherProgramDeletesWhileTheFileIsLockedStaysAway)
{
    Settle();
    mFile->mIsWritable = false;
    // b is deleted while the file can't be written, so the lists still show it. That is no edit,
    // however: once the file is free, the next write must not bring b back.
    mFile->SetRecords({MakeRecord("a", 10)});
    Settle();
    mFile->mIsWritable = true;
    Add(mVideo, "v", 1);
    Settle();
    Add(mAudio, "s", 2);
    ExpectEverywhere("v@1 s@2 a@10");
}

TEST_F(MarkerFileTest, WhatIsEditedWhileTheFileIsLockedReachesItOnceThatEnds)
{
    Settle();
    mFile->mIsWritable = false;
    Add(mVideo, "v", 1);
    Remove(mAudio, u"a");
    Settle();
    mFile->mIsWritable = true;
    // The content is unchanged and the message says no more than that something may be different.
    // It has to be enough to make the lists send what they have held back during the lock.
    mFile->Send(MediaMetaDataChangedMessage({}, 0));
    ExpectEverywhere("v@1 b@20");

    mFile->mIsWritable = false;
    // This edit is meant for the locked film. It must not go to the other file that is linked
    // next, as that was not what the user edited.
    Add(mVideo, "w", 2);
    Settle();
    const auto wrong = MakeObject<TestMarkerFile>(u"/films/wrong.mov", TestMarkerFile::Records{MakeRecord("c", 30)});
    Relink(wrong);
    EXPECT_EQ(Describe(wrong->GetRecords()), "c@30");
}

// The other program's change comes right after the own write and nobody tells of it. The list
// might believe that its v is in the file. The next edit must read first, so that a is renamed at
// 15 and v, which the other program dropped, stays away.
TEST_F(MarkerFileTest, AChangeThatFollowsAnOwnWriteAtOnceIsKeptThoughNobodyTellsOfIt)
{
    Settle();
    mFile->mWritesLater = true;
    Add(mVideo, "v", 1);
    Settle();
    mFile->EndWrite();
    mFile->SetRecords({MakeRecord("a", 15), MakeRecord("b", 20)}, Notice::kKeepBack);
    Settle();
    mFile->mWritesLater = false;
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerNameAction(u"renamed"));
    ExpectEverywhere("renamed@15 b@20");
}

TEST_F(MarkerFileTest, AShortageOfMemoryInTheBackgroundKeepsNoLaterEditFromTheFile)
{
    Settle();
    bool hasFailed = true;
    // Each round lets a later allocation fail, beginning with the first, until one gets through
    // without meeting the failure. So each allocation of that stretch has failed once by the end.
    for (std::size_t number = 0; hasFailed; ++number) {
        Add(mVideo, "v", 1);
        // The list hears of the edit before memory gets short, so that the failure strikes the
        // reading and writing and not the message.
        Pump();
        {
            const FailingAllocation failure(number, Shortage::kOnce);
            try {
                Settle();
            } catch (const std::bad_alloc&) {
            }
            hasFailed = failure.HasFailed();
        }
        mReports.Take(); // a list that could not be brought in step
        Add(mVideo, "w", 2);
        Settle();
        qelcore::threads::PumpMainThread(/*inMaxWait=*/3); // for what is tried again after a pause
        ExpectEverywhere("v@1 w@2 a@10 b@20");
        // EXPECT lets the loop go on, so it is stopped by hand at the first allocation that goes
        // wrong, which names its number and avoids a long tail of further failures.
        if (HasFailure()) FAIL() << "Allocation " << number;
        mProject.GetExecutor()->Undo(2);
        Settle();
    }
}

TEST_F(MarkerFileTest, AReadingThatFoundNoMemoryHalfwayHidesNoLaterChange)
{
    Settle();
    bool hasFailed = true;
    for (std::size_t number = 0; hasFailed; ++number) {
        mFile->SetRecords({MakeRecord("a", 11), MakeRecord("b", 21)});
        Pump();
        // The reading is finished before the shortage begins, so the failure strikes the main
        // thread's work of taking the result into the lists.
        mWorker->Run();
        {
            const FailingAllocation failure(number, Shortage::kOnce);
            Pump();
            hasFailed = failure.HasFailed();
        }
        mReports.Take(); // a list that could not be brought in step
        // The file goes back to its first state. If the list had noted the halfway merged state as
        // taken, it would compare with the wrong one and might overlook this change.
        mFile->SetRecords({MakeRecord("a", 10), MakeRecord("b", 20)});
        ExpectEverywhere("a@10 b@20");
        if (HasFailure()) FAIL() << "Allocation " << number;
    }
}

TEST_F(MarkerFileTest, ADocumentThatFindsNoMemoryAsItMeetsItsFilmLosesNoEdit)
{
    const TestMarkerFile::Records records = mFile->GetRecords();
    Settle();
    Add(mVideo, "v", 1);
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(15)));
    Remove(u"b");
    // Saved before the background has run, so the document holds three waiting edits: an added, a
    // moved and a removed marker.
    const std::string text = Save(mFilm);
    for (const bool isRelinked : {false, true}) {
        bool hasFailed = true;
        for (std::size_t number = 0; hasFailed; ++number) {
            StartNewSession();
            mFile->SetRecords(records);
            const IMasterClipRef film = LoadFast<IMasterClip>(text);
            // BringOnline stops short of settling. The lists have asked for the film, and the step
            // that merges the document with it is still to come and can be made to fail.
            const IMarkersRef markers = BringOnline(film, mFile);
            if (isRelinked) {
                Settle();
                // The second variant lets the document meet its film undisturbed and puts the
                // shortage at the meeting with a copy.
                MasterClipRef(film)->UpdateClipsFromMedia(Open(MakeObject<TestMarkerFile>(u"/films/copy.mov", records)),
                                                          qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                                          qelmediatypes::kFrameRate_Audio48000,
                                                          /*inAlignByTimecode=*/false);
                Pump();
            }
            mWorker->Run();
            {
                const FailingAllocation failure(number, Shortage::kOnce);
                Pump();
                hasFailed = failure.HasFailed();
            }
            mReports.Take(); // a list that could not be brought in step
            Add(markers, "w", 2);
            Settle();
            EXPECT_EQ(Describe(markers), "v@1 w@2 a@15");
            // With the copy linked, the edits may still be on their way to the former file, so
            // only the list is checked then.
            if (!isRelinked) {
                EXPECT_EQ(Describe(mFile->GetRecords()), "v@1 w@2 a@15");
            }
            if (HasFailure()) FAIL() << "Allocation " << number << isRelinked;
            // The history would otherwise hold on to the film's markers, and the film would still
            // be in the project when the next round loads the same document.
            mProject.GetExecutor()->Clear();
            mProject.mRoot->RemoveChild(film);
        }
    }
}

// The lists have given up a because the film lost it. The copy still has it, and as no user has
// removed the marker, it must come back into view there and must not be deleted by the next write.
TEST_F(MarkerFileTest, WhatAnotherProgramHasDeletedInOneFilmStaysInItsCopy)
{
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
    mFile->SetRecords({MakeRecord("b", 20)});
    ExpectEverywhere("b@20");
    Relink(copy);
    EXPECT_EQ(Describe(mVideo), "a@10 b@20");
    Add(mVideo, "v", 1);
    Settle();
    EXPECT_EQ(Describe(copy->GetRecords()), "v@1 a@10 b@20");
}

TEST_F(MarkerFileTest, WhatAnotherProgramHasDeletedInAFilmStaysAwayWhenThatIsLinkedAgain)
{
    Add(mVideo, "v", 1);
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
    const TestMarkerFile::Records before = mFile->GetRecords();
    // The film is in time order after its write, so this leaves out index 1, a@10. At this point a
    // outside deletion stands against a copy that still has the marker.
    mFile->SetRecords({before[0], before[2]});
    Relink(copy);
    Remove(u"a");
    Settle();
    mProject.Undo();
    Settle();
    EXPECT_EQ(Describe(mVideo), "v@1 a@10 b@20");
    // The film loses v too. The removal and its undo took place in the copy and cancel out, so
    // they give no reason to bring a back into the film.
    mFile->SetRecords({before[2]});
    Relink(mFile);
    ExpectEverywhere("b@20");

    Relink(copy);
    mFile->mIsWritable = false;
    Relink(mFile);
    // While it can't be written the film takes nothing away, so the copy's markers stay in view.
    // The next edit after the lock makes its deletions count.
    EXPECT_EQ(Describe(mVideo), "v@1 a@10 b@20");
    mFile->mIsWritable = true;
    Add(mAudio, "w", 2);
    ExpectEverywhere("w@2 b@20");
}

// But an undo that the film has not heard of brings a marker back.
TEST_F(MarkerFileTest, WhatAFilmHasLostStaysAwayAlsoIfTheProjectWasOpenedAgainBeforeItIsLinked)
{
    Settle();
    Remove(u"a");
    Settle();
    // The copy has a, which the user has removed from the film, and c, which the film never had.
    // Linking and undoing bring a back as an edit that waits for the film, while c stays a matter
    // of the copy.
    const auto copy = MakeObject<TestMarkerFile>(
        u"/films/copy.mov", TestMarkerFile::Records{MakeRecord("a", 10), MakeRecord("b", 20), MakeRecord("c", 30)});
    Relink(copy);
    mProject.Undo();
    Settle();
    const std::string text = Save(mFilm);
    const IMarkersRef others = GetMarkers(Import(mFile)->GetClip(kMediaType_Video, 0));
    Settle();
    // Another clip removes b from the film after the document was saved, so the document can't
    // know of it. Within the session the manager still does, which explains the two results
    // expected below.
    Remove(others, u"b");
    Settle();
    for (const bool isInNewProcess : {false, true}) {
        if (isInNewProcess) StartNewSession();
        for (const IMasterClipRef& loaded : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)}) {
            const IMarkersRef markers = Reopen(loaded, copy);
            EXPECT_EQ(Describe(markers), "a@10 b@20 c@30");
            Relink(MasterClipRef(loaded), mFile);
            // A clip can't know then which of its other markers this film had, so the user removes them there.
            EXPECT_EQ(Describe(markers), isInNewProcess ? "a@10 b@20 c@30" : "a@10 c@30");
            EXPECT_EQ(Describe(mFile->GetRecords()), "a@10");
        }
    }
}

// The removal reaches the first copy and is undone when another file is linked. The document
// therefore has to remember that the first copy lost the marker by an edit that no longer holds,
// so that its absence there isn't taken for a deletion.
TEST_F(MarkerFileTest, AnUndoHoldsAfterTheNextOpeningAlsoInTheCopyThatHasNotHeardOfIt)
{
    for (const bool isInNewProcess : {false, true}) {
        SCOPED_TRACE(isInNewProcess);
        const MasterClipRef film = Import(mFile);
        Settle();
        const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords()),
                   other = MakeObject<TestMarkerFile>(u"/films/other.mov", mFile->GetRecords());
        Relink(film, copy);
        Remove(GetMarkers(film->GetClip(kMediaType_Video, 0)), u"a");
        Settle();
        Relink(film, other);
        mProject.Undo();
        Settle();
        const std::string text = Save(IMasterClipRef(film));
        if (isInNewProcess) StartNewSession();
        const MasterClipRef loaded(LoadFast<IMasterClip>(text));
        const IMarkersRef markers = Reopen(IMasterClipRef(loaded), other);
        // The film comes up twice, so that a wrong conclusion drawn from the copy would show when
        // the film is linked again.
        for (const TestMarkerFile::Ref& file : {mFile, copy, mFile}) {
            Relink(loaded, file);
            EXPECT_EQ(Describe(markers), "a@10 b@20");
            EXPECT_EQ(mFile->GetRecords().size(), 2U);
        }
    }
}

// The second film has heard of the removal from the file but not of the undo, as it was linked to
// a copy by then. Back at the film it must accept the marker, in the same session and when it was
// saved and loaded in between.
TEST_F(MarkerFileTest, AnUndoInTheFilmHoldsThoughAnotherClipKnowsOfTheRemovalAlone)
{
    for (const bool reopens : {false, true}) {
        SCOPED_TRACE(reopens);
        MasterClipRef other = Import(mFile);
        Settle();
        Remove(u"a");
        Settle();
        const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
        Relink(other, copy);
        mProject.Undo();
        Settle();
        if (reopens) {
            other = MasterClipRef(LoadFast<IMasterClip>(Save(IMasterClipRef(other))));
            Reopen(IMasterClipRef(other), copy);
        }
        Relink(other, mFile);
        ExpectEverywhere("a@10 b@20");
        EXPECT_EQ(Describe(GetMarkers(other->GetClip(kMediaType_Video, 0))), "a@10 b@20");
    }
}

// The comment is made in a copy, and after that another clip removes the marker from the film. The
// document that brings the comment must not revive the marker by writing it, so only c is added.
TEST_F(MarkerFileTest, ARemovalInTheFilmHoldsThoughAReopenedProjectHasEditedTheMarkerInACopy)
{
    const MasterClipRef other = Import(mFile);
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
    Relink(copy);
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    Settle();
    Remove(GetMarkers(other->GetClip(kMediaType_Video, 0)), u"a");
    Settle();
    const MasterClipRef loaded(LoadFast<IMasterClip>(Save(mFilm)));
    const IMarkersRef markers = Reopen(IMasterClipRef(loaded), copy);
    Relink(loaded, mFile);
    Add(markers, "c", 30);
    Settle();
    EXPECT_EQ(Describe(markers), "b@20 c@30");
    EXPECT_EQ(Describe(mFile->GetRecords()), "b@20 c@30");
}

// The film has to tell source and clone apart without the help of IDs: the source it has already,
// under a new one, and the clone is new. Two markers at 10 are right, while one or three would
// mean a wrong match.
TEST_F(MarkerFileTest, ACopiedMarkerReachesTheFilmThoughThatHasGivenItsSourceANewID)
{
    Settle();
    Relink(MakeObject<TestMarkerFile>(u"/films/bare.mov"));
    mProject.Execute(mVideo->CreateAddMarkerAction(mVideo->GetMarker(u"a")->Clone()));
    Settle();
    mFile->RenewMarkerIDs();
    Relink(mFile);
    ExpectEverywhere("a@10 a@10 b@20");
}

TEST_F(MarkerFileTest, ACopiedMarkerIsAnotherOneAlsoInAFilmThatLacksItsSource)
{
    Settle();
    Relink(MakeObject<TestMarkerFile>(u"/films/bare.mov"));
    mProject.Execute(mVideo->CreateAddMarkerAction(mVideo->GetMarker(u"a")->Clone()));
    Settle();
    // The linked file has no record of the source, so the sound's list can't find out from there
    // that the clone is a second marker. It must show both, and lose exactly one with the undo.
    EXPECT_EQ(Describe(mAudio), "a@10 a@10 b@20");
    mProject.Undo();
    Settle();
    EXPECT_EQ(Describe(mAudio), "a@10 b@20");
    Relink(mFile);
    Add(mAudio, "n", 30);
    ExpectEverywhere("a@10 b@20 n@30");
}

// Name and place are the same as in the film's marker, and only the type differs. This has to be
// enough to keep them apart, or the user's comment would turn into the film's chapter or replace
// it.
TEST_F(MarkerFileTest, ACommentThatIsAddedInACopyStandsBesideTheFilmsChapter)
{
    const auto chapter = MakeRecord("a", 10);
    chapter->SetType(u"Chapter");
    mFile->SetRecords({chapter});
    Relink(MakeObject<TestMarkerFile>(u"/films/copy.mov"));
    Add(mVideo, "a", 10);
    Relink(mFile);
    Add(mAudio, "v", 1);
    ExpectEverywhere("v@1 a@10 a@10");
    EXPECT_EQ(mFile->GetRecords()[1]->GetType(), u"Chapter");
}

// The marker w was edited, removed and brought back by another clip, so the manager knows of edits
// to it. These belong to the wrong film, and a clip that moves from there to the right one must
// not carry w along.
TEST_F(MarkerFileTest, AMarkerOfAWrongFilmStaysThereThoughAnotherClipHasEditedIt)
{
    const auto wrong = MakeObject<TestMarkerFile>(u"/films/wrong.mov", TestMarkerFile::Records{MakeRecord("w", 5)});
    const IMarkersRef markers = GetMarkers(Import(wrong)->GetClip(kMediaType_Video, 0));
    Settle();
    mProject.Execute(markers->GetMarker(u"w")->CreateSetMarkerCommentsAction(u"edited"));
    Settle();
    Remove(markers, u"w");
    Settle();
    mProject.Undo();
    Settle();
    const MasterClipRef film = Import(wrong);
    Settle();
    Relink(film, mFile);
    Add(GetMarkers(film->GetClip(kMediaType_Video, 0)), "v", 1);
    ExpectEverywhere("v@1 a@10 b@20");
}

TEST_F(MarkerFileTest, ASavedProjectKnowsWhatTheFileHasNotGotYet)
{
    // Three documents from three moments: before the file was read, in step with it, and with two
    // edits on the way. The two edits are then taken back in the running project, so that only the
    // third document knows them.
    const std::string beforeReading = Save(mFilm);
    Settle();
    const std::string inStep = Save(mFilm);
    Add(mVideo, "v", 1);
    Remove(u"a");
    const std::string unwritten = Save(mFilm);
    mProject.GetExecutor()->Undo(2);
    Settle();

    EXPECT_EQ(Describe(Reopen(LoadFast<IMasterClip>(beforeReading))), "a@10 b@20");
    // The file has lost b and got f. The document that was in step knows that the file had b, so b
    // goes. The one with waiting edits shows v and leaves out a as well, though the file still has
    // that.
    mFile->SetRecords({MakeRecord("a", 10), MakeRecord("f", 30)});
    EXPECT_EQ(Describe(Reopen(LoadFast<IMasterClip>(inStep))), "a@10 f@30");
    StartNewSession();
    EXPECT_EQ(Describe(Reopen(LoadFast<IMasterClip>(unwritten))), "v@1 f@30");
    EXPECT_EQ(Describe(Reopen(LoadGenerally<IMasterClip>(unwritten))), "v@1 f@30");
    const std::string earlier =
        std::regex_replace(unwritten, std::regex("<(EditedMarkers|Films)[^]*?</\\1>"), ""); // it told no more
    EXPECT_NE(earlier, unwritten);
    StartNewSession();
    EXPECT_EQ(Describe(Reopen(LoadFast<IMasterClip>(earlier))), "v@1 f@30");
    EXPECT_EQ(Describe(mFile->GetRecords()), "a@10 f@30"); // a document may name any file: opening it writes none
}

TEST_F(MarkerFileTest, ASavedEditThatWasUndoneWhileItWasWrittenStaysUndone)
{
    Settle();
    // The edits are functions because each has to look up its marker when its round comes. They
    // cover renaming, moving, adding and removing.
    const std::function<IActionRef()> edits[] = {
        [&] { return mVideo->GetMarker(u"a")->CreateSetMarkerNameAction(u"c"); },
        [&] { return mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"a"), Seconds(30)); },
        [&] { return mVideo->CreateAddMarkerAction(MakeMarker("c", 5)); },
        [&] { return mVideo->CreateRemoveMarkerAction(mVideo->GetMarker(u"a")); }};
    for (const auto& edit : edits) {
        mFile->Send(MediaMetaDataChangedMessage({}, 0));
        Settle();
        const std::string packetBefore = mFile->GetPacket();
        mProject.Execute(edit());
        Pump();
        mWorker->Run();
        // The worker has written the edit, but the list hasn't heard of it when the undo comes.
        // The document has to describe a state in which the file may hold either version.
        mProject.Undo();
        const std::string text = Save(mFilm), packetAfter = mFile->GetPacket();
        EXPECT_NE(packetAfter, packetBefore);
        // The program may end before or after the file gets the edit, so the document is opened
        // with both packets. The undone state must come out either way, and the next write must
        // put it into the file.
        for (const std::string& packet : {packetBefore, packetAfter}) {
            // A manager that lives for one round stands for a program that has seen none of the
            // edits.
            const MarkerExecutorManager newSession(mWorker);
            const auto file = MakeObject<TestMarkerFile>();
            file->SetPacket(packet);
            const IMarkersRef markers = Reopen(LoadFast<IMasterClip>(text), file);
            EXPECT_EQ(Describe(markers), "a@10 b@20");
            mProject.Execute(markers->CreateAddMarkerAction(MakeMarker("d", 40)));
            Settle();
            EXPECT_EQ(Describe(file->GetRecords()), "a@10 b@20 d@40");
        }
    }
}

TEST_F(MarkerFileTest, AnEditWhoseMessageFoundNoMemoryReachesTheFile)
{
    Settle();
    const IExecutorRef executor = mProject.GetExecutor();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerNameAction(u"c"));
    // One allocation fails alone or all after it fail too. In the second case, whatever the code
    // tries as a way out fails as well.
    for (const Shortage shortage : {Shortage::kOnce, Shortage::kLasting}) {
        bool hasFailed = true;
        for (std::size_t number = 0; hasFailed; ++number) {
            // The undo of the last round may have gone through. The redo then brings the edit
            // back, so that each round undoes the same one.
            if (!executor->CanUndo()) executor->Redo();
            Settle();
            {
                const FailingAllocation failure(number, shortage);
                try {
                    executor->Undo();
                } catch (const std::bad_alloc&) {
                }
                hasFailed = failure.HasFailed();
            }
            mFile->Send(MediaMetaDataChangedMessage({}, 0));
            // Whether the undo took place depends on where the memory ran out, and CanUndo tells
            // which of the two it was. The file must follow the history in both cases.
            ExpectEverywhere(executor->CanUndo() ? "c@10 b@20" : "a@10 b@20");
            if (HasFailure()) FAIL() << "Allocation " << number;
        }
    }
}

TEST_F(MarkerFileTest, AHostThatPumpsUntilNothingIsLeftComesToAnEndWithoutMemory)
{
    constexpr int kMostPumps = 1000;
    Settle();
    bool hasFailed = true;
    for (std::size_t number = 0; hasFailed; ++number) {
        // A new start time in each round, 10, 11, 12 and so on, makes sure that the file has
        // really changed and there is something to do.
        mFile->SetRecords({MakeRecord("a", 10.0 + static_cast<double>(number))});
        int pumps = 0;
        {
            // With no memory at all, work that is put off and queued again at once would keep the
            // pump busy for ever. The limit of 1000 turns such an endless loop into a failed test.
            const FailingAllocation failure(number, Shortage::kLasting);
            while (pumps < kMostPumps && qelcore::threads::PumpMainThread() != 0) ++pumps;
            hasFailed = failure.HasFailed();
        }
        ASSERT_LT(pumps, kMostPumps) << "Allocation " << number;
        Settle();
    }
}

TEST_F(MarkerFileTest, AProjectSavedBeforeItsNewFileWasReadKeepsTheMarkersOfTheFormerOne)
{
    const auto former = MakeObject<TestMarkerFile>(u"/films/former.mov", TestMarkerFile::Records{MakeRecord("o", 5)});
    const MasterClipRef film = Import(former);
    Settle();
    // Calls the film directly as Relink would settle. The project is saved after the new file was
    // linked and before it was read, so the document holds o@5 from the former file and nothing of
    // the new one.
    film->UpdateClipsFromMedia(Open(mFile), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                               qelmediatypes::kFrameRate_Audio48000, /*inAlignByTimecode=*/false);
    EXPECT_EQ(Describe(Reopen(LoadFast<IMasterClip>(Save(film)))), "o@5 a@10 b@20");
}

TEST_F(MarkerFileTest, AProjectIsSavedAsItWasOpenedThoughAForeignMarkerLiesBeforeTheFile)
{
    Settle();
    const auto other = MakeObject<TestMarkerFile>(u"/films/other.mov");
    const IContentRef content = Import(other)->GetClip(kMediaType_Video, 0)->GetContent();
    mProject.Execute(mFilm->GetClip(kMediaType_Video, 0)->CreateSetContentAction(content));
    // Moves a from 10 to -5 and b from 20 to 5. They come from the first film, and a now lies
    // before the start of the file that the clip has; the document must keep such a place exactly.
    mProject.Execute(mVideo->CreateOffsetMarkersWithNativeTimeAction(Seconds(-15)));
    const std::string text = Save(mFilm);
    for (const auto& loaded : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)}) {
        Complete(loaded);
        EXPECT_EQ(Save(loaded), text);
    }
}

TEST_F(MarkerFileTest, AProjectMayBeOpenedAgainWhileItsLastEditsAreBeingWritten)
{
    const auto file = MakeObject<TestMarkerFile>(u"/films/slow.mov", mFile->GetRecords());
    std::string text;
    {
        const MasterClipRef film = Import(file);
        const IMarkersRef markers = GetMarkers(film->GetClip(kMediaType_Video, 0));
        Settle();
        file->mWritesLater = true;
        mProject.Execute(markers->CreateMoveMarkerAction(markers->GetMarker(u"a"), Seconds(15)));
        Settle();
        mProject.Undo();
        text = Save(film);
        // The history and the project let go of the film while its write is still open. After that
        // only the background knows that the file is about to get a@15, which the document, saved
        // after the undo, contradicts.
        mProject.GetExecutor()->Clear();
        mProject.mRoot->RemoveChild(film);
    }
    const IMarkersRef markers = Reopen(LoadFast<IMasterClip>(text), file);
    mProject.Execute(markers->GetMarker(u"b")->CreateSetMarkerNameAction(u"renamed"));
    for (Settle(); file->IsWriting(); Settle()) file->EndWrite();
    EXPECT_EQ(Describe(markers), "a@10 renamed@20");
    EXPECT_EQ(Describe(file->GetRecords()), "a@10 renamed@20");
}

// Makes a document look as if it was saved when the file was in its present state, so that a
// difference between the two counts as an edit of the document and not as a change from outside.
static std::string WithStateOf(const TestMarkerFile::Ref& inFile, const std::string& inDocument)
{
    // The reference is written with two digits, so that a state that starts with a digit isn't
    // read as part of the group number.
    return std::regex_replace(inDocument, std::regex("(<LastMetadataState>)[^<]*"),
                              "$01" + Ulvo::MakeStdString(inFile->GetContentState().AsString()));
}

// The film gets the marker right after that.
TEST_F(MarkerFileTest, AProjectThatWasSavedWithANewMarkerTakesWhatHasChangedInThatSince)
{
    Settle();
    Add(mVideo, "v", 1);
    // Saved before the background runs: the document takes v for a marker that the file hasn't
    // got, while the file gets it a moment later.
    const std::string text = Save(mFilm);
    Settle();
    const TestMarkerFile::Records records = mFile->GetRecords();
    for (const bool isEditedHere : {false, true}) { // while the film is away, or else by another program
        SCOPED_TRACE(isEditedHere);
        StartNewSession();
        IMasterClipRef film = LoadFast<IMasterClip>(text);
        if (isEditedHere) {
            mProject.mRoot->AddChild(film);
            const IMarkersRef markers = GetMarkers(film->GetClip(kMediaType_Video, 0));
            mProject.Execute(markers->GetMarker(u"v")->CreateSetMarkerCommentsAction(u"said"));
            film = LoadGenerally<IMasterClip>(Save(film));
        }
        // In one round the comment is in the file and in the other only in the document. The
        // marker must be seen as the same one both times, and the side that has the comment must
        // win.
        records[0]->SetComment(isEditedHere ? u"" : u"said");
        mFile->SetRecords(records);
        const IMarkersRef markers = Reopen(film);
        Add(markers, "w", 2);
        Settle();
        EXPECT_EQ(markers->GetMarker(u"v")->GetComment(), u"said");
        EXPECT_EQ(mFile->GetRecords()[0]->GetComment(), u"said");
    }
}

TEST_F(MarkerFileTest, TheLastOfTwoSavedCommentsHoldsWhicheverClipIsEditedFirstAfterTheOpening)
{
    Settle();
    const TestMarkerFile::Records records = mFile->GetRecords();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"first"));
    mProject.Execute(mAudio->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"last"));
    const std::string text = Save(mFilm);
    for (const Guid& editedFirst : {kMediaType_Video, kMediaType_Audio}) {
        StartNewSession();
        mFile->SetRecords(records);
        // With the file's present state written into the document, the two seem to be in step, and
        // the lists have to find out from the saved edits alone that two comments are waiting and
        // which is the later.
        const IMasterClipRef film = LoadFast<IMasterClip>(WithStateOf(mFile, text));
        Reopen(film);
        Add(GetMarkers(film->GetClip(editedFirst, 0)), "v", 1);
        Settle();
        for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
            Add(GetMarkers(film->GetClip(mediaType, 0)), "w", 2);
            Settle();
        }
        // Index 3 is a@10, after v@1 and the two markers at 2.
        EXPECT_EQ(mFile->GetRecords()[3]->GetComment(), u"last");
    }
}

TEST_F(MarkerFileTest, TheLastCommentOfANewMarkerHoldsWhicheverDocumentBringsThatToTheFilm)
{
    Settle();
    mFile->mIsWritable = false;
    // The file is locked, so v exists only in the two documents that are saved from here on, one
    // with each comment.
    const IMarkerRef marker = Add(mVideo, "v", 1);
    mProject.Execute(marker->CreateSetMarkerCommentsAction(u"first"));
    const std::string first = Save(mFilm);
    mProject.Execute(marker->CreateSetMarkerCommentsAction(u"last"));
    const std::string last = Save(mFilm);
    mFile->mIsWritable = true;
    StartNewSession();
    // The first document brings the marker to the film with the older comment. The second must
    // recognise it there as its own v and replace the comment, and not add the marker again.
    for (const std::string& text : {first, last}) {
        Add(Reopen(LoadFast<IMasterClip>(text)), "w", 2);
        Settle();
    }
    EXPECT_EQ(mFile->GetRecords()[0]->GetComment(), u"last");
}

TEST_F(MarkerFileTest, WhatWasUndoneAfterTheSaveStaysUndoneWhicheverVersionOfTheProjectIsOpened)
{
    const IMarkerRef marker = Add(mVideo, "v", 1);
    Settle();
    const auto saveAfter = [&](const IActionRef& inAction) {
        mProject.Execute(inAction);
        Settle();
        return Save(mFilm);
    };
    // Each of the three versions is saved after its edit has been written, so none of them has
    // anything waiting.
    const std::string first = saveAfter(marker->CreateSetMarkerCommentsAction(u"first")),
                      last = saveAfter(marker->CreateSetMarkerCommentsAction(u"last")),
                      removed = saveAfter(mVideo->CreateRemoveMarkerAction(marker));
    mProject.GetExecutor()->Undo(2);
    Settle();
    // The file now says "first" again, which is later than what the versions "last" and "removed"
    // hold. They must take it from there, and the version without the marker must get it back.
    for (const auto& versions : {std::vector{first, last}, std::vector{removed}}) {
        StartNewSession();
        for (const std::string& text : versions) {
            const IMarkerRef found = Reopen(LoadFast<IMasterClip>(text))->GetMarker(u"v");
            ASSERT_TRUE(found);
            EXPECT_EQ(found->GetComment(), u"first");
        }
    }
}

// Opening a document must not write to a file. Its waiting edits, v and the removal of b, go out
// with the next edit, even if that is made in a clip of another film.
TEST_F(MarkerFileTest, WhatADocumentHasWaitingReachesTheFilmWithTheNextEditOfAnyClip)
{
    Settle();
    mFile->mIsWritable = false;
    Add(mVideo, "v", 1);
    Remove(u"b");
    const std::string text = Save(mFilm);
    const TestMarkerFile::Records records = mFile->GetRecords();
    mFile->mIsWritable = true;
    for (const auto& film : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)}) {
        StartNewSession();
        mFile->SetRecords(records);
        const IMarkersRef others = GetMarkers(Import(mFile)->GetClip(kMediaType_Video, 0));
        Settle();
        Add(others, "w", 2);
        Settle();
        Reopen(film);
        EXPECT_EQ(Describe(mFile->GetRecords()), "w@2 a@10 b@20"); // opening it writes nothing
        Add(others, "x", 3);
        Settle();
        EXPECT_EQ(Describe(mFile->GetRecords()), "v@1 w@2 x@3 a@10");
    }
}

TEST_F(MarkerFileTest, AnUndoneRemovalStaysUndoneThoughAFormerVersionOfTheProjectIsOpenedBesideTheLast)
{
    Settle();
    Remove(u"a");
    const std::string former = Save(mFilm);
    mProject.Undo();
    Settle();
    const std::string last = Save(mFilm);
    StartNewSession();
    // The last version is opened first, so the file and the session already know that the removal
    // was undone when the former version brings it up again. The edit in each makes it write what
    // it believes to be waiting.
    for (const std::string& text : {last, former}) {
        Add(Reopen(LoadFast<IMasterClip>(text)), "w", 2);
        Settle();
    }
    EXPECT_EQ(Describe(mFile->GetRecords()), "w@2 w@2 a@10 b@20");
}

TEST_F(MarkerFileTest, AFilmThatWasReadAfterTheOpeningKeepsWhatChangesThereWhileACopyIsLinked)
{
    mProject.Execute(Add(mVideo, "v", 1)->CreateSetMarkerCommentsAction(u"said"));
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov", mFile->GetRecords());
    const IMasterClipRef film = LoadFast<IMasterClip>(Save(mFilm));
    StartNewSession();
    const TestMarkerFile::Records records = mFile->GetRecords();
    mFile->SetRecords(records);
    // The list reads the film here after the opening, so the comment "said" is known to be in
    // there. The document saved next must say so, for otherwise it would be written over the later
    // "changed".
    Reopen(film);
    Relink(MasterClipRef(film), copy);
    records[0]->SetComment(u"changed");
    OpenWithCopy(Save(film), copy, records,
                 [](const IMarkersRef& inMarkers) { EXPECT_EQ(inMarkers->GetMarker(u"v")->GetComment(), u"changed"); });
}

TEST_F(MarkerFileTest, AMarkerThatALockedFilmHasLostStaysAwayOnceThatIsFree)
{
    // The older document still has b, and the film loses it afterwards. While the file is locked
    // the lists go on showing b, and saving in that state must keep the knowledge that the film
    // has lost it, or the next write would bring it back.
    Settle();
    const std::string before = Save(mFilm);
    Remove(u"b");
    Settle();
    StartNewSession();
    mFile->mIsWritable = false;
    const IMasterClipRef film = LoadFast<IMasterClip>(before);
    Reopen(film);
    const std::string text = Save(film);
    StartNewSession();
    mFile->mIsWritable = true;
    const IMarkersRef markers = Reopen(LoadFast<IMasterClip>(text));
    Add(markers, "w", 2);
    Settle();
    EXPECT_EQ(Describe(mFile->GetRecords()), "w@2 a@10");
    EXPECT_EQ(Describe(markers), "w@2 a@10");
}

// The marker passes from the picture's list to the sound's while no file can tell them of each
// other. The document holds a removal in one list and an adding in the other, and whichever list
// writes first, the marker must stay.
TEST_F(MarkerFileTest, AMarkerThatMovesToAnotherClipWhileTheFilmIsAwayStaysWhicheverClipIsEditedNext)
{
    Settle();
    const IMasterClipRef film = LoadFast<IMasterClip>(Save(mFilm));
    mProject.mRoot->AddChild(film); // its file has not been found
    const IMarkersRef pictures = GetMarkers(film->GetClip(kMediaType_Video, 0)),
                      sound = GetMarkers(film->GetClip(kMediaType_Audio, 0));
    const IMarkerRef marker = pictures->GetMarker(u"a");
    mProject.Execute(pictures->CreateRemoveMarkerAction(marker));
    mProject.Execute(sound->CreateAddMarkerAction(marker));
    const std::string text = Save(film);
    StartNewSession();
    const IMasterClipRef opened = LoadFast<IMasterClip>(text);
    Reopen(opened);
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        Add(GetMarkers(opened->GetClip(mediaType, 0)), "w", 2);
        Settle();
    }
    EXPECT_EQ(Describe(mFile->GetRecords()), "w@2 w@2 a@10 b@20");
}

TEST_F(MarkerFileTest, AMarkerThatIsRemovedBeforeAProjectFindsItsFilmLeavesThatThoughItCameThereAfterTheSave)
{
    Settle();
    Add(mVideo, "v", 1);
    const IMasterClipRef film = LoadFast<IMasterClip>(Save(mFilm));
    Settle();
    StartNewSession();
    // This edit is made after the loading and before the film is found. The document believes that
    // the film has no v, so the removal might seem to have nothing to do, but v was written after
    // the save and must go.
    Remove(GetMarkers(film->GetClip(kMediaType_Video, 0)), u"v");
    Reopen(film);
    EXPECT_EQ(Describe(mFile->GetRecords()), "a@10 b@20");
}

TEST_F(MarkerFileTest, AMarkerThatTheFilmLostRightAfterTheSaveComesBackWhenAnotherProgramAddsItAgain)
{
    Settle();
    const TestMarkerFile::Records records = mFile->GetRecords();
    Remove(u"a");
    const std::string text = Save(mFilm);
    Settle();
    StartNewSession();
    const IMarkersRef markers = Reopen(LoadFast<IMasterClip>(text));
    // The removal was waiting in the document and has reached the file by now, so it is done with.
    // When a turns up in the file later, that is a new decision of another program and must not be
    // undone by the old edit.
    EXPECT_EQ(Describe(markers), "b@20");
    mFile->SetRecords(records);
    Settle();
    EXPECT_EQ(Describe(markers), "a@10 b@20");
}

// The film may have got a saved edit before that was changed there, but none that was made since the opening.
TEST_F(MarkerFileTest, WhatHasChangedInAFilmMeanwhileHoldsOverASavedEditAndNotOverALaterOne)
{
    Settle();
    const auto edit = [&](const IMasterClipRef& inFilm) {
        const IMarkersRef markers = GetMarkers(inFilm->GetClip(kMediaType_Video, 0));
        mProject.Execute(markers->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    };
    const std::string before = Save(mFilm);
    edit(mFilm);
    const std::string after = Save(mFilm);
    const TestMarkerFile::Records records{MakeRecord("a", 10)};
    records[0]->SetComment(u"changed");
    // The saved edit may have been in the film before the other program changed it, so the film's
    // "changed" wins. The edit made after the opening can't have been there, so it wins over the
    // film.
    for (const bool isSaved : {true, false}) {
        SCOPED_TRACE(isSaved);
        StartNewSession();
        mFile->SetRecords(records);
        const IMasterClipRef film = LoadFast<IMasterClip>(isSaved ? after : before);
        if (!isSaved) edit(film);
        Add(Reopen(film), "w", 2);
        Settle();
        EXPECT_EQ(mFile->GetRecords()[1]->GetComment(), isSaved ? u"changed" : u"said");
    }
}

TEST_F(MarkerFileTest, ASavedEditWhoseClockWasAheadHoldsOverNoLaterOne)
{
    mFile->mIsWritable = false;
    Settle();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    // Replaces the number of the last edit by a far higher one. The two-digit reference keeps the
    // first digit of the new number apart from the group's.
    const std::string text =
        std::regex_replace(Save(mFilm), std::regex("(<LastEdit>)[0-9]{2,}"), "$018999999999999999998");
    mFile->mIsWritable = true;
    StartNewSession();
    const IMasterClipRef film = LoadFast<IMasterClip>(text);
    const IMarkersRef markers = Reopen(film);
    // This edit is made later but would get a lower number from the clock. It still has to count
    // as the last one, so numbering must go on from the highest number that has been met.
    mProject.Execute(
        GetMarkers(film->GetClip(kMediaType_Audio, 0))->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"later"));
    Settle();
    Add(markers, "w", 2);
    Settle();
    EXPECT_EQ(mFile->GetRecords()[1]->GetComment(), u"later");
}

// Each value has a number of its own, also in a document.
TEST_F(MarkerFileTest, ASavedCommentHoldsThoughAnotherClipHasRenamedTheMarkerSince)
{
    mProject.Execute(Add(mVideo, "v", 1)->CreateSetMarkerCommentsAction(u"first"));
    Settle();
    mFile->mIsWritable = false;
    // The picture's list gets the last comment and the sound's the last name, while each still
    // holds the older value of the other. Written one after the other, neither may bring its old
    // value along.
    mProject.Execute(mVideo->GetMarker(u"v")->CreateSetMarkerCommentsAction(u"last"));
    mProject.Execute(mAudio->GetMarker(u"v")->CreateSetMarkerNameAction(u"renamed"));
    const std::string text = Save(mFilm);
    mFile->mIsWritable = true;
    EditAfterOpening(text, mFile->GetRecords(), [&] {
        EXPECT_EQ(Describe(mFile->GetRecords()), "renamed@1 w@2 w@2 a@10 b@20");
        EXPECT_EQ(mFile->GetRecords()[0]->GetComment(), u"last");
    });
}

// The same marker is pasted twice and the second paste is undone. That undo looks like a removal,
// but the first paste still stands, so the marker must be saved as one that waits for the film.
TEST_F(MarkerFileTest, AMarkerWhoseSecondPasteWasUndoneWhileTheFilmWasAwayReachesThat)
{
    Settle();
    const IMasterClipRef film = LoadFast<IMasterClip>(Save(mFilm));
    mProject.mRoot->AddChild(film);
    const IMarkersRef markers = GetMarkers(film->GetClip(kMediaType_Video, 0));
    const IMarkerRef marker = Add(markers, "v", 1);
    mProject.Execute(markers->CreateAddMarkerAction(marker));
    mProject.Undo();
    const std::string text = Save(film);
    for (const auto& loaded : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)}) {
        StartNewSession();
        mFile->SetRecords({MakeRecord("a", 10), MakeRecord("b", 20)});
        Add(Reopen(loaded), "w", 2);
        Settle();
        EXPECT_EQ(Describe(mFile->GetRecords()), "v@1 w@2 a@10 b@20");
    }
}

// The picture's list has removed it twice, and the sound's has got it back in between.
TEST_F(MarkerFileTest, AMarkerThatWasPastedBackAndRemovedAgainStaysAway)
{
    Settle();
    const IMarkerRef marker = mVideo->GetMarker(u"a");
    Remove(u"a");
    Settle();
    mProject.Execute(mVideo->CreateAddMarkerAction(marker));
    Settle();
    mFile->mIsWritable = false;
    Remove(u"a");
    const std::string text = Save(mFilm);
    // The order of removing, adding and removing has to be told completely, as a list that was
    // loaded and saved again must give the same text.
    EXPECT_EQ(Save(LoadFast<IMasterClip>(text)), text);
    mFile->mIsWritable = true;
    EditAfterOpening(text, {MakeRecord("a", 10), MakeRecord("b", 20)},
                     [&] { EXPECT_EQ(Describe(mFile->GetRecords()), "w@2 w@2 b@20"); });
}

// The sound's list has followed the removal, and is older than the undo.
TEST_F(MarkerFileTest, AMarkerWhoseRemovalWasUndoneWhileTheFilmWasLockedComesBackToThat)
{
    // The film has lost a before it is locked, and the undo stays in the picture's list. The
    // sound's list is edited first after the opening and still knows only the removal, which must
    // not win by coming first.
    Settle();
    Remove(u"a");
    Settle();
    mFile->mIsWritable = false;
    mProject.Undo();
    const std::string text = Save(mFilm);
    mFile->mIsWritable = true;
    EditAfterOpening(text, mFile->GetRecords(), [&] { EXPECT_EQ(Describe(mFile->GetRecords()), "w@2 w@2 a@10 b@20"); });
}

TEST_F(MarkerFileTest, AProjectThatDoesNotTellWhatTheFileHadLosesNoMarker)
{
    mFile->mIsWritable = false;
    Settle();
    Add(mVideo, "v", 1);
    Settle();
    // Drops what tells v from the markers of the file, so the document can't say whether v is new
    // or b was deleted. In doubt it has to keep both and lose nothing.
    const std::string text = WithoutUnwrittenMarkers(Save(mFilm));
    mFile->mIsWritable = true;
    mProject.Undo();
    Settle();
    const TestMarkerFile::Records records = mFile->GetRecords();
    for (const bool hasChanged : {false, true}) {
        for (const auto& loaded : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)}) {
            StartNewSession();
            mFile->SetRecords(records);
            // With the state of the present file in it, the document claims to be in step with
            // that. Then v must be an edit that the file hasn't got.
            const std::string unchanged = WithStateOf(mFile, text);
            if (hasChanged) mFile->SetRecords({MakeRecord("a", 12), MakeRecord("f", 30)});
            const IMarkersRef markers = Reopen(hasChanged ? loaded : LoadFast<IMasterClip>(unchanged));
            // a is known in the file and takes its new place 12, f is added, and b stays because
            // the document can't tell that the file ever had it.
            EXPECT_EQ(Describe(markers), hasChanged ? "v@1 a@12 b@20 f@30" : "v@1 a@10 b@20");
            Add(markers, "w", 2);
            Settle();
            EXPECT_EQ(Describe(mFile->GetRecords()), hasChanged ? "v@1 w@2 a@12 b@20 f@30" : "v@1 w@2 a@10 b@20");
        }
    }
}

// It may be edited and saved again before it has read the file, whose markers may have other IDs there.
TEST_F(MarkerFileTest, TheFirstEditsInAProjectThatDoesNotTellWhatTheFileHadCount)
{
    const TestMarkerFile::Records records{MakeRecord("a", 10), MakeRecord("b", 20), MakeRecord("c", 30)};
    mFile->SetRecords(records);
    Settle();
    const std::string text = WithoutUnwrittenMarkers(Save(mFilm));
    const auto edit = [&](const IMarkersRef& inMarkers) {
        Remove(inMarkers, u"a");
        mProject.Execute(inMarkers->GetMarker(u"b")->CreateSetMarkerNameAction(u"renamed"));
    };
    for (const bool hasOtherIDs : {false, true}) {
        for (const bool isOffline : {false, true}) {
            SCOPED_TRACE(std::to_string(hasOtherIDs) + std::to_string(isOffline));
            mFile->SetRecords(records);
            if (hasOtherIDs) mFile->RenewMarkerIDs();
            IMasterClipRef film = LoadFast<IMasterClip>(WithStateOf(mFile, text));
            if (isOffline) {
                mProject.mRoot->AddChild(film);
                edit(GetMarkers(film->GetClip(kMediaType_Video, 0)));
                // Saving again before the film was read must pass on the two edits, and also that
                // the rest is still unknown.
                film = LoadFast<IMasterClip>(Save(film));
            }
            const IMarkersRef markers = Reopen(film);
            if (!isOffline) edit(markers);
            Settle();
            EXPECT_EQ(Describe(markers), "renamed@20 c@30");
            Add(markers, "v", 1);
            Settle();
            EXPECT_EQ(Describe(mFile->GetRecords()), "v@1 renamed@20 c@30");
        }
    }
}

// Earlier versions gave markers new IDs when they read them.
TEST_F(MarkerFileTest, AProjectThatDoesNotTellWhatTheFileHadKnowsItsMarkersByWhatTheySay)
{
    Settle();
    const std::string text = WithoutUnwrittenMarkers(Save(mFilm));
    // Same name and place as the document's a but another ID, and a location that the document
    // knows nothing of. The marker has to be recognised by the former, and the write of v must
    // leave the whole record as it is.
    const auto record = std::make_shared<qeltemporalxmp::Marker>("new ID");
    record->SetName(u"a");
    record->SetStartTime(Seconds(10));
    record->SetLocation(u"beach");
    for (const auto& loaded : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)}) {
        mFile->SetRecords({record, MakeRecord("b", 20)});
        const IMarkersRef markers = Reopen(loaded);
        EXPECT_EQ(Describe(markers), "a@10 b@20");
        Add(markers, "v", 1);
        ExpectEverywhere("v@1 a@10 b@20");
        EXPECT_EQ(*mFile->GetRecords()[1], *record);
    }
}

// Removes the field with its comma, so that the text around it stays well formed.
static std::string WithoutMarkerIDs(const std::string& inDocument)
{
    return std::regex_replace(inDocument, std::regex("\"mMarkerID\":\"[^\"]*\","), "");
}

// Earlier versions read no locations.
TEST_F(MarkerFileTest, AnOldProjectKeepsWhatWasEditedWhileItsFilmCouldNotBeWritten)
{
    const TestMarkerFile::Records records{MakeRecord("a", 10), MakeRecord("b", 20), MakeRecord("c", 30),
                                          MakeRecord("d", 40)};
    mFile->SetRecords(records);
    Settle();
    // The edits change comment, type, place, name and existence, and the file gets none of them.
    // The stripped document then has the results without a word about what was edited.
    mFile->mIsWritable = false;
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerCommentsAction(u"said"));
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerTypeAction(u"Chapter"));
    mProject.Execute(mVideo->CreateMoveMarkerAction(mVideo->GetMarker(u"b"), Seconds(25)));
    mProject.Execute(mVideo->GetMarker(u"c")->CreateSetMarkerNameAction(u"renamed"));
    Remove(u"d");
    const std::string text = WithoutUnwrittenMarkers(Save(mFilm));
    mFile->mIsWritable = true;
    // The old document has no location, while the file has one. That difference must not be
    // written as an edit that clears it.
    records[0]->SetLocation(u"beach");
    for (const bool hasSameIDs : {true, false}) {
        SCOPED_TRACE(hasSameIDs);
        StartNewSession();
        mFile->SetRecords(records);
        // The document claims to match the file's state, so what differs must be edits of its own.
        // Without IDs the markers have to be paired by their values, although some of those were
        // edited.
        const std::string unchanged = WithStateOf(mFile, hasSameIDs ? text : WithoutMarkerIDs(text));
        const IMarkersRef markers = Reopen(LoadFast<IMasterClip>(unchanged));
        EXPECT_EQ(Describe(markers), "a@10 b@25 renamed@30");
        Add(markers, "v", 1);
        Settle();
        EXPECT_EQ(Describe(mFile->GetRecords()), "v@1 a@10 b@25 renamed@30");
        EXPECT_EQ(mFile->GetRecords()[1]->GetComment(), u"said");
        EXPECT_EQ(mFile->GetRecords()[1]->GetType(), u"Chapter");
        if (hasSameIDs) {
            EXPECT_EQ(mFile->GetRecords()[1]->GetLocation(), u"beach");
        }
    }
}

// It doesn't tell whether a marker that the copy lacks came from the film.
TEST_F(MarkerFileTest, AnOldProjectThatWasLinkedToACopyLeavesTheFilmWhatHasChangedThere)
{
    Settle();
    const auto copy = MakeObject<TestMarkerFile>(u"/films/copy.mov");
    Relink(copy);
    // Takes away just the mark that says that a marker comes from another file. The lists can't be
    // sure then whether a and b were added in the copy, and the film's a@12 has to win over the
    // old 10.
    const std::string text = std::regex_replace(Save(mFilm), std::regex("<FromOtherFile>true</FromOtherFile>"), "");
    OpenWithCopy(text, copy, {MakeRecord("a", 12), MakeRecord("b", 20)}, [&](const IMarkersRef& inMarkers) {
        EXPECT_EQ(Describe(inMarkers), "a@12 b@20");
        EXPECT_EQ(Describe(mFile->GetRecords()), "a@12 b@20");
    });
}

// It tells no IDs, and calls all markers comments.
static std::string AsOldProject(const std::string& inDocument)
{
    const std::string text = WithoutMarkerIDs(WithoutUnwrittenMarkers(inDocument));
    return std::regex_replace(text, std::regex("\"mType\":\"\""), "\"mType\":\"Comment\"");
}

// The document's markers have neither IDs nor the same type as the records. If they weren't
// matched with the file's, the first write would put a and b there a second time.
TEST_F(MarkerFileTest, MarkersOfAnOldProjectAreThoseOfTheFile)
{
    Settle();
    const IMasterClipRef film = LoadFast<IMasterClip>(AsOldProject(Save(mFilm)));
    const IMarkersRef markers = Reopen(film), others = GetMarkers(film->GetClip(kMediaType_Audio, 0));
    Add(markers, "v", 1);
    Settle();
    Add(others, "s", 2);
    ExpectEverywhere("v@1 s@2 a@10 b@20");
    for (const IMarkersRef& each : {markers, others}) EXPECT_EQ(Describe(each), "v@1 s@2 a@10 b@20");
}

// Clips of a part count from another start, where another marker says the same.
TEST_F(MarkerFileTest, AMarkerOfAnOldProjectThatItsFileLacksIsOneInAllClips)
{
    // All three get the name m, so only their places tell them apart. In the part, which starts at
    // 10, they stand at 0, 10 and 20, and so the part's marker at 10 is the film's at 20.
    const TestMarkerFile::Records records{MakeRecord("a", 10), MakeRecord("b", 20), MakeRecord("c", 30)};
    for (const auto& record : records) record->SetName(u"m");
    mFile->SetRecords(records);
    Settle();
    const auto open = [this](const std::string& inText) {
        const IMasterClipRef film = LoadFast<IMasterClip>(inText);
        Reopen(film);
        return film;
    };
    std::string whole = AsOldProject(Save(mFilm));
    std::string part = AsOldProject(Save(mFilm->CreateRangeCopy(Seconds(10), Seconds(50), true, true)));
    // Removes the state to the end of its line, so the documents don't claim to match the file.
    for (std::string* const text : {&whole, &part})
        *text = std::regex_replace(*text, std::regex("<LastMetadataState>.*"), "");
    for (const bool isSavedAgain : {false, true}) {
        StartNewSession();
        mFile->SetRecords({});
        if (isSavedAgain) {
            whole = Save(open(whole));
            part = Save(open(part));
            StartNewSession();
        }
        const IMasterClipRef film = open(whole), partOfFilm = open(part);
        const IMarkersRef video = GetMarkers(film->GetClip(kMediaType_Video, 0));
        const IMarkersRef audio = GetMarkers(film->GetClip(kMediaType_Audio, 0));
        const IMarkersRef inPart = GetMarkers(partOfFilm->GetClip(kMediaType_Video, 0));
        // Renames the marker at 10 in the part, at 20 in the film. Removing the marker at 10 in
        // the whole film next must hit another one, although both lists call its time 10.
        mProject.Execute(inPart->GetMarker(Seconds(10))->CreateSetMarkerNameAction(u"renamed"));
        Settle();
        mProject.Execute(video->CreateRemoveMarkerAction(video->GetMarker(Seconds(10))));
        Settle();
        Add(audio, "v", 40);
        Settle();
        for (const IMarkersRef& each : {video, audio}) EXPECT_EQ(Describe(each), "renamed@20 m@30 v@40");
        // The part shows the film's markers minus its start: 20, 30 and 40 become 10, 20 and 30.
        EXPECT_EQ(Describe(inPart), "renamed@10 m@20 v@30");
        EXPECT_EQ(Describe(mFile->GetRecords()), "renamed@20 m@30 v@40");
    }
}

TEST_F(MarkerFileTest, ASavedEditIsMergedWithTheFileAsItWouldHaveBeenWithoutThat)
{
    Settle();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerNameAction(u"renamed"));
    const std::string text = Save(mFilm);
    mProject.Undo();
    Settle();
    for (const auto& loaded : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)}) {
        mManager.emplace(mWorker); // else another program would have taken the edit back
        mFile->SetRecords({MakeRecord("a", 15), MakeRecord("b", 20)});
        const IMarkersRef markers = Reopen(loaded);
        // The document has the new name and the file has the new place. Both belong to one marker,
        // so the list shows renamed@15, while the file keeps its name until the next edit.
        EXPECT_EQ(Describe(markers), "renamed@15 b@20");
        EXPECT_EQ(Describe(mFile->GetRecords()), "a@15 b@20");
        Add(markers, "v", 1);
        ExpectEverywhere("v@1 renamed@15 b@20");
    }
}

// The film has got the edit by then, so what it says is later.
TEST_F(MarkerFileTest, WhatAnotherProgramChangesAfterASavedOrCopiedEditHolds)
{
    Settle();
    const auto add = [&] { Add(mVideo, "v", 1); };
    const auto rename = [&] { mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerNameAction(u"v")); };
    const struct {
        std::function<void()> mEdit;
        std::function<void(TestMarkerFile::Records&)> mChange;
        std::string mExpected;
    } cases[] = {{add, [](auto& ioRecords) { ioRecords[0]->SetName(u"f"); }, "f@1 a@10 b@20"},
                 {rename, [](auto& ioRecords) { ioRecords[0]->SetName(u"f"); }, "f@10 b@20"},
                 {rename, [](auto& ioRecords) { ioRecords.erase(ioRecords.begin()); }, "b@20"}};
    for (const auto& [edit, change, expected] : cases) {
        SCOPED_TRACE(expected);
        edit();
        // Text and copied clip are both made while the edit is unwritten, and the Settle that
        // follows writes it. Each of them still takes the edit for a waiting one, and must not
        // repeat it over the later change.
        const std::string text = Save(mFilm);
        const IChildClipRef copy = mFilm->CreateVideoChildClip(0);
        Settle();
        TestMarkerFile::Records records = mFile->GetRecords();
        change(records);
        mFile->SetRecords(records);
        // The list of this loop is built before its first round, so the copied clip is placed and
        // the document opened before either is checked.
        for (const IMarkersRef& markers : {GetMarkers(Place<IClip>(copy)), Reopen(LoadFast<IMasterClip>(text))}) {
            Settle();
            EXPECT_EQ(Describe(markers), expected);
            // An unrelated edit makes the list write. If it believed its old edit to be waiting
            // still, that would come back into the file here.
            mProject.Execute(markers->GetMarker(u"b")->CreateSetMarkerCommentsAction(u"next edit"));
            ExpectEverywhere(expected);
        }
        mFile->SetRecords({MakeRecord("a", 10), MakeRecord("b", 20)});
        Settle();
    }
}

// The other clip had not heard of it yet.
TEST_F(MarkerFileTest, AMarkerThatOneClipHadRemovedBeforeTheProjectWasSavedStaysAway)
{
    Add(mVideo, "c", 30);
    Settle();
    const auto makeCopy = [] {
        return MakeObject<TestMarkerFile>(u"/films/copy.mov", TestMarkerFile::Records{MakeRecord("a", 10)});
    };
    // Two objects for the same path with the same record: the locked one takes no write before the
    // save, and the other stands for the file as the next opening finds it.
    const auto locked = makeCopy(), copy = makeCopy();
    locked->mIsWritable = false;
    mFilm->UpdateClipsFromMedia(Open(locked), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                qelmediatypes::kFrameRate_Audio48000, /*inAlignByTimecode=*/false);
    // Nothing has been pumped since the link was changed, so the document holds a picture's list
    // without c and a sound's list that still has it. The removal must win in both, whichever is
    // edited.
    Remove(u"c");
    const std::string text = Save(mFilm);
    const IMasterClipRef film = LoadFast<IMasterClip>(text);
    const IMarkersRef video = Reopen(film, copy), audio = GetMarkers(film->GetClip(kMediaType_Audio, 0));
    for (const IMarkersRef& markers : {video, audio}) {
        Add(markers, "v", 1);
        Settle();
    }
    for (const IMarkersRef& markers : {video, audio}) EXPECT_EQ(Describe(markers), "v@1 v@1 a@10 b@20");
    EXPECT_EQ(Describe(copy->GetRecords()), "v@1 v@1 a@10");
}

// The program may end before the file gets the last one.
TEST_F(MarkerFileTest, TheLastOfTwoSavedEditsHoldsWhetherTheFirstWasWrittenOrNot)
{
    Settle();
    const std::string packetBefore = mFile->GetPacket();
    mProject.Execute(mVideo->GetMarker(u"a")->CreateSetMarkerNameAction(u"c"));
    Pump();
    // The file gets the name c here, and the list hasn't heard of it when d follows. The document
    // therefore has d waiting and can't say for sure whether the file says a or c.
    mWorker->Run();
    mProject.Execute(mVideo->GetMarker(u"c")->CreateSetMarkerNameAction(u"d"));
    const std::string text = Save(mFilm), packetAfter = mFile->GetPacket();
    for (const bool isWritten : {false, true}) {
        StartNewSession();
        const auto file = MakeObject<TestMarkerFile>();
        file->SetPacket(isWritten ? packetAfter : packetBefore);
        // For the unwritten case the document gets the state of the earlier packet, as if the
        // program had ended before the write. In the other case it keeps the state that it was
        // saved with.
        const IMarkersRef markers = Reopen(LoadFast<IMasterClip>(isWritten ? text : WithStateOf(file, text)), file);
        Add(markers, "v", 1);
        Settle();
        EXPECT_EQ(Describe(markers), "v@1 d@10 b@20");
        EXPECT_EQ(Describe(file->GetRecords()), "v@1 d@10 b@20");
    }
}

TEST_F(MarkerFileTest, AFilmWithoutMarkersIsNotReadAgainAndItsProjectIsSavedAsItWasOpened)
{
    mFile->SetRecords({});
    Settle();
    Add(mVideo, "v", 1);
    mProject.Undo();
    const std::string text = Save(mFilm);
    const int readCount = mFile->mReadCount;
    for (const auto& loaded : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)}) {
        StartNewSession();
        const IMarkersRef markers = Reopen(loaded);
        EXPECT_EQ(Save(loaded), text);
        EXPECT_EQ(Describe(markers), "");
        // The saved state tells that the file hasn't changed, so opening must do without a read,
        // even though there are no markers in the document that would hint at an earlier one.
        EXPECT_EQ(mFile->mReadCount, readCount);
    }
}

TEST_F(MarkerFileTest, MarkersFromAnotherFileStayOutOfThisOneAfterOpening)
{
    const auto other = MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{MakeRecord("o", 5)});
    const IContentRef content = Import(other)->GetClip(kMediaType_Video, 0)->GetContent();
    Settle();
    mProject.Execute(mFilm->GetClip(kMediaType_Video, 0)->CreateSetContentAction(content));
    // Saved right after the change of content, before the new file was read. The second text is
    // saved after the reading, and the third after a foreign marker was removed and brought back.
    const std::string beforeReading = Save(mFilm);
    Settle();
    const std::string afterReading = Save(mFilm);
    Remove(u"a");
    Settle();
    mProject.Undo();
    Settle();
    for (const std::string& text : {beforeReading, afterReading, Save(mFilm)}) {
        for (const auto& loaded : {LoadFast<IMasterClip>(text), LoadGenerally<IMasterClip>(text)}) {
            const IMarkersRef markers = Reopen(loaded, other);
            EXPECT_EQ(Describe(markers), "o@5 a@10 b@20");
            Add(markers, "v", 1);
            Settle();
            // a and b come from the former file and must stay out of this one. The removal and
            // undo of a in the third text might make it look like a marker that was added here.
            EXPECT_EQ(Describe(other->GetRecords()), "v@1 o@5");
            mProject.Undo();
            Settle();
            EXPECT_EQ(Describe(other->GetRecords()), "o@5");
        }
    }
}

TEST_F(MarkerFileTest, EditsThatWaitAreWrittenAtShutDown)
{
    Add(mVideo, "v", 1);
    Add(mAudio, "s", 2);
    // Lets the lists hear of the edits. The worker is not run by the test after that, so the
    // writing has to be done by the manager's end.
    Pump();
    mManager.reset();
    EXPECT_EQ(Describe(mFile->GetRecords()), "v@1 s@2 a@10 b@20");
}

TEST_F(MarkerFileTest, AShutDownWaitsForAHostWhoseWriteHoldsUpTheEditsOfAClipThatHasNotReadYet)
{
    mFile->mWritesLater = true;
    Add(mVideo, "v", 1);
    Settle();
    // This clip's list has not read the file when its edit is made, as the first write is still
    // open. At shutdown it has to wait for that write, read, and write in its turn.
    const IMarkersRef late = GetMarkers(Import(mFile)->GetClip(kMediaType_Video, 0));
    Settle();
    Add(late, "s", 2);
    // Plays a host that ends writes from a thread of its own, since the main thread is blocked in
    // the manager's end and can't do it.
    std::jthread host([&](const std::stop_token& inStop) {
        for (; !inStop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(5)))
            if (mFile->IsWriting()) mFile->EndWrite();
    });
    mManager.reset();
    // Assigning an empty thread asks the old one to stop and joins it, so that nobody else touches
    // the file when the main thread looks at it below.
    host = {};
    if (mFile->IsWriting()) mFile->EndWrite(); // the host has the last one
    EXPECT_EQ(Describe(mFile->GetRecords()), "v@1 s@2 a@10 b@20");
}

}
}
