#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/panel/tabs.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>

namespace {

// Of all selected layers.
std::u16string group_text(const jiv::state& document)
{
    const std::set<std::int32_t>& selection = document.selection();
    if (selection.empty()) return {};
    const std::int32_t group = document.layer_at(*selection.begin()).group_id;
    const bool same = std::ranges::all_of(
        selection, [&](std::int32_t index) { return document.layer_at(index).group_id == group; });
    return same ? utf8_to_wide(std::to_string(group)) : translate("pp_tab_placement.multiple");
}

void set_group(jiv::state& document, const std::u16string& typed)
{
    const std::string text = wide_to_utf8(typed);
    char* end = nullptr;
    const long group = std::strtol(text.c_str(), &end, 10); // the nearest of a number that doesn't fit
    if (*end != 0) return;
    for (const std::int32_t index : document.selection())
        document.layer_at(index).group_id = math::saturated(group);
}

} // namespace

pp_tab_layer::pp_tab_layer(jiv::state& document) : pp_group(document)
{
    add_label(12, "pp_tab_layer.name");
    add_text_field(20,
                   of_layer<std::u16string>([](const track_info& layer) { return utf8_to_wide(layer.name); },
                                            [](track_info& layer, const std::u16string& name) {
                                                layer.set_name(wide_to_utf8(name));
                                            }))
        ->set_max_chars(14);
    add_label(24, "pp_tab_layer.group");
    const auto one_layer = std::exchange(enabled, [&] { return document.has_selection(); });
    add_text_field(20, {[&] { return group_text(document); },
                        [&](const std::u16string& typed) { set_group(document, typed); }});
    enabled = one_layer;
    add_check_box(24, "panel.border", of_layer<bool>(&track_info::border));
    add_check_box(20, "panel.safe_area", of_layer<bool>(&track_info::safe_area));
    add_color_row(24, of_layer<lib::color>(&track_info::border_color, {255, 0, 0, 0}), {255, 59, 169, 161});
    end(20);
}
