/*
 * Keeps one table of commands for the process and runs a line of text as one of them. The first
 * word is looked up, the factory registered for it makes the command, and the rest of the line
 * becomes its arguments. A mutex guards the table; it is held while the factory runs, but released
 * before the command executes.
 */
#include <qelcore/Console.h>

#include <map>
#include <mutex>

namespace qelcore::console {

namespace {

struct Registry {
    struct Entry {
        UTF16String help;
        CommandFactory factory;
    };
    std::mutex mutex;
    std::map<UTF16String, Entry, std::less<>> entries;
};

Registry& GetRegistry()
{
    static Registry& sRegistry = *new Registry;
    return sRegistry;
}

}

void CommandRegistry::RegisterCommand(const UTF16String& inName, const UTF16String& inHelp, CommandFactory inFactory)
{
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    // A second registration of a name replaces the first.
    registry.entries.insert_or_assign(inName, Registry::Entry{inHelp, inFactory});
}

bool CommandRegistry::RunCommand(std::u16string_view inLine, UTF16OutputStream& ioOutput)
{
    const std::size_t nameEnd = std::min(inLine.find(u' '), inLine.size());
    // For "help  all" nameEnd is 4 and this is 6; without arguments it is the length of the line.
    const std::size_t argumentsStart = std::min(inLine.find_first_not_of(u' ', nameEnd), inLine.size());

    std::unique_ptr<Command> command;
    {
        Registry& registry = GetRegistry();
        const std::lock_guard lock(registry.mutex);
        const auto found = registry.entries.find(inLine.substr(0, nameEnd));
        if (found == registry.entries.end()) return false;
        // The factory must not call the registry, whose mutex is not recursive.
        command = found->second.factory(found->first, found->second.help);
    }
    command->Execute(UTF16String(inLine.substr(argumentsStart)), ioOutput); // it may register commands itself
    return true;
}

std::vector<std::pair<UTF16String, UTF16String>> CommandRegistry::GetCommands()
{
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    std::vector<std::pair<UTF16String, UTF16String>> result;
    for (const auto& [name, entry] : registry.entries) result.emplace_back(name, entry.help);
    return result;
}

}
