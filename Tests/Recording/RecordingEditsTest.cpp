#include "TestRecording.h"
#include <Core/TestMemory.h>
#include <Editing/TestEditing.h>

using namespace CV;

namespace {

TEST(RecordingEdits, ATrackThatAnEditLeavesOutStaysArmedAlsoWithoutMemory)
{
    const TestReports reports;
    const TestCapture capture;
    const TestEditing::Timeline timeline("V0: 0-1 | A0:");
    IAudioTrackRef(timeline.GetTrack("A0"))->SetRecordEnabled(true);
    const std::function<IActionRef()> kEdits[] = {
        [&] { return timeline.MoveWith(timeline.Take({0}, "V0"), 2, {.mLockOthers = true}); },
        [&] { return timeline.AddWith(timeline.NewVideo(1), 0, {.mLockOthers = true}); }};
    for (const auto& makeEdit : kEdits) {
        ExpectWholeOrNotAtAll(
            timeline.GetRoot().GetExecutor(), makeEdit,
            [&] {
                return TimelineLayout::Describe(timeline.GetSequence()) +
                       testing::PrintToString(capture.mInputs->GetRegisteredInputs());
            },
            Shortage::kLasting);
        EXPECT_EQ(capture.mInputs->GetRegisteredInputs().size(), 2u);
    }
}

}
