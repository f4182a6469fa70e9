#pragma once

#include <exception>
#include <locale>
#include <sstream>
#include <string>

namespace lib {

class from_string_failed : public std::exception
{
  public:
    const char* what() const noexcept override { return "from_string_failed"; }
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
