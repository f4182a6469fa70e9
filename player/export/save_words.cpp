#include "player/export/save_words.h"

#include "player/base/paths.h"
#include "player/base/text.h"
#include "utility/ascii.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>

namespace {

int quality_from_name(const std::string& word, const std::array<int, 5>& scale, int usual)
{
    static constexpr const char* names[] = {"lowest", "low", "normal", "high", "best"};
    const auto* const name = std::find(std::begin(names), std::end(names), word);
    if (name != std::end(names)) return scale[name - names];
    const long number = std::strtol(word.c_str(), nullptr, 10);
    return number >= 1 && number <= 100 ? static_cast<int>(number) : usual;
}

} // namespace

save_words parse_save_words(const std::string& argument)
{
    const std::size_t folder = path_directory(argument).size(); // may have commas, too
    std::vector<std::string> words = split_at_char(argument.substr(folder), ',');
    words.resize(4);
    words[0].insert(0, argument, 0, folder);
    return {.path = words[0],
            .extension = to_lower(path_extension(words[0])),
            .codec = words[1],
            .quality = words[2],
            .compressed_sound = words[3] != "pcm"};
}

bool is_quality(const std::string& word)
{
    return word.empty() || TUtils::isDigit(word[0]) || quality_from_name(word, {1, 1, 1, 1, 1}, 0) != 0;
}

int image_quality_from_name(const std::string& word)
{
    return quality_from_name(word, {0, 40, 80, 90, 100}, 90);
}

int quality_percent_from_name(const std::string& word)
{
    return quality_from_name(word, {0, 25, 50, 75, 100}, 50);
}

int exr_compression_from_name(const std::string& word)
{
    static constexpr const char* names[] = {"none", "rle", "zip", "b44a", "dwaa", "dwab"};
    const auto* const name = std::find(std::begin(names), std::end(names), word);
    return name == std::end(names) ? 0 : static_cast<int>(name - names) + 1;
}

img::export_options image_options_of(const save_words& words)
{
    return {.compression = exr_compression_from_name(words.codec),
            .quality = image_quality_from_name(words.quality)};
}

std::uint32_t codec_fourcc(const std::string& word)
{
    std::uint32_t code = 0;
    for (std::size_t i = 0; i < 4; i++)
        code = code << 8 | static_cast<unsigned char>(i < word.size() ? word[i] : ' ');
    return code;
}
