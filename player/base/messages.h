#pragma once

#include <string>
#include <string_view>

// The texts that users read, by key. They are loaded before other threads start and never change afterwards.

// Adds the texts of a file; they replace earlier ones of the same keys. A file that can't be read adds
// nothing.
//
// A line is KEY=TEXT and begins with a letter; every other line is a comment. Nothing is trimmed or escaped.
void load_message_file(const std::string& path);

// The text of a key, or the key itself, so that a missing one shows.
std::u16string translate(std::string_view key);
