/*
 * Builds media files in memory, imports them as master clips and places child clips of them in a
 * test project. MakeFile or MakeStill describes a file, Open turns its streams into media, Import
 * adds the master clip to the project root, and Place does so for a child clip and marks its clip
 * as used. Save and the two loaders take objects to text and back. GetChannels and GetGroups write
 * audio assignments as short strings, so that a test can compare them at a glance.
 */
#pragma once
#include <CV/Audio/AudioChannelsPreset.h>
#include <CV/Clip/IClipLoggingInfo.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <CV/Core/IAction.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/SerializationErrors.h>
#include <CV/Corvel/Corvel.h>
#include <Clip/ChildClip.h>
#include <Clip/MasterClip.h>
#include <Clip/VideoClip.h>
#include <Core/PostProcessContext.h>
#include <Core/Serializer.h>
#include <Media/TestMedia.h>
#include <Project/ProjectLoader.h>
#include <Project/TestLoadSupport.h>
#include <UlvoFoundation/TestFolder.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>
#include <string>
#include <vector>

// Master clips of media as hosts make them, in a project of their own.
class MasterClipTest : public testing::Test {
protected:
    using ChannelTypes = std::vector<ZB::AudioChannelType>;
    // At 25 frames a second, a picture of 100 seconds is made with 2500 frames.
    static constexpr CV::FrameRate kRate = qelmediatypes::kFrameRate_VideoPAL;
    static CV::TickTime Seconds(double inSeconds) { return CV::TickTime(inSeconds); }

    // A file's streams: a picture, unless it lasts no time, and some sound.
    static TestMediaInfo::Ref MakeFile(double inVideoSeconds, const ChannelTypes& inAudio, double inAudioSeconds = 100)
    {
        std::vector<TestMediaInfo::VideoRef> video;
        std::vector<TestMediaInfo::AudioRef> audio;
        if (inVideoSeconds > 0)
            video.push_back(CV::MakeObject<TestVideoSource>(Seconds(inVideoSeconds).ToFrame64(kRate)));
        // All the sound streams get the same length, whatever the picture lasts: MakeFile(50, ...)
        // without a third argument has 100 seconds of sound.
        for (const ZB::AudioChannelType channelType : inAudio)
            audio.push_back(
                CV::MakeObject<TestAudioSource>(Seconds(inAudioSeconds).ToFrame64(qelmediatypes::kFrameRate_Audio48000),
                                                qelmediatypes::kFrameRate_Audio48000, channelType));
        // Path and title are the same for all files made here, so they differ in their streams and
        // times, not in name.
        const auto file = TestMediaInfo::Create(u"/films/beach.mov", video, audio);
        file->mTitle = u"Beach";
        return file;
    }
    static TestMediaInfo::Ref MakeStill()
    {
        // The duration is above zero, which guarantees the video stream that the next line marks
        // as infinite.
        const auto file = MakeFile(CV::kStillMediaDuration.ToSeconds(), {});
        file->mVideo[0]->mIsInfinite = true;
        return file;
    }
    static std::vector<CV::IMediaRef> Open(const TestMediaInfo::Ref& inFile) // a media for each of its streams
    {
        std::vector<CV::IMediaRef> media;
        // Picture and sound with the same number share a media. One picture and three sounds give
        // three: the first with both, the others with sound alone.
        const auto count = static_cast<CV::UInt32>(std::max(inFile->mVideo.size(), inFile->mAudio.size()));
        for (CV::UInt32 stream = 0; stream < count; ++stream) {
            CV::Media::ImportSettings settings;
            settings.mStreamNumber = stream;
            media.push_back(CV::Media::CreateFromMediaInfo(inFile, {}, {}, settings));
        }
        return media;
    }
    CV::MasterClipRef Import(const std::vector<CV::IMediaRef>& inMedia)
    {
        const CV::MasterClipRef masterClip(
            CV::MasterClipFactory::CreateMasterClip(inMedia, qelmediatypes::kTimeDisplay_25Timecode));
        // Added directly and not by an action, so it is no step in the undo history; an undo in a
        // test begins with what the test itself executed.
        mProject.mRoot->AddChild(masterClip);
        return masterClip;
    }
    CV::MasterClipRef Import(const TestMediaInfo::Ref& inFile) { return Import(Open(inFile)); }
    CV::MasterClipRef ImportFilm(const ChannelTypes& inAudio = {ZB::kAudioChannelType_Stereo})
    {
        return Import(MakeFile(100, inAudio));
    }

    // Sets the groups without an action, so there is nothing to undo. The grouping is taken by
    // value, which leaves the caller's own out of the exchange.
    static void SetGroups(const CV::MasterClipRef& inMasterClip, CV::ClipChannelGrouping inGrouping)
    {
        inMasterClip->ExchangeChannelGrouping(inMasterClip->FindChannelGrouping({}), inGrouping);
    }

    template <class T> CV::InterfaceRef<T> Place(const CV::IChildClipRef& inChildClip) // answers its clip
    {
        mProject.mRoot->AddChild(inChildClip);
        // Adding the child clip does not set this here, so it is done by hand; a child clip that
        // skips Place counts as unused in the tests.
        CV::IClipPrivateRef(inChildClip->GetClip())->SetInUse(true);
        return CV::InterfaceRef<T>(inChildClip->GetClip());
    }
    CV::AudioClipRef PlaceAudio(const CV::MasterClipRef& inMasterClip, CV::UInt32 inGroup = 0)
    {
        // Made from the first audio clip whatever the group. The group is chosen afterwards, and
        // can bring in channels of other clips.
        const CV::AudioClipRef clip =
            Place<CV::AudioClip>(inMasterClip->CreateAudioChildClip(0, qelmediatypes::kFrameRate_Audio48000));
        inMasterClip->PlayChannelGroup(clip, inGroup);
        return clip;
    }

    // Counts after the action has run. A test that placed clips before may have to call Count
    // first to leave those messages out.
    template <class T> std::size_t CountAfter(const CV::IActionRef& inAction) // messages of one type
    {
        mProject.Execute(inAction);
        return mProject.Count<T>();
    }
    template <class T> static std::string Save(const CV::InterfaceRef<T>& inObject)
    {
        std::string text;
        // Success has a result code of its own here. A failure is reported, but the text is
        // returned nonetheless.
        EXPECT_EQ(CV::Serializer::SaveObject(CV::UlvoUnknownRef(inObject), CV::ImmutableString::CreateStatic("Project"),
                                             {}, 1, text),
                  CV::kResult_DocumentDone);
        return text;
    }
    template <class T> CV::InterfaceRef<T> LoadFast(const std::string& inText)
    {
        // This loader reads from a path, so the text goes through a file in the test's folder;
        // each call uses the same file name.
        mFolder.Write("Film.vqproj", inText);
        CV::UlvoUnknownRef object;
        CV::ProjectLoader::LoadProject(mFolder.GetPath("Film.vqproj"), {}, object);
        return CV::InterfaceRef<T>(object);
    }
    // Reads straight from the string with the Serializer, under the same element name that Save
    // writes. Tests run both loaders on one text to see that they agree.
    template <class T> static CV::InterfaceRef<T> LoadGenerally(const std::string& inText)
    {
        CV::InterfaceRef<T> object;
        CV::Serializer::LoadObject(inText, CV::ImmutableString::CreateStatic("Project"), {}, object);
        return object;
    }
    template <class T>
    static void Complete(const CV::InterfaceRef<T>& inObject,
                         CV::ProjectLoadType inLoadType = CV::kProjectLoadType_Open)
    {
        // The context lives for this one call, so nothing is shared between objects that are
        // completed one after the other.
        CV::ProjectLoadPostProcessContext context({}, {});
        CV::IProjectPassesRef(inObject)->PostProcessLoad(CV::MakeObject<TestLoadSupport>(inLoadType), context);
    }
    // "00 01" plays two channels of the first audio clip of the master clip; "--" is silent, "??" something else
    static std::string GetChannels(const CV::MasterClipRef& inMasterClip, const CV::AudioClipRef& inClip)
    {
        std::string text;
        for (const auto& channel : inClip->GetSecondaryContents()) {
            // Starts from what is known without the master clip, and is replaced if one of its
            // audio clips has the same content. Channel 1 of clip 0 reads "01". The two numbers
            // are not separated, so both should be below 10.
            std::string name = channel->GetContent() ? "??" : "--";
            for (CV::UInt32 i = 0; i < inMasterClip->GetClipCount(CV::kMediaType_Audio); ++i)
                if (inMasterClip->GetContent(CV::kMediaType_Audio, i) == channel->GetContent())
                    name = std::to_string(i) + std::to_string(channel->GetChannelIndex());
            text += text.empty() ? name : " " + name;
        }
        return text;
    }
    static std::string
    GetGroups(const CV::ClipChannelGroups& inGroups) // the same in brackets, with the channel type: "1(00 01)"
    {
        std::string text;
        for (const CV::ClipChannelGroup& group : inGroups) {
            text += std::to_string(group.mChannelType) + "(";
            for (const CV::ClipChannel& channel : group.mClipChannels) {
                // Separates channels within a group, but not the first one from the bracket.
                // Groups follow each other without a space, as in "0(00)0(10)".
                if (text.back() != '(') text += ' ';
                // A default ClipChannel marks a silent place. A stereo group of {1, 0} and a
                // default one reads "1(10 --)".
                text += channel == CV::ClipChannel()
                            ? "--"
                            : std::to_string(channel.mSourceClipIndex) + std::to_string(channel.mSourceChannelIndex);
            }
            text += ')';
        }
        return text;
    }
    static std::string GetGroups(const CV::MasterClipRef& inMasterClip)
    {
        return GetGroups(inMasterClip->GetChannelGrouping().mGroups);
    }

    // GoogleTest makes a new fixture for each test, so clips, message counts and undo history do
    // not carry over from one test to another.
    TestMediaProject mProject;
    const TestFolder mFolder;
};
