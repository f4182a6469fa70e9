#pragma once

#include <string>
#include <string_view>
#include <vector>

// Disks that come and go: those of other machines, and what somebody plugs in.
namespace platform {

// The path without links in it, also those that lead to nothing now.
std::string path_behind_links(std::string_view path);

// The folders in which the disks are mounted without which the path can't be found, but for "/". A link on
// one of them may lead to another one. They have no links in them.
std::vector<std::string> find_mount_points(std::string_view path);

// Opens the folder first, as some disks are mounted by that. False for one that doesn't answer, too.
bool is_mounted(std::string_view folder);

} // namespace platform
