#include "SelfTests.h"
#include <TestCode/TestTimeline.h>

namespace CV {

/// A transition can be removed alone, and goes with either of its clips.
class SequenceTransitionRemoveTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_Single_Transition(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(2, 1, 3.0, 1.0);
        timeline.CheckEdit(Remove(timeline, "V1", {.mClips = {}, .mTransitions = {0.5}}),
                           "V1: 0-3 3-6 6-9 T2.5-3.5 T5.5-6.5 Out8-9");
    }

    void Test_Single_Clip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(2, 1, 3.0, 1.0);
        timeline.CheckEdit(Remove(timeline, "V1", {.mClips = {0.5}, .mTransitions = {}}),
                           "V1: 3-6 6-9 T5.5-6.5 Out8-9");
    }

    void Test_Single_Both(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(2, 1, 3.0, 1.0);
        timeline.CheckEdit(Remove(timeline, "V1", {.mClips = {8.5}, .mTransitions = {8.5}}),
                           "V1: 0-3 3-6 In0-1 T2.5-3.5");
    }

    void Test_Double_Clip(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(2, 1, 3.0, 1.0);
        timeline.CheckEdit(Remove(timeline, "V1", {.mClips = {4.0}, .mTransitions = {}}), "V1: 0-3 6-9 In0-1 Out8-9");
    }

    void Test_Double_ClipAndTransition(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(2, 1, 3.0, 1.0);
        timeline.CheckEdit(Remove(timeline, "V1", {.mClips = {0.5}, .mTransitions = {3.0}}),
                           "V1: 3-6 6-9 T5.5-6.5 Out8-9");
    }

    void Test_Double_BothClips(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(2, 1, 3.0, 1.0);
        timeline.CheckEdit(Remove(timeline, "V1", {.mClips = {3.5, 6.5}, .mTransitions = {}}), "V1: 0-3 In0-1");
    }

    void Test_Double_ClipsAndTransition(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(2, 1, 3.0, 1.0);
        timeline.CheckEdit(Remove(timeline, "V1", {.mClips = {3.5, 6.5}, .mTransitions = {6.0}}), "V1: 0-3 In0-1");
    }

    void Test_Multiple_Clips(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        timeline.CheckEdit(Remove(timeline, "V0", {.mClips = {0.5, 3.5, 6.5}, .mTransitions = {}}), "V0:");
    }

    void Test_Multiple_Transitions(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        timeline.CheckEdit(Remove(timeline, "V0", {.mClips = {}, .mTransitions = {0.5, 3.0, 6.0, 8.5}}),
                           "V0: 0-3 3-6 6-9");
    }

    void Test_Multiple_ClipsAndTransitions(Ulvo::TestContext&)
    {
        TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
        timeline.CheckEdit(Remove(timeline, "V0", {.mClips = {0.5, 3.5, 6.5}, .mTransitions = {0.5, 3.0, 6.0, 8.5}}),
                           "V0:");
    }

private:
    /// The items at these times.
    struct Picks {
        std::vector<double> mClips, mTransitions;
    };

    static IActionRef Remove(const TestTimeline& inTimeline, std::string_view inTrack, const Picks& inPicks)
    {
        const ITrackItemSelectionRef selection = inTimeline.Select(inPicks.mClips, inTrack);
        for (const double time : inPicks.mTransitions) selection->AddItem(inTimeline.GetTransition(inTrack, time));
        return inTimeline.Remove(selection);
    }
};

Ulvo::TestPtr SequenceTransitionRemoveTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("remove");
    suite->AddTest("Single_Transition", &SequenceTransitionRemoveTests::Test_Single_Transition);
    suite->AddTest("Single_Clip", &SequenceTransitionRemoveTests::Test_Single_Clip);
    suite->AddTest("Single_Both", &SequenceTransitionRemoveTests::Test_Single_Both);
    suite->AddTest("Double_Clip", &SequenceTransitionRemoveTests::Test_Double_Clip);
    suite->AddTest("Double_ClipAndTransition", &SequenceTransitionRemoveTests::Test_Double_ClipAndTransition);
    suite->AddTest("Double_BothClips", &SequenceTransitionRemoveTests::Test_Double_BothClips);
    suite->AddTest("Double_ClipsAndTransition", &SequenceTransitionRemoveTests::Test_Double_ClipsAndTransition);
    suite->AddTest("Multiple_Clips", &SequenceTransitionRemoveTests::Test_Multiple_Clips);
    suite->AddTest("Multiple_Transitions", &SequenceTransitionRemoveTests::Test_Multiple_Transitions);
    suite->AddTest("Multiple_ClipsAndTransitions", &SequenceTransitionRemoveTests::Test_Multiple_ClipsAndTransitions);
    return suite;
}

Ulvo::TestPtr CreateSequenceTransitionRemoveTestSuite() { return SequenceTransitionRemoveTests::CreateSuite(); }

}
