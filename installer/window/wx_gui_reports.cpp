#include "installer/window/progress_bars.h"
#include "installer/window/shorten_text.h"
#include "installer/window/wx_gui.h"
#include "installer/window/wx_text.h"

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

// Into a text control, which is a panel around the text itself. Long paths lose folders in the middle.
static void showText(const PageControl* control, const std::optional<std::string>& value)
{
    if (!control || !control->window || !value) return;
    auto* text = dynamic_cast<wxStaticText*>(control->window);
    for (wxWindow* child : control->window->GetChildren())
        if (!text) text = dynamic_cast<wxStaticText*>(child);
    if (!text) return;
    const wxString whole = toWx(*value);
    const auto widthOf = [&](const wxString& part) { return text->GetTextExtent(part).x; };
    const bool fits = control->width <= 0 || widthOf(whole) < control->width || whole.Contains("\n");
    text->SetLabelText(fits ? whole : shortenPath(whole, control->width, widthOf));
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
    showText(frame_->findControl("OverallProgTitle"), reports.title);
    showText(frame_->findControl("Destination"), reports.status);
    const PageControl* list = frame_->findControl("Destfilelist");
    auto* lines = list ? dynamic_cast<wxTextCtrl*>(list->window) : nullptr;
    if (!lines) return;
    if (reports.clearsLog) lines->Clear();
    if (reports.log.empty()) return;
    const bool begins = lines->IsEmpty();
    lines->AppendText(toWx(reports.log));
    if (begins) lines->ShowPosition(0); // a summary's first error is the one that counts
}
