#include "player/base/messages.h"
#include "player/commands/command_table.h"
#include "player/shell/color_choice.h"
#include "player/shell/command_line.h"
#include "player/shell/commands.h"
#include "player/shell/file_dialogs.h"
#include "player/shell/recent_layers.h"
#include "player/shell/selected_layer.h"
#include "player/shell/small_dialogs.h"

#include <algorithm>
#include <cstdio>

namespace {

using jiv::state;

// "width,height,length"
auto add_sized(bool (state::*add)(int width, int height, int length))
{
    return [add](state& state, const std::string& argument) {
        state.clear_selection(); // the words behind it are for the new layer and for no other
        int width, height, length;
        return std::sscanf(argument.c_str(), "%d,%d,%d", &width, &height, &length) == 3 &&
               (state.*add)(width, height, length);
    };
}

// The same without an argument: as large as what the layer is for.
auto add_covering(bool (state::*add)())
{
    return [add](state& state) { (state.*add)(); };
}

auto replace_with(bool single_image)
{
    const auto replace = noting_failure([single_image](state& state, const std::string& path) {
        required_layer(state);
        replace_selected_layer_and_remember(media_path(path), single_image);
    });
    return [replace](state& state, const std::string& path) {
        return is_file_name(path) && replace(state, path);
    };
}

void choose_layer()
{
    std::string path;
    if (open_media_dialog(path, translate("add_layer_title")))
        open_or_add_layer_by_path(path, with_its_sequence, at_the_beginning, one_view);
}

// Several layers take their files from another folder.
void choose_replacement(state& state)
{
    if (state.selected_layer()) {
        std::string path = selected_layer_source_path(state);
        if (open_media_dialog(path, translate("layer_replace_with_title")))
            replace_selected_layer_and_remember(path, false);
    } else if (state.has_selection()) {
        std::string folder;
        if (choose_directory_dialog(translate("selection_replace_with_title"), folder))
            replace_selected_layers_folder(folder);
    }
}

void new_text_layer(state& state)
{
    std::u16string text;
    if (!edit_text_dialog(text) || !state.add_text_layer(text)) return;
    track_info& layer = state.layer_at(0);
    layer.set_height(std::max(layer.height, layer.needed_text_height(state.context())));
}

// "right,-4": the layer's edge lies on the mask's, moved by so many pixels.
bool align_to_mask(state& state, const std::string& argument)
{
    track_info& layer = required_layer(state);
    const std::size_t comma = argument.find(',');
    const std::string side = argument.substr(0, comma);
    int offset = 0;
    if (comma != std::string::npos) std::sscanf(argument.c_str() + comma + 1, "%d", &offset);

    const state::size mask = state.mask_size();
    const state::size shown = layer.scaled_size(1, 1);
    const int left = shown.width / 2 - mask.width / 2;
    const int top = shown.height / 2 - mask.height / 2;
    const auto moved = [offset](int edge) { return math::sum(edge, offset); };
    if (side == "left")
        layer.pos.x = moved(left);
    else if (side == "center")
        layer.pos.x = offset;
    else if (side == "right")
        layer.pos.x = moved(left + mask.width - shown.width);
    else if (side == "top")
        layer.pos.y = moved(top);
    else if (side == "middle")
        layer.pos.y = offset;
    else if (side == "bottom")
        layer.pos.y = moved(top + mask.height - shown.height);
    else
        return false;
    return true;
}

} // namespace

void register_layer_commands()
{
    register_commands({
        {"new_adjustment_layer=width,height,length", "Adds a new adjustment layer",
         add_sized(&state::add_adjustment_layer)},
        {"new_brush_layer=width,height,length", "Adds a new brush layer", add_sized(&state::add_brush_layer)},
        {"new_brush_sequence_layer=width,height,length", "Adds a new brush sequence layer",
         add_sized(&state::add_brush_sequence_layer)},
        {"new_text_layer=width,height,length", "Adds a new text layer", add_sized(&state::add_text_layer)},
        {"new_video_layer=device", "Adds a new video layer",
         [](state& state, const std::string&) { return state.clear_selection(), false; }}, // no devices
        {"new_adjustment_layer", "Adds a new adjustment layer", add_covering(&state::add_adjustment_layer)},
        {"new_brush_layer", "Adds a new brush layer", add_covering(&state::add_brush_layer)},
        {"new_brush_sequence_layer", "Adds a new brush sequence layer",
         add_covering(&state::add_brush_sequence_layer)},
        {"new_text_layer", "Adds a new text layer", new_text_layer},
        {"clear_canvas", "Clear layer canvas", &state::clear_brush_frame,
         &state::selected_layer_has_painting},
        {"internal.set_brush_color", "~", [] {}, &state::can_paint_selected_layer},
        {"internal_copy_color", "~", internal_copy_color},
        {"add_layer", "Open the Add Layer dialog", choose_layer},
        {"layer_replace_with", "Open the Replace With... dialog and replace the current layer",
         choose_replacement, &state::has_selection},
        {"layer_replace_with=filename", "Replace the current layer with 'filename'", replace_with(false)},
        {"layer_replace_with_image=filename",
         "Replace the current layer with 'filename', treating it as a still image", replace_with(true)},
        {"add_recent_layer=K",
         "Add the recent layer with index K (starting from 1) as if chosen\n  from the Add Recent menu",
         add_recent_layer},
        {"layer_align_to_mask={left,center,right,top,middle,bottom}[,offset]",
         "Align layer to a mask edge or center, with an optional integer offset", align_to_mask},
    });
}
