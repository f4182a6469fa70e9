#include "player/net/http_route.h"

#include "player/base/paths.h"
#include "player/base/text.h"

#include <charconv>
#include <optional>

namespace {

constexpr int largest_side = 2048;

// Takes a number with an optional sign off the front of a text; 0 for one that doesn't fit an int.
std::optional<int> take_number(std::string_view& text)
{
    const bool plus = text.starts_with('+') && !text.starts_with("+-");
    const char* const begin = text.data() + plus;
    int number = 0;
    const auto [end, error] = std::from_chars(begin, text.data() + text.size(), number);
    if (end == begin) return {};
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
    return error == std::errc() ? number : 0;
}

bool is_picture_side(int length)
{
    return length >= 1 && length <= largest_side;
}

http_route refusal(int error, const char* text)
{
    http_route route;
    route.error = error;
    route.error_text = text;
    return route;
}

} // namespace

http_route route_http_path(std::string_view path)
{
    if (!path.starts_with('/')) return refusal(400, "Bad request path");
    path.remove_prefix(1);
    http_route route;
    const std::size_t query = path.find('?');
    const std::string_view refresh = "?refresh=";
    if (query != path.npos && path.substr(query).starts_with(refresh)) {
        std::string_view seconds = path.substr(query + refresh.size());
        route.refresh_after = take_number(seconds).value_or(0);
    }

    std::string_view rest = path;
    const std::optional<int> width = take_number(rest);
    if (width && rest.starts_with(',')) {
        rest.remove_prefix(1);
        if (const std::optional<int> height = take_number(rest)) {
            if (!is_picture_side(*width) || !is_picture_side(*height)) return refusal(400, "Bad image size");
            route.width = *width;
            route.height = *height;
            route.whole = rest.starts_with(",fit");
            return route;
        }
    }

    // Both separators lead to folders, and several of them to one.
    for (const std::string& name : split_at_char(to_forward_slashes(path.substr(0, query)), '/')) {
        if (name.empty()) continue;
        if (name == ".." || (route.file.empty() && name[0] == '.')) return refusal(404, "Not found");
        if (!route.file.empty()) route.file += '/';
        route.file += name;
    }
    if (route.file.empty()) route.file = "index.html";
    return route;
}

const char* http_content_type(std::string_view file)
{
    struct entry {
        const char* extension;
        const char* type;
    };
    static constexpr entry entries[] = {
        {".html", "text/html"}, {".htm", "text/html"},      {".txt", "text/plain"}, {".css", "text/css"},
        {".xml", "text/xml"},   {".js", "text/javascript"}, {".jpg", "image/jpeg"}, {".jpeg", "image/jpeg"},
        {".png", "image/png"},  {".gif", "image/gif"},
    };
    const std::string extension = to_lower(path_extension(file));
    for (const entry& entry : entries)
        if (extension == entry.extension) return entry.type;
    return "application/octet-stream";
}
