#include "player/shell/dropped_files.h"

#include "player/document/frame_words.h"
#include "player/document/state.h"
#include "player/shell/command_line.h"

void open_dropped_paths(const std::vector<std::string>& paths, bool still, bool replace, bool after_selected)
{
    if (paths.size() == 1 && is_command_file_name(paths[0])) return run_command_file(paths[0]);
    if (paths.size() == 1 && replace) {
        jiv::document().replace_selected_layer(paths[0], still);
        return;
    }
    for (std::size_t i = 0; i < paths.size(); i++) {
        const std::string& path = paths[i];
        if (!still) i += count_other_frames(path, std::span(paths).subspan(i + 1));
        jiv::document().open_file_as_layer(path, still, after_selected, false);
    }
}
