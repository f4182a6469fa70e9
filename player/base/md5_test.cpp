/*
 * Checks digests against known ones, and the comparison with equal, different and shorter texts.
 */
#include "player/base/md5.h"

#include <gtest/gtest.h>

namespace {

// Digests from md5sum; the lengths lie around the ends of blocks.
TEST(md5, digests)
{
    // With the end mark and eight bytes of length, 55 bytes just fill a block of 64, and 56 need a
    // second one. The text with a zero inside gives its length, or it would end there.
    const struct {
        std::string text, digest;
    } cases[] = {
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {std::string("a\0b", 3), "70350f6027bce3713f6b76473084309b"},
        {std::string(55, 'x'), "04364420e25c512fd958a70738aa8f72"},
        {std::string(56, 'x'), "668a72d5ba17f08e62dabcafad6db14b"},
        {std::string(64, 'x'), "c1bb4f81d892b2d57947682aeb252456"},
        {std::string(1000, 'x'), "398533d48111e9f664b1f64cb10c4b63"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(md5_hex(c.text), c.digest) << c.text.size();
}

TEST(md5, compares_whole_digests)
{
    EXPECT_TRUE(equal_in_constant_time("abc", "abc"));
    EXPECT_FALSE(equal_in_constant_time("abc", "abd"));
    EXPECT_FALSE(equal_in_constant_time("abc", "ab"));
}

} // namespace
