#include "installer/system/saved_registry.h"

#include "installer/system/change_lock.h"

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

bool SavedRegistry::restore() const
{
    const ChangeLock lock;
    platform::registry_transaction transaction;
    bool done = true;
    for (const platform::registry_key& key : keys_)
        done = platform::create_registry_key(key) == 0 && done;
    // What was saved first is the oldest.
    std::for_each(values_.rbegin(), values_.rend(), [&](const Value& value) {
        done = platform::create_registry_key(value.key) == 0 &&
               platform::set_registry_value(value.key, value.name, value.value) == 0 && done;
    });
    return transaction.commit() == 0 && done;
}
