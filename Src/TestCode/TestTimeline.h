#pragma once
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <CV/Sequence/EditOptions.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrack.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/ITrackItemGroup.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <TestCode/SequenceTestUtils.h>
#include <TestCode/TimelineLayout.h>
#include <functional>
#include <string>

namespace CV {
/// The frame of a test of an edit: set up, edit, check, undo, check, redo, check. Times are in seconds; tracks and
/// layouts are written as TimelineLayout.h tells.
///
///     TestTimeline timeline = TestTimeline::Filled(1, 3, 1.0);
///     timeline.CheckEdit(timeline->CreateRemoveItemsAction(timeline.Select({1.0})),
///                        "0-1 2-3");
class TestTimeline {
public:
    using Caller = TimelineLayout::Caller;
    using Check = std::function<void()>;

    /// The fixtures of SequenceTestUtils. Each runs its check at once, and again whenever the edits are undone.
    static TestTimeline Empty(UInt32 inTrackCount = 1,
                              const FrameRate& inVideoFrameRate = qelmediatypes::kFrameRate_Video30);
    static TestTimeline Filled(UInt32 inTrackCount, SInt32 inItemCount, double inItemDuration);
    static TestTimeline Trimmed(UInt32 inTrackCount, SInt32 inItemCount, double inItemDuration, double inHandle);
    static TestTimeline Trios(UInt32 inTrackCount, SInt32 inTrioCount, double inItemDuration);
    static TestTimeline Transitions(UInt32 inTrackCount, SInt32 inTrioCount, double inItemDuration,
                                    double inTransitionDuration);
    explicit TestTimeline(const ISequenceRef& inSequence, Check inCheckFixture = {});

    /// The sequence's editor.
    ISequenceEditor* operator->() const { return mEditor.Get(); }
    const ISequenceEditorRef& GetEditor() const { return mEditor; }
    const ISequenceRef& GetSequence() const { return mSequence; }
    const IExecutorRef& GetExecutor() const { return mExecutor; }
    IClipTrackRef GetTrack(std::string_view inTrack) const;
    /// The test fails when no such item covers the time.
    ITrackItemRef GetClip(std::string_view inTrack, double inTime) const;
    ITrackItemRef GetTransition(std::string_view inTrack, double inTime) const;

    /// Adds the clips of these tracks at each time to the current selection, without their links, and returns that.
    ITrackItemSelectionRef Select(const std::vector<double>& inTimes, std::string_view inTracks = "V0 A0") const;
    /// Adds the links of the clips of V0 at these times to the current selection, and returns that.
    ITrackItemSelectionRef SelectLinks(const std::vector<double>& inTimes) const;
    /// Undo leaves this alone.
    void Lock(std::string_view inTracks, bool inLocked = true) const;

    /// New linked pairs end to end from zero, and one pair with inHandle of media before and after it.
    static ITrackItemSelectionRef NewClips(UInt32 inCount, double inDuration);
    static ITrackItemSelectionRef NewTrimmedClip(double inDuration, double inHandle);
    /// A video transition on no track. inAlignment is the share of it that lies before its cut.
    static ITransitionTrackItemRef NewTransition(double inDuration, float inAlignment);
    static TrackFlagList AllTracks();

    /// The usual edits with every option off, aligned to video. inTrackOffset goes for video and audio.
    IActionRef Overwrite(const ITrackItemSelectionRef& inItems, double inOffset, SInt32 inTrackOffset = 0) const;
    IActionRef Insert(const ITrackItemSelectionRef& inItems, double inOffset, SInt32 inTrackOffset = 0) const;
    IActionRef Move(const ITrackItemSelectionRef& inItems, double inOffset, SInt32 inTrackOffset = 0) const;
    IActionRef Remove(const ITrackItemSelectionRef& inItems) const;
    IActionRef RippleDelete(const ITrackItemSelectionRef& inItems) const;
    IActionRef Trim(const ITrackItemSelectionRef& inItems, SequenceTrimType inSide, double inOffset) const;
    IActionRef Roll(const ITrackItemSelectionRef& inItems, SequenceTrimType inSide, double inOffset) const;
    IActionRef Slip(const ITrackItemSelectionRef& inItems, double inOffset) const;
    IActionRef Slide(const ITrackItemSelectionRef& inItems, double inOffset) const;
    /// Cuts all tracks.
    IActionRef Razor(double inPosition) const;

    /// The queries that go with Overwrite, and with Move of the current selection. outFeedback may be null.
    SequenceResult QueryAdd(const ITrackItemSelectionRef& inItems, double inOffset,
                            ITrackItemGroupRef* outFeedback) const;
    SequenceResult QueryMove(double inOffset, SInt32 inTrackOffset, ITrackItemGroupRef* outFeedback) const;

    /// Runs a step that leads up to the edit or query under test. CheckEdit undoes and redoes it with the edit.
    void Execute(const IActionRef& inAction);
    /// Executes the edit and checks the result. Then undoes everything that was executed and checks that all tracks,
    /// links and groups are as before; then redoes it and checks the result again.
    void CheckEdit(const IActionRef& inAction, std::string_view inLayout, Caller inCaller = Caller::current());
    void CheckEdit(const IActionRef& inAction, const Check& inCheckResult, Caller inCaller = Caller::current());

    void CheckFixture() const;
    void CheckTracks(std::string_view inLayout, Caller inCaller = Caller::current()) const;
    void CheckLinks(const std::vector<std::string_view>& inLayouts, Caller inCaller = Caller::current()) const;
    void CheckGroups(const std::vector<std::string_view>& inLayouts, Caller inCaller = Caller::current()) const;
    /// The tracks hold these very clips, not others in the same places.
    void CheckHolds(const ITrackItemSelectionRef& inClips, Caller inCaller = Caller::current()) const;

private:
    ITrackItemRef GetItem(TrackItemType inType, const TimelineLayout::TrackName& inTrack, double inTime) const;
    IClipTrackRef GetTrack(const TimelineLayout::TrackName& inTrack) const;
    IActionRef Add(const ITrackItemSelectionRef& inItems, double inOffset, SInt32 inTrackOffset, bool inInsert) const;

    ISequenceRef mSequence;
    ISequenceEditorRef mEditor;
    IExecutorRef mExecutor;
    Check mCheckFixture;
    std::string mBeforeEdits;
};
}
