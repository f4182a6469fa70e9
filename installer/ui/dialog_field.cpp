#include "installer/ui/dialog_field.h"

#include "installer/ui/main_frame.h"
#include "installer/ui/ui_scale.h"

DialogField::DialogField(int index, const DialogFieldRecord& record)
    : gap_(px(8)), index_(index), record_(record)
{
}

void DialogField::destroyControls()
{
    discard(mainControl_);
}

void DialogField::setEnabled(bool enable)
{
    enabled_ = enable;
    if (mainControl_) mainControl_->Enable(enable);
}

void DialogField::raiseControls()
{
    if (shown_ && mainControl_) mainControl_->Raise();
}

void DialogField::computePosition(int& x, int& y) const
{
    if (!owner_) return;
    const wxSize page = owner_->getPageSize();
    const ElementLayout& layout = record_.layout;
    if (layout.x > 0) x = layout.horizontal == alignRight ? page.x - px(layout.x) : px(layout.x);
    if (layout.y > 0) y = layout.vertical == alignBottom ? page.y - px(layout.y) : px(layout.y);
}

DialogFieldPtr createDialogField(MainFrame&, const DialogFieldRecord&, int, int&, int&, int, bool)
{
    return nullptr; // no kind of field is there yet
}
