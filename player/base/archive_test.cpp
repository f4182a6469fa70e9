/*
 * Checks the archive format byte by byte, then by writing and reading back, and feeds the reader
 * old, foreign and cut input. The second half does the same for the packer and unpacker, which
 * pass a compressed stream through the same memory writers and readers. Each test builds its own
 * stream, so they don't depend on one another.
 */
#include "player/base/archive.h"

#include "player/base/packer.h"

#include <cerrno>
#include <gmock/gmock.h>
#include <stdexcept>

using testing::ElementsAre;

namespace {

using bytes = std::vector<unsigned char>;

TEST(archive, writes_these_bytes)
{
    io::memory_writer file;
    io::binary_archive_writer archive(file);
    archive.write_header();
    archive.write_string("abc");
    EXPECT_EQ(file.bytes(),
              (bytes{0x4C, 0x53, 0x42, 0x1A, 4, 0, 0, 0, 0x5B, 0x6E, 0x5D, 0x1A, 3, 0, 0, 0, 'a', 'b', 'c'}));

    // Only the target is emptied; the archive goes on writing to it from the first byte.
    file.bytes().clear();
    archive.write_wchar(u'\u00E9');
    archive.write_type_version(typeid(int), 2);
    archive.write_type_version(typeid(int), 2);
    // The character and the first version take four bytes each. The repeated version adds none,
    // and neither does the conflicting one, which throws before it writes.
    EXPECT_THROW(archive.write_type_version(typeid(int), 3), std::logic_error);
    EXPECT_THAT(file.bytes(), ElementsAre(0xE9, 0, 0, 0, 2, 0, 0, 0));
    EXPECT_THROW(archive.write_sequence_size(std::int64_t{1} << 31), io::logic_error);
}

TEST(archive, reads_back_what_it_wrote)
{
    // The long value takes read_array() three steps: twice 1,048,576 characters and then the
    // remaining 902,848. The empty key covers a sequence without elements.
    const std::map<std::string, std::string> map = {{"", "empty"}, {"camera", std::string(3'000'000, 'x')}};
    io::memory_writer file;
    io::binary_archive_writer out(file);
    out.write_header();
    out.write_type_version(typeid(map), 7);
    out.write_string_map(map);
    out.write_bool(true);
    out.write_double(-0.1);

    io::memory_reader source(file.bytes());
    io::binary_archive_reader in(source);
    in.read_header();
    EXPECT_EQ(in.read_type_version(typeid(map)), 7);
    EXPECT_EQ(in.read_type_version(typeid(map)), 7);
    // The old entry must be gone after reading, as the map is replaced and not added to.
    std::map<std::string, std::string> got = {{"old", ""}};
    in.read_string_map(got);
    EXPECT_EQ(got, map);
    EXPECT_TRUE(in.read_bool());
    EXPECT_EQ(in.read_double(), -0.1);
    EXPECT_THROW(in.read_char(), io::eof_error);
}

TEST(archive, old_versions_have_short_characters_and_no_type_versions)
{
    // After the header for version 0 come a character of two bytes and an 'x'. Asking for a type's
    // version in between must not use up the 'x'.
    const bytes file = {0x4C, 0x53, 0x42, 0x1A, 0, 0, 0, 0, 0xE9, 0, 'x'};
    io::memory_reader source(file);
    io::binary_archive_reader in(source);
    in.read_header();
    EXPECT_EQ(in.read_wchar(), u'\u00E9');
    EXPECT_EQ(in.read_type_version(typeid(int)), -4);
    EXPECT_EQ(in.read_char(), 'x');
}

TEST(archive, refuses_what_is_none)
{
    // Gives every case a fresh reader, so that an exception in one can't leave a half-read stream
    // to the next.
    const auto read = [](const bytes& file, auto what) {
        io::memory_reader source(file);
        io::binary_archive_reader in(source);
        what(in);
    };
    const auto header = [](io::binary_archive_reader& in) { in.read_header(); };
    const auto text = [](io::binary_archive_reader& in) {
        std::string text;
        in.read_string(text);
    };
    // Version 5 is one above the newest known; the signature before it is right, so the version
    // alone is refused.
    EXPECT_THROW(read({0x4C, 0x53, 0x42, 0x1A, 5, 0, 0, 0}, header), io::invalid_version);
    EXPECT_THROW(read({0x4C, 0x53, 0x42, 0x1B, 4, 0, 0, 0}, header), io::invalid_signature);
    EXPECT_THROW(read({0x4C, 0x53}, header), io::eof_error);
    EXPECT_THROW(read({0x5B, 0x6E, 0x5D, 0x1B, 0, 0, 0, 0}, text), io::invalid_signature);
    EXPECT_THROW(read({0x5B, 0x6E, 0x5D, 0x1A, 0xFF, 0xFF, 0xFF, 0xFF}, text), io::invalid_count);
    // A false count of 2 GiB ends with the data.
    EXPECT_THROW(read({0x5B, 0x6E, 0x5D, 0x1A, 0xFF, 0xFF, 0xFF, 0x7F, 'a'}, text), io::eof_error);
}

// flush() ends the stream, so the bytes are complete while the packer still exists.
bytes pack(std::string_view text)
{
    io::memory_writer file;
    io::packer packer(file);
    packer.write(text.data(), static_cast<std::int64_t>(text.size()));
    packer.flush();
    return file.bytes();
}

TEST(packer, finishes_its_stream)
{
    // Even an empty text makes a complete stream, not an empty file.
    const bytes empty = {0x78, 0x9C, 3, 0, 0, 0, 0, 1};
    EXPECT_EQ(pack(""), empty);
    io::memory_writer file;
    {
        io::packer first(file);
        // The copy and the original must leave a single stream between them. Writing 0 bytes puts
        // nothing into the file, and the ending appears once both are gone.
        io::packer second = first;
        first.write("x", 0);
        EXPECT_TRUE(file.bytes().empty());
    }
    EXPECT_EQ(file.bytes(), empty);
    io::packer done(file);
    done.flush();
    EXPECT_THROW(done.write("x", 1), io::compression_error);
}

TEST(unpacker, reads_and_skips_to_the_end)
{
    std::string text(100'000, ' ');
    // The values wrap around in a char, such as 312 to 56 for i = 100, which makes a text where a
    // wrong offset shows in the comparison.
    for (std::size_t i = 0; i < text.size(); ++i)
        text[i] = static_cast<char>(i * i >> 5);
    const bytes packed = pack(text);
    std::string got(text.size() + 1, ' ');

    io::memory_reader source(packed);
    io::unpacker reader(source);
    // A null buffer skips: 20,000 bytes go by unseen, and the larger request after it returns just
    // the 80,000 that are left.
    EXPECT_EQ(reader.read(nullptr, 20'000), 20'000);
    EXPECT_EQ(reader.read(got.data(), 1 << 20), 80'000);
    EXPECT_EQ(got.substr(0, 80'000), text.substr(20'000));
    EXPECT_THROW(reader.read(got.data(), 1), io::eof_error);
    reader.check_end();

    io::memory_reader again(packed);
    // Skipping one byte more than there is throws, where reading into a buffer would return a
    // shorter count.
    EXPECT_THROW(io::unpacker(again).read(nullptr, 100'001), io::seek_error);
}

TEST(packer, packs_long_streams_in_pieces_that_fit_together)
{
    // Two batches and a rest; what repeats does so across the cuts.
    std::vector<std::uint32_t> numbers(2'500'000);
    // The pattern starts again after 7,001 numbers, or 28,004 bytes, and the whole text has
    // 10,000,000 bytes. The product wraps around at 32 bits.
    for (std::uint32_t i = 0; i < numbers.size(); ++i)
        numbers[i] = i % 7'001 * 2'654'435'761u;
    const std::string_view text(reinterpret_cast<const char*>(numbers.data()), numbers.size() * 4);
    const bytes packed = pack(text);
    EXPECT_LT(packed.size(), text.size() / 3);

    std::string got(text.size(), ' ');
    io::memory_reader source(packed);
    io::unpacker reader(source);
    EXPECT_EQ(reader.read(got.data(), static_cast<std::int64_t>(got.size())), got.size());
    EXPECT_TRUE(got == text);
    reader.check_end();
}

TEST(unpacker, tells_of_damage)
{
    const bytes whole = pack("a few bytes");
    char got[11];
    // Reads the whole text and then checks the end, because some damage shows only behind the last
    // byte of text.
    const auto read = [&](const bytes& packed) {
        io::memory_reader source(packed);
        io::unpacker reader(source);
        EXPECT_EQ(reader.read(got, 11), 11);
        reader.check_end();
    };
    read(whole);
    EXPECT_THROW(read({'P', 'K', 3, 4}), io::decompression_error);
    EXPECT_THROW(read(bytes(whole.begin(), whole.begin() + 6)), io::eof_error);
    // Here the text may well arrive whole; the stream's last byte is what is lacking, and below it
    // is one bit off.
    EXPECT_THROW(read(bytes(whole.begin(), whole.end() - 1)), io::eof_error);
    bytes wrong_sum = whole;
    wrong_sum.back() ^= 1;
    EXPECT_THROW(read(wrong_sum), io::decompression_error);
}

} // namespace
