#include "player/export/script_text.h"

#include <cstdarg>
#include <cstdio>

void script_printf(std::string& out, const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    std::va_list again;
    va_copy(again, values);
    const auto size = static_cast<std::size_t>(std::vsnprintf(nullptr, 0, format, again));
    va_end(again);
    const std::size_t old = out.size();
    out.resize(old + size + 1);
    std::vsnprintf(out.data() + old, size + 1, format, values);
    va_end(values);
    out.pop_back();
}

std::string escape_characters(std::string_view text, std::string_view special)
{
    std::string escaped;
    for (const char c : text) {
        if (special.find(c) != special.npos) escaped += '\\';
        escaped += c;
    }
    return escaped;
}

std::string to_crlf(std::string_view text)
{
    std::string result;
    result.reserve(text.size() + text.size() / 16);
    for (const char c : text) {
        if (c == '\n' && !result.ends_with('\r')) result += '\r';
        result += c;
    }
    return result;
}
