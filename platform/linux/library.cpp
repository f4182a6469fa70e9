#include "platform/library.h"

#include "platform/path.h"

#include <dlfcn.h>

namespace platform {

static void* open_library(const std::string& path, int scope, std::string& error)
{
    void* library = dlopen(path.c_str(), RTLD_NOW | scope);
    if (!library) {
        const char* text = dlerror();
        error = text ? text : "unknown error";
    }
    return library;
}

void* open_library(std::string_view name, std::string& error)
{
    return open_library(native_path(name), RTLD_LOCAL, error);
}

void* find_in_library(void* library, const char* symbol)
{
    return library ? dlsym(library, symbol) : nullptr;
}

bool close_library(void* library)
{
    return library && dlclose(library) == 0;
}

void* join_library(std::string_view name, std::string& error)
{
    return open_library(native_path(name), RTLD_GLOBAL, error);
}

bool has_library(std::string_view name)
{
    return dlopen(std::string(name).c_str(), RTLD_LAZY | RTLD_NOLOAD) != nullptr;
}

void* find_behind_program(const char* symbol)
{
    return dlsym(RTLD_NEXT, symbol);
}

} // namespace platform
