// A product of 1 GiB in 10,000 files, unpacked by the installer and, from a zip of the same files, by 7z.

#include "installer/payload/archive_writer.h"
#include "installer/payload/file_manager.h"
#include "platform/process.h"
#include "utility/multi_threaded_for.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <stdexcept>

namespace {

namespace fs = std::filesystem;

constexpr int fileCount = 10000;
constexpr std::size_t meanSize = (std::size_t(1) << 30) / fileCount;

void expect(bool holds, const char* what)
{
    if (!holds) throw std::runtime_error(what);
}

// Half noise, half repetition, and sizes of all kinds.
std::vector<ArchiveFile> makeFiles(const fs::path& folder)
{
    fs::create_directories(folder);
    std::mt19937_64 random;
    std::vector<ArchiveFile> files;
    std::string data;
    for (int i = 0; i < fileCount; ++i) {
        data.resize(meanSize / 2 + meanSize * (static_cast<std::size_t>(i) % 101) / 100);
        for (std::size_t at = 0; at + 16 <= data.size(); at += 16) {
            const std::uint64_t words[] = {random(), 0x2020202020202020};
            std::memcpy(data.data() + at, words, sizeof words);
        }
        const std::string name = "file" + std::to_string(i);
        std::ofstream(folder / name, std::ios::binary) << data;
        files.push_back({folder / name, name, name});
    }
    return files;
}

// As an installation does it: every thread takes the next file.
class Writing : public TUtils::MultiThreadedFor
{
  public:
    Writing(const FileManager& payload, const fs::path& folder) : payload_(payload), folder_(folder) {}
    void body(int begin, int end, std::atomic<int>*, int, int) override
    {
        for (int i = begin; i < end; ++i) {
            const std::string name = "file" + std::to_string(i);
            FileBytes data;
            platform::file file;
            expect(!payload_.extractFile(name.c_str(), data), "a file isn't in the archive");
            expect(file.open((folder_ / name).string(), platform::open_mode::write) == 0 &&
                       file.write(data.data.get(), data.size) == 0 && file.close() == 0,
                   "a file wasn't written");
        }
    }

  private:
    const FileManager& payload_;
    const fs::path& folder_;
};

void unpack(const fs::path& archive, const fs::path& folder)
{
    const auto payload = createDecompressManager();
    expect(!payload->init(archive.c_str(), 0, payloadFileData), "the archive can't be opened");
    fs::create_directory(folder);
    const std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    Writing(*payload, folder).run(threads.get(), fileCount, 0, nullptr, 0);
}

void run7z(std::vector<std::string> words)
{
    platform::process program;
    platform::program_settings quiet;
    quiet.output = platform::no_stream;
    words.insert(words.begin(), "7z");
    expect(program.start(words, quiet) == 0 && program.wait() == 0, "7z failed (package p7zip-full)");
}

double seconds(const fs::path& folder, const std::function<void()>& work)
{
    fs::remove_all(folder);
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

} // namespace

int main()
{
    const fs::path folder = fs::temp_directory_path() / "zantor-bench-installer";
    const fs::path archive = folder / "archive", zip = folder / "archive.zip", output = folder / "output";
    fs::remove_all(folder);
    int status = 0;
    try {
        ArchiveContents contents;
        contents.files = makeFiles(folder / "files");
        platform::file file;
        std::int64_t end = 0;
        expect(!measureFiles(contents.files) &&
                   file.open(archive.string(), platform::open_mode::write) == 0 &&
                   !writeArchive(contents, file, end),
               "packing failed");
        run7z({"a", "-tzip", "-mx=1", zip, (folder / "files").string() + "/."});

        double ours = 1e9, theirs = 1e9;
        for (int i = 0; i < 3; ++i) {
            ours = std::min(ours, seconds(output, [&] { unpack(archive, output); }));
            theirs = std::min(theirs, seconds(output, [&] { run7z({"x", "-o" + output.string(), zip}); }));
        }
        std::printf("installer %.2f s, 7z x %.2f s, ratio %.2f\n", ours, theirs, ours / theirs);
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        status = 1;
    }
    fs::remove_all(folder);
    return status;
}
