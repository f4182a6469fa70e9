#pragma once

#include <string>
#include <string_view>
#include <vector>

// Shortcuts as the desktops of this system know them.

struct DesktopEntry {
    std::string name, comment, folder, icon;
    std::vector<std::string> command; // a program and its arguments
    std::string address;              // in place of a command
};

std::string desktopEntryText(const DesktopEntry& entry);

// A command line's words by the rules that product descriptions were written for: double quotes hold a word
// together, and a backslash counts only before one.
std::vector<std::string> splitArguments(std::string_view line);
