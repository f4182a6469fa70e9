#include "installer/window/stray_input.h"

#include <cstdlib>
#include <gtk/gtk.h>
#include <wx/event.h>
#include <wx/settings.h>
#include <wx/window.h>

namespace {

// Letters and Backspace shall repeat in an edit, Tab and the arrows everywhere.
bool presses(const GdkEventKey& key, GtkWidget* window)
{
    switch (key.keyval) {
    case GDK_KEY_Return:
    case GDK_KEY_KP_Enter:
    case GDK_KEY_ISO_Enter:
    case GDK_KEY_Escape:
        return true;
    case GDK_KEY_space:
        return !GTK_IS_WINDOW(window) || !GTK_IS_EDITABLE(gtk_window_get_focus(GTK_WINDOW(window)));
    default:
        return (key.state & GDK_MOD1_MASK) != 0;
    }
}

// Also sees the keys of the toolkit's own messages, which send no events of ours: a held key must not answer
// a question that it has raised.
gboolean dropRepeatedKey(GtkWidget* window, GdkEventKey* key, gpointer)
{
    constexpr guint32 longestPause = 1000; // after it, another program has got the release
    static guint16 held = 0;
    static guint32 time = 0;
    const bool isRepeated =
        key->type == GDK_KEY_PRESS && key->hardware_keycode == held && key->time - time < longestPause;
    if (key->type == GDK_KEY_PRESS) {
        held = key->hardware_keycode;
        time = key->time;
    } else if (key->hardware_keycode == held) {
        held = 0;
    }
    return isRepeated && presses(*key, window);
}

} // namespace

StrayInput::StrayInput()
{
    wxEvtHandler::AddFilter(this);
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS // there is no other way to see all keys first
        keys_ = gtk_key_snooper_install(reinterpret_cast<GtkKeySnoopFunc>(dropRepeatedKey), nullptr);
    G_GNUC_END_IGNORE_DEPRECATIONS
}

StrayInput::~StrayInput()
{
    wxEvtHandler::RemoveFilter(this);
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS
    gtk_key_snooper_remove(keys_);
    G_GNUC_END_IGNORE_DEPRECATIONS
}

int StrayInput::FilterEvent(wxEvent& event)
{
    const wxEventType type = event.GetEventType();
    if (type == wxEVT_LEFT_UP && dropped_) {
        dropped_ = false;
        return Event_Processed;
    }
    if (type != wxEVT_LEFT_DOWN && type != wxEVT_LEFT_DCLICK) return Event_Skip;
    const auto* window = dynamic_cast<wxWindow*>(event.GetEventObject());
    if (!window) return Event_Skip;
    const wxPoint place = window->ClientToScreen(static_cast<wxMouseEvent&>(event).GetPosition());
    dropped_ = isStrayPress(place, event.GetTimestamp());
    return dropped_ ? Event_Processed : Event_Skip;
}

bool StrayInput::isStrayPress(const wxPoint& place, long time)
{
    const wxPoint way = place - last_.place;
    const bool isSecond = time - last_.time < wxSystemSettings::GetMetric(wxSYS_DCLICK_MSEC) &&
                          std::abs(way.x) <= wxSystemSettings::GetMetric(wxSYS_DCLICK_X) &&
                          std::abs(way.y) <= wxSystemSettings::GetMetric(wxSYS_DCLICK_Y);
    if (isSecond && last_.page != page_) return true;
    last_ = {page_, place, time};
    return false;
}
