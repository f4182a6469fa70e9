#pragma once

#include "platform/registry.h"
#include "utility/error_code.h"

#include <optional>
#include <string>

namespace TUtils {

// An open key of the registry, or one of its roots. To create, list, set and delete, hand place() to the
// operations of platform/registry.h.
class RegistryKey
{
  public:
    enum Flags : std::uint32_t { readAccess = 1, writeAccess = 2, view32 = 4 };

    RegistryKey() = default;
    explicit RegistryKey(platform::registry_root root) : predefined_(true), place_{root} {}

    // The base may be this key. After a failure the key is as it was.
    ErrorCode open(const RegistryKey& base, const char* subKey, std::uint32_t flags);
    void close() { openFlags_ = 0; } // roots stay what they are
    std::uint32_t openFlags() const { return openFlags_; }
    const platform::registry_key& place() const { return place_; }

  private:
    bool predefined_ = false;
    std::uint32_t openFlags_ = 0;
    platform::registry_key place_;
};

struct RegistryValue {
    std::uint32_t type = platform::registry_value::none;
    std::uint64_t number = 0;        // of the two types that are numbers
    std::optional<std::string> data; // of all others; texts are UTF-8

    // Only for texts: 0, or 1 for another type and 2 without data. Names such as %HOME% are replaced in the
    // type that is meant for them.
    int getString(CharString& output) const;
    int getDword(int* output) const; // 0, or 1 for another type than the number of 32 bits
};

// An empty name is the key's default value. The key has to be opened with readAccess.
ErrorCode readRegistryValue(const RegistryKey& key, const char* name, RegistryValue& value);

} // namespace TUtils
