#include "installer/ui/installer_app.h"

#include "installer/ui/wx_gui.h"

#include <clocale>

bool InstallerApp::OnInit()
{
    std::setlocale(LC_NUMERIC, "C"); // the toolkit has taken the user's
    SetExitOnFrameDelete(false);     // a splash or a message box may close before there is a page
    ui_.setLoopRuns(true);
    return start_() == 0 && !ui_.hasEnded();
}

int InstallerApp::OnExit()
{
    ui_.setLoopRuns(false);
    return wxApp::OnExit();
}
