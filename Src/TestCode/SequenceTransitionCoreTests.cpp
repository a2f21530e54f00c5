#include "SelfTests.h"
#include <CV/Core/IProperties.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Sequence/ITransition.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <TestCode/TestTimeline.h>

namespace CV {

/// New transitions are whole objects, and transitions keep their places on clips that are shifted.
class SequenceTransitionCoreTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("core");
        AddTest(*suite, "CreateVideo", [](Ulvo::TestContext&) {
            CheckNewItem(CreateTestTransition(kMediaType_Video, u"Test Video Transition"));
        });
        AddTest(*suite, "CreateAudio", [](Ulvo::TestContext&) {
            CheckNewItem(CreateTestTransition(kMediaType_Audio, u"Test Audio Transition"));
        });
        AddTest(*suite, "CreateTransitionPatternSequence", [](Ulvo::TestContext&) {
            const ISequenceRef sequence = CreateTransitionPatternSequence(2, 3, TickTime(3.0), TickTime(1.0));
            CheckTransitionPatternSequence(sequence, 2, 3, TickTime(3.0), TickTime(1.0));
        });
        AddTest(*suite, "ShiftInsert", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Transitions(1, 1, 3.0, 1.0);
            timeline.CheckEdit(
                timeline->CreateInsertAction(TickTime(0.0), TickTime(5.0), TestTimeline::AllTracks(), kMediaType_Video),
                "V0: 5-8 8-11 11-14 In5-6 T7.5-8.5 T10.5-11.5 Out13-14");
        });
        AddTest(*suite, "ShiftDelete", [](Ulvo::TestContext&) {
            TestTimeline timeline = TestTimeline::Transitions(1, 2, 3.0, 1.0);
            timeline.CheckEdit(timeline->CreateExtractAction(TickTime(9.0), TickTime(12.0), TestTimeline::AllTracks()),
                               "V0: 0-3 3-6 6-9 9-12 12-15 15-18 "
                               "In0-1 T2.5-3.5 T5.5-6.5 Out8-9 In9-10 T11.5-12.5 T14.5-15.5 Out17-18");
        });
        return suite;
    }

private:
    static void CheckNewItem(const ITransitionRef& inEffect)
    {
        const ITransitionTrackItemRef transition =
            TrackItemFactory::CreateTransitionTrackItem(inEffect, TickTime(1.0), 0.5f);
        ULVO_CHECK(transition != NULL);
        ULVO_CHECK(ITrackItemRef(transition) != NULL);
        ULVO_CHECK(ISerializeableRef(transition) != NULL);
        ULVO_CHECK(IPropertyActionsRef(transition) != NULL);
        ULVO_CHECK(IPropertiesRef(transition) != NULL);
    }
};

Ulvo::TestPtr CreateSequenceTransitionCoreTestSuite() { return SequenceTransitionCoreTests::CreateSuite(); }

}
