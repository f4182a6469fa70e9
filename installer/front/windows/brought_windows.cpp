#include "installer/front/windows/load_windows.h"
#include "installer/payload/parallel_steps.h"
#include "platform/library.h"
#include "platform/memory_file.h"
#include "utility/error_text.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <libdeflate.h>
#include <memory>
#include <string_view>
#include <vector>

using TUtils::ErrorCode;

// The program with windows is a library that this one carries, with all that it needs but the toolkit: a tar
// archive of gzip files, each after those that it needs itself. See tools/pack_windows.
extern "C" const char broughtWindows[];
asm(".section .rodata\n"
    "broughtWindows: .incbin \"" BROUGHT_WINDOWS "\"\n"
    ".previous");

namespace {

constexpr const char* toolkit = "libgtk-3.so.0";

// It lies in memory alone, so nothing stays of a run however that ends, and no folder has to let programs
// run.
struct Library {
    std::string name;
    std::string_view packed;
    platform::file content;
};

std::vector<Library> missingLibraries()
{
    constexpr std::size_t block = 512;
    std::vector<Library> missing;
    for (const char* entry = broughtWindows; *entry;) {
        const std::size_t size = std::strtoull(entry + 124, nullptr, 8);
        if (!platform::has_library(entry)) missing.push_back({entry, {entry + block, size}, {}});
        entry += block + (size + block - 1) / block * block;
    }
    return missing;
}

ErrorCode unpack(Library& library)
{
    const std::string_view packed = library.packed;
    std::uint32_t size = 0; // stands at the end
    std::memcpy(&size, packed.end() - sizeof size, sizeof size);
    const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    bool isWhole = false;
    int error = ENOMEM;
    if (decompressor) {
        error = platform::make_memory_file(library.content, library.name, size, [&](char* content) {
            isWhole = libdeflate_gzip_decompress(decompressor.get(), packed.data(), packed.size(), content,
                                                 size, nullptr) == LIBDEFLATE_SUCCESS;
        });
    }
    if (isWhole) return {};
    if (error == 0) return ErrorCode::make("loadWindows", -1, "this file is damaged");
    return ErrorCode::make("loadWindows", error, "it can't be unpacked%s", TUtils::reasonOf(error).c_str());
}

} // namespace

RunWithWindows loadWindows(std::string& fault)
{
    std::string reason;
    // A desktop's own toolkit looks and behaves as its user is used to.
    if (!platform::open_library(toolkit, reason)) {
        fault = "GTK 3 can't be loaded (" + reason + ")";
        return nullptr;
    }
    // It may come later with something else of the machine's, which then needs no older one.
    platform::open_library("libstdc++.so.6", reason);

    // Open to the end: the next file would get a closed one's name, and be taken for it.
    static std::vector<Library> libraries;
    libraries = missingLibraries();
    // The largest stand at the end and take longest.
    const auto unpackOne = [](std::size_t i) { return unpack(libraries[libraries.size() - 1 - i]); };
    if (const auto error = runParallelSteps(libraries.size(), unpackOne)) {
        fault = error.newest()->message;
        return nullptr;
    }
    void* program = nullptr;
    for (const Library& library : libraries) {
        program = platform::open_library(platform::path_of(library.content), reason);
        if (program) continue;
        fault = library.name + " can't be loaded (" + reason + ")";
        return nullptr;
    }
    // It finds its classes by their names among the functions of all. Had it been there before, the others
    // would have searched it for each of theirs.
    platform::join_library(toolkit, reason);
    return reinterpret_cast<RunWithWindows>(platform::find_in_library(program, "runWithWindows"));
}
