/*
 * Plays a parameter block by block, moves its control as a user would, and compares what was heard
 * with the keyframes that the recording leaves behind. A test calls Begin to set the parameter,
 * mode and first block, then alternates Move, LetGo and Play, which advance the shared block
 * counter. Flush puts the recording so far into the parameter during the pass, while Stop collects
 * it in an action, ends the pass and leaves the action to the caller to execute. Later tests cover
 * undo, lack of memory, thinning, render copies and a renderer on its own thread.
 */
#include "ParamFixture.h"
#include <CV/Corvel/PreferenceKeys.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/TestMemory.h>
#include <Sonarium/AudioParam.h>
#include <atomic>
#include <map>
#include <random>
#include <set>
#include <thread>

namespace CV {
namespace {

using Values = std::vector<float>;
using Blocks = std::vector<std::pair<SInt64, float>>; // keyframes by the number of their block

/// Plays in blocks of 10 ms. A released control glides back in four of them.
class AutomationTest : public ParamTest {
protected:
    static constexpr TickTime kBlock{0.01};

    // A hair over four blocks of 10 ms. A control let go at 1 above automation at 0.5 therefore
    // comes down by 0.125 a block: 0.875, 0.75, 0.625, 0.5.
    AutomationTest() { mPreferences->SetValue(kPrefsAudioMixerAutomatchTimeRate, 0.040001f, false); }
    ~AutomationTest() override
    {
        // The preferences belong to the object from GetCorvel() and not to the fixture, so a value
        // left here would shape the glides and the thinning of tests that run later.
        for (const ImmutableString& key : {kPrefsAudioMixerAutomatchTimeRate, kPrefsAudioAutomationThinningUseLinear,
                                           kPrefsAudioAutomationThinningUseInterval})
            mPreferences->ClearValue(key);
    }

    // Sets mParam, mRenderable and mBlock, on which the other helpers work, so it comes before
    // them. A test may call it again to go on with a fresh parameter.
    void Begin(const IComponentParamRef& inParam, AutomationMode inMode, SInt64 inBlock = 10, bool inReadOnly = false)
    {
        mParam = Adopt(inParam);
        mRenderable = SN::IRenderableAudioComponentParamRef(mParam);
        mBlock = inBlock;
        IAudioComponentParamPrivateRef(mParam)->SetAutomationMode(inMode);
        // 480 samples at 48 kHz are 10 ms, the same length as kBlock. The two have to change
        // together, or Play would step at another pace than the pass expects.
        mRenderable->BeginRenderPass(480, qelmediatypes::kFrameRate_Audio48000, inReadOnly);
    }

    /// A fader whose automation stays at 0.5.
    static IComponentParamRef CreateLevelFader()
    {
        // Both keyframes have the same value, so whatever differs from 0.5 before or after a pass
        // comes from the control or the recording. The second one, at 1 s, shows up as block 100
        // in GetBlocks.
        return AddTestKeyframes<float>(CreateTestFader(0.5f), {{0, 0.5f}, {1, 0.5f}});
    }

    // Renders the next blocks and returns one value for each. mBlock stays behind the last one, so
    // the following call goes on from there; a test sets mBlock itself to jump.
    template <class T = float> Values Play(int inBlocks)
    {
        Values heard;
        // The value is pushed in the increment of the loop, which runs after the body, so the
        // keyframe has been filled by then.
        for (ZB::Keyframe<T> keyframe; inBlocks-- > 0; heard.push_back(keyframe.mValue))
            mRenderable->GetRenderKeyframe(kBlock * mBlock++, nullptr, &keyframe);
        return heard;
    }
    // Starts or continues a hold, which lasts until LetGo. The type_identity_t keeps T from being
    // deduced: Move(1) sets a float, and a switch has to ask for Move<bool>.
    template <class T = float> void Move(std::type_identity_t<T> inValue)
    {
        ZB::IControlRef(mParam)->SetValue(ZB::ParamValue<T>(inValue));
    }
    // One value per block: each is set just before its block is rendered. The control is still
    // held afterwards.
    void MoveAndPlay(const Values& inValues)
    {
        for (const float value : inValues) {
            Move(value);
            Play(1);
        }
    }
    // This notification, and not a lack of further moves, is what tells the parameter that the
    // user has released the control.
    void LetGo() { ZB::IControlRef(mParam)->OnControlValueChanged(); }
    void Flush(const TickTime& inEnd = kTime_Max) { Editor(mParam)->FlushAutomation(kTime_Zero, inEnd); }

    // The write has to come before the end of the pass, as it takes the recording of the running
    // pass. The keyframes change for good when the caller executes the returned action; dropping
    // it drops the recording.
    IActionRef Stop(const TickTime& inStart = kTime_Zero, const TickTime& inEnd = kTime_Max)
    {
        const auto actions = CompoundAction::Create();
        Editor(mParam)->WriteAutomation(actions, inStart, inEnd);
        mRenderable->EndRenderPass();
        return actions;
    }

    // Keyframe times become block numbers, so that expectations can be written as whole numbers.
    // Rounding matters: 0.29 * 100 is slightly less than 29 in double arithmetic and would be cut
    // to 28.
    template <class T = float> Blocks GetBlocks() const
    {
        Blocks blocks;
        for (const auto& [seconds, value] : GetTestKeyframes<T>(mParam))
            blocks.emplace_back(std::llround(seconds * 100), value);
        return blocks;
    }

    /// As an effect does in its own window.
    static void Turn(const IComponentParamRef& inKnob, float inValue)
    {
        // Writes straight into the value object behind the control, past IControl, so the
        // parameter gets no call that tells it of the change. The cast is unchecked and needs a
        // parameter of type float.
        const ZB::ParamValuePtr control = IComponentParamPrivateRef(inKnob)->GetControl();
        std::static_pointer_cast<ZB::ParamValue<float>>(control)->SetValue(inValue);
    }

    // Takes a render copy and reads its value at time zero, which shows what an export would hear
    // without starting a pass on the parameter itself.
    static float Export(const IComponentParamRef& inParam)
    {
        SN::IRenderableAudioComponentParamRef exported;
        SN::IRenderableAudioComponentParamRef(inParam)->CreateRenderCopy(exported, true);
        ZB::Keyframe<float> heard;
        exported->GetRenderKeyframe(kTime_Zero, nullptr, &heard);
        return heard.mValue;
    }

    // Without automation the stored value, the control and an export have to agree. They are read
    // in three separate ways, since each can be left behind at an old value.
    void ExpectOneValue(float inValue, const std::string& inAfter) const
    {
        ZB::ParamValue<float> control;
        ZB::IControlRef(mParam)->GetValue(control);
        EXPECT_EQ(ValueAt<float>(mParam, 1), inValue) << inAfter;
        EXPECT_EQ(control.GetValue(), inValue) << inAfter;
        EXPECT_EQ(Export(mParam), inValue) << inAfter;
    }

    const IPropertiesRef mPreferences{GetCorvel()};
    IComponentParamRef mParam;
    SN::IRenderableAudioComponentParamRef mRenderable;
    SInt64 mBlock = 0;
};

TEST_F(AutomationTest, ReadFollowsTheKeyframesAndGlidesBackToThem)
{
    Begin(AddTestKeyframes<float>(CreateTestFader(1), {{0, 0}, {0.02, 0.5f}}), kAutomationMode_Read, 0);
    // Blocks 0, 1 and 2 lie at 0, 10 and 20 ms on the ramp from 0 to 0.5, so the middle one gives
    // 0.25.
    EXPECT_EQ(Play(3), (Values{0, 0.25f, 0.5f}));
    Move(1);
    EXPECT_EQ(Play(2), (Values{1, 1}));
    LetGo();
    // The first block after the release still has the held value. The glide starts with the second
    // and reaches 0.5 in the fifth.
    EXPECT_EQ(Play(6), (Values{1, 0.875f, 0.75f, 0.625f, 0.5f, 0.5f}));
    EXPECT_FALSE(mRenderable->IsWritingAutomation());
}

TEST_F(AutomationTest, AGlideEndsAtTheAutomationAndNotBeyondIt)
{
    // With no time for a glide the control returns in one step. The step has to land on 0.5
    // exactly, without running past it or dividing by the zero length.
    mPreferences->SetValue(kPrefsAudioMixerAutomatchTimeRate, 0.0f, false);
    Begin(CreateLevelFader(), kAutomationMode_Write, 10, /*inReadOnly=*/true);
    MoveAndPlay({1});
    LetGo();
    EXPECT_EQ(Play(3), (Values{1, 0.5f, 0.5f}));
}

TEST_F(AutomationTest, AGlideEndsWhenThereIsNoAutomationLeftToReturnTo)
{
    for (const AutomationMode mode : {kAutomationMode_Read, kAutomationMode_Touch}) {
        Begin(CreateLevelFader(), mode);
        MoveAndPlay({1});
        LetGo();
        // Blocks 11 and 12 give 1 and 0.875, so the keyframes are switched off in the middle of
        // the glide. From then on the fader plays 0.5 and does not finish the way down.
        Play(2);
        Execute(Editor(mParam)->CreateSetTimeVaryingAction(false));
        EXPECT_EQ(Play(8), Values(8, 0.5f));
        mRenderable->EndRenderPass();
        ExpectOneValue(0.5f, "its stopwatch is off");
    }
}

TEST_F(AutomationTest, WithoutKeyframesTheControlIsTheValueAndTheMessageWaitsForTheEnd)
{
    Begin(CreateTestFader(1), kAutomationMode_Read);
    MoveAndPlay({0.25f});
    LetGo();
    EXPECT_EQ(StartValueOf<float>(mParam), 0.25f);
    EXPECT_FALSE(mParam->IsEmpty());
    // Reading the count also starts it over, as the bare calls in other tests rely on. Here the
    // move is stored at once, but its message comes with the end of the pass.
    EXPECT_EQ(CountMessages(), 0u);
    mRenderable->EndRenderPass();
    EXPECT_EQ(CountMessages(), 1u);
    EXPECT_TRUE(mParam->IsEmpty());
}

TEST_F(AutomationTest, LatchRecordsFromTheFirstMoveWithHoldsAndLeadKeyframes)
{
    Begin(CreateLevelFader(), kAutomationMode_Latch);
    Play(2);
    EXPECT_FALSE(mRenderable->IsWritingAutomation());
    // Latch starts with this move at block 12. The 0.75 fills the blocks 13 to 17 and is kept as a
    // keyframe at each end; the 0 at block 18 goes on after the release, up to block 22.
    MoveAndPlay({1, 0.75f, 0.75f, 0.75f, 0.75f, 0.75f, 0});
    LetGo();
    Play(4);
    // The keyframe at block 11 holds the old 0.5 right before the first move. The one at 24
    // returns to it, two blocks after the last block played.
    Execute(Stop());
    EXPECT_EQ(
        GetBlocks(),
        (Blocks{{0, 0.5f}, {11, 0.5f}, {12, 1}, {13, 0.75f}, {17, 0.75f}, {18, 0}, {22, 0}, {24, 0.5f}, {100, 0.5f}}));
    mRoot->Undo();
    EXPECT_EQ(GetBlocks(), (Blocks{{0, 0.5f}, {100, 0.5f}}));
}

TEST_F(AutomationTest, TouchRecordsEachHoldWithItsGlideAndTheSpanCutsThem)
{
    Begin(CreateLevelFader(), kAutomationMode_Touch);
    for (const float value : {0.0f, 1.0f, 0.0f}) { // from the blocks 10, 20 and 30 on
        MoveAndPlay({value});
        LetGo();
        Play(9);
    }
    // The span leaves out the first hold, whose glide is over at block 15, and cuts the third one
    // during its glide. Block 32 is the last inside, with 0.125, so the closing keyframe lands at
    // 34 instead of after the full glide.
    Execute(Stop(kBlock * 18, kBlock * 33));
    EXPECT_EQ(GetBlocks(), (Blocks{{0, 0.5f},
                                   {19, 0.5f},
                                   {20, 1},
                                   {22, 0.875f},
                                   {23, 0.75f},
                                   {24, 0.625f},
                                   {25, 0.5f},
                                   {29, 0.5f},
                                   {30, 0},
                                   {32, 0.125f},
                                   {34, 0.5f},
                                   {100, 0.5f}}));
}

TEST_F(AutomationTest, ATouchedSwitchIsRecordedUntilTheAutomationAgrees)
{
    Begin(AddTestKeyframes<bool>(CreateTestSwitch(false), {{0.2, true}, {0.3, false}}), kAutomationMode_Touch);
    Move<bool>(true);
    // Plays the blocks 10 to 34 without a release. The automation turns true at block 20 and
    // agrees with the switch, which ends the touch, so its change to false at 30 is heard and
    // kept.
    Play<bool>(25);
    // A new touch at block 35, where the automation is false. The last block is 37, so the switch
    // is back at false from 39 on.
    Move<bool>(true);
    Play<bool>(3);
    Execute(Stop());
    EXPECT_EQ(GetBlocks<bool>(), (Blocks{{10, 1}, {30, 0}, {35, 1}, {39, 0}}));
}

TEST_F(AutomationTest, AFlushIsHeardAtOnceAndTheFinalWriteMakesItOneUndoableEdit)
{
    Begin(CreateLevelFader(), kAutomationMode_Write);
    const std::string before = Save(mParam);
    MoveAndPlay(Values(10, 1));
    Flush();
    EXPECT_EQ(CountMessages(), 1u);
    EXPECT_EQ(ValueAt<float>(mParam, 0.15), 1);
    Play(10);
    Flush();
    Play(10);

    // Creating the action takes the flushed keyframes out of the parameter again. The Move puts
    // the control back at 0.5 so that the two saved states can be compared.
    const IActionRef action = Stop();
    Move(0.5f);
    EXPECT_EQ(Save(mParam), before) << "the host may still cancel";
    Execute(action);
    for (SInt64 block = 10; block < 40; ++block) EXPECT_EQ(GetParamValue<float>(mParam, kBlock * block), 1) << block;
    // The last block played is 39, so the automation is back at 0.5 from block 41 on.
    EXPECT_EQ(ValueAt<float>(mParam, 0.41), 0.5f);
    mRoot->Undo();
    EXPECT_EQ(Save(mParam), before);
}

TEST_F(AutomationTest, AFlushedRecordingKeepsOtherEditsAndSilencesNoOtherParameter)
{
    const IComponentParamRef other = Adopt(CreateTestFader(1));
    Begin(CreateLevelFader(), kAutomationMode_Latch);
    MoveAndPlay({1});
    Flush();
    EXPECT_TRUE(mRenderable->IsWritingAutomation());
    CountMessages();
    // While its recording is flushed and still running, the parameter sends no message for an
    // edit. The same edit on another parameter has to send one.
    Direct(mParam)->AddKeyframe(MakeKeyframe(2, 0.0f), true);
    EXPECT_EQ(CountMessages(), 0u);
    Direct(other)->AddKeyframe(MakeKeyframe(2, 0.0f), true);
    EXPECT_EQ(CountMessages(), 1u);
    // The returned action is dropped, and with it the recording from block 10. The keyframe added
    // at 2 s was an edit of its own and stays.
    Stop();
    EXPECT_EQ(GetBlocks(), (Blocks{{0, 0.5f}, {100, 0.5f}, {200, 0}}));
}

TEST_F(AutomationTest, EditsBetweenFlushesAreUndoneAsIfTheRecordingCameAfterThem)
{
    const auto addAt = [this](double inSeconds) {
        Execute(Editor(mParam)->CreateAddKeyframeAction(MakeKeyframe(inSeconds, 0.75f)));
    };
    Begin(CreateLevelFader(), kAutomationMode_Write);
    const std::string before = Save(mParam);
    addAt(0.12);
    MoveAndPlay(Values(10, 1));
    Flush();
    // Takes back the keyframe at 0.12, which was added before the flush. The undo has to find its
    // way although the flush has since changed the keyframes around it.
    mRoot->Undo();
    addAt(0.15);
    Execute(Editor(mParam)->CreateRemoveKeyframeRangeAction(kTime_Zero, At(0.14)));
    CountMessages();
    MoveAndPlay(Values(10, 0));
    Execute(Stop());
    const Blocks after = GetBlocks();
    mRoot->Undo();
    // Without the recording the two edits remain: the keyframe at block 15 was added, and the one
    // at 0 fell to the removal up to 0.14.
    EXPECT_EQ(GetBlocks(), (Blocks{{15, 0.75f}, {100, 0.5f}}));
    CountMessages();
    mRoot->Undo();
    EXPECT_EQ(CountMessages(), 1u);
    mRoot->Undo();
    Move(0.5f);
    EXPECT_EQ(Save(mParam), before);
    // Brings back the added keyframe, the removed range and the recording, in that order. The edit
    // at 0.12 is not among them, since a new edit followed its undo.
    mRoot->Redo(3);
    EXPECT_EQ(GetBlocks(), after);
}

TEST_F(AutomationTest, AnEditAfterAFlushIsWholeWithoutMemory)
{
    Begin(CreateLevelFader(), kAutomationMode_Write);
    MoveAndPlay(Values(10, 1));
    Flush();
    // The second function prints the keyframes, so that the state after a failed edit can be
    // compared with the state before it. The flush comes first, because the edit then also has to
    // deal with a recording that is already in the parameter.
    ExpectWholeOrNotAtAll(
        mRoot, [&] { return Editor(mParam)->CreateAddKeyframeAction(MakeKeyframe(0.12, 0.75f)); },
        [&] { return testing::PrintToString(GetBlocks()); }, Shortage::kLasting);
}

TEST_F(AutomationTest, ARecordingWaitsForMemory)
{
    for (const bool isFlushed : {true, false}) {
        bool hasFailed = true;
        // Each round lets a later allocation fail, until a round gets through without a failure.
        // This way every allocation of the flush or the write has been the failing one once.
        for (SInt64 number = 0; hasFailed; ++number) {
            Begin(CreateLevelFader(), kAutomationMode_Write);
            MoveAndPlay(Values(10, 1));
            const auto actions = CompoundAction::Create();
            const auto write = [&] { Editor(mParam)->WriteAutomation(actions, kTime_Zero, kTime_Max); };
            {
                // The scope keeps the failure to this one call. Playing, the second write and the
                // checks after it have their memory again.
                const FailingAllocation failure(number);
                try {
                    isFlushed ? Flush() : write();
                } catch (const std::bad_alloc&) {
                }
                hasFailed = failure.HasFailed();
            }
            MoveAndPlay(Values(10, 1));
            // Writes into the same compound action as the failed attempt. The blocks 10 to 19 from
            // before the failure and 20 to 29 from after it must both arrive, which the checks at
            // 0.15 and 0.25 show.
            write();
            mRenderable->EndRenderPass();
            Execute(actions);
            for (const double time : {0.15, 0.25})
                ASSERT_EQ(ValueAt<float>(mParam, time), 1) << "allocation " << number;
        }
    }
}

TEST_F(AutomationTest, APassThatEndsUnwrittenLeavesItsFlushesAndAParameterThatSpeaksAgain)
{
    Begin(CreateLevelFader(), kAutomationMode_Write);
    MoveAndPlay({1});
    Flush();
    // The pass ends without WriteAutomation, so there is no action that could take the flushed
    // keyframes over. They stay, and the silence during the recording has to end with the pass.
    mRenderable->EndRenderPass();
    EXPECT_EQ(ValueAt<float>(mParam, 0.1), 1);
    CountMessages();
    Direct(mParam)->RemoveKeyframe(At(0.1));
    EXPECT_EQ(CountMessages(), 1u);
}

TEST_F(AutomationTest, WithoutKeyframesThereIsOneValue)
{
    for (const AutomationMode mode : {kAutomationMode_Off, kAutomationMode_Read, kAutomationMode_Latch}) {
        Begin(CreateTestFader(0.5f), mode);
        MoveAndPlay({0.25f});
        LetGo();
        mRenderable->EndRenderPass();
        ExpectOneValue(0.25f, "a move during playback");
    }

    // Leaves a parameter that has just played 0.875 from its single keyframe over a start value of
    // 0.5. However that keyframe then goes away, the played value must not stay in the control.
    const auto playKeyframe = [this] {
        Begin(CreateTestFader(0.5f), kAutomationMode_Read);
        Execute(Editor(mParam)->CreateAddKeyframeAction(MakeKeyframe(0, 0.875f)));
        Play(2);
        mRenderable->EndRenderPass();
    };
    playKeyframe();
    mRoot->Undo();
    ExpectOneValue(0.5f, "an undo");
    playKeyframe();
    Execute(Editor(mParam)->CreateRemoveKeyframeAction(kTime_Zero));
    ExpectOneValue(0.5f, "the last keyframe is gone");
    playKeyframe();
    Direct(mParam)->SetTimeVarying(false, false);
    ExpectOneValue(0.5f, "its stopwatch is off");

    Begin(CreateTestFader(0.5f), kAutomationMode_Write);
    const std::string before = Save(mParam);
    MoveAndPlay(Values(9, 1));
    const IActionRef recording = Stop();
    ExpectOneValue(0.5f, "a recording that the host may drop");
    Execute(recording);
    mRoot->Undo();
    ExpectOneValue(0.5f, "the undo of a recording");
    EXPECT_EQ(Save(mParam), before);

    Begin(CreateTestFader(0.5f), kAutomationMode_Latch);
    MoveAndPlay({1});
    const auto actions = CompoundAction::Create();
    Editor(mParam)->WriteAutomation(actions, kTime_Zero, kTime_Max);
    Execute(actions);
    mRoot->Undo();
    // The recording has been written, executed and undone while the pass still runs. The end of
    // the pass must not put an older value over this later move.
    Move(0.25f);
    mRenderable->EndRenderPass();
    ExpectOneValue(0.25f, "a move after the recording was written");
}

TEST_F(AutomationTest, WithoutKeyframingAFaderStaysWhereItIsLeft)
{
    for (const AutomationMode mode : {kAutomationMode_Off, kAutomationMode_Read, kAutomationMode_Latch,
                                      kAutomationMode_Touch, kAutomationMode_Write}) {
        const auto in = [&](const char* inMoment) {
            return inMoment + std::string(" in mode ") + std::to_string(mode);
        };
        const IComponentParamRef fader = CreateTestFader(0.5f);
        Direct(fader)->SetTimeVarying(false, false);
        Begin(fader, mode);
        MoveAndPlay({0.7f});
        LetGo();
        // Keyframing is off, so there is nothing to glide back to, and the fader keeps its value
        // even in the mode Touch.
        EXPECT_EQ(Play(8), Values(8, 0.7f)) << in("let go");
        ExpectOneValue(0.7f, in("let go"));
        Flush();
        MoveAndPlay({0.3f});
        LetGo();
        EXPECT_EQ(Play(8), Values(8, 0.3f)) << in("after a flush");

        const bool isRecorded = mRenderable->IsWritingAutomation();
        // Relies on the order of the enumeration, where Latch, Touch and Write come after Read.
        EXPECT_EQ(isRecorded, mode > kAutomationMode_Read);
        const auto actions = CompoundAction::Create();
        Editor(mParam)->WriteAutomation(actions, kTime_Zero, kTime_Max);
        EXPECT_EQ(Play(8), Values(8, 0.3f)) << in("written");
        Execute(actions);
        mRenderable->EndRenderPass();
        ExpectOneValue(0.3f, in("stopped"));
        // Off and Read have recorded nothing, so their round has no recording to undo. In the
        // other modes the undo leads back to 0.5, from before the pass, and not to 0.7 from
        // between.
        if (!isRecorded) continue;
        mRoot->Undo();
        ExpectOneValue(0.5f, in("undone"));
        mRoot->Redo();
        ExpectOneValue(0.3f, in("done again"));
    }
}

TEST_F(AutomationTest, AKnobThatAnEffectHasTurnedWithoutAWordIsExportedAndStaysThereWhenPlaybackBegins)
{
    for (const AutomationMode mode : {kAutomationMode_Off, kAutomationMode_Read, kAutomationMode_Latch,
                                      kAutomationMode_Touch, kAutomationMode_Write}) {
        for (const bool isReadOnly : {false, true}) {
            const IComponentParamRef knob = CreateTestFader(0.5f);
            Turn(knob, 0.25f);
            EXPECT_EQ(Export(knob), 0.25f);
            Begin(knob, mode, 0, isReadOnly);
            // The keyframe-free knob plays the value that the effect gave it. Starting a pass must
            // not reset it to the 0.5 that the parameter was created with, in a read-only pass no
            // more than in a writing one.
            EXPECT_EQ(Play(8), Values(8, 0.25f)) << mode << isReadOnly;
            mRenderable->EndRenderPass();
            ExpectOneValue(0.25f, "playback in mode " + std::to_string(mode));
        }
    }
}

TEST_F(AutomationTest, AnUndoLeavesAKnobWhereAnEffectHadTurnedItWithoutAWord)
{
    mParam = Adopt(CreateTestFader(0.5f));
    Move(0.25f);
    Execute(Editor(mParam)->CreateAddKeyframeAction(MakeKeyframe(1, 0.75f)));
    mRoot->Undo();
    ExpectOneValue(0.25f, "the undo of a keyframe");

    // The action that the host makes of a move takes that back.
    for (const float value : {0.3f, 0.4f}) Move(value);
    // Both moves belong to this one action. Its undo goes back to 0.25, where the control stood
    // before the first of them, and not to 0.3.
    Execute(Editor(mParam)->CreateSetValueAction(MakeKeyframe(0, 0.4f)));
    mRoot->Undo();
    ExpectOneValue(0.25f, "the undo of a move");
    Move(0.125f);
    // The redo finds the control at 0.125, so the undo after it returns there and not to the 0.25
    // from the first time.
    mRoot->Redo();
    mRoot->Undo();
    ExpectOneValue(0.125f, "a redo and an undo");

    Turn(mParam, 0.75f);
    for (const float value : {0.3f, 0.4f}) Move(value);
    Execute(Editor(mParam)->CreateSetValueAction(MakeKeyframe(0, 0.4f)));
    mRoot->Undo();
    ExpectOneValue(0.75f, "the undo of a move that the user has made in the host after that");
    Turn(mParam, 0.5f);
    // No Move comes before this action, so the value to return to has to be read from the control
    // at this moment; a value remembered from earlier moves would be out of date.
    Execute(Editor(mParam)->CreateSetValueAction(MakeKeyframe(0, 0.4f)));
    mRoot->Undo();
    ExpectOneValue(0.5f, "the undo of a value that the user has typed after that");
}

TEST_F(AutomationTest, AnUndoDuringPlaybackIsNoMoveOfTheUser)
{
    for (const AutomationMode mode : {kAutomationMode_Read, kAutomationMode_Latch}) {
        Begin(CreateLevelFader(), mode);
        mRenderable->EndRenderPass();
        Execute(Editor(mParam)->CreateSetValueAction(MakeKeyframe(0, 0.25f)));
        mRenderable->BeginRenderPass(480, qelmediatypes::kFrameRate_Audio48000, /*inReadOnly=*/false);
        Play(1);
        mRoot->Undo();
        // The keyframes are heard after the undo and after the redo alike. If either change of the
        // control counted as a touch, Read would play it and Latch would start to record.
        EXPECT_EQ(Play(2), Values(2, 0.5f));
        mRoot->Redo();
        EXPECT_EQ(Play(2), Values(2, 0.5f));
        EXPECT_FALSE(mRenderable->IsWritingAutomation());
    }
}

TEST_F(AutomationTest, WhatWasHeardIsWhatIsWritten)
{
    struct Part {
        SInt64 mFirstBlock;
        Values mValues;
    };
    const struct {
        const char* mName;
        std::vector<Part> mParts;
        // In the jump, the 20 blocks from 10 end at 29 and the automation is back at 31. In the
        // loop, the second run covers the blocks 10 to 18, and from 20 on the first run is still
        // there. The blocks 30, 509 and 19 in between are left out, as a pass holds its last value
        // for one block more.
        Blocks mExpected; // at single blocks
    } cases[] = {{"a jump",
                  {{10, Values(20, 1)}, {500, Values(9, 0)}},
                  {{9, .5f}, {10, 1}, {29, 1}, {31, .5f}, {500, 0}, {508, 0}, {510, .5f}}},
                 {"a loop",
                  {{10, Values(20, 1)}, {10, Values(9, 0)}},
                  {{9, .5f}, {10, 0}, {18, 0}, {20, 1}, {29, 1}, {31, .5f}}}};
    for (const auto& [name, parts, expected] : cases) {
        for (const bool isFlushed : {false, true}) {
            Begin(AddTestKeyframes<float>(CreateTestFader(0.5f), {{0, 0.5f}, {9, 0.5f}}), kAutomationMode_Write);
            const Blocks before = GetBlocks();
            for (const Part& part : parts) {
                mBlock = part.mFirstBlock;
                MoveAndPlay(part.mValues);
                if (isFlushed) Flush();
            }
            Execute(Stop());
            for (const auto& [block, value] : expected)
                EXPECT_EQ(GetParamValue<float>(mParam, kBlock * block), value) << name << ", block " << block;
            mRoot->Undo();
            EXPECT_EQ(GetBlocks(), before) << name;
        }
    }
}

TEST_F(AutomationTest, RandomPlaybackIsWrittenAsItWasHeard)
{
    // The generator has its default seed, so each run of the test repeats the same sequence and a
    // failing round can be found again.
    std::minstd_rand dice;
    const auto isOneIn = [&](unsigned inCount) { return dice() % inCount == 0; };
    for (int round = 0; round < 50; ++round) {
        Begin(AddTestKeyframes<bool>(CreateTestSwitch(false), {{0.05, true}, {0.4, false}, {1.5, true}}),
              kAutomationMode_Write, 0);
        const Blocks before = GetBlocks<bool>();
        std::map<SInt64, float> heard;
        // Blocks that are not played must keep their old automation, so the expectation starts
        // with it. A run begins at block 99 at the latest and has at most 100 steps, so it stays
        // within these 200 blocks.
        for (SInt64 block = 0; block < 200; ++block) heard[block] = ValueAt<bool>(mParam, block * 0.01);
        std::set<SInt64> ends; // a pass holds its last value for one block more
        for (int step = 0; step < 100; ++step) {
            if (isOneIn(8)) Flush();
            if (isOneIn(8)) {
                // The jump leaves this block unplayed. It may get the held value of the run that
                // ends here, so it is not checked unless a later step plays it.
                ends.insert(mBlock);
                mBlock = dice() % 100;
            }
            if (isOneIn(3)) Move<bool>(isOneIn(2));
            // Play moves mBlock on, so the number is kept from before the call.
            const SInt64 block = mBlock;
            heard[block] = Play<bool>(1).front();
            ends.erase(block);
        }
        ends.insert(mBlock);
        Execute(Stop());
        for (const SInt64 end : ends) heard.erase(end);
        for (const auto& [block, value] : heard)
            ASSERT_EQ(GetParamValue<bool>(mParam, kBlock * block), value) << round << ", " << block;
        mRoot->Undo();
        EXPECT_EQ(GetBlocks<bool>(), before);
    }
}

TEST_F(AutomationTest, AFlushLeavesWhatLiesOutsideItsSpan)
{
    Begin(CreateLevelFader(), kAutomationMode_Write);
    MoveAndPlay(Values(30, 1));
    // The blocks 30 to 39 are recorded but lie past the end of the span. They are still missing
    // from the parameter at 0.35 and must come with the final write.
    Flush(kBlock * 30);
    EXPECT_EQ(ValueAt<float>(mParam, 0.35), 0.5f);
    Play(10);
    Execute(Stop());
    for (SInt64 block = 10; block < 50; ++block) EXPECT_EQ(GetParamValue<float>(mParam, kBlock * block), 1) << block;
}

TEST_F(AutomationTest, AnotherRenderPassDropsNoRecording)
{
    Begin(CreateLevelFader(), kAutomationMode_Write);
    MoveAndPlay(Values(10, 1));
    // Begins a second pass without ending the first, and as read-only. The recording made so far
    // has to survive that and still be writable.
    mRenderable->BeginRenderPass(480, qelmediatypes::kFrameRate_Audio48000, /*inReadOnly=*/true);
    EXPECT_TRUE(mRenderable->IsWritingAutomation());
    Execute(Stop());
    EXPECT_EQ(ValueAt<float>(mParam, 0.15), 1);
}

TEST_F(AutomationTest, AHoldEndsWhenTheUserLetsGoAndNotBefore)
{
    Begin(CreateLevelFader(), kAutomationMode_Touch);
    Move(1);
    LetGo();
    // Move and LetGo both happen before a block is rendered. The move is heard all the same: the
    // first 1 is its own block, the second is the one that follows a release, and then the glide
    // begins.
    EXPECT_EQ(Play(8), (Values{1, 1, 0.875f, 0.75f, 0.625f, 0.5f, 0.5f, 0.5f}));

    Begin(CreateLevelFader(), kAutomationMode_Read);
    // A release without a hold must not be remembered, or it would end the hold that starts with
    // the next move.
    LetGo();
    Play(1);
    Move(1);
    EXPECT_EQ(Play(4), Values(4, 1));
}

TEST_F(AutomationTest, TheOptionsShapeTheEndsOfAPass)
{
    Begin(CreateLevelFader(), kAutomationMode_Write, 0);
    MoveAndPlay({1, 1});
    Execute(Stop());
    EXPECT_EQ(GetBlocks(), (Blocks{{0, 1}, {3, 0.5f}, {100, 0.5f}})) << "no lead-in before zero";

    Begin(CreateLevelFader(), kAutomationMode_Write);
    IAudioComponentParamEditorRef(mParam)->SetWriteLeadKeyframes(false, false);
    // The write starts at zero, so the keyframe there is removed along with the rest of the old
    // automation up to the recording. With the lead keyframes switched off, none follows at block
    // 13 either.
    IAudioComponentParamEditorRef(mParam)->SetRemoveFromWriteStart(true);
    MoveAndPlay({1, 0});
    Execute(Stop());
    EXPECT_EQ(GetBlocks(), (Blocks{{9, 0.5f}, {10, 1}, {11, 0}, {100, 0.5f}}));

    Begin(CreateLevelFader(), kAutomationMode_Write);
    IAudioComponentParamEditorRef(mParam)->SetRemoveFromWriteStart(true);
    MoveAndPlay(Values(9, 1));
    Execute(Stop(kBlock * 10));
    EXPECT_EQ(ValueAt<float>(mParam, 0.1), 1) << "the lead-in does not displace the first value";

    Begin(CreateTestFader(0.5f), kAutomationMode_Write);
    Direct(mParam)->SetTimeVarying(false, false);
    MoveAndPlay({1, 0.25f});
    Execute(Stop());
    EXPECT_TRUE(mParam->IsEmpty());
    // Without keyframing the recording shrinks to a single value, the last one played.
    EXPECT_EQ(StartValueOf<float>(mParam), 0.25f);
}

TEST_F(AutomationTest, ThinningKeepsCornersOrIntervals)
{
    // The values rise by 0.125 from block 10 to 14 and fall again to block 17. Linear thinning
    // keeps the peak at 14, where the slope changes. Interval thinning keeps every third block,
    // 10, 13 and 16, and also the last one, so it misses the peak.
    const std::pair<ImmutableString, Blocks> cases[] = {
        {kPrefsAudioAutomationThinningUseLinear, {{9, 0}, {10, 0.125f}, {14, 0.625f}, {17, 0.25f}, {19, 0}}},
        {kPrefsAudioAutomationThinningUseInterval,
         {{9, 0}, {10, 0.125f}, {13, 0.5f}, {16, 0.375f}, {17, 0.25f}, {19, 0}}}};
    for (const auto& [key, expected] : cases) {
        mPreferences->SetValue(key, true, false);
        Begin(CreateTestFader(0), kAutomationMode_Write);
        MoveAndPlay({0.125f, 0.25f, 0.375f, 0.5f, 0.625f, 0.5f, 0.375f, 0.25f});
        Execute(Stop());
        EXPECT_EQ(GetBlocks(), expected);
        mPreferences->ClearValue(key);
    }
}

TEST_F(AutomationTest, ARenderCopyPlaysWhatItWasTakenWithAndRecordsNothing)
{
    // The copy hears the keyframes in Write and the control in Off. A mode with an unknown number
    // is played like Off.
    for (const auto& [mode, heard] :
         {std::pair{kAutomationMode_Write, 0.5f}, {kAutomationMode_Off, 0.25f}, {AutomationMode(9), 0.25f}}) {
        mParam = CreateLevelFader();
        IAudioComponentParamPrivateRef(mParam)->SetAutomationMode(mode);
        Move(0.25f);
        SN::IRenderableAudioComponentParamRef(mParam)->CreateRenderCopy(mRenderable, true);
        mRenderable->BeginRenderPass(480, qelmediatypes::kFrameRate_Audio48000, false);
        // From here on the original changes in three ways: its control is offered to the copy, its
        // keyframing goes off and it moves to 1. The copy must go on playing what it was taken
        // with.
        mRenderable->ReplaceControl(Direct(mParam)->GetControl(), false);
        Direct(mParam)->SetTimeVarying(false, false);
        Move(1);
        EXPECT_EQ(Play(2), Values(2, heard));
        EXPECT_FALSE(mRenderable->IsWritingAutomation());
    }
}

TEST_F(AutomationTest, TheValueIsConstantUntilTheNextKeyframeOfALevelStretchAsItIsNow)
{
    Begin(AddTestKeyframes<float>(CreateLevelFader(), {{2, 1}}), kAutomationMode_Read);
    ZB::KeyframeCache<ZB::Keyframe<float>> cache;
    const auto getEnd = [&](double inSeconds) {
        TickTime end;
        mRenderable->GetConstantUntil(end, At(inSeconds), &cache);
        return end;
    };
    // 1.5 s lies on the ramp from 0.5 to 1, so nothing is constant and the answer is the time
    // asked for. After the last keyframe there is no end.
    EXPECT_EQ(getEnd(1.5), At(1.5));
    EXPECT_EQ(getEnd(3), kTime_Max);
    EXPECT_EQ(getEnd(0.2), At(1));
    AddTestKeyframes<float>(mParam, {{0.5, 0.5f}});
    // The same cache is used as before, so it has to notice the new keyframe instead of answering
    // with 1 s again.
    EXPECT_EQ(getEnd(0.2), At(0.5));
    Move(0);
    // A held control can move at any moment, so no stretch counts as constant while it is held.
    EXPECT_EQ(getEnd(0.2), At(0.2));
}

TEST_F(AutomationTest, TheRendererAllocatesNothingWhileItRecords)
{
    Begin(CreateLevelFader(), kAutomationMode_Touch);
    const ZB::IControlRef control(mParam);
    ZB::KeyframeCache<ZB::Keyframe<float>> cache;
    ZB::Keyframe<float> keyframe;
    TickTime end;
    {
        // The very first allocation in this scope would fail and be noticed. The control, the
        // cache and the pass are set up before it, as they may allocate.
        const FailingAllocation first(0);
        for (SInt64 block = 0; block < 20000; ++block) {
            // Each 100 blocks have 50 with a moving control, then a release, a glide and plain
            // automation. No flush comes in between, so the recording of 200 s has to fit in what
            // was set up before.
            if (block % 100 < 50) control->SetValue(ZB::ParamValue<float>(block % 7 / 7.0f));
            if (block % 100 == 50) control->OnControlValueChanged();
            mRenderable->GetRenderKeyframe(kBlock * block, &cache, &keyframe);
            mRenderable->GetConstantUntil(end, kBlock * block, &cache);
        }
        EXPECT_FALSE(first.HasFailed());
    }
    EXPECT_TRUE(mRenderable->IsWritingAutomation());
}

TEST_F(AutomationTest, NoBlockIsLostWhenTheMainThreadFlushesDuringPlay)
{
    constexpr SInt64 kBlocks = 600;
    // Neighbouring blocks differ, so a lost or shifted block shows. The values are odd multiples
    // of 1/32, which a float holds exactly, and differ from the 0 that the fader starts with.
    const auto getValue = [](SInt64 inBlock) { return (inBlock % 16 + 0.5f) / 16; };
    Begin(CreateTestFader(0), kAutomationMode_Touch);
    std::atomic<bool> isDone = false;
    // While this thread runs, it alone uses mBlock; the main thread does nothing but flush. The
    // render copies it takes read the keyframes just while they are being changed.
    std::thread renderer([&] {
        while (mBlock < kBlocks) {
            MoveAndPlay({getValue(mBlock)});
            SN::IRenderableAudioComponentParamRef exported;
            mRenderable->CreateRenderCopy(exported, true);
            std::this_thread::sleep_for(std::chrono::microseconds(50));
        }
        isDone = true;
    });
    while (!isDone) Flush();
    // The final write waits for the renderer, so that the last blocks are in the recording and
    // Stop does not end the pass under a running Play.
    renderer.join();
    Execute(Stop());
    for (SInt64 block = 10; block < kBlocks; ++block)
        ASSERT_EQ(GetParamValue<float>(mParam, kBlock * block), getValue(block)) << block;
}

}
}
