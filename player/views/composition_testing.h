#pragma once

#include "player/document/state.h"
#include "player/image/color_encoding.h"
#include "player/image/conversions.h"
#include "player/media/frame_cache.h"

#include <QGuiApplication>

#include <array>
#include <functional>
#include <memory>

// Compositions for tests, made of small pictures in memory.
namespace views {

// Texts can be drawn from here on.
inline void need_fonts()
{
    static int argc = 1;
    static char name[] = "test";
    static char* argv[] = {name, nullptr};
    static const auto* const application = new QGuiApplication(argc, argv); // until the end
    (void)application;
}

// Colours are sRGB-encoded bytes: blue, green, red and alpha.
using bgra = std::array<std::uint8_t, 4>;
constexpr bgra blue{255, 0, 0, 255}, green{0, 255, 0, 255}, red{0, 0, 255, 255}, white{255, 255, 255, 255};

// A layer that shows a picture for 250 frames from the beginning.
inline track_info picture_layer(int width, int height, const std::function<bgra(int x, int y)>& pixel,
                                bool with_alpha = false)
{
    const auto made =
        std::make_shared<img::image>(img::construct_image(with_alpha ? "BGRA" : "BGR", 8, width, height));
    made->attributes[0] = width / 2;
    made->attributes[1] = height / 2;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (int k = 0; k < (with_alpha ? 4 : 3); ++k)
                made->planes[k][y * width + x] = pixel(x, y)[k];
    track_info layer;
    layer.source_type = ti_source_type::clipboard_image;
    layer.clipboard_image = made;
    layer.frames = 1;
    layer.retime = 250;
    layer.width = width;
    layer.height = height;
    layer.visible = true;
    return layer;
}

inline track_info plain_layer(int width, int height, bgra color)
{
    return picture_layer(
        width, height, [&](int, int) { return color; }, color[3] != 255);
}

// The same picture as the only frame of a sequence that is in the cache, from where it comes as it was
// decoded.
inline track_info cached_layer(const track_info& shown)
{
    static int number = 0;
    track_info layer = shown;
    layer.renew_id();
    layer.source_type = ti_source_type::sequence;
    layer.path = "/in/memory/";
    layer.names.edit() = {std::to_string(number++) + ".exr"};
    auto frame = std::make_shared<img::image>(*shown.clipboard_image);
    frame->source_path = layer.path + layer.names->front();
    const cache_key key = layer.frame_cache_key(0, cache_resolution_type::full, layer.tf);
    store_cached_frame(key, frame);
    touch_cached_frame(key, frame);
    return layer;
}

// A pixel as a file would hold it.
inline bgra pixel_at(const img::image_fp& picture, int x, int y)
{
    img::image bytes;
    img::image_fp_to_image(picture, bytes, true);
    bgra found{0, 0, 0, 255};
    for (int k = 0; k < (bytes.has_alpha() ? 4 : 3); ++k)
        found[k] = bytes.planes[k][y * picture.width + x];
    return found;
}

} // namespace views
