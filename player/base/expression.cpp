#include "player/base/expression.h"

#include "player/base/command_messages.h"
#include "utility/ascii.h"

#include <cctype>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <string_view>
#include <system_error>
#include <type_traits>

namespace {

// Far more than people write, and far less than the stack holds: texts also come from the network.
constexpr int deepest_nesting = 200;

struct failure {
    std::string line;
};

[[noreturn]] void fail(std::string_view quoted, const std::string& reason)
{
    throw failure{"'" + std::string(quoted) + "': " + reason + "\n"};
}

bool is_letter(char c)
{
    return TUtils::isLetter(c) || c == '_';
}

const char* skip_blanks(const char* text)
{
    while (*text == ' ' || *text == '\t' || *text == '\n' || *text == '\r') {
        ++text;
    }
    return text;
}

bool begins_hexadecimal(const char* text)
{
    return text[0] == '0' && (text[1] == 'x' || text[1] == 'X') &&
           (std::isxdigit(static_cast<unsigned char>(text[2])) || text[2] == '.');
}

// As std::strtod does it, but with a point whatever the user's locale says. Returns where the number ends;
// one that is too large becomes infinite.
const char* read_double(const char* text, const char* end, double& value)
{
    std::from_chars_result read{text, std::errc::invalid_argument};
    if (begins_hexadecimal(text)) read = std::from_chars(text + 2, end, value, std::chars_format::hex);
    if (read.ec == std::errc::invalid_argument) read = std::from_chars(text, end, value);
    if (read.ec == std::errc::invalid_argument) return text;
    if (read.ec == std::errc::result_out_of_range) {
        const bool tiny = std::string_view(text, read.ptr).find('-') != std::string_view::npos;
        value = tiny ? 0 : HUGE_VAL;
    }
    return read.ptr;
}

// One function for each level of precedence, lowest first. Blanks before an operand count as part of it when
// it is quoted.
template <class Number>
class expression_parser
{
  public:
    explicit expression_parser(const char* text) : text_(text), end_(text + std::strlen(text)), cursor_(text)
    {
    }

    Number evaluate()
    {
        const Number value = conditional();
        if (*cursor_) fail(text_, "unexpected trailing '" + std::string(cursor_) + "'");
        return value;
    }

  private:
    static constexpr bool is_int = std::is_same_v<Number, int>;
    using Wide = std::conditional_t<is_int, std::int64_t, double>;

    Number conditional()
    {
        enter();
        const char* const start = cursor_;
        Number value = or_chain();
        if (take("?")) {
            require_truth(value, start, cursor_ - 1);
            const Number then = conditional();
            if (!take(":")) fail(start, "expected ':' before '" + std::string(cursor_) + "'");
            const Number otherwise = conditional();
            value = value != 0 ? then : otherwise;
        }
        --depth_;
        return value;
    }

    Number or_chain()
    {
        return truth_chain("||", &expression_parser::and_chain, [](bool a, bool b) { return a || b; });
    }

    Number and_chain()
    {
        return truth_chain("&&", &expression_parser::comparison, [](bool a, bool b) { return a && b; });
    }

    template <class Combine>
    Number truth_chain(std::string_view operation, Number (expression_parser::*operand)(), Combine combine)
    {
        const char* start = cursor_;
        Number value = (this->*operand)();
        while (take(operation)) {
            require_truth(value, start, cursor_ - operation.size());
            start = cursor_;
            const Number right = (this->*operand)();
            require_truth(right, start, cursor_);
            value = combine(value != 0, right != 0);
        }
        return value;
    }

    Number comparison()
    {
        const Number a = sum();
        if (take("<=")) return a <= sum();
        if (take(">=")) return a >= sum();
        if (take("==")) return a == sum();
        if (take("!=")) return a != sum();
        if (take("<")) return a < sum();
        if (take(">")) return a > sum();
        return a;
    }

    Number sum()
    {
        Number value = product();
        for (;;) {
            if (take("+")) {
                value = wrap(Wide(value) + product());
            } else if (take("-")) {
                value = wrap(Wide(value) - product());
            } else {
                return value;
            }
        }
    }

    Number product()
    {
        const char* const start = skip_blanks(cursor_);
        Number value = unary();
        for (;;) {
            if (take("*")) {
                value = wrap(Wide(value) * unary());
            } else if (take("/")) {
                value = wrap(Wide(value) / divisor(start));
            } else if (take("%")) {
                value = wrap(remainder(value, divisor(start)));
            } else {
                return value;
            }
        }
    }

    Number divisor(const char* product_start)
    {
        const Number value = unary();
        if (is_int && value == 0) fail({product_start, cursor_}, "division by zero");
        return value;
    }

    Number unary()
    {
        const char* const sign = skip_blanks(cursor_);
        if (*sign != '!' && *sign != '-' && *sign != '+') return primary();
        cursor_ = sign + 1;
        const char* const start = cursor_;
        enter();
        const Number value = unary();
        --depth_;
        if (*sign == '!') {
            require_truth(value, start, cursor_);
            return value == 0;
        }
        return *sign == '-' ? wrap(-Wide(value)) : value;
    }

    Number primary()
    {
        const char* const start = cursor_;
        cursor_ = skip_blanks(cursor_);
        if (!*cursor_) throw failure{"unexpected end of expression\n"};
        if (*cursor_ == '(') {
            ++cursor_;
            const Number value = conditional();
            if (!take(")")) fail(start, "expected ')' at '" + std::string(cursor_) + "'");
            return value;
        }
        if (is_letter(*cursor_)) {
            const char* end = cursor_;
            while (is_letter(*end) || TUtils::isDigit(*end)) {
                ++end;
            }
            fail({cursor_, end}, "identifiers not supported");
        }
        return literal();
    }

    Number literal()
    {
        // A sign or another kind of blank would be fine with the library, but not here.
        const bool begins = TUtils::isDigit(*cursor_) || (!is_int && *cursor_ == '.');
        Number value = 0;
        const char* end = cursor_;
        if constexpr (is_int) {
            const auto result = std::from_chars(cursor_, end_, value);
            if (begins && result.ec == std::errc::result_out_of_range) {
                fail(cursor_, "value out of range for type 'int'");
            }
            end = result.ptr;
        } else {
            end = read_double(cursor_, end_, value);
        }
        if (!begins || end == cursor_) {
            fail(cursor_, std::string("expected a value of type '") + (is_int ? "int" : "double") + "'");
        }
        cursor_ = end;
        return value;
    }

    // Skips blanks in any case.
    bool take(std::string_view token)
    {
        cursor_ = skip_blanks(cursor_);
        if (std::strncmp(cursor_, token.data(), token.size()) != 0) return false;
        cursor_ += token.size();
        return true;
    }

    void enter()
    {
        if (++depth_ > deepest_nesting) throw failure{"expression nested too deeply\n"};
    }

    static void require_truth(Number value, const char* start, const char* end)
    {
        if (value != 0 && value != 1) fail({start, end}, "not a valid expression of type 'bool'");
    }

    // Whole numbers wrap around.
    static Number wrap(Wide value)
    {
        if constexpr (is_int) return static_cast<int>(static_cast<std::uint32_t>(value));
        return static_cast<Number>(value);
    }

    static Wide remainder(Wide a, Wide b)
    {
        if constexpr (is_int) return a % b;
        return std::fmod(a, b);
    }

    const char* text_;
    const char* end_;
    const char* cursor_;
    int depth_ = 0;
};

template <class Number>
bool evaluate(const std::string& text, Number& value)
{
    try {
        value = expression_parser<Number>(text.c_str()).evaluate();
        return true;
    } catch (const failure& reason) {
        command_printf("%s", reason.line.c_str());
        return false;
    }
}

} // namespace

bool evaluate_int_expression(const std::string& text, int& value)
{
    return evaluate(text, value);
}

bool evaluate_double_expression(const std::string& text, double& value)
{
    return evaluate(text, value);
}
