#include "installer/window/main_frame.h"
#include "installer/window/wx_gui.h"

// Where the focus goes.

namespace {

bool isOfTitleBar(const PageButton& button)
{
    return (button.record.layout.style & (styleExit | styleIconize)) != 0;
}

bool takesFocus(const wxWindow* window)
{
    return window && window->IsShown() && window->IsThisEnabled();
}

} // namespace

// The one that is marked as such, if possible one that can be pressed, or else the first.
const PageButton* MainFrame::defaultButton()
{
    const PageButton *marked = nullptr, *first = nullptr;
    for (const PageContent* part : page.parts()) {
        for (const PageButton& button : part->buttons) {
            if (isOfTitleBar(button) || !button.window->IsShown()) continue;
            const bool isMarked = (button.record.flags & buttonDefault) != 0;
            if (isMarked && button.window->IsThisEnabled()) return &button;
            if (isMarked && !marked) marked = &button;
            if (!first) first = &button;
        }
    }
    return marked ? marked : first;
}

// Who presses Return once too often doesn't want the window to go: none of the title bar.
wxWindow* MainFrame::anyButton()
{
    for (const PageContent* part : page.parts())
        for (const PageButton& button : part->buttons)
            if (takesFocus(button.window) && !isOfTitleBar(button)) return button.window;
    return nullptr;
}

// Where the user has to do something before he may go on, or else the first input.
wxWindow* MainFrame::inputToComplete()
{
    wxWindow* first = nullptr;
    for (const PageContent* part : page.parts()) {
        for (const DialogFieldPtr& field : part->fields) {
            wxWindow* const input = field->input();
            if (input && !field->validate()) return input;
            if (!first) first = input;
        }
    }
    return first;
}

void MainFrame::focusDefaultButton(bool force)
{
    if (!force && !IsActive()) return;
    if (takesFocus(refocused_)) {
        if (FindFocus() != refocused_) refocused_->SetFocus(); // an edit would select its text
        return;
    }
    const PageButton* const button = defaultButton();
    wxWindow* const input = button && !takesFocus(button->window) ? inputToComplete() : nullptr;
    if (input)
        input->SetFocus();
    else
        focusButton(button ? button->window : nullptr);
}

// While it is disabled, another one gets the focus in its place.
void MainFrame::focusButton(wxWindow* wanted)
{
    awaited_ = standIn_ = nullptr;
    if (takesFocus(wanted)) return wanted->SetFocus();
    awaited_ = wanted;
    const PageButton* const button = defaultButton();
    standIn_ = button && takesFocus(button->window) ? button->window : anyButton();
    if (standIn_) return standIn_->SetFocus();
    standIn_ = panel_;
    panel_->SetFocusIgnoringChildren(); // without any focus no key works
}

void MainFrame::focusBehind(const wxWindow& control)
{
    bool isBehind = false;
    for (const PageContent* part : page.parts()) {
        for (const DialogFieldPtr& field : part->fields) {
            wxWindow* const input = isBehind ? field->input() : nullptr;
            if (input) return input->SetFocus();
            isBehind = isBehind || field->owns(control);
        }
    }
    refocused_ = nullptr;
    focusDefaultButton();
}

// What had the focus may be disabled now, or the page has changed behind a message.
void MainFrame::keepFocus()
{
    if (!IsActive()) return;
    wxWindow* const focused = FindFocus();
    if (focused && focused->IsShownOnScreen() && focused->IsEnabled()) {
        if (focused != standIn_) awaited_ = standIn_ = nullptr;
        lastFocused_ = focused;
        return returnFocus();
    }
    const PageButton* const button = defaultButton();
    if (lastFocused_ && lastFocused_->IsShown() && !(button && button->window == lastFocused_))
        focusButton(lastFocused_);
    else
        focusDefaultButton();
}

// To the button that was disabled when it should have had it.
void MainFrame::returnFocus()
{
    if (!standIn_ || FindFocus() != standIn_ || !takesFocus(awaited_)) return;
    awaited_->SetFocus();
    awaited_ = standIn_ = nullptr;
}

void MainFrame::forgetFocus()
{
    refocused_ = awaited_ = standIn_ = lastFocused_ = nullptr;
    altDown_ = hasChosenFocus_ = false;
    strayInput_.pageChanged();
    holdPicture();
}

// The toolkit orders only what is shown, and only when something is added.
void MainFrame::orderForTab()
{
    wxWindow* before = nullptr;
    const auto add = [&before](wxWindow* window) {
        if (!window) return;
        if (before) window->MoveAfterInTabOrder(before);
        before = window;
    };
    for (const PageContent* part : page.parts()) {
        for (const PageControl& control : part->controls)
            add(control.window);
        for (const DialogFieldPtr& field : part->fields)
            for (wxWindow* control : field->controls())
                add(control);
        for (const PageButton& button : part->buttons)
            add(button.window);
    }
    panel_->OnInternalIdle(); // which tells the toolkit's windows
}
