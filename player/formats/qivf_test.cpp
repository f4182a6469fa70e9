/*
 * Writes small movies, opens them again and compares pictures, sounds, texts and error codes,
 * partly against Python scripts that read or make the same format. Most tests go from small_header
 * and drawn_frame through qivf_create, qivf_write_frames and qivf_open to qivf_read_frame, with
 * the files in a scratch folder. The damaged_movie fixture changes bytes of a good movie and opens
 * the result, so its offsets depend on the layout the writer gives a file. One test is disabled by
 * name because another starts it in a separate process with a limit on file size.
 */
#include "platform/path.h"
#include "player/formats/format_testing.h"
#include "player/formats/image_file.h"
#include "player/formats/qivf_records.h"
#include "player/formats/qivf_tiles.h"
#include "tests/source_dir.h"

#include <cmath>

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

const std::string samples_folder = "'" + source_dir() + "'/player/formats/samples/";

// Large enough for several threads. The last band of tiles has one line.
img::qivf_header small_header(int width = 70, int height = 65)
{
    // With the default size, tiles of 48 by 16 make 2 columns and 5 bands, so 10 tiles a frame.
    // The last column is 22 pixels wide and the fifth band keeps 65 - 64 = 1 line.
    img::qivf_header header;
    header.width = static_cast<std::uint32_t>(width);
    header.height = static_cast<std::uint32_t>(height);
    header.tile_width = 48;
    header.tile_height = 16;
    header.quality = 95;
    header.rate_num = 2400;
    header.rate_den = 100;
    return header;
}

// Smooth colours that move from frame to frame.
img::qivf_frame drawn_frame(const img::qivf_header& header, int number)
{
    // The values stay between 7 and 247, so they fit a byte without wrapping. Each plane has
    // another slope in y, and plane 0 none, so swapped planes would show up in a comparison.
    img::qivf_frame frame;
    frame.width = static_cast<int>(header.width);
    frame.height = static_cast<int>(header.height);
    for (std::size_t plane = 0; plane < 3; plane++) {
        frame.planes[plane].resize(std::size_t{header.width} * header.height);
        for (int y = 0, i = 0; y < frame.height; y++)
            for (int x = 0; x < frame.width; x++, i++)
                frame.planes[plane][i] = static_cast<std::uint8_t>(
                    127 + 120 * std::sin(0.05 * (x + number) + 0.08 * y * static_cast<double>(plane)));
    }
    return frame;
}

img::image picture_of(const img::qivf_frame& frame)
{
    img::image picture = img::construct_image("BGR", 8, frame.width, frame.height);
    for (std::size_t plane = 0; plane < 3; plane++)
        picture.planes[plane] = frame.planes[2 - plane];
    return picture;
}

// What the walker in Python says about the file.
std::string walk(const scratch_folder& scratch, const std::string& path)
{
    run_tool(samples_folder + "qivf_index.py " + path + " > " + scratch / "walk.txt");
    return scratch.read("walk.txt");
}

img::image picture_by_walker(const scratch_folder& scratch, const std::string& path, int frame)
{
    run_tool(samples_folder + "qivf_index.py " + path + " --frame " + std::to_string(frame) + " " +
             scratch / "frame.ppm");
    return read_netpbm(scratch, "frame.ppm");
}

// Returns void because ASSERT_EQ leaves the function with a plain return. A failure here therefore
// doesn't stop the calling test.
void write_movie(const std::string& path, const img::qivf_header& header, int frames)
{
    int result = 0;
    const auto writer = img::qivf_create(path, header, {"creator=test"}, result);
    ASSERT_EQ(result, 0);
    for (int i = 0; i < frames; i++) {
        const img::qivf_frame frame = drawn_frame(header, i);
        ASSERT_EQ(img::qivf_write_frames(*writer, std::array{img::qivf_write_item{&frame, {}}}), 0);
    }
    EXPECT_EQ(img::qivf_finish(*writer), 0);
}

TEST(qivf, movies_come_back_and_others_can_read_them)
{
    const scratch_folder scratch;
    const std::string path = scratch / "x.qivf";
    const std::array<std::uint32_t, 2> kinds[] = {{0, 0}, {1, 1}, {0, 2}}; // fields, entropy coding
    for (const auto& [fields, entropy] : kinds) {
        SCOPED_TRACE(entropy);
        img::qivf_header header = small_header();
        header.field_mode = fields;
        header.entropy = entropy;
        write_movie(path, header, 2);

        int result = 0;
        const auto movie = img::qivf_open(path, result);
        ASSERT_EQ(result, 0);
        EXPECT_THAT(img::qivf_get_attributes(*movie), ElementsAre("creator=test"));
        EXPECT_EQ(img::qivf_get_header(*movie).frame_count, 2u);
        img::qivf_frame frame;
        EXPECT_EQ(img::qivf_read_frame(*movie, 1, frame), 0);
        // The movie has frames 0 and 1, so number 2 is past the end. The refused read has to leave
        // the picture of frame 1 in place, as the next lines still compare it.
        EXPECT_EQ(img::qivf_read_frame(*movie, 2, frame), img::qivf_no_frame);
        // JPEG loses a little, so the drawn picture may differ by up to 8, while the script's
        // decoding of the same file has to match exactly.
        expect_near(picture_of(frame), picture_of(drawn_frame(header, 1)), 8);
        expect_near(picture_of(frame), picture_by_walker(scratch, path, 1), 0);
    }
}

TEST(qivf, sound_and_texts_belong_to_frames)
{
    const scratch_folder scratch;
    const std::string path = scratch / "x.qivf";
    img::qivf_header header = small_header();
    header.has_audio = 1;
    header.audio_rate = 48000;
    header.audio_bits = 16;
    header.audio_channels = 2;
    img::qivf_frame frame = drawn_frame(header, 0);
    frame.timecodes = {img::timecode{0x01020304, 5, 1, 2}};
    // The second text has two equals signs and must come back unchanged: texts are stored whole
    // and not split into names and values.
    frame.attributes = {"source_frame=7", "a=b=c"};
    const std::vector<unsigned char> sound = {1, 2, 3, 4};
    int result = 0;
    const auto writer = img::qivf_create(path, header, {}, result);
    ASSERT_EQ(result, 0);
    // One call with three items: sound alone, a picture alone, and neither. Each takes an entry in
    // the index, which is why the picture is read as frame 1 and not 0.
    const img::qivf_write_item items[] = {{nullptr, sound}, {&frame, {}}, {nullptr, {}}};
    EXPECT_EQ(img::qivf_write_frames(*writer, items), 0);

    // Nothing closes the file: an export that was killed leaves all it has written.
    const auto movie = img::qivf_open(path, result);
    ASSERT_EQ(result, 0);
    EXPECT_EQ(img::qivf_get_header(*movie).frame_count, 2u);
    img::qivf_frame read;
    std::vector<unsigned char> heard;
    EXPECT_EQ(img::qivf_read_frame(*movie, 0, read), img::qivf_no_frame);
    EXPECT_EQ(img::qivf_read_audio(*movie, 0, heard), 0);
    EXPECT_EQ(heard, sound);
    EXPECT_EQ(img::qivf_read_frame(*movie, 1, read), 0);
    EXPECT_EQ(img::qivf_read_audio(*movie, 1, heard), img::qivf_no_frame);
    EXPECT_EQ(read.timecodes, frame.timecodes);
    EXPECT_EQ(read.attributes, frame.attributes);
}

TEST(qivf, many_frames_continue_in_a_second_index_block)
{
    const scratch_folder scratch;
    // A tile as large as the picture gives one tile per frame. 600 frames are more than the 511
    // entries of a block, which leaves 600 - 511 = 89 for the second.
    img::qivf_header header = small_header(8, 8);
    header.tile_width = header.tile_height = 8;
    write_movie(scratch / "x.qivf", header, 600);
    const std::string walked = walk(scratch, scratch / "x.qivf");
    EXPECT_THAT(walked, HasSubstr("frames 600\n"));
    EXPECT_THAT(walked, HasSubstr("block 511 used 511\nblock 511 used 89\n"));
    int result = 0;
    const auto movie = img::qivf_open(scratch / "x.qivf", result);
    ASSERT_EQ(result, 0);
    EXPECT_EQ(img::qivf_get_header(*movie).frame_count, 600u);
    img::qivf_frame frame;
    EXPECT_EQ(img::qivf_read_frame(*movie, 599, frame), 0);
}

TEST(qivf, movies_of_other_programs)
{
    const scratch_folder scratch;
    run_tool("oiiotool" + drawn_picture(100, 70, 3) + "-d uint8 -o " + scratch / "a.ppm");
    run_tool("convert " + scratch / "a.ppm" + " -flip " + scratch / "b.ppm");
    std::string frames;
    // Frames 0 and 31 get pictures and the 30 between them none. With 31 entries to a block, frame
    // 31 is the first entry of the second block.
    for (int i = 0; i < 32; i++)
        frames += i == 0 || i == 31 ? " " + scratch / (i ? "b.ppm" : "a.ppm") : " none";
    run_tool(samples_folder + "qivf.py --magic MRPS --entries 31 --fields --tile 48x20 --sound 9 " +
             scratch / "x.qivf" + frames);

    int result = 0;
    const auto movie = img::qivf_open(scratch / "x.qivf", result);
    ASSERT_EQ(result, 0);
    EXPECT_EQ(img::qivf_get_header(*movie).frame_count, 32u);
    img::qivf_frame frame;
    EXPECT_EQ(img::qivf_read_frame(*movie, 31, frame), 0);
    expect_near(picture_of(frame), picture_by_walker(scratch, scratch / "x.qivf", 31), 0);
    EXPECT_THAT(frame.attributes, ElementsAre("source_frame=31"));
    std::vector<unsigned char> sound;
    EXPECT_EQ(img::qivf_read_audio(*movie, 30, sound), 0);
    // Nine bytes that each hold the frame's number, 30. Braces in place of the parentheses would
    // make a vector of the two values 9 and 30.
    EXPECT_EQ(sound, std::vector<unsigned char>(9, 30));
}

TEST(qivf, a_frame_of_another_size_is_left_out)
{
    const scratch_folder scratch;
    const img::qivf_header header = small_header();
    int result = 0;
    const auto writer = img::qivf_create(scratch / "x.qivf", header, {}, result);
    ASSERT_EQ(result, 0);
    const img::qivf_frame right = drawn_frame(header, 0);
    const img::qivf_frame wide = drawn_frame(small_header(71, 65), 0);
    const img::qivf_frame high = drawn_frame(small_header(70, 66), 0);
    const img::qivf_write_item items[] = {{&right, {}}, {&high, {}}, {&wide, {}}, {&right, {}}};
    // The high frame stands before the wide one in the list, and the first failure is the one
    // returned; the good frame after them is still written.
    EXPECT_EQ(img::qivf_write_frames(*writer, items), img::qivf_bad_height);
    EXPECT_EQ(img::qivf_finish(*writer), 0);
    const std::string walked = walk(scratch, scratch / "x.qivf");
    // The refused frames keep their entries, without tiles, so the last picture is still frame 3.
    EXPECT_THAT(
        walked,
        HasSubstr(
            "frame 0 tiles 10 sound 0\nframe 1 tiles 0 sound 0\nframe 2 tiles 0 sound 0\nframe 3 tiles 10"));
}

TEST(qivf, header_rules_in_their_order)
{
    // Each row spoils one valid header and names the code expected for it. The rows for 22 to 24
    // fill in the sound fields one after another, so that the check gets as far as the next
    // missing one. The row for 0 sets audio_bits with has_audio off, where it doesn't matter.
    const struct {
        int code;
        void (*spoil)(img::qivf_header&);
    } rows[] = {
        {10, [](auto& h) { h.magic[0] = 'X'; }},
        {11, [](auto& h) { h.version = 2; }},
        {12, [](auto& h) { h.reserved = 1; }},
        {13, [](auto& h) { h.width = 0; }},
        {14, [](auto& h) { h.height = 0; }},
        {14, [](auto& h) { h.height = 1u << 30; }}, // no memory holds it
        {15, [](auto& h) { h.tile_width = h.width + 1; }},
        {16, [](auto& h) { h.tile_height = 0; }},
        {17, [](auto& h) { h.field_mode = 2; }},
        {18, [](auto& h) { h.layout = 0; }},
        {19, [](auto& h) { h.quality = 101; }},
        {20, [](auto& h) { h.entropy = 3; }},
        {21, [](auto& h) { h.has_audio = 2; }},
        {22, [](auto& h) { h.has_audio = 1; }},
        {23, [](auto& h) { h.has_audio = 1, h.audio_rate = 48000; }},
        {24, [](auto& h) { h.has_audio = 1, h.audio_rate = 48000, h.audio_bits = 16; }},
        {0, [](auto& h) { h.audio_bits = 8; }},
        {25, [](auto& h) { h.rate_den = 0; }},
        {26, [](auto& h) { h.second_num = 0; }},
        {27, [](auto& h) { h.flag = 2; }},
    };
    for (const auto& row : rows) {
        img::qivf_header header = small_header();
        row.spoil(header);
        EXPECT_EQ(img::qivf_check_header(header), row.code);
    }
}

// A movie's bytes with some of them replaced.
class damaged_movie : public testing::Test
{
  protected:
    void SetUp() override
    {
        write_movie(scratch / "x.qivf", small_header(), 2);
        bytes = scratch.read("x.qivf");
        // The header follows its 8-byte record head, so offset 16 is byte 8 of the header, where
        // the writer keeps the place of the first index block.
        index = at<std::uint64_t>(16);
        // Past the block's 8-byte head and its 8-byte link lies entry 0, which begins with the
        // offset of its frame record.
        frame = at<std::uint64_t>(index + 16);
    }
    template <class T>
    T at(std::size_t offset) const
    {
        return img::load_little<T>(bytes.data() + offset);
    }
    // Overwrites as many bytes as T has: a plain int changes a 4-byte field such as a record's
    // kind or length, while file offsets need put<std::uint64_t>.
    template <class T>
    void put(std::size_t offset, T value)
    {
        std::memcpy(bytes.data() + offset, &value, sizeof value);
    }
    int open()
    {
        int result = 0;
        movie = img::qivf_open(scratch.write("y.qivf", bytes), result);
        return result;
    }
    // Opens the file again each time, so that changes made since the last read count. Only for
    // damage that qivf_open lets pass.
    int read(int number)
    {
        EXPECT_EQ(open(), 0);
        return img::qivf_read_frame(*movie, number, picture);
    }

    scratch_folder scratch;
    std::string bytes;
    std::size_t index = 0; // offset of the record
    std::size_t frame = 0; // of the first frame's record
    std::shared_ptr<const img::qivf_load_context> movie;
    img::qivf_frame picture;
};

TEST_F(damaged_movie, is_refused_with_a_code)
{
    const std::string whole = bytes;
    const auto opens_with = [&](auto spoil) {
        bytes = whole;
        spoil();
        return open();
    };
    EXPECT_EQ(opens_with([&] { bytes.resize(7); }), 28);
    EXPECT_EQ(opens_with([&] { bytes.resize(index + 100); }), 28);
    EXPECT_EQ(opens_with([&] { put(0, 6); }), 29);
    EXPECT_EQ(opens_with([&] { put(4, 191); }), 29);
    EXPECT_EQ(opens_with([&] { put(4, -1); }), 36);
    EXPECT_EQ(opens_with([&] { put<std::uint64_t>(16, 0); }), 30);
    EXPECT_EQ(opens_with([&] { put<std::uint64_t>(16, 200); }), 31);
    EXPECT_EQ(opens_with([&] { put<std::uint64_t>(16, ~0ull); }), 28);
    // A block takes 8 bytes for the link and 16 for each entry: 504 = 8 + 31 * 16 passes, 488
    // leaves 30 entries and is refused, and 505 isn't a whole number of entries.
    EXPECT_EQ(opens_with([&] { put(index + 4, 504); }), 0);
    EXPECT_EQ(opens_with([&] { put(index + 4, 488); }), 31);
    EXPECT_EQ(opens_with([&] { put(index + 4, 505); }), 31);
    EXPECT_EQ(opens_with([&] { put<std::uint64_t>(index + 8, index); }), 31); // leads to itself
    EXPECT_EQ(opens_with([&] { put(200, 99); }), 0);                          // no texts
    int result = 0;
    EXPECT_EQ(img::qivf_open(scratch / "missing.qivf", result), nullptr);
    EXPECT_EQ(result, 6);
}

TEST_F(damaged_movie, keeps_what_can_be_read)
{
    const std::size_t tile = frame + 8; // the frame has no texts
    EXPECT_EQ(read(0), 0);
    const img::byte_plane whole = picture.planes[0];
    // Spoils the start of the first tile's JPEG stream, behind its record head. The rest of the
    // picture is still read: pixel 69 lies in the second tile, columns 48 to 69, and comes out as
    // before.
    std::memset(bytes.data() + tile + 8, 'x', 100);
    EXPECT_EQ(read(0), 34);
    EXPECT_EQ(picture.planes[0][0], 0); // and not the last picture's
    EXPECT_EQ(picture.planes[0][69], whole[69]);
    EXPECT_EQ(img::qivf_read_frame(*movie, 1, picture), 0);

    put(tile, 5);
    EXPECT_EQ(read(0), 33);
    put(tile, 4);
    put(tile + 4, -4);
    EXPECT_EQ(read(0), 36);
    put(tile + 4, 0x7fffffff);
    EXPECT_EQ(read(0), 28);
}

// A pixel for every tile of a large picture would take more memory than the file is worth.
TEST_F(damaged_movie, cannot_ask_for_endless_tiles)
{
    // 20000 by 20000 pixels in tiles of 1 by 1 are 400 million tiles, whose 8-byte record heads
    // alone would fill 3.2 GB. The file is far shorter, so the read ends with the code for a file
    // that was cut.
    put(32, 20000);
    put(36, 20000);
    put(40, 1);
    put(44, 1);
    EXPECT_EQ(read(0), 28);
}

TEST_F(damaged_movie, ends_in_a_code_whatever_is_wrong)
{
    const std::string whole = bytes;
    // A fixed seed gives the same damage in each run, so a failure can be repeated.
    std::minstd_rand random(1);
    for (int i = 0; i < 216; i++) {
        bytes = whole;
        // The first 16 rounds cut the file to i sixteenths, from nothing up to 15/16. Later ones
        // change one byte, in odd rounds among the first 400, where the header, the texts and the
        // start of the index lie. Xor with 1 to 255 can't leave the byte as it was.
        if (i < 16)
            bytes.resize(bytes.size() * static_cast<std::size_t>(i) / 16);
        else
            bytes[i % 2 ? random() % 400 : random() % bytes.size()] ^= static_cast<char>(1 + random() % 255);
        if (open() == 0)
            for (int number = 0; number < 3; number++)
                img::qivf_read_frame(*movie, number, picture);
    }
}

TEST(qivf, tiles_of_the_wrong_kind_are_refused)
{
    img::qivf_frame frame = drawn_frame(small_header(), 0);
    const img::byte_plane before = frame.planes[1];
    std::vector<unsigned char> stream;
    img::qivf_encode_tile(frame, {3, 1, 5, 1, 1}, 90, 0, stream); // a single pixel
    const auto reason = [&](const img::qivf_tile& tile) -> std::string {
        try {
            img::qivf_decode_tile(frame, tile, stream);
        } catch (const std::exception& error) {
            return error.what();
        }
        return "";
    };
    EXPECT_EQ(reason({3, 2, 5, 1, 1}), "Invalid compressed tile width");
    EXPECT_EQ(reason({3, 1, 5, 2, 2}), "Invalid compressed tile height");
    const scratch_folder scratch;
    run_tool("convert -size 4x4 xc:gray -colorspace gray " + scratch / "grey.jpg");
    const std::string grey = scratch.read("grey.jpg");
    stream.assign(grey.begin(), grey.end());
    // A grey picture of 4 by 4 passes both checks of size, so it is the number of channels that
    // refuses it.
    EXPECT_EQ(reason({0, 4, 0, 4, 1}), "Invalid compressed number of channels");
    EXPECT_EQ(frame.planes[1], before);
    EXPECT_FALSE(img::qivf_decode_tile_checked(frame, {0, 4, 0, 4, 1}, {}));
}

// Runs alone, where no file may grow beyond some kilobytes.
TEST(qivf, DISABLED_writes_to_a_small_disk)
{
    const scratch_folder scratch;
    const img::qivf_header header = small_header();
    int result = 0;
    const auto writer = img::qivf_create(scratch / "x.qivf", header, {}, result);
    ASSERT_EQ(result, 0);
    const img::qivf_frame frame = drawn_frame(header, 0);
    int written = 0;
    while (result == 0 && written < 1000) {
        result = img::qivf_write_frames(*writer, std::array{img::qivf_write_item{&frame, {}}});
        written += result == 0;
    }
    EXPECT_EQ(result, img::qivf_system_error);
    EXPECT_EQ(img::qivf_finish(*writer), result);
    const auto movie = img::qivf_open(scratch / "x.qivf", result);
    ASSERT_EQ(result, 0);
    EXPECT_GT(written, 0);
    // Only the frames whose calls succeeded are expected, and the last of them must still be
    // readable.
    EXPECT_EQ(img::qivf_get_header(*movie).frame_count, static_cast<std::uint32_t>(written));
    img::qivf_frame read;
    EXPECT_EQ(img::qivf_read_frame(*movie, written - 1, read), 0);
}

TEST(qivf, a_full_disk_is_no_success)
{
    // Going beyond the limit normally kills a process with SIGXFSZ. The signal is ignored here,
    // which the started program inherits, so the write fails with an error code instead.
    run_tool("trap '' XFSZ; ulimit -f 64; '" + platform::program_path() +
             "' --gtest_also_run_disabled_tests --gtest_filter=*small_disk");
    int result = 0;
    // /dev/full can be opened, but writes to it fail for lack of space. The folder further down
    // doesn't exist, so there the opening itself fails, with another code.
    EXPECT_EQ(img::qivf_create("/dev/full", small_header(), {}, result), nullptr);
    EXPECT_EQ(result, 8);
    EXPECT_EQ(img::qivf_create("/no/such/folder/x.qivf", small_header(), {}, result), nullptr);
    EXPECT_EQ(result, 6);
}

} // namespace
