#pragma once

#include "player/base/command_messages.h"

#include <locale>
#include <sstream>
#include <string>

namespace lib {

class from_string_failed : public code_word
{
  public:
    const char* what() const noexcept override { return "from_string_failed"; }
    const char* sentence() const noexcept override
    {
        return "The file is damaged: it has something else where a number belongs";
    }
};

// A number as files hold it, or 0 and 1 for a bool, whatever the user's locale. Blanks around it are fine;
// anything else throws from_string_failed.
template <class T>
T from_string(const std::string& text)
{
    std::istringstream stream(text);
    stream.imbue(std::locale::classic());
    T value{};
    if (!(stream >> value) || !(stream >> std::ws).eof()) throw from_string_failed();
    return value;
}

} // namespace lib
