#include "installer/window/directory_field.h"

#include "installer/description/complete_folder.h"
#include "installer/payload/installer_files.h"
#include "installer/window/custom_buttons.h"
#include "installer/window/main_frame.h"
#include "installer/window/native_toggles.h"
#include "installer/window/ui_scale.h"
#include "installer/window/wx_text.h"
#include "utility/path.h"

#include <wx/button.h>
#include <wx/dirdlg.h>

DirectoryField::DirectoryField(MainFrame& owner, const DialogFieldRecord& record, InputLook look)
    : TextInputField(owner, record, look), buttonWidth_(px(30))
{
}

TextInputField::Sides DirectoryField::placeEdit(int x, int) const
{
    const int width = record_.layout.width;
    return {x + width / 3 + gap_, x + width - gap_ - buttonWidth_};
}

void DirectoryField::tidy(std::string& text) const
{
    text = completedFolder(std::move(text));
}

void DirectoryField::createControls(int x, int y, int& nextId)
{
    TextInputField::createControls(x, y, nextId);
    const int id = nextId++;
    const wxPoint position(x + record_.layout.width - buttonWidth_, edit_->GetPosition().y);
    controls_.push_back(createButton(id, position, wxSize(buttonWidth_, edit_->GetSize().y)));
    owner_.addFieldId(id, *this);
}

wxWindow* DirectoryField::createButton(int id, wxPoint position, wxSize size) const
{
    if (!isThemed())
        return new FadingControl<wxButton>(owner_.panel(), id, "...", position, size, wxBU_EXACTFIT);
    const auto theme = [this](ThemeEntry entry) { return owner_.installer().getThemeColour(entry); };
    auto* button = new wxDialogButton(owner_.panel(), id, "...", position, size,
                                      {.background = theme(ThemeEntry::buttonsBackground),
                                       .foreground = theme(ThemeEntry::inactiveText),
                                       .activeBackground = theme(ThemeEntry::activeButtonsBackground),
                                       .activeForeground = theme(ThemeEntry::activeButtonsText)});
    if (colour(buttonBackground) != unsetColour)
        button->SetBackgroundColour(opaque(colour(buttonBackground)));
    if (colour(buttonForeground) != unsetColour)
        button->SetForegroundColour(opaque(colour(buttonForeground)));
    return button;
}

void DirectoryField::onControlEvent(wxCommandEvent&)
{
    const std::string shown = toUtf8(edit_->GetValue());
    wxDirDialog dialog(owner_.panel(), "Select a directory",
                       toWx(TUtils::firstExistingParent(shown.c_str()).view()));
    // The page may be gone by then.
    if (dialog.ShowModal() == wxID_OK && edit_) edit_->SetValue(dialog.GetPath());
}

SpecialDirectoryField::SpecialDirectoryField(MainFrame& owner, const DialogFieldRecord& record)
    : DirectoryField(owner, record, InputLook::special)
{
    buttonWidth_ = px(38);
}

TextInputField::Sides SpecialDirectoryField::placeEdit(int x, int labelWidth) const
{
    return {x + labelWidth + gap_, DirectoryField::placeEdit(x, 0).right};
}

wxWindow* SpecialDirectoryField::createButton(int id, wxPoint position, wxSize size) const
{
    const auto theme = [this](ThemeEntry entry) { return owner_.installer().getThemeColour(entry); };
    return new wxBrowseButton(owner_.panel(), id, "...", position, size,
                              {.background = theme(ThemeEntry::defaultButtonBackground),
                               .foreground = theme(ThemeEntry::defaultButtonText),
                               .activeBackground = theme(ThemeEntry::defaultActiveButtonBackground),
                               .activeForeground = theme(ThemeEntry::defaultActiveButtonText)});
}
