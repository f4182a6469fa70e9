#include "player/persistence/recent_files.h"

#include "platform/file.h"
#include "player/base/app_folders.h"
#include "player/base/paths.h"
#include "player/persistence/damaged_file.h"
#include "player/persistence/stream_file.h"

#include <utility>

template <>
struct record<recent_item> {
    static constexpr int version = 0;

    template <class Sink>
    static void write(Sink& to, const recent_item& from)
    {
        to("path", from.path);
        to("flags", from.flags);
    }
};

template <class Source>
void read_fields(Source& from, recent_item& to, int)
{
    recent_item whole; // where a damaged file breaks off, half a name would be another file's
    from(whole.path, whole.flags);
    to = std::move(whole);
}

namespace {

constexpr std::size_t longest_list = 24;
const char* const file_name = "zantorplayer.recent.xml";

struct addition {
    std::string list;
    recent_item item;
};
std::vector<addition> waiting;
int gathering = 0;

// Two players that add at once would each write what they have read. The list itself is replaced with every
// change, so another file is locked; nobody waits longer than a second for it.
platform::file lock_lists(const std::string& folder)
{
    platform::file lock;
    if (lock.open(folder + "zantorplayer.recent.lock", platform::open_mode::read_write) != 0) return lock;
    for (int tries = 0; tries < 100 && !lock.try_lock(true); tries++)
        sleep_ms(10);
    return lock;
}

// Of a damaged file, the lists hold what stands before that place.
file_condition load_recent_lists(const std::string& folder, recent_lists& lists)
{
    lists.clear();
    const std::string path = folder + file_name;
    if (folder.empty() || is_missing(path)) return file_condition::whole;
    try {
        read_recent_stream(path, lists);
        return file_condition::whole;
    } catch (const std::exception& error) {
        for (auto& [name, list] : lists)
            std::erase_if(list, [](const recent_item& item) { return item.path.empty(); });
        return condition_told_by(error);
    }
}

void add_to(std::vector<recent_item>& list, const recent_item& item)
{
    std::erase_if(list, [&](const recent_item& other) { return other.path == item.path; });
    list.insert(list.begin(), item);
    if (list.size() > longest_list) list.resize(longest_list);
}

void write_waiting()
{
    const std::vector<addition> additions = std::exchange(waiting, {});
    if (additions.empty()) return;
    const std::string folder = app_folder_path(app_folder::home, true);
    if (folder.empty()) return;
    const platform::file lock = lock_lists(folder);
    recent_lists lists;
    const file_condition stored = load_recent_lists(folder, lists);
    if (stored == file_condition::unreadable) return;
    for (const addition& added : additions)
        add_to(lists[added.list], added.item);
    try {
        if (stored == file_condition::damaged) keep_damaged_file(folder + file_name);
        write_recent_stream(folder + file_name, lists, "recent");
    } catch (const std::exception&) {
    }
}

} // namespace

void add_recent_entry(const std::string& list, const std::string& path, std::int32_t flags)
{
    waiting.push_back({list, {path, flags}});
    if (gathering == 0) write_waiting();
}

std::vector<recent_item> get_recent_list(const std::string& list)
{
    write_waiting();
    recent_lists lists;
    load_recent_lists(app_folder_path(app_folder::home), lists);
    return std::move(lists[list]);
}

recent_entries_together::recent_entries_together()
{
    gathering++;
}

recent_entries_together::~recent_entries_together()
{
    if (--gathering == 0) write_waiting();
}

void write_recent_stream(const std::string& path, const recent_lists& lists, const std::string& root_name)
{
    write_stream(path, [&](auto& to) { to(root_name.c_str(), lists); });
}

void read_recent_stream(const std::string& path, recent_lists& lists)
{
    read_stream(path, [&](auto& from) { from(lists); });
}
