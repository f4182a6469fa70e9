#pragma once

#include <wx/html/htmlwin.h>

class MainFrame;

// A page of HTML from the payload. Links open in the user's browser; the page itself loads nothing.
class wxCustomHtmlWindow : public wxHtmlWindow
{
  public:
    wxCustomHtmlWindow(MainFrame& frame, int id, wxPoint position, wxSize size);

  private:
    void OnLinkClicked(const wxHtmlLinkInfo& link) override;
    wxHtmlOpeningStatus OnOpeningURL(wxHtmlURLType, const wxString&, wxString*) const override
    {
        return wxHTML_BLOCK;
    }

    MainFrame& frame_;
};
