/*
 * Removes selected clips from filled timelines and compares what is left, by place and number.
 */
#include "SelfTests.h"
#include <TestCode/TestFixtures.h>

namespace CV {

/// The selected clips leave a gap, and nothing moves.
Ulvo::TestPtr CreateSequenceRemoveTestSuite()
{
    using namespace TestFixtures;
    struct Case {
        const char* mName;
        Fixture mFixture;
        Times mClips;
        std::string_view mResult;
        Caller mRow = Caller::current();
    };
    const auto run = [](const Case& inCase) {
        TestTimeline timeline = inCase.mFixture();
        timeline.CheckEdit(timeline.Remove(timeline.Select(inCase.mClips)), inCase.mResult, inCase.mRow);
    };
    // Taking out the clip at 1 leaves 0-1 2-3. If the gap had closed, the last clip would read 1-2
    // instead.
    return MakeSuite<Case>("remove",
                           {
                               Case("SingleAVClip", Filled(1, 3), {1}, "0-1 2-3"),
                               Case("MultipleAVClip", Filled(1, 5), {1, 2, 3}, "0-1 4-5"),
                           },
                           run);
}

}
