#include "installer/front/uninstaller_copies.h"

#include "installer/records/temporary_file.h"
#include "platform/directory.h"
#include "platform/file.h"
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
    char program[1560];
    if (!TUtils::getModuleFileName(program, sizeof program) || isCopy(program) ||
        !platform::is_remote(program))
        return;
    const CharString name = copyForUninstaller(platform::own_program, ".dll");
    if (name.isNull()) return;
    platform::file made;
    if (made.open(name.view(), platform::open_mode::access) == 0 && platform::make_executable(made) == 0)
        platform::go_on_as(std::string(name.view()));
    platform::remove_file(name.view()); // such folders may let no programs run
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
