#pragma once

#include <string>
#include <vector>

// One text that carries several: items separated by commas, those that hold commas themselves in braces.

// "{a,b},c" is a,b and c; "a," ends with an empty item, and an empty text has none. A brace counts as the
// beginning of an item only, and one that isn't closed is part of the text. Always true.
bool split_braced_list(const std::string& text, std::vector<std::string>& items);

std::string quote_list_item(const std::string& item);
std::string join_value_list(const std::vector<std::string>& items);
