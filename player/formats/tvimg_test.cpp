/*
 * Tests the format mostly with files put together in memory: small helpers build blocks as
 * strings, the fixture writes them behind a file header and loads the result. One test instead
 * loads a sample made by a script and compares its layers, planes and texts. The others cover how
 * components spread over planes, which blocks are skipped, texts of unusual form and the message
 * for each kind of broken file.
 */
#include "player/base/exceptions.h"
#include "player/formats/format.h"
#include "player/formats/samples/samples.h"
#include "player/formats/tvimg_file.h"
#include "player/image/tables.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// The fields start at byte 8 of the header. Filling them up to 8 makes it 8 + 8 * 4 = 40 bytes,
// and the size counts header and payload together.
std::string block(std::uint32_t type, std::vector<std::uint32_t> fields, std::string_view payload = {})
{
    img::file_bytes bytes;
    bytes.little<std::uint32_t>(type);
    bytes.little<std::uint32_t>(static_cast<std::uint32_t>(40 + payload.size()));
    fields.resize(8);
    for (const std::uint32_t field : fields)
        bytes.little<std::uint32_t>(field);
    bytes.text(payload);
    return {bytes.begin(), bytes.end()};
}

struct channel {
    std::uint32_t id, data, role;
};
std::string channel_list(std::vector<channel> channels)
{
    img::file_bytes entries;
    for (const channel& c : channels) {
        // Four numbers and 64 bytes of name make the 80 bytes that the list's second field
        // announces.
        for (const std::uint32_t field : {c.id, c.data, c.role, 0u})
            entries.little<std::uint32_t>(field);
        entries.text(std::string(64, 'n')); // a name without an end
    }
    return block(262, {static_cast<std::uint32_t>(channels.size()), 80},
                 {reinterpret_cast<char*>(entries.data()), entries.size()});
}

// A single row at the top left corner. The number of components follows from the type, not from
// the values, so a test can make the two disagree.
std::string pixels(std::uint32_t type, std::uint32_t id, std::vector<float> values, std::uint32_t width = 1)
{
    return block(type, {0, 0, 0, width, 1, 0, 0, id},
                 {reinterpret_cast<char*>(values.data()), values.size() * 4});
}

// 32 bytes in all. The zeros leave the compression bit unset, so the pixels in these files are
// plain.
const std::string file_header = "PMTV" + std::string(28, '\0');
const std::string one_pixel = block(256, {1, 1});
const std::string end = block(263, {});

class tvimg : public testing::Test
{
  protected:
    img::image load(const std::string& blocks, const img::layer& which = {})
    {
        img::image picture;
        img::load_image(picture, scratch.write("x.tvimg", file_header + blocks), {}, which);
        return picture;
    }
    // An empty text means that the file loaded, which the table of errors uses for a file that is
    // fine.
    std::string load_error(const std::string& blocks)
    {
        try {
            load(blocks);
        } catch (const io::exception& error) {
            return error.message();
        }
        return "";
    }
    // The first pixel of each plane that has a name, in the order of the planes. It reads halves
    // and so suits only pictures of 16 bits.
    static std::vector<float> values(const img::image& picture)
    {
        std::vector<float> found;
        for (std::size_t plane = 0; plane < 8; plane++)
            if (picture.names[plane])
                found.push_back(
                    img::half_to_float(img::load_little<std::uint16_t>(picture.planes[plane].data())));
        return found;
    }

    const scratch_folder scratch;
};

TEST_F(tvimg, layers_and_what_the_renderer_knows)
{
    const samples::workshop shop;
    ASSERT_TRUE(shop.run("python3 $SAMPLES/tvimg.py --pack rgba.pam x.tvimg"));
    const std::vector<img::layer> layers = img::read_layers(shop / "x.tvimg");
    // The order is that of the file's channel list, not of the ids or roles.
    EXPECT_THAT(layers, ElementsAre(img::layer{1, 11, "main"}, img::layer{1, 13, "inverted"},
                                    img::layer{1, 12, "alpha"}, img::layer{1, 14, "depth"}));

    img::image picture;
    img::load_image(picture, shop / "x.tvimg");
    EXPECT_EQ(std::string(picture.names.data(), 5), "BGRAZ");
    // A half takes 2 bytes and a row 61 of them, so this is the first pixel of row 42, the last of
    // 43.
    EXPECT_EQ(img::half_to_float(img::load_little<std::uint16_t>(picture.planes[4].data() + 2 * 61 * 42)),
              42);
    const std::map<std::string, std::string> expected = {
        {"resolution", "61 43"},
        {"framenumber", "42"},
        {"camera_info/transform",
         "[  [ 0.000000 1.000000 2.000000 3.000000 ]  [ 4.000000 5.000000 6.000000 7.000000 ]"
         "  [ 8.000000 9.000000 10.000000 11.000000 ]  [ 12.000000 13.000000 14.000000 15.000000 ]]"},
        {"camera_info/projection", "1"},
        {"camera_info/aperture", "0.000000"},
        {"camera_info/fov", "1.000000"},
        {"camera_info/targetDistance", "2.000000"},
        {"camera_info/nearRange", "3.000000"},
        {"camera_info/farRange", "4.000000"},
        {"camera_info/nearClip", "5.000000"},
        {"camera_info/farClip", "6.000000"},
        {"camera_info/focalLength", "7.000000"},
        {"camera_info/fNumber", "8.000000"},
        {"render_time", "1h 2m 3.4s"},
        {"scene_name", "scene"},
        {"project_path", "/project"},
        {"stamp", "a stamp"},
        {"note", "a note"},
        {"tavro_info/version", "5.1"},
        {"tavro_info/threads", "8"},
        {"artist", "me"},
        {"shot", "12"},
    };
    EXPECT_EQ(picture.metadata, expected);

    img::image inverted;
    // A chosen layer turns off the choice by role, so the file's alpha channel does not come
    // along.
    img::load_image(inverted, shop / "x.tvimg", {}, layers[1]);
    EXPECT_EQ(inverted.names[3], 0);
    const auto red = [](const img::image& p) {
        return img::half_to_float(img::load_little<std::uint16_t>(p.planes[2].data()));
    };
    // The tolerance leaves room for the rounding to halves.
    EXPECT_NEAR(red(inverted), 1 - red(picture), 0.001);
}

TEST_F(tvimg, components_of_a_channel)
{
    // Channel 7 brings its own alpha, which creates that plane without an alpha channel in the
    // list. Each file below has one block of pixels and no end block, so the planes it does not
    // fill stay 0.
    const std::string list = one_pixel + channel_list({{7, 6, 126}, {8, 1, 117}});
    // Blue, green, red, alpha, depth.
    EXPECT_THAT(values(load(list + pixels(260, 7, {5}))), ElementsAre(5, 5, 5, 0, 0));
    EXPECT_THAT(values(load(list + pixels(259, 7, {5, 6}))), ElementsAre(5, 6, 5, 0, 0));
    EXPECT_THAT(values(load(list + pixels(258, 7, {5, 6, 7}))), ElementsAre(7, 6, 5, 0, 0));
    EXPECT_THAT(values(load(list + pixels(270, 7, {5, 6, 7, 8}))), ElementsAre(7, 6, 5, 8, 0));
    EXPECT_THAT(values(load(list + pixels(260, 8, {1}))), ElementsAre(0, 0, 0, 0, 1));
    // Depth is one plane, so components are weighed together: (1 + 2) / 2 = 1.5, then (1 + 2 * 2 +
    // 3) / 4 = 2 and (1 + 1) / 8 = 0.25.
    EXPECT_THAT(values(load(list + pixels(259, 8, {1, 2}))), ElementsAre(0, 0, 0, 0, 1.5));
    EXPECT_THAT(values(load(list + pixels(258, 8, {1, 2, 3}))), ElementsAre(0, 0, 0, 0, 2));
    EXPECT_THAT(values(load(list + pixels(270, 8, {1, 0, 0, 1}))), ElementsAre(0, 0, 0, 0, 0.25));
}

TEST_F(tvimg, blocks_that_do_not_fit_the_image_are_skipped)
{
    const std::string floats = one_pixel + channel_list({{7, 1, 126}}) + pixels(258, 7, {5, 6, 7});
    // Four bytes are the right size for one packed pixel, so the block passes the checks and is
    // skipped only for its kind.
    EXPECT_THAT(values(load(floats + block(261, {0, 0, 0, 1, 1, 0, 0, 7}, "abcd"))), ElementsAre(7, 6, 5));
    // The image was told to have 8 bits only after its texts.
    const img::image bytes =
        load(one_pixel + block(268, {}, "stamp") + channel_list({{7, 4, 126}, {8, 1, 125}}) +
             pixels(258, 7, {5, 6, 7}) + pixels(260, 8, {1}));
    // The packed main channel makes the picture 8-bit. The float colours are then skipped, which
    // leaves plane 0 cleared, and the float alpha gets no plane.
    EXPECT_EQ(bytes.bits[0], 8);
    EXPECT_EQ(bytes.names[3], 0);
    EXPECT_EQ(bytes.planes[0][0], 0);
    // Shows that the text read before the channel list outlives the second start of the picture.
    EXPECT_EQ(bytes.metadata.at("stamp"), "stamp");
}

TEST_F(tvimg, texts_of_odd_form)
{
    const std::string camera(104, '\0');
    const auto info =
        load(one_pixel + block(264, {}, camera + "more") + // longer than a camera
             block(275, {}, std::string_view("a\0b\0key", 7)) + block(279, {}, "a=b=c;no pair;d="))
            .metadata;
    EXPECT_EQ(info.at("tavro_info/a"), "b");
    // The given length of 7 keeps the zero bytes in the text and leaves the last key without an
    // end or a value.
    EXPECT_EQ(info.count("tavro_info/key"), 0u);
    EXPECT_EQ(info.at("a"), "b=c");
    EXPECT_EQ(info.at("d"), "");
    EXPECT_EQ(info.count("no pair"), 0u);
}

TEST_F(tvimg, refuses_with_the_reason)
{
    const std::string list = channel_list({{7, 1, 126}});
    std::string short_block = block(268, {}, "");
    // Byte 4 is the lowest of the block's size, so 40 becomes 39, one less than the header alone.
    short_block[4] = 39;
    std::string odd_entries = list;
    // Byte 12 is the lowest of the entry size, which must be 80.
    odd_entries[12] = 81;
    std::string endless_list = list;
    // The count becomes 4294967295, far more entries than the payload holds, and has to be refused
    // before a list of that length is made.
    std::memset(&endless_list[8], 0xff, 4);
    // Each row has one defect, and its message shows which check caught it. The render blocks, for
    // example, hold only the 4 bytes of time but announce a folder of 1 byte or of the largest
    // size.
    const struct {
        std::string blocks;
        const char* message;
    } rows[] = {
        {one_pixel + list, ""}, // no end block
        {one_pixel.substr(0, 39), "Unexpected end of file"},
        {end, "Invalid resolution"},
        {block(256, {0, 1}), "Invalid resolution"},
        {block(256, {0x7fffffff, 0x7fffffff}), "Invalid image size"},
        {list + one_pixel, "Invalid tag order"},
        {one_pixel + odd_entries, "Unrecognized channel information"},
        {one_pixel + endless_list, "Unrecognized channel information"},
        {pixels(258, 7, {1, 2, 3}), "Invalid image data position"},
        {one_pixel + list + pixels(258, 7, {1, 2, 3, 4, 5, 6}, 2), "Invalid image data position"},
        {one_pixel + list + pixels(258, 7, {1, 2}), "Invalid image data size"},
        {one_pixel + short_block, "Invalid block size"},
        {one_pixel + block(267, {0, 1}, "time"), "Invalid render information"},
        {one_pixel + block(267, {0, 0xffffffff}, "time"), "Invalid render information"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(load_error(row.blocks), row.message);
    img::image picture;
    // 40 bytes are more than the file header needs, so it is the signature that fails and not the
    // length.
    EXPECT_THROW(img::load_image(picture, scratch.write("y.tvimg", std::string(40, 'x'))),
                 io::invalid_signature);
}

} // namespace
