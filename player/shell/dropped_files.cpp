#include "player/shell/dropped_files.h"

#include "player/document/frame_words.h"
#include "player/persistence/recent_files.h"
#include "player/shell/command_line.h"
#include "player/shell/composition_files.h"
#include "player/shell/recent_layers.h"

void open_dropped_paths(const std::vector<std::string>& paths, bool still, bool replace, bool after_selected)
{
    if (paths.size() == 1 && is_command_file_name(paths[0])) return run_command_file(paths[0]);
    if (paths.size() == 1 && is_composition_file_name(paths[0])) {
        open_composition(paths[0]);
        return;
    }
    if (paths.size() == 1 && replace) {
        replace_selected_layer_and_remember(paths[0], still);
        return;
    }
    const recent_entries_together one_change;
    for (std::size_t i = 0; i < paths.size(); i++) {
        const std::string& path = paths[i];
        if (!still) i += count_other_frames(path, std::span(paths).subspan(i + 1));
        open_or_add_layer_by_path(path, still, after_selected, false);
    }
}
