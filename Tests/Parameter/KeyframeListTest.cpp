/*
 * Puts a keyframe list through the same random inserts, replacements and range erasures as a
 * std::map, whose contents are the expected answer. Results are compared after each edit and whole
 * contents after each round. A copy taken at the start of a round must still hold its old entries
 * at the end, although the list has been edited since. The seed is fixed, so a failure repeats.
 */
#include "ParamFixture.h"
#include <Component/Param/KeyframeList.h>
#include <random>

namespace CV {
namespace {

using List = KeyframeList<ZB::Keyframe<SInt32>>;
using Model = std::map<SInt64, SInt32>;

Model ToModel(const List& inList)
{
    Model model;
    for (const auto& keyframe : inList) model.emplace_hint(model.end(), keyframe.mPosition.GetTicks(), keyframe.mValue);
    EXPECT_EQ(model.size(), inList.size());
    EXPECT_TRUE(std::is_sorted(inList.begin(), inList.end(), ZB::KeyframePositionLess()));
    return model;
}

// Enough keyframes for many blocks, which are split, emptied and shared on the way.
TEST(KeyframeListTest, ActsLikeAMapAndLeavesItsCopiesAlone)
{
    std::mt19937 random(1);
    List list;
    Model model;
    for (int round = 0; round < 60; ++round) {
        const List before = list;
        const Model modelBefore = model;
        for (int edit = 0; edit < 100; ++edit) {
            const SInt64 time = random() % 5000;
            const ZB::Keyframe<SInt32> keyframe(Ticks(time), round * 100 + edit);
            if (edit == 50) {
                // Both ends belong to the range. Every fourth round it spans up to 1499 ticks,
                // otherwise at most 19, so an erasure may well find nothing and must then return
                // false.
                const SInt64 end = time + random() % (round % 4 == 0 ? 1500 : 20);
                const auto first = model.lower_bound(time), last = model.upper_bound(end);
                EXPECT_EQ(list.erase(Ticks(time), Ticks(end)), first != last);
                model.erase(first, last);
            } else if (edit % 3 == 0) {
                list.Replace(keyframe);
                model[time] = keyframe.mValue;
            } else {
                EXPECT_EQ(list.insert(keyframe), model.emplace(time, keyframe.mValue).second);
            }
            const auto* const previous = list.GetBefore(list.upper_bound(Ticks(time)));
            const auto after = model.upper_bound(time);
            ASSERT_EQ(previous ? previous->mPosition.GetTicks() : -1,
                      after == model.begin() ? -1 : std::prev(after)->first);
        }
        ASSERT_EQ(ToModel(list), model);
        ASSERT_EQ(ToModel(before), modelBefore);

        List undone = list;
        undone.insert(ZB::Keyframe<SInt32>(Ticks(-1), 7));
        // Change carries over what differs between list and before; the keyframe at -1 is in
        // neither, so it must survive.
        undone.Change(list, before);
        Model expected = modelBefore;
        expected[-1] = 7;
        ASSERT_EQ(ToModel(undone), expected);
    }
}

}
}
