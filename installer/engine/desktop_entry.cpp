#include "installer/engine/desktop_entry.h"

namespace {

std::string escaped(std::string_view value)
{
    std::string text;
    for (const char c : value) {
        if (c == '\\')
            text += "\\\\";
        else if (c == '\n')
            text += "\\n";
        else if (c == '\r')
            text += "\\r";
        else if (c == '\t')
            text += "\\t";
        else if (c == ' ' && text.empty())
            text += "\\s";
        else
            text += c;
    }
    return text;
}

std::string quoted(std::string_view word)
{
    std::string text = "\"";
    for (const char c : word) {
        if (c == '"' || c == '`' || c == '$' || c == '\\') text += '\\';
        if (c == '%') text += '%';
        text += c;
    }
    return text + '"';
}

} // namespace

std::string desktopEntryText(const DesktopEntry& entry)
{
    std::string text = "[Desktop Entry]\n";
    const auto add = [&](const char* key, std::string_view value) {
        if (!value.empty()) text += std::string(key) + "=" + escaped(value) + "\n";
    };
    add("Type", entry.address.empty() ? "Application" : "Link");
    add("Name", entry.name);
    add("URL", entry.address);
    if (!entry.address.empty()) return text;
    std::string command;
    for (const std::string& word : entry.command)
        command += (command.empty() ? "" : " ") + quoted(word);
    add("Comment", entry.comment);
    add("Exec", command);
    add("Path", entry.folder);
    add("Icon", entry.icon);
    return text;
}
