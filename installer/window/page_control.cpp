#include "installer/window/page_control.h"

#include "installer/markup/html_translator.h"
#include "installer/window/main_frame.h"
#include "installer/window/picture_scaling.h"
#include "installer/window/pictures.h"
#include "installer/window/pixels.h"
#include "installer/window/progress_bars.h"
#include "installer/window/scrolled_text.h"
#include "installer/window/task_list.h"
#include "installer/window/text_views.h"
#include "installer/window/theme.h"
#include "installer/window/ui_scale.h"
#include "installer/window/widget_style.h"
#include "installer/window/wx_gui.h"
#include "installer/window/wx_text.h"
#include "platform/system.h"
#include "utility/integer_text.h"

#include <random>
#include <wx/statbmp.h>
#include <wx/statbox.h>
#include <wx/statline.h>
#include <wx/textctrl.h>

namespace {

wxImage lackPicture(MainFrame& frame, const char* alias)
{
    PConsole::print(frame.ui().engine().log(), "WARNING: A page lacks its picture, a PNG or JPEG file: %s",
                    alias);
    return {};
}

// The picture in the control's box, without transparency.
wxImage loadPagePicture(MainFrame& frame, const char* alias, const PageControl& control,
                        const wxColour& background)
{
    FileBytes data;
    if (frame.installer().GetAliasData(alias, data) || data.size <= 0) return lackPicture(frame, alias);
    const wxImage picture = imageFromMemory(data.data.get(), static_cast<std::size_t>(data.size));
    if (!picture.IsOk()) return lackPicture(frame, alias);
    wxImage fitted = fitImageToBox(picture, control.width, control.height);
    if (fitted.HasAlpha())
        blendImageOnColour(fitted, background);
    else
        avoidDialogGrey(fitted);
    return fitted;
}

// One of the pictures NAME0, NAME1 ..., another one than last time if that is drawn again.
std::string chooseSlide(const DialogControlRecord& record)
{
    static std::minstd_rand random{static_cast<unsigned>(platform::clock_ns())};
    static int remembered = -1;
    const int count = TUtils::parseInt(record.text.c_str());
    if (record.name.empty() || count < 1) return {};
    const auto draw = [&] { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    int chosen = draw();
    const bool isRepeated = count > 1 && chosen == remembered;
    while (count > 1 && chosen == remembered)
        chosen = draw();
    if (remembered == -1 || isRepeated) remembered = chosen;
    return record.name.c_str() + std::to_string(chosen);
}

// Inside the control's box.
wxPoint placeOfPicture(const PageControl& control, const ElementLayout& layout, wxSize picture)
{
    wxPoint place(control.x, control.y);
    const wxSize room = wxSize(control.width, control.height) - picture;
    if (place.x < 0 || place.y < 0 || room.x <= 0 || room.y <= 0) return place;
    if (layout.horizontal == alignCenter) place.x += room.x / 2;
    if (layout.horizontal == alignRight) place.x += room.x - 1;
    if (layout.vertical == alignCenter) place.y += room.y / 2;
    if (layout.vertical == alignBottom) place.y += room.y - 1;
    return place;
}

wxWindow* createPicture(MainFrame& frame, const DialogControlRecord& record, const PageControl& control)
{
    const std::string alias = record.type == ControlType::image ? record.text.c_str() : chooseSlide(record);
    const Colour colour = record.layout.colours[backgroundColour];
    const wxColour background = colour == unsetColour ? backgroundOf(*frame.panel()) : opaque(colour);
    const wxImage image = loadPagePicture(frame, alias.c_str(), control, background);
    if (!image.IsOk()) return nullptr;
    const wxBitmap picture = sharpBitmap(image);
    auto* window = new wxStaticBitmap(frame.panel(), control.id, picture,
                                      placeOfPicture(control, record.layout, picture.GetLogicalSize()));
    frame.bindDragHandlers(window);
    return window;
}

wxWindow* createProgressBar(MainFrame& frame, const DialogControlRecord& record, const PageControl& control)
{
    constexpr int range = 100;
    const wxPoint position(control.x, control.y);
    const wxSize size(control.width, control.height);
    if (!frame.installer().isThemeApplied())
        return new NativeWxProgressBar(frame.panel(), control.id, range, position, size);
    const auto& colours = record.layout.colours;
    const UIConfiguration* configuration = frame.installer().getUIConfiguration();
    if (configuration && configuration->progressBarVersion == 1)
        return new wxSpecialProgressBar(frame.panel(), control.id, range, position, size, 0, px(4),
                                        colours[backgroundColour], colours[foregroundColour]);
    return new wxCustomProgressBar(frame.panel(), control.id, range, position, size, 0, px(4));
}

wxWindow* createReportList(wxWindow* parent, int id, wxPoint position, wxSize size)
{
    auto* list = new wxTextCtrl(parent, id, "", position, size,
                                wxTE_MULTILINE | wxTE_READONLY | wxBORDER_STATIC | wxVSCROLL);
    wxFont font = list->GetFont();
    font.SetPointSize(font.GetPointSize() - 1);
    list->SetFont(font);
    showScrollbars(*list);
    addTextMargins(*list);
    return list;
}

// Null without its picture or text.
wxWindow* createWindow(MainFrame& frame, const DialogControlRecord& record, const PageControl& control)
{
    wxPanel* panel = frame.panel();
    const wxPoint position(control.x, control.y);
    const wxSize size(control.width, control.height);
    switch (record.type) {
    case ControlType::image:
    case ControlType::slideShow:
        return createPicture(frame, record, control);
    case ControlType::text:
        return createTextView(frame, record, control.id, position, size);
    case ControlType::richText:
    case ControlType::htmlText:
    case ControlType::plainText:
        return createLongTextView(frame, record, control.id, position, size);
    case ControlType::line:
        return new wxStaticLine(panel, control.id, position, size);
    case ControlType::border:
        return new wxStaticBox(panel, control.id, "", position, size);
    case ControlType::progress:
        return createProgressBar(frame, record, control);
    case ControlType::list:
        return createReportList(panel, control.id, position, size);
    case ControlType::taskList:
        return createTaskList(frame, record, control);
    default:
        return nullptr;
    }
}

void applyColours(const DialogControlRecord& record, wxWindow& window)
{
    const Colour foreground = record.layout.colours[foregroundColour];
    const Colour background = record.layout.colours[backgroundColour];
    const bool hasOwnText = record.type == ControlType::richText || record.type == ControlType::htmlText ||
                            record.type == ControlType::plainText;
    if (record.type == ControlType::taskList) return;
    if (!hasOwnText && foreground != unsetColour) window.SetForegroundColour(opaque(foreground));
    if (record.type == ControlType::border && foreground != unsetColour)
        addStyle(window.GetHandle(), "* { border-color: " + htmlColour(foreground) + "; }");
    // Of a line, only the background shows.
    const Colour shown = record.type == ControlType::line ? foreground : background;
    // A text without a colour of its own shows the picture behind it.
    const bool isOnPage =
        record.type == ControlType::text && opaque(shown) == window.GetParent()->GetBackgroundColour();
    if (shown != unsetColour && !isOnPage) window.SetBackgroundColour(opaque(shown));
}

// A negative length ends that far before the page's edge.
int lengthOf(int length, int start, int pageLength)
{
    return length < 0 ? pageLength + 1 + px(length) - start : px(length);
}

} // namespace

void blendImageOnColour(wxImage& image, const wxColour& colour)
{
    if (!image.HasAlpha()) return;
    const std::size_t count = static_cast<std::size_t>(image.GetWidth()) * image.GetHeight();
    const int back[] = {colour.Red(), colour.Green(), colour.Blue()};
    unsigned char* channel = image.GetData();
    const unsigned char* alpha = image.GetAlpha();
    for (std::size_t i = 0; i < count; ++i) {
        for (const int behind : back) {
            *channel = static_cast<unsigned char>((*channel * alpha[i] + behind * (255 - alpha[i])) / 255);
            ++channel;
        }
    }
    image.ClearAlpha();
}

PageControl createPageControl(MainFrame& frame, const DialogControlRecord& record, int& nextId)
{
    PageControl control;
    control.id = nextId++;
    control.record = &record;
    control.name = record.name;
    control.condition = record.condition;
    placePageControl(frame, record, control);
    createControlWindow(frame, control);
    return control;
}

void createControlWindow(MainFrame& frame, PageControl& control)
{
    control.window = createWindow(frame, *control.record, control);
    if (!control.window) return;
    control.window->Hide();
    if (frame.installer().hasColours()) applyColours(*control.record, *control.window);
}

void showControl(const PageControl& control, bool show)
{
    if (control.window && control.window->IsShown() != show) control.window->Show(show);
}

void placePageControl(const MainFrame& frame, const DialogControlRecord& record, PageControl& control)
{
    const wxSize page = frame.getPageSize();
    const ElementLayout& layout = record.layout;
    control.x = layout.horizontal == alignRight ? page.x - px(layout.x) : px(layout.x);
    control.y = layout.vertical == alignBottom ? page.y - px(layout.y) : px(layout.y);
    control.width = lengthOf(layout.width, control.x, page.x);
    control.height = lengthOf(layout.height, control.y, page.y);
    if (const auto* picture = dynamic_cast<wxStaticBitmap*>(control.window))
        control.window->SetPosition(placeOfPicture(control, layout, picture->GetSize()));
    else if (control.window)
        control.window->SetSize(control.x, control.y, control.width, control.height);
}
