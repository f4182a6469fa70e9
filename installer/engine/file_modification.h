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

// False when a group has no place in the text; those before it are done.
bool applyInsertions(std::string& text, const std::vector<InsertionGroup>& groups);
// Leaves inserted lines that somebody has edited since then.
bool removeInsertions(std::string& text, const std::vector<InsertionGroup>& groups);
