#pragma once

#include <cstddef>
#include <cstdint>
#include <ctime>
#include <string>

namespace platform {

// Memory that programs may use: the machine's, or the control group's where that is less.
struct memory_state {
    std::uint64_t total = 0;
    std::uint64_t available = 0;
};
memory_state physical_memory();
// The process's own limit on address space and what is left of it; total 0 when there is no limit.
memory_state address_space();

// Processors that this process may use.
int processor_count();

// Steady time since some moment in the past.
std::int64_t clock_ns();
inline std::int64_t clock_ms()
{
    return clock_ns() / 1000000;
}
void sleep_ms(std::int64_t milliseconds);
// The date and time of the user's clock.
std::tm local_time();

// Fresh pages, all zero, aligned to 4096 bytes; null when there is no memory.
void* map_pages(std::size_t bytes);
void unmap_pages(void* pages, std::size_t bytes);
// Pages come when somebody writes to them, for several threads at once; but for one after the other where
// the system itself writes, as in reading a file. So make them before, from this thread. Bytes stay as they
// are.
void make_pages(void* block, std::size_t bytes);
// Hands freed heap memory back to the system.
void trim_heap();

// English text for an error number, without a line end.
std::string error_text(int error);

// Called once at the start of a program, before threads exist: a closed pipe or a file that may not grow is
// an error, not the end, and what ends the program removes the files that it is writing.
void prepare_process();
// The first time that the system asks this process to end (Ctrl-C, kill, the end of the session), a byte can
// be read from the descriptor that this returns; the second time ends it at once. -1 on failure.
int watch_for_termination();
// For programs that must not be ended in the middle of their work: each time calls this on a thread of its
// own, and nothing else happens. Called once, before threads exist.
void call_on_termination(void (*handler)());

// True when this process may change what belongs to the whole machine.
bool is_administrator();
// Numbers are read and written with a point. Call it again after a toolkit has adopted the user's locale.
void use_point_in_numbers();

} // namespace platform
