#include "player/base/command_messages.h"
#include "player/commands/command_table.h"
#include "player/commands/key_bindings.h"
#include "player/fields/layer_fields.h"
#include "player/fields/scoped_fields.h"
#include "player/fields/value_list.h"
#include "player/shell/commands.h"
#include "player/shell/selected_layer.h"

#include <cstdio>
#include <map>

namespace {

using jiv::state;

bool print_if_known(const state& state, const std::string& name)
{
    std::string value;
    const bool known = field_text_by_scope(state, name, value);
    if (known) std::printf("%s=%s\n", name.c_str(), value.c_str());
    return known;
}

// Without a scope: the field of this name in each of them.
bool print_field(state& state, const std::string& name)
{
    bool known = false;
    if (name.find(':') != std::string::npos)
        known = print_if_known(state, name);
    else
        for (const std::string& scope : list_field_scopes(state))
            known |= print_if_known(state, scope + ":" + name);
    if (!known && is_layer_field(name))
        report_field_requires_selected_layer(name);
    else if (!known)
        report_invalid_field(name);
    return true;
}

bool print_fields_in_scope(state& state, const std::string& scope)
{
    if (scope == "selected") required_layer(state);
    const std::vector<std::string> names = list_fields_in_scope(state, scope);
    for (const std::string& name : names)
        print_if_known(state, scope + ":" + name);
    return !names.empty() || scope == "var"; // there may be no variables yet
}

void print_fields(state& state)
{
    for (const std::string& scope : list_field_scopes(state))
        print_fields_in_scope(state, scope);
}

void print_commands()
{
    std::map<std::string, std::string> lines;
    for (const command* const entry : list_commands()) {
        if (entry->help == "~") continue;
        const int key = key_for_command(entry->usage);
        lines.emplace(entry->usage + (key ? " (" + key_text(key) + ")" : ""), entry->help);
    }
    for (const auto& [usage, help] : lines)
        std::printf("--%s\n\n  %s\n\n", usage.c_str(), help.c_str());
}

bool test_equal(const std::string& argument)
{
    std::vector<std::string> items;
    split_braced_list(argument, items);
    if (items.size() != 3)
        command_printf("'%s': invalid argument for --test_eq\n", argument.c_str());
    else if (items[1] != items[2])
        command_printf("Test '%s' failed: '%s' != '%s'\n", items[0].c_str(), items[1].c_str(),
                       items[2].c_str());
    return true;
}

} // namespace

void register_field_commands()
{
    register_commands({
        {"print_field=field", "Prints the value of 'field'", print_field},
        {"print_fields", "Prints the values of all fields", print_fields},
        {"print_fields={global,env,var,selected}", "Prints the values of all fields in the specified scope",
         print_fields_in_scope},
        {"print_commands", "Prints all commands", print_commands},
        {"test_eq=test_name,s1,s2", "Tests whether two strings are equal and outputs an error message if not",
         test_equal},
    });
}
