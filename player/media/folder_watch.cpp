#include "player/media/folder_watch.h"

#include "platform/directory.h"
#include "platform/file.h"
#include "platform/thread.h"
#include "player/base/paths.h"
#include "player/base/thread.h"
#include "player/media/frame_cache.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <iterator>
#include <mutex>
#include <set>
#include <unordered_set>
#include <utility>

struct folder_watch::watched {
    const layer_record layer;
    const std::string folder = strip_trailing_separator(layer.path);

    std::mutex mutex;
    std::condition_variable end;
    bool ended = false;
    std::optional<sequence_files> files;
};

namespace {

// 0 while a server is away: that isn't a folder without files.
std::int64_t modified(const std::string& folder)
{
    const auto info = platform::examine_anew(folder);
    return info ? info->modified * 1000000000 + info->modified_ns : 0;
}

// The files that were written to last. They may still be, which the folder's time doesn't tell.
class late_files
{
  public:
    explicit late_files(const std::string& folder) : folder_(folder) {}

    void add_new(const std::vector<std::string>& names)
    {
        for (const std::string& name : names) {
            if (known_.contains(name)) continue;
            const auto info = platform::examine(join_path(folder_, name));
            if (!info) continue; // a frame yet to come
            known_.insert(name);
            files_.push_back({name, *info});
        }
        std::int64_t latest = 0;
        for (const file& each : files_)
            latest = std::max(latest, each.info.modified);
        constexpr std::int64_t seconds = 5; // in which a farm finishes some
        std::erase_if(files_, [&](const file& each) { return each.info.modified < latest - seconds; });
        looks_in_vain_ = 0;
    }

    bool have_changed()
    {
        constexpr int patience = 120;
        if (looks_in_vain_++ > patience) return false;
        bool changed = false;
        for (file& each : files_) {
            const auto info = platform::examine_anew(join_path(folder_, each.name));
            if (!info || info->stamp() == each.info.stamp()) continue;
            each.info = *info;
            changed = true;
        }
        if (changed) looks_in_vain_ = 0;
        return changed;
    }

  private:
    struct file {
        std::string name;
        platform::file_info info;
    };
    const std::string& folder_;
    std::unordered_set<std::string> known_;
    std::vector<file> files_;
    int looks_in_vain_ = 0;
};

} // namespace

sequence_files look_at_sequence(const layer_record& layer, bool is_other_version)
{
    if (!list_sequence_files_hook) return {};
    layer_record found = layer;
    found.names = list_sequence_files_hook(layer, is_other_version);
    found.frames = static_cast<std::int32_t>(found.names->size());
    std::set<std::string> files; // some may be gone
    for (const layer_record* const known : {&layer, &std::as_const(found)})
        std::ranges::move(known->frame_source_names(), std::inserter(files, files.end()));
    // A server that is away has no files either.
    std::vector<platform::directory_entry> entries;
    const bool is_listed = !found.names->empty() || platform::read_directory(layer.path, entries) == 0;
    forget_stale_cached_frames({files.begin(), files.end()}, is_listed);
    return {*found.names, found.read_facts()};
}

folder_watch::folder_watch(const layer_record& layer) : watched_(new watched{.layer = layer})
{
    lib::thread([watched = watched_] { watch(*watched); }).detach();
}

folder_watch::~folder_watch()
{
    const std::lock_guard lock(watched_->mutex);
    watched_->ended = true;
    watched_->end.notify_all();
}

void folder_watch::watch(watched& at)
{
    platform::name_thread("folder watch");
    std::int64_t known = 0;
    late_files late(at.folder);
    std::unique_lock lock(at.mutex);
    do {
        lock.unlock();
        const std::int64_t time = modified(at.folder);
        std::optional<sequence_files> files;
        if (time != 0 && (time != known || late.have_changed())) {
            known = time;
            files = look_at_sequence(at.layer, false);
            late.add_new(files->names);
        }
        lock.lock();
        if (files) at.files = std::move(files);
    } while (!at.end.wait_for(lock, std::chrono::seconds(1), [&] { return at.ended; }));
}

bool folder_watch::has_files() const
{
    const std::lock_guard lock(watched_->mutex);
    return watched_->files.has_value();
}

std::optional<sequence_files> folder_watch::take_files()
{
    const std::lock_guard lock(watched_->mutex);
    return std::exchange(watched_->files, std::nullopt);
}
