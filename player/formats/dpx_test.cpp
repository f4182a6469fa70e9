#include "player/formats/film_codes.h"
#include "player/formats/format_testing.h"
#include "player/formats/image_file.h"

#include "player/image/color_encoding.h"
#include "player/image/tables.h"
#include "player/image/transfer.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// The upper 8 bits of every value, whatever planes hold them.
img::image to_bytes(const img::image& picture)
{
    if (picture.bits[0] == 8) return picture;
    img::image bytes = img::construct_image("BGR", 8, picture.width, picture.height);
    for (std::size_t i = 0; i < picture.pixel_count(); i++) {
        const void* at = picture.planes[0].data() + 4 * i;
        const std::uint32_t word =
            picture.names[0] == 'U' ? img::load_big<std::uint32_t>(at) : img::load_little<std::uint32_t>(at);
        for (std::size_t plane = 0; plane < 3; plane++)
            bytes.planes[plane][i] = static_cast<std::uint8_t>(word >> (4 + 10 * plane));
    }
    return bytes;
}

TEST(dpx_read, files_of_other_programs)
{
    const scratch_folder scratch;
    const std::string in = scratch / "in.png ";
    const std::string to = scratch / "";
    run_tool("oiiotool" + drawn_picture(37, 23, 3) + "-d uint16 -o " + in);
    run_tool("oiiotool " + in + "-d uint8 -o " + to + "a8B.dpx --attrib oiio:Endian little -d uint10 -o " +
             to + "a10u.dpx --attrib oiio:Endian big -o " + to + "b10U.dpx -d uint16 -o " + to +
             "a16u.dpx --attrib dpx:Packing Packed -d uint12 -o " + to + "a12u.dpx");
    run_tool("convert " + in + "-depth 12 -write " + to + "b12u.dpx -depth 8 " + to + "b8B.dpx");
    // Rows without padding in 8 bits, and with padding in 12.
    run_tool("ffmpeg -v error -i " + in + "-pix_fmt rgb24 " + to + "c8B.dpx -pix_fmt gbrp12le " + to +
             "c12u.dpx");
    const img::image expected = read_with_oiiotool(scratch, scratch / "in.png");
    for (const char* name : {"a8B", "a10u", "b10U", "a16u", "a12u", "b8B", "b12u", "c8B", "c12u"}) {
        SCOPED_TRACE(name);
        img::image picture;
        img::load_image(picture, to + name + ".dpx");
        EXPECT_EQ(picture.names[0], *(name + std::strlen(name) - 1));
        expect_near(to_bytes(picture), expected, 1);
    }
}

TEST(dpx_read, files_with_alpha)
{
    const scratch_folder scratch;
    const std::string to = scratch / "";
    run_tool("oiiotool" + drawn_picture(37, 23, 4) + "-d uint8 -o " + to + "8.dpx -d uint10 -o " + to +
             "10.dpx -d uint16 -o " + to + "16.dpx --attrib dpx:Packing Packed -d uint12 -o " + to +
             "12.dpx");
    const img::image expected = read_with_oiiotool(scratch, scratch / "8.dpx", true);
    img::image picture;
    img::load_image(picture, scratch / "8.dpx");
    expect_near(picture, expected, 0);
    for (const char* name : {"10", "12", "16"}) {
        SCOPED_TRACE(name);
        img::load_image(picture, to + name + ".dpx");
        EXPECT_EQ(picture.names[0], 'u');
        picture = to_bytes(picture);
        for (std::size_t plane = 0; plane < 3; plane++)
            for (std::size_t i = 0; i < picture.pixel_count(); i++)
                ASSERT_NEAR(picture.planes[plane][i], expected.planes[plane][i], 1) << plane << " " << i;
    }
}

// A change to the bytes of a file, numbers with their low byte first.
struct patch {
    std::size_t offset;
    std::string bytes;
};

std::string number(std::uint32_t value)
{
    return {reinterpret_cast<const char*>(&value), 4};
}

std::string real(float value)
{
    return number(std::bit_cast<std::uint32_t>(value));
}

std::string patched(std::string file, const std::vector<patch>& patches)
{
    for (const patch& p : patches)
        file.replace(p.offset, p.bytes.size(), p.bytes);
    return file;
}

// 4 x 3 pixels, the codes of which count up from 1.
std::string small_dpx()
{
    scratch_folder scratch;
    img::save_image(img::construct_image("BGR", 8, 4, 3), scratch / "frame.dpx");
    std::string file = scratch.read("frame.dpx");
    for (std::uint32_t i = 0; i < 12; i++)
        file.replace(2048 + 4 * i, 4, number((3 * i + 1) << 22 | (3 * i + 2) << 12 | (3 * i + 3) << 2));
    return file;
}

std::string small_cineon()
{
    std::string file = std::string(2048, '\0') + small_dpx().substr(2048);
    std::vector<patch> patches = {{0, "\xd7\x5f\x2a\x80"}, {4, number(2048)}, {193, "\3"}, {681, "\5"}};
    for (const std::size_t channel : {0, 28, 56})
        patches.insert(patches.end(),
                       {{198 + channel, "\x0a"}, {200 + channel, number(4)}, {204 + channel, number(3)}});
    return patched(file, patches);
}

img::image load(const std::string& file, const char* name = "frame.dpx")
{
    scratch_folder scratch;
    img::image picture;
    img::load_image(picture, scratch.write(name, file));
    return picture;
}

std::uint32_t red_code(const img::image& picture, int x, int y)
{
    return img::load_little<std::uint32_t>(picture.planes[0].data() + 4 * (4 * y + x)) >> 22;
}

std::string error_of(const std::string& file)
{
    try {
        load(file);
    } catch (const io::exception& e) {
        return e.message();
    }
    return "";
}

TEST(dpx_read, header_attributes)
{
    const img::image picture = load(patched(small_dpx(), {{36, "100%s\xff"},
                                                          {160, "\xff"},
                                                          {770, "\xff\xff"},
                                                          {801, "\2\2"},
                                                          {812, number(0xffffffff)},
                                                          {1628, number(1001)},
                                                          {1636, real(1.5f)},
                                                          {1664, "0119331234561234"},
                                                          {1712, number(86)},
                                                          {1724, real(23.976f)},
                                                          {1920, number(0x01020304)},
                                                          {1928, "\1\xff"},
                                                          {1944, real(0.25f)}}));
    const auto text = [&](const char* key) {
        const auto found = picture.metadata.find(key);
        return found == picture.metadata.end() ? "none" : found->second;
    };
    EXPECT_EQ(text("dpx_version"), "V2.0");
    EXPECT_EQ(text("image_filename").substr(0, 6), "100%s\xff");
    EXPECT_EQ(text("creator"), "none");
    EXPECT_EQ(text("image_elements"), "none");
    EXPECT_EQ(text("image_width"), "4");
    EXPECT_EQ(text("e0_transfer_characteristic"), "2 (linear)");
    EXPECT_EQ(text("e0_colorimetric_specification"), "2 (not applicable)");
    EXPECT_EQ(text("e0_line_padding"), "none");
    EXPECT_EQ(text("pixel_aspect_x"), "1001");
    EXPECT_EQ(text("scanned_size_x"), "1.500000");
    EXPECT_EQ(text("scanned_size_y"), "none");
    EXPECT_EQ(text("frame_position"), "86");
    EXPECT_EQ(text("smpte_time_code"), "01:02:03:04");
    EXPECT_EQ(text("smpte_user_bits"), "none");
    EXPECT_EQ(text("tv_interlaced"), "1");
    EXPECT_EQ(text("tv_field_number"), "none");
    EXPECT_EQ(text("tv_time_offset"), "0.250000");

    EXPECT_EQ(picture.keycode, img::make_keycode(1, 19, 123456, 1234, 33, 4, 64));
    EXPECT_EQ(picture.frame, 86);
    EXPECT_EQ(picture.rate_num, 2398);
    EXPECT_EQ(picture.rate_den, 100);
    EXPECT_EQ(picture.timecode.time, 0x01020304u);
    EXPECT_EQ(picture.attributes[0], 2);
}

TEST(dpx_read, odd_headers)
{
    const auto with = [](std::vector<patch> patches) { return load(patched(small_dpx(), patches)); };
    EXPECT_EQ(red_code(with({}), 1, 0), 4u);
    EXPECT_EQ(red_code(with({{768, "\2"}}), 1, 0), 28u) << "bottom row first";
    EXPECT_EQ(red_code(with({{768, "\1"}}), 1, 0), 4u);
    EXPECT_EQ(red_code(with({{768, "\xff\xff"}}), 1, 0), 4u) << "undefined";
    EXPECT_EQ(red_code(with({{812, number(4)}}), 0, 1), 16u) << "padded lines";
    EXPECT_EQ(red_code(with({{812, number(0xffffffff)}}), 0, 1), 13u);
    EXPECT_EQ(red_code(with({{808, number(0)}, {4, number(2052)}}), 0, 0), 4u) << "offset in the file header";

    EXPECT_EQ(with({{28, number(0)}, {1724, real(24)}}).rate_num, 0) << "no industry header";
    EXPECT_EQ(with({{1940, real(25)}}).rate_num, 2500) << "television rate";
    EXPECT_EQ(with({{1724, real(NAN)}, {1940, real(1e30f)}}).rate_num, 0);
    EXPECT_EQ(with({{28, number(384)}, {24, number(0xfffffff0)}}).frame, -1);
}

TEST(dpx_read, truncated_files_are_black_at_the_end)
{
    scratch_folder scratch;
    const std::string path = scratch.write("frame.dpx", small_dpx().substr(0, 2048 + 20));
    img::image picture = img::construct_image("u", 32, 4, 3);
    img::fill_plane(picture.planes[0], 77);
    img::load_image(picture, path);
    EXPECT_EQ(red_code(picture, 0, 1), 13u);
    for (std::size_t i = 20; i < 48; i++)
        EXPECT_EQ(picture.planes[0][i], 0) << i;
}

TEST(dpx_read, cineon)
{
    const img::image picture = load(patched(small_cineon(), {{684, number(0xffffffff)},
                                                             {1026, "\x21"},
                                                             {1028, number(123456)},
                                                             {1032, number(12)},
                                                             {1068, number(99)}}),
                                    "frame.cin");
    EXPECT_EQ(picture.names[0], 'u');
    EXPECT_EQ(red_code(picture, 1, 2), 28u);
    EXPECT_EQ(picture.keycode, img::make_keycode(0, 0, 123456, 12, 33, 4, 64));
    EXPECT_EQ(picture.frame, 99);
}

TEST(dpx_read, errors)
{
    const struct {
        std::vector<patch> patches;
        const char* message;
    } dpx_cases[] = {
        {{{0, "XPDX"}}, "Invalid signature"},
        {{{800, "\6"}}, "Unsupported descriptor"},
        {{{803, "\1"}}, "Unsupported bit depth"},
        {{{804, std::string(2, '\0')}}, "Unsupported packing type for 10 bit image"},
        {{{803, "\x0c"}, {804, "\2"}}, "Unsupported packing type for 12 bit image"},
        {{{806, "\1"}}, "Unsupported encoding"},
        {{{808, number(9999)}}, "Invalid offset"},
        {{{772, number(0)}}, "Invalid image size"},
        {{{772, number(0x80000000)}}, "Invalid image size"},
        {{{772, number(20000)}, {776, number(20000)}}, "The file is too short for its image size"},
    };
    for (const auto& c : dpx_cases)
        EXPECT_EQ(error_of(patched(small_dpx(), c.patches)), c.message);
    const struct {
        patch change;
        const char* message;
    } cineon_cases[] = {
        {{193, "\4"}, "Unsupported number of channels"}, {{226, "\x08"}, "Unsupported bit depth"},
        {{260, number(9)}, "Unsupported variant"},       {{680, "\1"}, "Unsupported interleave type"},
        {{681, "\2"}, "Unsupported packing type"},
    };
    for (const auto& c : cineon_cases)
        EXPECT_EQ(error_of(patched(small_cineon(), {c.change})), c.message);
    EXPECT_EQ(error_of(""), "Unexpected end of file");
}

TEST(dpx_write, codes_and_attributes_survive_ten_generations)
{
    img::image_fp ramp = img::construct_image_fp(1024, 1, false);
    ramp.rate_num = 25;
    ramp.rate_den = 1;
    ramp.frame = 12;
    ramp.timecode = img::make_timecode(0x10203004, 0x12345678);
    ramp.keycode = img::make_keycode(1, 19, 123456, 1234, 110, 3, 20);
    for (int code = 0; code < 1024; code++)
        for (std::size_t plane = 0; plane < 3; plane++)
            ramp.planes[plane][code] = static_cast<float>(img::cineon_code_to_linear(code));

    scratch_folder scratch;
    const std::string path = scratch / "frame.cin";
    const img::format& dpx = *img::find_format(path);
    for (int generation = 0; generation < 10; generation++) {
        for (auto& plane : ramp.planes) // through a file of half floats, cut off as readers do it
            for (float& value : plane)
                value = img::half_to_float_table[img::float_table_index(value)];
        img::save_image_fp(ramp, path);
        img::image picture;
        dpx.load_fp(ramp, path, {}, img::transfer(), false, &picture);
        ASSERT_EQ(picture.names[0], 'u');
        for (std::uint32_t code = 0; code < 1024; code++)
            ASSERT_EQ(img::load_little<std::uint32_t>(picture.planes[0].data() + 4 * code),
                      code << 22 | code << 12 | code << 2);
        EXPECT_EQ(picture.rate_num, 2500);
        EXPECT_EQ(picture.frame, 12);
        EXPECT_EQ(picture.timecode.user_bits, 0x12345678u);
        EXPECT_EQ(picture.keycode, img::make_keycode(1, 19, 123456, 1234, 99, 4, 64));
    }
    const std::string file = scratch.read("frame.cin");
    EXPECT_EQ(file.size(), 6144u);
    EXPECT_EQ(file.substr(0, 12), std::string("XPDS\0\x08\0\0V2.0", 12));
}

TEST(dpx_write, bytes)
{
    scratch_folder scratch;
    img::image grey = img::construct_image("L", 8, 2, 1);
    grey.planes[0][1] = 255;
    img::save_image(grey, scratch / "frame.dpx");
    const std::string file = scratch.read("frame.dpx");
    EXPECT_EQ(file.substr(2048),
              number(95 << 22 | 95 << 12 | 95 << 2) + number(685u << 22 | 685 << 12 | 685 << 2));
    EXPECT_EQ(file.substr(1664, 16), std::string(16, '\xff')); // no keycode
    EXPECT_EQ(file.substr(1724, 4), std::string(4, '\xff'));   // no rate
    EXPECT_THROW(img::save_image({}, scratch / "frame.dpx"), io::invalid_format);
    EXPECT_EQ(scratch.read("frame.dpx"), file);
}

TEST(film_coder, agrees_with_the_logarithm)
{
    const img::film_coder coder;
    for (std::uint64_t bits = 0; bits < 0x100000000; bits += 9973) {
        const float value = std::bit_cast<float>(static_cast<std::uint32_t>(bits));
        if (value < 0 && value > -1e-10f) continue; // what the logarithm doesn't see
        ASSERT_EQ(coder(value), img::linear_to_cineon_code(value)) << value;
    }
    for (const int code : {0, 1, 94, 95, 685, 1022, 1023})
        EXPECT_EQ(coder(static_cast<float>(img::cineon_code_to_linear(code))), code);
}

} // namespace
