/*
 * Checks where failed assertions and broken contracts are reported, how trace levels filter lines,
 * and how debug switches and localized texts are looked up. Handlers, levels, switches and the
 * text lookup are set through static or free functions and outlive a test, so tests remove the
 * handlers they install or work in a child process.
 */
#include <qelcore/Debug.h>
#include <qelcore/Threads.h>

#include "TestReports.h"

#include <gmock/gmock.h>

#include <cstdlib>

using namespace qelcore;
using testing::ElementsAre;

namespace {

// Both failures in a test must come from this one place, since standard error gets a failed
// assertion just once per place.
void FailOnce() { QELCORE_ASSERT(1 + 1 == 3, std::string("sums") + " differ"); }

// Gives the key of the error thrown by the action, or an empty string if none was thrown.
template <class Action> std::string KeyOfError(Action inAction)
{
    try {
        inAction();
    } catch (const config::Error& error) {
        return error.GetKey();
    }
    return {};
}

}

TEST(Reports, GoToTheHandlerEveryTime)
{
    TestReports reports;
    FailOnce();
    FailOnce();
    QELCORE_ASSERT(true);
    EXPECT_THAT(reports.Take(), ElementsAre("assertion 1 + 1 == 3: sums differ", "assertion 1 + 1 == 3: sums differ"));

    const int* const object = nullptr;
    // A broken contract does two things: it reports and then throws. The key tells a requirement
    // from a promise, while the reports below look alike for both.
    EXPECT_EQ(KeyOfError([object] { QELCORE_REQUIRE(object != nullptr); }), config::kInputContractViolation);
    EXPECT_EQ(KeyOfError([object] { QELCORE_ENSURE(object != nullptr, "late"); }), config::kOutputContractViolation);
    EXPECT_THAT(reports.Take(), ElementsAre("contract object != nullptr: ", "contract object != nullptr: late"));
}

TEST(Reports, GoToStandardErrorOtherwise)
{
    const auto report = [] {
        debug::SetReportHandler({});
        for (int i = 0; i < 2; ++i) {
            // Two rounds give three lines: the assertion prints in the first round only, the
            // contract in both.
            FailOnce();
            KeyOfError([] { QELCORE_REQUIRE(false); });
        }
        std::_Exit(0);
    };
    // In a process of its own, since each place tells of its failed assertion once.
    EXPECT_EXIT(report(), testing::ExitedWithCode(0),
                testing::MatchesRegex(
                    "Assertion failed: 1 \\+ 1 == 3: sums differ \\(.*DebugTest.cpp:[0-9]+, [^\n]*FailOnce[^\n]*\\)\n"
                    "Contract violated: false \\([^\n]*\n"
                    "Contract violated: false \\([^\n]*\n"));
}

TEST(Trace, FollowsTheLevels)
{
    std::string traced;
    // The handler refers to a local string, so it has to be removed before the test returns.
    debug::SetTraceHandler([&traced](std::string_view inText) { traced += inText; });
    EXPECT_FALSE(debug::TraceEnabled("CV.MessagePool", 1));

    debug::SetTraceLevel("CV.MessagePool", 3);
    EXPECT_TRUE(debug::TraceEnabled("CV.MessagePool", 3));
    EXPECT_FALSE(debug::TraceEnabled("CV.MessagePool", 4));
    // A level applies to the exact name and not to a prefix of it.
    EXPECT_FALSE(debug::TraceEnabled("CV", 1));
    debug::TraceLine("CV.MessagePool", 4, "hidden");
    debug::TraceLine("CV.MessagePool", 3, "shown");
    EXPECT_EQ(traced, "<" + std::to_string(threads::GetCurrentThreadID()) + "> <CV.MessagePool> <3> shown\r\n");

    // The star also overrides levels set earlier: CV.MessagePool falls from 3 to 2. A level set
    // afterwards, like that of CV.Quiet, wins over the star again, so the order of these calls
    // matters.
    debug::SetTraceLevel("*", 2);
    debug::SetTraceLevel("CV.Quiet", 0);
    EXPECT_TRUE(debug::TraceEnabled("CV.Other", 2));
    EXPECT_FALSE(debug::TraceEnabled("CV.MessagePool", 3));
    EXPECT_FALSE(debug::TraceEnabled("CV.Quiet", 1));
    debug::SetTraceLevel("*", 0);
    EXPECT_FALSE(debug::TraceEnabled("CV.Other", 1));
    debug::SetTraceHandler({});
}

TEST(Trace, TakesLevelsFromTheEnvironment)
{
    // This style starts the test program anew for the child, so levels set by other tests are not
    // present there.
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    const auto trace = [] {
        ::setenv("QELCORE_TRACE", "CV.Project.Load=6,,nonsense,bad=x,CV.MessagePool=9", 1);
        // Entries that are empty, lack a level or have one that is no number are skipped, and the
        // entries behind them still count.
        debug::TraceLine("CV.Project.Load", 6, "a");
        debug::TraceLine("CV.Project.Load", 7, "b");
        debug::TraceLine("bad", 1, "c");
        debug::TraceLine("CV.MessagePool", 9, "d");
        std::exit(0);
    };
    EXPECT_EXIT(trace(), testing::ExitedWithCode(0),
                "^<[0-9]+> <CV.Project.Load> <6> a\r\n<[0-9]+> <CV.MessagePool> <9> d\r\n$");
}

TEST(DebugDatabase, KnowsOnlyTrue)
{
    EXPECT_TRUE(debug::DebugDatabase::GetBool("Test.Switch", true));
    debug::DebugDatabase::Set("Test.Switch", "1");
    // Once a value is set the default no longer matters, and "1" does not count as true.
    EXPECT_FALSE(debug::DebugDatabase::GetBool("Test.Switch", true));
    debug::DebugDatabase::Set("Test.Switch", "true");
    EXPECT_TRUE(debug::DebugDatabase::GetBool("Test.Switch", false));
}

TEST(Localizer, PrefersTheHostsText)
{
    using config::Localizer;
    // The path ends at the first equals sign. Everything behind it is the default text, including
    // the second sign and the last blank.
    constexpr std::string_view kKey = "$$$/CV/Project/Missing=File @0 = missing @1 ";
    EXPECT_EQ(Localizer::GetString(kKey), u"File @0 = missing @1 ");
    EXPECT_EQ(Localizer::GetString("plain = text"), u"plain = text");
    EXPECT_EQ(Localizer::GetString("$$$/no default"), u"$$$/no default");

    Localizer::SetLookup([](std::string_view inPath) {
        return inPath == "CV/Project/Missing" ? std::optional<UTF16String>(u"@0 fehlt für @1") : std::nullopt;
    });
    // The text is fixed while the lookup is installed: what() still gives the host's words after
    // the lookup is gone.
    const config::Error error(kKey, {u"a.mov", u"Müller"});
    EXPECT_EQ(Localizer::GetString("$$$/CV/Other=Other"), u"Other");
    Localizer::SetLookup({});
    EXPECT_STREQ(error.what(), "a.mov fehlt für Müller");
    EXPECT_EQ(error.GetKey(), kKey);
}
