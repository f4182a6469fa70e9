#pragma once

#include "player/base/streams.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A lookup table's file, line by line. Comments and empty lines are left out, and so are line ends.
class table_lines
{
  public:
    explicit table_lines(const std::string& path) : file_(path, "rb"), buffer_(65536) {}

    // False at the end. The line holds until the next call.
    bool next(std::string_view& line);
    std::string_view required();                             // throws io::eof_error instead
    const std::string& first_line() const { return first_; } // of the file, comment or not

  private:
    bool read();

    io::file file_;
    std::vector<char> buffer_;
    std::string_view rest_; // of the buffer
    std::string line_;
    std::string first_;
    bool begun_ = false;
};

// Takes the next word off the front of a line; empty at its end.
std::string_view take_word(std::string_view& line);
// Numbers have a point whatever the language is. False, and `value` worth nothing, when there isn't one.
bool take_number(std::string_view& line, double& value);
bool take_number(std::string_view& line, int& value); // the nearest int when it is too large for one
// How many of the numbers there are, from the line's beginning on.
std::size_t take_numbers(std::string_view line, std::span<double> values);
