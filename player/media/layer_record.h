#pragma once

#include "player/base/geometry.h"
#include "player/base/shared_value.h"
#include "player/formats/format.h"
#include "player/image/blend_types.h"
#include "player/image/image.h"
#include "player/image/text_style.h"
#include "player/image/transfer.h"
#include "player/media/layer_types.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

class ffmpeg_context;
class qt_context;
class shmem_context;
class wave_context;
namespace img {
struct qivf_load_context;
}

// What a layer is: all that a composition stores of it, under the same names, and the readers behind it.
//
// Threads that read frames for the layer get a copy of this alone, so what is added here is copied for each
// of them: it has to be small or shared.
struct layer_record {
    std::int32_t id = 0; // unique; a reference to layer 0 means none
    ti_source_type source_type = ti_source_type::none;
    ti_source_type source_type_at_open = ti_source_type::none; // what to try again after a failed open
    std::int32_t frames = 0;
    std::int32_t fpcs = 0;  // playback rate, frames per 100 seconds
    std::int32_t fpcs2 = 0; // the source's own
    std::string path;       // of a sequence: its folder, with the separator at the end
    std::string mask;
    std::string range;
    lib::shared_value<std::vector<std::string>> names; // a sequence's files inside `path`, one for each frame
    std::int32_t begin = 0;                            // timeline frame of source frame 0
    std::int16_t comparison_letter = -1;
    double retime = 1;   // timeline frames for each source frame
    double sbegin_f = 0; // in and out point as fractions of the length
    double send_f = 1;   // above 1 the layer repeats
    std::string name;
    math::point2<std::int32_t> pos;
    img::alpha_type alpha_type = img::alpha_type::pm;
    img::blend_type blend_type = img::blend_type::normal;
    bool visible = false;
    std::int32_t opacity = 100;
    bool invert_color = false;
    bool invert_alpha = false;

    std::int32_t alpha_source_id = 0;
    ::alpha_source_channel alpha_source_channel = ::alpha_source_channel::alpha;
    ::alpha_source_range alpha_source_range = ::alpha_source_range::none;
    bool alpha_source_invert = false;
    bool alpha_source_stretch = false;
    ::alpha_source_mode alpha_source_mode = ::alpha_source_mode::replace;
    ::alpha_source_channel alpha_source_channel2 = ::alpha_source_channel::alpha;

    img::transfer tf;
    bool auto_update = false; // show a frame anew when its file changes
    bool disable_cache = false;
    double aspect = 1;
    std::int32_t scale_x = 100;
    std::int32_t scale_y = 100;
    bool flip_x = false;
    bool flip_y = false;
    bool border = false;
    lib::color border_color{255, 59, 169, 161};
    bool crop = false;
    math::point2<std::int32_t> crop_xy; // the rectangle's centre
    math::point2<std::int32_t> crop_wh;

    // The panel edits the three channels (the two scales) together.
    bool lift_linked = true;
    bool gamma_linked = true;
    bool gain_linked = true;
    bool exposure_linked = true;
    bool brightness_linked = true;
    bool contrast_linked = true;
    bool hue_linked = true;
    bool saturation_linked = true;
    bool uniform_scale = true;

    std::int32_t width = 0; // of the source, in pixels
    std::int32_t height = 0;
    bool rtv_fields = false;
    bool rtv_alpha = false;
    r3d_decode_size rds = r3d_decode_size::half;
    r3d_color_settings rcs;
    std::string vdev;
    color_key ck_primary;
    color_key ck_secondary;
    std::int32_t fade_in = 0;
    std::int32_t fade_out = 0;
    std::int32_t blur_radius = 0;

    img::layer layer; // which layer of a file that holds several
    std::vector<img::layer> layers;
    std::string version;
    std::vector<std::string> versions;
    target_view_type target_view = target_view_type::both;
    bool safe_area = false;
    channel_view channels = channel_view::rgb;
    std::int32_t group_id = 0;
    bool audible = false;
    std::int32_t volume = 100;
    std::string default_name;
    std::u16string text;
    text_style text_attr;

    // Readers that stay open while any copy of the layer lives.
    std::shared_ptr<ffmpeg_context> ffmpeg_source;
    std::shared_ptr<qt_context> quicktime_source;
    std::shared_ptr<const img::qivf_load_context> qivf_source;
    std::shared_ptr<shmem_context> shmem_source;
    std::shared_ptr<wave_context> audio_clip;

    // Pictures that no file holds.
    std::shared_ptr<const img::image> clipboard_image;
    lib::shared_value<img::image> brush_image;
    std::map<std::int32_t, lib::shared_value<img::image>> brush_frames; // by source frame

    // What follows from `tf`; update_transfers() makes them.
    img::transfer transfer_no_cc;  // bypassed: what colour keys see
    img::transfer transfer_no_lut; // without table and colour space: what follows the keys
};
