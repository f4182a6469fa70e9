#pragma once

#include <string>
#include <vector>

namespace platform {

enum class port_protocol { tcp, udp };

// The firewall that guards this machine, ufw or firewalld. Operations return an error number.
class firewall
{
  public:
    // False when none is switched on, or when this user may not change it.
    bool connect();

    // To everybody. `is_ours` is false for a port that was open already, unless the rule that opens it bears
    // this name. EPERM when a rule forbids the port.
    int open_port(int port, port_protocol protocol, const std::string& name, bool& is_ours);
    // Leaves a rule that bears none of these names: it is somebody else's by now.
    int close_port(int port, port_protocol protocol, const std::vector<std::string>& names);

  private:
    enum class kind { none, ufw, firewalld } kind_ = kind::none;
};

} // namespace platform
