#include "installer/engine/variable_manager.h"

#include <algorithm>
#include <deque>
#include <optional>

namespace {

bool belongsToName(char c)
{
    return c == '$' || c == '_' || (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

// The next $NAME, without its first '$'. The text keeps what follows; `before` gets what stood in front.
std::optional<std::string_view> takeDollarName(std::string_view& text, std::string* before = nullptr)
{
    const std::size_t start = std::min(text.find('$'), text.size());
    if (before) before->append(text.substr(0, start));
    text.remove_prefix(start);
    if (text.empty()) return {};
    const auto end = std::find_if_not(text.begin() + 1, text.end(), belongsToName);
    const std::string_view name = text.substr(1, static_cast<std::size_t>(end - text.begin()) - 1);
    text.remove_prefix(name.size() + 1);
    return name;
}

struct Follower {
    VariableRecord* record;
    bool isDone = false;
};

} // namespace

bool VariableManager::expandDollarReferences(const char* text, std::string& result, int size)
{
    std::string expanded;
    std::string value;
    for (std::string_view rest = text ? text : ""; const auto name = takeDollarName(rest, &expanded);) {
        if (getVariable(std::string(*name).c_str(), &value) == VariableSource::none) return false;
        expanded += value;
    }
    if (static_cast<int>(expanded.size()) >= size) return false;
    result = std::move(expanded);
    return true;
}

int VariableManager::resetVariable(const char* name, int mode)
{
    const TUtils::LockGuard guard(lock_);
    VariableRecord record;
    if (!isValueResultOk(getVariable(name, nullptr, &record))) return -1;
    std::string value(record.initial.view());
    if (mode != 2 && !expandDollarReferences(record.expression.c_str(), value)) value = record.value.view();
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
            if (skip && record.name.view() == skip->name.view()) continue;
            if (&manager == this) places.insert(record.name.view(), followers.size());
            followers.push_back({&record});
        }
    };

    // A variable comes after all that its expression names; a circle is cut where it was entered.
    const auto calculate = [&](const auto& self, Follower& follower) -> void {
        if (std::exchange(follower.isDone, true)) return;
        const std::string expression(follower.record->expression.view());
        for (std::string_view rest = expression; const auto name = takeDollarName(rest);)
            if (const std::size_t* place = places.get(*name)) self(self, followers[*place]);
        std::string value;
        if (expandDollarReferences(expression.c_str(), value, 1024)) follower.record->value = value;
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
