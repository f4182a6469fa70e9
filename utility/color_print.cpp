/*
 * Prints text whose escape sequences choose colours. tutils_cprint() works on a copy and passes it
 * through terminalText() if colours are wanted and the console shows them, else through
 * remove_sequences(). Sequences that aren't in the table are dropped in either case.
 */
#include "utility/color_print.h"

#include "platform/console.h"
#include "utility/string_builder.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <string>

namespace {

constexpr char escape = 27;
constexpr std::size_t longest_sequence = 63;

// What a sequence of our texts means to a terminal: [0;34m is cyan, not blue. The background stays.
struct Color {
    std::string_view sequence;
    std::string_view terminal;
};
constexpr Color colors[] = {
    {"\33[0;31m", "\33[31m"}, {"\33[0;32m", "\33[32m"}, {"\33[0;33m", "\33[33m"}, {"\33[0;34m", "\33[36m"},
    {"\33[1;34m", "\33[96m"}, {"\33[0;35m", "\33[35m"}, {"\33[0m", "\33[39m"},
};

void remove_sequences(std::string& text)
{
    std::size_t begin = 0;
    while ((begin = text.find(escape, begin)) != text.npos) {
        // Without an m the sequence has no end, and the rest of the text goes with it. begin stays
        // where it is, so a sequence that follows directly is found next.
        const std::size_t end = text.find('m', begin);
        text.erase(begin, end == text.npos ? end : end + 1 - begin);
    }
}

} // namespace

void tutils_cprint(bool colour, char* text)
{
    if (!text || !*text) return;
    std::string output = text;
    if (colour && platform::console_has_colors()) {
        output = TUtils::terminalText(output);
    } else {
        remove_sequences(output);
        // Removal never lengthens the text, so it fits in the caller's memory. The + 1 takes the
        // NUL along.
        if (!colour) std::copy_n(output.c_str(), output.size() + 1, text);
    }
    std::fwrite(output.data(), 1, output.size(), stdout);
    std::fflush(stdout);
}

namespace TUtils {

std::string terminalText(std::string_view text)
{
    std::string output;
    bool colored = false;
    for (;;) {
        const std::size_t begin = text.find(escape);
        output += text.substr(0, begin);
        if (begin == text.npos) break;
        text.remove_prefix(begin);
        // A new escape character begins the sequence anew.
        const std::size_t end = std::min(text.find_first_of("m\33", 1), text.size());
        // end doesn't count the m: 62 characters before it make a sequence of 63, the longest one
        // let through. Beyond that the message replaces the rest of the text.
        if (end >= longest_sequence) {
            output += "tutils_cprint: Incorrect ESC length!\n";
            break;
        }
        // A short sequence that the text ends in is dropped.
        if (end == text.size()) break;
        // A sequence cut off by a new escape character ends before it, so the next round starts at
        // that character.
        const std::size_t length = text[end] == 'm' ? end + 1 : end;
        const auto* color = std::find_if(std::begin(colors), std::end(colors), [&](const Color& c) {
            return c.sequence == text.substr(0, length);
        });
        if (color != std::end(colors)) {
            output += color->terminal;
            colored = true;
        }
        text.remove_prefix(length);
    }
    // Puts the default text colour back, or the last colour would carry over into later output.
    return colored ? output + "\33[39m" : output;
}

bool getConsoleSize(int* columns, int* rows)
{
    return platform::console_size(*columns, *rows);
}

} // namespace TUtils
