#pragma once

#include <csignal>
#include <string>

namespace platform {

// A file that nobody wants unless it's complete. When Ctrl-C, kill or the end of the session ends this
// process on the spot, it goes first.
class unfinished_file
{
  public:
    unfinished_file() = default;
    ~unfinished_file() { finish(); }
    unfinished_file(const unfinished_file&) = delete;
    unfinished_file& operator=(const unfinished_file&) = delete;

    // Lives from before a file is made until it has begun here, as nobody would remove it in between.
    class creation;

    void begin(int folder, const std::string& name); // the folder's descriptor stays open
    void finish();                                   // it's complete, or gone

  private:
    int place_ = -1;
};

class unfinished_file::creation
{
  public:
    creation();
    ~creation();
    creation(const creation&) = delete;
    creation& operator=(const creation&) = delete;

  private:
    sigset_t before_;
};

// Called once at the start of a program. Who handles those signals otherwise may do so later.
void remove_unfinished_files_at_termination();

} // namespace platform
