#include "installer/window/text_with_links_field.h"

#include "installer/ui/label_text.h"
#include "installer/window/custom_buttons.h"
#include "installer/window/main_frame.h"
#include "installer/window/theme.h"
#include "installer/window/wx_text.h"
#include "utility/edit_text.h"
#include "utility/split_text.h"

#include <algorithm>
#include <wx/settings.h>

void TextWithLinksField::createControls(int x, int y, int& nextId)
{
    TUtils::CharStringArray pieces, actions;
    TUtils::splitAtChars(record_.content.c_str(), "{}", pieces, TUtils::splitKeepEmpty);
    TUtils::splitString(record_.description.c_str(), ';', actions, TUtils::splitKeepEmpty);
    for (int i = 0; i < pieces.length(); ++i) {
        if (pieces[i].empty()) continue;
        const bool isLink = i % 2 == 1;
        const int id = nextId++;
        const wxString text = toWx(textWithValues(owner_.variables(), pieces[i].view())),
                       label = wxControl::EscapeMnemonics(text);
        wxFont font = makeFont(15, weightLight);
        if (isLink) font.MakeBold();
        const wxSize size = sizeOf(text, font);
        if (isLink) {
            controls_.push_back(createLink(id, label, {x, y}, size, font));
            std::string action(i / 2 < actions.length() ? actions[i / 2].view() : std::string_view());
            TUtils::editText(action, TUtils::trim);
            if (!action.empty()) {
                links_.push_back({id, action});
                owner_.addFieldId(id, *this);
            }
        } else {
            controls_.push_back(createLabel(label, font, id, {x, y}));
        }
        x += size.x;
        height_ = std::max(height_, size.y);
    }
}

wxWindow* TextWithLinksField::createLink(int id, const wxString& text, wxPoint position, wxSize size,
                                         const wxFont& font) const
{
    const auto theme = [this](ThemeEntry entry) { return owner_.installer().getThemeColour(entry); };
    ControlColours colours = {.background = theme(ThemeEntry::buttonsBackground),
                              .foreground = theme(ThemeEntry::buttonsText),
                              .activeBackground = theme(ThemeEntry::activeButtonsBackground),
                              .activeForeground = theme(ThemeEntry::activeButtonsText)};
    if (colours.foreground == unsetColour)
        colours.foreground = wxSystemSettings::GetColour(wxSYS_COLOUR_HOTLIGHT).GetRGBA();
    // The page may have other colours than the theme's buttons.
    if (hasOwn(foregroundColour) && !isLegible(opaque(colours.foreground), backgroundOf(*owner_.panel())))
        colours.foreground = colour(foregroundColour);
    return new wxSpecialLinkButton(owner_.panel(), id, text, position, size, colours, wxTAB_TRAVERSAL, 0,
                                   font);
}

void TextWithLinksField::onControlEvent(wxCommandEvent& event)
{
    const auto link = std::ranges::find(links_, event.GetId(), &Link::id);
    if (link == links_.end() || !owner_.performActions(link->action.c_str())) return;
    owner_.updatePage(updateEverything, owner_.panel()->FindWindow(link->id));
}
