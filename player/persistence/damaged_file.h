#pragma once

#include <string>

// For a catch block: whether a file that couldn't be read is damaged. Else its disk is at fault, and nothing
// may take the place of what it holds.
bool is_damaged_file();

// Keeps a damaged file under another name, since a new one will take its place: a newer version of the
// program, or a patient user, may still get something out of it. Throws when that fails.
void keep_damaged_file(const std::string& path);
