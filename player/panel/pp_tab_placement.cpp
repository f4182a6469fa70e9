#include "player/base/usage.h"
#include "player/document/shell_services.h"
#include "player/panel/tabs.h"
#include "player/views/info_bar.h"

#include <algorithm>

namespace {

// What these set counts in the usage report.

auto placing(void (*set)(track_info& layer, std::int32_t value))
{
    return [set](track_info& layer, double value) {
        set(layer, math::nearest(value));
        usage.layer_transformations_used = true;
    };
}

auto placing(bool layer_record::*flag)
{
    return [flag](track_info& layer, bool on) {
        layer.*flag = on;
        usage.layer_transformations_used = true;
    };
}

void set_scale(track_info& layer, std::int32_t percent)
{
    layer.set_scale_x(percent);
    layer.set_scale_y(percent);
}

void choose_aspect(jiv::state& document)
{
    const track_info* const layer = document.selected_layer();
    if (!layer) return;
    const int id = layer->id;
    double aspect = layer->aspect;
    if (!show_aspect_menu(aspect, layer->width, layer->height, document)) return;
    // The document has gone on living while the menu was open.
    if (track_info* const chosen = document.layer_by_id(id)) chosen->set_pixel_aspect(aspect);
}

} // namespace

pp_tab_placement::pp_tab_placement(jiv::state& document) : pp_group(document)
{
    column = {scaled(-9), scaled(122)};
    const int half = math::truncated((column.width - 16 * jiv::shell.ui_scale()) * 0.5);
    const int beginning = column.x - column.width / 2;
    const span left{beginning + half / 2, half}, right{beginning + column.width - half + half / 2, half};

    struct axis {
        const char16_t* label;
        bound_value<double> value;
        std::function<double()> reset_to = {};
    };
    const auto add_pair = [&](double distance, const number& look, const axis& x, const axis& y) {
        std::vector<field_ptr> fields;
        for (const axis* of : {&x, &y}) {
            number its_look = look;
            its_look.reset_fn = of->reset_to;
            fields.push_back(
                add_number(of == &x ? distance : 0, of->value, its_look, of == &x ? left : right));
            fields.back()->set_label(of->label);
        }
        return fields;
    };
    const number pixels{"%.0f", {-1000, 1000}, {1, 1}};
    const number lengths{"%.0f", {0, 4096}, {1, 1}};
    const number percent{"%.0f%%", {0, 800}, {10, 1}, 100, "%.0f"};

    add_label(12, "panel.position");
    add_reset_button(add_pair(
        20, pixels,
        {u"X", of_layer<double>([](const track_info& layer) { return layer.pos.x; },
                                placing([](track_info& layer, std::int32_t x) { layer.pos.x = x; }))},
        {u"Y", of_layer<double>([](const track_info& layer) { return layer.pos.y; },
                                placing([](track_info& layer, std::int32_t y) { layer.pos.y = y; }))}));

    const auto source = [&](std::int32_t (track_info::*length)(cache_resolution_type, bool) const) {
        return [&document, length](const track_info& layer) {
            return (layer.*length)(document.cache_resolution(), document.caching_disabled());
        };
    };
    const auto width = of_layer<double>(
        source(&track_info::source_width),
        placing([](track_info& layer, std::int32_t value) { layer.set_width(std::max(0, value)); }));
    const auto height = of_layer<double>(
        source(&track_info::source_height),
        placing([](track_info& layer, std::int32_t value) { layer.set_height(std::max(0, value)); }));
    add_label(24, "panel.dimensions");
    const auto dimensions =
        add_pair(20, lengths, {u"W", width, [&] { return document.new_layer_size().width; }},
                 {u"H", height, [&] { return document.new_layer_size().height; }});
    for (const field_ptr& field : dimensions)
        field->set_read_only_fn([settable = layer_is([](const track_info& layer) {
                                     return layer.has_settable_size();
                                 })] { return !settable(); });
    add_reset_button(dimensions);

    // One field for both directions, or one for each.
    const auto uniform = of_layer<bool>(&track_info::uniform_scale);
    add_label(24, "panel.scale");
    std::vector<field_ptr> scales = add_pair(
        20, percent,
        {u"X", of_layer<double>(
                   &track_info::scale_x,
                   [](track_info& layer, double value) { layer.set_scale_x(math::nearest(value)); }, 100)},
        {u"Y", of_layer<double>(
                   &track_info::scale_y,
                   [](track_info& layer, double value) { layer.set_scale_y(math::nearest(value)); }, 100)});
    for (const field_ptr& field : scales)
        field->set_visible_fn([uniform] { return !uniform.get(); });
    scales.push_back(add_number(0, of_layer<double>(&track_info::scale_x, placing(set_scale), 100), percent));
    scales.back()->set_visible_fn(uniform.get);
    add_reset_button(scales);
    add_split_box("split_scale", uniform);

    add_check_box(20, "panel.flip_x", of_layer<bool>(&track_info::flip_x, placing(&track_info::flip_x)));
    add_check_box(15, "panel.flip_y", of_layer<bool>(&track_info::flip_y, placing(&track_info::flip_y)));

    add_label(24, "panel.aspect");
    const field_ptr aspect = add_number(20,
                                        of_layer<double>(
                                            &track_info::aspect,
                                            [](track_info& layer, double value) {
                                                layer.set_pixel_aspect(value);
                                                usage.layer_transformations_used = true;
                                            },
                                            1),
                                        {"%.3f", {0, 2}, {0.001, 0.001}, 1});
    aspect->set_context_menu_fn([&] { choose_aspect(document); });
    add_reset_button({aspect});

    add_check_box(24, "panel.crop", of_layer<bool>(&track_info::crop, placing(&track_info::crop)));
    const auto any_layer =
        std::exchange(enabled, layer_is([](const track_info& layer) { return layer.crop; }));
    add_reset_button(add_pair(
        20, pixels,
        {u"X", of_layer<double>([](const track_info& layer) { return layer.crop_xy.x; },
                                placing([](track_info& layer, std::int32_t x) { layer.crop_xy.x = x; }))},
        {u"Y", of_layer<double>([](const track_info& layer) { return layer.crop_xy.y; },
                                placing([](track_info& layer, std::int32_t y) { layer.crop_xy.y = y; }))}));
    add_reset_button(add_pair(24, lengths,
                              {u"W",
                               of_layer<double>([](const track_info& layer) { return layer.crop_wh.x; },
                                                placing([](track_info& layer, std::int32_t w) {
                                                    layer.crop_wh.x = std::max(1, w);
                                                })),
                               width.get},
                              {u"H",
                               of_layer<double>([](const track_info& layer) { return layer.crop_wh.y; },
                                                placing([](track_info& layer, std::int32_t h) {
                                                    layer.crop_wh.y = std::max(1, h);
                                                })),
                               height.get}));
    enabled = any_layer;

    // The same as a factor and as a rate.
    const auto retime = of_layer<double>(
        &track_info::retime,
        [](track_info& layer, double factor) {
            if (factor != 0) layer.set_retime_factor(factor);
        },
        1);
    const auto document_rate = [&] { return document.fpcs() / 100.; };
    add_label(24, "panel.retime");
    add_reset_button({add_number(20, retime, {"%.3f", {0.001, 64}, {0.1, 0.001}, 1, "%f"})});
    add_reset_button(
        {add_number(24,
                    {[=] { return document_rate() / retime.get(); },
                     [=](double rate) {
                         if (rate > 0) retime.set(document_rate() / rate);
                     }},
                    {"%.2f fps", {0.01, 200}, {1, 0.01}, 0, "%f", ui_edit_field::linear, document_rate})});
    end(20);
}
