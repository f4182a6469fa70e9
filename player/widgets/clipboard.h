#pragma once

#include "player/image/color.h"
#include "player/image/image.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

// The system's clipboard. What it doesn't hold comes back as nothing. For the interface's thread.

std::optional<std::u16string> clipboard_get_text();
std::optional<lib::color> clipboard_get_color(); // three numbers with blanks between them, opaque
std::optional<img::image> clipboard_get_image();
std::vector<std::string> clipboard_get_file_list();

// What players alone understand. It is packed when somebody asks for it, not when it is copied.
struct player_form {
    virtual ~player_form() = default;
    virtual std::vector<unsigned char> pack() const = 0;
};
std::shared_ptr<const player_form> clipboard_own_form(); // null unless this player has copied it
std::vector<unsigned char> clipboard_get_player_form();  // packed, whoever has; empty when there is none

// What menus ask. The program that owns the contents may be busy for minutes: it is asked once for each, and
// when it doesn't answer soon, the clipboard is empty for this menu.
struct clipboard_offer {
    std::optional<std::u16string> text;
    bool files = false;
    bool image = false;
    bool player_form = false;
};
const clipboard_offer& clipboard_offered();
// For somebody who wants the contents now: waits longer, and throws when there is no answer.
void await_clipboard();

// Each replaces all that it held.
void clipboard_put_text(const std::u16string& text);
void clipboard_put_color(lib::color color);
void clipboard_put_image(const img::image& image);
// The same thing in several forms, for programs to choose from; empty ones are left out.
void clipboard_put_forms(const std::string& text, const std::string& file, const img::image* image = nullptr,
                         std::shared_ptr<const player_form> own = {});
