#include "player/export/table_lines.h"

#include "player/base/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

static constexpr std::string_view blanks = " \t\r\v\f";

// Longer lines are no text. Curves may all stand on one.
static constexpr std::size_t longest_line = 1 << 24;

bool table_lines::read()
{
    line_.clear();
    while (true) {
        if (rest_.empty()) {
            rest_ = {buffer_.data(),
                     static_cast<std::size_t>(file_.read(buffer_.data(), std::ssize(buffer_)))};
            if (rest_.empty()) return !line_.empty();
        }
        const std::size_t end = std::min(rest_.find('\n'), rest_.size());
        if (line_.size() + end > longest_line) throw io::invalid_format(file_.name(), "Invalid data line");
        line_ += rest_.substr(0, end);
        const bool complete = end < rest_.size();
        rest_.remove_prefix(end + complete);
        if (complete) return true;
    }
}

bool table_lines::next(std::string_view& line)
{
    while (read()) {
        if (!begun_) remove_byte_order_mark(line_);
        if (!begun_) first_ = line_.substr(0, line_.find_last_not_of(blanks) + 1);
        begun_ = true;
        if (line_.starts_with('#') || line_.find_first_not_of(blanks) == line_.npos) continue;
        line = line_;
        return true;
    }
    return false;
}

std::string_view table_lines::required()
{
    std::string_view line;
    if (!next(line)) throw io::eof_error(file_.name());
    return line;
}

std::string_view take_word(std::string_view& line)
{
    line.remove_prefix(std::min(line.find_first_not_of(blanks), line.size()));
    const std::string_view word = line.substr(0, line.find_first_of(blanks));
    line.remove_prefix(word.size());
    return word;
}

template <class Number>
static std::errc read_number(std::string_view word, Number& value)
{
    if (word.starts_with('+')) word.remove_prefix(1);
    const char* const end = word.data() + word.size();
    const auto result = std::from_chars(word.data(), end, value);
    return result.ptr == end ? result.ec : std::errc::invalid_argument;
}

bool take_number(std::string_view& line, double& value)
{
    return read_number(take_word(line), value) == std::errc() && std::isfinite(value);
}

bool take_number(std::string_view& line, int& value)
{
    const std::string_view word = take_word(line);
    const std::errc error = read_number(word, value);
    if (error == std::errc::result_out_of_range)
        value = word.starts_with('-') ? std::numeric_limits<int>::min() : std::numeric_limits<int>::max();
    return error == std::errc() || error == std::errc::result_out_of_range;
}

std::size_t take_numbers(std::string_view line, std::span<double> values)
{
    std::size_t count = 0;
    while (count < values.size() && take_number(line, values[count]))
        count++;
    return count;
}
