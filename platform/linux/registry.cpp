#include "platform/registry.h"

#include "platform/caller.h"
#include "platform/environment.h"
#include "platform/file_access.h"
#include "platform/named_lock.h"
#include "platform/registry_tree.h"
#include "platform/replace_file.h"
#include "platform/user_directories.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <optional>
#include <thread>

namespace platform {

namespace {

enum store_number { machine_store, user_store, own_store, store_count };

store_number store_of(const registry_key& key)
{
    if (key.root != registry_root::user && key.root != registry_root::own) return machine_store;
    const bool is_apart = served_caller() && !get_environment("ZANTOR_REGISTRY");
    return key.root == registry_root::own && is_apart ? own_store : user_store;
}

std::string folder_of(store_number store)
{
    if (const auto folder = get_environment("ZANTOR_REGISTRY")) return *folder;
    if (store == machine_store) return "/etc/zantor";
    return (store == own_store ? own_settings_directory() : settings_directory()) + "/zantor";
}

std::string file_of(store_number store)
{
    return folder_of(store) + (store == machine_store ? "/machine.registry" : "/user.registry");
}

// The file is only ever replaced whole, so readers need no lock.
int load(store_number store, registry_tree& tree, file& source)
{
    std::string text;
    if (int error = source.open_ordinary(file_of(store), open_mode::read)) return error == ENOENT ? 0 : error;
    if (int error = source.read_whole(text)) return error;
    // Going on with what can be read would lose the rest at the next change.
    return tree.read(text) ? 0 : EIO;
}

int load(store_number store, registry_tree& tree)
{
    file source;
    return load(store, tree, source);
}

// A file beside the store, since a lock on the store itself would go with the file that is replaced. Fails
// for everybody who may not change the store.
int open_lock(store_number store, file& lock)
{
    const std::string folder = folder_of(store), path = file_of(store) + ".lock";
    if (!examine(folder)) {
        if (int error = make_directories(folder)) return error;
        file made;
        if (store == machine_store && made.open(folder, open_mode::access) == 0) set_mode(made, 0755);
    }
    const int error = lock.open_ordinary(path, open_mode::read_write);
    // Whoever may open it can also keep everybody waiting.
    if (error == 0) {
        set_mode(lock, 0600);
        give_to_caller(path);
    }
    return error;
}

// Leaves the new store beside the old one, on the disk.
int prepare(store_number store, const registry_tree& tree, const file& old, file_replacement& target)
{
    const std::string text = tree.text();
    if (int error = target.open(file_of(store), replace_as::changed, old.is_open() ? &old : nullptr))
        return error;
    // Everybody reads what is said about the machine, however careful root's own settings are.
    if (store == machine_store) set_mode(target.file(), 0644);
    if (int error = target.write(text.data(), static_cast<std::int64_t>(text.size()))) return error;
    return target.file().sync();
}

// Whoever keeps a lock for longer was stopped, or their disk is busy.
template <typename Lock>
void try_for_a_second(Lock lock)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(1);
    while (!lock() && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

// Waits until no other program writes the store. That takes milliseconds, unless the program was stopped
// meanwhile: then it finds out by itself that the store has changed.
int lock_store(store_number store, file& lock)
{
    // Whoever had the lock may have removed it with the store, and the folder under our hands.
    for (int tries = 0;;) {
        const int error = open_lock(store, lock);
        if (error == ENOENT && ++tries < 10) continue;
        if (error != 0) return error;
        try_for_a_second([&] { return lock.try_lock(true); });
        struct stat status;
        if (fstat(lock.descriptor(), &status) != 0 || status.st_nlink != 0) return 0;
    }
}

// The last product leaves a machine as the first one has found it.
int remove_store(store_number store)
{
    const int error = remove_file(file_of(store));
    if (error != 0 && error != ENOENT) return error;
    remove_file(file_of(store) + ".lock");
    if (!get_environment("ZANTOR_REGISTRY")) remove_directory(folder_of(store));
    sync_folder(folder_of(store));
    return 0;
}

// Calls `change` with the store's newest contents while no other program writes it.
template <typename Change>
int update(store_number store, bool deletes, Change change)
{
    for (;;) {
        file lock, old;
        registry_tree tree, now;
        file_replacement target;
        if (int error = lock_store(store, lock)) return error;
        if (int error = load(store, tree, old)) return error;
        const std::string before = tree.text();
        if (int error = change(tree)) return error;
        const bool is_last = deletes && tree.is_blank();
        if (int error = is_last ? 0 : prepare(store, tree, old, target)) return error;

        // Who didn't get the lock in time comes here, too, and a disk lets all go on at the same moment.
        try_for_a_second([&] { return try_lock_name(lock, "replace", true); });
        if (int error = load(store, now)) return error;
        if (now.text() != before) continue;
        if (is_last) return remove_store(store);
        const int error = target.commit(false);
        lock.close();
        sync_folder(folder_of(store)); // the list of installed products is there
        return error;
    }
}

bool deletes(const registry_change& change)
{
    return change.what == registry_change::delete_value || change.what == registry_change::delete_key;
}

// Each change was possible when it was made. What another program has deleted since then, or still uses, is
// its own affair; only a new value needs its key again.
int repeat(const std::vector<registry_change>& changes, registry_tree& tree)
{
    for (const registry_change& change : changes) {
        if (change.what == registry_change::set_value)
            tree.apply({registry_change::create_key, change.path, {}, {}});
        tree.apply(change);
    }
    return 0;
}

} // namespace

struct registry_transaction::pending {
    struct store {
        std::optional<registry_tree> tree; // as this thread sees it
        std::vector<registry_change> changes;
    };
    store stores[store_count];
};

namespace {

thread_local registry_transaction::pending* current = nullptr;

// Calls `look` with the tree that this thread sees.
template <typename Look>
int read_store(const registry_key& key, Look look)
{
    const store_number number = store_of(key);
    registry_tree own;
    registry_tree* tree = &own;
    if (current) {
        std::optional<registry_tree>& seen = current->stores[number].tree;
        if (!seen) {
            if (int error = load(number, seen.emplace())) {
                seen.reset();
                return error;
            }
        }
        tree = &*seen;
    } else if (int error = load(number, own)) {
        return error;
    }
    return look(*tree);
}

int change_store(const registry_key& key, const registry_change& change, int* created = nullptr)
{
    const store_number number = store_of(key);
    if (!current)
        return update(number, deletes(change),
                      [&](registry_tree& tree) { return tree.apply(change, created); });
    registry_transaction::pending::store& store = current->stores[number];
    if (store.changes.empty()) {
        file lock;
        if (int error = open_lock(number, lock)) return error;
    }
    return read_store(key, [&](registry_tree& tree) {
        const int error = tree.apply(change, created);
        if (error == 0) store.changes.push_back(change);
        return error;
    });
}

} // namespace

registry_key find_registry_place(const registry_key& key, std::optional<std::string_view> value)
{
    if (key.root != registry_root::user || !served_caller()) return key;
    const auto exists = [&](const registry_key& place) {
        registry_value ignored;
        return (value ? read_registry_value(place, *value, ignored) : find_registry_key(place)) == 0;
    };
    const registry_key own = {registry_root::own, key.path, key.view_32};
    return !exists(key) && exists(own) ? own : key;
}

int find_registry_key(const registry_key& key)
{
    return read_store(key, [&](const registry_tree& tree) {
        return key.path.empty() || tree.find(full_registry_path(key)) ? 0 : ENOENT;
    });
}

int list_registry_keys(const registry_key& key, std::vector<std::string>& names)
{
    return read_store(key, [&](const registry_tree& tree) {
        const std::string path = full_registry_path(key);
        names = tree.keys_below(path);
        return key.path.empty() || tree.find(path) ? 0 : ENOENT;
    });
}

int list_registry_values(const registry_key& key, std::vector<std::string>& names)
{
    return read_store(key, [&](const registry_tree& tree) {
        names.clear();
        const registry_tree::values* values = tree.find(full_registry_path(key));
        if (!values) return key.path.empty() ? 0 : ENOENT;
        for (const auto& [name, value] : *values)
            names.push_back(name);
        return 0;
    });
}

int read_registry_value(const registry_key& key, std::string_view name, registry_value& value)
{
    return read_store(key, [&](const registry_tree& tree) {
        const registry_tree::values* values = tree.find(full_registry_path(key));
        if (!values) return ENOENT;
        const auto found = values->find(name);
        if (found == values->end()) return ENOENT;
        value = found->second;
        return 0;
    });
}

int create_registry_key(const registry_key& key, int* created)
{
    if (created) *created = 0;
    if (find_registry_key(key) == 0) return 0;
    return change_store(key, {registry_change::create_key, full_registry_path(key), {}, {}}, created);
}

int set_registry_value(const registry_key& key, std::string_view name, const registry_value& value)
{
    return change_store(key, {registry_change::set_value, full_registry_path(key), std::string(name), value});
}

int delete_registry_value(const registry_key& key, std::string_view name)
{
    return change_store(key, {registry_change::delete_value, full_registry_path(key), std::string(name), {}});
}

int delete_registry_key(const registry_key& key)
{
    return change_store(key, {registry_change::delete_key, full_registry_path(key), {}, {}});
}

registry_transaction::registry_transaction()
{
    if (current) return;
    pending_ = std::make_unique<pending>();
    current = pending_.get();
}

registry_transaction::~registry_transaction()
{
    if (pending_) current = nullptr;
}

int registry_transaction::commit()
{
    if (!pending_) return 0;
    int result = 0;
    for (const store_number number : {machine_store, user_store, own_store}) {
        pending::store& store = pending_->stores[number];
        if (!store.changes.empty() && result == 0) {
            result = update(number, std::ranges::any_of(store.changes, deletes),
                            [&](registry_tree& tree) { return repeat(store.changes, tree); });
        }
        store = {};
    }
    return result;
}

} // namespace platform
