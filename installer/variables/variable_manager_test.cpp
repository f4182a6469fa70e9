#include "installer/variables/variable_manager.h"

#include "installer/variables/condition.h"
#include "platform/environment.h"
#include "tests/text_log.h"

#include <gtest/gtest.h>

namespace {

struct Predefined : PredefinedVariablesCallback {
    bool getPredefinedVariable(const char* name, std::string* value) override
    {
        if (std::string_view(name) != "PORT") return false;
        if (value) *value = "win";
        return true;
    }
};

struct Variables : testing::Test {
    Variables() { manager.init("main", &predefined, &log).release(); }

    std::string expanded(const char* text)
    {
        std::string result;
        manager.expand(text, result);
        return result;
    }

    Predefined predefined;
    TextLog log;
    VariableManager manager;
};

} // namespace

TEST(Conditions, AreTrueFalseOrFaulty)
{
    struct Case {
        const char* condition;
        int result;
    };
    constexpr Case cases[] = {
        {"0", 0},
        {"5", 1},
        {"'x'", 1},
        {"''", 1},
        {"x", -1},
        {"-1", -1},
        {"1 = 1", -1},
        {"'Yes'=='yes'", 0},
        {"'Yes'=~'yes'", 1},
        {"'Yes'!~'yes'", 0},
        {"'Yes'=~5", -1},
        {"'1'==1", -1},
        {"1=='1'", 0},
        {"1>'x'", 1},
        {"'10'<'9'", 1},
        {"10<9", 0},
        {"'B'<'a'", 1},
        {"0x10==16", 1},
        {"010==8", 1},
        {"09==9", 1},
        {"0xFFFFFFFF==2147483647", 1},
        {"2>=2,2<=2,2!=3", 1},
        {"1==1,2==3;4==4", 1},
        {"(1==1;2==3),0", 0},
        {"(1==1", 1},
        {"1==1;x", -1},
        {"1==1 )", 1},
        {"1==1 junk", 1},
        {"'a", 1},
        {" ( '\xc3\xa4' > 'z' ) == 1", 1},
    };
    for (const Case& test : cases)
        EXPECT_EQ(evaluateExpandedCondition(test.condition), test.result) << test.condition;
    EXPECT_EQ(evaluateExpandedCondition(std::string(1000000, '(')), -1);
}

TEST(Conditions, AuthorsHearOfMistakes)
{
    for (const char* right :
         {"[COUNT]>=10", "'[A]'=='yes'", "[A]", "('[A]'=~'it'; [B:0:1]!=0) , 1", "[A][B]==12", "0"})
        EXPECT_EQ(faultOfCondition(right), "") << right;
    constexpr std::pair<const char*, const char*> wrong[] = {
        {"[ACCEPTED]=1", "can't be read"},          {"'[A]'==1", "can't be read"},
        {"[A]=='1'", "a number with a text"},       {"'[A]'", "always holds"},
        {"[A]==1 && [B]==1", "\"&& 1==1\" counts"}, {"'[A]'=='1", "isn't closed"},
        {"([A]==1;[B]==1", "isn't closed"},         {"1==1)", "\")\" counts"},
    };
    for (const auto& [condition, fault] : wrong)
        EXPECT_NE(faultOfCondition(condition).find(fault), std::string::npos) << condition;
}

TEST_F(Variables, ValuesEndNoTextOfACondition)
{
    manager.setValue("DIR", "/t/o'brien");
    manager.setValue("TEST", "'a'=='a'");
    EXPECT_EQ(manager.evaluateCondition("'[DIR]'==''"), 0);
    EXPECT_EQ(manager.evaluateCondition("'[DIR]'!='', '[DIR]'=~'[DIR]'"), 1);
    EXPECT_EQ(manager.evaluateCondition("[TEST]"), 1);
    EXPECT_EQ(manager.evaluateCondition(""), 1);
    EXPECT_EQ(manager.evaluateCondition("[NONE]==1"), -1);
    EXPECT_NE(log.text.find("WARNING: Encountered errors in condition: \"[NONE]==1\""), std::string::npos);
}

TEST_F(Variables, AreExpandedInTexts)
{
    platform::override_environment("ZANTOR_TEST", "there");
    manager.setValue("VAR", "abcdefg");
    manager.setValue("EMPTY", "");
    manager.setValue("ARTIST", "\u00d6zg\u00fcr");
    constexpr const char* cases[][2] = {
        {"<[VAR]>", "<abcdefg>"},
        {"[VAR:2:3]", "cde"},
        {"[VAR:#c]", "defg"},
        {"[VAR::#e]", "abcd"},
        {"[VAR:10]", ""},
        {"[VAR:-2]", "abcdefg"},
        {"[VAR:x]", "abcdefg"},
        {"[VAR:#b:#f]", "cde"},
        {"[VAR:2:-1]", ""},
        {"[ARTIST:0:1]|[ARTIST:1]", "\u00d6|zg\u00fcr"},
        {"[?VAR][?EMPTY][?NO]", "100"},
        {"[$ZANTOR_TEST]", "there"},
        {"[PORT]", "win"},
        {"[ VAR] [-x] ] [", "[ VAR] [-x] ] ["},
        {"[NO]/lib", "[NO]/lib"},
        {"[VAR", "abcdefg"},
        {"[sub/VAR]", "[sub/VAR]"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(expanded(test[0]), test[1]) << test[0];
    EXPECT_NE(log.text.find("Invalid modifier used for substring of a variable: [VAR:x]"), std::string::npos);

    std::string result = "old";
    EXPECT_FALSE(manager.expand("a[NO]", result, true));
    EXPECT_EQ(result, "");
    EXPECT_TRUE(manager.expandToString("a[NO]", true).isNull());
}

TEST_F(Variables, KeepWhatIsNotSet)
{
    const auto valueOf = [this](const char* name) {
        VariableRecord record;
        manager.getVariable(name, nullptr, &record);
        return std::string(record.value.view()) + "|" + std::string(record.initial.view());
    };
    EXPECT_EQ(manager.setInitialValue("DIR", "/opt//a"), 0);
    EXPECT_EQ(valueOf("DIR"), "/opt/a|/opt/a");
    manager.setValue("DIR", "\\\\server\\\\a//b");
    EXPECT_EQ(valueOf("DIR"), "\\\\server\\a/b|/opt/a");
    EXPECT_EQ(manager.resetVariable("DIR", 2), 0);
    EXPECT_EQ(valueOf("DIR"), "/opt/a|/opt/a");
    manager.setValue("PAGES", "https://host//a;file:///b;C://c");
    EXPECT_EQ(valueOf("PAGES"), "https://host/a;file:///b;C:/c|");
    manager.setVariable("URL", "http://x", nullptr, variableVerbatim, nullptr);
    manager.setValue("URL", "http://y");
    EXPECT_EQ(valueOf("URL"), "http://y|");
    manager.setVariable("DIR", "http://z", nullptr, keepStoredFlags | textsAsGiven, nullptr);
    EXPECT_EQ(valueOf("DIR"), "http://z|/opt/a");

    EXPECT_EQ(manager.setFromAssignment("[CUSTOMIZE]='1'"), 0);
    EXPECT_EQ(valueOf("CUSTOMIZE"), "1|");
    EXPECT_EQ(manager.setFromAssignment("]CUSTOMIZE[='2'"), -1);
    EXPECT_EQ(manager.setFromAssignment("[GREETING]='It''s [CUSTOMIZE]'"), 0);
    EXPECT_EQ(valueOf("GREETING"), "It''s 1|");
    EXPECT_EQ(manager.setValue("PORT", "x"), -1);
    EXPECT_EQ(manager.setValue("$ZANTOR_TEST", "set"), -1);
    EXPECT_EQ(expanded("[$ZANTOR_TEST][PORT]"), "setwin");
    EXPECT_EQ(manager.resetVariable("NO", 2), -1);
}

// Whatever the order in the table, which the names decide.
TEST_F(Variables, FollowEachOther)
{
    const char* chains[][4] = {{"DIR", "BIN_DIR", "PLUGIN_DIR", "LIB_DIR"},
                               {"A", "B", "C", "D"},
                               {"A", "D", "C", "B"},
                               {"ROOT", "ROOT_2", "ROOT_", "R"}};
    for (const auto& names : chains) {
        VariableManager variables;
        variables.setValue(names[0], "/old");
        for (int i = 1; i < 4; ++i) {
            const std::string expression = "$" + std::string(names[i - 1]) + "/" + std::to_string(i);
            variables.setVariable(names[i], "/old", expression.c_str(), variableRecalculate, nullptr);
        }
        variables.setVariable("E", "/old", ("[" + std::string(names[3]) + ":1]").c_str(), variableRecalculate,
                              nullptr);
        variables.setVariable("X", "/old", "$Y/x", variableRecalculate, nullptr);
        variables.setVariable("Y", "/old", "$X/y", variableRecalculate, nullptr);
        variables.setValue(names[0], "/new");
        std::string value;
        variables.getValue(names[3], value);
        EXPECT_EQ(value, "/new/1/2/3") << names[3];
        variables.getValue("E", value);
        EXPECT_EQ(value, "new/1/2/3") << names[3];

        variables.setValue(names[2], "/own"); // follows no longer
        variables.setValue(names[0], "/newer");
        variables.getValue(names[3], value);
        EXPECT_EQ(value, "/own/3");
    }
}

TEST_F(Variables, OfEmbeddedInstallationsHaveAnAlias)
{
    VariableManager embedded, other;
    EXPECT_TRUE(manager.addEmbeddedVariableManager(&embedded));
    embedded.init("sub", nullptr, nullptr).release();
    other.init("sub", nullptr, nullptr).release();
    EXPECT_FALSE(manager.addEmbeddedVariableManager(&embedded));
    EXPECT_TRUE(manager.addEmbeddedVariableManager(&other));

    EXPECT_EQ(manager.setValue("sub/DIR", "/sub"), 0);
    std::string value;
    EXPECT_EQ(embedded.getValue("DIR", value), VariableSource::stored);
    EXPECT_EQ(manager.getValue("sub/DIR", value), VariableSource::embedded);
    EXPECT_EQ(manager.getValue("DIR", value), VariableSource::none);
    manager.setValue("none/DIR", "/own");
    EXPECT_EQ(manager.getValue("none/DIR", value), VariableSource::stored);

    embedded.setVariable("CACHE", "", "$DIR/cache", variableRecalculate, nullptr);
    manager.setVariable("LIB", "", "[sub/DIR]/lib", variableRecalculate, nullptr);
    manager.setValue("DIR", "/outer");
    manager.setValue("sub/DIR", "/inner");
    EXPECT_EQ(expanded("[LIB]"), "/inner/lib");
    manager.setValue("DIR", "/outer/2");
    EXPECT_EQ(expanded("[sub/CACHE]"), "/inner/cache") << "it follows variables of its own installation";
    manager.resetVariable("sub/CACHE", 1);
    EXPECT_EQ(expanded("[sub/CACHE]"), "/inner/cache");
}
