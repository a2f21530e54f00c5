/*
 * Checks what a clip or master clip reports, plays and stores when its content is a sequence and
 * not a media file. The tests share a fixture in which an inner sequence is wrapped in a master
 * clip and placed in an outer sequence, so an edit can be followed from the inner sequence through
 * the master clip to the placed clips. Small helpers fetch the placed clip, the sequence behind it
 * and its waveform. Where messages are counted after earlier edits, Pump runs before the listener
 * is made, so that the count holds only what the next edit sends.
 */
#include "TestNesting.h"
#include <CV/Clip/IAudioClip.h>
#include <CV/Sequence/SequenceFactory.h>
#include <Content/Played.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>

using namespace CV;

namespace {

// What clips and master clips ask of the contents of sequences.
class SequenceClipTest : public NestingTestBase {
protected:
    // Compares by identity: the result is the very sequence object behind the clip. The content
    // must be a sequence content, since the converted reference is followed without a check.
    static ISequenceRef GetPlayed(const IClipRef& inClip)
    {
        return ISequenceContentRef(inClip->GetContent())->GetSequence();
    }
    // Gives the clip lying in the outer sequence, not the one held by the master clip. With the
    // layout 0-2 2-4, a time of 2.0 picks the second use.
    IClipRef GetPlacedClip(const char* inTrack, double inTime = 0.0) const
    {
        return ClipTrackItemRef(mOuter.GetClip(inTrack, inTime))->GetClip();
    }
    // Returns the buffer after the request has been answered. All eight points are filled whether
    // or not there is a rendered file, so callers tell the two cases apart by IsFinished alone.
    static SN::IAudioWaveformBufferRef DrawWaveform(const IClipRef& inClip)
    {
        constexpr UInt32 kPointCount = 8;
        const SN::IAudioWaveformGeneratorRef generator(inClip);
        const SN::IAudioWaveformBufferRef buffer = generator->CreateWaveformBuffer(kPointCount, false);
        const auto gate = SN::CreateAudioWaveformGateHolder();
        generator->RequestWaveform(kTime_Zero, TickTime(1, qelmediatypes::kFrameRate_Audio48000), buffer, gate, false);
        // Without this wait the point count could be read while the request is still being worked
        // on.
        gate->WaitForGate();
        EXPECT_EQ(buffer->GetFilledPointCount(), kPointCount);
        return buffer;
    }
};

TEST_F(SequenceClipTest, AMasterClipStandsForItsSequence)
{
    const ISequenceRef inner = mInner.GetSequence();
    // Stops the test here if the count is wrong, because clips 0 and 1 are fetched next. The sound
    // comes first in this order, then the picture, as their two rates show.
    ASSERT_EQ(mMasterClip->GetClipCount(kMediaType_Any), 2u);
    EXPECT_EQ(mMasterClip->GetClip(kMediaType_Any, 0)->GetFrameRate(), inner->GetAudioFrameRate());
    EXPECT_EQ(mMasterClip->GetClip(kMediaType_Any, 1)->GetFrameRate(), inner->GetVideoFrameRate());
    EXPECT_EQ(MasterClipUtils::GetContentType(mMasterClip), kContentType_Sequence);
    EXPECT_EQ(MasterClipUtils::GetSequence(mMasterClip), inner);
    EXPECT_FALSE(MasterClipUtils::GetMedia(mMasterClip));
    EXPECT_TRUE(mMasterClip->HasDefaultChannelGroups());
    // The outer sequence holds two uses, each with a picture and a sound: 2 x 2 = 4 child clips.
    EXPECT_EQ(mMasterClip->CountChildClipsInUse(kMediaType_Any), 4u);

    mExecutor->Execute(mMasterClip->CreateSetNameAction(u"Interview"));
    EXPECT_EQ(inner->GetName(), u"Interview");
    Pump();
    Hears<MasterClipClipChangedMessage> changes(mMasterClip);
    // Only a sound clip moves, from 0-2 to 3-5, yet the video duration of the master clip becomes
    // 5 as well, because both clips last as long as the whole sequence.
    mExecutor->Execute(mInner.Move(Pick(mInner, "A1: 0-2"), 3.0));
    EXPECT_EQ(changes.Take().size(), 1u);
    EXPECT_EQ(mMasterClip->GetDuration(kMediaType_Video), Time("5"));
    // Clips already placed keep their lengths; the longer sequence only gives them more material
    // to be extended into.
    mOuter.CheckTracks("V0 A0: 0-2 2-4");
}

TEST_F(SequenceClipTest, ASequenceWithoutSoundGivesAClipOfItsPictureAlone)
{
    const ISequenceRef inner = mInner.GetSequence();
    // Created without an audio rate or channel layout, which is what leaves this sequence without
    // sound.
    const ISequenceRef mute =
        SequenceFactory::CreateSequence(u"Mute", inner->GetVideoFrameRate(), inner->GetVideoFrameRect(),
                                        inner->GetVideoPixelAspectRatio(), inner->GetFieldType());
    // No content is made for sound that does not exist, nor for the unspecific media type: a
    // sequence content is either picture or sound.
    EXPECT_FALSE(CreateSequenceContent(kMediaType_Audio, mHost, mute));
    EXPECT_FALSE(CreateSequenceContent(kMediaType_Any, mHost, inner));
    EXPECT_EQ(MasterClipFactory::CreateMasterClip(mute, {})->GetClipCount(kMediaType_Any), 1u);

    const IClipRef picture = mOuterMasterClip->GetClip(kMediaType_Video, 0);
    const IClipRef sound = mOuterMasterClip->GetClip(kMediaType_Audio, 0);
    ExpectContract("sequence != 0", [&] {
        // The sound clip cannot be pointed at a mute sequence, so the whole call breaks its
        // contract.
        mOuterMasterClip->UpdateClips({{picture, mute}, {sound, mute}}, kTime_Zero, Time("1"), true, true);
    });
    // The picture alone could have been switched, but it still plays its former sequence: the
    // refused call has not been carried out by half.
    EXPECT_EQ(GetPlayed(picture), mOuter.GetSequence());
}

TEST_F(SequenceClipTest, EveryChannelOfASequenceIsHeardInTheOuterOne)
{
    // Nests the master clip in an empty timeline, renders each audio clip found there and gathers
    // the source channels its generators read. A multiset is used so that a channel heard twice
    // fails the comparison just as a missing one does.
    const auto getHeardChannels = [](const IMasterClipRef& inMasterClip) {
        TestTimeline outer = TestTimeline::Empty();
        outer.Execute(outer.Overwrite(Nest(inMasterClip), 0.0));
        std::multiset<UInt32> heard;
        for (const ClipTrackRef& track : TrackGroupRef(GetMix(outer.GetSequence()))->GetClipTrackList()) {
            for (const ClipTrackItemRef& item : track->GetClipItems()) {
                SN::IAudioGeneratorRef clip;
                IAudioRenderableRef(item->GetClip())
                    ->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), clip);
                for (const auto& [content, channels] : SN::GetNode<SN::AudioClipNode>(clip)->mGenerators)
                    for (const auto& [clipChannel, sourceChannel] : channels) heard.insert(sourceChannel);
            }
        }
        return heard;
    };
    const ISequenceRef usual = mInner.GetSequence();
    for (const UInt32 count : {1, 3, 4, 8, 17}) {
        const ZB::AudioChannelLayout channels(count, {qelmediatypes::kAudioChannelLabel_Left});
        const TestTimeline inner(SequenceFactory::CreateSequence(
            u"Mix", usual->GetVideoFrameRate(), usual->GetVideoFrameRect(), usual->GetVideoPixelAspectRatio(),
            usual->GetFieldType(), usual->GetAudioFrameRate(), channels, mHost, {}, /*inIsOwnRoot=*/false));
        inner.GetExecutor()->Execute(inner.Overwrite(TestTimeline::NewClips(1, 2.0), 0.0));
        // The expected channels are 0 to count - 1, each once; for a count of 3 that is {0, 1, 2}.
        std::multiset<UInt32> all;
        for (UInt32 channel = 0; channel < count; ++channel) all.insert(channel);
        const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(inner.GetSequence(), mHost);
        EXPECT_EQ(getHeardChannels(masterClip), all);

        // Older documents say that there are none.
        const IProjectRef project = MakeProject();
        Add(project, project->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(masterClip)});
        // The back reference \1 ends the match at the closing tag of the same name, and [^] also
        // matches line breaks, so whole elements disappear. The opened project then has to work
        // out the channel assignments by itself.
        const std::string text =
            std::regex_replace(Save(project), std::regex("<(SecondaryContents|ClipChannelVectors)[^]*?</\\1>"), "");
        for (const Road road : kRoads) {
            const IClipProjectItemRef item(GetItems(Open(text, road)->GetRootProjectItem()).back());
            EXPECT_EQ(getHeardChannels(item->GetMasterClip()), all);
        }
    }
}

TEST_F(SequenceClipTest, ACloneHasOneCopyOfTheSequenceAndARangeCopySharesIt)
{
    const IMasterClipRef clone = mOuterMasterClip->Clone();
    // The clone gets its own copy of the sequence, and its picture and sound must both play that
    // one copy; two copies could be edited apart.
    const ISequenceRef copy = GetPlayed(clone->GetClip(kMediaType_Video, 0));
    EXPECT_NE(copy, mOuter.GetSequence());
    EXPECT_EQ(GetPlayed(clone->GetClip(kMediaType_Audio, 0)), copy);
    // The copy goes one level deep: what is nested inside the copied sequence is still the same
    // inner sequence.
    EXPECT_EQ(GetContent(copy, "A0")->GetSequence(), mInner.GetSequence());
    File(clone);
    mExecutor->Execute(mOuter.Overwrite(Nest(clone), 4.0)); // no circle: it is another sequence

    // Unlike a clone, a range copy keeps playing the original sequence and only narrows it: from 1
    // to 2 gives a duration of 1, with the renderer starting at 1.
    const IMasterClipRef range = mMasterClip->CreateRangeCopy(Time("1"), Time("2"), true, true);
    EXPECT_EQ(MasterClipUtils::GetSequence(range), mInner.GetSequence());
    EXPECT_EQ(range->GetDuration(kMediaType_Any), Time("1"));
    const SN::IAudioGeneratorRef renderer =
        Render(SequenceContentRef(MasterClipUtils::GetContent(range, kMediaType_Audio)));
    EXPECT_EQ(SN::GetNode<SN::AudioContentNode>(renderer)->mStart, Time("1"));
    File(range);
    const IProjectRef opened = Open(Save(mProject), Road::kFast);
    const IClipProjectItemRef item(GetItems(opened->GetRootProjectItem()).back());
    // After reopening, the range copy must refer to the sequence the project already has, not to a
    // second one stored with it.
    EXPECT_EQ(MasterClipUtils::GetSequence(item->GetMasterClip()), opened->FindSequence(1));
}

TEST_F(SequenceClipTest, TwoPlacedClipsOfOneSequenceMakeAMasterClipWithTheirCameras)
{
    // The camera is chosen before the master clip is made, so that there is something to carry
    // over.
    mExecutor->Execute(GetContent(mOuter.GetSequence(), "V0")->CreateSelectTrackIndexAction(1));
    const auto getChildClip = [&](const char* inTrack) {
        return IClipTrackItemRef(mOuter.GetClip(inTrack, 0.0))->GetChildClip();
    };
    const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(getChildClip("V0"), getChildClip("A0"));
    EXPECT_EQ(masterClip->GetClipCount(kMediaType_Any), 2u);
    const ISequenceContentRef picture(MasterClipUtils::GetContent(masterClip, kMediaType_Video));
    EXPECT_EQ(picture->GetSequence(), mInner.GetSequence());
    // Undo sets the camera of the placed clip back. The new master clip still has camera 1, which
    // shows that it holds its own content and does not share that of the placed clip.
    mExecutor->Undo();
    EXPECT_EQ(picture->GetSelectedTrackIndex(), 1);
}

TEST_F(SequenceClipTest, PlacedClipsFollowTheirMasterClipToAnotherSequenceAndHearThatOne)
{
    const TestTimeline other = Make("V0 A0: 0-3");
    File(MasterClipFactory::CreateMasterClip(other.GetSequence(), mHost));
    const UTF16String previewID = GetMix(mOuter.GetSequence())->GetPreviewID();
    std::map<IClipRef, UlvoUnknownRef> targets;
    // Both the sound and the picture clip of the master clip get the same new sequence.
    for (const UInt32 index : {0, 1}) targets[mMasterClip->GetClip(kMediaType_Any, index)] = other.GetSequence();
    mMasterClip->UpdateClips(targets, kTime_Zero, Time("3"), /*inKeepVideo=*/true, /*inKeepAudio=*/true);
    // Looks at the second use, at 2.0, to show that the change reaches clips beyond the first.
    for (const char* const track : {"V0", "A0"}) EXPECT_EQ(GetPlayed(GetPlacedClip(track, 2.0)), other.GetSequence());
    EXPECT_NE(GetMix(mOuter.GetSequence())->GetPreviewID(), previewID);

    Pump();
    Hears<SequenceChangedMessage> changes(mOuter.GetSequence());
    mExecutor->Execute(mInner.Razor(1.0));
    // The former sequence is no longer listened to, so an edit there says nothing to the outer
    // one, while an edit in the new one is heard exactly once.
    EXPECT_EQ(changes.Take().size(), 0u);
    mExecutor->Execute(other.Razor(1.0));
    EXPECT_EQ(changes.Take().size(), 1u);
}

TEST_F(SequenceClipTest, ARenderedSceneIsSeenAndHeardFromItsFile)
{
    const IMediaRef file = Media::CreateFromMediaInfo(TestMediaInfo::CreateFilm(50), {}, {}, {});
    mMasterClip->UpdateClipsFromMedia({file}, qelmediatypes::kTimeDisplay_25Timecode,
                                      qelmediatypes::kFrameRate_VideoPAL, qelmediatypes::kFrameRate_Audio48000,
                                      /*inAlignByTimecode=*/false);
    EXPECT_EQ(GetPlayedMedia(GetPlacedClip("V0")->GetContent()), file);
    SInt32 channel = 0;
    // The sound is looked up through the assignment of a single channel, because the main content
    // alone would not show what that channel plays.
    EXPECT_EQ(GetPlayedMedia(IAudioClipRef(GetPlacedClip("A0"))->GetSecondaryAssignment(0, channel)), file);
}

TEST_F(SequenceClipTest, AReplacedContentIsPlayedOnAllChannelsAndItsSequenceIsHeard)
{
    const TestTimeline other = Make("A0: 0-3");
    const IClipRef clip = GetPlacedClip("A0");
    // Replaces the content of the first placed clip only. The second one still plays the inner
    // sequence, which is why that sequence keeps exactly one use below.
    IClipPrivateRef(clip)->ReplaceContent(CreateSequenceContent(kMediaType_Audio, mHost, other.GetSequence()));
    const SequenceSourceMap sources = Collect(mOuter.GetSequence());
    EXPECT_TRUE(sources.contains(other.GetSequence()));
    EXPECT_EQ(sources.at(mInner.GetSequence()).size(), 1u);
    EXPECT_EQ(IAudioClipRef(clip)->CalculatePeakAmplitude({}), 1.0f);

    Pump();
    Hears<ClipChangedMessage> changes(clip);
    // The clip must listen to the sequence of its new content from now on.
    mExecutor->Execute(other.Razor(1.0));
    EXPECT_EQ(changes.Take().size(), 1u);
}

TEST_F(SequenceClipTest, TheWaveformComesFromTheRenderedFileOfTheMixOrOfTheCamera)
{
    // Without a file the buffer is finished at once, and flat.
    const IClipRef clip = GetPlacedClip("A0");
    EXPECT_TRUE(DrawWaveform(clip)->IsFinished());
    BuildFiles();
    // Now there is a file to read, so the buffer is still being filled in when the request
    // returns.
    EXPECT_FALSE(DrawWaveform(clip)->IsFinished());

    mExecutor->Execute(GetContent(mOuter.GetSequence(), "A0")->CreateSetIsMulticamAction(true));
    // The file of the whole mix does not fit a single camera, and no camera file has been rendered
    // yet, so the waveform is flat again.
    EXPECT_TRUE(DrawWaveform(clip)->IsFinished());
    const IProjectRef opened = Open(Save(mProject), Road::kFast, kProjectLoadType_Open, mHost);
    const ISequenceRef outer = opened->FindSequence(2);
    GetMix(outer)->BuildSourceFiles(kSourceFiles_All, Collect(outer), {});
    const IClipRef cameras = ClipTrackItemRef(TestTimeline(outer).GetClip("A0", 0.0))->GetClip();
    // Cameras 0 and 1 have rendered files. The indexes -1 and 2 lie just outside and must give the
    // finished, flat buffer.
    for (const SInt32 camera : {-1, 0, 1, 2}) {
        IExecutorRef(opened)->Execute(GetContent(outer, "A0")->CreateSelectTrackIndexAction(camera));
        EXPECT_EQ(DrawWaveform(cameras)->IsFinished(), camera != 0 && camera != 1) << camera;
    }
}

}
