#include "player/base/usage.h"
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

const pp_group::number pp_tab_placement::pixels{"%.0f", {-1000, 1000}, {1, 1}};
const pp_group::number pp_tab_placement::lengths{"%.0f", {0, 4096}, {1, 1}};

pp_tab_placement::pp_tab_placement(jiv::state& document) : pp_group(document)
{
    column = {scaled(-9), scaled(122)};
    add_position();
    add_dimensions();
    add_scale();
    add_check_box(20, "panel.flip_x", of_layer<bool>(&track_info::flip_x, placing(&track_info::flip_x)));
    add_check_box(15, "panel.flip_y", of_layer<bool>(&track_info::flip_y, placing(&track_info::flip_y)));
    add_aspect();
    add_crop();
    add_retime();
    end(20);
}

std::vector<pp_group::field_ptr> pp_tab_placement::add_pair(double distance, const number& look,
                                                            const axis& x, const axis& y)
{
    const int half = math::truncated((column.width - 16 * scale()) * 0.5);
    const int beginning = column.x - column.width / 2;
    const span left{beginning + half / 2, half}, right{beginning + column.width - half + half / 2, half};
    std::vector<field_ptr> fields;
    for (const axis* of : {&x, &y}) {
        number its_look = look;
        its_look.reset_fn = of->reset_to;
        fields.push_back(add_number(of == &x ? distance : 0, of->value, its_look, of == &x ? left : right));
        fields.back()->set_label(of->label);
    }
    return fields;
}

void pp_tab_placement::add_position()
{
    add_label(12, "panel.position");
    add_reset_button(add_pair(
        20, pixels,
        {u"X", of_layer<double>([](const track_info& layer) { return layer.pos.x; },
                                placing([](track_info& layer, std::int32_t x) { layer.pos.x = x; }))},
        {u"Y", of_layer<double>([](const track_info& layer) { return layer.pos.y; },
                                placing([](track_info& layer, std::int32_t y) { layer.pos.y = y; }))}));
}

bound_value<double> pp_tab_placement::source_width() const
{
    return of_layer<double>(
        [this](const track_info& layer) { return layer.source_width(); },
        placing([](track_info& layer, std::int32_t width) { layer.set_width(std::max(0, width)); }));
}

bound_value<double> pp_tab_placement::source_height() const
{
    return of_layer<double>(
        [this](const track_info& layer) { return layer.source_height(); },
        placing([](track_info& layer, std::int32_t height) { layer.set_height(std::max(0, height)); }));
}

std::array<bound_value<double>, 2> pp_tab_placement::crop_corner() const
{
    return {of_layer<double>([](const track_info& layer) { return layer.crop_xy.x; },
                             placing([](track_info& layer, std::int32_t x) { layer.crop_xy.x = x; })),
            of_layer<double>([](const track_info& layer) { return layer.crop_xy.y; },
                             placing([](track_info& layer, std::int32_t y) { layer.crop_xy.y = y; }))};
}

std::array<bound_value<double>, 2> pp_tab_placement::crop_size() const
{
    return {of_layer<double>(
                [](const track_info& layer) { return layer.crop_wh.x; },
                placing([](track_info& layer, std::int32_t w) { layer.crop_wh.x = std::max(1, w); })),
            of_layer<double>(
                [](const track_info& layer) { return layer.crop_wh.y; },
                placing([](track_info& layer, std::int32_t h) { layer.crop_wh.y = std::max(1, h); }))};
}

void pp_tab_placement::add_dimensions()
{
    add_label(24, "panel.dimensions");
    const auto fields =
        add_pair(20, lengths, {u"W", source_width(), [this] { return document_.new_layer_size().width; }},
                 {u"H", source_height(), [this] { return document_.new_layer_size().height; }});
    const auto settable = layer_is([](const track_info& layer) { return layer.has_settable_size(); });
    for (const field_ptr& field : fields)
        field->set_read_only_fn([settable] { return !settable(); });
    // The crop keeps its place in a layer that changes its size.
    set_parts(*fields[0], {source_width(), crop_corner()[0], crop_size()[0]});
    set_parts(*fields[1], {source_height(), crop_corner()[1], crop_size()[1]});
    add_reset_button(fields);
}

// One field for both directions, or one for each.
void pp_tab_placement::add_scale()
{
    const number percent{"%.0f%%", {0, 800}, {10, 1}, 100, "%.0f"};
    const auto uniform = of_layer<bool>(&track_info::uniform_scale);
    add_label(24, "panel.scale");
    const auto scale_x = of_layer<double>(
        &track_info::scale_x,
        [](track_info& layer, double value) { layer.set_scale_x(math::nearest(value)); }, 100);
    const auto scale_y = of_layer<double>(
        &track_info::scale_y,
        [](track_info& layer, double value) { layer.set_scale_y(math::nearest(value)); }, 100);
    std::vector<field_ptr> fields = add_pair(20, percent, {u"X", scale_x}, {u"Y", scale_y});
    for (const field_ptr& field : fields)
        field->set_visible_fn([uniform] { return !uniform.get(); });
    fields.push_back(add_number(0, of_layer<double>(&track_info::scale_x, placing(set_scale), 100), percent));
    fields.back()->set_visible_fn(uniform.get);
    set_joined(*fields.back(), {scale_x, scale_y});
    add_reset_button(fields);
    add_split_box("split_scale", uniform);
}

void pp_tab_placement::add_aspect()
{
    add_label(24, "panel.aspect");
    const auto set = [](track_info& layer, double value) {
        layer.set_pixel_aspect(value);
        usage.layer_transformations_used = true;
    };
    const field_ptr field =
        add_number(20, of_layer<double>(&track_info::aspect, set, 1), {"%.3f", {0, 2}, {0.001, 0.001}, 1});
    field->set_context_menu_fn([this] { choose_aspect(document_); });
    add_reset_button({field});
}

void pp_tab_placement::add_crop()
{
    add_check_box(24, "panel.crop", of_layer<bool>(&track_info::crop, placing(&track_info::crop)));
    const auto any_layer =
        std::exchange(enabled, layer_is([](const track_info& layer) { return layer.crop; }));
    const auto [x, y] = crop_corner();
    const auto [width, height] = crop_size();
    add_reset_button(add_pair(20, pixels, {u"X", x}, {u"Y", y}));
    add_reset_button(
        add_pair(24, lengths, {u"W", width, source_width().get}, {u"H", height, source_height().get}));
    enabled = any_layer;
}

// The same as a factor and as a rate.
void pp_tab_placement::add_retime()
{
    const auto factor = of_layer<double>(
        &track_info::retime,
        [](track_info& layer, double value) {
            if (value != 0) layer.set_retime_factor(value);
        },
        1);
    const auto document_rate = [this] { return document_.fpcs() / 100.; };
    const bound_value<double> rate{[=] { return document_rate() / factor.get(); },
                                   [=](double value) {
                                       if (value > 0) factor.set(document_rate() / value);
                                   },
                                   factor.owner};
    add_label(24, "panel.retime");
    add_reset_button({add_number(20, factor, {"%.3f", {0.001, 64}, {0.1, 0.001}, 1, "%f"})});
    add_reset_button({add_number(
        24, rate, {"%.2f fps", {0.01, 200}, {1, 0.01}, 0, "%f", ui_edit_field::linear, document_rate})});
}
