#include "player/base/expression.h"

#include "player/base/command_messages.h"

#include <gtest/gtest.h>

#include <cmath>
#include <utility>

namespace {

std::string reported;

class Expression : public testing::Test
{
  protected:
    Expression()
    {
        reported.clear();
        command_message_hook = [](const std::string& line) { reported += line; };
    }
    ~Expression() override { command_message_hook = nullptr; }
};

TEST_F(Expression, IntValues)
{
    const std::pair<const char*, int> cases[] = {
        {"7/2*10", 30},
        {"-7/2", -3},
        {"-7%2", -1},
        {"2+3*4", 14},
        {" ( 2\t+ 3 )\r\n*4 ", 20},
        {"2 - -3", 5},
        {"--5", 5},
        {"!0", 1},
        {"1 ? 2 : 3", 2},
        {"0 ? 2 : 1 ? 4 : 5", 4},
        {"1 || 0 && 0", 1},
        {"3 < 4", 1},
        {"3 <= 3", 1},
        {"3 == 4", 0},
        {"3 != 4", 1},
        {"2147483647", 2147483647},
        {"2147483647 + 1", -2147483647 - 1},
        {"(-2147483647 - 1) / -1", -2147483647 - 1},
        {"(-2147483647 - 1) % -1", 0},
    };
    for (const auto& [text, expected] : cases) {
        int value = 0;
        EXPECT_TRUE(evaluate_int_expression(text, value)) << text << reported;
        EXPECT_EQ(value, expected) << text;
    }
}

TEST_F(Expression, DoubleValues)
{
    const std::pair<const char*, double> cases[] = {
        {"1/0", INFINITY}, {"7 % 2.5", 2},   {".5*4", 2},
        {"1e3", 1000},     {"0x1p3", 8},     {"1e999", INFINITY},
        {"1e-999", 0},     {"1/2 < 0.6", 1}, {"(1920-1280)/256", 2.5},
    };
    for (const auto& [text, expected] : cases) {
        double value = 0;
        EXPECT_TRUE(evaluate_double_expression(text, value)) << text << reported;
        EXPECT_EQ(value, expected) << text;
    }
}

TEST_F(Expression, FaultsAreReported)
{
    const std::pair<const char*, const char*> ints[] = {
        {"", "unexpected end of expression\n"},
        {"1/0", "'1/0': division by zero\n"},
        {"1%0", "'1%0': division by zero\n"},
        {"1 || 6*1/0", "'6*1/0': division by zero\n"},
        {"2 || 0", "'2 ': not a valid expression of type 'bool'\n"},
        {"5 ? 1 : 2", "'5 ': not a valid expression of type 'bool'\n"},
        {"!7", "'7': not a valid expression of type 'bool'\n"},
        {"1 < 2 < 3", "'1 < 2 < 3': unexpected trailing '< 3'\n"},
        {"1 | 1", "'1 | 1': unexpected trailing '| 1'\n"},
        {"2147483648", "'2147483648': value out of range for type 'int'\n"},
        {"0x10", "'0x10': unexpected trailing 'x10'\n"},
        {"abc + 1", "'abc': identifiers not supported\n"},
        {"2* (1+2", "' (1+2': expected ')' at ''\n"},
        {"1 ? 2 3", "'1 ? 2 3': expected ':' before '3'\n"},
        {"2+.5", "'.5': expected a value of type 'int'\n"},
        {"\v5", "'\v5': expected a value of type 'int'\n"},
    };
    for (const auto& [text, expected] : ints) {
        int value = 0;
        reported.clear();
        EXPECT_FALSE(evaluate_int_expression(text, value)) << text;
        EXPECT_EQ(reported, expected);
    }
    double value = 0;
    for (const char* text : {"0.5 || 1", "nan", "1 + ", "*", "."}) {
        EXPECT_FALSE(evaluate_double_expression(text, value)) << text;
    }
}

// Expressions arrive in datagrams, too.
TEST_F(Expression, DeepNestingIsRefused)
{
    for (const char* part : {"(", "-", "!", "1?"}) {
        std::string text;
        for (int i = 0; i < 60000; ++i) {
            text += part;
        }
        double value = 0;
        reported.clear();
        EXPECT_FALSE(evaluate_double_expression(text, value));
        EXPECT_EQ(reported, "expression nested too deeply\n");
    }
    int value = 0;
    EXPECT_TRUE(evaluate_int_expression(std::string(150, '(') + "7" + std::string(150, ')'), value));
}

} // namespace
