#include "platform/tcp.h"

#include "platform/system.h"

#include <algorithm>
#include <cerrno>
#include <netinet/in.h>
#include <poll.h>
#include <sys/sendfile.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {

namespace {

// False when `end` comes first.
bool wait_for(int socket, short what, std::int64_t end)
{
    for (;;) {
        const std::int64_t left = std::clamp<std::int64_t>(end - clock_ms(), 0, 60'000);
        pollfd state{socket, what, 0};
        const int ready = poll(&state, 1, static_cast<int>(left));
        if (ready > 0) return true; // errors, too: the next call tells them
        if (ready < 0 && errno != EINTR) return false;
        if (clock_ms() >= end) return false;
    }
}

bool may_wait(ssize_t result)
{
    return result < 0 && (errno == EAGAIN || errno == EINTR);
}

// Calls send(bytes done so far) until all have left.
template <class Send>
bool send_all(int socket, std::int64_t size, int patience, Send send)
{
    std::int64_t done = 0;
    while (done < size) {
        const ssize_t sent = send(done);
        if (sent > 0)
            done += sent;
        else if (!may_wait(sent) || !wait_for(socket, POLLOUT, clock_ms() + patience))
            return false;
    }
    return true;
}

} // namespace

tcp_connection::~tcp_connection()
{
    if (socket_ >= 0) ::close(socket_);
}

std::size_t tcp_connection::receive(void* buffer, std::size_t size, std::int64_t end)
{
    ssize_t count;
    do {
        if (clock_ms() >= end || !wait_for(socket_, POLLIN, end)) return 0;
        count = recv(socket_, buffer, size, 0);
    } while (may_wait(count));
    return count > 0 ? static_cast<std::size_t>(count) : 0;
}

bool tcp_connection::send(const void* bytes, std::size_t size, int patience)
{
    const char* const from = static_cast<const char*>(bytes);
    return send_all(socket_, static_cast<std::int64_t>(size), patience, [&](std::int64_t done) {
        return ::send(socket_, from + done, size - static_cast<std::size_t>(done), MSG_NOSIGNAL);
    });
}

bool tcp_connection::send_file(const file& from, std::int64_t size, int patience)
{
    return send_all(socket_, size, patience, [&](std::int64_t done) {
        // A piece at a time, so that a slow connection shows its progress.
        const auto piece = static_cast<std::size_t>(std::min<std::int64_t>(size - done, 1 << 20));
        return sendfile(socket_, from.descriptor(), nullptr, piece);
    });
}

void tcp_connection::finish(int patience)
{
    shutdown(socket_, SHUT_WR);
    const std::int64_t end = clock_ms() + patience;
    char ignored[16384];
    while (receive(ignored, sizeof ignored, end) > 0) {
    }
}

void tcp_connection::shut_down()
{
    shutdown(socket_, SHUT_RDWR);
}

int tcp_listener::open(std::uint16_t port)
{
    close();
    socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, IPPROTO_TCP);
    if (socket_ < 0) return errno;
    // Otherwise the port stays taken for a minute after the last connection.
    const int on = 1;
    setsockopt(socket_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_ANY);
    if (bind(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
        listen(socket_, SOMAXCONN) == 0)
        return 0;
    const int error = errno;
    close();
    return error;
}

int tcp_listener::close()
{
    const int socket = std::exchange(socket_, -1);
    return socket < 0 || ::close(socket) == 0 ? 0 : errno;
}

bool tcp_listener::has_waiting() const
{
    pollfd state{socket_, POLLIN, 0};
    return socket_ >= 0 && poll(&state, 1, 0) > 0;
}

tcp_connection tcp_listener::accept()
{
    return tcp_connection(accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
}

} // namespace platform
