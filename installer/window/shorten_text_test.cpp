#include "installer/window/shorten_text.h"

#include <gtest/gtest.h>

namespace {

int countCharacters(const wxString& text)
{
    return static_cast<int>(text.size());
}

TEST(ShortenText, LeavesOutFoldersInTheMiddle)
{
    constexpr struct {
        const char* path;
        int room;
        const char* shown;
    } cases[] = {
        {"/opt/maker/products/2026/bin/tool", 30, "/opt/maker/.../bin/tool"},
        {"/opt/maker/products/2026/bin/tool", 33, "/opt/maker/products/.../bin/tool"},
        {"/opt/maker/products/2026/bin/tool", 23, "/opt/maker/.../tool"},
        {"/opt/maker/products/2026/bin/tool", 14, "/opt/.../tool"},
        {"/opt/maker/products/2026/bin/tool", 13, "/opt/make..."},
        {"C:\\Programs\\Maker\\Product\\bin", 19, "C:\\...\\bin"},
        {"/a-very-long-folder/tool", 10, "/a-ver..."},
        {"/opt", 3, ""},
    };
    for (const auto& each : cases)
        EXPECT_EQ(shortenPath(each.path, each.room, countCharacters).utf8_string(), each.shown) << each.room;
}

TEST(ShortenText, CutsWholeCharacters)
{
    EXPECT_EQ(shortenText(wxString::FromUTF8("Überblick"), 5, countCharacters), wxString::FromUTF8("Ü..."));
}

TEST(ShortenText, EndsWithAWholeWord)
{
    constexpr const char* text = "My studio in the old town";
    EXPECT_EQ(shortenToWords(text, 19, countCharacters), "My studio in...");
    EXPECT_EQ(shortenToWords(text, 5, countCharacters), "M...");
}

} // namespace
