#pragma once

#include <string>

// The checkout, for tests that run its scripts, such as the makers of sample files.
std::string source_dir();
