/*
 * Searches the library's own sources for message structs that declare how they are merged, and
 * looks up the pooler of each in the database of the started library. HasPooler turns the bare
 * struct name into the mangled one from which the message ID is hashed.
 */
#include <Core/MessagePoolers.h>
#include <Project/TestProject.h>
#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>

using namespace CV;

static bool HasPooler(const std::string& inMessageName)
{
    // Mangled names put the length before each part: Foo in CV is N2CV3FooE, and in CV::Deprecated
    // it is N2CV10Deprecated3FooE.
    const std::string name = std::to_string(inMessageName.size()) + inMessageName + "E";
    return std::ranges::any_of(std::array{"N2CV", "N2CV10Deprecated"}, [&](const char* inNamespace) {
        return MessagePoolerDatabase::FindPooler(Ulvo::HashMessageTypeNameToMessageID((inNamespace + name).c_str()));
    });
}

// Without its pooler, a message type loses the second message that a node sends in one edit. Only the sources know all types.
TEST(MessagePoolers, EveryMessageThatIsMergedHasOne)
{
    const StartedLibrary library;
    const std::regex mergedMessage(
        R"(\nstruct (\w+)\s*:[^{;]*\{\s*using (Pooler|SimpleMessage|RangeMessage|ItemMessage)\b)");
    int count = 0;
    for (const char* const folder : {"API/Inc", "Inc", "Src"})
        for (const auto& entry :
             std::filesystem::recursive_directory_iterator(CORVEL_TEST_SOURCES / std::filesystem::path(folder))) {
            if (!entry.is_regular_file()) continue;
            std::ifstream file(entry.path());
            const std::string text(std::istreambuf_iterator<char>(file), {});
            for (std::sregex_iterator found(text.begin(), text.end(), mergedMessage), end; found != end;
                 ++found, ++count)
                EXPECT_TRUE(HasPooler((*found)[1])) << (*found)[1] << " is missing in RegisterMessagePoolers.cpp";
        }
    // A pattern or folder that no longer fits would find nothing and pass without this.
    EXPECT_GT(count, 50);
}
