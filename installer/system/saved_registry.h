#pragma once

#include "platform/registry.h"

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
    bool isEmpty() const { return keys_.empty() && values_.empty(); }
    bool restore() const; // false when something of it failed

  private:
    struct Value {
        platform::registry_key key;
        std::string name;
        platform::registry_value value;
    };
    std::vector<platform::registry_key> keys_;
    std::vector<Value> values_;
};
