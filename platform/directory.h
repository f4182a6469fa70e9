#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct directory_entry {
    std::string name;
    bool directory = false;
};

// All entries, "." and ".." included, sorted without regard to case (bytes decide between names that differ
// in case only): next and previous image rely on the order. Links count as what they lead to. Returns an
// errno.
int list_directory(std::string_view folder, std::vector<directory_entry>& entries);
// The same as they come, which takes a fraction of the time with a hundred thousand files.
int read_directory(std::string_view folder, std::vector<directory_entry>& entries);

} // namespace platform
