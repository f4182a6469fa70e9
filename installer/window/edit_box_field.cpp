#include "installer/window/edit_box_field.h"

#include "utility/char_string.h"
#include "utility/edit_text.h"

EditBoxField::EditBoxField(MainFrame& owner, const DialogFieldRecord& record, InputLook look)
    : TextInputField(owner, record, look)
{
}

TextInputField::Sides EditBoxField::placeEdit(int x, int) const
{
    const int width = record_.layout.width;
    return {x + 2 * width / 5 + gap_, x + width - gap_};
}

void EditBoxField::tidy(std::string& text) const
{
    TUtils::editText(text, TUtils::trim);
}

SpecialEditBoxField::SpecialEditBoxField(MainFrame& owner, const DialogFieldRecord& record)
    : EditBoxField(owner, record, InputLook::special)
{
}

TextInputField::Sides SpecialEditBoxField::placeEdit(int x, int labelWidth) const
{
    const int end = x + record_.layout.width;
    return {x + labelWidth + gap_, record_.layout.alignPositionX ? end - gap_ : end};
}
