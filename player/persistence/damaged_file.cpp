#include "player/persistence/damaged_file.h"

#include "platform/file.h"
#include "player/base/exceptions.h"
#include "player/base/paths.h"

file_condition condition_told_by(const std::exception& error)
{
    const bool ends_early = dynamic_cast<const io::eof_error*>(&error);
    const bool is_disk_at_fault = dynamic_cast<const io::file_error*>(&error) && !ends_early;
    return is_disk_at_fault ? file_condition::unreadable : file_condition::damaged;
}

void keep_damaged_file(const std::string& path)
{
    const auto [directory, stem, extension] = split_path_parts(path);
    std::string kept = directory + stem + ".damaged" + extension;
    // The first one is the most likely to hold years of settings.
    for (int n = 2; n < 10 && platform::examine(kept); n++)
        kept = directory + stem + ".damaged" + std::to_string(n) + extension;
    if (const int error = platform::rename_file(path, kept)) throw io::write_error(kept, error);
}
