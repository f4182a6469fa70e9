#include "player/base/streams.h"

#include <cstring>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Counts what reaches it.
struct recorder : io::memory_writer {
    void flush() override { ++flushes; }
    int flushes = 0;
};

TEST(buffered_writer, passes_on_at_the_next_write_or_flush)
{
    recorder target;
    {
        io::buffered_writer writer(target, 4);
        writer.write("abcd", 4);
        EXPECT_TRUE(target.bytes().empty());
        writer.write("efghij", 6);
        EXPECT_EQ(target.bytes().size(), 8u);
        writer.flush();
        EXPECT_EQ(target.bytes().size(), 10u);
        EXPECT_EQ(target.flushes, 1);
        writer.write("k", 1);
    }
    EXPECT_EQ(std::memcmp(target.bytes().data(), "abcdefghijk", 11), 0);
    EXPECT_EQ(target.flushes, 2);
}

TEST(buffered_writer, its_end_swallows_what_the_target_throws)
{
    struct full : io::memory_writer {
        void write(const void*, std::int64_t) override { throw io::write_error("full", 28); }
        void flush() override { FAIL(); }
    } target;
    io::buffered_writer(target, 4).write("ab", 2);
}

TEST(buffered_reader, reads_skips_and_goes_back)
{
    const unsigned char bytes[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    io::memory_reader source(bytes);
    io::buffered_reader reader(source, 4);
    unsigned char got[10] = {};

    EXPECT_EQ(reader.read(nullptr, 1), 1);
    EXPECT_EQ(reader.read(got, 2), 2);
    EXPECT_THAT(std::vector(got, got + 2), ElementsAre(1, 2));
    EXPECT_FALSE(reader.unget(4));
    EXPECT_TRUE(reader.unget(2));
    EXPECT_EQ(reader.available(), 3);
    EXPECT_EQ(reader.read_direct(got, 5), 5); // three buffered, two from the source
    EXPECT_THAT(std::vector(got, got + 5), ElementsAre(1, 2, 3, 4, 5));
    EXPECT_EQ(reader.read(got, 10), 4);
    EXPECT_EQ(got[3], 9);
    EXPECT_EQ(reader.read(got, 10), 0);
    EXPECT_THROW(io::read_exactly(reader, got, 1), io::eof_error);
}

} // namespace
