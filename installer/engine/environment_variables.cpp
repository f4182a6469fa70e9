#include "installer/engine/installer.h"
#include "installer/records/action_log.h"
#include "installer/system/environment_script.h"
#include "installer/system/path_list.h"
#include "platform/system.h"

#include <cerrno>

// Environment variables of the machine or of the user, which lie in the registry.

using platform::registry_value;

namespace {

class Variable
{
  public:
    Variable(bool machineWide, std::string name) : key_(environmentKey(machineWide)), name_(std::move(name))
    {
        exists_ = platform::read_registry_value(key_, name_, value_) == 0 &&
                  (value_.type == registry_value::text || value_.type == registry_value::expandable_text);
        if (!exists_) value_ = {};
    }

    bool exists() const { return exists_; }
    bool isExpandable() const { return value_.type == registry_value::expandable_text; }
    const std::string& text() const { return value_.data; }

    bool write(const std::string& text, bool expandable = false) const
    {
        std::uint32_t type = value_.type;
        if (expandable)
            type = registry_value::expandable_text;
        else if (!exists_)
            type = text.empty()                  ? registry_value::none
                   : text.find('%') != text.npos ? registry_value::expandable_text
                                                 : registry_value::text;
        return platform::create_registry_key(key_) == 0 &&
               platform::set_registry_value(key_, name_, {type, text}) == 0;
    }
    bool remove() const
    {
        const int error = platform::delete_registry_value(key_, name_);
        return error == 0 || error == ENOENT;
    }

  private:
    platform::registry_key key_;
    std::string name_;
    registry_value value_;
    bool exists_ = false;
};

// Cuts a part out of a list, where it stands between separators: the last one that was appended, the first
// one that was inserted. Those have a separator at their end, which goes with them.
void cutOut(std::string& list, std::string_view part)
{
    const bool isInserted = part.ends_with(';');
    if (isInserted) part.remove_suffix(1);
    if (part.empty()) return;
    std::size_t found = list.npos;
    for (std::size_t at = 0; (at = list.find(part, at)) != list.npos; ++at) {
        const std::size_t end = at + part.size();
        if ((at > 0 && list[at - 1] != ';') || (end < list.size() && list[end] != ';')) continue;
        found = at;
        if (isInserted) break;
    }
    if (found == list.npos) return;
    const bool hasSeparator = isInserted && found + part.size() < list.size();
    list.erase(found, part.size() + (hasSeparator ? 1 : 0));
}

} // namespace

bool Installer::changeEnvironmentVariable(const char* name, const char* value, EnvironmentAction action,
                                          TUtils::StringBuilder* undo, InstallerUI* ui, int flags)
{
    if (!name) return false;
    const auto record = [&](const std::string& text) {
        if (!undo) return;
        undo->clear();
        undo->append(text.c_str());
    };
    const Variable variable(machineWide_, name);
    const std::string text = value ? value : "", field = std::string("\t") + name;
    if (action == EnvironmentAction::remove)
        return reportChange(variable.remove(), "Removed ", "FAILED to remove ", name, ui);

    const bool isPath = (flags & 1) != 0, expandable = (flags & 2) != 0;
    // No session would ever see it, and an old value with a line break can't be logged.
    const bool isPossible = isVariableName(name) && !breaksActionLog(text) &&
                            variable.text().find_first_of("\r\n") == std::string::npos;
    if (action == EnvironmentAction::replace) {
        record(variable.exists() ? "REPLACE" + field + "\t" + variable.text() : "CREATE" + field);
        const bool done = isPossible && variable.write(text, expandable);
        return variable.exists() ? reportChange(done, "Replace ", "FAILED to replace ", name, ui)
                                 : reportChange(done, "Create ", "FAILED to create ", name, ui);
    }
    if (action != EnvironmentAction::append && action != EnvironmentAction::insert) {
        record("NONE");
        return true;
    }
    if (variable.exists() && isPath && pathListContains(text, variable.text())) {
        record("NONE");
        return !expandable || variable.isExpandable() || variable.write(variable.text(), true);
    }
    std::string whole = text, added = text;
    if (variable.exists() && action == EnvironmentAction::append) {
        whole = squeezePathList(variable.text() + ";" + text);
        added = squeezePathList(text); // as it stands there now
    } else if (variable.exists()) {
        whole = text + ";" + variable.text();
        added += ';';
    }
    record("ADD" + field + "\t" + added);
    return reportChange(isPossible && variable.write(whole, expandable), "Add to ", "FAILED to add to ", name,
                        ui);
}

bool Installer::undoEnvironmentChange(const char* undo, InstallerUI* ui)
{
    const auto [kind, rest] = splitRecord(undo);
    const auto [nameText, value] = splitRecord(rest);
    const std::string name(nameText);
    if (kind == "NONE") return true;
    if (kind != "REPLACE" && kind != "CREATE" && kind != "ADD") return false;
    if (name.empty()) return true;
    const Variable variable(machineWide_, name);
    if (kind == "REPLACE")
        return reportChange(variable.write(std::string(value)), "Restore ", "FAILED to restore ", name, ui);
    if (kind == "CREATE") return reportChange(variable.remove(), "Remove ", "FAILED to remove ", name, ui);
    std::string list = variable.text();
    cutOut(list, value);
    return reportChange(variable.exists() && variable.write(list), "Erase from ", "FAILED to erase from ",
                        name, ui);
}

bool Installer::broadcastEnvironmentChange()
{
    const int error = writeEnvironmentScript(machineWide_);
    if (error != 0)
        PConsole::print(log_, "ERROR: New sessions don't get the environment variables: %s",
                        platform::error_text(error).c_str());
    return error == 0;
}
