#include "player/views/frame_plan.h"

#include "player/document/shell_services.h"
#include "player/views/start_card.h"

#include <algorithm>
#include <functional>
#include <set>
#include <tuple>

namespace views {

namespace {

struct output {
    int width = 0;
    int height = 0;
    composition_context context;
    bool centred = false; // the pan is left out
    bool editing = false;
    bool whole = false;    // all of the composition fits into it
    bool patterns = false; // the checkerboard and the grid

    point middle() const { return {width / 2, height / 2}; }
};

// A point of the composition on the output.
point place(const jiv::state& document, const output& out, jiv::state::point at)
{
    const point shown = document.image_to_view(at);
    const point pan = out.centred ? document.image_to_view({}) : point{};
    return {math::saturated(std::int64_t{out.middle().x} + shown.x - pan.x),
            math::saturated(std::int64_t{out.middle().y} + shown.y - pan.y)};
}

wide_point widened(point p)
{
    return {p.x, p.y};
}

// --- Which layers are drawn, and which are needed besides

struct shown_layer {
    int index;
    int slot = -1; // of a comparison
};

// From the top to the bottom.
std::vector<shown_layer> shown_layers(const jiv::state& document)
{
    std::vector<shown_layer> shown;
    const auto add = [&](int index, int slot) {
        if (index < document.layer_count() && document.layer_at(index).visible)
            shown.push_back({index, slot});
    };
    if (document.comparison_shown()) {
        for (int k = 0; k < document.comparison_slots_in_use(); ++k) {
            const int slot = document.comparison_slot(k);
            if (const track_info* const layer = document.comparison_layer(slot))
                add(document.layer_index_by_id(layer->id), slot);
        }
    } else {
        for (int i = 0; i < document.layer_count(); ++i)
            add(i, -1);
    }
    return shown;
}

// --- Frames

// Gets the frames of all layers that are shown or lend their alpha. `places` tells where each layer's recipe
// is in the list, or -1.
class frame_list
{
  public:
    frame_list(jiv::state& document, const composition_context& context);

    std::vector<frame_recipe> recipes;
    std::vector<int> places;
    std::vector<bool> lenders; // layers that lend their alpha

  private:
    frame_recipe recipe_of(jiv::state& document, int index, const composition_context& context) const;
};

frame_list::frame_list(jiv::state& document, const composition_context& context)
    : places(static_cast<std::size_t>(document.layer_count()), -1), lenders(places.size(), false)
{
    // Lower layers first: they lend their alpha as it is after their own recipe.
    const std::vector<int> needed = needed_layers(document);
    for (std::size_t i = 0; i < needed.size(); ++i) {
        places[needed[i]] = static_cast<int>(i);
        const int source = document.alpha_source_of(document.layer_at(needed[i]));
        if (source < document.layer_count()) lenders[source] = true;
    }
    for (const int index : needed)
        recipes.push_back(recipe_of(document, index, context));
}

// By how much a layer's frames are smaller in the cache.
int reduction_of(const track_info& layer, const composition_context& context)
{
    const bool is_cached =
        is_image_like(layer.source_type) && !context.caching_disabled && !layer.disable_cache;
    return is_cached ? cache_factor(context.resolution) : 1;
}

frame_recipe frame_list::recipe_of(jiv::state& document, int index, const composition_context& context) const
{
    track_info& layer = document.layer_at(index);
    frame_recipe recipe;
    recipe.reduction = reduction_of(layer, context);
    // What an adjustment layer inverts is the picture under it.
    recipe.invert_color = layer.invert_color && layer.source_type != ti_source_type::adjustment;
    recipe.invert_alpha = layer.invert_alpha;

    const int source = document.alpha_source_of(layer);
    const bool borrows = source < document.layer_count();
    const bool needs_planes = borrows || lenders[index];
    const img::image* const decoded = needs_planes ? nullptr : layer.decoded_frame_at(context);
    if (layer.source_type == ti_source_type::adjustment && !needs_planes) {
        recipe.frame.width = layer.width; // its pixels are those under it
        recipe.frame.height = layer.height;
    } else if (decoded) {
        recipe.frame = picture(*decoded, layer.tf);
        recipe.frame.through_bytes = layer.can_be_painted();
    } else if (const img::image_fp* const frame = layer.frame_image_fp_at(context)) {
        recipe.frame = picture(*frame);
    }
    recipe.serial = layer.held.image_fp_serial;
    if (!borrows) return recipe;

    const track_info& lender = document.layer_at(source);
    recipe.source = places[source];
    recipe.source_cropped = lender.crop;
    recipe.source_crop = crop_rect(lender);
    recipe.channel = layer.alpha_source_channel;
    recipe.range = layer.alpha_source_range;
    recipe.mode = layer.alpha_source_mode;
    recipe.own_channel = layer.alpha_source_channel2;
    recipe.invert_source = layer.alpha_source_invert;
    recipe.stretch_source = layer.alpha_source_stretch;
    return recipe;
}

// --- Layers

// The part of a comparison that belongs to a slot. Even slots are left or at the top.
wide_rect comparison_region(const jiv::state& document, int slot, wide_point centre)
{
    const point split = document.comparison_split_in_view();
    const jiv::state::size size = document.view_image_size();
    const int half_width = math::truncated(size.width * document.zoom_x() * 0.5);
    const int half_height = math::truncated(size.height * document.zoom() * 0.5);
    wide_rect region{centre.x - half_width, centre.y - half_height, centre.x + half_width,
                     centre.y + half_height};
    const std::int64_t x = centre.x + split.x, y = centre.y + split.y;
    const bool right = slot % 2 != 0;
    const bool below = document.comparison_is_quad() ? slot >= 2 : right;
    if (!document.comparison_is_vertical()) (right ? region.left : region.right) = x;
    if (!document.comparison_is_horizontal()) (below ? region.top : region.bottom) = y;
    return region;
}

planned_layer plan_layer(const jiv::state& document, const output& out, shown_layer shown)
{
    const track_info& layer = document.layer_at(shown.index);
    planned_layer planned;
    planned.views = layer.target_view;
    const bool compared = shown.slot >= 0;
    planned.centre = widened(place(document, out, compared ? comparison_position(document) : layer.pos));
    const track_info::factors scale = layer.scale_factors(document.zoom_x(), document.zoom());
    const int reduction = reduction_of(layer, out.context);
    planned.across = {scale.nx * reduction, scale.dx};
    planned.down = {scale.ny * reduction, scale.dy};
    if (layer.target_view == target_view_type::side_by_side_half) planned.across.n *= 2;

    planned.clip = {0, 0, out.width, out.height};
    if (compared) {
        planned.clip = comparison_region(document, shown.slot, planned.centre);
    } else if (layer.crop) {
        planned.clip = crop_rect_in_view(layer, document, planned.centre);
        planned.show_clipped = out.editing && shown.index == document.selected_layer_index();
    }
    planned.opacity = layer.opacity_at(out.context.time);
    planned.alpha = layer.alpha_type;
    planned.blend = layer.blend_type;
    planned.flip_x = layer.flip_x;
    planned.flip_y = layer.flip_y;
    planned.border = layer.border;
    planned.safe_area = layer.safe_area;
    planned.border_color = layer.border_color;
    if (layer.source_type == ti_source_type::adjustment)
        planned.adjustment = grading{layer.tf, layer.invert_color};
    return planned;
}

void plan_start_card(const jiv::state& document, const output& out, frame_plan& plan)
{
    frame_recipe card;
    card.frame = picture(start_card());
    plan.frames.push_back(card);

    const double per_mille = 1000 * jiv::shell.ui_scale();
    planned_layer layer;
    layer.centre = widened(place(document, out, {}));
    layer.across = {math::nearest(per_mille * document.zoom_x()), math::truncated(per_mille)};
    layer.down = {math::nearest(per_mille * document.zoom()), math::truncated(per_mille)};
    layer.clip = {0, 0, out.width, out.height};
    plan.layers.push_back(layer);
}

// While it lives, all of the composition fits into an output. Only for reading places: texts may name the
// composition's size.
class whole_picture
{
  public:
    whole_picture(jiv::state& document, int width, int height)
        : outlook_(document.zoom_factor2_, document.pan_position_, document.mask_size_,
                   document.mask_transforms_enabled_),
          before_(outlook_)
    {
        // The mask goes on cropping what it crops in the window, where it may stand still over a moved
        // picture.
        const jiv::state::point pan = document.pan();
        if (!document.mask_transforms_enabled()) mask_middle = {-pan.x, -pan.y};
        const jiv::state::size mask = document.effective_mask_size();
        const jiv::state::point kept = document.screen_to_image_scale({mask.width, mask.height});
        const int zoom = std::max(1, math::truncated(document.fitting_zoom(width, height) * 100));
        outlook_ = std::tuple(zoom, jiv::state::point_fp(), jiv::state::size{kept.x, kept.y}, true);
    }
    ~whole_picture() { outlook_ = before_; }
    whole_picture(const whole_picture&) = delete;
    whole_picture& operator=(const whole_picture&) = delete;

    point mask_middle;

  private:
    std::tuple<std::int32_t&, jiv::state::point_fp&, jiv::state::size&, bool&> outlook_;
    const std::tuple<std::int32_t, jiv::state::point_fp, jiv::state::size, bool> before_;
};

frame_plan plan_output(jiv::state& document, const output& out)
{
    frame_list frames(document, out.context);
    std::optional<whole_picture> whole;
    if (out.whole) whole.emplace(document, out.width, out.height);

    frame_plan plan;
    plan.width = out.width;
    plan.height = out.height;
    plan.visible = visible_rect(document, out.width, out.height,
                                place(document, out, whole ? whole->mask_middle : point()));
    plan.background = img::color_fp_from_color(document.back_color());
    plan.views = document.target_view();
    plan.switch_views = document.switch_stereo_views();
    plan.merge = document.stereo_view();
    if (out.patterns) {
        plan.checkerboard = document.back_color_transparent();
        plan.grid = document.grid();
        plan.grid_origin = place(document, out, {});
        plan.grid_zoom = {document.zoom_x(), document.zoom()};
    }

    if (document.layer_count() == 0) {
        plan_start_card(document, out, plan);
        return plan;
    }
    const std::vector<shown_layer> shown = shown_layers(document);
    for (auto layer = shown.rbegin(); layer != shown.rend(); ++layer) {
        planned_layer planned = plan_layer(document, out, *layer);
        planned.frame = frames.places[layer->index];
        if (frames.recipes[planned.frame].frame) plan.layers.push_back(planned);
    }
    plan.frames = std::move(frames.recipes);
    return plan;
}

} // namespace

std::vector<int> needed_layers(const jiv::state& document)
{
    std::set<int, std::greater<>> needed;
    for (const shown_layer& layer : shown_layers(document)) {
        int index = layer.index;
        while (index < document.layer_count() && needed.insert(index).second)
            index = document.alpha_source_of(document.layer_at(index));
    }
    return {needed.begin(), needed.end()};
}

wide_rect widened(const rect& r)
{
    return {r.left, r.top, r.right, r.bottom};
}

frame_plan plan_render(jiv::state& document, int width, int height, double time, bool for_mask, bool patterns)
{
    output out{width, height, document.context_at(time), for_mask && document.mask_transforms_enabled()};
    out.context.resolution = cache_resolution_type::full;
    out.patterns = patterns;
    frame_plan plan = plan_output(document, out);
    for (planned_layer& layer : plan.layers)
        layer.safe_area = layer.safe_area && !for_mask;
    return plan;
}

frame_plan plan_from_memory(jiv::state& document, int width, int height, double time, bool whole)
{
    output out{width, height, document.context_at(time)};
    out.context.from_memory = true;
    out.whole = whole;
    out.patterns = true;
    return plan_output(document, out);
}

frame_plan plan_preview(jiv::state& document, int width, int height, double time, bool editing, point parity)
{
    output out{width, height, document.context_at(time), false, editing};
    out.context.from_memory = true;
    frame_plan plan = plan_output(document, out);
    plan.black_outside = true;
    plan.parity = parity;
    plan.channels = document.view();
    plan.checkerboard = document.back_color_transparent() && plan.channels != channel_view::alpha;
    return plan;
}

rect visible_rect(const jiv::state& document, int width, int height, point origin)
{
    using mask = jiv::state::mask_type_t;
    const rect whole{0, 0, width, height};
    jiv::state::size size = document.effective_mask_size();
    if (document.mask_type() == mask::crop_safe)
        size = {math::saturated(std::int64_t{size.width} * 9 / 10),
                math::saturated(std::int64_t{size.height} * 9 / 10)};
    else if (document.mask_type() != mask::crop)
        return whole;
    const point middle = document.mask_transforms_enabled() ? origin : point{width / 2, height / 2};
    rect visible = intersection(rect_around_point({within_reach(middle.x), within_reach(middle.y)},
                                                  within_reach(size.width), within_reach(size.height)),
                                whole);
    visible.right = std::max(visible.right, visible.left);
    visible.bottom = std::max(visible.bottom, visible.top);
    return visible;
}

rect crop_rect(const track_info& layer)
{
    const std::int64_t left = std::int64_t{layer.crop_xy.x} - layer.crop_wh.x / 2;
    const std::int64_t top = std::int64_t{layer.crop_xy.y} - layer.crop_wh.y / 2;
    return {within_reach(left), within_reach(top), within_reach(left + layer.crop_wh.x),
            within_reach(top + layer.crop_wh.y)};
}

wide_rect crop_rect_in_view(const track_info& layer, const jiv::state& document, wide_point centre)
{
    const track_info::factors scale = layer.scale_factors(document.zoom_x(), document.zoom());
    const ratio across{scale.nx, scale.dx}, down{scale.ny, scale.dy};
    const rect crop = crop_rect(layer);
    return {centre.x + across.of(crop.left), centre.y + down.of(crop.top), centre.x + across.of(crop.right),
            centre.y + down.of(crop.bottom)};
}

jiv::state::point comparison_position(const jiv::state& document)
{
    const track_info* const layer = document.comparison_layer(document.comparison_slot(0));
    return layer ? layer->pos : jiv::state::point{};
}

} // namespace views
