#include "installer/ui/main_frame.h"

MainFrame::MainFrame(WxGUI& ui, Installer& installer) : ui_(ui), installer_(installer)
{
    Create(nullptr, wxID_ANY, wxString());
    panel_ = new wxPanel(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxTAB_TRAVERSAL | wxBORDER_NONE);
    lineHeight_ = panel_->GetCharHeight();
}

wxSize MainFrame::getPageSize() const
{
    return GetClientSize();
}

void MainFrame::variableChanged(const char*, wxWindow*) {}

void MainFrame::updatePage(unsigned, wxWindow*) {}

void MainFrame::bindDragHandlers(wxWindow*) {}
