/*
 * Exercises lookup in a cut list, the order its segments must keep, and the lifetime of the global
 * cut list factory. MakeSegment ties each segment to a node whose flags serve as a tag, so a test
 * can tell which node a lookup returned. Factory reports its own destruction through a flag owned
 * by the test.
 */
#include <UlvoFoundation/Object.h>
#include <Zephyrbase/Cutlist.h>
#include <Zephyrbase/Initializer.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using qelcore::utility::Guid;
using qelmediatypes::TickTime;

namespace {
class Node : public ZB::IRenderableNode {
    ULVO_OBJECT(Node, ZB::IRenderableNode)
public:
    explicit Node(Ulvo::UInt32 inFlags) : mFlags(inFlags) {}
    Ulvo::UInt32 GetFlags() const override { return mFlags; }

private:
    Ulvo::UInt32 mFlags;
};

ZB::RenderableSegment MakeSegment(double inStart, double inEnd, Ulvo::UInt8 inID, Ulvo::UInt32 inFlags)
{
    // Only the first field of the Guid varies, so equal inID values give segments with the same
    // ID.
    return {{TickTime(inStart), TickTime(inEnd), TickTime(), Guid(inID, 0, 0, {})}, Ulvo::MakeObject<Node>(inFlags)};
}

class Factory : public ZB::IRenderableCutlistFactory {
    ULVO_OBJECT(Factory, ZB::IRenderableCutlistFactory)
public:
    // Keeps a reference, so the flag must outlive the last reference to the factory.
    explicit Factory(bool& outGone) : mGone(outGone) {}
    ~Factory() override
    {
        ZB::GetCutlistFactory(); // must not wait for the lock under which it was dropped
        mGone = true;
    }
    Ulvo::Result CreateCutlist(Unknown, ZB::IRenderableCutlistRef&) override { return Ulvo::kResult_Failure; }

private:
    bool& mGone;
};
}

TEST(Cutlist, FindsSegmentsAndNodes)
{
    // The list has a gap from 3 to 5, and its first and third segments share ID 1.
    const ZB::IRenderableCutlistRef cutlist = ZB::CreateRenderableCutlist(
        Guid(9, 0, 0, {}), {MakeSegment(1, 2, 1, 10), MakeSegment(2, 3, 2, 20), MakeSegment(5, 6, 1, 30)});
    EXPECT_EQ(cutlist->GetID(), Guid(9, 0, 0, {}));
    ZB::CutlistSegment segment;
    // Time, start of its segment.
    const std::pair<double, double> cases[] = {{0.9, 0}, {1, 1}, {1.9, 1}, {2, 2}, {3, 0}, {4, 0}, {5, 5}, {6, 0}};
    // A start of 0 means that no segment is expected. Segments include their start but not their
    // end: time 2 belongs to the second one, and 3 to none.
    for (const auto& [time, start] : cases) {
        EXPECT_EQ(cutlist->FindSegment(TickTime(time), segment), start != 0) << time;
        if (start != 0) {
            EXPECT_EQ(segment.mStart, TickTime(start)) << time;
        }
    }
    EXPECT_TRUE(cutlist->GetSegment(2, segment));
    EXPECT_FALSE(cutlist->GetSegment(3, segment));
    // Segment 2 is the one tagged 30, yet the lookup by its ID yields 10, because the first match
    // wins.
    EXPECT_EQ(cutlist->GetNode(segment.mID)->GetFlags(), 10u); // the first with this ID
    EXPECT_FALSE(cutlist->GetNode(Guid(3, 0, 0, {})));
}

TEST(Cutlist, RefusesSegmentsOutOfOrder)
{
    TestReports reports;
    // A segment must end after it starts; 1 to 1 is empty and refused.
    EXPECT_THROW(ZB::CreateRenderableCutlist({}, {MakeSegment(1, 1, 1, 0)}), qelcore::config::Error);
    // The second segment starts at 2, before the first ends at 3. Touching segments, as in the
    // test above, are fine.
    EXPECT_THROW(ZB::CreateRenderableCutlist({}, {MakeSegment(1, 3, 1, 0), MakeSegment(2, 4, 2, 0)}),
                 qelcore::config::Error);
    EXPECT_EQ(reports.Take().size(), 2u);
}

TEST(Cutlist, FactoryGoesWithTheLastInitializer)
{
    bool gone = false;
    {
        const ZB::Initializer outer;
        {
            const ZB::Initializer inner;
            // Set under the inner initializer, the factory must still survive its end, since the
            // outer one is alive. Only when the outer one goes is the factory released.
            ZB::SetCutlistFactory(Ulvo::MakeObject<Factory>(gone));
        }
        EXPECT_TRUE(ZB::GetCutlistFactory());
        EXPECT_FALSE(gone);
    }
    EXPECT_TRUE(gone);
    EXPECT_FALSE(ZB::GetCutlistFactory());
}
