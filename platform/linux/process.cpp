#include "platform/process.h"

#include "platform/environment.h"
#include "platform/linux/pidfd.h"
#include "platform/path.h"
#include "platform/system.h"
#include "platform/thread.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <fstream>

namespace platform {

namespace {

bool is_program(const std::string& path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) && access(path.c_str(), X_OK) == 0;
}

// The program's full path, since it may start in another folder. PATH is read here because the system would
// look at the process's own environment, which doesn't know of overrides.
std::string find_program(const std::string& word)
{
    const std::string native = native_path(word);
    const auto full = [](const std::string& path) {
        return path.starts_with('/') ? path : current_directory() + '/' + path;
    };
    if (native.find('/') != native.npos) return full(native);

    const std::string folders = get_environment("PATH").value_or("/usr/local/bin:/usr/bin:/bin");
    for (std::size_t begin = 0; begin <= folders.size();) {
        const std::size_t end = std::min(folders.find(':', begin), folders.size());
        const std::string folder = folders.substr(begin, end - begin);
        const std::string path = full(folder.empty() ? native : folder + '/' + native);
        if (is_program(path)) return path;
        begin = end + 1;
    }
    return {};
}

std::vector<char*> pointers(const std::vector<std::string>& texts)
{
    std::vector<char*> list;
    for (const std::string& text : texts)
        list.push_back(const_cast<char*>(text.c_str()));
    list.push_back(nullptr);
    return list;
}

// What the program does between its birth and its first instruction.
struct spawn_plan {
    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;

    spawn_plan()
    {
        posix_spawn_file_actions_init(&actions);
        posix_spawnattr_init(&attributes);
    }
    ~spawn_plan()
    {
        posix_spawn_file_actions_destroy(&actions);
        posix_spawnattr_destroy(&attributes);
    }

    // What prepare_process() ignores would stay ignored.
    void restore_signals(bool own_session)
    {
        sigset_t signals;
        sigemptyset(&signals);
        posix_spawnattr_setsigmask(&attributes, &signals);
        sigaddset(&signals, SIGPIPE);
        sigaddset(&signals, SIGXFSZ);
        posix_spawnattr_setsigdefault(&attributes, &signals);
        posix_spawnattr_setflags(&attributes,
                                 static_cast<short>(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF |
                                                    (own_session ? POSIX_SPAWN_SETSID : 0)));
    }
};

// Above the standard streams, so that setting up one of them can't overwrite the source of the next.
file duplicate(int descriptor)
{
    return file(fcntl(descriptor, F_DUPFD_CLOEXEC, 3));
}

int exit_status(const siginfo_t& info)
{
    return info.si_code == CLD_EXITED ? info.si_status : 128 + info.si_status;
}

// Waits for the program's end without reaping it; false when the time is over.
bool wait_for_end(int id, int milliseconds)
{
    siginfo_t info = {};
    if (milliseconds < 0) {
        while (waitid(P_PID, static_cast<id_t>(id), &info, WEXITED | WNOWAIT) != 0 && errno == EINTR) {
        }
        return true;
    }
    const file watched(pidfd_open(id));
    pollfd poll = {watched.descriptor(), POLLIN, 0};
    const std::int64_t end = clock_ms() + milliseconds;
    int ready;
    do {
        ready = ::poll(&poll, 1, static_cast<int>(std::max<std::int64_t>(end - clock_ms(), 0)));
    } while (ready < 0 && errno == EINTR);
    return ready > 0;
}

} // namespace

process::~process()
{
    if (id_ == 0 || wait(0)) return;
    thread reaper;
    const auto reap = [](void* id) {
        const auto number = static_cast<pid_t>(reinterpret_cast<std::intptr_t>(id));
        while (waitpid(number, nullptr, 0) < 0 && errno == EINTR) {
        }
    };
    if (reaper.start(reap, reinterpret_cast<void*>(std::intptr_t{id_}), 128 << 10) == 0) reaper.detach();
}

int process::start(const std::vector<std::string>& words, const program_settings& settings)
{
    if (id_ != 0) return EBUSY;
    const std::string program = words.empty() ? std::string() : find_program(words[0]);
    if (program.empty()) return ENOENT;

    spawn_plan plan;
    plan.restore_signals(settings.own_session);
    file theirs[3], ours[3];
    const int wanted[3] = {settings.input, settings.output, settings.error_output};
    for (int i = 0; i < 3; i++) {
        if (wanted[i] == our_stream) continue;
        if (wanted[i] == no_stream) {
            posix_spawn_file_actions_addopen(&plan.actions, i, "/dev/null", i == 0 ? O_RDONLY : O_WRONLY, 0);
            continue;
        }
        if (wanted[i] == new_pipe) {
            int ends[2];
            if (pipe2(ends, O_CLOEXEC) != 0) return errno;
            const file read_end(ends[0]), write_end(ends[1]);
            theirs[i] = duplicate(ends[i == 0 ? 0 : 1]);
            ours[i] = duplicate(ends[i == 0 ? 1 : 0]);
            if (!ours[i].is_open()) return EMFILE;
        } else {
            theirs[i] = duplicate(wanted[i]);
        }
        if (!theirs[i].is_open()) return errno;
        posix_spawn_file_actions_adddup2(&plan.actions, theirs[i].descriptor(), i);
    }
    posix_spawn_file_actions_addclosefrom_np(&plan.actions, 3);
    if (!settings.folder.empty())
        posix_spawn_file_actions_addchdir_np(&plan.actions, native_path(settings.folder).c_str());

    const std::vector<std::string> environment =
        settings.environment ? *settings.environment : changed_environment();
    const int error = posix_spawn(&id_, program.c_str(), &plan.actions, &plan.attributes,
                                  pointers(words).data(), pointers(environment).data());
    if (error != 0) {
        id_ = 0;
        return error;
    }
    std::move(ours, ours + 3, pipes_);
    return 0;
}

std::optional<int> process::wait(int milliseconds)
{
    {
        const std::lock_guard lock(mutex_);
        if (id_ == 0) return -1;
        if (status_) return status_;
    }
    if (!wait_for_end(id_, milliseconds)) return std::nullopt;
    const std::lock_guard lock(mutex_);
    siginfo_t info = {};
    if (!status_)
        status_ = waitid(P_PID, static_cast<id_t>(id_), &info, WEXITED) == 0 ? exit_status(info) : -1;
    return status_;
}

void process::end()
{
    const std::lock_guard lock(mutex_);
    if (id_ != 0 && !status_) kill(id_, SIGKILL);
}

int start_detached(const std::vector<std::string>& words, const std::string& folder)
{
    process program;
    return program.start(words, {.folder = folder,
                                 .input = no_stream,
                                 .output = no_stream,
                                 .error_output = no_stream,
                                 .own_session = true});
}

int go_on_as(const std::string& program)
{
    std::ifstream own("/proc/self/cmdline", std::ios::binary);
    std::vector<std::string> words;
    for (std::string word; std::getline(own, word, '\0');)
        words.push_back(word);
    std::vector<char*> pointers;
    for (std::string& word : words)
        pointers.push_back(word.data());
    pointers.push_back(nullptr);
    execv(program.c_str(), pointers.data());
    return errno;
}

} // namespace platform
