#include "player/persistence/stream_file.h"

#include "player/base/heap.h"
#include "player/base/memory_load.h"
#include "player/base/paths.h"
#include "player/base/text.h"

#include <algorithm>
#include <new>

namespace {

constexpr std::int64_t check_every = 1 << 20;

// Lists of small values take several times as much memory as their bytes, and what comes next mustn't take
// the last of it. Other files are read on a busy machine, too.
void leave_memory_for_others(std::int64_t small_values)
{
    constexpr std::uint64_t release_at_once = 256 << 20;
    const std::uint64_t may_follow = release_at_once + 8 * static_cast<std::uint64_t>(small_values);
    while (available_memory() < std::min(total_memory() / 10, may_follow)) {
        const auto release = lib::release_memory.load();
        if (!release || !release(release_at_once)) throw std::bad_alloc();
    }
}

} // namespace

bool is_xml_file_name(const std::string& path)
{
    return to_lower(path_extension(path)) == ".xml";
}

std::int64_t careful_reader::read(void* buffer, std::int64_t count)
{
    constexpr std::int64_t small = 1024; // pictures and tables come in larger pieces
    since_check_ += count;
    if (count < small) small_values_ += count;
    if (since_check_ >= check_every) {
        leave_memory_for_others(small_values_);
        since_check_ = 0;
    }
    return buffered_.read(buffer, count);
}

std::string read_whole_file(const std::string& path)
{
    io::file file(path, "rb");
    std::string text;
    std::int64_t done = 0;
    do {
        text.resize(static_cast<std::size_t>(done) + std::max<std::size_t>(text.size(), check_every));
        const std::int64_t wanted = std::ssize(text) - done;
        const std::int64_t count = file.read(text.data() + done, wanted);
        done += count;
        if (count < wanted) break;
    } while (true);
    text.resize(static_cast<std::size_t>(done));
    return text;
}
