/*
 * Tests the file stream on real files in a scratch folder, the memory stream on char arrays, and
 * the shared functions of PStream through the memory stream. An ErrorCode tests true on failure,
 * so EXPECT_FALSE around a call means that it succeeded. Within a test, position and contents
 * carry over from step to step, so the steps can't be reordered freely.
 */
#include "utility/stream.h"

#include "tests/scratch_folder.h"
#include "utility/buffer_stream.h"
#include "utility/file_stream.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

// The text doesn't contain the path, so it can be compared whatever folder the test runs in.
constexpr const char* missing_file = "[PFileStream::Open] 2: (2) The system cannot find the file specified.";

// The view looks into a string that the thread's next call replaces, so use it before calling
// again.
std::string_view text_of(const TUtils::ErrorCode& error)
{
    thread_local TUtils::CharString text;
    text = error.toString();
    return text.view();
}

} // namespace

TEST(FileStream, OpensAsTheFlagsSay)
{
    scratch_folder scratch;
    const std::string path = scratch / "a";
    PFileStream file;
    // Without a name Open fails by itself, and Close has no handle to close.
    EXPECT_EQ(text_of(file.Open()), "[PFileStream::Open] -1: Empty file name");
    EXPECT_EQ(text_of(file.Close()), "[PFileStream::Close] 6: (6) The handle is invalid.");
    // Nothing has written "a" yet, so neither kind of access may succeed, and the count must stay
    // 0.
    EXPECT_EQ(text_of(file.OpenFile(path.c_str(), PFileStream::readAccess, 0)), missing_file);
    EXPECT_EQ(text_of(file.OpenFile(path.c_str(), PFileStream::fullAccess, 1)), missing_file);
    EXPECT_EQ(file.GetOpenCount(), 0);

    // The size expected after opening a file of four bytes; -1 marks an open that must fail, which
    // is also what GetSize then returns.
    const struct {
        std::uint32_t flags;
        std::int64_t size;
    } cases[] = {
        {PFileStream::openExisting, 4},
        {PFileStream::openAlways, 4},
        {PFileStream::createAlways, 0},
        {PFileStream::createNew, -1},
    };
    for (const auto& [flags, size] : cases) {
        // Written anew each round, because createAlways empties it. The stream is still open from
        // the round before, so the refused createNew also shows that no earlier opening stays
        // counted.
        scratch.write("a", "1234");
        EXPECT_EQ(!file.OpenFile(path.c_str(), PFileStream::fullAccess, flags), size >= 0);
        EXPECT_EQ(file.GetSize(), size);
        EXPECT_EQ(file.GetOpenCount(), size >= 0);
    }

    // Opened twice, it is still open once.
    file.SetParams(path.c_str(), PFileStream::readAccess, 0);
    EXPECT_FALSE(file.Open());
    EXPECT_FALSE(file.Open());
    EXPECT_EQ(file.GetOpenCount(), 1);

    scratch.write("a", "1234");
    // With a null name the path from SetParams stays in use: the text read back from "a" below
    // shows it.
    ASSERT_FALSE(file.Create(nullptr, PFileStream::append));
    EXPECT_EQ(file.Tell(), 4);
    EXPECT_FALSE(file.WriteString("56"));
    // append only chooses where writing starts. After this Seek the "x" replaces the first byte,
    // and "123456" becomes "x23456".
    EXPECT_FALSE(file.Seek(0));
    EXPECT_FALSE(file.WriteString("x"));
    EXPECT_FALSE(file.Close());
    EXPECT_EQ(scratch.read("a"), "x23456");
    EXPECT_EQ(PFileStream::GetFileSizeByName(path.c_str()), 6);
    EXPECT_EQ(PFileStream::GetFileSizeByName((path + "b").c_str()), -1);
}

TEST(FileStream, MovesReadsAndCutsOff)
{
    scratch_folder scratch;
    PFileStream file;
    ASSERT_FALSE(file.Create((scratch / "a").c_str()));
    ASSERT_FALSE(file.WriteString("0123456789"));
    // One byte more than is ever asked for, and zeroed, so that the four bytes read below end in a
    // NUL.
    char buffer[11] = "";
    EXPECT_FALSE(file.SeekEnd(-4));
    EXPECT_EQ(text_of(file.ReadBuffer(buffer, 10)), "[PStream::ReadBuffer] -1: Expected 10 bytes, got 4");
    EXPECT_STREQ(buffer, "6789");
    // Starts at -1, so that the 0 below must come from Read.
    int got = -1;
    EXPECT_FALSE(file.Read(buffer, 10, &got));
    EXPECT_EQ(got, 0);
    EXPECT_TRUE(file.IsEOF());
    // Standing behind the end is allowed and doesn't lengthen the file. 100 - 95 is 5, where
    // Truncate leaves "01234".
    EXPECT_FALSE(file.Seek(100));
    EXPECT_EQ(file.GetSize(), 10);
    EXPECT_FALSE(file.SeekOff(-95));
    EXPECT_FALSE(file.Truncate());
    EXPECT_EQ(scratch.read("a"), "01234");
    EXPECT_TRUE(file.Seek(-1));
}

TEST(BufferStream, EndsWhereItsMemoryEnds)
{
    char memory[] = "0123456789";
    // The size leaves out the array's terminator, so memory can still be compared as a string
    // after its last byte is overwritten.
    PBufStream stream(memory, 10);
    char buffer[8];
    int done = 0;
    // Ten bytes in fours; the empty read at the end is a success, too.
    for (const int expected : {4, 4, 2, 0}) {
        EXPECT_FALSE(stream.Read(buffer, 4, &done));
        EXPECT_EQ(done, expected);
    }
    EXPECT_TRUE(stream.IsEOF());
    // Position 10, just behind the last byte, is valid; 11 is not, nor is 10 - 11 below.
    EXPECT_FALSE(stream.Seek(10));
    EXPECT_EQ(text_of(stream.Seek(11)), "[PBufStream::Seek] -1: Seek position=11, buffer size=10");
    EXPECT_TRUE(stream.SeekOff(-11));
    // In memory offset 0 stands on the last byte, 9, not behind it.
    EXPECT_FALSE(stream.SeekEnd(0));
    EXPECT_EQ(stream.Tell(), 9);
    EXPECT_TRUE(stream.SeekEnd(10));

    EXPECT_FALSE(stream.Seek(6));
    // Only four bytes are left from 6. Write succeeds and counts them, whereas WriteString below
    // fails through WriteBuffer.
    EXPECT_FALSE(stream.Write("abcdefgh", 8, &done));
    EXPECT_EQ(done, 4);
    EXPECT_STREQ(memory, "012345abcd");
    EXPECT_EQ(text_of(stream.WriteString("x")), "[PStream::WriteBuffer] -1: 0 of 1 bytes written");
    // The position isn't set back: at 0 three bytes would have come.
    stream.SetBuffer(memory, 3);
    EXPECT_FALSE(stream.Read(buffer, 4, &done));
    EXPECT_EQ(done, 0);
}

TEST(Stream, TextsCarryTheirLength)
{
    char memory[64] = "";
    PBufStream stream(memory, sizeof memory);
    int done = 0;
    EXPECT_FALSE(stream.WritePascalStr("abcd", 4, &done));
    EXPECT_EQ(done, 6);
    EXPECT_FALSE(stream.WriteCharString("text"));
    EXPECT_FALSE(stream.WriteCharString({}));

    char buffer[8];
    // Four characters and a terminator need 5, so 4 is the largest size that must fail.
    std::uint16_t length = 4;
    EXPECT_FALSE(stream.Seek(0));
    EXPECT_EQ(text_of(stream.ReadPascalStr1(buffer, &length, &done)),
              "[PStream::ReadPascalStr1] -1: Buffer length = 4 too short for 4 characters");
    length = 5;
    EXPECT_FALSE(stream.Seek(0));
    EXPECT_FALSE(stream.ReadPascalStr1(buffer, &length, &done));
    EXPECT_STREQ(buffer, "abcd");
    EXPECT_EQ(length, 4);
    EXPECT_EQ(done, 6);
    // Holds something beforehand, to show that reading replaces it and that the empty text gives
    // null.
    TUtils::CharString text = "longer";
    EXPECT_FALSE(stream.ReadCharString(text));
    EXPECT_EQ(text.view(), "text");
    EXPECT_FALSE(stream.ReadCharString(text));
    EXPECT_TRUE(text.isNull());

    // A damaged file states what it likes.
    for (const std::int32_t stated : {0x7fffffff, 61, -5}) {
        // Overwrites the length in front. Of 64 bytes 60 are left behind it, so 61 is the smallest
        // length that is too large.
        std::memcpy(memory, &stated, sizeof stated);
        EXPECT_FALSE(stream.Seek(0));
        EXPECT_EQ(text_of(stream.ReadCharString(text)),
                  "[PStream::ReadCharString] -1: expected " + std::to_string(stated) + " bytes, got 60");
    }
    // Room for the length and two characters: the message counts the text alone, done counts all
    // 4.
    stream.SetBuffer(memory, 4);
    EXPECT_FALSE(stream.Seek(0));
    EXPECT_EQ(text_of(stream.WritePascalStr("abcd", 4, &done)),
              "[PStream::WritePascalStr] -1: 2 of 4 bytes written");
    EXPECT_EQ(done, 4);
}

TEST(Stream, CopiesEverythingOrFails)
{
    // The zeroed destination ends the seven copied bytes with a NUL.
    char from[] = "0123456789", to[10] = "";
    PBufStream source(from, 10), destination(to, 10);
    std::int64_t read = 0, written = 0;
    EXPECT_FALSE(TUtils::copyStream(destination, source, 7, &read, &written, 3));
    EXPECT_STREQ(to, "0123456");
    EXPECT_EQ(read, 7);
    EXPECT_EQ(written, 7);
    // Both streams stand at 7 with three bytes left, so what was read is also written before the
    // failure.
    EXPECT_EQ(text_of(TUtils::copyStream(destination, source, 4, &read, &written)),
              "[TUtils::copyStream] -1: Copy stream mismatch: wanted 4 bytes, read 3, written 3");
    // Now the source has enough, but the destination is full.
    EXPECT_FALSE(source.Seek(0));
    EXPECT_EQ(text_of(TUtils::copyStream(destination, source, 4, &read, &written)),
              "[TUtils::copyStream] -1: Copy stream mismatch: wanted 4 bytes, read 4, written 0");
}
