/*
 * Takes sequence presets through their files: from text to object and back, through the library's
 * loader, in older versions and in damaged ones. Most tests build a small document with
 * MakePreset() and hand it to Load(), which writes it to a file and checks result and preset
 * together. Names depend on the language in LC_ALL, so the fixture sets it for every test, and one
 * test changes it on the way.
 */
#include "TestDocuments.h"
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <Project/Settings.h>
#include <Sequence/SequencePreset.h>
#include <cstdlib>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

class SequencePresetTest : public testing::Test {
protected:
    // Without a fixed language GetName() would depend on the machine that runs the tests.
    SequencePresetTest() { setenv("LC_ALL", "en_US", 1); }
    ~SequencePresetTest() override { unsetenv("LC_ALL"); }
    // Writes the text to a file and loads it. For an expected success any successful result will
    // do, while a failure must have exactly the expected code. In both cases a preset must exist
    // if, and only if, loading succeeded.
    SequencePresetRef Load(const std::string& inText, Result inExpected = 0)
    {
        SequencePresetRef preset;
        const Result result = SequencePreset::Load(mFolder.Write("Preset.sqpreset", inText), preset);
        if (ResultSucceeded(inExpected)) EXPECT_TRUE(ResultSucceeded(result));
        else EXPECT_EQ(UInt32(result), UInt32(inExpected)) << inText;
        EXPECT_EQ(preset != nullptr, ResultSucceeded(inExpected));
        return preset;
    }
    // Wraps the fields in a document that claims the given version, so the same fields can be read
    // as different versions.
    static std::string MakePreset(UInt32 inVersion, const std::string& inFields)
    {
        return MakeDocument(SequencePreset::kStored, inVersion, inFields, "SequencePreset");
    }
    TestFolder mFolder;
};

}

TEST_F(SequencePresetTest, FileGivesThePresetAndThePresetTheFile)
{
    const std::string text = ReadExample("SequencePreset.xml");
    const SequencePresetRef preset = Load(text);
    ASSERT_NE(preset, nullptr);
    EXPECT_EQ(preset->GetName(), u"DV – Widescreen");
    EXPECT_EQ(preset->GetPreviewPresetFileName(), u"DV NTSC.epr");
    std::vector<AudioTrackPreset> tracks;
    preset->GetAudioTracks(tracks);
    ASSERT_EQ(tracks.size(), 2u);
    EXPECT_EQ(tracks[0].mName, u"Dialogue \"A\" C:\\");
    EXPECT_EQ(tracks[0].mMatrix, (std::map<UInt32, std::set<UInt32>>{{0, {0, 1}}, {1, {1}}}));
    EXPECT_EQ(tracks[1].mChannelType, 3);

    // The clone is taken before the original changes. That its file equals the example byte for
    // byte shows two things: loading and saving lose nothing, and the clone shares neither names
    // nor tracks with the original.
    const SequencePresetRef clone = preset->Clone();
    preset->SetAudioTracks({});
    preset->SetName(u"en_US", u"Another");
    EXPECT_TRUE(ResultSucceeded(clone->Save(mFolder.GetPath("Saved.sqpreset"))));
    EXPECT_EQ(mFolder.Read("Saved.sqpreset"), text);
}

TEST_F(SequencePresetTest, CorvelReadsAFileOnceAndGivesEachCallerAPresetOfItsOwn)
{
    const UTF16String path = mFolder.Write("Preset.sqpreset", ReadExample("SequencePreset.xml"));
    ISequencePresetRef first, second, third;
    EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadSequencePreset(path, first)));
    // Changes only the caller's own object; the next caller must still get the name from the file.
    first->SetName(u"en_US", u"Changed");
    EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadSequencePreset(path, second)));
    EXPECT_EQ(second->GetName(), u"DV – Widescreen");

    mFolder.Write("Preset.sqpreset", "");
    // Both writes may fall into the same tick of the file system's clock. Setting the time five
    // seconds ahead makes sure that the file counts as changed and is read again.
    last_write_time(mFolder.GetNative() / "Preset.sqpreset",
                    std::filesystem::file_time_type::clock::now() + std::chrono::seconds(5));
    EXPECT_FALSE(ResultSucceeded(GetCorvel()->LoadSequencePreset(path, third)));
    EXPECT_EQ(third, nullptr);
}

TEST_F(SequencePresetTest, NamesFollowTheLanguage)
{
    const auto preset = MakeObject<SequencePreset>();
    // Set after the preset was created: the language is looked up on each call, not kept in the
    // object.
    setenv("LC_ALL", "de_DE", 1);
    EXPECT_EQ(preset->GetName(), u"");
    preset->SetName(u"de_DE", u"");
    preset->SetName(u"fr_FR", u"Large");
    EXPECT_EQ(preset->GetName(), u""); // the first one, though it is empty
    // The entry for de_DE is empty and does not count, so the English name now goes before the
    // first one in the list.
    preset->SetName(u"en_US", u"Wide");
    EXPECT_EQ(preset->GetName(), u"Wide");
    // Name and description are stored for the current language, de_DE. The French name stays, as
    // the last check shows.
    preset->SetValues(u"Breit", u"Breitbild", {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {});
    EXPECT_EQ(preset->GetName(), u"Breit");
    EXPECT_EQ(preset->GetDescription(), u"Breitbild");
    setenv("LC_ALL", "fr_FR", 1);
    EXPECT_EQ(preset->GetName(), u"Large");
}

TEST_F(SequencePresetTest, OlderVersions)
{
    // The same fields go into each version. What differs below is only which of them that version
    // takes from the file.
    const std::string stored =
        "<InitialNumberOfMonoTracks>1</InitialNumberOfMonoTracks><InitialNumberOfStereoTracks>2</"
        "InitialNumberOfStereoTracks>"
        "<InitialNumberOfAdaptiveTracks>3</InitialNumberOfAdaptiveTracks><InitialNumberOfStereoSubmixTracks>1</"
        "InitialNumberOfStereoSubmixTracks>"
        "<VideoUseMaxRenderQuality>true</VideoUseMaxRenderQuality><AdaptiveNumChannels>6</"
        "AdaptiveNumChannels><VideoFrameSize>0,0,9,9</VideoFrameSize>";
    // Version 1 ignores the render quality and the adaptive channels, which then have the default
    // of 16. The quality counts from version 2, the channels from 3 and the number of adaptive
    // tracks from 4. From version 5 on the track counts are no longer read; they follow from the
    // list of audio tracks, which is missing here, so they are 0.
    const struct {
        UInt32 mVersion;
        bool mUseMaxRenderQuality;
        SInt32 mAdaptiveChannels, mMono, mStereo, mAdaptive, mStereoSubmix;
    } kCases[] = {
        {1, false, 16, 1, 2, 0, 1}, {2, true, 16, 1, 2, 0, 1}, {3, true, 6, 1, 2, 0, 1},
        {4, true, 6, 1, 2, 3, 1},   {5, true, 6, 0, 0, 0, 0},  {6, true, 6, 0, 0, 0, 0},
    };
    for (const auto& expected : kCases) {
        const SequencePresetRef preset = Load(MakePreset(expected.mVersion, stored));
        ASSERT_NE(preset, nullptr);
        EXPECT_EQ(preset->GetVideoUseMaxRenderQuality(), expected.mUseMaxRenderQuality) << expected.mVersion;
        EXPECT_EQ(preset->GetAdaptiveNumChannels(), expected.mAdaptiveChannels) << expected.mVersion;
        EXPECT_EQ(preset->GetInitialNumberOfMonoTracks(), expected.mMono) << expected.mVersion;
        EXPECT_EQ(preset->GetInitialNumberOfStereoTracks(), expected.mStereo) << expected.mVersion;
        EXPECT_EQ(preset->GetInitialNumberOfAdaptiveTracks(), expected.mAdaptive) << expected.mVersion;
        EXPECT_EQ(preset->GetInitialNumberOfStereoSubmixTracks(), expected.mStereoSubmix) << expected.mVersion;
        // The document has no frame size for previews, which then is that of the video in every
        // version.
        EXPECT_EQ(preset->GetPreviewVideoFrameSize(), preset->GetVideoFrameSize());
    }
}

TEST_F(SequencePresetTest, BadFilesGiveAResultAndNoPreset)
{
    const std::string good = ReadExample("SequencePreset.xml");
    const auto tracks = [](const std::string& inJSON) {
        return MakePreset(5, "<AudioTracks>" + inJSON + "</AudioTracks>");
    };
    // The cases below use this item twice, which gives two names for the same language.
    const std::string name = "<NameItem Version=\"1\" Index=\"0\"><First>en_US</First><Second>A</Second></NameItem>";
    // The document itself is tested first, then its root entry, the version and single fields. The
    // rectangle lacks its fourth number, and 4000000000 is more than a SInt32 can hold. The last
    // five are audio tracks: no JSON at all, an object where a list belongs, numbers in place of
    // tracks, text in place of a channel type, and a matrix row with one entry.
    const std::pair<std::string, Result> kCases[] = {
        {"", kResult_DocumentMalformed},
        {good.substr(0, good.size() / 2), kResult_DocumentMalformed},
        {"<ArdentisData Version=\"1\"></ArdentisData>", kResult_DocumentVersion},
        {MakeDocument(SequencePreset::kStored, 5, "", "ExportPreset"), kResult_DocumentUnreadable},
        {MakeDocument(VideoSettings::kStored, 9, "", "SequencePreset"), Ulvo::kResult_InterfaceNotSupported},
        {MakePreset(0, ""), kResult_ObjectVersionTooOld},
        {MakePreset(5, "<VideoFrameSize>0,0,720</VideoFrameSize>"), kResult_DocumentUnreadable},
        {MakePreset(5, "<Names Version=\"1\">" + name + name + "</Names>"), kResult_DocumentUnreadable},
        {MakePreset(4, "<InitialNumberOfMonoTracks>4000000000</InitialNumberOfMonoTracks>"),
         kResult_DocumentUnreadable},
        {tracks("Mono, Stereo"), kResult_DocumentUnreadable},
        {tracks("{\"mName\":\"A\"}"), kResult_DocumentUnreadable},
        {tracks("[1,2]"), kResult_DocumentUnreadable},
        {tracks("[{\"mName\":\"A\",\"mChannelType\":\"stereo\"}]"), kResult_DocumentUnreadable},
        {tracks("[{\"mName\":\"A\",\"mChannelType\":1,\"mMatrix\":[[0]]}]"), kResult_DocumentUnreadable},
    };
    TestReports reports;
    for (const auto& [text, result] : kCases) Load(text, result);

    SequencePresetRef preset;
    // A missing file is an ordinary failure with a result, but an empty path breaks the contract
    // and throws.
    EXPECT_EQ(SequencePreset::Load(mFolder.GetPath("No such preset"), preset), kResult_PathNotNormalized);
    EXPECT_THROW(SequencePreset::Load({}, preset), qelcore::config::Error);
    EXPECT_THROW(MakeObject<SequencePreset>()->Save({}), qelcore::config::Error);
}

TEST_F(SequencePresetTest, PropertiesThatATrackLacksKeepTheirDefaults)
{
    TestReports reports;
    const SequencePresetRef preset = Load(MakePreset(5, "<AudioTracks>[{\"mName\":\"A\",\"mPan\":1}]</AudioTracks>"));
    ASSERT_NE(preset, nullptr);
    std::vector<AudioTrackPreset> tracks;
    preset->GetAudioTracks(tracks);
    ASSERT_EQ(tracks.size(), 1u);
    EXPECT_EQ(tracks[0].mPan, 1);
    // The count comes from the track list: the one track has no channel type in the file, and its
    // default counts as mono.
    EXPECT_EQ(preset->GetInitialNumberOfMonoTracks(), 1);
}
