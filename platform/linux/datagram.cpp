#include "platform/datagram.h"

#include "platform/system.h"

#include <arpa/inet.h>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <netinet/in.h>
#include <poll.h>
#include <random>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {

namespace {

constexpr std::int64_t calm_time = 60'000;

struct listed_socket {
    char address[33], peer[33]; // hexadecimal, as the system prints them
    unsigned port, peer_port;
    unsigned long unread; // bytes
    unsigned user;
    unsigned long lost; // datagrams for which there was no room
};

template <class Look>
void look_at_sockets(std::uint16_t port, Look look)
{
    for (const char* const table : {"/proc/net/udp", "/proc/net/udp6"}) {
        std::FILE* const file = std::fopen(table, "re");
        if (!file) continue;
        char line[512];
        listed_socket at{};
        while (std::fgets(line, sizeof line, file)) {
            // sl local_address rem_address st tx_queue:rx_queue tr:tm->when retrnsmt uid timeout inode ref
            // pointer drops
            if (std::sscanf(
                    line,
                    " %*u: %32[0-9A-F]:%x %32[0-9A-F]:%x %*x %*x:%lx %*x:%*x %*x %u %*d %*u %*d %*s %lu",
                    at.address, &at.port, at.peer, &at.peer_port, &at.unread, &at.user, &at.lost) == 7 &&
                at.port == port)
                look(at);
        }
        std::fclose(file);
    }
}

bool is_any(const char* listed)
{
    return std::strspn(listed, "0") == std::strlen(listed);
}

bool is_same(const char* listed, const sockaddr_in& address)
{
    char ipv4[9];
    std::snprintf(ipv4, sizeof ipv4, "%08X", static_cast<unsigned>(address.sin_addr.s_addr));
    return listed == std::string_view(ipv4) || listed == "0000000000000000FFFF0000" + std::string(ipv4);
}

// Whose sockets at a port are.
struct port_users {
    bool used = false;
    bool own = true; // none of them belongs to another user
};

// Those that can have sent something from one address to another.
struct senders : port_users {
    bool tied = true; // they send nowhere else
};

senders look_for_senders(const sockaddr_in& from, const sockaddr_in& to)
{
    senders found;
    look_at_sockets(ntohs(from.sin_port), [&](const listed_socket& at) {
        if (!is_any(at.address) && !is_same(at.address, from)) return;
        const bool tied = is_same(at.peer, to) && at.peer_port == ntohs(to.sin_port);
        found.used = true;
        found.own = found.own && at.user == getuid() && (tied || is_any(at.peer));
        found.tied = found.tied && tied;
    });
    return found;
}

struct port_queue {
    unsigned long unread = 0, lost = 0;
};

port_queue look_at_queue(std::uint16_t port)
{
    port_queue queue;
    look_at_sockets(port, [&](const listed_socket& at) {
        queue.unread += at.unread;
        queue.lost += at.lost;
    });
    return queue;
}

// Whether another socket could get this address and port, too, as those of several users can that all allow
// it.
bool can_be_shared(const sockaddr_in& address)
{
    const int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (socket < 0) return true;
    const int yes = 1;
    const bool refused = setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes) == 0 &&
                         bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 &&
                         errno == EADDRINUSE;
    close(socket);
    return !refused;
}

// While words wait to be read, their sender's port may go from one user to another. Among 16 million
// addresses nobody has sent from this one before.
void take_unused_address(int socket)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK + 1 + std::random_device()() % 0xfffff0);
    static_cast<void>(bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address));
}

// The receiver's answer comes, or an error of the network; EAGAIN when neither does for some milliseconds.
int wait_for_answer(int socket, int patience)
{
    pollfd answer{.fd = socket, .events = POLLIN, .revents = 0};
    char byte = 0;
    return poll(&answer, 1, patience) >= 0 && recv(socket, &byte, 1, MSG_DONTWAIT) >= 0 ? 0 : errno;
}

int send_and_wait(int socket, std::uint16_t port, std::string_view bytes, int patience)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    if (connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) return errno;

    const std::int64_t last = clock_ms() + patience;
    for (;;) {
        const unsigned long lost = look_at_queue(port).lost;
        if (send(socket, bytes.data(), bytes.size(), 0) < 0) return errno;
        port_queue queue;
        do {
            const int error = wait_for_answer(socket, 2);
            if (error != EAGAIN) return error;
            if (clock_ms() > last) return ETIMEDOUT;
            queue = look_at_queue(port);
        } while (queue.unread != 0);
        // Somebody who sends without a pause may have left no room for ours. Not every receiver answers.
        if (queue.lost == lost) return 0;
        const int error = wait_for_answer(socket, 300);
        if (error != EAGAIN) return error;
    }
}

// Whether the port is in use, and by nobody but the user of this process. A machine has many addresses, and
// another user may hold the same port at one of them.
bool is_own_datagram_port(std::uint16_t port)
{
    port_users users;
    look_at_sockets(port, [&](const listed_socket& at) {
        users.used = true;
        users.own = users.own && at.user == getuid();
    });
    return users.used && users.own;
}

} // namespace

int send_local_datagram(std::uint16_t port, std::string_view bytes, int patience)
{
    if (!is_own_datagram_port(port)) return ECONNREFUSED;
    const int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (socket < 0) return errno;
    take_unused_address(socket);
    const int error = send_and_wait(socket, port, bytes, patience);
    close(socket);
    return error;
}

bool is_next_datagram_own(int socket)
{
    sockaddr_in sender{}, receiver{};
    socklen_t size = sizeof sender, own_size = sizeof receiver;
    char byte = 0;
    const ssize_t got =
        recvfrom(socket, &byte, 1, MSG_PEEK | MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&sender), &size);
    if (got < 0 || sender.sin_family != AF_INET ||
        getsockname(socket, reinterpret_cast<sockaddr*>(&receiver), &own_size) != 0)
        return false;

    static std::int64_t last_stranger = -calm_time;
    // The system's list isn't made in one moment: a stranger whose sockets come and go can be missing in one
    // of them.
    for (int look = 0; look < 16; ++look) {
        // The quick question first: strangers may send faster than the list can be read.
        const senders found = can_be_shared(sender) ? senders() : look_for_senders(sender, receiver);
        if (!found.used || !found.own) {
            last_stranger = clock_ms();
            return false;
        }
        if (found.tied) return true;
    }
    // Any other socket of this user may have got the port after a stranger had sent from it.
    return clock_ms() - last_stranger > calm_time;
}

} // namespace platform
