#include "installer/description/described_pages.h"
#include "installer/engine/installation.h"
#include "installer/system/uninstall_entries.h"
#include "platform/environment.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

class UninstallEntries : public testing::Test
{
  protected:
    void SetUp() override { platform::override_environment("ZANTOR_REGISTRY", folder_.path()); }
    void TearDown() override { platform::override_environment("ZANTOR_REGISTRY", ""); }

    static std::string value(const char* product, const char* name)
    {
        platform::registry_value value;
        const int error = platform::read_registry_value(uninstallEntryKey(true, product), name, value);
        return error != 0 ? "none" : value.data;
    }

    scratch_folder folder_;
};

std::string product(const std::string& name, const std::string& uninstall)
{
    return "<ProductDesc><Fullname>" + name +
           "</Fullname><MajorVersion>3</MajorVersion><MinorVersion>6</MinorVersion>"
           "<MinestVersion>02</MinestVersion></ProductDesc><Installation><Uninstall>" +
           uninstall + "<InstallLogFile>/opt/my p/install.log</InstallLogFile></Uninstall></Installation>";
}

} // namespace

TEST_F(UninstallEntries, SayHowTheProductIsUninstalled)
{
    Installation installation{RunSettings()};
    describe(installation.product.description,
             product("P \"3\"", "<UninstallCmd>/opt/my p/installer</UninstallCmd>"));
    SystemOperations& system = installation.product.system;
    const char* name = "P \"3\"";
    std::string log;
    EXPECT_FALSE(system.isApplicationRegistered(name, 0));
    EXPECT_FALSE(system.getApplicationInstallLog(name, log));
    for (int i = 0; i < 2; ++i)
        ASSERT_FALSE(installation.registerApplication());
    EXPECT_TRUE(system.isApplicationRegistered(name, 0));
    EXPECT_FALSE(system.isApplicationRegistered("", 0));
    EXPECT_EQ(value(name, "DisplayVersion"), "3.6.02");
    EXPECT_EQ(value(name, "HelpLink"), "none");
    EXPECT_EQ(value(name, "UninstallString"),
              R"("/opt/my p/installer" -uninstall="/opt/my p/install.log" -uninstallApp="P \"3\"")");
    EXPECT_TRUE(system.getApplicationInstallLog(name, log));
    EXPECT_EQ(log, "/opt/my p/install.log");
    EXPECT_EQ(system.countPublisherApplications(), 1);
    EXPECT_EQ(system.findRegisteredApplications(nullptr, "p", "Zantor Group", 0), 0);
    EXPECT_TRUE(system.unregisterApplication(name));
    EXPECT_EQ(system.countPublisherApplications(), 0);
}

TEST_F(UninstallEntries, NeedACommand)
{
    TextLog logged;
    Installation installation({.log = &logged});
    describe(installation.product.description, product("P", ""));
    const auto error = installation.registerApplication();
    EXPECT_EQ(error.getCode(), -1);
    EXPECT_TRUE(logged.has("ERROR: Could not obtain uninstall cmd! (check <UninstallCmd> tag)"));
    EXPECT_FALSE(installation.product.system.isApplicationRegistered("P", 0));
}
