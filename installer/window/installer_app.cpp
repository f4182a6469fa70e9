#include "installer/window/installer_app.h"

#include "installer/window/wx_gui.h"

#include <clocale>
#include <gtk/gtk.h>

bool InstallerApp::OnInit()
{
    std::setlocale(LC_NUMERIC, "C"); // the toolkit has taken the user's
    SetExitOnFrameDelete(false);     // a splash or a message box may close before there is a page
    // Between the colours of the desktop and those of a theme they would only flash.
    g_object_set(gtk_settings_get_default(), "gtk-enable-animations", FALSE, nullptr);
    ui_.setLoopRuns(true);
    return start_() == 0 && !ui_.hasEnded();
}

int InstallerApp::OnExit()
{
    ui_.setLoopRuns(false);
    return wxApp::OnExit();
}
