#include "player/export/frame_for_save.h"

#include "player/export/crop_for_save.h"
#include "player/image/conversions.h"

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

} // namespace

const img::image* load_frame_for_save(track_info& layer, std::int32_t source_frame,
                                      const composition_context& at, img::image& made)
{
    // The composition mixes linear colours, and keys measure between them. Bytes would give others.
    const bool has_keys = layer.ck_primary.enabled || layer.ck_secondary.enabled;
    const img::image* picture = nullptr;
    if (has_keys || layer.tf.has_hue_saturation()) {
        const img::image_fp* const shown = layer.load_frame_fp(source_frame, at);
        if (!shown) return nullptr;
        img::image_fp_to_image(*shown, made, true);
        const img::image* const decoded = layer.held.decoded_frame.get();
        if (decoded && decoded->names[0] == 'L' && !has_keys) drop_equal_colors(made);
        picture = &made;
    } else {
        picture = layer.load_frame(source_frame, at);
    }
    if (!picture || !layer.crop) return picture;
    img::image cropped;
    crop_image_for_save(cropped, layer, *picture);
    made.swap(cropped);
    return &made;
}
