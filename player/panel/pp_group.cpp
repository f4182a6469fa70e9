#include "player/panel/pp_group.h"

#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/panel/reset_button.h"
#include "player/widgets/color_field.h"

pp_group::pp_group(jiv::state& document)
    : enabled([&document] { return document.selected_layer() != nullptr; }), document_(document)
{
}

int pp_group::edge(double distance) const
{
    return math::truncated(distance * jiv::shell.ui_scale() + column.x + column.width / 2);
}

int pp_group::box_x() const
{
    return math::truncated(8 * jiv::shell.ui_scale() + column.x - column.width / 2);
}

std::function<bool()> pp_group::layer_is(bool (*what)(const track_info&)) const
{
    return [&document = std::as_const(document_), what] {
        const track_info* const layer = document.selected_layer();
        return layer && what(*layer);
    };
}

void pp_group::draw(img::image& target, ui::point origin)
{
    constexpr lib::color background{255, 44, 44, 44};
    const int width = scaled(177), left = origin.x - width / 2;
    img::fill_rect(target, {left, origin.y, left + width, origin.y + height()}, background);
    draw_children(target, origin);
}

void pp_group::add_label(double distance, const char* text_key)
{
    add(std::make_shared<ui_static_text>(ui::point{column.x, down(distance)}, text_key, enabled));
}

std::shared_ptr<ui_text_field> pp_group::add_text_field(double distance, bound_value<std::u16string> value)
{
    const auto field = std::make_shared<ui_text_field>(ui::point{column.x, down(distance)}, enabled,
                                                       std::move(value.get), std::move(value.set));
    add(field);
    return field;
}

pp_group::field_ptr pp_group::add_number(double distance, bound_value<double> value, const number& look)
{
    return add_number(distance, std::move(value), look, column);
}

pp_group::field_ptr pp_group::add_number(double distance, bound_value<double> value, const number& look,
                                         span place)
{
    const auto field = std::make_shared<ui_edit_field>(ui::point{place.x, down(distance)}, enabled,
                                                       std::move(value.get), std::move(value.set));
    if (value.owner) field->set_owner_fn(value.owner);
    field->set_width(place.width);
    field->set_format(look.format);
    field->set_meaning(look.meaning_key);
    if (look.copy_format) field->set_copy_format(look.copy_format);
    field->set_scale_mode(look.scale);
    field->set_range(look.bar.least, look.bar.most);
    field->set_wheel_step(look.change.wheel);
    field->set_drag_step(look.change.drag);
    if (look.change.fine_drag != 0) field->set_fine_drag_step(look.change.fine_drag);
    if (look.reset_fn)
        field->set_default_fn(look.reset_fn);
    else
        field->set_default(look.reset_to);
    add(field);
    return field;
}

static std::vector<ui_edit_field::part> parts_of(const std::vector<bound_value<double>>& values)
{
    std::vector<ui_edit_field::part> parts;
    for (const bound_value<double>& value : values)
        parts.push_back({value.get, value.set});
    return parts;
}

void pp_group::set_parts(ui_edit_field& field, const std::vector<bound_value<double>>& values)
{
    field.set_parts(parts_of(values));
}

void pp_group::set_joined(ui_edit_field& field, const std::vector<bound_value<double>>& values)
{
    field.set_joined(parts_of(values));
}

void pp_group::add_chooser(double distance, bound_value<int> value,
                           std::initializer_list<std::pair<int, const char*>> items, const char* meaning_key)
{
    const auto chooser = std::make_shared<ui_chooser>(column.x, down(distance), column.width, scaled(21),
                                                      enabled, std::move(value.get), std::move(value.set));
    for (const auto& [number, text_key] : items)
        chooser->set_item(number, text_key);
    chooser->set_meaning(meaning_key);
    add(chooser);
}

void pp_group::add_check_box(double distance, const char* text_key, bound_value<bool> value)
{
    add_check_box(distance, text_key, std::move(value), box_x());
}

void pp_group::add_check_box(double distance, const char* text_key, bound_value<bool> value, int x)
{
    const auto box = std::make_shared<ui_check_box>(x, down(distance), scaled(11), scaled(11), "checkbox",
                                                    enabled, std::move(value.get), std::move(value.set));
    box->set_text(text_key, scaled(3), 0);
    add(box);
}

void pp_group::add_color_row(double distance, bound_value<lib::color> value, lib::color reset_to)
{
    const int y = down(distance);
    add(std::make_shared<ui_color_spot>(ui::point{scaled(59), y}, enabled, value.get, value.set));
    const auto field =
        std::make_shared<ui_color_field>(ui::point{scaled(-10), y}, enabled, value.get, value.set);
    field->set_default_color(reset_to);
    add(field);
}

void pp_group::add_reset_button(std::vector<field_ptr> fields, std::function<void()> turn_to)
{
    add(make_reset_button({edge(7), y_}, std::move(fields), std::move(turn_to)));
}

void pp_group::add_split_box(const char* image, bound_value<bool> value)
{
    const auto box = std::make_shared<ui_check_box>(edge(23), y_, scaled(12), scaled(10), image, enabled,
                                                    std::move(value.get), std::move(value.set));
    box->set_hint(std::string("panel.") + image + "_hint");
    add(box);
}
