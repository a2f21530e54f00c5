/*
 * Registers two commands that share one factory and runs them by command line, collecting what
 * they print. The registry is reached through static calls alone, so another command registered in
 * the same process would break the exact list expected here.
 */
#include <qelcore/Console.h>

#include <gmock/gmock.h>

#include <stdexcept>

using namespace qelcore;
using namespace qelcore::console;

namespace {

class Echo : public Command {
public:
    using Command::Command;
    void Execute(const UTF16String& inArguments, UTF16OutputStream& ioOutput) override
    {
        if (inArguments == u"fail") throw std::runtime_error("failed");
        ioOutput << GetName() << u"(" << inArguments << u")";
    }
};

std::unique_ptr<Command> CreateEcho(const UTF16String& inName, const UTF16String& inHelp)
{
    return std::make_unique<Echo>(inName, inHelp);
}

}

TEST(Console, FindsCommandsByName)
{
    CommandRegistry::RegisterCommand(u"Test.Say", u"Old", nullptr);
    // The later registration replaces help text and factory of the earlier one.
    CommandRegistry::RegisterCommand(u"Test.Say", u"Says it", &CreateEcho);
    CommandRegistry::RegisterCommand(u"Test.Echo", u"Echoes", &CreateEcho);
    EXPECT_THAT(CommandRegistry::GetCommands(),
                testing::ElementsAre(testing::Pair(u"Test.Echo", u"Echoes"), testing::Pair(u"Test.Say", u"Says it")));

    oUTF16StringStream output;
    // Blanks after the name are skipped; those within and behind the arguments reach the command
    // unchanged.
    EXPECT_TRUE(CommandRegistry::RunCommand(u"Test.Say   a  b ", output));
    EXPECT_TRUE(CommandRegistry::RunCommand(u"Test.Echo", output));
    EXPECT_EQ(output.str(), u"Test.Say(a  b )Test.Echo()");
    // Neither a shorter nor a longer name matches, and nothing throws.
    for (const std::u16string_view unknown : {u"", u"Test", u"Test.Says", u" "})
        EXPECT_FALSE(CommandRegistry::RunCommand(unknown, output));
    EXPECT_THROW(CommandRegistry::RunCommand(u"Test.Say fail", output), std::runtime_error);
}
