#pragma once

#include "platform/file_access.h"
#include "platform/registry.h"

#include <optional>
#include <string>
#include <vector>

// A product as it was before this run uninstalled it, so that it comes back when the new one fails. Files are
// kept as temporary ones.
struct SavedProduct {
    struct Folder {
        std::string path;
        std::optional<platform::file_access> access;
    };
    struct Copy {
        std::string path, copy;
        std::optional<platform::file_access> access;
    };
    struct Value {
        platform::registry_key key;
        std::string name;
        platform::registry_value value;
    };

    std::string name;
    std::string backupPath; // the files that are deleted with it
    std::vector<Folder> folders;
    // The files that uninstalling changes, and those from which the product is uninstalled another time.
    std::vector<Copy> copies;
    std::vector<platform::registry_key> keys;
    std::vector<Value> values;
    std::vector<std::string> firewallPorts; // as the action log names them
    bool changesEnvironment = false;
};
