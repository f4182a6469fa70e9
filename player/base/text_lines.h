#pragma once

#include <string>
#include <vector>

// The lines of a file that needn't be there, without their ends. What was read before a failure counts.
std::vector<std::string> read_text_lines(const std::string& path);
