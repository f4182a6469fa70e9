#pragma once

#include "platform/file.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace platform {

// Who may use a file.
struct file_access {
    std::uint32_t mode = 0;
    std::uint32_t owner = 0;
    std::uint32_t group = 0;
};
std::optional<file_access> examine_access(std::string_view path);
std::optional<file_access> examine_access(const file& opened);
int set_access(const file& opened, const file_access& access); // the owner as far as we may
int set_mode(const file& opened, std::uint32_t mode);          // the owner stays

// From now on everybody may read new files and look into new folders that aren't made private, and not
// everybody may change them, whatever the user's own settings are; so do programs that are started. For the
// time before threads start.
void share_new_files();

// Puts all that was written to the disk of this file or folder on it: for thousands of files this takes less
// time than file::sync() for each.
int sync_volume(std::string_view path);
// What has got its name in this folder, or lost it, stays so after a power failure. Where the folder has gone
// itself, that is the one above it.
void sync_folder(std::string_view path);

} // namespace platform
