#include "platform/datagram.h"

#include "platform/system.h"

#include <arpa/inet.h>
#include <cerrno>
#include <cstdio>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {

namespace {

// All sockets at a port, whichever of this machine's addresses each of them has.
struct port_state {
    bool used = false;
    bool own = true;          // none of them belongs to another user
    unsigned long unread = 0; // bytes
};

port_state look_at_port(std::uint16_t port)
{
    port_state state;
    for (const char* const table : {"/proc/net/udp", "/proc/net/udp6"}) {
        std::FILE* const file = std::fopen(table, "re");
        if (!file) continue;
        char line[512];
        while (std::fgets(line, sizeof line, file)) {
            unsigned at = 0, user = 0;
            unsigned long unread = 0;
            // sl local_address rem_address st tx_queue:rx_queue tr:tm->when retrnsmt uid
            if (std::sscanf(line, " %*u: %*[0-9A-Fa-f]:%x %*s %*x %*x:%lx %*x:%*x %*x %u", &at, &unread,
                            &user) != 3 ||
                at != port)
                continue;
            state.used = true;
            state.own = state.own && user == getuid();
            state.unread += unread;
        }
        std::fclose(file);
    }
    return state;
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

std::uint16_t next_datagram_sender(int socket)
{
    sockaddr_in address{};
    socklen_t size = sizeof address;
    char byte = 0;
    const ssize_t got =
        recvfrom(socket, &byte, 1, MSG_PEEK | MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&address), &size);
    return got < 0 || address.sin_family != AF_INET ? std::uint16_t{0} : ntohs(address.sin_port);
}

bool is_own_datagram_port(std::uint16_t port)
{
    const port_state state = look_at_port(port);
    return state.used && state.own;
}

} // namespace platform
