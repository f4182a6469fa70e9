#include "platform/library.h"

#include "platform/path.h"

#include <dlfcn.h>

namespace platform {

void* open_library(std::string_view name, std::string& error)
{
    void* library = dlopen(native_path(name).c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library) {
        const char* text = dlerror();
        error = text ? text : "unknown error";
    }
    return library;
}

void* find_in_library(void* library, const char* symbol)
{
    return library ? dlsym(library, symbol) : nullptr;
}

bool close_library(void* library)
{
    return library && dlclose(library) == 0;
}

} // namespace platform
