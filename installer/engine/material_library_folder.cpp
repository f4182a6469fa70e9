/*
 * Finds and saves the folder of the material library for the current user. getPathToMTLLib takes
 * the first source that gives a path: an environment variable, then the registry value that
 * setPathToMTLLib writes, then a folder below the user's documents. An empty path means that a
 * source has nothing to offer, so a failure to read the registry leads on to the documents.
 */
#include "installer/engine/material_library_folder.h"

#include "installer/engine/system_directories.h"
#include "platform/environment.h"
#include "platform/registry.h"
#include "platform/system.h"
#include "utility/path.h"

#include <cerrno>

using TUtils::ErrorCode;

namespace {

constexpr const char* libraryName = "Tavro Material Library";
constexpr const char* valueName = "Download Path";
constexpr std::size_t longestPath = 4096;

platform::registry_key libraryKey()
{
    return {platform::registry_root::user, std::string(R"(Software\Zantor Group\)") + libraryName};
}

} // namespace

ErrorCode getMTLLibDir(std::string& path)
{
    constexpr const char* here = "getMTLLibDir";
    // Stays empty on each error below, which getPathToMTLLib relies on when it drops the error.
    path.clear();
    if (const int error = platform::find_registry_key(libraryKey()))
        return ErrorCode::make(here, -1, "getRegKeyHandle: %s", platform::error_text(error).c_str());
    platform::registry_value value;
    const int error = platform::read_registry_value(libraryKey(), valueName, value);
    if (error != 0 && error != ENOENT)
        return ErrorCode::make(here, -1, "Query Target Dir: %s", platform::error_text(error).c_str());
    // A text of 4096 bytes is still taken, and one of 4097 is refused.
    if (value.type != platform::registry_value::text || value.data.size() > longestPath)
        return ErrorCode::make(here, -1, "Unexpected registry key (len=%i, type=%i)",
                               static_cast<int>(value.data.size()), static_cast<int>(value.type));
    path = value.data;
    return {};
}

ErrorCode getPathToMTLLib(std::string& path, MtlLibSource* source)
{
    MtlLibSource found = MtlLibSource::environment;
    path = platform::get_environment("TAVRO_MTLIB_DOWNLOAD_DIR").value_or("");
    // A variable that is set but empty counts as unset.
    if (path.empty()) {
        getMTLLibDir(path).release(); // none was chosen yet
        found = MtlLibSource::registry;
    }
    ErrorCode error;
    if (path.empty()) {
        found = MtlLibSource::documents;
        if (SystemDirsCollection::getDirectory(SystemDirectory::documents, path)) {
            found = MtlLibSource::none;
            error = ErrorCode::make("getPathToMTLLib", -1, "The user has no folder for documents");
        } else {
            path = TUtils::joinPaths(path.c_str(), libraryName).c_str();
        }
    }
    if (source) *source = found;
    return error;
}

// A null path is saved as an empty text, which getPathToMTLLib treats like no choice at all.
ErrorCode setPathToMTLLib(const char* path)
{
    constexpr const char* here = "setPathToMTLLib";
    // getMTLLibDir takes a missing key for an error, so the key is made before the value is
    // written.
    if (const int error = platform::create_registry_key(libraryKey()))
        return ErrorCode::make(here, -1, "getRegKeyHandle: %s", platform::error_text(error).c_str());
    const platform::registry_value value = {platform::registry_value::text, path ? path : ""};
    if (const int error = platform::set_registry_value(libraryKey(), valueName, value))
        return ErrorCode::make(here, -1, "RegSetValueEx: %s", platform::error_text(error).c_str());
    return {};
}
