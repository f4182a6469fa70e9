#include "installer/engine/dialog_condition.h"

#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"

#include <algorithm>

void DlgCondition::report(InstallerUI& ui, const char* text)
{
    ui.appendLogText(text, true);
}

bool AttachedUsbCondition::evaluate(Installer& installer, InstallerUI&)
{
    return std::ranges::all_of(devices, [&](const Device& device) {
        return installer.isUsbDeviceAttached(device.vendor, device.product) == device.expectAttached;
    });
}

std::string AttachedUsbCondition::advice(Installer&) const
{
    const bool expectsAny = std::ranges::any_of(devices, &Device::expectAttached);
    return expectsAny ? "Attach the product's USB device first." : "Detach the product's USB device first.";
}

bool ExternalInstallationCondition::evaluate(Installer& installer, InstallerUI&)
{
    return std::ranges::none_of(applications, [&](const Application& application) {
        return installer.isApplicationRegistered(application.name.c_str(), application.flags);
    });
}

std::string ExternalInstallationCondition::advice(Installer& installer) const
{
    std::string names;
    for (const Application& application : applications)
        if (installer.isApplicationRegistered(application.name.c_str(), application.flags))
            names += "\n  " + application.name;
    return "Remove these products first:" + names;
}

bool RunningAppsCondition::evaluate(Installer& installer, InstallerUI& ui)
{
    std::vector<bool> running;
    bool isNew = false;
    for (const Program& program : programs) {
        const char* folder = program.folder.empty() ? nullptr : program.folder.c_str();
        running.push_back(installer.isAppRunning(program.name.c_str(), folder));
        isNew = isNew || running.back() != program.shown;
    }
    if (isNew) {
        ui.clearLogText();
        for (std::size_t i = 0; i < programs.size(); ++i) {
            programs[i].shown = running[i];
            if (running[i]) ui.appendLogText(programs[i].name.c_str(), false);
        }
        ui.appendLogText(nullptr, true);
    }
    return std::ranges::none_of(running, [](bool runs) { return runs; });
}

std::string RunningAppsCondition::advice(Installer&) const
{
    std::string names;
    for (const Program& program : programs)
        if (program.shown) names += "\n  " + program.name;
    return "Close these programs first:" + names;
}
