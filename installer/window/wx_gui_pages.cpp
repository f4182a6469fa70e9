#include "installer/ui/label_text.h"
#include "installer/window/ui_scale.h"
#include "installer/window/wx_gui.h"
#include "utility/ascii.h"

#include <algorithm>
#include <gtk/gtk.h>
#include <wx/app.h>

// Building the page that the dialog walk has come to.

namespace {

constexpr int firstButton = 100, firstSubDialogButton = 150, firstField = 200, firstControl = 300,
              firstSubDialogControl = 350, firstExitButton = 500, firstExitControl = 600;
constexpr int firstFieldTop = 65;

void discardControls(std::vector<PageControl>& controls)
{
    for (PageControl& control : controls)
        discard(control.window);
    controls.clear();
}

void discardButtons(PageContent& part)
{
    for (PageButton& button : part.buttons)
        discard(button.window);
    part.buttons.clear();
}

void discardFields(PageContent& part)
{
    for (const DialogFieldPtr& field : part.fields)
        field->destroyControls();
    part.fields.clear();
}

void hide(ShownPage& page)
{
    for (PageContent* part : page.parts()) {
        for (const DialogFieldPtr& field : part->fields)
            field->setShown(false);
        for (const PageControl& control : part->controls)
            if (control.window) control.window->Hide();
        for (const PageButton& button : part->buttons)
            if (button.window) button.window->Hide();
    }
}

} // namespace

int WxGUI::showDialog(DialogPosition position)
{
    const DialogRecord* dialog = frame_ ? installer_->getDialog({position.dialog, -1}) : nullptr;
    if (!dialog) return -1;
    frame_->setPageSize({px(dialog->width), px(dialog->height)}, !dialog->is(specialNoCaption));
    frame_->setPageColour(dialog->background);
    frame_->forgetFocus();
    if (installer_->getSubDialogCount(position.dialog) == 0)
        discardControls(frame_->retained); // nobody takes them
    buildPart(*dialog, frame_->page.dialog, {firstButton, firstControl, firstField});
    return 0;
}

int WxGUI::showSubDialog(DialogPosition position)
{
    const DialogRecord* dialog = frame_ ? installer_->getDialog(position) : nullptr;
    if (!dialog) return -1;
    frame_->setPageColour(dialog->background);
    // Both parts are on the page at once, and a click is told by its id.
    const int nextField = std::max(frame_->page.dialog.nextFieldId, firstField);
    buildPart(*dialog, frame_->page.subDialog, {firstSubDialogButton, firstSubDialogControl, nextField});
    return 0;
}

void WxGUI::buildPart(const DialogRecord& dialog, PageContent& part, FirstIds ids)
{
    // In the order in which Tab goes through them.
    buildPageControls(dialog, part, ids.control);
    if (&part == &frame_->page.subDialog) // anew, as its pictures would cover them
        buildButtons(*installer_->getDialog({currentPage().dialog, -1}), frame_->page.dialog, firstButton);
    buildFields(dialog, part, ids.field);
    buildButtons(dialog, part, ids.button);
    part.stored = false;
    hasFileList_ = frame_->findControl("Destfilelist") != nullptr;
    installer_->setInstallerState(validateFields());
    updateButtonStates({});
}

void WxGUI::buildButtons(const DialogRecord& dialog, PageContent& part, int nextId)
{
    discardButtons(part);
    for (const DialogButtonRecord& record : dialog.buttons) {
        DialogButtonRecord shown = record;
        shown.label = labelWithValues(*installer_->getVariableManager(), record.label.view());
        part.buttons.push_back(frame_->createDialogButton(shown, nextId));
        if (!holds(record.condition)) part.buttons.back().window->Hide();
    }
}

// Controls that the last sub-dialog left to this one keep their windows, with the new one's places and
// conditions where it has them too.
void WxGUI::buildPageControls(const DialogRecord& dialog, PageContent& part, int nextId)
{
    discardControls(part.controls);
    if (&part == &frame_->page.subDialog) part.controls = std::exchange(frame_->retained, {});
    for (const PageControl& control : part.controls)
        nextId = std::max(nextId, control.id + 1);
    const std::size_t retainedCount = part.controls.size();
    for (const DialogControlRecord& record : dialog.controls) {
        const auto end = part.controls.begin() + static_cast<std::ptrdiff_t>(retainedCount);
        const auto known = std::find_if(part.controls.begin(), end, [&](const PageControl& control) {
            return !record.name.empty() && TUtils::sameIgnoringCase(control.name.view(), record.name.view());
        });
        if (known == end) {
            part.controls.push_back(createPageControl(*frame_, record, nextId));
        } else {
            known->condition = record.condition;
            placePageControl(*frame_, record, *known);
            if (record.type == ControlType::text &&
                !record.text.empty()) { // else it tells of the work, and goes on
                discard(known->window);
                known->record = &record;
                createControlWindow(*frame_, *known);
            }
        }
    }
}

void WxGUI::buildFields(const DialogRecord& dialog, PageContent& part, int nextId)
{
    discardFields(part);
    std::erase_if(frame_->page.fieldIds, [&](const auto& entry) { return entry.first >= nextId; });
    int top = px(firstFieldTop);
    for (const DialogFieldRecord& record : dialog.fields) {
        const int left = fieldLeft(record.layout);
        top = fieldTop(record.layout, top);
        auto field = createDialogField(*frame_, record, left, top, nextId);
        if (field) part.fields.push_back(std::move(field));
    }
    part.nextFieldId = nextId;
}

int WxGUI::fieldLeft(const ElementLayout& layout) const
{
    if (layout.x == -1) return px(25);
    return layout.horizontal == alignRight ? frame_->getPageSize().x - px(layout.x) : px(layout.x);
}

int WxGUI::fieldTop(const ElementLayout& layout, int top) const
{
    if (layout.y == -1) return top;
    return layout.vertical == alignBottom ? frame_->getPageSize().y - px(layout.y) : px(layout.y);
}

void WxGUI::relayoutFields(PageContent& part)
{
    int top = px(firstFieldTop);
    for (const DialogFieldPtr& field : part.fields) {
        top = fieldTop(field->record().layout, top);
        field->updateLayout(top);
    }
}

void WxGUI::showControls(DialogPosition position, bool show)
{
    if (!frame_) return;
    ShownPage& page = frame_->page;
    for (const PageControl& control : (position.subDialog < 0 ? page.dialog : page.subDialog).controls)
        showControl(control, show && holds(control.condition));
    frame_->focusDefaultButton();
}

void WxGUI::paintPage()
{
    if (!wxIsMainThread() || !frame_ || !frame_->IsShown() || frame_->IsIconized()) return;
    frame_->releasePicture();
    frame_->Refresh();
    bool isPainted = false;
    GdkFrameClock* const clock = gtk_widget_get_frame_clock(frame_->GetHandle());
    const auto notePainting = +[](GdkFrameClock*, bool* painted) { *painted = true; };
    const gulong handler = g_signal_connect(clock, "after-paint", G_CALLBACK(notePainting), &isPainted);
    const NestedEvents nested;
    for (const wxStopWatch waited; !isPainted && waited.Time() < 500;) // a covered window isn't painted
        wxTheApp->Yield(true);
    g_signal_handler_disconnect(clock, handler);
    gdk_display_flush(gdk_display_get_default());
}

void WxGUI::commitDialogFields(DialogPosition)
{
    if (frame_) frame_->forgetFocus();
}

void WxGUI::commitSubDialogFields(DialogPosition position)
{
    commitDialogFields(position);
}

void WxGUI::leaveDialog(DialogPosition)
{
    if (frame_) storeInput(frame_->page.dialog);
}

void WxGUI::leaveSubDialog(DialogPosition)
{
    if (!frame_) return;
    for (PageContent* part : frame_->page.parts())
        storeInput(*part);
}

void WxGUI::clearTaskList()
{
    if (frame_) frame_->taskRows.clear();
}

void WxGUI::clearSubDialogPage()
{
    if (!frame_) return;
    PageContent& part = frame_->page.subDialog;
    discardButtons(part);
    discardControls(part.controls);
    std::erase_if(frame_->page.fieldIds,
                  [&](const auto& entry) { return entry.first >= frame_->page.dialog.nextFieldId; });
    discardFields(part);
}

void WxGUI::retainControl(const char* name)
{
    if (!frame_) return;
    auto& controls = frame_->page.subDialog.controls;
    const auto found = std::find_if(controls.begin(), controls.end(), [&](const PageControl& control) {
        return TUtils::sameIgnoringCase(control.name.view(), name);
    });
    if (found == controls.end()) return;
    frame_->retained.push_back(*found);
    controls.erase(found);
}

// Shown in place of the page, which stays as it is meanwhile. While the installer works, that would end it in
// the middle: the user hears that it can't.
TUtils::ErrorCode WxGUI::setExitConfirmationDialog()
{
    if (isWorking()) {
        onCancelRequest(currentPage());
        return {};
    }
    const DialogRecord* dialog = installer_->getExitConfirmationDialog();
    if (!dialog || !frame_)
        return TUtils::ErrorCode::make("WxGUI::setExitConfirmationDialog", -1,
                                       "Exit confirmation dialog does not exist");
    if (asidePage_) return {};
    hide(frame_->page);
    asidePage_ = std::exchange(frame_->page, {});
    frame_->setPageColour(dialog->background);
    frame_->forgetFocus();
    PageContent& part = frame_->page.dialog;
    buildPageControls(*dialog, part, firstExitControl);
    buildButtons(*dialog, part, firstExitButton);
    for (const PageControl& control : part.controls)
        showControl(control, holds(control.condition));
    enableButtons(true);
    frame_->focusDefaultButton();
    return {};
}

TUtils::ErrorCode WxGUI::returnFromExitConfirmation()
{
    if (!asidePage_) return {};
    ShownPage& page = frame_->page;
    discardButtons(page.dialog);
    discardControls(page.dialog.controls);
    page = std::move(*asidePage_);
    asidePage_.reset();
    frame_->setPageColour(installer_->getDialogColours(currentPage()).first);
    frame_->forgetFocus();
    for (PageContent* part : page.parts()) {
        relayoutFields(*part);
        for (const PageControl& control : part->controls)
            showControl(control, holds(control.condition));
    }
    updateButtonConditions();
    installer_->setInstallerState(validateFields());
    updateButtonStates({});
    frame_->focusDefaultButton();
    return {};
}
