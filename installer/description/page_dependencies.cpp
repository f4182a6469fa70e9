#include "installer/description/pages.h"

#include <algorithm>

// What has to be shown afresh when a variable changes.

namespace {

using Names = std::vector<std::string>;

bool mentions(std::string_view text, const Names& names, std::string_view before = {})
{
    return std::ranges::any_of(names, [&](const std::string& name) {
        return text.find(std::string(before) + name) != std::string_view::npos;
    });
}

// What Dynamic triggers make of the variable may stand anywhere on the page.
void addTriggers(const DialogRecord& page, const std::string& variable, Names& changed, unsigned& parts)
{
    for (const TriggerRecord& trigger : page.triggers) {
        const bool isDynamic = (trigger.moments & momentDynamic) != 0;
        if (!isDynamic && !mentions(trigger.condition.view(), {variable})) continue;
        parts |= trigger.updateList;
        if (isDynamic && !trigger.variable.empty()) changed.emplace_back(trigger.variable.view());
    }
}

} // namespace

// A part also depends on a variable whose longer name merely contains this one: it is shown afresh once too
// often then.
unsigned Pages::getDialogDependencies(const char* variable, DialogPosition page)
{
    const DialogRecord* dialog = getDialog({page.dialog, -1});
    if (!variable || !dialog) return 0;
    std::vector<const DialogRecord*> shown = {dialog}; // a sub-dialog shares the screen with its dialog
    if (page.subDialog >= 0 && getDialog(page)) shown.push_back(getDialog(page));

    unsigned parts = 0;
    Names changed = {variable}, validated;
    for (const DialogRecord* record : shown)
        addTriggers(*record, variable, changed, parts);
    const auto dependsOnChange = [&](const DialogFieldRecord& field) {
        VariableRecord edited;
        description_.variables.getVariable(field.variable.c_str(), nullptr, &edited);
        const bool showsIt = field.type == FieldType::installParameter && field.variable.view() == variable;
        return showsIt || field.type == FieldType::diskSpace || // which any condition of a file may change
               std::ranges::find(changed.begin() + 1, changed.end(), field.variable.view()) !=
                   changed.end() ||
               mentions(field.condition.view(), changed) || mentions(field.enable.view(), changed) ||
               mentions(edited.expression.view(), changed, "$") ||
               mentions(edited.expression.view(), changed, "[");
    };
    for (const DialogRecord* record : shown) {
        for (const DialogFieldRecord& field : record->fields) {
            if (dependsOnChange(field)) parts |= updateFields;
            if (!field.validationVariable.empty()) validated.emplace_back(field.validationVariable.view());
        }
    }
    for (const TaskRecord& task : dialog->tasks)
        if (mentions(task.enableCondition.view(), changed)) parts |= updateTasks;
    changed.insert(changed.end(), validated.begin(), validated.end());
    for (const DialogRecord* record : shown) {
        for (const DialogControlRecord& control : record->controls)
            if (mentions(control.condition.view(), changed)) parts |= updateControls;
        for (const DialogButtonRecord& button : record->buttons)
            if (mentions(button.condition.view(), changed) ||
                mentions(button.enableCondition.view(), changed))
                parts |= updateButtons;
    }
    return parts;
}
