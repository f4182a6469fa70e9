#pragma once

#include <string>
#include <string_view>
#include <vector>

// The one language in which the player is told what to do. A word that begins with "--" is a command or sets
// a field; any other word is a file to open.

// The first word is the program's name. Words after "--exit" are left alone.
void process_command_line(const std::vector<std::string>& words);
// What the last line has said of files that couldn't be opened. A double click has no console.
std::string take_file_faults();
// What one word begins, the next one may count on: nothing goes on in the background then.
bool is_command_line_running();

// A file that can't be read, or is being run already, is reported.
void run_command_file(const std::string& path);
// Words on several lines; a line that begins with "// " is a comment. The first word stands for the program's
// name.
void run_command_text(std::string_view text);

// What a word that names a file or a shared picture means as a layer's source, wherever the player runs
// later.
std::string media_path(const std::string& word);

bool is_composition_file_name(std::string_view path);
bool is_command_file_name(std::string_view path);
// Whether a text says of itself that it's made of commands.
bool is_command_text(std::string_view text);

std::string join_command_lines(std::string_view text);
// %NAME% becomes the variable's value and %% a percent sign. Unknown names stay.
std::string expand_environment_variables(const std::string& word);
// A sequence's name as another viewer writes it, "shot.#.exr" or "shot.@@@.exr", with a '#' for each digit.
std::string convert_fcheck_pattern(std::string_view path);
