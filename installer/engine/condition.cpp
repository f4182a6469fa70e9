#include "installer/engine/condition.h"

#include "utility/same_text.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>

namespace {

constexpr int deepestNesting = 200;
constexpr std::size_t longestText = 1023;

struct Operand {
    std::int32_t number = -2; // what a text counts as beside a number
    std::optional<std::string> text;

    bool isTrue() const { return text || number != 0; }
};

struct Operator {
    std::string_view sign;
    bool ignoresCase;
    bool (*holds)(int difference);
};

// Longer signs first.
constexpr Operator operators[] = {
    {"==", false, [](int difference) { return difference == 0; }},
    {"=~", true, [](int difference) { return difference == 0; }},
    {"!=", false, [](int difference) { return difference != 0; }},
    {"!~", true, [](int difference) { return difference != 0; }},
    {"<=", false, [](int difference) { return difference <= 0; }},
    {">=", false, [](int difference) { return difference >= 0; }},
    {"<", false, [](int difference) { return difference < 0; }},
    {">", false, [](int difference) { return difference > 0; }},
};

bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

int hexDigit(char c)
{
    if (isDigit(c)) return c - '0';
    c = TUtils::lowerCase(c);
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

// Every comparison is evaluated, since a fault in any of them counts: functions return nothing for one.
class Evaluator
{
  public:
    Evaluator(std::string_view text, const std::vector<std::size_t>& literal) : text_(text), literal_(literal)
    {
    }

    std::optional<bool> expression()
    {
        bool any = false;
        do {
            bool all = true;
            do {
                const auto holds = comparison();
                if (!holds) return {};
                all = all && *holds;
            } while (take(","));
            any = any || all;
        } while (take(";"));
        return any;
    }

  private:
    char next() const { return at_ < text_.size() ? text_[at_] : '\0'; }

    bool take(std::string_view token)
    {
        while (next() == ' ' || next() == '\t')
            ++at_;
        if (!text_.substr(at_).starts_with(token)) return false;
        at_ += token.size();
        return true;
    }

    std::optional<bool> comparison()
    {
        const auto left = operand();
        if (!left) return {};
        const auto* found = std::ranges::find_if(
            operators, [this](const Operator& candidate) { return take(candidate.sign); });
        if (found == std::end(operators)) {
            if (next() == '=' || next() == '!') return {};
            return left->isTrue();
        }
        const auto right = operand();
        if (!right) return {};
        if ((left->text || found->ignoresCase) && !(left->text && right->text)) return {};
        if (found->ignoresCase)
            return found->holds(TUtils::sameIgnoringCase(*left->text, *right->text) ? 0 : 1);
        if (left->text) return found->holds(left->text->compare(*right->text));
        return found->holds((left->number > right->number) - (left->number < right->number));
    }

    std::optional<Operand> operand()
    {
        if (take("'")) return Operand{.text = quoted()};
        if (take("(")) return nested();
        if (isDigit(next())) return Operand{.number = number()};
        return {};
    }

    std::string quoted()
    {
        const std::size_t start = at_;
        while (at_ < text_.size() && (text_[at_] != '\'' || std::ranges::binary_search(literal_, at_)))
            ++at_;
        std::string text(text_.substr(start, std::min(at_ - start, longestText)));
        if (at_ < text_.size()) ++at_;
        return text;
    }

    std::optional<Operand> nested()
    {
        if (depth_ == deepestNesting) return {};
        ++depth_;
        const auto holds = expression();
        --depth_;
        if (!holds) return {};
        take(")"); // a missing one is no fault
        return Operand{.number = *holds};
    }

    // "0x10", "010" (eight) or "10".
    std::int32_t number()
    {
        if (next() != '0') return digits(10);
        ++at_;
        if (next() != 'x' && next() != 'X') return digits(8);
        ++at_;
        std::uint32_t value = 0;
        for (int count = 0; hexDigit(next()) >= 0; ++count, ++at_)
            if (count < 8) value = value * 16 + static_cast<std::uint32_t>(hexDigit(next()));
        return static_cast<std::int32_t>(std::min<std::uint32_t>(value, INT32_MAX));
    }

    std::int32_t digits(std::uint32_t radix)
    {
        std::uint32_t value = 0;
        for (; isDigit(next()); ++at_)
            value = value * radix + static_cast<std::uint32_t>(next() - '0');
        return static_cast<std::int32_t>(value);
    }

    std::string_view text_;
    const std::vector<std::size_t>& literal_;
    std::size_t at_ = 0;
    int depth_ = 0;
};

} // namespace

int evaluateExpandedCondition(std::string_view text, const std::vector<std::size_t>& literal)
{
    const auto holds = Evaluator(text, literal).expression();
    return holds ? *holds : -1;
}
