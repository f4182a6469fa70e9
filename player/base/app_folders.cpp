/*
 * Maps each folder to a base and a subfolder and joins them into a path. Program folders are only
 * put together as text, while those below the user's home are also looked up on disk and, if asked
 * for, made. Callers tell a missing user folder by the empty string.
 */
#include "player/base/app_folders.h"

#include "platform/file.h"
#include "platform/path.h"
#include "player/base/paths.h"

namespace {

struct place {
    bool of_user;
    const char* subfolder;
};

place place_of(app_folder folder)
{
    switch (folder) {
    case app_folder::program:
        return {false, ""};
    case app_folder::config:
        return {false, "config/"};
    case app_folder::site:
        return {false, "user/"};
    case app_folder::web:
        return {false, "httpdocs/"};
    case app_folder::lookup_tables:
        return {false, "LUTs/"};
    case app_folder::home:
        return {true, ""};
    case app_folder::unsaved:
        return {true, "unsaved/"};
    case app_folder::sent:
        return {true, "sent/"};
    }
    return {};
}

} // namespace

std::string app_folder_path(app_folder folder, bool create)
{
    const auto [of_user, subfolder] = place_of(folder);
    if (!of_user) return path_directory(platform::program_path()) + subfolder;

    // With a home of /home/u, the unsaved folder becomes /home/u/.zantorplayer/unsaved/.
    const std::string own = ensure_trailing_slash(platform::home_directory()) + ".zantorplayer/";
    const std::string path = own + subfolder;
    if (create && !is_directory(path)) {
        // The outer folder comes first and by itself, because it has to be private.
        platform::make_private_directory(own);
        // Services have a home that isn't there, such as /nonexistent, and it isn't ours to make.
        if (is_directory(own)) platform::make_directories(path);
    }
    return is_missing(path) ? std::string() : path;
}
