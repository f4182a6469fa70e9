#include "player/base/command_messages.h"
#include "player/base/messages.h"
#include "player/base/paths.h"
#include "player/base/usage.h"
#include "player/commands/command_table.h"
#include "player/document/patient_work.h"
#include "player/export/frame_for_save.h"
#include "player/export/replaced_file.h"
#include "player/export/run_saves.h"
#include "player/export/save_words.h"
#include "player/shell/commands.h"
#include "player/shell/composition_size.h"
#include "player/shell/file_dialogs.h"
#include "player/shell/main_window.h"
#include "player/shell/progress_dialog.h"
#include "player/shell/save_dialogs.h"
#include "player/shell/selected_layer.h"
#include "player/shell/view.h"

#include <memory>
#include <stdexcept>
#include <type_traits>
#include <utility>

namespace {

using jiv::state;

img::image_fp frame_to_save(state& state, bool straight)
{
    required_layer(state);
    img::image_fp frame;
    if (!copy_selected_layer_frame_fp(state, straight, frame))
        throw std::runtime_error("There is no frame to save");
    return frame;
}

template <class Picture>
void save_picture(const state& state, Picture picture, const std::string& path,
                  const img::export_options& options = {})
{
    const auto save = [picture = std::make_shared<const Picture>(std::move(picture)), path, options] {
        if constexpr (std::is_same_v<Picture, img::image_fp>)
            img::save_image_fp(*picture, path, {}, options);
        else
            img::save_image(*picture, path, {}, options);
        return true;
    };
    if (!work_patiently(path, save, picture_time)) return note_failed_file();
    forget_replaced_file(state, path);
}

void save_frame(state& state, const std::string& path)
{
    save_picture(state, frame_to_save(state, has_straight_alpha(path)), path);
}

// A render without a window doesn't show at which detail the composition's user looked when saving it.
void tell_of_stored_view(state& state)
{
    const bool is_zoomed = std::exchange(state.zoom_is_stored_, false) && state.zoom() != 1;
    const bool is_moved = std::exchange(state.pan_is_stored_, false) && !state.mask_transforms_enabled() &&
                          state.pan() != state::point();
    if (main_window() || (!is_zoomed && !is_moved)) return;
    command_printf("The composition is saved as its window showed it, with a zoom of %d and a pan of %d,%d: "
                   "--zoom=100 --pan=0,0 before this shows all of it\n",
                   state.zoom_factor2_, state.pan().x, state.pan().y);
}

void save_mask(state& state, const std::string& path)
{
    tell_of_stored_view(state);
    save_picture(state, render_mask_image_fp(state), path);
}

void save_layer(state& state, const std::string& argument)
{
    if (!run_save_layer_as(state, required_layer(state), argument)) note_failed_file();
}

void save_mask_sequence(state& state, const std::string& argument)
{
    if (parse_save_words(argument).extension != ".wav") tell_of_stored_view(state);
    if (!run_save_mask_as_sequence(state, argument)) note_failed_file();
}

// The dialogs. What is saved is the picture from before: the document goes on while they are open.

bool ask_for_image(std::string& path, const std::u16string& title)
{
    if (!save_image_dialog(path, title)) return false;
    note_exported_file_type(path_extension(path));
    return true;
}

void save_frame_as(state& state)
{
    img::image_fp frame = frame_to_save(state, true);
    const bool hides_colors = has_hidden_colors(required_layer(state));
    std::string path = selected_layer_frame_stem(state);
    if (!ask_for_image(path, translate("save_frame_as_title"))) return;
    if (hides_colors && !has_straight_alpha(path)) multiply_by_alpha(frame);
    save_picture(state, std::move(frame), path);
}

void save_mask_as_image(state& state)
{
    std::optional<jiv::state> composition = choose_composition_size(state);
    if (!composition) return;
    img::image_fp picture = render_mask_image_fp(*composition);
    std::string path;
    if (ask_for_image(path, with_composition_size("save_mask_as_image.title", *composition)))
        save_picture(state, std::move(picture), path, {.ignore_alpha = true});
}

void save_screen_as(state& state)
{
    img::image picture = copy_window_image();
    std::string path;
    if (!ask_for_image(path, translate("save_screen_as_title"))) return;
    save_picture(state, std::move(picture), path, {.ignore_alpha = true});
}

} // namespace

void register_save_commands()
{
    register_commands({
        {"save_screen_as", "Open the Save Screen As dialog", noting_failure(save_screen_as)},
        {"save_frame_as", "Open the Save Frame As dialog", noting_failure(save_frame_as),
         selected_layer_has_frame},
        {"save_mask_as_image", "Opens the Save Mask as Image dialog", noting_failure(save_mask_as_image),
         always, no_mark, named_with_size("save_mask_as_image")},
        {"save_frame_as=filename", "Save the current frame as 'filename'", noting_failure(save_frame)},
        {"save_mask_as_image=filename", "Saves the current mask as 'filename'", noting_failure(save_mask)},
        {"save_layer_as", "Opens the Save Layer As dialog", noting_failure(save_layer_as_dialog),
         [](state& state) { return state.single_selection() && !progress_dialog_open(); }},
        {"save_mask_as_sequence", "Opens the Save Mask As Sequence dialog",
         noting_failure(save_mask_as_sequence_dialog), [] { return !progress_dialog_open(); }, no_mark,
         named_with_size("save_mask_as_sequence")},
        {"save_layer_as=file.ext,codec,quality[,pcm]", "Saves the current layer as a sequence or a movie",
         noting_failure(save_layer)},
        {"save_mask_as_sequence=file.ext,codec,quality[,pcm]",
         "Saves the current mask as a sequence or a movie", noting_failure(save_mask_sequence)},
    });
}
