/*
 * Checks how project settings find their editing mode through converter tables in XML files, which
 * are looked up in the directory registered as "plugins.localized". Old projects are matched by
 * their codes and frame size, newer ones by the IDs of their mode and preview format. Each test
 * starts with its own copy of the example files. Damaged files can be added to it, and they must
 * change neither the outcome of a conversion nor keep a project from loading.
 */
#include "TestDocuments.h"
#include <Project/Settings.h>
#include <UlvoFoundation/Path.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

// Fills the first group with one digit and the last group with another: MakeID('1', '2') gives
// 11111111-0000-0000-0000-222222222222. The tests use the first digit for the mode and the last
// for the kind of ID.
Guid MakeID(char inDigit, char inLastDigit = '0')
{
    std::string text = "00000000-0000-0000-0000-000000000000";
    text.replace(0, 8, 8, inDigit).replace(24, 12, 12, inLastDigit);
    return Guid(text);
}

// Puts the first character into the highest byte, so "DVPL" becomes 0x4456504C. The array type
// accepts only literals of four characters and their terminator.
UInt32 FourCC(const char (&inText)[5])
{
    return UInt32(inText[0]) << 24 | UInt32(inText[1]) << 16 | UInt32(inText[2]) << 8 | UInt32(inText[3]);
}

class EditingModesTest : public testing::Test {
protected:
    EditingModesTest()
    {
        copy(FindExample("Editing Modes"), mPlugIns.GetNative() / "Editing Modes");
        Ulvo::DirectoryRegistry::RegisterDirectory("plugins.localized", mPlugIns.GetPath());
    }
    // Adds an empty file, one cut off in the middle, one whose tables lack their IDs, and one with
    // text and a dangling reference in place of the tables. The names A1 to A4 sort before
    // Desktop.xml.
    void AddDamagedFiles() // before the good ones, which they are made of
    {
        const std::string good = mPlugIns.Read("Editing Modes/Desktop.xml");
        mPlugIns.Write("Editing Modes/A1.xml", "");
        mPlugIns.Write("Editing Modes/A2.xml", good.substr(0, good.size() / 2));
        std::string incomplete = good; // both tables promise more than they hold, and have nothing that fits
        // Both counts must occur in the good file, since replace() throws when find() gives npos.
        // The length 9 covers the search text from its dot to the "<".
        for (const char* const count : {".Count>1<", ".Count>2<"})
            incomplete.replace(incomplete.find(count), 9, ".Count>4000000000<");
        // Renames opening and closing tags alike, so the XML stays well formed. The loop ends
        // because "Gone>" does not contain "ID>" again.
        for (std::size_t at; (at = incomplete.find("ID>")) != std::string::npos;) incomplete.replace(at, 3, "Gone>");
        mPlugIns.Write("Editing Modes/A3.xml", incomplete);
        mPlugIns.Write("Editing Modes/A4.xml",
                       "<ArdentisData Version=\"3\"><LegacyEditingModeConverters>text</LegacyEditingModeConverters>"
                       "<CrossPlatformConverters ObjectRef=\"7\"/></ArdentisData>");
    }
    TestFolder mPlugIns;
};

}

TEST_F(EditingModesTest, OldProjectsFindTheirMode)
{
    // The third and fourth cases differ only in their height: 480 lines find no converter, 576
    // lead to mode 2. A mMode of '0' stands for no match.
    const struct {
        UInt32 mClass, mFileType, mCompressor, mWidth, mHeight;
        char mMode;
    } kCases[] = {
        {FourCC("DVPL"), FourCC("DVPL"), FourCC("dvsd"), 720, 480, '1'},
        {FourCC("LPVD"), FourCC("LPVD"), FourCC("dsvd"), 720, 480, '1'}, // stored with their bytes reversed
        {FourCC("DVPL"), FourCC("DVPL"), FourCC("dvsl"), 720, 480, '0'},
        {FourCC("DVPL"), FourCC("DVPL"), FourCC("dvsl"), 720, 576, '2'},
        {FourCC("HDVI"), FourCC("HDVI"), 0, 1440, 1080, '4'}, // its first converter names no mode
        {FourCC("MPGI"), FourCC("MPEG"), 1, 1, 1, '5'},
    };
    for (const bool areSomeDamaged : {false, true}) {
        if (areSomeDamaged) AddDamagedFiles();
        for (const auto& [compilerClass, fileType, compressor, width, height, mode] : kCases) {
            const auto settings = MakeObject<ProjectSettings>();
            // Values that no converter gives, so that a field left alone can be told from one that
            // was set or cleared.
            settings->SetPreviewFileFormatID(MakeID('f'));
            settings->GetCaptureSettings()->SetRecorderID(MakeID('f'));
            settings->ApplyLegacyEditingModeConverter(compilerClass, fileType, compressor, width, height);
            // A match sets all three IDs, with the last digits 1, 2 and 3. Without a match the
            // mode and the recorder are cleared, but the preview format keeps its old value.
            EXPECT_EQ(settings->GetEditingModeID(), mode == '0' ? Guid() : MakeID(mode, '1')) << mode;
            EXPECT_EQ(settings->GetPreviewFileFormatID(), mode == '0' ? MakeID('f') : MakeID(mode, '2')) << mode;
            EXPECT_EQ(settings->GetCaptureSettings()->GetRecorderID(), mode == '0' ? Guid() : MakeID(mode, '3'))
                << mode;
        }
    }
}

TEST_F(EditingModesTest, ModesMoveBetweenSystems)
{
    // The first two cases are each other's way back. The third has the mode of the first but
    // another preview format, and so ends at a different mode.
    const struct {
        char mMode, mFormat, mNewMode, mNewFormat;
    } kCases[] = {
        {'a', 'b', 'c', 'd'}, {'c', 'd', 'a', 'b'}, {'a', '9', 'e', 'f'},
        {'1', '9', '1', '9'}, {'7', '1', '7', '1'}, // the first file alone decides
    };
    for (const bool areSomeDamaged : {false, true}) {
        if (areSomeDamaged) AddDamagedFiles();
        for (const auto& [mode, format, newMode, newFormat] : kCases) {
            const auto settings = MakeObject<ProjectSettings>();
            settings->SetEditingModeID(MakeID(mode));
            settings->SetPreviewFileFormatID(MakeID(format));
            // The result tells whether something was converted; in the cases without a converter
            // mode and format stay as they are.
            EXPECT_EQ(settings->ApplyCrossPlatformConverter(), mode != newMode);
            EXPECT_EQ(settings->GetEditingModeID(), MakeID(newMode)) << mode << format;
            EXPECT_EQ(settings->GetPreviewFileFormatID(), MakeID(newFormat)) << mode << format;
        }
    }
}

TEST_F(EditingModesTest, DamagedFilesKeepNoProjectFromLoading)
{
    AddDamagedFiles();
    // The first code has a converter and leads to mode 5, the second has none and leaves the mode
    // empty.
    for (const auto& [code, mode] : {std::pair("1297106761", MakeID('5', '1')), std::pair("7", Guid())}) {
        const std::string fields =
            std::string("<EditingModeFourCC>") + code + "</EditingModeFourCC><VideoCompileSettings ObjectRef=\"2\"/>";
        std::string text = MakeDocument(ProjectSettings::kStored, 14, fields);
        // The project refers to this object by ObjectRef 2, so it goes next to the project, just
        // before the root's closing tag.
        text.insert(
            text.find("</ArdentisData>"),
            "<VideoCompileSettings ObjectID=\"2\" ClassID=\"db372db5-7de2-4d3c-98ae-f42659d77b22\" Version=\"9\">"
            "<VideoFileTypeFourCC>1297106247</VideoFileTypeFourCC></VideoCompileSettings>\n");
        for (const auto load : kLoaders) {
            UlvoUnknownRef object;
            EXPECT_TRUE(ResultSucceeded(load(text, object)));
            const IProjectSettingsRef settings(object);
            ASSERT_NE(settings, nullptr);
            EXPECT_EQ(settings->GetEditingModeID(), mode);
            // Conversion on loading only reads the code; the compile settings still hold the
            // stored number, whether a mode was found or not.
            EXPECT_EQ(settings->GetVideoCompileSettings()->GetVideoCompilerClassIDFourCC(), UInt32(std::stoul(code)));
        }
    }
}

TEST_F(EditingModesTest, WithoutAFolderNothingIsConverted)
{
    const TestFolder empty;
    // Registers the same name again, so this test looks into the empty folder and not into the one
    // from the fixture.
    Ulvo::DirectoryRegistry::RegisterDirectory("plugins.localized", empty.GetPath());
    const auto settings = MakeObject<ProjectSettings>();
    settings->SetEditingModeID(MakeID('a'));
    EXPECT_FALSE(settings->ApplyCrossPlatformConverter());
    settings->ApplyLegacyEditingModeConverter(FourCC("MPGI"), FourCC("MPEG"), 0, 0, 0);
    // The mode set above is gone: the legacy conversion clears it when nothing matches, while the
    // cross-platform one left it alone.
    EXPECT_EQ(settings->GetEditingModeID(), Guid());
}
