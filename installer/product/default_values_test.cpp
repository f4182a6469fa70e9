#include "installer/product/described_product.h"
#include "installer/product/initial_values.h"
#include "installer/product/triggers.h"
#include "installer/system/registry_values.h"
#include "platform/environment.h"
#include "tests/scratch_folder.h"
#include "utility/files.h"

#include <gtest/gtest.h>

#include <fstream>

namespace {

struct DefaultValues : testing::Test {
    void start(const std::string& values, std::initializer_list<const char*> options = {})
    {
        product = std::make_unique<DescribedProduct>("<DefValues>" + values + "</DefValues>" +
                                                     "<Field Type='Password'>PASSWORD</Field>");
        TUtils::CharStringArray arguments;
        for (const char* option : options)
            arguments.append(option);
        commandLine = TUtils::CmdParamList();
        commandLine.parse(arguments);
        product->commandLine = &commandLine;
    }
    std::string value(const char* name) { return product->value(name); }
    VariableManager& variables() { return product->description.variables; }

    TUtils::CmdParamList commandLine;
    std::unique_ptr<DescribedProduct> product;
};

const char* chain = R"(
<Value Name="DIR" DataType="value">/opt/a</Value>
<Value Name="BIN_DIR" DataType="value" Recalculate="1">$DIR/bin</Value>
<Value Name="PLUGIN_DIR" DataType="value" Recalculate="1">$BIN_DIR/p</Value>
<Value Name="LIB_DIR" DataType="value" Recalculate="1">$PLUGIN_DIR/l</Value>)";

} // namespace

TEST_F(DefaultValues, ComeFromManyPlaces)
{
    platform::override_environment("ZANTOR_TEST", "there");
    start(R"(
<Value Name="TEXT" DataType="Value" Default="x">a$LATER//b</Value>
<Value Name="LATER" DataType="value">/a</Value>
<Value Name="LOST" DataType="value">$UNKNOWN</Value>
<Value Name="URL" DataType="value" Flags="verbatim">http://x</Value>
<Value Name="NEVER" DataType="value" Condition="0">1</Value>
<Value Name="KEY" DataType="Registry_match" RegPlace="HKLM" Default="none">Name</Value>
<Value Name="OTHER" DataType="installvar" AppName="B" Default="d">DIR</Value>
<Value Name="APP" DataType="install_app">B</Value>
<Value Name="EXPANDED" DataType="expandvar">[LATER]/c</Value>
<Value Name="USUAL" DataType="expandvar" Default="[LATER]"></Value>
<Value Name="PROCESS" DataType="checkproc">none</Value>
<Value Name="ARGUMENT" DataType="cmdlinearg" ArgName="x" ArgAlias="long">1</Value>
<Value Name="SWITCH" DataType="cmdlinearg">0</Value>
<Value Name="ABSENT" DataType="cmdlinearg">0</Value>
<Value Name="FILE" DataType="checkfile">/dev//null</Value>
<Value Name="NOFILE" DataType="checkfile" Default="no">/dev/none</Value>
<Value Name="ENV" DataType="envvar">ZANTOR_TEST</Value>
<Value Name="NOENV" DataType="envvar" Default="e">ZANTOR_NONE</Value>
<Value Name="DATA" DataType="install_xml_data" AppName="B" Default="x">A/B</Value>
<Value Name="DATA2" DataType="install_xml_data">A/B</Value>
<Value>lost</Value>
<Trigger Variable="CHANGED" Value="[LATER]1"/>
<Trigger Type="UI" Variable="CHANGED" Value="2"/>
<Trigger Value="3"/>
<Other/>)",
          {"-x=1", "-long=2", "-x=3", "-switch"});
    EXPECT_EQ(initDefaultValues(*product), 0);
    constexpr const char* cases[][2] = {
        {"TEXT", "a/b"},   {"LOST", ""},    {"URL", "http://x"},  {"NEVER", ""},         {"KEY", "none"},
        {"OTHER", "d"},    {"APP", "0"},    {"EXPANDED", "/a/c"}, {"USUAL", "/a"},       {"PROCESS", "0"},
        {"ARGUMENT", "3"}, {"SWITCH", "1"}, {"ABSENT", "0"},      {"FILE", "/dev/null"}, {"NOFILE", "no"},
        {"ENV", "there"},  {"NOENV", "e"},  {"DATA", "x"},        {"DATA2", ""},         {"CHANGED", "/a1"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(value(test[0]), test[1]) << test[0];
    for (const char* warning :
         {"missing \"Type\" and \"Name\" attribute! (Value index: 20)", "trigger type in DefValues: UI",
          "Insufficient trigger", "Unrecognized tag type \"Other\"", "initializing value DATA2"})
        EXPECT_TRUE(product->logged.has(warning)) << warning;
}

TEST_F(DefaultValues, ComeFromTheRegistry)
{
    const scratch_folder scratch;
    platform::override_environment("ZANTOR_REGISTRY", scratch.path());
    int created = 0;
    for (const auto& [key, type, name, data] :
         std::vector<std::array<const char*, 4>>{{"Software/MyProduct", "", "Dir", "/none"},
                                                 {"Software/Product 1", "", "Kind", "old"},
                                                 {"Software/Product 1", "", "Dir", "/1"},
                                                 {"Software/Product \xc3\xa9", "", "Kind", "new"},
                                                 {"Software/Product \xc3\xa9", "", "Dir", "/2"},
                                                 {"Software/Product \xc3\xa9", "REG_DWORD", "Number", "ff"}})
        ASSERT_EQ(writeRegistryValue("HKEY_LOCAL_MACHINE", key, type, name, data, created), 0);
    const std::string match = " DataType='registry_match' RegPlace='HKEY_LOCAL_MACHINE' RegKey='Software' ";
    start("<Value Name='FIRST'" + match + "MatchKey='Product .'>Dir</Value><Value Name='NEW'" + match +
          "MatchKey='Product .' MatchValueName='Kind' MatchValue='n.*'>Dir</Value><Value Name='NONE'" +
          match + "MatchKey='Prod' Default='usual'>Dir</Value><Value Name='BAD'" + match +
          "MatchKey='(' Default='usual'>Dir</Value>" + R"(
<Value Name="NUMBER" DataType="registry" RegPlace="HKEY_LOCAL_MACHINE" RegKey="Software/Product*">Number</Value>
<Value Name="HOST" DataType="registry" RegPlace="HKEY_LOCAL_MACHINE" RegKey="Software/None">Host</Value>
<Value Name="OLD" DataType="registry" RegPlace="HKEY_LOCAL_MACHINE" RegKey="Software/None" UseOld="1">Host</Value>
<Trigger Type="ReadRegistry" Variable="READ" Value="Dir">HKEY_LOCAL_MACHINE/Software/Product 1</Trigger>)");
    initDefaultValues(*product);
    constexpr const char* cases[][2] = {{"FIRST", "/1"},  {"NEW", "/2"},    {"NONE", "usual"},
                                        {"BAD", "usual"}, {"NUMBER", "FF"}, {"READ", "/1"}};
    for (const auto& test : cases)
        EXPECT_EQ(value(test[0]), test[1]) << test[0];
    EXPECT_TRUE(product->logged.has("ERROR: Failed reading registry for registry_match value"));
    EXPECT_EQ(variables().expandToString("[HOST][OLD].").view(), ".") << "they are there, but empty";
}

TEST_F(DefaultValues, FollowTheCommandLine)
{
    start(chain, {"-VARIABLE_DIR=/t/n", "-variable_DIR=/t/2", "-VARIABLE_=1", "-VARIABLE_NEW=x",
                  "-VARIABLE_WX_PORT=x"});
    initDefaultValues(*product);
    EXPECT_EQ(value("LIB_DIR"), "/t/n/bin/p/l");
    EXPECT_EQ(value("NEW"), "x");
    EXPECT_EQ(value("WX_PORT"), "win");
    EXPECT_FALSE(product->description.isVariableAllowed("NEW", excludeFromLog));
    EXPECT_TRUE(product->description.isVariableAllowed("DIR", excludeFromLog));
}

TEST_F(DefaultValues, FollowThoseDeclaredLater)
{
    start(R"(
<Value Name="BIN_DIR" DataType="value" Recalculate="1">$DIR/bin</Value>
<Value Name="DIR" DataType="value">/opt/a</Value>
<Value Name="KIND" DataType="cmdlinearg" Recalculate="1">5</Value>)");
    initDefaultValues(*product);
    EXPECT_EQ(value("BIN_DIR"), "/opt/a/bin");
    EXPECT_EQ(value("KIND"), "5");
}

TEST_F(DefaultValues, LeaveOldOnesAlone)
{
    const std::string old = R"(
<Value Name="OLD" DataType="value" UseOld="1">/new</Value>
<Value Name="SECRET" DataType="value" Flags="temporary">s</Value>
<Value Name="OTHER" DataType="installvar" AppName="None" Flags="temporary">DIR</Value>
<Value Name="FOUND" DataType="envvar" Default="new">ZANTOR_NONE</Value>
<Value Name="CHANGED" DataType="value">/new</Value>
<Trigger Variable="CHANGED" Value="/newer"/>)";
    for (const bool uninstalls : {false, true}) {
        start(chain + old);
        for (const char* name : {"DIR", "OLD", "FOUND", "CHANGED"})
            variables().setValue(name, "/old");
        variables().setValue("BIN_DIR", "/old/bin");
        variables().setValue("LIB_DIR", "");
        if (uninstalls) product->isInstalled = true;
        initDefaultValues(*product);
        EXPECT_EQ(value("OLD"), "/old");
        EXPECT_EQ(value("DIR"), uninstalls ? "/old" : "/opt/a");
        EXPECT_EQ(value("FOUND"), uninstalls ? "/old" : "new");
        EXPECT_EQ(value("CHANGED"), uninstalls ? "/old" : "/newer");
        EXPECT_EQ(value("LIB_DIR"), uninstalls ? "" : "/opt/a/bin/p/l");
        EXPECT_EQ(value("SECRET"), "s");
        for (const char* name : {"SECRET", "OTHER"})
            EXPECT_FALSE(product->description.isVariableAllowed(name, excludeFromLog)) << name;
        variables().setValue("DIR", "/t");
        EXPECT_EQ(value("BIN_DIR"), "/t/bin");
        EXPECT_EQ(value("LIB_DIR"), uninstalls ? "" : "/t/bin/p/l");
    }
}

TEST_F(DefaultValues, TakeAnswersToTheLetter)
{
    const TUtils::CharString path = TUtils::randomName(TUtils::getTempPath(), ".xml");
    std::ofstream(path.c_str()) << R"(<DefValues>
<Value Name="DIR" DataType="value" Literal="1">/t/a$b</Value>
<Value Name="BIN_DIR" DataType="value" Literal="1">/t/a$b/bin</Value>
<Value Name="PLUGIN_DIR" DataType="value" Literal="1">/own</Value>
<Value Name="URL" DataType="value" Literal="1">http://x</Value>
<Value Name="LATER" DataType="value">a//b</Value>
<Value Name="PASSWORD" DataType="value" Literal="1">open sesame</Value>
</DefValues>)";
    start(chain);
    product->configFile = path.c_str();
    EXPECT_EQ(initDefaultValues(*product), 0);
    EXPECT_EQ(value("DIR"), "/t/a$b");
    EXPECT_EQ(value("URL"), "http://x");
    EXPECT_EQ(value("LATER"), "a/b");
    EXPECT_EQ(value("PASSWORD"), "open sesame");
    EXPECT_TRUE(product->logged.has("  [PASSWORD] = \"***\""));
    EXPECT_FALSE(product->logged.has("sesame"));
    variables().setValue("DIR", "/t");
    EXPECT_EQ(value("BIN_DIR"), "/t/bin");
    EXPECT_EQ(value("PLUGIN_DIR"), "/own");

    std::ofstream(path.c_str()) << "<DefValues>";
    start(chain);
    product->configFile = path.c_str();
    EXPECT_EQ(initDefaultValues(*product), -1);
    std::remove(path.c_str());
}

TEST_F(DefaultValues, AreFoundAgainWhereAnswersPointTo)
{
    const TUtils::CharString path = TUtils::randomName(TUtils::getTempPath(), ".xml");
    std::ofstream(path.c_str())
        << R"(<DefValues><Value Name="HOST" DataType="value" Literal="1">/dev</Value></DefValues>)";
    constexpr struct {
        const char *option, *host;
        bool hasFile = true;
    } cases[] = {{"-x", "/dev"},
                 {"-host=/other", "/other"},
                 {"-VARIABLE_HOST=/other", "/other"},
                 {"-VARIABLE_HOST=/dev", "/dev", false}};
    for (const auto& test : cases) {
        start(R"(<Value Name="HOST" DataType="cmdlinearg" ArgName="host">/none</Value>
<Value Name="FOUND" DataType="checkfile">$HOST/null</Value>)",
              {test.option});
        if (test.hasFile) product->configFile = path.c_str();
        EXPECT_EQ(initDefaultValues(*product), 0);
        EXPECT_EQ(value("HOST"), test.host) << test.option;
        EXPECT_EQ(value("FOUND"), std::string_view(test.host) == "/dev" ? "/dev/null" : "0") << test.option;
    }
    std::remove(path.c_str());
}

TEST_F(DefaultValues, ChangeWithTriggers)
{
    start("");
    const auto run = [&](TriggerKind kind, const char* variable, const char* value, const char* text = "") {
        TUtils::GrowArray<TriggerRecord> triggers;
        triggers.append(
            {.moments = momentEnd, .kind = kind, .variable = variable, .value = value, .text = text});
        evaluateTriggers(*product, momentStart, triggers, nullptr);
        EXPECT_EQ(evaluateTriggers(*product, everyMoment, triggers, nullptr), everyMoment);
        return this->value(variable);
    };
    variables().setVariable("A", "a-b-c", "d$PORT_", 0, "first");
    EXPECT_EQ(run(TriggerKind::stringReplace, "A", "-", "--"), "a--b--c");
    EXPECT_EQ(run(TriggerKind::varChange, "A", "[A]!"), "a--b--c!");
    EXPECT_EQ(run(TriggerKind::fileCheck, "A", "/dev//null"), "/dev/null");
    EXPECT_EQ(run(TriggerKind::fileCheck, "A", "/dev/none"), "first");
    variables().setValue("PORT_", "1");
    EXPECT_EQ(run(TriggerKind::varReset, "A", ""), "d1");
    variables().setVariable("FOUND", "x", nullptr, 0, "usual");
    EXPECT_EQ(run(TriggerKind::varReset, "FOUND", ""), "usual");
    EXPECT_EQ(run(TriggerKind::stringReplace, "WX_PORT", "w", "x"), "win");
    EXPECT_TRUE(
        product->logged.has("Unknown or predefined variable used for StringReplace trigger: WX_PORT"));
}
