#pragma once

#include "player/formats/format.h"
#include "tests/scratch_folder.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include <gtest/gtest.h>

// What the tests of image formats share: well-known programs make pictures and read them again.

inline void run_tool(const std::string& command)
{
    ASSERT_EQ(std::system(("(" + command + ") >/dev/null").c_str()), 0) << command;
}

// A netpbm file's pixels as separate planes.
inline img::image read_netpbm(const scratch_folder& scratch, const std::string& name)
{
    const std::string file = scratch.read(name);
    int width = 0;
    int height = 0;
    int most = 0;
    char kind = 0;
    if (std::sscanf(file.c_str(), "P%c %d %d %d", &kind, &width, &height, &most) != 4 || most != 255)
        return {};
    img::image picture = img::construct_image(kind == '5' ? "L" : "BGR", 8, width, height);
    const std::size_t values = kind == '5' ? 1 : 3;
    const char* from = file.data() + file.size() - picture.pixel_count() * values;
    for (std::size_t i = 0; i < picture.pixel_count() * values; i++)
        picture.planes[values - 1 - i % values][i / values] = static_cast<std::uint8_t>(from[i]);
    return picture;
}

// The picture as oiiotool reads it, in 8 bits. Alpha, where asked for, isn't multiplied into the colours.
inline img::image read_with_oiiotool(const scratch_folder& scratch, const std::string& path,
                                     bool alpha = false)
{
    // Newer versions turn these files upside down if they aren't told otherwise.
    const std::string read = " '" + path + "' --attrib pnm:pfmflip 0 -d uint8 --ch ";
    run_tool("oiiotool -a --iconfig oiio:UnassociatedAlpha 1" + read + "R,G,B -o " + scratch / "read.ppm" +
             (alpha ? read + "A -o " + scratch / "read.pgm" : ""));
    img::image picture = read_netpbm(scratch, "read.ppm");
    if (!alpha) return picture;
    img::image mask = read_netpbm(scratch, "read.pgm");
    picture.names[3] = 'A';
    picture.bits[3] = 8;
    picture.planes[3].swap(mask.planes[0]);
    return picture;
}

// The same size, the same 8-bit planes, and no value further apart than this.
inline void expect_near(const img::image& picture, const img::image& expected, int tolerance)
{
    ASSERT_EQ(picture.width, expected.width);
    ASSERT_EQ(picture.height, expected.height);
    for (std::size_t plane = 0; plane < 4; plane++) {
        ASSERT_EQ(picture.names[plane], expected.names[plane]) << "plane " << plane;
        ASSERT_EQ(picture.planes[plane].size(), expected.planes[plane].size()) << "plane " << plane;
        int worst = 0;
        for (std::size_t i = 0; i < expected.planes[plane].size(); i++)
            worst = std::max(worst, std::abs(picture.planes[plane][i] - expected.planes[plane][i]));
        EXPECT_LE(worst, tolerance) << "plane " << plane;
    }
}

// Options for oiiotool that make a picture with gradients, edges and flat parts; it has alpha with 4
// channels.
inline std::string drawn_picture(int width, int height, int channels)
{
    const std::string size = std::to_string(width) + "x" + std::to_string(height);
    return " --pattern fill:topleft=0.9,0.1,0.3,0.8:topright=0.1,0.7,0.2,0.8:bottomleft=0,0.5,1,0.2:"
           "bottomright=0.4,0.4,0.1,0.3 " +
           size + " " + std::to_string(channels) + " --box:color=1,0.2,0,0.5:fill=1 3,2," +
           std::to_string(width / 2) + "," + std::to_string(height / 3) + " ";
}
