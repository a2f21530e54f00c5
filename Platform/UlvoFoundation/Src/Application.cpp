/*
 * Finds out where the program and its libraries lie and which language the user has set, from
 * Linux and the environment. The program's path is read at first use and then kept behind a mutex,
 * since SetApplicationFilePath may replace it. Module::Create asks the system afresh and does not
 * see such a replacement.
 */
#include <UlvoFoundation/Application.h>
#include <UlvoFoundation/Path.h>
#include <cstdlib>
#include <dlfcn.h>
#include <filesystem>
#include <link.h>
#include <mutex>

namespace Ulvo {

namespace {

UTF16String GetProgramPath()
{
    // With an error code the call does not throw; on failure the path is empty.
    std::error_code error;
    return MakeString(std::filesystem::read_symlink("/proc/self/exe", error).native());
}

struct Program {
    std::mutex mutex;
    UTF16String filePath = GetProgramPath();
};

Program& GetProgram()
{
    // Never deleted, so that destructors of static objects can still ask for the path.
    static Program* const sProgram = new Program;
    return *sProgram;
}

}

Application* Application::Instance()
{
    static Application sApplication;
    return &sApplication;
}

UTF16String Application::GetApplicationFilePath() const
{
    Program& program = GetProgram();
    const std::lock_guard lock(program.mutex);
    return program.filePath;
}

UTF16String Application::GetApplicationFolder() const
{
    return PathUtils::GetFullDirectoryPart(GetApplicationFilePath());
}

void Application::SetApplicationFilePath(const UTF16String& inPath)
{
    Program& program = GetProgram();
    const std::lock_guard lock(program.mutex);
    program.filePath = inPath;
}

ObjectPtr<Module> Module::Create(const void* inAddress)
{
    Dl_info info;
    link_map* library = nullptr;
    if (dladdr1(inAddress, &info, reinterpret_cast<void**>(&library), RTLD_DL_LINKMAP) == 0) return nullptr;
    auto module = std::make_shared<Module>();
    std::error_code error;
    // The dynamic linker gives the main program an empty name, so its path has to come from
    // elsewhere.
    const bool isProgram = *library->l_name == 0;
    module->mFilePath =
        isProgram ? GetProgramPath() : MakeString(std::filesystem::absolute(library->l_name, error).native());
    return module;
}

const UTF16String& Module::GetFilePath() const { return mFilePath; }

UTF16String GetLanguageString()
{
    const auto isLower = [](char inCharacter) { return IsWithinRange(inCharacter, 'a', 'z'); };
    const auto isUpper = [](char inCharacter) { return IsWithinRange(inCharacter, 'A', 'Z'); };
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* const value = std::getenv(variable);
        if (!value || !*value) continue;
        // Drops the encoding: de_DE.UTF-8 becomes de_DE.
        const std::string_view language = std::string_view(value).substr(0, std::string_view(value).find('.'));
        if (language.size() == 5 && isLower(language[0]) && isLower(language[1]) && language[2] == '_' &&
            isUpper(language[3]) && isUpper(language[4]))
            return MakeString(language);
        // The first variable that is set decides, even if its value is unusable: LC_ALL=C gives
        // en_US although LANG may be de_DE.
        break;
    }
    return u"en_US";
}

}
