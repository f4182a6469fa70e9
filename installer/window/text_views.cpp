#include "installer/window/text_views.h"

#include "installer/markup/html_text.h"
#include "installer/markup/markdown_parser.h"
#include "installer/markup/plain_text_translator.h"
#include "installer/ui/payload_text.h"
#include "installer/ui/text_style.h"
#include "installer/window/html_window.h"
#include "installer/window/passive_panel.h"
#include "installer/window/rich_edit_translator.h"
#include "installer/window/rtf_callback.h"
#include "installer/window/scrolled_text.h"
#include "installer/window/theme.h"
#include "installer/window/ui_scale.h"
#include "installer/window/wx_gui.h"
#include "installer/window/wx_text.h"
#include "utility/ascii.h"
#include "utility/split_text.h"

#include <algorithm>
#include <optional>
#include <wx/settings.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

namespace {

struct LongText {
    std::string text;
    TextStyleAttributes style;
    bool isThemed = false; // else these are the desktop's
    std::optional<Colour> colour;
    wxColour background;
};

// Where the page's text begins, whoever wrote its tags.
std::size_t textStart(const std::string& page)
{
    std::string lower = page;
    std::ranges::transform(lower, lower.begin(), TUtils::lowerCase);
    const std::size_t body = lower.find("<body"), end = lower.find('>', body);
    return body == std::string::npos || end == std::string::npos ? 0 : end + 1;
}

Colour linkColour(InstallExchangeInfo& installer, const LongText& content)
{
    if (!content.isThemed) return wxSystemSettings::GetColour(wxSYS_COLOUR_HOTLIGHT).GetRGBA();
    const Colour links = installer.getThemeColour(ThemeEntry::linkButtons);
    return links != unsetColour ? links : *content.colour;
}

wxWindow* createHtmlView(MainFrame& frame, const LongText& content, int id, wxPoint position, wxSize size)
{
    auto* view = new wxCustomHtmlWindow(frame, id, position, size);
    const wxFont usual = wxSystemSettings::GetFont(wxSYS_DEFAULT_GUI_FONT);
    view->SetStandardFonts(content.style.fontSize > 0 ? content.style.fontSize : -1, usual.GetFaceName());
    view->SetBorders(px(10));
    std::string page;
    if (content.style.isMarkdown) {
        InstallerHTMLTranslator translator({.headingAlign = content.style.hAlign,
                                            .paragraphAlign = content.style.tAlign,
                                            .useColour = content.colour.has_value(),
                                            .colour = content.colour.value_or(0)});
        translateMarkdown(content.text, translator);
        page = listsForWindows(translator.text());
    } else {
        page = listsForWindows(content.text);
        if (content.isThemed && content.colour)
            page.insert(textStart(page), "<font color=\"" + htmlColour(*content.colour) + "\">");
    }
    if (content.colour) {
        const Colour links = linkColour(frame.installer(), content);
        const std::string background = toUtf8(content.background.GetAsString(wxC2S_HTML_SYNTAX));
        // The page's own colours give way to a theme, but not to the desktop.
        page.insert(content.isThemed ? textStart(page) : 0, "<body bgcolor=\"" + background + "\" text=\"" +
                                                                htmlColour(*content.colour) + "\" link=\"" +
                                                                htmlColour(links) + "\">");
    }
    view->SetPage(toWx(page));
    return view;
}

constexpr long boxStyle = wxTE_MULTILINE | wxTE_READONLY | wxBORDER_STATIC | wxVSCROLL;

wxWindow* createPlainView(MainFrame& frame, const LongText& content, int id, wxPoint position, wxSize size)
{
    auto* view = new wxTextCtrl(frame.panel(), id, "", position, size, boxStyle);
    wxFont font = wxSystemSettings::GetFont(wxSYS_DEFAULT_GUI_FONT);
    if (content.style.fontSize > 0) font.SetPointSize(content.style.fontSize);
    view->SetFont(font);
    if (content.colour) view->SetForegroundColour(opaque(*content.colour));
    std::string text = content.text;
    std::erase(text, '\r');
    if (content.style.isMarkdown) {
        InstallerPlainTextTranslator translator({.indentChar = '\t', .indentWidth = 1});
        translateMarkdown(text, translator);
        text = translator.text();
    }
    view->ChangeValue(toWx(text));
    addTextMargins(*view);
    return view;
}

wxWindow* createRichView(MainFrame& frame, const LongText& content, int id, wxPoint position, wxSize size)
{
    auto* view = new wxRichTextCtrl(frame.panel(), id, "", position, size, boxStyle);
    wxRichTextAttr style = view->GetBasicStyle();
    if (content.style.fontSize > 0) style.SetFontPointSize(content.style.fontSize);
    if (content.colour) style.SetTextColour(opaque(*content.colour));
    view->SetBasicStyle(style);
    view->GetBuffer().SetMargins(px(6));
    if (content.style.isMarkdown) {
        WxRichEditTranslator translator(*view);
        translateMarkdown(content.text, translator);
    } else if (!isRtf(content.text)) {
        RichTextPage page(*view);
        TUtils::CharStringArray lines;
        TUtils::splitString(content.text.c_str(), '\n', lines, TUtils::splitKeepEmpty);
        for (const TUtils::CharString& line : lines) {
            page.beginParagraph();
            page.addText(line.view(), {});
        }
    } else {
        wxRTFCallback callback(*view);
        std::string text;
        RtfTextExtractor(&callback).extract(content.text, 0, text);
    }
    return view;
}

} // namespace

wxWindow* createLongTextView(MainFrame& frame, const DialogControlRecord& record, int id, wxPoint position,
                             wxSize size)
{
    LongText content;
    content.text = loadPayloadText(frame.ui().engine(), record.text.c_str());
    if (content.text.empty()) return nullptr;
    const int usualSize = wxSystemSettings::GetFont(wxSYS_DEFAULT_GUI_FONT).GetPointSize();
    content.style = parseStyleAttributes(record.details.c_str(), usualSize);
    content.isThemed = frame.installer().isThemeApplied();
    const auto& colours = record.layout.colours;
    if (!content.isThemed) { // on the desktop's paper, unless it has its own
        const bool hasPaper = frame.installer().hasColours() && colours[backgroundColour] != unsetColour;
        const bool hasInk = hasPaper && colours[foregroundColour] != unsetColour;
        content.colour = hasInk ? colours[foregroundColour]
                                : wxSystemSettings::GetColour(wxSYS_COLOUR_WINDOWTEXT).GetRGBA();
        content.background =
            hasPaper ? opaque(colours[backgroundColour]) : wxSystemSettings::GetColour(wxSYS_COLOUR_WINDOW);
    } else {
        const Colour usual = frame.installer().getThemeColour(ThemeEntry::activeText);
        for (const Colour colour : {usual, colours[foregroundColour]})
            if (colour != unsetColour) content.colour = colour;
        content.background = colours[backgroundColour] != unsetColour ? opaque(colours[backgroundColour])
                                                                      : frame.panel()->GetBackgroundColour();
    }
    const auto create = record.type == ControlType::htmlText    ? createHtmlView
                        : record.type == ControlType::plainText ? createPlainView
                                                                : createRichView;
    wxWindow* view = create(frame, content, id, position, size);
    showScrollbars(*view);
    if (content.colour) view->SetBackgroundColour(content.background);
    return view;
}

wxWindow* createTextView(MainFrame& frame, const DialogControlRecord& record, int id, wxPoint position,
                         wxSize size)
{
    if (record.text.isNull()) return nullptr;
    std::string text(frame.variables().expandToString(record.text.c_str()).view());
    std::erase_if(text, [](char c) { return (static_cast<unsigned char>(c) < 32 && c != '\n') || c == 127; });

    long style = wxST_NO_AUTORESIZE;
    bool isBold = false, isItalic = false;
    TUtils::CharStringArray details;
    TUtils::splitString(record.details.c_str(), ';', details);
    for (const TUtils::CharString& detail : details) {
        const auto is = [&](Word name) { return TUtils::sameIgnoringCase(detail.view(), name); };
        if (is("center")) style |= wxALIGN_CENTRE_HORIZONTAL;
        if (is("right")) style |= wxALIGN_RIGHT;
        isBold |= is("bold");
        isItalic |= is("italics");
    }
    auto* panel = new PassivePanel(frame.panel(), id, position, size, wxTAB_TRAVERSAL | wxBORDER_NONE);
    // The window finds the texts that it changes by this name.
    auto* label = new wxStaticText(panel, wxID_ANY, "", wxDefaultPosition, size, style,
                                   "WrappedStaticText_PrivateName");
    wxFont font = MakeFont(record.layout.fontSize, record.layout.fontWeight, panel);
    if (isBold) font.SetWeight(wxFONTWEIGHT_BOLD);
    if (isItalic) font.SetStyle(wxFONTSTYLE_ITALIC);
    label->SetFont(font);
    label->SetLabelText(toWx(text));
    frame.bindDragHandlers(label);
    const Colour colour = record.layout.colours[foregroundColour];
    if (frame.installer().hasColours() && colour != unsetColour) label->SetForegroundColour(opaque(colour));
    return panel;
}
