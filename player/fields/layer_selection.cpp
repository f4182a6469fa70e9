/*
 * Turns a selection expression into layer indices with a small recursive parser. An expression is
 * a list, a list is made of items, and an item is a keyword, a bracketed number or one or two
 * references. All of them read from one cursor and append to the caller's vector, so the order of
 * the text becomes the order of the indices. The first part that doesn't fit ends the parse with
 * false. What follows "!" is parsed into a list of its own and taken out at the end.
 */
#include "player/fields/layer_selection.h"

#include "player/base/geometry.h"
#include "player/fields/text_cursor.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <string_view>

namespace {

// Every function moves past what it has read, and gives false when that isn't what it looks for.
class selection_parser
{
  public:
    selection_parser(std::string_view text, const jiv::state& state) : rest_(text), state_(state) {}

    bool expression(std::vector<int>& indices, bool& single)
    {
        // Only looks at the "!", which the code below then takes, so "!2" runs like "1..-1!2".
        // This branch leaves `single` as the caller set it.
        if (rest_.next_is('!')) {
            indices.resize(static_cast<std::size_t>(state_.layer_count()));
            std::iota(indices.begin(), indices.end(), 0);
        } else if (!list(indices, single)) {
            return false;
        }

        if (rest_.take("!")) {
            std::vector<int> removed;
            // What is removed has no say in whether one layer is meant: "2!2" stays single, with
            // no index left.
            bool ignored = false;
            if (!list(removed, ignored)) return false;
            const std::set<int> without(removed.begin(), removed.end());
            // Removes repeated indices as well: "1,2,2,3!2" leaves 0 and 2.
            std::erase_if(indices, [&](int index) { return without.contains(index); });
        }
        // Refuses leftovers, such as the second "!" in "1!2!3" or the last letter of "selections".
        return rest_.at_end();
    }

  private:
    bool list(std::vector<int>& indices, bool& single)
    {
        if (!item(indices, single)) return false;
        while (rest_.take(",")) {
            if (!item(indices, single)) return false;
            // Has to come after the item, which sets the flag itself. So "1,1" is a list although
            // it names one layer.
            single = false;
        }
        return true;
    }

    bool item(std::vector<int>& indices, bool& single)
    {
        const std::set<std::int32_t>& selection = state_.selection();
        single = false;
        if (rest_.take("selection")) {
            indices.insert(indices.end(), selection.begin(), selection.end());
            return true;
        }
        if (rest_.take("-selection")) {
            indices.insert(indices.end(), selection.rbegin(), selection.rend());
            return true;
        }
        if (rest_.take("id(")) {
            single = true;
            return layers_with(&track_info::id, indices);
        }
        if (rest_.take("group(")) return layers_with(&track_info::group_id, indices);
        if (rest_.take("-group(")) {
            // Only the group's own indices are reversed: "1,-group(7)" keeps index 0 in front. A
            // count is kept and not an iterator, which push_back could invalidate.
            const auto old_count = static_cast<std::ptrdiff_t>(indices.size());
            if (!layers_with(&track_info::group_id, indices)) return false;
            std::reverse(indices.begin() + old_count, indices.end());
            return true;
        }
        return references(indices, single);
    }

    // The number and the closing bracket are still to come.
    bool layers_with(std::int32_t track_info::*member, std::vector<int>& indices)
    {
        int number = 0;
        // A number that no layer has is still valid and adds nothing.
        if (!rest_.take_signed(number) || !rest_.take(")")) return false;
        for (int i = 0; i < state_.layer_count(); i++)
            if (state_.layer_at(i).*member == number) indices.push_back(i);
        return true;
    }

    bool references(std::vector<int>& indices, bool& single)
    {
        int first = 0;
        if (!reference(first)) return false;
        if (!rest_.take("..")) {
            indices.push_back(first);
            single = true;
            return true;
        }
        int last = 0;
        if (!reference(last)) return false;
        // Ends of a range are clamped, unlike a lone reference: with five layers "3..9" gives 2,
        // 3, 4, while "9" gives 8. Without layers top is -1 and clamp must not be called, as its
        // lower bound would exceed the upper.
        const int top = state_.layer_count() - 1;
        if (top >= 0) add_range(std::clamp(first, 0, top), std::clamp(last, 0, top), indices);
        return true;
    }

    bool reference(int& index)
    {
        if (rest_.take("'")) return named_reference(index);
        int number = 0;
        // Zero is refused because counting starts at 1 and at -1. With five layers, -1 becomes 4
        // and -9 becomes -4, which is left for the caller to test.
        if (!rest_.take_signed(number) || number == 0) return false;
        index = number < 0 ? state_.layer_count() + number : number - 1;
        return true;
    }

    bool named_reference(int& index)
    {
        std::string_view name;
        if (!rest_.take_until('\'', name)) return false;
        index = 0;
        // The first layer of that name wins. An offset then counts from it and may lead outside
        // the layers.
        while (index < state_.layer_count() && state_.layer_at(index).name != name)
            index++;
        if (index == state_.layer_count()) return false;

        int offset = 0;
        if (!rest_.take_offset(offset)) return false;
        index = math::sum(index, offset);
        return true;
    }

    static void add_range(int first, int last, std::vector<int>& indices)
    {
        // Runs either way, so "4..2" gives 3, 2, 1. The loop stops before the last index, which is
        // added after it; equal ends thus give one index.
        const int step = first <= last ? 1 : -1;
        for (int i = first; i != last; i += step)
            indices.push_back(i);
        indices.push_back(last);
    }

    text_cursor rest_;
    // A reference, and the cursor views the caller's text, so both must outlive the parser.
    const jiv::state& state_;
};

} // namespace

bool parse_layer_selection(const std::string& text, const jiv::state& state, std::vector<int>& indices,
                           bool& single)
{
    // Both are reset here because the parser appends to the vector and doesn't set the flag in
    // each case.
    single = false;
    indices.clear();
    return selection_parser(text, state).expression(indices, single);
}
