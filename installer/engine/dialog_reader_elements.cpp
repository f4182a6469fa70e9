#include "installer/engine/dialog_reader.h"
#include "installer/engine/installer.h"
#include "utility/edit_text.h"
#include "utility/same_text.h"

#include <bit>
#include <optional>

// What stands on a page: its fields, controls and buttons.

namespace {

constexpr NamedValue horizontalAlignments[] = {
    {"left", alignLeft}, {"right", alignRight}, {"center", alignCenter}};
constexpr NamedValue verticalAlignments[] = {
    {"top", alignTop}, {"bottom", alignBottom}, {"center", alignCenter}};

constexpr NamedValue controlTypes[] = {{"Text", 10},         {"Image", 11},        {"HLine", 12},
                                       {"RichEditText", 13}, {"Progress", 14},     {"List", 15},
                                       {"TaskLB", 16},       {"Border", 17},       {"SlideShow", 18},
                                       {"HtmlEditText", 19}, {"PlainEditText", 20}};

constexpr NamedValue fieldTypes[] = {{"Directory", 30},        {"CheckBox", 31},     {"RadioButtons", 32},
                                     {"InstallParameter", 34}, {"EditBox", 36},      {"Password", 37},
                                     {"DiskSpace", 38},        {"TextWithLinks", 40}};

// Buttons whose name alone says what they do.
struct NamedButton {
    std::string_view name;
    int flags;
    std::optional<int> shift;
    const char* action;
};
constexpr NamedButton namedButtons[] = {
    {"Next", buttonShifts | buttonDefault, 1, nullptr},
    {"Back", buttonShifts, -1, nullptr},
    {"Cancel", buttonActs, {}, "Cancel"},
    {"Help", buttonActs, {}, "Help"},
    {"Customize", buttonShifts | buttonActs, 1, "[CUSTOMIZE]='1'"},
    {"Express", buttonShifts | buttonActs, -1, "[CUSTOMIZE]='0'"},
};

constexpr NamedValue exitActions[] = {{"ExitConfirmed", 1}, {"ReturnFromExit", 1}};

} // namespace

ElementLayout DialogReader::readLayout(const DescriptionElement& element, int width, int height,
                                       int position) const
{
    ElementLayout layout;
    layout.x = element.number("x", position);
    layout.y = element.number("y", position);
    layout.width = element.number("w", width);
    layout.height = element.number("h", height);
    layout.fontSize = element.checkedNumber("FontSize", -1);
    layout.fontWeight = Installer::fontWeightOf(element.get("FontWeight"));
    layout.horizontal = valueOf(horizontalAlignments, element.get("HAlign"), alignUnset);
    layout.vertical = valueOf(verticalAlignments, element.get("VAlign"), alignUnset);
    return layout;
}

// In the order of ColourSlot.
void DialogReader::readColours(const DescriptionElement& element,
                               std::initializer_list<const char*> attributes, ElementLayout& layout) const
{
    auto slot = layout.colours.begin();
    for (const char* attribute : attributes)
        *slot++ = attribute ? installer_.themeColourOf(element.get(attribute)) : unsetColour;
}

void DialogReader::readControls(DialogRecord& dialog)
{
    TUtils::StringPairArray lineEnds;
    lineEnds.append({"\\n", "\r\n"});
    for (const DescriptionElement& child : element(dialog.node).children()) {
        const NamedValue* type = findName(controlTypes, child.name());
        if (!type) continue;
        DialogControlRecord control;
        control.type = static_cast<ControlType>(type->value);
        if (control.type == ControlType::richText)
            PConsole::print(installer_.log(), "WARNING: The initialization of the RichEditText could be very "
                                              "slow, use the HtmlEditText instead");
        control.layout = readLayout(child, 0, 0);
        readColours(child, {"BkgColour", "FgColour"}, control.layout);
        control.name = child.get("Name");
        control.condition = child.get("Condition");
        control.details = child.get("Details");
        control.text = TUtils::replaceAll(child.text(), lineEnds);
        dialog.controls.append(std::move(control));
    }
}

void DialogReader::readFields(DialogRecord& dialog)
{
    for (const DescriptionElement& child : element(dialog.node).children()) {
        if (std::string_view(child.name()) != "Field") continue;
        DialogFieldRecord field;
        field.label = child.get("Label");
        field.variable = child.text();
        field.type = static_cast<FieldType>(valueOf(fieldTypes, child.get("Type")));
        field.content = child.get("Content");
        field.condition = child.get("Condition");
        field.description = child.get("Description");
        field.enable = child.get("Enable");
        field.validationVariable = child.get("ValidationVariable");
        field.tooltip = child.get("Tooltip");
        field.style = child.get("Style");
        field.layout = readLayout(child, -1, -1, -1);
        field.layout.alignPositionX = child.number("AlignPositionX", 0);
        readColours(child,
                    {nullptr, "LabelColour", "InputBkgColour", "InputFgColour", "ButtonBkgColour",
                     "ButtonFgColour", "InvalidBkgColour", "InvalidFgColour"},
                    field.layout);

        if (installer_.getDiskSpaceEvaluator()->isRelevantVariable(field.variable.c_str())) {
            TriggerRecord trigger;
            trigger.moments = momentStart | momentDynamic | momentEnd;
            trigger.kind = TriggerKind::diskSpace;
            trigger.variable = field.variable.view();
            trigger.value = "[" + std::string(field.variable.view()) + "]";
            dialog.triggers.append(std::move(trigger));
        }
        dialog.fields.append(std::move(field));
    }
}

void DialogReader::readButtons(DialogRecord& dialog)
{
    for (const DescriptionElement& child : element(dialog.node).children()) {
        if (!child.is("Button") || !*child.text()) continue;
        if (!child.get("x") || !child.get("y")) {
            PConsole::print(installer_.log(), "WARNING: Button tag with no specified coordinates");
            continue;
        }
        DialogButtonRecord button;
        button.label = child.text();
        button.condition = child.get("Condition");
        button.enableCondition = child.get("EnableCondition");
        button.action = ConditionText(child.get("Action")).view();
        button.dialogShift = child.number("DialogShift", 0);
        if (button.dialogShift != 0 || findName(exitActions, button.action.c_str()))
            button.flags |= buttonShifts;
        if (child.get("Action")) button.flags |= buttonActs;
        if (child.number("LinkStyle", 0) == 1) button.flags |= buttonLinkStyle;
        if (child.number("Disableable", 0) == 1) button.flags |= buttonDisableable;
        if (child.number("Default", 0) != 0) button.flags |= buttonDefault;
        for (const NamedButton& named : namedButtons) {
            const char* name = child.get("Name");
            if (!name || !TUtils::sameIgnoringCase(named.name, name)) continue;
            button.flags |= named.flags;
            button.dialogShift = named.shift.value_or(button.dialogShift);
            if (named.action) button.action = named.action;
        }

        button.layout = readLayout(child, 80, 30);
        if (button.layout.horizontal == alignCenter) button.layout.horizontal = alignUnset;
        if (button.layout.vertical == alignCenter) button.layout.vertical = alignUnset;
        readColours(child, {"BkgColour", "FgColour", "ActiveBkgColour", "ActiveFgColour"}, button.layout);
        for (const TUtils::CharString& style : child.list("Style")) {
            if (style.view() == "Exit") button.layout.style |= styleExit;
            if (style.view() == "Iconize") button.layout.style |= styleIconize;
            if (style.view() == "Back") button.layout.style |= styleBack;
        }
        if (std::popcount(button.layout.style) > 1)
            PConsole::print(installer_.log(), "ERROR: A button's style can be only one of the following "
                                              "\"Exit\", \"Iconize\" or \"Back\"");
        dialog.buttons.append(std::move(button));
    }
}
