#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Settings that installed products and their environment share: keys that hold values and further keys. One
// store belongs to the machine, one to each user. Both are texts that an administrator can read:
// /etc/zantor/machine.registry and ~/.config/zantor/user.registry; the environment variable ZANTOR_REGISTRY
// names another folder for both.
//
// Names are compared without regard to the case of ASCII letters and keep the spelling of their first use.
// Operations return an error number: ENOENT for a key or value that isn't there.
namespace platform {

// The last one is root's own store, also while it serves its caller (see caller.h); else it is the user's.
// `machine`, `classes` and `users` lie in the machine's store.
enum class registry_root { machine, user, classes, users, own };

struct registry_key {
    registry_root root = registry_root::machine;
    std::string path;     // separated by '\'; empty for the root itself
    bool view_32 = false; // what 32-bit programs see, a tree of its own
};

struct registry_value {
    // These numbers stand in product descriptions, too.
    enum type_number : std::uint32_t {
        none = 0,
        text = 1,            // UTF-8, without a zero at its end
        expandable_text = 2, // names variables as %NAME%
        binary = 3,
        number = 4,       // 4 bytes, the lowest first
        large_number = 11 // 8 bytes
    };
    std::uint32_t type = none;
    std::string data;
};

// Programs that didn't know their caller have written to root's own store what was meant for the caller's.
// This is where a key, or a value of it, is to be read and taken back: the key itself, or root's if only that
// store has it.
registry_key find_registry_place(const registry_key& key, std::optional<std::string_view> value = {});

int find_registry_key(const registry_key& key); // 0 when it exists
int list_registry_keys(const registry_key& key, std::vector<std::string>& names);
int list_registry_values(const registry_key& key, std::vector<std::string>& names);
// An empty name is the key's default value.
int read_registry_value(const registry_key& key, std::string_view name, registry_value& value);

// Makes the keys above it, too. `created` counts the new ones and stays 0 when the key exists.
int create_registry_key(const registry_key& key, int* created = nullptr);
int set_registry_value(const registry_key& key, std::string_view name, const registry_value& value);
int delete_registry_value(const registry_key& key, std::string_view name);
int delete_registry_key(const registry_key& key); // with its values; ENOTEMPTY when it holds further keys

// While one lives, what its thread changes is seen by this thread alone. commit() writes each store at once,
// or leaves it as it was and returns the error; without it nothing has happened. Other programs aren't kept
// waiting: what they have changed meanwhile stays unless it is the same value. One inside another is a part
// of it.
class registry_transaction
{
  public:
    registry_transaction();
    ~registry_transaction();
    registry_transaction(const registry_transaction&) = delete;
    registry_transaction& operator=(const registry_transaction&) = delete;

    int commit();

    struct pending;

  private:
    std::unique_ptr<pending> pending_;
};

} // namespace platform
