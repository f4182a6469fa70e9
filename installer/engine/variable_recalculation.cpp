#include "installer/engine/variable_manager.h"
#include "installer/engine/variable_references.h"

#include <cstring>
#include <deque>

namespace {

struct Follower {
    VariableRecord* record;
    bool isDone = false;
};

} // namespace

bool VariableManager::expandDollarReferences(const char* text, std::string& result, int size)
{
    std::string expanded;
    std::string value;
    std::string_view rest = text ? text : "";
    std::string_view before;
    std::string_view name;
    while (takeDollarName(rest, before, name)) {
        expanded += before;
        if (getVariable(std::string(name).c_str(), &value) == VariableSource::none) return false;
        expanded += value;
    }
    expanded += before;
    if (static_cast<int>(expanded.size()) >= size) return false;
    result = std::move(expanded);
    return true;
}

bool VariableManager::compute(const char* expression, std::string& value, int size)
{
    std::string expanded;
    if (std::strchr(expression, '$') || !std::strchr(expression, '['))
        return expandDollarReferences(expression, value, size);
    if (!expand(expression, expanded, true) || static_cast<int>(expanded.size()) >= size) return false;
    value = std::move(expanded);
    return true;
}

int VariableManager::resetVariable(const char* name, int mode)
{
    const TUtils::LockGuard guard(lock_);
    VariableRecord record;
    if (!isValueResultOk(getVariable(name, nullptr, &record))) return -1;
    std::string value(record.initial.view());
    const bool follows = mode != 2 && !record.expression.empty();
    if (follows && !compute(record.expression.c_str(), value)) value = record.value.view();
    return setVariable(name, value.c_str(), nullptr, record.flags | textsAsGiven, nullptr);
}

void VariableManager::recalculateVariables(const VariableRecord* skip)
{
    const TUtils::LockGuard guard(lock_);
    if (!recalculates_) return;
    std::vector<Follower> followers;
    TUtils::StringHashMap<std::size_t> places; // of our own, to which names refer
    const auto collect = [&](VariableManager& manager) {
        for (unsigned i = 0; i < manager.variables_.capacity(); ++i) {
            VariableRecord& record = manager.variables_.value(i);
            if (!manager.variables_.slots()[i].key || !(record.flags & variableRecalculate)) continue;
            if (record.expression.empty()) continue; // found elsewhere, it follows nothing
            if (skip && record.name.view() == skip->name.view()) continue;
            if (&manager == this) places.insert(record.name.view(), followers.size());
            followers.push_back({&record});
        }
    };

    // A variable comes after all that its expression names; a circle is cut where it was entered.
    const auto calculate = [&](const auto& self, Follower& follower) -> void {
        if (std::exchange(follower.isDone, true)) return;
        const std::string expression(follower.record->expression.view());
        for (const auto take : {takeDollarName, takeBracketName}) {
            std::string_view rest = expression;
            std::string_view before;
            std::string_view name;
            while (take(rest, before, name)) {
                name = name.substr(name.starts_with('?'), name.find(':')); // "?NAME", "NAME:START"
                if (const std::size_t* place = places.get(name)) self(self, followers[*place]);
            }
        }
        std::string value;
        if (compute(expression.c_str(), value, 1024)) follower.record->value = value;
    };

    collect(*this);
    std::deque<TUtils::LockGuard> guards;
    for (VariableManager* manager : embedded_) {
        guards.emplace_back(manager->lock_);
        collect(*manager);
    }
    for (Follower& follower : followers)
        calculate(calculate, follower);
}
