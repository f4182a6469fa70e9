/*
 * Walks a description along the vocabulary and collects the names it gives itself: elements that
 * something runs and variables that something sets. The constructor goes through the tree twice
 * with visit. On the way visitBelow asks meaningOf about each element, and meaningOf in turn
 * depends on the actions found so far; add sorts the names by the sign of their attribute. Later
 * calls of visit work with the completed sets.
 */
#include "tools/pack_installer/described_names.h"

#include "installer/description/run_actions.h"
#include "utility/split_text.h"

namespace {

// "Log:None|Cleanup"
KnownAttribute attributeOf(std::string_view text)
{
    // The character that ends the name becomes the sign: "Log:None|Cleanup" gives the name Log,
    // the sign ':' and the words None and Cleanup. Without such a character the whole text is the
    // name, and the sign stays a space.
    const std::size_t end = std::min(text.find_first_of(vocabulary::attributeEnds), text.size());
    KnownAttribute attribute{.name = text.substr(0, end)};
    if (end == text.size()) return attribute;
    attribute.sign = text[end];
    text.remove_prefix(end + 1);
    // A second colon, right behind the sign, sets isExact and belongs to no word.
    attribute.isExact = text.starts_with(':');
    if (attribute.isExact) text.remove_prefix(1);
    while (!text.empty()) {
        const std::size_t bar = std::min(text.find('|'), text.size());
        attribute.words.push_back(text.substr(0, bar));
        // The last word has no bar behind it, and remove_prefix must not go beyond the end.
        text.remove_prefix(std::min(bar + 1, text.size()));
    }
    return attribute;
}

void addAttributes(std::string_view list, std::vector<KnownAttribute>& attributes)
{
    while (!list.empty()) {
        const std::size_t end = std::min(list.find(' '), list.size());
        // Two spaces in a row give an empty item, which is no attribute.
        if (end > 0) attributes.push_back(attributeOf(list.substr(0, end)));
        list.remove_prefix(std::min(end + 1, list.size()));
    }
}

bool isIn(std::string_view name, std::string_view list)
{
    return vocabulary::has(list, name, " ", " ");
}

} // namespace

bool isType(const DescriptionElement& element, Word type)
{
    const char* text = element.get("Type");
    return text && TUtils::sameIgnoringCase(text, type);
}

const char* KnownAttribute::of(const PXML& tree, int element) const
{
    return name == "." ? tree.text(element) : tree.getAttribute(element, name);
}

std::vector<std::string> partsOf(std::string_view text, char separator)
{
    TUtils::CharStringArray items;
    TUtils::splitString(std::string(text).c_str(), separator, items);
    std::vector<std::string> parts;
    for (const TUtils::CharString& item : items)
        parts.emplace_back(item.view());
    return parts;
}

std::string behindPrefix(const std::string& action, std::string_view prefix)
{
    // An action shorter than the prefix is compared as it is and doesn't match. One that is
    // nothing but the prefix gives an empty text, too, so callers can't tell it from another
    // action.
    const bool found = TUtils::sameIgnoringCase(std::string_view(action).substr(0, prefix.size()), prefix);
    return found ? action.substr(prefix.size()) : "";
}

std::vector<std::string> buttonActionsOf(const DescriptionElement& element)
{
    // A Button has its actions in Action, a TextWithLinks in its Description; both separate them
    // with semicolons.
    const char* actions = element.is("Button")               ? element.get("Action")
                          : isType(element, "TextWithLinks") ? element.get("Description")
                                                             : nullptr;
    return partsOf(actions ? actions : "", ';');
}

DescribedNames::DescribedNames(const PXML& tree) : tree_(tree)
{
    // The actions that were found in the first round set variables, too.
    for (int round = 0; round < 2; ++round)
        visit([this](const DescriptionElement& element, std::string_view,
                     const std::optional<ElementMeaning>& meaning) {
            if (!meaning) return;
            for (const KnownAttribute& attribute : meaning->attributes)
                add(element, attribute);
            for (const std::string& action : buttonActionsOf(element)) {
                if (const std::string tag = behindPrefix(action, "Run:"); !tag.empty()) actions.insert(tag);
                // "[DIR]=x" has its bracket at 4, so 3 characters are taken: DIR.
                if (action.starts_with('[')) variables.insert(action.substr(1, action.find(']') - 1));
            }
            if (element.is("Trigger") && isType(element, "RunActions") && element.get("Value"))
                actions.insert(element.get("Value"));
        });
    variables.insert({"CUSTOMIZE", "MTLLIB_DOWNLOAD_DIR"}); // buttons and the engine set them
    // The order of these steps matters. asked first loses what something else sets as well, then
    // joins the variables. changed is copied before the names of DefValues come in, so it holds a
    // declared name only if something else sets that, too.
    for (const std::string& name : variables)
        asked.erase(name);
    variables.insert(asked.begin(), asked.end());
    changed = variables;
    variables.insert(declared.begin(), declared.end());
}

void DescribedNames::add(const DescriptionElement& element, const KnownAttribute& attribute)
{
    const char* text = attribute.of(tree_, element.index());
    if (!text || !*text) return;
    // The sign '#' marks the name of an element with actions, '=' that of a variable; other signs
    // name nothing.
    if (attribute.sign == '#') actions.insert(text);
    if (attribute.sign != '=') return;
    // Only the text of a Field counts as asked; a variable in another attribute of a Field goes to
    // the variables.
    const bool isAsked = element.is("Field") && attribute.name == ".";
    (isAsked ? asked : element.is("Value") ? declared : variables).insert(text);
}

void DescribedNames::visit(const Visit& visit) const
{
    // The children of element 0 have the empty place, which meaningOf takes for the top level.
    visitBelow(DescriptionElement(tree_, 0, nullptr), "", visit);
}

void DescribedNames::visitBelow(const DescriptionElement& parent, std::string_view place,
                                const Visit& visit) const
{
    for (const DescriptionElement& element : parent.children()) {
        const std::optional<ElementMeaning> meaning = meaningOf(element, place);
        visit(element, place, meaning);
        // The place is a view that may point into the element's name, so meaning and element have
        // to outlive the call. Without a meaning the walk doesn't go deeper.
        if (meaning) visitBelow(element, meaning->holds, visit);
    }
}

std::optional<ElementMeaning> DescribedNames::meaningOf(const DescriptionElement& element,
                                                        std::string_view place) const
{
    // Unless the vocabulary names another place, an element's children stand in a place called
    // like the element itself.
    ElementMeaning meaning{.holds = element.name()};
    if (place == "actions" || place == "page") {
        // Run actions are looked up first, so in these two places they win over an entry of the
        // same name in vocabulary::elements.
        if (const NamedRunAction* action = findName(runActions, element.name())) {
            addAttributes(vocabulary::action, meaning.attributes);
            addAttributes(action->attributes, meaning.attributes);
            return meaning;
        }
    }
    const bool isOutside = place == "Installation" || place == "Desc";
    for (const KnownElement& known : vocabulary::elements) {
        // An entry without a place fits in Installation and Desc. The first entry that fits
        // decides, so the order of vocabulary::elements matters; "*" takes each name.
        const bool isHere = isIn(place, known.place) || (isOutside && known.place.empty());
        if (!isHere || (known.names != "*" && !isIn(element.name(), known.names))) continue;
        addAttributes(known.attributes, meaning.attributes);
        addAttributes(known.shared, meaning.attributes);
        if (!known.holds.empty()) meaning.holds = known.holds;
        return meaning;
    }
    // At the top level an unknown element has a meaning only if something runs it. That's why the
    // constructor needs its second round: an element may stand before the button that names it,
    // and its actions are visited only once the name is known.
    if (!place.empty() || !actions.contains(element.name())) return {};
    addAttributes("Condition?", meaning.attributes);
    meaning.holds = "actions";
    return meaning;
}
