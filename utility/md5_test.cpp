/*
 * Feeds the same 1000 bytes in pieces below, at and above the block size of 64 and expects one
 * digest; reusing the context also checks that finish resets it.
 */
#include "utility/md5.h"

#include <gtest/gtest.h>

#include <string>

namespace TUtils {
namespace {

TEST(Md5Context, PiecesOfAnySizeGiveTheDigestOfTheWhole)
{
    const std::string bytes(1000, 'x');
    const Md5Digest digest = {0x39, 0x85, 0x33, 0xd4, 0x81, 0x11, 0xe9, 0xf6,
                              0x64, 0xb1, 0xf6, 0x4c, 0xb1, 0x0c, 0x4b, 0x63};
    Md5Context context;
    for (const std::size_t size : {1U, 7U, 63U, 64U, 65U, 130U, 1000U}) {
        for (std::size_t at = 0; at < bytes.size(); at += size)
            context.update(std::string_view(bytes).substr(at, size));
        EXPECT_EQ(context.finish(), digest) << size;
    }
}

} // namespace
} // namespace TUtils
