/*
 * Checks that two zlib streams unpacked side by side both come out right, and that trouble in one
 * leaves the other's result alone. Data is made from a fixed sequence of numbers, packed by zlib,
 * copied into buffers with room behind them and handed to the inflater as pieces. Both tests are
 * skipped where the processor doesn't fit.
 */
#include "player/formats/inflate_pair.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <vector>

namespace {

using bytes = std::vector<std::uint8_t>;

struct kind {
    int level;
    int strategy;
    unsigned values;   // how many different bytes there are
    unsigned repeated; // of eight bytes so many are taken from before
};

bytes make(const kind& k, std::size_t size)
{
    bytes data(size);
    unsigned noise = 1;
    for (std::size_t i = 0; i < size; i++) {
        noise = noise * 1664525 + 1013904223;
        // Goes back up to eight times `values`, so few values mean near repeats: 3 give distances
        // from 1 to 24, 256 give 1 to 2048.
        const std::size_t back = 1 + (noise >> 20) % (k.values * 8);
        // Near the start there may be nothing that far behind, and the byte is made anew.
        const bool again = i >= back && (noise >> 16) % 8 < k.repeated;
        data[i] = again ? data[i - back] : static_cast<std::uint8_t>((noise >> 24) % k.values);
    }
    return data;
}

bytes pack(const bytes& data, const kind& k)
{
    bytes packed(data.size() + 1000);
    z_stream stream{};
    // 15 without a minus sign asks for the zlib wrapping: a header in front and an Adler-32
    // checksum behind.
    deflateInit2(&stream, k.level, Z_DEFLATED, 15, 8, k.strategy);
    stream.next_in = const_cast<std::uint8_t*>(data.data());
    stream.avail_in = static_cast<unsigned>(data.size());
    stream.next_out = packed.data();
    stream.avail_out = static_cast<unsigned>(packed.size());
    // One call has to finish the stream, so the output needs room even for data that doesn't
    // shrink, such as stored blocks.
    EXPECT_EQ(deflate(&stream, Z_FINISH), Z_STREAM_END);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return packed;
}

// One stream and where it goes.
struct unpacking {
    explicit unpacking(const bytes& from, std::size_t length)
        : packed(from), out(length + img::pair_inflater::slack), size(length)
    {
        packed.resize(from.size() + img::pair_inflater::slack);
    }
    img::pair_inflater::piece piece()
    {
        // The slack is taken off again to give the stream's own length. The pointers go into this
        // object, which has to live until the run is over.
        return {packed.data(), packed.size() - img::pair_inflater::slack, out.data(), size};
    }
    bytes result() const { return {out.begin(), out.begin() + static_cast<std::ptrdiff_t>(size)}; }

    bytes packed;
    bytes out;
    std::size_t size;
};

} // namespace

TEST(PairInflater, UnpacksEveryKindOfBlockBesideAnother)
{
    if (!img::pair_inflater::is_usable()) GTEST_SKIP() << "not on this processor";
    const kind kinds[] = {
        {0, Z_DEFAULT_STRATEGY, 256, 0}, // stored
        {6, Z_FIXED, 200, 4},
        {6, Z_DEFAULT_STRATEGY, 180, 0}, // literals
        {6, Z_DEFAULT_STRATEGY, 3, 7},   // repeats at short distances
        {9, Z_DEFAULT_STRATEGY, 256, 6}, // and at long ones
        {6, Z_RLE, 1, 0},                // a single distance
        {1, Z_HUFFMAN_ONLY, 250, 5},     // none
    };
    img::pair_inflater inflater;
    // Seven kinds make 49 ordered pairs, so each kind is unpacked in both places. One inflater
    // serves them all: nothing left over from one pair may disturb the next.
    for (const kind& first : kinds)
        for (const kind& second : kinds) {
            const bytes a = make(first, 100'000), b = make(second, 70'001);
            unpacking one(pack(a, first), a.size()), other(pack(b, second), b.size());
            EXPECT_EQ(inflater.run(one.piece(), other.piece()), (std::array{true, true}));
            EXPECT_TRUE(one.result() == a && other.result() == b);
        }
}

TEST(PairInflater, DamageInOneStreamSparesTheOther)
{
    if (!img::pair_inflater::is_usable()) GTEST_SKIP() << "not on this processor";
    const kind k{6, Z_DEFAULT_STRATEGY, 100, 4};
    const bytes data = make(k, 50'000), packed = pack(data, k);
    img::pair_inflater inflater;
    // Each of the first 200 bytes, where the header and the first code tables lie, then one in
    // 997. Damage that still decodes has to be noticed by the checksum.
    for (std::size_t at = 0; at < packed.size(); at += at < 200 ? 1 : 997) {
        bytes damaged = packed;
        damaged[at] ^= 0x10;
        unpacking one(damaged, data.size()), other(packed, data.size());
        EXPECT_EQ(inflater.run(one.piece(), other.piece()), (std::array{false, true})) << at;
        EXPECT_TRUE(other.result() == data);
    }
    for (const std::size_t size : {std::size_t{0}, std::size_t{5}, packed.size() / 2, packed.size() - 1}) {
        unpacking one(bytes(packed.begin(), packed.begin() + static_cast<std::ptrdiff_t>(size)), data.size());
        // This stream is whole, but its size is given one byte short. As `size` is exact, that
        // must fail too.
        unpacking other(packed, data.size() - 1);
        EXPECT_EQ(inflater.run(one.piece(), other.piece()), (std::array{false, false})) << size;
    }
}
