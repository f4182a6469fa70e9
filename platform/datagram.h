#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

// Datagrams between programs on this machine.

// Sends one to a port of the local host and waits until the receiver has taken it, since it may want to know
// whose program sent it, and that shows only while the sender lives. A receiver that answers, with anything,
// saves it from waiting for what others have sent. Returns an errno: ECONNREFUSED when no program of this
// user listens, ETIMEDOUT when the receiver didn't read for `patience` milliseconds.
int send_local_datagram(std::uint16_t port, std::string_view bytes, int patience);

// Whether the next datagram of a socket comes from a program of this user that still has the port it was sent
// from, and has it alone. The datagram stays in the queue: its sender waits until it is taken, and can be
// asked for. Sockets that are connected to this one are always heard, others only if no stranger has sent
// anything for a minute.
bool is_next_datagram_own(int socket);

} // namespace platform
