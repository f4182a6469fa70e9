#include "utility/registry.h"

#include "platform/environment.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace TUtils {
namespace {

class RegistryKeyTest : public testing::Test
{
  protected:
    void SetUp() override
    {
        platform::override_environment("ZANTOR_REGISTRY", folder_.path());
        folder_.write("user.registry", "[HKEY_CURRENT_USER\\Environment\\Deeper]\n"
                                       "[HKEY_CURRENT_USER\\Environment]\n"
                                       "\"text\"=\"%ZANTOR_TEST% 1\"\n"
                                       "\"path\"=expand:\"50% %ZANTOR_TEST%;%NO_SUCH%\"\n"
                                       "\"number\"=dword:80000001\n"
                                       "\"long\"=hex(4):000102030405060708\n"
                                       "[HKEY_CURRENT_USER (32-bit)\\Environment]\n"
                                       "\"text\"=\"32\"\n");
    }
    void TearDown() override { platform::override_environment("ZANTOR_REGISTRY", ""); }

    scratch_folder folder_;
    const RegistryKey root_{platform::registry_root::user};
};

TEST_F(RegistryKeyTest, ReadsValuesAsTextsAndNumbers)
{
    platform::override_environment("ZANTOR_TEST", "home");
    RegistryKey key;
    ASSERT_FALSE(key.open(root_, "Environment", RegistryKey::readAccess));
    RegistryValue value;
    CharString text;
    int number = 0;
    ASSERT_FALSE(readRegistryValue(key, "Text", value));
    EXPECT_EQ(value.getString(text), 0);
    EXPECT_EQ(text.view(), "%ZANTOR_TEST% 1");
    EXPECT_EQ(value.getDword(&number), 1);
    ASSERT_FALSE(readRegistryValue(key, "path", value));
    EXPECT_EQ(value.getString(text), 0);
    EXPECT_EQ(text.view(), "50% home;%NO_SUCH%");
    ASSERT_FALSE(readRegistryValue(key, "number", value));
    EXPECT_EQ(value.getString(text), 1);
    EXPECT_EQ(value.getDword(&number), 0);
    EXPECT_EQ(static_cast<unsigned>(number), 0x80000001u);

    EXPECT_EQ(readRegistryValue(key, "long", value).getCode(), 234);
    EXPECT_EQ(readRegistryValue(key, "none", value).toString().view(),
              "[TUtils::readRegistryValue] 2: Error in registry value query of none "
              "((2) The system cannot find the file specified.)");
}

TEST_F(RegistryKeyTest, OpensBelowItself)
{
    RegistryKey key, other;
    EXPECT_EQ(key.open(root_, "", 1).getCode(), -1);
    EXPECT_EQ(key.open(other, "Environment", 1).getCode(), -2);
    EXPECT_EQ(key.open(root_, "Nothing", 1).toString().view(),
              "[TUtils::RegistryKey::open] 2: Failed to open registry sub key: Nothing");
    ASSERT_FALSE(key.open(root_, "Environment", RegistryKey::readAccess));
    ASSERT_FALSE(key.open(key, "Deeper", RegistryKey::writeAccess));
    RegistryValue value;
    EXPECT_EQ(readRegistryValue(key, "text", value).getCode(), -1);
    EXPECT_EQ(readRegistryValue(root_, "text", value).getCode(), -1);
    key.close();
    EXPECT_EQ(other.open(key, "x", 1).getCode(), -2);

    ASSERT_FALSE(key.open(root_, "Environment", RegistryKey::readAccess | RegistryKey::view32));
    ASSERT_FALSE(readRegistryValue(key, "text", value));
    EXPECT_EQ(value.data, "32");
}

} // namespace
} // namespace TUtils
