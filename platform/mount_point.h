#pragma once

#include <string>
#include <string_view>

// Disks that come and go: those of other machines, and what somebody plugs in.
namespace platform {

// The path without links in it, also those that lead to nothing now.
std::string path_behind_links(std::string_view path);

// The folder in which the disk is mounted on which the path lies. It has no links in it.
std::string find_mount_point(std::string_view path);

// Opens the folder first, as some disks are mounted by that. False for one that doesn't answer, too.
bool is_mounted(std::string_view folder);

} // namespace platform
