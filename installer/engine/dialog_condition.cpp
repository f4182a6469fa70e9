#include "installer/engine/dialog_condition.h"

#include "installer/engine/installer_ui.h"

void DlgCondition::report(InstallerUI& ui, const char* text)
{
    ui.appendLogText(text, true);
}
