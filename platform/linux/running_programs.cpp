#include "platform/running_programs.h"

#include "platform/directory.h"
#include "platform/file.h"
#include "platform/linux/pidfd.h"
#include "platform/path.h"

#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>

namespace platform {

std::vector<running_program> running_programs()
{
    std::vector<directory_entry> entries;
    read_directory("/proc", entries);
    // What containers call /opt/a isn't ours.
    const auto root = examine("/");
    const auto shares_files = [&](int id) {
        const auto other = examine("/proc/" + std::to_string(id) + "/root/");
        return root && other && other->identity == root->identity;
    };
    std::vector<running_program> programs;
    for (const directory_entry& entry : entries) {
        int id = 0;
        std::from_chars(entry.name.data(), entry.name.data() + entry.name.size(), id);
        if (id == 0) continue;
        std::string path = program_path(id);
        if (!path.empty() && shares_files(id)) programs.push_back({id, std::move(path)});
    }
    std::ranges::sort(programs, {}, &running_program::id);
    return programs;
}

bool end_program(const running_program& program)
{
    constexpr int patience = 3000; // milliseconds
    if (program.id == getpid()) return false;
    // The number may belong to another program by now.
    const file watched(pidfd_open(program.id, 0));
    if (!watched.is_open()) return errno == ESRCH;
    if (program_path(program.id) != program.path) return true;
    for (const int signal : {SIGTERM, SIGKILL}) {
        if (pidfd_send_signal(watched.descriptor(), signal, nullptr, 0) != 0) return errno == ESRCH;
        pollfd ended = {watched.descriptor(), POLLIN, 0};
        int result;
        do {
            result = poll(&ended, 1, patience);
        } while (result < 0 && errno == EINTR);
        if (result > 0) return true;
    }
    return false;
}

} // namespace platform
