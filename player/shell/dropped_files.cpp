#include "player/shell/dropped_files.h"

#include "player/document/state.h"
#include "player/shell/command_line.h"

namespace {

void show_in_selected_layer(const std::string& path, bool still)
{
    jiv::state& document = jiv::document();
    track_info* const layer = document.selected_layer();
    track_info source;
    if (layer && document.open_layer_source(path, still, source)) layer->take_source(source);
}

} // namespace

void open_dropped_paths(const std::vector<std::string>& paths, bool still, bool replace, bool after_selected)
{
    if (paths.size() == 1 && is_command_file_name(paths[0])) return run_command_file(paths[0]);
    if (paths.size() == 1 && replace) return show_in_selected_layer(paths[0], still);
    for (const std::string& path : paths)
        jiv::document().open_file_as_layer(path, still, after_selected, false);
}
