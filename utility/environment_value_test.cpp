/*
 * Checks that an empty variable counts as unset and that the first answer is kept.
 */
#include "utility/environment_value.h"

#include "platform/environment.h"

#include <gtest/gtest.h>

namespace {

TEST(EnvironmentValue, IsReadOnce)
{
    const char* const name = "ZANTOR_TEST_FOLDER";
    platform::set_environment(name, "");
    TUtils::EnvironmentValue unset(name, "usual");
    EXPECT_EQ(unset.get(), "usual");

    platform::set_environment(name, "/other");
    // The first get() has settled this object; only a new one sees the change.
    EXPECT_EQ(unset.get(), "usual");
    EXPECT_EQ(TUtils::EnvironmentValue(name, "usual").get(), "/other");
}

} // namespace
