/*
 * Follows effects through whole projects: placed on a clip, saved to text, opened again with or
 * without the effects installed, moved between projects and kept as presets. The fixture's project
 * starts with one film, and PlaceFilm puts it on a track of a new sequence with two intrinsic
 * effects and a blur. Open writes the text to a file, loads it and runs the pass that looks up
 * effects in mHost, so a test has to install its effects before it calls Open. Edits go through
 * the executor of the project they belong to.
 */
#include "TestComponents.h"
#include <CV/Clip/IChildClip.h>
#include <CV/Component/IFilterPreset.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/SequenceFactory.h>
#include <CV/Sequence/TrackFactory.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <Project/TestHost.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ClipTrackItem.h>

using namespace CV;

namespace {
class ProjectEffectsTest : public ComponentFixture {
protected:
    static constexpr FrameRate kRate = qelmediatypes::kFrameRate_VideoPAL;

    // The members are initialised in the order of their declaration before this body runs, so the
    // project and the film item both exist here.
    ProjectEffectsTest() { Add(mProject, mProject->GetRootProjectItem(), {mFilmItem}); }
    void Edit(const IActionRef& inAction) { IExecutorRef(mProject)->Execute(inAction); }
    static IMasterClipRef GetFilm(const IProjectRef& inProject)
    {
        return IClipProjectItemRef(GetItems(inProject->GetRootProjectItem()).front())->GetMasterClip();
    }
    // Needs a sequence with a clip on its first video track, so PlaceFilm must have run on this
    // project or on the one it was saved from.
    static IComponentChainRef GetChainOfPlacedClip(const IProjectRef& inProject)
    {
        std::vector<ISequenceRef> sequences;
        inProject->GetSequences(sequences);
        const ClipTrackRef track(sequences.at(0)->GetTrackGroup(kMediaType_Video)->GetClipTrack(0));
        return (*track->GetClipItems().begin())->GetComponentChain();
    }
    void PlaceFilm()
    {
        const ISequenceRef sequence = SequenceFactory::CreateSequence(u"Cut", kRate, {0, 0, 720, 576}, {}, {});
        const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(sequence, {});
        Add(mProject, mProject->GetRootProjectItem(), {ProjectItemFactory::CreateClipProjectItem(masterClip)});
        const IClipTrackRef track = TrackFactory::CreateVideoClipTrack(kRate);
        Edit(sequence->GetTrackGroup(kMediaType_Video)->CreateAppendClipTrackAction(track));
        const IChildClipRef clip = GetFilm(mProject)->CreateVideoChildClip(0);
        Edit(ClipTrackRef(track)->CreateAddItemAction(
            ITrackItemRef(TrackItemFactory::CreateClipTrackItem(clip, kRate, {}, 0))));
        const IComponentChainRef chain = GetChainOfPlacedClip(mProject);
        // The intrinsic effects go in first, which puts the blur at index 2, where the tests look
        // for it.
        mFactories.AppendTo(chain);
        Edit(IComponentChainEditorRef(chain)->CreateAppendComponentAction(CreateTestVideoEffect("UW.Blur")));
        // Comes last, when the chain is complete, so that the blur is told of its sequence along
        // with the others.
        Edit(IComponentChainPrivateRef(chain)->CreateSetSequenceAction(sequence));
    }
    static std::string SaveProject(const IProjectRef& inProject)
    {
        std::string text;
        EXPECT_TRUE(ResultSucceeded(inProject->Save({}, text)));
        return text;
    }
    IProjectRef Open(const std::string& inText)
    {
        IProjectRef project;
        mFolder.Write("Film.vqproj", inText);
        EXPECT_TRUE(ResultSucceeded(GetCorvel()->LoadProject(mFolder.GetPath("Film.vqproj"), {}, project)));
        project->PostProcessLoad(mHost, {});
        // Media may still be on its way when loading returns, and the tests shouldn't depend on
        // how far it got.
        EXPECT_TRUE(WaitForMedia(project));
        return project;
    }

    const TestIntrinsicFactories mFactories;
    const IProjectRef mProject = MakeProject();
    const IProjectItemRef mFilmItem = MakeClipItem(MakeMedia(u"/films/beach.mov", TestMediaInfo::CreateFilm(250)));
};
}

TEST_F(ProjectEffectsTest, AProjectWithDefaultsIsSavedAsItWasOpened)
{
    PlaceFilm();
    mHost->InstallVideo("UW.Blur");
    // The first round trip settles the text into the form that a loaded project saves. From there
    // on, opening and saving must not change it.
    const std::string text = SaveProject(Open(SaveProject(mProject)));
    ASSERT_TRUE(Contains(text, "<DefaultMotion>true"));
    const IProjectRef project = Open(text);
    EXPECT_EQ(SaveProject(project), text);
    // Asking for the components yields all three although the motion is saved as a mere default.
    // The text is compared again afterwards, because looking at them must not turn the default
    // into a stored effect.
    EXPECT_EQ(GetChainOfPlacedClip(project)->GetComponentCount(), 3u);
    EXPECT_EQ(SaveProject(project), text);
}

TEST_F(ProjectEffectsTest, EffectsOutlastAHostThatLacksThem)
{
    PlaceFilm();
    SetValue(GetChainOfPlacedClip(mProject)->GetComponent(2), 0, 42.0f);
    const IComponentChainEditorRef sound(GetFilm(mProject)->GetComponentChain(kMediaType_Audio));
    Edit(sound->CreateAppendComponentAction(CreateTestAudioEffect("Echo", {0.25f})));

    const std::string saved = SaveProject(mProject);
    // Counts from zero, to show that opening and saving alone makes no intrinsic effect.
    mFactories->mMadeCount = 0;
    // Passes the project through a host without either effect. The values checked below have been
    // through that second save.
    const std::string passedOn = SaveProject(Open(saved));
    EXPECT_EQ(mHost->mLog,
              (TestEffectLoadSupport::Log{{kMissingAudioFilter, "Echo"}, {kMissingVideoFilter, "UW.Blur"}}));
    EXPECT_EQ(mFactories->mMadeCount, 0);

    mHost->InstallVideo("UW.Blur");
    mHost->InstallAudio("Echo");
    const IProjectRef project = Open(passedOn);
    // Finding the effects again is no edit, so the project must not ask to be saved.
    EXPECT_FALSE(project->IsProjectDirty());
    // Index 1, as parameter 0 of an audio effect is the bypass.
    EXPECT_EQ(GetValue<float>(GetFilm(project)->GetComponentChain(kMediaType_Audio)->GetComponent(0), 1), 0.25f);
    const IComponentChainRef chain = GetChainOfPlacedClip(project);
    EXPECT_EQ(GetNames(chain), "Opacity Motion Blur");
    EXPECT_EQ(GetValue<float>(chain->GetComponent(2), 0), 42.0f);
    for (const IComponentRef& component : chain->GetComponents()) {
        const IVideoFilterComponentRef effect(component);
        ASSERT_TRUE(effect->GetSequence());
        // The sequence has to be the loaded project's own object, and the filter's track item has
        // to lead back to this very chain.
        EXPECT_EQ(project->FindSequence(effect->GetSequence()->GetSequenceID()), effect->GetSequence());
        EXPECT_EQ(IComponentOwnerRef(effect->GetVideoFilter()->GetClipTrackItem())->GetComponentChain(), chain);
    }
}

TEST_F(ProjectEffectsTest, AnEffectGetsANewNumberInAProjectWhereItsOwnIsTaken)
{
    PlaceFilm();
    mHost->InstallVideo("UW.Blur");
    const IComponentRef effect = GetChainOfPlacedClip(mProject)->GetComponent(2);
    const SInt64 number = INodeRef(effect)->GetID();
    // The opened copy has the same node numbers, so the effect's number is already taken there by
    // its double.
    const IProjectRef other = Open(SaveProject(mProject));
    const INodeRef owner = other->FindNode(number);
    ASSERT_TRUE(owner);

    // Removed first, since a node belongs to one project at a time.
    Edit(IComponentChainEditorRef(GetChainOfPlacedClip(mProject))->CreateRemoveComponentAction(effect));
    const IComponentChainEditorRef chain(GetChainOfPlacedClip(other));
    IExecutorRef(other)->Execute(chain->CreateAppendComponentAction(effect));
    // The node that was there keeps its number, and the newcomer is found under another.
    EXPECT_EQ(other->FindNode(number), owner);
    EXPECT_EQ(other->FindNode(INodeRef(effect)->GetID()), INodeRef(effect));
}

TEST_F(ProjectEffectsTest, AMasterClipFromBeforeThereWereChainsGetsThemAndTellsOfTheirEdits)
{
    const std::regex chainReference("<(Audio|Video)ComponentChain ObjectRef=\"\\d+\"/>");
    // Strips the references to both chains, which leaves the clip as it was stored without them.
    const std::string old = std::regex_replace(SaveProject(mProject), chainReference, "");
    // Makes sure that the pattern still fits the format; otherwise the test would pass on an
    // unchanged text.
    ASSERT_NE(old, SaveProject(mProject));
    const IProjectRef project = Open(old);
    const IMasterClipRef film = GetFilm(project);
    EXPECT_TRUE(IAudioComponentChainRef(film->GetComponentChain(kMediaType_Audio)));

    Hears<MasterClipClipChangedMessage> changes(film);
    const IComponentChainEditorRef picture(film->GetComponentChain(kMediaType_Video));
    IExecutorRef(project)->Execute(picture->CreateAppendComponentAction(CreateTestVideoEffect("UW.Blur")));
    // The chain made while loading has to be connected to its clip like a stored one, or the edit
    // would go unheard.
    EXPECT_EQ(changes.Take().size(), 1u);
    EXPECT_TRUE(project->IsProjectDirty());
}

TEST_F(ProjectEffectsTest, APresetKeepsAnEffectAndItsClipsTimes)
{
    const IClipRef clip = GetFilm(mProject)->GetClip(kMediaType_Video, 0);
    Edit(clip->CreateSetInPointAction(TickTime(1.0)));
    Edit(clip->CreateSetPlaybackSpeedAction(2.0));
    const IComponentRef blur = CreateTestVideoEffect("UW.Blur", {{"A", 1.0f}, {"B", 1.0f}});
    // The two parameters overlap: keyframes at 2 and 3 here, at 2.5 and 4 below. The preset has to
    // report the first and last of them all, 2 and 4.
    Animate(blur, 0, {{2, 1.0f}, {3, 2.0f}});
    Animate(blur, 1, {{2.5, 1.0f}, {4, 2.0f}});
    const ISequenceRef sequence = SequenceFactory::CreateSequence(u"Cut", kRate, {0, 0, 720, 576}, {}, {});
    Do(IVideoFilterComponentRef(blur)->CreateSetSequenceAction(sequence));
    const IFilterPresetRef preset =
        Rooted(FilterPresetFactory::CreatePreset(clip, blur, kFilterPresetType_Scale, u"Soft"));
    // Changes the effect after the preset was made. The last keyframe stays at 4 and not 9, so the
    // preset has a copy of its own.
    Animate(blur, 0, {{9, 1.0f}});
    // A preset is meant for other clips too, so it drops the sequence that was set on the effect.
    EXPECT_FALSE(IVideoFilterComponentRef(preset->GetComponent())->GetSequence());
    const std::string made = Save(preset);
    Do(IFilterPresetEditorRef(preset)->CreateSetTypeAction(kFilterPresetType_AnchorToOutPoint));
    Do(IFilterPresetEditorRef(preset)->CreateSetDescriptionAction(u"Softer"));

    const IFilterPresetRef loaded = Read<IFilterPreset>(Save(preset->Clone()));
    loaded->PostProcessLoad(mHost);
    // UW.Blur is not installed, so the effect is logged as missing, yet the preset still knows its
    // name and times.
    EXPECT_EQ(mHost->mLog.size(), 1u);
    EXPECT_EQ(loaded->GetType(), kFilterPresetType_AnchorToOutPoint);
    EXPECT_EQ(loaded->GetDescription(), u"Softer");
    EXPECT_EQ(loaded->GetMediaType(), kMediaType_Video);
    EXPECT_EQ(loaded->GetFilterMatchName(), u"UW.Blur");
    EXPECT_EQ(loaded->GetAnchorInPoint(), TickTime(1.0));
    EXPECT_EQ(loaded->GetAnchorOutPoint(), clip->GetContentDuration());
    EXPECT_EQ(loaded->GetSpeed(), 2.0);
    EXPECT_EQ(loaded->GetFirstKeyframeTime(), TickTime(2.0));
    EXPECT_EQ(loaded->GetLastKeyframeTime(), TickTime(4.0));
    mRoot->Undo(2);
    EXPECT_EQ(Save(preset), made);

    // A preset of version 1 is taken to have normal speed, even though this text says 2.
    EXPECT_EQ(Read<IFilterPreset>(WithVersion(made, "FilterPreset", 1))->GetSpeed(), 1.0);
    // Without a component there are no keyframes, and the times fall back to the widest range
    // there is.
    const IFilterPresetRef bare = Read<IFilterPreset>(Replace(made, "<Component ObjectRef=\"\\d+\"/>", ""));
    EXPECT_EQ(bare->GetFirstKeyframeTime(), -kTime_Max);
    EXPECT_EQ(bare->GetLastKeyframeTime(), kTime_Max);
    // 3 is not accepted as a preset type and throws before a preset is made.
    EXPECT_THROW(FilterPresetFactory::CreatePreset(clip, blur, 3, {}), qelcore::config::Error);
    mReports.Take();
}
