#pragma once

#include "player/document/state.h"
#include "player/image/blend_types.h"
#include "player/image/color.h"
#include "player/image/transfer.h"
#include "player/views/layer_frames.h"
#include "player/views/rectangles.h"
#include "player/views/scaled_columns.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

// All that a composite shows, read from the document at once: threads that render it ask nobody else, and
// equal plans make equal pictures.
namespace views {

// Layers may lie anywhere and be magnified without limit.
using wide_rect = math::rect<std::int64_t>;
using wide_point = math::point2<std::int64_t>;

wide_rect widened(const rect& r);

// The colour correction that an adjustment layer applies to what lies under it.
struct grading {
    img::transfer transfer;
    bool invert = false;
    friend bool operator==(const grading& a, const grading& b)
    {
        return a.transfer.is_copy_of(b.transfer) && a.invert == b.invert;
    }
};

struct planned_layer {
    int frame = 0; // in frame_plan::frames
    target_view_type views = target_view_type::both;
    wide_point centre; // on the output, like everything below
    ratio across;
    ratio down;
    wide_rect clip;             // shown in here only
    bool show_clipped = false;  // the rest too, at half the opacity
    std::int32_t opacity = 100; // percent
    img::alpha_type alpha = img::alpha_type::pm;
    img::blend_type blend = img::blend_type::normal;
    bool flip_x = false;
    bool flip_y = false;
    bool border = false;
    bool safe_area = false;
    lib::color border_color;
    std::optional<grading> adjustment;

    friend bool operator==(const planned_layer&, const planned_layer&) = default;
};

struct frame_plan {
    int width = 0;
    int height = 0;
    rect visible; // layers show in here only
    img::color_fp background;
    bool black_outside = false; // of the visible part; else there is background, too

    std::vector<frame_recipe> frames;  // in the order in which they are prepared
    std::vector<planned_layer> layers; // from the bottom to the top

    target_view_type views = target_view_type::left; // left, right, or both merged
    bool switch_views = false;
    jiv::state::stereo_view_type merge = jiv::state::stereo_view_type::anaglyph;
    point parity; // where the patterns of merged views begin: 0 or 1

    channel_view channels = channel_view::rgb;
    bool checkerboard = false; // under what is transparent
    bool grid = false;
    point grid_origin;
    std::array<double, 2> grid_zoom{};

    friend bool operator==(const frame_plan&, const frame_plan&) = default;
};

// The layers whose frames the composition needs, from the bottom to the top: those that are visible
// and those that lend them their alpha.
std::vector<int> needed_layers(const jiv::state& document);

// The composition at a time, at full resolution. `for_mask` is that of render_frame; `patterns` are the
// checkerboard and the grid.
frame_plan plan_render(jiv::state& document, int width, int height, double time, bool for_mask,
                       bool patterns);

// The preview at a time, made of frames that are in memory. `editing` shows what the selected layer's crop
// hides.
frame_plan plan_preview(jiv::state& document, int width, int height, double time, bool editing, point parity);

// The same with its patterns, made of frames that are in memory, at the preview's resolution. `whole` fits
// all of the composition into it, whatever part of it the window shows.
frame_plan plan_from_memory(jiv::state& document, int width, int height, double time, bool whole);

// The part of an output of this size that the mask leaves; `origin` is where the composition's middle lies.
rect visible_rect(const jiv::state& document, int width, int height, point origin);

// A layer's crop rectangle in pixels of the layer, from its middle, and on the output.
rect crop_rect(const track_info& layer);
wide_rect crop_rect_in_view(const track_info& layer, const jiv::state& document, wide_point centre);

// Where the layers of a comparison lie, in composition pixels: those of the first slot that holds one.
jiv::state::point comparison_position(const jiv::state& document);

} // namespace views
