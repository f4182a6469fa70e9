#pragma once

#include "platform/file.h"

#include <mutex>
#include <optional>
#include <string>
#include <vector>

namespace platform {

// What a standard stream of a started program leads to; a file's descriptor() is right, too.
enum program_stream : int {
    our_stream = -1, // the one of this process
    no_stream = -2,  // empty to read, and swallows what is written
    new_pipe = -3    // process::input(), output() or error_output()
};

struct program_settings {
    std::string folder; // where it starts; ours when empty
    // Each NAME=value. Nothing else is in the program's environment; without a list it gets
    // changed_environment().
    std::optional<std::vector<std::string>> environment;
    int input = our_stream;
    int output = our_stream;
    int error_output = our_stream;
    bool own_session = false; // Ctrl-C and the end of our terminal don't reach it
};

// A program that this one has started. It holds no open file of ours beside its standard streams. One that
// still runs when this object goes is left alone and reaped when it ends.
class process
{
  public:
    process() = default;
    ~process();
    process(const process&) = delete;
    process& operator=(const process&) = delete;

    // The first word is the program, by its path or to be found in PATH; no shell looks at the others.
    // Returns an error number, that of a program which isn't there included. Only once for each object.
    int start(const std::vector<std::string>& words, const program_settings& settings = {});

    // Our ends of the pipes. Closing the input tells the program that nothing more comes. Writing to a
    // program that has ended is EPIPE, after prepare_process().
    file& input() { return pipes_[0]; }
    file& output() { return pipes_[1]; }
    file& error_output() { return pipes_[2]; }

    // The exit status, 128 and the signal's number for a program that was ended, or nothing while it still
    // runs after that time. Negative milliseconds wait for its end. -1 when none was started.
    std::optional<int> wait(int milliseconds = -1);
    // At once, without asking it. Another thread may call this while one waits, reads or writes.
    void end();

  private:
    std::mutex mutex_; // the number of a reaped program may belong to another one already
    int id_ = 0;
    std::optional<int> status_;
    file pipes_[3];
};

// Starts a program that goes on when this one ends, with nothing on its standard streams.
int start_detached(const std::vector<std::string>& words, const std::string& folder = {});

// Goes on as another program, started with the same words. Returns an error number when it can't.
int go_on_as(const std::string& program);

} // namespace platform
