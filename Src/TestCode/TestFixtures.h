#pragma once
#include <TestCode/TestTimeline.h>

/// The fixtures of TestTimeline for the rows of a table: each is built when its test runs. Clips last a second, and the
/// media of trimmed ones go on for a second on either side, unless the row says otherwise.
namespace CV::TestFixtures {
using Fixture = std::function<TestTimeline()>;
using Caller = TestTimeline::Caller;
using Times = std::vector<double>;

constexpr SequenceTrimType kHead = kSequenceTrimType_Head, kTail = kSequenceTrimType_Tail;

inline Fixture Empty(const FrameRate& inVideoFrameRate = qelmediatypes::kFrameRate_Video30)
{
    return [=] { return TestTimeline::Empty(1, inVideoFrameRate); };
}

inline Fixture Filled(UInt32 inTrackCount, SInt32 inItemCount, double inItemDuration = 1.0)
{
    return [=] { return TestTimeline::Filled(inTrackCount, inItemCount, inItemDuration); };
}

inline Fixture Trimmed(UInt32 inTrackCount, SInt32 inItemCount, double inItemDuration = 1.0, double inHandle = 1.0)
{
    return [=] { return TestTimeline::Trimmed(inTrackCount, inItemCount, inItemDuration, inHandle); };
}

inline Fixture Trios(UInt32 inTrackCount, SInt32 inTrioCount, double inItemDuration = 1.0)
{
    return [=] { return TestTimeline::Trios(inTrackCount, inTrioCount, inItemDuration); };
}

/// Then a new trimmed pair overwrites what lies there in the first tracks.
inline Fixture With(const Fixture& inFixture, double inStart, double inItemDuration = 1.0, double inHandle = 1.0)
{
    return [=] {
        TestTimeline timeline = inFixture();
        timeline.Execute(timeline.Overwrite(TestTimeline::NewTrimmedClip(inItemDuration, inHandle), inStart));
        return timeline;
    };
}

/// Then the pair at that time leaves a gap in the first tracks.
inline Fixture Without(const Fixture& inFixture, double inTime)
{
    return [=] {
        TestTimeline timeline = inFixture();
        const ITrackItemSelectionRef pair = timeline.Select({inTime});
        timeline.Execute(timeline.Remove(pair));
        pair->Clear();
        return timeline;
    };
}
}
