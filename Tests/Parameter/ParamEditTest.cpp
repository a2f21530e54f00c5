/*
 * Runs edits on parameters as actions and checks the keyframes, the messages sent, and that undo
 * and redo lead back to the same state. Fixed cases give the result of each action; random ones
 * compare the saved text after every step. Further tests mix actions with direct changes outside
 * the history, throw in the middle of an edit, let memory run out, and read from a second thread
 * while edits are made.
 */
#include "ParamFixture.h"
#include <Component/Action/ComponentParamActions.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/TestAction.h>
#include <Core/TestMemory.h>
#include <atomic>
#include <random>
#include <thread>

namespace CV {
namespace {

using ParamEditTest = ParamTest;
using Floats = TestKeyframes<float>;

// A time t in the clip lies at inOrigin + t * inSpeed. A remap goes back through the old transform
// and forward through the new one: from Linear(1, 2) to Linear(10, -1), the keyframe at 2 is at
// 0.5 in the clip and ends at 10 - 0.5 = 9.5.
ZB::ITimeTransformRef Linear(double inOrigin, double inSpeed)
{
    return ZB::CreateTimeTransform(At(inOrigin), inSpeed, kTime_Min, kTime_Max);
}

// Starts from the parameter's own start value, so that the keyframe has the right type for the
// cast, whatever the kind.
ZB::KeyframePtr MakeRandomKeyframe(const IComponentParamRef& inParam, std::mt19937& ioRandom)
{
    const double fraction = ioRandom() % 1000 / 1000.0;
    const ZB::KeyframePtr keyframe = inParam->GetStartValue();
    SwitchOnParamTypeClass::SwitchOnType(inParam->GetType(), [&]<class T>() {
        T& value = static_cast<ParamKeyframe<T>&>(*keyframe).mValue;
        if constexpr (std::is_same_v<T, Point>) value = {fraction, 1 / (1 + fraction)};
        else if constexpr (std::is_same_v<T, BinaryData>) value = Bytes(std::to_string(fraction));
        else if constexpr (std::is_same_v<T, UTF16String>) value = Ulvo::MakeString("a,b;" + std::to_string(fraction));
        else if constexpr (std::is_same_v<T, bool>) value = fraction > 0.5;
        else value = static_cast<T>(std::is_integral_v<T> ? fraction * 1000 : fraction);
    });
    // Whole seconds from 0 to 11 make keyframes meet often, and the 1000 ticks added half the time
    // put some very close to others without being equal.
    keyframe->mPosition = At(ioRandom() % 12) + Ticks(ioRandom() % 2 * 1000);
    keyframe->mTemporalMode = ioRandom() % 6;
    keyframe->mTemporalFlags = ioRandom() % 2 * ZB::kKeyframeFlags_Automatic;
    return keyframe;
}

// Picks one of twenty numbers. Those from 12 on, and a move or remap that is not possible at the
// moment, become an added keyframe, so that the parameter does not run empty.
IActionRef MakeRandomEdit(const IComponentParamRef& inParam, std::mt19937& ioRandom)
{
    const IComponentParamEditorRef editor(inParam);
    const ZB::KeyframePtr keyframe = MakeRandomKeyframe(inParam, ioRandom);
    // 3.0 makes the subtraction one of doubles. With an integer, 0 - 3 would wrap round, as the
    // generator's numbers are unsigned; so the offset runs from -3 to 3 seconds.
    const TickTime time = keyframe->mPosition, offset = At(ioRandom() % 7 - 3.0);
    const bool isThere = inParam->KeyframeExists(time);
    switch (ioRandom() % 20) {
    // Turning keyframes on again is certain when they are off, while turning them off happens half
    // the time; likewise the next case unlocks for certain but locks one time in three. Otherwise
    // most edits would meet a parameter that ignores them.
    case 0: return editor->CreateSetTimeVaryingAction(!inParam->IsTimeVarying() || ioRandom() % 2);
    case 1: return editor->CreateSetLockedAction(!inParam->IsLocked() && ioRandom() % 3 == 0);
    case 2: return editor->CreateSetValueAction(*keyframe);
    case 3: return editor->CreateRemoveKeyframeAction(time);
    case 4: return editor->CreateRemoveKeyframeRangeAction(time, time + At(2));
    case 5: return editor->CreateUpdateKeyframeAction(keyframe);
    case 6: return editor->CreateMoveSegmentAction(time, 0.7);
    case 7: return editor->CreateRippleAction(time, offset);
    case 8: return editor->CreateOffsetKeyframesAction(offset);
    case 9:
    case 10:
        if (isThere) return editor->CreateMoveKeyframeAction(*inParam->GetKeyframe(time), time + offset, 0);
        break;
    case 11:
        if (inParam->IsTimeVarying()) return editor->CreateRemapKeyframeTimesAction(Linear(0, 1), Linear(12, -1));
        break;
    }
    return editor->CreateAddKeyframeAction(keyframe);
}

TEST_F(ParamEditTest, RandomEditsOfEveryKindUndoAndRedoToTheSameDocuments)
{
    std::vector<IComponentParamRef> params{CreateTimeComponentParam(), CreateTestFader(0.5f), CreateTestSwitch(false)};
    for (const SInt32 type : {5, 6, 7, 8, 9, 10, 11, 12, 14, 15}) params.push_back(CreateVideoComponentParam(type));
    // Each parameter goes 120 steps back and forward again, so the history must hold at least that
    // many.
    mRoot->GetUndoStack()->SetMaxUndoDepth(1000);
    std::mt19937 random(17);
    for (const IComponentParamRef& param : params) {
        SCOPED_TRACE(param->GetType());
        Adopt(param);
        // The entry at an index is the text after that many edits. Each Execute must therefore add
        // one step to the history, even if its edit changes nothing, or undo would fall out of
        // step with the list.
        std::vector<std::string> documents{Save(param)};
        for (int edit = 0; edit < 120; ++edit) {
            Execute(MakeRandomEdit(param, random));
            if (param->GetType() == ZB::kParamType_Point)
                ValueAt<Point>(param, 5); // which measures, beside the history
            documents.push_back(Save(param));

            // Refits a clone from scratch, to show that the edit has fitted every keyframe it
            // affected. The clone is unlocked for this and then given the original's lock again,
            // which is part of the text.
            const IComponentParamRef fitted = param->Clone();
            Direct(fitted)->SetLocked(false);
            Direct(fitted)->RefreshKeyframes(-kTime_Max, kTime_Max);
            Direct(fitted)->SetLocked(param->IsLocked());
            ASSERT_EQ(Save(fitted), documents.back()) << "fitting all keyframes again changes nothing";
        }
        // Guards against a run in which most edits were ignored and the comparisons below would
        // prove little.
        EXPECT_GT(std::set(documents.begin(), documents.end()).size(), 15u);
        for (std::size_t index = documents.size() - 1; index-- > 0;) {
            mRoot->Undo();
            ASSERT_EQ(Save(param), documents[index]) << index;
        }
        for (std::size_t index = 1; index < documents.size(); ++index) {
            mRoot->Redo();
            ASSERT_EQ(Save(param), documents[index]) << index;
        }
    }
}

TEST_F(ParamEditTest, EachActionMakesItsEditAndOneMessage)
{
    const Floats start{{1, 1}, {2, 2}, {3, 3}, {7, 7}};
    const IComponentParamRef param = Adopt(CreateTestParam(start));
    const IComponentParamEditorRef editor(param);
    ZB::KeyframeVector<ZB::Keyframe<float>> vector;
    // The keyframe at 2 exists already and is kept, and of the two at 5 the first one wins.
    vector.mKeyframes = {MakeKeyframe(2, 9.0f), MakeKeyframe(5, 5.0f), MakeKeyframe(5, 9.0f)};
    // Still close enough to 2 to count as the same keyframe. Adding there replaces the old one and
    // takes the new time; updating changes the value and keeps the time 2.
    const double nearTwo = (At(2) + kMinKeyframeDistance).ToSeconds();

    // All actions are made on the same start, which each undo restores. A segment at 2.5 lifts the
    // keyframes on both sides of it, one at 9 just the last. Moving 1 to 3 with 0.5 replaces what
    // was there by 1 + 0.5. A ripple at 3 by -1 takes 7 to 6; the 3 would land on 2 and goes,
    // together with the keyframe at 2. A ripple at 2 by -5 leaves the one that lands on 2.
    const std::pair<IActionRef, Floats> cases[] = {
        {editor->CreateAddKeyframeAction(MakeKeyframe(nearTwo, 9.0f)), {{1, 1}, {nearTwo, 9}, {3, 3}, {7, 7}}},
        {editor->CreateUpdateKeyframeAction(MakeKeyframe(nearTwo, 9.0f)), {{1, 1}, {2, 9}, {3, 3}, {7, 7}}},
        {editor->CreateAddKeyframeVectorAction(vector), {{1, 1}, {2, 2}, {3, 3}, {5, 5}, {7, 7}}},
        {editor->CreateRemoveKeyframeAction(At(nearTwo)), {{1, 1}, {3, 3}, {7, 7}}},
        {editor->CreateRemoveKeyframeRangeAction(At(2), At(3)), {{1, 1}, {7, 7}}},
        {editor->CreateMoveKeyframeAction(MakeKeyframe(1, 1.0f), At(3), 0.5), {{2, 2}, {3, 1.5f}, {7, 7}}},
        {editor->CreateMoveSegmentAction(At(2.5), 1), {{1, 1}, {2, 3}, {3, 4}, {7, 7}}},
        {editor->CreateMoveSegmentAction(At(9), 1), {{1, 1}, {2, 2}, {3, 3}, {7, 8}}},
        {editor->CreateRippleAction(At(2), At(1)), {{1, 1}, {3, 2}, {4, 3}, {8, 7}}},
        {editor->CreateRippleAction(At(3), At(-1)), {{1, 1}, {6, 7}}},
        {editor->CreateRippleAction(At(2), At(-5)), {{2, 7}}},
        {editor->CreateOffsetKeyframesAction(At(-2)), {{-1, 1}, {0, 2}, {1, 3}, {5, 7}}},
        {editor->CreateRemapKeyframeTimesAction(Linear(1, 2), Linear(10, -1)), {{7, 7}, {9, 3}, {9.5, 2}, {10, 1}}},
        {editor->CreateSetTimeVaryingAction(false), {}}};
    for (const auto& [action, expected] : cases) {
        Execute(action);
        EXPECT_EQ(GetTestKeyframes<float>(param), expected);
        EXPECT_TRUE(action->NeedsNoDataLock());
        // One message for the edit and one for its undo, however many keyframes moved. The count
        // starts afresh with each call.
        EXPECT_EQ(CountMessages(), 1u);
        mRoot->Undo();
        EXPECT_EQ(GetTestKeyframes<float>(param), start);
        EXPECT_EQ(CountMessages(), 1u);
    }
}

TEST_F(ParamEditTest, TheStartValueStandsForAMissingKeyframe)
{
    const IComponentParamRef number = Adopt(CreateTestParam<SInt32>({{1, 10}, {2, 20}}));
    // The segment at 0 has no keyframe on its left, so the start value is moved in its place.
    // Integers are cut off: 0 + 2.9 gives 2 and 10 + 2.9 gives 12.
    Execute(Editor(number)->CreateMoveSegmentAction(At(0), 2.9));
    EXPECT_EQ(StartValueOf<SInt32>(number), 2);
    EXPECT_EQ(GetTestKeyframes<SInt32>(number), (TestKeyframes<SInt32>{{1, 12}, {2, 20}}));

    const IComponentParamRef flag = Adopt(CreateTestParam<bool>({{1, false}}));
    // For a bool the offset is added to 0 or 1, and the result is true from 0.5 on; 0.4 is not
    // enough.
    Execute(Editor(flag)->CreateMoveKeyframeAction(MakeKeyframe(1, false), At(2), 0.4));
    EXPECT_FALSE(StartValueOf<bool>(flag));
    Execute(Editor(flag)->CreateMoveKeyframeAction(MakeKeyframe(2, false), At(2), 0.5));
    EXPECT_TRUE(StartValueOf<bool>(flag));

    // Without keyframes over time, both actions set the start value. Adding takes 99 past the
    // upper bound 50, whereas updating holds 98 at 50. Undoing both brings back the 2 from above.
    Direct(number)->SetTimeVarying(false, false);
    SetBounds<SInt32>(number, 0, 50);
    Execute(Editor(number)->CreateAddKeyframeAction(MakeKeyframe(1, 99)));
    EXPECT_EQ(ValueAt<SInt32>(number, 0), 99);
    Execute(Editor(number)->CreateUpdateKeyframeAction(MakeKeyframe(1, 98)));
    EXPECT_EQ(ValueAt<SInt32>(number, 0), 50);
    mRoot->Undo(2);
    EXPECT_EQ(ValueAt<SInt32>(number, 0), 2);
}

TEST_F(ParamEditTest, ARestoreActionBringsBackWhatWasAtItsTime)
{
    const IComponentParamRef param = Adopt(CreateTestParam<float>({{1, 1}}));
    // A restore action notes what is at its time when it is made, not when it runs: the value 1 at
    // 1 second, and nothing at 2. Running it later therefore resets the first keyframe and removes
    // the second.
    const IActionRef restore = CompoundAction::Create(
        {Editor(param)->CreateRestoreKeyframeAction(At(1)), Editor(param)->CreateRestoreKeyframeAction(At(2))});
    AddTestKeyframes<float>(param, {{1, 5}, {2, 5}});
    Execute(restore);
    EXPECT_EQ(GetTestKeyframes<float>(param), (Floats{{1, 1}}));

    const IComponentParamRef fader = Adopt(CreateTestFader(0.25f));
    // With no keyframes in use, the action notes the level itself, which lives in the control.
    // Such an action does need the data lock.
    Direct(fader)->SetTimeVarying(false, false);
    const IActionRef restoreFader = Editor(fader)->CreateRestoreKeyframeAction(At(1));
    ZB::IControlRef(fader)->SetValue(ZB::ParamValue<float>(1));
    EXPECT_EQ(ValueAt<float>(fader, 0), 1);
    Execute(restoreFader);
    EXPECT_FALSE(restoreFader->NeedsNoDataLock());
    EXPECT_EQ(ZB::IControlRef(fader)->GetValueString(), u"0.250000000000");

    // An effect turns it in its own window, without a word.
    std::static_pointer_cast<ZB::ParamValue<float>>(Direct(fader)->GetControl())->SetValue(0.5f);
    // The action must read the control as it is now. A level remembered from the last announced
    // change would bring back 0.25 instead of 0.5.
    const IActionRef restoreKnob = Editor(fader)->CreateRestoreKeyframeAction(At(1));
    ZB::IControlRef(fader)->SetValue(ZB::ParamValue<float>(1));
    Execute(restoreKnob);
    EXPECT_EQ(ValueAt<float>(fader, 0), 0.5f);
}

// A new keyframe changes the neighbours' slopes, so they have to be fitted again, though no
// further than the edit reaches.
TEST_F(ParamEditTest, AnEditRefitsTheAutomaticKeyframesWithinItsReach)
{
    const IComponentParamRef param = Adopt(CreateTestParam<double>({{0, 0}, {1, 1}, {5, 5}}));
    ZB::Keyframe<double> automatic = MakeKeyframe(2, 2.0, ZB::kfInterpolation_Bezier);
    automatic.mTemporalFlags = ZB::kKeyframeFlags_Automatic;
    Direct(param)->AddKeyframe(automatic, false);
    // The one at 0 is out of reach and keeps influence 0. The automatic one at 2 now lies between
    // 1 and 9, which gives (9 - 1) / (3 - 1) = 4, and the one at 5 is reached at (5 - 9) / 2 = -2.
    Execute(Editor(param)->CreateAddKeyframeAction(MakeKeyframe(3, 9.0, ZB::kfInterpolation_Hold)));
    EXPECT_EQ(KeyframeAt<double>(param, 0).mOutgoingEase.GetInfluence(), 0);
    EXPECT_EQ(KeyframeAt<double>(param, 1).mOutgoingEase.GetInfluence(), 1.0 / 6);
    EXPECT_EQ(KeyframeAt<double>(param, 2).mOutgoingEase.mSpeed, 4);
    EXPECT_EQ(KeyframeAt<double>(param, 3).mOutgoingEase.GetInfluence(), 1.0 / 3);
    EXPECT_EQ(KeyframeAt<double>(param, 5).mIncomingEase.mSpeed, -2);
    // The ripple takes 3 to 5, so the slope at 2 falls to (9 - 1) / (5 - 1) = 2 although that
    // keyframe did not move.
    Execute(Editor(param)->CreateRippleAction(At(3), At(2)));
    EXPECT_EQ(KeyframeAt<double>(param, 2).mOutgoingEase.mSpeed, 2);

    const IComponentParamRef point = Adopt(CreateTestParam<Point>({{0, {-6, 0}}, {1, {0, 3}}}));
    // The middle keyframe now has a neighbour on each side, and its tangent is a sixth of the
    // chord of 12.
    Execute(Editor(point)->CreateAddKeyframeAction(ZB::PointKeyframe(At(2), {6, 0})));
    EXPECT_EQ(KeyframeAt<Point>(point, 1).mOutgoingTangent, (Point{2, 0}));
}

/// A clip that begins at some time, and stands still from 2 to 5 seconds.
class FrozenClip : public ZB::ITimeTransform {
    ULVO_OBJECT(FrozenClip, ZB::ITimeTransform)
public:
    explicit FrozenClip(double inStart) : mStart(inStart) {}
    TickTime TransformTime(const TickTime& inTime, bool inFirstOnly) const override
    {
        // Until 2 the clip runs normally, from 2 to 5 it stays at 2, and after that it is 3
        // seconds behind. With inFirstOnly the freeze is left out and only the start is added.
        return mStart + (inFirstOnly || inTime < At(2) ? inTime : std::max(inTime - At(3), At(2)));
    }
    // From 2 on, the time after the freeze is returned: 3 gives 6, and TransformTime takes 6 back
    // to 3. The two agree only when both get the same inFirstOnly.
    TickTime InverseTransformTime(const TickTime& inTime, bool inFirstOnly) const override
    {
        const TickTime time = inTime - mStart;
        return inFirstOnly || time < At(2) ? time : time + At(3);
    }
    TickTime GetLowerTimeBound(const TickTime&) const override { return kTime_Min; }
    TickTime GetUpperTimeBound(const TickTime&) const override { return kTime_Max; }
    double GetSpeed(const TickTime&) const override { return 1; }

private:
    const TickTime mStart;
};

TEST_F(ParamEditTest, AnotherTimeBaseKeepsAllKeyframesAndMovesLockedOnes)
{
    const IComponentParamRef param = Adopt(CreateTestParam<float>({{11, 1}, {12.5, 2}, {13, 3}, {14, 4}, {16, 5}}));
    Direct(param)->SetLocked(true);
    // Only the clip's start differs, so every keyframe must move by 10 and none may fall into the
    // freeze. Mixing the two ways of transforming would take 13 to 3 in the clip, then to 2, and
    // so to 22 instead of 23.
    Execute(Editor(param)->CreateRemapKeyframeTimesAction(MakeObject<FrozenClip>(10), MakeObject<FrozenClip>(20)));
    EXPECT_EQ(GetKeyframeSeconds(param), (Seconds{21, 22.5, 23, 24, 26}));
    EXPECT_TRUE(param->IsLocked());
    mRoot->Undo();
    EXPECT_EQ(GetKeyframeSeconds(param), (Seconds{11, 12.5, 13, 14, 16}));
}

TEST_F(ParamEditTest, ALockedParameterIgnoresAllButAnOffset)
{
    const IComponentParamRef param = Adopt(CreateTestParam<float>({{1, 1}}));
    Execute(Editor(param)->CreateSetLockedAction(true));
    EXPECT_EQ(CountMessages(), 1u);
    // Saved after locking, so that any change by the three actions or the direct start value would
    // show in the text.
    const std::string before = Save(param);
    Execute(Editor(param)->CreateAddKeyframeAction(MakeKeyframe(2, 2.0f)));
    Execute(Editor(param)->CreateRippleAction(At(0), At(1)));
    Execute(Editor(param)->CreateSetTimeVaryingAction(false));
    Editor(param)->SetStartValue(ZB::ParamValue<float>(3));
    EXPECT_EQ(Save(param), before);
    EXPECT_EQ(CountMessages(), 0u);
    Execute(Editor(param)->CreateOffsetKeyframesAction(At(1)));
    EXPECT_EQ(GetKeyframeSeconds(param), Seconds{2});
}

TEST_F(ParamEditTest, DirectEditsAnnounceThemselvesAsTheirKindDoes)
{
    const IComponentParamRef video = Adopt(CreateTestParam<float>()), point = Adopt(CreateTestParam<Point>());
    const IComponentParamRef audio = Adopt(CreateTestFader(1));
    const ImmutableString name = ImmutableString::CreateStatic("Opacity");
    const ZB::KeyframeVector<ZB::Keyframe<float>> none;
    // The cases run in this order on the same parameters: setting a name or unit a second time
    // changes nothing and sends nothing. Video and audio differ in replacing, offsetting and
    // control changes, so the expected count belongs to the kind as well as to the call.
    const std::pair<std::function<void()>, std::size_t> cases[] = {
        {[&] { video->SetName(name); }, 1},
        {[&] { video->SetName(name); }, 0},
        {[&] { Direct(video)->SetUnitsString(name); }, 1},
        {[&] { Direct(video)->SetUnitsString(name); }, 0},
        {[&] { Direct(video)->ReplaceKeyframes(none); }, 2},
        {[&] { Direct(audio)->ReplaceKeyframes(none); }, 1},
        {[&] { Direct(video)->OffsetKeyframes(At(1)); }, 1},
        {[&] { Direct(audio)->OffsetKeyframes(At(1)); }, 0},
        {[&] { Direct(video)->SetTimeVarying(true, true); }, 1},
        {[&] { Direct(point)->SetTimeVarying(true, true); }, 0},
        {[&] { ZB::IControlRef(video)->OnControlValueChanged(); }, 0},
        {[&] { ZB::IControlRef(audio)->OnControlValueChanged(); }, 1}};
    for (const auto& entry : cases) {
        entry.first();
        EXPECT_EQ(CountMessages(), entry.second) << "case " << &entry - cases;
    }
}

// Two equal hashes mean that sound rendered earlier may be used again, so the tests below ask both
// when the hash must change and when it must return.
static Ulvo::HashValue GetSoundHash(const IComponentParamRef& inParam)
{
    AudioHashAccumulator data;
    IAudioComponentParamPrivateRef(inParam)->AppendHashData(data, false);
    return data.GetHash();
}

TEST_F(ParamEditTest, AnOffsetIsAnnouncedAndChangesTheHashUntilItIsUndone)
{
    const IComponentParamRef param = Adopt(AddTestKeyframes<float>(CreateTestFader(1), {{1, 1}, {2, 0}}));
    const Ulvo::HashValue first = GetSoundHash(param);
    Execute(Editor(param)->CreateOffsetKeyframesAction(At(1)));
    // A direct offset of an audio parameter sends no message; the action has to send it.
    EXPECT_EQ(CountMessages(), 1u);
    EXPECT_NE(GetSoundHash(param), first);
    mRoot->Undo();
    EXPECT_EQ(GetSoundHash(param), first);
}

TEST_F(ParamEditTest, TimePutInAfterTheLastKeyframeChangesNothing)
{
    const IComponentParamRef param = Adopt(AddTestKeyframes<float>(CreateTestFader(1), {{1, 1}, {2, 0}}));
    const std::string before = Save(param);
    // No keyframe lies at or after 3, so neither the text changes nor is a message sent. A
    // keyframe exactly at the ripple's time does move, as the second ripple shows.
    Execute(Editor(param)->CreateRippleAction(At(3), At(1)));
    EXPECT_EQ(Save(param), before);
    EXPECT_EQ(CountMessages(), 0u);
    Execute(Editor(param)->CreateRippleAction(At(2), At(1)));
    EXPECT_EQ(GetKeyframeSeconds(param), (Seconds{1, 3}));
}

TEST_F(ParamEditTest, UndoLeavesWhatWasChangedDirectlySince)
{
    const IComponentParamRef param = Adopt(AddTestKeyframes<float>(CreateTestFader(1), {{1, 1}}));
    const auto getHash = [&] { return GetSoundHash(param); };
    const Ulvo::HashValue first = getHash();
    Execute(Editor(param)->CreateAddKeyframeAction(MakeKeyframe(1, 0.5f)));
    EXPECT_NE(getHash(), first);
    mRoot->Undo();
    EXPECT_EQ(getHash(), first) << "so that rendered sound is valid again";

    mRoot->Redo();
    // These two changes bypass the history. Undo must take back its own edit of the keyframe at 1
    // and leave the one at 9 and the name alone, so it cannot simply put the old state back.
    AddTestKeyframes<float>(param, {{9, 0}});
    param->SetName(ImmutableString::CreateStatic("Level"));
    mRoot->Undo();
    EXPECT_EQ(GetTestKeyframes<float>(param), (Floats{{1, 1}, {9, 0}}));
    EXPECT_EQ(param->GetName(), u"Level");
    EXPECT_NE(getHash(), first);
}

TEST_F(ParamEditTest, KeyframesThatAnUndoAddsToOthersHaveANameOfTheirOwn)
{
    const IComponentParamRef param = Adopt(AddTestKeyframes<float>(CreateTestFader(1), {{2, 0.5f}}));
    Execute(Editor(param)->CreateSetTimeVaryingAction(false));
    // Turning keyframes off has removed the one at 2. A different one is now added directly, and
    // undo brings the old one back beside it.
    Direct(param)->SetTimeVarying(true, true);
    AddTestKeyframes<float>(param, {{1, 1}});
    const Ulvo::HashValue before = GetSoundHash(param);
    mRoot->Undo();
    EXPECT_EQ(GetTestKeyframes<float>(param), (Floats{{1, 1}, {2, 0.5f}}));
    // The mixture of both keyframes has not existed before, so it must not pass for the state with
    // just the one at 1.
    EXPECT_NE(GetSoundHash(param), before);
}

TEST_F(ParamEditTest, AnEditThatThrowsHasChangedNothing)
{
    const IComponentParamRef param = Adopt(AddTestKeyframes<float>(CreateTestFader(1), {{1, 1}}));
    const std::string before = Save(param);
    const IActionRef action = MakeAction([&](const ITransactionRef& inTransaction) {
        // The function edits ioParam, where its changes show at once, as the check for emptiness
        // proves. They reach the parameter only when the function returns, so the exception leaves
        // the text as it was and sends nothing.
        CommitParamEdit(inTransaction, Direct(param), [&](const auto& ioParam) {
            ioParam->RemoveKeyframe(At(1));
            ioParam->SetStartValue(MakeKeyframe(0, 0.0f));
            EXPECT_TRUE(IComponentParamRef(ioParam)->IsEmpty());
            throw std::runtime_error("half-way");
        });
    });
    EXPECT_THROW(mRoot->Execute(action), std::runtime_error);
    EXPECT_EQ(Save(param), before);
    EXPECT_EQ(CountMessages(), 0u);
}

TEST_F(ParamEditTest, AnEditIsWholeWhenMemoryRunsOut)
{
    const IComponentParamRef param = Adopt(CreateTestParam<Point>({{1, {1, 1}}, {2, {2, 5}}, {3, {3, 3}}}));
    const auto describe = [&] { return param->AsUTF8String(); };
    ExpectWholeOrNotAtAll(
        mRoot, [&] { return Editor(param)->CreateRippleAction(At(2), At(-0.5)); }, describe);
    struct RenderFrame { // which measures the path
        IComponentParamRef mParam;
        void Commit(const ITransactionRef&) const { mParam->GetVelocity(At(1.5)); }
    };
    // The offset and a reader that runs in the same transaction must succeed or fail together,
    // even when memory stays short.
    const auto edit = [&] {
        return CompoundAction::Create(
            {Editor(param)->CreateOffsetKeyframesAction(At(1)), CreateAction(RenderFrame{param})});
    };
    ExpectWholeOrNotAtAll(mRoot, edit, describe, Shortage::kLasting);
}

// Lets the redo fail at the first allocation, then at the second, and so on until one round gets
// through without failing. The parameter must have changed exactly when the history counts the
// edit as done.
TEST_F(ParamEditTest, ARedoIsWholeWithoutMemoryThoughOthersHaveChangedTheKeyframes)
{
    const IComponentParamRef first = Adopt(CreateTestParam<float>({{1, 1}})),
                             second = Adopt(CreateTestParam<float>({{1, 1}}));
    Execute(CompoundAction::Create({Editor(first)->CreateAddKeyframeAction(MakeKeyframe(2, 0.5f)),
                                    Editor(second)->CreateAddKeyframeAction(MakeKeyframe(2, 0.5f))}));
    const IExecutorRef executor(mRoot);
    bool hasFailed = true;
    for (int number = 0; hasFailed; ++number) {
        // After a failed redo there is nothing to undo, as the edit is still waiting to be redone.
        if (executor->CanUndo()) executor->Undo();
        // A new keyframe each round, outside the history, so that redo cannot fall back on the
        // state it has stored but has to merge, which takes memory.
        AddTestKeyframes<float>(first, {{10.0 + number, 0}});
        const std::string before = first->AsUTF8String();
        {
            // Lives in a block of its own, because the comparison below allocates too and must not
            // fail.
            const FailingAllocation failure(number, Shortage::kLasting);
            try {
                executor->Redo();
            } catch (const std::bad_alloc&) {
            }
            hasFailed = failure.HasFailed();
        }
        EXPECT_EQ(first->AsUTF8String() != before, executor->CanUndo()) << number;
    }
}

// Every edit here moves all keyframes or both values, in several direct changes.
TEST_F(ParamEditTest, AReaderNeverSeesHalfAnEdit)
{
    // Both keyframes start equal and each edit moves both by the same amount, so values before the
    // first and after the last differ only in a half-made edit.
    const IComponentParamRef level = Adopt(AddTestKeyframes<float>(CreateTestFader(1), {{1, 0}, {2, 0}}));
    const IComponentParamRef point = Adopt(CreateTestParam<Point>({{1, {0, 0}}, {2, {3, 4}}}));
    std::atomic<bool> isDone = false;
    std::atomic<int> reads = 0, halves = 0;
    std::thread reader([&] {
        for (; !isDone; ++reads) {
            // The two values are compared with each other and so must come from one snapshot; on
            // the live parameter an edit could fall between the calls.
            const IComponentParamRef snapshot = level->GetSnapshot();
            halves += ValueAt<float>(snapshot, 0) != ValueAt<float>(snapshot, 9);
            halves += GetKeyframeSeconds(point).size() != 2;
            // The path from (0, 0) to (3, 4) is 5 long and takes one second. The remap shifts it
            // by a quarter of a second at most, so 1.5 stays inside and the speed stays 5.
            halves += std::abs(point->GetVelocity(At(1.5)) - 5) > 1e-6;
            halves += point->AsUTF8String().empty();
        }
    });
    // Goes on until the reader has made 200 passes too; on a busy machine the edits might
    // otherwise be over before it has started.
    for (int round = 0; round < 200 || reads < 200; ++round) {
        Execute(Editor(level)->CreateMoveSegmentAction(At(1.5), round % 2 ? -0.5 : 0.5));
        Execute(Editor(point)->CreateRemapKeyframeTimesAction(Linear(0, 1), Linear(round % 2 ? -0.25 : 0.25, 1)));
        mRoot->Undo(2);
        mRoot->Redo(2);
    }
    // The reader loops until this is set, so join would wait for ever without it.
    isDone = true;
    reader.join();
    EXPECT_EQ(halves, 0);
}

}
}
