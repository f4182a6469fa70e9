#include "installer/window/custom_control.h"

#include "installer/window/wx_text.h"

#include <algorithm>
#include <wx/dcbuffer.h>
#include <wx/eventfilter.h>
#include <wx/utils.h>

bool wxCustomControl::altDown_ = false;

namespace {

// Knows since the first key that can move the focus that the user goes from control to control by keys.
class KeyFilter : public wxEventFilter
{
  public:
    int FilterEvent(wxEvent& event) override
    {
        constexpr int keys[] = {WXK_TAB, WXK_RETURN, WXK_NUMPAD_ENTER, WXK_LEFT, WXK_RIGHT, WXK_UP, WXK_DOWN};
        if (event.GetEventType() != wxEVT_CHAR_HOOK) return Event_Skip;
        const auto& key = static_cast<wxKeyEvent&>(event);
        seen = seen || key.AltDown() || std::ranges::find(keys, key.GetKeyCode()) != std::end(keys);
        return Event_Skip;
    }
    bool seen = false;
};

KeyFilter& focusKeys()
{
    static KeyFilter* const filter = [] {
        auto* made = new KeyFilter; // wx asks it until the very end
        wxEvtHandler::AddFilter(made);
        return made;
    }();
    return *filter;
}

} // namespace

wxCustomControl::wxCustomControl(wxWindow* parent, int id, const wxString& label, wxPoint position,
                                 wxSize size, const ControlColours& colours, long style, int flags,
                                 const wxFont& font)
    : wxPanel(parent, id, position, size, style, "panel"), owner_(parent), id_(id), size_(size),
      font_(font.IsOk() ? font : parent->GetFont()), flags_(flags),
      background_(areaColour(colours.background)), foreground_(lineColour(colours.foreground)),
      activeBackground_(areaColour(colours.activeBackground)),
      activeForeground_(lineColour(colours.activeForeground)),
      hasForeground_(colours.foreground != unsetColour)
{
    focusKeys();
    altDown_ = false;
    takeLabel(label);
    SetBackgroundStyle(wxBG_STYLE_PAINT);

    const auto setFlag = [this](bool wxCustomControl::*flag, bool value) {
        return [this, flag, value](wxEvent& event) {
            this->*flag = value;
            repaint();
            event.Skip();
        };
    };
    Bind(wxEVT_PAINT, [this](wxPaintEvent&) {
        wxBufferedPaintDC dc(this);
        Draw(dc);
    });
    Bind(wxEVT_SET_FOCUS, setFlag(&wxCustomControl::focused_, true));
    Bind(wxEVT_KILL_FOCUS, setFlag(&wxCustomControl::focused_, false));
    Bind(wxEVT_ENTER_WINDOW, [this](wxMouseEvent& event) {
        hovered_ = true;
        pressed_ = event.LeftIsDown();
        repaint();
    });
    Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) {
        hovered_ = pressed_ = false;
        repaint();
    });
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& event) { OnKeyDown(event); });
    Bind(wxEVT_KEY_UP, [](wxKeyEvent&) {});
    Bind(wxEVT_LEFT_DOWN, &wxCustomControl::onLeftDown, this, id);
    Bind(wxEVT_LEFT_DCLICK, &wxCustomControl::onLeftDown, this, id);
    Bind(wxEVT_LEFT_UP, &wxCustomControl::onLeftUp, this, id);
}

void wxCustomControl::SetLabel(const wxString& label)
{
    takeLabel(label);
    repaint();
}

void wxCustomControl::takeLabel(const wxString& label)
{
    const std::size_t mark = findMnemonic(label);
    const auto whole = [](wxString text) {
        text.Replace("&&", "&");
        return text;
    };
    hasMnemonic_ = mark != wxString::npos;
    labelBefore_ = whole(label.Left(mark));
    mnemonic_ = hasMnemonic_ ? label.Mid(mark + 1, 1) : wxString();
    labelAfter_ = hasMnemonic_ ? whole(label.Mid(mark + 2)) : wxString();
    label_ = labelBefore_ + mnemonic_ + labelAfter_;
}

bool wxCustomControl::Enable(bool enable)
{
    enabled_ = enable;
    wxPanel::Enable(enable);
    // It heard nothing of the pointer meanwhile.
    hovered_ = GetScreenRect().Contains(wxGetMousePosition());
    pressed_ = false;
    repaint();
    return enable;
}

void wxCustomControl::SendClickEvent(int id)
{
    sendEvent(wxEVT_BUTTON, id);
}

void wxCustomControl::sendEvent(wxEventType type, int id)
{
    wxCommandEvent event(type, id);
    owner_->GetEventHandler()->ProcessEvent(event);
}

void wxCustomControl::repaint()
{
    Refresh();
    Update();
}

bool wxCustomControl::looksHovered() const
{
    return hovered_ || (focused_ && focusKeys().seen);
}

wxColour wxCustomControl::lineColour(Colour value) const
{
    return value == unsetColour ? owner_->GetForegroundColour() : areaColour(value);
}

wxColour wxCustomControl::disabledText(const wxColour& behind) const
{
    return hasForeground_ ? foreground_ : BlendColours(GetForegroundColour(), behind, fadedOpacity);
}

void wxCustomControl::drawCentredLabel(wxDC& dc) const
{
    const wxSize text = dc.GetTextExtent(label_);
    dc.DrawText(label_, (size_.x - text.x) / 2, (size_.y - text.y) / 2);
}

void wxCustomControl::onLeftDown(wxMouseEvent&)
{
    SetFocus();
    if (pressed_) return;
    pressed_ = true;
    repaint();
}

void wxCustomControl::onLeftUp(wxMouseEvent& event)
{
    pressed_ = false;
    repaint();
    // The control that was pressed also hears of a release elsewhere.
    if (GetClientRect().Contains(event.GetPosition())) SendClickEvent(event.GetId());
}

void wxCustomControl::OnKeyDown(wxKeyEvent& event)
{
    if (event.AltDown() != altDown_) {
        altDown_ = event.AltDown();
        owner_->Refresh();
    }
    switch (event.GetKeyCode()) {
    case WXK_SPACE:
    case WXK_RETURN:
    case WXK_NUMPAD_ENTER:
        SendClickEvent(id_);
        return;
    case WXK_LEFT:
    case WXK_UP:
        Navigate(wxNavigationKeyEvent::IsBackward);
        return;
    case WXK_RIGHT:
    case WXK_DOWN:
        Navigate(wxNavigationKeyEvent::IsForward);
        return;
    default: // the page's keys, such as Return
        event.ResumePropagation(wxEVENT_PROPAGATE_MAX);
        event.Skip();
    }
}
