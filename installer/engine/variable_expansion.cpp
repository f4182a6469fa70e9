#include "installer/engine/condition.h"
#include "installer/engine/variable_manager.h"
#include "installer/engine/variable_references.h"
#include "platform/environment.h"
#include "utility/integer_text.h"
#include "utility/split_text.h"

#include <algorithm>
#include <cstring>

VariableSource VariableManager::getVariable(const char* name, std::string* value, VariableRecord* record)
{
    const TUtils::LockGuard guard(lock_);
    if (value) value->clear();
    if (!name || !*name) return VariableSource::none;
    if (*name == '?') {
        if (!name[1]) return VariableSource::none;
        std::string tested;
        const bool isSet = getVariable(name + 1, &tested) != VariableSource::none && !tested.empty();
        if (value) *value = isSet ? "1" : "0";
        return VariableSource::computed;
    }
    if (std::strchr(name, ':')) return getPiece(name, value, record);
    if (const auto [manager, inner] = findEmbedded(name);
        manager && manager->getVariable(inner, value, record) != VariableSource::none)
        return VariableSource::embedded;
    return lookUp(name, value, record);
}

VariableSource VariableManager::getInitialValue(const char* name, std::string& value)
{
    VariableRecord record;
    const VariableSource source = getVariable(name, &value, &record);
    if (isValueResultOk(source)) value = record.initial.view();
    return source;
}

VariableSource VariableManager::lookUp(const char* name, std::string* value, VariableRecord* record)
{
    if (*name == '$') {
        const auto text = platform::get_environment(name + 1);
        if (!text) {
            PConsole::print(log_, "WARNING: Environment variable \"%s\" is not defined!", name + 1);
            return VariableSource::none;
        }
        if (value) *value = *text;
        return VariableSource::computed;
    }
    if (predefined_ && predefined_->getPredefinedVariable(name, value)) return VariableSource::computed;
    if (value) value->clear();
    const VariableRecord* found = variables_.get(name);
    if (!found) return VariableSource::none;
    if (value) *value = found->value.view();
    if (record) *record = *found;
    return VariableSource::stored;
}

namespace {

// Where a piece of the value begins or ends: a number, or "#text", which is looked for from `from` on. False
// for anything else.
bool findPosition(const char* modifier, const std::string& value, std::size_t from, std::size_t& position,
                  bool behindText)
{
    if (modifier[0] == '#' && modifier[1]) {
        const std::size_t found = value.find(modifier + 1, from);
        if (found != value.npos) position = found + (behindText ? std::strlen(modifier + 1) : 0);
        return true;
    }
    std::int32_t number = 0;
    if (!TUtils::parseInt32Strict(&number, modifier)) return false;
    position = std::min(from + static_cast<std::size_t>(std::max(number, 0)), value.size());
    return true;
}

} // namespace

// "NAME:START:LENGTH"
VariableSource VariableManager::getPiece(const char* name, std::string* value, VariableRecord* record)
{
    TUtils::StringPair reference;
    TUtils::splitAtSeparator(reference, name, ':');
    const VariableSource source = getVariable(reference.first.c_str(), value, record);
    if (source == VariableSource::none || !value || reference.second.empty()) return source;

    TUtils::StringPair piece;
    TUtils::splitAtSeparator(piece, reference.second.c_str(), ':');
    std::size_t start = 0;
    if (!piece.first.empty() && !findPosition(piece.first.c_str(), *value, 0, start, true))
        PConsole::print(log_, "WARNING: Invalid modifier used for substring of a variable: [%s]", name);
    std::size_t end = value->size();
    if (!piece.second.empty() && !findPosition(piece.second.c_str(), *value, start, end, false))
        PConsole::print(log_, "WARNING: Invalid modifier used for length of a substring of variable: [%s]",
                        name);
    *value = value->substr(start, end - start);
    return source;
}

// False for an unknown name, whose value is the reference itself.
bool VariableManager::expandReference(std::string_view name, const char* expression, std::string& value)
{
    std::string known(name);
    if (known.size() > 1024) {
        known.resize(1023);
        PConsole::print(log_, "WARNING: Variable [%s] is too long in the expression \"%s\"", known.c_str(),
                        expression);
    }
    if (getVariable(known.c_str(), &value) != VariableSource::none) return true;
    PConsole::print(log_, "WARNING: Variable [%s] is not initialized in the expression: \"%s\"",
                    known.c_str(), expression);
    value = "[" + known + "]";
    return false;
}

bool VariableManager::expand(const char* expression, std::string& result, bool strict)
{
    std::string expanded;
    std::string value;
    std::string_view rest = expression ? expression : "";
    std::string_view before;
    std::string_view name;
    bool isExpanded = !rest.empty();
    while (isExpanded && takeBracketName(rest, before, name)) {
        expanded += before;
        isExpanded = expandReference(name, expression, value) || !strict;
        expanded += value;
    }
    expanded += before;
    if (!isExpanded) expanded.clear();
    result = std::move(expanded); // only now: it may be the expression
    return isExpanded;
}

TUtils::CharString VariableManager::expandToString(const char* expression, bool strict)
{
    std::string result;
    return expand(expression, result, strict) ? TUtils::CharString(result) : TUtils::CharString();
}

int VariableManager::evaluateCondition(const char* condition)
{
    std::string_view rest = condition ? condition : "";
    if (rest.empty()) return 1;

    // The quotes in the value of '[DIR]' don't end its text. Elsewhere a value may be a piece of the
    // condition.
    std::string expanded;
    std::vector<std::size_t> literal;
    bool isQuoted = false;
    const auto add = [&](std::string_view text) {
        if (std::ranges::count(text, '\'') % 2) isQuoted = !isQuoted;
        expanded += text;
    };
    std::string value;
    std::string_view before;
    std::string_view name;
    while (takeBracketName(rest, before, name)) {
        add(before);
        expandReference(name, condition, value);
        if (!isQuoted) {
            add(value);
            continue;
        }
        for (std::size_t i = value.find('\''); i != value.npos; i = value.find('\'', i + 1))
            literal.push_back(expanded.size() + i);
        expanded += value;
    }
    add(before);
    const int result = evaluateExpandedCondition(expanded, literal);
    if (result < 0) PConsole::print(log_, "WARNING: Encountered errors in condition: \"%s\"", condition);
    return result;
}
