#include "installer/product/registry_actions.h"

#include "installer/description/description_element.h"
#include "installer/payload/installer_files.h"
#include "installer/product/installer_ui.h"
#include "installer/records/action_log.h"
#include "installer/system/change_lock.h"
#include "installer/system/registry_values.h"
#include "installer/system/setting_change.h"
#include "installer/system/undo_record.h"
#include "platform/replace_file.h"
#include "platform/system.h"

#include <algorithm>
#include <cerrno>

// Registry values and keys that a product sets or removes.

// The log names the changes before they are made. Outside an installation it is that of the installed
// product.
int commitRegistryActions(Product& product, platform::registry_transaction& transaction,
                          const std::vector<std::string>& lines)
{
    if (product.openLog) {
        for (const std::string& line : lines)
            product.openLog->printLine(line.c_str());
        const int error = product.openLog->getError() ? EIO : transaction.commit();
        if (error != 0) product.openLog->takeLastBack(static_cast<int>(lines.size()));
        return error;
    }
    std::string path;
    FileBytes old;
    const bool hasLog = !lines.empty() && product.description.getInstallLogFile(path) >= 0 &&
                        !InstallerFileUtils::readFileBuf(path.c_str(), old);
    if (!hasLog) return transaction.commit();
    std::string text(old.view());
    for (const std::string& line : lines)
        text += line + "\r\n";
    int error = platform::replace_file(path, text);
    if (error != 0) return error;
    error = transaction.commit();
    if (error != 0) platform::replace_file(path, old.view());
    return error;
}

// For a way back, since the log doesn't name them.
void saveOldValues(SavedRegistry& saved, const DescriptionElement& change, const std::string& place,
                   const std::string& path, const std::string& name)
{
    auto key = registryKeyOf(place, path);
    if (key && !change.is("RemoveKey")) saved.addValue(*key, name);
    if (!key || !change.is("RemoveKey")) return;
    for (int count = change.number("KeyCount", 1); count > 0 && !key->path.empty(); --count) {
        saved.addKey(*key);
        key->path.resize(std::min(key->path.rfind('\\'), key->path.size()));
    }
}

std::optional<std::string> readRegistryField(const std::string& place, const std::string& path,
                                             const std::string& name)
{
    const auto key = registryKeyOf(place, path);
    platform::registry_value value;
    if (!key || platform::read_registry_value(*key, name, value) != 0) return {};
    return registryField(value);
}

// All of an element's changes are made together, after the log has named them.
bool performRegistryActions(Product& product, InstallerUI* ui, const DescriptionElement& element)
{
    if (!element.is("Registry")) return true;
    const ChangeLock lock;
    platform::registry_transaction transaction;
    std::vector<std::string> lines;
    for (const DescriptionElement& child : element.children()) {
        if (!child.get("Place") || !child.get("Path") || !product.description.holds(child)) continue;
        const bool isExpanded = product.description.isOn(child, "Expand");
        const auto textOf = [&](const char* text) {
            std::string result = text ? text : "";
            if (isExpanded) product.description.variables.expand(text, result);
            return result;
        };
        const std::string place = child.get("Place"), path = textOf(child.get("Path"));
        const std::string name = textOf(child.get("Value"));
        const bool isLogged = product.description.holds(child, "ActionLog");
        saveOldValues(product.records.registry, child, place, path, name);
        int created = 0;
        bool done = true;
        SettingChange change;
        if (child.is("AddValue")) {
            if (!*child.text()) {
                PConsole::print(product.settings.log, "ERROR: No registry value supplied!");
                continue;
            }
            const char* type = child.get("Type");
            change = {.kind = SettingChange::Kind::registry, .place = {place, path, name}};
            change.old = readRegistryField(place, path, name);
            done =
                !breaksActionLog(path) && !breaksActionLog(name) &&
                writeRegistryValue(place, path, type ? type : "", name, textOf(child.text()), created) == 0;
            change.written = readRegistryField(place, path, name);
            change.time = currentTime();
        } else if (child.is("AddKey")) {
            created = breaksActionLog(path) ? 0 : createRegistryKeyPath(place, path);
            done = created > 0;
        } else if (child.is("RemoveValue")) {
            done = removeRegistryValue(place, path, name) == 0;
        } else if (child.is("RemoveKey")) {
            done = removeRegistryKeyPath(place, path, child.number("KeyCount", 1)) > 0;
        } else {
            PConsole::print(product.settings.log, "ERROR: Usupported registry action \"%s\"", child.name());
        }
        if (isLogged && created > 0)
            lines.push_back("REGKEY\t" + std::to_string(created) + "\t" + place + "\t" + path);
        if (isLogged && done && child.is("AddValue")) lines.push_back("REGVAL\t" + change.record());
        if (const char* text = child.get("Log"); text && ui) ui->appendLogText(textOf(text).c_str(), false);
        if (!done && product.settings.logLevel > 1)
            PConsole::print(product.settings.log,
                            "ERROR: Registry action returned error result: %s (Place: %s|Path: %s|Value: %s)",
                            child.name(), place.c_str(), path.c_str(),
                            child.get("Value") ? name.c_str() : "(null)");
    }
    const int error = commitRegistryActions(product, transaction, lines);
    if (error != 0) {
        const std::string text = "ERROR: The registry could not be changed: " + platform::error_text(error);
        PConsole::print(product.settings.log, "%s", text.c_str());
        product.settings.report->add(text.c_str());
    }
    if (ui) ui->appendLogText(nullptr, true);
    return error == 0;
}
