#include "utility/wide_converter.h"

#include "utility/text_buffer.h"

#include <algorithm>

namespace TUtils {

namespace {

// A byte b that isn't part of valid UTF-8 travels as the code point escape + b.
constexpr char32_t escape = 0x100000;

bool is_escape(char32_t c)
{
    return c >= escape && c <= escape + 0xFF;
}

// Takes the next character off the text.
char32_t decode(const char*& text)
{
    static constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    const int length = utf8SequenceLength(text);
    const auto lead = static_cast<unsigned char>(*text);
    char32_t c = length <= 1 ? lead : lead & (0x7F >> length);
    for (int i = 1; i < length; ++i)
        c = c << 6 | (static_cast<unsigned char>(text[i]) & 0x3F);
    if (length == 0 || c < smallest[length] || c > 0x10FFFF || is_escape(c)) {
        // The rest of a bad sequence consists of bytes that can't begin one, so they follow one by one.
        ++text;
        return escape + lead;
    }
    text += length;
    return c;
}

bool is_high(char16_t unit)
{
    return unit >= 0xD800 && unit <= 0xDBFF;
}

bool is_low(char16_t unit)
{
    return unit >= 0xDC00 && unit <= 0xDFFF;
}

int encode(char32_t c, char* bytes)
{
    if (c < 0x80 || is_escape(c)) {
        bytes[0] = static_cast<char>(c);
        return 1;
    }
    const int length = c < 0x800 ? 2 : c < 0x10000 ? 3 : 4;
    for (int i = length - 1; i > 0; --i, c >>= 6)
        bytes[i] = static_cast<char>(0x80 | (c & 0x3F));
    bytes[0] = static_cast<char>((0xF00 >> length) | c);
    return length;
}

} // namespace

int utf8SequenceLength(const char* text)
{
    if (!text || !*text) return 0;
    const auto lead = static_cast<unsigned char>(*text);
    const int length = lead < 0x80                   ? 1
                       : lead >= 0xC0 && lead < 0xE0 ? 2
                       : lead >= 0xE0 && lead < 0xF0 ? 3
                       : lead >= 0xF0 && lead < 0xF8 ? 4
                                                     : 0;
    for (int i = 1; i < length; ++i)
        if ((static_cast<unsigned char>(text[i]) & 0xC0) != 0x80) return 0;
    return length;
}

int utf8ToWide(const char* text, char16_t* destination, int count)
{
    int done = 0;
    while (text && *text) {
        const char32_t c = decode(text);
        const int units = c > 0xFFFF ? 2 : 1;
        if (destination) {
            if (done + units >= count) break;
            if (units == 2) destination[done] = static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
            destination[done + units - 1] =
                static_cast<char16_t>(units == 2 ? 0xDC00 + ((c - 0x10000) & 0x3FF) : c);
        }
        done += units;
    }
    if (destination && count > 0) destination[done] = 0;
    return done;
}

int wideToUtf8(const char16_t* text, char* destination, int count)
{
    int done = 0;
    while (text && *text) {
        char32_t c = *text++;
        if (is_high(text[-1]) && is_low(*text)) c = (c - 0xD800) * 0x400 + (*text++ - 0xDC00U) + 0x10000;
        char bytes[4];
        const int length = encode(c, bytes);
        if (destination) {
            if (done + length >= count) break;
            std::copy_n(bytes, length, destination + done);
        }
        done += length;
    }
    if (destination && count > 0) destination[done] = '\0';
    return done;
}

const char16_t* WideConverter::wide()
{
    if (!wide_ && utf8_) {
        ownedWide_.resize(static_cast<std::size_t>(utf8ToWide(utf8_, nullptr, 0)));
        utf8ToWide(utf8_, ownedWide_.data(), static_cast<int>(ownedWide_.size()) + 1);
        wide_ = ownedWide_.c_str();
    }
    return wide_;
}

const char* WideConverter::utf8()
{
    if (!utf8_ && wide_) {
        ownedUtf8_.resize(static_cast<std::size_t>(wideToUtf8(wide_, nullptr, 0)));
        wideToUtf8(wide_, ownedUtf8_.data(), static_cast<int>(ownedUtf8_.size()) + 1);
        utf8_ = ownedUtf8_.c_str();
    }
    return utf8_;
}

void WideConverter::copyWide(char16_t* buffer, int count)
{
    if (!wide_) {
        utf8ToWide(utf8_, buffer, count);
    } else if (count > 0) {
        const std::size_t length = std::min<std::size_t>(std::u16string_view(wide_).size(), count - 1U);
        std::copy_n(wide_, length, buffer);
        buffer[length] = 0;
    }
}

void WideConverter::copyUtf8(char* buffer, int size)
{
    if (utf8_)
        copyStringN(buffer, utf8_, size);
    else
        wideToUtf8(wide_, buffer, size);
}

int WideConverter::wideLength()
{
    return wide() ? static_cast<int>(std::u16string_view(wide_).size()) + 1 : 0;
}

} // namespace TUtils
