#include "platform/console_input.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <termios.h>
#include <unistd.h>

#include <cerrno>

namespace platform {

namespace {

// Keys come one by one and stay unseen, until this ends.
class hidden_keys
{
  public:
    hidden_keys()
    {
        if (tcgetattr(STDIN_FILENO, &before_) != 0) return;
        termios hidden = before_;
        hidden.c_lflag &= ~static_cast<tcflag_t>(ECHO | ICANON);
        changed_ = tcsetattr(STDIN_FILENO, TCSADRAIN, &hidden) == 0;
    }
    ~hidden_keys()
    {
        if (changed_) tcsetattr(STDIN_FILENO, TCSADRAIN, &before_);
    }
    hidden_keys(const hidden_keys&) = delete;
    hidden_keys& operator=(const hidden_keys&) = delete;

  private:
    termios before_{};
    bool changed_ = false;
};

void remove_last_character(std::string& text)
{
    while (!text.empty()) {
        const auto byte = static_cast<unsigned char>(text.back());
        text.pop_back();
        if ((byte & 0xc0) != 0x80) break; // the first byte of one in UTF-8
    }
}

} // namespace

console_input::console_input() : cancelled_(eventfd(0, EFD_CLOEXEC)) {}

console_input::~console_input()
{
    if (cancelled_ >= 0) close(cancelled_);
}

void console_input::cancel()
{
    eventfd_write(cancelled_, 1);
}

console_input::outcome console_input::next(char& c)
{
    while (position_ == typed_.size()) {
        pollfd sources[] = {{cancelled_, POLLIN, 0}, {STDIN_FILENO, POLLIN, 0}};
        if (poll(sources, 2, -1) < 0) {
            if (errno == EINTR) continue;
            return outcome::end;
        }
        if (sources[0].revents != 0) return outcome::cancelled;
        char buffer[4096];
        const ssize_t got = read(STDIN_FILENO, buffer, sizeof buffer);
        if (got < 0 && errno == EINTR) continue;
        if (got <= 0) return outcome::end;
        typed_.assign(buffer, static_cast<std::size_t>(got));
        position_ = 0;
    }
    c = typed_[position_++];
    return outcome::line;
}

console_input::outcome console_input::read_line(std::string& line)
{
    line.clear();
    for (char c;;) {
        const outcome result = next(c);
        if (result == outcome::end && !line.empty()) return outcome::line;
        if (result != outcome::line || c == '\n') return result;
        line += c;
    }
}

console_input::outcome console_input::read_hidden(std::string& line)
{
    constexpr char ctrl_c = 3, ctrl_d = 4, backspace = 8, ctrl_z = 26, escape = 27, del = 127;
    const hidden_keys hidden;
    line.clear();
    for (char c;;) {
        const outcome result = next(c);
        if (result == outcome::end && !line.empty()) return outcome::line;
        if (result != outcome::line) return result;
        if (c == '\n' || c == '\r' || c == ctrl_c || c == ctrl_z || c == escape) return result;
        if (c == ctrl_d) return line.empty() ? outcome::end : outcome::line;
        if (c == backspace || c == del)
            remove_last_character(line);
        else
            line += c;
    }
}

} // namespace platform
