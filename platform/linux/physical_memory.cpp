#include "platform/linux/physical_memory.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <optional>
#include <sstream>

namespace platform {

namespace {

using std::uint64_t;

// The number after `key` in lines such as "MemTotal:  16384 kB" or "inactive_file 4096".
uint64_t read_field(const std::string& path, const std::string& key)
{
    std::ifstream in(path);
    for (std::string line; std::getline(in, line);) {
        std::istringstream words(line);
        std::string name;
        uint64_t value = 0;
        if (words >> name >> value && name == key) return value;
    }
    return 0;
}

// Empty for a missing file and for "max".
std::optional<uint64_t> read_number(const std::string& path)
{
    std::ifstream in(path);
    uint64_t value = 0;
    if (in >> value) return value;
    return std::nullopt;
}

struct group_files {
    const char *folder, *limit, *usage;
    const char *cached, *cached_often; // files read once, and those read again
};
constexpr group_files unified = {"/sys/fs/cgroup", "memory.max", "memory.current", "inactive_file",
                                 "active_file"};
constexpr group_files legacy = {"/sys/fs/cgroup/memory", "memory.limit_in_bytes", "memory.usage_in_bytes",
                                "total_inactive_file", "total_active_file"};

void apply_group(const std::string& folder, const group_files& files, memory_state& memory)
{
    const auto limit = read_number(folder + "/" + files.limit);
    if (!limit || *limit >= memory.total) return;
    memory.total = *limit;
    // Cached files count as used, but give way when a program needs the memory.
    const uint64_t usage = read_number(folder + "/" + files.usage).value_or(0);
    const std::string numbers = folder + "/memory.stat";
    const uint64_t cached = read_field(numbers, files.cached) + read_field(numbers, files.cached_often);
    const uint64_t used = usage - std::min(usage, cached);
    memory.available = std::min(memory.available, *limit - std::min(*limit, used));
}

} // namespace

memory_state read_physical_memory(const std::string& root)
{
    memory_state memory;
    memory.total = read_field(root + "/proc/meminfo", "MemTotal:") * 1024;
    memory.available = read_field(root + "/proc/meminfo", "MemAvailable:") * 1024;

    // Lines "0::/group" and "9:cpu,memory:/group". Every group above ours limits us too.
    std::ifstream groups(root + "/proc/self/cgroup");
    for (std::string line; std::getline(groups, line);) {
        const std::size_t first = line.find(':'), second = line.find(':', first + 1);
        if (second == line.npos) continue;
        const std::string controllers = "," + line.substr(first + 1, second - first - 1) + ",";
        if (controllers != ",," && controllers.find(",memory,") == controllers.npos) continue;
        const group_files& files = controllers == ",," ? unified : legacy;
        std::string group = line.substr(second + 1);
        while (true) {
            while (!group.empty() && group.back() == '/')
                group.pop_back();
            apply_group(root + files.folder + group, files, memory);
            if (group.empty()) break;
            group.resize(group.rfind('/') == group.npos ? 0 : group.rfind('/'));
        }
    }
    return memory;
}

memory_state physical_memory()
{
    return read_physical_memory("");
}

memory_state address_space()
{
    rlimit limit;
    if (getrlimit(RLIMIT_AS, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY) return {};
    const uint64_t pages = read_number("/proc/self/statm").value_or(0);
    const uint64_t used = pages * static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
    return {limit.rlim_cur, limit.rlim_cur - std::min<uint64_t>(limit.rlim_cur, used)};
}

} // namespace platform
