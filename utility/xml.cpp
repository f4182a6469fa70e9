#include "utility/xml.h"

#include "utility/ascii.h"

#include <algorithm>
#include <utility>

namespace {

std::optional<std::string> copy_of(const char* text)
{
    return text ? std::optional<std::string>(text) : std::nullopt;
}

// Takes the first element's name off a path. False at its end.
bool take_name(std::string_view& path, std::string_view& name)
{
    if (path.empty()) return false;
    const std::size_t end = std::min(path.find('/'), path.size());
    name = path.substr(0, end);
    path.remove_prefix(std::min(end + 1, path.size()));
    return true;
}

std::string_view without_slash(std::string_view path)
{
    return path.substr(path.starts_with('/') ? 1 : 0);
}

} // namespace

const char* PXML::name(int index) const
{
    return has(index) ? node(index).name.c_str() : nullptr;
}

const char* PXML::text(int index) const
{
    return has(index) && node(index).text ? node(index).text->c_str() : nullptr;
}

int PXML::parent(int index) const
{
    return has(index) ? node(index).parent : -1;
}

int PXML::line(int index) const
{
    return has(index) ? node(index).line : 0;
}

std::span<const PXML::Attribute> PXML::attributes(int index) const
{
    return has(index) ? std::span<const Attribute>(node(index).attributes) : std::span<const Attribute>();
}

const char* PXML::getAttribute(int index, std::string_view name) const
{
    const auto list = attributes(index);
    const auto found = std::find_if(list.rbegin(), list.rend(), [&](const Attribute& attribute) {
        return TUtils::sameIgnoringCase(attribute.name, name);
    });
    return found != list.rend() && found->value ? found->value->c_str() : nullptr;
}

int PXML::firstChild(int parent) const
{
    if (parent < 0) return nodes_.empty() ? -1 : 0;
    return has(parent) ? node(parent).firstChild : -1;
}

int PXML::findChild(int parent, std::string_view name, int after) const
{
    // Usually `after` is the child that was found last.
    const bool sibling = has(after) && node(after).parent == std::max(parent, -1);
    for (int i = sibling ? node(after).nextSibling : firstChild(parent); i >= 0; i = node(i).nextSibling)
        if (i > after && node(i).name == name) return i;
    return -1;
}

int PXML::findNext(std::string_view name, int after) const
{
    for (int i = std::max(after, -1) + 1; i < count(); i++)
        if (node(i).name == name) return i;
    return -1;
}

void PXML::getChildren(int parent, TUtils::GrowArray<int>& list) const
{
    for (int i = firstChild(parent); i >= 0; i = node(i).nextSibling)
        list.append(i);
}

bool PXML::hasPath(int index, std::string_view path) const
{
    for (; index >= 0; index = node(index).parent) {
        const std::string& name = node(index).name;
        if (!path.ends_with(name)) return false;
        path.remove_suffix(name.size());
        if (path.empty()) return node(index).parent < 0;
        if (!path.ends_with('/')) return false;
        path.remove_suffix(1);
    }
    return false;
}

int PXML::findPath(std::string_view path, int start, TUtils::GrowArray<int>* list) const
{
    path = without_slash(path);
    int parent = this->parent(start);
    int found = -1;
    std::string_view rest = path, name;
    while (take_name(rest, name)) {
        found = findChild(parent, name, start);
        if (found < 0) continue;
        parent = found;
        if (list) list->append(found);
    }
    // The next one may lie below another parent.
    if (found < 0 && has(start)) {
        for (int i = start + 1; i < count() && found < 0; i++)
            if (hasPath(i, path)) found = i;
        if (list && found >= 0) list->append(found);
    }
    return found;
}

int PXML::findPathBelow(int parent, std::string_view path) const
{
    int found = -1;
    std::string_view rest = without_slash(path), name;
    while (take_name(rest, name)) {
        found = parent = findChild(parent, name);
        if (found < 0) break;
    }
    return found;
}

int PXML::append(int parent, Node added)
{
    const int index = count();
    added.parent = parent;
    nodes_.push_back(std::move(added));
    int& last = parent < 0 ? lastTop_ : node(parent).lastChild;
    if (last >= 0)
        node(last).nextSibling = index;
    else if (parent >= 0)
        node(parent).firstChild = index;
    last = index;
    return index;
}

int PXML::insertPath(int parent, std::string_view path, const char* text, bool alwaysNew)
{
    if (!has(parent)) parent = -1;
    std::string_view rest = without_slash(path), name;
    while (take_name(rest, name)) {
        const bool last = rest.empty();
        const int found = last && alwaysNew ? -1 : findChild(parent, name);
        if (found < 0) {
            Node added;
            added.name = name;
            added.text = last ? copy_of(text) : std::string();
            parent = append(parent, std::move(added));
        } else {
            parent = found;
            if (last) node(found).text = copy_of(text);
        }
    }
    return parent;
}

int PXML::setAttribute(int index, std::string_view name, const char* value)
{
    if (!has(index)) return -1;
    auto& list = node(index).attributes;
    const auto found = std::find_if(list.rbegin(), list.rend(), [&](const Attribute& attribute) {
        return TUtils::sameIgnoringCase(attribute.name, name);
    });
    if (found != list.rend())
        found->value = copy_of(value);
    else
        list.push_back({std::string(name), copy_of(value)});
    return 0;
}
