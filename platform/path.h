#pragma once

#include <string>
#include <string_view>

namespace platform {

// The one place that turns a path as users and files write it into what a system call takes.
//
// A path that exists as it stands is returned unchanged, so a name that really holds a backslash still opens.
// Otherwise '\' becomes '/', and a drive letter becomes its configured folder (the environment variable
// ZANTOR_DRIVE_C and so on; without one the letter is dropped). Hand the result to every library that
// opens a file by name.
std::string native_path(std::string_view path);

constexpr bool is_separator(char c)
{
    return c == '/' || c == '\\';
}

// True for "C:", "C:\..." and paths that begin with two separators: they keep '\' when something is added.
bool is_windows_path(std::string_view path);

// The path from its root on, without "." and "..". No links are followed, and nothing needs to exist. A
// Windows path stays one.
std::string absolute_path(std::string_view path);

// The path of a folder without links on the way, by which two names of it are the same. Links that root
// doesn't follow, and what isn't there, stay as they are written.
std::string real_folder(std::string_view path);
// True for two names of one file, as links or mounts lead to its folder. Nothing needs to be there.
bool is_same_place(std::string_view a, std::string_view b);

std::string current_directory();
// While one of these lives, the whole program has another current directory. One that can't be entered, or
// has no name, changes nothing.
class other_directory
{
  public:
    explicit other_directory(const std::string& path);
    ~other_directory();
    other_directory(const other_directory&) = delete;
    other_directory& operator=(const other_directory&) = delete;

  private:
    int own_ = -1;
};
// The file of a running program, this one for 0. It keeps its name after the file was deleted. Empty when
// there is no such process, or it isn't ours to look into.
std::string program_path(int process = 0);
std::string home_directory();
std::string own_home_directory();  // root's, also while it serves its caller (see caller.h)
std::string temporary_directory(); // for root one where nobody else can exchange its files

} // namespace platform
