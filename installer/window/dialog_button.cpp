#include "installer/window/custom_buttons.h"
#include "installer/window/main_frame.h"
#include "installer/window/ui_scale.h"
#include "installer/window/wx_text.h"

#include <wx/button.h>
#include <wx/settings.h>

namespace {

// How the description wants its buttons drawn.
struct ButtonLook {
    ButtonLook(InstallExchangeInfo& installer, const DialogButtonRecord& record)
        : hasTheme(installer.isThemeApplied()), isLink((record.flags & buttonLinkStyle) != 0)
    {
        const UIConfiguration& configuration = *installer.getUIConfiguration();
        isSpecial = (isLink ? configuration.linkButtonsVersion : configuration.dialogButtonsVersion) == 1;
    }

    bool hasTheme;
    bool isLink;
    bool isSpecial = false;
};

wxFont fontOf(const DialogButtonRecord& record, const ButtonLook& look, const wxWindow* panel)
{
    int size = record.layout.fontSize, weight = record.layout.fontWeight;
    if (look.isSpecial && size == -1) size = look.isLink ? 15 : 16;
    if (look.isSpecial && weight == weightUnset) weight = weightBold;
    return MakeFont(size, weight, panel);
}

// 0 fits the label, a negative length ends that far before the page's edge.
int lengthOf(int length, int start, int pageLength, int labelLength)
{
    if (length < 0) return pageLength + px(length) - start;
    return length == 0 ? labelLength : px(length);
}

wxWindow* createWindow(InstallExchangeInfo& installer, wxWindow* panel, int id,
                       const DialogButtonRecord& record, const ButtonLook& look, wxPoint position,
                       wxSize size, const wxFont& font)
{
    const wxString label = toWx(record.label.view());
    const auto& layout = record.layout;
    ControlColours colours = {layout.colours[backgroundColour], layout.colours[foregroundColour],
                              layout.colours[activeBackground], layout.colours[activeForeground]};
    if (look.isLink) {
        if (look.isSpecial)
            return new wxSpecialLinkButton(panel, id, label, position, size, colours, wxTAB_TRAVERSAL, 0,
                                           font);
        colours.foreground = installer.getThemeColour(ThemeEntry::inactiveText); // while it is disabled
        if (!look.hasTheme)                                                      // as the desktop shows links
            colours.activeForeground = wxSystemSettings::GetColour(wxSYS_COLOUR_HOTLIGHT).GetRGBA();
        return new wxLinkStyledButton(panel, id, label, position, size, colours, wxTAB_TRAVERSAL, 0, font);
    }
    if (layout.style & styleExit) return new wxExitButton(panel, id, label, position, size, colours);
    if (layout.style & styleIconize) return new wxIconizeButton(panel, id, label, position, size, colours);
    if (layout.style & styleBack) return new wxBackButton(panel, id, label, position, size, colours);
    if (!look.hasTheme) {
        auto* button = new wxButton(panel, id, label, position, size);
        button->SetFont(font);
        if (record.flags & buttonDefault) button->SetDefault();
        return button;
    }
    if (look.isSpecial) {
        const int flags = record.flags & buttonDefault ? 0 : secondaryButton;
        return new wxSpecialDialogButton(panel, id, label, position, size, colours, wxTAB_TRAVERSAL, flags,
                                         font);
    }
    colours.foreground = installer.getThemeColour(ThemeEntry::inactiveText); // while it is disabled
    return new wxDialogButton(panel, id, label, position, size, colours, wxTAB_TRAVERSAL, 0, font);
}

} // namespace

PageButton MainFrame::createDialogButton(const DialogButtonRecord& record, int& nextId)
{
    const ButtonLook look(installer_, record);
    const ElementLayout& layout = record.layout;
    const wxFont font = fontOf(record, look, panel_);
    wxString shownLabel = toWx(record.label.view());
    shownLabel.Replace("&", "", false);
    wxSize label;
    panel_->GetTextExtent(shownLabel, &label.x, &label.y, nullptr, nullptr, &font);
    label.IncBy(px(look.isLink ? 4 : 10));

    const wxSize area = getPageSize();
    const wxPoint position(layout.horizontal == alignRight ? area.x - px(layout.x) : px(layout.x),
                           layout.vertical == alignBottom ? area.y - px(layout.y) : px(layout.y));
    const wxSize size(lengthOf(layout.width, position.x, area.x, label.x),
                      lengthOf(layout.height, position.y, area.y, label.y));
    PageButton button;
    button.id = nextId++;
    button.record = record;
    button.window = createWindow(installer_, panel_, button.id, record, look, position, size, font);
    if (installer_.hasColours()) {
        const auto& colours = layout.colours;
        if (colours[foregroundColour] != unsetColour)
            button.window->SetForegroundColour(opaque(colours[foregroundColour]));
        if (colours[backgroundColour] != unsetColour)
            button.window->SetBackgroundColour(opaque(colours[backgroundColour]));
    }
    if (record.flags & buttonDisableable) button.window->Disable();
    return button;
}
