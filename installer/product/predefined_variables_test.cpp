#include "installer/product/described_product.h"

#include <gtest/gtest.h>

TEST(PredefinedVariables, TellAboutTheRun)
{
    DescribedProduct product("<ProductDesc><Fullname>Name</Fullname></ProductDesc>");
    VariableManager& variables = product.description.variables;
    std::string text;
    constexpr const char* predefined[][2] = {
        {"[XML/ProductDesc/Fullname]", "Name"},
        {"[xml\\ZantorGroupInstallation\\ProductDesc\\Fullname]", "Name"},
        {"[XML/ProductDesc/None]", "[XML/ProductDesc/None]"},
        {"[gui_install][Operating_System][INSTALLER_STATE]", "0win0"},
        {"[installer_state]", "[installer_state]"},
        {"[SHELL/PROGRAM_FILES]", "/opt"},
        {"[SHELL/program_files]", "[SHELL/program_files]"},
        {"[INSTALLER_FILE_NAME]", "installer_product_test"},
    };
    for (const auto& test : predefined) {
        EXPECT_TRUE(variables.expand(test[0], text));
        EXPECT_EQ(text, test[1]);
    }
    EXPECT_EQ(variables.setValue("WX_PORT", "x"), -1);
}
