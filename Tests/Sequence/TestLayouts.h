/*
 * Builds timelines from a short text and gives sequence tests the tools to select, link and group
 * what lies on them. Make parses the layout and puts clips and transitions straight onto the
 * tracks, without actions. Pick parses the same notation to find these items again, and Link and
 * Group hand its selection to actions that the timeline executes. The test base also collects
 * reports: a test has to take the ones it expects, as those left at its end make it fail.
 */
#pragma once
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Clip/Clip.h>
#include <Core/Executor.h>
#include <Project/TestProject.h>
#include <Sequence/Query/ItemRun.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <TestCode/TestTimeline.h>
#include <algorithm>
#include <qelcore/TestReports.h>

/// Timelines made from the notation of TimelineLayout.h, without the rules of edits: so clips can also lie between
/// frames. Every media lasts ten seconds; a clip without points of its own shows it from four seconds on.
class TestLayouts {
public:
    // A clip without points can last six seconds before its out point, 4 + 6, reaches the end of
    // the media.
    static constexpr double kMediaDuration = 10.0, kUsualInPoint = 4.0;

    /// With as many video as audio tracks. Nothing is linked.
    static CV::TestTimeline Make(std::string_view inLayout)
    {
        const std::vector<CV::TimelineLayout::Row> rows = CV::TimelineLayout::Parse(inLayout);
        CV::UInt32 trackCount = 1;
        // The highest index decides, whatever its media type: a single row with index 2 gives
        // three tracks of each type. An empty layout still gets one.
        for (const auto& row : rows) trackCount = std::max(trackCount, row.mTrack.mIndex + 1);
        const CV::SequenceRef sequence(CV::TestTimeline::Empty(trackCount).GetSequence());
        const CV::IMasterClipRef source = CV::SequenceTestUtils::CreateTestAVMasterClip(CV::TickTime(kMediaDuration));
        // AddTransition looks up the neighbouring clips on the track, so a row has to list them
        // before the transition between them.
        for (const auto& row : rows) {
            const CV::ClipTrackRef track = sequence->GetClipTrack(row.mTrack.mMediaType, row.mTrack.mIndex);
            for (const CV::TimelineLayout::Item& item : row.mItems) {
                if (item.mKind == CV::TimelineLayout::Kind::kClip) AddClip(track, source, item);
                else AddTransition(track, item);
            }
        }
        return CV::TestTimeline(sequence);
    }

    /// A selection of its own, of the items that start as the layout says.
    static CV::ITrackItemSelectionRef Pick(const CV::TestTimeline& inTimeline, std::string_view inLayout)
    {
        const CV::SequenceRef sequence(inTimeline.GetSequence());
        const CV::ITrackItemSelectionRef selection = CV::TrackItemSelectionFactory::CreateSelection();
        for (const auto& [track, items] : CV::TimelineLayout::Parse(inLayout)) {
            for (const CV::TimelineLayout::Item& item : items) {
                const bool isClip = item.mKind == CV::TimelineLayout::Kind::kClip;
                const CV::TrackItemType type = isClip ? CV::kTrackItemType_Clip : CV::kTrackItemType_Transition;
                // The end given in the layout plays no part in the search. The type is needed
                // because a clip and its head transition start at the same time.
                selection->AddItem(
                    sequence->FindTrackItemFromInfo({item.mPlace.mStart, track.mIndex, type, track.mMediaType}));
            }
        }
        return selection;
    }

    /// New items, for picture and sound, that play the whole sequence.
    static CV::ITrackItemSelectionRef Nest(const CV::TestTimeline& inNested)
    {
        return Nest(CV::MasterClipFactory::CreateMasterClip(inNested.GetSequence(), {}));
    }
    static CV::ITrackItemSelectionRef Nest(const CV::IMasterClipRef& inMasterClip)
    {
        return CV::TrackItemSelectionFactory::CreateSelection(inMasterClip, qelmediatypes::kFrameRate_Video30, {},
                                                              /*inDetachFromMasterClip=*/false,
                                                              CV::TrackItemSelectionMode::kTrackItemSelectionMode_Clip);
    }

    static void AddClip(const CV::ClipTrackRef& inTrack, const CV::IMasterClipRef& inSource,
                        const CV::TimelineLayout::Item& inItem)
    {
        const auto [start, end] = inItem.mPlace;
        const CV::TickTime inPoint = inItem.mPoints ? inItem.mPoints->mStart : CV::TickTime(kUsualInPoint);
        const CV::IChildClipRef childClip =
            CV::SequenceTestUtils::CreateTestChildClip(inSource, inTrack->GetMediaType());
        const CV::ClipRef clip(childClip->GetClip());
        clip->SetInPointInternal(inPoint);
        // The piece of media is as long as the place on the track: from 2 to 5 seconds without
        // points gives an in point of 4 and an out point of 7.
        clip->SetOutPointInternal(inPoint + end - start);
        const CV::TrackItemRef item(CV::TrackItemFactory::CreateClipTrackItem(childClip, clip->GetFrameRate(), {}, 0));
        item->SetSpan(start, end);
        inTrack->AddItem(item);
    }

private:
    static void AddTransition(const CV::ClipTrackRef& inTrack, const CV::TimelineLayout::Item& inItem)
    {
        using Kind = CV::TimelineLayout::Kind;
        const auto [start, end] = inItem.mPlace;
        const bool hasOutgoing = inItem.mKind != Kind::kHeadTransition;
        const bool hasIncoming = inItem.mKind != Kind::kTailTransition;
        // A transition with an outgoing clip starts inside that clip, whose end is the cut. From 4
        // to 6 over a clip that ends at 5, the cut is 5 and the alignment 1. A head transition
        // starts at the cut, so its alignment is 0.
        const CV::TickTime cut = hasOutgoing ? CV::CutSide::At(*inTrack.Get(), start).mEnd : start;
        const CV::TransitionTrackItemRef item(CV::TrackItemFactory::CreateTransitionTrackItem(
            CV::SequenceTestUtils::CreateTestTransition(inTrack->GetMediaType(), u"Dissolve"), end - start, 0.0f));
        item->SetSpan(start, end);
        item->SetAlignmentInternal(cut - start);
        item->SetHasOutgoingClip(hasOutgoing);
        item->SetHasIncomingClip(hasIncoming);
        inTrack->AddItem(item);
        // The clips must know the transition as well as the track does. The cut separates them:
        // the outgoing clip is the one before it, the incoming clip the one at it.
        if (hasOutgoing) CV::CutSide::Before(*inTrack.Get(), cut).mClip->SetTailTransition(item);
        if (hasIncoming) CV::CutSide::At(*inTrack.Get(), cut).mClip->SetHeadTransition(item);
    }
};

/// A test of a sequence, in which nothing may be reported that the test does not take.
class SequenceTestBase : public testing::Test, protected TestLayouts {
protected:
    void TearDown() override { EXPECT_EQ(mReports.Take(), std::vector<std::string>()); }

    static CV::TickTime Time(std::string_view inText) { return CV::TimelineLayout::ParseTime(inText); }
    static std::string Text(const CV::TickTime& inTime) { return CV::TimelineLayout::ToText(inTime); }
    static CV::SequenceRef Impl(const CV::TestTimeline& inTimeline)
    {
        return CV::SequenceRef(inTimeline.GetSequence());
    }
    static void Link(CV::TestTimeline& ioTimeline, std::string_view inClips)
    {
        ioTimeline.Execute(ioTimeline->CreateLinkItemsAction(Pick(ioTimeline, inClips)));
    }
    static void Group(CV::TestTimeline& ioTimeline, std::string_view inClips)
    {
        const CV::ITrackItemSelectionRef selection = Pick(ioTimeline, inClips);
        // The action is made from the selection as this call leaves it, so it has to come first.
        ioTimeline.GetSequence()->FixSelectionGroups(selection);
        ioTimeline.Execute(ioTimeline->CreateGroupItemsAction(selection));
    }
    // The call must throw and leave exactly one report, which is taken here so that TearDown finds
    // none. The colon ends the compared part, so a longer condition that merely begins with
    // inCondition does not pass, while the text after the colon is free.
    template <class Call> void ExpectContract(const std::string& inCondition, const Call& inCall)
    {
        EXPECT_THROW(inCall(), qelcore::config::Error) << inCondition;
        const std::vector<std::string> reports = mReports.Take();
        ASSERT_EQ(reports.size(), 1u) << inCondition;
        EXPECT_TRUE(reports[0].starts_with("contract " + inCondition + ":")) << reports[0];
    }

    // Members are built in this order and destroyed in reverse, so the library is there for as
    // long as the reports are collected.
    StartedLibrary mLibrary;
    TestReports mReports;
};
