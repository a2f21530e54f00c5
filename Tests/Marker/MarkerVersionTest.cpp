#include "TestMarkers.h"
#include <Marker/MarkerVersion.h>
#include <gtest/gtest.h>

namespace CV {
namespace {

// "a@1" by its name and its start, each with the number of what has given it.
MarkerVersion Make(const std::string& inText, EditNumber inName, EditNumber inStart)
{
    const auto record = MakeRecord("ID", std::stod(inText.substr(inText.find('@') + 1)));
    record->SetName(Ulvo::MakeString(inText.substr(0, inText.find('@'))));
    MarkerVersion version{record};
    version.mEdits[kMarkerValue_Name] = inName;
    version.mEdits[kMarkerValue_StartTime] = inStart;
    return version;
}

TEST(MarkerVersion, AMergeGivesEachValueThatIsLater)
{
    const struct {
        EditNumber mName, mStart, mNameInFilm, mStartInFilm;
        std::string mExpected;
    } cases[] = {
        {0, 0, kOfFilm, kOfFilm, "film@2"}, // another film has brought it to the list
        {4, kOfFilm, kOfFilm, kOfFilm, "list@2"},   {4, 6, 6, 4, "film@1"},
        {4, 4, 4, NumberOutsideAfter(4), "film@2"}, // another program has changed it after the edit
        {6, 4, NumberOutsideAfter(4), 4, "list@2"}, // the film has not got that edit yet
    };
    for (const auto& [name, start, nameInFilm, startInFilm, expected] : cases) {
        SCOPED_TRACE(expected);
        const MarkerVersion merged = Merge(Make("list@1", name, start), Make("film@2", nameInFilm, startInFilm));
        EXPECT_EQ(Describe(std::vector{merged.mRecord}), expected);
        EXPECT_EQ(merged.mEdits[kMarkerValue_Name], std::max(name, nameInFilm));
    }
}

TEST(MarkerVersion, AMergeKeepsAMarkerThatWasAddedLastAndNoneThatWasRemovedLast)
{
    const struct {
        bool mIsThere;
        EditNumber mPlacing;
        bool mIsInFilm;
        EditNumber mPlacingInFilm;
        EditNumber mNewName;
        bool mExpected;
    } cases[] = {
        {true, 4, false, 6, 0, false},
        {true, 6, false, 4, 0, true},
        {false, 6, true, 4, 0, false},
        {false, 4, true, 6, 0, true},

        // Another program has deleted it, or given it back.
        {true, 4, false, NumberOutsideAfter(4), 0, false},
        {true, 6, false, NumberOutsideAfter(4), 0, false}, // that came back in another film
        {true, 4, false, NumberOutsideAfter(4), 8, true},
        {false, 4, true, NumberOutsideAfter(4), 0, true},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        MarkerVersion own = Make("a@1", row.mNewName, 0), inFilm = Make("a@1", 0, 0);
        own.mIsThere = row.mIsThere;
        own.mPlacing = row.mPlacing;
        inFilm.mIsThere = row.mIsInFilm;
        inFilm.mPlacing = row.mPlacingInFilm;
        EXPECT_EQ(Merge(own, inFilm).mIsThere, row.mExpected);
    }
}

}
}
