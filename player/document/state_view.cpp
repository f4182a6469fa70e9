#include "player/document/state.h"

#include "player/document/shell_services.h"

#include <algorithm>
#include <cmath>

namespace jiv {

// --- Zoom and pan

void state::set_zoom(double factor)
{
    set_zoom_percent(math::truncated(factor * 100 + 1e-6)); // 0.29 * 100 is a hair less than 29
}

void state::set_zoom_percent(int percent)
{
    zoom_factor2_ = std::max(1, percent);
    zoom_is_stored_ = false;
}

void state::set_zoom_x(double factor)
{
    set_zoom(factor / aspect());
}

void state::zoom_in_step()
{
    const int z = zoom_factor2_;
    const int step = z >= 100 ? 100 : z >= 50 ? 50 : z >= 10 ? 10 : 1;
    set_zoom_percent(math::saturated((std::int64_t{z} / step + 1) * step));
}

void state::zoom_out_step()
{
    const int z = zoom_factor2_;
    const int step = z > 100 ? 100 : z > 50 ? 50 : z > 10 ? 10 : 1;
    set_zoom_percent((z - 1) / step * step);
}

void state::fit_zoom(int view_width, int view_height)
{
    const bool full_screen = shell.full_screen();
    const bool switched = full_screen != was_full_screen_;
    const bool fit = switched || (pan_position_ == point_fp() && zoom_factor2_ == 100);
    was_full_screen_ = full_screen;
    if (switched && !full_screen) {
        pan_position_ = windowed_pan_;
        zoom_factor2_ = windowed_zoom_;
        return;
    }
    if (switched) {
        windowed_pan_ = pan_position_;
        windowed_zoom_ = zoom_factor2_;
    }
    reset_pan();
    reset_zoom();
    if (fit) set_zoom(fitting_zoom(view_width, view_height));
}

double state::fitting_zoom(int view_width, int view_height) const
{
    // The box around the origin that holds every visible layer.
    double width = tracks_.empty() ? 320 : 0;
    double height = tracks_.empty() ? 380 : 0;
    for (const track_info& layer : tracks_) {
        if (!layer.visible) continue;
        const size shown = layer.scaled_size(1, 1);
        width = std::max(width, 2 * std::abs(double(layer.pos.x)) + shown.width);
        height = std::max(height, 2 * std::abs(double(layer.pos.y)) + shown.height);
    }
    if (width <= 0 || height <= 0) return 1;
    return std::min(view_width / (width * aspect()), view_height / height);
}

void state::set_pan_position(point_fp position)
{
    if (!std::isfinite(position.x) || !std::isfinite(position.y)) return;
    pan_position_ = position;
    pan_is_stored_ = false;
}

void state::set_aspect(double value)
{
    if (!std::isfinite(value) || value <= 0) return;
    aspect_enabled_ = value != 1;
    if (aspect_enabled_) aspect_ = value;
}

state::point state::image_to_view(point image) const
{
    const auto place = [](int pan, int x, double factor) {
        return math::saturated(std::int64_t{math::nearest(pan * factor)} + math::nearest(x * factor));
    };
    return {place(pan().x, image.x, zoom_x()), place(pan().y, image.y, zoom())};
}

state::point state::screen_to_image_scale(point view) const
{
    return {math::nearest(view.x / zoom_x()), math::nearest(view.y / zoom())};
}

// --- The mask and other overlays

state::size state::effective_mask_size() const
{
    if (!mask_transforms_enabled_) return mask_size_;
    return {math::nearest(mask_size_.width * zoom_x()), math::nearest(mask_size_.height * zoom())};
}

state::size state::view_image_size() const
{
    return comparison_shown() ? comparison_image_size() : effective_mask_size();
}

bool state::set_mask_size(int width, int height)
{
    if (width < 16 || width > 65536 || height < 16 || height > 32768) return false;
    mask_size_ = {width, height};
    return true;
}

bool state::set_mask_width(int width)
{
    return set_mask_size(mask_transforms_enabled_ ? math::nearest(width / zoom_x()) : width,
                         mask_size_.height);
}

bool state::set_mask_height(int height)
{
    return set_mask_size(mask_size_.width,
                         mask_transforms_enabled_ ? math::nearest(height / zoom()) : height);
}

void state::mask_size_from_selected_layer()
{
    const track_info* const layer = selected_layer();
    if (!layer) return;
    const size shown = layer->scaled_size(1, 1);
    set_mask_size(shown.width, shown.height);
}

state::safe_area_type_t state::safe_area() const
{
    return safe_area_active_ ? safe_area_type_ : safe_area_type_t::none;
}

state::mask_type_t state::mask_type() const
{
    return safe_area_active_ ? mask_type_ : mask_type_t::none;
}

void state::set_safe_area(safe_area_type_t kind)
{
    safe_area_active_ = kind != safe_area_type_t::none;
    if (safe_area_active_) safe_area_type_ = kind;
}

void state::set_mask_type(mask_type_t kind)
{
    if (kind != mask_type_t::none) {
        if (!safe_area_active_) safe_area_type_ = safe_area_type_t::none;
        safe_area_active_ = true;
        mask_type_ = kind;
    } else if (safe_area() != safe_area_type_t::none) {
        mask_type_ = mask_type_t::none;
    } else {
        safe_area_active_ = false;
    }
}

void state::toggle_mask()
{
    safe_area_active_ = !safe_area_active_;
    if (!safe_area_active_ || safe_area_type_ != safe_area_type_t::none || mask_type_ != mask_type_t::none)
        return;
    // Switched on, there has to be something to see.
    safe_area_type_ = safe_area_type_t::blue;
    mask_type_ = mask_type_t::transparent;
}

} // namespace jiv
