#include "installer/markup/html_text.h"
#include "installer/markup/markdown_parser.h"
#include "installer/markup/plain_text_translator.h"
#include "installer/markup/rtf_text_extractor.h"
#include "installer/markup/text_width.h"
#include "installer/ui/console_ui.h"
#include "installer/ui/payload_text.h"
#include "installer/ui/text_style.h"
#include "utility/color_print.h"

#include <cstdio>

namespace {

std::string fromMarkdown(const std::string& text, int width)
{
    InstallerPlainTextTranslator translator({.lineWidth = std::max(width, 80)});
    translateMarkdown(text, translator);
    return translator.text();
}

std::string fromPlainText(std::string text, int width)
{
    std::erase(text, '\r');
    std::string lines;
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find('\n', start), text.size());
        const std::string_view line = std::string_view(text).substr(start, end - start);
        if (textWidth(line) > width)
            reflowLine(line, width, lines);
        else
            lines.append(line).append("\n");
        start = end + 1;
    }
    return lines;
}

// Some terminals don't tell, and some say 0.
int lineWidth()
{
    int columns = 0, rows = 0;
    const bool isKnown = TUtils::getConsoleSize(&columns, &rows) && columns > 2;
    return (isKnown ? columns : 80) - 2;
}

// Rows of a page; 0 when the text comes in one piece.
int pageRows()
{
    int columns = 0, rows = 0;
    return TUtils::getConsoleSize(&columns, &rows) && rows > 2 ? rows - 2 : 0;
}

} // namespace

// A licence, or news of the product.
void ConsoleUI::showLongText(const DialogControlRecord& control)
{
    const TextStyleAttributes style = parseStyleAttributes(control.details.c_str());
    const bool isShown = !quiet_ || style.ignoresQuiet || saysWhy_;
    if (!isShown || installer_->getVariableManager()->evaluateCondition(control.condition.c_str()) == 0)
        return;
    std::string text = loadPayloadText(*installer_, control.text.c_str());
    if (text.empty()) return;
    const int width = lineWidth();
    if (style.isMarkdown)
        text = fromMarkdown(text, width);
    else if (control.type == ControlType::htmlText)
        text = fromPlainText(textOfHtml(text), width);
    else if (control.type == ControlType::plainText || !isRtf(text))
        text = fromPlainText(std::move(text), width);
    else if (std::string rtf = std::move(text); !RtfTextExtractor().extract(rtf, width, text))
        PConsole::print(installer_->log(), "WARNING: The end of the text %s is missing.",
                        control.text.c_str());
    if (text.empty()) return;

    input_->waitForEnter("Press Enter to continue...");
    if (isCancelled()) return;
    const bool hadProgressLine = hasProgressLine_;
    if (hadProgressLine) wipeProgressLine();
    printPages(text, !quiet_ || style.ignoresQuiet);
    hasProgressLine_ = hadProgressLine;
}

void ConsoleUI::printPages(std::string_view text, bool waits)
{
    while (!text.empty() && !isCancelled()) {
        std::size_t end = 0;
        const int rows = waits ? pageRows() : 0;
        for (int row = 0; end < text.size() && (rows == 0 || row < rows); ++row)
            end = std::min(text.find('\n', end), text.size() - 1) + 1;
        std::fwrite(text.data(), 1, end, stdout);
        text.remove_prefix(end);
        if (text.empty()) break;
        input_->waitForEnter("\nPress ENTER for the next page...");
        std::fputs("\n\n\n", stdout);
    }
    std::fflush(stdout);
}
