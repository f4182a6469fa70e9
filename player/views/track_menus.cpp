#include "player/views/track_menus.h"

#include "player/base/messages.h"

popup_menu comparison_slot_menu(jiv::state& document, const track_info& layer)
{
    popup_menu menu;
    const int slots = document.comparison_is_quad() ? 4 : 2;
    for (int slot = 0; slot < slots; ++slot)
        menu.push_back({std::u16string(1, static_cast<char16_t>(u'A' + slot)),
                        [&document, id = layer.id, slot] { document.assign_comparison_slot(id, slot); }});
    menu.push_back({u"Clear", [&document] { document.clear_comparison_slots(false); }});
    menu.push_back({u"Clear all", [&document] { document.clear_comparison_slots(true); }});
    return menu;
}

popup_menu effect_menu(jiv::state& document, const track_info& layer)
{
    popup_menu menu;
    const auto add_choices = [&](auto keys, int group, auto present, auto set) {
        int value = 0;
        for (const char* const key : keys) {
            const auto type = static_cast<decltype(present)>(value++);
            menu.push_back(menu_choice(translate(key), group, type == present,
                                       [&document, set, type] { (document.*set)(type); }));
        }
        menu.push_back({});
    };
    add_choices(std::initializer_list<const char*>{"blend_normal", "blend_add", "blend_mul", "blend_screen",
                                                   "blend_difference"},
                1, layer.blend_type, &jiv::state::set_selected_blend_type);
    const std::initializer_list<const char*> alpha_keys{"alpha_ignore", "alpha_normal", "alpha_pm"};
    add_choices(alpha_keys, 2, layer.alpha_type, &jiv::state::set_selected_alpha_type);

    // New layers can't begin as masks.
    const img::alpha_type alpha = layer.alpha_type;
    if (const auto i = static_cast<std::size_t>(alpha); i < alpha_keys.size())
        menu.push_back({translate(std::string("ta_set_default_") + alpha_keys.begin()[i]),
                        [&document, alpha] { document.default_alpha_type_ = alpha; }});
    else
        menu.pop_back();
    return menu;
}

popup_menu layer_menu()
{
    return menu_of_commands(command_menu{"layer_delete_selected",
                                         "-",
                                         "layer_half_width_left",
                                         "layer_half_width_right",
                                         "-",
                                         "layer_preload_into_cache",
                                         "layer_toggle_disablecache",
                                         "layer_remove_from_cache",
                                         "-",
                                         "layer_duplicate",
                                         "layer_duplicate_and_split",
                                         "-",
                                         "expand_into_layers",
                                         "add_other_stereo_view",
                                         "-",
                                         "layer_resize_to_timeline",
                                         "layer_resize_to_workarea",
                                         "-",
                                         "layer_replace_with",
                                         "-",
                                         "layer_update_modified",
                                         "layer_toggle_autoupdate",
                                         "layer_rescan_sequence",
                                         "layer_watch_sequence",
                                         "-",
                                         "save_layer_as",
                                         "-",
                                         "clipboard_copy_layer",
                                         "clipboard_copy_frame",
                                         "-",
                                         "mail_frame_as_jpeg",
                                         "mail_frame_as_png",
                                         "-",
                                         "open_containing_folder"});
}
