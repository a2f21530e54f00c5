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

// The list has changed what differs from the former record, with one edit. The film has got one of all values.
TEST(MarkerMerge, GivesEachValueThatWasEditedLast)
{
    const struct {
        FormerMarker::Kind mKind;
        std::string mFormer, mOwn;
        UInt32 mEdit;
        std::string mInFilm;
        UInt32 mEditInFilm;
        std::string mNow, mExpected;
        UInt32 mSavedEdit = 0;
    } cases[] = {
        {kKind_Known, "a@1", "b@1", 4, "", 0, "a@2", "b@2"},
        {kKind_Known, "a@1", "b@1", 4, "", 0, "c@1", "b@1"},
        {kKind_Unknown, "a@1", "b@1", 4, "", 0, "c@2", "b@2"},
        {kKind_Known, "a@1", "b@1", 4, "c@2", 2, "c@2", "b@2"},
        {kKind_Known, "a@1", "b@1", 4, "c@2", 6, "c@2", "c@2"},
        {kKind_Foreign, "", "b@1", 0, "", 0, "a@2", "a@2"},

        // Another program has changed it after the edit that the film has got.
        {kKind_Known, "a@1", "b@1", 4, "c@2", 2, "d@2", "b@2"},
        {kKind_Known, "a@1", "b@1", 4, "c@2", 4, "d@2", "d@2"},

        // The edit comes from a document. The film may have got it before it was changed.
        {kKind_Known, "a@1", "b@1", 5, "", 0, "a@2", "b@2", 5},
        {kKind_Known, "a@1", "b@1", 5, "", 0, "c@1", "c@1", 5},
        {kKind_Known, "a@1", "b@1", 6, "", 0, "c@1", "b@1", 5},
        {kKind_None, "", "b@1", 5, "", 0, "a@2", "a@2", 5},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(std::to_string(&row - cases));
        MarkerVersions versions{{row.mKind, Make(row.mFormer)},
                                {Make(row.mInFilm)},
                                {Make(row.mOwn), kState_InList},
                                Make(row.mNow),
                                row.mSavedEdit};
        versions.mInFilm.mEdits.fill(row.mEditInFilm);
        const Marker::RecordRef former = versions.mFormer.mRecord;
        for (std::size_t value = 0; value < kMarkerValueCount; ++value)
            if (!former || !HaveSame(value, *former, *versions.mOwn.mRecord)) versions.mOwn.mEdits[value] = row.mEdit;
        EXPECT_EQ(Describe(std::vector{MergeVersions(versions).mRecord}), row.mExpected);
    }
}

TEST(MarkerMerge, KeepsAMarkerThatWasAddedLastAndNoneThatWasRemovedLast)
{
    const struct {
        FormerMarker::Kind mKind;
        Markers::Entry::State mState;
        UInt32 mPlacing;
        bool mWasThere;
        UInt32 mPlacingInFilm;
        bool mIsThere;
        Markers::Entry::State mExpected;
    } cases[] = {
        // Another program has deleted it, or given it back.
        {kKind_Known, kState_InList, 0, false, 0, false, kState_Lost},
        {kKind_Known, kState_InList, 4, true, 4, false, kState_Lost},
        {kKind_Lost, kState_Removed, 4, false, 4, true, kState_InList},
        {kKind_Lost, kState_Lost, 0, false, 0, true, kState_InList},

        // The film has not had it.
        {kKind_None, kState_InList, 4, false, 0, false, kState_InList},
        {kKind_Unknown, kState_InList, 0, false, 0, false, kState_InList},
        {kKind_Foreign, kState_InList, 0, false, 0, false, kState_InList},

        // A clip has removed it there, or brought it back.
        {kKind_Foreign, kState_InList, 0, false, 4, false, kState_Lost},
        {kKind_Known, kState_InList, 6, false, 4, false, kState_InList},
        {kKind_Known, kState_Removed, 4, true, 0, true, kState_Removed},
        {kKind_Lost, kState_Removed, 4, true, 6, true, kState_InList},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(std::to_string(&row - cases));
        const Marker::RecordRef record = Make("a@1");
        const ListedMarker merged = MergeVersions({{row.mKind, record},
                                                   {record, {}, row.mPlacingInFilm, row.mWasThere},
                                                   {record, row.mState, {}, row.mPlacing},
                                                   row.mIsThere ? record : nullptr});
        EXPECT_EQ(merged.mState, row.mExpected);
    }
}

}
}
