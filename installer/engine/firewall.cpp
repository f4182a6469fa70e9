#include "platform/firewall.h"
#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"
#include "installer/records/action_log.h"
#include "installer/system/errors.h"
#include "utility/split_text.h"

#include <cstdlib>

// Ports that a product opens in the machine's firewall.

using platform::port_protocol;

namespace {

class FirewallOperations
{
  public:
    FirewallOperations()
    {
        if (!firewall_.connect()) throw NonFatalError("Firewall service stopped/unaccessible!");
    }

    // False for a port that somebody else has opened already.
    bool addPort(int port, port_protocol protocol, const std::string& name)
    {
        bool isOurs = false;
        if (const int error = firewall_.open_port(port, protocol, name, isOurs))
            throw GenericError("Adding the port %d failed! Error(%d)", port, error);
        return isOurs;
    }
    void removePort(int port, port_protocol protocol, const std::string& name)
    {
        // With a rule for each protocol their names differ.
        const char* suffix = protocol == port_protocol::tcp ? " TCP" : " UDP";
        if (const int error = firewall_.close_port(port, protocol, {name, name + suffix}))
            throw GenericError("Removing port %d! Error (%d)", port, error);
    }

  private:
    platform::firewall firewall_;
};

template <typename Action>
FirewallResult perform(PConsole* log, Action action)
{
    try {
        FirewallOperations operations;
        action(operations);
        return FirewallResult::done;
    } catch (const NonFatalError& error) {
        PConsole::print(log, "WARNING: (Firewall Port) %s", error.what());
        return FirewallResult::unreachable;
    } catch (const GenericError& error) {
        PConsole::print(log, "ERROR: (Firewall Port) %s", error.what());
        return FirewallResult::failed;
    }
}

FirewallResult refuseApplication(PConsole* log, const char* program)
{
    PConsole::print(log,
                    "WARNING: (Firewall App) This system's firewall has no rules for single programs, only "
                    "for ports: %s",
                    program);
    return FirewallResult::unreachable;
}

} // namespace

FirewallResult Installer::addFirewallApplication(const char* program, const char*)
{
    return refuseApplication(log_, program);
}

FirewallResult Installer::removeFirewallApplication(const char* program)
{
    return refuseApplication(log_, program);
}

FirewallResult Installer::addFirewallPort(const FirewallPort& port, TUtils::StringBuilder* undo)
{
    const std::string name(port.name.view());
    const bool hasBoth = port.protocols == (firewallTcp | firewallUdp);
    return perform(log_, [&](FirewallOperations& operations) {
        if (port.protocols == 0) throw GenericError("Invalid firewall protocol or none specified!");
        if (breaksActionLog(name)) throw GenericError("There is a tab or a line break in the rule's name");
        const bool ownsTcp =
            (port.protocols & firewallTcp) &&
            operations.addPort(port.port, port_protocol::tcp, hasBoth ? name + " TCP" : name);
        bool ownsUdp = false;
        try {
            ownsUdp = (port.protocols & firewallUdp) &&
                      operations.addPort(port.port, port_protocol::udp, hasBoth ? name + " UDP" : name);
        } catch (const GenericError&) {
            if (ownsTcp) operations.removePort(port.port, port_protocol::tcp, name);
            throw;
        }
        if (!undo || (!ownsTcp && !ownsUdp)) return;
        undo->appendFormat("PORT\t%d\t%s\t%s", port.port,
                           ownsTcp && ownsUdp ? "TCP;UDP"
                           : ownsTcp          ? "TCP"
                                              : "UDP",
                           name.c_str());
    });
}

// The port, its protocols and the rule's name.
FirewallResult Installer::removeFirewallPort(const char* undo)
{
    const auto [port, rest] = splitRecord(undo);
    const auto [protocols, nameText] = splitRecord(rest);
    const std::string name(nameText);
    return perform(log_, [&](FirewallOperations& operations) {
        if (name.empty()) throw GenericError("Invalid firewall port action log entry: \"%s\"", undo);
        const int number = std::atoi(std::string(port).c_str());
        TUtils::CharStringArray words;
        TUtils::splitString(std::string(protocols).c_str(), ';', words);
        for (const TUtils::CharString& protocol : words) {
            if (protocol.view() == "TCP" || protocol.view() == "UDP")
                operations.removePort(
                    number, protocol.view() == "TCP" ? port_protocol::tcp : port_protocol::udp, name);
            else
                PConsole::print(log_, "WARNING: Malformed action log entry for firewall port: \"%s\"",
                                std::string(protocols).c_str());
        }
    });
}

bool Installer::undoFirewallEntry(const char* undo, InstallerUI* ui)
{
    const auto [kind, rest] = splitRecord(undo);
    const std::string subject(rest);
    const bool isPort = kind == "PORT";
    if (!isPort && kind != "APP") return false;
    const FirewallResult result =
        isPort ? removeFirewallPort(subject.c_str()) : removeFirewallApplication(subject.c_str());
    std::string text = result == FirewallResult::done ? "Removed " : "FAILED to remove ";
    text += (isPort ? "port from firewall: " : "application from firewall: ") + subject;
    if (result == FirewallResult::unreachable)
        text = "Firewall: Service is NOT switched on and no exceptions can be removed!";
    if (ui) ui->appendLogText(text.c_str(), false);
    return result != FirewallResult::failed;
}
