/*
 * Checks how media is written to and read from project documents. Save turns a media object into
 * text; Load reads it through the serializer, LoadFast through a file and the project loader, and
 * both leave their result in mResult. Text that is loaded and saved again has to stay the same on
 * either road. MakeDocument builds documents of a chosen version by hand, for elements whose
 * meaning depends on the version.
 */
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <Core/Serializer.h>
#include <Media/AudioStream.h>
#include <Media/TestMedia.h>
#include <Media/VideoStream.h>
#include <Project/ProjectLoader.h>
#include <Project/TestProject.h>
#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

class MediaDocument : public testing::Test {
protected:
    std::string Save(const MediaRef& inMedia)
    {
        std::string text;
        EXPECT_EQ(Serializer::SaveObject(IMediaRef(inMedia), mKey, {}, 1, text), kResult_DocumentDone);
        return text;
    }
    MediaRef Load(const std::string& inText)
    {
        MediaRef media;
        mResult = Serializer::LoadObject(inText, mKey, {}, media);
        return media;
    }
    MediaRef LoadFast(const std::string& inText)
    {
        UlvoUnknownRef media;
        mResult = ProjectLoader::LoadProject(mFolder.Write("Film.vqproj", inText), {}, media);
        return MediaRef(media);
    }
    // The project refers to the media as object 1. inFields goes inside the media, inOthers beside
    // it, for objects such as streams that the media refers to by their ID.
    static std::string MakeDocument(int inVersion, const std::string& inFields, const std::string& inOthers = {})
    {
        return "<ArdentisData Version=\"3\"><Project ObjectRef=\"1\"/>"
               "<Media ObjectID=\"1\" ClassID=\"7a5c103e-f3ac-4391-b6b4-7cc3d2f9a7ff\" Version=\"" +
               std::to_string(inVersion) + "\"><Node Version=\"1\"></Node>" + inFields + "</Media>" + inOthers +
               "</ArdentisData>";
    }
    const StartedLibrary mLibrary;
    const ImmutableString mKey = ImmutableString::CreateStatic("Project");
    const TestFolder mFolder;
    Result mResult = 0;
};

}

TEST_F(MediaDocument, ComesBackOnBothRoads)
{
    const auto info = TestMediaInfo::CreateFilm(250);
    info->mFilePath = u"/Films/film.mov";
    info->mActualFilePath = u"/Films/film.mxf";
    info->mTitle = u"Film";
    info->mStart = TickTime(3600);
    info->mTapeName = u"Tape";
    info->mModificationState = BinaryData("state", 5);
    const MediaRef media =
        Media::CreateFromMediaInfo(info, BinaryData("prefs", 5), {{u"tag", u"/plug-in"}}, {false, false, 1, 0});
    media->SetCaptureStatus(-1);
    media->SetIsProxy(true);
    PreProcessContext context(u"Film", 1, mFolder.GetPath("Film.vqproj"));
    // Has to come before Save, as it works out the relative path from the place of the project.
    media->PreProcessSave(context);
    const std::string text = Save(media);
    // -1 is written as an unsigned number of 32 bits, 4294967296 - 1.
    EXPECT_NE(text.find("<CaptureStatus>4294967295</CaptureStatus>"), text.npos) << text;
    EXPECT_NE(text.find("/Films/film.mov</RelativePath>"), text.npos) << text;
    EXPECT_NE(text.find("<ActualMediaFilePath>/Films/film.mxf</ActualMediaFilePath>"), text.npos) << text;
    EXPECT_EQ(Save(media), text);

    for (const MediaRef& loaded : {Load(text), LoadFast(text)}) {
        ASSERT_EQ(mResult, 0);
        EXPECT_EQ(Save(loaded), text);
        EXPECT_EQ(loaded->GetTitle(), u"Film");
        EXPECT_EQ(loaded->GetDuration(), TickTime(10));
        EXPECT_EQ(loaded->GetSingleAudioChannel(), 1);
        EXPECT_EQ(loaded->GetDependency(u"tag"), u"/plug-in");
        EXPECT_TRUE(loaded->GetStream(kMediaType_Video)->GetMedia() == loaded);
        EXPECT_TRUE(loaded->IsOffline());
    }
    // A project path without a folder gives nothing to be relative to, and the path worked out
    // earlier must go.
    PreProcessContext nowhere(u"Film", 1, u"Film.vqproj");
    media->PreProcessSave(nowhere);
    EXPECT_EQ(Save(media).find("RelativePath"), text.npos);
}

TEST_F(MediaDocument, KeepsTheSpeedOfSoundAndSoundThatTheFileHasLost)
{
    const auto info = TestMediaInfo::CreateFilm(250);
    info->mFilePath = u"/film.mov";
    const MediaRef media = Media::CreateFromMediaInfo(info, {}, {}, {});
    EXPECT_EQ(Save(media).find("<Speed>"), std::string::npos);
    const InterfaceRef<AudioStream> sound(media->GetStream(kMediaType_Audio));
    // Sound of 48000 samples a second played at 24000 lasts twice as long, 20 seconds instead of
    // 10.
    sound->SetFrameRateOverride({true, FrameRate(24000)});
    const std::string text = Save(media);
    // The file loses its sound, but the stream stays in the media and in its document, with its
    // length and rate.
    info->mAudio.clear();
    media->AttachMediaInfo(info);
    const std::string silentText = Save(media);
    for (const std::string& each : {text, silentText})
        for (const MediaRef& loaded : {Load(each), LoadFast(each)}) {
            EXPECT_EQ(Save(loaded), each);
            const IMediaStreamRef loadedSound = loaded->GetStream(kMediaType_Audio);
            ASSERT_TRUE(loadedSound);
            EXPECT_EQ(loadedSound->GetDuration(), TickTime(20));
            EXPECT_EQ(loadedSound->GetOverriddenFrameRate(), FrameRate(24000));
        }
    for (const char* speed : {"0.", "-1.", "nan", "inf"}) {
        std::string damaged = text;
        // The 7 is the length of the opening tag, so just the number between the tags is replaced.
        // Speeds that are not positive and finite are ignored, and the sound keeps its 10 seconds.
        damaged.replace(damaged.find("<Speed>") + 7, damaged.find("</Speed>") - damaged.find("<Speed>") - 7, speed);
        EXPECT_EQ(Load(damaged)->GetStream(kMediaType_Audio)->GetDuration(), TickTime(10)) << speed;
    }
}

TEST_F(MediaDocument, OldOnesMeanWhatTheyMeant)
{
    TestReports reports;
    const Guid generator("42008e7a-de6f-4270-96de-7e287abb9b4b"), file("1fa18bfa-255c-44b1-ad73-56bcd99fceaf");
    // For synthetic media of version 10 the stream type becomes the path, and the implementation
    // is the generator. With Synthetic false the path stays and the stream type is ignored.
    const MediaRef synthetic =
        Load(MakeDocument(10, "<FilePath></FilePath><Synthetic>true</Synthetic><StreamType>7</StreamType>"));
    EXPECT_EQ(synthetic->GetFilePath(), u"7");
    EXPECT_EQ(synthetic->GetImplementationID(), generator);
    const MediaRef film =
        Load(MakeDocument(10, "<FilePath>/film.mov</FilePath><Synthetic>false</Synthetic><StreamType>7</StreamType>"));
    EXPECT_EQ(film->GetFilePath(), u"/film.mov");
    EXPECT_EQ(film->GetImplementationID(), file);
    EXPECT_EQ(Load(MakeDocument(
                       3, "<FilePath></FilePath><StreamType>4</StreamType><SingleAudioChannel>2</SingleAudioChannel>"))
                  ->GetFilePath(),
              u"4");
    EXPECT_TRUE(reports.Take().empty());
    // Without a stream type the path becomes 0, and the path that is there nevertheless is
    // reported.
    EXPECT_EQ(Load(MakeDocument(7, "<FilePath>x</FilePath><Synthetic>true</Synthetic>"))->GetFilePath(), u"0");
    EXPECT_EQ(reports.Take(), std::vector<std::string>{"assertion mInstanceString.empty(): "});

    // The duration is in ticks, 254016000000 to the second.
    const std::string streams =
        "<VideoStream ObjectID=\"2\" ClassID=\"a36e4719-3ec6-4a0c-ab11-8b4aab377aa5\" "
        "Version=\"5\"><Duration>254016000000</Duration></VideoStream>"
        "<AudioStream ObjectID=\"3\" ClassID=\"0b5cf52f-2b85-4863-890b-8844b64ecfe9\" Version=\"3\"></AudioStream>";
    const std::string list =
        "<Streams Version=\"1\"><Stream Index=\"0\" ObjectRef=\"3\"/><Stream Index=\"1\" ObjectRef=\"2\"/></Streams>";
    // Version 14 still takes its streams from the list, sound first here; version 15 passes over
    // the same list.
    const MediaRef both = Load(MakeDocument(14, list, streams));
    EXPECT_EQ(both->GetStreamCount(kMediaType_Any), 2u);
    EXPECT_TRUE(both->GetStream(kMediaType_Audio)->GetMedia() == both);
    EXPECT_EQ(both->GetDuration(), TickTime(1));
    EXPECT_EQ(Load(MakeDocument(15, list, streams))->GetStreamCount(kMediaType_Any), 0u);

    // 5292000 ticks are one sample at 48000 a second, 254016000000 / 48000. Version 2 gets this
    // value when the document has none, version 3 gets 0.
    EXPECT_NE(Save(Load(MakeDocument(2, ""))).find("<ConformedAudioRate>5292000<"), std::string::npos);
    EXPECT_NE(Save(Load(MakeDocument(3, ""))).find("<ConformedAudioRate>0<"), std::string::npos);
    EXPECT_EQ(Save(Load(MakeDocument(18, "<ActualMediaFilePath>/a</ActualMediaFilePath>"))).find("/a<"),
              std::string::npos);
    // Version 2 was still read above; version 1 gives no object, just a result that says why.
    EXPECT_FALSE(Load(MakeDocument(1, "")));
    EXPECT_EQ(mResult, kResult_ObjectVersionTooOld);
}
