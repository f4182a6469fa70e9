#include "installer/ui/label_text.h"
#include "installer/window/check_box_field.h"
#include "installer/window/directory_field.h"
#include "installer/window/disk_space_field.h"
#include "installer/window/edit_box_field.h"
#include "installer/window/install_parameter_field.h"
#include "installer/window/main_frame.h"
#include "installer/window/radio_buttons_field.h"
#include "installer/window/text_with_links_field.h"
#include "installer/window/ui_scale.h"

#include <algorithm>

namespace {

DialogField* makeField(MainFrame& owner, const DialogFieldRecord& record)
{
    // What draws itself would be invisible without the colours of a theme.
    const UIConfiguration look =
        owner.installer().isThemeApplied() ? *owner.installer().getUIConfiguration() : UIConfiguration();
    switch (record.type) {
    case FieldType::directory:
        if (look.directoryFieldVersion == 1) return new SpecialDirectoryField(owner, record);
        return new DirectoryField(owner, record);
    case FieldType::checkBox:
        return new CheckBoxField(owner, record, look.checkBoxVersion == 1);
    case FieldType::radioButtons:
        return new RadioButtonsField(owner, record, look.radioButtonVersion == 1);
    case FieldType::installParameter:
        return new InstallParameterField(owner, record);
    case FieldType::editBox:
        if (look.editBoxFieldVersion == 1) return new SpecialEditBoxField(owner, record);
        return new EditBoxField(owner, record);
    case FieldType::password:
        return new PasswordField(owner, record);
    case FieldType::diskSpace:
        return new DiskSpaceField(owner, record);
    case FieldType::textWithLinks:
        return new TextWithLinksField(owner, record);
    default:
        return nullptr;
    }
}

} // namespace

DialogFieldPtr createDialogField(MainFrame& owner, DialogFieldRecord record, int x, int& y, int& nextId)
{
    ElementLayout& layout = record.layout;
    const int room = owner.getPageSize().x - x;
    if (layout.width == -1 || layout.width == 0) layout.width = -16;
    layout.width = px(layout.width) + (layout.width < 0 ? room : 0); // up to so far before the page's edge
    if (layout.height > 0) layout.height = px(layout.height);
    layout.alignPositionX = px(layout.alignPositionX);

    record.label = labelWithValues(owner.variables(), record.label.view());
    // Others show theirs part by part, or anew when a value changes.
    constexpr FieldType withParts[] = {FieldType::radioButtons, FieldType::installParameter,
                                       FieldType::textWithLinks};
    if (std::ranges::count(withParts, record.type) == 0)
        record.description = textWithValues(owner.variables(), record.description.view());
    if (record.type != FieldType::installParameter)
        record.tooltip = textWithValues(owner.variables(), record.tooltip.view());

    DialogFieldPtr field(makeField(owner, record));
    if (!field) return nullptr;
    field->create(x, y, nextId);
    if (!record.enable.empty() && record.type != FieldType::radioButtons)
        field->setEnabled(owner.variables().evaluateCondition(record.enable.c_str()) != 0);
    return field;
}
