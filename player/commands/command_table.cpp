#include "player/commands/command_table.h"

#include "player/base/command_messages.h"
#include "player/base/messages.h"
#include "player/document/shell_services.h"

#include <map>

namespace {

using command_map = std::map<std::string, command, std::less<>>;

command_map plain_commands;
command_map argument_commands;

const command* find_plain(const std::string& name)
{
    const auto found = plain_commands.find(name);
    return found == plain_commands.end() ? nullptr : &found->second;
}

} // namespace

void register_commands(std::initializer_list<command> table)
{
    for (const command& entry : table) {
        const std::size_t equals = entry.usage.find('=');
        command_map& map = equals == std::string::npos ? plain_commands : argument_commands;
        const auto [known, is_new] = map.emplace(entry.usage.substr(0, equals), entry);
        if (!is_new) known->second.run = entry.run;
    }
}

bool execute_command(const std::string& word)
{
    const std::size_t equals = word.find('=');
    const command_map& map = equals == std::string::npos ? plain_commands : argument_commands;
    const auto found = map.find(word.substr(0, equals));
    if (found == map.end()) return false;
    jiv::shell.request_repaint();
    try {
        return found->second.run(equals == std::string::npos ? "" : word.substr(equals + 1));
    } catch (const std::exception&) {
        report_current_exception("--" + word);
        return true;
    }
}

bool command_takes_argument(const std::string& name)
{
    return argument_commands.contains(name);
}

bool command_takes_file(const std::string& name)
{
    const auto found = argument_commands.find(name);
    return found != argument_commands.end() && found->second.usage.find("=file") != std::string::npos;
}

std::u16string command_label(const std::string& name)
{
    const command* const found = find_plain(name);
    return found && found->label ? found->label() : translate(name);
}

bool command_is_checkable(const std::string& name)
{
    const command* const found = find_plain(name);
    return found && found->checked;
}

bool command_is_checked(const std::string& name)
{
    return command_is_checkable(name) && find_plain(name)->checked();
}

bool command_is_enabled(const std::string& name)
{
    const command* const found = find_plain(name);
    return found && found->enabled();
}

std::vector<const command*> list_commands()
{
    std::map<std::string, const command*> by_usage;
    for (const command_map* const map : {&plain_commands, &argument_commands})
        for (const auto& [name, entry] : *map)
            by_usage.emplace(entry.usage, &entry);
    std::vector<const command*> all;
    for (const auto& [usage, entry] : by_usage)
        all.push_back(entry);
    return all;
}
