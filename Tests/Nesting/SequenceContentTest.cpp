/*
 * Checks that a sequence nested as the content of clips stays in step with its source: edits
 * inside it reach the duration, messages, picture and preview ID of the outer sequence, and its
 * rendered sound is reused, dropped or rendered again to match. A typical test edits the inner
 * sequence, looks at the outer one and undoes the edit to see the former state return. The preview
 * ID acts as a fingerprint of the sound, so comparing two of them tells whether a file rendered
 * earlier may still be played. Other tests save the project to text, sometimes alter that text
 * with regular expressions, and open it again by the different roads. The last ones let several
 * threads ask for the shared shim and the preview ID at once.
 */
#include "TestNesting.h"
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Clip/IAudioClip.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Sequence/TrackFactory.h>
#include <Clip/Clip.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Content/AudioSequenceShim.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/UnannouncedSound.h>
#include <FileCache/OwnFiles.h>
#include <Track/TestCutlistFactory.h>
#include <Zephyrbase/Control.h>
#include <array>
#include <latch>
#include <regex>
#include <thread>

using namespace CV;

namespace {

using SequenceContentTest = NestingTestBase;

TEST_F(SequenceContentTest, AChangeInsideReachesTheOuterSequenceAndItsDurationOnlyGrows)
{
    const SequenceContentRef picture = GetContent(mOuter.GetSequence(), "V0"),
                             sound = GetContent(mOuter.GetSequence(), "A0");
    // Picture and sound are listened to separately, because an edit that touches only sound must
    // not disturb the picture.
    Hears<ContentChangedMessage> pictureChanges(picture), soundChanges(sound);
    Hears<SequenceChangedMessage> outerChanges(mOuter.GetSequence());
    const UTF16String previewID = GetMix(mOuter.GetSequence())->GetPreviewID();

    // The inner picture still lasts until 2, so removing this sound changes no duration and the
    // picture content stays silent.
    mExecutor->Execute(mInner.Remove(Pick(mInner, "A1: 0-2")));
    EXPECT_EQ(pictureChanges.Take().size(), 0u);
    EXPECT_EQ(soundChanges.Take().size(), 1u);
    EXPECT_EQ(outerChanges.Take().size(), 1u);
    mExecutor->Undo();

    mExecutor->Execute(mInner.Move(Pick(mInner, "A1: 0-2"), 3.0));
    EXPECT_EQ(pictureChanges.Take().size(), 1u); // the picture lasts longer too
    EXPECT_NE(GetMix(mOuter.GetSequence())->GetPreviewID(), previewID);
    mExecutor->Undo();
    // The ID depends on the state and not on the number of edits, so undo brings back the old one
    // and with it whatever was rendered under it.
    EXPECT_EQ(GetMix(mOuter.GetSequence())->GetPreviewID(), previewID);
    for (const SequenceContentRef& content : {picture, sound}) {
        // The move to 3-5 had stretched the content to 5. Undo does not shrink that, while the
        // current duration follows the sequence back to 2.
        EXPECT_EQ(content->GetDuration(), Time("5"));
        EXPECT_EQ(content->GetCurrentDuration(), Time("2"));
    }
    EXPECT_EQ(IVideoSegmentsRef(picture)->GetFrameRect(), mInner.GetSequence()->GetVideoFrameRect());
    // The ratio is that of the inner rate to the asked one: 48000 / 96000 = 0.5.
    EXPECT_EQ(sound->GetRateRatio(qelmediatypes::kFrameRate_Audio96000), 0.5);
}

TEST_F(SequenceContentTest, ThePreviewIDOfTheOuterSoundFollowsTheLengthAndTheMixTracksOfTheInner)
{
    const IAudioTrackGroupRef mixer(GetMix(mInner.GetSequence()));
    // Track A1 is routed through a submix, so that removing the submix below alters the path of a
    // sound that is really there.
    SequenceTestUtils::AddSubMixTracks(mixer, 1, qelmediatypes::kFrameRate_Audio48000, ZB::kAudioChannelType_Stereo);
    mExecutor->Execute(mixer->CreateAssignAudioTrackAction(IAudioTrackRef(mInner.GetTrack("A1")),
                                                           mixer->GetSubMixTrack(0)->GetTrackID()));
    // All three edits are created before the first one is executed, then applied one after another
    // without undo, so the checks build up.
    for (const IActionRef& edit : {mInner.Move(Pick(mInner, "V0: 0-2"), 3.0), mixer->CreateRemoveSubMixTrackAction(0),
                                   ITrackRef(mixer->GetMasterTrack())->CreateSetMutedAction(true)}) {
        // Asks for the ID before the edit, so that an already computed value exists which the edit
        // has to outdate.
        GetMix(mOuter.GetSequence())->GetPreviewID();
        mExecutor->Execute(edit);
        const IProjectRef opened = Open(Save(mProject), Road::kFast);
        // The reopened project has to compute its ID from nothing. If the two differ, the edited
        // sequence has missed a change or mixed in something that is not saved.
        EXPECT_EQ(GetMix(mOuter.GetSequence())->GetPreviewID(), GetMix(opened->FindSequence(2))->GetPreviewID());
    }
}

TEST_F(SequenceContentTest, UndoKeepsThePicturesOfARemappedClipWhoseSequenceHasGrown)
{
    const ClipRef clip(ClipTrackItemRef(mOuter.GetClip("V0", 0.0))->GetClip());
    const IComponentParamRef curve = clip->GetTimeRemapping()->GetSpeedParam();
    const TickTime end = Time("2");
    // Drags the last speed keyframe from 2 to 4, which turns the clip into a remapped one.
    mExecutor->Execute(IComponentParamEditorRef(curve)->CreateMoveKeyframeAction(*curve->GetKeyframe(end), end * 2, 0));
    // Backwards, the clip begins with material from the far end, so a wrong use of the sequence's
    // new length would show up in the first picture.
    mExecutor->Execute(clip->CreateSetPlayBackwardsAction(true));
    const auto getFirstPicture = [&] { return clip->GetTimeTransform()->TransformTime(kTime_Zero, false); };
    const TickTime firstPicture = getFirstPicture();
    mExecutor->Execute(clip->CreateSetOutPointAction(Time("3")));
    // The inner sequence now ends at 5 and not at 2, but the clip must go on showing the same
    // pictures.
    mExecutor->Execute(mInner.Move(Pick(mInner, "V0: 0-2"), 3.0));
    EXPECT_EQ(getFirstPicture(), firstPicture);

    // Takes back the growth of the sequence and the new out point. The next two undos take back
    // the reversal and the keyframe, after which nothing remapped is left.
    mExecutor->Undo(2);
    EXPECT_EQ(getFirstPicture(), firstPicture);
    mExecutor->Undo(2);
    EXPECT_FALSE(clip->IsRemapped());
}

TEST_F(SequenceContentTest, AReversedClipOpensThoughTheLengthOfItsSequenceWasNotStored)
{
    const auto getRange = [](const ISequenceRef& inOuter) {
        return ClipRef(ClipTrackItemRef(TestTimeline(inOuter).GetClip("V0", 0.0))->GetClip())->GetRange();
    };
    const ClipRef clip(ClipTrackItemRef(mOuter.GetClip("V0", 0.0))->GetClip());
    // The clip is trimmed to less than the full 2, so that its own end and the end of the sequence
    // are different numbers.
    mExecutor->Execute(clip->CreateSetOutPointAction(Time("1.5")));
    mExecutor->Execute(clip->CreateSetPlayBackwardsAction(true));
    const std::regex duration("<OriginalDuration>[^<]*</OriginalDuration>");
    // Removes the stored durations throughout the document, so the reversed range has to be
    // restored without them.
    const std::string text = std::regex_replace(Save(mProject), duration, "");
    for (const Road road : kRoads) {
        const IProjectRef opened = Open(text, road);
        ASSERT_TRUE(opened);
        const ClipRange range = getRange(opened->FindSequence(2));
        // The range must be the one that was set before saving, 0 to 1.5.
        EXPECT_EQ(range.mStart, kTime_Zero);
        EXPECT_EQ(range.mEnd, Time("1.5"));
    }
}

TEST_F(SequenceContentTest, EachClipKeepsItsOwnCameraAlsoInADocument)
{
    const SequenceContentRef first = GetContent(mOuter.GetSequence(), "A0");
    mExecutor->Execute(first->CreateSetIsMulticamAction(true));
    // The renderer is made before the camera is switched and kept until the end, because the node
    // looked at below belongs to it.
    const SN::IAudioGeneratorRef renderer = Render(first);
    const auto* const node = SN::GetNode<SN::AudioContentMulticamNode>(renderer);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->mGenerators.size(), 2u);
    mExecutor->Execute(first->CreateSelectTrackIndexAction(1));
    // The existing node sees the new camera at once: the index is shared with the content, so
    // switching needs no new renderer.
    EXPECT_EQ(*node->mSelectedTrackIndex, 1);

    const std::string text = Save(mProject);
    for (const Road road : kRoads) {
        const IProjectRef project = Open(text, road);
        const SequenceContentRef switched = GetContent(project->FindSequence(2), "A0");
        EXPECT_TRUE(switched->IsMulticam());
        EXPECT_EQ(switched->GetSelectedTrackIndex(), 1);
        EXPECT_EQ(switched->GetSequence(), project->FindSequence(1));
        // The second use, at 2.0, was never switched and must still have camera 0.
        EXPECT_EQ(GetContent(project->FindSequence(2), "A0", 2.0)->GetSelectedTrackIndex(), 0);
    }
    // Takes back the camera and then the multicam mode. The node made earlier follows here too.
    mExecutor->Undo(2);
    EXPECT_EQ(*node->mSelectedTrackIndex, 0);
    EXPECT_FALSE(first->IsMulticam());
}

TEST_F(SequenceContentTest, AClipKeepsItsCameraInACopyOfTheScene)
{
    const IClipTrackItemRef item(mOuter.GetClip("A0", 0.0));
    // Fetches the content anew on each call, since switching the master clip may give the item
    // another one.
    const auto getCamera = [&] {
        const SequenceContentRef content = GetContent(mOuter.GetSequence(), "A0");
        return std::pair(content->IsMulticam(), content->GetSelectedTrackIndex());
    };
    mExecutor->Execute(GetContent(mOuter.GetSequence(), "A0")->CreateSetIsMulticamAction(true));
    mExecutor->Execute(GetContent(mOuter.GetSequence(), "A0")->CreateSelectTrackIndexAction(1));
    // The clone is a different sequence object, so the camera has to be carried over to it and
    // cannot simply stay with a shared content.
    const IMasterClipRef copy = MasterClipFactory::CreateMasterClip(mInner.GetSequence()->Clone(), mHost);
    EXPECT_TRUE(ResultSucceeded(item->SwitchMasterClip(copy, kTime_Zero, {}, false, {})));
    EXPECT_EQ(getCamera(), std::pair(true, 1));
    // The way back goes through the child clip and not the track item; both entrances must keep
    // the camera.
    EXPECT_TRUE(ResultSucceeded(item->GetChildClip()->SwitchMasterClip(mMasterClip, {})));
    EXPECT_EQ(getCamera(), std::pair(true, 1));
}

TEST_F(SequenceContentTest, TheClipInTheBinHasTheRatesOfItsSequence)
{
    const FrameRate frameRate = qelmediatypes::kFrameRate_VideoPAL, sampleRate = qelmediatypes::kFrameRate_Audio44100;
    const auto getRates = [&] {
        return std::pair(mMasterClip->GetClip(kMediaType_Video, 0)->GetFrameRate(),
                         mMasterClip->GetClip(kMediaType_Audio, 0)->GetFrameRate());
    };
    // Remembered before the edits, so that the comparison after undo does not depend on the rates
    // the fixture uses.
    const auto former = getRates();
    mExecutor->Execute(mInner.GetSequence()->CreateSetVideoFrameRateAction(frameRate));
    mExecutor->Execute(mInner.GetSequence()->CreateSetAudioFrameRateAction(sampleRate));
    EXPECT_EQ(getRates(), std::pair(frameRate, sampleRate));
    mExecutor->Undo(2);
    EXPECT_EQ(getRates(), former);
}

TEST_F(SequenceContentTest, AllUsesShareOneRenderedFileWhichFollowsEditsAndUndo)
{
    // This is the second use. The file is built for the whole outer sequence, so finding it here
    // shows that the uses share it.
    const SequenceContentRef sound = GetContent(mOuter.GetSequence(), "A0", 2.0);
    EXPECT_EQ(CountFiles(kSourceFiles_Playback), 0u);
    EXPECT_EQ(CountFiles(kSourceFiles_All), 1u);
    // An aborted build must not leave a half-written file that is then played.
    BuildFiles(MakeObject<TestAbort>());
    EXPECT_FALSE(PlaysFile(sound));
    BuildFiles();
    // Two placed clips, but one file. The test stops here on failure because the first file is
    // read below.
    ASSERT_EQ(mHost->mFiles.size(), 1u);
    EXPECT_EQ(CountFiles(kSourceFiles_All), 0u);
    EXPECT_TRUE(PlaysFile(sound));
    EXPECT_TRUE(HasWaveform(mInner.GetSequence()));
    SequenceSourceMap sources = Collect(mOuter.GetSequence());
    // The size is counted once for both uses, so it equals the total of that single file.
    EXPECT_EQ(GetMix(mOuter.GetSequence())->GetSourceFileSize(sources), mHost->mFiles[0]->GetTotal());

    mExecutor->Execute(mInner.Remove(Pick(mInner, "A1: 0-2")));
    EXPECT_FALSE(PlaysFile(sound));
    EXPECT_FALSE(HasWaveform(mInner.GetSequence()));
    // The file was kept while it did not match; undo makes it match again and it plays without a
    // new render.
    mExecutor->Undo();
    EXPECT_TRUE(PlaysFile(sound));
    EXPECT_TRUE(HasWaveform(mInner.GetSequence()));

    Pump();
    Hears<ContentInfoChangedMessage> infos(sound);
    // Building and deleting files changes no sound, but it does change what is known about the
    // content, so each must send an info message.
    IAudioRenderableRef(sound)->BuildSourceFiles(kSourceFiles_All, {}, {});
    EXPECT_FALSE(infos.Take().empty());
    mCache->DeleteAllPreviewFiles();
    EXPECT_FALSE(infos.Take().empty());
}

TEST_F(SequenceContentTest, AMulticamSequenceIsRenderedTrackByTrackAndAHeavyOneAlsoForPlayback)
{
    // Both uses are switched to multicam, so neither of them needs the file of the whole mix any
    // more.
    for (const double time : {0.0, 2.0})
        mExecutor->Execute(GetContent(mOuter.GetSequence(), "A0", time)->CreateSetIsMulticamAction(true));
    // One file for each of the two camera tracks, shared by both uses.
    EXPECT_EQ(CountFiles(kSourceFiles_All), 2u);
    const IProjectRef opened =
        Open(Save(mProject), Road::kFast, kProjectLoadType_Open, mHost); // its tracks get the factory
    const IAudioRenderableRef mix = GetMix(opened->FindSequence(2));
    mix->BuildSourceFiles(kSourceFiles_All, Collect(opened->FindSequence(2)), {});
    EXPECT_EQ(mHost->mFiles.size(), 2u);
    EXPECT_TRUE(IAudioTrackGroupRef(GetMix(opened->FindSequence(1)))->GetTrackSource(1));

    // There are two uses at the start and each round appends one at the end, the first at 4.0. No
    // file is needed for playback while the uses stay below the limit; the round that reaches it
    // makes one necessary.
    for (UInt32 use = 2; use < SN::GetMaxNestableSequenceInstances(); ++use) {
        EXPECT_EQ(CountFiles(kSourceFiles_Playback), 0u);
        mExecutor->Execute(mOuter.Overwrite(Nest(mMasterClip), 2.0 * use));
    }
    EXPECT_EQ(CountFiles(kSourceFiles_Playback), 1u);
}

TEST_F(SequenceContentTest, ACameraKeepsItsFileAndItsWaveformWhenTracksWithoutSoundComeAndGo)
{
    const SequenceContentRef sound = GetContent(mOuter.GetSequence(), "A0");
    mExecutor->Execute(sound->CreateSetIsMulticamAction(true));
    mExecutor->Execute(sound->CreateSelectTrackIndexAction(1));
    const IProjectRef project = Open(Save(mProject), Road::kFast, kProjectLoadType_Open, mHost);
    const IExecutorRef executor(project);
    const ISequenceRef scene = project->FindSequence(1), film = project->FindSequence(2);
    GetMix(film)->BuildSourceFiles(kSourceFiles_All, Collect(film), {});
    const IAudioTrackGroupRef cameras(GetMix(scene));
    // Asks for one index more than the scene has cameras, so that the same list also covers the
    // third place that the inserted track will open up.
    const auto getSources = [&] {
        return std::vector{cameras->GetMulticamSource(0), cameras->GetMulticamSource(1), cameras->GetMulticamSource(2)};
    };
    const auto hasWaveforms = [&] {
        return std::vector<bool>{bool(cameras->GetTrackSource(0)), bool(cameras->GetTrackSource(1)),
                                 bool(cameras->GetTrackSource(2))};
    };
    const std::vector sources = getSources();
    const UTF16String nameOfFilm = GetMix(film)->GetPreviewID();
    ASSERT_TRUE(sources[0] && sources[1]);
    EXPECT_EQ(hasWaveforms(), (std::vector{true, true, false}));

    const ITrackGroupRef group(cameras);
    // A track without clips, put in front of the others so that both cameras move up by one index.
    const ITrackRef empty(
        TrackFactory::CreateAudioClipTrack(ZB::kAudioChannelType_Stereo, scene->GetAudioFrameRate(), mHost));
    executor->Execute(group->CreateInsertClipTrackAction(IClipTrackRef(empty), 0));
    // The files must move with their tracks: what was at 0 is now at 1, what was at 1 is now at 2,
    // and the empty track has none. Files kept by index would be attached to the wrong camera.
    EXPECT_EQ(getSources(), (std::vector{SN::IAudioSourceFileRef(), sources[0], sources[1]}));
    EXPECT_EQ(hasWaveforms(), (std::vector{false, true, true}));
    EXPECT_NE(GetMix(film)->GetPreviewID(), nameOfFilm); // its camera 1 is another track now
    executor->Undo();
    EXPECT_EQ(getSources(), sources);
    EXPECT_EQ(hasWaveforms(), (std::vector{true, true, false}));
    EXPECT_EQ(GetMix(film)->GetPreviewID(), nameOfFilm);

    // A cloned scene does not take over the files of the original.
    EXPECT_FALSE(IAudioTrackGroupRef(GetMix(scene->Clone()))->GetTrackSource(1));
}

TEST_F(SequenceContentTest, ASetterThatSendsNoMessageGivesTheOuterSoundAnotherName)
{
    const IAudioTrackGroupRef group(GetMix(mInner.GetSequence()));
    const IAudioTrackRef track(ITrackGroupRef(group)->GetClipTrack(1)), master = group->GetMasterTrack();
    const IAudioClipTrackItemRef item(mInner.GetClip("A1", 0.0));
    const auto getParam = [](const auto& inComponent) { return IComponentRef(inComponent)->GetParam(0); };
    const IComponentParamEditorRef pan(getParam(item->GetPanner())), volume(getParam(track->GetFader()));
    mExecutor->Execute(pan->CreateSetValueAction(ZB::Keyframe<float>(kTime_Zero, 0.0f)));
    // Gives the volume a keyframe first, so that the setter below which moves the control against
    // the keyframes has something to overrule.
    mExecutor->Execute(volume->CreateAddKeyframeAction(ZB::Keyframe<float>(Time("1"), 0.25f)));
    const IComponentParamRef trackPan = getParam(track->GetPanner());
    IComponentParamPrivateRef(trackPan)->SetTimeVarying(false, /*inNotify=*/true);

    // Starts a render pass on the parameter and then moves its control, as happens when a knob is
    // turned during playback. The value has to reach the preview ID although a pass is under way.
    const auto moveWhilePlaying = [&](const IComponentParamRef& inParam) {
        constexpr UInt32 kBlockFrames = 480;
        SN::IRenderableAudioComponentParamRef(inParam)->BeginRenderPass(kBlockFrames, track->GetFrameRate(),
                                                                        /*inReadOnly=*/false);
        const ZB::IControlRef control(inParam);
        control->SetValue(ZB::ParamValue<float>(0.375f));
    };
    // Each entry pairs a setter with the name printed when its check fails. They run in this order
    // on the same tracks, and no entry is undone before the next.
    const std::pair<const char*, std::function<void()>> setters[] = {
        {"panner", [&] { item->ResetPanner(); }},
        {"mode of a clip track", [&] { track->SetAutomationMode(kAutomationMode_Off); }},
        {"control that overrules keyframes, while it plays",
         [&] {
             moveWhilePlaying(getParam(track->GetFader()));
             // This is the same fader parameter that was just moved, reached through its editor.
             ZB::IControlRef(volume)->OnControlValueChanged();
         }},
        {"mode of a component", [&] { track->GetFader()->SetAutomationMode(kAutomationMode_Read); }},
        {"mode of a mix track", [&] { master->SetAutomationMode(kAutomationMode_Write); }},
        {"flags", [&] { group->SetAutomationSafeFlags(1); }},
        {"control", [&] { ZB::IControlRef(trackPan)->SetValue(ZB::ParamValue<float>(0.125f)); }},
        {"control while it plays", [&] { moveWhilePlaying(trackPan); }}};
    const IAudioRenderableRef outer = GetMix(mOuter.GetSequence());
    Pump();
    Hears<SequenceChangedMessage> changes(mOuter.GetSequence());
    for (const auto& [name, set] : setters) {
        // Taken anew for each setter, so that every one has to change the ID by itself and cannot
        // pass on the effect of the one before.
        const UTF16String before = outer->GetPreviewID();
        set();
        EXPECT_NE(outer->GetPreviewID(), before) << name;
    }
    // No message was sent by any of them. Whoever relied on messages alone would have gone on
    // using an outdated ID.
    EXPECT_EQ(changes.Take().size(), 0u);
}

TEST_F(SequenceContentTest, ItsRenderedFileIsNotPlayedOnceAnEffectHasTurnedItsKnobWithoutAWord)
{
    const SequenceContentRef sound = GetContent(mOuter.GetSequence(), "A0");
    const IAudioTrackRef track(mInner.GetTrack("A1"));
    // The value behind the fader parameter. Setting it directly goes past the parameter, its
    // editor and the executor.
    const ZB::ParamValuePtr knob =
        IComponentParamPrivateRef(IComponentRef(track->GetFader())->GetParam(0))->GetControl();
    BuildFiles();
    EXPECT_TRUE(PlaysFile(sound));
    std::static_pointer_cast<ZB::ParamValue<float>>(knob)->SetValue(0.25f);
    // Whether the file still fits has to be decided when it is asked for, by looking at the value
    // itself.
    EXPECT_FALSE(PlaysFile(sound));
}

TEST_F(SequenceContentTest, WhatWasEditedOutsideAProjectIsInThePreviewIDOnceTheSequenceIsFiled)
{
    const ISequenceRef sequence = mInner.GetSequence()->Clone();
    // The ID is asked for before the edit, so there is an earlier answer that could wrongly be
    // kept.
    const UTF16String before = GetMix(sequence)->GetPreviewID();
    const IAudioClipRef clip(ClipTrackItemRef(TestTimeline(sequence).GetClip("A1", 0.0))->GetClip());
    // The clone is in no project yet, so the sequence itself serves as executor for the edit.
    IExecutorRef(sequence)->Execute(clip->CreateSetGainAction(0.5f));
    File(MasterClipFactory::CreateMasterClip(sequence, mHost));
    EXPECT_NE(GetMix(sequence)->GetPreviewID(), before);
}

TEST_F(SequenceContentTest, ItsRenderedFileIsOpenedAgainOrCopiedOnceForAllUses)
{
    BuildFiles();
    const std::string text = Save(mProject);
    for (const Road road : kRoads) {
        // Drops what the cache holds for this project, so that the opened one has to find the
        // rendered file through its own document.
        mCache->RemoveContext(INodePrivateRef(Impl(mInner))->GetProjectKey());
        const IProjectRef project = Open(text, road, kProjectLoadType_Open, mHost);
        EXPECT_TRUE(HasWaveform(project->FindSequence(1)));
        EXPECT_TRUE(PlaysFile(GetContent(project->FindSequence(2), "A0")));
    }

    const TestFolder target;
    for (int run = 0; run < 2; ++run) { // the next one finds its copy there
        const IProjectRef project = Open(text, Road::kFast, kProjectLoadType_Validate, mHost);
        SequenceSourceMap sources = Collect(project->FindSequence(2));
        // Both runs copy into the same folder. The second must end with one file there as well,
        // not with a second copy beside the first.
        EXPECT_EQ(GetMix(project->FindSequence(2))->CopySourceFiles(sources, target.GetPath()), kResult_Success);
        const std::vector<std::filesystem::path> copies(std::filesystem::directory_iterator(target.GetNative()), {});
        ASSERT_EQ(copies.size(), 1u);
        EXPECT_EQ(copies[0].extension(), ".wav");
        const std::string copied = Save(project);
        // The first and last places where the path occurs differ only if it is in the text at
        // least twice. If it were missing, both searches would give npos and the comparison would
        // fail too.
        EXPECT_LT(copied.find(copies[0].native()), copied.rfind(copies[0].native())); // both clips name it
        OwnFiles::Withdraw(Ulvo::MakeString(copies[0].native()));
    }
}

TEST_F(SequenceContentTest, ItsSceneIsHeardWhileItsRenderedFileIsLostAndIsRenderedAgain)
{
    using std::filesystem::path;
    // Three ways to lose a file: it is gone, it is there but empty (opening the stream cuts it to
    // nothing), or it holds something that is not sound.
    const std::pair<const char*, std::function<void(const path&)>> losses[] = {
        {"deleted", [](const path& inFile) { std::filesystem::remove(inFile); }},
        {"emptied", [](const path& inFile) { std::ofstream{inFile}; }},
        {"damaged", [](const path& inFile) { std::ofstream(inFile) << "no sound"; }}};
    BuildFiles();
    const std::string text = Save(mProject);
    mCache->RemoveContext(INodePrivateRef(Impl(mInner))->GetProjectKey());
    const IProjectRef project = Open(text, Road::kFast, kProjectLoadType_Open, mHost);
    const ISequenceRef film = project->FindSequence(2);
    const SequenceContentRef sound = GetContent(film, "A0");
    // Starts with an empty map and freshly collected sources each time, so that no earlier count
    // has an influence.
    const auto countFiles = [&] {
        CountedSourceFileMap counted;
        return GetMix(film)->GetNumberOfSourceFilesToBuild(kSourceFiles_All, Collect(film), counted);
    };
    const TestFolder elsewhere;
    for (const auto& [name, lose] : losses) {
        ASSERT_TRUE(PlaysFile(sound)) << name;
        // Each round ends with a new render, so the last file in the list is the one in use now.
        const path file = Ulvo::PathUtils::ToNativePath(mHost->mFiles.back()->GetFilePath()),
                   copy = path(elsewhere.GetNative()) / "copy.wav";
        std::filesystem::copy_file(file, copy, std::filesystem::copy_options::overwrite_existing);
        lose(file);
        EXPECT_FALSE(PlaysFile(sound)) << name;
        EXPECT_EQ(countFiles(), 1u) << name;
        // The document must go on naming the lost file, or it could not be found again once it is
        // back.
        EXPECT_NE(Save(project).find(file.filename()), std::string::npos) << name;
        std::filesystem::copy_file(copy, file, std::filesystem::copy_options::overwrite_existing);
        EXPECT_TRUE(PlaysFile(sound)) << name; // its disk was away for a moment
        // Lost a second time, and now rendered again instead of restored. Afterwards nothing may
        // be left to build.
        lose(file);
        GetMix(film)->BuildSourceFiles(kSourceFiles_All, Collect(film), {});
        EXPECT_EQ(countFiles(), 0u) << name;
    }
    EXPECT_TRUE(PlaysFile(sound));
}

TEST_F(SequenceContentTest, ARenderThatFailsWhileTheDiskIsAwayCostsNoRenderedFile)
{
    const SequenceContentRef sound = GetContent(mOuter.GetSequence(), "A0");
    BuildFiles();
    const std::string path = Ulvo::MakeStdString(mHost->mFiles.at(0)->GetFilePath());
    const std::filesystem::path folder = mHost->mFolder.GetNative(), away = folder.native() + " away";
    // Renaming the folder makes the file unreachable without destroying it.
    std::filesystem::rename(folder, away);
    // This render has nowhere to write. Its failure must not make the project forget the file it
    // already had.
    BuildFiles();
    EXPECT_FALSE(PlaysFile(sound));
    EXPECT_NE(Save(mProject).find(path), std::string::npos);
    std::filesystem::rename(away, folder);
    EXPECT_TRUE(PlaysFile(sound));
    // With the folder back, the old file fits again and there is nothing left to render.
    EXPECT_EQ(CountFiles(kSourceFiles_All), 0u);
}

TEST_F(SequenceContentTest, AContentWithoutItsSequenceOrItsDurationStillAnswers)
{
    const std::string text = Save(mProject);
    // Matches only durations that stand directly before a sequence source. The group keeps the
    // whitespace and the tag after them, which $1 puts back.
    const std::regex duration(R"(<OriginalDuration>\d+</OriginalDuration>(\s*<SequenceSource))");
    const std::string withoutDurations = std::regex_replace(text, duration, "$1");
    // Guards the pattern itself: if the document were written differently, nothing would be
    // removed and the checks below would prove nothing.
    ASSERT_TRUE(withoutDurations != text);
    const std::string withoutSequences =
        std::regex_replace(withoutDurations, std::regex("<Sequence ObjectURef[^>]*>"), "");
    for (const Road road : kRoads) {
        // Without a stored value the duration comes from the sequence, which lasts 2.
        EXPECT_EQ(GetContent(Open(withoutDurations, road)->FindSequence(2), "V0")->GetDuration(), Time("2"));
        const IProjectRef project = Open(withoutSequences, road);
        const IClipProjectItemRef item(GetItems(project->GetRootProjectItem()).at(0));
        const SequenceContentRef sound(MasterClipUtils::GetContent(item->GetMasterClip(), kMediaType_Audio));
        // With neither sequence nor duration the content reports zero, but it must still give a
        // renderer and let the project be saved.
        EXPECT_FALSE(sound->GetSequence());
        EXPECT_EQ(sound->GetDuration(), kTime_Zero);
        EXPECT_TRUE(Render(sound));
        Save(project);
    }
    // Takes whatever was reported on the way, without checking it.
    mReports.Take();
}

TEST_F(SequenceContentTest, OlderDocumentsAreRepairedOrRefusedByTheirVersion)
{
    std::string text = std::regex_replace(Save(mProject),
                                          std::regex(R"(<OriginalDuration>\d+(</OriginalDuration>\s*<SequenceSource))"),
                                          "<OriginalDuration>0$1");
    // 4294967297 is 2^32 + 1. Cut to 32 bits it is 1, which is the camera expected below.
    text = std::regex_replace(text, std::regex("<SelectedTrackIndex>0<"), "<SelectedTrackIndex>4294967297<");
    const auto withVersion = [&](const std::string& inVersion) {
        const std::regex version("(<AudioSequenceSource [^>]*Version=)\"7\"");
        // The quotation mark directly after $1 also keeps the digits of the version from being
        // read as part of the group number.
        return std::regex_replace(text, version, "$1\"" + inVersion + '"');
    };
    for (const Road road : kRoads) {
        const SequenceContentRef sound = GetContent(Open(text, road)->FindSequence(2), "A0");
        // In a document of the present version a stored zero is taken at its word.
        EXPECT_EQ(sound->GetDuration(), kTime_Zero);
        EXPECT_EQ(sound->GetSelectedTrackIndex(), 1);
    }
    // In version 2 the same zero counts as not known, and the length of the sequence is used.
    // Version 0 is refused altogether.
    EXPECT_EQ(GetContent(Open(withVersion("2"), Road::kGeneral)->FindSequence(2), "A0")->GetDuration(), Time("2"));
    EXPECT_FALSE(Read(withVersion("0"), Road::kGeneral));
}

TEST_F(SequenceContentTest, ATrackThatWasLeftArmedRecordsNothingWhileItsSequenceIsNested)
{
    IAudioTrackRef(mInner.GetSequence()->GetTrackGroup(kMediaType_Audio)->GetClipTrack(0))
        ->SetRecordEnabled(true, ZB::kAudioChannelType_Mono);
    SN::AudioRenderContextSettings settings;
    // The context records, and the inner track is armed: outside a nested sequence these two
    // together would ask for recording.
    settings.mIsRecording = true;
    const SN::IAudioRenderContextRef context = SN::SonariumFactory::CreateAudioRenderContext(settings);
    SN::IAudioGeneratorRef node;
    IAudioRenderableRef(GetContent(mOuter.GetSequence(), "A0"))->CreateRenderer(context, node);
    // Goes down from the content to the inner mix and on to its first track, the armed one, whose
    // items must not contain a recorder.
    const auto* const mix = SN::GetNode<SN::AudioTrackGroupNode>(SN::GetNode<SN::AudioContentNode>(node)->mGenerator);
    for (const auto& item : SN::GetNode<SN::AudioClipTrackNode>(mix->mGenerators.at(0))->mItems)
        EXPECT_FALSE(SN::IAudioRecordRef(item));
    // Recording is held back for the nested sequence only; the caller's context must come out
    // unchanged.
    EXPECT_TRUE(context->IsRecording());
}

TEST_F(SequenceContentTest, PlayersOfAnotherProjectWithTheSameSceneStopNoneOfThisOne)
{
    struct Player : IDataLockClient, Ulvo::IWeakReferenceCapable {
        ULVO_WEAK_OBJECT(Player, IDataLockClient, Ulvo::IWeakReferenceCapable)
    public:
        void LockLost() override { mOnLoss(); }
        std::function<void()> mOnLoss;
    };
    const IProjectRef other = MakeProject(u"/films/Other.vqproj");
    // The second project gets a clone of the outer clip, which still nests the very same inner
    // sequence.
    Add(other, other->GetRootProjectItem(), {IProjectItemRef(mOuterMasterClip->GetProjectItem())->Clone()});
    const auto build = [&] {
        std::vector<ISequenceRef> films;
        other->GetSequences(films);
        std::set<Result> results;
        for (const ISequenceRef& film : films) {
            // Skips the shared scene itself, so that the results are only those of sequences that
            // nest it.
            if (film == mInner.GetSequence()) continue;
            SN::IAudioGeneratorRef renderer;
            results.insert(GetMix(film)->CreateRenderer(SN::SonariumFactory::CreateAudioRenderContext({}), renderer));
        }
        return results;
    };
    const auto first = MakeObject<Player>(), second = MakeObject<Player>();
    std::set<Result> results;
    // The build runs from inside LockLost, so the results show what a player of the other project
    // gets at that very moment.
    first->mOnLoss = second->mOnLoss = [&] { results = build(); };
    UInt32 lockID = 0;
    mExecutor->GetDataLock()->Lock(first, lockID);
    // The second player takes the lock from the first, whose loss starts a build. That is no edit,
    // so the build must succeed.
    mExecutor->GetDataLock()->Lock(second, lockID);
    EXPECT_EQ(results, std::set{kResult_Success});
    // An edit of the scene also takes the lock away, but now a build started meanwhile must be
    // aborted, since the scene is about to change.
    mExecutor->Execute(
        ITrackRef(mInner.GetSequence()->GetTrackGroup(kMediaType_Audio)->GetClipTrack(0))->CreateSetMutedAction(true));
    EXPECT_EQ(results, std::set{SN::kResult_Aborted}); // an edit concerns all
}

TEST_F(SequenceContentTest, AnotherCameraIsAnotherSoundToTheOuterSequence)
{
    const SequenceContentRef sound = GetContent(mOuter.GetSequence(), "A0");
    const IAudioRenderableRef mix = GetMix(mOuter.GetSequence());
    const UTF16String ofAllCameras = mix->GetPreviewID();
    mExecutor->Execute(sound->CreateSetIsMulticamAction(true));
    const UTF16String ofFirstCamera = mix->GetPreviewID();
    mExecutor->Execute(sound->CreateSelectTrackIndexAction(1));
    // A set of three means that all are different: the whole mix, camera 0 and camera 1. Were two
    // equal, one could be played from the other's file.
    EXPECT_EQ(std::set({ofAllCameras, ofFirstCamera, mix->GetPreviewID()}).size(), 3u);
    mExecutor->Undo();
    EXPECT_EQ(mix->GetPreviewID(), ofFirstCamera);
}

TEST_F(SequenceContentTest, ItsPictureIsThatOfItsSequence)
{
    // Has to live through the whole test, since it records the updates that the cutlists receive.
    const TestCutlistFactory::Installed factory;
    const ZB::IRenderableCutlistProviderRef picture(GetContent(mOuter.GetSequence(), "V0"));
    const auto getID = [](const UlvoUnknownRef& inProvider) {
        ZB::IRenderableCutlistRef cutlist;
        ZB::IRenderableCutlistProviderRef(inProvider)->GetRenderableCutlist(cutlist, /*inCreate=*/true);
        return cutlist->GetID();
    };
    const Guid before = getID(picture);
    // Creates the cutlist of the outer sequence in advance and then clears the record, so that
    // only updates caused by the edit are counted.
    getID(mOuter.GetSequence());
    factory->mUpdates.clear();

    mExecutor->Execute(mInner.Move(Pick(mInner, "V0: 0-2"), 1.0));
    getID(mOuter.GetSequence());
    const auto coversBothClips = [](const TestCutlistFactory::Range& inRange) {
        // The scene is placed at 0-2 and 2-4, so an update has to reach from 0 to 4 to renew both
        // uses.
        return inRange.first <= kTime_Zero && inRange.second >= Time("4");
    };
    EXPECT_TRUE(std::ranges::any_of(factory->mUpdates, coversBothClips));
    EXPECT_NE(getID(picture), before);
    // The content makes no picture of its own but passes on that of its sequence.
    EXPECT_EQ(getID(picture), getID(mInner.GetSequence()));
}

TEST_F(SequenceContentTest, ItsPictureFollowsAnEditThatNobodyHearsOfAndForgetsOneThatFails)
{
    // An action that looks at the sequence in the middle of a transaction and then makes the
    // transaction fail.
    struct LookAndFail {
        std::function<void()> mLook;
        void Commit(const ITransactionRef&) const
        {
            mLook();
            throw std::runtime_error("The host has changed its mind.");
        }
    };
    const TestCutlistFactory::Installed factory;
    const auto getID = [&] {
        ZB::IRenderableCutlistRef cutlist;
        ZB::IRenderableCutlistProviderRef(mInner.GetSequence())->GetRenderableCutlist(cutlist, /*inCreate=*/true);
        return cutlist->GetID();
    };
    const auto getSound = [&] { return GetMix(mOuter.GetSequence())->GetPreviewID(); };
    // Makes a new action on each call, because the edit is executed twice: first within the
    // failing compound, then alone.
    const auto makeEdit = [&] { return mInner.Move(Pick(mInner, "V0: 0-2"), 1.0); }; // the sound lasts longer too
    const Guid before = getID();
    const UTF16String soundBefore = getSound();
    // Runs after the move has been applied but before the failure, so both IDs are computed from a
    // state that will not last.
    const auto look = [&] {
        NoteUnannouncedSound(); // so that it is looked at again
        EXPECT_NE(getSound(), soundBefore);
        getID();
    };
    EXPECT_ANY_THROW(mExecutor->Execute(CompoundAction::Create({makeEdit(), CreateAction(LookAndFail{look})})));
    // The edit was rolled back, and the IDs computed in between must go with it.
    EXPECT_EQ(getID(), before);
    EXPECT_EQ(getSound(), soundBefore);
    // Executed without notification, so nobody is told; the picture still has to change.
    mExecutor->ExecuteWithoutUndo(makeEdit(), /*inNotify=*/false, /*inQuiet=*/false);
    EXPECT_NE(getID(), before);
}

TEST_F(SequenceContentTest, ASequenceThatTheSourcesDoNotListCountsAsUsedOnce)
{
    const IAudioRenderableRef sound(GetContent(mOuter.GetSequence(), "A0"));
    const auto countUnlisted = [&] {
        CountedSourceFileMap counted;
        // The sources name only the outer sequence, with no uses, and leave out the inner one that
        // this content plays.
        return sound->GetNumberOfSourceFilesToBuild(kSourceFiles_Playback, {{mOuter.GetSequence(), {}}}, counted);
    };
    EXPECT_EQ(countUnlisted(), 0u);
    EXPECT_EQ(mReports.Take().size(), 1u);

    constexpr UInt32 kClipsPerUnitOfLoad = 5;
    // Five clips for each instance that may be nested make the inner sequence so heavy that even
    // one use needs a file for playback.
    const UInt32 clipCount = kClipsPerUnitOfLoad * SN::GetMaxNestableSequenceInstances();
    mExecutor->Execute(mInner.Overwrite(TestTimeline::NewClips(clipCount, 1.0), 2.0));
    EXPECT_EQ(countUnlisted(), 1u);
    mReports.Take();
}

TEST_F(SequenceContentTest, AFileThatCouldNotBeMadeIsAskedForAgain)
{
    // A factory that, while full, hands out a file object whose path holds nothing. The caller
    // gets an object back and has to notice for itself that there is no sound.
    struct FullDisk : TestSourceFactory {
        SN::IAudioSourceFileRef CreateSource(const IAudioRenderableRef& inSound, const TickTime& inDuration,
                                             const TickTime& inStart, const FrameRate& inRate,
                                             const UTF16String& inID) override
        {
            if (mIsFull) return MakeObject<TestSourceFile>(mFolder.GetPath("Missing.wav"));
            return TestSourceFactory::CreateSource(inSound, inDuration, inStart, inRate, inID);
        }
        bool mIsFull = true;
    };
    const auto host = MakeObject<FullDisk>();
    const SequenceContentRef sound(CreateSequenceContent(kMediaType_Audio, host, mInner.GetSequence()));
    // The full disk comes first. The second round succeeds only if the content asks the factory
    // again instead of keeping the useless file.
    for (const bool isFull : {true, false}) {
        host->mIsFull = isFull;
        IAudioRenderableRef(sound)->BuildSourceFiles(kSourceFiles_All, {}, {});
        EXPECT_EQ(PlaysFile(sound), !isFull);
    }
    mCache->DeleteAllPreviewFiles();
    host->ForgetFiles();
}

constexpr int kThreadCount = 4;
constexpr int kRoundCount = 50;

template <class Call> void RunAtOnce(const Call& inCall)
{
    // The latch releases the threads together, so that the calls really overlap. It is declared
    // before the threads and therefore outlives them.
    std::latch start(kThreadCount);
    // A jthread joins when it is destroyed, so the function returns only after every call has
    // ended, and inCall may be captured by reference.
    std::vector<std::jthread> threads;
    for (int index = 0; index < kThreadCount; ++index) {
        threads.emplace_back([&, index] {
            start.arrive_and_wait();
            inCall(index);
        });
    }
}

TEST_F(SequenceContentTest, ThreadsThatAskAtOnceGetOneShimWhichGoesWithItsLastUser)
{
    const ISequenceRef sequence = Make("A0: 0-1").GetSequence();
    for (int round = 0; round < kRoundCount; ++round) {
        // The shims of the round before went with their array, so each round has to start without
        // one. A shim still found here would have outlived its users.
        ASSERT_FALSE(FindAudioSequenceShim(sequence));
        std::array<AudioSequenceShimRef, kThreadCount> shims;
        RunAtOnce([&](int inIndex) {
            // The result is dropped at once, so a shim may be destroyed just as another thread
            // looks it up or creates the next one.
            GetOrCreateAudioSequenceShim(sequence); // this one may be going while another thread asks
            shims[inIndex] = GetOrCreateAudioSequenceShim(sequence);
        });
        // All threads have to hold the same shim, and it must be the one that a lookup finds now.
        for (const AudioSequenceShimRef& shim : shims) ASSERT_EQ(shim, FindAudioSequenceShim(sequence));
    }
}

TEST_F(SequenceContentTest, ThreadsThatAskJustAfterAChangeAllGetTheNewHash)
{
    const IAudioRenderableRef mix = GetMix(mOuter.GetSequence());
    const UTF16String before = mix->GetPreviewID();
    mExecutor->Execute(mInner.Remove(Pick(mInner, "A1: 0-2")));
    const UTF16String after = mix->GetPreviewID();
    ASSERT_NE(before, after);
    for (int round = 0; round < kRoundCount; ++round) {
        // The removal is in force when the loop begins, so even rounds undo it and expect the
        // first ID, and odd rounds redo it and expect the second.
        const bool undoes = round % 2 == 0;
        if (undoes) mExecutor->Undo();
        else mExecutor->Redo();
        // No ID is asked for between the change and the threads, so they compete to compute it;
        // none may be given the outdated value.
        RunAtOnce([&](int) { EXPECT_EQ(mix->GetPreviewID(), undoes ? before : after); });
    }
}

}
