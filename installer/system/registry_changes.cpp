#include "installer/system/registry_values.h"
#include "installer/system/setting_change.h"
#include "installer/system/system_operations.h"
#include "installer/system/undo_record.h"
#include "utility/error_text.h"

#include <cerrno>

// Values and keys of the registry that go with their product.

using platform::registry_value;

bool SystemOperations::undoRegistryValue(const char* undo, OperationUI* ui)
{
    const auto change = SettingChange::read(SettingChange::Kind::registry, undo);
    const auto key = change ? registryKeyOf(change->place[0], change->place[1]) : std::nullopt;
    if (key) return takeBack(platform::find_registry_place(*key, change->place[2]), *change, ui);
    PConsole::print(settings_.log,
                    "WARNING: Wrong number of tokens in the installation log for removing registry value: %s",
                    undo);
    return true;
}

bool SystemOperations::takeBack(const platform::registry_key& key, const SettingChange& change,
                                OperationUI* ui)
{
    const std::string& name = change.place.back();
    const std::string place = change.name();
    if (change.isNothingNew()) return true;
    registry_value current;
    const bool isThere = platform::read_registry_value(key, name, current) == 0;
    if (change.written && !isThere) return reportStay("Missing ", place, ui);
    if (change.written && registryField(current) != *change.written) return reportStay("Left ", place, ui);
    if (!change.old) {
        const int error = platform::delete_registry_value(key, name);
        return reportChange(error == 0 || error == ENOENT, "Remove ", "FAILED to remove ",
                            place + TUtils::reasonOf(error), ui);
    }
    registry_value old = registryValueOf(*change.old);
    if (!change.written && isThere) old.type = current.type; // earlier installers didn't log it
    int error = platform::create_registry_key(key);
    if (error == 0) error = platform::set_registry_value(key, name, old);
    return reportChange(error == 0, "Restore ", "FAILED to restore ", place + TUtils::reasonOf(error), ui);
}

// The count of levels that were new, a root and a path.
bool SystemOperations::undoRegistryKey(const char* undo, OperationUI* ui)
{
    const auto [levels, place] = splitRecord(undo);
    const auto [root, path] = splitRecord(place);
    if (path.empty() || breaksActionLog(path)) {
        PConsole::print(
            settings_.log,
            "WARNING: Wrong number of tokens in the installation log for removing registry key: %s", undo);
        return true;
    }
    const int count = std::atoi(std::string(levels).c_str()) & 0xffff;
    const std::string left = removeEmptyRegistryKeys(root, path, count);
    return left.empty() || reportStay("Left ", left, ui);
}
