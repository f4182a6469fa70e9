#include "installer/markup/readable_text.h"

#include "utility/wide_converter.h"

char16_t fromWindows1252(unsigned char byte)
{
    static constexpr char16_t from0x80[] = {
        0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
        0x2039, 0x0152, 0,      0x017D, 0,      0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
        0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178,
    };
    return byte >= 0x80 && byte < 0xA0 ? from0x80[byte - 0x80] : byte;
}

namespace {

// Terminals obey these, and windows show boxes.
bool isControl(const char* c, int length)
{
    const auto first = static_cast<unsigned char>(c[0]);
    if (length == 2) return first == 0xC2 && static_cast<unsigned char>(c[1]) < 0xA0;
    return length == 1 && (first < ' ' || first == 127) && first != '\t' && first != '\n' && first != '\r';
}

} // namespace

std::string readableText(std::string_view file)
{
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    const std::string text(file.substr(0, file.find('\0')));
    std::string readable;
    readable.reserve(text.size());
    const char* c = text.c_str();
    if (text.starts_with(byteOrderMark)) c += byteOrderMark.size();
    while (*c) {
        const int length = TUtils::utf8SequenceLength(c);
        if (isControl(c, length)) {
            c += length;
        } else if (length > 0) {
            readable.append(c, static_cast<std::size_t>(length));
            c += length;
        } else {
            const char16_t character[] = {fromWindows1252(static_cast<unsigned char>(*c++)), 0};
            if (character[0]) readable += TUtils::WideConverter::fromWide(character).utf8();
        }
    }
    return readable;
}
