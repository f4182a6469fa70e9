#include "installer/front/uninstaller_copies.h"

#include "installer/records/temporary_file.h"
#include "platform/directory.h"
#include "platform/file.h"
#include "platform/memory_file.h"
#include "platform/own_file.h"
#include "platform/path.h"
#include "platform/process.h"
#include "utility/file_stream.h"
#include "utility/files.h"

#include <string>
#include <vector>

using TUtils::CharString;

namespace {

// Absolute: the uninstaller is started in another folder.
std::string copyPrefix()
{
    return platform::absolute_path(TUtils::getTempPath() + std::string("tavrouninst_"));
}

bool isCopy(const std::string& path)
{
    return platform::absolute_path(path).starts_with(copyPrefix());
}

bool copy(const char* source, const char* target, std::uint32_t flags)
{
    PFileStream in, out;
    if (in.OpenFile(source, PFileStream::readAccess, PFileStream::sequential | flags)) return false;
    if (out.OpenFile(target, PFileStream::writeAccess, PFileStream::openExisting)) return false;
    std::int64_t read = 0, written = 0;
    return !TUtils::copyStream(out, in, in.GetSize(), &read, &written) && !out.Close();
}

} // namespace

CharString copyForUninstaller(const char* source, const char* extension, std::uint32_t flags)
{
    const CharString name = TUtils::randomName(copyPrefix().c_str(), extension);
    if (name.isNull() || copy(source, name.c_str(), flags)) return name;
    platform::remove_file(name.view());
    return {};
}

void leaveServer()
{
    platform::file program, copy;
    std::int64_t size = 0, read = 0;
    if (!platform::is_remote(platform::own_program) ||
        program.open(platform::own_program, platform::open_mode::read) != 0 || program.size(size) != 0)
        return;
    const auto fill = [&](char* bytes) { program.read(bytes, size, read); };
    if (platform::make_memory_file(copy, "uninstaller", static_cast<std::size_t>(size), fill) == 0 &&
        read == size)
        platform::go_on_as(platform::path_of(copy));
}

void holdUninstallerCopy(const char* path)
{
    static std::vector<platform::file> held;
    platform::file copy;
    if (isCopy(path) && lockFile(path, copy, false)) held.push_back(std::move(copy));
}

void removeAbandonedCopies()
{
    const std::string prefix = copyPrefix();
    const std::string folder = prefix.substr(0, prefix.find_last_of('/') + 1);
    std::vector<platform::directory_entry> entries;
    platform::read_directory(folder, entries);
    for (const auto& entry : entries) {
        const std::string path = folder + entry.name;
        if (isCopy(path) && isAbandoned(path)) platform::remove_file(path);
    }
}

void removeUninstallerCopy(const char* path)
{
    if (isCopy(path)) platform::remove_file(path);
}
