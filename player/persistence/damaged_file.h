#pragma once

#include <string>

// Keeps a file that can't be read under another name, since a new one will take its place: a newer version of
// the program, or a patient user, may still get something out of it.
void keep_damaged_file(const std::string& path);
