#include "installer/engine/installer.h"
#include "installer/records/action_log.h"
#include "installer/system/path_list.h"
#include "platform/file.h"
#include "utility/ini_file.h"

#include <algorithm>
#include <vector>

// Values in the INI files of this and other products.

namespace {

// Whole, however long it is: the old value has to come back.
std::string readIni(const char* file, const char* section, const char* key)
{
    const auto info = platform::examine(file);
    if (!info || !info->regular || info->size > (1 << 28)) return {};
    std::vector<char> text(static_cast<std::size_t>(info->size) + 4);
    const int length =
        TUtils::readIniValue(file, section, key, "", text.data(), static_cast<int>(text.size()));
    return {text.data(), static_cast<std::size_t>(std::max(length, 0))};
}

std::vector<std::string> keysOf(const char* file, const char* section)
{
    std::vector<std::string> keys;
    const std::string names = readIni(file, section, nullptr);
    for (std::size_t at = 0; at < names.size() && names[at];) {
        keys.emplace_back(names.c_str() + at);
        at += keys.back().size() + 1;
    }
    return keys;
}

std::string placeOf(std::string_view file, std::string_view section, std::string_view key)
{
    return "[" + std::string(section) + "]/" + std::string(key) + " in " + std::string(file);
}

} // namespace

bool Installer::changeIniFile(const char* file, const char* section, const char* key, const char* value,
                              TUtils::StringBuilder* undo, InstallerUI* ui, bool isPath,
                              const char* beforeKey)
{
    const auto record = [&](const std::string& text) {
        if (!undo) return;
        undo->clear();
        undo->append(text.c_str());
    };
    const std::vector<std::string> keys = keysOf(file, section);
    const auto namesSameFolder = [&](const std::string& other) {
        return isSameFolder(value, readIni(file, section, other.c_str()).c_str());
    };
    if (isPath && std::ranges::any_of(keys, namesSameFolder)) {
        record("NONE");
        return true;
    }
    const std::string old = readIni(file, section, key).c_str();
    const bool isPossible = !breaksActionLog(file) && !breaksActionLog(section) && !breaksActionLog(key) &&
                            std::string_view(value).find_first_of("\r\n") == std::string_view::npos;
    // An existing key keeps its place.
    const bool isMoved = beforeKey && *beforeKey && !std::ranges::count(keys, key);
    const std::string place = std::string("\t") + file + "\t" + section + "\t" + key + "\t";
    record(old.empty() ? "CREATE" + place + value : "REPLACE" + place + old);
    const bool done =
        isPossible && TUtils::writeIniValue(file, section, key, value, isMoved ? beforeKey : nullptr);
    const std::string name = placeOf(file, section, key);
    return old.empty() ? reportChange(done, "Create ", "FAILED to create ", name, ui)
                       : reportChange(done, "Replace ", "FAILED to replace ", name, ui);
}

bool Installer::undoIniChange(const char* undo, InstallerUI* ui)
{
    const auto [kind, place] = splitRecord(undo);
    const auto [file, inFile] = splitRecord(place);
    const auto [section, inSection] = splitRecord(inFile);
    const auto [key, value] = splitRecord(inSection);
    if (kind == "NONE") return true;
    if ((kind != "REPLACE" && kind != "CREATE") || file.empty() || key.empty()) return false;
    const bool isReplaced = kind == "REPLACE";
    const std::string old(value);
    const std::string path(file), sectionName(section);
    const bool done = TUtils::writeIniValue(path.c_str(), sectionName.c_str(), std::string(key).c_str(),
                                            isReplaced ? old.c_str() : nullptr);
    // The product may have made the section and the file as well.
    if (done && !isReplaced) TUtils::removeEmptyIniSection(path.c_str(), sectionName.c_str());
    const std::string name = placeOf(file, section, key);
    return isReplaced ? reportChange(done, "Restore ", "FAILED to restore ", name, ui)
                      : reportChange(done, "Remove ", "FAILED to remove ", name, ui);
}
