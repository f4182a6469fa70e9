#pragma once

#include <memory>
#include <string>
#include <string_view>

class QFont;

// Fonts exist once the application object does. Where a family isn't installed, the system chooses one like
// it.
namespace img {

using font = std::shared_ptr<const QFont>;

font make_font(const std::string& family, int pixel_size, bool bold, bool italic, bool no_antialias = false);

// The interface names its fonts by what they are for, as "tooltip". Whoever registers a name first wins;
// unknown names stand for the default font. For the interface's thread only.
void register_font(const std::string& key, font registered);
font font_cache_get(std::string_view key);

} // namespace img
