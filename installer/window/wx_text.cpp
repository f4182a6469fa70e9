#include "installer/window/wx_text.h"

#include <algorithm>
#include <wx/strconv.h>

namespace {

// Bytes of the character at the start of the text, 0 when there is none.
std::size_t characterLength(std::string_view text)
{
    const auto first = static_cast<unsigned char>(text[0]);
    if (first < 0x80) return 1;
    const std::size_t length = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : 2;
    if (first < 0xc2 || length > text.size()) return 0;
    return wxString::FromUTF8(text.data(), length).empty() ? 0 : length;
}

} // namespace

wxString toWx(std::string_view text)
{
    wxString whole = wxString::FromUTF8(text.data(), text.size());
    if (!whole.empty() || text.empty()) return whole;
    static const wxCSConv western("windows-1252");
    while (!text.empty()) {
        const std::size_t length = characterLength(text);
        const wxString character =
            length ? wxString::FromUTF8(text.data(), length) : wxString(text.data(), western, 1);
        whole += character.empty() ? wxString(wxUniChar(0xfffd)) : character;
        text.remove_prefix(std::max<std::size_t>(length, 1));
    }
    return whole;
}

std::string toUtf8(const wxString& text)
{
    return text.utf8_string();
}

std::size_t findMnemonic(const wxString& label)
{
    std::size_t mark = label.find('&');
    while (mark != wxString::npos && label.Mid(mark + 1, 1) == "&")
        mark = label.find('&', mark + 2);
    return mark;
}
