#pragma once

#include <string>

// What a page of HTML says, for consoles: paragraphs and items as lines.
std::string textOfHtml(const std::string& page);

// The same page for a window. The toolkit only knows lists that count from 1, and a left out </li> confuses
// it: lists with other numbers or with letters become tables.
std::string listsForWindows(const std::string& page);
