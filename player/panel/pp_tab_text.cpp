#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/panel/tabs.h"
#include "player/widgets/text_editing.h"

#include <algorithm>

namespace {

void choose_font(jiv::state& document)
{
    const track_info* const layer = document.selected_layer();
    if (!layer) return;
    text_style chosen = layer->text_attr;
    if (!jiv::shell.choose_font(chosen)) return;
    track_info* const target = document.selected_layer(); // the dialog may have been open for long
    if (!target) return;
    target->set_text_font(chosen.font);
    target->set_text_size(chosen.size);
    target->set_text_bold(chosen.bold);
    target->set_text_italic(chosen.italic);
}

void show_text_menu(jiv::state& document)
{
    jiv::shell.show_menu({{.text = translate("pp_tab_text.cm_edit_text"),
                           .action = [&] { edit_selected_text_layer(document); }},
                          {},
                          {translate("pp_tab_text.cm_save_attr_as_default"), [&] {
                               if (const track_info* const layer = document.selected_layer())
                                   document.set_default_text_attr(layer->text_attr);
                           }}});
}

constexpr lib::color black{255, 0, 0, 0};
constexpr int outline_alpha = 255, shadow_alpha = 128; // while they are on

lib::color with_alpha(lib::color color, int alpha)
{
    color.alpha = static_cast<std::uint8_t>(alpha);
    return color;
}

} // namespace

template <class Value>
bound_value<Value> pp_tab_text::attribute(Value text_style::*member, void (track_info::*set)(Value),
                                          Value none) const
{
    return of_layer<Value>([member](const track_info& layer) { return layer.text_attr.*member; }, set, none);
}

bound_value<bool> pp_tab_text::has_color(lib::color text_style::*member, void (track_info::*set)(lib::color),
                                         int alpha_when_on) const
{
    return of_layer<bool>([member](const track_info& layer) { return (layer.text_attr.*member).alpha != 0; },
                          [=](track_info& layer, bool on) {
                              (layer.*set)(with_alpha(layer.text_attr.*member, on ? alpha_when_on : 0));
                          });
}

pp_tab_text::pp_tab_text(jiv::state& document) : pp_group(document)
{
    enabled = layer_is([](const track_info& layer) { return layer.source_type == ti_source_type::text; });
    add_text();
    add_label(24, "pp_tab_text.align");
    add_chooser(20, attribute(&text_style::align_x, &track_info::set_text_align_x),
                {{0, "align_x_left"}, {1, "align_x_center"}, {2, "align_x_right"}});
    add_chooser(24, attribute(&text_style::align_y, &track_info::set_text_align_y),
                {{0, "align_y_top"}, {1, "align_y_middle"}, {2, "align_y_bottom"}});
    add_font();
    add_outline();
    add_shadow();
    add_background();
    end(20);
}

void pp_tab_text::add_text()
{
    add_label(12, "pp_tab_text.text");
    const auto field = add_text_field(20, of_layer<std::u16string>(&track_info::text, &track_info::set_text));
    field->set_hint("pp_tab_text.text_hint");
    field->set_max_chars(14);
    field->set_context_menu_fn([this] { show_text_menu(document_); });
    field->set_double_click_fn([this] { edit_selected_text_layer(document_); });
}

void pp_tab_text::add_font()
{
    add_label(24, "pp_tab_text.font");
    const auto field = add_text_field(
        20,
        of_layer<std::u16string>(
            [](const track_info& layer) { return utf8_to_wide(layer.text_attr.font); },
            [](track_info& layer, const std::u16string& name) { layer.set_text_font(wide_to_utf8(name)); }));
    field->set_hint("pp_tab_text.font_hint");
    field->set_context_menu_fn([] {});
    field->set_double_click_fn([this] { choose_font(document_); });
    add_number(
        24,
        of_layer<double>([](const track_info& layer) { return layer.text_attr.size; },
                         [](track_info& layer, double size) { layer.set_text_size(math::nearest(size)); }),
        {"%.0f px", {6, 100}, {1, 1}, 16, "%.0f"});
    add_check_box(20, "pp_tab_text.bold", attribute(&text_style::bold, &track_info::set_text_bold));
    add_check_box(0, "pp_tab_text.italic", attribute(&text_style::italic, &track_info::set_text_italic), 0);
    add_color_row(24, attribute(&text_style::color, &track_info::set_text_color, black),
                  {255, 255, 255, 255});
}

void pp_tab_text::add_outline()
{
    const auto set = [](track_info& layer, lib::color color) {
        layer.set_text_outline_color(with_alpha(color, outline_alpha));
    };
    add_check_box(28, "pp_tab_text.outline",
                  has_color(&text_style::outline_color, &track_info::set_text_outline_color, outline_alpha));
    add_color_row(20,
                  of_layer<lib::color>([](const track_info& layer) { return layer.text_attr.outline_color; },
                                       set, black),
                  black);
}

void pp_tab_text::add_shadow()
{
    const auto set = [](track_info& layer, lib::color color) {
        layer.set_text_shadow_color(with_alpha(color, shadow_alpha));
    };
    add_check_box(28, "pp_tab_text.shadow",
                  has_color(&text_style::shadow_color, &track_info::set_text_shadow_color, shadow_alpha));
    add_color_row(20,
                  of_layer<lib::color>(
                      [](const track_info& layer) { return with_alpha(layer.text_attr.shadow_color, 255); },
                      set, black),
                  black);
}

void pp_tab_text::add_background()
{
    const auto set_color = [](track_info& layer, lib::color color) {
        layer.set_text_back_color(with_alpha(color, layer.text_attr.back_color.alpha));
    };
    const auto set_opacity = [](track_info& layer, double percent) {
        const int alpha = std::clamp(math::nearest(percent * 255 / 100), 0, 255);
        layer.set_text_back_color(with_alpha(layer.text_attr.back_color, alpha));
    };
    add_check_box(28, "pp_tab_text.background",
                  attribute(&text_style::has_back_color, &track_info::set_has_text_back_color));
    add_color_row(20,
                  of_layer<lib::color>(
                      [](const track_info& layer) { return with_alpha(layer.text_attr.back_color, 255); },
                      set_color, black),
                  {128, 0, 0, 0});
    add_number(24,
               of_layer<double>(
                   [](const track_info& layer) { return layer.text_attr.back_color.alpha / 255. * 100; },
                   set_opacity),
               {"%.0f%%", {0, 100}, {10, 1}, 50, "%.0f"});
    add_check_box(24, "pp_tab_text.cover_entire_layer",
                  attribute(&text_style::back_cover_layer, &track_info::set_text_back_cover_layer));
}
