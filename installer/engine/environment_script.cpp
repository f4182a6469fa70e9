#include "installer/engine/environment_script.h"

#include "installer/engine/path_list.h"
#include "platform/environment.h"
#include "platform/file_access.h"
#include "platform/path.h"
#include "platform/replace_file.h"
#include "utility/path.h"

#include <algorithm>
#include <cerrno>

namespace {

constexpr std::string_view heading = "# Written by product installers, and written anew by the next one.\n";

// A list of folders as this system wants it. An empty element would be the current folder, and so may a
// relative one: PATH takes neither.
std::string sessionValue(const SessionVariable& variable)
{
    const auto isFolder = [&](const std::string& element) {
        return TUtils::isAbsolutePath(element.c_str()) ||
               (variable.refersToOthers && element.starts_with('%') && element != "%PATH%");
    };
    std::vector<std::string> elements = splitPathList(variable.value);
    if (variable.name == "PATH")
        std::erase_if(elements, [&](const auto& element) { return !isFolder(element); });
    else if (!std::ranges::all_of(elements, isFolder))
        return variable.value;
    std::string list;
    for (const std::string& element : elements)
        list += (list.empty() ? "" : ":") + platform::native_path(element);
    return list;
}

// Hands over the text between references, and the name of each.
template <typename Text, typename Reference>
void walk(std::string_view value, bool refersToOthers, Text text, Reference reference)
{
    while (refersToOthers) {
        const std::size_t start = value.find('%');
        const std::size_t end = start == value.npos ? start : value.find('%', start + 1);
        if (end == value.npos) break;
        const std::string_view name = value.substr(start + 1, end - start - 1);
        if (isVariableName(name)) {
            text(value.substr(0, start));
            reference(name);
            value.remove_prefix(end + 1);
        } else {
            text(value.substr(0, end));
            value.remove_prefix(end);
        }
    }
    text(value);
}

std::string quoted(std::string_view value, bool refersToOthers)
{
    std::string result = "'";
    const auto text = [&](std::string_view part) {
        for (const char c : part)
            result += c == '\'' ? std::string("'\\''") : std::string(1, c);
    };
    walk(value, refersToOthers, text,
         [&](std::string_view name) { result += "'\"${" + std::string(name) + "}\"'"; });
    return result + "'";
}

std::string path(bool machineWide)
{
    const char* name = machineWide ? "/zantor-installer.sh" : "/zantor-installer.conf";
    if (const auto folder = platform::get_environment("ZANTOR_REGISTRY")) return *folder + name;
    if (machineWide) return std::string("/etc/profile.d") + name;
    return platform::get_environment("XDG_CONFIG_HOME").value_or(platform::home_directory() + "/.config") +
           "/environment.d" + name;
}

} // namespace

platform::registry_key environmentKey(bool machineWide)
{
    if (!machineWide) return {platform::registry_root::user, "Environment"};
    return {platform::registry_root::machine,
            "SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment"};
}

bool isVariableName(std::string_view name)
{
    const auto isLetter = [](char c) { return c == '_' || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    return !name.empty() && isLetter(name[0]) &&
           std::ranges::all_of(name, [&](char c) { return isLetter(c) || (c >= '0' && c <= '9'); });
}

std::string environmentScript(const std::vector<SessionVariable>& variables)
{
    std::string script(heading);
    for (const SessionVariable& variable : variables) {
        const std::string value = sessionValue(variable);
        const std::string text = quoted(value, variable.refersToOthers);
        if (variable.name == "PATH") // a shell inside another reads this twice
            script += "case \":$PATH:\" in\n  *:" + text + ":*) ;;\n  *) export PATH=\"${PATH:+$PATH:}\"" +
                      text + " ;;\nesac\n";
        else
            script += "export " + variable.name + "=" + text + "\n";
    }
    return script;
}

std::string environmentSettings(const std::vector<SessionVariable>& variables)
{
    std::string settings(heading);
    for (const SessionVariable& variable : variables) {
        const std::string value = sessionValue(variable);
        settings += variable.name + "=\"" + (variable.name == "PATH" ? "${PATH}:" : "");
        const auto text = [&](std::string_view part) {
            for (const char c : part) {
                if (c == '"' || c == '\\') settings += '\\';
                if (c == '$') settings += '$';
                settings += c;
            }
        };
        walk(value, variable.refersToOthers, text,
             [&](std::string_view name) { settings += "${" + std::string(name) + "}"; });
        settings += "\"\n";
    }
    return settings;
}

int writeEnvironmentScript(bool machineWide)
{
    const platform::registry_key key = environmentKey(machineWide);
    std::vector<std::string> names;
    if (const int error = platform::list_registry_values(key, names); error != 0 && error != ENOENT)
        return error;
    std::vector<SessionVariable> variables;
    for (const std::string& name : names) {
        platform::registry_value value;
        if (const int error = platform::read_registry_value(key, name, value)) return error;
        const bool refers = value.type == platform::registry_value::expandable_text;
        const bool isText = refers || value.type == platform::registry_value::text;
        if (isText && isVariableName(name) &&
            value.data.find_first_of(std::string_view("\n\r\0", 3)) == value.data.npos)
            variables.push_back({name, value.data, refers});
    }
    std::erase_if(variables, [](const auto& variable) { return sessionValue(variable).empty(); });
    // What refers to others has to come after them.
    std::ranges::stable_partition(variables, [](const auto& variable) { return !variable.refersToOthers; });

    const std::string file = path(machineWide);
    if (variables.empty()) {
        const int error = platform::remove_file(file);
        return error == ENOENT ? 0 : error;
    }
    const std::string text = machineWide ? environmentScript(variables) : environmentSettings(variables);
    if (const int error = platform::make_directories(file.substr(0, file.rfind('/')))) return error;
    platform::file_replacement target;
    if (const int error = target.open(file)) return error;
    if (const int error = target.write(text.data(), static_cast<std::int64_t>(text.size()))) return error;
    // Every user's shell reads it, however careful root's own settings are.
    if (auto access = platform::examine_access(target.temporary_path()); access && machineWide) {
        access->mode = 0644;
        if (const int error = platform::set_access(target.temporary_path(), *access)) return error;
    }
    return target.commit();
}
