/*
 * Writes a sample image to memory and reads it back, whole, cut short or with one field spoiled,
 * and builds older records by hand to see which fields are read for which version. The helpers
 * write and read wrap the archive around a byte vector, so the tests can compare, cut or change
 * single bytes. The last test reads a map in which a name occurs twice.
 */
#include "player/image/image_record.h"

#include <functional>
#include <gtest/gtest.h>

namespace {

using bytes = std::vector<unsigned char>;

img::image sample()
{
    img::image image = img::construct_image("BGRA", 8, 3, 2);
    img::fill_image(image, 10, 20, 30, 40);
    image.attributes = {-5, 7};
    // Two spans, one for each of the two rows, else reading would refuse the image.
    image.spans[3] = {{0, 3}, {1, 2}};
    image.source_path = "/shots/a.exr";
    image.file_time = 1234;
    image.frame = 86400;
    image.timecode = img::make_timecode(0x01020304, 5);
    image.timecode2 = img::make_timecode_with_subframes(0x01020305, 6, 1, 2);
    image.keycode = img::make_keycode(1, 2, 3, 4, 5, 6, 7);
    image.rate_num = 24000;
    image.rate_den = 1001;
    image.metadata = {{"camera", "B"}};
    return image;
}

bytes write(const img::image& image)
{
    io::memory_writer file;
    io::binary_archive_writer archive(file);
    write_image_record(archive, image);
    return file.bytes();
}

img::image read(const bytes& file)
{
    io::memory_reader source(file);
    io::binary_archive_reader archive(source);
    img::image image;
    read_image(archive, image);
    return image;
}

TEST(image_record, comes_back_byte_for_byte)
{
    const img::image image = sample();
    const bytes file = write(image);
    const img::image again = read(file);
    // Comparing the bytes covers every field that is written, also those without a check of their
    // own below.
    EXPECT_EQ(write(again), file);
    EXPECT_EQ(again.planes[3], image.planes[3]);
    EXPECT_EQ(again.spans, image.spans);
    EXPECT_EQ(again.timecode2, image.timecode2);
    EXPECT_EQ(again.keycode, image.keycode);
    EXPECT_EQ(again.metadata, image.metadata);
}

TEST(image_record, cut_short_at_any_byte_is_noticed)
{
    const bytes file = write(sample());
    // Starts with an empty file and ends one byte before the full size.
    for (std::size_t size = 0; size < file.size(); ++size)
        EXPECT_THROW(read(bytes(file.begin(), file.begin() + static_cast<long>(size))), io::eof_error)
            << size;
}

TEST(image_record, refuses_pictures_that_contradict_themselves)
{
    // Each breaks a rule of the 3 x 2 sample. A width of 4 needs 8 bytes a plane where 6 are
    // stored; -3 x -2 gives 6 again, so the plane sizes alone would not show it; one span is too
    // few for two rows.
    const std::function<void(img::image&)> faults[] = {
        [](auto& image) { image.width = 4; },
        [](auto& image) { image.width = -3, image.height = -2; },
        [](auto& image) { image.width = image.height = 0x7fffffff; },
        [](auto& image) { image.planes[3].resize(5); },
        [](auto& image) { image.bits[2] = 7; },
        [](auto& image) { image.attributes[0] = 0x7fffffff; },
        [](auto& image) { image.spans[3].pop_back(); },
    };
    for (const auto& fault : faults) {
        img::image image = sample();
        fault(image);
        EXPECT_THROW(read(write(image)), io::invalid_format) << &fault - faults;
    }

    img::image image = sample();
    // Spans out of range are corrected, not refused: 9 is cut to the width of 3, and an end before
    // its begin makes an empty span.
    image.spans[3] = {{-1, 9}, {5, 1}};
    EXPECT_EQ(read(write(image)).spans[3], (std::vector<img::span>{{0, 3}, {3, 3}}));

    bytes seven_names = write(sample());
    seven_names[8] = 7;
    EXPECT_THROW(read(seven_names), io::invalid_array_size);
}

TEST(image_record, older_versions)
{
    // The first fields are the same in all versions.
    io::memory_writer file;
    io::binary_archive_writer archive(file);
    const auto zeros = [&](int count, int size) {
        archive.write_sequence_size(count);
        archive.write_bytes(bytes(static_cast<std::size_t>(count * size)).data(), count * size);
    };
    zeros(8, 1);
    zeros(8, 1);
    archive.write_u64(0); // width and height
    zeros(8, 4);
    for (int list = 0; list < 2; ++list) { // planes and spans
        archive.write_sequence_size(8);
        for (int i = 0; i < 8; ++i)
            archive.write_sequence_size(0);
    }
    archive.write_string("path");
    archive.write_u32(1234);
    archive.write_u32(42);
    archive.write_string("01:02:03:04");
    archive.write_string("");

    const auto read_version = [&](bytes start) {
        // Each case puts its own start before the same fields; a record may end before they do,
        // and the rest stays unread.
        start.insert(start.end(), file.bytes().begin(), file.bytes().end());
        io::memory_reader source(start);
        io::binary_archive_reader in(source);
        if (start[0] == 0x4C) in.read_header();
        img::image image;
        read_image(in, image);
        return image;
    };
    const img::image version1 = read_version({1, 0, 0, 0});
    EXPECT_EQ(version1.frame, 42);
    EXPECT_EQ(img::timecode_to_string(version1.timecode), "01:02:03:04");
    // The frame keeps the -1 of a new image, since this version has a file time but no frame.
    const img::image archive3 = read_version({0x4C, 0x53, 0x42, 0x1A, 3, 0, 0, 0});
    EXPECT_EQ(archive3.file_time, 1234);
    EXPECT_EQ(archive3.frame, -1);
    // Here the record ends after the planes, so the path is not read.
    const img::image archive0 = read_version({0x4C, 0x53, 0x42, 0x1A, 0, 0, 0, 0});
    EXPECT_EQ(archive0.source_path, "");
}

TEST(image_map, keeps_the_later_of_two_images)
{
    io::memory_writer file;
    io::binary_archive_writer archive(file);
    archive.write_sequence_size(2);
    archive.write_string("a");
    write_image_record(archive, sample());
    archive.write_string("a");
    write_image_record(archive, img::construct_image("L", 16, 4, 4));

    io::memory_reader source(file.bytes());
    io::binary_archive_reader in(source);
    std::map<std::string, img::image> map;
    read_image_map(in, map);
    ASSERT_EQ(map.size(), 1u);
    EXPECT_EQ(map["a"].width, 4);
    // The sample's 86400 is gone, so the second image did not build on the first.
    EXPECT_EQ(map["a"].frame, -1);
}

} // namespace
