#pragma once

#include "player/image/color.h"

#include <optional>
#include <string>
#include <vector>

// Values as users type and paste them.

// Nothing stands for 0, and what follows a blank isn't read. Numbers are finite.
std::optional<double> read_number(const std::u16string& text);
// Those of "1 / 0 / -1"; none if one of them can't be read.
std::vector<double> read_numbers(const std::u16string& text);
// Red, green and blue from 0 to 255 with blanks between them.
std::optional<lib::color> read_color(const std::u16string& text);

// `format` is one for a double as printf knows it, and never comes from outside.
std::u16string format_number(const char* format, double value);
std::u16string color_text(lib::color color); // without its alpha
