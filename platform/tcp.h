#pragma once

#include "platform/file.h"

#include <cstddef>
#include <cstdint>
#include <utility>

namespace platform {

// TCP between machines. No program that this one starts inherits a socket.

// For one thread, but for shut_down().
class tcp_connection
{
  public:
    tcp_connection() = default;
    explicit tcp_connection(int socket) : socket_(socket) {}
    ~tcp_connection();
    tcp_connection(tcp_connection&& other) noexcept : socket_(std::exchange(other.socket_, -1)) {}
    tcp_connection& operator=(tcp_connection&& other) noexcept
    {
        std::swap(socket_, other.socket_);
        return *this;
    }
    explicit operator bool() const { return socket_ >= 0; }

    // Waits for bytes and returns how many came: 0 once the other side has said all, when clock_ms() reaches
    // `end`, and after any error.
    std::size_t receive(void* buffer, std::size_t size, std::int64_t end);
    // False after an error, and when the other side takes nothing for `patience` milliseconds.
    bool send(const void* bytes, std::size_t size, int patience);
    // The same for a file's next bytes, which don't pass through this program. False too when it has fewer.
    bool send_file(const file& from, std::int64_t size, int patience);
    // Closes the sending side, and reads on for a while until the other side closes, too: closing a
    // connection with input unread takes back what was sent before.
    void finish(int patience);
    // Ends all waiting above, whichever thread it's in.
    void shut_down();

  private:
    int socket_ = -1;
};

class tcp_listener
{
  public:
    tcp_listener() = default;
    ~tcp_listener() { close(); }
    tcp_listener(const tcp_listener&) = delete;
    tcp_listener& operator=(const tcp_listener&) = delete;

    // Takes connections at this port of all the machine's IPv4 addresses from now on. Returns an errno.
    int open(std::uint16_t port);
    int close();
    bool is_open() const { return socket_ >= 0; }

    // Readable while somebody waits.
    int descriptor() const { return socket_; }
    bool has_waiting() const;
    // Doesn't wait; empty when nobody is there.
    tcp_connection accept();

  private:
    int socket_ = -1;
};

} // namespace platform
