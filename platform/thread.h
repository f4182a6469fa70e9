#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace platform {

// A thread that is either joined or detached before this object goes.
class thread
{
  public:
    // Returns an error number; `entry` isn't called then. 0 bytes of stack are the system's usual amount.
    int start(void (*entry)(void*), void* argument, std::size_t stack_bytes = 0);
    void join();
    void detach();

  private:
    unsigned long handle_ = 0;
};

// Sleeps while the word holds `expected`: until wake_all() on it, or for `milliseconds` when they aren't
// negative. It may also return for no reason, so look at the word again.
void wait_on(const std::atomic<std::uint32_t>& word, std::uint32_t expected, int milliseconds = -1);
// Watches the word for some microseconds without giving up the processor, and tells whether it has changed:
// sleeping and being woken takes longer than most loops over pixels.
bool watch_briefly(const std::atomic<std::uint32_t>& word, std::uint32_t expected);
// Only the address counts: nothing is read from it, and the word may be gone already.
void wake_all(const std::atomic<std::uint32_t>* word);

// What follows is about the calling thread.

// As debuggers and process lists show it; they cut it after 15 bytes.
void name_thread(const char* name);
// The number by which they know it.
unsigned thread_id();

// Most users may lower a thread's priority but never raise it again.
enum class thread_priority { normal, below_normal, idle };
void lower_thread_priority(thread_priority priority);

void run_on_processors(const std::vector<int>& processors);

// The processors that this process may use, one list for each memory node that has any.
std::vector<std::vector<int>> processors_by_memory_node();

} // namespace platform
