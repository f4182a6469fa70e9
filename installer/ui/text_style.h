#pragma once

#include "installer/markup/html_translator.h"

// What the `Details` of a long text say: "ZantorMarkdown;font-size=+2;HAlign=center".
struct TextStyleAttributes {
    bool isMarkdown = false;
    bool ignoresQuiet = false;                  // on a console
    TextAlignment hAlign = TextAlignment::none; // of headings
    TextAlignment tAlign = TextAlignment::none; // of paragraphs
    int fontSize = 0;                           // in points; 0 is the usual one
};

// Sizes with a sign are added to the usual one.
TextStyleAttributes parseStyleAttributes(const char* details, int usualFontSize = 0);
