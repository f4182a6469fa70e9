#pragma once

#include "player/image/color.h"

#include <optional>
#include <string>

// The system's clipboard. What it doesn't hold comes back as nothing. For the interface's thread.

std::optional<std::u16string> clipboard_get_text();
std::optional<double> clipboard_get_number();
std::optional<lib::color> clipboard_get_color(); // three numbers with blanks between them, opaque

// Each replaces all that it held.
void clipboard_put_text(const std::u16string& text);
void clipboard_put_color(lib::color color);
