#include "installer/product/page_checks.h"

#include "installer/description/dialog_record.h"
#include "installer/product/dialog_walk.h"
#include "installer/product/installer_ui.h"
#include "installer/product/run_files.h"
#include "utility/ascii.h"

#include <cstdlib>

// What a check page looks for.

DlgConditionRef testUsb(Product& product, const DialogRecord& dialog)
{
    auto condition = std::make_shared<AttachedUsbCondition>();
    for (const DescriptionElement& child :
         DescriptionElement(product.description.tree, dialog.node, product.settings.log).children()) {
        if (!child.is("TestUsb") || !product.description.holds(child)) continue;
        const auto numberOf = [&](AttributeName attribute) {
            const char* text = child.get(attribute);
            return text ? static_cast<unsigned>(std::strtoul(text, nullptr, 16) & 0xffff) : 0;
        };
        const unsigned vendor = numberOf("VID"), product = numberOf("PID");
        if (vendor != 0 && product != 0)
            condition->devices.push_back({vendor, product, dialog.name.view() == "AttachUSB"});
    }
    return condition;
}

namespace {

// That may take a while: the page tells what is going on, also if it is the first one, before which there is
// no window.
void endProgram(Product& product, InstallerUI& ui, const char* name, bool isService, const char* folder)
{
    if (!product.system.isAppRunning(name, folder)) return;
    if (const DialogWalk* walk = ui.getDialogManager()) ui.showControls(walk->currentDialogId(), true);
    ui.performUIAction(WindowAction::show);
    product.system.terminateApp(name, isService, folder, &ui);
}

} // namespace

DlgConditionRef terminateApps(Product& product, const DialogRecord& dialog, InstallerUI& ui)
{
    auto condition = std::make_shared<RunningAppsCondition>();
    for (const DescriptionElement& child :
         DescriptionElement(product.description.tree, dialog.node, product.settings.log).children()) {
        if (!product.description.holds(child)) continue;
        const char* directory = child.get("Directory");
        std::string folder;
        product.description.variables.expand(directory, folder);
        const bool isAnywhere = folder.find_first_not_of(" \t") == folder.npos;
        if (child.is("TerminateApp")) {
            const char* service = child.get("Service");
            // A program elsewhere isn't meant.
            if (directory && isAnywhere)
                PConsole::print(product.settings.log,
                                "WARNING: \"%s\" isn't ended: its folder \"%s\" is empty", child.text(),
                                directory);
            else
                endProgram(product, ui, child.text(), service && TUtils::sameIgnoringCase(service, "true"),
                           directory ? folder.c_str() : nullptr);
        } else if (child.is("TerminateSequence")) {
            runFiles(product, &ui, child.text());
        } else if (child.is("TestApp")) {
            condition->programs.push_back({child.text(), isAnywhere ? "" : folder});
        }
    }
    return condition;
}
