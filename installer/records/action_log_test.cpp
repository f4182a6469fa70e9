#include "installer/records/action_log.h"

#include "installer/records/action_log_writer.h"
#include "platform/system.h"
#include "tests/scratch_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

TEST(ActionLog, WholeLinesByKind)
{
    scratch_folder scratch;
    const std::string longPath = "REPLACE\tPATH\t" + std::string(2590, 'x') + "FILE\tCREATE\t/etc/passwd";
    const std::string path = scratch.write(
        "log",
        "/p/install.xml\r\n/p/backup\r\nNUMVARS\t1\r\nVAR\tA\tb\r\n  DIR\t2\t/p/\r\nENV\t" + longPath +
            "\r\nWROTE\t5\tx\r\nFILE\tCREATE\t/p/a \r\n\r\nUNDONE\t100%\r\nWROTE\t6\r\nFILE\tCREATE\t/p/b");
    ParsedActionLog log;
    ASSERT_FALSE(readActionLog(path.c_str(), log));
    EXPECT_EQ(log.descriptionPath, "/p/install.xml");
    EXPECT_EQ(log.backupPath, "/p/backup");
    EXPECT_THAT(log[ActionKind::dir], ElementsAre(LogLine("DIR\t2\t/p/")));
    EXPECT_THAT(log[ActionKind::env], ElementsAre(LogLine("ENV\t" + longPath + "\r\nWROTE\t5\tx")));
    EXPECT_THAT(log[ActionKind::file],
                ElementsAre(LogLine("FILE\tCREATE\t/p/a "))); // the last one was cut off
    EXPECT_EQ(log.lineCount, 4);
}

TEST(ActionLog, OfACutInstallationNamesWhatWasDone)
{
    if (!platform::is_administrator()) GTEST_SKIP() << "only root's logs are trusted";
    scratch_folder scratch;
    const std::string path = scratch / "log";
    ActionLogWriter writer;
    ASSERT_FALSE(writer.start(unfinishedLogOf(path).c_str()));
    writer.printLine("/p/install.xml");
    writer.printLine("/p/backup");
    for (const char* file : {"/p/known", "/p/new"})
        EXPECT_FALSE(writer.add(LogLine::ofFile(ActionKind::file, false, file)));
    for (const char* file : {"/etc/failed", "/etc/failed too"})
        EXPECT_FALSE(writer.add(LogLine::ofFile(ActionKind::file, false, file, 5)));
    writer.takeLastBack(2);
    EXPECT_FALSE(writer.add(LogLine::ofFile(ActionKind::file, true, "/etc/of its user")));
    EXPECT_FALSE(writer.add(LogLine::ofFile(ActionKind::file, false, "/etc/not yet", 6)));
    std::string text;
    ASSERT_FALSE(writer.read("/b", text));
    EXPECT_EQ(text.find("failed"), text.npos);
    EXPECT_EQ(text.find(takenBack), text.npos);

    ParsedActionLog log;
    log[ActionKind::file].emplace_back("FILE\tCREATE\t/p/known");
    const ParsedActionLog added = addUnfinishedLog(path, log, nullptr);
    EXPECT_THAT(added[ActionKind::file], ElementsAre(LogLine("FILE\tCREATE\t/p/new")));
    EXPECT_EQ(log[ActionKind::file].size(), 2);
}

TEST(ActionLog, LinesThatWereAdded)
{
    const std::string record = "ADDAFTER\t/etc/host.conf\t/p/lines";
    const LogLine line = LogLine::ofLines(record, "1\r\na", 5);
    EXPECT_EQ(line.text, "MODIFYFILE\t" + record + "\r\nADDED\t5\t1%0d%0aa");
    const ParsedActionLog log = parseActionLog("/p/install.xml\r\n/p/backup\r\n" + line.text + "\r\n");
    const auto& lines = log[ActionKind::modifyFile];
    ASSERT_EQ(lines.size(), 1);
    EXPECT_EQ(lines[0], line);
    EXPECT_EQ(lines[0].addedLines(), "1\r\na");
    EXPECT_EQ(lines[0].linesPath(), "/p/lines");
}

} // namespace
