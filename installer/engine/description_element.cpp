#include "installer/engine/description_element.h"

#include "utility/integer_text.h"
#include "utility/same_text.h"
#include "utility/split_text.h"

#include <algorithm>

const NamedValue* findName(NamedValues names, const char* text)
{
    if (!text) return nullptr;
    const auto found = std::ranges::find_if(
        names, [text](const NamedValue& known) { return TUtils::sameIgnoringCase(known.name, text); });
    return found == names.end() ? nullptr : &*found;
}

int valueOf(NamedValues names, const char* text, int otherwise)
{
    const NamedValue* found = findName(names, text);
    return found ? found->value : otherwise;
}

const char* DescriptionElement::name() const
{
    const char* name = tree_.name(index_);
    return name ? name : "";
}

bool DescriptionElement::is(std::string_view name) const
{
    return TUtils::sameIgnoringCase(this->name(), name);
}

const char* DescriptionElement::text() const
{
    const char* text = tree_.text(index_);
    return text ? text : "";
}

int DescriptionElement::number(std::string_view attribute, int otherwise) const
{
    const char* text = get(attribute);
    return text ? TUtils::parseInt(text) : otherwise;
}

int DescriptionElement::checkedNumber(const char* attribute, int otherwise) const
{
    const char* text = get(attribute);
    std::int32_t number = otherwise;
    if (text && !TUtils::parseInt32Strict(&number, text))
        PConsole::print(log_, "WARNING: Failed parsing value of %s (integer expected, got: %s)", attribute,
                        text);
    return number;
}

TUtils::CharStringArray DescriptionElement::list(std::string_view attribute) const
{
    TUtils::CharStringArray items;
    TUtils::splitString(get(attribute), ';', items);
    return items;
}

std::vector<DescriptionElement> DescriptionElement::children() const
{
    TUtils::GrowArray<int> indices;
    if (exists()) tree_.getChildren(index_, indices);
    std::vector<DescriptionElement> elements;
    for (const int index : indices)
        elements.emplace_back(tree_, index, log_);
    return elements;
}

DescriptionElement DescriptionElement::child(std::string_view name) const
{
    return {tree_, exists() ? tree_.findChild(index_, name) : -1, log_};
}
