#pragma once

#include <string>

namespace platform {

// What the user types, line by line. Another thread may end a read that waits.
class console_input
{
  public:
    enum class outcome { line, end, cancelled };

    console_input();
    ~console_input();
    console_input(const console_input&) = delete;
    console_input& operator=(const console_input&) = delete;

    outcome read_line(std::string& line); // without its end
    // The terminal shows nothing of it. Escape and Ctrl-Z end it, too.
    outcome read_hidden(std::string& line);
    void cancel(); // from now on

  private:
    outcome next(char& c);

    int cancelled_; // can be read once it is so
    std::string typed_;
    std::size_t position_ = 0;
};

} // namespace platform
