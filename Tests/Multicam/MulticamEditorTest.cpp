/*
 * Tests the multicam editor, which plays a sequence while cameras are switched. Picture switches
 * are observed through a cut list factory that writes down what the editor asks for, sound
 * switches through the selected track of the contents on A0. A round of sound switches changes
 * those contents directly, without an edit, and ends with PrepareForCameraEdits or the release of
 * the editor, which puts the chosen cameras back. The tests also cover what saves, copies, edits,
 * preview IDs and other threads see during such a round.
 */
#include <CV/Multicam/IMulticamEditor.h>
#include <Nesting/TestNesting.h>
#include <Track/TestCutlistFactory.h>
#include <Video/VideoSegmentsImpl.h>
#include <thread>

using namespace CV;

namespace {

// Stands in for the real factory and keeps the last request as text. Camera 1 from 0 and camera 0
// from 8 become "0>1 8>0 playing".
struct MulticamCutlistFactory : TestCutlistFactory {
    Result CreateMulticamCutlist(Unknown& ioCache, Unknown, Unknown inClipTrack,
                                 const std::map<TickTime, SInt32>& inCameraSwitches, bool inDoubleWidth,
                                 bool inRecording, ZB::IRenderableCutlistRef& outCutlist) override
    {
        mRequest.clear();
        for (const auto& [time, camera] : inCameraSwitches)
            mRequest += TimelineLayout::ToText(time) + '>' + std::to_string(camera) + ' ';
        mRequest += inRecording ? "recording" : "playing";
        if (inDoubleWidth) mRequest += " wide";
        // Has to be read before the next line fills the cache with the new cut list.
        mHadCache = bool(ioCache);
        ioCache = outCutlist = MakeWhole(inClipTrack);
        // The cut list is handed out even when this is a failure, so a caller has to look at the
        // result.
        return mMulticamResult;
    }
    std::string mRequest;
    bool mHadCache = false;
    Result mMulticamResult = kResult_Success;
};

// The outer sequence has multicam clips from 0 to 2, 2 to 4 and 8 to 10, with the cameras 1, 1 and 0, and a plain
// nested clip from 4 to 6.
class MulticamEditorTest : public NestingTestBase {
protected:
    MulticamEditorTest()
    {
        // The factory is global. It is installed before the editor is made and taken out again by
        // the destructor.
        ZB::SetCutlistFactory(mFactory);
        for (const double start : {4.0, 8.0}) mExecutor->Execute(mOuter.Overwrite(Nest(mMasterClip), start));
        for (const char* const track : {"V0", "A0"}) {
            // The clip at 4 is left out and so stays a plain nested clip.
            for (const auto& [start, camera] : {std::pair(0.0, 1), {2.0, 1}, {8.0, 0}}) {
                const SequenceContentRef content = GetContent(mOuter.GetSequence(), track, start);
                mExecutor->Execute(content->CreateSetIsMulticamAction(true));
                mExecutor->Execute(content->CreateSelectTrackIndexAction(camera));
            }
        }
        // Made last, because a new editor takes its first switches from the cameras set above.
        mEditor = MakeEditor(0, 0);
    }
    ~MulticamEditorTest() override { ZB::SetCutlistFactory({}); }

    IMulticamEditorRef MakeEditor(UInt32 inVideoTrack, UInt32 inAudioTrack, bool inDoubleWidth = false) const
    {
        return MulticamEditorFactory::CreateMulticamEditor(mOuter.GetSequence(), {}, {}, inVideoTrack, inAudioTrack,
                                                           inDoubleWidth);
    }
    static ZB::IRenderableCutlistRef GetCutlist(const UlvoUnknownRef& inProvider)
    {
        ZB::IRenderableCutlistRef cutlist;
        ZB::IRenderableCutlistProviderRef(inProvider)->GetRenderableCutlist(cutlist, /*inCreate=*/true);
        return cutlist;
    }
    // Asking for the cut list is what makes the editor call the factory. If the editor still has a
    // valid one, no call is made and the text of the previous request stands.
    std::string GetSwitches() const
    {
        GetCutlist(mEditor);
        return mFactory->mRequest;
    }
    // Gives one digit for each clip on A0, at 0, 2, 4 and 8. The untouched sequence gives "1100",
    // where the third digit belongs to the plain nested clip.
    std::string GetAudioCameras() const
    {
        std::string cameras;
        for (const double start : {0.0, 2.0, 4.0, 8.0})
            cameras += std::to_string(GetContent(mOuter.GetSequence(), "A0", start)->GetSelectedTrackIndex());
        return cameras;
    }

    // True starts a multicam range and false ends it. The clips from 0 to 2 and from 2 to 4 touch
    // and form one range.
    const InterfaceRef<MulticamCutlistFactory> mFactory = MakeObject<MulticamCutlistFactory>();
    const std::map<TickTime, bool> mRanges{
        {Time("0"), true}, {Time("4"), false}, {Time("8"), true}, {Time("10"), false}};
    IMulticamEditorRef mEditor;
};

TEST_F(MulticamEditorTest, StartsWithTheFormatTheRunsAndTheCamerasOfTheSequence)
{
    const ISequenceRef sequence = mOuter.GetSequence();
    // The entry at 5 must be gone afterwards, which shows that the map is replaced and not added
    // to.
    std::map<TickTime, bool> ranges{{Time("5"), true}};
    mEditor->GetMulticamRanges(ranges);
    EXPECT_EQ(ranges, mRanges);
    // The clip at 2 has the same camera as the one before it, so it adds no switch.
    EXPECT_EQ(GetSwitches(), "0>1 8>0 playing");
    EXPECT_EQ(mEditor->GetEnd(), Time("10"));

    mExecutor->Execute(sequence->CreateSetVideoFrameRectAction({0, 0, 1920, 1080}));
    mExecutor->Execute(sequence->CreateSetFieldTypeAction(qelmediatypes::kFieldType_UpperFirst));
    // The editor was made before these two edits and still reports the new size, so it follows the
    // sequence.
    EXPECT_EQ(mEditor->GetFrameRect(), ParamRect(0, 0, 1920, 1080));
    mEditor = MakeEditor(0, 0, /*inDoubleWidth=*/true);
    const IVideoSegmentsRef picture(mEditor);
    // Double width turns 1920 into 3840 and leaves the height alone. The picture is progressive
    // although the sequence is now upper field first.
    EXPECT_EQ(picture->GetFrameRect(), ParamRect(0, 0, 3840, 1080));
    EXPECT_EQ(picture->GetFieldType(), qelmediatypes::kFieldType_Progressive);
    EXPECT_EQ(picture->GetFrameRate(), sequence->GetVideoFrameRate());
    EXPECT_EQ(picture->GetPixelAspectRatio(), sequence->GetVideoPixelAspectRatio());
    EXPECT_EQ(GetSwitches(), "0>1 8>0 playing wide");
}

TEST_F(MulticamEditorTest, KeepsItsCutListUntilASwitchAndFallsBackToThatOfTheSequence)
{
    const ZB::IRenderableCutlistRef first = GetCutlist(mEditor);
    EXPECT_EQ(GetCutlist(mEditor), first);
    mEditor->SelectVideoTrack(Time("1"), 0);
    // Camera 0 is already running since 1, so this adds no switch. For the same reason the one to
    // 0 at 8 drops out of the request below.
    mEditor->SelectVideoTrack(Time("3"), 0);
    EXPECT_NE(GetCutlist(mEditor), first);
    EXPECT_EQ(mFactory->mRequest, "0>1 1>0 playing");
    EXPECT_TRUE(mFactory->mHadCache);

    mFactory->mMulticamResult = Ulvo::kResult_Failure;
    mEditor->SelectVideoTrack(Time("2"), 1);
    // The factory still hands out a cut list along with the failure, but the editor has to ignore
    // it and give that of the sequence.
    EXPECT_EQ(GetCutlist(mEditor), GetCutlist(mOuter.GetSequence()));
}

TEST_F(MulticamEditorTest, RecordingReplacesOnlyTheSwitchesThatItPassesOver)
{
    mEditor->SelectVideoTrack(Time("3"), 2);
    // Recording is not on, so stopping it does nothing and camera 7 appears nowhere.
    mEditor->EnableRecord(Time("5"), 7, /*inEnable=*/false);
    EXPECT_EQ(GetSwitches(), "0>1 3>2 8>0 playing");

    mEditor->EnableRecord(Time("1"), 4, /*inEnable=*/true);
    // While recording, the switches still ahead, at 3 and at 8, are left out of the request.
    EXPECT_EQ(GetSwitches(), "0>1 1>4 recording");
    // Enabling once more during a recording counts as a switch to camera 5 at 2.
    mEditor->EnableRecord(Time("2"), 5, /*inEnable=*/true);
    mEditor->SelectVideoTrack(Time("4"), 6);
    mEditor->EnableRecord(Time("5"), 7, /*inEnable=*/false);
    // The recording ran from 1 to 5 and replaced the switch at 3. Camera 2, which that switch had
    // started, would have been running at 5, so it comes back there. The switch at 8 was not
    // reached and stays.
    EXPECT_EQ(GetSwitches(), "0>1 1>4 2>5 4>6 5>2 8>0 playing");

    // A recording that ends where it starts passes over nothing, so camera 3 leaves no trace.
    mEditor->EnableRecord(Time("0"), 3, /*inEnable=*/true);
    mEditor->EnableRecord(Time("0"), 3, /*inEnable=*/false);
    EXPECT_EQ(GetSwitches(), "0>1 1>4 2>5 4>6 5>2 8>0 playing");
}

TEST_F(MulticamEditorTest, TheSoundFollowsAtOnceWithoutAnEditAndEveryRoundIsTakenBack)
{
    const SN::IAudioGeneratorRef playing = Render(GetContent(mOuter.GetSequence(), "A0", 8.0));
    const std::string before = Save(mProject);
    const UInt32 changeIndex = mExecutor->GetChangeIndex();
    // Delivers the messages of the setup first, so that those heard below can only come from the
    // rounds.
    Pump();
    Hears<SequenceChangedMessage> changes(mOuter.GetSequence());
    for (int round = 0; round < 2; ++round) {
        mEditor->SelectAudioTrack(Time("3"), 2);
        mEditor->SelectAudioTrack(Time("4"), 3);
        // The switch at 3 changes the whole clip from 2 to 4. The one at 4 falls on the plain
        // nested clip, leaves it at 0 and reaches the multicam clip at 8.
        EXPECT_EQ(GetAudioCameras(), "1203");
        // The renderer was made before the switch and sees the new camera without being made
        // again.
        EXPECT_EQ(*SN::GetNode<SN::AudioContentMulticamNode>(playing)->mSelectedTrackIndex, 3);
        EXPECT_TRUE(Save(mProject) == before);
        mEditor->PrepareForCameraEdits();
        EXPECT_TRUE(Save(mProject) == before);
    }
    EXPECT_EQ(changes.Take().size(), 0u);
    EXPECT_EQ(mExecutor->GetChangeIndex(), changeIndex);
}

TEST_F(MulticamEditorTest, APreviewIDAskedForDuringARoundDoesNotKeepThePassingCamera)
{
    const IAudioRenderableRef mix = GetMix(mOuter.GetSequence());
    const UTF16String before = mix->GetPreviewID();
    // Shows first that the ID depends on the camera at all. Without this the last comparison would
    // prove nothing.
    mExecutor->Execute(GetContent(mOuter.GetSequence(), "A0", 8.0)->CreateSelectTrackIndexAction(1));
    EXPECT_NE(mix->GetPreviewID(), before);
    mExecutor->Undo();

    mEditor->SelectAudioTrack(Time("8"), 1);
    // The result is not needed. The call gives the mix a chance to keep an ID made with the
    // passing camera.
    mix->GetPreviewID();
    mEditor->PrepareForCameraEdits();
    EXPECT_EQ(mix->GetPreviewID(), before);
}

TEST_F(MulticamEditorTest, ThePreviewIDNamesTheCameraThatIsHeardAlsoAfterAChangeDuringARound)
{
    const IAudioRenderableRef mix = GetMix(mOuter.GetSequence());
    const UTF16String before = mix->GetPreviewID();
    mEditor->SelectAudioTrack(Time("8"), 1);
    EXPECT_NE(mix->GetPreviewID(), before);
    // The edit is undone at once, so the inner sequence is as before. What it leaves is an ID that
    // must be worked out again in the middle of a round.
    mExecutor->Execute(mInner.Razor(1.0));
    mExecutor->Undo();
    mix->GetPreviewID();
    mEditor->PrepareForCameraEdits();
    EXPECT_EQ(mix->GetPreviewID(), before);
}

TEST_F(MulticamEditorTest, SwitchesBecomeEditsThatALaterRoundLeavesAlone)
{
    mEditor->SelectVideoTrack(Time("1"), 0);
    mEditor->SelectAudioTrack(Time("1"), 0);
    mEditor->PrepareForCameraEdits();
    mExecutor->Execute(mOuter.Razor(1.0));
    for (const char* const track : {"V0", "A0"})
        mExecutor->Execute(GetContent(mOuter.GetSequence(), track, 1.0)->CreateSelectTrackIndexAction(0));

    // Starts another round on top of the real edits. Releasing the old editor in the next line
    // ends it, and must restore the edited cameras and not those from before the edits.
    mEditor->SelectAudioTrack(kTime_Zero, 5);
    mEditor = MakeEditor(0, 0);
    EXPECT_EQ(GetSwitches(), "0>1 1>0 2>1 8>0 playing");
    EXPECT_EQ(GetAudioCameras(), "1100");
    EXPECT_EQ(GetContent(mOuter.GetSequence(), "A0", 1.0)->GetSelectedTrackIndex(), 0);
}

TEST_F(MulticamEditorTest, EditsAndCopiesDuringARoundHaveTheChosenCameras)
{
    mEditor->SelectAudioTrack(kTime_Zero, 5);
    const ISequenceRef copy = mOuter.GetSequence()->Clone();
    // The copy has camera 1, which was chosen by an edit, and not the passing camera 5.
    EXPECT_EQ(GetContent(copy, "A0", 0.0)->GetSelectedTrackIndex(), 1);

    mExecutor->Execute(mOuter.Razor(1.0));
    const SequenceContentRef half = GetContent(mOuter.GetSequence(), "A0", 1.0);
    mExecutor->Execute(half->CreateSelectTrackIndexAction(0));
    // Ending the round must not write over the camera that an edit has given to this half in the
    // meantime.
    mEditor->PrepareForCameraEdits();
    EXPECT_EQ(half->GetSelectedTrackIndex(), 0);
    EXPECT_EQ(GetAudioCameras(), "1100");
    mExecutor->Undo();
    // Undo leads back to 1 and not to 5, so the edit did not record the passing camera as the old
    // value.
    EXPECT_EQ(half->GetSelectedTrackIndex(), 1);
}

TEST_F(MulticamEditorTest, ASaveDuringARoundKeepsTheRenderedSoundOfTheChosenCameras)
{
    const TestTimeline trailer = Make("V0 A0:");
    File(MasterClipFactory::CreateMasterClip(trailer.GetSequence(), mHost));
    mExecutor->Execute(trailer.Overwrite(Nest(mOuterMasterClip), 0.0));
    GetMix(trailer.GetSequence())->BuildSourceFiles(kSourceFiles_All, Collect(trailer.GetSequence()), {});
    const std::string before = Save(mProject);
    // Makes sure that previews are saved at all, or the comparison below could not notice a lost
    // one.
    ASSERT_NE(before.find("<AudioPreview "), std::string::npos);
    mEditor->SelectAudioTrack(Time("8"), 1);
    EXPECT_TRUE(Save(mProject) == before);
}

// A file is rendered under the model lock, by a renderer that follows the camera at once.
TEST_F(MulticamEditorTest, TheCameraDoesNotChangeWhileAFileIsRendered)
{
    const SequenceContentRef content = GetContent(mOuter.GetSequence(), "A0", 0.0);
    std::atomic<int> filesToRender{20};
    // Holds the lock for a millisecond and reads the camera at both ends. A switch that did not
    // wait for the lock would show up as a difference.
    std::jthread renderer([&] {
        for (; filesToRender > 0; --filesToRender) {
            const Ulvo::CriticalSectionLock lock(GetCorvelLock());
            const SInt32 camera = content->GetSelectedTrackIndex();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            EXPECT_EQ(content->GetSelectedTrackIndex(), camera);
        }
    });
    // Switches between cameras 0 and 1 until the other thread has counted down to zero.
    for (SInt32 camera = 0; filesToRender > 0; camera = 1 - camera) mEditor->SelectAudioTrack(kTime_Zero, camera);
}

TEST_F(MulticamEditorTest, ReleasingItTakesTheSoundBackAlsoWhenItsTrackHasGone)
{
    mEditor->SelectAudioTrack(kTime_Zero, 2);
    mExecutor->Execute(mOuter.GetSequence()->GetTrackGroup(kMediaType_Audio)->CreateRemoveClipTrackAction(0));
    EXPECT_THROW(mEditor->SelectAudioTrack(kTime_Zero, 3), exInvalidTrackIndex);
    // Released while the track is still removed, so the camera has to be put back on contents that
    // are no longer in the sequence. Undo then returns them to it.
    mEditor.Clear();
    mExecutor->Undo();
    EXPECT_EQ(GetAudioCameras(), "1100");
}

TEST_F(MulticamEditorTest, PlaysTheSoundOfTheSequenceOrWithoutAnAudioTrackSilence)
{
    const IAudioRenderableRef mix = GetMix(mOuter.GetSequence());
    EXPECT_EQ(IAudioRenderableRef(mEditor)->GetPreviewID(), mix->GetPreviewID());

    // Without an audio track a switch is accepted but changes no content. The editor still offers
    // sound with the layout of the mix, but with no sources.
    mEditor = MakeEditor(0, kMulticam_NoAudioTrack);
    mEditor->SelectAudioTrack(kTime_Zero, 2);
    EXPECT_EQ(GetAudioCameras(), "1100");
    const IAudioRenderableRef silence(mEditor);
    EXPECT_EQ(silence->GetAudioChannelLayout(), mix->GetAudioChannelLayout());
    SequenceSourceMap sources;
    silence->CollectSequenceSources(sources);
    EXPECT_TRUE(sources.empty());
    SN::IAudioGeneratorRef renderer;
    EXPECT_EQ(silence->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), renderer), kResult_Success);
}

TEST_F(MulticamEditorTest, RefusesTracksThatAreNotThere)
{
    EXPECT_THROW(MakeEditor(1, 0), exInvalidTrackIndex);
    EXPECT_THROW(MakeEditor(0, 1), exInvalidTrackIndex);
    ExpectContract("inSequence != NULL", [] { MulticamEditorFactory::CreateMulticamEditor({}, {}, {}, 0, 0, false); });
}

// One thread throws the segments away and has them built again while the other reads the ranges. A
// reader must not meet a half-filled map. The thread is joined when the test ends, before the
// fixture lets go of the editor.
TEST_F(MulticamEditorTest, TheRangesAreWholeWhileARendererHasThemMadeAnew)
{
    constexpr int kRoundCount = 200;
    const std::jthread renderer([&] {
        for (int round = 0; round < kRoundCount; ++round) {
            dynamic_cast<VideoSegmentsImpl&>(*mEditor.Get()).InvalidateAll();
            GetCutlist(mEditor);
        }
    });
    for (int round = 0; round < kRoundCount; ++round) {
        std::map<TickTime, bool> ranges;
        mEditor->GetMulticamRanges(ranges);
        ASSERT_EQ(ranges, mRanges);
    }
}

}
