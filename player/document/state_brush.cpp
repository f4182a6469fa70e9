#include "player/document/brush_tip.h"
#include "player/document/undo_records.h"

#include "player/image/compositing.h"

#include <algorithm>
#include <cmath>

namespace jiv {

namespace {

// Where a point of the composition lies on a layer's canvas, the way the layer is drawn.
state::point_fp on_canvas(state::point_fp point, const track_info& layer, const img::image& canvas)
{
    const track_info::factors scale = layer.scale_factors(1, 1);
    const auto placed = [](double distance, std::int64_t n, std::int64_t d, int origin, bool flip, int size) {
        const double at = origin + distance * static_cast<double>(d) / static_cast<double>(n);
        return flip ? size - at : at;
    };
    return {
        placed(point.x - layer.pos.x, scale.nx, scale.dx, canvas.attributes[0], layer.flip_x, canvas.width),
        placed(point.y - layer.pos.y, scale.ny, scale.dy, canvas.attributes[1], layer.flip_y, canvas.height)};
}

} // namespace

void state::set_brush_size(int pixels)
{
    const int old = std::exchange(brush_size_, std::clamp(pixels, 1, 400));
    if (brush_size_ != old) rebuild_brush_tips();
}

void state::set_brush_softness(int percent)
{
    const int old = std::exchange(brush_softness_, std::clamp(percent, 0, 100));
    if (brush_softness_ != old) rebuild_brush_tips();
}

void state::set_brush_spacing(int percent)
{
    brush_spacing_ = std::clamp(percent, 5, 400);
}

int state::brush_opacity() const
{
    return math::nearest(brush_color_.alpha * 100 / 255.0);
}

void state::set_brush_opacity(int percent)
{
    brush_color_.alpha = static_cast<std::uint8_t>(std::clamp(math::nearest(percent * 2.55), 0, 255));
}

const img::image& state::brush_tip(int phase_x, int phase_y)
{
    img::image& tip = brush_tips_.edit()[brush_phases * phase_x + phase_y];
    build_brush_tip(tip, brush_size_, brush_softness_, phase_x, phase_y);
    return tip;
}

bool state::can_paint_selected_layer() const
{
    const track_info* const layer = selected_layer();
    return layer && layer->visible && layer->is_brush_at(current_position()) && !comparison_shown();
}

bool state::selected_layer_has_painting() const
{
    const track_info* const layer = selected_layer();
    return layer && layer->has_brush_image_at(current_position());
}

void state::begin_brush_stroke()
{
    const track_info* const layer = selected_layer();
    if (!layer || !layer->is_brush_at(current_position())) return;
    const int frame = layer->source_frame_index_at(current_position());
    strokes_++;
    set_undo_action(std::make_shared<undo_brush_stroke>(*layer, frame));
}

void state::paint_brush_at(double x, double y, bool erase)
{
    track_info* const layer = selected_layer();
    img::image* const canvas = layer ? layer->brush_image_at(current_position()) : nullptr;
    if (!canvas) return;
    const point_fp at = on_canvas({x, y}, *layer, *canvas);
    if (!std::isfinite(at.x) || !std::isfinite(at.y)) return; // so small that nothing of it shows
    const point pixel{math::nearest(std::floor(at.x)), math::nearest(std::floor(at.y))};
    const auto phase = [](double v) { return static_cast<int>((v - std::floor(v)) * brush_phases); };
    const img::image& tip = brush_tip(phase(at.x), phase(at.y));
    if (erase)
        img::erase_with_brush_tip(*canvas, tip, pixel);
    else
        img::composite_mask_in_color(*canvas, tip, pixel, brush_color_, 0);
    const int top = pixel.y - tip.attributes[1];
    layer->note_painted_rows(top, top + tip.height);
}

void state::paint_brush_at_view_point(double x, double y, bool erase)
{
    paint_brush_at(x / zoom_x() - pan().x, y / zoom() - pan().y, erase);
}

void state::clear_brush_frame()
{
    if (!selected_layer_has_painting()) return;
    track_info& layer = *selected_layer();
    lib::shared_value<img::image> nothing;
    if (layer.source_type == ti_source_type::brush) nothing = blank_canvas(layer.width, layer.height);
    const int frame = layer.source_frame_index_at(current_position());
    auto record = std::make_shared<undo_clear_canvas>(layer, frame);
    layer.set_painting(frame, nothing);
    strokes_++;
    set_undo_action(std::move(record));
}

} // namespace jiv
