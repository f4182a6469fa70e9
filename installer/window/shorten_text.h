#pragma once

#include <functional>
#include <wx/string.h>

// Texts for a place that is too narrow. Each result is narrower than `room`.

using TextWidth = std::function<int(const wxString&)>; // in the font that shows it

// "/opt/products/.../bin/tool": without folders in the middle, or if that isn't enough, as shortenText().
wxString shortenPath(const wxString& path, int room, const TextWidth& widthOf);
wxString shortenText(const wxString& text, int room, const TextWidth& widthOf);    // "A long t..."
wxString shortenToWords(const wxString& text, int room, const TextWidth& widthOf); // "A long..."
