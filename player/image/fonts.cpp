#include "player/image/fonts.h"

#include <QFont>
#include <QString>

#include <algorithm>
#include <map>

namespace img {

namespace {

// Sizes come from compositions. Letters beyond this fill every screen.
constexpr int largest_size = 10000;

std::map<std::string, font, std::less<>>& font_table()
{
    static std::map<std::string, font, std::less<>> table;
    return table;
}

} // namespace

font make_font(const std::string& family, int pixel_size, bool bold, bool italic, bool no_antialias)
{
    const int size = std::clamp(pixel_size, 1, largest_size);
    auto made = std::make_shared<QFont>(QString::fromStdString(family), size,
                                        bold ? QFont::Bold : QFont::Normal, italic);
    made->setPixelSize(size);
    if (no_antialias) {
        made->setStyleStrategy(QFont::NoAntialias);
        // Letters without grey edges stand on whole pixels. Otherwise "cl" looks like "d", and blanks vanish.
        made->setHintingPreference(QFont::PreferFullHinting);
        made->setKerning(false);
    }
    return made;
}

void register_font(const std::string& key, font registered)
{
    font_table().emplace(key, std::move(registered));
}

font font_cache_get(std::string_view key)
{
    const auto found = font_table().find(key);
    if (found != font_table().end()) return found->second;
    static const font unnamed = std::make_shared<QFont>();
    return unnamed;
}

} // namespace img
