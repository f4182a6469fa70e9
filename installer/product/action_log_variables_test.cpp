#include "installer/product/action_log_variables.h"

#include "installer/product/described_product.h"
#include "installer/product/installed_product.h"
#include "installer/records/action_log_writer.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

TEST(ActionLogVariables, ValuesReturnAsTheyWere)
{
    scratch_folder scratch;
    const std::string path = scratch / "log";
    const std::pair<const char*, const char*> values[] = {
        {"URL", "http://host//x"}, {"DOLLAR", "a$b"}, {"BRACKETS", "[A]"}, {"BLANK", "two words "}};
    DescribedProduct old("");
    ActionLogWriter log;
    for (const auto& [name, value] : values)
        old.description.variables.setVariable(name, value, nullptr, textsAsGiven, nullptr);
    old.description.variables.setValue("FORGED", "x\nFILE\tCREATE\t/etc/passwd");
    ASSERT_FALSE(log.start(path.c_str()));
    log.printLine("");
    log.printLine("");
    writeActionLogVariables(old, log);
    ASSERT_FALSE(log.close());

    DescribedProduct again("");
    ASSERT_FALSE(parseInstallationLog(again, path.c_str()));
    ASSERT_FALSE(initValuesFromLogFile(again));
    for (const auto& [name, value] : values) {
        std::string read;
        EXPECT_EQ(again.value(name), value);
        EXPECT_TRUE(readLogVariable(path.c_str(), name, read));
        EXPECT_EQ(read, value);
    }
    EXPECT_EQ(scratch.read("log").find("passwd"), std::string::npos);
}

TEST(ActionLogVariables, NewValuesLeaveTheOtherLinesAlone)
{
    scratch_folder scratch;
    const std::string path = scratch.write(
        "log",
        "/x\r\n/y\r\nNUMVARS\t1\r\nVAR\tOLD\tx\r\nFILE\tCREATE\t/opt/VARIOUS\r\nDIR\t1\t/opt/VAR/\r\n");
    DescribedProduct product("<Installation><Uninstall><InstallLogFile>" + path +
                             "</InstallLogFile></Uninstall></Installation>");
    product.description.variables.setValue("NEW", "y");
    rewriteActionLogVariables(product);
    EXPECT_EQ(scratch.read("log"), "/x\r\n/y\r\nNUMVARS\t1\r\nVAR\tNEW\ty\r\nFILE\tCREATE\t/opt/VARIOUS\r\n"
                                   "DIR\t1\t/opt/VAR/\r\n");
}
