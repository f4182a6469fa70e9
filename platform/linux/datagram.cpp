#include "platform/datagram.h"

#include "platform/system.h"

#include <arpa/inet.h>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <netinet/in.h>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {

namespace {

// The sockets at a port.
struct port_state {
    bool used = false;
    bool own = true;          // none of them belongs to another user
    unsigned long unread = 0; // bytes
};

// Whether a socket that the system lists with this address gets what is sent to `wanted`: it has that one, or
// none.
bool serves(const char* listed, in_addr_t wanted)
{
    char ipv4[9];
    std::snprintf(ipv4, sizeof ipv4, "%08X", static_cast<unsigned>(wanted));
    return std::strspn(listed, "0") == std::strlen(listed) || listed == std::string_view(ipv4) ||
           listed == "0000000000000000FFFF0000" + std::string(ipv4);
}

// Looks at those that serve an address, or at all of them.
port_state look_at_port(std::uint16_t port, const in_addr_t* address = nullptr)
{
    port_state state;
    for (const char* const table : {"/proc/net/udp", "/proc/net/udp6"}) {
        std::FILE* const file = std::fopen(table, "re");
        if (!file) continue;
        char line[512];
        while (std::fgets(line, sizeof line, file)) {
            char listed[33];
            unsigned at = 0, user = 0;
            unsigned long unread = 0;
            // sl local_address rem_address st tx_queue:rx_queue tr:tm->when retrnsmt uid
            if (std::sscanf(line, " %*u: %32[0-9A-F]:%x %*s %*x %*x:%lx %*x:%*x %*x %u", listed, &at, &unread,
                            &user) != 4 ||
                at != port || (address && !serves(listed, *address)))
                continue;
            state.used = true;
            state.own = state.own && user == getuid();
            state.unread += unread;
        }
        std::fclose(file);
    }
    return state;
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

// An error of the network reaches a connected socket shortly after the datagram has left.
int pending_error(int socket)
{
    int error = 0;
    socklen_t size = sizeof error;
    return getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size) == 0 ? error : errno;
}

int send_and_wait(int socket, std::uint16_t port, std::string_view bytes, int patience)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    if (connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) return errno;
    if (send(socket, bytes.data(), bytes.size(), 0) < 0) return errno;

    const std::int64_t last = clock_ms() + patience;
    for (;;) {
        if (const int error = pending_error(socket)) return error;
        if (look_at_port(port).unread == 0) break;
        if (clock_ms() > last) return ETIMEDOUT;
        sleep_ms(2);
    }
    return 0;
}

} // namespace

int send_local_datagram(std::uint16_t port, std::string_view bytes, int patience)
{
    if (!is_own_datagram_port(port)) return ECONNREFUSED;
    const int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (socket < 0) return errno;
    const int error = send_and_wait(socket, port, bytes, patience);
    close(socket);
    return error;
}

bool is_next_datagram_own(int socket)
{
    sockaddr_in sender{};
    socklen_t size = sizeof sender;
    char byte = 0;
    const ssize_t got =
        recvfrom(socket, &byte, 1, MSG_PEEK | MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&sender), &size);
    if (got < 0 || sender.sin_family != AF_INET) return false;

    // The system's list isn't made in one moment: a stranger whose sockets come and go can be missing in one
    // of them.
    for (int look = 0; look < 16; ++look) {
        const port_state state = look_at_port(ntohs(sender.sin_port), &sender.sin_addr.s_addr);
        if (!state.used || !state.own || can_be_shared(sender)) return false;
    }
    return true;
}

bool is_own_datagram_port(std::uint16_t port)
{
    const port_state state = look_at_port(port);
    return state.used && state.own;
}

} // namespace platform
