/*
 * Holds edits to being done wholly or not at all when memory runs short. Each test gives
 * ExpectWholeOrNotAtAll an executor, a function that makes the action and one that puts the state
 * into words. What an edit may break has to show in those words, so some tests add to the layout
 * or replace it.
 */
#include "TestEditing.h"
#include <CV/Component/IComponentChain.h>
#include <Core/TestMemory.h>

namespace TestEditing {
namespace {

struct EditMemory : QuietTest {
    void Expect(const std::function<IActionRef()>& inMakeAction)
    {
        // The layout does not tell of locks, so the lock of A0 is added to it.
        ExpectWholeOrNotAtAll(mTimeline.GetRoot().GetExecutor(), inMakeAction, [&] {
            const bool isLocked = ITrackRef(mTimeline.GetTrack("A0"))->IsLocked();
            return TimelineLayout::Describe(mTimeline.GetSequence()) + (isLocked ? "; locked" : "");
        });
    }
    Timeline mTimeline{"V0: 0-2 2-4 T1.5-2.5 | A0: 0-2"};
};

TEST_F(EditMemory, AMoveOfHalfAPairLosesNothing)
{
    // The partner on A0 is not taken, so A0 is locked for the time of the move. A lock left behind
    // would show in the text.
    Expect([&] {
        return mTimeline.MoveWith(mTimeline.Take({0}, "V0"), 3, {.mInsert = true, .mLockUnselectedTracks = true});
    });
}

TEST_F(EditMemory, AGroupIsMadeWhollyOrNotAtAll)
{
    Expect([&] { return mTimeline->CreateGroupItemsAction(mTimeline.Take({0, 2}, "V0")); });
}

TEST_F(EditMemory, ClipsGoBackIntoTheirGroupWhileMemoryStaysShort)
{
    const Timeline timeline("V0: 0-1 1-2 2-3 3-4");
    // Taking out the clips at 0 and 2 leaves two in the group, so it lives on and has to take them
    // back.
    timeline.Group({0, 1, 2, 3}, "V0");
    ExpectWholeOrNotAtAll(
        timeline.GetRoot().GetExecutor(),
        [&] {
            return timeline->CreateUngroupItemsAction(ITrackItemGroupRef(timeline.Take({0, 2}, "V0")));
        },
        [&] { return TimelineLayout::Describe(timeline.GetSequence()); }, Shortage::kLasting);
}

TEST_F(EditMemory, SoundGoesBackOntoItsTrackWhileMemoryStaysShort)
{
    const Timeline timeline("A0: 0-2 2-4 T1.5-2.5");
    // The span 0-3 holds the first clip and the transition whole, but cuts the second clip in
    // half.
    ExpectWholeOrNotAtAll(
        timeline.GetRoot().GetExecutor(), [&] { return timeline.Lift(0, 3); },
        [&] { return TimelineLayout::Describe(timeline.GetSequence()); }, Shortage::kLasting);
}

TEST_F(EditMemory, ASampleRateChangesOnAllTracksOrOnNone)
{
    const Timeline timeline("A0 A1: 0-2 In0-1");
    const auto setRate = [&] {
        return timeline.GetSequence()->CreateSetAudioFrameRateAction(qelmediatypes::kFrameRate_Audio44100);
    };
    ExpectWholeOrNotAtAll(
        timeline.GetRoot().GetExecutor(), setRate,
        [&] {
            // The state is the length of one sample in the component chain of A0, 1/44100 s once
            // the change is done.
            const IAudioComponentChainRef chain(IComponentOwnerRef(timeline.GetTrack("A0"))->GetComponentChain());
            return TimelineLayout::ToText(TickTime(1, chain->GetFrameRate()));
        },
        Shortage::kLasting);
}

TEST_F(EditMemory, AFrameRateChangesWithAllItemsOrNotAtAll)
{
    // 2 s are 59.94 frames at this rate, so the cuts of the layout do not lie on the new frames.
    Expect([&] { return mTimeline.GetSequence()->CreateSetVideoFrameRateAction(qelmediatypes::kFrameRate_VideoNTSC); });
}

}
}
