#include "installer/payload/archive_format.h"
#include "installer/payload/archive_writer.h"
#include "installer/payload/file_manager.h"
#include "tests/scratch_folder.h"

#include <gmock/gmock.h>
#include <random>

namespace {

using testing::HasSubstr;

// An archive of a description, some files of different kinds and an embedded installation.
class DecompressManagerTest : public testing::Test
{
  protected:
    void SetUp() override
    {
        std::string noise(15000, '\0');
        for (char& c : noise)
            c = static_cast<char>(random_());
        ArchiveContents contents;
        contents.description = {file("install.xml", "install.xml", "<A/>"),
                                file("both", "both", "description")};
        contents.files = {file("x", "x", "first"), file("x", "twin", "first"), file("empty", "empty", ""),
                          file("both", "both", "data"), file("noise", "noise", noise)};
        ASSERT_FALSE(measureFiles(contents.description));
        ASSERT_FALSE(measureFiles(contents.files));
        ArchiveContents inner = {.description = contents.description};
        contents.installations = {file("inner", "INNER", write(inner))};
        ASSERT_FALSE(measureFiles(contents.installations));
        archive_ = write(contents);
    }

    ArchiveFile file(const std::string& name, const std::string& alias, const std::string& data)
    {
        return {folder_.write(std::to_string(++files_), data), name, alias};
    }

    std::string write(const ArchiveContents& contents)
    {
        platform::file output;
        std::int64_t end = 0;
        EXPECT_EQ(output.open(folder_ / "archive", platform::open_mode::renew), 0);
        EXPECT_FALSE(writeArchive(contents, output, end));
        return folder_.read("archive");
    }

    // Opens these bytes behind 10 others and loads everything.
    TUtils::ErrorCode open(const std::string& archive, int parts = 7)
    {
        return manager_->init(folder_.write("opened", "0123456789" + archive).c_str(), 10, parts);
    }

    std::string text(const char* alias)
    {
        FileBytes data;
        const auto error = manager_->extractFile(alias, data);
        return error ? error.toString().c_str() : std::string(data.view());
    }

    std::mt19937 random_;
    scratch_folder folder_;
    int files_ = 0;
    std::string archive_;
    std::unique_ptr<FileManager> manager_ = createDecompressManager();
};

TEST_F(DecompressManagerTest, FindsFilesByTheirAlias)
{
    EXPECT_THAT(manager_->init(nullptr, -1, 7).toString().c_str(), HasSubstr("not initialized properly"));
    ASSERT_FALSE(open(archive_, payloadDescription));
    EXPECT_EQ(text("install.xml"), "<A/>");
    EXPECT_FALSE(manager_->containsFile("x"));
    ASSERT_FALSE(manager_->init(nullptr, -1, payloadFileData | payloadInstallations));
    EXPECT_EQ(text("x"), "first");
    EXPECT_EQ(text("twin"), "first");
    EXPECT_EQ(text("empty"), "");
    EXPECT_EQ(text("both"), "description");
    EXPECT_EQ(
        text("X"),
        "[DecompressManager::extractFile] -7: Could not find requested alias in compressed binary (X)!");
    EXPECT_FALSE(manager_->containsFile(""));

    CompressedFileEntry entry;
    ASSERT_FALSE(manager_->getFileInfo("noise", entry));
    EXPECT_EQ(entry.size, 15000);

    std::string_view data;
    InstallationRecord record;
    ASSERT_FALSE(manager_->extractInstallationFile("INNER", data, record));
    EXPECT_FALSE(manager_->containsInstallation("inner"));
    auto inner = createDecompressManager();
    ASSERT_FALSE(inner->init((folder_ / "opened").c_str(), record.offset, payloadDescription));
    EXPECT_TRUE(inner->containsFile("install.xml"));

    manager_->freeBlobs();
    EXPECT_FALSE(manager_->containsFile("x"));
    ASSERT_FALSE(manager_->init(nullptr, -1, payloadFileData));
    EXPECT_EQ(text("both"), "data");
}

// Whatever the bytes are, there is an answer, and no more memory is taken than they could fill.
TEST_F(DecompressManagerTest, SurvivesAnyDamage)
{
    const auto tryAll = [&](const std::string& archive) {
        if (open(archive)) return;
        for (const char* alias : {"install.xml", "x", "twin", "noise"})
            text(alias);
    };
    for (int i = 0; i < 50; ++i)
        tryAll(archive_.substr(0, random_() % archive_.size()));
    for (int i = 0; i < 500; ++i) {
        std::string damaged = archive_;
        // The numbers stand at the beginning, and further ones in the installations at the end.
        const std::size_t range = i % 3 == 0 ? damaged.size() : 200;
        for (unsigned n = random_() % 4 + 1; n > 0; --n)
            damaged[random_() % range] = static_cast<char>(random_() % 2 ? random_() : random_() % 2 * 255);
        tryAll(damaged);
    }
}

// The program that the archive stands behind is among its files, under two names, and was written into.
TEST_F(DecompressManagerTest, TakesTheProgramFromItsOwnFile)
{
    const std::string original = "the program, 0000", program = "the program, 1234";
    ArchiveContents contents;
    contents.files = {file("installer", "installer", original), file("x", "x", "first"),
                      file("setup", "binsetup", original), file("installer", "other", program)};
    ASSERT_FALSE(measureFiles(contents.files));
    const ProgramChange change{13};
    contents.program = {17, TUtils::computeMd5(original),
                        std::string(reinterpret_cast<const char*>(&change), sizeof change) + "0000"};
    const std::string archive = write(contents);
    const auto openBehind = [&](const std::string& front) {
        const auto size = static_cast<std::int64_t>(front.size());
        return manager_->init(folder_.write("packed", front + archive).c_str(), size, payloadFileData);
    };
    ASSERT_FALSE(openBehind(program));
    EXPECT_EQ(text("installer"), original);
    EXPECT_EQ(text("binsetup"), original);
    EXPECT_EQ(text("other"), program);
    EXPECT_EQ(text("x"), "first");
    CompressedFileEntry entry;
    ASSERT_FALSE(manager_->getFileInfo("installer", entry));
    EXPECT_EQ(entry.size, 17);

    for (const char* other : {"the prograM, 1234", "the program, 12345", "the prog", ""}) {
        EXPECT_THAT(openBehind(other).toString().c_str(), HasSubstr("isn't the one it was packed with"));
        EXPECT_FALSE(manager_->containsFile("x"));
    }
}

// A plain blob of these entries, as other packers write them.
std::string plainArchive(std::vector<EntryHeader> entries, const std::string& data = {})
{
    PayloadHeader header;
    header.dataStoredSize = 1;
    header.dataCount = 1;
    std::string archive(reinterpret_cast<const char*>(&header), sizeof header);
    for (EntryHeader& entry : entries) {
        archive.append(reinterpret_cast<const char*>(&entry), sizeof entry);
        if (entry.storedSize > 0) archive += data;
    }
    return archive;
}

EntryHeader makeEntry(const char* name, const char* alias, std::int64_t raw, std::int64_t stored,
                      std::uint32_t flags = 0)
{
    EntryHeader entry;
    entry.tag = EntryHeader::fileTag;
    entry.rawSize = raw;
    entry.storedSize = stored;
    entry.flags = flags;
    std::strcpy(entry.name, name);
    std::strcpy(entry.alias, alias);
    return entry;
}

TEST_F(DecompressManagerTest, PlainBlobsOfOtherPackers)
{
    const std::string stream("\x78\x01\x01\x02\x00\xfd\xff"
                             "hi"
                             "\x01\x3b\x00\xd2",
                             13); // a stored block
    constexpr auto duplicate = EntryHeader::duplicate;
    ASSERT_FALSE(open(plainArchive({makeEntry("a", "a", 2, 13),
                                    makeEntry("b", "b", 0, 0),
                                    makeEntry("a", "twin", 2, 0, duplicate),
                                    makeEntry("d", "c", 0, 0, duplicate),
                                    makeEntry("c", "d", 0, 0, duplicate),
                                    makeEntry("e", "huge", std::int64_t(1) << 40, 13),
                                    makeEntry("f", "lost", 7, 0),
                                    {}},
                                   stream)));
    EXPECT_EQ(text("a"), "hi");
    EXPECT_EQ(text("twin"), "hi");
    EXPECT_EQ(text("b"), "");
    EXPECT_THAT(text("c"), HasSubstr("Could not find requested alias"));
    EXPECT_THAT(text("huge"), HasSubstr("ZLib decompression error."));
    EXPECT_THAT(text("lost"), HasSubstr("Decompressed file is empty. (size: 0)"));

    for (const auto& [archive, message] :
         {std::pair(plainArchive({makeEntry("a", "a", 0, 0)}), "Buffer overflow (size: 616, offset: 616)!"),
          std::pair(plainArchive({makeEntry("a", "a", 0, -616)}), "Buffer overflow"),
          std::pair(plainArchive({}) + std::string(616, 'x'), "Encountered invalid compressed file version!"),
          std::pair(std::string(72, 'x'), "Binary header control values mismatch!"),
          std::pair(std::string(71, 'x'), "The supplied file offset 10 is bigger than the file size 81!")})
        EXPECT_THAT(open(archive).toString().c_str(), HasSubstr(message));
}

// The first chunk of the files' blob says where its bytes come from and go to.
TEST_F(DecompressManagerTest, ChunksOfSolidBlobs)
{
    PayloadHeader header;
    std::memcpy(&header, archive_.data(), sizeof header);
    const std::size_t table =
        sizeof header + static_cast<std::size_t>(header.descStoredSize) + sizeof(SolidHeader);
    SolidChunk good;
    std::memcpy(&good, archive_.data() + table, sizeof good);
    const auto [rawAt, raw, at, stored] = good;
    for (const auto& [chunk, message] :
         {std::pair(SolidChunk{rawAt, raw, 51, stored}, "Compressed offset is less than total header size"),
          std::pair(SolidChunk{-1, raw, at, stored}, "Uncompressed offset is negative"),
          std::pair(SolidChunk{1, raw, at, stored}, "differs from uncompressed size"),
          std::pair(SolidChunk{rawAt, raw + 1, at, stored}, "Uncompressing data failed"),
          std::pair(SolidChunk{rawAt, raw - 1, at, stored}, "output buffer is not big enough"),
          std::pair(SolidChunk{rawAt, raw, at, stored + 1}, "Reading compressed data failed"),
          std::pair(SolidChunk{rawAt, raw, at + stored + 1, stored}, "Seeking compressed offset failed")}) {
        std::string damaged = archive_;
        damaged.replace(table, sizeof chunk, reinterpret_cast<const char*>(&chunk), sizeof chunk);
        EXPECT_THAT(open(damaged).toString().c_str(), HasSubstr(message));
    }
}

} // namespace
