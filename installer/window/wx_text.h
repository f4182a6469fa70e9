#pragma once

#include <string>
#include <string_view>
#include <wx/string.h>

// UTF-8 as all of the installer's texts. Bytes that aren't become the characters of Windows-1252, so that a
// faulty text still shows; wxString::FromUTF8 gives nothing for it.
wxString toWx(std::string_view text);
std::string toUtf8(const wxString& text);
// The '&' before the letter that a label marks, npos without one. "&&" stands for the character.
std::size_t findMnemonic(const wxString& label);
