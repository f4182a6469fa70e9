#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// Who has started this administrator's program with sudo or pkexec.
struct caller {
    std::uint32_t id = 0;
    std::uint32_t group = 0;
    std::string name;
    std::string home;
    bool may_be_root = false; // sudo has let them in; with pkexec anybody at the desk may have been asked
};
std::optional<caller> find_caller();

// From now on "the user's own" means the caller's: home_directory(), what user_directories.h finds, and the
// user's store of registry.h. New folders and files in a folder of the caller's belong to them, too, unless
// they are made private. HOME and all other variables stay root's, also for programs that are started.
// Without a caller nothing changes. For the time before threads start.
void serve_caller();
const std::optional<caller>& served_caller();

// For what others have made for us. Does nothing in folders that aren't theirs, and leaves what not everybody
// may read.
void give_to_caller(std::string_view path);

} // namespace platform
