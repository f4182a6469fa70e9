#include "player/widgets/option_table.h"

#include "platform/network.h"
#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/base/usage.h"
#include "player/commands/command_table.h"
#include "player/commands/key_bindings.h"
#include "player/document/shell_services.h"
#include "player/persistence/recent_files.h"
#include "player/widgets/clipboard.h"
#include "player/widgets/desktop.h"

namespace {

using jiv::state;
using button_table = std::vector<option_button::entry>;

const option_button::entry separator{.image = option_separator};

// The chosen one of several numbers has the mark.
template <class Value>
void add_choices(popup_menu& menu, int group, std::initializer_list<std::pair<const char*, Value>> choices,
                 Value current, const std::function<void(Value)>& choose)
{
    for (const auto& [key, value] : choices)
        menu.push_back(
            menu_choice(translate(key), group, value == current, [choose, value = value] { choose(value); }));
}

void show_comparison_menu(state& document)
{
    using layout = jiv::img_comparison::state_t;
    using color = state::comparison_color_t;
    popup_menu menu;
    add_choices<layout>(menu, 1,
                        {{"A/B Horizontal", layout::ab_horizontal},
                         {"A/B Vertical", layout::ab_vertical},
                         {"A/B/C/D", layout::abcd}},
                        document.comparison_state(),
                        [&](layout chosen) { document.set_comparison_state(chosen, true); });
    constexpr const char* commands[] = {"enable_ab_horizontal_wipe", "enable_ab_vertical_wipe",
                                        "enable_abcd_wipe"};
    for (std::size_t i = 0; i < menu.size(); ++i)
        menu[i].key = key_for_command(commands[i]);
    menu.push_back({});
    add_choices<color>(menu, 2,
                       {{"White Wipe Bar", color::white},
                        {"Green Wipe Bar", color::green},
                        {"Orange Wipe Bar", color::orange}},
                       document.comparison_bar_clr(),
                       [&](color chosen) { document.comparison_bar_clr_ = chosen; });
    jiv::shell.show_menu(menu);
}

std::string comparison_form(const state& document)
{
    constexpr const char* layouts[] = {"ab_horizontal", "ab_vertical", "abcd"};
    const std::string name = layouts[static_cast<int>(document.comparison_state())];
    return document.comparison_enabled() ? name + "_pressed" : name;
}

option_button::entry comparison(state& document)
{
    return {.hint_key = "opt_comparison",
            .left_click =
                [&] {
                    document.toggle_comparison();
                    usage.ab_wipe_compare_used = true;
                },
            .right_click = [&] { show_comparison_menu(document); },
            .image_form = [&] { return comparison_form(document); }};
}

void show_recent_additions()
{
    popup_menu menu;
    for (const recent_item& file : get_recent_list("add")) {
        const std::string again = "add_recent_layer=" + std::to_string(menu.size() + 1);
        menu.push_back({.text = elide_middle(utf8_to_wide(file.path), 64),
                        .action = [again] { execute_command(again); }});
    }
    if (menu.empty()) menu.push_back({.text = translate("no_recent_items"), .enabled = false});
    jiv::shell.show_menu(menu);
}

const option_button::entry add_layer{.image = "add_layer",
                                     .hint_key = "opt_add_layer",
                                     .left_command = "add_layer",
                                     .right_click = show_recent_additions};

std::u16string with_mask_size(const state& document, const std::u16string& text)
{
    const state::size size = document.effective_mask_size();
    return format_message(text, size.width, size.height);
}

void set_target_view(state& document, target_view_type view)
{
    document.target_view_ = view;
    if (view == target_view_type::both) usage.stereo_mode_used = true;
}

void show_stereo_menu(state& document)
{
    using enum state::stereo_view_type;
    popup_menu menu;
    add_choices<target_view_type>(menu, 1,
                                  {{"opt_target_view_left", target_view_type::left},
                                   {"opt_target_view_right", target_view_type::right},
                                   {"opt_target_view_both", target_view_type::both}},
                                  document.target_view(),
                                  [&](target_view_type chosen) { set_target_view(document, chosen); });
    menu.push_back({});
    add_choices<state::stereo_view_type>(
        menu, 2,
        {{"opt_stereo_view_anaglyph", anaglyph},
         {"opt_stereo_view_anaglyph_gm", anaglyph_gm},
         {"opt_stereo_view_interlaced", interlaced},
         {"opt_stereo_view_checkerboard", checkerboard}},
        document.stereo_view(), [&](state::stereo_view_type chosen) { document.stereo_view_ = chosen; });
    menu.push_back({});
    menu.push_back({.text = translate("opt_switch_views"),
                    .action = [&] { document.toggle_switch_stereo_views(); },
                    .checked = document.switch_stereo_views()});
    jiv::shell.show_menu(menu);
}

option_button::entry stereo(state& document)
{
    using enum target_view_type;
    return {.image = "button_stereo",
            .hint_key = "opt_target_view",
            .left_click =
                [&] {
                    const target_view_type now = document.target_view();
                    set_target_view(document, now == left ? right : now == right ? both : left);
                },
            .right_click = [&] { show_stereo_menu(document); },
            .image_form =
                [&] {
                    const target_view_type now = document.target_view();
                    return now == left ? "_l" : now == right ? "_r" : "";
                }};
}

option_button::entry channel(state& document, const std::string& letter, state::channel_type which)
{
    return {.image = letter,
            .hint_key = "opt_channel_" + letter,
            .left_click = [&document, which] { document.select_channel(which); },
            .right_click = [&document] { document.show_channel_menu(); },
            .active = [&document, which] { return document.channel_shown(which); }};
}

std::string server_url()
{
    return "http://" + platform::local_ipv4_address() + ":" + std::to_string(jiv::shell.http_port()) + "/";
}

void show_server_menu()
{
    const std::u16string url = utf8_to_wide(server_url());
    jiv::shell.show_menu({{.text = format_message(translate("opt_http_copy_url"), url),
                           .action = [url] { clipboard_put_text(url); }},
                          {.text = format_message(translate("opt_http_open_in_browser"), url),
                           .action = [] { open_url_in_shell(server_url()); },
                           .enabled = jiv::shell.http_is_listening()}});
}

const option_button::entry server{
    .image = "server",
    .hint_key = "opt_http",
    .left_click =
        [] {
            usage.http_broadcast_used = true;
            jiv::shell.http_toggle_listening();
        },
    .right_click = show_server_menu,
    .active = [] { return jiv::shell.http_is_listening(); },
    .hint =
        [](const std::u16string& text) {
            return format_message(text, utf8_to_wide(platform::local_ipv4_address()), jiv::shell.http_port());
        }};

std::string resolution_form(const state& document)
{
    constexpr const char* forms[] = {"_full", "_half", "_quarter"};
    return forms[static_cast<int>(document.cache_resolution())];
}

} // namespace

button_table playback_options(state& document)
{
    return {comparison(document), separator, add_layer};
}

button_table left_options(state& document)
{
    using enum state::channel_type;
    return {
        comparison(document),
        separator,
        add_layer,
        {"adjustment", "opt_new_adjustment_layer", "new_adjustment_layer"},
        {"brush", "opt_new_brush_layer", "new_brush_layer"},
        {"brush_sequence", "opt_new_brush_sequence_layer", "new_brush_sequence_layer"},
        {"text", "opt_new_text_layer", "new_text_layer"},
        separator,
        {.image = "render_mask",
         .hint_key = "opt_render_mask",
         .left_command = "save_mask_as_sequence",
         .hint = [&](const std::u16string& text) { return with_mask_size(document, text); }},
        {"render_layer", "opt_save_layer_as", "save_layer_as"},
        separator,
        stereo(document),
        separator,
        channel(document, "r", red),
        channel(document, "g", green),
        channel(document, "b", blue),
        channel(document, "a", alpha),
        channel(document, "l", luma),
    };
}

button_table right_options(state& document)
{
    return {
        {.image = "safe",
         .hint_key = "opt_safe_area",
         .left_click = [&] { document.toggle_mask(); },
         .right_click = [&] { document.show_mask_menu(); },
         .active = [&] { return document.safe_area_active(); }},
        {.image = "transp_bg",
         .hint_key = "opt_transp_bg",
         .left_click = [&] { document.toggle_back_color_transparent(); },
         .right_click = [&] { document.show_back_color_menu(); },
         .active = [&] { return document.back_color_transparent(); }},
        {.image = "preload_all_layers",
         .hint_key = "opt_preload_all_layers",
         .left_click = [&] { document.preload_all_layers(); }},
        {.image = "disable_caching",
         .hint_key = "opt_disable_caching",
         .left_click = [&] { document.toggle_disable_caching(); },
         .active = [&] { return document.caching_disabled(); }},
        {.image = "quality",
         .hint_key = "opt_resolution",
         .left_click = [&] { document.cycle_cache_resolution(); },
         .right_click = [&] { document.show_cache_resolution_menu(); },
         .image_form = [&] { return resolution_form(document); }},
        separator,
        {.image = "metadata",
         .hint_key = "opt_metadata",
         .left_click = [&] { document.toggle_metadata_visible(); },
         .active = [&] { return document.metadata_visible(); }},
        separator,
        server,
    };
}

option_button::entry panel_option(state& document)
{
    return {.image = "properties",
            .hint_key = "opt_properties",
            .left_click = [&] { document.toggle_pp_visible(); },
            .active = [&] { return document.pp_visible(); }};
}
