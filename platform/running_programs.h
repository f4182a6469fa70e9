#pragma once

#include <functional>
#include <string>
#include <vector>

namespace platform {

struct running_program {
    int id = 0;
    std::string path;   // it keeps its name after the file was deleted
    std::string script; // the file that it carries out, if it is an interpreter
};

// Of all users, in the order of their numbers, as far as we may look into them.
std::vector<running_program> running_programs();

// Asks a program to end, and ends it when it hasn't done so after some seconds. False when it still runs.
// Never ends this one. `meanwhile` is called several times a second.
bool end_program(const running_program& program, const std::function<void()>& meanwhile = {});

} // namespace platform
