#pragma once

#include "installer/payload/archive_writer.h"

#include <string>
#include <vector>

struct PreparedProgram {
    std::string bytes;
    ArchiveProgram original;
};

// The installer at this path, as a program that looks for its payload at its own end. A rule such as
// "auto;quiet=1 => backup=0" implies options when one of those before the arrow is given, or always when none
// stands there.
PreparedProgram prepareProgram(const std::string& path, const std::vector<std::string>& rules);
