#include "installer/ui/progress_bars.h"
#include "installer/ui/wx_gui.h"
#include "installer/ui/wx_text.h"

#include <algorithm>
#include <wx/stattext.h>
#include <wx/textctrl.h>

// What an operation tells while it works on a thread. The window gets it all at once, as soon as it is free.

void WxGUI::report(const std::function<void(Reports&)>& add)
{
    const std::lock_guard guard(reportsLock_);
    add(reports_);
    if (!reports_.posted) reports_.posted = callLater([this] { showReports(); });
}

void WxGUI::setProgressSteps(int steps)
{
    steps_ = std::max(steps, 1);
    step_ = 0;
}

void WxGUI::endProgressStep()
{
    ++step_;
    multiStep_ = false;
}

void WxGUI::setProgress(int percent)
{
    if (multiStep_) percent = (percent + step_ * 100) / steps_;
    report([&](Reports& reports) { reports.progress = percent; });
}

void WxGUI::setProgressTitle(const char* text)
{
    report([&](Reports& reports) { reports.title = text ? text : ""; });
}

void WxGUI::setStatusText(const char* text)
{
    report([&](Reports& reports) { reports.status = text ? text : ""; });
}

void WxGUI::appendLogText(const char* text, bool)
{
    if (text && hasFileList_) report([&](Reports& reports) { reports.log.append(text).append("\n"); });
}

void WxGUI::clearLogText()
{
    report([](Reports& reports) {
        reports.log.clear();
        reports.clearsLog = true;
    });
}

// A text control is a panel around the text itself.
static wxStaticText* textOf(const PageControl* control)
{
    if (!control || !control->window) return nullptr;
    if (auto* text = dynamic_cast<wxStaticText*>(control->window)) return text;
    for (wxWindow* child : control->window->GetChildren())
        if (auto* text = dynamic_cast<wxStaticText*>(child)) return text;
    return nullptr;
}

void WxGUI::showReports()
{
    Reports reports;
    {
        const std::lock_guard guard(reportsLock_);
        reports = std::exchange(reports_, {});
    }
    if (!frame_) return;
    if (reports.progress) {
        for (const PageControl* control : frame_->allControls()) {
            auto* bar = dynamic_cast<ProgressBarInterface*>(control->window);
            if (bar && control->name.view() == "Overall") bar->SetValue(*reports.progress);
        }
    }
    if (auto* text = textOf(frame_->findControl("OverallProgTitle")); text && reports.title)
        text->SetLabelText(toWx(*reports.title));
    if (auto* text = textOf(frame_->findControl("Destination")); text && reports.status)
        text->SetLabelText(toWx(*reports.status));
    const PageControl* list = frame_->findControl("Destfilelist");
    auto* lines = list ? dynamic_cast<wxTextCtrl*>(list->window) : nullptr;
    if (!lines) return;
    if (reports.clearsLog) lines->Clear();
    if (!reports.log.empty()) lines->AppendText(toWx(reports.log));
}
