#include "player/base/text.h"
#include "player/commands/command_table.h"
#include "player/document/copied_layers.h"
#include "player/document/opening_together.h"
#include "player/document/patient_work.h"
#include "player/export/command_file.h"
#include "player/export/layer_texts.h"
#include "player/image/conversions.h"
#include "player/persistence/composition_file.h"
#include "player/shell/command_line.h"
#include "player/shell/command_words.h"
#include "player/shell/commands.h"
#include "player/shell/composition_files.h"
#include "player/shell/composition_size.h"
#include "player/shell/dropped_files.h"
#include "player/shell/selected_layer.h"
#include "player/shell/view.h"
#include "player/widgets/clipboard.h"

#include <algorithm>
#include <memory>
#include <stdexcept>

namespace {

using jiv::state;

void copy_text(const std::string& text)
{
    if (!text.empty()) clipboard_put_text(utf8_to_wide(text));
}

struct layers_form : player_form {
    explicit layers_form(jiv::copied_layers selected) : layers(std::move(selected)) {}
    std::vector<unsigned char> pack() const override { return pack_composition(layers.composition); }

    jiv::copied_layers layers;
};

void copy_layer(state& state)
{
    img::image frame;
    const bool has_frame = copy_selected_layer_frame(state, frame);
    clipboard_put_forms(layer_as_command_text(state), selected_layer_frame_path(state, true),
                        has_frame ? &frame : nullptr,
                        std::make_shared<layers_form>(copy_selected_layers(state)));
}

void copy_frame(state& state)
{
    img::image frame;
    if (copy_selected_layer_frame(state, frame)) clipboard_put_image(frame);
}

void copy_mask(state& state)
{
    img::image picture;
    image_fp_to_image(render_mask_image_fp(state), picture, true);
    clipboard_put_image(picture);
}

void copy_screen()
{
    clipboard_put_image(copy_window_image());
}

bool has_command_text()
{
    return is_command_text(wide_to_utf8(clipboard_offered().text.value_or(u"")));
}

bool has_files()
{
    return clipboard_offered().files;
}

bool has_image()
{
    return clipboard_offered().image;
}

bool has_layers()
{
    return clipboard_offered().player_form;
}

// False when a newer player has copied them: its text says what it can to this one.
bool paste_layers(state& document)
{
    jiv::copied_layers copied{document.new_composition()};
    if (const auto own = std::dynamic_pointer_cast<const layers_form>(clipboard_own_form())) {
        copied = own->layers;
    } else {
        const std::vector<unsigned char> packed = clipboard_get_player_form();
        if (packed.empty()) throw std::runtime_error("The player that was copied from doesn't answer");
        try {
            unpack_composition(packed, copied.composition);
        } catch (const io::invalid_version&) {
            return false;
        }
    }
    for (track_info& layer : copied.composition.tracks_)
        change_patiently(layer, open_stored_source);
    const jiv::opening_together layers;
    add_copied_layers(document, std::move(copied));
    return true;
}

bool is_grade(const std::string& text)
{
    const std::vector<std::string> words = split_command_words(join_command_lines(text));
    return words.size() > 1 && std::all_of(words.begin() + 1, words.end(), is_color_option);
}

void paste_command_text(state& state)
{
    await_clipboard();
    if (!has_command_text()) return;
    const std::string text = wide_to_utf8(*clipboard_offered().text);
    if (!is_grade(text)) return run_command_text(text);
    if (!state.has_selection()) required_layer(state); // says so once, not for each word
    const std::vector<int> selected(state.selection().begin(), state.selection().end());
    for (const int index : selected) {
        state.select_layer(index);
        run_command_text(text);
    }
    state.set_selection(selected);
}

void paste_files(bool still)
{
    await_clipboard();
    open_dropped_paths(clipboard_get_file_list(), still, false, false);
}

void paste_image(state& state)
{
    await_clipboard();
    auto image = clipboard_get_image();
    if (!image) throw std::runtime_error("There is no picture on the clipboard");
    state.add_image_layer(std::make_shared<img::image>(std::move(*image)));
}

void paste(state& state)
{
    await_clipboard();
    if (has_layers() && paste_layers(state)) return;
    if (has_command_text())
        paste_command_text(state);
    else if (has_files())
        paste_files(false);
    else if (has_image())
        paste_image(state);
}

} // namespace

void register_clipboard_commands()
{
    register_commands({
        {"clipboard_copy_layer",
         "Copy a description of the selected layer and its current frame\n  to the clipboard", copy_layer,
         &state::has_selection},
        {"clipboard_copy_frame", "Copy the current frame of the selected layer to the clipboard", copy_frame,
         &state::single_selection},
        {"clipboard_copy_cc", "Copy the color corrections of the selected layer to the clipboard",
         [](state& state) { copy_text(selected_layer_cc_text(state)); }, &state::single_selection},
        {"clipboard_copy_layer_as_nk", "Copy the the selected layer to the clipboard as a Nuke script",
         [](state& state) { copy_text(layer_as_nuke_text(state)); }, &state::has_selection},
        {"clipboard_copy_mask", "Copy an image of the mask contents to the clipboard",
         noting_failure(copy_mask), always, no_mark, named_with_size("clipboard_copy_mask")},
        {"clipboard_copy_screen", "Copy an image of the window contents to the clipboard",
         noting_failure(copy_screen)},
        {"clipboard_paste", "Paste the contents of the clipboard as a new layer", noting_failure(paste),
         [] { return has_layers() || has_command_text() || has_files() || has_image(); }},
        {"clipboard_paste_jivcmd",
         "Paste the contents of the clipboard, which should be text in .jivcmd format,\n  as a new layer",
         paste_command_text, has_command_text},
        {"clipboard_paste_frame", "Paste the contents of the clipboard as a new single frame layer",
         [] { paste_files(true); }, has_files},
        {"clipboard_paste_image",
         "Paste the image on the clipboard as a new clipboard layer,\n  ignoring other formats",
         noting_failure(paste_image), has_image},
    });
}
