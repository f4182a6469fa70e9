#include "installer/engine/system_directories.h"

#include "platform/user_directories.h"
#include "utility/files.h"

#include <algorithm>

using TUtils::ErrorCode;

namespace {

constexpr const char* here = "SystemDirsCollection::getDirectory";

struct Entry {
    SystemDirectory id;
    std::string_view name;
    std::string (*path)();
};

constexpr Entry directories[] = {
    {SystemDirectory::programFiles, "PROGRAM_FILES", [] { return std::string("/opt"); }},
    {SystemDirectory::commonProgramFiles, "PROGRAM_FILES_COMMON",
     [] { return std::string("/usr/local/lib"); }},
    {SystemDirectory::appData, "APPDATA", platform::settings_directory},
    {SystemDirectory::localAppData, "LOCAL_APPDATA", platform::data_directory},
    {SystemDirectory::commonAppData, "COMMON_APPDATA", [] { return std::string("/var/lib"); }},
    {SystemDirectory::documents, "DOCUMENTS", platform::documents_directory},
    {SystemDirectory::commonDocuments, "COMMON_DOCUMENTS", [] { return std::string("/usr/local/share"); }},
};

} // namespace

ErrorCode SystemDirsCollection::getDirectory(const char* name, std::string& path, bool create)
{
    if (!name || !*name) return ErrorCode::make(here, -1, "Empty system directory string ID");
    const auto* found = std::ranges::find(directories, std::string_view(name), &Entry::name);
    if (found == std::end(directories))
        return ErrorCode::make(here, -2, "Unknown system directory string ID: %s", name);
    return getDirectory(found->id, path, create);
}

ErrorCode SystemDirsCollection::getDirectory(SystemDirectory directory, std::string& path, bool create)
{
    const auto* found = std::ranges::find(directories, directory, &Entry::id);
    if (found == std::end(directories))
        return ErrorCode::make(here, -2, "Unknown system directory ID: %d", static_cast<int>(directory));
    std::string folder = found->path();
    if (create)
        if (auto error = TUtils::createPath(folder.c_str()))
            return ErrorCode::wrap(std::move(error), here, -1, "Failed obtaining system directory: %s",
                                   folder.c_str());
    path = std::move(folder);
    return {};
}
