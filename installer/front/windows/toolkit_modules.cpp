#include "platform/library.h"
#include "platform/other_writers.h"
#include "platform/system.h"

#include <cerrno>

// The toolkit loads modules whose paths stand in the display's settings, and starts the program that an
// address of the display's screen reader names. Every program on that display can change these. The toolkit
// finds these functions before its own and the system's, as the program exports them.

namespace {

// One that can't be opened stands for what root may not load, so that callers hear of it as usual.
const char* allowedModule(const char* path)
{
    return !path || !platform::is_administrator() || platform::only_root_can_change(path)
               ? path
               : "/dev/null/refused";
}

template <class Function>
Function* ownOfToolkit(Function*, const char* name)
{
    return reinterpret_cast<Function*>(platform::find_behind_program(name));
}

// Found before anything forks.
const auto startProgram =
    reinterpret_cast<int (*)(const char*, char* const*)>(platform::find_behind_program("execvp"));

} // namespace

extern "C" [[gnu::visibility("default")]] void* g_module_open(const char* path, int flags)
{
    static const auto open = ownOfToolkit(g_module_open, "g_module_open");
    return open ? open(allowedModule(path), flags) : nullptr;
}

extern "C" [[gnu::visibility("default")]] void* g_module_open_full(const char* path, int flags, void** error)
{
    static const auto open = ownOfToolkit(g_module_open_full, "g_module_open_full");
    return open ? open(allowedModule(path), flags, error) : nullptr;
}

// The library of the message bus calls this. The installer starts its own programs otherwise.
extern "C" [[gnu::visibility("default")]] int execvp(const char* program, char* const* words)
{
    if (!platform::is_administrator()) return startProgram(program, words);
    errno = EACCES;
    return -1;
}
