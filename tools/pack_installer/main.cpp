// pack_installer: makes an installer of a product, one file that brings everything. See installer/README.md.

#include "installer/payload/payload_checksum.h"
#include "platform/replace_file.h"
#include "platform/system.h"
#include "tools/pack_installer/product.h"
#include "tools/pack_installer/program.h"
#include "tools/pack_installer/refusal.h"
#include "utility/error_text.h"
#include "utility/files.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <string_view>

namespace {

constexpr const char* usage =
    "pack_installer [--archive] [--override=RULE]... DESCRIPTION FILES OUTPUT\n"
    "\n"
    "  DESCRIPTION  a folder with install.xml and what its dialogs show\n"
    "  FILES        a folder with the files that install.xml names\n"
    "  --archive    write what belongs behind the program alone, for the installer's option -bin and for\n"
    "               installations inside another one\n"
    "  --override   options that others imply: \"auto;quiet=1 => backup=0\", or \"=> backup=0\" for always\n";

struct Order {
    bool archiveOnly = false;
    std::vector<std::string> rules;
    std::vector<std::string> paths; // description, files, output
};

bool readCommandLine(int count, char** words, Order& order)
{
    constexpr std::string_view overrides = "--override=";
    for (int i = 1; i < count; ++i) {
        const std::string_view word = words[i];
        if (word == "--archive")
            order.archiveOnly = true;
        else if (word.starts_with(overrides))
            order.rules.emplace_back(word.substr(overrides.size()));
        else if (word.starts_with("--"))
            return false;
        else
            order.paths.emplace_back(word);
    }
    return order.paths.size() == 3 && !(order.archiveOnly && !order.rules.empty());
}

void check(int error, const std::string& path)
{
    if (error != 0) throw Refusal("Can't write " + path + ": " + TUtils::systemErrorText(error).c_str());
}

// An old output among the files would be packed as well.
void refuseToOverwrite(const std::string& output, const ArchiveContents& contents, const std::string& program)
{
    const auto old = platform::examine(output);
    if (!old) return;
    const auto isOutput = [&](const std::string& path) {
        const auto file = platform::examine(path);
        return file && file->identity == old->identity;
    };
    for (const auto* files : {&contents.description, &contents.files, &contents.installations})
        if (std::ranges::any_of(*files, isOutput, &ArchiveFile::path))
            throw Refusal("The output is one of the files to pack: " + output + ". Write it elsewhere");
    if (isOutput(program)) throw Refusal("The output is the installer itself: " + output);
}

void pack(const Order& order)
{
    char folder[1560];
    if (!TUtils::getModuleDirectory(folder, sizeof folder)) throw Refusal("Can't find the installer");
    const std::string installer = std::string(folder) + "installer";
    PreparedProgram program;
    if (!order.archiveOnly) program = prepareProgram(installer, order.rules);
    ArchiveContents contents = readProduct(order.paths[0], order.paths[1], order.paths[2], order.archiveOnly);
    if (!order.archiveOnly) contents.program = program.original;

    const std::string& path = order.paths[2];
    refuseToOverwrite(path, contents, installer);
    platform::file_replacement output;
    check(output.open(path), path);
    check(output.write(program.bytes.data(), static_cast<std::int64_t>(program.bytes.size())), path);
    auto end = static_cast<std::int64_t>(program.bytes.size());
    refuseOn(writeArchive(contents, output.file(), end), "Can't write " + path);
    if (!order.archiveOnly) {
        std::vector<ArchiveFile> whole = {{output.temporary_path()}};
        refuseOn(measureFiles(whole), "Can't read back " + path);
        std::string trailer(checksumMarker);
        trailer.append(whole[0].digest.begin(), whole[0].digest.end());
        check(output.file().write_at(end, trailer.data(), static_cast<std::int64_t>(trailer.size())), path);
    }
    output.settle_access();
    if (!order.archiveOnly) check(platform::make_executable(output.file()), path);
    check(output.commit(), path);
}

} // namespace

int main(int count, char** words)
{
    platform::prepare_process();
    Order order;
    if (!readCommandLine(count, words, order)) {
        std::fputs(usage, stderr);
        return 2;
    }
    try {
        pack(order);
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "pack_installer: %s\n", fault.what());
        return 1;
    }
    return 0;
}
