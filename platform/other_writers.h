#pragma once

#include <optional>
#include <string>
#include <string_view>

// What root runs and obeys has to lie where only root can write. Whoever else may change a folder on the way
// there can put something of their own in its place.
namespace platform {

struct other_writer {
    std::string name;  // of a user or a group, as a sentence begins with it
    std::string place; // the uppermost one that they can change
};
// Somebody who can change what is at the path, or will be there. Nobody is nothing: neither root (in a
// container that is also the owner of "/") nor who has called sudo counts, nor a group of these alone.
std::optional<other_writer> find_other_writer(std::string_view path);
// A file is at this whole path, and nobody else can exchange it: not even who has called sudo, as any program
// of theirs would be root then. A folder doesn't count: beside it, others may have a file that its reader
// tries next. A backslash is a letter here, as it is for those who open the path themselves.
bool only_root_can_change(const std::string& path);

} // namespace platform
