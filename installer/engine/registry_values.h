#pragma once

#include "platform/registry.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The registry by the words of product descriptions: a place such as "HKEY_LOCAL_MACHINE", and a path with
// either separator. Results are 0 or an error number, and -1 for an unknown place.

std::optional<platform::registry_key> registryKeyOf(std::string_view place, std::string_view path,
                                                    bool view32 = false);

// The type is empty (a text), "REG_SZ", "REG_DWORD" (hexadecimal) or "REG_BINARY" (pairs of such digits).
// `created` counts the levels of the path that are new.
int writeRegistryValue(std::string_view place, std::string_view path, std::string_view type,
                       std::string_view name, std::string_view data, int& created);
int createRegistryKeyPath(std::string_view place, std::string_view path); // the number of new levels
// Deletes the deepest levels, as far as they hold nothing else, and returns their number.
int removeRegistryKeyPath(std::string_view place, std::string_view path, int count);
int removeRegistryValue(std::string_view place, std::string_view path, std::string_view name);

// Numbers as upper-case hexadecimal digits, bytes as lower-case ones. -1 for a type without a text.
int registryValueToText(const platform::registry_value& value, std::string& text);
int readRegistryValueText(std::string_view place, std::string_view path, std::string_view name,
                          std::string& text, bool view32 = false);
// In the first key that has the value: the preferred one, if it isn't empty, then those that match the
// pattern.
int readRegistryValueByPattern(std::string_view place, std::string_view pattern, std::string_view name,
                               std::string& text, std::string_view preferredKey = {}, char wildcard = '*',
                               bool view32 = false);
// The names of the keys below this one that have exactly this text as a value.
std::vector<std::string> findRegistrySubkeysByValue(std::string_view place, std::string_view path,
                                                    std::string_view name, std::string_view text,
                                                    bool view32 = false);
