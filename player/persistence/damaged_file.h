#pragma once

#include <exception>
#include <string>

// How a file was when it was read. Of an unreadable one the disk is at fault: what it holds may be whole, and
// nothing may take its place.
enum class file_condition { whole, damaged, unreadable };
file_condition condition_told_by(const std::exception& error);

// Keeps a damaged file under another name, since a new one will take its place: a newer version of the
// program, or a patient user, may still get something out of it. Throws when that fails.
void keep_damaged_file(const std::string& path);
