/*
 * Holds the two ways of reading a project document against each other, ProjectLoader and the
 * general Serializer. One test damages a kept document at one list entry after another and counts
 * the objects of each class that either reader brings back. The other takes an old document
 * through several rounds of reading and saving, on both roads, until the text has to stay the
 * same.
 */
#include "TestWholeProject.h"
#include <Core/Serializer.h>
#include <Project/ProjectLoader.h>
#include <Project/ProjectProxy.h>
#include <fstream>
#include <qelcore/TestReports.h>
#include <regex>

namespace CV {
namespace {

enum class Road { kFast, kGeneral };

class LostEntriesTest : public testing::Test {
protected:
    /// Whatever the document's version.
    IProjectRef Read(const std::string& inText, Road inRoad) const
    {
        const UTF16String path = mHost.GetFolder().Write("Film.vqproj", inText);
        UlvoUnknownRef object;
        if (inRoad == Road::kFast) ProjectLoader::LoadProject(path, {}, object);
        else Serializer::LoadObject(path, ImmutableString::CreateStatic("Project"), {}, object);
        return object ? ProjectProxy::Create(IProjectRef(object)) : IProjectRef();
    }
    static std::map<std::string, int> CountObjects(const IProjectRef& inProject)
    {
        std::map<std::string, int> counts;
        for (const INodePrivateRef& node : CollectNodes(inProject)) {
            const INodePrivate& object = *node.Get();
            // The dynamic type is what counts, so a node that came back as another class shows up
            // as a loss.
            ++counts[typeid(object).name()];
        }
        return counts;
    }
    std::string ReadKept(const char* inName) const
    {
        std::ifstream file(std::filesystem::path(CORVEL_TEST_DOCUMENTS) / inName, std::ios::binary);
        return mHost.FromKeptDocument({std::istreambuf_iterator<char>(file), {}});
    }

    TestReports mReports;
    const StartedLibrary mLibrary;
    const WholeHost mHost;
};

TEST_F(LostEntriesTest, TheFastReaderKeepsAllThatTheGeneralOneKeeps)
{
    const std::string text = ReadKept("Whole.vqproj");
    const std::regex entries(R"re(<\w+ Index="(\d+)" Object\w*="[^"]*"/>)re");
    int count = 0;
    for (std::sregex_iterator entry(text.begin(), text.end(), entries), end; entry != end; ++entry) {
        std::string damaged = text;
        // Odd entries are cut out. Even ones get their index raised by one, so an entry with index
        // 4 becomes a second 5 and leaves a gap at 4.
        const bool isLost = ++count % 2 != 0; // else it gets the number of the next one
        if (isLost) damaged.erase(entry->position(), entry->length());
        else damaged.replace(entry->position(1), entry->length(1), std::to_string(std::stoi(entry->str(1)) + 1));
        SCOPED_TRACE(entry->str() + (isLost ? " is lost" : " has another number"));

        const IProjectRef general = Read(damaged, Road::kGeneral);
        // What the general reader refuses altogether gives no measure for the fast one.
        if (!general) continue;
        const IProjectRef fast = Read(damaged, Road::kFast);
        ASSERT_TRUE(fast);
        const std::map<std::string, int> kept = CountObjects(fast);
        for (const auto& [className, number] : CountObjects(general)) {
            const auto found = kept.find(className);
            // The fast reader may keep more than the general one, but not less.
            EXPECT_GE(found == kept.end() ? 0 : found->second, number) << className;
        }
    }
    // Without this the test would also pass if the expression matched nothing.
    EXPECT_GT(count, 200);
}

TEST_F(LostEntriesTest, AProjectInItsOldestFormOpensOnBothRoadsAndStaysAsItIsSaved)
{
    const std::string text = ReadKept("Old.vqproj");
    for (const Road road : {Road::kFast, Road::kGeneral}) {
        std::string document = text, former;
        for (int round = 0; round < 3; ++round) {
            IProjectRef project = Read(document, road);
            ASSERT_TRUE(project);
            project->PostProcessLoad(mHost.MakeLoadSupport(project), {});
            Settle(project);
            EXPECT_EQ(CountObjects(project).empty(), false);
            // After the third round this is what the second one saved, so the comparison below is
            // between two saves in the present form, not with the old text.
            former = document;
            EXPECT_TRUE(ResultSucceeded(project->Save({}, document)));
        }
        EXPECT_TRUE(document == former);
    }
}

}
}
