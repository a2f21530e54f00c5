/*
 * Tests the DVD markers of a sequence: searching, editing with undo, times at another speed, and
 * storage. Edits are actions that a marker or the list creates and the executor runs. Most results
 * are compared as one line of names and times from Describe, such as a1 b2 c3, and undo is checked
 * against the saved project as well. No two markers may share a time, and several tests try to
 * break that rule through edits, shifts or a changed document.
 */
#include "TestDVD.h"
#include <Core/TestMemory.h>
#include <Marker/DVDMarkers.h>

namespace TestDVDHost {
namespace {

using DVDMarkerTypes::kDVDMarkerType_Any;
using DVDMarkerTypes::kDVDMarkerType_MainMenu;
using DVDMarkerTypes::kDVDMarkerType_Scene;
using DVDMarkerTypes::kDVDMarkerType_StopPoint;

class DVDMarkerTest : public DVDTestBase {
protected:
    DVDMarkerTest()
    {
        // Added out of order, so that a list sorted by time differs from one in the order of
        // adding.
        for (const IDVDMarkerRef& marker : {mThird, mFirst, mSecond})
            mExecutor->Execute(mMarkers->CreateAddDVDMarkerAction(marker));
        // Undo in a test must not reach back to these additions, and their messages must not
        // arrive at listeners that a test creates later.
        mExecutor->Clear();
        Pump();
    }
    static IDVDMarkerRef MakeMarker(const UTF16String& inName, double inSeconds)
    {
        return DVDMarkerFactory::CreateDVDMarker(inName, TickTime(inSeconds), 1.0, {});
    }
    static IDVDMarkersRef MarkersOf(const ISequenceRef& inSequence)
    {
        return IDVDMarkerOwnerRef(inSequence)->GetDVDMarkers();
    }
    static std::string Describe(const IDVDMarkersRef& inMarkers)
    {
        std::vector<IDVDMarkerRef> markers;
        inMarkers->GetMarkers(markers);
        std::string text;
        // The name is followed directly by the time, and a space comes only between markers. An
        // empty list gives an empty text.
        for (const IDVDMarkerRef& marker : markers)
            text += (text.empty() ? "" : " ") + Ulvo::MakeStdString(marker->GetName()) + Text(marker->GetTime());
        return text;
    }

    const IDVDMarkersRef mMarkers = MarkersOf(mSequence);
    const IDVDMarkerRef mFirst = MakeMarker(u"a", 1.0), mThird = MakeMarker(u"c", 3.0);
    // Unlike the other two it has a thumbnail offset, a type other than scene, and motion, so that
    // reading can be checked for values that are not the defaults.
    const IDVDMarkerRef mSecond =
        DVDMarkerFactory::CreateDVDMarker(u"b", TickTime(2.0), 1.0, {}, TickTime(0.5), kDVDMarkerType_StopPoint, true);
};

TEST_F(DVDMarkerTest, FindsMarkersByTimeNameAndType)
{
    EXPECT_EQ(Describe(mMarkers), "a1 b2 c3");
    EXPECT_EQ(mMarkers->GetMarkerCountOfType(kDVDMarkerType_Scene), 2u);
    EXPECT_EQ(mMarkers->GetMarkerCountOfType(kDVDMarkerType_Any), 3u);
    // The numbers start at 1. c is the second scene, the first one at or after 2 and 3, and past
    // the last marker the result stays 2.
    for (const char* const time : {"2", "3", "5"})
        EXPECT_EQ(mMarkers->GetMarkerIndex(Time(time), kDVDMarkerType_Scene), 2u) << time;
    EXPECT_EQ(mMarkers->GetMarkerIndex(Time("3"), kDVDMarkerType_Any), 3u);
    EXPECT_EQ(mMarkers->GetMarkerByName(u"c"), mThird);
    EXPECT_FALSE(mMarkers->GetMarkerByName(u"C"));
    EXPECT_EQ(mMarkers->GetMarkerAtTime(Time("2")), mSecond);
    EXPECT_EQ(mMarkers->GetNextMarker(Time("2")), mThird);
    EXPECT_EQ(mMarkers->GetPreviousMarker(Time("2")), mFirst);
    EXPECT_FALSE(mMarkers->GetNextMarker(Time("3")));
    EXPECT_FALSE(mMarkers->GetPreviousMarker(Time("1")));
    ExpectContract("inTime >= qelmediatypes::kTime_Zero", [&] { mMarkers->GetNextMarker(TickTime(-1.0)); });

    const TickTime frame(1, qelmediatypes::kFrameRate_VideoNTSC);
    std::vector<IDVDMarkerRef> covering;
    // A marker covers its own time and less than one frame after it. That gives a for 1 and b for
    // half a frame after 2, but nothing a whole frame after c or just before it. Each call adds to
    // the vector without emptying it.
    for (const TickTime time : {Time("1"), Time("2") + frame / 2.0, Time("3") + frame, Time("3") - frame / 2.0})
        mMarkers->GetMarkersCoveringTime(time, covering);
    EXPECT_EQ(covering, std::vector({mFirst, mSecond}));
}

TEST_F(DVDMarkerTest, ShowsNativeTimesAtItsSpeedAndShiftsThemOnce)
{
    const DVDMarkersRef markers(mMarkers);
    // A native time is divided by the speed and added to the offset: 20 + 1 / -2 gives 19.5. The
    // markers stay in native order, so the shown times fall. A duration of 4 becomes 2, without
    // sign or offset.
    markers->SetSpeedAndTimeOffset({-2.0, Time("20")});
    EXPECT_EQ(Describe(mMarkers), "a19.5 b19 c18.5");
    EXPECT_EQ(mMarkers->GetMarkerAtTime(Time("19")), mSecond);
    EXPECT_EQ(mMarkers->ToDisplayDuration(Time("4")), Time("2"));
    // The shown time 18 is turned back into the native (18 - 20) * -2 = 4, which puts a behind c
    // at 3.
    mExecutor->Execute(mMarkers->CreateMoveDVDMarkerAction(mFirst, Time("18")));
    EXPECT_EQ(Describe(mMarkers->Clone()), "b19 c18.5 a18");
    mExecutor->Undo();

    markers->SetSpeedAndTimeOffset({});
    // b moves from 2 to 3 and c from 3 to 4. b arrives where c was, so neither may be lost or
    // shifted twice.
    markers->OffsetRangeOfMarkersWithNativeTime(Time("1"), Time("3"), Time("4"));
    EXPECT_EQ(Describe(mMarkers), "a1 b3 c4");
    // All move by 2. a reaches the former place of b, b ends exactly at 5 and stays, and c would
    // be at 6 and is removed.
    markers->OffsetMarkersWithNativeTime(Time("2"), Time("0"), Time("5"));
    EXPECT_EQ(Describe(mMarkers), "a3 b5");
}

TEST_F(DVDMarkerTest, EveryEditIsAnnouncedOnceAndUndoneExactly)
{
    const std::string before = Save(mProject);
    Hears<DVDMarkersChangedMessage> listChanges(mMarkers);
    Hears<SequenceChangedMessage> sequenceChanges(mSequence);
    // The actions are all created from the initial list. That works because each is undone before
    // the next one runs.
    const std::pair<IActionRef, const char*> edits[] = {
        {mMarkers->CreateAddDVDMarkerAction(MakeMarker(u"d", 0.0)), "d0 a1 b2 c3"},
        {mMarkers->CreateMoveDVDMarkerAction(mFirst, Time("2.5")), "b2 a2.5 c3"},
        {mMarkers->CreateRemoveDVDMarkerAction(mSecond), "a1 c3"},
        {mMarkers->CreateRemoveDVDMarkersAction(), ""},
        {mFirst->CreateSetDVDMarkerNameAction(u"z"), "z1 b2 c3"},
        {mFirst->CreateSetDVDMarkerThumbnailOffsetAction(Time("4")), "a1 b2 c3"},
        {mFirst->CreateSetMotionInDVDButtonAction(true), "a1 b2 c3"},
        {mFirst->CreateSetDVDMarkerTypeAction(kDVDMarkerType_MainMenu, kDVDMarkerType_Scene), "a1 b2 c3"}};
    for (const auto& [action, markers] : edits) {
        mExecutor->Execute(action);
        EXPECT_EQ(Describe(mMarkers), markers);
        EXPECT_EQ(listChanges.Take().size(), 1u) << markers;
        EXPECT_EQ(sequenceChanges.Take().size(), 1u) << markers;
        // The last edits leave names and times alone, so only the saved text shows that they did
        // something and that undo takes all of it back.
        const std::string after = Save(mProject);
        EXPECT_NE(after, before);
        mExecutor->Undo();
        EXPECT_EQ(Save(mProject), before);
        mExecutor->Redo();
        EXPECT_EQ(Save(mProject), after);
        mExecutor->Undo();
        // One message each for the undo, the redo and the second undo.
        EXPECT_EQ(listChanges.Take().size(), 3u);
        sequenceChanges.Take();
    }
}

TEST_F(DVDMarkerTest, NoMarkerIsLostWhereAnotherOneIs)
{
    const IDVDMarkerRef twin = MakeMarker(u"twin", 2.0);
    const std::pair<IActionRef, const char*> refused[] = {
        {mMarkers->CreateAddDVDMarkerAction(twin), "success"},
        {mMarkers->CreateMoveDVDMarkerAction(mFirst, Time("2")), "where another one is"},
        {mMarkers->CreateRemoveDVDMarkerAction(twin), "DVDMarkers::RemoveMarker(): Marker not found!"}};
    for (const auto& [action, report] : refused) {
        mExecutor->Execute(action);
        ExpectReport(report);
        EXPECT_EQ(Describe(mMarkers), "a1 b2 c3");
        // A refused action may still be on the stack. Undoing it must not take away b, the marker
        // at the time in question.
        if (mExecutor->CanUndo()) mExecutor->Undo();
        EXPECT_EQ(Describe(mMarkers), "a1 b2 c3");
    }
    // Moving a marker to the time it already has is no conflict with itself.
    mExecutor->Execute(mMarkers->CreateMoveDVDMarkerAction(mSecond, Time("2")));
    ExpectContract("inTime >= qelmediatypes::kTime_Zero",
                   [&] { mExecutor->Execute(mMarkers->CreateMoveDVDMarkerAction(mFirst, TickTime(-1.0))); });
    EXPECT_EQ(Describe(mMarkers), "a1 b2 c3");
}

TEST_F(DVDMarkerTest, UndoOfTheTypeSetsWhatTheCallerSaid)
{
    // The action gets the new type and the former one from its caller. The marker is really a
    // scene, yet undo sets the stop point it was told. The type any is reported but still set.
    mExecutor->Execute(mFirst->CreateSetDVDMarkerTypeAction(kDVDMarkerType_Any, kDVDMarkerType_StopPoint));
    ExpectReport("inMarkerType == DVDMarkerTypes::kDVDMarkerType_Scene");
    EXPECT_EQ(mFirst->GetMarkerType(), kDVDMarkerType_Any);
    mExecutor->Undo();
    EXPECT_EQ(mFirst->GetMarkerType(), kDVDMarkerType_StopPoint);
}

TEST_F(DVDMarkerTest, OnlyAddingAMarkerThatIsNotNamedZeroNeedsNoDataLock)
{
    // Both added markers are at 5, so the name alone makes the difference.
    EXPECT_TRUE(mMarkers->CreateAddDVDMarkerAction(MakeMarker(u"1", 5.0))->NeedsNoDataLock());
    EXPECT_FALSE(mMarkers->CreateAddDVDMarkerAction(MakeMarker(u"0", 5.0))->NeedsNoDataLock());
    EXPECT_FALSE(mMarkers->CreateRemoveDVDMarkerAction(mFirst)->NeedsNoDataLock());
    EXPECT_FALSE(mFirst->CreateSetDVDMarkerNameAction(u"z")->NeedsNoDataLock());
}

TEST_F(DVDMarkerTest, EditsAreWholeWhenMemoryRunsOut)
{
    const auto describe = [&] { return Describe(mMarkers); };
    const IDVDMarkerRef marker = MakeMarker(u"d", 0.0);
    // These are functions, so that no action exists before it is asked for and each round gets new
    // ones.
    const std::function<IActionRef()> edits[] = {[&] { return mMarkers->CreateAddDVDMarkerAction(marker); },
                                                 [&] { return mMarkers->CreateMoveDVDMarkerAction(mFirst, Time("4")); },
                                                 [&] { return mMarkers->CreateRemoveDVDMarkersAction(); }};
    for (const Shortage shortage : {Shortage::kOnce, Shortage::kLasting}) {
        for (const auto& edit : edits) ExpectWholeOrNotAtAll(mExecutor, edit, describe, shortage);
        // The three edits stay done, so the round ends by restoring its start: undo of the
        // removal, a back at 1, and d, which is used again, taken out.
        mExecutor->Undo(); // the markers are there again
        mExecutor->Execute(mMarkers->CreateMoveDVDMarkerAction(mFirst, Time("1")));
        mExecutor->Execute(mMarkers->CreateRemoveDVDMarkerAction(marker));
    }
}

TEST_F(DVDMarkerTest, ACopyOfTheSequenceHasMarkersOfItsOwnAndNoLayout)
{
    BuildDVD();
    const ISequenceRef copy = mSequence->Clone();
    mExecutor->Execute(mFirst->CreateSetDVDMarkerNameAction(u"z"));
    // The copy still has the old name a, so renaming did not go through to its markers.
    EXPECT_EQ(Describe(MarkersOf(copy)), "a1 b2 c3");
    EXPECT_FALSE(copy->GetDVDLayoutTree());
}

TEST_F(DVDMarkerTest, IsReadOnBothRoadsInBothVersions)
{
    const std::string text = Save(mProject);
    // The group $01 is followed by the new version 1. The motion is still in the text, but a
    // marker of version 1 is read without it.
    const std::string older = std::regex_replace(text, std::regex("(<DVDMarker ObjectID[^>]*Version=.)2"), "$011");
    for (const Road road : kRoads) {
        const IProjectRef project = Open(text, road);
        const IDVDMarkersRef markers = MarkersOf(project->FindSequence(1));
        EXPECT_EQ(Describe(markers), "a1 b2 c3");
        const IDVDMarkerRef marker = markers->GetMarkerByName(u"b");
        EXPECT_EQ(marker->GetMarkerType(), kDVDMarkerType_StopPoint);
        EXPECT_EQ(marker->GetThumbnailOffset(), Time("0.5"));
        EXPECT_TRUE(marker->GetMotionInButton());
        // Shows that a marker that was read reports its changes to its sequence, just as an added
        // one does.
        Hears<SequenceChangedMessage> changes(project->FindSequence(1));
        IExecutorRef(project)->Execute(marker->CreateSetDVDMarkerNameAction(u"z"));
        EXPECT_EQ(changes.Take().size(), 1u);

        EXPECT_FALSE(MarkersOf(Open(older, road)->FindSequence(1))->GetMarkerByName(u"b")->GetMotionInButton());
    }
}

TEST_F(DVDMarkerTest, TwoStoredMarkersAtOneTimeAreRefusedOrOneIsLeftOut)
{
    // Moves the stored b from 2 seconds to 1, the time of a. The general road refuses the whole
    // document, the fast one leaves out b and goes on.
    const std::string text = Replace(Save(mProject), "<First>508032000000<", "<First>254016000000<");
    EXPECT_FALSE(Read(text, Road::kGeneral));
    EXPECT_EQ(Describe(MarkersOf(Open(text, Road::kFast)->FindSequence(1))), "a1 c3");
    mReports.Take();
}

}
}
