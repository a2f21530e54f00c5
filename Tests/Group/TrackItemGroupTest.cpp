/*
 * Exercises groups of track items: the order they keep, how they look up, remove and measure
 * items, and how they cut covered time into segments. Timelines are written as short layout
 * strings, where a track name is followed by clip spans and In, Out or T transitions. A test
 * builds a timeline, puts some or all of its items into a group, and compares the answers with the
 * timeline's own items or with another layout string. The last test uses a feedback group, whose
 * items stand for timeline items at shifted times.
 */
#include "TestGroups.h"
#include <Sequence/TrackItemGroup/FeedbackGroup.h>

namespace CV {
namespace {

using TrackItemGroupTest = GroupTestBase;
using Segments = std::vector<TrackItemGroup::Segment>;

// Passed to the segment queries so that audio neither counts nor adds edges.
struct VideoItems : TrackItemFilter {
    bool IncludeTrackItem(const TrackItem& inItem) const override { return inItem.GetMediaType() == kMediaType_Video; }
};

TEST_F(TrackItemGroupTest, OrdersByStartTrackTypeAndMediaType)
{
    const TestTimeline timeline = Make("V0 A0: 0-2 2-3 In0-1 | V1: 0-1");
    // The expected order sorts by start, then track index, then clips before transitions, then
    // video before audio. So the V1 clip at 0 follows both transitions of track 0, and the V0 clip
    // at 2 comes last despite its low track.
    const TrackItemList ordered{timeline.GetClip("V0", 0),       timeline.GetClip("A0", 0),
                                timeline.GetTransition("V0", 0), timeline.GetTransition("A0", 0),
                                timeline.GetClip("V1", 0),       timeline.GetClip("V0", 2)};
    const TrackItemGroupRef group = TrackItemGroup::Create();
    // Items go in out of order, first singly and then as a batch, so both ways of adding have to
    // sort.
    for (const std::size_t index : {5, 1, 2}) group->AddItem(ordered[index]);
    group->AddItems({ordered[4], ordered[0], ordered[3]});

    // The list starts filled to show that GetItems replaces its content instead of appending to
    // it.
    TrackItemList items{ordered[0]};
    group->GetItems(items);
    EXPECT_EQ(items, ordered);
    group->GetItems(kTrackItemType_Clip, kMediaType_Video, 0, items);
    EXPECT_EQ(items, TrackItemList({ordered[0], ordered[5]}));
    group->GetItems(kTrackItemType_Transition, items);
    EXPECT_EQ(items, TrackItemList({ordered[2], ordered[3]}));
    group->GetItems(kMediaType_Audio, 1, items);
    EXPECT_TRUE(items.empty());
}

TEST_F(TrackItemGroupTest, TellsItsExtentAndFindsItemsByTheirExactPlace)
{
    // The item that starts first also ends last, so the end has to be the maximum over the items.
    // Taking it from the item with the latest start would give 5 instead of 9.
    const std::string_view layout = "V1: 1-9 | V3: 2-3 | A2: 4-5";
    const TestTimeline timeline = Make(layout);
    const TrackItemGroupRef group = GroupOf<TrackItemGroup>(timeline, layout);
    EXPECT_EQ(Text(group->GetStart()), "1");
    EXPECT_EQ(Text(group->GetEnd()), "9");
    EXPECT_EQ(group->GetMinTrackIndex(), 1u);
    EXPECT_EQ(group->GetMinTrackIndex(kMediaType_Audio), 2u);
    EXPECT_EQ(group->GetMaxTrackIndex(kMediaType_Video), 3u);
    // Track index 2 is occupied by audio alone, so the answer depends on the media type asked for.
    EXPECT_TRUE(group->ContainsTrack(2, kMediaType_Any));
    EXPECT_FALSE(group->ContainsTrack(2, kMediaType_Video));
    EXPECT_FALSE(group->ContainsTrackItemType(kTrackItemType_Transition));

    const ITrackItemRef audio = timeline.GetClip("A2", 4);
    EXPECT_EQ(group->FindItem(kTrackItemType_Clip, kMediaType_Audio, 2, Time("4")), audio);
    // One tick past the start finds nothing, although that time still lies inside the clip 4-5.
    EXPECT_FALSE(group->FindItem(kTrackItemType_Clip, kMediaType_Audio, 2, Time("4") + TickTime::TicksToTime(1)));
    // Lookup goes by place and kind, not by object identity: a clone leads to the original member.
    EXPECT_EQ(group->FindItem(audio->Clone()), audio);
}

TEST_F(TrackItemGroupTest, RefusesGapsAbsentItemsAndQuestionsThatHaveNoAnswer)
{
    const TestTimeline timeline = Make("V0: 1-2 2-3");
    const TrackItemGroupRef group = GroupOf<TrackItemGroup>(timeline, "V0: 1-2");
    // Nothing lies on the track before 1, so at zero it hands out an item of the empty type, which
    // a group must not hold.
    const ITrackItemRef gap = timeline.GetTrack("V0")->GetTrackItem(kTrackItemType_Clip, kTime_Zero);
    ExpectContract("inItem->GetType() != kTrackItemType_Empty", [&] { group->AddItem(gap); });
    // The clip at 2 exists on the timeline but was never put into the group.
    ExpectContract("!\"Trying to remove a non-existing item from a group\"",
                   [&] { group->RemoveItem(timeline.GetClip("V0", 2)); });
    ExpectContract("ContainsMediaType(inMediaType)", [&] { group->GetMaxTrackIndex(kMediaType_Audio); });
    // The refused calls must leave the group's content as it was.
    ExpectItems(group, "V0: 1-2");
}

TEST_F(TrackItemGroupTest, RemovesTheItemItselfAlsoWhileItsOrderIsStale)
{
    const std::string_view layout = "V0: 0-1 1-2 2-3 3-4";
    const TestTimeline timeline = Make(layout);
    const TrackItemGroupRef group = GroupOf<TrackItemGroup>(timeline, layout);
    const ClipTrackItemRef moved = ClipAt(timeline, 0);
    // Changing the span behind the group's back gives this clip the same start, track and type as
    // the clip 2-3. A removal that went by place alone could miss it or take its neighbour.
    moved->SetSpan(Time("2"), Time("2.5"));
    group->RemoveItem(moved);
    ExpectItems(group, "V0: 1-2 2-3 3-4");
}

TEST_F(TrackItemGroupTest, FindsTheClipsOfATransitionAlsoWhenItCoversThemWhole)
{
    // The cut in question is at 2. T1-2 covers the outgoing clip whole, T1-3 covers both clips and
    // T1-2.5 the outgoing one and half of the other, so the clips can't be found by looking for a
    // part that the transition leaves free.
    for (const std::string_view transition : {"T1.5-2.5", "T1-2", "T1-3", "T1-2.5"}) {
        SCOPED_TRACE(transition);
        const std::string layout = "V0 A0 V1: 0-1 1-2 2-3 3-4 " + std::string(transition);
        const TestTimeline timeline = Make(layout);
        const TrackItemGroupRef group = GroupOf<TrackItemGroup>(timeline, layout);
        // The time 1.75 lies inside all four spans. V0 and V1 carry the same clips, so the answer
        // must also match in media type and track.
        const TrackItemRef item(timeline.GetTransition("A0", 1.75));
        EXPECT_EQ(group->FindTransitionOutgoingClipItem(*item.Get()), timeline.GetClip("A0", 1));
        EXPECT_EQ(group->FindTransitionIncomingClipItem(*item.Get()), timeline.GetClip("A0", 2));
    }
    const TestTimeline timeline = Make("V0: 0-1 In0-1");
    const TrackItemRef fade(timeline.GetTransition("V0", 0));
    // A fade at the head of the first clip has no clip before it, which gives an empty result.
    EXPECT_FALSE(GroupOf<TrackItemGroup>(timeline, "V0: 0-1")->FindTransitionOutgoingClipItem(*fade.Get()));
}

TEST_F(TrackItemGroupTest, CutsTheCoveredTimeAtEveryEdge)
{
    // Edges at 0, 1, 2, 3, 4, 8 and 9 cut the time. 1-2 and 2-3 stay apart although both count two
    // items, because one V0 clip replaces another at 2. The gap 4-8 is left out, and the
    // transition adds neither a cut at 8.5 nor to the count.
    const std::string_view layout = "V0: 0-2 2-4 8-9 Out8.5-9 | A0: 1-3";
    const TestTimeline timeline = Make(layout);
    const TrackItemGroupRef group = GroupOf<TrackItemGroup>(timeline, layout);
    const auto segment = [](double inStart, double inEnd, SInt32 inCount) {
        return TrackItemGroup::Segment{TickTime(inStart), TickTime(inEnd), inCount};
    };
    Segments segments{segment(5, 6, 1)};
    group->GetSegments(segments);
    EXPECT_EQ(segments,
              Segments({segment(0, 1, 1), segment(1, 2, 2), segment(2, 3, 2), segment(3, 4, 1), segment(8, 9, 1)}));
    // Without audio the edges at 1 and 3 vanish, so 2-4 is one segment.
    group->GetSegments(VideoItems(), segments);
    EXPECT_EQ(segments, Segments({segment(0, 2, 1), segment(2, 4, 1), segment(8, 9, 1)}));
    // A time on an edge belongs to the segment that starts there.
    EXPECT_EQ(group->GetSegmentedRange(Time("2"), VideoItems()), segment(2, 4, 1));
    // Unlike GetSegments, this query reports a gap, as a segment with count 0.
    EXPECT_EQ(group->GetSegmentedRange(Time("5"), VideoItems()), segment(4, 8, 0));
}

TEST_F(TrackItemGroupTest, TellsWhereThePiecesOfACoveredClipStart)
{
    const TestTimeline below = Make("V0: 1-6");
    const auto getPieces = [&](std::string_view inAbove, bool inIncludeFirstPiece) {
        TrackItemInfoList pieces;
        // The temporary timeline lives until the end of this statement, so it outlasts the CutItem
        // call.
        GroupOf<TrackItemGroup>(Make(inAbove), inAbove)->CutItem(below.GetClip("V0", 1), inIncludeFirstPiece, pieces);
        std::string text;
        for (const TrackItemInfo& piece : pieces) text += Text(piece.mStart) + " ";
        return text;
    };
    // The clip 1-6 stays visible at 1-2, 4-4.5 and 5-6. Audio above it covers nothing.
    EXPECT_EQ(getPieces("V0: 2-3 3-4 4.5-5 | A0: 1-6", true), "1 4 5 ");
    EXPECT_EQ(getPieces("V0: 2-3 3-4 4.5-5", false), "4 5 ");
    // The head is covered here, so the first piece is the one that starts at 2, and that is the
    // one left out. The item at 7-8 lies past the clip's end and has no effect.
    EXPECT_EQ(getPieces("V0: 0-2 3-4 7-8", false), "4 ");
    EXPECT_EQ(getPieces("V0: 1-3 3-6", true), "");
}

TEST_F(TrackItemGroupTest, DropsTheTransitionsThatReachOutOfARange)
{
    const std::string_view layout = "V0: 0-3 3-6 In0-1 T2.5-3.5 Out5-6";
    const TestTimeline timeline = Make(layout);
    // Works on copies, so that the last check can show the timeline's own items untouched.
    const ITrackItemGroupRef copies(Pick(timeline, layout)->CloneWithItemCopies());
    // Transitions that just touch the ends of the range stay: two clips and three transitions make
    // 5.
    copies->RemoveDanglingTransitions(Time("0"), Time("6"));
    EXPECT_EQ(copies->GetItemCount(), 5u);
    // In0-1 starts before 0.5 and Out5-6 ends after 5.5, so both go. The clips reach out of the
    // range too, but they stay.
    copies->RemoveDanglingTransitions(Time("0.5"), Time("5.5"));
    ExpectItems(copies, "V0: 0-3 3-6 T2.5-3.5");
    // The copied clip must also let go of its removed head transition.
    EXPECT_FALSE(IClipTrackItemRef(copies->FindItem(timeline.GetClip("V0", 0)))->GetHeadTransition());
    timeline.CheckTracks(layout);
}

TEST_F(TrackItemGroupTest, FeedbackIsToldApartByWhatItStandsFor)
{
    const TestTimeline timeline = Make("V0: 1-4 In1-2");
    const FeedbackGroupRef feedback = FeedbackGroup::Create();
    ITrackItemGroupRef answer;
    EXPECT_EQ(feedback->Answer(Time("1"), answer), kTime_Zero);

    feedback->ShowTransition(ITransitionTrackItemRef(timeline.GetTransition("V0", 1)), Time("-1.5"), kTime_Zero,
                             kTime_Max);
    const FeedbackTrackItemRef clip = feedback->Show(timeline.GetClip("V0", 1), Time("-0.5"), Time("2.5"));
    // A shift by -1.5 takes the clip from 1-4 to -0.5-2.5 and the transition from 1-2 to -0.5-0.5.
    // What falls before zero is cut off, leaving 0-2.5 and 0-0.5.
    EXPECT_EQ(feedback->Answer(Time("-1.5"), answer), Time("-1.5"));
    TimelineLayout::CheckFeedback(answer, "V0: 0-2.5 T0-0.5");
    // The clip was shown after the transition but sorts before it, since clips come first at the
    // same start and track.
    EXPECT_EQ(feedback->GetHeadItem(), clip);
    EXPECT_EQ(answer->FindItem(kTrackItemType_Transition, kMediaType_Video, 0, kTime_Zero),
              feedback->GetTrackItems()[1]);

    ExpectContract("inItem->GetType() == kTrackItemType_Feedback",
                   [&] { feedback->AddItem(timeline.GetClip("V0", 1)); });
    // The clone is another object but stands for the same place, so it counts as a duplicate.
    ExpectContract("FindItemIterator(ITrackItemRef(inItem)) == mTrackItems.end()",
                   [&] { feedback->AddItem(clip->Clone()); });
    feedback->RemoveItem(clip);
    // The answer received earlier reflects a removal made afterwards through the feedback group.
    EXPECT_FALSE(answer->ContainsTrackItemType(kTrackItemType_Clip));
}

}
}
