#include "player/panel/reset_button.h"

#include "player/widgets/scaled.h"

#include <algorithm>

std::shared_ptr<ui_check_box> make_reset_button(ui::point position,
                                                std::vector<std::shared_ptr<ui_edit_field>> fields,
                                                std::function<void()> turn_to)
{
    const auto any = [fields](bool (ui_edit_field::*is)() const) {
        return std::ranges::any_of(
            fields, [is](const auto& field) { return field->is_visible() && ((*field).*is)(); });
    };
    const auto can_reset = [any, turns = turn_to != nullptr] {
        return turns && any(&ui_edit_field::is_read_only) ? any(&ui_edit_field::is_enabled)
                                                          : any(&ui_edit_field::can_reset);
    };
    const auto modified = [any] { return any(&ui_edit_field::is_modified); };
    const auto reset = [fields, turn_to](bool undo) {
        if (turn_to) turn_to();
        for (const auto& field : fields)
            if (field->is_visible() && field->can_reset()) field->reset(undo);
    };
    const int side = scaled(9);
    const auto button = std::make_shared<ui_check_box>(position.x, position.y, side, side, "reset", can_reset,
                                                       modified, reset);
    button->set_hint("panel.reset_hint");
    return button;
}
