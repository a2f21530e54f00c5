/*
 * Drives video and audio component chains through edits, undo, saving and loading, and checks the
 * order of the components, their IDs, the messages sent and the text saved. A typical test fills a
 * chain from a string of names, runs actions on it through the root and compares names or saved
 * text. Intrinsic components with default settings may be saved as mere flags, from which a
 * factory makes them again when somebody looks, so tests that read them back keep a
 * TestIntrinsicFactories alive meanwhile. Later tests cover threads that share a chain, damaged
 * text, track references, audio delays and effect slots.
 */
#include "TestComponents.h"
#include <CV/Audio/IAudioMeter.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Sequence/SequenceFactory.h>
#include <Component/Mixer/AudioFader.h>
#include <Component/Mixer/AudioSend.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/TestMemory.h>
#include <UlvoFoundation/ClassFactory.h>
#include <Zephyrbase/TimeTransform.h>
#include <thread>

using namespace CV;

namespace {
class ChainTest : public ComponentFixture {
protected:
    /// Words as GetNames gives them. Other words than those of intrinsic components make effects.
    ComponentChainRef MakeChain(const std::string& inNames, bool inIsVideo = true)
    {
        constexpr auto kStereo = ZB::kAudioChannelType_Stereo;
        const auto factory = MakeObject<TestIntrinsicFactory>();
        const auto chain = inIsVideo ? ComponentChainRef(CreateVideoComponentChain())
                                     : ComponentChainRef(CreateAudioComponentChain(kStereo, kTestSampleRate));
        std::istringstream words(inNames);
        for (std::string word; words >> word;) {
            // The four intrinsic names are matched before the kind of chain is looked at; other
            // words become effects of that kind. Video effects get the prefix UW., which GetNames
            // leaves out: "UW.B" is listed as B.
            chain->AppendComponent(word == "Opacity"  ? factory->CreateOpacityComponent()
                                   : word == "Motion" ? factory->CreateMotionComponent()
                                   : word == "Volume" ? factory->CreateVolumeComponent(kStereo, kTestSampleRate)
                                   : word == "Channels"
                                       ? factory->CreateChannelVolumeComponent(kStereo, kTestSampleRate)
                                   : inIsVideo ? CreateTestVideoEffect("UW." + word)
                                               : CreateTestAudioEffect(word));
        }
        return Rooted(chain);
    }
    ComponentChainRef MakeAudioChain(const std::string& inNames) { return MakeChain(inNames, /*inIsVideo=*/false); }

    // Drops the ID counter from saved text. Undo does not turn the counter back, so the text from
    // before an edit and the text after its undo may differ in this number.
    static std::string WithoutCounter(const std::string& inText)
    {
        return std::regex_replace(inText, std::regex("<NextComponentID>\\d+"), "");
    }
    /// Checks the edit, its one message, its undo and its redo.
    void CheckEdit(const ComponentChainRef& inChain, const IActionRef& inAction, const std::string& inNames)
    {
        const std::string before = WithoutCounter(Save(inChain));
        // Counting also takes the messages away, so this call discards those of earlier edits and
        // the count below covers this edit alone.
        CountMessages<ComponentChainStructureChangedMessage>();
        // Actions on a video chain must say that they need no data lock, those on an audio chain
        // that they do.
        EXPECT_EQ(inAction->NeedsNoDataLock(), inChain->IsVideo());
        Do(inAction);
        EXPECT_EQ(GetNames(inChain), inNames);
        EXPECT_EQ(CountMessages<ComponentChainStructureChangedMessage>(), 1u);
        // The counter stays in this text, since redo has to end with the same IDs and the same
        // counter as the first run.
        const std::string after = Save(inChain);
        mRoot->Undo();
        EXPECT_EQ(WithoutCounter(Save(inChain)), before);
        mRoot->Redo();
        EXPECT_EQ(Save(inChain), after);
    }
    static ZB::ITimeTransformRef From(double inSeconds)
    {
        return ZB::CreateTimeTransform(TickTime(inSeconds), 1.0, kTime_Min, kTime_Max);
    }
    // Both transforms start at zero, so the pasted keyframes are not shifted in time.
    static IActionRef PasteAttributes(const ComponentChainRef& inChain, const ComponentChainRef& inSource)
    {
        return inChain->CreatePasteAttributesAction(inSource, From(0), From(0), {}, {});
    }
    static ISequenceRef MakeSequence()
    {
        return SequenceFactory::CreateSequence(u"Cut", qelmediatypes::kFrameRate_VideoPAL, {0, 0, 720, 576}, {}, {});
    }
};
}

TEST_F(ChainTest, EditsAreAnnouncedOnceAndUndone)
{
    for (const bool isVideo : {true, false}) {
        const ComponentChainRef chain = MakeChain("A B C", isVideo);
        const auto at = [&](UInt32 inIndex) { return chain->GetComponent(inIndex); };
        const auto make = [&](const char* inName) {
            return isVideo ? CreateTestVideoEffect(inName) : CreateTestAudioEffect(inName);
        };
        CheckEdit(chain, chain->CreateAppendComponentAction(make("D")), "A B C D");
        CheckEdit(chain, chain->CreateInsertComponentAction(make("E"), 1), "A E B C D");
        // Five components end at index 5, yet 6 is accepted too and appends. Two past the end is
        // refused: ARefusedEditChangesNothing tries index 5 on three components.
        CheckEdit(chain, chain->CreateInsertComponentAction(make("F"), 6), "A E B C D F");
        // The second argument is the component to stand behind: here A goes behind C, then D
        // behind E. An empty reference in the third move puts F in front.
        CheckEdit(chain, chain->CreateMoveComponentAction(at(0), at(3)), "E B C A D F");
        CheckEdit(chain, chain->CreateMoveComponentAction(at(4), at(0)), "E D B C A F");
        CheckEdit(chain, chain->CreateMoveComponentAction(at(5), {}), "F E D B C A");
        CheckEdit(chain, chain->CreateRemoveComponentAction(1), "F D B C A");
        CheckEdit(chain, chain->CreateRemoveComponentAction(at(4)), "F D B C");
        CheckEdit(chain, chain->CreateClearComponentsAction(), "");
    }
}

TEST_F(ChainTest, AnIDIsNeverGivenTwiceAndCopiesKeepThem)
{
    // A and B take the IDs 1 and 2, so the next effect gets 3. Undo sets that effect back to 0 but
    // does not free the number, and the effect after it gets 4.
    const ComponentChainRef chain = MakeChain("A B");
    const IComponentRef first = CreateTestVideoEffect("UW.C"), second = CreateTestVideoEffect("UW.D");
    Do(chain->CreateAppendComponentAction(first));
    EXPECT_EQ(first->GetID(), 3);
    mRoot->Undo();
    EXPECT_EQ(first->GetID(), 0);
    Do(chain->CreateAppendComponentAction(second));
    EXPECT_EQ(chain->GetComponentByID(4), second);
    EXPECT_FALSE(chain->GetComponentByID(3));

    const IComponentChainRef copy = chain->Clone();
    EXPECT_EQ(Save(copy), Save(chain));
    // The copied chain has components of its own with the same IDs, so it does not find the
    // original object. A component cloned by itself belongs to no chain and has ID 0.
    EXPECT_EQ(copy->FindComponentIndex(second), kComponentIndex_Invalid);
    EXPECT_EQ(second->Clone()->GetID(), 0);
}

TEST_F(ChainTest, ARefusedEditChangesNothing)
{
    const ComponentChainRef chain = MakeChain("Opacity A B");
    const IComponentRef stranger = CreateTestVideoEffect("UW.C"), member = chain->GetComponent(1);
    const std::string before = WithoutCounter(Save(chain));
    // One component of this chain and one of another: the paste must refuse the pair as a whole
    // and not take the first.
    const Components foreign{member, MakeChain("Motion")->GetComponent(0)};
    // These actions are created outside EXPECT_THROW, so creating them has to succeed; the bad
    // index or component is noticed only when they are executed.
    for (const IActionRef& action :
         {chain->CreateInsertComponentAction(stranger, 5), chain->CreateRemoveComponentAction(stranger),
          chain->CreateMoveComponentAction(stranger, member), chain->CreateMoveComponentAction(member, stranger),
          chain->CreatePasteFiltersAction(foreign, From(0), From(0), {}, {})})
        EXPECT_THROW(mRoot->Execute(action), exInvalidComponentIndex);
    EXPECT_THROW(mRoot->Execute(chain->CreateRemoveComponentAction(3)), qelcore::config::Error);
    EXPECT_THROW(mRoot->Execute(chain->CreateAppendComponentAction(member)), qelcore::config::Error);
    EXPECT_ANY_THROW(mRoot->Execute(chain->CreateAppendComponentAction(CreateTestAudioEffect("Echo"))));
    // Unlike the edits in the loop, a ripple from a negative time is refused when the action is
    // created, before anything is executed.
    EXPECT_THROW(chain->CreateRippleAction(TickTime(-1.0), TickTime(1.0)), qelcore::config::Error);
    EXPECT_EQ(WithoutCounter(Save(chain)), before);
    EXPECT_EQ(stranger->GetID(), 0);
    mReports.Take();
}

TEST_F(ChainTest, EditsAreWholeWhenMemoryRunsOut)
{
    for (const bool isVideo : {true, false}) {
        const ComponentChainRef chain = MakeChain("A B", isVideo), source = MakeChain("C", isVideo);
        const auto describe = [&] { return WithoutCounter(Save(chain)); };
        const auto names = [&] { return GetNames(chain); };
        const auto executor = mRoot->GetExecutor();
        // Pasted components get new IDs, which may depend on how many were drawn in earlier tries.
        // Names are compared here because they do not contain IDs; describe would.
        ExpectWholeOrNotAtAll(
            executor, [&] { return PasteAttributes(chain, source); }, names);
        // Index 2 exists only because the paste above has been carried out: the chain began with
        // two components and now has three. The order of these calls matters.
        ExpectWholeOrNotAtAll(
            executor, [&] { return chain->CreateMoveComponentAction(chain->GetComponent(2), {}); }, describe);
        ExpectWholeOrNotAtAll(
            executor, [&] { return chain->CreateClearComponentsAction(); }, describe, Shortage::kLasting);
    }
}

TEST_F(ChainTest, ChangesOfParametersArriveAsOneMessageOfComponentAndChain)
{
    const ComponentChainRef chain = MakeChain("");
    const IComponentRef blur = Rooted(CreateTestVideoEffect("UW.Blur", {{"A", 1.0f}, {"B", 2.0f}}));
    chain->AppendComponent(blur);
    const auto set = [&](UInt32 inIndex) {
        return IComponentParamEditorRef(blur->GetParam(inIndex))->CreateSetValueAction(MakeKeyframe(0, 5.0f));
    };
    // Parameter 1 is set before parameter 0. The single message has to list both in the order in
    // which they were set, not in the order of their indices.
    Do(CompoundAction::Create({set(1), set(0)}));
    const auto messages = mRoot->TakeMessages<ComponentParamsChangedMessage>();
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_EQ(messages[0].mParam2, (ComponentParams{blur->GetParam(1), blur->GetParam(0)}));
    EXPECT_EQ(CountMessages<ComponentChainChangedMessage>(), 1u);

    Do(blur->CreateSetBypassAction(true));
    EXPECT_TRUE(blur->IsBypassed());
    EXPECT_EQ(CountMessages<ComponentChainChangedMessage>(), 1u);
    mRoot->Undo();
    EXPECT_FALSE(blur->IsBypassed());
    // Nobody has taken messages of this type so far, so the bypass edit and its undo make two. The
    // chain's messages were counted in between and came to one for the edit.
    EXPECT_EQ(CountMessages<ComponentChangedMessage>(), 2u);
}

TEST_F(ChainTest, KeyframesFollowRipplesAndOffsets)
{
    const ComponentChainRef chain = MakeChain("A B");
    for (const IComponentRef& component : chain->GetComponents()) Animate(component, 0, {{1, 1.0f}, {4, 2.0f}});
    const IComponentParamRef param = chain->GetComponent(1)->GetParam(0);
    // Three seconds are put in at second 2: the keyframe at 1 stays and the one at 4 moves to 7.
    // The offset of -1 then gives 0 and 6. Reading the second component shows that the edits reach
    // past the first.
    Do(chain->CreateRippleAction(TickTime(2.0), TickTime(3.0)));
    EXPECT_EQ(GetKeyframeSeconds(param), (std::vector<double>{1, 7}));
    Do(chain->CreateOffsetKeyframesAction(TickTime(-1.0)));
    EXPECT_EQ(GetKeyframeSeconds(param), (std::vector<double>{0, 6}));
    mRoot->Undo(2);
    EXPECT_EQ(GetKeyframeSeconds(param), (std::vector<double>{1, 4}));
}

// Pasting takes the intrinsic components out wherever they lie and puts those of the source in
// front. "Old Motion" with "Opacity A Motion" pasted becomes "Opacity Motion A Old": the pasted
// effect comes behind the intrinsic components and before the old effect.
TEST_F(ChainTest, PastedAttributesReplaceTheIntrinsicComponentsInFront)
{
    const struct {
        const char *mTarget, *mSource, *mResult;
    } cases[] = {{"Opacity Motion Old", "Opacity Motion A B", "Opacity Motion A B Old"},
                 {"Old Motion", "Opacity A Motion", "Opacity Motion A Old"},
                 {"", "A B", "A B"}};
    for (const auto& [target, source, result] : cases) {
        const ComponentChainRef chain = MakeChain(target);
        CheckEdit(chain, PasteAttributes(chain, MakeChain(source)), result);
    }
    // Source and target are the same chain here, so the source has to be read before the target
    // changes. A is then there twice, and the intrinsic components once.
    const ComponentChainRef own = MakeChain("Opacity Motion A");
    CheckEdit(own, PasteAttributes(own, own), "Opacity Motion A A");
    // In audio chains the pasted effects go between Volume and Channels, not behind both as in
    // video chains.
    const ComponentChainRef audio = MakeAudioChain("Volume Channels Old");
    CheckEdit(audio, PasteAttributes(audio, MakeAudioChain("Volume Channels A")), "Volume A Channels Old");
}

TEST_F(ChainTest, PastedFiltersLearnTheirPlaceAndTime)
{
    const ComponentChainRef chain = MakeChain("Opacity Motion Old"), source = MakeChain("Motion A B");
    SetValue(source->GetComponent(0), 1, 50.0f);
    Animate(source->GetComponent(1), 0, {{11, 1.0f}});
    const ISequenceRef sequence = MakeSequence();
    // Motion replaces the Motion that is there. A and B are each put directly behind the intrinsic
    // components, so the later one ends up in front: B A. The keyframe at 11 lies one second after
    // the source start of 10 and lands at 21, one second after the target start of 20.
    CheckEdit(chain, chain->CreatePasteFiltersAction(source->GetComponents(), From(10), From(20), sequence, {}),
              "Opacity Motion B A Old");
    EXPECT_EQ(GetValue<float>(chain->GetComponent(1), 1), 50.0f);
    EXPECT_EQ(GetKeyframeSeconds(chain->GetComponent(3)->GetParam(0)), std::vector<double>{21});
    // The paste works on copies, so the keyframe of the source keeps its time.
    EXPECT_EQ(GetKeyframeSeconds(source->GetComponent(1)->GetParam(0)), std::vector<double>{11});
    EXPECT_EQ(IVideoFilterComponentRef(chain->GetComponent(3))->GetSequence(), sequence);
}

// An intrinsic component may be left out of the saved text only if loading puts it back in the
// same place. "Motion" and "A Motion" can do without it, while "Motion A" has to store it.
// mLeftOut is the number of components that the factory must make on loading.
TEST_F(ChainTest, DefaultsAreLeftOutOnlyWhereTheyComeBack)
{
    const TestIntrinsicFactories factories;
    const struct {
        const char* mNames;
        bool mIsVideo;
        int mLeftOut;
    } cases[] = {{"Opacity Motion A", true, 2},   {"Motion", true, 1},
                 {"A Motion", true, 1},           {"Opacity A Motion", true, 1},
                 {"Motion A", true, 0},           {"Motion Opacity", true, 0},
                 {"A Opacity Motion", true, 0},   {"Volume Channels A", false, 2},
                 {"Volume A Channels", false, 0}, {"A Volume", false, 0}};
    for (const auto& [names, isVideo, leftOut] : cases) {
        const ComponentChainRef chain = MakeChain(names, isVideo);
        Save(chain);
        // Cleared after the first save, so that anything made during that save is not counted.
        factories->mMadeCount = 0;
        const ComponentChainRef loaded = Reload(chain);
        // Saved before anybody asks for the components. GetNames below looks at them, and the save
        // after that must still give the same text.
        const std::string unseen = Save(loaded);
        EXPECT_EQ(GetNames(chain), names);
        EXPECT_EQ(GetNames(loaded), names);
        EXPECT_EQ(factories->mMadeCount, leftOut) << names;
        EXPECT_EQ(Save(loaded), unseen) << names;
    }
}

TEST_F(ChainTest, DefaultsCostNoIDsUntilOneIsStored)
{
    const TestIntrinsicFactories factories;
    mHost->InstallVideo("UW.A");
    mHost->InstallAudio("A");
    for (const ComponentChainRef& chain : {MakeChain("Opacity Motion A"), MakeAudioChain("Volume Channels A")}) {
        const ComponentChainRef loaded = Rooted(Reload(chain));
        EXPECT_EQ(Save(loaded), Save(chain));
        // The saved components had the IDs 1 to 3, so the counter stands at 4. The two defaults
        // take 4 and 5 when they are made, yet the text stays equal to that of the first chain.
        EXPECT_EQ(loaded->GetComponent(1)->GetID(), 5);
        EXPECT_EQ(Save(loaded->Clone()), Save(chain));

        // A changed value means that this component can no longer be saved as a default. It is
        // stored with its ID, and the remaining default and the effect appended below must not get
        // the same one.
        SetValue(loaded->GetComponent(1), 1, 0.25f);
        const ComponentChainRef touched = Reload(loaded);
        EXPECT_EQ(Save(touched), Save(loaded));
        touched->AppendComponent(chain->GetComponent(2)->Clone());
        std::set<SInt32> ids;
        for (const IComponentRef& component : touched->GetComponents()) ids.insert(component->GetID());
        EXPECT_EQ(ids.size(), 4u);
    }
}

TEST_F(ChainTest, AnIntrinsicComponentThatWasTouchedIsStoredWithAllThatWasSet)
{
    const TestIntrinsicFactories factories;
    mHost->InstallIntrinsic();
    const auto getKey = [] { return ImmutableString::CreateStatic("Timestamp"); };
    using Touch = std::function<void(const IComponentRef&)>;
    // Each entry changes one thing that a mere default flag could not bring back: a value, a lock,
    // time variation, a property of the component or of a parameter, private data, the intrinsic
    // mark or the bypass.
    const Touch touches[] = {
        [](const IComponentRef& inEffect) {
            // The first parameter need not be a float, so it is searched for. The loop has no
            // bound and relies on the component having one.
            UInt32 index = 0;
            while (inEffect->GetParam(index)->GetType() != ZB::kParamType_Float32) ++index;
            SetValue(inEffect, index, 0.75f);
        },
        [](const IComponentRef& inEffect) { IComponentParamPrivateRef(inEffect->GetParam(1))->SetLocked(true); },
        [](const IComponentRef& inEffect) {
            const IComponentParamRef param = inEffect->GetParam(0);
            IComponentParamPrivateRef(param)->SetTimeVarying(!param->IsTimeVarying(), /*inNotify=*/false);
        },
        [&](const IComponentRef& inEffect) { IPropertiesRef(inEffect)->SetValue(getKey(), 1, /*inPersistent=*/true); },
        [&](const IComponentRef& inEffect) {
            IPropertiesRef(inEffect->GetParam(0))->SetValue(getKey(), 1, /*inPersistent=*/true);
        },
        [](const IComponentRef& inEffect) {
            if (const IVideoFilterComponentRef video{inEffect}) video->GetVideoFilter()->SetPrivateData(Bytes("state"));
            else IAudioFilterComponentRef(inEffect)->GetAudioFilter()->SetOpaqueData(Bytes("state"));
        },
        [](const IComponentRef& inEffect) { inEffect->SetIntrinsic(false); },
        [](const IComponentRef& inEffect) { ComponentRef(inEffect)->SetBypass(true); }};
    for (const bool isVideo : {true, false}) {
        for (std::size_t touch = 0; touch < std::size(touches); ++touch) {
            for (const UInt32 index : {0, 1}) {
                const ComponentChainRef chain =
                    isVideo ? MakeChain("Opacity Motion") : MakeAudioChain("Volume Channels");
                touches[touch](chain->GetComponent(index));
                const ComponentChainRef loaded = Reload(chain);
                // Clones are compared because a clone has ID 0, whereas the IDs of the loaded
                // components can differ from those in the first chain.
                const std::string text = Save(loaded->GetComponent(index)->Clone());
                EXPECT_EQ(WithoutTimestamps(text), WithoutTimestamps(Save(chain->GetComponent(index)->Clone())))
                    << "touch " << touch << " of " << GetNames(chain) << ", " << index;
            }
        }
    }

    const ComponentChainRef chain = MakeChain("Opacity Motion");
    // Only Motion is touched. Opacity must still be saved as a flag, so the two are decided
    // separately.
    SetValue(chain->GetComponent(1), 7, 30.0f);
    EXPECT_TRUE(Contains(Save(chain), "DefaultOpacity"));
    EXPECT_EQ(GetValue<float>(Reload(chain)->GetComponent(1), 7), 30.0f);
}

TEST_F(ChainTest, AChainTellsItsEffectsWhereTheyAre)
{
    const ComponentChainRef chain = MakeChain("A"), other = MakeChain("B");
    const ISequenceRef sequence = MakeSequence(), former = MakeSequence();
    // The effect is to take the sequence of whichever chain it is in. It begins with former in the
    // other chain and gets sequence when it is appended here. Undoing the last change gives
    // sequence again, and undoing the append and the removal puts it back in the other chain with
    // former.
    Do(chain->CreateSetSequenceAction(sequence));
    const IComponentRef effect = other->GetComponent(0);
    other->SetSequence(former);
    const auto getSequence = [&] { return IVideoFilterComponentRef(effect)->GetSequence(); };
    Do(other->CreateRemoveComponentAction(effect));
    Do(chain->CreateAppendComponentAction(effect));
    EXPECT_EQ(getSequence(), sequence);
    Do(chain->CreateSetSequenceAction(former));
    mRoot->Undo();
    EXPECT_EQ(getSequence(), sequence);
    mRoot->Undo(2);
    EXPECT_EQ(getSequence(), former);
}

TEST_F(ChainTest, AnEffectCannotComeBackWhileAnotherProjectHasIt)
{
    const ComponentChainRef chain = MakeChain("A B C");
    const IComponentRef effect = chain->GetComponent(1);
    Do(chain->CreateClearComponentsAction());
    // This second step makes Undo(2) fail halfway: the append is undone first, then the clearing
    // cannot be, because B lies in the other project. The chain must then be as it was before the
    // call, with D in it.
    Do(chain->CreateAppendComponentAction(CreateTestVideoEffect("UW.D")));

    const auto otherRoot = MakeObject<TestRoot>();
    const ComponentChainRef other(CreateVideoComponentChain());
    otherRoot->AddChild(other);
    EXPECT_EQ(otherRoot->Execute(other->CreateAppendComponentAction(effect)), kResult_Success);
    const std::string before = Save(chain), otherBefore = Save(other);
    EXPECT_THROW(mRoot->Undo(2), qelcore::config::Error);
    EXPECT_EQ(Save(chain), before);
    EXPECT_EQ(Save(other), otherBefore);

    // Taking B out of the other project lets the same undo succeed. Now B is here again, so the
    // redo over there has to fail in its turn.
    otherRoot->Undo();
    mRoot->Undo(2);
    EXPECT_EQ(GetNames(chain), "A B C");
    const std::string after = Save(chain);
    EXPECT_THROW(otherRoot->Redo(), qelcore::config::Error);
    EXPECT_EQ(Save(chain), after);
    mReports.Take();
}

TEST_F(ChainTest, AnEffectLiesInOneChainAtATime)
{
    const ComponentChainRef chain = MakeChain("A B"), other = MakeChain("C");
    const IComponentRef effect = chain->GetComponent(0);
    // Created while the effect still lies in the first chain. Whether it is free is decided on
    // execution, so the same action fails now and succeeds after the removal below.
    const IActionRef append = other->CreateAppendComponentAction(effect);
    const std::string before = Save(chain);
    EXPECT_THROW(mRoot->Execute(append), qelcore::config::Error);
    EXPECT_EQ(Save(chain), before);
    mReports.Take();

    Do(chain->CreateRemoveComponentAction(effect));
    // Leaves no undo step for the append. The undo that follows must not bring A back into the
    // first chain, as the other chain has it by now.
    mRoot->GetExecutor()->ExecuteWithoutUndo(append, /*inNotify=*/true, /*inQuiet=*/false);
    mRoot->Undo();
    EXPECT_EQ(GetNames(chain) + ", " + GetNames(other), "B, C A");
    mRoot->Redo();
    EXPECT_EQ(GetNames(other), "C A");
}

TEST_F(ChainTest, IDsGoOnFromTheHighestThatIsStored)
{
    // Without a stored counter, loading has to derive it from the components: the highest ID is 3,
    // so the next effect gets 4.
    const std::string text = Replace(Save(MakeChain("A B C")), "<NextComponentID>\\d+</NextComponentID>", "");
    const auto chain = Read<ComponentChain>(text);
    chain->AppendComponent(CreateTestVideoEffect("UW.D"));
    EXPECT_EQ(chain->GetComponent(3)->GetID(), 4);
}

TEST_F(ChainTest, DefaultsAreMadeOnlyForSomebodyWhoLooks)
{
    const TestIntrinsicFactories factories;
    const ComponentChainRef chain = Rooted(Reload(MakeChain("Opacity Motion")));
    factories->mMadeCount = 0;
    const ISequenceRef first = MakeSequence(), second = MakeSequence();
    // From here to the check of mMadeCount the chain is changed, copied and saved without its
    // defaults being made. What was set meanwhile has to be applied when they are made.
    chain->SetSequence(first);
    Do(chain->CreateRippleAction(kTime_Zero, TickTime(1.0)));
    Do(chain->CreateSetSequenceAction(second));
    const IComponentChainRef copy = chain->Clone();
    EXPECT_FALSE(chain->HasNonIntrinsicComponents());
    EXPECT_EQ(Save(copy), Save(chain));
    EXPECT_EQ(factories->mMadeCount, 0);

    CountMessages<ComponentChainStructureChangedMessage>();
    // The first look makes both defaults. They take the IDs 3 and 4, since 1 and 2 were used by
    // the chain that was saved, and no message is sent because the chain has not changed for its
    // users.
    const IComponentRef opacity = chain->GetComponent(0);
    EXPECT_EQ(opacity->GetID(), 3);
    EXPECT_EQ(chain->GetComponent(1)->GetID(), 4);
    EXPECT_TRUE(opacity->GetParam(0)->IsTimeVarying());
    EXPECT_EQ(CountMessages<ComponentChainStructureChangedMessage>() + CountMessages<ComponentChainChangedMessage>(),
              0u);
    EXPECT_EQ(IVideoFilterComponentRef(opacity)->GetSequence(), second);
    // The action ran before the component existed, and its undo must reach it all the same.
    mRoot->Undo();
    EXPECT_EQ(IVideoFilterComponentRef(opacity)->GetSequence(), first);
    EXPECT_EQ(GetNames(copy), "Opacity Motion");
}

TEST_F(ChainTest, WithoutAFactoryTheFlagsLastUntilAnEditTakesThem)
{
    const auto saveWithFactories = [&] {
        // Lives only as long as the lambda runs, so the chain below is loaded and edited with no
        // factory present. The texts returned contain the flags.
        const TestIntrinsicFactories factories;
        return std::pair(Save(MakeChain("Opacity Motion A")), Save(MakeChain("Opacity Motion")));
    };
    const auto [stored, source] = saveWithFactories();
    const ComponentChainRef chain = Rooted(Load<ComponentChain>(stored));
    // The flags of Opacity and Motion cannot be turned into components here, so the names show
    // only effects. Saving must still pass the flags on.
    Do(chain->CreateAppendComponentAction(CreateTestVideoEffect("UW.B")));
    EXPECT_EQ(GetNames(chain), "A B");
    const std::string edited = Save(chain);
    Do(PasteAttributes(chain, Load<ComponentChain>(source)));
    const std::string pasted = Save(chain);
    mRoot->Undo();
    // Clearing takes away the flags along with the effects, and its undo brings both back. The
    // paste has been undone before this, so that the last text has A and B alone beside the flags.
    Do(chain->CreateClearComponentsAction());
    EXPECT_FALSE(Contains(Save(chain), "Default"));
    mRoot->Undo();
    mReports.Take();

    const TestIntrinsicFactories factories;
    for (const std::string& text : {edited, pasted, Save(chain)})
        EXPECT_EQ(GetNames(Load<IComponentChain>(text)), "Opacity Motion A B");
}

TEST_F(ChainTest, RenderersMakeTheVolumesOnceWhileTheChainIsSaved)
{
    const TestIntrinsicFactories factories;
    const std::string text = Save(MakeAudioChain("Volume Channels A"));
    // A clash between threads need not show in one run, so a fresh chain is loaded twenty times,
    // each with its defaults not yet made.
    for (int round = 0; round < 20; ++round) {
        const auto chain = Rooted(Load<IAudioComponentChain>(text));
        const std::string unseen = Save(chain);
        std::vector<IAudioProcessorRef> one, another;
        {
            // Both threads may be the first to need the volumes while this thread saves. The
            // jthreads join at the end of the block, so the two lists are complete when compared.
            // Equal pointers show that the volumes were made only once.
            const std::jthread first([&] { chain->GetProcessors(one); });
            const std::jthread second([&] { chain->GetProcessors(another); });
            EXPECT_EQ(Save(chain), unseen);
        }
        EXPECT_EQ(one.size(), 3u);
        EXPECT_EQ(one, another);
    }
}

TEST_F(ChainTest, ADamagedListLosesWhatDoesNotBelongThere)
{
    const std::string text = Save(MakeChain("A B"));
    // The group keeps the text up to the reference, and the digits behind it are replaced. In
    // "$012" the group is written with two digits, $01, so the 2 that follows is the new
    // reference; "$12" could be taken for group 12.
    const std::string second = "(<Component Index=\"1\" ObjectRef=\")\\d+";
    EXPECT_EQ(GetNames(Load<IComponentChain>(Replace(text, second, "$012"))), "A"); // A once more
    EXPECT_EQ(GetNames(Load<IComponentChain>(Replace(text, second, "$013"))), "A"); // its parameter
    // An ID of 0 is not kept. B has 2 and the counter stands at 3, so A gets 3.
    EXPECT_EQ(Load<IComponentChain>(Replace(text, "<ID>1<", "<ID>0<"))->GetComponent(0)->GetID(), 3);
    EXPECT_FALSE(Read<IComponentChain>(WithVersion(text, "ComponentChain", 0)));
    mReports.Take();
}

TEST_F(ChainTest, TellsTheTracksThatEffectsUse)
{
    const ComponentChainRef chain = MakeChain("");
    // The parameter is one higher than the track index: 3 means track 2. The value 0xFFFFFFFF adds
    // no track.
    const auto picker = [](UInt32 inValue) { return TestVideoFilter::Param{"Track", inValue, -1, 13}; };
    chain->AppendComponent(CreateTestVideoEffect("UW.Blend", {picker(3), picker(0xFFFFFFFF)}));
    chain->AppendComponent(CreateTestVideoEffect("OJ.KVRN Legacy Key Track Matte", {picker(5)}));
    chain->AppendComponent(CreateTestVideoEffect("OJ.KVRN Legacy Key Track Matte", {picker(7)}));
    // A bypassed matte still refers to its track, so 6 is among all tracks but not among the
    // mattes in use.
    Do(chain->GetComponent(2)->CreateSetBypassAction(true));
    std::set<SInt32> all, mattes;
    IVideoComponentChainRef(chain)->CollectReferencedTrackIndices(all, mattes);
    EXPECT_EQ(all, (std::set<SInt32>{2, 4, 6}));
    EXPECT_EQ(mattes, std::set<SInt32>{4});
}

TEST_F(ChainTest, AnAudioChainHandsOnItsSettings)
{
    const IAudioComponentChainRef chain = CreateAudioComponentChain(ZB::Make51ChannelLabels(), FrameRate(44100));
    chain->SetAutomationMode(kAutomationMode_Touch);
    ComponentChainRef(chain)->AppendComponent(CreateTestAudioEffect("Echo"));
    // Installed after the effect was made, so a copy or a reloaded effect can have a parameter
    // that the first one lacks. That last parameter must get the automation mode of the chain too.
    mHost->InstallAudio("Echo", {0.1f, 0.2f}); // one parameter more
    for (const auto& each : {ComponentChainRef(chain), ComponentChainRef(ComponentChainRef(chain)->Clone()),
                             ComponentChainRef(Reload(chain))}) {
        const IComponentRef echo = each->GetComponent(0);
        const IAudioComponentConfigRef config(echo);
        EXPECT_EQ(config->GetChannelType(), ZB::kAudioChannelType_51);
        EXPECT_EQ(config->GetChannelLayout(), ZB::Make51ChannelLabels());
        EXPECT_EQ(config->GetFrameRate(), FrameRate(44100));
        EXPECT_EQ(IAudioComponentParamPrivateRef(echo->GetParams().back())->GetAutomationMode(), kAutomationMode_Touch);
    }
    EXPECT_EQ(CreateAudioComponentChain(ZB::AudioChannelLayout(3), kTestSampleRate)->GetChannelType(),
              ZB::kAudioChannelType_Custom);
}

TEST_F(ChainTest, SendsKnowTheDelayInFrontOfThemAndBehind)
{
    const ComponentChainRef chain = MakeAudioChain("");
    const IAudioComponentChainRef audio(chain);
    const AudioSendRef early = AudioSend::Create(0), late = AudioSend::Create(1);
    for (const IComponentRef& component : Components{early, CreateTestAudioEffect("Echo", {}, 10), late})
        chain->AppendComponent(component);
    // Bypassing Echo removes its processor and its delay of 10 frames. The dependency of the first
    // send falls from 10 to 0 with it, since it counts what lies behind the send; nothing lies
    // behind the last one. The preroll counts what lies in front and stays at 10 despite the
    // bypass.
    for (const bool isBypassed : {false, true}) {
        Do(chain->GetComponent(1)->CreateSetBypassAction(isBypassed));
        std::vector<IAudioProcessorRef> processors;
        std::vector<SN::DelayDependency> dependencies;
        audio->GetProcessors(processors);
        audio->GetDelayDependencies(dependencies);
        EXPECT_EQ(processors.size(), isBypassed ? 2u : 3u);
        EXPECT_EQ(audio->GetComponentDelay(), isBypassed ? 0 : 10);
        ASSERT_EQ(dependencies.size(), 2u);
        EXPECT_EQ(dependencies[0].mFrames, isBypassed ? 0 : 10);
        EXPECT_EQ(dependencies[1].mFrames, 0);
        EXPECT_EQ(late->GetPreroll(), 10u); // of the documents
    }

    Do(chain->CreateRemoveComponentAction(1));
    EXPECT_EQ(late->GetPreroll(), 0u);
    mRoot->Undo();
    // Behind the late send, the early one has Echo in front of it and so takes over the preroll of
    // 10.
    Do(chain->CreateMoveComponentAction(early, late));
    EXPECT_EQ(early->GetPreroll(), 10u);
}

TEST_F(ChainTest, EffectSlotsKeepTheirOrderAroundFaderAndSends)
{
    ComponentChainRef chain = MakeAudioChain("");
    // Takes the chain by reference, so after the assignment below it works on the new chain. The
    // slot is a number from zero that need not be the index in the chain: B in slot 3 follows A in
    // slot 0 directly.
    const auto set = [&](SInt32 inSlot, const char* inName, bool inPreFader, const char* inNames) {
        const auto filter = MakeObject<TestAudioFilter>(inName);
        CheckEdit(chain, IAudioComponentChainRef(chain)->CreateSetFilterAction(inSlot, filter, inPreFader), inNames);
    };
    set(0, "A", true, "A");
    set(3, "B", true, "A B");

    chain = MakeAudioChain("");
    const IAudioComponentChainRef audio(chain);
    const IComponentRef fader = AudioFader::Create(2), meter(Ulvo::CreateClassInstanceRef(kAudioMeterClassID));
    for (const IComponentRef& component : Components{fader, meter, AudioSend::Create(0)})
        chain->AppendComponent(component);
    // In the calls below, C goes before the fader, A in slot 0 before C, and B replaces A in the
    // same slot. E goes behind the meter but before the send. Setting slot 0 behind the fader
    // takes B away in front of it, as the two sides share their slot numbers.
    EXPECT_EQ(audio->GetFader(), fader);
    EXPECT_EQ(audio->GetMeter(), meter);
    set(2, "C", true, "C AudioFader AudioMeter AudioSend");
    set(0, "A", true, "A C AudioFader AudioMeter AudioSend");
    set(0, "B", true, "B C AudioFader AudioMeter AudioSend");
    set(4, "E", false, "B C AudioFader AudioMeter E AudioSend");
    set(0, "A", false, "C AudioFader AudioMeter A E AudioSend");
    // The name shows the slot counted from one: slot 2 is Effect3, although the effect is first in
    // the chain.
    EXPECT_EQ(chain->GetComponent(0)->GetDisplayName(), u"Effect3: C");
    CheckEdit(chain, audio->CreateRemoveFilterAction(2), "AudioFader AudioMeter A E AudioSend");

    // Slot 2 is empty by now, which counts as an invalid index. A slot number beyond the last one
    // is refused when the action is created.
    EXPECT_THROW(mRoot->Execute(audio->CreateRemoveFilterAction(2)), exInvalidComponentIndex);
    EXPECT_THROW(audio->CreateRemoveFilterAction(kEffectSlotCount), qelcore::config::Error);
    mReports.Take();
}
