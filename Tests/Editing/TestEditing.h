/*
 * Builds a small sequence from a line of text and offers brief calls for editing it in tests.
 * Construction adds the tracks, puts the sequence below a root, places the items row by row,
 * checks each row against the text and links matching clips last. Set-up steps go through Prepare
 * and take effect at once on the root's executor. The edits, from AddWith to AddTransition, only
 * return an action, which the test has to run itself. Two helpers at the end set the host type for
 * a while and watch for unexpected reports.
 */
#pragma once
#include <CV/Audio/ISourceFactory.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/ITransition.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Core/TestRoot.h>
#include <Plinth/ApplicationInfo.h>
#include <Sequence/ISequencePrivate.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <TestCode/TestTimeline.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

namespace TestEditing {
using namespace CV;
using TimelineLayout::ParseTime;

constexpr SequenceTrimType kHead = kSequenceTrimType_Head, kTail = kSequenceTrimType_Tail;

/// A sequence in use below a root, laid out as the text says, with short words for its edits. It has V0 and A0 and
/// every track up to those named. A video and an audio clip in the same place of tracks with one index are linked.
/// A clip without points plays its media from 10 s on, and all media last 60 s.
class Timeline : public TestTimeline {
public:
    // The layout is parsed once here, because the rows are needed twice: for the tracks, before
    // the base class exists, and for the items in the body.
    explicit Timeline(std::string_view inLayout) : Timeline(MakeObject<TestRoot>(), TimelineLayout::Parse(inLayout)) {}

    // The reference holds good only as long as something keeps the root, as this timeline does.
    TestRoot& GetRoot() const { return *mRoot.Get(); }
    /// Undo leaves this alone.
    void Prepare(const IActionRef& inAction) const { mRoot->GetExecutor()->Execute(inAction); }

    /// A selection of its own with the clips of these tracks at each time, and their transitions, links and groups.
    ITrackItemSelectionRef Take(const std::vector<double>& inTimes, std::string_view inTracks = "V0 A0") const
    {
        const ITrackItemSelectionRef selection = Select(inTimes, inTracks);
        // The first selection serves only to build the second, so it is cleared after that and not
        // before.
        const ITrackItemSelectionRef taken = (*this)->BuildMoveEditingSelection(selection);
        selection->Clear();
        return taken;
    }
    // Take also brings what is linked to the named clips, so the group can reach tracks that
    // inTracks doesn't name.
    void Group(const std::vector<double>& inTimes, std::string_view inTracks) const
    {
        Prepare((*this)->CreateGroupItemsAction(Take(inTimes, inTracks)));
    }
    void Link(const std::vector<double>& inTimes, std::string_view inTracks) const
    {
        Prepare((*this)->CreateLinkItemsAction(Take(inTimes, inTracks)));
    }
    void FreeFromSyncLock(std::string_view inTrack) const
    {
        Prepare(ITrackRef(GetTrack(inTrack))->CreateSetSyncLockedAction(false));
    }

    // The clip is on no track of the timeline yet. Pass the selection to AddWith to place it.
    static ITrackItemSelectionRef NewVideo(double inDuration)
    {
        return SequenceTestUtils::CreateSingleVideoClipSelection(TickTime(inDuration),
                                                                 qelmediatypes::kFrameRate_Video30);
    }

    IActionRef AddWith(const ITrackItemSelectionRef& inItems, double inOffset, const PlaceOptions& inHow) const
    {
        return CreateAddItemsAction(GetEditor(), inItems, TickTime(inOffset), inHow);
    }
    IActionRef MoveWith(const ITrackItemSelectionRef& inItems, double inOffset, const PlaceOptions& inHow) const
    {
        return CreateMoveItemsAction(GetEditor(), inItems, TickTime(inOffset), inHow);
    }
    IActionRef Razor(double inTime) const { return (*this)->CreateRazorAction(TickTime(inTime)); }
    IActionRef RazorV0(double inTime, bool inWithLinked) const
    {
        return (*this)->CreateRazorTrackAction(kMediaType_Video, 0, TickTime(inTime), inWithLinked);
    }
    // The second time is an end, not a duration: 2 and 5 mean three seconds. The same goes for the
    // other lifts and extracts.
    IActionRef Lift(double inStart, double inEnd) const
    {
        return (*this)->CreateLiftAction(TickTime(inStart), TickTime(inEnd));
    }
    IActionRef LiftV0(double inStart, double inEnd) const
    {
        return (*this)->CreateLiftTrackAction(kMediaType_Video, 0, TickTime(inStart), TickTime(inEnd));
    }
    IActionRef Extract(double inStart, double inEnd) const
    {
        return (*this)->CreateExtractAction(TickTime(inStart), TickTime(inEnd));
    }
    IActionRef ExtractV0(double inStart, double inEnd) const
    {
        return (*this)->CreateExtractTrackAction(kMediaType_Video, 0, TickTime(inStart), TickTime(inEnd));
    }
    // Takes a finished selection, so clips from tracks other than V0 and A0 can be trimmed too.
    // RippleTrim takes its own from those two.
    IActionRef Trim(const ITrackItemSelectionRef& inItems, SequenceTrimType inSide, double inOffset,
                    const TrimOptions& inHow = {}) const
    {
        return CreateTrimItemsAction(GetEditor(), inItems, inSide, TickTime(inOffset), inHow);
    }
    // The options come by value, so setting mRipple leaves the caller's untouched. It also
    // overrides a false given there.
    IActionRef RippleTrim(double inTime, SequenceTrimType inSide, double inOffset, TrimOptions inHow = {}) const
    {
        inHow.mRipple = true;
        return Trim(Take({inTime}), inSide, inOffset, inHow);
    }
    // The clips are looked up when the action is made, not when it is run. Slip and Slide do the
    // same, so make the action after any edit that moves the clips it is meant for.
    IActionRef Roll(const std::vector<double>& inTimes, SequenceTrimType inSide, double inOffset) const
    {
        return (*this)->CreateRollItemsAction(Take(inTimes), inSide, TickTime(inOffset));
    }
    IActionRef Slip(const std::vector<double>& inTimes, double inOffset) const
    {
        return (*this)->CreateSlipItemsAction(Take(inTimes), TickTime(inOffset));
    }
    IActionRef Slide(const std::vector<double>& inTimes, double inOffset) const
    {
        return (*this)->CreateSlideItemsAction(Take(inTimes), TickTime(inOffset));
    }
    IActionRef AddTransition(double inTime, double inDuration, float inAlignment) const
    {
        return (*this)->CreateAddTransitionAction(NewTransition(inDuration, inAlignment), 0, TickTime(inTime));
    }

private:
    using Rows = std::vector<TimelineLayout::Row>;
    // A clip of 4 s without points plays 10 to 14 s, which leaves 10 s before it and 46 s after it
    // for trims. One longer than 50 s would need more than the media have.
    static constexpr TickTime kMediaDuration{60.0}, kInPoint{10.0};

    // The base class gets the sequence with its empty tracks first, and mRoot is set after that.
    // The body needs both.
    Timeline(const InterfaceRef<TestRoot>& inRoot, const Rows& inRows) : TestTimeline(MakeTracks(inRows)), mRoot(inRoot)
    {
        mRoot->AddChild(GetSequence());
        Prepare(ISequencePrivateRef(GetSequence())->CreateSetInUseAction(true));
        for (const TimelineLayout::Row& row : inRows) {
            const ClipTrackRef track(
                GetSequence()->GetTrackGroup(row.mTrack.mMediaType)->GetClipTrack(row.mTrack.mIndex));
            // Items are placed in the order of the row. A transition looks for its clips on the
            // track, so they must come before it.
            for (const TimelineLayout::Item& item : row.mItems) {
                if (item.mKind == TimelineLayout::Kind::kClip) PlaceClip(track, item);
                else PlaceTransition(track, item);
            }
            // Compares the finished track with its row, so that a layout that didn't come out as
            // written is noticed here and not in the edit under test.
            TimelineLayout::CheckTrack(GetSequence(), row);
        }
        // Has to wait for all rows, since a pair needs its video and its audio clip in place.
        LinkPairs();
    }

    static ISequenceRef MakeTracks(const Rows& inRows)
    {
        const ISequenceRef sequence = TestTimeline::Empty().GetSequence();
        for (const auto& [track, items] : inRows) {
            const ITrackGroupRef group = sequence->GetTrackGroup(track.mMediaType);
            // Adds one track at a time until the index exists: for index 2 and one track, two are
            // added. Tracks that are there already stay, so the rows may come in any order.
            while (group->GetClipTrackCount() <= track.mIndex)
                SequenceTestUtils::AddClipTracks(ISequenceEditorRef(sequence), track.mMediaType, 1,
                                                 group->GetFrameRate(), ZB::kAudioChannelType_Stereo);
        }
        return sequence;
    }

    void PlaceClip(const ClipTrackRef& inTrack, const TimelineLayout::Item& inItem) const
    {
        const auto& [start, end] = inItem.mPlace;
        // Without points, a clip placed from 20 to 24 s gets 10 to 14 s. The points last as long
        // as the place, so it plays at normal speed.
        const TimelineLayout::Range points =
            inItem.mPoints.value_or(TimelineLayout::Range{kInPoint, kInPoint + end - start});
        // Every placed clip has a master clip of its own, even the two of a linked pair. The
        // master has picture and sound, and the child takes the kind that the track holds.
        const IChildClipRef child = SequenceTestUtils::CreateTestChildClip(
            SequenceTestUtils::CreateTestAVMasterClip(kMediaDuration), inTrack->GetMediaType());
        Prepare(child->GetClip()->CreateSetInPointAction(points.mStart));
        Prepare(child->GetClip()->CreateSetOutPointAction(points.mEnd));
        const TrackItemRef item(
            TrackItemFactory::CreateClipTrackItem(child, child->GetClip()->GetFrameRate(), {}, inTrack->GetIndex()));
        // The item gets its place before it is added, as the add action is given no time.
        item->SetSpan(start, end);
        Prepare(inTrack->CreateAddItemAction(item));
    }

    void PlaceTransition(const ClipTrackRef& inTrack, const TimelineLayout::Item& inItem) const
    {
        const auto& [start, end] = inItem.mPlace;
        // At a cut, the front clip is the one that ends there and the back clip the one that
        // begins. At a head or tail a single clip is both. With no clip in the range, front and
        // back would be undefined.
        const ClipTrackItemList clips = inTrack->GetClipItems(start, end);
        const bool isHead = inItem.mKind == TimelineLayout::Kind::kHeadTransition;
        const bool isTail = inItem.mKind == TimelineLayout::Kind::kTailTransition;
        const ITransitionRef effect = SequenceTestUtils::CreateTestTransition(inTrack->GetMediaType(), u"Dissolve");
        const TransitionTrackItemRef transition(TrackItemFactory::CreateTransitionTrackItem(effect, end - start, 0.0f));
        // The alignment is the distance from the start of the transition to the end of the first
        // clip: 1 s for a transition from 4 to 6 s over a cut at 5 s. For a tail that ends with
        // its clip it is the whole duration. A head keeps the zero from its creation.
        if (!isHead) transition->SetAlignmentInternal(clips.front()->GetEnd() - start);
        // An empty reference stands for the side without a clip: the one before a head, the one
        // after a tail.
        Prepare((*this)->CreateAddTransitionAction(transition, isHead ? ClipTrackItemRef() : clips.front(),
                                                   isTail ? ClipTrackItemRef() : clips.back()));
    }

    void LinkPairs() const
    {
        const ClipTrackList video = GetSequence()->GetTrackGroup(kMediaType_Video)->GetClipTracks();
        const ClipTrackList audio = GetSequence()->GetTrackGroup(kMediaType_Audio)->GetClipTracks();
        // Tracks are paired by index. Where one kind has more tracks, the rest have no partner and
        // their clips stay unlinked.
        for (std::size_t index = 0; index < std::min(video.size(), audio.size()); ++index) {
            for (const ClipTrackItemRef& clip : ClipTrackRef(video[index])->GetClipItems()) {
                const ITrackItemRef sound = audio[index]->GetTrackItem(kTrackItemType_Clip, clip->GetStart());
                // Both ends must agree: video from 0 to 5 s and sound from 0 to 4 s are not
                // linked.
                const bool isInSamePlace = sound->GetStart() == clip->GetStart() && sound->GetEnd() == clip->GetEnd();
                // The item found may be something other than a clip, so its type is checked before
                // it is linked.
                if (sound->GetType() != kTrackItemType_Clip || !isInSamePlace) continue;
                // A new selection for each pair keeps every link to exactly two clips.
                const ITrackItemSelectionRef pair = TrackItemSelectionFactory::CreateSelection();
                pair->AddItems({clip, sound});
                Prepare((*this)->CreateLinkItemsAction(pair));
            }
        }
    }

    // Keeps the root, and with it the executor that Prepare uses, for as long as the timeline
    // lives.
    InterfaceRef<TestRoot> mRoot;
};

/// While it exists, the host is of this type.
struct ApplicationOfType {
    explicit ApplicationOfType(Plinth::ApplicationType inType) { Plinth::SetApplicationInfo({.type = inType}); }
    // Sets default information and not what was there before, so the lifetimes of two such objects
    // shouldn't overlap.
    ~ApplicationOfType() { Plinth::SetApplicationInfo({}); }
};

/// Fails a test during which the library reports something that the test has not taken.
struct QuietTest : testing::Test {
    // A test that expects a report must take it in its own body, or it is still here at the end. A
    // derived fixture with its own TearDown has to call this one.
    void TearDown() override { EXPECT_EQ(mReports.Take(), std::vector<std::string>()); }
    // As a member it exists before SetUp and until after TearDown, so reports from a fixture's
    // set-up count too.
    TestReports mReports;
};
}
