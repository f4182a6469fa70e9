#include "installer/ui/text_style.h"

#include "installer/description/vocabulary.h"
#include "utility/ascii.h"
#include "utility/integer_text.h"
#include "utility/split_text.h"

#include <algorithm>

using TUtils::sameIgnoringCase;

namespace {

void parseAlignment(std::string_view name, TextAlignment& alignment)
{
    constexpr std::string_view names[] = {"", "left", "right", "center", "justify"};
    const auto found = std::ranges::find_if(names, [&](auto known) { return sameIgnoringCase(known, name); });
    if (!name.empty() && found != std::end(names)) alignment = static_cast<TextAlignment>(found - names);
}

void parseFontSize(const char* text, int usual, int& size)
{
    const bool isSigned = *text == '+' || *text == '-';
    int number = 0;
    const bool isNumber = TUtils::parseInt32Strict(&number, text + (*text == '+'));
    if (!isNumber && !isSigned) return;
    size = std::clamp(isSigned ? usual + number : number, 0, 200);
}

} // namespace

TextStyleAttributes parseStyleAttributes(const char* details, int usualFontSize)
{
    TextStyleAttributes style;
    TUtils::StringPairArray entries;
    TUtils::splitPairs(details, entries, ";", '=');
    for (const TUtils::StringPair& entry : entries) {
        const std::string_view key = entry.first.view();
        const char* value = entry.second.isNull() ? "" : entry.second.c_str();
        const auto is = [&](Word name) { return sameIgnoringCase(key, name); };
        if (is("ZantorMarkdown")) style.isMarkdown = true;
        if (is("IgnoreQuiet")) style.ignoresQuiet = true;
        if (is("font-size")) parseFontSize(value, usualFontSize, style.fontSize);
        if (is("HAlign")) parseAlignment(value, style.hAlign);
        if (is("TAlign")) parseAlignment(value, style.tAlign);
    }
    return style;
}
