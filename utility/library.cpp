/*
 * Passes loading, symbol lookup and closing to the platform layer; a failed load becomes an error
 * whose text carries a fixed code and the reason that open_library gave.
 */
#include "utility/library.h"

#include "platform/error_codes.h"
#include "platform/library.h"

TUtils::ErrorCode loadLib(const char* name, void*& module)
{
    std::string reason;
    module = platform::open_library(name, reason);
    if (module) return {};
    constexpr int code = platform::module_not_found;
    return TUtils::ErrorCode::make("loadLibEx", code, "LoadLibrary failed (%i): %s", code, reason.c_str());
}

void* getLibSymbol(void* module, const char* name)
{
    return platform::find_in_library(module, name);
}

bool freeLib(void* module)
{
    return platform::close_library(module);
}
