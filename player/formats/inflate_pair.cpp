#include "player/formats/inflate_pair.h"

#include <libdeflate.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <span>

namespace img {

namespace {

// --- Tables of codes
//
// The next bits of a stream are the index of an entry, which tells what they mean and how many of them it
// takes. Codes that are longer than the index go on in a second table.
//
//     bits 0-7    how many bits it takes
//     bits 8-12   how many bits follow that are added to a length or distance; how many are the index in the
//                 second table
//     bits 16-30  a literal, the least length or distance, or where the second table begins

using entry = std::uint32_t;

constexpr entry is_literal = 1u << 31;
constexpr entry is_special = 1 << 15; // one of the next three
constexpr entry is_link = 1 << 14;
constexpr entry is_end = 1 << 13;
constexpr entry is_invalid = is_special;

constexpr unsigned longest_code = 15;
constexpr unsigned symbol_bits = 11;
constexpr unsigned distance_bits = 9;

// Each second table belongs to two codes at least.
constexpr std::size_t table_size(unsigned bits, std::size_t codes)
{
    return (std::size_t{1} << bits) + codes / 2 * (std::size_t{1} << (longest_code - bits));
}

constexpr entry with_more(unsigned least, unsigned more_bits)
{
    return least << 16 | more_bits << 8;
}

constexpr std::array<entry, 288> symbols = [] {
    std::array<entry, 288> all{};
    for (unsigned i = 0; i < 256; i++)
        all[i] = is_literal | i << 16;
    all[256] = is_special | is_end;
    for (unsigned i = 257, least = 3; i < 285; i++) {
        const unsigned more = i < 265 ? 0 : (i - 261) / 4;
        all[i] = with_more(least, more);
        least += 1u << more;
    }
    all[285] = with_more(258, 0);
    all[286] = all[287] = is_invalid;
    return all;
}();

constexpr std::array<entry, 32> distances = [] {
    std::array<entry, 32> all{};
    for (unsigned i = 0, least = 1; i < 30; i++) {
        const unsigned more = i < 4 ? 0 : i / 2 - 1;
        all[i] = with_more(least, more);
        least += 1u << more;
    }
    all[30] = all[31] = is_invalid;
    return all;
}();

constexpr std::array<entry, 19> length_symbols = [] {
    std::array<entry, 19> all{};
    for (unsigned i = 0; i < all.size(); i++)
        all[i] = i << 16;
    return all;
}();

// The code that follows one of so many bits. The first bit of a code is its lowest here.
unsigned next_code(unsigned code, unsigned bits)
{
    unsigned bit = 1u << (bits - 1);
    while (code & bit)
        bit >>= 1;
    return bit ? (code & (bit - 1)) | bit : 0;
}

// False when the lengths don't make a code.
bool make_table(std::span<const std::uint8_t> lengths, std::span<const entry> meanings, unsigned index_bits,
                std::span<entry> table)
{
    std::array<unsigned, longest_code + 2> first{}; // of the codes of each length, in `sorted`
    for (const std::uint8_t length : lengths)
        first[length + 1u]++;
    const unsigned unused = first[1];
    first[1] = 0;
    constexpr int all = 1 << longest_code;
    int taken = 0;
    for (unsigned bits = 1; bits <= longest_code; bits++) {
        taken += static_cast<int>(first[bits + 1] << (longest_code - bits));
        first[bits + 1] += first[bits];
    }
    // There may be no distance, or one, with a code of one bit.
    if (taken != all && taken != all / 2 && taken != 0) return false;
    std::array<std::uint16_t, 320> sorted;
    for (std::size_t i = 0; i < lengths.size(); i++)
        if (lengths[i]) sorted[first[lengths[i]]++] = static_cast<std::uint16_t>(i);

    // With each further bit of the index all entries so far come once more.
    std::size_t size = 1;
    table[0] = is_invalid;
    const auto grow = [&](unsigned bits) {
        for (; size < std::size_t{1} << bits; size *= 2)
            std::copy_n(table.begin(), size, table.begin() + static_cast<std::ptrdiff_t>(size));
    };
    const unsigned more_bits = longest_code - index_bits;
    std::size_t end = std::size_t{1} << index_bits; // of all tables so far
    unsigned linked = ~0u;                          // the entry that leads to the last one
    for (unsigned i = 0, code = 0; i < lengths.size() - unused; i++) {
        const unsigned bits = lengths[sorted[i]];
        const entry meaning = meanings[sorted[i]];
        grow(std::min(bits, index_bits));
        if (bits <= index_bits) {
            table[code] = meaning | bits;
        } else {
            if (const unsigned begin = code & static_cast<unsigned>(size - 1); begin != linked) {
                linked = begin;
                table[linked] =
                    is_special | is_link | static_cast<entry>(end << 16) | more_bits << 8 | index_bits;
                end += std::size_t{1} << more_bits;
            }
            const unsigned rest = bits - index_bits;
            for (unsigned at = code >> index_bits; at < 1u << more_bits; at += 1u << rest)
                table[(table[linked] >> 16) + at] = meaning | rest;
        }
        code = next_code(code, bits);
    }
    grow(index_bits);
    return true;
}

// --- One stream

struct tables {
    std::array<entry, table_size(symbol_bits, 288)> symbols;
    std::array<entry, table_size(distance_bits, 32)> distances;
};

std::uint64_t load(const std::uint8_t* from)
{
    std::uint64_t bytes;
    std::memcpy(&bytes, from, sizeof bytes);
    return bytes;
}

void copy8(std::uint8_t* to, const std::uint8_t* from)
{
    std::memcpy(to, from, 8);
}

void copy16(std::uint8_t* to, const std::uint8_t* from)
{
    std::memcpy(to, from, 16);
}

enum class state { block, codes, ended, failed };

// What lies in registers while codes are read. Nothing here looks whether there is room: the loops do.
struct cursor {
    std::uint64_t bits = 0;
    unsigned count = 0; // of bits, in the lowest byte; those that lie above them are right, too
    const std::uint8_t* next = nullptr;
    std::uint8_t* out = nullptr;

    unsigned unread_bytes() const { return count >> 3 & 7; }
    // There are 56 at least, then.
    [[gnu::always_inline]] void fill()
    {
        bits |= load(next) << (count & 63);
        next += 7 - unread_bytes();
        count |= 56;
    }
    [[gnu::always_inline]] void skip(entry e)
    {
        bits >>= e & 63;
        count -= e;
    }
    [[gnu::always_inline]] unsigned take(unsigned n)
    {
        const auto value = static_cast<unsigned>(bits & ((std::uint64_t{1} << n) - 1));
        skip(n);
        return value;
    }
    [[gnu::always_inline]] entry take_code(const entry* table, unsigned index_bits)
    {
        const entry e = table[bits & ((1u << index_bits) - 1)];
        skip(e);
        return e;
    }
    [[gnu::always_inline]] entry follow(entry e, const entry* table)
    {
        return e & is_link ? take_code(table + (e >> 16), e >> 8 & 31) : e;
    }
    [[gnu::always_inline]] void put_literal(entry e) { *out++ = static_cast<std::uint8_t>(e >> 16); }
    // The length or distance whose code was taken last.
    [[gnu::always_inline]] unsigned number(entry e) { return (e >> 16) + take(e >> 8 & 31); }

    [[gnu::always_inline]] void repeat(unsigned distance, unsigned length)
    {
        const std::uint8_t* from = out - distance;
        std::uint8_t* to = out;
        out += length;
        if (distance >= 16) {
            // Most are short: two pieces without a question in between.
            copy16(to, from);
            copy16(to + 16, from + 16);
            for (int done = 32; to + done < out; done += 16)
                copy16(to + done, from + done);
        } else if (distance >= 8) {
            do {
                copy8(to, from);
                to += 8;
                from += 8;
            } while (to < out);
        } else if (distance == 1) {
            const std::uint64_t same = *from * 0x0101010101010101u;
            do {
                std::memcpy(to, &same, 8);
                to += 8;
            } while (to < out);
        } else {
            do {
                copy8(to, from);
                to += distance;
                from += distance;
            } while (to < out);
        }
    }

    // Does what a code says that was taken. Anything but `codes` ends the block.
    [[gnu::always_inline]] state obey(entry e, const tables& codes, const std::uint8_t* begin)
    {
        if (e & is_literal) {
            put_literal(e);
            return state::codes;
        }
        if (e & is_special) {
            e = follow(e, codes.symbols.data());
            if (e & is_literal) {
                put_literal(e);
                return state::codes;
            }
            if (e & is_special) return e & is_end ? state::block : state::failed;
        }
        const unsigned length = number(e);
        fill();
        entry d = take_code(codes.distances.data(), distance_bits);
        if (d & is_special) {
            d = follow(d, codes.distances.data());
            if (d & is_special) return state::failed;
        }
        const unsigned distance = number(d);
        if (distance > static_cast<std::size_t>(out - begin)) return state::failed;
        repeat(distance, length);
        return state::codes;
    }
};

struct stream {
    cursor at;
    state now = state::failed;
    bool is_last = false;
    const std::uint8_t* end = nullptr;
    std::uint8_t* begin = nullptr;
    std::uint8_t* out_end = nullptr;
    tables codes;

    void start(const pair_inflater::piece& piece);
    void begin_block();
    void finish();

  private:
    void copy_stored();
    bool read_tables();
    bool fixed_tables();
};

void stream::start(const pair_inflater::piece& piece)
{
    end = piece.packed + piece.packed_size;
    begin = piece.out;
    out_end = piece.out + piece.size;
    at = {.next = piece.packed + 2, .out = piece.out};
    is_last = false;
    const unsigned head = piece.packed_size < 6 ? 0 : piece.packed[0] << 8 | piece.packed[1];
    const bool is_plain = (head & 0x0f20) == 0x0800 && head % 31 == 0;
    now = is_plain ? state::block : state::failed;
}

void stream::copy_stored()
{
    at.next -= at.unread_bytes();
    const std::size_t size = at.next[0] | at.next[1] << 8, inverse = at.next[2] | at.next[3] << 8;
    at.next += 4;
    if ((size ^ inverse) != 0xffff || at.next + size > end || at.out + size > out_end) {
        now = state::failed;
        return;
    }
    std::memcpy(at.out, at.next, size);
    at = {.next = at.next + size, .out = at.out + size};
    now = state::block;
}

bool stream::fixed_tables()
{
    std::array<std::uint8_t, 288> lengths;
    std::fill_n(lengths.begin(), 144, std::uint8_t{8});
    std::fill_n(lengths.begin() + 144, 112, std::uint8_t{9});
    std::fill_n(lengths.begin() + 256, 24, std::uint8_t{7});
    std::fill_n(lengths.begin() + 280, 8, std::uint8_t{8});
    std::array<std::uint8_t, 32> fives;
    fives.fill(5);
    return make_table(lengths, symbols, symbol_bits, codes.symbols) &&
           make_table(fives, distances, distance_bits, codes.distances);
}

bool stream::read_tables()
{
    const unsigned symbol_count = at.take(5) + 257, distance_count = at.take(5) + 1, given = at.take(4) + 4;
    constexpr std::uint8_t order[19] = {16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15};
    std::array<std::uint8_t, 19> own{};
    for (unsigned i = 0; i < given; i++) {
        at.fill();
        own[order[i]] = static_cast<std::uint8_t>(at.take(3));
    }
    std::array<entry, 128> codes_of_lengths;
    if (symbol_count > 286 || !make_table(own, length_symbols, 7, codes_of_lengths)) return false;

    std::array<std::uint8_t, 320 + 138> lengths{};
    const unsigned count = symbol_count + distance_count;
    for (unsigned i = 0; i < count;) {
        at.fill();
        const entry e = at.take_code(codes_of_lengths.data(), 7);
        if (e & is_special || at.next > end + 8) return false;
        const unsigned what = e >> 16;
        if (what < 16) {
            lengths[i++] = static_cast<std::uint8_t>(what);
            continue;
        }
        if (what == 16 && i == 0) return false;
        const std::uint8_t again = what == 16 ? lengths[i - 1] : 0;
        for (unsigned more = what == 16   ? 3 + at.take(2)
                             : what == 17 ? 3 + at.take(3)
                                          : 11 + at.take(7);
             more > 0; more--)
            lengths[i++] = again;
        if (i > count) return false;
    }
    const std::span all(lengths);
    return make_table(all.first(symbol_count), symbols, symbol_bits, codes.symbols) &&
           make_table(all.subspan(symbol_count, distance_count), distances, distance_bits, codes.distances);
}

void stream::begin_block()
{
    if (is_last) {
        now = state::ended;
        return;
    }
    if (at.next > end + 8) {
        now = state::failed;
        return;
    }
    at.fill();
    is_last = at.take(1);
    const unsigned kind = at.take(2);
    if (kind == 0) return copy_stored();
    const bool good = kind == 1 ? fixed_tables() : kind == 2 && read_tables();
    now = good ? state::codes : state::failed;
}

// The checksum tells whether everything was understood.
void stream::finish()
{
    if (now != state::ended) return;
    const std::uint8_t* const sum = at.next - at.unread_bytes();
    const bool whole = at.out == out_end && sum + 4 <= end;
    const unsigned told = whole ? unsigned{sum[0]} << 24 | sum[1] << 16 | sum[2] << 8 | sum[3] : 0;
    if (!whole || libdeflate_adler32(1, begin, static_cast<std::size_t>(out_end - begin)) != told)
        now = state::failed;
}

// --- The loops. Each round reads and writes less than the slack behind both buffers.

bool has_room(const cursor& at, const stream& s)
{
    return at.next <= s.end + 8 && at.out <= s.out_end;
}

[[gnu::target("bmi2")]] void read_codes(stream& one)
{
    cursor a = one.at;
    state now = state::codes;
    while (now == state::codes && has_room(a, one)) {
        a.fill();
        now = a.obey(a.take_code(one.codes.symbols.data(), symbol_bits), one.codes, one.begin);
    }
    one.at = a;
    one.now = now == state::codes ? state::failed : now;
}

// Until one of them comes to the end of a block.
[[gnu::target("bmi2")]] void read_codes(stream& first, stream& second)
{
    cursor a = first.at, b = second.at;
    const entry *const symbols_a = first.codes.symbols.data(), *const symbols_b = second.codes.symbols.data();
    while (has_room(a, first) && has_room(b, second)) {
        a.fill();
        b.fill();
        entry e = a.take_code(symbols_a, symbol_bits), f = b.take_code(symbols_b, symbol_bits);
        for (int i = 0; i < 3; i++) {
            if (!(e & f & is_literal)) break;
            a.put_literal(e);
            b.put_literal(f);
            e = a.take_code(symbols_a, symbol_bits);
            f = b.take_code(symbols_b, symbol_bits);
        }
        first.now = a.obey(e, first.codes, first.begin);
        second.now = b.obey(f, second.codes, second.begin);
        if (first.now != state::codes || second.now != state::codes) break;
    }
    if (!has_room(a, first)) first.now = state::failed;
    if (!has_room(b, second)) second.now = state::failed;
    first.at = a;
    second.at = b;
}

} // namespace

struct pair_inflater::streams {
    stream first, second;
};

pair_inflater::pair_inflater() : streams_(std::make_unique<streams>()) {}
pair_inflater::~pair_inflater() = default;

bool pair_inflater::is_usable()
{
    return __builtin_cpu_supports("bmi2");
}

std::array<bool, 2> pair_inflater::run(const piece& first, const piece& second)
{
    stream &a = streams_->first, &b = streams_->second;
    a.start(first);
    b.start(second);
    const auto goes_on = [](const stream& s) { return s.now == state::block || s.now == state::codes; };
    while (goes_on(a) || goes_on(b)) {
        if (a.now == state::block)
            a.begin_block();
        else if (b.now == state::block)
            b.begin_block();
        else if (a.now != state::codes)
            read_codes(b);
        else if (b.now != state::codes)
            read_codes(a);
        else
            read_codes(a, b);
    }
    a.finish();
    b.finish();
    return {a.now == state::ended, b.now == state::ended};
}

} // namespace img
