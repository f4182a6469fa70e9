#include "installer/window/html_window.h"

#include "installer/window/main_frame.h"
#include "installer/window/open_link.h"
#include "installer/window/wx_text.h"

wxCustomHtmlWindow::wxCustomHtmlWindow(MainFrame& frame, int id, wxPoint position, wxSize size)
    : wxHtmlWindow(frame.panel(), id, position, size, wxHW_SCROLLBAR_AUTO | wxHW_NO_SELECTION), frame_(frame)
{
}

void wxCustomHtmlWindow::OnLinkClicked(const wxHtmlLinkInfo& link)
{
    const wxString address = link.GetHref();
    if (address.StartsWith("#"))
        ScrollToAnchor(address.Mid(1));
    else
        openLink(frame_, toUtf8(address));
}
