#include "installer/markup/html_translator.h"

#include <cstdio>

namespace {

// Of each line the first character is its level.
constexpr std::string_view header =
    "0<!DOCTYPE html>\n"
    "0<html>\n"
    "1<head>\n"
    "2<title>[Untitled]</title>\n"
    "2<meta http-equiv=\"content-type\" content=\"text/html; charset=UTF-8\">\n"
    "1</head>\n"
    "1<body>\n";
constexpr std::string_view footer = "1</body>\n"
                                    "0</html>\n";
constexpr std::string_view untitled = "[Untitled]";

const char* attribute(TextAlignment alignment)
{
    constexpr const char* attributes[] = {"", " align=\"left\"", " align=\"right\"", " align=\"center\"",
                                          " align=\"justify\""};
    return attributes[static_cast<int>(alignment)];
}

} // namespace

std::string htmlColour(std::uint32_t colour)
{
    char text[8];
    std::snprintf(text, sizeof text, "#%02x%02x%02x", colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF);
    return text;
}

void BasicHTMLTranslator::indent(int level)
{
    if (options_.flags & HtmlTranslatorOptions::indentLines)
        output_.append(static_cast<std::size_t>(level * options_.indentWidth), options_.indentChar);
}

void BasicHTMLTranslator::breakLine()
{
    if (options_.flags & HtmlTranslatorOptions::breakLines) output_ += options_.newlineChar;
}

void BasicHTMLTranslator::beginBlock()
{
    if (inListItem_) breakLine();
    inListItem_ = false;
    indent(options_.baseLevel + depth_);
}

void BasicHTMLTranslator::writeFrame(std::string_view lines)
{
    while (!lines.empty()) {
        const std::size_t end = lines.find('\n');
        std::string line(lines.substr(1, end - 1));
        if (const std::size_t at = line.find(untitled); at != std::string::npos && !options_.title.empty())
            line.replace(at, untitled.size(), options_.title);
        indent(lines.front() - '0');
        output_ += line;
        breakLine();
        lines.remove_prefix(end + 1);
    }
}

void BasicHTMLTranslator::beginDocument()
{
    depth_ = 0;
    output_ = options_.customHeader;
    if (!(options_.flags & HtmlTranslatorOptions::writeHeader))
        output_.clear();
    else if (output_.empty())
        writeFrame(header);
}

void BasicHTMLTranslator::endDocument()
{
    if (!(options_.flags & HtmlTranslatorOptions::writeFooter)) return;
    output_ += options_.customFooter;
    if (options_.customFooter.empty()) writeFrame(footer);
}

void BasicHTMLTranslator::beginHeading(int level)
{
    beginBlock();
    output_ += "<h" + std::to_string(level) + attribute(options_.headingAlign) + ">";
}

void BasicHTMLTranslator::endHeading(int level)
{
    output_ += "</h" + std::to_string(level) + ">";
    breakLine();
}

void BasicHTMLTranslator::beginList(ListKind kind, int first)
{
    constexpr const char* tags[] = {"<ul", "<ol", "<ol type=\"a\""};
    beginBlock();
    output_ += tags[kind];
    if (kind != bulletList && first != 1) output_ += " start=\"" + std::to_string(first) + "\"";
    output_ += ">";
    breakLine();
    ++depth_;
}

void BasicHTMLTranslator::endList(ListKind kind)
{
    --depth_;
    indent(options_.baseLevel + depth_);
    output_ += kind == bulletList ? "</ul>" : "</ol>";
    breakLine();
}

void BasicHTMLTranslator::beginListItem()
{
    indent(options_.baseLevel + depth_);
    output_ += "<li>";
    ++depth_;
    inListItem_ = true;
}

void BasicHTMLTranslator::endListItem()
{
    --depth_;
    if (!inListItem_) indent(options_.baseLevel + depth_);
    inListItem_ = false;
    output_ += "</li>";
    breakLine();
}

void BasicHTMLTranslator::beginQuote()
{
    beginBlock();
    output_ += "<blockquote>";
    breakLine();
    ++depth_;
}

void BasicHTMLTranslator::endQuote()
{
    --depth_;
    indent(options_.baseLevel + depth_);
    output_ += "</blockquote>";
    breakLine();
}

void BasicHTMLTranslator::beginParagraph()
{
    beginBlock();
    output_ += std::string("<p") + attribute(options_.paragraphAlign) + ">";
}

void BasicHTMLTranslator::endParagraph()
{
    output_ += "</p>";
    breakLine();
}

void BasicHTMLTranslator::appendText(const char* text)
{
    for (; *text; ++text) {
        switch (*text) {
        case '&':
            output_ += "&amp;";
            break;
        case '"':
            output_ += "&quot;";
            break;
        case '<':
            output_ += "&lt;";
            break;
        case '>':
            output_ += "&gt;";
            break;
        default:
            output_ += *text;
        }
    }
}

void InstallerHTMLTranslator::beginDocument()
{
    BasicHTMLTranslator::beginDocument();
    if (!options_.useColour) return;
    output_ += "<font color=\"" + htmlColour(options_.colour) + "\">";
    breakLine();
}

void InstallerHTMLTranslator::endDocument()
{
    if (options_.useColour) {
        breakLine();
        output_ += "</font>";
    }
    BasicHTMLTranslator::endDocument();
}
