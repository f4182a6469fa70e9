#include "player/shell/dropped_files.h"

#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/document/frame_words.h"
#include "player/document/opening_together.h"
#include "player/document/patient_work.h"
#include "player/persistence/recent_files.h"
#include "player/shell/command_line.h"
#include "player/shell/composition_files.h"
#include "player/shell/recent_layers.h"

// Reading a pipe would keep the window waiting for whoever writes to it.
static bool is_openable(const std::string& path)
{
    const auto look = [path] {
        if (is_regular_file(path) || is_directory(path)) return true;
        report_open_error(path);
        return false;
    };
    if (work_patiently(path, look)) return true;
    note_failed_file();
    return false;
}

void open_dropped_paths(const std::vector<std::string>& paths, bool still, bool replace, bool after_selected)
{
    if (paths.size() == 1 && !is_openable(paths[0])) return;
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
    const jiv::opening_together layers;
    for (std::size_t i = 0; i < paths.size(); i++) {
        const std::string& path = paths[i];
        if (paths.size() > 1 && !is_openable(path)) continue;
        if (!still) i += count_other_frames(path, std::span(paths).subspan(i + 1));
        open_or_add_layer_by_path(path, still, after_selected, one_view);
    }
}
