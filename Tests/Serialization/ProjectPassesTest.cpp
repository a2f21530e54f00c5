/*
 * Checks the helpers that surround loading and saving a project: passes that walk from object to
 * object, the log of load problems, the search for relative paths and the timing trace. Knot
 * supplies a small graph with circles for the passes, and VisitedObjects is what tells first
 * visits from repeated ones. The log, path and trace tests stand on their own, but the trace test
 * changes global trace settings and has to put them back.
 */
#include <CV/Core/IProgress.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Project/ProjectLog.h>
#include <Core/ProjectPasses.h>
#include <Core/ScopedTimingTrace.h>
#include <Core/TestProgress.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

class Knot : public ProjectPasses { // refers to others, one way or another
    ULVO_OBJECT(Knot, ProjectPasses, Knot)
public:
    static constexpr Guid kInterfaceID{"4B6E9F35-6C0B-4B3C-9C3E-0E3B8F1E4D11"};
    void VisitParts(const PartVisitor& inVisit) override
    {
        // Empty entries are handed on as well, so the visitor has to cope with a null reference.
        for (Knot* part : mParts) inVisit(InterfaceRef<Knot>(part));
    }
    void PrepareSave(PreProcessContext& ioContext) override
    {
        // Counts before passing on to the base class, so a second visit to the same object would
        // show in the sum.
        ++mPrepared;
        ProjectPasses::PrepareSave(ioContext);
    }
    // Plain pointers that own nothing: circles cannot keep knots alive, but the test must hold
    // each knot while a pass runs.
    std::vector<Knot*> mParts;
    int mPrepared = 0;
};

TEST(ProjectPassesTest, ReachesEachObjectOnce)
{
    const auto a = MakeObject<Knot>(), b = MakeObject<Knot>(), c = MakeObject<Knot>();
    // b is listed twice and is followed by way of c back to a, so a pass without a memory of
    // visited objects would count too much or never end.
    a->mParts = {b.Get(), nullptr, c.Get(), b.Get()};
    b->mParts = {c.Get()};
    c->mParts = {a.Get()};
    PostProcessObjectSet objects;
    a->CountPostProcessLoadObjects(objects);
    EXPECT_EQ(objects.GetCount(), 3u);

    PreProcessContext context(u"/films/Film.vqproj", 7, u"/films/Film.vqproj");
    a->PreProcessSave(context);
    EXPECT_EQ(a->mPrepared + b->mPrepared + c->mPrepared, 3);
    EXPECT_EQ(context.mFolder, u"/films/");
}

TEST(ProjectPassesTest, FirstVisitsAreStepsOfTheProgress)
{
    const auto progress = MakeObject<TestProgress>();
    const auto knot = MakeObject<Knot>();
    VisitedObjects visited{IProgressRef(progress)};
    // The result tells whether the object was known before, so the first call gives false. Three
    // calls for one object make a single step of progress.
    EXPECT_FALSE(visited.MarkObjectAsVisited(knot));
    EXPECT_TRUE(visited.MarkObjectAsVisited(UlvoUnknownRef(knot))); // by any interface
    EXPECT_TRUE(visited.MarkObjectAsVisited(*knot.Get()));
    EXPECT_EQ(progress->mSteps, 1);

    TestReports reports;
    EXPECT_THROW(visited.MarkObjectAsVisited(UlvoUnknownRef()), qelcore::config::Error);
    EXPECT_EQ(reports.Take(), std::vector<std::string>{"contract inObject != NULL: "});
}

TEST(ProjectLogTest, KeepsEntriesWithAndWithoutDetailsApart)
{
    ProjectLog log(u"/films/Film.vqproj");
    std::vector<ProjectLoadLogEntry> entries;
    log.AddEntry({kMissingVideoFilter, ImmutableString::CreateStatic("Blur")});
    // Group 0 holds entries with details and group 1 those without. Blur has none, so group 0 is
    // still empty and the call returns false.
    EXPECT_FALSE(log.GetEntries(0, entries));
    OptionalLoadLogData data;
    data.mSecondNumber = 5;
    log.AddEntry({kMissingTransition, ImmutableString::CreateStatic("Wipe"), data});
    log.AddEntry({kMissingVideoFilter, ImmutableString::CreateStatic("Glow")});

    ASSERT_TRUE(log.GetEntries(1, entries));
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_EQ(std::string_view(entries[1].GetPluginMatchName()), "Glow");
    // data still holds the 5 from above; reading an entry without details must reset it to 0 and
    // not leave the old number.
    entries[1].GetOptionalData(data);
    EXPECT_EQ(data.mSecondNumber, 0);
    // A group that does not exist gives false and leaves the list alone, whereas a successful call
    // replaces its content, as the single entry below shows.
    EXPECT_FALSE(log.GetEntries(2, entries));
    EXPECT_EQ(entries.size(), 2u);
    ASSERT_TRUE(log.GetEntries(0, entries));
    ASSERT_EQ(entries.size(), 1u);
    EXPECT_EQ(entries[0].GetResult(), kMissingTransition);
    entries[0].GetOptionalData(data);
    EXPECT_EQ(data.mSecondNumber, 5);
}

TEST(PreProcessContextTest, FindsTheWayToFilesInAnyOrder)
{
    PreProcessContext context(u"key", 1, u"/work/cut/Film.vqproj");
    // One context answers for all paths, and the folders alternate so that an answer for one
    // cannot pass for another. Doubled slashes, ".." and backslashes are resolved first:
    // /work//day 1/../cut\b.mov lies in /work/cut and gives ./b.mov. Paths with a drive letter and
    // plain names have no relative form and give an empty text.
    const std::pair<UTF16String, UTF16String> paths[] = {{u"/work/day 1/a.mov", u"../day 1/a.mov"},
                                                         {u"/work/cut/a.mov", u"./a.mov"},
                                                         {u"C:\\a.mov", u""},
                                                         {u"/work/day 1/b.mov", u"../day 1/b.mov"},
                                                         {u"/work//day 1/../cut\\b.mov", u"./b.mov"},
                                                         {u"C:\\b.mov", u""},
                                                         {u"generator", u""},
                                                         {u"", u""}};
    for (const auto& [path, relative] : paths)
        EXPECT_EQ(context.GetRelativePath(path), relative) << Ulvo::MakeStdString(path);
}

TEST(ScopedTimingTraceTest, WritesBothLinesOrNone)
{
    std::string text;
    qelcore::debug::SetTraceHandler([&text](std::string_view inText) { text += inText; });
    {
        const ScopedTimingTrace quiet("CV.Project.Load", 6, "Loading project file");
        // The level is raised after quiet has begun. Its end must stay silent too, or an End line
        // would appear without its Begin.
        qelcore::debug::SetTraceLevel("CV.Project.Load", 6);
    }
    EXPECT_EQ(text, "");
    {
        const ScopedTimingTrace trace("CV.Project.Load", 6, "Loading project file");
    }
    qelcore::debug::SetTraceLevel("CV.Project.Load", 0);
    // The handler refers to the local text, so it must be gone before this test returns.
    qelcore::debug::SetTraceHandler({});
    EXPECT_NE(text.find("> <CV.Project.Load> <6> Begin - Loading project file\r\n<"), text.npos) << text;
    // The comparison stops before the last digit of the seconds, so any duration below ten seconds
    // fits.
    EXPECT_NE(text.find("> <CV.Project.Load> <6> End - Loading project file [00:00:0"), text.npos) << text;
    EXPECT_TRUE(text.ends_with(" elapsed]\r\n")) << text;
}

}
