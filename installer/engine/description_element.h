#pragma once

#include "utility/console.h"
#include "utility/grow_array.h"
#include "utility/xml.h"

#include <span>

// Words that a description uses, with what they stand for.
struct NamedValue {
    std::string_view name;
    int value;
};
using NamedValues = std::span<const NamedValue>;

// Without regard to case. Null when the text is none of them, or missing.
const NamedValue* findName(NamedValues names, const char* text);
int valueOf(NamedValues names, const char* text, int otherwise = 0);

// An element of the description, with what the readers ask of it. Attributes that are missing are null, a
// missing text is empty.
class DescriptionElement
{
  public:
    DescriptionElement(const PXML& tree, int index, PConsole* log) : tree_(tree), index_(index), log_(log) {}

    int index() const { return index_; }
    bool exists() const { return tree_.name(index_) != nullptr; }
    const char* name() const;
    bool is(std::string_view name) const; // without regard to case
    const char* text() const;
    const char* get(std::string_view attribute) const { return tree_.getAttribute(index_, attribute); }
    int number(std::string_view attribute, int otherwise) const;
    // The same with a warning for what isn't a number.
    int checkedNumber(const char* attribute, int otherwise) const;
    // The words of a list with semicolons.
    TUtils::CharStringArray list(std::string_view attribute) const;

    std::vector<DescriptionElement> children() const;
    DescriptionElement child(std::string_view name) const;

  private:
    const PXML& tree_;
    int index_;
    PConsole* log_;
};
