#include "player/formats/exr_attributes.h"
#include "player/formats/format_testing.h"
#include "player/formats/half_rows.h"
#include "player/image/tables.h"

#include "player/base/exceptions.h"

#include <OpenEXR/ImfChannelList.h>
#include <OpenEXR/ImfFloatVectorAttribute.h>
#include <OpenEXR/ImfFrameBuffer.h>
#include <OpenEXR/ImfHeader.h>
#include <OpenEXR/ImfInputFile.h>
#include <OpenEXR/ImfMultiPartOutputFile.h>
#include <OpenEXR/ImfOutputFile.h>
#include <OpenEXR/ImfOutputPart.h>
#include <OpenEXR/ImfPartType.h>
#include <OpenEXR/ImfPreviewImageAttribute.h>
#include <OpenEXR/ImfRgbaFile.h>
#include <OpenEXR/ImfStandardAttributes.h>
#include <OpenEXR/ImfTiledOutputFile.h>
#include <gtest/gtest.h>

#include <cmath>

namespace {

using Imath::Box2i;
using Imath::V2i;

// A value for every pixel of every channel that halves and 24-bit floats hold exactly.
float sample(const std::string& channel, int x, int y)
{
    return static_cast<float>((x * 7 + y * 31 + channel.back() * 13) % 1024) / 64 - 4;
}

struct channel {
    std::string name;
    Imf::PixelType type = Imf::HALF;
    int sampling = 1;
};

struct part {
    std::vector<channel> channels;
    Box2i display{V2i(0, 0), V2i(37, 41)};
    Box2i data{V2i(0, 0), V2i(37, 41)};
    Imf::Compression compression = Imf::ZIP_COMPRESSION;
    std::string name = "";
    bool tiled = false;
};

Imf::Header header_of(const part& p)
{
    Imf::Header header(p.display, p.data);
    header.compression() = p.compression;
    for (const channel& c : p.channels)
        header.channels().insert(c.name, Imf::Channel(c.type, c.sampling, c.sampling));
    if (!p.name.empty()) header.setName(p.name);
    header.setType(p.tiled ? Imf::TILEDIMAGE : Imf::SCANLINEIMAGE);
    if (p.tiled) header.setTileDescription(Imf::TileDescription(16, 16));
    return header;
}

// Writes with the OpenEXR library: floats that it converts, or whole numbers x + 100 y.
template <class Writer>
void write_pixels(Writer& writer, const part& p, auto write)
{
    const int width = p.data.max.x - p.data.min.x + 1;
    std::vector<std::vector<std::uint32_t>> samples;
    Imf::FrameBuffer source;
    for (const channel& c : p.channels) {
        std::vector<std::uint32_t>& values = samples.emplace_back();
        for (int y = p.data.min.y; y <= p.data.max.y; y += c.sampling)
            for (int x = p.data.min.x; x <= p.data.max.x; x += c.sampling)
                values.push_back(c.type == Imf::UINT ? static_cast<std::uint32_t>(x + 100 * y)
                                                     : std::bit_cast<std::uint32_t>(sample(c.name, x, y)));
        if (c.type == Imf::HALF)
            for (std::uint32_t& value : values)
                value = img::nearest_half(std::bit_cast<float>(value));
        const int columns = (width + c.sampling - 1) / c.sampling;
        source.insert(c.name,
                      Imf::Slice::Make(c.type, values.data(), V2i(p.data.min.x, p.data.min.y), width, 1, 4,
                                       static_cast<std::size_t>(columns) * 4, c.sampling, c.sampling));
    }
    writer.setFrameBuffer(source);
    write(writer);
}

void write_exr(const std::string& path, const std::vector<part>& parts)
{
    const auto all_rows = [&](const part& p) {
        return [&](auto& writer) { writer.writePixels(p.data.max.y - p.data.min.y + 1); };
    };
    if (parts.size() == 1 && parts[0].tiled) {
        Imf::TiledOutputFile file(path.c_str(), header_of(parts[0]));
        write_pixels(file, parts[0], [](auto& writer) {
            writer.writeTiles(0, writer.numXTiles() - 1, 0, writer.numYTiles() - 1);
        });
    } else if (parts.size() == 1) {
        Imf::OutputFile file(path.c_str(), header_of(parts[0]));
        write_pixels(file, parts[0], all_rows(parts[0]));
    } else {
        std::vector<Imf::Header> headers;
        for (const part& p : parts)
            headers.push_back(header_of(p));
        Imf::MultiPartOutputFile file(path.c_str(), headers.data(), static_cast<int>(headers.size()));
        for (std::size_t i = 0; i < parts.size(); i++) {
            Imf::OutputPart writer(file, static_cast<int>(i));
            write_pixels(writer, parts[i], all_rows(parts[i]));
        }
    }
}

float pixel(const img::image& image, std::size_t plane, int x, int y)
{
    const auto* halves = reinterpret_cast<const std::uint16_t*>(image.planes[plane].data());
    return img::half_to_float(halves[y * image.width + x]);
}

std::string letters(const img::image& image)
{
    std::string found;
    for (const char name : image.names)
        found += name ? name : '-';
    return found.substr(0, found.find_last_not_of('-') + 1);
}

// A plane shows the channel where the file has pixels and nothing elsewhere.
void expect_channel(const img::image& image, std::size_t plane, const std::string& channel, const part& p)
{
    for (int y = 0; y < image.height; y++) {
        for (int x = 0; x < image.width; x++) {
            const V2i at(x + p.display.min.x, y + p.display.min.y);
            const float expected =
                p.data.intersects(at) && !channel.empty() ? sample(channel, at.x, at.y) : 0;
            ASSERT_EQ(pixel(image, plane, x, y), expected) << channel << " " << x << "," << y;
        }
    }
}

// The frame shown before, whose memory the next one gets.
img::image old_frame(int width, int height)
{
    img::image old = img::construct_image("BGRAZ", 16, width, height);
    for (auto& plane : old.planes)
        img::fill_plane(plane, 0x3c);
    return old;
}

TEST(exr_read, pixels)
{
    const Box2i display(V2i(10, 20), V2i(46, 60));
    const std::vector<channel> rgb = {{"R"}, {"G"}, {"B"}};
    const std::vector<channel> rgbaz = {{"R"}, {"G"}, {"B"}, {"A"}, {"Z", Imf::FLOAT}, {"id.R", Imf::UINT}};
    const std::vector<channel> floats = {{"R", Imf::FLOAT}, {"G", Imf::FLOAT}, {"B", Imf::FLOAT}};
    const part cases[] = {
        {rgb, display, display, Imf::NO_COMPRESSION},
        {rgb, display, display, Imf::RLE_COMPRESSION},
        {rgb, display, display, Imf::ZIPS_COMPRESSION},
        {rgb, display, display, Imf::ZIP_COMPRESSION},
        {rgb, display, display, Imf::PIZ_COMPRESSION},
        {rgb, display, display, Imf::PXR24_COMPRESSION},
        {rgb, display, display, Imf::ZIP_COMPRESSION, "", true},
        {rgbaz, display, display},
        {floats, display, display},
        {floats, display, display, Imf::PIZ_COMPRESSION},
        {{{"R"}, {"G"}}, display, display},
        {{{"Y"}}, display, display},
        {{{"diffuse.R"}}, display, display},
        // Data windows: inside, around, crossing and beside the display window.
        {rgb, display, {V2i(13, 25), V2i(30, 51)}},
        {rgb, display, {V2i(-5, 3), V2i(70, 90)}},
        {rgbaz, display, {V2i(-5, 30), V2i(20, 90)}},
        {floats, display, {V2i(-5, 30), V2i(20, 90)}, Imf::NO_COMPRESSION},
        {floats, display, {V2i(-5, 30), V2i(20, 90)}, Imf::PIZ_COMPRESSION},
        {rgbaz, display, {V2i(-5, 30), V2i(20, 90)}, Imf::ZIP_COMPRESSION, "", true},
        {rgb, display, {V2i(100, 100), V2i(120, 120)}},
    };
    for (const part& p : cases) {
        SCOPED_TRACE(std::to_string(&p - cases));
        scratch_folder scratch;
        const std::string path = scratch / "frame.exr";
        write_exr(path, {p});
        img::image image = old_frame(37, 41);
        img::load_image(image, path);

        const auto file_has = [&](const char* name) {
            return std::any_of(p.channels.begin(), p.channels.end(), [&](auto& c) { return c.name == name; });
        };
        EXPECT_EQ(letters(image), file_has("Z") ? "BGRAZ" : "BGR");
        EXPECT_EQ(image.width, 37);
        EXPECT_EQ(image.height, 41);
        EXPECT_EQ(image.attributes[0], 18);
        EXPECT_EQ(image.source_path, path);
        const char* const shown[] = {"B", "G", "R", "A", "Z"};
        for (std::size_t plane = 0; plane < 5; plane++) {
            if (!image.names[plane]) continue;
            const char* name = file_has("Y") ? "Y" : shown[plane];
            expect_channel(image, plane, file_has(name) ? name : "", p);
        }
    }
}

TEST(exr_read, luminance_and_chroma)
{
    scratch_folder scratch;
    const std::string path = scratch / "frame.exr";
    std::vector<Imf::Rgba> pixels(40 * 30);
    for (std::size_t i = 0; i < pixels.size(); i++)
        pixels[i] = {0.25f + static_cast<float>(i % 40) / 40, 0.5f, 0.125f, 0.5f};
    {
        Imf::RgbaOutputFile file(path.c_str(), 40, 30, Imf::WRITE_YCA);
        file.setFrameBuffer(pixels.data(), 1, 40);
        file.writePixels(30);
    }
    img::image image;
    img::load_image(image, path);
    EXPECT_EQ(letters(image), "BGRA");
    EXPECT_NEAR(pixel(image, 2, 20, 15), 0.75, 0.02);
    EXPECT_NEAR(pixel(image, 1, 20, 15), 0.5, 0.02);
    EXPECT_NEAR(pixel(image, 0, 20, 15), 0.125, 0.02);
    EXPECT_EQ(pixel(image, 3, 20, 15), 0.5);
}

TEST(exr_read, large_frames_may_hold_next_to_nothing)
{
    scratch_folder scratch;
    const std::string path = scratch / "frame.exr";
    write_exr(path, {{{{"R"}}, {V2i(0, 0), V2i(8191, 8191)}, {V2i(5, 5), V2i(6, 6)}}});
    img::image image;
    img::load_image(image, path);
    EXPECT_EQ(image.width, 8192);
}

TEST(exr_read, ids_become_colours)
{
    scratch_folder scratch;
    const std::string path = scratch / "frame.exr";
    const Box2i window(V2i(0, 0), V2i(9, 0));
    write_exr(path, {{{{"id", Imf::UINT}}, window, window}});
    img::image image;
    img::load_image(image, path, {}, {2, 1, "id"});
    EXPECT_EQ(letters(image), "BGR");
    const int expected[][3] = {{0, 0, 0}, {128, 0, 0}, {0, 128, 0}, {128, 128, 0}, {0, 0, 128}};
    for (std::size_t x = 0; x < 5; x++)
        for (std::size_t i = 0; i < 3; i++)
            EXPECT_EQ(image.planes[2 - i][x], expected[x][i]) << x;
    EXPECT_EQ(image.planes[2][8], 64); // bit 3 is red's second
}

std::string list_layers(const std::string& path)
{
    std::string all;
    for (const img::layer& layer : img::read_layers(path))
        all += std::to_string(layer.key) + " " + std::to_string(layer.index) + " " + layer.name + "\n";
    return all;
}

TEST(exr_layers, are_listed_by_part_and_name)
{
    scratch_folder scratch;
    const std::string path = scratch / "frame.exr";
    write_exr(path, {{{{"A"}, {"B"}, {"G"}, {"R"}}}});
    EXPECT_EQ(list_layers(path), "");
    write_exr(path, {{{{"R"}, {"Z"}, {"diffuse.B"}, {"diffuse.G"}, {"spec.R"}, {"small", Imf::HALF, 2}}}});
    EXPECT_EQ(list_layers(path), "2 1 Z\n2 2 diffuse\n2 3 spec\n");
    part rgba{{{"R"}, {"N.X"}}};
    part depth{{{"R"}, {"Z"}}};
    rgba.name = "rgba";
    depth.name = "depth";
    write_exr(path, {rgba, depth});
    EXPECT_EQ(list_layers(path), "2 1 rgba:N\n2 1 depth:\n2 2 depth:Z\n");
}

// What a layer shows as red, green, blue and alpha, or the text of the error.
struct layer_case {
    std::vector<channel> channels;
    std::string layer;
    std::vector<std::string> shown; // empty texts for channels that are missing
    std::string error = "";
};

TEST(exr_layers, choose_their_channels)
{
    const std::vector<channel> many = {{"a.R"}, {"a.G"}, {"a.B"}, {"a.A"}, {"b.r"}, {"b.b"}, {"c.X"},
                                       {"c.Y"}, {"c.Z"}, {"d.Y"}, {"d.W"}, {"e"},   {"e.R"}, {"f.odd"}};
    const layer_case cases[] = {
        {many, "a", {"a.R", "a.G", "a.B", "a.A"}},
        {many, "b", {"b.r", "", "b.b"}},
        {many, "c", {"c.X", "c.Y", "c.Z"}},
        {many, "d", {"d.Y", "d.Y", "d.Y"}},
        {many, "e", {"e", "e", "e"}},
        {many, "f", {"f.odd", "f.odd", "f.odd"}},
        {many, "none:a", {}, "Empty layer"},
        {many, "", {}, "Empty layer"},
        {{{"a.1"}, {"a.2"}}, "a", {}, "Unsupported layer"},
        {{{"a.R", Imf::HALF, 2}, {"a.G"}}, "a", {}, "Unsupported sampling rate"},
        {{{"a", Imf::HALF, 2}}, "a", {}, "Unsupported sampling rate"},
        {{{"a.R", Imf::UINT}, {"a.G"}}, "a", {}, "Unsupported channel type within a layer"},
        {{{"a.R"}, {"a.G", Imf::FLOAT}}, "a", {}, "Channel type mismatch within a layer"},
    };
    for (const layer_case& c : cases) {
        SCOPED_TRACE(c.layer + " " + c.error);
        scratch_folder scratch;
        const std::string path = scratch / "frame.exr";
        const part p{c.channels};
        write_exr(path, {p});
        img::image image = old_frame(37, 41);
        std::string error;
        try {
            img::load_image(image, path, {}, {2, 1, c.layer});
        } catch (const io::invalid_format& e) {
            error = e.message();
        }
        EXPECT_EQ(error, c.error);
        if (!c.error.empty()) continue;
        EXPECT_EQ(letters(image), c.shown.size() == 4 ? "BGRA" : "BGR");
        const std::size_t planes[] = {2, 1, 0, 3};
        for (std::size_t i = 0; i < c.shown.size(); i++)
            expect_channel(image, planes[i], c.shown[i], p);
    }
}

TEST(exr_layers, come_from_the_part_that_they_name)
{
    scratch_folder scratch;
    const std::string path = scratch / "frame.exr";
    part first{{{"R"}, {"G"}, {"B"}}};
    part second{{{"R"}, {"G"}, {"B"}, {"n.X"}, {"n.Y"}, {"n.Z"}}};
    first.name = "beauty";
    second.name = "data";
    second.data = {V2i(5, 7), V2i(20, 40)};
    second.compression = Imf::ZIPS_COMPRESSION;
    write_exr(path, {first, second});
    img::image image;
    img::load_image(image, path, {}, {2, 1, "data:n"});
    expect_channel(image, 0, "n.Z", second);
    img::load_image(image, path, {}, {2, 1, "data:"});
    expect_channel(image, 2, "R", second);
}

TEST(exr_attributes, read_as_text)
{
    Imf::Header header(1920, 1080, 1.0666667f);
    header.lineOrder() = Imf::INCREASING_Y;
    header.compression() = Imf::DWAA_COMPRESSION;
    header.channels().insert("Y", Imf::Channel(Imf::HALF));
    header.channels().insert("BY", Imf::Channel(Imf::FLOAT, 2, 2));
    header.channels().insert("RY", Imf::Channel(Imf::UINT, 2, 1));
    header.setTileDescription(Imf::TileDescription(64, 32));
    header.insert("preview", Imf::PreviewImageAttribute(Imf::PreviewImage(100, 56)));
    header.insert("numbers", Imf::FloatVectorAttribute(std::vector<float>{1}));
    header.insert("matrix", Imf::M33fAttribute(Imath::M33f(1, 2, 3, 4, 5, 6, 7, 8, 0.5)));
    header.insert("point", Imf::V3dAttribute(Imath::V3d(1, -2.5, 1e20)));
    Imf::addFramesPerSecond(header, Imf::Rational(24000, 1001));
    Imf::addTimeCode(header, Imf::TimeCode(1, 2, 3, 4));
    Imf::addKeyCode(header, Imf::KeyCode(1, 2, 3, 4, 5, 4, 64));
    Imf::addMultiView(header, {"left", "right"});
    Imf::addEnvmap(header, Imf::ENVMAP_CUBE);
    Imf::addOwner(header, "100%s");

    img::image image;
    img::exr_header_to_image(header, image);
    const std::map<std::string, std::string> expected = {
        {"channels", "{{BY,Imf::FLOAT/2},{RY,Imf::UINT/2:1},{Y,Imf::HALF}}"},
        {"compression", "DWAA_COMPRESSION"},
        {"dataWindow", "{{0,0},{1919,1079}}"},
        {"displayWindow", "{{0,0},{1919,1079}}"},
        {"envmap", "ENVMAP_CUBE"},
        {"framesPerSecond", "24000/1001"},
        {"keyCode", "01 02 000003 0004 05 ppf:4 ppc:64"},
        {"lineOrder", "INCREASING_Y"},
        {"matrix", "{{1,2,3},{4,5,6},{7,8,0.5}}"},
        {"multiView", "{left,right}"},
        {"numbers", "[type floatvector]"},
        {"owner", "100%s"},
        {"pixelAspectRatio", "1.066666722"},
        {"point", "{1,-2.5,1e+20}"},
        {"preview", "[preview image 100x56]"},
        {"screenWindowCenter", "{0,0}"},
        {"screenWindowWidth", "1"},
        {"tiles", "{64,32,ONE_LEVEL,ROUND_DOWN}"},
        {"timeCode", "01:02:03:04 df:0 cf:0 f/p:0 bgf0:0 bgf1:0 bgf2:0"},
    };
    EXPECT_EQ(image.metadata, expected);
    EXPECT_EQ(image.rate_num, 24000);
    EXPECT_EQ(image.rate_den, 1001);
    EXPECT_EQ(image.timecode.time, 0x01020304u);
    EXPECT_EQ(image.keycode, img::make_keycode(1, 2, 3, 4, 5, 4, 64));
}

TEST(exr_attributes, rates_without_a_meaning_are_left_out)
{
    for (const Imf::Rational rate : {Imf::Rational(24, 0u), Imf::Rational(1, 4000000000u)}) {
        Imf::Header header;
        Imf::addFramesPerSecond(header, rate);
        Imf::addTimeCode(header, Imf::TimeCode(1, 2, 3, 4));
        img::image image;
        img::exr_header_to_image(header, image);
        EXPECT_EQ(image.rate_num, 0);
        EXPECT_EQ(image.rate_den, 0);
        EXPECT_TRUE(image.timecode.is_valid());
    }
}

TEST(exr_write, bytes_become_linear_light)
{
    scratch_folder scratch;
    const std::string path = scratch / "frame.exr";
    img::image in = img::construct_image("BGRA", 8, 256, 3);
    for (std::size_t i = 0; i < 256 * 3; i++) {
        in.planes[0][i] = static_cast<std::uint8_t>(i);
        in.planes[2][i] = 255;
        in.planes[3][i] = static_cast<std::uint8_t>(255 - i);
    }
    in.rate_num = 50;
    in.rate_den = 1;
    in.timecode = img::make_timecode(0x10203004, 0x12345678);
    in.keycode = img::make_keycode(1, 2, 3, 4, 5, 4, 64);

    img::image out;
    img::save_image(in, path);
    img::load_image(out, path);
    EXPECT_EQ(letters(out), "BGRA");
    EXPECT_NEAR(pixel(out, 0, 128, 2), 0.2158605, 0.0001);
    EXPECT_EQ(pixel(out, 0, 255, 0), 1);
    EXPECT_EQ(pixel(out, 1, 7, 0), 0);
    EXPECT_EQ(pixel(out, 2, 7, 0), 1);
    EXPECT_NEAR(pixel(out, 3, 51, 1), 0.8, 0.001);
    EXPECT_EQ(out.rate_num, 50);
    EXPECT_EQ(out.timecode.time, in.timecode.time);
    EXPECT_EQ(out.timecode.user_bits, in.timecode.user_bits);
    EXPECT_EQ(out.keycode, in.keycode);

    img::save_image(in, path, {}, {.ignore_alpha = true});
    img::load_image(out, path);
    EXPECT_EQ(letters(out), "BGR");
    EXPECT_FALSE(Imf::InputFile(path.c_str()).header().channels().findChannel("A"));

    img::image grey = img::construct_image("L", 8, 2, 1);
    grey.planes[0][0] = 255;
    img::save_image(grey, path);
    img::load_image(out, path);
    for (std::size_t plane = 0; plane < 3; plane++) {
        EXPECT_EQ(pixel(out, plane, 0, 0), 1);
        EXPECT_EQ(pixel(out, plane, 1, 0), 0);
    }
    EXPECT_EQ(out.rate_num, 0);
}

TEST(exr_write, floats_are_kept_in_every_lossless_compression)
{
    img::image_fp in = img::construct_image_fp(70, 50, true);
    for (std::size_t plane = 0; plane < 4; plane++)
        for (std::size_t i = 0; i < in.pixel_count(); i++)
            in.planes[plane][i] = static_cast<float>(i % 2048) * 0.25f - 512 * static_cast<float>(plane % 2);
    in.planes[0][0] = 70000;
    const std::pair<int, const char*> cases[] = {
        {0, "ZIP_COMPRESSION"},  {1, "NO_COMPRESSION"},   {2, "RLE_COMPRESSION"},  {3, "ZIP_COMPRESSION"},
        {4, "B44A_COMPRESSION"}, {5, "DWAA_COMPRESSION"}, {6, "DWAB_COMPRESSION"}, {7, "ZIP_COMPRESSION"}};
    for (const auto& [option, name] : cases) {
        scratch_folder scratch;
        const std::string path = scratch / "frame.exr";
        img::save_image_fp(in, path, {}, {.compression = option});
        img::image out;
        img::load_image(out, path);
        EXPECT_EQ(out.metadata["compression"], name);
        if (option >= 4 && option <= 6) continue;
        EXPECT_TRUE(std::isinf(pixel(out, 0, 0, 0)));
        for (std::size_t plane = 0; plane < 4; plane++)
            for (int i = 1; i < 70 * 50; i++)
                ASSERT_EQ(pixel(out, plane, i % 70, i / 70), in.planes[plane][i]);
    }
}

TEST(exr_write, others_read_the_same_values)
{
    const img::image bytes = img::construct_image("BGRA", 8, 60, 40);
    img::image expected = bytes;
    img::image_fp in = img::construct_image_fp(60, 40, true);
    for (std::size_t plane = 0; plane < 4; plane++) {
        for (std::size_t i = 0; i < bytes.pixel_count(); i++) {
            expected.planes[plane][i] = static_cast<std::uint8_t>(i * (plane + 1));
            in.planes[plane][i] = static_cast<float>(expected.planes[plane][i]) / 255;
        }
    }
    scratch_folder scratch;
    img::save_image_fp(in, scratch / "frame.exr");
    expect_near(read_with_oiiotool(scratch, scratch / "frame.exr", true), expected, 0);
}

TEST(exr_write, refuses_empty_images)
{
    scratch_folder scratch;
    scratch.write("frame.exr", "old");
    EXPECT_THROW(img::save_image({}, scratch / "frame.exr"), io::invalid_format);
    EXPECT_THROW(img::save_image_fp({}, scratch / "frame.exr"), std::exception);
    EXPECT_EQ(scratch.read("frame.exr"), "old");
}

} // namespace
