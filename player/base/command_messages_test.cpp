#include "player/base/command_messages.h"

#include <gtest/gtest.h>

namespace {

std::string heard;

TEST(CommandMessages, ArePrintedWhileSomebodyWantsThem)
{
    testing::internal::CaptureStderr();
    report_invalid_option("--a");
    {
        const command_messages_on outer;
        {
            const command_messages_on inner;
        }
        report_invalid_option("--b");
    }
    report_invalid_option("--c");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "\"--b\": Invalid option\n");
}

TEST(CommandMessages, AWindowHearsThemAll)
{
    command_message_hook = [](const std::string& line) { heard += line; };
    report_create_error("x.png", -5, "No space");
    report_invalid_global_value("abc", "zoom");
    const std::string long_name(100'000, 'x');
    report_out_of_memory(long_name);
    report_io_exception(io::open_error("a.png", "No such file"));
    command_message_hook = nullptr;
    EXPECT_EQ(heard, "\"x.png\": Create error -5 (0xFFFFFFFB): No space\n"
                     "Invalid value \"abc\" for global field \"zoom\"\n"
                     "\"" +
                         long_name + "\": Not enough memory\n" + "\"a.png\": No such file\n");
}

} // namespace
