#pragma once

#include <string>

// Where a folder that somebody has typed lies: "~" is the home, and what lacks the first slash begins at the
// current folder. Nothing stays nothing.
std::string completedFolder(std::string folder);
