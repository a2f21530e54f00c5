/*
 * Tests the mixer components: panners, the fader, the send and the channel matrix. Many tests pass
 * a component through AllRoads and compare the original, its clone and its reloaded document by
 * text, hash or renderer. Show gives the parameters as text, while Render and SN::GetNode reach
 * the node behind a component. Tests of edits first put the component under mRoot with Rooted, so
 * that actions can be run, counted as messages and undone.
 */
#include <CV/Audio/IAudioChannelMatrix.h>
#include <CV/Core/ClassIDs.h>
#include <Component/Mixer/AudioFader.h>
#include <Component/Mixer/AudioPanProcessor.h>
#include <Component/Mixer/AudioSend.h>
#include <Component/Mixer/DirectAudioPanProcessor.h>
#include <Component/Mixer/PanProcessorFactory.h>
#include <Component/TestComponents.h>
#include <Core/TestMemory.h>
#include <UlvoFoundation/ClassFactory.h>

using namespace CV;

namespace {
// The four types up to k16 are paired with one another below. The factory refuses kCustom as a
// type, but a panner made from two explicit channel lists reports it as its input type.
constexpr auto kMono = ZB::kAudioChannelType_Mono;
constexpr auto kStereo = ZB::kAudioChannelType_Stereo;
constexpr auto k51 = ZB::kAudioChannelType_51;
constexpr auto k16 = ZB::kAudioChannelType_16Channel;
constexpr auto kCustom = ZB::kAudioChannelType_Custom;

class MixerTest : public ComponentFixture {
protected:
    static IAudioPanProcessorRef WithRate(const IAudioPanProcessorRef& inPanner)
    {
        IAudioComponentConfigRef(inPanner)->SetFrameRate(kTestSampleRate);
        return inPanner;
    }
    static IAudioPanProcessorRef MakePanner(ZB::AudioChannelType inInput, ZB::AudioChannelType inOutput)
    {
        return WithRate(PanProcessorFactory::CreatePanProcessor(inInput, inOutput));
    }
    /// The object itself, its copy, and what a document makes of it.
    template <class T> std::vector<InterfaceRef<T>> AllRoads(const InterfaceRef<T>& inComponent)
    {
        return {inComponent, InterfaceRef<T>(IComponentRef(inComponent)->Clone()), Reload(inComponent)};
    }
    static std::string GetText(const IComponentParamRef& inParam)
    {
        const ZB::IControlRef control(inParam);
        return Ulvo::MakeStdString(control->GetValueString() + control->GetUnitsString());
    }
    /// What a user sees: "Pan=0.00 LFE=-oodB".
    template <class T> static std::string Show(const InterfaceRef<T>& inComponent)
    {
        std::string text;
        for (const IComponentParamRef& param : IComponentRef(inComponent)->GetParams())
            text += (text.empty() ? "" : " ") + Ulvo::MakeStdString(param->GetName()) + "=" + GetText(param);
        return text;
    }
    static SN::IAudioPanProcessorRef Render(const IAudioPanProcessorRef& inPanner)
    {
        SN::IAudioPanProcessorRef node;
        EXPECT_EQ(inPanner->CreateRenderer(MakeRenderContext(), node), kResult_Success);
        return node;
    }
    // [^] matches line breaks too, which a dot would not, and *? stops at the first closing tag
    // instead of running on to the last one.
    static std::string WithoutParams(const std::string& inText) { return Replace(inText, "<Params[^]*?</Params>", ""); }
    static AudioSendRef MakeSend(const ZB::AudioChannelLayout& inChannels, ZB::AudioChannelType inTarget)
    {
        const AudioSendRef send = AudioSend::Create(2);
        send->SetTargetChannelType(inTarget);
        // The send takes its input channels and automation mode from this chain, so both are set
        // before AppendComponent. The chain is let go at the end, and the send lives on with what
        // it took over.
        const IAudioComponentChainRef chain = CreateAudioComponentChain(inChannels, kTestSampleRate);
        chain->SetAutomationMode(kAutomationMode_Latch);
        ComponentChainRef(chain)->AppendComponent(send);
        send->SetID(0); // as in a copy
        return send;
    }
};
}

TEST_F(MixerTest, EveryPairOfTypesHasItsPanner)
{
    // All 16 pairs of the four types. mClass is the class name without its PanProcessor ending,
    // mRenderer the type number expected in the node, and mIsDirect says which of two node classes
    // to look for. From k16 to k16 is not direct, although the other three inputs to k16 are.
    const struct {
        ZB::AudioChannelType mInput, mOutput;
        const char* mClass;
        SInt32 mRenderer;
        bool mIsDirect;
        const char* mParams;
    } cases[] = {
        {kMono, kMono, "Default", 0, false, ""},
        {kMono, kStereo, "MonoToStereo", 5, false, "Pan=0.00"},
        {kMono, k51, "MonoTo51", 7, false, "Left-Right=0.00 Front-Rear=0.00 Center=100.00% LFE=-oodB"},
        {kMono, k16, "MonoTo16Channel", 11, true, "Pan=0.00"},
        {kStereo, kMono, "StereoToMono", 6, false, ""},
        {kStereo, kStereo, "StereoToStereo", 4, false, "Balance=0.00"},
        {kStereo, k51, "StereoTo51", 8, false, "Left-Right=0.00 Front-Rear=0.00 Center=0.00% LFE=-oodB"},
        {kStereo, k16, "StereoTo16Channel", 12, true, "Balance=0.00"},
        {k51, kMono, "S51ToMono", 9, false, ""},
        {k51, kStereo, "S51ToStereo", 10, false, ""},
        {k51, k51, "Default", 2, false, ""},
        {k51, k16, "S51To16Channel", 13, true, ""},
        {k16, kMono, "AdaptiveDownmix", 14, false, ""},
        {k16, kStereo, "AdaptiveDownmix", 15, false, ""},
        {k16, k51, "AdaptiveDownmix", 16, false, ""},
        {k16, k16, "AdaptiveToAdaptive", 17, false, "Balance=0.00"},
    };
    for (const auto& [input, output, className, renderer, isDirect, params] : cases) {
        SCOPED_TRACE(className);
        const IAudioPanProcessorRef made = MakePanner(input, output);
        for (const IAudioPanProcessorRef& panner : AllRoads(made)) {
            EXPECT_EQ(ISerializeableRef(panner)->GetClassName(), className + std::string("PanProcessor"));
            EXPECT_EQ(panner->GetInputChannelType(), input);
            EXPECT_EQ(panner->GetOutputChannelType(), output);
            EXPECT_EQ(panner->GetInputChannels(), ZB::CreateAudioChannelLayout(input));
            EXPECT_EQ(panner->GetOutputChannels(), ZB::CreateAudioChannelLayout(output));
            EXPECT_EQ(Show(panner), params);
            EXPECT_EQ(GetHash(panner), GetHash(made));
            EXPECT_EQ(Save(panner), Save(made));

            const SN::IAudioPanProcessorRef node = Render(panner);
            const auto* const plain = SN::GetNode<SN::AudioPanNode>(node);
            const auto* const direct = SN::GetNode<SN::DirectAudioPanNode>(node);
            ASSERT_TRUE(isDirect ? direct != nullptr : plain != nullptr);
            EXPECT_EQ(isDirect ? direct->mType : plain->mType, renderer);
            EXPECT_EQ((isDirect ? direct->mParams : plain->mParams).size(), IComponentRef(panner)->GetParamCount());
        }
    }
    // Calls the factory directly, because it returns nothing for these pairs and MakePanner would
    // go on to set a rate on the result.
    EXPECT_FALSE(PanProcessorFactory::CreatePanProcessor(kCustom, kStereo));
    EXPECT_FALSE(PanProcessorFactory::CreatePanProcessor(kMono, ZB::kAudioChannelType_8Channel));
    mReports.Take();
}

TEST_F(MixerTest, EveryControlShowsItsEndsItsMiddleAndWhatLiesBetween)
{
    // Each kind of control shows these values in its own way. Positions are (2 * value - 1) * 100,
    // so 0.25 is -50.00. Center is a percentage. LFE is 20 * log10(value), so 0.25 is -12.04dB,
    // 0.75 is -2.50dB, and 0 has no finite level.
    const float values[] = {0, 0.25f, 0.5f, 0.75f, 1};
    const std::vector<std::string> positions{"-100.00", "-50.00", "0.00", "+50.00", "+100.00"};
    const std::map<UTF16String, std::vector<std::string>> others{
        {u"Center", {"0.00%", "25.00%", "50.00%", "75.00%", "100.00%"}},
        {u"LFE", {"-oodB", "-12.04dB", "-6.02dB", "-2.50dB", "0.00dB"}}};
    for (const auto input : {kMono, kStereo, k51, k16}) {
        for (const auto output : {kMono, kStereo, k51, k16}) {
            const IAudioPanProcessorRef panner = MakePanner(input, output);
            const IComponentRef component(panner);
            std::set<std::vector<UInt8>> hashes;
            for (std::size_t step = 0; step < std::size(values); ++step) {
                for (UInt32 index = 0; index < component->GetParamCount(); ++index) {
                    SetValue(component, index, values[step]);
                    const IComponentParamRef param = component->GetParam(index);
                    const auto other = others.find(param->GetName());
                    EXPECT_EQ(GetText(param), (other == others.end() ? positions : other->second)[step]);
                }
                for (const IAudioPanProcessorRef& each : AllRoads(panner)) EXPECT_EQ(Show(each), Show(panner));
                hashes.insert(GetHash(panner));
            }
            // All parameters move together, so five steps must give five hashes. A panner without
            // parameters hashes the same each time, and the set keeps one.
            EXPECT_EQ(hashes.size(), component->GetParamCount() == 0 ? 1 : std::size(values));
        }
    }
}

TEST_F(MixerTest, ExplicitChannelListsOutlastCopiesAndDocuments)
{
    const ZB::AudioChannelLayout three(3), four(4);
    const IAudioPanProcessorRef between = WithRate(PanProcessorFactory::CreatePanProcessor(four, three));
    std::vector<IAudioPanProcessorRef> panners = AllRoads(between);
    // Only the count is changed to 0; the loaded panner must still have all four input channels.
    panners.push_back(Load<IAudioPanProcessor>(Replace(Save(between), "<NumInputChannels>4", "<NumInputChannels>0")));
    for (const IAudioPanProcessorRef& panner : panners) {
        EXPECT_EQ(panner->GetInputChannelType(), kCustom);
        const SN::IAudioPanProcessorRef node = Render(panner);
        const auto* const given = SN::GetNode<SN::MultiChannelAudioPanNode>(node);
        ASSERT_TRUE(given);
        EXPECT_EQ(given->mInputChannels, four);
        EXPECT_EQ(given->mOutputChannels, three);
        // Each input starts on the channel of its own number, even input 3, for which the list of
        // three has no channel.
        EXPECT_EQ(given->mAssignments, (ChannelAssignments{0, 1, 2, 3}));
        EXPECT_EQ(IComponentRef(panner)->GetParam(0)->GetName(), u"Dummy");
    }
    for (const IAudioPanProcessorRef& panner : AllRoads(WithRate(CreateDefaultPanProcessor(four)))) {
        EXPECT_EQ(panner->GetOutputChannels(), four);
        EXPECT_EQ(SN::GetNode<SN::AudioPanNode>(Render(panner))->mType, SN::kPan_DefaultCustom);
    }
}

TEST_F(MixerTest, AnAssignmentIsCheckedAnnouncedHashedAndKept)
{
    const IAudioPanProcessorRef panner = Rooted(MakePanner(kStereo, k16));
    const IDirectAudioPanProcessorRef direct(panner);
    const auto before = GetHash(panner);
    // Stereo needs exactly two entries, so none, one and three are refused, and so is sending both
    // inputs to channel 1.
    for (const ChannelAssignments& invalid : std::vector<ChannelAssignments>{{}, {0}, {1, 1}, {0, 1, 2}})
        EXPECT_THROW(mRoot->Execute(direct->CreateSetChannelAssignAction(invalid)), qelcore::config::Error);
    EXPECT_EQ(direct->GetChannelAssignments(), (ChannelAssignments{0, 1}));
    EXPECT_THROW(panner->SetNumAdaptiveChannels(17), qelcore::config::Error);

    Do(direct->CreateSetChannelAssignAction({99, 99})); // both are silent
    Do(direct->CreateSetChannelAssignAction({5, 2}));
    EXPECT_EQ(CountMessages<ComponentChangedMessage>(), 2u);
    EXPECT_NE(GetHash(panner), before);
    // Set directly and not by an action, so Undo(2) below takes back just the two assignments,
    // first {5, 2} and then {99, 99}.
    panner->SetNumAdaptiveChannels(8);
    EXPECT_EQ(SN::GetNode<SN::DirectAudioPanNode>(Render(panner))->mNumAdaptiveChannels, 8);
    for (const IAudioPanProcessorRef& each : AllRoads(panner))
        EXPECT_EQ(SN::GetNode<SN::DirectAudioPanNode>(Render(each))->mAssignments, (ChannelAssignments{5, 2}));

    const std::string text = Save(panner);
    // The two digits in $01 matter: $1 followed by the count 0 would read as $10, a different
    // group. A count that does not match the two assignments must make reading fail, and so must
    // channel 5 for both inputs.
    for (const char* const count : {"0", "1", "4000000000"})
        EXPECT_FALSE(Read<IComponent>(Replace(text, "(<NumInputChannels>)2", std::string("$01") + count)));
    EXPECT_FALSE(Read<IComponent>(Replace(text, "<AssignedChannel1>2", "<AssignedChannel1>5")));
    mRoot->Undo(2);
    EXPECT_EQ(GetHash(panner), before);
    const ChannelAssignments others{5, 2};
    // The assignments are back at {0, 1}. When memory runs short during the action they must end
    // up as either that or {5, 2}, with nothing in between.
    ExpectWholeOrNotAtAll(
        mRoot->GetExecutor(), [&] { return direct->CreateSetChannelAssignAction(others); },
        [&] { return testing::PrintToString(direct->GetChannelAssignments()); }, Shortage::kLasting);
    mReports.Take();
}

TEST_F(MixerTest, MonoToSurroundHasADirectMode)
{
    const IAudioPanProcessorRef panner = MakePanner(kMono, k51);
    const auto before = GetHash(panner);
    panner->SetDirectAssignmentModeEnabled(true);
    EXPECT_NE(GetHash(panner), before);
    for (const IAudioPanProcessorRef& each : AllRoads(panner))
        EXPECT_TRUE(SN::GetNode<SN::DirectAudioPanNode>(Render(each)));
    // The mode was on when this text was saved, but a document marked as version 1 has to load
    // with it off.
    const std::string old = WithVersion(Save(panner), "MonoTo51PanProcessor", 1);
    EXPECT_FALSE(Load<IAudioPanProcessor>(old)->IsDirectAssignmentModeEnabled());
}

TEST_F(MixerTest, OldAndDamagedDocumentsGetTheirParameters)
{
    // Makes a document of the old kind: it saves a panner with the given assignments, marks it as
    // version 1 and cuts out the parameters, so that loading has to derive them from the
    // assignments.
    const auto loadOld = [&](ZB::AudioChannelType inInput, const ChannelAssignments& inAssignments) {
        const InterfaceRef<DirectAudioPanProcessor> panner(MakePanner(inInput, k16));
        panner->SetChannelAssignments(inAssignments);
        const std::string text = WithVersion(Save(panner), std::string(panner->GetClassName()), 1);
        return Load<DirectAudioPanProcessor>(WithoutParams(text));
    };
    // Odd or even decides the side: channel 3 is the right half of the pair 2 and 3, channel 2 the
    // left. For stereo the first entry decides the pair, so 5 gives 4 and 5, and the 9 is dropped.
    EXPECT_EQ(Show(loadOld(kMono, {3})), "Pan=+100.00");
    EXPECT_EQ(Show(loadOld(kMono, {2})), "Pan=-100.00");
    EXPECT_EQ(loadOld(kMono, {3})->GetChannelAssignments(), ChannelAssignments{3});
    EXPECT_EQ(loadOld(kStereo, {5, 9})->GetChannelAssignments(), (ChannelAssignments{4, 5}));

    // Nothing was set on these, so they hold their defaults, and loading without parameters has to
    // arrive at the same values.
    for (const IComponentRef& component :
         Components{IComponentRef(MakePanner(kStereo, k51)), AudioFader::Create(2), AudioSend::Create(0)})
        EXPECT_EQ(Show(Load<IComponent>(WithoutParams(Save(component)))), Show(component));

    const IComponentRef wide(MakePanner(kMono, kStereo));
    // Widens the bound to 7 before saving. The reloaded panner must not take it over: 5.0 is cut
    // to 1, which shows as +100.00.
    IComponentParamPrivateRef(wide->GetParam(0))->SetUpperBound(ZB::ParamValue<float>(7));
    const IComponentRef loaded = Reload(wide);
    SetValue(loaded, 0, 5.0f);
    EXPECT_EQ(Show(loaded), "Pan=+100.00");
}

TEST_F(MixerTest, AFaderShowsDecibelsUpToItsBound)
{
    // The argument is the upper bound of the volume as a factor. A value of 3.0 is cut to 2 for
    // the fader, where 20 * log10(2) is +6.02dB, and to 1 for the master, which is 0.00dB; uncut
    // it would be +9.54dB.
    const IComponentRef fader = AudioFader::Create(2), master = AudioFader::Create(1);
    EXPECT_EQ(Show(fader), "Volume=0.00dB Mute=false");
    const auto before = GetHash(IAudioProcessorRef(fader));
    SetValue(fader, 0, 3.0f);
    SetValue(fader, 1, true);
    EXPECT_NE(GetHash(IAudioProcessorRef(fader)), before);
    for (const IComponentRef& each : AllRoads(fader)) EXPECT_EQ(Show(each), "Volume=+6.02dB Mute=true");
    for (const IComponentRef& each : AllRoads(master)) {
        SetValue(each, 0, 3.0f);
        EXPECT_EQ(Show(each), "Volume=0.00dB Mute=false");
    }
    // A clone has parameters of its own: silencing it leaves the original at its level.
    SetValue(fader->Clone(), 0, 0.0f);
    EXPECT_EQ(GetText(fader->GetParam(0)), "+6.02dB");
}

TEST_F(MixerTest, ASendHasThePannerThatItsTargetNeeds)
{
    // An empty name means that the send has no panner, as when mono goes to mono or k51 to k51.
    // Stereo to stereo still has one for its balance, and a custom target or a plain list of four
    // channels gets the multichannel panner.
    const struct {
        ZB::AudioChannelLayout mChannels;
        ZB::AudioChannelType mTarget;
        const char* mPanner;
    } cases[] = {{ZB::CreateAudioChannelLayout(kMono), kMono, ""},
                 {ZB::CreateAudioChannelLayout(k51), k51, ""},
                 {ZB::CreateAudioChannelLayout(kMono), kStereo, "MonoToStereoPanProcessor"},
                 {ZB::CreateAudioChannelLayout(kStereo), kStereo, "StereoToStereoPanProcessor"},
                 {ZB::CreateAudioChannelLayout(kStereo), kCustom, "DefaultMultiChannelPanProcessor"},
                 {ZB::AudioChannelLayout(4), k51, "DefaultMultiChannelPanProcessor"}};
    for (const auto& [channels, target, pannerClass] : cases) {
        const AudioSendRef made = MakeSend(channels, target);
        // The last parameter is the panner's if there is one, so this shows that the panner also
        // gets the Latch mode of the chain.
        EXPECT_EQ(IAudioComponentParamPrivateRef(made->GetParams().back())->GetAutomationMode(), kAutomationMode_Latch);
        for (const AudioSendRef& send : AllRoads(made)) {
            const ISerializeableRef panner(send->GetPanner());
            EXPECT_EQ(panner ? panner->GetClassName() : "", pannerClass);
            EXPECT_EQ(send->GetDisplayName(), u"Send 3");
            EXPECT_EQ(Save(send), Save(made));
            SN::IAudioProcessorRef node;
            ASSERT_EQ(send->CreateRenderer(MakeRenderContext(), node), kResult_Success);
            const auto* const given = SN::GetNode<SN::AudioSendNode>(node);
            // Volume and Mute, plus one from the panner. The node has its mPanProcessor even where
            // the send has no panner.
            EXPECT_EQ(given->mParams.size(), panner ? 3u : 2u);
            EXPECT_TRUE(given->mPanProcessor);
        }
    }
}

TEST_F(MixerTest, ASendSpeaksForItsPanner)
{
    const AudioSendRef send = Rooted(MakeSend(ZB::CreateAudioChannelLayout(kMono), kStereo));
    EXPECT_EQ(Show(send), "Volume=-oodB Mute=false Pan=0.00");
    const auto before = GetHash(send);
    // Index 2 is the panner's Pan, after the send's own Volume and Mute. The edit belongs to the
    // panner, yet the send's hash changes and one message goes out.
    Do(IComponentParamEditorRef(send->GetParam(2))->CreateSetValueAction(MakeKeyframe(0, 1.0f)));
    EXPECT_EQ(CountMessages<ComponentChangedMessage>(), 1u);
    EXPECT_NE(GetHash(send), before);
    send->SetFrameRate(FrameRate(96000));
    EXPECT_EQ(IAudioComponentConfigRef(send->GetPanner())->GetFrameRate(), FrameRate(96000));

    mRoot->RemoveChild(send);
    const ComponentChainRef chain = Rooted(ComponentChainRef(CreateAudioComponentChain(kMono, kTestSampleRate)));
    chain->AppendComponent(send);
    chain->AppendComponent(IComponentRef(Ulvo::CreateClassInstanceRef(kAudioMeterClassID)));
    const auto describe = [&] { return Save(chain); };
    // Clearing the chain while memory is short must remove both components or neither, and the
    // text of the whole chain shows which. The send must keep its Pan throughout.
    ExpectWholeOrNotAtAll(
        mRoot->GetExecutor(), [&] { return chain->CreateClearComponentsAction(); }, describe, Shortage::kLasting);
    EXPECT_EQ(Show(send), "Volume=-oodB Mute=false Pan=+100.00");
    EXPECT_FALSE(Read<IComponent>(WithVersion(Save(send), "AudioSend", 3)));
}

TEST_F(MixerTest, AChannelMatrixIsEditedButNotKept)
{
    const auto matrix = Rooted(IAudioChannelMatrixRef(Ulvo::CreateClassInstanceRef(kAudioChannelMatrixClassID)));
    const ChannelMatrix routes{{0, {0, 1}}, {2, {1}}};
    Do(matrix->CreateSetMatrixAction(routes));
    EXPECT_EQ(CountMessages<ComponentChangedMessage>(), 1u);
    AudioHashAccumulator expected;
    // Each key is followed by its list: 0 with 0 and 1, then 2 with 1. No lengths go in between.
    for (const UInt32 number : {0, 0, 1, 2, 1}) expected.AddValue(number);
    EXPECT_EQ(GetHash(IAudioProcessorRef(matrix)), expected);
    IAudioComponentConfigRef(matrix)->SetFrameRate(kTestSampleRate);
    SN::IAudioProcessorRef node;
    IAudioProcessorRef(matrix)->CreateRenderer(MakeRenderContext(), node);
    EXPECT_EQ(SN::GetNode<SN::AudioChannelMatrixNode>(node)->mMatrix, routes);
    // Only the original has routes; the clone and the reloaded matrix come back empty.
    for (const IAudioChannelMatrixRef& each : AllRoads(matrix)) EXPECT_EQ(each->GetMatrix().empty(), each != matrix);
    mRoot->Undo();
    EXPECT_TRUE(matrix->GetMatrix().empty());
    mRoot->Redo();
    EXPECT_EQ(matrix->GetMatrix(), routes);
}
