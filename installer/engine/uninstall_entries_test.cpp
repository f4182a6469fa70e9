#include "installer/engine/uninstall_entries.h"

#include "installer/engine/described_installer.h"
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
    DescribedInstaller installer(product("P \"3\"", "<UninstallCmd>/opt/my p/installer</UninstallCmd>"));
    const char* name = "P \"3\"";
    std::string log;
    EXPECT_FALSE(installer.isApplicationRegistered(nullptr, 0));
    EXPECT_FALSE(installer.getApplicationInstallLog(name, log));
    for (int i = 0; i < 2; ++i)
        ASSERT_FALSE(installer.registerApplication());
    EXPECT_TRUE(installer.isApplicationRegistered(nullptr, 0));
    EXPECT_FALSE(installer.isApplicationRegistered("", 0));
    EXPECT_EQ(value(name, "DisplayVersion"), "3.6.02");
    EXPECT_EQ(value(name, "HelpLink"), "none");
    EXPECT_EQ(value(name, "UninstallString"),
              R"("/opt/my p/installer" -uninstall="/opt/my p/install.log" -uninstallApp="P \"3\"")");
    EXPECT_TRUE(installer.getApplicationInstallLog(name, log));
    EXPECT_EQ(log, "/opt/my p/install.log");
    EXPECT_EQ(installer.countPublisherApplications(), 1);
    EXPECT_EQ(installer.findRegisteredApplications(nullptr, "p", "Zantor Group", 0), 0);
    EXPECT_TRUE(installer.unregisterApplication(name));
    EXPECT_EQ(installer.countPublisherApplications(), 0);
}

TEST_F(UninstallEntries, NeedACommand)
{
    DescribedInstaller installer(product("P", ""));
    const auto error = installer.registerApplication();
    EXPECT_EQ(error.getCode(), -1);
    EXPECT_TRUE(installer.logged.has("ERROR: Could not obtain uninstall cmd! (check <UninstallCmd> tag)"));
    EXPECT_FALSE(installer.isApplicationRegistered("P", 0));
}
