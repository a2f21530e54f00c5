/*
 * Pins down what MasterClipFactory makes of opened media, offline media and child clips, mostly by
 * reading the logging info of the master clip it returns. The tests build their input with the
 * helpers of MasterClipTest, hand it to the factory and compare names, timecode format, capture
 * mode and clip counts. Input that can't be combined gives an empty ref or a clip with fewer
 * parts, while having no input at all throws.
 */
#include "TestMasterClips.h"
#include <CV/Media/MediaFactory.h>
#include <Clip/ChildClip.h>

using namespace CV;
using namespace qelmediatypes;

namespace {

constexpr auto kMono = ZB::kAudioChannelType_Mono, kStereo = ZB::kAudioChannelType_Stereo;
using MasterClipFactoryTest = MasterClipTest;

TEST_F(MasterClipFactoryTest, DescribesTheMediaInTheLog)
{
    // The given time display yields where it doesn't fit the media: 24 becomes 25 for PAL video,
    // and sound without video is counted in samples though 25 was given. At 15 frames per second a
    // given 30 is kept, but Frames turns into 29.97 drop. Capture mode 3 goes with video and
    // audio, 2 with video alone and 1 with audio alone.
    const struct {
        FrameRate mVideoRate; // zero: no video
        bool mHasPulldown;
        TimeDisplay mGiven, mTimeDisplay;
        SInt32 mCaptureMode;
        ZB::AudioChannelType mAudio;
    } cases[] = {
        {kFrameRate_VideoPAL, false, kTimeDisplay_24Timecode, kTimeDisplay_25Timecode, 3, kStereo},
        {kFrameRate_VideoNTSC, false, kTimeDisplay_2997DropTimecode, kTimeDisplay_2997NonDropTimecode, 2,
         ZB::kAudioChannelType_None}, // the file decides
        {kFrameRate_Video15, false, kTimeDisplay_30Timecode, kTimeDisplay_30Timecode, 2, ZB::kAudioChannelType_None},
        {kFrameRate_Video15, false, kTimeDisplay_Frames, kTimeDisplay_2997DropTimecode, 2, ZB::kAudioChannelType_None},
        {kFrameRate_Zero, false, kTimeDisplay_25Timecode, kTimeDisplay_AudioSamplesTimecode, 1, kMono},
    };
    for (const auto& each : cases) {
        const bool hasVideo = each.mVideoRate != kFrameRate_Zero;
        const auto file = MakeFile(
            hasVideo ? 100 : 0, each.mAudio == ZB::kAudioChannelType_None ? ChannelTypes() : ChannelTypes{each.mAudio});
        if (hasVideo) file->mVideo[0] = MakeObject<TestVideoSource>(250, each.mVideoRate);
        file->mStart = Seconds(3600);
        file->mTapeName = u"Tape 7";
        const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(Open(file), each.mGiven);
        const IClipLoggingInfoRef log = masterClip->GetLoggingInfo();
        EXPECT_EQ(log->GetTimecodeFormat(), each.mTimeDisplay);
        EXPECT_EQ(log->GetMediaFrameRate(), hasVideo ? each.mVideoRate : kFrameRate_Audio48000);
        EXPECT_EQ(log->GetCaptureMode(), each.mCaptureMode);
        EXPECT_EQ(log->GetMediaInPoint(), Seconds(3600));
        EXPECT_TRUE(log->GetTapeName() == u"Tape 7" && log->GetClipName() == u"Beach" &&
                    masterClip->GetName() == u"Beach");
    }
    // A still has no start time to log, so its in point is invalid rather than zero.
    EXPECT_EQ(Import(MakeStill())->GetLoggingInfo()->GetMediaInPoint(), kTime_Invalid);
}

TEST_F(MasterClipFactoryTest, OfflineClipsKeepWhatTheUserTyped)
{
    MediaFactory::OfflineMediaInfo description;
    VideoStreamInfo& video = description.mVideoStreams.emplace_back();
    video.mFrameRate = kFrameRate_VideoPAL;
    video.mDuration = Seconds(10);
    // An empty media title lets the typed clip name through, while a title replaces both the
    // clip's name and the one in the log. The 25 passed to the factory loses to the 24 already in
    // the log. The clip keeps the very log it was handed, so the checks on log see what the
    // factory changed.
    const auto create = [&](const UTF16String& inTitle) {
        description.mTitle = inTitle;
        IMediaRef media;
        EXPECT_EQ(MediaFactory::CreateOfflineMedia(description, kMediaOffline_UserRequest, media), 0);
        const IClipLoggingInfoRef log = ImportFilm()->GetLoggingInfo();
        log->SetClipName(u"Typed");
        log->SetTimecodeFormat(kTimeDisplay_24Timecode);
        const IMasterClipRef masterClip = MasterClipFactory::CreateOfflineClip({media}, kTimeDisplay_25Timecode, log);
        EXPECT_EQ(MasterClipRef(masterClip)->GetLoggingInfoInternal(), log);
        EXPECT_EQ(log->GetTimecodeFormat(), kTimeDisplay_24Timecode);
        EXPECT_EQ(log->GetClipName(), masterClip->GetName());
        return masterClip->GetName();
    };
    EXPECT_EQ(create({}), u"Typed");
    EXPECT_EQ(create(u"Title"), u"Title");
}

TEST_F(MasterClipFactoryTest, RefusesWhatMakesNoClip)
{
    TestReports reports;
    // Media of two separate files don't make one master clip, which is answered with an empty ref.
    // The two calls after it have nothing to build from and throw instead.
    EXPECT_FALSE(MasterClipFactory::CreateMasterClip({Open(MakeFile(1, {}))[0], Open(MakeFile(1, {}))[0]},
                                                     kTimeDisplay_25Timecode));
    EXPECT_ANY_THROW(MasterClipFactory::CreateMasterClip(std::vector<IMediaRef>(), kTimeDisplay_25Timecode));
    EXPECT_ANY_THROW(MasterClipFactory::CreateMasterClip(IChildClipRef(), IChildClipRef()));
}

TEST_F(MasterClipFactoryTest, JoinsTheClipsOfTwoChildClips)
{
    const MasterClipRef source = ImportFilm(), other = ImportFilm();
    const IClipLoggingInfoRef log = source->GetLoggingInfo();
    log->SetScene(u"12");
    // Puts the changed log back into the source, which is where the joined clip's scene comes
    // from.
    source->SetLoggingInfoInternal(log);
    const IChildClipRef video = source->CreateVideoChildClip(0),
                        audio = source->CreateAudioChildClip(0, kFrameRate_Audio48000);
    const MasterClipRef joined(MasterClipFactory::CreateMasterClip(video, audio));
    EXPECT_EQ(joined->GetClipCount(kMediaType_Any), 2u);
    // Its own content, not the source's.
    EXPECT_EQ(GetChannels(joined, AudioClipRef(joined->GetClip(kMediaType_Audio, 0))), "00 01");
    EXPECT_EQ(joined->GetLoggingInfo()->GetScene(), u"12");
    EXPECT_TRUE(MasterClipFactory::CreateMasterClip(source->CreateVideoChildClip(0)->CreateCopyQuietly(), {})
                    ->GetLoggingInfo());
    TestReports reports;
    // The audio belongs to another master clip than the video, so the pair isn't joined and one
    // clip is left.
    EXPECT_EQ(MasterClipFactory::CreateMasterClip(video, other->CreateAudioChildClip(0, kFrameRate_Audio48000))
                  ->GetClipCount(kMediaType_Any),
              1u);
}

}
