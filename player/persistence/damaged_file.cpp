#include "player/persistence/damaged_file.h"

#include "platform/file.h"
#include "player/base/exceptions.h"
#include "player/base/paths.h"

bool is_damaged_file()
{
    try {
        throw;
    } catch (const io::eof_error&) {
        return true;
    } catch (const io::file_error&) {
        return false;
    } catch (const std::exception&) {
        return true;
    }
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
