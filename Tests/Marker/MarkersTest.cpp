/*
 * Tests the markers of a clip by editing them through undoable actions and reading the list back
 * as short text such as "a@10 b@20". A marker keeps native times, those of the media, while its
 * start and duration are shown as the clip plays, by speed and direction. The fixture imports a
 * film and takes its video clip and that clip's list. Edits go through the project's executor, so
 * undo and redo can be checked as well. Some tests count messages, let memory run out or copy the
 * clip.
 */
#include "TestMarkers.h"
#include <Clip/TestMasterClips.h>
#include <Core/CompoundAction.h>
#include <Core/TestMemory.h>
#include <Marker/MarkerOwner.h>
#include <Marker/Markers.h>
#include <Project/TestProject.h>
#include <gmock/gmock.h>

namespace CV {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// An inclusive filter lets through just the types it names, so an empty set lets through nothing;
// an exclusive one lets through the others. A null reference means no filtering.
MarkerTypeFilterRef MakeFilter(std::set<UTF16String> inTypes, bool inExclusive = false)
{
    return std::make_shared<qeltemporalxmp::MarkerTypeFilter>(std::move(inTypes), inExclusive);
}

// The list of the picture of a film of 100 seconds, whose file has no packet.
class MarkersTest : public MasterClipTest {
protected:
    // A destructor's body runs before the members are destroyed, so whatever is pumped here still
    // finds the film, the clip and the list.
    ~MarkersTest() override { qelcore::threads::PumpMainThread(); }
    IMarkerRef Add(const IMarkerRef& inMarker)
    {
        mProject.Execute(mMarkers->CreateAddMarkerAction(inMarker));
        return inMarker;
    }
    // Takes two steps of the history, as speed and direction are set apart: -2 becomes speed 2 and
    // backwards, and a later 1 clears backwards.
    void Play(double inSpeed)
    {
        mProject.Execute(mClip->CreateSetPlaybackSpeedAction(std::abs(inSpeed)));
        mProject.Execute(mClip->CreateSetPlayBackwardsAction(inSpeed < 0));
    }
    std::string GetCovering(double inSeconds, const MarkerTypeFilterRef& inFilter = {}) const
    {
        MarkerList markers;
        mMarkers->GetMarkersAtTime(Seconds(inSeconds), markers, inFilter);
        return Describe(markers);
    }

    const MasterClipRef mFilm = ImportFilm();
    const IClipRef mClip = mFilm->GetClip(kMediaType_Video, 0);
    const IMarkersRef mMarkers = GetMarkers(mClip);
};

TEST_F(MarkersTest, AreFoundByNameTimeTypeAndNeighbour)
{
    // The list sorts by time, so c goes last although added first; a precedes b because it was
    // added earlier.
    const IMarkerRef c = Add(MakeMarker("c", 20)), a = Add(MakeMarker("a", 10, 10)),
                     b = Add(MakeMarker("b", 10, 15, u"Chapter"));
    const MarkerTypeFilterRef chapters = MakeFilter({u"Chapter"}), others = MakeFilter({u"Chapter"}, true);
    EXPECT_EQ(Describe(mMarkers), "a@10 b@10 c@20");
    EXPECT_EQ(mMarkers->GetMarkerCount(), 3u);
    EXPECT_EQ(mMarkers->GetMarkerCount(others), 2u);
    EXPECT_EQ(mMarkers->GetMarkerCount(MakeFilter({})), 0u);

    // A time finds a marker only by its exact start, so 11 finds nothing although a lasts until
    // 20. From a marker, the next one is its neighbour in the list, b after a, even at the same
    // time; from a time it starts strictly later, so 10 leads to c. Looking back from 20 gives b,
    // the last at 10. A clone isn't in the list and has no neighbours.
    const std::pair<IMarkerRef, IMarkerRef> searches[] = {{mMarkers->GetMarker(u"b"), b},
                                                          {mMarkers->GetMarker(u"b", others), {}},
                                                          {mMarkers->GetMarker(Seconds(10)), a},
                                                          {mMarkers->GetMarker(Seconds(10), chapters), b},
                                                          {mMarkers->GetMarker(Seconds(11)), {}},
                                                          {mMarkers->GetNextMarker(a), b},
                                                          {mMarkers->GetNextMarker(a, others), c},
                                                          {mMarkers->GetNextMarker(c), {}},
                                                          {mMarkers->GetNextMarker(a->Clone()), {}},
                                                          {mMarkers->GetNextMarker(Seconds(10)), c},
                                                          {mMarkers->GetNextMarker(Seconds(0), chapters), b},
                                                          {mMarkers->GetPreviousMarker(c, others), a},
                                                          {mMarkers->GetPreviousMarker(a), {}},
                                                          {mMarkers->GetPreviousMarker(a->Clone()), {}},
                                                          {mMarkers->GetPreviousMarker(Seconds(20)), b},
                                                          {mMarkers->GetPreviousMarker(Seconds(10)), {}},
                                                          {mMarkers->GetPreviousMarker(Seconds(99)), c}};
    for (const auto& search : searches) EXPECT_TRUE(search.first == search.second) << &search - searches;
    // A marker covers its start but not its end: a covers 10 up to 20, b covers 10 up to 25. At
    // 20, c starts but covers nothing, having no duration.
    EXPECT_EQ(GetCovering(9), "");
    EXPECT_EQ(GetCovering(10), "a@10 b@10");
    EXPECT_EQ(GetCovering(10, others), "a@10");
    EXPECT_EQ(GetCovering(20), "b@10");
}

TEST_F(MarkersTest, AreShownAtTheClipsSpeedAndDirection)
{
    const IMarkerRef early = Add(MakeMarker("a", 10, 4));
    Play(2);
    EXPECT_EQ(early->GetDuration(), Seconds(2));
    Play(-2);
    const IMarkerRef late = Add(MakeMarker("b", 60)); // made for another speed
    // Backwards at speed 2, a native time t shows at (100 - t) / 2, so 10 becomes 45 and 60
    // becomes 20. The list stays in native order, hence the falling times.
    EXPECT_EQ(Describe(mMarkers), "a@45 b@20");
    EXPECT_EQ(early->GetDuration(), Seconds(-2));
    // The duration is negative here, so a reaches from 45 down to 43, and 43 is already outside.
    EXPECT_EQ(GetCovering(44), "a@45");
    EXPECT_EQ(GetCovering(43), "");
    EXPECT_TRUE(mMarkers->GetNextMarker(Seconds(45)) == late);
    // Backwards, the two conversions are no inverses: the first mirrors as well, 100 - 10 * 2 =
    // 80, while the second gives 10 / 2 = 5.
    EXPECT_EQ(mMarkers->ConvertToNativeTime(Seconds(10)), Seconds(80));
    EXPECT_EQ(mMarkers->ConvertFromNativeTime(Seconds(10)), Seconds(5));

    // Both edits take times as the clip shows them: the start 10 is kept as native 80, the
    // duration 3 as native 6, which speed 1 then shows.
    mProject.Execute(mMarkers->CreateMoveMarkerAction(early, Seconds(10)));
    mProject.Execute(early->CreateSetMarkerDurationAction(Seconds(3)));
    Play(1);
    EXPECT_EQ(Describe(mMarkers), "b@60 a@80");
    EXPECT_EQ(early->GetDuration(), Seconds(6));
}

TEST_F(MarkersTest, AreFoundAtTheStartTheyTellAndUndoneToTheTickAtOddSpeeds)
{
    // Native ticks seldom convert exactly at these speeds, so the shown start is rounded. Looking
    // up that rounded start still has to find the marker, and must not find it as its own
    // neighbour.
    for (const double speed : {1.1, -7.3, 0.3}) {
        Play(speed);
        for (SInt64 ticks = 1000; ticks < 1012; ++ticks) {
            const TickTime time = TickTime::TicksToTime(ticks);
            const MarkerRef marker(Add(MarkerFactory::CreateMarker(u"a", time, time, 1.0, {}, {}, {})));
            EXPECT_TRUE(mMarkers->GetMarker(marker->GetStartTime()) == marker);
            EXPECT_FALSE(mMarkers->GetNextMarker(marker->GetStartTime()));
            EXPECT_FALSE(mMarkers->GetPreviousMarker(marker->GetStartTime()));
            mProject.Execute(mMarkers->CreateMoveMarkerAction(marker, time));
            EXPECT_TRUE(mMarkers->GetMarker(time) == marker);
            mProject.Execute(marker->CreateSetMarkerDurationAction(Seconds(1)));
            // Takes back the duration, the move and the adding, so the next round starts with an
            // empty list. The native ticks must return exactly, without a rounding error.
            mProject.GetExecutor()->Undo(3);
            EXPECT_EQ(marker->GetNativeStartTime(), time);
            EXPECT_EQ(marker->GetNativeDuration(), time);
        }
    }
}

TEST_F(MarkersTest, KeepTheirOrderAtOneTimeThroughUndoAndRedo)
{
    const IMarkerRef a = Add(MakeMarker("a", 5)), b = Add(MakeMarker("b", 5, 0, u"Chapter"));
    Add(MakeMarker("c", 5));
    // The actions are made before the first is executed, so each has to find its marker's place
    // when it runs. A marker that is moved or added goes behind the others of its time, even if
    // its own time stays 5. A shift keeps the order and may lead below zero, 5 - 6 = -1.
    const std::pair<IActionRef, const char*> edits[] = {
        {mMarkers->CreateMoveMarkerAction(a, Seconds(5)), "b@5 c@5 a@5"},
        {mMarkers->CreateAddMarkerAction(MakeMarker("d", 5)), "b@5 c@5 a@5 d@5"},
        {mMarkers->CreateRemoveMarkerAction(b), "c@5 a@5 d@5"},
        {mMarkers->CreateAddMarkerAction(b), "c@5 a@5 d@5 b@5"},
        {mMarkers->CreateOffsetMarkersWithNativeTimeAction(Seconds(-6)), "c@-1 a@-1 d@-1 b@-1"},
        {mMarkers->CreateRemoveMarkersAction(MakeFilter({u"Comment"})), "b@-1"},
        {mMarkers->CreateRemoveMarkersAction({}), ""}};
    std::vector<std::string> states{Describe(mMarkers)};
    for (const auto& [action, expected] : edits) {
        mProject.Execute(action);
        EXPECT_EQ(states.emplace_back(Describe(mMarkers)), expected);
    }
    // The first entry of states is the one before the edits, so undoing the edit at index n has to
    // give states[n], from 6 down to 0.
    for (std::size_t state = std::size(edits); state-- > 0;) {
        mProject.Undo();
        EXPECT_EQ(Describe(mMarkers), states[state]);
    }
    for (std::size_t state = 1; state < states.size(); ++state) {
        mProject.Redo();
        EXPECT_EQ(Describe(mMarkers), states[state]);
    }
}

TEST_F(MarkersTest, GoBackToTheStartTheyHadBeforeTheMove)
{
    const IMarkerRef marker = Add(MakeMarker("a", 10));
    // Made while the marker starts at 10 but executed when it starts at 12. Undo gives 12, so the
    // old start is taken on execution.
    const IActionRef move = mMarkers->CreateMoveMarkerAction(marker, Seconds(20));
    mProject.Execute(mMarkers->CreateMoveMarkerAction(marker, Seconds(12)));
    mProject.Execute(move);
    mProject.Undo();
    EXPECT_EQ(Describe(mMarkers), "a@12");

    mProject.Redo();
    MarkerOwnerRef(mClip)->OffsetAllMarkers(Seconds(5)); // no step of the history
    // The redone move leads to 20 and the shift to 25. Undoing both moves gives 15 and not 10: an
    // undo must keep the shift made outside the history.
    mProject.GetExecutor()->Undo(2);
    EXPECT_EQ(Describe(mMarkers), "a@15");
}

TEST_F(MarkersTest, MayStandInAListTwice)
{
    TestReports reports;
    const IMarkerRef marker = Add(Add(MakeMarker("a", 1)));
    mProject.Execute(mMarkers->CreateMoveMarkerAction(marker, Seconds(2)));
    // The shift must treat the marker once and not once per entry, or it would be at 4.
    mProject.Execute(mMarkers->CreateOffsetMarkersWithNativeTimeAction(Seconds(1)));
    EXPECT_EQ(Describe(mMarkers), "a@3 a@3");
    EXPECT_EQ(Describe(LoadFast<IMarkers>(Save(mMarkers))), "a@3 a@3");
    // Removal takes out one entry at a time; the marker leaves the node tree only with its last
    // entry.
    mProject.Execute(mMarkers->CreateRemoveMarkerAction(marker));
    EXPECT_TRUE(INodePrivateRef(marker)->GetRootNode());
    mProject.Execute(mMarkers->CreateRemoveMarkerAction(marker));
    EXPECT_FALSE(INodePrivateRef(marker)->GetRootNode());
    EXPECT_THAT(reports.Take(), ElementsAre());
}

TEST_F(MarkersTest, SendOneMessageForEachEditUpToTheClip)
{
    const IMarkerRef marker = Add(MakeMarker("a", 1));
    Hears<MarkerChangedMessage> ofMarker(marker);
    Hears<MarkersChangedMessage> ofList(mMarkers);
    Hears<ClipChangedMessage> ofClip(mClip);
    const auto count = [&] { return std::tuple(ofMarker.Take().size(), ofList.Take().size(), ofClip.Take().size()); };
    // Five setters in one compound count as one edit: one message each from marker, list and clip,
    // on execution and on undo.
    const IActionRef edits = CompoundAction::Create(
        {marker->CreateSetMarkerNameAction(u"name"), marker->CreateSetMarkerCommentsAction(u"comment"),
         marker->CreateSetMarkerTypeAction(u"type"), marker->CreateSetMarkerLocationAction(u"location"),
         marker->CreateSetMarkerTargetAction(u"target")});
    const auto getTexts = [&] {
        return marker->GetName() + marker->GetComment() + marker->GetType() + marker->GetLocation() +
               marker->GetTarget();
    };
    mProject.Execute(edits);
    EXPECT_EQ(getTexts(), u"namecommenttypelocationtarget");
    EXPECT_EQ(count(), std::tuple(1, 1, 1));
    mProject.Undo();
    EXPECT_EQ(getTexts(), u"aComment");
    EXPECT_EQ(count(), std::tuple(1, 1, 1));

    mProject.Execute(mMarkers->CreateMoveMarkerAction(marker, Seconds(2)));
    EXPECT_EQ(count(), std::tuple(1, 1, 1));
    // A shift of the whole list sends none of the three messages, nor does clearing the cue point
    // data.
    mProject.Execute(mMarkers->CreateOffsetMarkersWithNativeTimeAction(Seconds(2)));
    mProject.Execute(IGlintCueMarkerRef(marker)->CreateClearGlintCueMarkerDataAction());
    EXPECT_EQ(count(), std::tuple(0, 0, 0));
    mProject.Execute(mMarkers->CreateRemoveMarkerAction(marker));
    EXPECT_EQ(count(), std::tuple(0, 1, 1));
}

TEST_F(MarkersTest, RefuseWhatMakesNoSenseAndStayAsTheyAre)
{
    TestReports reports;
    const IMarkerRef marker = Add(MakeMarker("a", 1, 1)), stranger = MakeMarker("b", 1);
    EXPECT_THROW(MakeMarker("b", -1), qelcore::config::Error);
    EXPECT_THROW(MakeMarker("b", 1, -1), qelcore::config::Error);
    EXPECT_THROW(MarkerFactory::CreateGlintCueMarker({}, {}), qelcore::config::Error);
    EXPECT_THROW(mProject.Execute(mMarkers->CreateMoveMarkerAction(marker, Seconds(-1))), qelcore::config::Error);
    EXPECT_THROW(mProject.Execute(marker->CreateSetMarkerDurationAction(Seconds(-1))), qelcore::config::Error);
    EXPECT_THROW(mMarkers->CreateAddMarkerAction({}), Ulvo::NullInterfaceException);
    EXPECT_THROW(mMarkers->GetNextMarker(IMarkerRef()), Ulvo::NullInterfaceException);
    EXPECT_THROW(MarkerOwnerRef(mClip)->ReplaceMarkers({}), qelcore::config::Error);
    reports.Take();

    // Removing or moving a marker that isn't in the list is reported but does not throw. Undoing
    // that removal must not put the stranger in.
    mProject.Execute(mMarkers->CreateRemoveMarkerAction(stranger));
    mProject.Undo();
    mProject.Execute(mMarkers->CreateMoveMarkerAction(stranger, Seconds(5)));
    EXPECT_THAT(reports.Take(), ElementsAre(HasSubstr("Markers::RemoveMarker(): Marker not found!"),
                                            HasSubstr("Markers::MoveMarker(): Marker not found!")));
    EXPECT_EQ(Describe(mMarkers), "a@1");
    EXPECT_EQ(marker->GetDuration(), Seconds(1));
}

TEST_F(MarkersTest, TakeTheDataLockUnlessTheyAreRenamedOrPlaced)
{
    const IMarkerRef marker = MakeMarker("00", 1), zero = MakeMarker("0", 1);
    // Whether adding needs the lock hangs on the name: "00" goes without it, "0" does not. Setting
    // a name goes without it even for "0", while setting a type needs it even for "00".
    EXPECT_TRUE(mMarkers->CreateAddMarkerAction(marker)->NeedsNoDataLock());
    EXPECT_FALSE(mMarkers->CreateAddMarkerAction(zero)->NeedsNoDataLock());
    EXPECT_TRUE(zero->CreateSetMarkerNameAction({})->NeedsNoDataLock());
    EXPECT_FALSE(marker->CreateSetMarkerTypeAction({})->NeedsNoDataLock());
}

TEST_F(MarkersTest, AreEditedWhollyOrNotAtAllWhenMemoryRunsOut)
{
    const IMarkerRef a = Add(MakeMarker("a", 1)), b = MakeMarker("b", 1);
    const std::function<IActionRef()> edits[] = {
        [&] { return mMarkers->CreateAddMarkerAction(b); },
        [&] { return mMarkers->CreateMoveMarkerAction(a, Seconds(3)); },
        [&] { return a->CreateSetMarkerNameAction(u"a name that needs memory"); },
        [&] { return mMarkers->CreateOffsetMarkersWithNativeTimeAction(Seconds(1)); },
        [&] { return mMarkers->CreateRemoveMarkersAction({}); }};
    // The node count reveals a marker that hangs in the tree without being in the list, or the
    // other way round.
    const auto describe = [&] {
        return Describe(mMarkers) + " " + std::to_string(NodeRef(mMarkers)->GetSubtreeNodeCount(false));
    };
    for (const auto& edit : edits) ExpectWholeOrNotAtAll(mProject.GetExecutor(), edit, describe);
}

TEST_F(MarkersTest, AreMovedAndRenamedWhollyOrNotAtAllWhileMemoryStaysShort)
{
    const IMarkerRef marker = Add(MakeMarker("a name that needs memory", 1));
    const IMarkerRef clone = marker->Clone();
    struct CopyMarkers { // which share what the markers say
        IMarkersRef mMarkers;
        mutable IMarkersRef mCopy = {};
        void Commit(const ITransactionRef&) const { mCopy = mMarkers->Clone(); }
    };
    const std::function<IActionRef()> edits[] = {
        [&] { return marker->CreateSetMarkerNameAction(u"another name, which needs more of it"); },
        [&] { return marker->CreateSetMarkerNameAction(u"b"); },
        [&] {
            // If the copying fails, the shift before it has to be taken back while memory is still
            // short.
            return CompoundAction::Create(
                {mMarkers->CreateOffsetMarkersWithNativeTimeAction(Seconds(1)), CreateAction(CopyMarkers{mMarkers})});
        },
        [&] { return mMarkers->CreateMoveMarkerAction(marker, Seconds(3)); }};
    for (const auto& edit : edits) {
        ExpectWholeOrNotAtAll(
            mProject.GetExecutor(), edit, [&] { return Describe(mMarkers); }, Shortage::kLasting);
    }
    EXPECT_EQ(clone->GetName(), u"a name that needs memory");
}

TEST_F(MarkersTest, AreClonedForCopiesOfTheClipAndCanBeReplaced)
{
    const IMarkerRef marker = Add(MarkerFactory::CreateGlintCueMarker(Seconds(10), u"a"));
    const IClipRef placed = Place<IClip>(mFilm->CreateVideoChildClip(0));
    const IMarkersRef copies = GetMarkers(placed);
    const IMarkerRef copy = copies->GetMarker(u"a");
    EXPECT_EQ(copy->GetGUID(), marker->GetGUID());
    EXPECT_TRUE(IGlintCueMarkerRef(copy)->HasGlintCueMarkerData());
    mProject.Execute(copy->CreateSetMarkerNameAction(u"b"));
    EXPECT_EQ(Describe(mMarkers), "a@10");

    mProject.Execute(placed->CreateSetPlaybackSpeedAction(2));
    // The new list takes on the speed of its new clip, so 10 shows as 5, and the old list is
    // detached.
    MarkerOwnerRef(placed)->ReplaceMarkers(mMarkers->Clone());
    EXPECT_EQ(Describe(GetMarkers(placed)), "a@5");
    EXPECT_FALSE(INodePrivateRef(copies)->GetRootNode());
}

TEST_F(MarkersTest, AreShiftedOnceWhereTheyLandInARange)
{
    for (const int seconds : {1, 2, 3, 4}) Add(MakeMarker(std::to_string(seconds), seconds));
    // The range from 3 to 4 is compared with where a marker would land, both ends included. 2
    // lands on 3 and 3 on 4, so they move; 1 would land on 2 and 4 on 5, so they stay. The marker
    // that reached 4 stands behind the one already there.
    MarkerOwnerRef(mClip)->OffsetRangeOfMarkersWithNativeTime(Seconds(1), Seconds(3), Seconds(4));
    EXPECT_EQ(Describe(mMarkers), "1@1 2@3 4@4 3@4");
}

TEST_F(MarkersTest, LearnTheDurationOfNewMedia)
{
    Add(MakeMarker("a", 10));
    Play(-1);
    const IClipRef placed = Place<IClip>(mFilm->CreateVideoChildClip(0));
    mFilm->UpdateClipsFromMedia(Open(MakeFile(150, {ZB::kAudioChannelType_Stereo}, 150)),
                                qelmediatypes::kTimeDisplay_25Timecode, kRate, qelmediatypes::kFrameRate_Audio48000,
                                /*inAlignByTimecode=*/false);
    // Backwards at speed 1 the start is the length less 10: 90 for 100 seconds, 140 for 150.
    EXPECT_EQ(Describe(mMarkers), "a@140");
    EXPECT_EQ(Describe(GetMarkers(placed)), "a@140");
    EXPECT_EQ(GetMarkers(mFilm->GetClip(kMediaType_Audio, 0))->GetTimeOffset(), Seconds(150));
}

TEST_F(MarkersTest, KeepCopiesOfTheirCuePointData)
{
    const IGlintCueMarkerRef marker(Add(MarkerFactory::CreateGlintCueMarker(Seconds(5), u"a")));
    EXPECT_EQ(IMarkerRef(marker)->GetType(), u"FLVCuePoint");
    EXPECT_TRUE(marker->GetGlintCueMarkerData()->GetNameValuePairs().empty());
    const NameValuePairs pairs{{u"a", u"1"}, {u"", u""}, {u"a", u"2"}};
    const IGlintCueMarkerDataRef data = MarkerFactory::CreateGlintCueMarkerData(true, pairs);
    mProject.Execute(marker->CreateSetGlintCueMarkerDataAction(data));
    // Emptying the caller's object after the edit must not reach the marker, which keeps a copy.
    data->SetNameValuePairs({});
    mProject.Execute(marker->CreateClearGlintCueMarkerDataAction());
    EXPECT_FALSE(marker->HasGlintCueMarkerData());
    mProject.Undo();
    EXPECT_TRUE(marker->GetGlintCueMarkerData()->GetIsNavigationType());
    EXPECT_EQ(marker->GetGlintCueMarkerData()->GetNameValuePairs(), pairs);
}

}
}
