#pragma once

#include <string>
#include <string_view>
#include <vector>

// Lines that a product adds to somebody's text file, each group behind its anchor: lines that follow each
// other there. Anchors are looked for in their order. The file keeps its line ends, and a last line without
// one.

struct InsertionGroup {
    std::vector<std::string> anchor, inserted;
};

// For each group the number of anchor lines, these lines, the number of lines to insert, and these. False for
// a file that ends too early or holds no group.
bool readInsertionGroups(std::string_view source, std::vector<InsertionGroup>& groups);

// Somebody's text file that gets such lines or loses them again.
class FileLineModifier
{
  public:
    FileLineModifier() = default;
    explicit FileLineModifier(std::string text) : old_(text), text_(std::move(text)) {}

    bool open(const std::string& path);
    // False when a group has no place in the text; those before it are done.
    bool applyInsertions(const std::vector<InsertionGroup>& groups);
    // Leaves inserted lines that somebody has edited since then.
    bool removeInsertions(const std::vector<InsertionGroup>& groups);
    const std::string& text() const { return text_; }
    bool save() const; // whole, or the file stays as it was

  private:
    template <typename Change>
    bool walk(const std::vector<InsertionGroup>& groups, Change change);

    std::string path_;
    std::string old_, text_;
};
