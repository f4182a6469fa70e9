#include "player/commands/command_table.h"
#include "player/shell/commands.h"
#include "player/shell/on_layers.h"

#include <algorithm>

namespace {

using jiv::state;
using layer_point = state::layer_point;

bool has_layers(state& state)
{
    return state.layer_count() > 0;
}

auto move_in_stack(int rows)
{
    return [rows](state& s) { s.move_layer_in_stack(s.selected_layer_index(), rows); };
}
auto go_to(layer_point which)
{
    return [which](state& s) { s.go_to_layer_point(which); };
}
auto align(layer_point which)
{
    return [which](state& s) { s.align_selected_layers(which); };
}
auto shift(int frames)
{
    return [frames](state& s) { s.shift_selected_layer(frames); };
}
auto nudge(int x, int y)
{
    return [x, y](state& s) { s.nudge_selected_layers({x, y}); };
}
auto move_by_half(int x, int y)
{
    return [x, y](state& s) { s.move_selected_layer_by_half({x, y}); };
}

// The point is on the frame that shows, also where playing has stopped between two.
auto set_at_current(std::int32_t (track_info::*set)(double frame))
{
    return [set](state& s) {
        if (track_info* const layer = s.selected_layer()) (layer->*set)(math::truncated(s.time()));
    };
}

bool can_resize_to_mask(state& s)
{
    return s.has_selection() &&
           std::ranges::all_of(s.selection(), [&](int i) { return s.layer_at(i).has_settable_size(); });
}

void resize_to_mask(state& s)
{
    for (const int index : s.selection())
        s.layer_at(index).set_dimensions(s.mask_size().width, s.mask_size().height);
}

void register_stack_commands()
{
    register_commands({
        {"layer_delete_selected", "Delete selected layer", &state::layer_delete_selected,
         &state::has_selection},
        {"layer_delete_all", "Delete all layers", &state::layer_delete_all, has_layers},
        {"layer_select_up", "Select previous layer", &state::layer_select_up, has_layers},
        {"layer_select_down", "Select next layer", &state::layer_select_down, has_layers},
        {"layer_select_first", "Select first layer", [](state& s) { s.select_layer(0); }, has_layers},
        {"layer_select_last", "Select last layer", [](state& s) { s.select_layer(s.layer_count() - 1); },
         has_layers},
        {"layer_select_none", "Select no layer", &state::clear_selection},
        {"layer_select_all", "Select all layers", &state::layer_select_all, has_layers},
        {"layer_select_group", "Selects all layers that share a group ID with the selected",
         &state::layer_select_group, &state::can_select_group},
        {"layer_assign_group", "Synthesize a unique group ID and assign it to the selected layers",
         &state::layer_assign_group, [](state& s) { return s.selection().size() > 1; }},
        {"layer_move_selected_up", "Move selected layer up in Z-order", move_in_stack(-1),
         &state::single_selection},
        {"layer_move_selected_down", "Move selected layer down in Z-order", move_in_stack(1),
         &state::single_selection},
        {"layer_duplicate", "Duplicate current layer", &state::layer_duplicate, &state::has_selection},
        {"layer_duplicate_and_split", "Duplicate current layer, splitting it at the current frame",
         &state::layer_duplicate_and_split, &state::can_duplicate_and_split},
    });
}

void register_timing_commands()
{
    register_commands({
        {"layer_go_to_begin", "Go to layer start", go_to(layer_point::begin), &state::single_selection},
        {"layer_go_to_end", "Go to layer end", go_to(layer_point::end), &state::single_selection},
        {"layer_go_to_in", "Go to layer in point", go_to(layer_point::in), &state::single_selection},
        {"layer_go_to_out", "Go to layer out point", go_to(layer_point::out), &state::single_selection},
        {"layer_align_begin", "Align layer start at current frame", align(layer_point::begin),
         &state::has_selection},
        {"layer_align_end", "Align layer end at current frame", align(layer_point::end),
         &state::has_selection},
        {"layer_align_in", "Align layer in point at current frame", align(layer_point::in),
         &state::has_selection},
        {"layer_align_out", "Align layer out point at current frame", align(layer_point::out),
         &state::has_selection},
        {"layer_shift_left", "Shift layer left one frame", shift(-1), &state::single_selection},
        {"layer_shift_right", "Shift layer right one frame", shift(1), &state::single_selection},
        {"layer_set_in_at_current", "Set the in point of the selected layer at the current frame",
         set_at_current(&track_info::set_timeline_in_point), &state::single_selection},
        {"layer_set_out_at_current", "Set the out point of the selected layer at the current frame",
         set_at_current(&track_info::set_timeline_out_point), &state::single_selection},
        {"layer_position_after",
         "Position the in point of the selected layer at the out point\n  of the layer beneath",
         &state::layer_position_after, &state::can_position_after},
        {"layer_resize_to_timeline", "Resizes a single-frame or painted layer to cover the timeline",
         [](state& s) { s.resize_selected_layer(0, s.timeline_length()); },
         selected_layer_is(&track_info::can_cover)},
        {"layer_resize_to_workarea", "Resizes a single-frame or painted layer to cover the work area",
         [](state& s) { s.resize_selected_layer(s.work_area_begin(), s.work_area_end()); },
         selected_layer_is(&track_info::can_cover)},
    });
}

void register_placement_commands()
{
    register_commands({
        {"reset_layer_position", "Reset the position of the selected layer to 0,0",
         [](state& s) {
             s.place_selected_layer({0, 0});
         },
         &state::single_selection},
        {"layer_move_left", "Nudge the selected layers one pixel to the left", nudge(-1, 0),
         &state::has_selection},
        {"layer_move_right", "Nudge the selected layers one pixel to the right", nudge(1, 0),
         &state::has_selection},
        {"layer_move_up", "Nudge the selected layers one pixel up", nudge(0, -1), &state::has_selection},
        {"layer_move_down", "Nudge the selected layers one pixel down", nudge(0, 1), &state::has_selection},
        {"layer_half_width_left", "Move selected layer half width to the left", move_by_half(-1, 0),
         &state::single_selection},
        {"layer_half_width_right", "Move selected layer half width to the right", move_by_half(1, 0),
         &state::single_selection},
        {"layer_half_height_up", "Move selected layer half height up", move_by_half(0, -1),
         &state::single_selection},
        {"layer_half_height_down", "Move selected layer half height down", move_by_half(0, 1),
         &state::single_selection},
        {"layer_flip_x", "Flip layer horizontally", on_selected_layer(&track_info::flip_x),
         &state::single_selection, selected_layer_is(&track_info::flip_x)},
        {"layer_flip_y", "Flip layer vertically", on_selected_layer(&track_info::flip_y),
         &state::single_selection, selected_layer_is(&track_info::flip_y)},
        {"layer_toggle_visible", "Toggle layer visibility", on_selected_layers(&track_info::visible),
         &state::has_selection, selected_layer_is(&track_info::visible)},
        {"layer_toggle_disable_cc", "Disable/enable layer color corrections",
         on_selected_layer(&track_info::toggle_disable_cc), &state::single_selection,
         selected_layer_is([](const track_info& layer) { return layer.tf.disable_cc(); })},
        {"layer_toggle_crop", "Enable/disable layer crop rectangle", on_selected_layer(&track_info::crop),
         &state::single_selection, selected_layer_is(&track_info::crop)},
        {"layer_toggle_difference",
         "Toggle the blend mode of the selected layer between Normal and Difference",
         on_selected_layers(&track_info::toggle_difference_blend), &state::single_selection},
        {"layer_resize_to_mask", "Resize selected layer to mask", resize_to_mask, can_resize_to_mask},
    });
}

} // namespace

void register_layer_edit_commands()
{
    register_commands({{"undo", "Undo last action", &state::undo, &state::can_undo, {}, &state::undo_text}});
    register_stack_commands();
    register_timing_commands();
    register_placement_commands();
}
