#include "player/views/compositor.h"

#include "player/document/shell_services.h"
#include "player/image/blend_images.h"
#include "player/image/conversions.h"
#include "player/image/image_pool.h"
#include "player/image/kernels.h"
#include "player/image/skin.h"
#include "player/media/channel_display.h"
#include "player/views/stereo_rows.h"

#include <algorithm>

namespace views {

namespace {

using std::size_t;

wide_rect shifted(const wide_rect& r, std::int64_t down)
{
    return {r.left, r.top + down, r.right, r.bottom + down};
}

rect narrowed(const wide_rect& r)
{
    return {within_reach(r.left), within_reach(r.top), within_reach(r.right), within_reach(r.bottom)};
}

bool contains(const wide_rect& outer, const wide_rect& inner)
{
    return outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right &&
           outer.bottom >= inner.bottom;
}

// Makes the tables that threads would otherwise make side by side.
void compile(const img::transfer& transfer)
{
    if (transfer.has_lut3d()) transfer.fixed_curve_table();
    for (const int k : {0, 1, 2}) {
        float offset, slope;
        if (!transfer.is_neutral_channel_fp(k) && !transfer.linear_channel_part(k, offset, slope))
            transfer.half_curve_table();
    }
}

// What a thread needs besides the rows it renders. It stays with the thread: the same sizes come again with
// every frame.
struct workspace {
    img::image_fp left_eye;
    img::image_fp adjusted;
    std::array<std::vector<float>, 4> converted;
    std::array<std::vector<float>, 4> scaled;
};
workspace& this_workspace()
{
    static thread_local workspace mine;
    return mine;
}

std::array<float*, 4> row_of(std::array<std::vector<float>, 4>& planes, size_t count, bool with_alpha)
{
    std::array<float*, 4> row{};
    for (size_t k = 0; k < (with_alpha ? 4 : 3); ++k) {
        if (planes[k].size() < count) planes[k].resize(count);
        row[k] = planes[k].data();
    }
    return row;
}

} // namespace

// Rows of the output, which lie in an image of their own.
struct compositor::canvas_rows {
    img::image_fp& picture;
    int top;
    wide_rect all;  // on the output
    wide_rect area; // where layers may show

    std::array<float*, 4> at(std::int64_t x, std::int64_t y) const
    {
        return planes_at(picture, static_cast<size_t>(y - top) * static_cast<size_t>(picture.width) +
                                      static_cast<size_t>(x));
    }
};

compositor::compositor(const frame_plan& plan)
    : plan_(plan), made_(plan.frames.size()), runs_(plan.frames.size())
{
    std::vector<bool> lends(plan.frames.size(), false);
    for (const frame_recipe& recipe : plan.frames)
        if (recipe.source >= 0) lends[static_cast<size_t>(recipe.source)] = true;
    std::vector<picture> frames(plan.frames.size());
    for (size_t i = 0; i < frames.size(); ++i)
        frames[i] = plan.frames[i].frame;
    for (size_t i = 0; i < frames.size(); ++i) {
        const frame_recipe& recipe = plan.frames[i];
        if (const img::image* const decoded = recipe.frame.decoded)
            runs_[i] = recipe.frame.through_bytes
                           ? img::float_runs::through_bytes(*decoded, *recipe.frame.transfer)
                           : img::float_runs(*decoded, *recipe.frame.transfer);
        const frame_recipe* const source =
            recipe.source >= 0 ? &plan.frames[static_cast<size_t>(recipe.source)] : nullptr;
        frames[i] =
            prepare_frame(recipe, source, source ? frames[static_cast<size_t>(recipe.source)] : picture(),
                          lends[i], made_[i]);
    }

    const bool shows_left = plan.views != target_view_type::right;
    const bool shows_right = plan.views == target_view_type::right || plan.views == target_view_type::both;
    for (const planned_layer& layer : plan.layers) {
        const picture& frame = frames[static_cast<size_t>(layer.frame)];
        const bool halves = layer.views == target_view_type::side_by_side_full ||
                            layer.views == target_view_type::side_by_side_half;
        if (shows_left && layer.views != target_view_type::right)
            add(layer, halves ? half_of(frame, false) : frame, left_);
        if (shows_right && layer.views != target_view_type::left)
            add(layer, halves ? half_of(frame, true) : frame, right_);
    }
    if (plan.checkerboard)
        if (const img::image* const tile = find_skin_image("checkerboard.tga"))
            img::image_to_image_fp(checkerboard_, *tile);
}

compositor::~compositor()
{
    for (img::image_fp& made : made_)
        img::image_fp_pool_put(made);
}

void compositor::add(const planned_layer& layer, const picture& frame, std::vector<shown>& to) const
{
    if (!frame || layer.across.n <= 0 || layer.down.n <= 0) return;
    const auto& runs = runs_[static_cast<size_t>(layer.frame)];
    shown added{&layer, frame, {}, runs ? &*runs : nullptr, {}};
    const std::int64_t width = layer.across.of(frame.width), height = layer.down.of(frame.height);
    const bool adjusts = layer.adjustment.has_value();
    added.bounds.left = layer.centre.x - (adjusts ? width / 2 : layer.across.of(frame.origin_x));
    added.bounds.top = layer.centre.y - (adjusts ? height / 2 : layer.down.of(frame.origin_y));
    added.bounds.right = added.bounds.left + width;
    added.bounds.bottom = added.bounds.top + height;

    const bool flip_x = layer.flip_x && !adjusts;
    added.scaled = layer.across.n != layer.across.d || flip_x;
    const std::int64_t left = std::max<std::int64_t>(added.bounds.left, 0);
    const std::int64_t right = std::min<std::int64_t>(added.bounds.right, plan_.width);
    if (added.scaled && left < right)
        added.columns = scaled_columns(frame.width, layer.across, left - added.bounds.left,
                                       static_cast<size_t>(right - left), flip_x);
    added.opaque = !adjusts && layer.opacity == 100 &&
                   img::row_blender(layer.alpha, layer.blend, 1, frame.has_alpha).replaces();
    if (adjusts) compile(layer.adjustment->transfer);
    to.push_back(std::move(added));
}

void compositor::render_rows(int top, int count, img::image_fp& out) const
{
    const auto prepare = [&](img::image_fp& picture) {
        img::allocate_image_fp(picture, plan_.width, count, true);
        const wide_rect all{0, top, plan_.width, top + count};
        return canvas_rows{picture, top, all, intersection(all, widened(plan_.visible))};
    };
    const canvas_rows rows = prepare(out);
    if (plan_.views == target_view_type::both) {
        img::image_fp& left = this_workspace().left_eye;
        render_eye(left_, prepare(left));
        render_eye(right_, rows);
        if (plan_.switch_views) out.swap(left);
        merge_stereo_rows(out, left, top, plan_.merge, plan_.parity);
    } else {
        render_eye(plan_.views == target_view_type::right ? right_ : left_, rows);
    }
    finish(rows);
}

row_range compositor::rows_showing(int frame, row_range own) const
{
    row_range rows{plan_.height, 0};
    for (const auto* const layers : {&left_, &right_})
        for (const shown& layer : *layers) {
            if (layer.plan->frame != frame) continue;
            const int bottom = within_reach(std::min<std::int64_t>(layer.bounds.bottom, plan_.height));
            for (int y = within_reach(std::max<std::int64_t>(layer.bounds.top, 0)); y < bottom; ++y) {
                const std::int64_t row = scaled_row(y - layer.bounds.top, layer.plan->down,
                                                    layer.frame.height, layer.plan->flip_y);
                if (row < own.top || row >= own.bottom) continue;
                rows.top = std::min(rows.top, y);
                rows.bottom = std::max(rows.bottom, y + 1);
            }
        }
    return rows.top < rows.bottom ? rows : row_range{};
}

void compositor::render_eye(const std::vector<shown>& layers, const canvas_rows& rows) const
{
    // What lies under an opaque layer costs nothing.
    size_t first = layers.size();
    while (first > 0) {
        const shown& layer = layers[first - 1];
        if (layer.opaque && contains(intersection(layer.bounds, layer.plan->clip), rows.all) &&
            contains(rows.area, rows.all))
            break;
        --first;
    }
    if (first == 0)
        fill_background(rows);
    else
        --first;
    for (; first < layers.size(); ++first)
        draw(layers[first], rows);
}

void compositor::fill_background(const canvas_rows& rows) const
{
    const img::color_fp& color = plan_.background;
    const bool everywhere = !plan_.black_outside || contains(rows.area, rows.all);
    const float values[4] = {color.blue, color.green, color.red, 0};
    for (size_t k = 0; k < 4; ++k)
        img::fill_plane_fp(everywhere ? values[k] : 0, rows.picture.planes[k].data(),
                           rows.picture.planes[k].size());
    if (!everywhere) fill_color_rect_fp(rows.picture, narrowed(shifted(rows.area, -rows.top)), color);
}

void compositor::draw(const shown& layer, const canvas_rows& rows) const
{
    const planned_layer& plan = *layer.plan;
    if (plan.adjustment) {
        adjust(layer, rows);
    } else {
        if (plan.show_clipped) {
            const wide_rect& all = rows.area;
            wide_rect kept = intersection(all, plan.clip);
            kept.right = std::max(kept.left, kept.right);
            kept.bottom = std::max(kept.top, kept.bottom);
            for (const wide_rect& rest : {wide_rect{all.left, all.top, all.right, kept.top},
                                          wide_rect{all.left, kept.top, kept.left, kept.bottom},
                                          wide_rect{kept.right, kept.top, all.right, kept.bottom},
                                          wide_rect{all.left, kept.bottom, all.right, all.bottom}})
                draw_frame(layer, rest, plan.opacity / 2, rows);
        }
        draw_frame(layer, plan.clip, plan.opacity, rows);
    }
    if (plan.border || plan.safe_area) draw_marks(layer, rows);
}

void compositor::draw_frame(const shown& layer, const wide_rect& clip, int opacity,
                            const canvas_rows& rows) const
{
    const wide_rect part = intersection(intersection(layer.bounds, clip), rows.area);
    if (part.empty() || opacity == 0) return;
    const planned_layer& plan = *layer.plan;
    const img::row_blender blend(plan.alpha, plan.blend, static_cast<float>(opacity) / 100,
                                 layer.frame.has_alpha);
    const auto count = static_cast<size_t>(part.width());
    const std::int64_t left = part.left - layer.bounds.left;

    std::array<const float*, 4> source{};
    std::int64_t last_y = -1;
    for (std::int64_t y = part.top; y < part.bottom; ++y) {
        const std::int64_t source_y =
            scaled_row(y - layer.bounds.top, plan.down, layer.frame.height, plan.flip_y);
        if (source_y != last_y)
            source =
                layer.scaled ? scale_row(layer, source_y, left, count) : row(layer, source_y, left, count);
        last_y = source_y;
        blend(source, rows.at(part.left, y), count);
    }
}

// Part of a row of the frame. What has to be made for it stands in the workspace of this thread.
std::array<const float*, 4> compositor::row(const shown& layer, std::int64_t y, std::int64_t left,
                                            size_t count) const
{
    const picture& frame = layer.frame;
    if (!layer.runs && !frame.invert_color && !frame.invert_alpha) return frame.row(y, left);
    const std::array<float*, 4> made = row_of(this_workspace().converted, count, frame.has_alpha);
    std::array<const float*, 4> source{made[0], made[1], made[2], made[3]};
    if (layer.runs)
        layer.runs->convert(frame.index(left, y), count, made);
    else
        source = frame.row(y, left);
    for (size_t k = 0; k < 4; ++k)
        if (source[k] && (k < 3 ? frame.invert_color : frame.invert_alpha)) {
            img::subtract_plane_from_fp(1, source[k], made[k], count);
            source[k] = made[k];
        }
    return source;
}

// The same of the scaled frame, whose columns `left` counts.
std::array<const float*, 4> compositor::scale_row(const shown& layer, std::int64_t y, std::int64_t left,
                                                  size_t count) const
{
    const auto source = row(layer, y, 0, static_cast<size_t>(layer.frame.width));
    const std::array<float*, 4> made = row_of(this_workspace().scaled, count, layer.frame.has_alpha);
    for (size_t k = 0; k < 4; ++k)
        if (made[k])
            layer.columns.apply(source[k], static_cast<size_t>(left - layer.columns.first()), count, made[k]);
    return {made[0], made[1], made[2], made[3]};
}

// Changes the colours under the layer and leaves alone how much they cover.
void compositor::adjust(const shown& layer, const canvas_rows& rows) const
{
    const planned_layer& plan = *layer.plan;
    const wide_rect part = intersection(intersection(layer.bounds, plan.clip), rows.area);
    if (part.empty() || plan.opacity == 0) return;
    const auto count = static_cast<size_t>(part.width());

    img::image_fp& adjusted = this_workspace().adjusted;
    img::allocate_image_fp(adjusted, static_cast<int>(part.width()), static_cast<int>(part.height()), false);
    const auto adjusted_row = [&](std::int64_t y) {
        return planes_at(adjusted, static_cast<size_t>(y - part.top) * count);
    };
    for (std::int64_t y = part.top; y < part.bottom; ++y)
        for (size_t k = 0; k < 3; ++k)
            img::copy_words(rows.at(part.left, y)[k], adjusted_row(y)[k], count);
    img::apply_transfer_fp(adjusted, plan.adjustment->transfer, false);
    if (plan.adjustment->invert)
        for (size_t k = 0; k < 3; ++k) {
            float* const values = adjusted.planes[k].data();
            img::subtract_plane_from_fp(1, values, values, adjusted.planes[k].size());
        }

    // The mask says how much each pixel changes.
    const img::row_blender blend(img::alpha_type::normal, img::blend_type::normal,
                                 static_cast<float>(plan.opacity) / 100, layer.frame.has_alpha);
    const std::int64_t left = part.left - layer.bounds.left;
    for (std::int64_t y = part.top; y < part.bottom; ++y) {
        const auto colors = adjusted_row(y);
        std::array<const float*, 4> source{colors[0], colors[1], colors[2], nullptr};
        if (layer.frame.has_alpha) {
            const std::int64_t source_y =
                scaled_row(y - layer.bounds.top, plan.down, layer.frame.height, false);
            source[3] = (layer.scaled ? scale_row(layer, source_y, left, count)
                                      : row(layer, source_y, left, count))[3];
        }
        std::array<float*, 4> target = rows.at(part.left, y);
        target[3] = nullptr;
        blend(source, target, count);
    }
}

void compositor::draw_marks(const shown& layer, const canvas_rows& rows) const
{
    const planned_layer& plan = *layer.plan;
    const int width = within_reach(layer.bounds.width()), height = within_reach(layer.bounds.height());
    const point centre{within_reach(plan.centre.x), within_reach(plan.centre.y - rows.top)};
    const rect clip = narrowed(shifted(rows.area, -rows.top));
    if (plan.border) {
        const int left = centre.x - width / 2, top = centre.y - height / 2;
        draw_clipped_outline(rows.picture, {left, top, left + width, top + height}, clip, plan.border_color);
    }
    if (plan.safe_area)
        draw_safe_area_marks(rows.picture, centre, width, height, jiv::shell.ui_scale(), plan.border_color,
                             !plan.border, clip);
}

void compositor::finish(const canvas_rows& rows) const
{
    channel_display_filter_fp(rows.picture, plan_.channels);
    const rect visible = narrowed(shifted(rows.area, -rows.top));
    if (checkerboard_.width > 0) tile_under_image(rows.picture, checkerboard_, {0, -rows.top}, &visible);
    if (plan_.grid)
        draw_grid(rows.picture, plan_.width,
                  {plan_.grid_origin.x, math::saturated(std::int64_t{plan_.grid_origin.y} - rows.top)},
                  plan_.grid_zoom[0], plan_.grid_zoom[1], visible);
}

} // namespace views
