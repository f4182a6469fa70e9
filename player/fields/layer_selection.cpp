#include "player/fields/layer_selection.h"

#include "player/base/geometry.h"

#include <algorithm>
#include <charconv>
#include <numeric>
#include <set>
#include <string_view>

namespace {

// Every function moves past what it has read, and gives false when that is no such thing.
class selection_parser
{
  public:
    selection_parser(std::string_view text, const jiv::state& state) : rest_(text), state_(state) {}

    bool expression(std::vector<int>& indices, bool& single)
    {
        if (next_is('!')) {
            indices.resize(static_cast<std::size_t>(state_.layer_count()));
            std::iota(indices.begin(), indices.end(), 0);
        } else if (!list(indices, single)) {
            return false;
        }

        if (take("!")) {
            std::vector<int> removed;
            bool ignored = false;
            if (!list(removed, ignored)) return false;
            const std::set<int> without(removed.begin(), removed.end());
            std::erase_if(indices, [&](int index) { return without.contains(index); });
        }
        return rest_.empty();
    }

  private:
    bool list(std::vector<int>& indices, bool& single)
    {
        if (!item(indices, single)) return false;
        while (take(",")) {
            if (!item(indices, single)) return false;
            single = false;
        }
        return true;
    }

    bool item(std::vector<int>& indices, bool& single)
    {
        const std::set<std::int32_t>& selection = state_.selection();
        single = false;
        if (take("selection")) {
            indices.insert(indices.end(), selection.begin(), selection.end());
            return true;
        }
        if (take("-selection")) {
            indices.insert(indices.end(), selection.rbegin(), selection.rend());
            return true;
        }
        if (take("id(")) {
            single = true;
            return layers_with(&track_info::id, indices);
        }
        if (take("group(")) return layers_with(&track_info::group_id, indices);
        if (take("-group(")) {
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
        const bool negative = take("-");
        int number = 0;
        if (!digits(number) || !take(")")) return false;
        if (negative) number = -number;
        for (int i = 0; i < state_.layer_count(); i++)
            if (state_.layer_at(i).*member == number) indices.push_back(i);
        return true;
    }

    bool references(std::vector<int>& indices, bool& single)
    {
        int first = 0;
        if (!reference(first)) return false;
        if (!take("..")) {
            indices.push_back(first);
            single = true;
            return true;
        }
        int last = 0;
        if (!reference(last)) return false;
        const int top = state_.layer_count() - 1;
        if (top >= 0) add_range(std::clamp(first, 0, top), std::clamp(last, 0, top), indices);
        return true;
    }

    bool reference(int& index)
    {
        if (take("'")) return named_reference(index);
        const bool from_end = take("-");
        int number = 0;
        if (!digits(number) || number == 0) return false;
        index = from_end ? state_.layer_count() - number : number - 1;
        return true;
    }

    bool named_reference(int& index)
    {
        const std::size_t quote = rest_.find('\'');
        if (quote == rest_.npos) return false;
        const std::string_view name = rest_.substr(0, quote);
        rest_.remove_prefix(quote + 1);
        index = 0;
        while (index < state_.layer_count() && state_.layer_at(index).name != name)
            index++;
        if (index == state_.layer_count()) return false;

        int offset = 0;
        const bool back = next_is('-');
        if ((take("-") || take("+")) && !digits(offset)) return false;
        index = math::saturated(std::int64_t{index} + (back ? -offset : offset));
        return true;
    }

    // No digits are 0; a number that is too large is none.
    bool digits(int& number)
    {
        number = 0;
        if (rest_.empty() || rest_.front() < '0' || rest_.front() > '9') return true;
        const auto [end, error] = std::from_chars(rest_.data(), rest_.data() + rest_.size(), number);
        rest_.remove_prefix(static_cast<std::size_t>(end - rest_.data()));
        return error == std::errc();
    }

    static void add_range(int first, int last, std::vector<int>& indices)
    {
        const int step = first <= last ? 1 : -1;
        for (int i = first; i != last; i += step)
            indices.push_back(i);
        indices.push_back(last);
    }

    bool next_is(char c) const { return !rest_.empty() && rest_.front() == c; }

    bool take(std::string_view token)
    {
        if (!rest_.starts_with(token)) return false;
        rest_.remove_prefix(token.size());
        return true;
    }

    std::string_view rest_;
    const jiv::state& state_;
};

} // namespace

bool parse_layer_selection(const std::string& text, const jiv::state& state, std::vector<int>& indices,
                           bool& single)
{
    single = false;
    indices.clear();
    return selection_parser(text, state).expression(indices, single);
}
