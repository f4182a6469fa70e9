#pragma once

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

// A popup menu as data. The shell shows it and runs the action of the entry that is chosen.
struct menu_entry {
    std::u16string text; // none: a separator
    std::function<void()> action;
    std::optional<bool> checked = std::nullopt; // none: the entry can't carry a mark
    int group = 0; // entries of one group exclude each other, with round marks; 0: none
    bool enabled = true;
    int key = 0;              // shown beside the text: a key code of Qt with its modifiers
    std::string command = {}; // instead of all the above: what the command's own entry shows and does
};
using popup_menu = std::vector<menu_entry>;

// One round mark among the entries of a group.
inline menu_entry menu_choice(std::u16string text, int group, bool chosen, std::function<void()> action)
{
    return {.text = std::move(text), .action = std::move(action), .checked = chosen, .group = group};
}

// A menu of nothing but commands, by their names; "-" is a separator.
using command_menu = std::vector<std::string>;

inline popup_menu menu_of_commands(const command_menu& names)
{
    popup_menu menu;
    for (const std::string& name : names)
        menu.push_back({.text = {}, .action = {}, .command = name == "-" ? "" : name});
    return menu;
}
