#pragma once

#include <string>

// What a page of HTML says, for consoles: paragraphs and items as lines.
std::string textOfHtml(const std::string& page);
