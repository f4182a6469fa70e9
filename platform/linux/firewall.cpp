#include "platform/firewall.h"

#include "platform/environment.h"
#include "platform/process.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <optional>
#include <sstream>
#include <string_view>
#include <vector>

namespace platform {

namespace {

// The program's exit status and what it printed. Not every user has the folder of such programs in the PATH.
std::optional<int> run(std::vector<std::string> words, std::string* output = nullptr)
{
    program_settings settings{.environment = changed_environment(),
                              .input = no_stream,
                              .output = new_pipe,
                              .error_output = no_stream};
    settings.environment->emplace_back("LC_ALL=C");
    std::erase_if(*settings.environment, [](const std::string& variable) {
        return variable.starts_with("LC_ALL=") && variable != "LC_ALL=C";
    });
    process usual, other;
    const bool is_found = usual.start(words, settings) == 0;
    process& program = is_found ? usual : other;
    words[0] = "/usr/sbin/" + words[0];
    if (!is_found && program.start(words, settings) != 0) return {};
    char block[4096];
    for (std::int64_t got = 0; program.output().read(block, sizeof block, got) == 0 && got > 0;)
        if (output) output->append(block, static_cast<std::size_t>(got));
    return program.wait();
}

int result_of(std::optional<int> status)
{
    return !status ? ENOENT : *status == 0 ? 0 : EIO;
}

std::string text_of(int port, port_protocol protocol)
{
    return std::to_string(port) + (protocol == port_protocol::tcp ? "/tcp" : "/udp");
}

// "22", "22/tcp", "80,443/tcp" or "6000:6007/udp".
bool covers(std::string_view ports, int port, port_protocol protocol)
{
    if (const std::size_t slash = ports.find('/'); slash != ports.npos) {
        if (ports.substr(slash) != (protocol == port_protocol::tcp ? "/tcp" : "/udp")) return false;
        ports = ports.substr(0, slash);
    }
    while (!ports.empty()) {
        const std::string_view range = ports.substr(0, ports.find(','));
        ports.remove_prefix(std::min(range.size() + 1, ports.size()));
        int first = 0;
        const char* end = range.data() + range.size();
        const auto [next, error] = std::from_chars(range.data(), end, first);
        if (error != std::errc()) return false;
        int last = first;
        if (next != end && (*next != ':' || std::from_chars(next + 1, end, last).ptr != end)) return false;
        if (first <= port && port <= last) return true;
    }
    return false;
}

struct ufw_rule {
    bool allows = false;
    std::string name;
};

// Those that hold for this port and for everybody. A line reads
// "22/tcp (OpenSSH)    ALLOW IN    Anywhere    # its name".
std::vector<ufw_rule> find_ufw_rules(const std::string& rules, int port, port_protocol protocol)
{
    std::vector<ufw_rule> found;
    std::istringstream lines(rules);
    for (std::string line; std::getline(lines, line);) {
        const std::size_t comment = line.find(" # ");
        std::istringstream words(line.substr(0, comment));
        std::string ports, action, from;
        words >> ports >> action;
        while (action.starts_with('(') && words >> action) {
        }
        words >> from;
        if (from == "IN") words >> from;
        const bool allows = action == "ALLOW" || action == "LIMIT";
        if (from != "Anywhere" || (!allows && action != "DENY" && action != "REJECT") ||
            !covers(ports, port, protocol))
            continue;
        found.push_back({allows, comment == line.npos ? "" : line.substr(comment + 3)});
    }
    return found;
}

// ufw refuses these characters.
std::string ufw_name(std::string name)
{
    std::ranges::replace_if(
        name, [](char c) { return c == '\'' || static_cast<unsigned char>(c) < ' '; }, ' ');
    return name;
}

} // namespace

bool firewall::connect()
{
    std::string status;
    kind_ = kind::none;
    if (run({"ufw", "status"}, &status) == 0 && status.find("Status: active") != status.npos)
        kind_ = kind::ufw;
    else if (run({"firewall-cmd", "--state"}) == 0)
        kind_ = kind::firewalld;
    return kind_ != kind::none;
}

int firewall::open_port(int port, port_protocol protocol, const std::string& name, bool& is_ours)
{
    is_ours = false;
    if (port < 1 || port > 65535) return EINVAL;
    const std::string text = text_of(port, protocol);
    if (kind_ == kind::ufw) {
        std::string rules;
        if (const int error = result_of(run({"ufw", "status", "verbose"}, &rules))) return error;
        const std::string known = ufw_name(name);
        if (const auto found = find_ufw_rules(rules, port, protocol); !found.empty()) {
            is_ours = found[0].allows && found[0].name == known; // the first one counts
            return found[0].allows ? 0 : EPERM;
        }
        const int error = result_of(run({"ufw", "allow", text, "comment", known}));
        is_ours = error == 0;
        return error;
    }
    if (kind_ == kind::none) return ENOENT;
    // Its ports have no names. What a service has opened stays open when this rule goes.
    if (run({"firewall-cmd", "--permanent", "--query-port=" + text}) == 0) return 0;
    int error = result_of(run({"firewall-cmd", "--permanent", "--add-port=" + text}));
    if (error != 0) return error;
    error = result_of(run({"firewall-cmd", "--add-port=" + text}));
    if (error != 0) run({"firewall-cmd", "--permanent", "--remove-port=" + text});
    is_ours = error == 0;
    return error;
}

int firewall::close_port(int port, port_protocol protocol, const std::vector<std::string>& names)
{
    const std::string text = text_of(port, protocol);
    if (kind_ == kind::ufw) {
        std::string rules;
        if (const int error = result_of(run({"ufw", "status", "verbose"}, &rules))) return error;
        const auto found = find_ufw_rules(rules, port, protocol);
        const bool is_ours = std::ranges::any_of(names, [&](const std::string& name) {
            return std::ranges::count(found, ufw_name(name), &ufw_rule::name) > 0;
        });
        return is_ours ? result_of(run({"ufw", "delete", "allow", text})) : 0;
    }
    if (kind_ == kind::none) return ENOENT;
    const int now = result_of(run({"firewall-cmd", "--remove-port=" + text}));
    const int later = result_of(run({"firewall-cmd", "--permanent", "--remove-port=" + text}));
    return later != 0 ? later : now;
}

} // namespace platform
