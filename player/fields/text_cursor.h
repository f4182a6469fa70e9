#pragma once

#include "utility/ascii.h"

#include <algorithm>
#include <charconv>
#include <string_view>
#include <system_error>

// Reads a text from left to right, past each piece that it finds.
class text_cursor
{
  public:
    explicit text_cursor(std::string_view text) : rest_(text) {}

    bool at_end() const { return rest_.empty(); }
    bool next_is(char c) const { return !rest_.empty() && rest_.front() == c; }
    bool next_is_digit() const { return !rest_.empty() && TUtils::isDigit(rest_.front()); }

    bool take(std::string_view token)
    {
        if (!rest_.starts_with(token)) return false;
        rest_.remove_prefix(token.size());
        return true;
    }

    // What stands before the next `end`, and passes over that too.
    bool take_until(char end, std::string_view& taken)
    {
        const std::size_t found = rest_.find(end);
        if (found == rest_.npos) return false;
        taken = rest_.substr(0, found);
        rest_.remove_prefix(found + 1);
        return true;
    }

    std::string_view take_digits()
    {
        const std::string_view digits =
            rest_.substr(0, std::min(rest_.find_first_not_of("0123456789"), rest_.size()));
        rest_.remove_prefix(digits.size());
        return digits;
    }

    // 0 when there are no digits. False for a number that is too large.
    bool take_number(int& number)
    {
        number = 0;
        const std::string_view digits = take_digits();
        return std::from_chars(digits.data(), digits.data() + digits.size(), number).ec !=
               std::errc::result_out_of_range;
    }

    // The same, maybe behind a minus.
    bool take_signed(int& number)
    {
        const bool negative = take("-");
        if (!take_number(number)) return false;
        if (negative) number = -number;
        return true;
    }

    // A plus or a minus and a number, or nothing: 0.
    bool take_offset(int& offset)
    {
        offset = 0;
        return next_is('-') ? take_signed(offset) : !take("+") || take_number(offset);
    }

  private:
    std::string_view rest_;
};
