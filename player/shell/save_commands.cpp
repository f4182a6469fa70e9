#include "player/commands/command_table.h"
#include "player/shell/commands.h"
#include "player/shell/selected_layer.h"
#include "player/views/render_frame.h"

#include <stdexcept>

namespace {

using jiv::state;

bool file_failed = false;

// Around a function that writes a file, or throws.
auto saving(void (*save)(state& state, const std::string& path))
{
    return [save](state& state, const std::string& path) {
        try {
            save(state, path);
        } catch (...) {
            note_failed_file();
            throw;
        }
        return true;
    };
}

void save_frame(state& state, const std::string& path)
{
    required_layer(state);
    img::image_fp frame;
    if (!copy_selected_layer_frame_fp(state, frame)) throw std::runtime_error("There is no frame to save");
    img::save_image_fp(frame, path);
}

void save_mask(state& state, const std::string& path)
{
    const state::size size = state.effective_mask_size();
    img::image_fp picture = img::construct_image_fp(size.width, size.height, true);
    views::render_frame(state, picture, state.current_position(), true);
    img::save_image_fp(picture, path);
}

} // namespace

void register_save_commands()
{
    register_commands({
        {"save_frame_as=filename", "Save the current frame as 'filename'", saving(save_frame)},
        {"save_mask_as_image=filename", "Saves the current mask as 'filename'", saving(save_mask)},
    });
}

bool has_failed_file()
{
    return file_failed;
}

void note_failed_file()
{
    file_failed = true;
}
