#pragma once

#include "platform/registry.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Keys and values of the registry as they were before a change, so that they can come back. What isn't there
// when it is added isn't kept.
class SavedRegistry
{
  public:
    void addKey(const platform::registry_key& key); // with its values
    void addValue(const platform::registry_key& key, std::string_view name);
    // The value as it is now, before the first of several changes. One that isn't there goes again if it
    // `isUnlogged`: nothing else would remove it.
    void addState(const platform::registry_key& key, std::string_view name, bool isUnlogged);
    // The same before a change that the log takes back: this comes back only if others follow.
    void noteState(const platform::registry_key& key, std::string_view name);
    bool isEmpty() const;
    bool restore() const; // false when something of it failed

  private:
    struct Value {
        platform::registry_key key;
        std::string name;
        std::optional<platform::registry_value> value;
        int newKeys = 0;
        bool isRemoved = false;
        bool isNoted = false; // nothing but changes that the log takes back so far
    };
    Value* find(const platform::registry_key& key, std::string_view name);
    static bool restore(const Value& value);

    std::vector<platform::registry_key> keys_;
    std::vector<Value> values_;
};
