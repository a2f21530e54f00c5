/*
 * Sends typed lines to the console's command registry and compares the text that comes back:
 * conversions between frame numbers and timecode, long lists, and the registration itself. The
 * fixture keeps the library started during a test and gathers reports, so that a test can demand
 * that nonsense causes none.
 */
#include <Project/TestProject.h>
#include <algorithm>
#include <qelcore/Console.h>
#include <qelcore/TestReports.h>

using qelcore::console::CommandRegistry;

namespace {

class CommandsTest : public testing::Test {
protected:
    static std::string Call(const std::string& inLine)
    {
        qelcore::oUTF16StringStream output;
        EXPECT_TRUE(CommandRegistry::RunCommand(Ulvo::MakeString(inLine), output)) << inLine;
        return Ulvo::MakeStdString(output.str());
    }

    StartedLibrary mLibrary;
    TestReports mReports;
};

TEST_F(CommandsTest, ConvertBetweenFramesAndTimecodeAndAnswerNonsenseToo)
{
    // Drop-frame numbering skips ;00 and ;01 in this minute, so frame 1800 is 00:01:00;02. PAL has
    // 25 frames a second: -1:01 is -(25 + 1) = -26.
    const std::pair<const char*, const char*> cases[] = {
        {"CV.DropFrameTimeCode 1799,1800", "1799:  00:00:59;29\n1800:  00:01:00;02\n"},
        {"CV.NonDropFrameTimeCode 1800", "1800:  00:01:00:00\n"},
        {"CV.FrameTimeCodePAL 26,5", "26:  00:00:01:01\n"},
        {"CV.FrameTimeCodePAL ,1", "0:  00:00:00:00\n1:  00:00:00:01\n"},
        {"CV.FrameTimeCodePAL 2,,3,9", "2:  00:00:00:02\n3:  00:00:00:03\n"},
        {"CV.FrameTimeCodePAL letters", "0:  00:00:00:00\n"},
        {"CV.FrameTimeCodePAL", "Please enter a frame or range of frames.\n"},
        {"CV.DropFrameTimeCodeFrames 00:01:00;02", "00:01:00;02: 1800\n"},
        {"CV.NonDropFrameTimeCodeFrames 1:00:02", "1:00:02: 1802\n"},
        {"CV.PALTimeCodeFrames -1:01", "-1:01: -26\n"},
        {"CV.PALTimeCodeFrames letters", "letters: 0\n"},
        {"CV.PALTimeCodeFrames", ": 0\n"},
        {"CV.Create16ChannelSequence whatever", ""},
    };
    for (const auto& [line, answer] : cases) EXPECT_EQ(Call(line), answer) << line;
    // No field fits into 64 bits, so only the echo of the input is compared.
    const std::string huge = "99999999999999999999999:99999999999999999999999:0:0";
    EXPECT_TRUE(Call("CV.PALTimeCodeFrames " + huge).starts_with(huge + ": "));
    EXPECT_EQ(mReports.Take(), std::vector<std::string>());
}

TEST_F(CommandsTest, AListEndsAtTheLastFrameNumberAndAnEndlessOneIsCutShort)
{
    // 4294967295 is the largest 32-bit number; a counter of that width would wrap to 0 after it
    // and never pass the end.
    EXPECT_EQ(std::ranges::count(Call("CV.DropFrameTimeCode 4294967294,4294967295"), '\n'), 2);
    EXPECT_TRUE(Call("CV.FrameTimeCodePAL 0,4294967295")
                    .ends_with("\n119999:  01:19:59:24\nOnly the first 120000 frames are listed.\n"));
}

TEST_F(CommandsTest, EachIsRegisteredOnceWithItsHelp)
{
    // Undoes the fixture's start; the second one must not add the commands again.
    CV::Shutdown();
    CV::Initialize();
    const auto commands = CommandRegistry::GetCommands();
    ASSERT_EQ(commands.size(), 7u);
    EXPECT_EQ(Ulvo::MakeStdString(commands.back().second),
              "CV.PALTimeCodeFrames xx:xx:xx:xx - Display number of frames for PAL timecode ");
}

}
