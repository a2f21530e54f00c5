/*
 * Saves an export preset and a project preset to files and loads them again through the library.
 * The fixture fills both presets with values that the tests can recognize and writes them to its
 * folder before each test. From there the tests read the files back, try values that the presets
 * refuse, or damage the saved text in one place at a time and look at the result.
 */
#include <CV/Project/Presets.h>
#include <Project/TestProject.h>
#include <UlvoFoundation/TestFolder.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

struct PresetsTest : testing::Test {
    PresetsTest()
    {
        mCompileSettings->SetBeepWhenFinished(true);
        mExport->SetCompileSettings(kCompileSettingsType_Still, mCompileSettings);
        mExport->SetDescription(u"For the poster");

        const IProjectSettingsRef settings(Ulvo::CreateClassInstanceRef(kProjectSettingsClassID));
        settings->SetShouldScaleMedia(true);
        mProject->SetProjectSettings(settings);
        mProject->SetDescription(u"For tape");
        mProject->SetDeviceControlMatchName(u"Deck");
        // The explicit length leaves out the terminator, so the data has just these four bytes.
        mProject->SetDeviceControlPrivateData(BinaryData("port", 4));

        EXPECT_TRUE(ResultSucceeded(mExport->Save(mFolder.GetPath("export"))));
        EXPECT_TRUE(ResultSucceeded(mProject->Save(mFolder.GetPath("project"))));
    }

    // Members are created in this order and destroyed in reverse. The library must come first, so
    // that it runs before the instances below are created and until they are released.
    const StartedLibrary mLibrary;
    const TestFolder mFolder;
    const ICompileSettingsRef mCompileSettings{Ulvo::CreateClassInstanceRef(kCompileSettingsClassID)};
    const IExportPresetRef mExport{Ulvo::CreateClassInstanceRef(kExportPresetClassID)};
    const IProjectPresetRef mProject{Ulvo::CreateClassInstanceRef(kProjectPresetClassID)};
};

TEST_F(PresetsTest, ComeBackFromTheirFiles)
{
    IExportPresetRef exportPreset;
    ASSERT_TRUE(ResultSucceeded(GetCorvel()->LoadExportPreset(mFolder.GetPath("export"), exportPreset)));
    EXPECT_EQ(exportPreset->GetCompileSettingsType(), kCompileSettingsType_Still);
    EXPECT_TRUE(exportPreset->GetCompileSettings()->GetBeepWhenFinished());
    EXPECT_EQ(exportPreset->GetDescription(), u"For the poster");

    IProjectPresetRef projectPreset;
    ASSERT_TRUE(ResultSucceeded(GetCorvel()->LoadProjectPreset(mFolder.GetPath("project"), projectPreset)));
    EXPECT_TRUE(projectPreset->GetProjectSettings()->GetShouldScaleMedia());
    EXPECT_EQ(projectPreset->GetDescription(), u"For tape");
    EXPECT_EQ(projectPreset->GetDeviceControlMatchName(), u"Deck");
    EXPECT_EQ(projectPreset->GetDeviceControlPrivateData(), BinaryData("port", 4));
}

TEST_F(PresetsTest, RefuseWhatTheyCannotKeep)
{
    TestReports reports;
    // A custom type cannot be combined with these settings, and a movie cannot go without any.
    // Both calls throw before they change something, so the type stays at Still.
    EXPECT_THROW(mExport->SetCompileSettings(kCompileSettingsType_Custom, mCompileSettings), qelcore::config::Error);
    EXPECT_THROW(mExport->SetCompileSettings(kCompileSettingsType_Movie, {}), qelcore::config::Error);
    EXPECT_EQ(mExport->GetCompileSettingsType(), kCompileSettingsType_Still);
    EXPECT_THROW(mProject->SetDeviceControlMatchName(u""), qelcore::config::Error);

    const std::string saved = mFolder.Read("project");
    const IProjectPresetRef empty(Ulvo::CreateClassInstanceRef(kProjectPresetClassID));
    // This preset was never given project settings or the other values. Saving has to throw before
    // the file is opened for writing, or the good preset at the same path would be lost.
    EXPECT_THROW(empty->Save(mFolder.GetPath("project")), qelcore::config::Error);
    EXPECT_EQ(mFolder.Read("project"), saved);
}

TEST_F(PresetsTest, AFileThatCannotBeReadGivesAResultAndNoPreset)
{
    // The lambda is a template over the preset type, which it takes from the loader passed in, so
    // that one list of cases serves both kinds of preset.
    const auto check = [&]<class Preset>(const char* inFile, Result (ICorvel::*inLoad)(const UTF16String&, Preset&)) {
        const std::string saved = mFolder.Read(inFile);
        // Changes one place in a copy of the saved text, so the cases do not add up. The search
        // starts at the first "Preset " so that attributes before it, such as the version of the
        // document, are not hit.
        const auto replace = [&](const std::string& inText, const std::string& inWith) {
            const std::size_t presetStart = saved.find("Preset ");
            return std::string(saved).replace(saved.find(inText, presetStart), inText.size(), inWith);
        };
        // In order: XML that ends in the middle, a preset version below the first, settings that
        // cannot be found under their name, and a reference that leads to an object of another
        // kind.
        const std::pair<std::string, Result> cases[] = {
            {saved.substr(0, saved.size() / 2), kResult_DocumentMalformed},
            {replace("Version=\"1\"", "Version=\"0\""), kResult_ObjectVersionTooOld},
            {replace("Settings ObjectRef", "SettingsElsewhere ObjectRef"), kResult_DocumentUnreadable},
            {replace("ObjectRef=\"1\"", "ObjectRef=\"2\""), kResult_InterfaceNotSupported},
        };
        // One variable serves all cases. It must still be empty at the end, so none of the failed
        // loads may leave an object in it.
        Preset preset;
        for (const auto& [text, result] : cases)
            EXPECT_EQ((GetCorvel().Get()->*inLoad)(mFolder.Write("damaged", text), preset), result) << inFile;
        EXPECT_EQ((GetCorvel().Get()->*inLoad)(mFolder.GetPath("missing"), preset), kResult_PathNotNormalized);
        EXPECT_FALSE(preset);
    };
    check("export", &ICorvel::LoadExportPreset);
    check("project", &ICorvel::LoadProjectPreset);
}

}
