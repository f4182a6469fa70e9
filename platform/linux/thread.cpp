#include "platform/thread.h"

#include "platform/system.h"

#include <linux/futex.h>
#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <ctime>
#include <memory>
#include <new>
#include <string>

namespace platform {

namespace {

struct entry_call {
    void (*entry)(void*);
    void* argument;
};

void* enter(void* argument)
{
    const std::unique_ptr<entry_call> call(static_cast<entry_call*>(argument));
    call->entry(call->argument);
    return nullptr;
}

// Room for more processors than the kernel can be built for.
struct processor_set {
    cpu_set_t bits[8] = {};
    bool has(int processor) const { return CPU_ISSET_S(processor, sizeof bits, bits); }
    void add(int processor) { CPU_SET_S(processor, sizeof bits, bits); }
};
constexpr int most_processors = 8 * CPU_SETSIZE;

// "0-3,8-11", as the kernel lists processors and memory nodes; empty when there is no such file.
std::vector<int> read_number_list(const std::string& path)
{
    std::vector<int> numbers;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "re"), std::fclose);
    int first = 0;
    while (file && std::fscanf(file.get(), "%d", &first) == 1) {
        int last = first;
        int separator = std::fgetc(file.get());
        if (separator == '-') {
            if (std::fscanf(file.get(), "%d", &last) != 1) break;
            separator = std::fgetc(file.get());
        }
        for (int n = std::max(first, 0); n <= std::min(last, most_processors - 1); ++n) {
            numbers.push_back(n);
        }
        if (separator != ',') break;
    }
    return numbers;
}

} // namespace

int thread::start(void (*entry)(void*), void* argument, std::size_t stack_bytes)
{
    static_assert(sizeof(pthread_t) == sizeof handle_);
    std::unique_ptr<entry_call> call(new (std::nothrow) entry_call{entry, argument});
    if (!call) return ENOMEM;
    pthread_attr_t attributes;
    if (const int error = pthread_attr_init(&attributes)) return error;
    if (stack_bytes) {
        pthread_attr_setstacksize(&attributes, std::max(stack_bytes, std::size_t{PTHREAD_STACK_MIN}));
    }
    const int error = pthread_create(&handle_, &attributes, enter, call.get());
    if (!error) call.release(); // the thread has it
    pthread_attr_destroy(&attributes);
    return error;
}

void thread::join()
{
    pthread_join(handle_, nullptr);
}

void thread::detach()
{
    pthread_detach(handle_);
}

void wait_on(const std::atomic<std::uint32_t>& word, std::uint32_t expected, int milliseconds)
{
    static_assert(sizeof word == 4 && std::atomic<std::uint32_t>::is_always_lock_free);
    timespec limit = {milliseconds / 1000, milliseconds % 1000 * 1000000L};
    syscall(SYS_futex, &word, FUTEX_WAIT_PRIVATE, expected, milliseconds < 0 ? nullptr : &limit, nullptr, 0);
}

bool watch_briefly(const std::atomic<std::uint32_t>& word, std::uint32_t expected)
{
    static const int looks = processor_count() > 1 ? 1000 : 0; // alone, the other thread couldn't change it
    for (int i = 0; i < looks; ++i) {
        if (word.load(std::memory_order_acquire) != expected) return true;
        __builtin_ia32_pause();
    }
    return false;
}

void wake_all(const std::atomic<std::uint32_t>* word)
{
    syscall(SYS_futex, word, FUTEX_WAKE_PRIVATE, INT_MAX, nullptr, nullptr, 0);
}

void name_thread(const char* name)
{
    char shown[16];
    std::snprintf(shown, sizeof shown, "%s", name);
    pthread_setname_np(pthread_self(), shown);
}

unsigned thread_id()
{
    return static_cast<unsigned>(gettid());
}

void lower_thread_priority(thread_priority priority)
{
    constexpr int niceness[] = {0, 5, 19};
    // On Linux this is about the one thread, in spite of the name.
    setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), niceness[static_cast<int>(priority)]);
}

void run_on_processors(const std::vector<int>& processors)
{
    processor_set wanted;
    for (const int p : processors) {
        wanted.add(p);
    }
    sched_setaffinity(0, sizeof wanted.bits, wanted.bits);
}

std::vector<std::vector<int>> processors_by_memory_node()
{
    std::vector<std::vector<int>> nodes;
    processor_set allowed;
    // The main thread's set: the calling one may have been placed already.
    if (sched_getaffinity(getpid(), sizeof allowed.bits, allowed.bits) != 0) return nodes;
    const std::string folder = "/sys/devices/system/node/";
    for (const int node : read_number_list(folder + "online")) {
        auto processors = read_number_list(folder + "node" + std::to_string(node) + "/cpulist");
        std::erase_if(processors, [&](int p) { return !allowed.has(p); });
        if (!processors.empty()) nodes.push_back(std::move(processors));
    }
    return nodes;
}

} // namespace platform
