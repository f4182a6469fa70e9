#pragma once

#include "utility/char_string.h"

#include <string>

namespace TUtils {

// UTF-8 to UTF-16 and back. A byte that isn't valid UTF-8 becomes a code point from U+100000 to U+1000FF and
// comes back as the same byte, so every file name survives.
//
// Both return the number of units without the terminator. Without a destination they only count; with one
// they stop before a character that doesn't fit.
int utf8ToWide(const char* text, char16_t* destination, int count);
int wideToUtf8(const char16_t* text, char* destination, int count);

// Length of the valid sequence, 1 to 4, that begins the text; 0 when there is none.
int utf8SequenceLength(const char* text);

// One text in both forms, each made when it is first asked for. The text given at the start has to stay.
class WideConverter
{
  public:
    explicit WideConverter(const char* text) : utf8_(text) {}
    explicit WideConverter(const CharString& text) : utf8_(text.c_str()) {}
    static WideConverter fromWide(const char16_t* text) { return WideConverter(nullptr, text); }
    WideConverter(const WideConverter&) = delete;

    // Null when there is no text.
    const char16_t* wide();
    const char* utf8();
    // Cut to fit and terminated.
    void copyWide(char16_t* buffer, int count);
    void copyUtf8(char* buffer, int size);
    int wideLength(); // with the terminator
    CharString toCharString() { return utf8(); }

  private:
    WideConverter(const char* utf8, const char16_t* wide) : utf8_(utf8), wide_(wide) {}

    const char* utf8_ = nullptr;
    const char16_t* wide_ = nullptr;
    std::string ownedUtf8_;
    std::u16string ownedWide_;
};

} // namespace TUtils
