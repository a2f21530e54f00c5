/*
 * Checks the cache of rendered video ranges: how it finds, sorts, merges and drops them, and what
 * happens to their files. Add enters a range in whole seconds under an ID, a media and a project,
 * and Find turns the answer of the cache into a short text that a test can compare. The two media
 * have real, empty files in a temporary folder, so that deletions can be seen on disk. Projects
 * hold on to ranges, and a range leaves when no project has it any more.
 */
#include "TestMedia.h"
#include <CV/Core/ClassIDs.h>
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Media/TestMediaInfo.h>
#include <UlvoFoundation/TestFolder.h>
#include <algorithm>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

constexpr Guid kFirst{"11111111-0000-0000-0000-000000000000"}, kSecond{"22222222-0000-0000-0000-000000000000"};

class VideoPreviewCacheTest : public testing::Test {
protected:
    static void SetUpTestSuite() { Initialize(); }
    static void TearDownTestSuite() { Shutdown(); }

    void Add(const Guid& inID, int inStart, int inEnd, const TestMediaRef& inMedia, const ConstString& inProject = u"A")
    {
        mCache->AddPreviewMedia(inID, TickTime(double(inStart)), TickTime(double(inEnd)), inMedia, inProject);
    }
    // Shows whole seconds, cutting off fractions, and only the last part of each path. A range
    // from 0 to 10 with the file a becomes "0-10 a", and no ranges give an empty text.
    std::string Describe(const std::vector<PreviewRange>& inRanges) // "0-10 a, …"
    {
        std::string text;
        for (const PreviewRange& range : inRanges) {
            const UTF16String path = IMediaRef(range.mMedia)->GetFilePath();
            text += (text.empty() ? "" : ", ") + std::to_string(int(range.mStart.ToSeconds())) + "-" +
                    std::to_string(int(range.mEnd.ToSeconds())) + " " +
                    Ulvo::MakeStdString(Ulvo::PathUtils::GetFullFilePart(path));
        }
        return text;
    }
    // No project is named here, so looking doesn't give the ranges to anyone new.
    std::string Find(const Guid& inID, bool inIncludeAll = true)
    {
        std::vector<PreviewRange> ranges;
        mCache->GetPreviewRanges(inID, inIncludeAll, ranges);
        return Describe(ranges);
    }

    // Has to stay above the media, whose files are written into it while the members are
    // initialized in this order.
    TestFolder mFolder;
    const TestMediaRef mA = MakeObject<TestMedia>(mFolder.Write("a", "")),
                       mB = MakeObject<TestMedia>(mFolder.Write("b", ""));
    const IVideoPreviewCacheRef mCache{Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID)};
};

TEST_F(VideoPreviewCacheTest, FindsWhatWasRendered)
{
    Add(kFirst, 20, 30, mA);
    Add(kFirst, 0, 10, mB);
    Add(kFirst, 0, 5, mA);
    Add(kSecond, 1, 2, mA);
    // The same one.
    EXPECT_EQ(IVideoPreviewCacheRef(Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID))->GetPreviewCount(), 4);
    EXPECT_TRUE(mCache->HasPreviews(kSecond));
    EXPECT_FALSE(mCache->HasPreviews(Guid()));

    std::vector<PreviewRange> ranges;
    mCache->GetPreviewRanges(kFirst, true, ranges);
    // The vector isn't cleared, so it now has 3 + 1 ranges. They are sorted by start and then by
    // end: 0-5 comes before 0-10, and the range of kSecond lands at index 2.
    mCache->GetPreviewRanges(kSecond, true, ranges); // sorts old and new ones together
    EXPECT_EQ(Describe(ranges), "0-5 a, 0-10 b, 1-2 a, 20-30 a");
    EXPECT_EQ(ranges[2].mID, kSecond);
    mCache->GetPreviewMediaRanges(mA, ranges); // these replace them, in their own order
    EXPECT_EQ(Describe(ranges), "20-30 a, 0-5 a, 1-2 a");

    // Neither media has an info yet, so nothing qualifies without the wider search.
    EXPECT_EQ(Find(kFirst, false), "");
    struct AlphaCorrect : TestMediaInfo {
        bool IsAlphaCorrect() const override { return true; }
    };
    mA->mMediaInfo = MakeObject<AlphaCorrect>();
    mB->mMediaInfo = MakeObject<TestMediaInfo>();
    // Only a's info says that its alpha is correct, so the range of b is left out.
    EXPECT_EQ(Find(kFirst, false), "0-5 a, 20-30 a");
    // Going offline hides a even from the wider search.
    mA->mOfflineReason = kMediaOffline_FileNotFound;
    EXPECT_EQ(Find(kFirst), "0-10 b");
}

TEST_F(VideoPreviewCacheTest, RefusesEmptyRanges)
{
    // Must exist before the calls, as it collects the contract reports that come with the two
    // exceptions.
    TestReports reports;
    EXPECT_THROW(Add(kFirst, 0, 1, {}), qelcore::config::Error);
    EXPECT_THROW(Add(kFirst, 1, 1, mA), qelcore::config::Error);
    EXPECT_EQ(reports.Take(),
              (std::vector<std::string>{"contract inPreviewMedia != NULL: ", "contract inStartTime < inEndTime: "}));
    EXPECT_EQ(mCache->GetPreviewCount(), 0);
}

TEST_F(VideoPreviewCacheTest, DropsRangesThatLieInOthers)
{
    // The first pair gives the list its type, and the bare braces follow it. 2-8, 0-9 and the
    // second 0-10 lie in 0-10, and 11-15 lies in 5-15. 5-15 only overlaps 0-10, and 15-16 only
    // touches its neighbour, so both stay.
    for (const auto& [start, end] : {std::pair(2, 8), {0, 10}, {0, 10}, {0, 9}, {5, 15}, {11, 15}, {15, 16}})
        Add(kFirst, start, end, mA);
    // The same times with another media or another ID are not covered by a's ranges. This leaves 4
    // + 1 of the 9 ranges.
    Add(kFirst, 2, 8, mB);
    Add(kSecond, 2, 8, mA);
    mCache->Compact();
    EXPECT_EQ(Find(kFirst), "0-10 a, 2-8 b, 5-15 a, 15-16 a");
    EXPECT_EQ(Find(kSecond), "2-8 a");
    EXPECT_EQ(mCache->GetPreviewCount(), 5);
}

TEST_F(VideoPreviewCacheTest, DeletesTheFilesOfOneMediaAlone)
{
    Add(kFirst, 0, 10, mA);
    Add(kSecond, 0, 10, mA);
    Add(kFirst, 10, 20, mB);
    // A media without entries.
    EXPECT_EQ(mCache->DeletePreviewFiles(MakeObject<TestMedia>(mB->mFilePath)), kResult_FileDeleted);
    // Drops the ranges of a under both IDs. The file of b is still there, although the media
    // without entries above had the same path.
    EXPECT_TRUE(ResultSucceeded(mCache->DeletePreviewFiles(mA)));
    EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(mA->mFilePath));
    EXPECT_TRUE(Ulvo::PathUtils::ExistsOnDisk(mB->mFilePath));
    EXPECT_EQ(Find(kFirst), "10-20 b");
    EXPECT_FALSE(mCache->HasPreviews(kSecond));

    // A folder can't be deleted as a file, which makes the deletion fail.
    const TestMediaRef folder = MakeObject<TestMedia>(mFolder.GetPath());
    Add(kFirst, 0, 10, folder);
    EXPECT_EQ(mCache->DeletePreviewFiles(folder), Ulvo::kResult_AccessDenied);
    // Before the call there were two ranges, 10-20 of b and this one. The folder's range is
    // dropped even though its deletion failed.
    EXPECT_EQ(mCache->GetPreviewCount(), 1);
}

TEST_F(VideoPreviewCacheTest, RemovesOneProjectAlone)
{
    Add(kFirst, 0, 10, mA, u"A");
    Add(kFirst, 10, 20, mA, u"B");
    Add(kFirst, 20, 30, mB, u"A");
    // An unknown project changes nothing.
    mCache->RemoveProject(u"C");
    EXPECT_EQ(mCache->GetPreviewCount(), 3);
    mCache->RemoveProject(u"A");
    EXPECT_EQ(Find(kFirst), "10-20 a");

    // A range stays with whoever has found it, and a wider one takes that over.
    std::vector<PreviewRange> ranges;
    // Naming C makes it a holder of 10-20.
    mCache->GetPreviewRanges(kFirst, true, ranges, u"C");
    Add(kFirst, 0, 20, mA, u"D");
    // 10-20 lies in the new 0-20 and is dropped, and its holder C passes to the wider range. That
    // is why 0-20 outlives both B and D and goes only with C.
    mCache->Compact();
    for (const char16_t* const project : {u"B", u"D"}) {
        mCache->RemoveProject(project);
        EXPECT_EQ(Find(kFirst), "0-20 a");
    }
    mCache->RemoveProject(u"C");
    EXPECT_EQ(mCache->GetPreviewCount(), 0);
}

TEST_F(VideoPreviewCacheTest, LetsGoOfEverything)
{
    // With an empty cache this must simply do nothing.
    mCache->SetAllPreviewMediaOffline();
    Add(kFirst, 0, 10, mA);
    // The media a has two ranges now, so it is met twice when everything goes offline.
    Add(kSecond, 0, 10, mA);
    Add(kFirst, 0, 10, mB);
    mCache->SetAllPreviewMediaOffline();
    EXPECT_EQ(mCache->GetPreviewCount(), 0);
    EXPECT_EQ(mA->mOfflineReason, kMediaOffline_UserRequest);
    EXPECT_EQ(mB->mOfflineReason, kMediaOffline_UserRequest);

    // Both media are still offline from above. They can be added again, and their files are
    // deleted all the same.
    Add(kFirst, 0, 10, mA);
    Add(kSecond, 0, 10, mB);
    // An empty path must not turn the overall result into a failure.
    Add(kSecond, 0, 10, MakeObject<TestMedia>()); // no file
    EXPECT_EQ(mCache->DeleteAllPreviewFiles(), kResult_FileDeleted);
    EXPECT_EQ(mCache->GetPreviewCount(), 0);
    for (const TestMediaRef& media : {mA, mB}) EXPECT_FALSE(Ulvo::PathUtils::ExistsOnDisk(media->mFilePath));
}

}
