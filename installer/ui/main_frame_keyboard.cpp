#include "installer/ui/main_frame.h"
#include "installer/ui/wx_gui.h"
#include "installer/ui/wx_text.h"

#include <glib.h>
#include <wx/accel.h>
#include <wx/toplevel.h>

// Keys that work everywhere on the page, and where the focus goes.

namespace {

// The capital of the letter behind a label's '&', 0 without one.
gunichar mnemonicOf(const PageButton& button)
{
    const wxString label = toWx(button.record.label.view());
    const std::size_t mark = label.find('&');
    return mark == wxString::npos || mark + 1 >= label.size() ? 0 : g_unichar_toupper(label[mark + 1]);
}

bool isOfTitleBar(const PageButton& button)
{
    return (button.record.layout.style & (styleExit | styleIconize)) != 0;
}

} // namespace

void MainFrame::buildAccelerators()
{
    if (!installer_.isThemeApplied()) return; // native buttons have their own
    std::vector<wxAcceleratorEntry> entries = {{wxACCEL_NORMAL, WXK_RETURN, returnCommand},
                                               {wxACCEL_NORMAL, WXK_NUMPAD_ENTER, returnCommand},
                                               {wxACCEL_ALT, WXK_ALT, altCommand}};
    for (const PageContent* part : page.parts()) {
        for (const PageButton& button : part->buttons) {
            const int key = static_cast<int>(mnemonicOf(button));
            if (key > 0) entries.emplace_back(wxACCEL_ALT, key, button.id);
        }
    }
    SetAcceleratorTable({static_cast<int>(entries.size()), entries.data()});
}

// The toolkit's table finds only keys that are in ASCII.
void MainFrame::onCharHook(wxKeyEvent& event)
{
    event.Skip();
    const gunichar key = g_unichar_toupper(event.GetUnicodeKey());
    if (!installer_.isThemeApplied() || event.GetModifiers() != wxMOD_ALT || key < 128) return;
    for (const PageContent* part : page.parts()) {
        for (const PageButton& button : part->buttons) {
            if (mnemonicOf(button) != key) continue;
            event.Skip(false);
            return onButtonPress(button.id);
        }
    }
}

void MainFrame::focusDefaultButton(bool force)
{
    // Puts the page's controls in order for Tab, which may have been pressed already.
    panel_->OnInternalIdle();
    if (!force && !IsActive()) return;
    const auto takesFocus = [](const wxWindow* window) {
        return window && window->IsShown() && window->IsThisEnabled();
    };
    if (takesFocus(refocused_)) {
        if (FindFocus() != refocused_) refocused_->SetFocus(); // an edit would select its text
        return;
    }
    wxWindow *first = nullptr, *ordinary = nullptr, *chosen = nullptr;
    for (const PageContent* part : page.parts()) {
        for (const PageButton& button : part->buttons) {
            const bool isDefault = (button.record.flags & buttonDefault) != 0;
            if (isDefault) defaultButton_ = button.id;
            if (!takesFocus(button.window)) continue;
            if (!first) first = button.window;
            if (!ordinary && !isOfTitleBar(button)) ordinary = button.window;
            if (!chosen && isDefault) chosen = button.window;
        }
    }
    if (!chosen) chosen = ordinary ? ordinary : first;
    if (chosen) chosen->SetFocus();
}

// A button that had the focus may be disabled now, or the page has changed behind a message. Without any
// focus no key works.
void MainFrame::keepFocus()
{
    const wxWindow* focused = FindFocus();
    if (IsActive() && (!focused || !focused->IsShownOnScreen() || !focused->IsEnabled()))
        focusDefaultButton();
}

void MainFrame::forgetFocus()
{
    refocused_ = nullptr;
    returnMovesFocus_ = false;
    altDown_ = false;
    defaultButton_ = 100;
}

void MainFrame::onReturn()
{
    wxWindow* focused = FindFocus();
    const PageButton* button = findButton(defaultButton_);
    if (returnMovesFocus_ && focused)
        focused->Navigate();
    else if (button && !isOfTitleBar(*button)) // who presses it once too often doesn't want the window to go
        onButtonPress(defaultButton_);
}

// Own-drawn buttons look at each key whether to underline their mnemonics.
void MainFrame::onAltKey()
{
    altDown_ = !altDown_;
    const PageButton* button = findButton(defaultButton_);
    if (!button || !button->window) return;
    wxKeyEvent event(wxEVT_KEY_DOWN);
    event.SetAltDown(altDown_);
    event.SetEventObject(button->window);
    wxPostEvent(button->window, event);
}
