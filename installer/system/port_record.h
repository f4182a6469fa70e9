#pragma once

#include <optional>
#include <string>
#include <string_view>

// A port of the firewall in the action log: the protocols that the product has opened, and those that were
// open already and that it needs as well.
//
//   PORT <tab> 80 <tab> TCP <tab> the rule's name
//   WROTE <tab> time <tab> open <tab> UDP
struct PortRecord {
    static std::optional<PortRecord> read(std::string_view record);
    std::string text() const;
    // Whoever found the port open under its own rule's name has "opened" it, too.
    bool needsOneOf(const std::string& protocols) const;

    std::string port, opened, name, found; // protocols are TCP, UDP or TCP;UDP
};
