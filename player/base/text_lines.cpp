#include "player/base/text_lines.h"

#include "player/base/streams.h"
#include "player/base/text.h"

std::vector<std::string> read_text_lines(const std::string& path)
{
    std::string text;
    try {
        io::file file(path, "rb");
        io::read_rest(file, text);
    } catch (const io::exception&) {
    }
    remove_byte_order_mark(text);
    std::vector<std::string> lines = split_at_char(text, '\n');
    for (std::string& line : lines)
        if (line.ends_with('\r')) line.pop_back();
    return lines;
}
