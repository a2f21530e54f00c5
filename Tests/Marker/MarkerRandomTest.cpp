#include "MarkerFileFixture.h"
#include <cstdlib>
#include <random>
#include <tuple>

namespace CV {
namespace {

// CORVEL_ROUNDS in the environment makes them longer.
UInt64 GetRounds()
{
    const char* const text = std::getenv("CORVEL_ROUNDS");
    return text ? std::stoull(text) : 20;
}

// Edits several clips of one file at random. One plays a part of it. One lies on a track at another speed, and comes to
// play another file.
class MarkerRandomTest : public MarkerFileTest {
protected:
    using Notice = TestMarkerFile::Notice;
    using Values = std::vector<std::tuple<SInt64, SInt64, UTF16String, UTF16String>>;

    UInt64 Between(UInt64 inLowest, UInt64 inHighest) { return inLowest + mDice() % (inHighest - inLowest + 1); }
    UTF16String MakeName() { return Ulvo::MakeString("m" + std::to_string(Between(1, 999))); }
    TickTime MakeTime() { return Seconds(double(Between(0, 12))); }

    static Values GetValues(const TestMarkerFile::Records& inRecords, const TickTime& inStart = kTime_Zero)
    {
        Values values;
        for (const auto& record : inRecords)
            values.emplace_back((record->GetStartTime() + inStart).GetTicks(), record->GetDuration().GetTicks(),
                                record->GetName(), record->GetComment());
        std::ranges::sort(values);
        return values;
    }
    Values GetValues(const IClipRef& inClip) const
    {
        MarkerList markers;
        GetMarkers(inClip)->GetMarkersOfType(markers);
        TestMarkerFile::Records records;
        for (const IMarkerRef& marker : markers) records.push_back(MarkerRef(marker)->ShareRecord());
        TickTime start, end;
        return GetValues(records, inClip->GetContent()->GetBoundaries(start, end) ? start : kTime_Zero);
    }
    void ExpectAgreement(const Values& inExpected) const
    {
        ASSERT_EQ(GetValues(mFile->GetRecords()), inExpected);
        for (const IClipRef& clip : mClips) {
            if (PlaysOtherFile(clip)) continue;
            ASSERT_EQ(GetValues(clip), inExpected);
        }
    }

    bool PlaysOtherFile(const IClipRef& inClip) const
    {
        return IMediaContentRef(inClip->GetContent())->GetMedia()->GetFilePath() == mOther->mFilePath;
    }

    void Edit()
    {
        if (Between(0, 15) == 0 && !PlaysOtherFile(mClips.back())) {
            const IContentRef content = mOtherFilm->GetClip(kMediaType_Video, 0)->GetContent();
            return mProject.Execute(mClips.back()->CreateSetContentAction(content));
        }
        const IMarkersRef markers = GetMarkers(mClips[Between(0, mClips.size() - 1)]);
        MarkerList list;
        markers->GetMarkersOfType(list);
        const UInt64 choice = list.empty() ? 0 : Between(0, 9);
        const IMarkerRef marker = list.empty() ? IMarkerRef() : list[Between(0, list.size() - 1)];
        const auto makeAction = [&] {
            switch (choice) {
            case 0:
            case 1:
            case 2:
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
        mProject.Execute(makeAction());
    }
    void EditFromOutside()
    {
        TestMarkerFile::Records records = mFile->GetRecords();
        const UInt64 choice = records.empty() ? 0 : Between(0, 4);
        const std::size_t place = records.empty() ? 0 : Between(0, records.size() - 1);
        if (choice == 0) records.push_back(MakeRecord("f" + std::to_string(Between(1, 99999)), double(Between(0, 12))));
        if (choice == 1) records.erase(records.begin() + std::ptrdiff_t(place));
        if (choice == 2) records[place]->SetName(MakeName());
        if (choice == 3) records[place]->SetStartTime(MakeTime());
        if (choice == 4) // each gets a new ID
            for (auto& record : records) record = MergeRecords({}, *record, qeltemporalxmp::Marker());
        mFile->SetRecords(records, Between(0, 3) ? Notice::kSend : Notice::kKeepBack);
    }
    void RunBackground()
    {
        for (UInt64 steps = Between(0, 3); steps > 0; --steps) {
            if (Between(0, 1)) Pump();
            else mWorker->RunOne();
        }
        if (mFile->mWriteCount > mEndedWrites && Between(0, 1)) EndWrite();
    }
    void EndWrite()
    {
        ++mEndedWrites;
        mFile->EndWrite();
    }
    void SettleAll()
    {
        for (Settle(); mFile->mWriteCount > mEndedWrites; Settle()) EndWrite();
    }

    std::mt19937_64 mDice;
    int mEndedWrites = 0;
    const TestMarkerFile::Ref mOther =
        MakeObject<TestMarkerFile>(u"/films/other.mov", TestMarkerFile::Records{MakeRecord("o", 5)});
    const MasterClipRef mOtherFilm = Import(mOther);
    const IMasterClipRef mPart = mFilm->CreateRangeCopy(Seconds(5), Seconds(50), true, true);
    const std::vector<IClipRef> mClips{mFilm->GetClip(kMediaType_Video, 0), mFilm->GetClip(kMediaType_Audio, 0),
                                       mPart->GetClip(kMediaType_Video, 0),
                                       Place<IClip>(mFilm->CreateVideoChildClip(0))};
};

TEST_F(MarkerRandomTest, AllListsAndTheFileAgreeOnceTheBackgroundIsThrough)
{
    mProject.mRoot->AddChild(mPart);
    mProject.Execute(mClips[3]->CreateSetPlaybackSpeedAction(2));
    mFile->mWritesLater = true;
    const IExecutorRef executor = mProject.GetExecutor();
    for (UInt64 seed = 1; seed <= GetRounds(); ++seed) {
        SCOPED_TRACE(seed);
        mDice.seed(seed);
        for (int step = 0; step < 20; ++step) {
            const UInt64 choice = Between(0, 9);
            if (choice == 0) EditFromOutside();
            else if (choice <= 2 && executor->CanUndo()) executor->Undo();
            else if (choice == 3 && executor->CanRedo()) executor->Redo();
            else Edit();
            RunBackground();
        }
        mFile->Send(MediaMetaDataChangedMessage({}, 0));
        SettleAll();
        ExpectAgreement(GetValues(mFile->GetRecords()));
        if (HasFatalFailure()) return;
    }
}

TEST_F(MarkerRandomTest, UndoOfAllGivesWhatWasThereAtFirstAndRedoWhatWasThereAtLast)
{
    mProject.mRoot->AddChild(mPart);
    const IExecutorRef executor = mProject.GetExecutor();
    for (UInt64 seed = 1; seed <= GetRounds(); ++seed) {
        SCOPED_TRACE(seed);
        mDice.seed(seed);
        executor->Clear();
        Settle();
        const Values first = GetValues(mFile->GetRecords()), firstOfOther = GetValues(mOther->GetRecords());
        for (int step = 0; step < 20; ++step) {
            Edit();
            Settle();
        }
        const Values last = GetValues(mFile->GetRecords()), lastOfOther = GetValues(mOther->GetRecords());
        const auto expect = [&](const Values& inExpected, const Values& inExpectedOfOther) {
            ExpectAgreement(inExpected);
            EXPECT_EQ(GetValues(mOther->GetRecords()), inExpectedOfOther);
        };
        for (; executor->CanUndo(); Settle()) executor->Undo();
        expect(first, firstOfOther);
        for (; executor->CanRedo(); Settle()) executor->Redo();
        expect(last, lastOfOther);
        if (HasFailure()) return;
    }
}

}
}
