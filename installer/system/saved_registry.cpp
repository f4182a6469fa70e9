#include "installer/system/saved_registry.h"

#include "installer/system/change_lock.h"
#include "utility/ascii.h"

#include <algorithm>

void SavedRegistry::addKey(const platform::registry_key& key)
{
    std::vector<std::string> names;
    if (platform::list_registry_values(key, names) != 0) return;
    keys_.push_back(key);
    for (const std::string& name : names)
        addValue(key, name);
}

void SavedRegistry::addValue(const platform::registry_key& key, std::string_view name)
{
    platform::registry_value value;
    if (platform::read_registry_value(key, name, value) == 0)
        values_.push_back({key, std::string(name), std::move(value)});
}

SavedRegistry::Value* SavedRegistry::find(const platform::registry_key& key, std::string_view name)
{
    const auto known = std::ranges::find_if(values_, [&](const Value& value) {
        return value.key.root == key.root && TUtils::sameIgnoringCase(value.key.path, key.path) &&
               TUtils::sameIgnoringCase(value.name, name);
    });
    return known == values_.end() ? nullptr : &*known;
}

void SavedRegistry::noteState(const platform::registry_key& key, std::string_view name)
{
    if (find(key, name)) return;
    addState(key, name, false);
    values_.back().isNoted = true;
}

bool SavedRegistry::isEmpty() const
{
    return keys_.empty() && std::ranges::all_of(values_, &Value::isNoted);
}

void SavedRegistry::addState(const platform::registry_key& key, std::string_view name, bool isUnlogged)
{
    if (Value* known = find(key, name)) {
        known->isNoted = false;
        known->isRemoved = known->isRemoved || (!known->value && isUnlogged);
        return;
    }
    const std::size_t count = values_.size();
    addValue(key, name);
    if (values_.size() > count) return;
    Value missing = {key, std::string(name), std::nullopt, 0, isUnlogged};
    for (platform::registry_key level = key; !level.path.empty() && platform::find_registry_key(level) != 0;
         ++missing.newKeys)
        level.path.resize(level.path.rfind('\\') + 1 ? level.path.rfind('\\') : 0);
    values_.push_back(std::move(missing));
}

bool SavedRegistry::restore(const Value& value)
{
    if (value.value)
        return platform::create_registry_key(value.key) == 0 &&
               platform::set_registry_value(value.key, value.name, *value.value) == 0;
    if (!value.isRemoved) return true;
    platform::delete_registry_value(value.key, value.name);
    platform::registry_key key = value.key;
    std::vector<std::string> names;
    for (int count = value.newKeys; count > 0; --count) {
        const bool isThere = platform::list_registry_values(key, names) == 0;
        if (isThere && (!names.empty() || platform::delete_registry_key(key) != 0)) break;
        key.path.resize(std::min(key.path.rfind('\\'), key.path.size()));
    }
    return true;
}

bool SavedRegistry::restore() const
{
    const ChangeLock lock;
    platform::registry_transaction transaction;
    bool done = true;
    for (const platform::registry_key& key : keys_)
        done = platform::create_registry_key(key) == 0 && done;
    // What was saved first is the oldest.
    std::for_each(values_.rbegin(), values_.rend(),
                  [&](const Value& value) { done = (value.isNoted || restore(value)) && done; });
    return transaction.commit() == 0 && done;
}
