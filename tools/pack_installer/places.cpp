#include "tools/pack_installer/places.h"

#include "installer/variables/variable_references.h"
#include "utility/path.h"

bool followsOthers(const DescriptionElement& value)
{
    const char* recalculate = value.get("Recalculate");
    const auto is = [](const auto& word) { return TUtils::sameIgnoringCase(word.view(), "recalculate"); };
    return std::ranges::any_of(value.list("Flags"), is) || (recalculate && *recalculate != '0');
}

PlaceFault Places::faultOf(std::string_view text, char sign, std::string_view owner, int depth) const
{
    const auto startOf = [text](auto take) {
        std::string_view rest = text, before, name;
        return take(rest, before, name) && before.empty() ? name : std::string_view();
    };
    const std::string_view bracketed = startOf(takeBracketName), dollar = startOf(takeDollarName);
    if (const auto name = sign == '[' ? bracketed : dollar; !name.empty())
        return faultOfVariable(name, depth);
    if (text.empty() && !owner.empty() && !isPart_ && !names_.changed.contains(owner))
        return {std::string(owner) + " is empty", false, false}; // options may fill it
    if (text.empty() || TUtils::isAbsolutePath(std::string(text).c_str())) return {};

    const std::string whole =
        (owner.empty() ? "" : std::string(owner) + " is ") + '"' + std::string(text) + '"';
    if (!bracketed.empty()) return {whole + ", where variables are $NAME", true};
    if (names_.variables.contains(dollar)) return {whole + ", where variables are [NAME]", true};
    if (text.starts_with('~')) return {whole + ". The user's folder is [$HOME]"};
    return {whole + ", which begins neither with / nor with a variable such as [DIR]"};
}

PlaceFault Places::faultOfVariable(std::string_view name, int depth) const
{
    PlaceFault fault;
    if (depth == 0) return fault;
    bool isSure = !isPart_ && !names_.changed.contains(name);
    for (const DescriptionElement& value : description_.all("Value")) {
        const char* declared = value.get("Name");
        if (!declared || declared != name) continue;
        fault = faultOfValue(value, depth - 1);
        if (fault.text.empty()) return fault;
        isSure = isSure && fault.isSure && !value.get("Condition");
    }
    fault.isSure = isSure;
    fault.isValue = true;
    // The installer completes "~/x" and "x" where it asks for a folder.
    const auto asks = [&](const DescriptionElement& field) {
        return isType(field, "Directory") && field.text() == name;
    };
    if (!fault.isNotation && std::ranges::any_of(description_.all("Field"), asks)) return {};
    return fault;
}

PlaceFault Places::faultOfValue(const DescriptionElement& value, int depth) const
{
    const std::string_view type = value.get("DataType") ? value.get("DataType") : "", text = value.text();
    const std::string_view name = value.get("Name") ? value.get("Name") : "";
    const auto is = [&](std::string_view other) { return TUtils::sameIgnoringCase(type, other); };
    if (is("checkfile")) {
        const PlaceFault fault = faultOf(text, '$', name, depth);
        return fault.isNotation ? fault : PlaceFault(); // it looks for others in the current folder
    }
    if (is("expandvar") && text.empty() && value.get("Default"))
        return faultOf(value.get("Default"), '[', name, depth);
    // What follows others understands both signs, but one at a time.
    const bool hasDollar = text.find('$') != text.npos, hasBracket = text.find('[') != text.npos;
    if (is("value"))
        return faultOf(text, followsOthers(value) && hasBracket && !hasDollar ? '[' : '$', name, depth);
    if (is("expandvar")) return faultOf(text, followsOthers(value) && hasDollar ? '$' : '[', name, depth);
    return {};
}
