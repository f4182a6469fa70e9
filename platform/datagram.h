#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

// Datagrams between programs on this machine.

// Sends one to a port of the local host and waits until the receiver has taken it, since it may want to know
// whose program sent it, and that shows only while the sender lives. Returns an errno: ECONNREFUSED when
// nobody listens, ETIMEDOUT when the receiver didn't read for `patience` milliseconds.
int send_local_datagram(std::uint16_t port, std::string_view bytes, int patience);

// Whether the socket at this port of the local host belongs to the user of this process.
bool is_own_datagram_port(std::uint16_t port);

} // namespace platform
