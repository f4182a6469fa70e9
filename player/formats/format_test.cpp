#include "player/formats/format.h"

#include "player/base/exceptions.h"
#include "player/image/transfer.h"
#include "tests/scratch_folder.h"

#include <gmock/gmock.h>

#include <csignal>
#include <cstdlib>
#include <functional>

namespace {

std::string failure(const std::function<void()>& action)
{
    try {
        action();
    } catch (const io::exception& e) {
        return std::string(e.what()) + ": " + e.message();
    }
    return "";
}

img::image noise(const char* names, int width, int height)
{
    img::image picture = img::construct_image(names, 8, width, height);
    unsigned value = 1;
    for (img::byte_plane& plane : picture.planes)
        for (std::uint8_t& byte : plane)
            byte = static_cast<std::uint8_t>((value = value * 1664525 + 1013904223) >> 24);
    return picture;
}

TEST(format_registry, finds_formats_by_type_or_extension)
{
    const std::pair<const char*, const char*> extensions[] = {
        {"bmp", "bmp"},   {"dib", "bmp"},  {"dds", "dds"},     {"dpx", "dpx"},   {"cin", "dpx"},
        {"exr", "exr"},   {"sxr", "exr"},  {"hdr", "hdr"},     {"iff", "iff"},   {"jpg", "jpeg"},
        {"jpeg", "jpeg"}, {"jpe", "jpeg"}, {"pic", "pic"},     {"png", "png"},   {"psd", "psd"},
        {"rla", "rla"},   {"rpf", "rla"},  {"sgi", "sgi"},     {"sgi16", "sgi"}, {"rgb", "sgi"},
        {"rgb16", "sgi"}, {"tga", "tga"},  {"tiff", "tiff"},   {"tif", "tiff"},  {"ftif", "tiff"},
        {"tx", "tiff"},   {"tex", "tiff"}, {"tvimg", "tvimg"}, {"tvi", "tvimg"}, {"yuv", "yuv"},
    };
    for (const auto& [extension, name] : extensions) {
        const img::format* found = img::find_format(std::string("shot.0001.") + extension);
        ASSERT_TRUE(found) << extension;
        EXPECT_STREQ(found->name(), name);
    }
    EXPECT_STREQ(img::find_format("IMAGE.JPG")->name(), "jpeg");
    EXPECT_STREQ(img::find_format("a.png", "TGA")->name(), "tga");
    for (const char* path : {"movie.tga.bak", "a.gif", "ends.", "none", "", "dir.old/frame"})
        EXPECT_FALSE(img::is_supported_image(path)) << path;
}

TEST(format_registry, refuses_what_it_cannot_do)
{
    const img::image picture = noise("BGR", 4, 4);
    const img::image_fp floats = img::construct_image_fp(4, 4, false);
    EXPECT_EQ(failure([&] { img::save_image(picture, "a.gif"); }),
              "io::invalid_format: Unrecognized file type");
    EXPECT_EQ(failure([&] { img::save_image_fp(floats, "a.hdr"); }),
              "io::logic_error: Unsupported functionality");
    EXPECT_EQ(failure([&] { img::save_image_fp(floats, "a.pic"); }), "io::logic_error: Not implemented");
    EXPECT_TRUE(img::read_layers("/none/a.png").empty());
}

TEST(formats, load_through_a_colour_transfer)
{
    const scratch_folder scratch;
    const img::image picture = noise("BGR", 9, 5);
    img::save_image(picture, scratch / "a.png");
    img::image_fp floats = img::construct_image_fp(1, 1, false);
    floats.planes[2][0] = 4; // brighter than white
    img::save_image_fp(floats, scratch / "a.tif");

    img::transfer darker;
    for (int channel = 0; channel < 3; channel++)
        darker.set_exposure(channel, -200);
    img::image scratch_image;
    for (img::image* room : {static_cast<img::image*>(nullptr), &scratch_image}) {
        img::image out;
        img::find_format("", "png")->load_with_transfer(out, scratch / "a.png", {}, img::transfer(), room);
        EXPECT_EQ(out.planes, picture.planes);
        img::find_format("", "tif")->load_with_transfer(out, scratch / "a.tif", {}, darker, room);
        EXPECT_EQ(out.bits[2], 8);
        EXPECT_GE(out.planes[2][0], 254);
        img::image_fp out_fp;
        img::find_format("", "tif")->load_fp(out_fp, scratch / "a.tif", {}, img::transfer(), false, room);
        EXPECT_EQ(out_fp.planes[2][0], 4);
    }
}

// What the disk doesn't take is an error in every format, and the old file is still there.
TEST(formats, a_full_disk_is_an_error)
{
    const scratch_folder scratch;
    const auto set_limit = [](const std::string& bytes) {
        ASSERT_EQ(std::system(("prlimit --pid $PPID --fsize=" + bytes + ":unlimited").c_str()), 0);
    };
    const auto old_handler = std::signal(SIGXFSZ, SIG_IGN);
    const img::image picture = noise("BGR", 512, 512);
    for (const char* type : {"bmp", "dpx", "exr", "jpg", "png", "psd", "sgi", "tga", "tif"}) {
        SCOPED_TRACE(type);
        EXPECT_THAT(failure([&] { img::save_image(picture, "/dev/full", type); }),
                    testing::StartsWith("io::write_error"));
        const std::string path = scratch.write("old", "old");
        set_limit("8192");
        EXPECT_THAT(failure([&] { img::save_image(picture, path, type); }),
                    testing::StartsWith("io::write_error"));
        set_limit("unlimited");
        EXPECT_EQ(scratch.read("old"), "old");
    }
    std::signal(SIGXFSZ, old_handler);
}

} // namespace
