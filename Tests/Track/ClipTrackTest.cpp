/*
 * Tests how a clip track stores, finds, moves and announces its clips, the gaps between them and
 * its transitions. The fixture's base supplies a project, a track group and mTrack. Tests lay out
 * items in seconds, edit them either directly or through actions that can be undone, and compare
 * the result as short text such as "5-10 (20-30) T9-11", with gaps in parentheses and transitions
 * after a T. Messages are read from a watched parent node, and taking them empties it for the next
 * check.
 */
#include "TestTracks.h"
#include <Core/CompoundAction.h>
#include <Core/TestMemory.h>
#include <Project/TestProject.h>
#include <random>

namespace CV {
namespace {

constexpr TrackItemType kClip = kTrackItemType_Clip;

class ClipTrackTest : public TrackTest {
protected:
    // The first two clips touch and the third stands apart, which leaves gaps at 0-5, at 20-30 and
    // from 40 on without end.
    void AddThreeClips()
    {
        AddClip(5, 10);
        AddClip(10, 20);
        AddClip(30, 40);
    }
    std::vector<TrackItemRef> GetClips(double inStart, double inEnd) const
    {
        const ClipTrackItemList clips = mTrack->GetClipItems(Seconds(inStart), Seconds(inEnd));
        return {clips.begin(), clips.end()};
    }
};

TEST_F(ClipTrackTest, ARangeFindsTheItemsAndGapsThatReachIntoIt)
{
    AddThreeClips();
    // A range includes its start but not its end: 10 to 20 finds neither the clip that ends at 10
    // nor the gap that starts at 20. An empty range acts as a point, so 10 to 10 finds the clip
    // 10-20. The last column leaves out the gaps before and between clips. It does name the
    // endless gap whenever the range reaches into it, even from a later start such as 45.
    const struct {
        double mStart, mEnd;
        const char *mReaching, *mClips, *mStarting;
    } cases[] = {{10, 20, "10-20", "10-20", "10-20"},
                 {0, 5, "(0-5)", "", ""},
                 {0, 0, "(0-5)", "", ""},
                 {7, 25, "5-10 10-20 (20-30)", "5-10 10-20", "10-20"},
                 {7, 20, "5-10 10-20", "5-10 10-20", "10-20"},
                 {10, 10, "10-20", "10-20", ""},
                 {20, 20, "(20-30)", "", ""},
                 {25, 28, "(20-30)", "", ""},
                 {20, 30, "(20-30)", "", ""},
                 {20, 31, "(20-30) 30-40", "30-40", "30-40"},
                 {35, 40, "30-40", "30-40", ""},
                 {35, 50, "30-40 (40-max)", "30-40", "(40-max)"},
                 {40, 40, "(40-max)", "", "(40-max)"},
                 {45, 50, "(40-max)", "", "(40-max)"},
                 {1, 41, "(0-5) 5-10 10-20 (20-30) 30-40 (40-max)", "5-10 10-20 30-40", "5-10 10-20 30-40 (40-max)"}};
    TrackItemList items;
    for (const auto& [start, end, reaching, clips, starting] : cases) {
        SCOPED_TRACE(Text(Seconds(start), Seconds(end)));
        mTrack->GetTrackItems(kClip, Seconds(start), Seconds(end), items);
        EXPECT_EQ(Text(items), reaching);
        // Looking up a single time must agree with the first item of the range that starts there.
        EXPECT_EQ(Text(mTrack->GetTrackItem(kClip, Seconds(start))), Text(items.front()));
        EXPECT_EQ(Text(mTrack->GetClipItems(Seconds(start), Seconds(end))), clips);
        // Gaps do not count as content, so a range is empty exactly when the clip column is.
        EXPECT_EQ(mTrack->IsEmptyRange(kClip, Seconds(start), Seconds(end)), std::string(clips).empty());
        // The same list is used again, so the call has to replace its contents rather than add to
        // them.
        mTrack->GetTrackItemsStartingInRange(kClip, Seconds(start), Seconds(end), items);
        EXPECT_EQ(Text(items), starting);
    }
}

TEST_F(ClipTrackTest, NeighboursLeadThroughTheWholeListAndGapsHaveItsTrack)
{
    // A second track, so that the gaps must report index 1 rather than a default of 0.
    mTrack = AddTrack();
    for (const ClipTrackItemRef item : {MakeClip(5, 10), MakeClip(10, 20), MakeClip(30, 40)}) mTrack->AddItem(item);
    TrackItemList items;
    mTrack->GetTrackItems(kClip, items);
    ASSERT_EQ(Text(items), "(0-5) 5-10 10-20 (20-30) 30-40 (40-max)");
    for (std::size_t i = 0; i < items.size(); ++i) {
        const std::size_t next = (i + 1) % items.size(); // the last one is also before the first
        // Going back wraps around: before the first gap comes the endless one. Going forward does
        // not, and asking for what follows the last item breaks the contract.
        EXPECT_EQ(Text(mTrack->GetPreviousTrackItem(kClip, items[next])), Text(items[i]));
        EXPECT_EQ(items[i]->GetTrackIndex(), 1u);
        EXPECT_EQ(items[i]->GetMediaType(), kMediaType_Video);
        if (next == 0) ExpectBrokenContract([&] { mTrack->GetNextTrackItem(kClip, items[i]); });
        else EXPECT_EQ(Text(mTrack->GetNextTrackItem(kClip, items[i])), Text(items[next]));
    }
    // The count and the end are those of the clips alone; the gaps, including the endless one, are
    // ignored.
    EXPECT_EQ(mTrack->GetTrackItemCount(kClip), 3u);
    EXPECT_EQ(mTrack->GetEnd(), Seconds(40));
    // Without any transition, that type's list is one gap over the whole track.
    mTrack->GetTrackItems(kTrackItemType_Transition, items);
    EXPECT_EQ(Text(items), "(0-max)");
}

TEST_F(ClipTrackTest, RefusesWrongTimesAndItems)
{
    const ITrackItemRef clip = AddClip(5, 10);
    TrackItemList items;
    // Wrong times throw, whereas the wrong types and items further down break the contract.
    EXPECT_THROW(mTrack->GetTrackItem(kClip, Seconds(-1)), exInvalidTime);
    EXPECT_THROW(mTrack->GetTrackItems(kClip, Seconds(-1), Seconds(5), items), exInvalidTimeRange);
    EXPECT_THROW(mTrack->GetTrackItemsStartingInRange(kClip, Seconds(5), Seconds(4), items), exInvalidTimeRange);
    EXPECT_THROW(mTrack->IsEmptyRange(kClip, Seconds(5), Seconds(4)), exInvalidTimeRange);
    ExpectBrokenContract([&] { mTrack->GetTrackItem(kTrackItemType_Empty, kTime_Zero); });
    ExpectBrokenContract([&] { mTrack->GetNextTrackItem(kTrackItemType_Transition, clip); });
    // Would overlap the clip at 5-10.
    ExpectBrokenContract([&] { mProject.Execute(mTrack->CreateAddItemAction(MakeClip(5, 7))); });
    // The item at time 0 is a gap, which the track provides itself and which cannot be added.
    ExpectBrokenContract([&] { mTrack->AddItem(mTrack->GetTrackItem(kClip, kTime_Zero)); });
    // The clip already belongs to a track, so a second one must refuse it.
    ExpectBrokenContract([&] { mProject.Execute(AddTrack()->CreateAddItemAction(clip)); });
    const ITrackItemRef sound(TrackItemFactory::CreateDummyTransitionTrackItem(kMediaType_Audio, Seconds(1), 0));
    ExpectBrokenContract([&] { mTrack->AddItem(sound); });
    // Moving the clip by -6 would put its start at 5 - 6 = -1.
    ExpectBrokenContract([&] { mProject.Execute(mTrack->CreateShiftAction(Seconds(5), Seconds(10), Seconds(-6))); });
    // None of the refused calls may leave a trace.
    EXPECT_EQ(Layout(mTrack), "5-10");
    EXPECT_TRUE(IsSound(mGroup));
}

TEST_F(ClipTrackTest, RemovesTheVeryItemThatItIsGiven)
{
    const ClipTrackItemRef first = AddClip(0, 5), second = AddClip(10, 12);
    TestNode& parent = Watch(mTrack);
    // An equal span is not enough. This clip was never in the track, so nothing is removed and
    // nothing announced.
    mTrack->RemoveItem(MakeClip(0, 5));
    EXPECT_EQ(TakeRanges<TrackChangedMessage>(parent), "");

    // Now both clips start at 0, so a search by start time alone could hit the wrong one.
    second->SetSpan(kTime_Zero, Seconds(2)); // as in the middle of an edit
    mTrack->RemoveItem(first);
    EXPECT_EQ(Layout(mTrack), "0-2");
    EXPECT_FALSE(first->IsAttached());
    EXPECT_EQ(first->GetRootNode(), nullptr);
    EXPECT_EQ(second->GetClipTrack(), mTrack);
}

TEST_F(ClipTrackTest, StaysInOrderHoweverItemsPassEachOther)
{
    constexpr int kCount = 30, kPlaces = 200;
    // A fixed seed, so that a failing round can be repeated.
    std::mt19937 random(1);
    std::vector<TrackItemRef> items;
    for (int i = 0; i < kCount; ++i) items.push_back(AddClip(i, i + 1));
    for (int round = 0; round < 300; ++round) {
        std::ranges::shuffle(items, random);
        // Even rounds put one clip at any second from 0 to 199, odd rounds move a group together.
        if (round % 2 == 0) {
            const auto start = static_cast<double>(random() % kPlaces);
            items[0]->SetSpan(Seconds(start), Seconds(start + 1));
        } else {
            // Takes the first 1 to 30 of the shuffled clips.
            const std::vector<TrackItemRef> some(items.begin(), items.begin() + 1 + random() % kCount);
            const TickTime first =
                std::ranges::min(some, {}, [](auto& inItem) { return inItem->GetStart(); })->GetStart();
            // The offset is measured from the earliest clip of the group, which therefore lands on
            // second 0 to 9, and no clip gets a negative start.
            mTrack->MoveItems(some, Seconds(random() % 10) - first);
        }
        const ClipTrackItemList listed = mTrack->GetClipItems();
        ASSERT_EQ(listed.size(), items.size());
        ASSERT_TRUE(std::ranges::is_sorted(listed, {}, [](auto& inItem) { return inItem->GetStart(); }));
        int overlaps = 0;
        // Clips last one second and start on whole seconds, so neighbours overlap only if they
        // start together. Three clips on the same second count as two overlaps.
        for (std::size_t i = 1; i < listed.size(); ++i) overlaps += listed[i - 1]->GetEnd() > listed[i]->GetStart();
        ASSERT_EQ(mTrack->GetMisplacedCount(), overlaps);
        // Each clip's start must be found even while others cover the same second.
        for (const TrackItemRef& item : items)
            ASSERT_EQ(mTrack->FindSpan(kClip, item->GetStart()).mStart, item->GetStart());
    }
}

TEST_F(ClipTrackTest, AnnouncesThePlaceThatAnItemHasAndTheOneThatItLeft)
{
    AddClip(0, 2);
    AddClip(50, 60);
    TestNode& parent = Watch(mTrack);
    // Both kinds of message must carry the same ranges; the empty string would mean that none
    // came.
    const auto expectAnnounced = [&](const char* inRange) {
        EXPECT_EQ(TakeRanges<TrackChangedMessage>(parent), inRange);
        EXPECT_EQ(TakeRanges<TrackInfoChangedMessage>(parent), inRange);
    };
    const ClipTrackItemRef item = AddClip(2, 5);
    expectAnnounced("2-5");
    const auto move = [&] {
        // The end goes first: with the start first, the clip would for a moment run from 20 to 5.
        return CompoundAction::Create({item->CreateSetEndAction(Seconds(23)), item->CreateSetStartAction(Seconds(20))});
    };
    mProject.Execute(move());
    // One range spans the old place 2-5 and the new one 20-23. Undoing covers the same stretch.
    expectAnnounced("2-23");
    mProject.Undo();
    expectAnnounced("2-23");
    // The clip is moved and removed in one step, so the place where it was at the start has to be
    // announced too.
    mProject.Execute(CompoundAction::Create({move(), mTrack->CreateRemoveItemAction(item)}));
    expectAnnounced("2-23");
    mProject.Undo();
    expectAnnounced("2-23");
    mProject.Execute(item->CreateSetMutedAction(true));
    expectAnnounced("2-5");
    mProject.Execute(mTrack->CreateSetMutedAction(true));
    // Muting the track concerns everything from the first clip's start to the last clip's end.
    expectAnnounced("0-60");

    // The first two messages name the item and give 2-5 each; the one with an empty list gives
    // nothing. They concern information only, so no track change may follow.
    item->Notify(TrackItemInfoChangedMessage(item));
    item->Notify(TrackItemsLockChangedMessage(TrackItemList{item}));
    item->Notify(TrackItemsLockChangedMessage(TrackItemList{}));
    EXPECT_EQ(TakeRanges<TrackInfoChangedMessage>(parent), "2-5 2-5");
    EXPECT_EQ(TakeRanges<TrackChangedMessage>(parent), "");
}

TEST_F(ClipTrackTest, AChangeReachesAsFarAsTheTransitionsOfItsClip)
{
    AddClip(1, 2);
    const ClipTrackItemRef item = AddClip(2, 5);
    AddClip(5, 8);
    AddTransition(1.5, 2, 3);
    const VideoTransitionTrackItemRef tail = AddTransition(4, 5, 5.5);
    TestNode& parent = Watch(mTrack);
    // New content in 2-5 also shows in the transitions at both its ends, hence 1.5 to 5.5.
    mProject.Execute(item->GetClip()->CreateSetInPointAction(Seconds(20)));
    EXPECT_EQ(TakeRanges<TrackChangedMessage>(parent), "1.5-5.5");
    // The transition touches both of its clips: 2-5, which reaches back to 1.5 through its first
    // transition, and 5-8.
    mProject.Execute(tail->CreateSetReverseAction(true));
    EXPECT_EQ(TakeRanges<TrackChangedMessage>(parent), "1.5-8");
}

TEST_F(ClipTrackTest, ItemsThatMoveTogetherAreOneRangeAndStillTellTheirListeners)
{
    AddThreeClips();
    const TrackItemRef transition = AddTransition(9, 10, 11);
    std::vector<TrackItemRef> items = GetClips(0, 20);
    items.push_back(transition);
    Hears<TrackItemChangedMessage> listener(items[1]);
    // Clears what the setup announced, so that only the shift is seen below.
    mProject.mRoot->TakeMessages<TrackGroupChangedMessage>();

    mProject.Execute(mTrack->CreateShiftAction(Seconds(5), Seconds(20), Seconds(50)));
    // The moved clips pass the one at 30-40, so the order of the list changes as well.
    EXPECT_EQ(Layout(mTrack), "30-40 55-60 60-70 T59-61");
    EXPECT_TRUE(IsSound(mGroup));
    EXPECT_EQ(listener.Take().size(), 1u);
    // The old place 5-20 and the new one 55-70 come as one range, not as one for each item.
    EXPECT_EQ(TakeRanges<TrackGroupChangedMessage>(*mProject.mRoot.Get()), "5-70");
    mProject.Undo();
    EXPECT_EQ(Layout(mTrack), "5-10 10-20 30-40 T9-11");
    EXPECT_EQ(listener.Take().size(), 1u);
}

TEST_F(ClipTrackTest, StepsAreWholeWhenMemoryRunsOut)
{
    AddClip(0, 5);
    // Describes soundness and the layout of each track, so that a half-done step differs from the
    // states before and after it.
    const auto describe = [&] {
        std::string text = IsSound(mGroup) ? "" : "unsound ";
        for (const ClipTrackRef& track : mGroup->GetClipTrackList()) text += Layout(track) + '|';
        return text;
    };
    const ITrackItemRef item = MakeClip(5, 8);
    const IClipTrackRef track = TrackFactory::CreateVideoClipTrack(kRate);
    // The edits build on each other: the third removes the clip that the first added, and the last
    // removes track 1, which is where the original track stands once another is inserted at 0.
    const std::function<IActionRef()> edits[] = {
        [&] { return mTrack->CreateAddItemAction(item); },
        [&] { return mTrack->CreateShiftAction(kTime_Zero, Seconds(1), Seconds(20)); },
        [&] { return mTrack->CreateRemoveItemAction(item); },
        [&] { return mGroup->CreateInsertClipTrackAction(track, 0); },
        [&] { return mGroup->CreateRemoveClipTrackAction(1); }};
    for (const auto& edit : edits) ExpectWholeOrNotAtAll(mProject.GetExecutor(), edit, describe, Shortage::kLasting);
}

TEST_F(ClipTrackTest, FindsTheClipsOfATransitionAndHowFarTheirContentReaches)
{
    // The last argument decides how much spare content a clip has around the cut at 10: the first
    // has one second left after its end, the second three seconds before its start.
    const ClipTrackItemRef first = AddClip(0, 10, 89), second = AddClip(10, 20, 3);
    // The middle value is the cut. With no clip after 20 or before 0, the fades have a clip on one
    // side only.
    const VideoTransitionTrackItemRef over = AddTransition(8, 10, 12), fadeOut = AddTransition(18, 20, 20);
    const VideoTransitionTrackItemRef fadeIn = AddTransition(0, 0, 1);
    ASSERT_TRUE(IsSound(mTrack));
    EXPECT_EQ(mTrack->GetTransitionOutgoingClipItem(over), first);
    EXPECT_EQ(mTrack->GetTransitionIncomingClipItem(over), second);
    EXPECT_EQ(mTrack->GetTransitionOutgoingClipItem(fadeOut), second);
    EXPECT_FALSE(mTrack->GetTransitionIncomingClipItem(fadeOut));
    EXPECT_FALSE(mTrack->GetTransitionOutgoingClipItem(fadeIn));
    EXPECT_EQ(mTrack->GetTransitionIncomingClipItem(fadeIn), first);

    // Three spare seconds before the cut give 10 - 3 = 7, one after it gives 10 + 1 = 11. The
    // transition runs to 12 and so exceeds its media.
    EXPECT_EQ(Text(mTrack->GetTransitionMinStart(over), mTrack->GetTransitionMaxEnd(over)), "7-11");
    EXPECT_EQ(mTrack->GetTransitionMinStart(fadeOut), Seconds(18));
    EXPECT_EQ(mTrack->GetTransitionMaxEnd(fadeIn), Seconds(1));
    EXPECT_TRUE(mTrack->TransitionExceedsMedia(over));
    EXPECT_FALSE(mTrack->TransitionExceedsMedia(fadeOut));

    // The alignment is the distance from the start to the cut. With 0 the transition lies wholly
    // after the cut at 10 and ends at 11, just within the spare content.
    over->SetSpan(Seconds(10), Seconds(11));
    over->SetAlignmentInternal(kTime_Zero);
    EXPECT_FALSE(mTrack->TransitionExceedsMedia(over));
    EXPECT_EQ(mTrack->GetTransitionOutgoingClipItem(over), first);
    EXPECT_EQ(mTrack->GetTransitionIncomingClipItem(over), second);
    // The clip now ends a second before the cut, so the transition no longer has an outgoing clip.
    first->SetEnd(Seconds(9));
    EXPECT_FALSE(mTrack->GetTransitionOutgoingClipItem(over));
}

TEST_F(ClipTrackTest, FitsANewTransitionBetweenItsClips)
{
    const ClipTrackItemRef outgoing = AddClip(0, 10, 89), incoming = AddClip(10, 20, 3), none;
    const auto fit = [](double inLength, const ClipTrackItemRef& inOutgoing, const ClipTrackItemRef& inIncoming,
                        bool inLimitToMedia = false) {
        TickTime start, end, alignment;
        ClipTrack::GetTransitionDestination(MakeTransition(0, inLength / 2, inLength), inOutgoing, inIncoming,
                                            inLimitToMedia, kRate, start, end, alignment);
        // However the length is cut down, start plus alignment must stay on the cut at 10.
        EXPECT_EQ(start + alignment, Seconds(10));
        return Text(start, end);
    };
    // With one clip missing, the whole length goes to the other side of the cut.
    EXPECT_EQ(fit(4, none, incoming), "10-14");
    EXPECT_EQ(fit(4, outgoing, none), "6-10");
    // Twenty seconds do not fit, so the transition stops at the start of the clip.
    EXPECT_EQ(fit(20, outgoing, none), "0-10");
    EXPECT_EQ(fit(8, outgoing, incoming), "6-14");
    // Centred it would be 6-14; the spare content of the two clips narrows it to 7-11.
    EXPECT_EQ(fit(8, outgoing, incoming, /*inLimitToMedia=*/true), "7-11");
    // Half of 15 frames is 7.5, which is rounded down before the cut: 7 frames of 0.04 s give
    // 9.72, and the other 8 give 10.32.
    EXPECT_EQ(fit(0.6, outgoing, incoming), "9.72-10.32"); // 7 of 15 frames before the cut
    // Transitions at the far ends of the clips limit the space as well. Their edges are brought
    // inwards to whole frames, 7.01 up to 7.04 and 12.01 down to 12.
    AddTransition(0, 0, 7.01);
    AddTransition(12.01, 20, 20);
    EXPECT_EQ(fit(8, outgoing, incoming), "7.04-12");
}

}
}
