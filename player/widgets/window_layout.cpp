/*
 * Derives the preview's area from the window's size and the document, converts pointer positions
 * and fits the zoom. lay_out_window stores the size that the others measure with, so it has to
 * come first. A fit is remembered in `fitted`: while the document still has exactly that outlook,
 * each new size fits it again, and a pan or zoom by somebody else ends this. follow_full_screen
 * asks the shell for its state and so has to run after the switch.
 */
#include "player/widgets/window_layout.h"

#include "player/document/shell_services.h"
#include "player/document/state.h"
#include "player/widgets/scaled.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// Zero until the first lay_out_window, which the functions below take as having no window yet.
ui::point size;

// The pan and the zoom.
struct outlook {
    jiv::state::point_fp pan;
    double zoom = 1;
    // Exact comparison is meant: what is read back unchanged is equal, and the slightest change
    // isn't.
    friend bool operator==(const outlook&, const outlook&) = default;
};
// Set when the picture has been made to fit: it goes on fitting, whatever sizes the window takes, until
// somebody changes the outlook.
std::optional<outlook> fitted;
// Lets the picture go on fitting after full screen if it did so before.
bool fitted_before_full_screen = false;

outlook present_outlook()
{
    return {jiv::document().pan_position(), jiv::document().zoom()};
}

void fit_again()
{
    // Resetting comes first because reset_pan_and_zoom remembers a fit only if it finds the
    // default outlook.
    jiv::document().reset_pan();
    jiv::document().reset_zoom();
    reset_pan_and_zoom();
}

int preview_width()
{
    // A window narrower than the panel leaves no preview, not a negative width.
    return std::max(0, size.x - property_panel_width());
}

// Where the preview ends.
int layout_height()
{
    const jiv::state& document = jiv::document();
    const int rows = visible_track_rows();
    if (rows < 0) return document.infobar_visible() ? size.y - 3 : size.y;
    // At a scale of 1, a height of 600 and 3 rows of 20 leave 600 - 75 - 60 = 465, or 495 without
    // the timeline.
    const int y = math::truncated(size.y - 75 * scale() - track_row_pitch() * rows);
    return document.workspace_mode() == 0 ? y : math::truncated(y + 30 * scale()); // it has no timeline
}

} // namespace

double track_row_pitch()
{
    // Only the 19 is cut to whole pixels, so the pitch may have a fraction: 28 + 1.5 = 29.5 at a
    // scale of 1.5. Multiply by the rows before truncating.
    return math::truncated(19 * scale()) + scale();
}

int timeline_axis_width(int window_width)
{
    return window_width - math::truncated(170 * scale());
}

int property_panel_width()
{
    return jiv::document().pp_visible() ? math::truncated(207 * scale()) : 0;
}

void lay_out_window(int width, int height)
{
    if (size == ui::point{width, height}) return;
    size = {width, height};
    // An empty `fitted` equals no outlook, so a picture that was never fitted is left alone.
    if (fitted == present_outlook()) fit_again();
}

int visible_track_rows()
{
    const jiv::state& document = jiv::document();
    // -1 means no timeline at all, while 0 is one without rows; layout_height treats them
    // differently.
    if (!document.timeline_visible()) return -1;
    const int fitting = math::truncated((size.y - 75 * scale()) / track_row_pitch());
    // A height of 50 gives -25 / 20, truncated to -1, which without the lower limit would be taken
    // for a hidden timeline.
    return std::max(0, std::min({fitting, document.layer_count(), document.track_max()}));
}

ui::point window_layout_point()
{
    return {size.x / 2, layout_height()};
}

ui::point preview_layout_point()
{
    return {preview_width() / 2, layout_height()};
}

ui::point window_point_to_composition(ui::point at)
{
    const jiv::state& document = jiv::document();
    const ui::point end = preview_layout_point();
    const auto image = [](int distance, double zoom, int pan) {
        // floor keeps the two sides of the centre apart: at a zoom of 2, a distance of 1 gives 0
        // and -1 gives -1. The subtraction is done in 64 bits, since its result may not fit in an
        // int.
        return math::saturated(std::int64_t{math::nearest(std::floor(distance / zoom))} - pan);
    };
    // end.x is already the middle, but end.y is the lower edge and has to be halved.
    return {image(at.x - end.x, document.zoom_x(), document.pan().x),
            image(at.y - end.y / 2, document.zoom(), document.pan().y)};
}

ui::point window_point_to_preview_centre(ui::point at)
{
    const ui::point end = window_layout_point();
    return {at.x - end.x, at.y - end.y / 2};
}

void fit_zoom_to_window()
{
    jiv::state& document = jiv::document();
    document.reset_pan();
    document.reset_zoom();
    document.fit_zoom(preview_width(), layout_height());
    fitted = present_outlook();
}

void fit_zoom_to_mask()
{
    jiv::state& document = jiv::document();
    document.reset_pan();
    document.reset_zoom();
    // The result isn't remembered in `fitted`, unlike that of fit_zoom_to_window.
    document.fit_zoom(document.mask_size().width, document.mask_size().height);
}

void reset_pan_and_zoom()
{
    using mask = jiv::state::mask_type_t;
    jiv::state& document = jiv::document();
    // Has to be read before the zoom changes: only a fit that starts from the default outlook is
    // kept up.
    const bool fits = present_outlook() == outlook();
    if (size.x <= 0) {
        document.reset_pan();
        document.reset_zoom();
        // Without a window there's nothing to fit to, so the wish is noted for the first
        // lay_out_window. A second call takes it back.
        fitted = fits && !fitted ? std::optional<outlook>(outlook()) : std::nullopt;
        return;
    }
    ui::point room{preview_width(), layout_height()};
    if (!jiv::shell.full_screen() &&
        (document.mask_type() == mask::crop || document.mask_type() == mask::crop_safe)) {
        const jiv::state::size shown = document.effective_mask_size();
        // The smaller side counts each time: a room of 800 x 600 and a mask of 1000 x 400 give 800
        // x 400.
        room = {std::min(room.x, shown.width), std::min(room.y, shown.height)};
    }
    document.fit_zoom(room.x, room.y);
    fitted = fits ? std::optional<outlook>(present_outlook()) : std::nullopt;
}

void follow_full_screen()
{
    if (size.x > 0) {
        // Both are read first, as reset_pan_and_zoom overwrites `fitted`.
        const bool enters = jiv::shell.full_screen(), fits = fitted == present_outlook();
        reset_pan_and_zoom();
        // In full screen the picture always goes on fitting; after it, only if it did before.
        fitted = enters ? std::optional<outlook>(present_outlook()) : std::nullopt;
        if (!enters && fitted_before_full_screen) fit_again();
        fitted_before_full_screen = enters && fits;
    } else if (jiv::shell.full_screen()) {
        fitted = outlook(); // unless somebody has chosen another one
    }
}

ui::point window_size_to_fit()
{
    jiv::state& document = jiv::document();
    ui::point content;
    if (document.mask_type() != jiv::state::mask_type_t::none) {
        content = {document.effective_mask_size().width, document.effective_mask_size().height};
    } else {
        const auto [left, top, right, bottom] = document.extents();
        // Nothing to show: the empty point tells the caller that there's no size to take.
        if (left >= right || top >= bottom) return {};
        // Moves the middle of the extents to the centre: from 100 to 300 the pan becomes -200.
        document.set_pan({-(left + right) / 2, -(top + bottom) / 2});
        content = {math::nearest(document.zoom_x() * (right - left)),
                   math::nearest(document.zoom() * (bottom - top))};
    }
    if (content.x <= 0 || content.y <= 0) return {};
    fitted.reset(); // the window takes the picture's size, and not the other way round
    // What else is in the window keeps its size.
    return {math::sum(content.x, property_panel_width()),
            math::saturated(std::int64_t{content.y} + size.y - layout_height())};
}
