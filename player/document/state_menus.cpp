#include "player/document/state.h"

#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/document/shell_services.h"

namespace jiv {

namespace {

using enum state::back_color_type;

constexpr const char* view_keys[] = {
    "view_b_grayscale", "view_b_color", "view_b_hidden", "view_g_grayscale", "view_g_color", "view_g_hidden",
    "view_r_grayscale", "view_r_color", "view_r_hidden", "view_rgb",         "view_alpha",   "view_luma",
};

constexpr const char* back_color_keys[] = {
    "back_color_black",   "back_color_dark_grey", "back_color_green",       "back_color_blue",
    "back_color_magenta", "back_color_white",     "back_color_transparent", "back_color_custom",
};

constexpr const char* resolution_keys[] = {"cache_resolution_full", "cache_resolution_half",
                                           "cache_resolution_quarter"};
constexpr const char* safe_area_keys[] = {"safe_area_none", "safe_area_blue", "safe_area_orange"};
constexpr const char* mask_keys[] = {"mask_none", "mask_transparent", "mask_crop", "mask_crop_safe"};

constexpr state::size mask_presets[] = {
    {320, 240}, {360, 240}, {352, 288}, {360, 288},  {640, 480},   {720, 480},   {720, 486},   {720, 540},
    {720, 576}, {768, 576}, {960, 540}, {1280, 720}, {1920, 1080}, {2048, 1080}, {2048, 1556},
};
constexpr double mask_ratios[] = {4.0 / 3, 5.0 / 3, 16.0 / 9, 1.85, 2.35, 2.39};

// The largest part of a picture that has this ratio.
state::size cut_to_ratio(state::size whole, double ratio)
{
    if (whole.width >= whole.height * ratio) return {math::nearest(whole.height * ratio), whole.height};
    return {whole.width, math::nearest(whole.width / ratio)};
}

} // namespace

void state::show_channel_menu()
{
    popup_menu menu;
    for (int i = 0; i < 12; i++) {
        if (i > 0 && i % 3 == 0) menu.push_back({});
        const auto kind = static_cast<view_type>(i);
        menu.push_back(
            menu_choice(translate(view_keys[i]), 1, view_ == kind, [this, kind] { view_ = kind; }));
    }
    shell.show_menu(menu);
}

void state::show_cache_resolution_menu()
{
    popup_menu menu;
    for (int i = 0; i < 3; i++) {
        const auto kind = static_cast<cache_resolution_type>(i);
        menu.push_back(menu_choice(translate(resolution_keys[i]), 1, resolution_ == kind,
                                   [this, kind] { set_cache_resolution(kind); }));
    }
    shell.show_menu(menu);
}

void state::show_back_color_menu()
{
    popup_menu menu;
    for (int i = 0; i <= static_cast<int>(custom); i++) {
        const auto kind = static_cast<back_color_type>(i);
        menu.push_back(menu_choice(translate(back_color_keys[i]), 1, back_color_ == kind,
                                   [this, kind] { back_color_ = kind; }));
        if (kind == black || kind == white || kind == transparent) menu.push_back({});
    }
    if (back_color_ == custom) {
        menu.back().text += u"...";
        menu.back().action = [this] {
            lib::color color = back_custom_color_;
            if (!shell.choose_color(color)) return;
            color.alpha = 255;
            back_custom_color_ = color;
        };
    }

    lib::color copied;
    const bool can_paste = shell.clipboard_color(copied);
    menu.push_back({});
    menu.push_back({.text = translate("back_color_paste_color"),
                    .action = [this, copied] { set_back_color_value(copied); },
                    .enabled = can_paste});

    const lib::color color = back_color();
    std::u16string described = translate(back_color_keys[static_cast<int>(back_color_)]);
    if (back_color_ == custom)
        described = format_message(u"({1} {2} {3})", int{color.red}, int{color.green}, int{color.blue});
    menu.push_back({});
    menu.push_back({.text = format_message(translate("back_color_set_as_default"), described),
                    .action = [this, color] { set_default_back_color(back_color_, color); }});
    shell.show_menu(menu);
}

void state::show_mask_menu()
{
    popup_menu menu;
    for (int i = 0; i < 3; i++) {
        const auto kind = static_cast<safe_area_type_t>(i);
        menu.push_back(menu_choice(translate(safe_area_keys[i]), 1, safe_area() == kind,
                                   [this, kind] { set_safe_area(kind); }));
    }
    menu.push_back({});
    for (int i = 0; i < 4; i++) {
        const auto kind = static_cast<mask_type_t>(i);
        menu.push_back(menu_choice(translate(mask_keys[i]), 2, mask_type() == kind,
                                   [this, kind] { set_mask_type(kind); }));
    }
    menu.push_back({});
    menu.push_back({.text = translate("mask_transforms_enabled"),
                    .action = [this] { mask_transforms_enabled_ = !mask_transforms_enabled_; },
                    .checked = mask_transforms_enabled_});

    size layer_size;
    if (const track_info* const layer = selected_layer()) layer_size = layer->scaled_size(1, 1);
    const auto add_size = [&](std::u16string text, size wanted, int group, bool chosen) {
        menu.push_back(menu_choice(std::move(text), group, chosen,
                                   [this, wanted] { set_mask_size(wanted.width, wanted.height); }));
    };

    menu.push_back({});
    for (const size preset : mask_presets)
        add_size(format_message(translate("pv_mask_preset"), preset.width, preset.height), preset, 3,
                 preset == mask_size_ && preset != layer_size);
    if (layer_size.width > 0 && layer_size.height > 0) {
        menu.push_back({});
        add_size(format_message(translate("pv_mask_layer"), layer_size.width, layer_size.height), layer_size,
                 3, layer_size == mask_size_);
        menu.push_back({});
        for (const double ratio : mask_ratios) {
            const size cut = cut_to_ratio(layer_size, ratio);
            add_size(format_message(translate("pv_mask_layer2"), cut.width, cut.height, ratio), cut, 3,
                     cut == mask_size_ && cut != layer_size);
        }
    }
    shell.show_menu(menu);
}

} // namespace jiv
