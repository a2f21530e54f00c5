/*
 * Checks the saved form of markers: what a document keeps, how older or incomplete documents load,
 * and which damage makes a load fail. The tests save an object as text, often edit that text with
 * a regular expression, and load it through a fast and a general loader that have to agree. Edits
 * go through Replace, which fails the test if the pattern changed nothing.
 */
#include "TestMarkers.h"
#include <Clip/TestMasterClips.h>
#include <Marker/Markers.h>
#include <gmock/gmock.h>
#include <qelcore/Threads.h>
#include <regex>

namespace CV {
namespace {

using testing::HasSubstr;

class MarkerDocumentTest : public MasterClipTest {
protected:
    // Runs work still queued for the main thread before the base class tears down its members.
    ~MarkerDocumentTest() override { qelcore::threads::PumpMainThread(); }
    template <class T> std::vector<InterfaceRef<T>> LoadOnBothRoads(const std::string& inText)
    {
        return {LoadFast<T>(inText), LoadGenerally<T>(inText)};
    }
    static std::string Replace(const std::string& inText, const char* inPattern, const std::string& inNew)
    {
        const std::string text = std::regex_replace(inText, std::regex(inPattern), inNew);
        // A pattern that no longer fits the saved text would otherwise let a test pass on an
        // unedited document.
        EXPECT_NE(text, inText) << inPattern;
        return text;
    }
};

TEST_F(MarkerDocumentTest, AClipKeepsWholeMarkersInTheirOrder)
{
    const auto record = MakeRecord("b", 10);
    // This tick count is far above 2^53, so passing through a double on the way would change its
    // last digits.
    record->SetDuration(TickTime::TicksToTime(1234567890123456789));
    // Quotes, a line break, a control character, angle brackets and characters beyond ASCII must
    // pass through both the JSON and the XML around it.
    record->SetComment(u"\"one\"\r\n\x01<two> ä\U0001F3AC");
    record->SetType(u"type");
    record->SetLocation(u"location");
    record->SetTarget(u"target");
    record->SetCuePointType(u"cue");
    record->SetCuePointList({{u"key", u"value"}});
    record->SetSpeaker(u"speaker");
    record->SetProbability(u"1");
    const IMarkerRef cue = MarkerFactory::CreateGlintCueMarker(Seconds(10), u"a");
    // The pair of empty strings comes first and must be kept, not taken for the end of the list.
    const NameValuePairs pairs{{u"", u""}, {u"name", u"value"}};
    const MasterClipRef film = ImportFilm();
    const IClipRef clip = film->GetClip(kMediaType_Video, 0);
    mProject.Execute(GetMarkers(clip)->CreateAddMarkerAction(MakeObject<Marker>(record)));
    mProject.Execute(GetMarkers(clip)->CreateAddMarkerAction(cue));
    mProject.Execute(IGlintCueMarkerRef(cue)->CreateSetGlintCueMarkerDataAction(
        MarkerFactory::CreateGlintCueMarkerData(true, pairs)));
    mProject.Execute(clip->CreateSetPlayBackwardsAction(true));

    const std::string text = Save(film);
    EXPECT_THAT(text, HasSubstr("<MarkerOwner Version=\"1\">"));
    for (const auto& loaded : LoadOnBothRoads<IMasterClip>(text)) {
        // Saving the loaded clip again must give the identical text.
        EXPECT_EQ(Save(loaded), text);
        Complete(loaded);
        const IMarkersRef markers = GetMarkers(loaded->GetClip(kMediaType_Video, 0));
        // Both markers were set at 10 and show at 90 because the clip plays backwards. At equal
        // times they keep the order in which they were added, b before a.
        EXPECT_EQ(Describe(markers), "b@90 a@90");
        EXPECT_EQ(MarkerRef(markers->GetMarker(u"b"))->GetRecord(), *record);
        EXPECT_EQ(markers->GetMarker(u"a")->GetGUID(), cue->GetGUID());
        EXPECT_EQ(IGlintCueMarkerRef(markers->GetMarker(u"a"))->GetGlintCueMarkerData()->GetNameValuePairs(), pairs);
        EXPECT_EQ(NodeRef(markers)->GetSubtreeNodeCount(false), 3u);
    }
}

TEST_F(MarkerDocumentTest, AClipThatWasSavedWithoutMarkersGetsAnEmptyList)
{
    TestReports reports;
    // Removes the empty marker list with its owner, as in a document that never had one.
    const std::string text =
        Replace(Save(ImportFilm()), R"(<MarkerOwner [^>]*>\s*<Markers [^>]*>\s*</MarkerOwner>)", "");
    for (const auto& loaded : LoadOnBothRoads<IMasterClip>(text))
        EXPECT_EQ(GetMarkers(loaded->GetClip(kMediaType_Audio, 0))->GetMarkerCount(), 0u);
    // The absent list is a normal case and must not be reported as damage.
    EXPECT_TRUE(reports.Take().empty());
}

TEST_F(MarkerDocumentTest, OlderMarkersAreCommentsWithFourFields)
{
    // Puts the four separate fields in place of the JSON record.
    const std::string text = Replace(Save(MakeMarker("a", 1)), "<QELMarker>.*</QELMarker>",
                                     "<Name>old</Name><Time>7</Time><Duration>8</Duration><Comments>said</Comments>");
    for (const std::string version : {"1", "2", "3"}) {
        // The appended blank gives the greedy group an end to match, so one match spans the rest
        // of the text and just the first version is replaced. The blank is dropped, so the text
        // differs even when 3 replaces 3. The two digits in $01 keep the version that follows from
        // being read as part of the group number.
        const std::string older = Replace(text + " ", R"((ClassID="[^"]*" Version=")3([^]*) )", "$01" + version + "$2");
        for (const IMarkerRef& marker : LoadOnBothRoads<IMarker>(older)) {
            // The four fields hold no type, so the marker has to be given the type Comment.
            EXPECT_EQ(marker->GetName() + marker->GetComment() + marker->GetType(), u"oldsaidComment");
            EXPECT_EQ(marker->GetStartTime().GetTicks(), 7);
            EXPECT_EQ(marker->GetDuration().GetTicks(), 8);
        }
    }
}

TEST_F(MarkerDocumentTest, ADamagedRecordEndsTheLoad)
{
    TestReports reports;
    const auto withRecord = [](const std::string& inJSON) {
        return Replace(Save(MakeMarker("a", 1)), "<QELMarker>.*</QELMarker>", "<QELMarker>" + inJSON + "</QELMarker>");
    };
    // Broken JSON, a missing or wrongly typed record, a record without the cue point list, a list
    // entry that is a number and a start time that is a number all give no marker.
    for (const char* const json :
         {"{", "{}", R"({"QELMarker":1})", R"({"QELMarker":{}})", R"({"QELMarker":{"mCuePointList":[1]}})",
          R"({"QELMarker":{"mCuePointList":[],"mStartTime":1}})"})
        for (const IMarkerRef& marker : LoadOnBothRoads<IMarker>(withRecord(json))) EXPECT_FALSE(marker) << json;
    // With the cue point list present, the other fields may be absent or empty. The marker still
    // gets a GUID that isn't empty.
    for (const IMarkerRef& marker :
         LoadOnBothRoads<IMarker>(withRecord(R"({"QELMarker":{"mCuePointList":[],"mDuration":{},"mName":"b"}})"))) {
        EXPECT_EQ(marker->GetName(), u"b");
        EXPECT_NE(marker->GetGUID(), Guid());
    }
}

TEST_F(MarkerDocumentTest, CuePointsEndWithTheFirstMissingPair)
{
    // The count claims 4,000,000,000 pairs while one is there. Loading must stop at the first
    // missing pair and not loop or reserve memory by the count.
    const std::string text = Replace(Save(MarkerFactory::CreateGlintCueMarkerData(false, {{u"a", u"1"}})),
                                     "<NameValuePairsCount>1", "<NameValuePairsCount>4000000000");
    for (const auto& data : LoadOnBothRoads<IGlintCueMarkerData>(text)) EXPECT_EQ(data->GetNameValuePairs().size(), 1u);
}

}
}
