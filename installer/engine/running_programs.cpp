#include "platform/running_programs.h"
#include "installer/description/description_element.h"
#include "installer/engine/dialog_condition.h"
#include "installer/engine/installer.h"
#include "platform/file.h"
#include "platform/file_access.h"
#include "platform/path.h"
#include "platform/usb_devices.h"
#include "utility/edit_text.h"
#include "utility/path.h"
#include "utility/same_text.h"

#include <algorithm>
#include <cstdlib>

// Programs that must not run and devices that must not be attached while a product changes.

namespace {

std::string comparable(std::string path)
{
    TUtils::editText(path, TUtils::cleanPath);
    TUtils::stripTrailingSlashes(path.data(), static_cast<int>(path.size()) + 1);
    path.resize(std::string_view(path.c_str()).size());
    for (char& c : path)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c | 0x20);
    return path;
}

// "/opt/a" has nothing of "/opt/ab".
bool hasPart(std::string_view path, const std::string& folder)
{
    for (std::size_t at = path.find(folder); at != path.npos; at = path.find(folder, at + 1))
        if (path.substr(at + folder.size()).starts_with('/')) return true;
    return false;
}

// Also when a link leads to the folder.
bool liesIn(std::string path, const std::string& folder)
{
    if (hasPart(comparable(path), comparable(folder))) return true;
    const auto wanted = platform::examine(folder);
    while (wanted && path.size() > 1) {
        path.resize(std::max<std::size_t>(path.rfind('/'), 1));
        const auto parent = platform::examine(path);
        if (parent && parent->identity == wanted->identity) return true;
    }
    return false;
}

// The first program of this name in the folder for which `act` holds.
template <typename Act>
bool anyRunning(const char* name, const char* folder, PConsole* log, Act act)
{
    if (!name || !*name) return false;
    for (const platform::running_program& program : platform::running_programs()) {
        if (!TUtils::sameIgnoringCase(TUtils::getFileName(program.path.c_str()).view(), name)) continue;
        if (!folder || liesIn(program.path, folder)) {
            if (act(program)) return true;
        } else {
            PConsole::print(log, "App \"%s\" running in separate dir: \"%s\" - searched: \"%s\"", name,
                            comparable(program.path).c_str(), comparable(folder).c_str());
        }
    }
    return false;
}

} // namespace

bool Installer::isAppRunning(const char* program, const char* folder)
{
    return anyRunning(program, folder, log_, [](const auto&) { return true; });
}

// One at a time. A service is asked to stop by its own program, but not by one that any user may have put
// there: it would run as root.
bool Installer::terminateApp(const char* program, bool stopFirst, const char* folder)
{
    return anyRunning(program, folder, log_, [&](const platform::running_program& running) {
        const char* path = running.path.c_str();
        if (stopFirst && !platform::is_safe_from_others(path))
            PConsole::print(log_, "WARNING: \"%s\" isn't started to stop itself: others may change it", path);
        else if (stopFirst)
            runProgram({.file = path, .arguments = "-stop", .flags = runAsynchronous}, nullptr).release();
        return platform::end_program(running);
    });
}

bool Installer::isUsbDeviceAttached(unsigned vendor, unsigned product)
{
    return platform::is_usb_device_attached(vendor & 0xffff, product & 0xffff);
}

DlgConditionRef Installer::testUsb(const DialogRecord& dialog)
{
    auto condition = std::make_shared<AttachedUsbCondition>();
    for (const DescriptionElement& child : DescriptionElement(description_, dialog.node, log_).children()) {
        if (!child.is("TestUsb") || variables_.evaluateCondition(child.get("Condition")) == 0) continue;
        const auto numberOf = [&](const char* attribute) {
            const char* text = child.get(attribute);
            return text ? static_cast<unsigned>(std::strtoul(text, nullptr, 16) & 0xffff) : 0;
        };
        const unsigned vendor = numberOf("VID"), product = numberOf("PID");
        if (vendor != 0 && product != 0)
            condition->devices.push_back({vendor, product, dialog.name.view() == "AttachUSB"});
    }
    return condition;
}

DlgConditionRef Installer::terminateApps(const DialogRecord& dialog, InstallerUI& ui)
{
    auto condition = std::make_shared<RunningAppsCondition>();
    for (const DescriptionElement& child : DescriptionElement(description_, dialog.node, log_).children()) {
        if (variables_.evaluateCondition(child.get("Condition")) == 0) continue;
        const char* directory = child.get("Directory");
        std::string folder;
        variables_.expand(directory, folder);
        const bool isAnywhere = folder.find_first_not_of(" \t") == folder.npos;
        if (child.is("TerminateApp")) {
            const char* service = child.get("Service");
            // A program elsewhere isn't meant.
            if (directory && isAnywhere)
                PConsole::print(log_, "WARNING: \"%s\" isn't ended: its folder \"%s\" is empty", child.text(),
                                directory);
            else
                terminateApp(child.text(), service && TUtils::sameIgnoringCase(service, "true"),
                             directory ? folder.c_str() : nullptr);
        } else if (child.is("TerminateSequence")) {
            runFiles(&ui, child.text());
        } else if (child.is("TestApp")) {
            condition->programs.push_back({child.text(), isAnywhere ? "" : folder});
        }
    }
    return condition;
}
