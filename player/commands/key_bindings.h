#pragma once

#include <string>
#include <vector>

// Keys are Qt's key codes with the bits of their modifiers; 0 is none. A key runs words of the command
// language, written without their "--".

// Takes the place of what the key did before. No words: it does nothing.
void bind_key(int key, const std::vector<std::string>& words);
// False when the key isn't bound.
bool commands_for_key(int key, std::vector<std::string>& words);
// What menus show beside a command: the last key that was bound to it alone and still is, or 0.
int key_for_command(const std::string& name);

// Such as "Ctrl+Shift+S".
std::string key_text(int key);
// As users write it, "ctrl+shift+s" for example, in any case; 0 when there is no such key.
int parse_key_combination(const std::string& text);
