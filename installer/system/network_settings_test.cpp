#include "installer/system/material_library_folder.h"
#include "installer/system/proxy_settings.h"
#include "installer/system/registry_values.h"
#include "platform/environment.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

struct NetworkSettings : testing::Test {
    NetworkSettings() { platform::override_environment("ZANTOR_REGISTRY", scratch.path()); }
    static void set(const char* type, const char* name, const char* data)
    {
        int created = 0;
        writeRegistryValue("HKEY_CURRENT_USER",
                           R"(SOFTWARE\Microsoft\Windows\CurrentVersion\Internet Settings)", type, name, data,
                           created);
    }
    scratch_folder scratch;
};

} // namespace

TEST_F(NetworkSettings, Proxy)
{
    ProxySettings settings;
    platform::override_environment("http_proxy", "http://environment");
    EXPECT_FALSE(getSystemProxySettings(settings, true));
    EXPECT_EQ(settings.http, "http://environment");
    const struct {
        const char *enabled, *server, *http, *https, *ftp;
    } cases[] = {
        {"0", "host:1", "", "", ""},
        {"1", "host:1", "http://host:1", "http://host:1", "http://host:1"},
        {"1", "HTTP=a:1;https=b:2;socks=c;ftp=", "http://a:1", "http://b:2", ""},
    };
    set("", "ProxyOverride", "a;b;c");
    for (const auto& test : cases) {
        set("REG_DWORD", "ProxyEnable", test.enabled);
        set("", "ProxyServer", test.server);
        EXPECT_FALSE(getSystemProxySettings(settings, true));
        EXPECT_EQ(settings.http, test.http);
        EXPECT_EQ(settings.https, test.https);
        EXPECT_EQ(settings.ftp, test.ftp);
        EXPECT_EQ(settings.bypass.size(), settings.enabled ? 3U : 0U);
    }
    platform::override_environment("http_proxy", "");
}

TEST_F(NetworkSettings, FolderOfTheMaterialLibrary)
{
    std::string path;
    MtlLibSource source = {};
    const auto read = [&] { return getPathToMTLLib(path, &source).getCode(); };
    EXPECT_EQ(read(), 0);
    EXPECT_EQ(source, MtlLibSource::documents);
    EXPECT_TRUE(path.ends_with("/Tavro Material Library")) << path;
    EXPECT_FALSE(setPathToMTLLib("/chosen"));
    EXPECT_EQ(read(), 0);
    EXPECT_EQ(source, MtlLibSource::registry);
    EXPECT_EQ(path, "/chosen");
    EXPECT_FALSE(setPathToMTLLib(std::string(5000, 'x').c_str()));
    EXPECT_TRUE(getMTLLibDir(path));
    platform::override_environment("TAVRO_MTLIB_DOWNLOAD_DIR", "/everybody's");
    EXPECT_EQ(read(), 0);
    EXPECT_EQ(source, MtlLibSource::environment);
    EXPECT_EQ(path, "/everybody's");
    platform::override_environment("TAVRO_MTLIB_DOWNLOAD_DIR", "");
}
