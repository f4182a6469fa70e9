#include "platform/open_document.h"

#include "platform/caller.h"
#include "platform/environment.h"
#include "platform/path.h"

#include <unistd.h>

#include <cerrno>

namespace platform {

namespace {

// With the user's own folders and session in place of root's.
std::vector<std::string> environment_of(const caller& user)
{
    std::vector<std::string> variables;
    for (const std::string& variable : changed_environment()) {
        const std::string_view name = std::string_view(variable).substr(0, variable.find('='));
        const bool is_own = name == "HOME" || name == "USER" || name == "LOGNAME" || name == "MAIL" ||
                            name == "DBUS_SESSION_BUS_ADDRESS" || name == "XDG_RUNTIME_DIR" ||
                            (name.starts_with("XDG_") && name.ends_with("_HOME"));
        if (!is_own) variables.push_back(variable);
    }
    const std::string runtime = "/run/user/" + std::to_string(user.id);
    for (const std::string& variable :
         {"HOME=" + user.home, "USER=" + user.name, "LOGNAME=" + user.name, "XDG_RUNTIME_DIR=" + runtime,
          "DBUS_SESSION_BUS_ADDRESS=unix:path=" + runtime + "/bus"})
        variables.push_back(variable);
    return variables;
}

} // namespace

int open_document(process& opener, std::string_view target)
{
    // The opener would take a file "-x" for an option.
    const std::string file = native_path(target);
    const bool is_file = access(file.c_str(), F_OK) == 0;
    std::vector<std::string> words = {"xdg-open", is_file ? absolute_path(file) : std::string(target)};
    program_settings settings = {.folder = {},
                                 .input = no_stream,
                                 .output = no_stream,
                                 .error_output = no_stream,
                                 .own_session = true};
    if (geteuid() == 0) {
        const auto user = find_caller();
        if (!user) return EPERM;
        words.insert(words.begin(),
                     {"setpriv", "--reuid=" + std::to_string(user->id),
                      "--regid=" + std::to_string(user->group), "--init-groups", "--inh-caps=-all", "--"});
        settings.environment = environment_of(*user);
    }
    return opener.start(words, settings);
}

} // namespace platform
