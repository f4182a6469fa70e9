#include "installer/run/page_actions.h"

#include <string>

namespace {

void setState(const PageVisit& visit, InstallerState state)
{
    visit.installer.setInstallerState(state);
    visit.ui.updateButtonStates(visit.page);
}

// A check page keeps the user until what it found is gone.
void check(PageVisit& visit, const char* warning)
{
    const DlgConditionRef condition = visit.record.dialogCondition;
    if (!condition || condition->evaluate(visit.installer, visit.ui)) {
        if (visit.installer.getInstallerState() == InstallerState::blocked)
            setState(visit, InstallerState::ready);
        return;
    }
    if (warning) PConsole::print(visit.installer.log(), "%s", warning);
    visit.show();
    setState(visit, InstallerState::blocked);
}

void registerApplication(PageVisit& visit)
{
    PConsole* log = visit.installer.log();
    visit.result = 1;
    if (visit.installer.isUninstaller()) {
        PConsole::print(log, "WARNING: Tried to register application during uninstallation");
    } else if (const auto error = visit.installer.registerApplication()) {
        const std::string text = std::string("RegisterApplication failed: ") + error.toString().c_str();
        PConsole::print(log, "ERROR: %s", text.c_str());
        visit.installer.getErrorSummary()->add(text.c_str());
        visit.installer.setInstallationFailed();
    } else {
        visit.result = 0;
    }
}

void unregisterApplication(PageVisit& visit)
{
    if (!visit.installer.isUninstaller()) return;
    visit.result = visit.installer.unregisterThisInstallation() ? 0 : 1;
}

void cleanupDetails(PageVisit& visit)
{
    visit.installer.showCleanupLog(&visit.ui);
}

void preUninstall(PageVisit& visit)
{
    visit.result = visit.installer.preUninstall(visit.ui);
}

void postInstall(PageVisit& visit)
{
    visit.result = visit.installer.createConfigFile(&visit.ui);
    visit.goesOn = visit.result == 0;
}

void usb(PageVisit& visit)
{
    if (!visit.record.dialogCondition) visit.record.dialogCondition = visit.installer.testUsb(visit.record);
    check(visit, "Found an attached USB device to the computer");
}

void runningApps(PageVisit& visit)
{
    visit.installer.setControlVariable(ControlVariable::dlgCondition, "2");
    setState(visit, InstallerState::busy);
    visit.record.dialogCondition = visit.installer.terminateApps(visit.record, visit.ui);
    visit.installer.setControlVariable(ControlVariable::dlgCondition, "0");
    setState(visit, InstallerState::ready);
    check(visit, "Running applications found");
    if (visit.installer.getInstallerState() == InstallerState::blocked && !visit.ui.hasDialogWindows()) {
        visit.record.dialogCondition->report(
            visit.ui, "The installation can not continue, because the processes listed above are running.");
    }
}

void externalUninstall(PageVisit& visit)
{
    if (!visit.record.dialogCondition)
        visit.record.dialogCondition = visit.installer.uninstallExternalLegacy(visit.record, visit.ui);
    check(visit, nullptr);
}

void finish(PageVisit& visit)
{
    visit.show();
    const TextLineList& errors = *visit.installer.getErrorSummary();
    if (errors.getCount() == 0) return;
    const std::string kind = visit.installer.isUninstaller() ? "Uninstallation" : "Installation";
    errors.fillListControl(&visit.ui, (kind + " errors summary:").c_str());
}

constexpr struct {
    std::string_view dialog;
    void (*act)(PageVisit& visit);
    bool runsPrograms = false; // and the window stays alive meanwhile
} actions[] = {
    {"RegisterApplication", registerApplication},
    {"UnregisterApplication", unregisterApplication},
    {"CleanupDetails", cleanupDetails},
    {"PreUninstall", preUninstall, true},
    {"PostInstall", postInstall, true},
    {"AttachUSB", usb},
    {"DetachUSB", usb},
    {"RunningApps", runningApps},
    {"ExternalUninstall", externalUninstall, true},
    {"Finish", finish},
    {"BadFinish", finish},
};

} // namespace

void PageVisit::show()
{
    if (!shown) ui.showControls(page, true);
    shown = true;
}

void performPageAction(PageVisit& visit)
{
    for (const auto& action : actions) {
        if (action.dialog != visit.record.name.view()) continue;
        if (action.runsPrograms) visit.show();
        const bool becomesBusy =
            action.runsPrograms && visit.installer.getInstallerState() == InstallerState::ready;
        if (becomesBusy) setState(visit, InstallerState::busy);
        action.act(visit);
        if (becomesBusy && visit.installer.getInstallerState() == InstallerState::busy)
            setState(visit, InstallerState::ready);
    }
    visit.show();
    if (visit.record.is(specialBusy) && visit.installer.getInstallerState() == InstallerState::busy)
        setState(visit, InstallerState::ready);
}
