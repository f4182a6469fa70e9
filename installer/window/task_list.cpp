#include "installer/window/task_list.h"

#include "installer/ui/label_text.h"
#include "installer/window/theme.h"
#include "installer/window/wx_text.h"
#include "utility/integer_text.h"
#include "utility/split_text.h"

#include <wx/listctrl.h>

namespace {

// Nothing can be chosen there: Tab goes past it.
struct UnfocusedList : wxListCtrl {
    using wxListCtrl::wxListCtrl;
    bool AcceptsFocusFromKeyboard() const override { return false; }
};

// "size=24", "width=24;height=16"
wxSize iconSize(const char* details)
{
    wxSize size(0, 0);
    TUtils::CharStringArray parts;
    TUtils::splitString(details, ';', parts);
    for (const TUtils::CharString& part : parts) {
        const std::string_view text = part.view();
        const std::size_t equals = text.find('=');
        if (equals == text.npos) continue;
        const std::string_view key = text.substr(0, equals);
        const int value = TUtils::parseInt(part.c_str() + equals + 1);
        if (key == "size" || key == "width") size.x = value;
        if (key == "size" || key == "height") size.y = value;
    }
    return size;
}

void buildTaskRows(MainFrame& frame, wxListCtrl& list, int width)
{
    InstallExchangeInfo& installer = frame.installer();
    const auto holds = [&](const ConditionText& condition) {
        return frame.variables().evaluateCondition(condition.c_str()) != 0;
    };
    const int dialog = frame.currentDialog();
    for (int i = 0; i < installer.getTaskCount(dialog); ++i) {
        const TaskRecord& task = *installer.getTask(dialog, i);
        if (!holds(task.showCondition)) continue;
        const bool isEnabled = task.state != TaskState::unreached || holds(task.enableCondition);
        const TaskState shown = isEnabled ? task.state : TaskState::disabled;
        const int state = static_cast<int>(shown);
        const long row =
            list.InsertItem(static_cast<long>(frame.taskRows.size()),
                            toWx(textWithValues(frame.variables(), task.labelOf(shown).view())), state);
        list.SetItemTextColour(row, taskColour(installer, list, state));
        frame.taskRows.push_back(task.name);
    }
    list.SetColumnWidth(0, width);
}

} // namespace

wxColour taskColour(InstallExchangeInfo& installer, const wxWindow& list, int state)
{
    const auto themeOr = [&](ThemeEntry entry, const wxColour& usual) {
        const Colour colour = installer.getThemeColour(entry);
        return colour == unsetColour ? usual : opaque(colour);
    };
    const wxColour active = themeOr(ThemeEntry::activeText, list.GetForegroundColour());
    if (state != static_cast<int>(TaskState::disabled)) return active;
    return themeOr(ThemeEntry::inactiveText, BlendColours(active, list.GetBackgroundColour(), fadedOpacity));
}

wxWindow* createTaskList(MainFrame& frame, const DialogControlRecord& record, const PageControl& control)
{
    auto* list = new UnfocusedList(frame.panel(), control.id, wxPoint(control.x, control.y),
                                   wxSize(control.width, control.height),
                                   wxLC_REPORT | wxLC_NO_HEADER | wxLC_ALIGN_LEFT | wxBORDER_NONE);
    // The rows are a window of their own in there.
    for (wxWindow* window : {static_cast<wxWindow*>(list), list->GetMainWindowOfCompositeControl()}) {
        for (const auto& type :
             {wxEVT_MOTION, wxEVT_ENTER_WINDOW, wxEVT_LEAVE_WINDOW, wxEVT_MOUSEWHEEL, wxEVT_LEFT_DOWN,
              wxEVT_LEFT_UP, wxEVT_LEFT_DCLICK, wxEVT_MIDDLE_DOWN, wxEVT_MIDDLE_UP, wxEVT_MIDDLE_DCLICK,
              wxEVT_RIGHT_DOWN, wxEVT_RIGHT_UP, wxEVT_RIGHT_DCLICK})
            window->Bind(type, [](wxMouseEvent&) {});
    }
    const Colour background = record.layout.colours[backgroundColour];
    if (background != unsetColour) list->SetBackgroundColour(opaque(background));
    list->SetSmallImages(
        frame.createTaskIcons(list->GetBackgroundColour(), iconSize(record.details.c_str())));
    list->InsertColumn(0, "");
    buildTaskRows(frame, *list, control.width - 1);
    return list;
}
