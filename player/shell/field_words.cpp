#include "player/shell/field_words.h"

#include "player/base/command_messages.h"
#include "player/fields/layer_fields.h"
#include "player/fields/scoped_fields.h"
#include "player/fields/value_list.h"

#include <algorithm>
#include <charconv>
#include <limits>

namespace {

constexpr int no_index = -1;

// Far more than people write, and far less than the stack holds: texts also come from the network.
constexpr int deepest_nesting = 100;

// Takes "[N]" off the end of a name; "[]" is 0. False when the name ends in some other bracket.
bool split_index_suffix(std::string& name, int& index)
{
    index = no_index;
    if (name.empty() || name.back() != ']') return true;
    const std::size_t bracket = name.find_last_not_of("0123456789", name.size() - 2);
    if (name.size() < 2 || bracket == std::string::npos || name[bracket] != '[') return false;
    index = 0;
    const char* const digits = name.data() + bracket + 1;
    if (std::from_chars(digits, name.data() + name.size() - 1, index).ec == std::errc::result_out_of_range)
        index = std::numeric_limits<int>::max();
    name.resize(bracket);
    return true;
}

std::string with_scope(const std::string& name)
{
    if (name.find(':') != std::string::npos) return name;
    return (is_settable_layer_field(name) ? "selected:" : "global:") + name;
}

// The item of a list, or null, which has been reported.
std::string* item_at(std::vector<std::string>& items, int index, const std::string& list)
{
    split_braced_list(list, items);
    if (static_cast<std::size_t>(index) < items.size()) return &items[index];
    command_printf("'%s': invalid index %d\n", list.c_str(), index);
    return nullptr;
}

bool set_scoped_field(std::string name, const std::string& value)
{
    int index;
    if (!split_index_suffix(name, index)) return false;
    name = with_scope(name);
    if (index == no_index) return set_field_by_scope(jiv::document(), name, value);

    std::string list;
    if (!field_text_by_scope(jiv::document(), name, list)) {
        command_printf("'%s': invalid field\n", name.c_str());
        return false;
    }
    std::vector<std::string> items;
    std::string* const item = item_at(items, index, list);
    if (!item) return false;
    *item = value;
    return set_field_by_scope(jiv::document(), name, join_value_list(items));
}

// Where the bracket that opens just before `at` closes, or the text's end.
std::size_t closing_bracket(const std::string& text, std::size_t at, int& deepest)
{
    int depth = deepest = 1;
    for (; at < text.size(); at++) {
        if (text[at] == '{') deepest = std::max(deepest, ++depth);
        if (text[at] == '}' && --depth == 0) break;
    }
    return at;
}

// What a reference stands for. A file whose name lacks it is another file, so scripts hear of that.
std::string text_of_reference(const std::string& name)
{
    std::string text;
    message_lines faults;
    {
        const command_messages_kept told;
        if (!resolve_scoped_field(name, text)) {
            report_invalid_field("%{" + name + "}");
            text.clear();
        }
        faults = told.lines;
    }
    if (!faults.empty()) {
        report_lines(faults);
        note_failed_file();
    }
    return text;
}

} // namespace

bool resolve_scoped_field(const std::string& name, std::string& value)
{
    std::string field = name;
    int index;
    if (!split_index_suffix(field, index)) return false;
    if (!field_text_by_scope(jiv::document(), with_scope(field), value)) return false;
    if (index == no_index) return true;

    std::vector<std::string> items;
    const std::string* const item = item_at(items, index, value);
    if (item) value = *item;
    return item;
}

bool set_field(const std::string& name, const std::string& value)
{
    const std::string operators = "%*+-/";
    if (name.empty() || operators.find(name.back()) == std::string::npos)
        return set_scoped_field(name, value);

    const std::string field = name.substr(0, name.size() - 1);
    std::string current;
    return resolve_scoped_field(field, current) && set_scoped_field(field, current + name.back() + value);
}

std::string expand_field_references(const std::string& text)
{
    std::string result;
    std::size_t at = 0;
    for (std::size_t percent; (percent = text.find('%', at)) != std::string::npos;) {
        result.append(text, at, percent - at);
        at = std::min(text.find_first_not_of('%', percent), text.size());
        const std::size_t count = at - percent;
        if (at == text.size() || text[at] != '{') {
            result.append(count, '%');
            continue;
        }
        result.append(count / 2, '%');
        if (count % 2 == 0) continue;

        int deepest;
        const std::size_t end = closing_bracket(text, at + 1, deepest);
        const std::string field = text.substr(at + 1, end - at - 1);
        if (end == text.size()) report_missing_closing_bracket("%{" + field);
        result += text_of_reference(deepest > deepest_nesting ? field : expand_field_references(field));
        at = std::min(end + 1, text.size());
    }
    return result.append(text, at);
}
