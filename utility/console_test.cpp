/*
 * Tests what the consoles write, how coloured text is stripped or translated, and how the
 * processor check words its message. Console lines go either to a subclass that gathers the bytes
 * in a string or to a real file in a scratch folder that is read back. The first test uses one
 * console throughout, so its line numbers carry over from step to step. An error is true for a
 * failure, so expecting false from open() or close() demands success.
 */
#include "utility/console.h"

#include "tests/scratch_folder.h"
#include "utility/color_print.h"
#include "utility/cpu_features.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <thread>

using testing::MatchesRegex;

namespace {

struct Lines : PConsole {
    void write(const char* bytes, int length) override
    {
        text.append(bytes, static_cast<std::size_t>(length));
    }
    std::string text;
};

constexpr const char* time_piece = R"(\[[0-9]+/[A-Z][a-z]+/[0-9]+\|[0-9]+:[0-9]+:[0-9]+\]    )";

} // namespace

TEST(Console, LinesBeginAsThePrefixSays)
{
    Lines console;
    PConsole::print(&console, "%s", "first");
    PConsole::alert(&console, "%d%%", 5);
    EXPECT_THAT(console.text, MatchesRegex("   0:  " + std::string(time_piece) +
                                           "first\r\n   1:  " + time_piece + "\\*\\*\\* ALERT! 5%\r\n"));

    console.setEnabled(false);
    // A dropped line uses up no number: the next one written is 2, right behind 0 and 1.
    PConsole::print(&console, "dropped");
    PConsole::print(nullptr, "dropped");
    console.setEnabled(true);
    console.text.clear();
    console.setPrefix(PConsole::lineNumber);
    PConsole::print(&console, "%s", std::string(5000, 'x').c_str());
    EXPECT_EQ(console.text, "   2:  " + std::string(5000, 'x') + "\r\n");

    console.text.clear();
    console.setPrefix(PConsole::threadId);
    PConsole::print(&console, "%s", "");
    EXPECT_THAT(console.text, MatchesRegex("\\[TID:0x[0-9A-F]+\\] \r\n"));
    console.text.clear();
    console.setPrefix(0);
    // This text isn't a format, so a lone percent sign stays, where alert() above needed two.
    console.printLine("100%");
    EXPECT_EQ(console.text, "100%\r\n");
}

// write() appends to a plain string without a lock, so this relies on print() letting one thread
// in at a time.
TEST(Console, LinesOfSeveralThreadsStayWhole)
{
    Lines console;
    console.setPrefix(0);
    const auto print = [&](const char* text) {
        for (int i = 0; i < 500; i++)
            PConsole::print(&console, "%s", text);
    };
    std::thread other(print, "aaaa");
    print("bbbb");
    other.join();
    std::size_t lines = 0;
    // Each line is six bytes, four letters and the line end, so a torn line shows up as a wrong
    // piece.
    for (std::size_t i = 0; i < console.text.size(); i += 6, lines++) {
        const std::string line = console.text.substr(i, 6);
        ASSERT_TRUE(line == "aaaa\r\n" || line == "bbbb\r\n") << line;
    }
    EXPECT_EQ(lines, 1000u);
}

TEST(FileConsole, AppendsOrStartsAnewAndKeepsItsFirstError)
{
    scratch_folder scratch;
    const std::string path = scratch.write("log", "old\n");
    PFileConsole console;
    console.setPrefix(0);
    // Printed before open(), this isn't saved up for later: the file ends up with the old and new
    // lines alone.
    PConsole::print(&console, "nowhere yet");
    ASSERT_FALSE(console.open(path.c_str(), PFileStream::append));
    console.setFlushing(true);
    console.printLine("new");
    EXPECT_FALSE(console.close());
    EXPECT_EQ(scratch.read("log"), "old\nnew\r\n");
    ASSERT_FALSE(console.open(path.c_str(), 0));
    EXPECT_TRUE(console.isOpen());
    // Without the append flag the file is emptied by open() itself, before anything is printed.
    EXPECT_EQ(scratch.read("log"), "");

    ASSERT_FALSE(console.open("/dev/full", PFileStream::anyKind)); // a disk without room
    console.printLine("lost");
    // The failed write is remembered, and close() reports it once more.
    EXPECT_EQ(console.getError().getCode(), 112);
    EXPECT_EQ(console.close().getCode(), 112);
    EXPECT_EQ(console.open((scratch / "missing/log").c_str(), 0).getCode(), 2);
    EXPECT_FALSE(console.isOpen());
    // An earlier failure doesn't keep the console from opening again.
    EXPECT_FALSE(console.open(path.c_str(), 0));
}

TEST(ColorPrint, ColoursAreForTerminalsOnly)
{
    testing::internal::CaptureStdout();
    char text[] = "a \33[0;32mok\33[0m b\33[0;3";
    // True leaves the caller's text alone, false strips the codes in place, even the unfinished
    // one at the end. Both print the same, since captured output is no terminal.
    tutils_cprint(true, text);
    EXPECT_STREQ(text, "a \33[0;32mok\33[0m b\33[0;3");
    tutils_cprint(false, text);
    EXPECT_STREQ(text, "a ok b");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "a ok ba ok b");

    // In the first case 0;34 becomes 36, the reset becomes 39, and another 39 closes the text; an
    // unknown code adds nothing. An unfinished code gives way to the one that interrupts it, and
    // an overlong one replaces the rest with an error message.
    const struct {
        std::string text;
        const char* terminal;
    } cases[] = {
        {"\33[0;34mcyan\33[0m", "\33[36mcyan\33[39m\33[39m"},
        {"\33[5munknown", "unknown"},
        {"\33[0\33[0;31mred", "\33[31mred\33[39m"},
        {"a\33" + std::string(80, '1') + "m", "atutils_cprint: Incorrect ESC length!\n"},
    };
    for (const auto& [given, terminal] : cases)
        EXPECT_EQ(TUtils::terminalText(given), terminal);
}

TEST(CpuFeatures, MissingOnesAreNamed)
{
    // 0x1f lacks just bit 5, SSE4.2, and 0x7c7 lacks bits 3 to 5. With 64 bytes the masks are
    // written instead of the names, cut to 63 characters.
    const struct {
        int supported;
        int size;
        const char* message;
    } cases[] = {
        {0x1f, 256, "Incompatible CPU detected! Missing instruction sets: SSE4.2"},
        {0x7c7, 256, "Incompatible CPU detected! Missing instruction sets: SSSE3, SSE4.1, SSE4.2"},
        {0x1f, 64, "Incompatible CPU detected! (supported: 0000001f, required: 0000"},
    };
    for (const auto& [supported, size, expected] : cases) {
        char message[256];
        EXPECT_EQ(TUtils::checkCpuFeatures(supported, message, size), -2);
        EXPECT_STREQ(message, expected);
    }
    EXPECT_EQ(TUtils::checkCpuFeatures(0x3f, nullptr, 0), 0);
    // Every processor that runs these programs has the first two.
    EXPECT_EQ(TUtils::cpuFeatureMask(3), 3);
    EXPECT_EQ(TUtils::cpuFeatureMask(0), 0);
}
