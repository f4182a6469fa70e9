#include "player/net/http_users.h"

#include "platform/directory.h"
#include "player/base/md5.h"
#include "player/base/paths.h"
#include "player/base/streams.h"
#include "player/base/text.h"

#include <algorithm>
#include <cerrno>

namespace {

// A link that leads nowhere is there, too.
bool is_there(const std::string& path)
{
    const auto [folder, name] = split_path(path);
    std::vector<platform::directory_entry> entries;
    const int error = platform::read_directory(folder, entries);
    return (error != 0 && error != ENOENT) ||
           std::ranges::find(entries, name, &platform::directory_entry::name) != entries.end();
}

} // namespace

std::shared_ptr<const http_users> http_users::read(const std::string& path)
{
    const auto users = std::make_shared<http_users>();
    if (!is_there(path)) return users;
    io::file file(path, "rb");
    std::string text;
    io::read_rest(file, text);
    remove_byte_order_mark(text);
    bool any_line = false;
    for (std::string& line : split_at_char(text, '\n')) {
        if (line.ends_with('\r')) line.pop_back();
        if (line.find_first_not_of(" \t") == line.npos || line[0] == '#' || line[0] == ';') continue;
        any_line = true;
        const std::size_t colon = line.find(':');
        // Whoever sends no login has an empty name.
        if (colon != line.npos && colon > 0) users->values_[line.substr(0, colon)] = line.substr(colon + 1);
    }
    if (any_line && users->values_.empty()) throw io::invalid_format(path, "No line names a user");
    return users;
}

bool http_users::admit(const std::string& name, const std::string& password) const
{
    if (values_.empty()) return true;
    const auto found = values_.find(name);
    if (found == values_.end()) return false;
    const std::string& value = found->second;
    return value.starts_with(':') ? equal_in_constant_time(value.substr(1), md5_hex(name + "::" + password))
                                  : equal_in_constant_time(value, password);
}
