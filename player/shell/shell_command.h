#pragma once

#include <string>
#include <vector>

// Runs what a user has set up to follow on something, such as a saved layer, and doesn't wait for it. The
// command is a program's name or path. Returns an error number when it can't be started.
int run_shell_command(const std::string& command, const std::vector<std::string>& arguments);
