#include "player/export/frame_for_save.h"

#include "player/export/crop_for_save.h"
#include "player/formats/format.h"
#include "player/image/conversions.h"
#include "player/image/frame_layout.h"
#include "player/image/kernels.h"
#include "player/image/pixel_runs.h"

#include <algorithm>

namespace {

// Files of grey pictures stay grey.
void drop_equal_colors(img::image& picture)
{
    if (!std::ranges::equal(picture.planes[0], picture.planes[1]) ||
        !std::ranges::equal(picture.planes[0], picture.planes[2]))
        return;
    picture.names[0] = 'L';
    for (const std::size_t plane : {1, 2}) {
        picture.names[plane] = 0;
        picture.bits[plane] = 0;
        picture.planes[plane].clear();
    }
}

void drop_alpha(img::image& picture)
{
    const auto alpha = static_cast<std::size_t>(img::layout_of(picture).extra);
    picture.names[alpha] = 0;
    picture.bits[alpha] = 0;
    picture.planes[alpha].clear();
}

bool is_of(std::string_view path, std::initializer_list<std::string_view> formats)
{
    const img::format* const format = img::find_format(path);
    return format && std::ranges::find(formats, format->name()) != formats.end();
}

} // namespace

// EXR and TIFF files hold multiplied colours, also where all new layers count as straight.
bool has_hidden_colors(const track_info& layer)
{
    return layer.alpha_type == img::alpha_type::normal &&
           (layer.has_color_keys() || !is_of(layer.frame_source_name(0), {"exr", "tiff"}));
}

void multiply_by_alpha(img::image_fp& picture)
{
    if (!picture.has_alpha()) return;
    img::parallel_pixels(picture.width, picture.height, [&](std::size_t first, std::size_t count) {
        const std::array<float*, 4> planes = img::planes_at(picture, first);
        for (const std::size_t color : {0, 1, 2})
            img::multiply_fp(planes[3], planes[color], count);
    });
}

const img::image* load_frame_for_save(track_info& layer, std::int32_t source_frame,
                                      const composition_context& at, bool straight, img::image& made)
{
    // The composition mixes linear colours, and keys measure between them. Bytes would give others.
    if (layer.has_color_keys() || layer.tf.has_hue_saturation() || (!straight && has_hidden_colors(layer))) {
        img::image_fp colors;
        const img::image_fp* const shown = load_frame_fp_for_save(layer, source_frame, at, straight, colors);
        if (!shown) return nullptr;
        img::image_fp_to_image(*shown, made, true);
        const img::image* const decoded = layer.held.decoded_frame.get();
        if (decoded && decoded->names[0] == 'L' && !layer.has_color_keys()) drop_equal_colors(made);
        return &made;
    }
    const img::image* const picture = layer.load_frame(source_frame, at);
    const bool ignores_alpha = layer.alpha_type == img::alpha_type::ignore;
    if (!picture || (!layer.crop && !ignores_alpha)) return picture;
    img::image kept;
    crop_image_for_save(kept, layer, *picture);
    if (ignores_alpha) drop_alpha(kept);
    made.swap(kept);
    return &made;
}

const img::image_fp* load_frame_fp_for_save(track_info& layer, std::int32_t source_frame,
                                            const composition_context& at, bool straight, img::image_fp& made)
{
    const img::image_fp* const picture = layer.load_frame_fp(source_frame, at);
    if (!picture) return nullptr;
    const bool ignores_alpha = layer.alpha_type == img::alpha_type::ignore;
    const bool multiplies = !straight && has_hidden_colors(layer);
    if (!layer.crop && !(picture->has_alpha() && (ignores_alpha || multiplies))) return picture;
    crop_image_fp_for_save(made, layer, *picture);
    if (ignores_alpha) made.planes[3].clear();
    if (multiplies) multiply_by_alpha(made);
    return &made;
}

bool has_straight_alpha(const std::string& path)
{
    return is_of(path, {"png", "tga"});
}
