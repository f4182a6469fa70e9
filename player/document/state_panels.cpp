#include "player/document/state.h"

#include "player/document/shell_services.h"

#include <algorithm>

namespace jiv {

namespace {

bool set_in_window(bool& member, bool on)
{
    if (shell.full_screen()) return false;
    member = on;
    return true;
}

double fraction(double value)
{
    return value > 0 ? std::min(value, 1.0) : 0; // 0 for what isn't a number
}

int viewer_side(int pixels)
{
    return std::max(pixels, math::truncated(128 * shell.ui_scale()));
}

} // namespace

bool state::pp_visible() const
{
    return pp_visible_ && workspace_mode_ == 0 && !shell.full_screen();
}

bool state::infobar_visible() const
{
    return (workspace_mode_ == 0 ? infobar_visible_ : playback_infobar_) && !shell.full_screen();
}

bool state::timeline_visible() const
{
    return timeline_visible_ && !shell.full_screen();
}

bool state::pv_tooltip_enabled() const
{
    return pv_tooltip_enabled_ && !shell.full_screen();
}

bool state::set_pp_visible(bool on)
{
    if (workspace_mode_ != 0 || !set_in_window(pp_visible_, on)) return false;
    if (on) selection_changed_ = true;
    return true;
}

bool state::set_infobar_visible(bool on)
{
    return set_in_window(workspace_mode_ == 0 ? infobar_visible_ : playback_infobar_, on);
}

bool state::set_timeline_visible(bool on)
{
    return set_in_window(timeline_visible_, on);
}

bool state::set_pv_tooltip_enabled(bool on)
{
    return set_in_window(pv_tooltip_enabled_, on);
}

bool state::set_pp_position(double x, double y)
{
    if (shell.full_screen()) return false;
    pp_pos_ = {fraction(x), fraction(y)};
    return true;
}

state::metadata_viewer& state::metadata()
{
    return shell.full_screen() ? fs_metadata_ : metadata_;
}

const state::metadata_viewer& state::metadata() const
{
    return shell.full_screen() ? fs_metadata_ : metadata_;
}

void state::set_metadata_visible(bool on)
{
    metadata().visible = on;
    // What a file told of its place may be out of sight.
    const metadata_viewer stored = metadata();
    set_metadata_pos(stored.pos.x, stored.pos.y);
    set_metadata_width(stored.width);
    set_metadata_height(stored.height);
}

void state::set_metadata_pos(double x, double y)
{
    metadata().pos = {fraction(x), fraction(y)};
}

void state::set_metadata_width(int pixels)
{
    metadata().width = viewer_side(pixels);
}

void state::set_metadata_height(int pixels)
{
    metadata().height = viewer_side(pixels);
}

} // namespace jiv
