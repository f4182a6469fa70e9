#pragma once

#include "installer/markup/markup_translator.h"

#include <string>
#include <string_view>
#include <vector>

enum class MarkdownNodeType {
    blank, // of lines only, like the others that a line begins
    document,
    plain,
    paragraph,
    bold,
    italic,
    bulletList,
    numberedList,
    letterList,
    listItem,
    heading1,
    heading6 = heading1 + 5,
    quote,
    compound
};

struct MarkdownNode {
    MarkdownNodeType type = MarkdownNodeType::document;
    std::string text;
    int line = -1;
    std::vector<MarkdownNode> children = {};
    int number = 1; // of a list's first item
};

struct MarkdownParseSettings {
    enum Flags {
        listNeedsBlankLine = 1, // otherwise a line such as "- a" always begins a list
        letterLists = 2,        // "a. " begins an item
        keepGoing = 4,          // after errors
        checkUtf8 = 8
    };
    int flags = listNeedsBlankLine | letterLists;
    int spacesPerLevel = 4; // of indentation
    char joinChar = ' ';    // between lines that become one
};

struct MarkdownParseResult {
    enum Flags {
        noText = 1,
        emptyText = 2,
        unresolvedMarkup = 0x10, // characters such as '*' that mark nothing; the text is complete
        badUtf8 = 0x20
    };
    int flags = 0;
    int line = -1; // of the first problem
    int column = -1;

    void merge(const MarkdownParseResult& other);
};

// The texts of a product description: paragraphs, headings, lists, quotes, bold and italic. There are no
// links, pictures, tables or pieces of code.
class MarkdownParser
{
  public:
    explicit MarkdownParser(const MarkdownParseSettings& settings = {}) : settings_(settings) {}

    MarkdownParseResult parse(const char* text);
    // Nothing before a text was parsed.
    void translate(ZGMTranslator& translator) const;

  private:
    struct Line {
        std::string raw;
        std::string text; // behind the marker
        MarkdownNodeType type = MarkdownNodeType::blank;
        int indent = 0;
        int number = 1; // of a list's item
    };
    enum class BlockState { same, blank, nested, lazy, end };

    bool has(MarkdownParseSettings::Flags flag) const { return (settings_.flags & flag) != 0; }
    bool stopsAt(const MarkdownParseResult& result) const
    {
        return result.flags != 0 && !has(MarkdownParseSettings::keepGoing);
    }
    MarkdownParseResult parseBlocks(std::string_view text);
    void readLines(std::string_view text);
    Line readLine(std::string_view raw) const;
    MarkdownParseResult checkLines() const;
    int blockEnd(int first) const;
    BlockState nextState(BlockState state, const Line& opener, const Line& line, bool seenBlank) const;
    MarkdownParseResult buildBlocks(MarkdownNode& parent, int first, int last) const;
    MarkdownParseResult buildList(MarkdownNode& list, int first, int last) const;
    MarkdownParseResult buildQuote(MarkdownNode& quote, int first, int last) const;
    MarkdownNode buildText(int first, int last) const;

    MarkdownParseSettings settings_;
    int quoteDepth_ = 0;
    std::vector<Line> lines_;
    std::vector<MarkdownNode> root_; // one, or none
};

// What all texts of a product description go through. Marks that mark nothing stay in the text.
void translateMarkdown(const std::string& text, ZGMTranslator& translator);

// Cuts the texts of a tree into bold, italic and plain ones, and takes the backslashes out.
MarkdownParseResult splitSpans(MarkdownNode& node);
