/*
 * Checks that hashing, displacement and growth give exact, repeatable slots, and that keys stay
 * findable through many rehashes and vanish on reset.
 */
#include "utility/string_hash_map.h"

#include <gtest/gtest.h>

namespace TUtils {
namespace {

TEST(StringHashMap, HashIsLookup3)
{
    EXPECT_EQ(hashString(""), 0xdeadbeefU);
    EXPECT_EQ(hashString("Four score and seven years ago"), 0x17770551U);
}

// The installer's answers file is written in this order.
TEST(StringHashMap, SlotsKeepTheirOrder)
{
    StringHashMap<int> map(10, 0.8F, 0.25F);
    EXPECT_EQ(map.capacity(), 16U);
    for (char c = 'A'; c <= 'N'; ++c)
        map.insert(std::string(1, c), c);
    // The load is checked before a key goes in: the fourteenth, N, finds 13/16 = 0.8125, above
    // 0.8, so the table doubles and every key is placed anew.
    EXPECT_EQ(map.capacity(), 32U);
    std::string order;
    for (const auto& slot : map.slots())
        if (slot.key) order += *slot.key;
    EXPECT_EQ(order, "EAIFCLJMDKHNGB");
}

TEST(StringHashMap, FindsEveryKeyInATableThatGrows)
{
    StringHashMap<int> map;
    for (int i = 0; i < 20000; ++i)
        map.insert(std::to_string(i), i);
    for (int i = 0; i < 20000; ++i)
        ASSERT_TRUE(map.get(std::to_string(i)) && *map.get(std::to_string(i)) == i) << i;
    EXPECT_EQ(map.find("20000"), map.capacity());
    // The slot of the existing 7 comes back and the -1 is dropped.
    EXPECT_EQ(map.value(map.insert("7", -1)), 7);
    EXPECT_EQ(map.count(), 20000U);
    map.reset();
    EXPECT_EQ(map.capacity(), 16U);
    EXPECT_EQ(map.get("7"), nullptr);
}

} // namespace
} // namespace TUtils
