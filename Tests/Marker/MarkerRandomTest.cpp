/*
 * Runs random edits of one film's markers through several clips, projects and file paths, and
 * checks that lists and files agree and that no marker is lost or doubled. Each round seeds mDice,
 * and the fixture draws from it for edits in clips, changes by other programs and steps of the
 * background. The tests differ in what they compare with: the file itself, a set of names, or a
 * model of the history kept beside the real one. Before a final comparison the background has to
 * be settled, and where notices were kept back, they are sent first.
 */
#include "MarkerFileFixture.h"
#include <array>
#include <cstdlib>
#include <map>
#include <random>
#include <ranges>
#include <tuple>

namespace CV {
namespace {

UInt64 GetSetting(const char* inName, UInt64 inDefault)
{
    // A variable that is set but does not begin with a number, even an empty one, makes
    // std::stoull throw and does not fall back to the default.
    const char* const text = std::getenv(inName);
    return text ? std::stoull(text) : inDefault;
}

// CORVEL_ROUNDS in the environment makes them longer, and CORVEL_SEED has them begin with another seed.
auto GetSeeds()
{
    const UInt64 first = GetSetting("CORVEL_SEED", 1);
    // The end is not included: by default the seeds are 1 to 20. With CORVEL_SEED=7 and
    // CORVEL_ROUNDS=1, seed 7 runs alone, which is the number that SCOPED_TRACE prints for a
    // failed round.
    return std::views::iota(first, first + GetSetting("CORVEL_ROUNDS", 20));
}

// Edits several clips of one file at random. One plays a part of it. One lies on a track at another speed, and comes to
// play another file. One lies in another project, which has the file by another path.
class MarkerRandomTest : public MarkerFileTest {
protected:
    using Notice = TestMarkerFile::Notice;
    using Values = std::vector<std::tuple<SInt64, SInt64, UTF16String, UTF16String>>;

    // Both ends are included, so Between(0, 9) is mDice() % 10. The highest must not be below the
    // lowest, because the subtraction is unsigned and would wrap. Callers that pass size() - 1
    // therefore have to rule out an empty list first.
    UInt64 Between(UInt64 inLowest, UInt64 inHighest) { return inLowest + mDice() % (inHighest - inLowest + 1); }
    // Names can repeat, as there are 999 of them. Tests that count markers by name make their own
    // names from a seed, a step or a count.
    UTF16String MakeName() { return Ulvo::MakeString("m" + std::to_string(Between(1, 999))); }
    // Keeps the notice back one time in four. The lists then have to learn of the change in
    // another way, or from a later message.
    Notice MakeNotice() { return Between(0, 3) ? Notice::kSend : Notice::kKeepBack; }
    TickTime MakeTime() { return Seconds(double(Between(0, 12))); }

    // IDs are left out on purpose, since renewing them must not count as a difference. Sorting
    // makes the order of the records irrelevant, while two markers with the same values still
    // count as two.
    static Values GetValues(const TestMarkerFile::Records& inRecords, const TickTime& inStart = kTime_Zero)
    {
        Values values;
        for (const auto& record : inRecords)
            values.emplace_back((record->GetStartTime() + inStart).GetTicks(), record->GetDuration().GetTicks(),
                                record->GetName(), record->GetComment());
        std::ranges::sort(values);
        return values;
    }
    Values GetValues(const IClipRef& inClip, const TickTime& inFileStart = kTime_Zero) const
    {
        MarkerList markers;
        GetMarkers(inClip)->GetMarkersOfType(markers);
        TestMarkerFile::Records records;
        for (const IMarkerRef& marker : markers) records.push_back(MarkerRef(marker)->ShareRecord());
        TickTime start, end;
        // Markers in a clip are counted from the start of its content, so that start is added to
        // get the time in the file: content that starts at 5 seconds with a marker at 5 gives 10.
        // Without boundaries nothing is added. inFileStart shifts the result further, for files
        // that begin earlier or later than the film.
        return GetValues(records, inFileStart + (inClip->GetContent()->GetBoundaries(start, end) ? start : kTime_Zero));
    }
    static std::ptrdiff_t CountNamed(const Values& inValues, const std::string& inName)
    {
        return std::ranges::count(inValues, Ulvo::MakeString(inName), [](const auto& v) { return std::get<2>(v); });
    }
    void ExpectAgreement(const Values& inExpected) const
    {
        // A failed ASSERT leaves just this method, not the test, so callers have to ask
        // HasFatalFailure() or HasFailure() afterwards.
        ASSERT_EQ(GetValues(mFile->GetRecords()), inExpected);
        for (const IClipRef& clip : mClips) {
            // The placed clip may have been given the other film's content, whose file is not the
            // one compared here.
            if (PlaysOtherFile(clip)) continue;
            ASSERT_EQ(GetValues(clip), inExpected);
        }
    }

    bool PlaysOtherFile(const IClipRef& inClip) const
    {
        return IMediaContentRef(inClip->GetContent())->GetMedia()->GetFilePath() == mOther->mFilePath;
    }

    // There are two histories, one for each project. The answer tells the caller which of them
    // holds the new step, so that steps of both can be undone in the right order.
    IExecutorRef Edit() // answers that of the project
    {
        const IExecutorRef executor = mProject.GetExecutor(), otherExecutor = mOtherRoot->GetExecutor();
        // About one call in 16 gives the placed clip the content of the other film, unless it
        // plays that already. Only undoing this step leads back.
        if (Between(0, 15) == 0 && !PlaysOtherFile(mPlaced)) {
            const IContentRef content = mOtherFilm->GetClip(kMediaType_Video, 0)->GetContent();
            executor->Execute(mPlaced->CreateSetContentAction(content));
            return executor;
        }
        const IClipRef clip = mClips[Between(0, mClips.size() - 1)];
        const IMarkersRef markers = GetMarkers(clip);
        MarkerList list;
        markers->GetMarkersOfType(list);
        // An empty list leaves nothing to move, change or remove, so the choice is then 0, an
        // addition.
        const UInt64 choice = list.empty() ? 0 : Between(0, 9);
        const IMarkerRef marker = list.empty() ? IMarkerRef() : list[Between(0, list.size() - 1)];
        const auto makeAction = [&] {
            switch (choice) {
            case 0:
            case 1:
            case 2:
                // C++ leaves open in which order the arguments are evaluated, so the same seed may
                // give a marker with other values when built with another compiler.
                return markers->CreateAddMarkerAction(
                    MarkerFactory::CreateMarker(MakeName(), MakeTime(), MakeTime(), 1.0, {}, {}, u"Comment"));
            case 3:
            case 4: return markers->CreateMoveMarkerAction(marker, MakeTime());
            case 5: return marker->CreateSetMarkerNameAction(MakeName());
            case 6: return marker->CreateSetMarkerCommentsAction(MakeName());
            case 7: return marker->CreateSetMarkerDurationAction(MakeTime());
            case 8: return markers->CreateRemoveMarkerAction(marker);
            default:
                return Between(0, 5) ? markers->CreateRemoveMarkerAction(marker)
                                     : markers->CreateRemoveMarkersAction({});
            }
        };
        // The last clip of mClips lies in the other project, so its edits belong in the history of
        // that one.
        const IExecutorRef& project = clip == mClips.back() ? otherExecutor : executor;
        project->Execute(makeAction());
        return project;
    }
    // Adds up the readings by both paths. If the sum has changed, the file has been read by one of
    // them since.
    int GetReadCount() const { return mFile->mReadCount + mLink->mReadCount; }

    void EditFromOutside()
    {
        TestMarkerFile::Records records = mFile->GetRecords();
        // An empty file can just get a new marker. Otherwise the five choices are to add, erase,
        // rename or move a record, or to renew all IDs.
        const UInt64 choice = records.empty() ? 0 : Between(0, 4);
        if (choice == 4) return mFile->RenewMarkerIDs(MakeNotice());
        const std::size_t place = records.empty() ? 0 : Between(0, records.size() - 1);
        if (choice == 0) records.push_back(MakeRecord("f" + std::to_string(Between(1, 99999)), double(Between(0, 12))));
        if (choice == 1) records.erase(records.begin() + std::ptrdiff_t(place));
        if (choice == 2) records[place]->SetName(MakeName());
        if (choice == 3) records[place]->SetStartTime(MakeTime());
        mFile->SetRecords(records, MakeNotice());
    }
    void RunBackground()
    {
        // Up to three steps, each as likely to pump as to run one job of the worker. With 0 steps,
        // the next edit comes before the background has done anything about the last one.
        for (UInt64 steps = Between(0, 3); steps > 0; --steps) {
            if (Between(0, 1)) Pump();
            else mWorker->RunOne();
        }
        for (const TestMarkerFile::Ref& file : {mFile, mLink})
            if (file->IsWriting() && Between(0, 1)) file->EndWrite(Between(0, 7) ? 0 : Ulvo::kResult_Failure);
    }
    void SettleAll()
    {
        // Settling can begin a write, and ending a write can give the background more to do. So
        // both alternate until Settle() leaves no write open.
        for (Settle(); mFile->IsWriting() || mLink->IsWriting(); Settle())
            for (const TestMarkerFile::Ref& file : {mFile, mLink})
                if (file->IsWriting()) file->EndWrite();
    }

    MarkerRandomTest()
    {
        // The members below are initialized before this body runs, so both films exist already.
        mProject.mRoot->AddChild(mPart);
        mOtherRoot->AddChild(mLinkedFilm);
    }

    // Each round seeds this anew. The members after it are initialized in the order of their
    // declaration, and later ones use earlier ones: mOtherFilm needs mOther, mLinkedFilm needs
    // mLink, and mClips needs the films and the placed clip.
    std::mt19937_64 mDice;
    const TestMarkerFile::Ref mOther =
        MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{MakeRecord("o", 5)});
    const MasterClipRef mOtherFilm = Import(mOther);
    const IMasterClipRef mPart = mFilm->CreateRangeCopy(Seconds(5), Seconds(50), true, true);
    const IClipRef mPlaced = Place<IClip>(mFilm->CreateVideoChildClip(0));
    const TestMarkerFile::Ref mLink = MakeObject<TestMarkerFile>(u"/films/../films/beach.mov", mFile);
    const IMasterClipRef mLinkedFilm =
        MasterClipFactory::CreateMasterClip(Open(mLink), qelmediatypes::kTimeDisplay_25Timecode);
    const InterfaceRef<TestRoot> mOtherRoot = MakeObject<TestRoot>();
    // The clip of the other project has to stay last, since mClips.back() is how Edit() and a test
    // below choose the executor.
    const std::vector<IClipRef> mClips{mFilm->GetClip(kMediaType_Video, 0), mFilm->GetClip(kMediaType_Audio, 0),
                                       mPart->GetClip(kMediaType_Video, 0), mPlaced,
                                       mLinkedFilm->GetClip(kMediaType_Video, 0)};
};

TEST_F(MarkerRandomTest, AllListsAndTheFileAgreeOnceTheBackgroundIsThrough)
{
    // GetValues() takes no account of speed, so the list of this clip has to give the same times
    // as the others.
    mProject.Execute(mPlaced->CreateSetPlaybackSpeedAction(2));
    mFile->mWritesLater = mLink->mWritesLater = true;
    // Neither the file nor the histories are reset between rounds, so a round begins with what the
    // last one left. To repeat a failure, it may take the same first seed and not just the failing
    // one.
    for (const UInt64 seed : GetSeeds()) {
        SCOPED_TRACE(seed);
        mDice.seed(seed);
        for (int step = 0; step < 20; ++step) {
            const UInt64 choice = Between(0, 9);
            const IExecutorRef executor = Between(0, 3) ? mProject.GetExecutor() : mOtherRoot->GetExecutor();
            if (choice == 0) EditFromOutside();
            else if (choice <= 2 && executor->CanUndo()) executor->Undo();
            else if (choice == 3 && executor->CanRedo()) executor->Redo();
            else Edit();
            RunBackground();
        }
        // Changes whose notice was kept back may still be unknown to the lists. This message makes
        // up for it, by both paths, before they are compared.
        for (const TestMarkerFile::Ref& file : {mFile, mLink}) file->Send(MediaMetaDataChangedMessage({}, 0));
        SettleAll();
        // The expected values come from the file itself, so this shows that all agree, not that
        // nothing was lost. The next test looks after that.
        ExpectAgreement(GetValues(mFile->GetRecords()));
        if (HasFatalFailure()) return;
    }
}

TEST_F(MarkerRandomTest, EachMarkerThatNobodyHasRemovedIsInTheFileAndInEachClipOnce)
{
    mFile->mWritesLater = mLink->mWritesLater = true;
    for (const UInt64 seed : GetSeeds()) {
        SCOPED_TRACE(seed);
        mDice.seed(seed);
        mFile->SetRecords({});
        SettleAll();
        std::set<std::string> names;
        int readCount = -1; // when another program has last moved a marker or renewed IDs
        for (int step = 0; step < 20; ++step, RunBackground()) {
            // What was moved and got a new ID between two readings is another marker for all that one can tell.
            if (Between(0, 5) == 0 && GetReadCount() != readCount) {
                mFile->RenewMarkerIDs(MakeNotice());
                readCount = GetReadCount();
            }
            // The seed and the step make a name that comes up once, such as "n3.7", so counting by
            // name can tell a lost marker from a doubled one.
            const std::string name = "n" + std::to_string(seed) + "." + std::to_string(step);
            const IClipRef clip = mClips[Between(0, mClips.size() - 1)];
            const IMarkersRef markers = GetMarkers(clip);
            const IExecutorRef executor = clip == mClips.back() ? mOtherRoot->GetExecutor() : mProject.GetExecutor();
            TestMarkerFile::Records records = mFile->GetRecords();
            MarkerList list;
            markers->GetMarkersOfType(list);
            const IMarkerRef marker = list.empty() ? IMarkerRef() : list[Between(0, list.size() - 1)];
            const std::size_t place = records.empty() ? 0 : Between(0, records.size() - 1);
            const UInt64 choice = Between(0, 9);
            const bool isOutside = choice == 0 || choice == 5 || choice == 6;
            // The loop still calls RunBackground() after this, which may end the write that is in
            // the way.
            if (isOutside && (mFile->IsWriting() || mLink->IsWriting())) continue; // the host would write over it
            // With no marker in the clip or no record in the file, any choice becomes an addition.
            // It goes through the clip unless the choice is 0, which adds from outside.
            if (choice <= 3 || !marker || records.empty()) {
                names.insert(name);
                if (choice == 0) mFile->AddRecord(MakeRecord(name, double(step)));
                else executor->Execute(markers->CreateAddMarkerAction(MakeMarker(name, double(step))));
            } else if (choice == 4) {
                names.erase(Ulvo::MakeStdString(marker->GetName()));
                executor->Execute(markers->CreateRemoveMarkerAction(marker));
            } else if (choice == 5) {
                names.erase(Ulvo::MakeStdString(records[place]->GetName()));
                records.erase(records.begin() + std::ptrdiff_t(place));
                mFile->SetRecords(records);
            } else if (choice == 6 && GetReadCount() != readCount) {
                records[place]->SetStartTime(MakeTime());
                mFile->SetRecords(records, Notice::kKeepBack);
                readCount = GetReadCount();
            } else if (choice == 7) {
                executor->Execute(marker->CreateSetMarkerCommentsAction(MakeName()));
            } else {
                executor->Execute(markers->CreateMoveMarkerAction(marker, MakeTime()));
            }
        }
        for (const TestMarkerFile::Ref& file : {mFile, mLink}) file->Send(MediaMetaDataChangedMessage({}, 0));
        SettleAll();
        const Values values = GetValues(mFile->GetRecords());
        ExpectAgreement(values);
        // A name leaves the set when its marker is removed, so this looks just for those that must
        // be there, each exactly once.
        for (const std::string& name : names) EXPECT_EQ(CountNamed(values, name), 1) << name;
        if (HasFailure()) return;
    }
}

// Films are copied, saved and opened again, edited while they are offline, and closed, whatever the host is doing.
TEST_F(MarkerRandomTest, EachMarkerOutlivesTheClipsAndProjectsThatComeAndGo)
{
    // Films that are loaded from text below find their media by its path, and this provider leads
    // that path to mFile.
    SetMediaInfoProvider(TestMediaInfoProvider::Create({{mFile->mFilePath, TestMediaInfo::Ref(mFile)}}));
    mFile->mWritesLater = true;
    for (const UInt64 seed : GetSeeds()) {
        SCOPED_TRACE(seed);
        mDice.seed(seed);
        mFile->SetRecords({});
        SettleAll();
        const auto root = MakeObject<TestRoot>(); // its messages hold the clips that are gone
        std::vector<IMasterClipRef> films{
            MasterClipFactory::CreateMasterClip(Open(mFile), qelmediatypes::kTimeDisplay_25Timecode)};
        root->AddChild(films[0]);
        std::set<std::string> names;
        const auto getClip = [](const IMasterClipRef& inFilm, bool inTakesVideo) {
            return inFilm->GetClip(inTakesVideo ? kMediaType_Video : kMediaType_Audio, 0);
        };
        const auto edit = [&](const IClipRef& inClip) {
            const IMarkersRef markers = GetMarkers(inClip);
            MarkerList list;
            markers->GetMarkersOfType(list);
            // Nothing here removes a marker, so the set of names can only grow. Its size is
            // therefore a new name each time, and at the end the number of markers that the file
            // must have.
            if (!list.empty() && Between(0, 1)) {
                root->GetExecutor()->Execute(
                    markers->CreateMoveMarkerAction(list[Between(0, list.size() - 1)], MakeTime()));
                return;
            }
            const std::string name = std::to_string(names.size());
            names.insert(name);
            root->GetExecutor()->Execute(markers->CreateAddMarkerAction(MakeMarker(name, 1, double(Between(0, 2)))));
        };
        for (int step = 0; step < 20; ++step, RunBackground()) {
            const std::size_t place = Between(0, films.size() - 1);
            const IMasterClipRef film = films[place];
            const UInt64 choice = Between(0, 9);
            if (choice == 0) mFile->RenewMarkerIDs(MakeNotice());
            else if (choice == 1) {
                films.push_back(film->Clone());
                root->AddChild(films.back());
            } else if (choice == 2 && films.size() > 1) {
                root->GetExecutor()->Clear();
                root->RemoveChild(film);
                films.erase(films.begin() + std::ptrdiff_t(place));
            } else if (choice == 3) {
                const std::string text = Save(film);
                films.push_back(Between(0, 1) ? LoadFast<IMasterClip>(text) : LoadGenerally<IMasterClip>(text));
                root->AddChild(films.back());
                // Half of the time the film is edited before Complete(), which is while its media
                // is still offline. That edit has to wait and reach the file later.
                if (Between(0, 1)) edit(getClip(films.back(), Between(0, 1)));
                Complete(films.back());
                const IContentRef content = films.back()->GetClip(kMediaType_Video, 0)->GetContent();
                const IMediaRef media = IMediaContentRef(content)->GetMedia();
                EXPECT_TRUE(qelcore::threads::PumpMainThreadUntil(
                    [&] { return media->GetMediaInfoStatus(true) == kMediaInfo_Online; }));
            } else edit(getClip(film, Between(0, 1)));
        }
        for (const IMasterClipRef& film : films)
            for (const bool takesVideo : {false, true})
                edit(getClip(film, takesVideo)); // what was only saved waits for it
        mFile->Send(MediaMetaDataChangedMessage({}, 0));
        SettleAll();
        const Values values = GetValues(mFile->GetRecords());
        for (const IMasterClipRef& film : films)
            for (const bool takesVideo : {false, true}) EXPECT_EQ(GetValues(getClip(film, takesVideo)), values);
        // Together with the loop below this leaves no room for others: as many markers as names,
        // and each name once.
        EXPECT_EQ(values.size(), names.size());
        for (const std::string& name : names) EXPECT_EQ(CountNamed(values, name), 1) << name;
        if (HasFailure()) return;
    }
}

TEST_F(MarkerRandomTest, UndoOfAllGivesWhatWasThereAtFirstAndRedoWhatWasThereAtLast)
{
    for (const UInt64 seed : GetSeeds()) {
        SCOPED_TRACE(seed);
        mDice.seed(seed);
        std::vector<IExecutorRef> edits;
        Settle();
        const Values first = GetValues(mFile->GetRecords()), firstOfOther = GetValues(mOther->GetRecords());
        for (int step = 0; step < 20; ++step) {
            // Remembers for each step which history it went to. The edits of two projects are
            // mixed, so undoing one history after the other would not go back in the order of the
            // steps.
            edits.push_back(Edit());
            Settle();
        }
        const Values last = GetValues(mFile->GetRecords()), lastOfOther = GetValues(mOther->GetRecords());
        const auto expect = [&](const Values& inExpected, const Values& inExpectedOfOther) {
            ExpectAgreement(inExpected);
            EXPECT_EQ(GetValues(mOther->GetRecords()), inExpectedOfOther);
        };
        for (const IExecutorRef& executor : std::views::reverse(edits)) {
            executor->Undo();
            Settle();
        }
        // Both files are compared, as the placed clip may have moved to the other film in this
        // round, and its later edits then go there.
        expect(first, firstOfOther);
        for (const IExecutorRef& executor : edits) {
            executor->Redo();
            Settle();
        }
        expect(last, lastOfOther);
        if (HasFailure()) return;
    }
}

// Copies have all, some or none of the film's markers. They are edited all the while, also in clips that go again, edits
// are undone and redone, and the project is opened anew. In some rounds copies begin earlier than the film, or later. In the
// others another program gives the markers new IDs: a marker that has both another time and another ID can't be told. What belongs
// to the wrong film stays there.
TEST_F(MarkerRandomTest, EachClipShowsAFilmsMarkersAsTheUserLeftThemWhicheverFilesAreLinked)
{
    for (const UInt64 seed : GetSeeds()) {
        SCOPED_TRACE(seed);
        mDice.seed(seed);
        const UInt64 longestLead = Between(0, 1) * 5;
        // Gives whole seconds from -5 to 5 in a round with a lead, and 0 in the others.
        const auto chooseLead = [&] { return double(Between(0, 2 * longestLead)) - double(longestLead); };
        const auto makeFile = [&](const std::string& inName, double inLead, TestMarkerFile::Records inRecords) {
            const std::string path = "/films/" + std::to_string(seed) + "/" + inName;
            for (const auto& record : inRecords) record->SetStartTime(record->GetStartTime() + Seconds(inLead));
            // A copy that begins later than the film has no place for what comes before its start.
            // With a lead of -5, a marker at 3 would be at -2 and is left out.
            std::erase_if(inRecords, [](const auto& inRecord) { return inRecord->GetStartTime() < kTime_Zero; });
            const auto file = MakeObject<TestMarkerFile>(Ulvo::MakeString(path), inRecords);
            // Turns times in the copy back into those of the film: with a lead of 5, a marker at 3
            // is at 8 in the copy, and 8 - 5 gives 3 again.
            file->mStart = Seconds(-inLead);
            return file;
        };
        const auto film = makeFile("film", 0, {MakeRecord("a", 1), MakeRecord("b", 2), MakeRecord("c", 3)});
        std::vector<TestMarkerFile::Ref> files{film, makeFile("wrong", chooseLead(), {MakeRecord("w", 5)})};
        TestMarkerFile::Ref linked = film;
        MasterClipRef clip = Import(film);
        const auto place = [&] {
            const IChildClipRef child = clip->CreateVideoChildClip(0);
            // The range holds none of the film's first markers at 1, 2 and 3, yet the list of this
            // clip is expected to have them like the others.
            Place<Clip>(child)->SetRange({Seconds(20), Seconds(30)});
            return child;
        };
        IChildClipRef placed = place();
        Settle();
        // Works as a stack beside the real history: an edit pushes the new values, an undo moves
        // the last ones to undone, and a redo moves them back. All times in it are those of the
        // film, whichever file is linked.
        std::vector<Values> expected{GetValues(film->GetRecords())}; // before and after each edit
        std::vector<Values> undone;
        const auto getClips = [&] {
            return std::vector{clip->GetClip(kMediaType_Video, 0), clip->GetClip(kMediaType_Audio, 0),
                               placed->GetClip()};
        };
        const auto link = [&](const TestMarkerFile::Ref& inFile) {
            clip->UpdateClipsFromMedia(Open(inFile), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                       qelmediatypes::kFrameRate_Audio48000, /*inAlignByTimecode=*/true);
            linked = inFile;
        };
        const auto edit = [&](const IClipRef& inClip, int inStep) {
            const IMarkersRef markers = GetMarkers(inClip);
            MarkerList list;
            markers->GetMarkersOfType(list);
            // Markers of the wrong film are left alone, as expected has none of them.
            std::erase_if(list, [](const IMarkerRef& inMarker) { return inMarker->GetName() == u"w"; });
            const UInt64 choice = list.empty() ? 0 : Between(0, 4);
            const IMarkerRef marker =
                choice == 0 ? MakeMarker("n" + std::to_string(inStep), 5 + inStep) : list[Between(0, list.size() - 1)];
            Values values = expected.back();
            // Takes the former values of the marker out by its name, which is unique here. Unless
            // it is removed, its new values are added after the edit, read from its record and
            // shifted by the start of the linked file.
            std::erase_if(values, [&](const auto& v) { return std::get<2>(v) == marker->GetName(); });
            mProject.Execute(choice == 0   ? markers->CreateAddMarkerAction(marker)
                             : choice == 1 ? markers->CreateRemoveMarkerAction(marker)
                             : choice == 2 ? marker->CreateSetMarkerCommentsAction(MakeName())
                                           : markers->CreateMoveMarkerAction(marker, Seconds(5) + MakeTime()));
            if (choice != 1) values.push_back(GetValues({MarkerRef(marker)->ShareRecord()}, linked->mStart)[0]);
            std::ranges::sort(values);
            expected.push_back(values);
            undone.clear();
        };
        const auto expectClips = [&] {
            Settle();
            for (const IClipRef& each : getClips()) {
                Values values = GetValues(each, linked->mStart);
                std::erase_if(values, [](const auto& v) { return std::get<2>(v) == u"w"; });
                // This leaves just the lambda, so the loop asks HasFatalFailure() after each call.
                ASSERT_EQ(values, expected.back());
            }
        };
        for (int step = 0; step < 20; ++step) {
            SCOPED_TRACE(step);
            const UInt64 choice = Between(0, 14);
            if (choice == 0) {
                TestMarkerFile::Records records = film->GetRecords();
                // Keeps none, half or all of the records. Of three, half is one, as the division
                // rounds down.
                records.resize(records.size() * Between(0, 2) / 2);
                link(files.emplace_back(makeFile(std::to_string(step), chooseLead(), records)));
            } else if (choice <= 2) {
                link(files[Between(0, files.size() - 1)]);
            } else if (choice == 12) { // another program saves one of them
                // In rounds with a lead this step does nothing but compare again, since a marker
                // with another time and another ID could not be recognized.
                if (longestLead == 0) files[Between(0, files.size() - 1)]->RenewMarkerIDs();
            } else if (choice >= 13 && !undone.empty()) {
                mProject.Redo();
                expected.push_back(undone.back());
                undone.pop_back();
            } else if (choice == 3) {
                undone.clear();
                const std::string text = Save(IMasterClipRef(clip));
                mProject.GetExecutor()->Clear();
                mProject.mRoot->RemoveChild(placed);
                mProject.mRoot->RemoveChild(clip);
                clip = MasterClipRef(Between(0, 1) ? LoadFast<IMasterClip>(text) : LoadGenerally<IMasterClip>(text));
                Reopen(IMasterClipRef(clip), linked);
                placed = place();
                // The history was emptied before the film was loaded, so no undo leads behind this
                // point.
                expected = {expected.back()};
            } else if (choice == 4) {
                const IChildClipRef other = place();
                Settle();
                edit(other->GetClip(), step);
                Settle();
                // The clip goes but its edit stays in the history, so a later undo has to work
                // without it.
                mProject.mRoot->RemoveChild(other);
            } else if (choice <= 6 && expected.size() > 1) {
                mProject.Undo();
                undone.push_back(expected.back());
                expected.pop_back();
            } else {
                edit(getClips()[Between(0, 2)], step);
            }
            expectClips();
            if (HasFatalFailure()) return;
        }
        link(film);
        Settle();
        edit(placed->GetClip(), 20); // a film that looks like another one waits for it
        expectClips();
        // Unlike the comparison of the clips, this does not leave out w. It would fail if a marker
        // of the wrong film had got into this one.
        EXPECT_EQ(GetValues(film->GetRecords()), expected.back());
        if (HasFailure()) return;
        mProject.GetExecutor()->Clear();
        mProject.mRoot->RemoveChild(placed);
        mProject.mRoot->RemoveChild(clip);
    }
}

// Each project links the film or a copy as it likes, before the background is through. They meet in the film at last.
TEST_F(MarkerRandomTest, OfWhatTwoProjectsDoToAFilmAndItsCopiesNothingIsLostOrTwiceInTheFilm)
{
    struct Edit {
        std::string mName;
        int mAdded = 0; // or removed, if below 0
    };
    // mDone and mUndone follow the history of mRoot step by step, so that an undo or redo can be
    // counted by name.
    struct Project {
        InterfaceRef<TestRoot> mRoot = MakeObject<TestRoot>();
        MasterClipRef mFilm;
        std::vector<IClipRef> mClips;
        std::vector<Edit> mDone, mUndone;
    };
    for (const UInt64 seed : GetSeeds()) {
        SCOPED_TRACE(seed);
        mDice.seed(seed);
        const std::string path = "/films/" + std::to_string(seed);
        std::vector<TestMarkerFile::Ref> files{MakeObject<TestMarkerFile>(
            Ulvo::MakeString(path), TestMarkerFile::Records{MakeRecord("a", 1), MakeRecord("b", 2)})};
        std::array<Project, 2> projects;
        for (Project& project : projects) {
            project.mFilm = MasterClipRef(
                MasterClipFactory::CreateMasterClip(Open(files[0]), qelmediatypes::kTimeDisplay_25Timecode));
            const IChildClipRef placed = project.mFilm->CreateVideoChildClip(0);
            project.mRoot->AddChild(project.mFilm);
            project.mRoot->AddChild(placed);
            project.mClips = {placed->GetClip(), project.mFilm->GetClip(kMediaType_Video, 0),
                              project.mFilm->GetClip(kMediaType_Audio, 0)};
        }
        Settle();
        std::map<std::string, int> counts{{"a", 1}, {"b", 1}};
        std::set<std::string> unsure; // what is removed twice may stay away or not when one of the two is undone
        const auto count = [&](const Edit& inEdit, int inDirection) {
            // A name that is not in the map yet starts at 0. Two projects can each remove the a
            // that they still see, which takes its number from 1 to 0 to -1. From then on the name
            // is unsure for the rest of the round.
            int& number = counts[inEdit.mName];
            number += inEdit.mAdded * inDirection;
            if (number < 0) unsure.insert(inEdit.mName);
        };
        const auto link = [&](const Project& inProject, const TestMarkerFile::Ref& inFile) {
            inProject.mFilm->UpdateClipsFromMedia(Open(inFile), qelmediatypes::kTimeDisplay_25Timecode, kRate,
                                                  qelmediatypes::kFrameRate_Audio48000, /*inAlignByTimecode=*/false);
        };
        const auto edit = [&](Project& ioProject, const std::string& inName) {
            const IMarkersRef markers = GetMarkers(ioProject.mClips[Between(0, 2)]);
            MarkerList list;
            markers->GetMarkersOfType(list);
            const UInt64 choice = list.empty() ? 0 : Between(0, 4);
            const IMarkerRef marker = choice <= 1 ? MakeMarker(inName, 5) : list[Between(0, list.size() - 1)];
            // Changing the comment or the time counts as 0, as the number of markers stays the
            // same.
            const Edit done{Ulvo::MakeStdString(marker->GetName()), choice <= 1 ? 1 : choice == 2 ? -1 : 0};
            ioProject.mRoot->GetExecutor()->Execute(choice <= 1   ? markers->CreateAddMarkerAction(marker)
                                                    : choice == 2 ? markers->CreateRemoveMarkerAction(marker)
                                                    : choice == 3
                                                        ? marker->CreateSetMarkerCommentsAction(MakeName())
                                                        : markers->CreateMoveMarkerAction(marker, MakeTime()));
            count(ioProject.mDone.emplace_back(done), 1);
            ioProject.mUndone.clear();
        };
        for (int step = 0; step < 16; ++step, RunBackground()) {
            // One project acts in each step and the other keeps the file it has linked, so the two
            // may be editing different copies at the same time.
            Project& project = projects[Between(0, 1)];
            const UInt64 choice = Between(0, 11);
            if (choice == 0) {
                const TestMarkerFile::Records records = files[Between(0, files.size() - 1)]->GetRecords();
                const std::string copy = path + "." + std::to_string(step);
                link(project, files.emplace_back(MakeObject<TestMarkerFile>(Ulvo::MakeString(copy), records)));
            } else if (choice <= 2) {
                link(project, files[Between(0, files.size() - 1)]);
            } else if (choice == 3) {
                Settle(); // an ID that is new before anybody has seen the marker is that of another one
                files[Between(0, files.size() - 1)]->RenewMarkerIDs();
            } else if (choice <= 5 && !project.mDone.empty()) {
                project.mRoot->GetExecutor()->Undo();
                count(project.mUndone.emplace_back(project.mDone.back()), -1);
                project.mDone.pop_back();
            } else if (choice == 6 && !project.mUndone.empty()) {
                project.mRoot->GetExecutor()->Redo();
                count(project.mDone.emplace_back(project.mUndone.back()), 1);
                project.mUndone.pop_back();
            } else {
                edit(project, "n" + std::to_string(step));
            }
        }
        // The second pass lets the project that was linked first take in what the other one has
        // brought to the film since.
        for (int time = 0; time < 2; ++time) {
            for (const Project& project : projects) { // a film that looks like another one waits for it
                link(project, files[0]);
                Settle();
                for (const IClipRef& clip : project.mClips)
                    project.mRoot->GetExecutor()->Execute(
                        GetMarkers(clip)->CreateAddMarkerAction(MakeMarker("end", 20)));
                Settle();
            }
        }
        const Values values = GetValues(files[0]->GetRecords());
        for (const Project& project : projects)
            for (const IClipRef& clip : project.mClips) EXPECT_EQ(GetValues(clip), values);
        for (const auto& [name, number] : counts)
            EXPECT_TRUE(CountNamed(values, name) == number || unsure.contains(name)) << name;
        if (HasFailure()) return;
    }
}

}
}
