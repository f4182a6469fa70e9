#include "installer/ui/html_window.h"

#include "installer/ui/open_link.h"
#include "installer/ui/wx_text.h"

wxCustomHtmlWindow::wxCustomHtmlWindow(wxWindow* parent, Installer& installer, int id, wxPoint position,
                                       wxSize size)
    : wxHtmlWindow(parent, id, position, size, wxHW_SCROLLBAR_AUTO | wxHW_NO_SELECTION), installer_(installer)
{
}

void wxCustomHtmlWindow::OnLinkClicked(const wxHtmlLinkInfo& link)
{
    const wxString address = link.GetHref();
    if (address.StartsWith("#"))
        ScrollToAnchor(address.Mid(1));
    else
        openLink(installer_, toUtf8(address));
}
