#include "installer/engine/desktop_entry.h"

#include <algorithm>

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

std::vector<std::string> splitArguments(std::string_view line)
{
    std::vector<std::string> words;
    std::string word;
    bool isWord = false, isQuoted = false;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const std::size_t end = std::min(line.find_first_not_of('\\', i), line.size());
        const std::size_t slashes = end - i;
        if (slashes > 0 && end < line.size() && line[end] == '"') {
            word.append(slashes / 2, '\\');
            isWord = true;
            i = end;
            if (slashes % 2 == 1) {
                word += '"';
                continue;
            }
        } else if (slashes > 0) {
            word.append(slashes, '\\');
            isWord = true;
            i = end - 1;
            continue;
        }
        const char c = line[i];
        if (c == '"') {
            if (isQuoted && i + 1 < line.size() && line[i + 1] == '"')
                word += line[++i];
            else
                isQuoted = !isQuoted;
            isWord = true;
        } else if (!isQuoted && (c == ' ' || c == '\t')) {
            if (isWord) words.push_back(std::move(word));
            word.clear();
            isWord = false;
        } else {
            word += c;
            isWord = true;
        }
    }
    if (isWord) words.push_back(std::move(word));
    return words;
}
