#include "player/commands/key_bindings.h"

#include <QKeySequence>

#include <map>

namespace {

std::map<int, std::vector<std::string>> key_bindings;
std::map<std::string, int> default_keys; // the last key of each command; may be bound to something else now

bool is_bound_to(int key, const std::string& name)
{
    const auto found = key_bindings.find(key);
    return found != key_bindings.end() && found->second == std::vector{name};
}

} // namespace

void bind_key(int key, const std::vector<std::string>& words)
{
    if (!key) return;
    key_bindings[key] = words;
    if (words.size() == 1) default_keys[words[0]] = key;
}

bool commands_for_key(int key, std::vector<std::string>& words)
{
    const auto found = key_bindings.find(key);
    if (found == key_bindings.end()) return false;
    words = found->second;
    return true;
}

int key_for_command(const std::string& name)
{
    const auto preferred = default_keys.find(name);
    if (preferred == default_keys.end()) return 0;
    if (is_bound_to(preferred->second, name)) return preferred->second;
    for (const auto& [key, words] : key_bindings)
        if (is_bound_to(key, name)) return key;
    return 0;
}

std::string key_text(int key)
{
    return QKeySequence(key).toString(QKeySequence::PortableText).toStdString();
}
