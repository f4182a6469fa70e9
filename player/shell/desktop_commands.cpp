#include "platform/path.h"
#include "platform/process.h"
#include "platform/system.h"
#include "player/commands/command_table.h"
#include "player/shell/commands.h"
#include "player/shell/composition_size.h"
#include "player/shell/mail.h"
#include "player/shell/selected_layer.h"
#include "player/shell/view.h"
#include "player/widgets/desktop.h"

#include <stdexcept>

// What other programs of the desktop do for us.

namespace {

using jiv::state;

auto mail_screen(const char* extension)
{
    return [extension] { mail_image(copy_window_image(), "screenshot", extension); };
}

auto mail_mask(const char* extension)
{
    return [extension](state& state) { mail_image_fp(render_mask_image_fp(state), "image", extension); };
}

auto mail_frame(const char* extension)
{
    return [extension](state& state) {
        img::image frame;
        if (copy_selected_layer_frame(state, frame)) mail_image(frame, "frame", extension);
    };
}

bool has_frame_file(const state& state)
{
    return !selected_layer_frame_path(state, true).empty();
}

void locate_frame(const state& state)
{
    if (has_frame_file(state)) open_containing_folder_in_shell(selected_layer_frame_path(state, true));
}

void launch_new_instance()
{
    if (const int error = platform::start_detached({platform::program_path()}))
        throw std::runtime_error("Another player can't be started: " + platform::error_text(error));
}

} // namespace

void register_desktop_commands()
{
    register_commands({
        {"mail_screen_as_jpeg", "E-mail screenshot as JPEG", noting_failure(mail_screen("jpg"))},
        {"mail_screen_as_png", "E-mail screenshot as PNG", noting_failure(mail_screen("png"))},
        {"mail_mask_as_jpeg", "E-mail the contents of the current mask as JPEG",
         noting_failure(mail_mask("jpg")), always, no_mark, named_with_size("mail_mask_as_jpeg")},
        {"mail_mask_as_png", "E-mail the contents of the current mask as PNG",
         noting_failure(mail_mask("png")), always, no_mark, named_with_size("mail_mask_as_png")},
        {"mail_frame_as_jpeg", "E-mail the current frame of the selected layer as JPEG",
         noting_failure(mail_frame("jpg")), selected_layer_has_frame},
        {"mail_frame_as_png", "E-mail the current frame of the selected layer as PNG",
         noting_failure(mail_frame("png")), selected_layer_has_frame},
        {"locate_in_explorer", "Open Explorer/Finder on the current frame of the selected layer",
         locate_frame, has_frame_file},
        {"reveal_in_finder", "An alias for --locate_in_explorer", locate_frame, has_frame_file},
        {"open_containing_folder", "An alias for --locate_in_explorer", locate_frame, has_frame_file},
        {"launch_new_instance", "Starts a new copy of Zantor Player", launch_new_instance},
    });
}
