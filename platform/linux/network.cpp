#include "platform/network.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {

namespace {

// What messages to far networks would be sent from; none is sent. Of several networks (containers, tunnels, a
// second card) that is the one where others are. False without a way there.
bool find_address_for_far_networks(sockaddr_in& address)
{
    const int way = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (way < 0) return false;
    address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(9);
    address.sin_addr.s_addr = htonl(0xCB007101); // 203.0.113.1, which is nobody's
    socklen_t size = sizeof address;
    auto* const any = reinterpret_cast<sockaddr*>(&address);
    const bool found = connect(way, any, size) == 0 && getsockname(way, any, &size) == 0;
    close(way);
    return found;
}

// That of the first network that works: one of containers is up also while none runs.
bool find_address_of_a_network(sockaddr_in& address)
{
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0) return false;
    const ifaddrs* one = all;
    while (one && (!(one->ifa_flags & IFF_RUNNING) || (one->ifa_flags & IFF_LOOPBACK) || !one->ifa_addr ||
                   one->ifa_addr->sa_family != AF_INET))
        one = one->ifa_next;
    if (one) address = *reinterpret_cast<const sockaddr_in*>(one->ifa_addr);
    freeifaddrs(all);
    return one != nullptr;
}

} // namespace

std::string local_ipv4_address()
{
    sockaddr_in address{};
    char text[INET_ADDRSTRLEN];
    const bool found = find_address_for_far_networks(address) || find_address_of_a_network(address);
    return found && inet_ntop(AF_INET, &address.sin_addr, text, sizeof text) ? text : "localhost";
}

} // namespace platform
