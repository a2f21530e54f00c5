/*
 * Sets the process-wide application info and checks that a refused call leaves the earlier values
 * whole.
 */
#include <Plinth/ApplicationInfo.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

namespace {

TEST(ApplicationInfo, KeepsWhatTheHostSetsAndRefusesNamesThatNoFolderCanHave)
{
    EXPECT_EQ(Plinth::GetApplicationType(), 0);
    EXPECT_EQ(Plinth::GetApplicationName(), "Velquor");
    EXPECT_EQ(Plinth::GetVelquorVersionName(), "1.0");

    Plinth::SetApplicationInfo({Plinth::kApplicationType_KeepsMonoGain, "Schnittplatz Süd", "2.5"});
    TestReports reports;
    // The last entry is U+0085, a control character that takes two bytes in UTF-8. The ü accepted
    // above shows that bytes beyond ASCII are not refused as such.
    for (const char* bad : {"", "a/b", "a\\b", "a\nb", "a\x7F", "a\xC2\x85"}) {
        EXPECT_THROW(Plinth::SetApplicationInfo({Plinth::kApplicationType_CutsOffHeads, bad, "3"}),
                     qelcore::config::Error)
            << bad;
        EXPECT_THROW(Plinth::SetApplicationInfo({Plinth::kApplicationType_CutsOffHeads, "Other", bad}),
                     qelcore::config::Error)
            << bad;
    }
    EXPECT_EQ(Plinth::GetApplicationType(), Plinth::kApplicationType_KeepsMonoGain);
    EXPECT_EQ(Plinth::GetApplicationName(), "Schnittplatz Süd");
    EXPECT_EQ(Plinth::GetVelquorVersionName(), "2.5");
    // The info outlives this test, so a default one replaces the names set here.
    Plinth::SetApplicationInfo({});
}

}
