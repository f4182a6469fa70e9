#include "player/shell/recent_layers.h"

#include "player/document/state.h"
#include "player/persistence/recent_files.h"

#include <cstdio>

bool open_or_add_layer_by_path(const std::string& path, bool still, bool after_selected, bool other_view)
{
    if (!jiv::document().open_file_as_layer(path, still, after_selected, other_view)) return false;
    add_recent_entry("add", path, still);
    return true;
}

bool replace_selected_layer_and_remember(const std::string& path, bool still)
{
    if (!jiv::document().replace_selected_layer(path, still)) return false;
    add_recent_entry("add", path, still);
    return true;
}

bool add_recent_layer(const std::string& number)
{
    int k;
    if (std::sscanf(number.c_str(), "%d", &k) != 1 || k < 1) return false;
    const std::vector<recent_item> list = get_recent_list("add");
    if (k > std::ssize(list)) return false;
    const recent_item& item = list[static_cast<std::size_t>(k) - 1];
    open_or_add_layer_by_path(item.path, item.flags != 0, false, false);
    return true;
}
