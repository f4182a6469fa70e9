#include "installer/engine/path_list.h"

#include "platform/file.h"

#include <algorithm>

bool isSameFolder(std::string_view a, std::string_view b)
{
    const auto first = platform::examine(a);
    const auto second = platform::examine(b);
    return first && second && first->directory && first->identity == second->identity;
}

std::vector<std::string> splitPathList(std::string_view list)
{
    std::vector<std::string> elements;
    while (!list.empty()) {
        const std::size_t end = std::min(list.find(';'), list.size());
        std::string element(list.substr(0, end));
        std::erase(element, '"');
        if (!element.empty()) elements.push_back(std::move(element));
        list.remove_prefix(std::min(end + 1, list.size()));
    }
    return elements;
}

bool pathListContains(std::string_view path, std::string_view list)
{
    if (path.starts_with('"')) path = path.substr(1, std::max<std::size_t>(path.size(), 2) - 2);
    return std::ranges::any_of(splitPathList(list),
                               [&](const auto& other) { return isSameFolder(path, other); });
}

std::string squeezePathList(std::string_view list)
{
    std::string text;
    for (const char c : list)
        if (c != ';' || (!text.empty() && text.back() != ';')) text += c;
    if (text.ends_with(';')) text.pop_back();
    return text;
}
