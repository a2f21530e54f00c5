/*
 * Checks the compile settings of a video preview by their saved text: two objects count as equal
 * when Save gives the same document for both. Edits are actions that an executor runs, undoes and
 * redoes, while bad values have to throw and leave the object and the undo history as they were.
 * The last test follows values from project settings into a preview and from there into full
 * compile settings.
 */
#include "TestDocuments.h"
#include <CV/Core/IAction.h>
#include <Core/Executor.h>
#include <Project/Settings.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

class VideoPreviewCompileSettingsTest : public testing::Test {
protected:
    static IVideoPreviewCompileSettingsRef Load(const std::string& inText)
    {
        UlvoUnknownRef object;
        LoadWithParser(inText, object);
        return IVideoPreviewCompileSettingsRef(object);
    }
    static std::string SaveSettings(const IVideoPreviewCompileSettingsRef& inSettings)
    {
        return Save(UlvoUnknownRef(inSettings));
    }
    const StoredClass mClass{"VideoPreviewCompileSettings", kVideoPreviewCompileSettingsClassID, 2};
    // The fixture is made anew for each test, so the undo history starts empty.
    const InterfaceRef<Executor> mExecutor = Executor::Create();
};

}

TEST_F(VideoPreviewCompileSettingsTest, EachValueIsEditedAndUndone)
{
    const std::string before = ReadExample("VideoPreviewCompileSettings.xml");
    const auto settings = Load(before);
    // The old block is read before the first action runs, to compare it with what undo puts back.
    const BinaryData block("new", 3), oldBlock = settings->GetVideoCodecPrefsData();
    const IActionRef actions[] = {
        settings->CreateSetFrameSizeAction({0, 0, 640, 360}),
        settings->CreateSetFrameRateAction(qelmediatypes::kFrameRate_Film24),
        settings->CreateSetPixelAspectRatioAction({1, 1}),
        settings->CreateSetFieldTypeAction(qelmediatypes::kFieldType_Progressive),
        settings->CreateSetDepthAction(8),
        settings->CreateSetUseMaxBitDepthAction(false),
        settings->CreateSetVideoCompilerClassIDAction(1),
        settings->CreateSetVideoFileTypeAction(2),
        settings->CreateSetCompressorAction(3),
        settings->CreateSetVideoCompilerPrefsDataAction(block),
        settings->CreateSetVideoCodecPrefsDataAction(block),
    };
    // Shows two things: the example saves back to the very text it was loaded from, and creating
    // the actions has not yet changed the settings.
    EXPECT_EQ(SaveSettings(settings), before);
    for (const IActionRef& action : actions) mExecutor->Execute(action);
    // Takes the values of the actions above in the same order, so that one wrong setter makes the
    // two texts differ.
    const auto expected =
        CreateVideoPreviewCompileSettings({0, 0, 640, 360}, qelmediatypes::kFrameRate_Film24, {1, 1},
                                          qelmediatypes::kFieldType_Progressive, 8, false, 1, 2, 3, block, block);
    const std::string after = SaveSettings(settings);
    EXPECT_EQ(after, SaveSettings(expected));
    // Eleven is the length of the actions array and has to grow with it. An undo of ten would
    // leave the first edit, the frame size, in place.
    mExecutor->Undo(11);
    EXPECT_EQ(SaveSettings(settings), before);
    EXPECT_EQ(settings->GetVideoCodecPrefsData().GetData(), oldBlock.GetData());
    mExecutor->Redo(11);
    EXPECT_EQ(SaveSettings(settings), after);
}

TEST_F(VideoPreviewCompileSettingsTest, UndoPutsBackWhatADocumentLeftOut)
{
    // Without fields, the settings hold whatever loading gives for missing values. Undo has to put
    // these back even where the same value would be refused as an edit.
    const auto settings = Load(MakeDocument(mClass, 2, ""));
    const std::string before = SaveSettings(settings);
    mExecutor->Execute(settings->CreateSetFrameSizeAction({0, 0, 640, 360}));
    mExecutor->Execute(settings->CreateSetFrameRateAction(qelmediatypes::kFrameRate_Film24));
    mExecutor->Execute(settings->CreateSetFieldTypeAction(qelmediatypes::kFieldType_LowerFirst));
    // Starts to collect only here, so the check below is about reports made by the undo.
    TestReports reports;
    mExecutor->Undo(3);
    EXPECT_TRUE(reports.Take().empty());
    EXPECT_EQ(SaveSettings(settings), before);
}

TEST_F(VideoPreviewCompileSettingsTest, BadValuesAreRefused)
{
    const auto settings = Load(ReadExample("VideoPreviewCompileSettings.xml"));
    const std::string before = SaveSettings(settings);
    // These two can be created and are refused only when executed. A rectangle whose third value
    // is zero, or an empty frame rate, is refused below while the action is being created.
    const IActionRef flat = settings->CreateSetFrameSizeAction({0, 0, 100, 0}),
                     noType = settings->CreateSetFieldTypeAction(qelmediatypes::kFieldType_Invalid);
    TestReports reports;
    EXPECT_THROW(mExecutor->Execute(flat), qelcore::config::Error);
    EXPECT_THROW(mExecutor->Execute(noType), qelcore::config::Error);
    EXPECT_THROW(settings->CreateSetFrameSizeAction({0, 0, 0, 100}), qelcore::config::Error);
    EXPECT_THROW(settings->CreateSetFrameRateAction({}), qelcore::config::Error);
    // A refused action must not enter the history, or an undo would take back an edit that was
    // never made.
    EXPECT_FALSE(mExecutor->CanUndo());
    EXPECT_EQ(SaveSettings(settings), before);

    const auto project = MakeObject<ProjectSettings>();
    // An empty frame in the project is refused when the preview is made from it, just as a null
    // project is.
    project->GetVideoSettings()->SetFrameRect({});
    EXPECT_THROW(CreateVideoPreviewCompileSettings(IProjectSettingsRef(project)), qelcore::config::Error);
    EXPECT_THROW(CreateVideoPreviewCompileSettings(IProjectSettingsRef()), qelcore::config::Error);
}

TEST_F(VideoPreviewCompileSettingsTest, ProjectSettingsGiveThePreviewAndThePreviewItsCompileSettings)
{
    const auto project = MakeObject<ProjectSettings>();
    // This is the project's own object, so what is set through source reaches the preview made
    // from the project.
    const IVideoCompileSettingsRef source = project->GetVideoCompileSettings();
    project->GetVideoSettings()->SetMaximumBitDepth(true);
    project->SetCompilerPrefsData(BinaryData("compiler", 8));
    source->SetVideoFieldType(qelmediatypes::kFieldType_LowerFirst);
    source->SetDepth(32);
    // The 7 comes out in two places below, as the compiler code and as the file type of the video.
    source->SetVideoFileTypeFourCC(7);
    source->SetCodecPrivateData(BinaryData("codec", 5));
    const auto preview = CreateVideoPreviewCompileSettings(IProjectSettingsRef(project));
    // The preview keeps depth 32 and the maximum bit depth as they were set, but the compile
    // settings made from it have depth 24 and no maximum bit depth.
    EXPECT_EQ(preview->GetDepth(), 32u);
    EXPECT_TRUE(preview->GetUseMaxBitDepth());

    const ICompileSettingsRef settings = preview->CreateCompileSettings();
    const IVideoCompileSettingsRef video = settings->GetVideoCompileSettings();
    EXPECT_TRUE(settings->GetExportVideo());
    EXPECT_FALSE(settings->GetExportAudio());
    EXPECT_FALSE(settings->GetAddToProjectWhenFinished());
    EXPECT_EQ(settings->GetCompilerClassIDFourCC(), source->GetVideoCompilerClassIDFourCC());
    EXPECT_EQ(settings->GetCompilerFourCC(), 7u);
    EXPECT_EQ(settings->GetCompilerPrefsData(), BinaryData("compiler", 8));
    EXPECT_EQ(video->GetVideoFileTypeFourCC(), 7u);
    EXPECT_EQ(video->GetDepth(), 24u);
    EXPECT_EQ(video->GetVideoFieldType(), qelmediatypes::kFieldType_LowerFirst);
    EXPECT_EQ(video->GetCodecPrivateData(), BinaryData("codec", 5));
    EXPECT_FALSE(video->GetVideoSettings()->GetMaximumBitDepth());
}
