#pragma once

#include <string>

namespace platform {

// This machine's IPv4 address as others see it, such as "192.168.1.20"; "localhost" when it has none.
std::string local_ipv4_address();

} // namespace platform
