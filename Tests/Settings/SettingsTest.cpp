/*
 * Checks the settings classes that make up a project: how they are stored, what older versions of
 * their documents mean, and how they copy, hold or refuse values. Most tests compare the text that
 * Save() gives, since it shows all stored values of an object and its parts at once. Documents are
 * loaded with each entry of kLoaders where both ways of reading must agree. Settings refer to
 * parts of their own, so several tests look at whether a part was replaced or only filled.
 */
#include "TestDocuments.h"
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <Corvel/TestLibraryForAll.h>
#include <Project/Settings.h>
#include <Sequence/SequencePreset.h>
#include <cstdlib>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <limits>
#include <qelcore/TestReports.h>

using namespace CV;
using testing::HasSubstr;

namespace {

// The other classes here come with a kStored of their own; this one is described by hand, so that
// it can go through the same table of cases.
constexpr StoredClass kPreviewClass{"VideoPreviewCompileSettings", kVideoPreviewCompileSettingsClassID, 2};

// Gives the element for one value: Field("Interleave", "7") is <Interleave>7</Interleave>. It
// serves for input as well as for the text expected after saving.
std::string Field(const std::string& inKey, const std::string& inText)
{
    return "<" + inKey + ">" + inText + "</" + inKey + ">";
}

// The result of loading is not passed on, so this is for documents that are expected to load. The
// reference that comes back has the interface the caller asks for.
template <class Settings> InterfaceRef<Settings> Load(const std::string& inText)
{
    UlvoUnknownRef object;
    LoadWithParser(inText, object);
    return InterfaceRef<Settings>(object);
}

}

TEST(SettingsTest, EveryValueIsWrittenAndReadInBothWays)
{
    for (const char* const name : {"ProjectSettings", "CompileSettings", "ScratchDiskSettings", "WorkspaceSettings",
                                   "VideoPreviewCompileSettings"}) {
        const std::string text = ReadExample(std::string(name) + ".xml");
        for (const auto load : kLoaders) {
            UlvoUnknownRef object;
            EXPECT_TRUE(ResultSucceeded(load(text, object))) << name;
            // The whole text must match, so the example files have to contain exactly what Save()
            // writes, down to order and white space.
            EXPECT_EQ(Save(object), text);
        }
    }
}

TEST(SettingsTest, OlderVersionsMeanWhatTheyMeant)
{
    // These ratios were replaced later. 948,1000 is read as 10,11 in version 6 and kept from
    // version 7 on; 9,10 is still replaced in version 8 and kept in version 9.
    const std::string dvRatio = Field("PixelAspectRatio", "948,1000"), oldRatio = Field("PixelAspectRatio", "9,10");
    // The capture settings take the recorder from version 9 on. In version 8 the stored ID is
    // ignored and an empty one is written.
    const std::string recorder = Field("RecorderID", "0a0b0c0d-0102-0304-0506-0708090a0b0c");
    const std::string noRecorder = Field("RecorderID", "00000000-0000-0000-0000-000000000000");
    // Ignored in version 6, where the default of false remains, and read in version 8.
    const std::string abort = Field("AbortCaptureOnDroppedFrames", "true"),
                      noAbort = Field("AbortCaptureOnDroppedFrames", "false");
    // Three fields that count from different versions. Version 6 ignores them all, version 7 takes
    // the compiler, version 8 also the frame size. The render depth of 6 is still dropped in
    // version 8.
    const std::string lateVideo =
        Field("VideoCompilerClassIDFourCC", "1") + Field("RelativeFrameSize", "5") + Field("RenderDepth", "6");
    // Scratch disk settings of version 0 ignore the video location. Version 1 reads it, but not
    // yet the one for transfers, which stays at SameAsProject.
    const std::string transfer = Field("TransferMediaLocation", "/t/"), capture = Field("CapturedVideoLocation", "/v/");
    const std::string sameAsProject = Field("TransferMediaLocation", "SameAsProject");
    // Both values are the opposite of the defaults, so it shows whether they were read. Version 2
    // takes them, versions 1 and 5 do not.
    const std::string exports = Field("ExportVideo", "false") + Field("BeepWhenFinished", "true");
    const std::string proxy = Field("VideoProxyFileFormatID", "33333333-4444-5555-6666-777777777777");
    // Project settings of version 16 get this ID in place of the stored one, together with
    // matching codes in their compile settings. Version 17 keeps what is stored.
    const std::string ownProxy = Field("VideoProxyFileFormatID", "f350219d-2118-4224-bd36-ace557562976");
    // Read from version 14 on; version 13 falls back to 10 and false. Floats are written with
    // their point, so the stored 50 comes back as "50.".
    const std::string safeArea = Field("ActionSafeWidth", "50") + Field("ShouldScaleMedia", "true");
    // mStored goes into a document of class mClass and version mVersion, and each text in mRead
    // must be found after loading and saving again. Where the last two cases give a time display
    // of 104 and an initial one of 999, the former wins.
    const struct {
        const StoredClass& mClass;
        UInt32 mVersion;
        std::string mStored;
        std::vector<std::string> mRead;
    } kCases[] = {
        {VideoSettings::kStored, 6, dvRatio, {Field("PixelAspectRatio", "10,11")}},
        {VideoSettings::kStored, 6, Field("PixelAspectRatio", "1896,1000"), {Field("PixelAspectRatio", "40,33")}},
        {VideoSettings::kStored, 7, dvRatio, {dvRatio}},
        {VideoSettings::kStored, 8, oldRatio, {Field("PixelAspectRatio", "10,11")}},
        {VideoSettings::kStored, 9, oldRatio, {oldRatio}},
        {VideoSettings::kStored, 7, Field("MaximumBitDepth", "true"), {Field("MaximumBitDepth", "false")}},
        {VideoSettings::kStored, 8, Field("MaximumBitDepth", "true"), {Field("MaximumBitDepth", "true")}},
        {VideoCompileSettings::kStored,
         6,
         lateVideo,
         {Field("VideoCompilerClassIDFourCC", "1061109567"), Field("RelativeFrameSize", "1")}},
        {VideoCompileSettings::kStored,
         7,
         lateVideo,
         {Field("VideoCompilerClassIDFourCC", "1"), Field("RelativeFrameSize", "1"), Field("RenderDepth", "0")}},
        {VideoCompileSettings::kStored, 8, lateVideo, {Field("RelativeFrameSize", "5"), Field("RenderDepth", "0")}},
        {AudioCompileSettings::kStored, 5, Field("Interleave", "7"), {Field("Interleave", "7")}},
        {CaptureSettings::kStored, 5, Field("AudioSampleType", "4"), {Field("AudioSampleType", "-1")}},
        {CaptureSettings::kStored,
         6,
         abort + recorder + Field("AudioSampleType", "4"),
         {noAbort, noRecorder, Field("AudioSampleType", "4")}},
        {CaptureSettings::kStored, 8, abort + recorder, {abort, noRecorder}},
        {CaptureSettings::kStored, 9, recorder, {recorder}},
        {DefaultSequenceSettings::kStored,
         2,
         "",
         {Field("TotalVideoTracks", "1"), Field("DefaultAudioStandardStereoTracks", "1")}},
        {ScratchDiskSettings::kStored, 0, capture, {Field("CapturedVideoLocation", "SameAsProject")}},
        {ScratchDiskSettings::kStored, 1, capture + transfer, {capture, sameAsProject}},
        {CompileSettings::kStored, 1, exports, {Field("ExportVideo", "true"), Field("BeepWhenFinished", "false")}},
        {CompileSettings::kStored, 2, exports, {Field("ExportVideo", "false"), Field("BeepWhenFinished", "true")}},
        {CompileSettings::kStored, 5, exports, {Field("ExportVideo", "true"), Field("BeepWhenFinished", "false")}},
        {kPreviewClass,
         1,
         Field("VideoPreviewSettings_PixelAspectRatio", "6,5"),
         {Field("VideoPreviewSettings_PixelAspectRatio", "40,33")}},
        {ProjectSettings::kStored, 13, safeArea, {Field("ActionSafeWidth", "10."), Field("ShouldScaleMedia", "false")}},
        {ProjectSettings::kStored, 14, safeArea, {Field("ActionSafeWidth", "50."), Field("ShouldScaleMedia", "true")}},
        {ProjectSettings::kStored,
         16,
         proxy,
         {ownProxy, Field("VideoFileTypeFourCC", "1297106247"), Field("VideoCompilerClassIDFourCC", "1297106761"),
          Field("Compressor", "1297107278")}},
        {ProjectSettings::kStored, 17, proxy, {proxy}},
        {ProjectSettings::kStored,
         17,
         Field("VideoTimeDisplay", "104") + Field("VideoTimeDisplayInitial", "999"),
         {Field("VideoTimeDisplayInitial", "104")}},
    };
    for (const auto& [storedClass, version, stored, read] : kCases) {
        for (const auto load : kLoaders) {
            UlvoUnknownRef object;
            EXPECT_TRUE(ResultSucceeded(load(MakeDocument(storedClass, version, stored), object)));
            const std::string text = Save(object);
            // Looks for single fields and not for the whole text. They may also come from a part
            // of the object, as the compile settings of a project do.
            for (const std::string& field : read)
                EXPECT_THAT(text, HasSubstr(field)) << storedClass.mName << " of version " << version;
        }
    }
}

TEST(SettingsTest, TooOldVersionsAreRefused)
{
    // These versions are one below the oldest that can be read. Project settings of version 13 and
    // video settings of version 6, for instance, still load in the test above.
    const std::pair<const StoredClass&, UInt32> kCases[] = {
        {VideoSettings::kStored, 5},        {AudioSettings::kStored, 5},           {VideoCompileSettings::kStored, 2},
        {AudioCompileSettings::kStored, 4}, {DefaultSequenceSettings::kStored, 1}, {ProjectSettings::kStored, 12},
        {SequencePreset::kStored, 0},
    };
    for (const auto& [storedClass, version] : kCases) {
        UlvoUnknownRef object;
        EXPECT_EQ(LoadWithParser(MakeDocument(storedClass, version, ""), object), kResult_ObjectVersionTooOld)
            << storedClass.mName;
        EXPECT_EQ(object, nullptr);
    }
}

TEST(SettingsTest, WorkspaceWithoutDefinitionLeavesNothing)
{
    const auto settings = MakeObject<WorkspaceSettings>();
    settings->SetWorkspaceName("Editing");
    // A name alone does not survive saving: without a definition the object that is read back has
    // no name either.
    EXPECT_EQ(Load<IWorkspaceSettings>(Save(settings))->GetWorkspaceName(), "");
    // Here it is the other way round, a definition without a name in version 2. The document
    // loads, but its definition is not taken.
    const std::string newer = MakeDocument(WorkspaceSettings::kStored, 2, Field("WorkspaceDefinition", "x"));
    EXPECT_EQ(Load<IWorkspaceSettings>(newer)->GetWorkspaceDefinition(), "");
}

TEST(SettingsTest, PartsThatADocumentLacksKeepTheirDefaults)
{
    TestReports reports;
    for (const auto load : kLoaders) {
        UlvoUnknownRef object;
        // There is no such object.
        load(MakeDocument(ProjectSettings::kStored, 17, "<VideoCompileSettings ObjectRef=\"9\"/>"), object);
        const IProjectSettingsRef settings(object);
        ASSERT_NE(settings, nullptr);
        // Loading gives this value in its own way when the document lacks it. Setting it by hand
        // leaves the comparison with new settings to all the others, including the part whose
        // reference leads nowhere.
        settings->SetVideoTimeDisplayInitial(qelmediatypes::kTimeDisplay_None);
        EXPECT_EQ(Save(settings), Save(MakeObject<ProjectSettings>()));

        // The parts must exist with their defaults even if the document does not mention them,
        // because the getters are followed without a check for null.
        load(MakeDocument(VideoCompileSettings::kStored, 3, ""), object);
        EXPECT_EQ(IVideoCompileSettingsRef(object)->GetVideoSettings()->GetFrameRect().right, 720);
        load(MakeDocument(CompileSettings::kStored, 2, ""), object);
        EXPECT_EQ(ICompileSettingsRef(object)->GetAudioCompileSettings()->GetAudioSettings()->GetChannelType(), 1);
    }
}

TEST(SettingsTest, CopiesTakeEveryValueAndKeepTheirOwnParts)
{
    const auto source = Load<IProjectSettings>(ReadExample("ProjectSettings.xml"));
    const auto copy = MakeObject<ProjectSettings>();
    // Both parts are fetched before copying, so the checks below can tell whether Copy() filled
    // the existing objects or put new ones in their place. Whoever holds a part must see the new
    // values in it.
    const IVideoCompileSettingsRef part = copy->GetVideoCompileSettings();
    const IVideoSettingsRef innerPart = part->GetVideoSettings();
    copy->Copy(source);
    EXPECT_EQ(Save(copy), Save(source));
    EXPECT_EQ(copy->GetVideoCompileSettings(), part);
    EXPECT_EQ(part->GetVideoSettings(), innerPart);
    // Compares the addresses, not the bytes: the copy refers to the same block of data as its
    // source.
    EXPECT_EQ(copy->GetCompilerPrefsData().GetData(), source->GetCompilerPrefsData().GetData()) << "blocks are shared";

    // Clone() differs from Copy() in that it gives a new object, with the same values.
    const ICaptureSettingsRef capture = source->GetCaptureSettings(), clone = capture->Clone();
    EXPECT_NE(clone, capture);
    EXPECT_EQ(Save(clone), Save(capture));

    const auto compile = Load<ICompileSettings>(ReadExample("CompileSettings.xml"));
    const auto compileCopy = MakeObject<CompileSettings>();
    compileCopy->Copy(compile);
    EXPECT_EQ(Save(compileCopy), Save(compile));
    const auto disks = Load<IScratchDiskSettings>(ReadExample("ScratchDiskSettings.xml"));
    const auto disksCopy = MakeObject<ScratchDiskSettings>();
    disksCopy->Copy(disks);
    EXPECT_EQ(Save(disksCopy), Save(disks));
}

TEST(SettingsTest, WorkspaceCopyTakesFromItsSource)
{
    const std::string stored = ReadExample("WorkspaceSettings.xml");
    const auto source = Load<IWorkspaceSettings>(stored);
    const auto copy = MakeObject<WorkspaceSettings>();
    copy->Copy(source);
    EXPECT_EQ(Save(copy), stored);
    // The source is compared too, as a copy in the wrong direction would make both texts equal as
    // well.
    EXPECT_EQ(Save(source), stored);
    // Copying from nothing is allowed here and changes nothing. Project settings refuse it with a
    // contract instead.
    copy->Copy({});
    EXPECT_EQ(Save(copy), stored);
}

TEST(SettingsTest, SettersCopyOrHoldTheirPart)
{
    const auto settings = MakeObject<ProjectSettings>();
    // Fetched before the setter is called, to see whether the project keeps its own part.
    const IVideoSettingsRef held = settings->GetVideoSettings();
    const auto video = MakeObject<VideoSettings>();
    video->SetFrameRect({0, 0, 100, 50});
    // The project copies the values into the part it has, so earlier references to that part stay
    // valid and show the new width of 100.
    settings->SetVideoSettings(video);
    EXPECT_EQ(settings->GetVideoSettings(), held);
    EXPECT_EQ(held->GetFrameRect().right, 100);

    const auto tracks = MakeObject<DefaultSequenceSettings>();
    // This setter holds the object it is given, as does the one of the compile settings below.
    // Later changes to that object therefore show in the settings.
    settings->SetDefaultSequenceSettings(tracks);
    EXPECT_EQ(settings->GetDefaultSequenceSettings(), tracks);
    settings->GetVideoCompileSettings()->SetVideoSettings(video);
    EXPECT_EQ(settings->GetVideoCompileSettings()->GetVideoSettings(), video);
}

TEST(SettingsTest, ContractsLeaveTheValuesAlone)
{
    const auto settings = MakeObject<ProjectSettings>();
    const std::string before = Save(settings);
    TestReports reports;
    // Each comparison with NaN is false, so it fails a condition that asks for a value from 0 to
    // 100. Turned round into "less than 0 or greater than 100" the check would let it pass.
    constexpr float kNoNumber = std::numeric_limits<float>::quiet_NaN();
    EXPECT_THROW(settings->SetActionSafeArea(100.5F, 50), qelcore::config::Error);
    EXPECT_THROW(settings->SetTitleSafeArea(50, kNoNumber), qelcore::config::Error);
    EXPECT_THROW(settings->SetVideoSettings({}), qelcore::config::Error);
    EXPECT_THROW(settings->Copy({}), qelcore::config::Error);
    EXPECT_THROW(settings->GetVideoCompileSettings()->SetVideoFieldType(qelmediatypes::kFieldType_Invalid),
                 qelcore::config::Error);
    // The reports come in the order of the calls and contain the condition as it is written in the
    // code, so rewording a contract or renaming its parameter changes this list.
    EXPECT_THAT(reports.Take(),
                testing::ElementsAre("contract inWidth >= 0.0F && inWidth <= 100.0F: ",
                                     "contract inHeight >= 0.0F && inHeight <= 100.0F: ",
                                     "contract inVideoSettings != NULL: ", "contract inProjectSettings != NULL: ",
                                     "contract inFieldType != qelmediatypes::kFieldType_Invalid: "));
    // Each contract is checked before the first value is set, so even the valid width of 50 in the
    // second call is not stored.
    EXPECT_EQ(Save(settings), before);
    // Both limits belong to the range and must not throw.
    settings->SetActionSafeArea(100, 0);
    // Compile settings have no contract for this; the access through the empty reference throws,
    // which is another type of exception.
    EXPECT_THROW(MakeObject<CompileSettings>()->Copy({}), Ulvo::NullInterfaceException);
}

TEST(SettingsTest, TracksOfANewSequence)
{
    const auto settings = MakeObject<DefaultSequenceSettings>();
    const std::string defaults = Save(settings);
    settings->SetTotalVideoTracks(5);
    // Stored with type 3 and found again with type 2, as both share one counter. The first
    // argument chooses between two separate sets, so the counter for false stays at 0 and its type
    // 1 keeps the default of 1.
    settings->SetDefaultAudioTracks(true, 4, 3); // any type but mono and stereo is 5.1
    EXPECT_EQ(settings->GetDefaultAudioTracks(true, 2), 4);
    EXPECT_EQ(settings->GetDefaultAudioTracks(false, 2), 0);
    EXPECT_EQ(settings->GetDefaultAudioTracks(false, 1), 1);
    TestReports reports;
    // Copying from nothing reports once but does not throw, and it puts all values back to their
    // defaults, including the five video tracks.
    settings->Copy({});
    EXPECT_EQ(reports.Take().size(), 1u);
    EXPECT_EQ(Save(settings), defaults);
}

TEST(SettingsTest, DefaultCompressorFollowsTheLanguage)
{
    // Japanese and Brazilian Portuguese share one default compressor, French has another.
    const std::pair<const char*, UInt32> kCases[] = {
        {"fr_FR", 0x64737670}, {"ja_JP", 0x6473766E}, {"pt_BR", 0x6473766E}};
    for (const auto& [language, compressor] : kCases) {
        setenv("LC_ALL", language, 1);
        // The settings are created after the language is set, a new object for each case, since
        // the default is chosen for a new object.
        EXPECT_EQ(MakeObject<VideoCompileSettings>()->GetCompressor(), compressor) << language;
    }
    // The environment belongs to the whole process, so the language must not stay set for the
    // tests that run after this one.
    unsetenv("LC_ALL");
}
