#pragma once

#include <string>

// The fixed folders in which the player finds and keeps files of its own.
enum class app_folder {
    program,       // what ships with the program
    config,        // key definitions and messages of the installation ...
    site,          // ... and those of its users, which replace them
    web,           // pages for browsers, and who may see them
    lookup_tables, // where importing a lookup table begins
    home,          // the user's settings, recent files, key definitions and messages
    unsaved,       // compositions that were saved by themselves
    sent,          // pictures attached to mails
};

// The folder's path, ending in a separator. Those of the user are made when `create` is set; empty when they
// are missing. The others needn't exist.
std::string app_folder_path(app_folder folder, bool create = false);
