#pragma once

#include "installer/description/description_element.h"

#include <functional>
#include <optional>
#include <set>
#include <string>

// An attribute that an element may have, with the sign that says what it holds: see
// installer/description/vocabulary.h.
struct KnownAttribute {
    std::string_view name; // "." for the element's text
    char sign = ' ';
    bool isExact = false;
    std::vector<std::string_view> words;

    const char* of(const PXML& tree, int element) const; // null when it's missing
};

// What the vocabulary says of an element.
struct ElementMeaning {
    std::vector<KnownAttribute> attributes;
    std::string_view holds; // the place of its own elements
};

// The names that a description gives itself: elements with actions, and variables.
class DescribedNames
{
  public:
    explicit DescribedNames(const PXML& tree);

    // Calls it for each element with the place where it stands, from the outside in. There is no meaning for
    // one that nobody reads; what it holds is left out.
    using Visit = std::function<void(const DescriptionElement& element, std::string_view place,
                                     const std::optional<ElementMeaning>& meaning)>;
    void visit(const Visit& visit) const;

    std::set<std::string, std::less<>> actions;   // elements that something runs
    std::set<std::string, std::less<>> variables; // all that something sets
    std::set<std::string, std::less<>> declared;  // those of DefValues
    std::set<std::string, std::less<>> changed;   // those that pages, triggers and actions set
    std::set<std::string, std::less<>> asked;     // those that only fields set

  private:
    std::optional<ElementMeaning> meaningOf(const DescriptionElement& element, std::string_view place) const;
    void visitBelow(const DescriptionElement& parent, std::string_view place, const Visit& visit) const;
    void add(const DescriptionElement& element, const KnownAttribute& attribute);

    const PXML& tree_;
};

bool isType(const DescriptionElement& element, Word type); // by its attribute Type

// What the buttons and links of this element do, one by one; nothing for other elements.
std::vector<std::string> buttonActionsOf(const DescriptionElement& element);
// Behind the prefix of an action such as "Run:Setup"; nothing for another one.
std::string behindPrefix(const std::string& action, std::string_view prefix);

// The elements of a list with this separator.
std::vector<std::string> partsOf(std::string_view text, char separator);
