/*
 * Checks how the parameter list is parsed, searched and converted. The first test runs a table of
 * argument lists through parse() and writes each resulting list as one text of name:value pairs,
 * so that a single comparison covers names, values and order. The second fills a list by hand.
 */
#include "utility/cmd_param_list.h"

#include <gtest/gtest.h>

namespace TUtils {
namespace {

TEST(CmdParamList, PairsNamesWithValues)
{
    const struct {
        std::vector<const char*> arguments;
        int result;
        std::string parsed;
    } cases[] = {
        {{"-a=1", "--b", "2", "-c"}, 0, "a:1 b:2 c: "},
        {{"-x", "=5", "", "-y=", "6"}, 0, "x:5 y:6 "},
        {{"5"}, -1, ""},
        {{"-a", "1", "2", "-b"}, -1, "a:1 "},
        {{"-v=\"a b\"", "-w=\"", "-u=b=c"}, 0, "v:a b w:\" u:b=c "},
        {{"-n", "-5", "-", "--"}, 0, "n: 5: : : "},
    };
    for (const auto& row : cases) {
        CharStringArray arguments;
        for (const char* argument : row.arguments)
            arguments.append(argument);
        CmdParamList list;
        EXPECT_EQ(list.parse(arguments), row.result);
        std::string parsed;
        for (const CmdParam& parameter : list)
            parsed += std::string(parameter.name.view()) + ":" + std::string(parameter.value.view()) + " ";
        // Compared after a result of -1 too, since the parameters read before the stray value have
        // to stay.
        EXPECT_EQ(parsed, row.parsed);
    }
}

TEST(CmdParamList, FindsAndConverts)
{
    // All five share one name, so only the index tells which one was found.
    CmdParamList list;
    for (const char* value : {"12x", "", "99999999999", "+7", "-3"})
        list.append({"debug", value});
    EXPECT_EQ(list.find("DEBUG"), 0);
    EXPECT_EQ(list.find("Debug", 3), 4);
    EXPECT_EQ(list.find("debug", 4), -1);
    EXPECT_EQ(list.find("debug", -2), -1);
    std::string numbers;
    for (const CmdParam& parameter : list) {
        // Starts at 0, so that a failed conversion shows as 0:0 in the text below.
        int number = 0;
        const int result = parameter.getInt(&number);
        numbers += std::to_string(result) + ":" + std::to_string(number) + " ";
    }
    EXPECT_EQ(numbers, "0:0 0:0 0:0 1:7 1:-3 ");
    // Room for two characters and the NUL, so 12x is cut to 12.
    char value[3];
    EXPECT_EQ(list[0].getString("Debug", value, sizeof value), 1);
    EXPECT_STREQ(value, "12");
    EXPECT_EQ(list[0].getString("other", value, sizeof value), 0);
}

} // namespace
} // namespace TUtils
