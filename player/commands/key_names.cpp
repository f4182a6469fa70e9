#include "player/base/text.h"
#include "player/commands/key_bindings.h"

#include <QtCore/qnamespace.h>

#include <map>
#include <utility>

namespace {

std::map<std::string, int> make_key_names()
{
    std::map<std::string, int> names{
        {"~", Qt::Key_QuoteLeft}, // the key, whatever it types
        {"`", Qt::Key_QuoteLeft},
        {"backspace", Qt::Key_Backspace},
        {"backsp", Qt::Key_Backspace},
        {"tab", Qt::Key_Tab},
        {"space", Qt::Key_Space},
        {"insert", Qt::Key_Insert},
        {"ins", Qt::Key_Insert},
        {"delete", Qt::Key_Delete},
        {"del", Qt::Key_Delete},
        {"home", Qt::Key_Home},
        {"end", Qt::Key_End},
        {"pageup", Qt::Key_PageUp},
        {"pgup", Qt::Key_PageUp},
        {"pagedown", Qt::Key_PageDown},
        {"pgdown", Qt::Key_PageDown},
        {"pgdn", Qt::Key_PageDown},
        {"left", Qt::Key_Left},
        {"right", Qt::Key_Right},
        {"up", Qt::Key_Up},
        {"down", Qt::Key_Down},
        {"enter", Qt::Key_Enter}, // of the numeric keypad
        {"return", Qt::Key_Return},
        {"escape", Qt::Key_Escape},
        {"esc", Qt::Key_Escape},
    };
    for (const char c : std::string("-=[];'\\,./0123456789"))
        names[{c}] = c;
    for (const char c : std::string("+-*/.0123456789"))
        names[std::string("numpad") + c] = c;
    for (char c = 'a'; c <= 'z'; c++)
        names[{c}] = c - 'a' + Qt::Key_A;
    for (int i = 0; i < 24; i++)
        names["f" + std::to_string(i + 1)] = Qt::Key_F1 + i;
    return names;
}

// Takes a modifier off the beginning of a key's text. 0 when there is none.
int take_modifier(std::string& text)
{
    static constexpr std::pair<const char*, int> modifiers[]{
        {"shift+", Qt::SHIFT}, {"ctrl+", Qt::CTRL}, {"alt+", Qt::ALT}, {"meta+", Qt::META}};
    for (const auto& [prefix, bit] : modifiers) {
        if (!text.starts_with(prefix)) continue;
        text.erase(0, std::char_traits<char>::length(prefix));
        return bit;
    }
    return 0;
}

} // namespace

int parse_key_combination(const std::string& text)
{
    static const std::map<std::string, int> names = make_key_names();
    std::string name = to_lower(text);
    int modifiers = 0;
    while (const int modifier = take_modifier(name))
        modifiers |= modifier;
    const auto found = names.find(name);
    return found == names.end() ? 0 : found->second | modifiers;
}
