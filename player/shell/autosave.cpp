#include "player/shell/autosave.h"

#include "platform/file.h"
#include "platform/path.h"
#include "player/base/app_folders.h"
#include "player/base/paths.h"
#include "player/base/streams.h"
#include "player/base/text_lines.h"
#include "player/persistence/composition_file.h"

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <utility>

namespace {

constexpr std::size_t most_files = 24;
constexpr std::size_t longest_name = 160;            // bytes; with the time it has to fit on any disk
const char* const looks_file = "only_looked_at.txt"; // their names; what isn't noted counts as work
const char* const extension = ".zplcomp"; // by which the menu finds them, whatever the composition's own

std::string unsaved_folder()
{
    const std::string folder = app_folder_path(app_folder::unsaved, true);
    if (folder.empty())
        throw io::open_error(ensure_trailing_slash(platform::home_directory()) + ".zantorplayer/unsaved",
                             "The folder can't be made");
    return folder;
}

std::string shortened(std::string name)
{
    if (name.size() <= longest_name) return name;
    std::size_t end = longest_name;
    while (end > 0 && (name[end] & 0xC0) == 0x80) // not within a character
        end--;
    return name.substr(0, end);
}

std::string time_stamp()
{
    const std::time_t now = std::time(nullptr);
    char text[32];
    std::strftime(text, sizeof text, "%Y%m%d_%H%M%S", std::localtime(&now));
    return text;
}

// Makes an empty file of a name that nobody else has. Several a second are numbered, so that the order of the
// names stays that of the times.
std::string reserve_path(const std::string& folder, const std::string& name)
{
    const std::string beginning = folder + time_stamp() + '_' + shortened(name);
    // A low number that is free again, its file being one of the oldest, would make the newest the oldest.
    static std::string last_beginning;
    static int last_number = 0;
    if (std::exchange(last_beginning, beginning) != beginning) last_number = 0;
    for (int n = last_number + 1;; n++) {
        char number[16] = "";
        if (n > 1) std::snprintf(number, sizeof number, "_%03d", n);
        const std::string path = beginning + number + extension;
        platform::file file;
        const int error = file.open(path, platform::open_mode::create_private);
        last_number = n;
        if (error == 0) return path;
        if (error != EEXIST) throw io::open_error(path, error);
    }
}

void note_look(const std::string& folder, const std::string& name)
{
    std::string lines = name + '\n';
    for (const std::string& look : read_text_lines(folder + looks_file))
        if (is_regular_file(folder + look)) lines += look + '\n';
    try {
        io::file_replacement file(folder + looks_file);
        file.write(lines.data(), std::ssize(lines));
        file.commit();
    } catch (const std::exception&) { // then it's one more that counts as work
    }
}

// Looks go first, so that a morning of them costs nobody's notes.
void delete_oldest(const std::string& folder)
{
    std::vector<std::string> names = unsaved_compositions(folder);
    if (names.size() <= most_files) return;
    const std::vector<std::string> looks = read_text_lines(folder + looks_file);
    std::ranges::stable_partition(
        names, [&](const std::string& name) { return std::ranges::find(looks, name) == looks.end(); });
    for (std::size_t i = most_files; i < names.size(); i++)
        remove_file(folder + names[i]);
}

} // namespace

std::vector<std::string> unsaved_compositions(const std::string& folder)
{
    std::vector<std::string> names;
    list_directory(folder, std::string("*") + extension, &names, nullptr);
    // Another player is still writing these.
    std::erase_if(names, [](const std::string& name) { return name.starts_with('.'); });
    std::ranges::sort(names, std::greater());
    return names;
}

std::string autosave_unsaved_composition(jiv::state& document, const std::string& path, bool is_gone)
{
    if (document.layer_count() == 0 || (!is_gone && !document.composition_changed())) return {};
    const std::string folder = unsaved_folder();
    const std::string file = reserve_path(folder, path.empty() ? "unnamed" : path_stem(path));
    try {
        write_composition_stream(file, {&document}, "zantorplayer.composition");
    } catch (...) {
        remove_file(file);
        throw;
    }
    if (!is_gone && document.is_only_looked_at()) note_look(folder, path_filename(file));
    document.remember_composition_hash();
    delete_oldest(folder);
    return file;
}
