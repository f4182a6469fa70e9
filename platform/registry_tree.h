#pragma once

#include "platform/registry.h"

#include <map>

namespace platform {

// Without regard to the case of ASCII letters. '\' comes first, so that a key is followed by all that it
// holds.
struct registry_order {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const;
};

struct registry_change {
    enum kind { create_key, set_value, delete_value, delete_key } what;
    std::string path; // with the root's name in front
    std::string name;
    registry_value value;
};

// The contents of one store.
class registry_tree
{
  public:
    using values = std::map<std::string, registry_value, registry_order>;

    // False, and the tree is of no use, when a line isn't what text() writes.
    bool read(std::string_view text);
    std::string text() const;

    const values* find(std::string_view path) const;
    std::vector<std::string> keys_below(std::string_view path) const;

    // True when there is nothing but empty keys that a machine has anyway: those of the environment and of
    // the installed products.
    bool is_blank() const;

    int apply(const registry_change& change, int* created = nullptr);

  private:
    int create(std::string_view path);

    std::map<std::string, values, registry_order> keys_;
};

// "HKEY_CURRENT_USER\Software\…", without doubled separators.
std::string full_registry_path(const registry_key& key);

} // namespace platform
