#include "installer/front/uninstaller_copies.h"

#include "platform/file.h"
#include "platform/path.h"
#include "utility/file_stream.h"
#include "utility/files.h"

#include <string>

using TUtils::CharString;

namespace {

// Absolute: the uninstaller is started in another folder.
std::string copyPrefix()
{
    return platform::absolute_path(TUtils::getTempPath() + std::string("tavrouninst_"));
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

void removeUninstallerCopy(const char* path)
{
    if (platform::absolute_path(path).starts_with(copyPrefix())) platform::remove_file(path);
}
