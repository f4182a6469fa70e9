/*
 * Writes small message files, loads them and looks at what their keys translate to, including keys
 * that must be missing.
 */
#include "player/base/messages.h"

#include <fstream>
#include <gtest/gtest.h>

namespace {

TEST(messages, load_and_translate)
{
    const std::string path = testing::TempDir() + "messages_test.txt";
    // The unnamed stream closes the file at the end of the statement, before it is read. The last
    // line has no line end on purpose.
    std::ofstream(path) << "\xEF\xBB\xBFundo=Undo\r\n"
                           "# comment=no\n"
                           "  indented=no\n"
                           "\n"
                           "spaced = text\r\n"
                           "formula=a=b\n"
                           "no text\n"
                           "umlaut=\xC3\xA4";
    load_message_file(path);
    EXPECT_EQ(translate("undo"), u"Undo");
    EXPECT_EQ(translate("# comment"), u"# comment");
    EXPECT_EQ(translate("indented"), u"indented");
    EXPECT_EQ(translate("spaced "), u" text");
    EXPECT_EQ(translate("formula"), u"a=b");
    EXPECT_EQ(translate("umlaut"), u"\u00E4");
    EXPECT_EQ(translate("k\xC3"), u"k\u00C3");

    // The literal is split because the c after it would count as another hexadecimal digit.
    std::ofstream(path) << "undo=R\xC3\xBC"
                           "ckg\xC3\xA4ngig\n";
    load_message_file(path);
    load_message_file(path + ".missing");
    EXPECT_EQ(translate("undo"), u"R\u00FCckg\u00E4ngig");
    EXPECT_EQ(translate("formula"), u"a=b");
    std::remove(path.c_str());
}

} // namespace
