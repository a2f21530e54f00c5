#include "TestMarkers.h"
#include <Marker/MarkerMerge.h>
#include <gtest/gtest.h>

namespace CV {
namespace {

using enum FormerMarker::Kind;
using enum Markers::Entry::State;

// "a@1" by its name and its start; null for "".
Marker::RecordRef Make(const std::string& inText)
{
    if (inText.empty()) return nullptr;
    const auto record = MakeRecord("ID", std::stod(inText.substr(inText.find('@') + 1)));
    record->SetName(Ulvo::MakeString(inText.substr(0, inText.find('@'))));
    return record;
}

TEST(MarkerMerge, GivesTheListWhatItsFileHasButForItsOwnEdits)
{
    const struct {
        FormerMarker::Kind mKind;
        std::string mFormer, mOwn;
        Markers::Entry::State mState;
        std::string mNow, mExpected;
        Markers::Entry::State mExpectedState;
        bool mIsOlder = false;
    } cases[] = {
        // Both have it: a value that only one side has changed is that side's, any other one the list's.
        {kKind_Known, "a@1", "b@1", kState_InList, "a@2", "b@2", kState_InList},
        {kKind_Known, "a@1", "b@1", kState_InList, "c@1", "b@1", kState_InList},
        {kKind_Unknown, "a@1", "b@1", kState_InList, "a@2", "b@2", kState_InList},
        {kKind_None, "", "b@1", kState_InList, "a@2", "b@1", kState_InList},
        {kKind_Foreign, "", "b@1", kState_InList, "a@2", "a@2", kState_InList},

        // Unless the list has not changed it itself.
        {kKind_Known, "a@1", "b@1", kState_InList, "a@2", "b@2", kState_InList, true},
        {kKind_Known, "a@1", "b@1", kState_InList, "c@1", "c@1", kState_InList, true},
        {kKind_None, "", "b@1", kState_InList, "a@2", "a@2", kState_InList, true},

        // The file has it no more: it goes, unless the list has edited it, or nobody knows that it was there.
        {kKind_Known, "a@1", "a@1", kState_InList, "", "a@1", kState_Lost},
        {kKind_Known, "a@1", "b@1", kState_InList, "", "b@1", kState_InList},
        {kKind_Known, "a@1", "b@1", kState_InList, "", "b@1", kState_Lost, true},
        {kKind_Known, "a@1", "a@1", kState_Removed, "", "a@1", kState_Removed},
        {kKind_Unknown, "a@1", "a@1", kState_InList, "", "a@1", kState_InList},
        {kKind_None, "", "a@1", kState_InList, "", "a@1", kState_InList},
        {kKind_Foreign, "", "a@1", kState_InList, "", "a@1", kState_InList},

        // The list has it no more: it stays away, unless the file had lost it and has it again.
        {kKind_Known, "a@1", "a@1", kState_Removed, "a@2", "a@2", kState_Removed},
        {kKind_Unknown, "a@1", "a@1", kState_Removed, "a@2", "a@2", kState_Removed},
        {kKind_Known, "a@1", "", kState_Removed, "a@2", "", kState_Removed},
        {kKind_Lost, "a@1", "a@1", kState_Removed, "a@2", "a@2", kState_InList},
        {kKind_Lost, "a@1", "b@1", kState_Lost, "a@2", "b@2", kState_InList},

        // It is new in the file.
        {kKind_None, "", "", kState_Removed, "a@1", "a@1", kState_InList},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(std::to_string(&row - cases));
        const ListedMarker merged =
            MergeVersions({{row.mKind, Make(row.mFormer)}, {Make(row.mOwn), row.mState, row.mIsOlder}, Make(row.mNow)});
        EXPECT_EQ(merged.mRecord ? Describe(std::vector{merged.mRecord}) : "", row.mExpected);
        EXPECT_EQ(merged.mState, row.mExpectedState);
    }
}

}
}
