#include "player/shell/shell_command.h"

#include "platform/process.h"

int run_shell_command(const std::string& command, const std::vector<std::string>& arguments)
{
    // The shell runs scripts of every kind. It reads none of these words, so a file's name is only a name.
    std::vector<std::string> words = {"/bin/sh", "-c", "exec \"$0\" \"$@\"", command};
    words.insert(words.end(), arguments.begin(), arguments.end());
    return platform::start_detached(words);
}
