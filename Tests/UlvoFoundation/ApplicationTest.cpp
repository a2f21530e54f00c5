/*
 * Checks how the process finds its own file and its modules, how registry keys follow from the
 * application's file name, and how a language is picked from the environment. The application path
 * and the locale variables belong to the whole process: the path is put back after use, the
 * variables are left as the last case set them.
 */
#include <UlvoFoundation/Application.h>
#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/RegistryKey.h>
#include <cstdlib>
#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

TEST(ApplicationTest, KnowsItsFilesAndLanguage)
{
    Application* const application = Application::Instance();
    const UTF16String own = application->GetApplicationFilePath();
    EXPECT_EQ(PathUtils::GetFullFilePart(own), u"UlvoFoundationTests");
    EXPECT_EQ(application->GetApplicationFolder(), PathUtils::GetFullDirectoryPart(own));
    static int sOwnData = 0;
    EXPECT_EQ(Module::Create(&sOwnData)->GetFilePath(), own);
    const ObjectPtr<Module> library = Module::Create(reinterpret_cast<const void*>(&GetRegistryBaseKey));
    EXPECT_TRUE(PathUtils::GetFullFilePart(library->GetFilePath()).starts_with(u"libUlvoFoundation.so"));
    EXPECT_EQ(Module::Create(nullptr), nullptr);

    // The last part of the key is the file name without its folder and its extension .bin.
    application->SetApplicationFilePath(u"/opt/suite/Velquor.bin");
    EXPECT_EQ(GetRegistryBaseKey(), u"Software\\Halvorn\\Velquor");
    EXPECT_EQ(GetRegistrySettingsKey(), GetRegistryBaseKey());
    application->SetApplicationFilePath(own);

    // LC_ALL wins over LC_MESSAGES, which wins over LANG. An empty variable counts as unset, and
    // both C.UTF-8 and no language at all give en_US.
    const struct {
        const char *all, *messages, *language;
        const char16_t* result;
    } cases[] = {{"", "de_DE.UTF-8", "fr_FR", u"de_DE"},
                 {"C.UTF-8", "", "fr_FR", u"en_US"},
                 {"", "", "ja_JP", u"ja_JP"},
                 {"", "", "", u"en_US"}};
    for (const auto& [all, messages, language, result] : cases) {
        setenv("LC_ALL", all, 1);
        setenv("LC_MESSAGES", messages, 1);
        setenv("LANG", language, 1);
        EXPECT_EQ(GetLanguageString(), result);
    }
}

}
