#pragma once

#include <string>

namespace platform {

// Result codes that the installer logs and returns: the same on every system, whatever errno's numbers are.
enum result_code {
    path_not_found = 3,
    access_denied = 5,
    invalid_handle = 6,
    general_failure = 31,
    module_not_found = 126,
    already_exists = 183,
    more_data = 234,
};

// The result code for one of errno's numbers; 0 for 0, general_failure for a number without a code of its
// own.
int code_of_error(int error);
// English text without a line end; empty for a code that has none.
std::string code_text(int code);

} // namespace platform
