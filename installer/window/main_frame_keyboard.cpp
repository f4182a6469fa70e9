#include "installer/window/custom_control.h"
#include "installer/window/main_frame.h"
#include "installer/window/settable_control.h"
#include "installer/window/wx_gui.h"
#include "installer/window/wx_text.h"

#include <algorithm>
#include <glib.h>
#include <wx/accel.h>
#include <wx/anybutton.h>
#include <wx/textctrl.h>

// Keys that work everywhere on the page.

namespace {

// The capital of the letter behind a label's '&', 0 without one.
gunichar mnemonicOf(const PageButton& button)
{
    const wxString label = toWx(button.record.label.view());
    const std::size_t mark = findMnemonic(label);
    return mark == wxString::npos || mark + 1 >= label.size() ? 0 : g_unichar_toupper(label[mark + 1]);
}

bool isButton(const wxWindow* control)
{
    const bool isOwn = dynamic_cast<const wxCustomControl*>(control) != nullptr;
    return dynamic_cast<const wxAnyButton*>(control) ||
           (isOwn && !dynamic_cast<const wxSettableControl*>(control));
}

bool isEdit(const wxWindow* control)
{
    const auto* text = dynamic_cast<const wxTextCtrl*>(control);
    return text && text->IsEditable();
}

bool movesFocus(int key)
{
    constexpr int keys[] = {WXK_TAB, WXK_LEFT, WXK_RIGHT, WXK_UP, WXK_DOWN};
    return std::ranges::find(keys, key) != std::end(keys);
}

} // namespace

void MainFrame::onCharHook(wxKeyEvent& event)
{
    const int key = event.GetKeyCode(), modifiers = event.GetModifiers();
    const bool isReturn = key == WXK_RETURN || key == WXK_NUMPAD_ENTER;
    if (movesFocus(key)) {
        orderForTab();
        hasChosenFocus_ = true;
    }
    // While the installer works there is nothing to go on to, and what has got the focus may be Cancel.
    const bool isPress = modifiers == wxMOD_NONE && (isReturn || key == WXK_SPACE) && isButton(FindFocus());
    bool isDone = isPress && ui_.isWorking() && !hasChosenFocus_;
    ui_.guard([&] {
        if (isReturn && modifiers == wxMOD_NONE && !isDone) isDone = onReturn();
        if (key == WXK_ESCAPE && modifiers == wxMOD_NONE) {
            isDone = true;
            onEscape();
        }
        if (modifiers == wxMOD_ALT)
            isDone = onMnemonic(g_unichar_toupper(event.GetUnicodeKey())) ||
                     onMnemonic(static_cast<unsigned>(key));
    });
    event.Skip(!isDone);
}

// Several buttons may have one letter and take turns.
bool MainFrame::onMnemonic(unsigned key)
{
    if (!installer_.isThemeApplied() || key == 0) return false; // native buttons have their own
    for (const PageContent* part : page.parts()) {
        for (const PageButton& button : part->buttons) {
            if (mnemonicOf(button) != key || !button.window->IsShown() || !button.window->IsThisEnabled())
                continue;
            onButtonPress(button.id);
            return true;
        }
    }
    return false;
}

// A focused button presses itself, in an edit it goes on to the next field, and anywhere else it presses the
// default button.
bool MainFrame::onReturn()
{
    const wxWindow* focused = FindFocus();
    if (isButton(focused)) return false;
    if (ui_.isWorking()) return true;
    if (isEdit(focused)) {
        focusBehind(*focused);
    } else if (const PageButton* button = defaultButton()) {
        onButtonPress(button->id);
    }
    return true;
}

// Asks in the product's own way, if it has one: its messages may leave out the usual question.
void MainFrame::onEscape()
{
    if (installer_.getExitConfirmationDialog() && !ui_.getDialogManager()->isOnLastPage())
        performActions("ConfirmExit");
    else
        Close();
}

// Own-drawn buttons look at each key whether to underline their mnemonics.
void MainFrame::onAltKey()
{
    altDown_ = !altDown_;
    const PageButton* button = defaultButton();
    if (!button) return;
    wxKeyEvent event(wxEVT_KEY_DOWN);
    event.SetAltDown(altDown_);
    event.SetEventObject(button->window);
    wxPostEvent(button->window, event);
}
