#include "player/shell/recent_layers.h"

#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/document/patient_work.h"
#include "player/document/state.h"
#include "player/persistence/recent_files.h"

#include <cstdio>

bool open_or_add_layer_by_path(const std::string& path, bool still, bool after_selected, bool other_view)
{
    if (!jiv::document().open_file_as_layer(path, still, after_selected, other_view))
        return note_failed_file(), false;
    add_recent_entry("add", path, still);
    return true;
}

bool replace_selected_layer_and_remember(const std::string& path, bool still)
{
    if (!jiv::document().replace_selected_layer(path, still)) return note_failed_file(), false;
    add_recent_entry("add", path, still);
    return true;
}

void replace_selected_layers_folder(const std::string& folder)
{
    jiv::state& document = jiv::document();
    for (const int index : document.selection()) {
        track_info& layer = document.layer_at(index);
        const std::string file = layer.source_file();
        if (file.empty()) continue;
        change_patiently(layer, [folder, file](track_info& moved) {
            const layer_record before = moved;
            moved.relocate_source(folder, true);
            if (moved.source_file() != file) {
                moved.open_source();
                moved.look_at_other_files(before);
            } else if (!file.starts_with(folder)) {
                report_open_error(folder + path_filename(file));
            }
        });
    }
}

bool add_recent_layer(const std::string& number)
{
    int k;
    if (std::sscanf(number.c_str(), "%d", &k) != 1 || k < 1) return false;
    const std::vector<recent_item> list = get_recent_list("add");
    if (k > std::ssize(list)) return false;
    const recent_item& item = list[static_cast<std::size_t>(k) - 1];
    open_or_add_layer_by_path(item.path, item.flags != 0, at_the_beginning, one_view);
    return true;
}
