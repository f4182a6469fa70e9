#include "installer/window/shorten_text.h"

#include <vector>

namespace {

// The largest value from 1 to `last` that fits, or 0. All below it fit as well.
std::size_t largest(std::size_t last, const std::function<bool(std::size_t)>& fits)
{
    std::size_t low = 1, high = last;
    while (low <= high) {
        const std::size_t middle = (low + high) / 2;
        if (fits(middle))
            low = middle + 1;
        else
            high = middle - 1;
    }
    return low - 1;
}

// The folders of a path, with the separator in front of the first one if it has one.
std::vector<wxString> split(const wxString& path, wxUniChar separator)
{
    std::vector<wxString> parts;
    wxString part;
    for (const wxUniChar character : path) {
        if (character != separator) {
            part += character;
        } else if (!part.empty()) {
            parts.push_back(part);
            part.clear();
        }
    }
    if (!part.empty()) parts.push_back(part);
    if (separator == '/' && path.StartsWith("/") && !parts.empty()) parts[0].Prepend("/");
    return parts;
}

} // namespace

wxString shortenText(const wxString& text, int room, const TextWidth& widthOf)
{
    if (text.size() <= 4) return {};
    const auto cut = [&](std::size_t length) { return text.substr(0, length) + "..."; };
    const std::size_t length =
        largest(text.size() - 3, [&](std::size_t count) { return widthOf(cut(count)) < room; });
    return length > 0 ? cut(length) : wxString();
}

wxString shortenToWords(const wxString& text, int room, const TextWidth& widthOf)
{
    std::vector<wxString> beginnings;
    for (std::size_t i = text.find(' '); i != wxString::npos; i = text.find(' ', i + 1))
        beginnings.push_back(text.substr(0, i) + "...");
    const std::size_t count = largest(
        beginnings.size(), [&](std::size_t number) { return widthOf(beginnings[number - 1]) < room; });
    return count > 0 ? beginnings[count - 1] : shortenText(text, room, widthOf);
}

wxString shortenPath(const wxString& path, int room, const TextWidth& widthOf)
{
    const wxUniChar separator = path.StartsWith("/") || !path.Contains("\\") ? '/' : '\\';
    const std::vector<wxString> parts = split(path, separator);
    if (parts.size() <= 3) return shortenText(path, room, widthOf);
    const auto join = [&](std::size_t front, std::size_t back) {
        wxString text;
        for (std::size_t i = 0; i < front; ++i)
            text += parts[i] + separator;
        text += "...";
        for (std::size_t i = parts.size() - back; i < parts.size(); ++i)
            text += wxString(separator) + parts[i];
        return text;
    };
    const std::size_t count =
        largest(parts.size() / 2, [&](std::size_t sides) { return widthOf(join(sides, sides)) < room; });
    if (count == 0) return shortenText(path, room, widthOf);
    const wxString more = join(count + 1, count);
    return count + 1 + count < parts.size() && widthOf(more) < room ? more : join(count, count);
}
