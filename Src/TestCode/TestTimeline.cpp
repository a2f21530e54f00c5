/*
 * Wraps a sequence, its editor and an executor of its own into a harness that tests an edit
 * together with its undo and redo. The static functions build a sequence and pair it with a check
 * of its first state, which the constructor runs at once. Tests then pick items, make an action
 * for them, and pass it to Execute or CheckEdit. The first Execute records the layout as text, and
 * CheckEdit goes back to that record however many steps came before. Failures are marked with the
 * stage in which they arose.
 */
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/ITransition.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <Core/Executor.h>
#include <TestCode/TestTimeline.h>
#include <UlvoUnitTesting/Test.h>

namespace CV {
namespace {

using qelmediatypes::kFrameRate_Video30;
using Fixtures = SequenceTestUtils;

/// The fixture that inCreate makes of the values, which inCheck takes as well.
template <class Create, class Check, class... Values>
TestTimeline MakeFixture(Create inCreate, Check inCheck, const Values&... inValues)
{
    const ISequenceRef sequence = inCreate(inValues...);
    // The lambda holds copies of the sequence and the values, because the check runs again long
    // after this function has returned.
    return TestTimeline(sequence, [=] { inCheck(sequence, inValues...); });
}

// Puts the stage before the text of a failed check, as in "after undo: ...". The failure is caught
// by reference and thrown on with a bare throw, so the changed text travels with the same
// exception. Exceptions of other types pass through unmarked.
void CheckStage(const char* inStage, const TestTimeline::Check& inCheck)
{
    try {
        inCheck();
    } catch (Ulvo::TestFailure& failure) {
        failure.condition = std::string(inStage) + ": " + failure.condition;
        throw;
    }
}

// Compares descriptions, not objects: items that were replaced by others with the same description
// count as unchanged. CheckHolds is there for tests that care which clips they are.
void CheckUnchanged(const ISequenceRef& inSequence, const std::string& inExpected, TestTimeline::Caller inCaller)
{
    const std::string found = TimelineLayout::Describe(inSequence);
    if (found != inExpected) TimelineLayout::Fail("expected \"" + inExpected + "\", found \"" + found + "\"", inCaller);
}

}

TestTimeline TestTimeline::Empty(UInt32 inTrackCount, const FrameRate& inVideoFrameRate)
{
    const ISequenceRef sequence = Fixtures::CreateEmptySequence(
        inTrackCount, inVideoFrameRate, qelmediatypes::kFrameRate_Audio48000, ZB::kAudioChannelType_Stereo);
    // MakeFixture does not fit here, since this check takes the track count alone and not the
    // values the sequence was made from.
    return TestTimeline(sequence, [=] { Fixtures::CheckEmptySequence(sequence, inTrackCount); });
}

TestTimeline TestTimeline::Filled(UInt32 inTrackCount, SInt32 inItemCount, double inItemDuration)
{
    return MakeFixture(Fixtures::CreateFilledSequence, Fixtures::CheckFilledSequence, inTrackCount, inItemCount,
                       TickTime(inItemDuration));
}

TestTimeline TestTimeline::Trimmed(UInt32 inTrackCount, SInt32 inItemCount, double inItemDuration, double inHandle)
{
    return MakeFixture(Fixtures::CreateTrimmedSequence, Fixtures::CheckTrimmedSequence, inTrackCount, inItemCount,
                       TickTime(inItemDuration), TickTime(inHandle));
}

TestTimeline TestTimeline::Trios(UInt32 inTrackCount, SInt32 inTrioCount, double inItemDuration)
{
    return MakeFixture(Fixtures::CreateTrioPatternSequence, Fixtures::CheckTrioPatternSequence, inTrackCount,
                       inTrioCount, TickTime(inItemDuration));
}

TestTimeline TestTimeline::Transitions(UInt32 inTrackCount, SInt32 inTrioCount, double inItemDuration,
                                       double inTransitionDuration)
{
    return MakeFixture(Fixtures::CreateTransitionPatternSequence, Fixtures::CheckTransitionPatternSequence,
                       inTrackCount, inTrioCount, TickTime(inItemDuration), TickTime(inTransitionDuration));
}

// The executor is a new one, so its history holds just what goes through Execute on this object.
// What was done to the sequence earlier is part of the starting state and is not undone.
TestTimeline::TestTimeline(const ISequenceRef& inSequence, Check inCheckFixture)
    : mSequence(inSequence),
      mEditor(inSequence),
      mExecutor(Executor::Create()),
      mCheckFixture(std::move(inCheckFixture))
{
    const ISequenceEditorRef& editor = mEditor;
    // The arrow operator hands out this pointer as it is, so a missing editor has to fail here.
    ULVO_CHECK(editor != NULL);
    CheckStage("as set up", [&] { CheckFixture(); });
}

IClipTrackRef TestTimeline::GetTrack(std::string_view inTrack) const
{
    // Only the first track named counts; the text may name several for the other functions.
    return GetTrack(TimelineLayout::ParseTracks(inTrack).at(0));
}

IClipTrackRef TestTimeline::GetTrack(const TimelineLayout::TrackName& inTrack) const
{
    return mSequence->GetTrackGroup(inTrack.mMediaType)->GetClipTrack(inTrack.mIndex);
}

ITrackItemRef TestTimeline::GetClip(std::string_view inTrack, double inTime) const
{
    return GetItem(kTrackItemType_Clip, TimelineLayout::ParseTracks(inTrack).at(0), inTime);
}

ITrackItemRef TestTimeline::GetTransition(std::string_view inTrack, double inTime) const
{
    return GetItem(kTrackItemType_Transition, TimelineLayout::ParseTracks(inTrack).at(0), inTime);
}

// Both public lookups end here. The item must exist and be of the requested type, so a wrong time
// in a test fails at the lookup and not later in the edit.
ITrackItemRef TestTimeline::GetItem(TrackItemType inType, const TimelineLayout::TrackName& inTrack, double inTime) const
{
    const ITrackItemRef item = GetTrack(inTrack)->GetTrackItem(inType, TickTime(inTime));
    ULVO_CHECK(item != NULL);
    ULVO_CHECK(item->GetType() == inType);
    return item;
}

// Each time is combined with each track: two times on "V0 A0" look up four clips. The selection is
// the sequence's own and is not cleared first, so repeated calls add up. An empty list of times
// returns it as it stands.
ITrackItemSelectionRef TestTimeline::Select(const std::vector<double>& inTimes, std::string_view inTracks) const
{
    const ITrackItemSelectionRef selection = mSequence->GetCurrentSelection();
    ULVO_CHECK(selection != NULL);
    for (const double time : inTimes)
        for (const TimelineLayout::TrackName& track : TimelineLayout::ParseTracks(inTracks))
            selection->AddItem(GetItem(kTrackItemType_Clip, track, time));
    return selection;
}

ITrackItemSelectionRef TestTimeline::SelectLinks(const std::vector<double>& inTimes) const
{
    const ITrackItemSelectionRef selection = Select({});
    // The link is found through the video clip, so V0 must have a linked clip at each time. The
    // whole link is added, which spares a lookup of its other clips.
    for (const double time : inTimes) {
        const ITrackItemRef videoItem = GetClip("V0", time);
        ULVO_CHECK(IClipTrackItemRef(videoItem)->IsLinked() == true);
        const ITrackItemGroupRef link = mSequence->GetLink(videoItem, /*inSearchGroups=*/true);
        ULVO_CHECK(link != NULL);
        selection->AddLink(link);
    }
    return selection;
}

void TestTimeline::Lock(std::string_view inTracks, bool inLocked) const
{
    for (const TimelineLayout::TrackName& name : TimelineLayout::ParseTracks(inTracks)) {
        const ITrackRef track(GetTrack(name));
        // The track must not be in the wanted state already; otherwise the call would change
        // nothing and the test would rest on a false idea of its setup.
        ULVO_CHECK(track->IsLocked() != inLocked);
        // A separate executor keeps the lock out of mExecutor, so CheckEdit neither counts it nor
        // undoes it, and the edit is undone and redone with the tracks still locked.
        IExecutorRef(Executor::Create())->Execute(track->CreateSetLockedAction(inLocked));
        ULVO_CHECK(track->IsLocked() == inLocked);
    }
}

ITrackItemSelectionRef TestTimeline::NewClips(UInt32 inCount, double inDuration)
{
    if (inCount == 1) return Fixtures::CreateSingleAVClipSelection(TickTime(inDuration), kFrameRate_Video30);
    return Fixtures::CreateMultipleAVClipSelection(inCount, TickTime(inDuration), kFrameRate_Video30);
}

ITrackItemSelectionRef TestTimeline::NewTrimmedClip(double inDuration, double inHandle)
{
    // The handle is also the in point. A duration of 1 and a handle of 1 give media of 3 s, used
    // from 1 to 2.
    const TickTime handle(inHandle), outPoint = handle + TickTime(inDuration);
    return Fixtures::CreateTrimmedSingleAVClipSelection(outPoint + handle, handle, outPoint, kFrameRate_Video30);
}

ITransitionTrackItemRef TestTimeline::NewTransition(double inDuration, float inAlignment)
{
    const ITransitionRef effect = Fixtures::CreateTestTransition(kMediaType_Video, u"Test Video Transition");
    return TrackItemFactory::CreateTransitionTrackItem(effect, TickTime(inDuration), inAlignment);
}

TrackFlagList TestTimeline::AllTracks()
{
    TrackFlagList tracks;
    Fixtures::CreateAllTrackFlags(tracks);
    return tracks;
}

// Overwrite and Insert share this and differ only in the last flag. The one track offset is used
// for both video and audio.
IActionRef TestTimeline::Add(const ITrackItemSelectionRef& inItems, double inOffset, SInt32 inTrackOffset,
                             bool inInsert) const
{
    return CreateAddItemsAction(mEditor, inItems, TickTime(inOffset), {inTrackOffset, inTrackOffset, inInsert});
}

IActionRef TestTimeline::Overwrite(const ITrackItemSelectionRef& inItems, double inOffset, SInt32 inTrackOffset) const
{
    return Add(inItems, inOffset, inTrackOffset, /*inInsert=*/false);
}

IActionRef TestTimeline::Insert(const ITrackItemSelectionRef& inItems, double inOffset, SInt32 inTrackOffset) const
{
    return Add(inItems, inOffset, inTrackOffset, /*inInsert=*/true);
}

IActionRef TestTimeline::Move(const ITrackItemSelectionRef& inItems, double inOffset, SInt32 inTrackOffset) const
{
    return mEditor->CreateMoveItemsAction(inItems, TickTime(inOffset), inTrackOffset, inTrackOffset);
}

IActionRef TestTimeline::Remove(const ITrackItemSelectionRef& inItems) const
{
    return mEditor->CreateRemoveItemsAction(inItems);
}

IActionRef TestTimeline::RippleDelete(const ITrackItemSelectionRef& inItems) const
{
    return mEditor->CreateRemoveItemsAction(inItems, /*inRipple=*/true);
}

IActionRef TestTimeline::Trim(const ITrackItemSelectionRef& inItems, SequenceTrimType inSide, double inOffset) const
{
    return CreateTrimItemsAction(mEditor, inItems, inSide, TickTime(inOffset), {.mCarryNextItem = true});
}

IActionRef TestTimeline::Roll(const ITrackItemSelectionRef& inItems, SequenceTrimType inSide, double inOffset) const
{
    return mEditor->CreateRollItemsAction(inItems, inSide, TickTime(inOffset));
}

IActionRef TestTimeline::Slip(const ITrackItemSelectionRef& inItems, double inOffset) const
{
    return mEditor->CreateSlipItemsAction(inItems, TickTime(inOffset));
}

IActionRef TestTimeline::Slide(const ITrackItemSelectionRef& inItems, double inOffset) const
{
    return mEditor->CreateSlideItemsAction(inItems, TickTime(inOffset));
}

IActionRef TestTimeline::Razor(double inPosition) const
{
    return mEditor->CreateRazorAction(TickTime(inPosition), AllTracks(), kMediaType_Video);
}

SequenceResult TestTimeline::QueryAdd(const ITrackItemSelectionRef& inItems, double inOffset,
                                      ITrackItemGroupRef* outFeedback) const
{
    // The empty options stand for no track offset and no insert, which matches Overwrite with its
    // default arguments.
    return QueryAddItems(mEditor, inItems, TickTime(inOffset), {}, outFeedback);
}

SequenceResult TestTimeline::QueryMove(double inOffset, SInt32 inTrackOffset, ITrackItemGroupRef* outFeedback) const
{
    // The query is put for the selection that the editor builds for a move, not for the raw
    // current selection.
    const ITrackItemSelectionRef items = mEditor->BuildMoveEditingSelection(mSequence->GetCurrentSelection());
    return QueryMoveItems(mEditor, items, TickTime(inOffset), {inTrackOffset, inTrackOffset}, outFeedback);
}

void TestTimeline::Execute(const IActionRef& inAction)
{
    // The layout is recorded only while there is nothing to undo, which is before the first step.
    // Two calls of Execute and one CheckEdit make three steps, and all three are measured against
    // this one record. Recording at each step would compare a full undo with a halfway state.
    if (!mExecutor->CanUndo()) mBeforeEdits = TimelineLayout::Describe(mSequence);
    mExecutor->Execute(inAction);
}

void TestTimeline::CheckEdit(const IActionRef& inAction, std::string_view inLayout, Caller inCaller)
{
    // The layout is wrapped in a function because it is checked twice, after the edit and after
    // the redo. The caller is passed along so that a failure is reported for the test and not for
    // this line.
    CheckEdit(
        inAction, [&] { CheckTracks(inLayout, inCaller); }, inCaller);
}

void TestTimeline::CheckEdit(const IActionRef& inAction, const Check& inCheckResult, Caller inCaller)
{
    Execute(inAction);
    std::string afterEdits;
    // The description is taken only once the result has passed its check, so the redo is compared
    // with a state known to be as expected.
    CheckStage("after the edit", [&] {
        inCheckResult();
        afterEdits = TimelineLayout::Describe(mSequence);
    });

    // The count is read once before the loops, since undoing changes what the executor reports.
    // The same number then drives the redo, which leaves the timeline in its edited state when the
    // function returns.
    const UInt32 count = mExecutor->GetUndoableActionCount();
    for (UInt32 index = 0; index < count; ++index) mExecutor->Undo();
    CheckStage("after undo", [&] {
        // The text comparison covers the steps since the first Execute, and the fixture's own
        // check then looks at the sequence in its own way.
        CheckUnchanged(mSequence, mBeforeEdits, inCaller);
        CheckFixture();
    });

    for (UInt32 index = 0; index < count; ++index) mExecutor->Redo();
    CheckStage("after redo", [&] {
        inCheckResult();
        CheckUnchanged(mSequence, afterEdits, inCaller);
    });
}

void TestTimeline::CheckFixture() const
{
    // The check is optional in the constructor, and calling an empty std::function would throw.
    if (mCheckFixture) mCheckFixture();
}

void TestTimeline::CheckTracks(std::string_view inLayout, Caller inCaller) const
{
    TimelineLayout::CheckTracks(mSequence, inLayout, inCaller);
}

void TestTimeline::CheckLinks(const std::vector<std::string_view>& inLayouts, Caller inCaller) const
{
    TimelineLayout::CheckLinks(mSequence, inLayouts, inCaller);
}

void TestTimeline::CheckGroups(const std::vector<std::string_view>& inLayouts, Caller inCaller) const
{
    TimelineLayout::CheckGroups(mSequence, inLayouts, inCaller);
}

// Looks up each clip's start on the track the clip itself names, and compares the item found there
// by identity. This catches an equal copy that has taken the clip's place, which times alone would
// not show. Only clips are looked at, and a selection without clips passes.
void TestTimeline::CheckHolds(const ITrackItemSelectionRef& inClips, Caller inCaller) const
{
    TrackItemList clips;
    ITrackItemGroupRef(inClips)->GetItems(kTrackItemType_Clip, clips);
    for (const ITrackItemRef& clip : clips) {
        const TimelineLayout::TrackName track{clip->GetMediaType(), clip->GetTrackIndex()};
        if (GetTrack(track)->GetTrackItem(kTrackItemType_Clip, clip->GetStart()) != clip)
            TimelineLayout::Fail("another clip is in the place of " + TimelineLayout::ToText(clip->GetStart()) + "-" +
                                     TimelineLayout::ToText(clip->GetEnd()),
                                 inCaller);
    }
}

}
