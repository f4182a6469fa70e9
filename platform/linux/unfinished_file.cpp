#include "platform/unfinished_file.h"

#include <unistd.h>

#include <array>
#include <atomic>
#include <climits>
#include <csignal>
#include <ctime>

namespace platform {

namespace {

// A signal's handler may neither lock nor allocate, and other threads go on meanwhile. Who takes a place out
// of its state is the only one to touch the name.
enum place_state { free_place, in_work, listed };
struct place {
    std::atomic<place_state> state = free_place;
    int folder;
    char name[NAME_MAX + 1];
};
std::array<place, 64> places; // more than files are written at once

constexpr int ending_signals[] = {SIGINT, SIGTERM, SIGHUP};
std::atomic<int> creations = 0;
std::atomic<bool> ending = false;

// Not for ever, as a disk may hang.
void wait_for_creations()
{
    const timespec moment{0, 1'000'000};
    for (int i = 0; creations > 0 && i < 1000; i++)
        nanosleep(&moment, nullptr);
}

void remove_files_and_end(int signal)
{
    ending = true;
    wait_for_creations();
    for (place& each : places) {
        place_state expected = listed;
        if (each.state.compare_exchange_strong(expected, in_work)) unlinkat(each.folder, each.name, 0);
    }
    std::signal(signal, SIG_DFL);
    std::raise(signal); // takes effect when this returns
}

} // namespace

// The handler waits for this, so it mustn't interrupt it.
unfinished_file::creation::creation()
{
    sigset_t signals;
    sigemptyset(&signals);
    for (const int signal : ending_signals)
        sigaddset(&signals, signal);
    pthread_sigmask(SIG_BLOCK, &signals, &before_);
    creations++;
    if (!ending) return;
    creations--;
    for (;;)
        pause(); // the process has ended in a moment
}

unfinished_file::creation::~creation()
{
    creations--;
    pthread_sigmask(SIG_SETMASK, &before_, nullptr);
}

void unfinished_file::begin(int folder, const std::string& name)
{
    finish();
    if (name.size() > NAME_MAX) return;
    for (std::size_t i = 0; i < places.size(); i++) {
        place_state expected = free_place;
        if (!places[i].state.compare_exchange_strong(expected, in_work)) continue;
        places[i].folder = folder;
        name.copy(places[i].name, name.size());
        places[i].name[name.size()] = 0;
        places[i].state = listed;
        place_ = static_cast<int>(i);
        return;
    }
}

void unfinished_file::finish()
{
    if (place_ < 0) return;
    place_state expected = listed;
    places[static_cast<std::size_t>(place_)].state.compare_exchange_strong(expected, free_place);
    place_ = -1;
}

void remove_unfinished_files_at_termination()
{
    for (const int signal : ending_signals) {
        struct sigaction action = {}, old = {};
        action.sa_handler = remove_files_and_end;
        // Whoever started us with nohup wants us to go on.
        sigaction(signal, nullptr, &old);
        if (old.sa_handler != SIG_IGN) sigaction(signal, &action, nullptr);
    }
}

} // namespace platform
