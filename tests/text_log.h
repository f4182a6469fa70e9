#pragma once

#include "utility/console.h"

#include <string>

// A log that a test can read.
struct TextLog : PConsole {
    bool has(std::string_view words) const { return text.find(words) != std::string::npos; }
    void write(const char* bytes, int length) override
    {
        text.append(bytes, static_cast<std::size_t>(length));
    }
    std::string text;
};
