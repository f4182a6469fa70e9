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
#include <filesystem>

namespace platform {

namespace {

std::string name_of(const std::string& path)
{
    return path.substr(path.rfind('/') + 1);
}

std::string read_start(const std::string& path)
{
    file source;
    char text[16384];
    std::int64_t size = 0;
    if (source.open(path, open_mode::read) != 0 || source.read(text, sizeof text, size) != 0) return {};
    return {text, static_cast<std::size_t>(size)};
}

// Without the version: "python3.11".
bool is_interpreter(const std::string& program)
{
    constexpr std::string_view known[] = {"bash", "busybox", "dash", "fish", "ksh",   "lua",  "node", "perl",
                                          "php",  "python",  "ruby", "sh",   "tclsh", "wish", "zsh"};
    const std::string name = name_of(program);
    return std::ranges::find(known, name.substr(0, name.find_last_not_of("0123456789.") + 1)) !=
           std::end(known);
}

// The first word behind the options. Any program may be named as an interpreter in a script's first line; the
// system calls the process by the script then.
std::string script_of(int id, const std::string& program)
{
    constexpr std::size_t longest_process_name = 15;
    const std::string folder = "/proc/" + std::to_string(id);
    std::string words = read_start(folder + "/cmdline");
    do {
        words.erase(0, std::min(words.find('\0'), words.size() - 1) + 1);
        if (words.empty() || words.starts_with(std::string_view("-c", 3))) return {};
    } while (words.starts_with('-'));
    const std::string script = words.c_str();
    const bool is_called_so =
        read_start(folder + "/comm") == name_of(script).substr(0, longest_process_name) + '\n';
    if (!is_called_so && !is_interpreter(program)) return {};
    const std::string path = script.starts_with('/') ? script : folder + "/cwd/" + script;
    const auto info = examine(path);
    std::error_code ignored;
    return info && info->regular ? std::filesystem::canonical(path, ignored).string() : std::string();
}

bool ends_soon(const file& program, const std::function<void()>& meanwhile)
{
    constexpr int patience = 3000, pause = 50; // milliseconds
    for (int waited = 0; waited < patience; waited += pause) {
        pollfd ended = {program.descriptor(), POLLIN, 0};
        if (poll(&ended, 1, pause) > 0) return true;
        if (meanwhile) meanwhile();
    }
    return false;
}

} // namespace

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
        if (path.empty() || !shares_files(id)) continue;
        std::string script = script_of(id, path);
        programs.push_back({id, std::move(path), std::move(script)});
    }
    std::ranges::sort(programs, {}, &running_program::id);
    return programs;
}

bool end_program(const running_program& program, const std::function<void()>& meanwhile)
{
    if (program.id == getpid()) return false;
    // The number may belong to another program by now.
    const file watched(pidfd_open(program.id));
    if (!watched.is_open()) return errno == ESRCH;
    if (program_path(program.id) != program.path) return true;
    for (const int signal : {SIGTERM, SIGKILL}) {
        if (pidfd_send_signal(watched.descriptor(), signal) != 0) return errno == ESRCH;
        if (ends_soon(watched, meanwhile)) return true;
    }
    return false;
}

} // namespace platform
