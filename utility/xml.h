#pragma once

#include "utility/error_code.h"
#include "utility/grow_array.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class PStream;

// An XML document as a tree of elements. An element has attributes and either one text or further elements.
//
// Elements are numbered in document order, so a parent comes before its children. -1 stands for no element,
// and for the top level where a parent is meant. Paths such as "A/B/C" may begin with a slash. Names are
// compared exactly, those of attributes without regard to case. Texts and values may be null; a pointer to
// one holds until the tree changes.
class PXML
{
  public:
    struct Attribute {
        std::string name;
        std::optional<std::string> value;
    };

    int count() const { return static_cast<int>(nodes_.size()); }
    const char* name(int index) const; // null for an element outside the tree
    const char* text(int index) const;
    int parent(int index) const;
    int line(int index) const; // of the document where it begins; 0 for one that was made otherwise
    int lastLine() const { return lastLine_; } // that the parser has seen: after a failure the fault's
    std::span<const Attribute> attributes(int index) const;
    // Of several with this name the last one counts.
    const char* getAttribute(int index, std::string_view name) const;

    // The next child of this name behind the element `after`.
    int findChild(int parent, std::string_view name, int after = -1) const;
    // The same wherever it stands.
    int findNext(std::string_view name, int after = -1) const;
    void getChildren(int parent, TUtils::GrowArray<int>& list) const; // appends
    // The first element of this path, or the next one behind `start`, which is the result of the last call.
    // A missing inner element is skipped: R/X/A finds R/A. `list` gets the elements on the way.
    int findPath(std::string_view path, int start = -1, TUtils::GrowArray<int>* list = nullptr) const;
    // Only an element that has exactly this path below the parent.
    int findPathBelow(int parent, std::string_view path) const;

    // Makes what is missing of the path and gives its last element the text. With `alwaysNew` the last
    // element is a new one even if there is one already.
    int insertPath(int parent, std::string_view path, const char* text, bool alwaysNew);
    int setAttribute(int index, std::string_view name, const char* value); // -1 for an element outside

    // All of these check everything that the flags name; 127 is all, 0 nothing.
    enum ParseFlags {
        noBracketsInTags = 0x01,
        closingNames = 0x02,
        completeTags = 0x04,
        oneRoot = 0x08,
        everythingClosed = 0x10,
        tagNames = 0x20,
        attributeNames = 0x40,
        allClosingNames = 0x80 // also of elements with children, which installers never compared
    };
    // After a failure the tree is of no use.
    TUtils::ErrorCode ParseFileStrict(const char* path, int flags);
    // Reads the stream from its beginning if it isn't open, and closes it in any case.
    TUtils::ErrorCode ParseStreamStrict(PStream& stream, int flags);
    TUtils::ErrorCode ParseAndInsertStreamStrict(PStream& stream, int parent, int flags);

    // The document for a file. The text of an element with children isn't part of it.
    std::string written() const;

  private:
    class Parser;

    struct Node {
        std::string name;
        std::optional<std::string> text;
        std::vector<Attribute> attributes;
        int parent = -1;
        int firstChild = -1;
        int lastChild = -1;
        int nextSibling = -1;
        int line = 0;
    };

    bool has(int index) const { return index >= 0 && index < count(); }
    const Node& node(int index) const { return nodes_[index]; }
    Node& node(int index) { return nodes_[index]; }
    int firstChild(int parent) const;
    int append(int parent, Node added);
    bool hasPath(int index, std::string_view path) const;

    std::vector<Node> nodes_;
    int lastLine_ = 0;
    int lastTop_ = -1; // the last element of the top level; the first one is 0
};
