/*
 * Adds and removes random keys in a FlatMap and a std::map side by side and expects the same
 * contents.
 */
#include <Core/FlatMap.h>
#include <gtest/gtest.h>
#include <map>
#include <random>

TEST(FlatMapTest, HoldsWhatAMapHolds)
{
    std::minstd_rand random;
    for (const unsigned keys : {12u, 3000u}) { // in the small one most searches go around the end
        for (unsigned first = 1; first < 20000; first += keys + 500) {
            CV::FlatMap<unsigned, int> flat;
            std::map<unsigned, int> map;
            for (int turn = 0; turn < static_cast<int>(keys) * 8; ++turn) {
                // A small set of keys, 7919 apart, so the same ones come and go repeatedly. As
                // first is at least 1, 0 is never among them.
                const unsigned key = first + random() % keys * 7919;
                if (random() % 3 == 0) {
                    flat.Remove(key);
                    map.erase(key);
                    continue;
                }
                // For a key already there, Add gives the value it holds, not turn.
                const auto [value, isNew] = flat.Add(key, turn);
                ASSERT_EQ(isNew, map.emplace(key, turn).second);
                ASSERT_EQ(value, map[key]);
            }
            ASSERT_EQ(flat.GetCount(), map.size());
            for (unsigned key = first; key < first + keys * 7919; key += 7919)
                ASSERT_EQ(flat.Find(key) ? *flat.Find(key) : -1, map.contains(key) ? map[key] : -1);
            EXPECT_FALSE(flat.Find(0));
        }
    }
}
