/*
 * Checks how video and audio effect components live with their filters: creation, saving and
 * loading, edits with undo, rendering, and filters that are missing, changed or failing. An effect
 * is made, used and saved, then loaded against whatever the test has installed in mHost; without a
 * usable filter it comes back offline and must still save the same text. The two fixtures supply
 * effects with state of several kinds, so that a loss shows in the text or in the filter's fields.
 * Setting mCallsLeft makes a filter throw after that many calls.
 */
#include "TestComponents.h"
#include <CV/Sequence/SequenceFactory.h>
#include <qelcore/FailingAllocation.h>
#include <thread>

using namespace CV;

namespace {
using Params = TestVideoFilter::Params;

class VideoEffectTest : public ComponentFixture {
protected:
    static TestVideoFilter& GetFilter(const IComponentRef& inComponent)
    {
        // The cast is unchecked, so this is for components whose filter is a TestVideoFilter, not
        // for offline ones.
        return static_cast<TestVideoFilter&>(*IVideoFilterComponentRef(inComponent)->GetVideoFilter().Get());
    }
    /// "A=1 B=true": names and values.
    static std::string Describe(const IComponentRef& inComponent)
    {
        std::ostringstream text;
        for (const IComponentParamRef& param : inComponent->GetParams()) {
            text << (text.tellp() == 0 ? "" : " ") << Ulvo::MakeStdString(param->GetName()) << '=' << std::boolalpha;
            // Any type but bool is read as float, so other types can't be described here. An
            // animated parameter shows its value at time zero: B in MakeUsedBlur gives 5, the
            // value of its first keyframe.
            if (param->GetType() == ZB::kParamType_Bool) text << GetParamValue<bool>(param, kTime_Zero);
            else text << GetParamValue<float>(param, kTime_Zero);
        }
        return text.str();
    }
    // Holds a constant, an animated parameter, private data and a dependency, so that a saved copy
    // has to carry all four.
    static IComponentRef MakeUsedBlur()
    {
        const IComponentRef blur = CreateTestVideoEffect("UW.Blur", {{"A", 1.0f}, {"B", 2.0f}});
        Animate(blur, 1, {{1, 5.0f}, {2, 6.0f}});
        GetFilter(blur).mPrivateData = Bytes("state");
        GetFilter(blur).mDependencies = {{u"Table", u"/tables/warm.lut"}};
        return blur;
    }
};

class AudioEffectTest : public ComponentFixture {
protected:
    static TestAudioFilter& GetFilter(const IComponentRef& inComponent)
    {
        return static_cast<TestAudioFilter&>(*IAudioFilterComponentRef(inComponent)->GetAudioFilter().Get());
    }
    static IComponentRef MakeUsedEcho()
    {
        const IComponentRef echo = CreateTestAudioEffect("Echo", {0.25f, 0.5f});
        // Parameter 0 is the bypass, so index 2 is the filter's second value. The filter ends up
        // with 0.25 and 0.75, and choosing a preset afterwards leaves these alone.
        SetValue(echo, 2, 0.75f);
        GetFilter(echo).mOpaqueData = Bytes("state");
        echo->SetCurrentPreset(2);
        return echo;
    }
    static SN::IAudioProcessorRef Render(const IComponentRef& inComponent, bool inUsesOwnFilterInstances)
    {
        SN::IAudioProcessorRef node;
        const Result result =
            IAudioProcessorRef(inComponent)->CreateRenderer(MakeRenderContext(inUsesOwnFilterInstances), node);
        // A missing node is a proper answer, but it has to come with kNoProcessorNode and not with
        // success.
        EXPECT_EQ(result, node ? kResult_Success : SN::kNoProcessorNode);
        return node;
    }
};
}

TEST_F(VideoEffectTest, TakesItsParametersFromTheFilter)
{
    const IComponentRef blur = CreateTestVideoEffect("UW.Blur", {{"Amount", 10.0f, 7, 2, 5, 50}, {"Repeat", true}});
    EXPECT_EQ(Describe(blur), "Amount=10 Repeat=true");
    EXPECT_EQ(blur->GetDisplayName(), u"The UW.Blur");
    EXPECT_EQ(GetFilter(blur).mComponentParams, blur->GetParams());
    const IComponentParamRef amount = blur->GetParam(0);
    EXPECT_FALSE(amount->IsTimeVarying());
    EXPECT_EQ(amount->GetParameterControlType(), 2);
    EXPECT_EQ(IComponentParamPrivateRef(amount)->GetParameterID(), 7);
    // The range given above is 5 to 50, so 99 is cut down to 50.
    SetValue(blur, 0, 99.0f);
    EXPECT_EQ(GetValue<float>(blur, 0), 50.0f);

    // ID 7 ties the stored Amount to Size, which brings a new name and the range 60 to 80. Loading
    // keeps the stored 50 although it lies outside that range. The range takes effect at the next
    // edit, where 55 becomes 60.
    mHost->InstallVideo("UW.Blur", {{"Size", 70.0f, 7, 2, 60, 80}, {"Repeat", false}});
    const IComponentRef loaded = Reload(blur);
    EXPECT_EQ(Describe(loaded), "Size=50 Repeat=true");
    SetValue(loaded, 0, 55.0f);
    EXPECT_EQ(GetValue<float>(loaded, 0), 60.0f);

    // All nine parameters are declared with 3, yet for this match name those at indexes 5 to 7
    // start at 1.
    const IComponentRef color = CreateTestVideoEffect("OJ.KVRN Change To Color", Params(9, {"P", 3.0f}));
    EXPECT_EQ(Describe(color), "P=3 P=3 P=3 P=3 P=3 P=1 P=1 P=1 P=3");
}

TEST_F(VideoEffectTest, AMissingEffectIsLoggedEditedAndSavedWithAllItHad)
{
    const std::string text = Save(MakeUsedBlur());
    // Nothing is installed yet, so the effect comes back offline. It is rooted because the edit
    // below runs as an action.
    const IComponentRef offline = Rooted(Load<IComponent>(text));
    EXPECT_TRUE(offline->IsOffline());
    EXPECT_EQ(mHost->mLog, (TestEffectLoadSupport::Log{{kMissingVideoFilter, "UW.Blur"}}));
    EXPECT_EQ(Save(offline), text);
    EXPECT_EQ(Save(offline->Clone()), text);
    // An offline effect can still be edited. The 9 has to survive another save and reach the
    // filter once that is found.
    Do(IComponentParamEditorRef(offline->GetParam(0))->CreateSetValueAction(MakeKeyframe(0, 9.0f)));

    mHost->InstallVideo("UW.Blur", {{"A", 1.0f}, {"B", 2.0f}});
    const IComponentRef found = Reload(offline);
    EXPECT_EQ(Describe(found), "A=9 B=5");
    EXPECT_EQ(GetFilter(found).mPrivateData, Bytes("state"));
    EXPECT_EQ(GetFilter(found).mDependencies.size(), 1u);
    EXPECT_EQ(Save(Load<IComponent>(text)), text);
}

TEST_F(VideoEffectTest, AChangedFilterKeepsWhatStillFits)
{
    // Stored values find their new parameters by ID where both sides have one, so Renamed gets 2.
    // Without IDs the name decides, and if no name fits, the position: X=1 Y=2. A parameter
    // without a partner keeps the filter's own value, such as New=7. Motion goes by position in
    // spite of its IDs, so X takes 1 from A and not 2 from B. In Opacity, B stays at 7 although a
    // B with 2 was stored.
    const struct {
        const char* mMatchName;
        Params mStored, mNow;
        const char* mResult;
    } cases[] = {
        {"UW.ByID", {{"A", 1.0f, 1}, {"B", 2.0f, 2}}, {{"B", 0.0f, 2}, {"A", 0.0f, 1}}, "B=2 A=1"},
        {"UW.ByID", {{"A", 1.0f, 1}, {"B", 2.0f, 2}}, {{"New", 7.0f, 3}, {"Renamed", 0.0f, 2}}, "New=7 Renamed=2"},
        {"UW.ByID", {{"A", 1.0f, 1}}, {{"A", true, 1}}, "A=true"},
        {"UW.NoIDs", {{"A", 1.0f}, {"B", 2.0f}}, {{"New", 7.0f}, {"A", 0.0f}, {"B", 0.0f}}, "New=7 A=1 B=2"},
        {"UW.NoIDs", {{"A", 1.0f}, {"B", 2.0f}}, {{"X", 0.0f}, {"Y", 0.0f}, {"Z", 7.0f}}, "X=1 Y=2 Z=7"},
        {"UW.NewIDs", {{"A", 1.0f}, {"B", 2.0f}}, {{"B", 0.0f, 5}}, "B=2"},
        {"OJ.KVRN Motion",
         {{"A", 1.0f, 1}, {"B", 2.0f, 2}},
         {{"X", 0.0f, 2}, {"Y", true}, {"Z", 7.0f}},
         "X=1 Y=true Z=7"},
        {"OJ.KVRN Opacity", {{"A", 1.0f}, {"B", 2.0f}, {"C", 3.0f}}, {{"A", 0.0f}, {"B", 7.0f}}, "A=1 B=7"},
        {"UW.KVRN Extract",
         {{"On", 1, -1, 10}, {"Off", 0, -1, 10}},
         {{"On", false}, {"Off", true}},
         "On=true Off=false"},
    };
    for (const auto& [matchName, stored, now, result] : cases) {
        mHost->InstallVideo(matchName, now);
        const IComponentRef loaded = Reload(CreateTestVideoEffect(matchName, stored));
        EXPECT_EQ(Describe(loaded), result);
        // The filter has to hold the very parameters of the component, or later edits would pass
        // it by.
        EXPECT_EQ(GetFilter(loaded).mComponentParams, loaded->GetParams());
        // The IDs come from the present filter, not from the stored text.
        for (UInt32 index = 0; index < now.size(); ++index)
            EXPECT_EQ(IComponentParamPrivateRef(loaded->GetParam(index))->GetParameterID(), now[index].mID) << result;
    }
}

TEST_F(VideoEffectTest, AFilterThatFailsAtAnyCallCostsNoValue)
{
    const std::string text = Save(MakeUsedBlur());
    mHost->InstallVideo("UW.Blur", {{"New", 7.0f}, {"A", 1.0f}, {"B", 2.0f}});
    IComponentRef loaded;
    // Lets the filter answer 0 calls, then 1, then 2, until a load gets through. That makes each
    // call during loading fail once, and the load that succeeds has used up all its calls.
    for (int calls = 0; !loaded || loaded->IsOffline(); ++calls) {
        // Ends the test if the effect never comes online, where the loop would otherwise run for
        // ever.
        ASSERT_LT(calls, 200);
        mHost->mLog.clear();
        mHost->mVideoFilters["UW.Blur"]->mCallsLeft = calls;
        loaded = Load<IComponent>(text);
        // A failed load is logged once, however far it got, and a successful one not at all.
        EXPECT_EQ(mHost->mLog.size(), loaded->IsOffline() ? 1u : 0u);
        if (loaded->IsOffline()) {
            EXPECT_EQ(Save(loaded), text) << calls;
        }
    }
    // From here on every call of the filter throws.
    EXPECT_TRUE(Contains(Save(loaded), "ArdentisFilterPrivateData"));
    EXPECT_TRUE(Contains(Save(loaded), "warm.lut"));
    EXPECT_FALSE(loaded->GetFilterFlag());
    // A copy needs a filter of its own, which this one can't provide any more. So the clone is
    // offline but keeps the values, among them New=7, which came from the filter and not from the
    // text.
    EXPECT_TRUE(loaded->Clone()->IsOffline());
    EXPECT_EQ(Describe(loaded->Clone()), "New=7 A=1 B=5");
    // Released before the reports are taken, so that those from its destruction are among them.
    loaded.Clear();
    mReports.Take();
}

TEST_F(VideoEffectTest, NonsenseCountsAsMissing)
{
    struct UnknownType : TestVideoFilter {
        using TestVideoFilter::TestVideoFilter;
        SInt32 GetParameterType(UInt32) const override { return 13; }
    };
    // Claims the largest count 32 bits can hold. Loading has to turn it down before making room
    // for that many parameters or asking for them.
    struct Countless : TestVideoFilter {
        using TestVideoFilter::TestVideoFilter;
        UInt32 GetNumParameters() const override { return 0xFFFFFFFF; }
    };
    // Gives the same answer whatever name is asked for, so the third filter below turns up as
    // UW.Glow where UW.Blur was wanted.
    struct Host : TestEffectLoadSupport {
        IVideoFilterRef FindVideoFilter(const ImmutableString&) override { return mAnswer; }
        IVideoFilterRef mAnswer;
    };
    const std::string text = Save(MakeUsedBlur());
    const Params params{{"A", 1.0f}};
    for (const IVideoFilterRef& answer : std::vector<IVideoFilterRef>{MakeObject<UnknownType>("UW.Blur", params),
                                                                      MakeObject<Countless>("UW.Blur", params),
                                                                      MakeObject<TestVideoFilter>("UW.Glow")}) {
        const auto host = MakeObject<Host>();
        host->mAnswer = answer;
        // Read leaves the effects unresolved. The pass is run by hand here so that this host is
        // asked and not mHost.
        const IProjectPassesRef loaded = Read<IProjectPasses>(text);
        ProjectLoadPostProcessContext context({}, {});
        loaded->PostProcessLoad(host, context);
        EXPECT_EQ(host->mLog.size(), 1u);
        EXPECT_EQ(Save(loaded), text);
    }
    mReports.Take();
}

TEST_F(VideoEffectTest, OldNamesFindTodaysEffects)
{
    const std::string text = Save(MakeUsedBlur());
    mHost->InstallVideo("UW.Plain");
    mHost->InstallVideo("YH.Plain");
    mHost->InstallVideo("OJ.KVRN Lens Flare");
    const auto load = [&](const char* inName) {
        // Takes away the stored type as well, so that the effect has to be found by its name
        // alone.
        const std::string untyped = Replace(text, "<VideoFilterType>1", "<VideoFilterType>3");
        return Load<IVideoFilterComponent>(Replace(untyped, ">UW.Blur<", std::string(">") + inName + "<"));
    };
    // Plain has no prefix and fits two installed effects, of which the UW one wins. The flare is
    // found under a name with another prefix.
    const IVideoFilterComponentRef plain = load("Plain"), flare = load("YH.KVRNUW Lens Flare");
    EXPECT_STREQ(plain->GetMatchName().c_str(), "UW.Plain");
    EXPECT_EQ(plain->GetVideoFilterType(), kVideoFilterType_UW);
    EXPECT_STREQ(flare->GetMatchName().c_str(), "OJ.KVRN Lens Flare");
    EXPECT_EQ(flare->GetVideoFilterType(), kVideoFilterType_OJ);
    // The text holds private data written for UW.Blur, which must not reach the filter that now
    // stands in under another name.
    EXPECT_TRUE(flare->GetVideoFilter()->GetPrivateData().IsEmpty());
    EXPECT_EQ(load("OJ.KVRN OJGPURipple")->GetVideoFilterType(), kVideoFilterType_YH);
    // The two effects found under other names are not logged. The retired one has a message of its
    // own.
    EXPECT_EQ(mHost->mLog, (TestEffectLoadSupport::Log{{kMissingRetiredVideoFilter, "OJ.KVRN OJGPURipple"}}));
}

TEST_F(VideoEffectTest, OldVersionsAreReadAsTheyWereMeant)
{
    // Relabels the text with an older version and saves what the reader made of it, so whatever
    // that version is not believed to contain is gone from the result.
    const auto saveAs = [&](const std::string& inText, int inVersion) {
        return Save(Read<IComponent>(WithVersion(inText, "VideoFilterComponent", inVersion)));
    };
    const std::string text = Save(MakeUsedBlur());
    EXPECT_FALSE(Contains(saveAs(text, 4), "ArdentisFilterPrivateData"));
    EXPECT_TRUE(Contains(saveAs(text, 6), "ArdentisFilterPrivateData"));
    EXPECT_FALSE(Contains(saveAs(text, 6), "warm.lut"));
    // Version 2 is refused outright, while 4 is still read.
    EXPECT_FALSE(Read<IComponent>(WithVersion(text, "VideoFilterComponent", 2)));

    // Puts x in the upper and y in the lower 32 bits. The cast to unsigned keeps a negative y from
    // borrowing from x.
    const auto pack = [](SInt64 inX, SInt32 inY) { return inX * (SInt64(1) << 32) + static_cast<UInt32>(inY); };
    const IComponentRef old = ComponentFactory::CreateOfflineVideoFilterComponent(
        ImmutableString::CreateStatic("UW.Ripple"), kVideoFilterType_UW, {{ZB::kParamType_Int64}});
    SetValue(old, 0, pack(3276800, 6553600));
    AddTestKeyframes<SInt64>(old->GetParam(0), {{2, pack(-3276800, -1638400)}}, ZB::kfInterpolation_Hold);
    // Each half is a percentage in 16.16 fixed point. 3276800 / 65536 is 50, read as 0.5, and
    // -1638400 gives -25, read as -0.25. Up to version 5 such an Int64 stands for a point; in the
    // present version it stays an Int64, as the last check shows.
    const IComponentParamRef point = Read<IComponent>(WithVersion(Save(old), "VideoFilterComponent", 5))->GetParam(0);
    ASSERT_EQ(point->GetType(), ZB::kParamType_Point);
    using Point = TestVideoFilter::Point;
    EXPECT_EQ(static_cast<ZB::PointKeyframe&>(*point->GetStartValue()).mValue, (Point{0.5, 1.0}));
    EXPECT_EQ(GetTestKeyframes<Point>(point), (TestKeyframes<Point>{{2, {-0.5, -0.25}}}));
    EXPECT_EQ(point->GetKeyframe(TickTime(2.0))->mTemporalMode, ZB::kfInterpolation_Hold);
    EXPECT_EQ(Reload(old)->GetParam(0)->GetType(), ZB::kParamType_Int64);
}

TEST_F(VideoEffectTest, AResetSetsOrAddsOrUpdates)
{
    const IComponentRef blur = Rooted(MakeUsedBlur());
    SetValue(blur, 0, 9.0f);
    const std::string before = Save(blur);
    // A is constant and simply goes back to 1. B is animated, so the first reset changes its
    // keyframe at 2 from 6 to 2, and the second adds one at 3.
    Do(blur->CreateResetParamValuesAction(TickTime(2.0), 0, false));
    Do(blur->CreateResetParamValuesAction(TickTime(3.0), 0, false));
    EXPECT_EQ(GetValue<float>(blur, 0), 1.0f);
    EXPECT_EQ(GetTestKeyframes<float>(blur->GetParam(1)), (TestKeyframes<float>{{1, 5.0f}, {2, 2.0f}, {3, 2.0f}}));
    mRoot->Undo(2);
    EXPECT_EQ(Save(blur), before);
}

TEST_F(VideoEffectTest, ThinParamsStayUntilAParameterChanges)
{
    const IComponentRef blur = Rooted(MakeUsedBlur());
    ComponentParams thin;
    const IVideoFilterComponentRef video(blur);
    video->GetThinParams(thin);
    // Each call appends two parameters. With nothing changed in between, the second call hands out
    // the same snapshot, so thin[0] and thin[2] are one object. The edit makes the third call
    // build a new one at thin[4], while the old snapshot keeps its 1.
    video->GetThinParams(thin);
    Do(IComponentParamEditorRef(blur->GetParam(0))->CreateSetValueAction(MakeKeyframe(0, 9.0f)));
    video->GetThinParams(thin);
    ASSERT_EQ(thin.size(), 6u);
    EXPECT_EQ(thin[0], thin[2]);
    EXPECT_EQ(GetParamValue<float>(thin[0], kTime_Zero), 1.0f);
    EXPECT_EQ(GetParamValue<float>(thin[4], kTime_Zero), 9.0f);

    // Without a root there is no action to tell of the change, and still the next snapshot must
    // show the 3.
    const IComponentRef offTheTree = CreateTestVideoEffect("UW.Blur");
    thin.clear();
    IVideoFilterComponentRef(offTheTree)->GetThinParams(thin);
    SetValue(offTheTree, 0, 3.0f);
    IVideoFilterComponentRef(offTheTree)->GetThinParams(thin);
    EXPECT_EQ(GetParamValue<float>(thin[1], kTime_Zero), 3.0f);
}

TEST_F(VideoEffectTest, RenderersTakeSnapshotsBesideEdits)
{
    const IComponentRef blur = Rooted(MakeUsedBlur());
    // Declared after the effect, so it is stopped and joined before the effect goes, even if the
    // test ends early.
    const std::jthread renderer([&](const std::stop_token& inStop) {
        while (!inStop.stop_requested()) {
            // Declared before the lock, so the snapshot is let go after the lock has been
            // released.
            ComponentParams thin;
            const Ulvo::CriticalSectionLock lock(GetCorvelLock());
            IVideoFilterComponentRef(blur)->GetThinParams(thin);
            EXPECT_EQ(thin.size(), 2u);
        }
    });
    for (int round = 0; round < 1000; ++round)
        Do(IComponentParamEditorRef(blur->GetParam(0))->CreateSetValueAction(MakeKeyframe(0, round * 1.0f)));
}

TEST_F(VideoEffectTest, ExchangedParametersAreHeardAndReachTheFilter)
{
    const IComponentRef blur = Rooted(CreateTestVideoEffect("UW.Blur", {{"A", 1.0f}, {"A", 2.0f}, {"B", 3.0f}}));
    const IComponentParamRef former = blur->GetParam(0);
    // Parameters pair up by name, in order and with the same type. The first two A's take 4 and 5,
    // the third A finds no partner, and B stays at 3 because the other B is a bool.
    blur->CopyMatchingParams(CreateTestVideoEffect("UW.Glow", {{"B", true}, {"A", 4.0f}, {"A", 5.0f}, {"A", 6.0f}}));
    EXPECT_EQ(Describe(blur), "A=4 A=5 B=3");
    EXPECT_EQ(GetFilter(blur).mComponentParams, blur->GetParams());
    EXPECT_EQ(blur->GetParamIndex(former), -1);
    // The parameter that was replaced has left the tree, so an edit of it can't be taken for an
    // edit of this effect.
    EXPECT_FALSE(INodePrivateRef(former)->GetRootNode());
    Do(IComponentParamEditorRef(blur->GetParam(0))->CreateSetValueAction(MakeKeyframe(0, 9.0f)));
    // The new parameter has to be listened to in place of the former one, and once only.
    EXPECT_EQ(CountMessages<ComponentParamsChangedMessage>(), 1u);

    const IComponentRef offline = Reload(blur);
    // Unlike CopyMatchingParams, this replaces the whole list: one parameter is left of three.
    offline->SetParams({former});
    EXPECT_EQ(Describe(offline), "A=1");
}

// The leak checker sees to the second half.
TEST_F(VideoEffectTest, AFilterBlendsItsOwnDataAndStillGoes)
{
    // The original is a temporary and dies with this statement, so the clone has to manage with
    // its own filter.
    const IComponentRef curves = CreateTestVideoEffect("UW.Curves", {{"Curve", Bytes("flat"), -1, 9}})->Clone();
    const IComponentParamRef curve = curves->GetParam(0);
    IComponentParamPrivateRef(curve)->SetTimeVarying(true, false);
    AddTestKeyframes<BinaryData>(curve, {{0, Bytes("dark")}, {4, Bytes("light")}});
    // Time 3 lies between the keyframes, and raw bytes have no arithmetic for blending, so the
    // filter must be asked. The filter also holds its parameters, so a parameter that owned its
    // filter in turn would keep both alive.
    EXPECT_EQ(GetParamValue<BinaryData>(curve, TickTime(3.0)), Bytes("light"));
}

TEST_F(VideoEffectTest, TheSequenceIsHeldWeaklyAndSetWithUndo)
{
    const IComponentRef blur = Rooted(MakeUsedBlur());
    const IVideoFilterComponentRef video(blur);
    ISequenceRef sequence =
        SequenceFactory::CreateSequence(u"Cut", qelmediatypes::kFrameRate_VideoPAL, {0, 0, 720, 576}, {}, {});
    Do(video->CreateSetSequenceAction(sequence));
    // Setting the same sequence again is still a step to undo, but changes nothing and sends no
    // message.
    Do(video->CreateSetSequenceAction(sequence));
    EXPECT_EQ(CountMessages<ComponentChangedMessage>(), 1u);
    EXPECT_EQ(GetFilter(blur).mSequence, sequence.Get());
    mRoot->Undo(2);
    EXPECT_EQ(GetFilter(blur).mSequence, nullptr);
    mRoot->Redo();
    // The history could hold the sequence too. It is emptied so that the local reference is the
    // last one, and clearing that shows whether the effect holds on to it.
    mRoot->GetExecutor()->Clear();
    EXPECT_EQ(video->GetSequence(), sequence);
    sequence.Clear();
    EXPECT_FALSE(video->GetSequence());
}

TEST_F(AudioEffectTest, ItsParametersAreABypassAndTheFiltersValues)
{
    const IComponentRef echo = MakeUsedEcho();
    ASSERT_EQ(echo->GetParamCount(), 3u);
    EXPECT_EQ(echo->GetParam(0)->GetName(), u"Bypass");
    EXPECT_EQ(GetValue<float>(echo, 1), 0.25f);
    EXPECT_EQ(GetFilter(echo).mValues, (std::vector{0.25f, 0.75f}));
    // Two controls for three parameters: the bypass is not the filter's.
    EXPECT_EQ(GetFilter(echo).mControls.size(), 2u);
    EXPECT_EQ(echo->GetPresetNames(), (std::vector<UTF16String>{u"Preset 0", u"Preset 1", u"Preset 2"}));

    // Of the two balance values the first alone is inverted.
    const IComponentRef balance = CreateTestAudioEffect("Internal Balance", {0.5f, 0.5f});
    EXPECT_TRUE(balance->GetParam(1)->IsInverted());
    EXPECT_FALSE(balance->GetParam(2)->IsInverted());
    const auto filter = MakeObject<TestAudioFilter>("Echo");
    // This failure answers with null, whereas the empty sample rate below throws.
    EXPECT_FALSE(ComponentFactory::CreateAudioFilterComponent(filter, ZB::kAudioChannelType_Mono, kTestSampleRate, 1));
    EXPECT_THROW(ComponentFactory::CreateAudioFilterComponent(filter, ZB::kAudioChannelType_Mono, {}),
                 qelcore::config::Error);
    mReports.Take();
}

TEST_F(AudioEffectTest, CopiesDriveTheirOwnFilter)
{
    const IComponentRef echo = MakeUsedEcho(), copy = echo->Clone(), other = CreateTestAudioEffect("Hall", {0, 0});
    EXPECT_EQ(GetFilter(copy).mOpaqueData, Bytes("state"));
    // Values and opaque data go along with a clone, the current preset does not.
    EXPECT_EQ(copy->GetCurrentPreset(), 0);
    // Takes over 0.25 and 0.75. The edits after it must reach the filter of the component they are
    // made on, so the echo keeps both values to the end.
    other->CopyMatchingParams(echo);
    SetValue(copy, 1, 1.0f);
    SetValue(other, 1, 0.5f);
    EXPECT_EQ(GetFilter(copy).mValues, (std::vector{1.0f, 0.75f}));
    EXPECT_EQ(GetFilter(other).mValues, (std::vector{0.5f, 0.75f}));
    EXPECT_EQ(GetFilter(echo).mValues, (std::vector{0.25f, 0.75f}));
}

TEST_F(AudioEffectTest, AMissingEffectIsSilentAndComesBackAsItWas)
{
    const std::string text = Save(MakeUsedEcho());
    const IComponentRef offline = Load<IComponent>(text);
    EXPECT_EQ(mHost->mLog, (TestEffectLoadSupport::Log{{kMissingAudioFilter, "Echo"}}));
    EXPECT_FALSE(Render(offline, false));
    EXPECT_EQ(offline->GetDisplayName(), u"");
    EXPECT_EQ(Save(offline), text);

    mHost->InstallAudio("Echo", {0, 0});
    const IComponentRef found = Load<IComponent>(text);
    EXPECT_EQ(GetFilter(found).mValues, (std::vector{0.25f, 0.75f}));
    EXPECT_EQ(GetFilter(found).mOpaqueData, Bytes("state"));
    EXPECT_EQ(Save(found), text);

    // The two names differ in the case of one letter, which must not keep the effect from being
    // found.
    mHost->InstallAudio("1095582514 MultiBand2");
    EXPECT_FALSE(Reload(CreateTestAudioEffect("1095582514 Multiband2"))->IsOffline());
    EXPECT_FALSE(Read<IComponent>(WithVersion(text, "AudioFilterComponent", 1)));
}

TEST_F(AudioEffectTest, AChangedFilterKeepsWhatStillFits)
{
    // Two values are stored, so the third keeps the filter's 0.125.
    mHost->InstallAudio("Echo", {0, 0, 0.125f});
    EXPECT_EQ(GetFilter(Reload(MakeUsedEcho())).mValues, (std::vector{0.25f, 0.75f, 0.125f}));

    // Float and bool are stored where the bypass and the first value belong. The filter's layout
    // wins: a bypass and three values, each with its proper type.
    const IComponentRef wrongTypes = Reload(ComponentFactory::CreateOfflineAudioFilterComponent(
        ImmutableString::CreateStatic("Echo"), ZB::kAudioChannelType_Mono, kTestSampleRate,
        {{ZB::kParamType_Float32}, {ZB::kParamType_Bool}}));
    ASSERT_EQ(wrongTypes->GetParamCount(), 4u);
    EXPECT_EQ(wrongTypes->GetParam(0)->GetType(), ZB::kParamType_Bool);
    EXPECT_EQ(wrongTypes->GetParam(1)->GetType(), ZB::kParamType_Float32);

    mHost->InstallAudio("Echo", {0});
    const IComponentRef shrunk = Reload(MakeUsedEcho());
    // The filter has one value left. The component keeps the stored second one, but the renderer
    // is given just the bypass and the value the filter knows.
    EXPECT_EQ(GetValue<float>(shrunk, 2), 0.75f);
    EXPECT_EQ(SN::GetNode<SN::AudioFilterNode>(Render(shrunk, false))->mParams.size(), 2u);
}

TEST_F(AudioEffectTest, AFilterThatRefusesAValueBreaksOffNoEditAndNoUndo)
{
    const IComponentRef echo = Rooted(MakeUsedEcho());
    const IComponentParamRef param = echo->GetParam(2);
    // From here on the filter throws at its next call, so the edit and the undo both fail to reach
    // it. The parameter has to follow them all the same, with the failure going to the reports.
    GetFilter(echo).mCallsLeft = 0;
    Do(IComponentParamEditorRef(param)->CreateSetValueAction(MakeKeyframe(0, 0.125f)));
    EXPECT_EQ(GetParamValue<float>(param, kTime_Zero), 0.125f);
    mRoot->Undo();
    EXPECT_EQ(GetParamValue<float>(param, kTime_Zero), 0.75f);
    EXPECT_FALSE(mReports.Take().empty());
}

TEST_F(AudioEffectTest, AFilterThatFailsAtAnyCallCostsNoValue)
{
    const std::string text = Save(MakeUsedEcho());
    mHost->InstallAudio("Echo", {0, 0, 0}, 10);
    IComponentRef loaded;
    for (int calls = 0; !loaded || loaded->IsOffline(); ++calls) {
        ASSERT_LT(calls, 100);
        mHost->mAudioFilters["Echo"]->mCallsLeft = calls;
        loaded = Load<IComponent>(text);
        if (!loaded->IsOffline()) break;
        EXPECT_EQ(Save(loaded), text) << calls;
        // Clears away the reports of the failed load, so that the check below sees those of the
        // edit alone.
        mReports.Take();
        SetValue(loaded, 1, 1.0f);
        // A filter out of calls would throw and leave a report. None means that the offline effect
        // has let go of it.
        EXPECT_TRUE(mReports.Take().empty()) << "the value still reached the filter";
    }
    // From here on every call of the filter throws.
    EXPECT_TRUE(Contains(Save(loaded), "OpaqueData"));
    EXPECT_EQ(IAudioProcessorRef(loaded)->GetDelay(), 0);
    // The hash has to be complete even if the filter contributes nothing.
    EXPECT_EQ(GetHash(IAudioProcessorRef(loaded)).size(), sizeof(Ulvo::HashValue));
    EXPECT_FALSE(Render(loaded, true));
    EXPECT_TRUE(loaded->Clone()->IsOffline());
    mReports.Take();
}

TEST_F(AudioEffectTest, SoundsAsItsParametersSayAlsoWhenTheyAreExchangedWithoutMemory)
{
    bool hasFailed = true;
    // Makes a later allocation fail in each round, until a round gets through without a failure.
    // The effects are made anew so that a half-done exchange doesn't carry over.
    for (SInt64 number = 0; hasFailed; ++number) {
        const IComponentRef echo = MakeUsedEcho(), other = CreateTestAudioEffect("Echo", {1, 0});
        {
            // Lives in a block of its own, since the checks after it need memory themselves.
            const FailingAllocation failure(number);
            try {
                echo->CopyMatchingParams(other);
            } catch (const std::bad_alloc&) {
            }
            hasFailed = failure.HasFailed();
        }
        // The exchange may have happened or not. What counts is that filter and parameters agree:
        // either 0.25 and 0.75 or 1 and 0.
        EXPECT_EQ(GetFilter(echo).mValues, (std::vector{GetValue<float>(echo, 1), GetValue<float>(echo, 2)})) << number;
    }
}

TEST_F(AudioEffectTest, AResetTakesThePresetsValues)
{
    const IComponentRef echo = Rooted(CreateTestAudioEffect("Echo", {0.5f, 0.5f}));
    Animate(echo, 2, {{1, 1.0f}});
    // Preset 1 has the value 0.1. The constant parameter takes it without a keyframe, the animated
    // one gets a keyframe at 3.
    Do(echo->CreateResetParamValuesAction(TickTime(3.0), 1, /*inIgnoreEmpty=*/false));
    EXPECT_TRUE(echo->GetParam(1)->IsEmpty());
    EXPECT_EQ(GetValue<float>(echo, 1), 0.1f);
    EXPECT_EQ(GetTestKeyframes<float>(echo->GetParam(2)), (TestKeyframes<float>{{1, 1.0f}, {3, 0.1f}}));
    mRoot->Undo();
    EXPECT_EQ(GetValue<float>(echo, 1), 0.5f);
    EXPECT_EQ(GetFilter(echo).mValues[0], 0.5f);
    // With this flag the parameter without keyframes gets one as well, holding the 0.2 of preset
    // 2.
    Do(echo->CreateResetParamValuesAction(TickTime(3.0), 2, /*inIgnoreEmpty=*/true));
    EXPECT_EQ(GetTestKeyframes<float>(echo->GetParam(1)), (TestKeyframes<float>{{3, 0.2f}}));
    mRoot->Undo();
    EXPECT_EQ(GetFilter(echo).mValues[0], 0.5f);
}

TEST_F(AudioEffectTest, AnExportSkipsVolumesThatDoNothingAndCopiesFiltersThatAskForIt)
{
    const IComponentRef volume = CreateTestAudioEffect("Internal Volume 5.1");
    // With filter instances of its own, the renderer gets no node for a volume that changes
    // nothing. Otherwise it gets one that shares the component's filter, so a knob turned later is
    // still heard.
    EXPECT_FALSE(Render(volume, true));
    EXPECT_EQ(SN::GetNode<SN::AudioFilterNode>(Render(volume, false))->mFilter.Get(), &GetFilter(volume));
    // The nearest float to this is a little above 0.5, so the comparison must not be rounded.
    EXPECT_TRUE(Render(CreateTestAudioEffect("Internal Volume 5.1", {0.5000001f}), true));
    // All channels have to be at 0.5 for the effect to be skipped; one at 0.4 is enough to keep
    // it.
    EXPECT_FALSE(Render(CreateTestAudioEffect("Internal Channel Volume Stereo", {0.5f, 0.5f}), true));
    EXPECT_TRUE(Render(CreateTestAudioEffect("Internal Channel Volume Stereo", {0.5f, 0.4f}), true));
    EXPECT_TRUE(Render(CreateTestAudioEffect("Internal Volume Stereo", {0.5f, 0.4f}), true));
    EXPECT_TRUE(Render(CreateTestAudioEffect("Echo"), true));

    const IComponentRef held = CreateTestAudioEffect("Internal Volume 5.1");
    // Sets the value through the control, as a knob does, and not by an edit. The renderer has to
    // take notice of it too.
    ZB::IControlRef(held->GetParam(1))->SetValue(ZB::ParamValue<float>(0.25f));
    EXPECT_TRUE(Render(held, true));

    GetFilter(volume).mNeedsOwnInstance = true;
    EXPECT_NE(SN::GetNode<SN::AudioFilterNode>(Render(volume, true))->mFilter.Get(), &GetFilter(volume));
}

TEST_F(AudioEffectTest, TheHashFollowsFilterAndValues)
{
    const IComponentRef echo = MakeUsedEcho();
    const auto before = GetHash(IAudioProcessorRef(echo));
    // The clone starts at preset 0 while the echo is at 2, so the preset doesn't count towards the
    // hash.
    EXPECT_EQ(GetHash(IAudioProcessorRef(echo->Clone())), before);
    EXPECT_NE(GetHash(IAudioProcessorRef(Reload(echo))), before); // offline
    SetValue(echo, 1, 1.0f);
    EXPECT_NE(GetHash(IAudioProcessorRef(echo)), before);
}

TEST_F(AudioEffectTest, AKnobMayBeTurnedWhileARendererNamesTheSound)
{
    const IComponentRef echo = Rooted(MakeUsedEcho());
    std::atomic<int> names{0};
    const std::jthread renderer([&](const std::stop_token& inStop) {
        // Takes no lock, and neither does the loop below, so the effect itself has to keep the
        // hash and the knob apart.
        for (; !inStop.stop_requested(); ++names) GetHash(IAudioProcessorRef(echo));
    });
    // Runs until 1000 hashes are done and not for a fixed number of rounds, so the two threads are
    // sure to overlap.
    for (int round = 0; names < 1000; ++round) {
        const ZB::IControlRef knob(echo->GetParam(1));
        knob->SetValue(ZB::ParamValue<float>(static_cast<float>(round % 10) / 10));
        if (round % 3 == 0) knob->OnControlValueChanged();
    }
}
